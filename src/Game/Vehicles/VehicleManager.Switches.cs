using Kestrava.Game.Foundation;

namespace Kestrava.Game.Vehicles;

/// <summary>The state of a car's switches, for the screens.</summary>
public readonly record struct VehicleStateForUI(
    bool IsLocked, bool leftSignal, bool rightSignal, bool hazardLight, bool headlight, bool rearLight, bool ignitionOn);

/// <summary>The switches that the driver uses. Each method returns the state after the change.</summary>
public sealed partial class VehicleManager
{
    public VehicleStateForUI GetVehicleStateForUI()
    {
        carManager.TryGetLightState(out bool left, out bool right, out bool hazard, out _, out bool head, out bool rear, out bool ignition);
        return new(HasSpawned && IsLocked, left, right, hazard, head, rear, ignition);
    }

    /// <summary>Only the owner can lock the car.</summary>
    public bool ChangeLockState()
    {
        if (IsOwnedByLocalPlayer && HasRuntimeStateAuthority) IsLocked = !IsLocked;
        else GameLog.Warn("[VehicleManager] ChangeLockState denied: must be owner + state authority.");
        return HasSpawned && IsLocked;
    }

    public bool ChangeLeftSignalState() => carManager.ChangeLeftSignalState();
    public bool ChangeRightSignalState() => carManager.ChangeRightSignalState();
    public bool ChangeHazardLightState() => carManager.ChangeHazardLightState();
    public bool ChangeHeadlightState() => carManager.ChangeHeadlightState();
    public bool ChangeBrakeLightState(bool state) => carManager.ChangeBrakeLightState(state);

    public void StartHorn() => vehicleSoundManager.HornDown();
    public void StopHorn() => vehicleSoundManager.HornUp();
}
