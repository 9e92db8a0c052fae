using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles;

/// <summary>The car that the local player drives. Scripts that read the player's input run only there.</summary>
public sealed partial class VehicleManager : IWorldShiftListener
{
    [Needed] public SceneObject localScripts = null!; // run where the local player drives the car
    [Needed] public SceneObject remoteScripts = null!; // run everywhere else
    public SceneObject? localOrOwnerOrMenu;

    /// <summary>The car that the local player drives, or null.</summary>
    public static VehicleManager? UsedInstance { get; private set; }

    /// <summary>The local player's character is at the wheel, and the player's input controls this car.</summary>
    public bool isUsedByLocalPlayer => UsedInstance == this;

    public void SetLocalScriptsState(bool state, bool setPhysicsState)
    {
        localScripts.SetActive(state);
        remoteScripts.SetActive(!state);
        if (localOrOwnerOrMenu != null) localOrOwnerOrMenu.SetActive(state || GameState.IsInMenu || IsOwnedByLocalPlayer);
        if (setPhysicsState) carManager.SetLocalPhysicsState(state);
    }

    /// <summary>Gives the player control over this car and over no other, unless it cannot be driven.</summary>
    public void EnableLocalDriverMode()
    {
        if (isUsedByLocalPlayer || !Values.IsLiveDriveReady) return;
        if (UsedInstance != null) UsedInstance.DisableLocalDriverMode();
        if (vehicleRigidbody.IsKinematic) SyncDrivingPhysics(); // physics were off since it rolled to a stop
        carManager.OnVehicleEnter();
        SetLocalScriptsState(true, false);
        UsedInstance = this;
        References.SetCurrentVehicle(this);
        TryAutoDelist();
    }

    public void DisableLocalDriverMode()
    {
        if (!isUsedByLocalPlayer) return;
        StopHorn(); // the release of the button would no longer be noticed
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
