using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Realtime;

namespace Kestrava.Game.Vehicles;

/// <summary>
/// Removes a car from the room when its owner sends it away or has left. The peer with authority despawns it; any other claims the car, or asks that peer.
/// </summary>
public sealed partial class VehicleManager
{
    public enum KillReason { None, OwnerCommand, OwnerGone }

    KillReason killReason;
    PlayerRef killRpcEpochHolder; // the peer that was last asked to despawn the car, so that each is asked once

    /// <summary>The car is being removed: nobody can get in any more.</summary>
    public bool IsKilling => killReason != KillReason.None;

    /// <summary>Its owner has sent it away.</summary>
    public bool IsSentAway => killReason == KillReason.OwnerCommand;

    /// <summary>On every peer, while the car can still be read.</summary>
    public static event Action<VehicleManager>? OnVehicleDespawned;

    /// <summary>
    /// Another player is racing in this car, and without it would lose the race and the stake. It stays until that is over, even if its owner leaves or the
    /// racer has got out for a moment.
    /// </summary>
    public bool IsLentToRacer => lastAtWheel is var racer && racer != null && !IsOwnedBy(racer)
        && (racer.IsInOwnEvent || RaceSessionTracker.Instance?.IsRacing(racer.NetworkedObject.InputAuthority) == true);

    /// <summary>Removes the owner's car from the room, even if someone else is driving it.</summary>
    public bool DespawnWithOccupantCleanup() => ArmKill(KillReason.OwnerCommand);

    bool ArmKill(KillReason reason)
    {
        if (!HasSpawned || !RoomRunner.IsRunning || reason == KillReason.OwnerGone && IsLentToRacer) return false;
        if (!IsKilling)
        {
            killReason = reason;
            GameLog.Info($"[VehicleManager] Despawn started: {(reason == KillReason.OwnerGone ? "owner left the session" : "owner commanded it")}. "
                + $"car='{Name}' owner='{VehicleOwnerUserId}' hasSA={HasRuntimeStateAuthority} sa={NetworkedObject.StateAuthority}");
        }
        killRpcEpochHolder = PlayerRef.None;
        ProgressKill();
        return true;
    }

    void ProgressKill()
    {
        if (killReason == KillReason.OwnerGone && IsOwnerHere) DisarmKillToLive();
        else if (HasRuntimeStateAuthority)
        {
            GameLog.Info($"[VehicleManager] Despawning now ({WhyKilled}). car='{Name}' SA={NetworkedObject.StateAuthority}");
            RoomRunner.Despawn(NetworkedObject);
        }
        else if (IsSaClaimable)
        {
            GameLog.Info($"[VehicleManager] Requesting state authority to despawn. car='{Name}' current={NetworkedObject.StateAuthority}");
            NetworkedObject.RequestAuthority();
        }
        else if (killRpcEpochHolder != NetworkedObject.StateAuthority) AskHolderToDespawn();
    }

    string WhyKilled => killReason == KillReason.OwnerGone ? "owner left" : "owner commanded";

    void AskHolderToDespawn()
    {
        killRpcEpochHolder = NetworkedObject.StateAuthority;
        GameLog.Info($"[VehicleManager] Asking state authority {killRpcEpochHolder} to despawn ({WhyKilled}). car='{Name}'");
        if (killReason == KillReason.OwnerGone) RPC_DespawnDueToOwnerLeft();
        else RPC_RequestDespawnVehicle();
    }

    /// <summary>The owner came back before the car was removed.</summary>
    void DisarmKillToLive()
    {
        GameLog.Info($"[VehicleManager] Despawn cancelled: owner is present again. car='{Name}' hasSA={HasRuntimeStateAuthority}");
        killReason = KillReason.None;
        if (HasRuntimeStateAuthority) SyncDrivingPhysics();
        TickVehicle();
        EvaluateLocalDriverControl();
    }

    internal const string BackWithOwner = "The car is back with its owner.", LeftWithOwner = "The car left with its owner.";

    public bool IsOwnerHere => IsHere(VehicleOwnerUserId);
    public static bool IsHere(string userId) => GetPlayerFromUserId(userId) is { IsNone: false };

    /// <summary>
    /// The message for a player who had borrowed the car. If this peer still had the authority, its connection was down, and the room has given the car to
    /// another peer.
    /// </summary>
    public string WhyTakenBack => HasRuntimeStateAuthority && !IsKilling ? "You lost the connection."
        : IsOwnerHere ? BackWithOwner : LeftWithOwner;

    static PlayerRef GetPlayerFromUserId(string userId)
    {
        foreach (var player in RoomRunner.Players)
            if (userId.Length > 0 && RoomRunner.UserIdOf(player) == userId) return player;
        return PlayerRef.None;
    }

    /// <summary>Only the owner can have the car removed. An owner who has just joined cannot know that someone is racing in it.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestDespawnVehicle(CallInfo call)
    {
        if (IsOwnedBy(call.Sender)) StartRoutine(GiveBack());
        else GameLog.Warn($"[VehicleManager] Despawn RPC denied. car='{Name}' source={call.Sender} "
            + $"owner='{VehicleOwnerUserId}' sa={NetworkedObject.StateAuthority}");
    }

    IEnumerator<Wait> GiveBack()
    {
        yield return Wait.Until(() => !IsLentToRacer);
        ArmKill(KillReason.OwnerCommand);
    }

    /// <summary>Any peer may report that the owner has left; this one checks it.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void DespawnDueToOwnerLeft()
    {
        if (VehicleOwnerUserId.Length == 0) return;
        if (!IsOwnerHere) ArmKill(KillReason.OwnerGone);
        else
        {
            GameLog.Warn($"[VehicleManager] Owner-left despawn RPC denied: owner is still in session. car='{Name}' owner={VehicleOwnerUserId}");
            if (killReason == KillReason.OwnerGone) DisarmKillToLive();
        }
    }

    protected override void Despawned()
    {
        GameLog.Info($"[VehicleManager] Despawned. car='{Name}' id={NetworkedObject.NetworkId} wasDespawning={IsKilling} hasState={HasRuntimeStateAuthority}");
        carManager.chunkPresentationController.OnPresentationActiveChanged -= FollowGround;
        carManager.motionSync.Jumped -= HandleJump;
        registered.Remove(this);
        CharacterManager.OnSeatedVehicleDespawned(this);
        DisableLocalDriverMode();
        IntangibilityUtility.Forget(this);
        OnVehicleDespawned?.Invoke(this);
        LobbyTrade_Refused();
        SettleDespawned();
        SaveWhatDrivingChanged();
    }

    protected override void Quitting()
    {
        if (HasSpawned) SaveWhatDrivingChanged();
    }

    /// <summary>Fuel, dirt and oil, for the next time that this car comes from the garage.</summary>
    public void SaveWhatDrivingChanged()
    {
        if (!IsLeftBehind) Values.SaveFuelGrimeAndOilState();
    }
}
