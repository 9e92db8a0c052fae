using Kestrava.Engine;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Vehicles;

/// <summary>What happens to cars when players leave the room.</summary>
public sealed partial class VehicleManager
{
    static readonly List<VehicleManager> registered = new(32); // all cars in the room

    public static IReadOnlyList<VehicleManager> All => registered;

    public static bool TryGetVehicle(NetworkedObject? networked, out VehicleManager vehicle)
    {
        vehicle = (networked != null ? networked.Get<VehicleManager>() : null)!;
        return vehicle != null && vehicle.HasSpawned;
    }

    public static VehicleManager? FindVehicleOwnedBy(string userId, VehicleManager? except = null) =>
        userId.Length == 0 ? null : registered.Find(car => car.VehicleOwnerUserId == userId && car != except && !car.IsKilling);

    /// <summary>The car in which a character sits. One that the character's own peer simulates comes first, since any other could list them falsely.</summary>
    public static bool TryFindSeatedVehicle(CharacterManager character, out VehicleManager vehicle, out int seat)
    {
        foreach (var car in registered.OrderByDescending(car => car.NetworkedObject.StateAuthority == character.NetworkedObject.InputAuthority))
        {
            seat = car.GetSeatIndex(character);
            if (seat < 0) continue;
            vehicle = car;
            return true;
        }
        (vehicle, seat) = (null!, -1);
        return false;
    }

    // ---- the local player leaves

    /// <summary>Removes the player's own cars from the room. Returns those that are still there.</summary>
    public static List<uint> PrepareForLocalLeave_DespawnOwnedVehicles(string userId)
    {
        var underway = new List<uint>();
        var own = registered.FindAll(car => userId.Length > 0 && car.HasSpawned && car.VehicleOwnerUserId == userId && !car.IsLentToRacer);
        if (own.Count > 0) GameLog.Info($"[VehicleManager] Leave: despawning {own.Count} owned cars. owner='{userId}'");
        foreach (var car in own)
        {
            uint id = car.NetworkedObject.NetworkId;
            car.DespawnWithOccupantCleanup();
            if (car != null && car.HasSpawned) underway.Add(id);
        }
        return underway;
    }

    /// <summary>Gets out of other players' cars and releases them. Returns those that this peer still holds.</summary>
    public static List<uint> PrepareForLocalLeave_ReleaseForeignVehicles(string userId)
    {
        var player = CharacterManager.LocalInstance;
        var held = new List<uint>();
        foreach (var car in registered.ToArray())
        {
            if (userId.Length == 0 || car.VehicleOwnerUserId == userId) continue;
            (car.pendingDriver, car.isInTheWay) = (null, false);
            if (player != null && car.GetSeatIndex(player) >= 0) car.GetOffVehicle(player);
            bool rollsOn = car.PassengerCount == 0 && car.gradualStop.ShouldUseGradualStop(); // the others park it after this player has left
            if (!car.HasRuntimeStateAuthority || rollsOn) continue;
            car.gradualStop.CancelGradualStop();
            car.AllowEmptyParkRelease();
            if (car.HasRuntimeStateAuthority) held.Add(car.NetworkedObject.NetworkId);
        }
        return held;
    }

    // ---- others have left

    public static void OnRemoteUserLeft(string userId)
    {
        foreach (var car in registered.ToArray())
            if (userId.Length > 0 && car.VehicleOwnerUserId == userId) car.ArmKill(KillReason.OwnerGone);
    }

    /// <summary>Frees the player's seats. A car that their peer simulated is taken over by someone who sits in it.</summary>
    public static void OnRemotePlayerLeft_ClearSeats(PlayerRef player)
    {
        foreach (var car in registered.ToArray())
        {
            car.isAbandoned |= car.NetworkedObject.StateAuthority == player;
            car.TickVehicle();
        }
    }

    /// <summary>On the master client: removes cars whose owners have left. The room verifies every user id, so no owner who is present is overlooked.</summary>
    public static bool RunMasterClientOrphanSweep()
    {
        if (!RoomRunner.IsMaster) return false;
        CharacterManager.SweepAbandoned();
        foreach (var car in registered.ToArray())
        {
            if (car.IsKilling)
            {
                car.killRpcEpochHolder = PlayerRef.None;
                car.ProgressKill();
            }
            else if (car.VehicleOwnerUserId.Length > 0 && !car.IsOwnerHere) car.ArmKill(KillReason.OwnerGone);
        }
        return true;
    }

    static VehicleManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        registered.Clear();
        UsedInstance = null;
        (OnVehicleRegistered, OnVehicleSeatMembershipChanged, OnVehicleDespawned) = (null, null, null);
        TradePatience = UsualTradePatience;
    }
}
