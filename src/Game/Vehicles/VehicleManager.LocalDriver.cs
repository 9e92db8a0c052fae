using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles;

/// <summary>The car that the local player drives. Only there the scripts run that read his input.</summary>
public sealed partial class VehicleManager : IWorldShiftListener
{
    public SceneObject? localScripts; // run where the local player drives the car
    public SceneObject? remoteScripts; // run everywhere else
    public SceneObject? localOrOwnerOrMenu;

    /// <summary>The car that the local player drives, or null.</summary>
    public static VehicleManager? UsedInstance { get; private set; }

    public void SetLocalScriptsState(bool state, bool setPhysicsState)
    {
        if (localScripts != null) localScripts.SetActive(state);
        if (remoteScripts != null) remoteScripts.SetActive(!state);
        if (localOrOwnerOrMenu != null) localOrOwnerOrMenu.SetActive(state || GameState.IsInMenu || IsOwnedByLocalPlayer);
        if (setPhysicsState && carManager != null) carManager.SetLocalPhysicsState(state);
    }

    /// <summary>The player has the wheel of this car, and of no other. A car that cannot be driven refuses him.</summary>
    public void EnableLocalDriverMode()
    {
        if (UsedInstance != null && UsedInstance != this) UsedInstance.DisableLocalDriverMode();
        if (!isUsedByLocalPlayer)
        {
            var values = Values;
            if (values == null || !values.IsLiveDriveReady) return;
            carManager!.OnVehicleEnter();
            SetLocalScriptsState(true, false);
            isUsedByLocalPlayer = true;
        }
        UsedInstance = this;
        References.SetCurrentVehicle(this);
    }

    public void DisableLocalDriverMode()
    {
        if (isUsedByLocalPlayer)
        {
            SetLocalScriptsState(false, false);
            isUsedByLocalPlayer = false;
        }
        if (UsedInstance == this) UsedInstance = null;
    }

    // ---- horn

    public void StartHorn()
    {
        if (vehicleSoundManager != null) vehicleSoundManager.HornDown();
    }

    public void StopHorn()
    {
        if (vehicleSoundManager != null) vehicleSoundManager.HornUp();
    }

    // ---- the origin moves, the car stays where it is

    protected override void Enabled() => WorldOriginManager.Subscribe(this);
    protected override void Disabled() => WorldOriginManager.Unsubscribe(this);
    public void OnWorldShifted(Vector3 delta) => Transform.Position -= delta;
}
