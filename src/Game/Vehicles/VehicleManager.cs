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

/// <summary>A car as an object of the room: whose it is, who sits in it, and which peer simulates it.</summary>
[Costly]
public sealed partial class VehicleManager : NetworkedComponent, IGhost
{
    [Needed] public CarManager carManager = null!;
    [Needed] public Rigidbody vehicleRigidbody = null!;
    [Needed] public VehicleVisualChanger vehicleVisualChanger = null!;
    [Needed] public VehicleSoundManager vehicleSoundManager = null!;

    [Replicated, Characters(8)] public partial string VehicleOwnerUserId { get; set; }
    [Replicated] public partial bool IsLocked { get; private set; }

    /// <summary>It drives through other cars and people.</summary>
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
        if (HasRuntimeStateAuthority && !HasDriver) carManager.carController.LeaveVehicle(); // it was perhaps called to a hillside by somebody on foot
        OnVehicleRegistered?.Invoke(NetworkedObject, this);
        GameLog.Info($"[VehicleManager] Spawned. car='{Name}' id={NetworkedObject.NetworkId} hasSA={HasRuntimeStateAuthority} "
            + $"sa={NetworkedObject.StateAuthority} owner='{VehicleOwnerUserId}' pending={NameOf(pendingDriver)}");
        OnIntangibleChanged();
        EnsureCarInternalStateAuthority();
        if (PassengerCount > 0 && !HasRuntimeStateAuthority) HearSeats(); // whoever brings it makes its values good first
        if (IsLeftBehind && !HasRuntimeStateAuthority) ArmKill(KillReason.OwnerCommand);
        else TickVehicle();
        StartRoutine(KeepDriven());
        StartRoutine(GiveWay());
        StartRoutine(AskForWay());
        StartRoutine(KeepOutOfReach());
    }

    /// <summary>The player brought it before his game broke off. He comes with another one, and nobody knows any more which of his it was.</summary>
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
        if (!isGhost && CharacterManager.LocalInstance is var walker && walker != null) walker.WalkOutOfOthers(); // whoever drives it cannot feel him
    }

    /// <summary>
    /// Pictures come late: whoever has just driven out of somebody, and is no ghost any more, may still be seen in him.
    /// When a line breaks in a race, nobody runs into the pictures of those in front. Nor does a changed game hurl anybody off the road, or a stranger
    /// spoil a race, be it with a car that he has left on its course. An event that one drives alone is a race against the clock.
    /// </summary>
    bool IsNoObstacle => IsIntangible || carManager.motionSync.IsAstray
        || RaceSessionTracker.Instance?.AreApart(RoomRunner.LocalPlayer, HasDriver ? NetworkedObject.StateAuthority : PlayerRef.None) == true
        || UsedInstance != this && (IsInOwnEvent || UsedInstance != null && UsedInstance.IsInOwnEvent);

    bool IsInOwnEvent => currentDriver is var driver && driver != null && driver.IsInOwnEvent;

    bool isOutOfReach; // on this peer only

    /// <summary>Its picture may have leapt into somebody, and would hurl him away.</summary>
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

    /// <summary>An owner who could not load the car before does so with the authority.</summary>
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

    /// <summary>Whoever simulates the car switches its body on once the values are good, everybody else switches it off.</summary>
    public void SyncDrivingPhysics()
    {
        var values = Values;
        if (HasRuntimeStateAuthority) values.ReapplyModelSpecAnchors();
        bool simulates = HasRuntimeStateAuthority && values.IsReadyForConsumers && carManager.chunkPresentationController.IsPresentationActive;
        carManager.SetLocalPhysicsState(simulates);
        if (simulates) carManager.carSuspensionManager.RefreshCurrentSuspensionContext();
    }

    /// <summary>A car whose owner went far away without it waits there, or it would fall once the ground is gone.</summary>
    void FollowGround(bool isThere)
    {
        if (HasRuntimeStateAuthority) SyncDrivingPhysics();
    }

    // ---- the telemetry has a holder of its own, who must be the car's

    public void RegisterCarInternalStateId(uint networkId)
    {
        if (!HasRuntimeStateAuthority) return;
        if (InternalStateId == 0) InternalStateId = networkId;
        EnsureCarInternalStateAuthority();
    }

    public void OnCarInternalStateAuthorityChanged() => EnsureCarInternalStateAuthority();

    /// <summary>Not by its number: whoever held the car before may have written any.</summary>
    void EnsureCarInternalStateAuthority()
    {
        if (HasRuntimeStateAuthority) carManager.carInternalState.NetworkedObject.RequestAuthority();
    }
}
