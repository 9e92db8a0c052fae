using Kestrava.Engine.Rooms;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>How a car leaves the room: because its owner wants it, or because he is gone. Whoever holds it takes it out; who doesn't, claims it or asks.</summary>
public sealed partial class VehicleManager
{
    public enum KillReason { None, OwnerCommand, OwnerGone }

    KillReason killReason;
    PlayerRef askedHolder; // to take the car out; once each

    /// <summary>The car is being taken out of the world: nobody gets in any more.</summary>
    public bool IsKilling => killReason != KillReason.None;

    /// <summary>On every peer, while the car can still be read.</summary>
    public static event Action<VehicleManager>? OnVehicleDespawned;

    /// <summary>Takes the owner's car out of the room, whoever drives it.</summary>
    public bool DespawnWithOccupantCleanup() => ArmKill(KillReason.OwnerCommand);

    bool ArmKill(KillReason reason)
    {
        if (!HasSpawned || !RoomRunner.IsRunning) return false;
        GameLog.Info($"[VehicleManager] Despawn started: {(reason == KillReason.OwnerGone ? "owner left the session" : "owner commanded it")}. car='{Name}'");
        if (!IsKilling) killReason = reason;
        askedHolder = PlayerRef.None;
        ProgressKill();
        return true;
    }

    void ProgressKill()
    {
        if (killReason == KillReason.OwnerGone && IsOwnerHere) DisarmKillToLive();
        else if (HasRuntimeStateAuthority) RoomRunner.Despawn(NetworkedObject);
        else if (!IsHeldByLivePlayer) NetworkedObject.RequestAuthority();
        else if (askedHolder != NetworkedObject.StateAuthority)
        {
            askedHolder = NetworkedObject.StateAuthority;
            RPC_RequestDespawnVehicle();
        }
    }

    /// <summary>The owner came back before his car was gone.</summary>
    void DisarmKillToLive()
    {
        GameLog.Info($"[VehicleManager] Despawn cancelled: owner is present again. car='{Name}'");
        killReason = KillReason.None;
        if (HasRuntimeStateAuthority) SyncDrivingPhysics();
        TickVehicle();
        EvaluateLocalDriverControl();
    }

    bool IsOwnerHere => FindPlayer(VehicleOwnerUserId) is { IsNone: false };

    static PlayerRef FindPlayer(string userId)
    {
        foreach (var player in RoomRunner.Players)
            if (userId.Length > 0 && RoomRunner.UserIdOf(player) == userId) return player;
        return PlayerRef.None;
    }

    /// <summary>The owner may always ask; anybody else only once the owner is gone.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestDespawnVehicle(CallInfo call)
    {
        if (IsOwnedBy(call.Sender)) ArmKill(KillReason.OwnerCommand);
        else if (VehicleOwnerUserId.Length > 0 && !IsOwnerHere) ArmKill(KillReason.OwnerGone);
        else GameLog.Warn($"[VehicleManager] Despawn RPC denied. car='{Name}' source={call.Sender} owner='{VehicleOwnerUserId}'");
    }

    protected override void Despawned()
    {
        Surroundings.OnPresentationActiveChanged -= FollowGround;
        CharacterManager.OnSeatedVehicleDespawned(this);
        DisableLocalDriverMode();
        registered.Remove(this);
        OnVehicleDespawned?.Invoke(this);
        LobbyTrade_Refused();
        TellDespawned(NetworkedObject.NetworkId);
        if (!IsLeftBehind) Values.SaveFuelGrimeAndOilState();
    }
}
