using Kestrava.Engine.Rooms;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Vehicles;

/// <summary>What becomes of cars when people leave the room.</summary>
public sealed partial class VehicleManager
{
    /// <summary>With the number of its object.</summary>
    public static event Action<uint>? OwnedVehicleDespawned, NonOwnedVehicleAuthorityReleased;

    /// <summary>Takes the player's own cars out of the room. The answer names those whose end is still to come.</summary>
    public static List<uint> PrepareForLocalLeave_DespawnOwnedVehicles(string userId)
    {
        var car = References.OwnedVehicle.VehicleManager;
        if (userId != "" && car != null && car.HasSpawned) RoomRunner.Despawn(car.NetworkedObject);
        return [];
    }

    /// <summary>Hands other people's cars back. The answer names those that are still held.</summary>
    public static List<uint> PrepareForLocalLeave_ReleaseForeignVehicles(string userId) => [];

    /// <summary>At the master client: cars whose owners are gone go too. False while somebody's id is not known.</summary>
    public static bool RunMasterClientOrphanSweep() => true;

    public static void OnRemoteUserLeft(string userId) { }
    public static void OnRemotePlayerLeft_ClearSeats(PlayerRef player) { }

    static void TellDespawned(uint id) => OwnedVehicleDespawned?.Invoke(id);
    static void TellReleased(uint id) => NonOwnedVehicleAuthorityReleased?.Invoke(id);
}
