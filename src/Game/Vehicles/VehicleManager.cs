using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Driving;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles.Intangibility;

namespace Kestrava.Game.Vehicles;

/// <summary>A car as an object of the room: its owner, its occupants, and the peer that simulates it.</summary>
[Costly]
public sealed partial class VehicleManager : NetworkedComponent, IGhost
{
    [Needed] public CarManager carManager = null!;
    [Needed] public Rigidbody vehicleRigidbody = null!;
    [Needed] public VehicleVisualChanger vehicleVisualChanger = null!;
    [Needed] public VehicleSoundManager vehicleSoundManager = null!;

    [Replicated, Characters(8)] public partial string VehicleOwnerUserId { get; set; }
    [Replicated] public partial bool IsLocked { get; private set; }

    /// <summary>The car passes through other cars and characters.</summary>
    [Replicated(OnChanged = nameof(OnIntangibleChanged))] public partial bool IsIntangible { get; set; }
    [Replicated] internal partial uint InternalStateId { get; set; }

    public bool HasRuntimeStateAuthority => HasStateAuthority;

    public bool IsOwnedByLocalPlayer => HasSpawned
        && RoomRunner.UserIdOf(RoomRunner.LocalPlayer) is { Length: > 0 } localUser && VehicleOwnerUserId == localUser;

    protected override void Created() => seats = Get<CarSeats>();

    protected override void Spawned()
    {
        registered.Add(this);
        suppressEmptyParkRelease = HasRuntimeStateAuthority;
        SetLocalScriptsState(false, false);
        carManager.chunkPresentationController.OnPresentationActiveChanged += FollowGround;
        carManager.motionSync.Jumped += HandleJump;
        SyncDrivingPhysics();
        if (HasRuntimeStateAuthority && !HasDriver) carManager.carController.LeaveVehicle(); // brakes it: a player on foot may have called it to a hillside
        OnVehicleRegistered?.Invoke(NetworkedObject, this);
        GameLog.Info($"[VehicleManager] Spawned. car='{Name}' id={NetworkedObject.NetworkId} hasSA={HasRuntimeStateAuthority} "
            + $"sa={NetworkedObject.StateAuthority} owner='{VehicleOwnerUserId}' pending={NameOf(pendingDriver)}");
        OnIntangibleChanged();
        EnsureCarInternalStateAuthority();
        if (PassengerCount > 0 && !HasRuntimeStateAuthority) HearSeats(); // the peer that spawns it loads its values first
        if (IsLeftBehind && !HasRuntimeStateAuthority) ArmKill(KillReason.OwnerCommand);
        else TickVehicle();
        StartRoutine(KeepDriven());
        StartRoutine(GiveWay());
        StartRoutine(AskForWay());
        StartRoutine(KeepOutOfReach());
    }

    /// <summary>
    /// The local player's car from before the game crashed. The player returns with another one, and it is no longer known which of their cars this was.
    /// </summary>
    bool IsLeftBehind => IsOwnedByLocalPlayer && Values.ownedCarKey.Length == 0 && !isBeingPaid;

    protected override void StateChanged(ReadOnlySpan<string> properties)
    {
        if (properties.Contains(nameof(NetworkPassengers))) HearSeats();
    }

    bool IGhost.CanHaunt => true;

    void OnIntangibleChanged()
    {
        bool isGhost = IsIntangible || isOutOfReach;
        IntangibilityUtility.ApplyLocal(this, isGhost);
        if (!isGhost && CharacterManager.LocalInstance is var walker && walker != null) walker.WalkOutOfOthers(); // a remote car does not push the player out
    }

    /// <summary>
    /// The local player passes through this car if it is intangible, if its shown position cannot be trusted, or if only one of the two takes part in a
    /// race or offline event; that includes cars left on the course. Since cars are shown late, one that is no longer intangible may still overlap another
    /// here.
    /// </summary>
    bool IsNoObstacle => IsIntangible || carManager.motionSync.IsAstray
        || RaceSessionTracker.Instance?.AreApart(RoomRunner.LocalPlayer, HasDriver ? NetworkedObject.StateAuthority : PlayerRef.None) == true
        || UsedInstance != this && (IsInOwnEvent || UsedInstance != null && UsedInstance.IsInOwnEvent);

    bool IsInOwnEvent => currentDriver is var driver && driver != null && driver.IsInOwnEvent;

    bool isOutOfReach; // intangible on this peer only

    /// <summary>The car may have been shown suddenly inside another one, and would throw it aside.</summary>
    void HandleJump()
    {
        isOutOfReach = true;
        OnIntangibleChanged();
    }

    IEnumerator<Wait> KeepOutOfReach()
    {
        while (true)
        {
            yield return Wait.Until(() => isOutOfReach || IsNoObstacle);
            isOutOfReach = true;
            OnIntangibleChanged();
            yield return Wait.Until(() => !IsNoObstacle && !IntangibilityUtility.HasActorOverlap(this));
            isOutOfReach = false;
            OnIntangibleChanged();
        }
    }

    // ---- the car's values

    CarValuesManager Values => carManager.carValuesManager;

    /// <summary>Loads the values of the owner's car, if that was not possible before this peer had the authority.</summary>
    void TryInitializeOwnedCarIfNeeded()
    {
        var values = Values;
        if (values.ownedCarKey.Length == 0 || !IsOwnedByLocalPlayer) return;
        values.TryFlushPendingVisualRevert();
        if (!values.IsReadyForConsumers) values.InitializeCar();
        else
        {
            values.TakeBack();
            values.TakeUpDecals();
        }
    }

    /// <summary>Enables the car's physics on the peer with authority, once its values are loaded, and disables it on all others.</summary>
    public void SyncDrivingPhysics()
    {
        var values = Values;
        if (HasRuntimeStateAuthority) values.ReapplyModelSpecAnchors();
        bool simulates = HasRuntimeStateAuthority && values.IsReadyForConsumers && carManager.chunkPresentationController.IsPresentationActive;
        carManager.SetLocalPhysicsState(simulates);
        if (simulates) carManager.carSuspensionManager.RefreshCurrentSuspensionContext();
    }

    /// <summary>Pauses a car whose owner has gone far away without it: it would fall once the ground is unloaded.</summary>
    void FollowGround(bool isThere)
    {
        if (HasRuntimeStateAuthority) SyncDrivingPhysics();
    }

    // ---- the telemetry object has an authority of its own, which must be the car's

    public void RegisterCarInternalStateId(uint networkId)
    {
        if (!HasRuntimeStateAuthority) return;
        if (InternalStateId == 0) InternalStateId = networkId;
        EnsureCarInternalStateAuthority();
    }

    public void OnCarInternalStateAuthorityChanged() => EnsureCarInternalStateAuthority();

    /// <summary>Ignores the replicated id, which a previous authority could have set to anything.</summary>
    void EnsureCarInternalStateAuthority()
    {
        if (HasRuntimeStateAuthority) carManager.carInternalState.NetworkedObject.RequestAuthority();
    }
}
