using Kestrava.Game.World.Daytime;

namespace Kestrava.Game.Driving;

/// <summary>Ignition and lights. Every switch returns the resulting state; without ignition all lights are off.</summary>
public sealed partial class CarManager
{
    bool headlightBeforeOff;
    bool hasChosenHeadlight; // the driver has switched the headlights since getting in
    bool isLitForNight;      // the headlights went on automatically

    public event Action<bool>? OnIgnitionStateChanged;

    public bool ToggleIgnitionState()
    {
        if (!HasNetworkState) return false;
        SetIgnitionState(!IgnitionOn);
        return IsIgnitionOn;
    }

    /// <summary>Switching off turns off all lights; switching on restores only the headlights.</summary>
    public void SetIgnitionState(bool state)
    {
        if (!HasRuntimeStateAuthority) return;
        bool changes = IgnitionOn != state;
        IgnitionOn = state;
        if (changes) OnIgnitionStateChanged?.Invoke(state);
        RearLight = state && transmission.currentGear == -1;
        if (state) Headlight = headlightBeforeOff;
        else
        {
            headlightBeforeOff = Headlight;
            Headlight = LeftSignal = RightSignal = HazardLight = BrakeLight = false;
        }
        ShowLights();
    }

    public bool ChangeLeftSignalState()
    {
        if (!HasRuntimeStateAuthority) return HasNetworkState && LeftSignal;
        if (!IgnitionOn) return false;
        LeftSignal = !LeftSignal;
        if (LeftSignal) RightSignal = false;
        return LeftSignal;
    }

    public bool ChangeRightSignalState()
    {
        if (!HasRuntimeStateAuthority) return HasNetworkState && RightSignal;
        if (!IgnitionOn) return false;
        RightSignal = !RightSignal;
        if (RightSignal) LeftSignal = false;
        return RightSignal;
    }

    public bool ChangeHazardLightState()
    {
        if (!HasRuntimeStateAuthority || !IgnitionOn) return HasNetworkState && HazardLight;
        HazardLight = !HazardLight;
        LeftSignal = RightSignal = false;
        return HazardLight;
    }

    public bool ChangeHeadlightState()
    {
        if (HasRuntimeStateAuthority) Headlight = IgnitionOn && !Headlight;
        (hasChosenHeadlight, isLitForNight) = (true, false);
        return HasNetworkState && Headlight;
    }

    /// <summary>The headlights go on at nightfall, and off in the morning, until the driver switches them.</summary>
    void LightUpAtNight()
    {
        bool isNight = NetworkTimeController.IsNight;
        if (!IgnitionOn || hasChosenHeadlight || (isNight ? Headlight && isLitForNight : !isLitForNight)) return;
        Headlight = isLitForNight = isNight;
    }

    public bool ChangeBrakeLightState(bool state)
    {
        if (HasRuntimeStateAuthority) BrakeLight = IgnitionOn && state;
        return HasNetworkState && BrakeLight;
    }

    public bool SetRearLightState(bool state)
    {
        if (HasRuntimeStateAuthority) RearLight = IgnitionOn && state;
        return HasNetworkState && RearLight;
    }

    /// <summary>False, with all lights off, before the car has spawned in a room.</summary>
    public bool TryGetLightState(out bool left, out bool right, out bool hazard, out bool brake, out bool head, out bool rear, out bool ignition)
    {
        left = right = hazard = brake = head = rear = ignition = false;
        if (HasNetworkState)
            (left, right, hazard, brake, head, rear, ignition) = (LeftSignal, RightSignal, HazardLight, BrakeLight, Headlight, RearLight, IgnitionOn);
        return HasNetworkState;
    }

    // ---- what every peer shows when it sees a change

    void ShowLights()
    {
        ShowSignals();
        ShowBrakeLight();
        ShowHeadlight();
        ShowRearLight();
    }

    void ShowSignals() => carLightManager.SetSignalState(LeftSignal, RightSignal, HazardLight);
    void ShowBrakeLight() => carLightManager.SetBrakeLightState(BrakeLight);
    void ShowHeadlight() => carLightManager.SetHeadlightState(Headlight);
    void ShowRearLight() => carLightManager.SetRearLightState(RearLight);

    void LightUpForShowroom()
    {
        carLightManager.SetHeadlightState(true);
        carLightManager.SetBrakeLightState(true);
    }

    void TellIgnition() => OnIgnitionStateChanged?.Invoke(IsIgnitionOn);
}
