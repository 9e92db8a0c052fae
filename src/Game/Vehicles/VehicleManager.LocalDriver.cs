using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles;

/// <summary>The car that the local player drives. Only there the scripts run that read his input.</summary>
public sealed partial class VehicleManager : IWorldShiftListener
{
    [Needed] public SceneObject localScripts = null!; // run where the local player drives the car
    [Needed] public SceneObject remoteScripts = null!; // run everywhere else
    public SceneObject? localOrOwnerOrMenu;

    /// <summary>The car that the local player drives, or null.</summary>
    public static VehicleManager? UsedInstance { get; private set; }

    /// <summary>The local player's person sits at the wheel, and his pedals belong to this car.</summary>
    public bool isUsedByLocalPlayer => UsedInstance == this;

    public void SetLocalScriptsState(bool state, bool setPhysicsState)
    {
        localScripts.SetActive(state);
        remoteScripts.SetActive(!state);
        if (localOrOwnerOrMenu != null) localOrOwnerOrMenu.SetActive(state || GameState.IsInMenu || IsOwnedByLocalPlayer);
        if (setPhysicsState) carManager.SetLocalPhysicsState(state);
    }

    /// <summary>The player has the wheel of this car, and of no other. A car that cannot be driven refuses him.</summary>
    public void EnableLocalDriverMode()
    {
        if (isUsedByLocalPlayer || !Values.IsLiveDriveReady) return;
        if (UsedInstance != null) UsedInstance.DisableLocalDriverMode();
        if (vehicleRigidbody.IsKinematic) SyncDrivingPhysics(); // it had rolled out and stood still
        carManager.OnVehicleEnter();
        SetLocalScriptsState(true, false);
        UsedInstance = this;
        References.SetCurrentVehicle(this);
        TryAutoDelist();
    }

    public void DisableLocalDriverMode()
    {
        if (!isUsedByLocalPlayer) return;
        StopHorn(); // nobody hears the button being let go any more
        SetLocalScriptsState(false, false);
        UsedInstance = null;
    }

    /// <summary>Holds the car where it stands, whatever the pedals say.</summary>
    public void SetRaceStagingHold(bool enabled)
    {
        if (carManager != null && carManager.carController != null) carManager.carController.SetRaceStagingHold(enabled);
    }

    public void SetSteeringLocked(bool locked)
    {
        if (carManager != null && carManager.carController != null) carManager.carController.SetSteeringLocked(locked);
    }

    // ---- the origin moves, the car stays where it is

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);
    public void OnWorldShifted(Vector3 delta) => Transform.Position -= delta;
}
