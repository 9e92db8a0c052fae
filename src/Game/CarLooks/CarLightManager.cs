using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.CarLooks;

/// <summary>
/// The lights that work while driving. Every peer sets them from the car's replicated switches, and times the blinking of the signals itself;
/// <see cref="CarLamps"/> shows them.
/// </summary>
public sealed class CarLightManager : Component
{
    public enum BlinkState { None, Left, Right, Hazard }

    static CarLightManager() => Statics.ResetWith(static () =>
        OnLeftSignalChanged = OnRightSignalChanged = OnHazardLightChanged = OnHeadlightChanged = OnRearLightChanged = null);

    public float blinkInterval = 0.5f; // s
    public bool isLocalPlayerDriving; // instruments then follow this car

    double nextBlink;

    /// <summary>Raised for the car that the local player drives. The signals report each time they light up or go dark.</summary>
    public static event Action<bool>? OnLeftSignalChanged, OnRightSignalChanged, OnHazardLightChanged, OnHeadlightChanged, OnRearLightChanged;

    public BlinkState currentBlinkState { get; private set; }

    /// <summary>The lit phase of the signals.</summary>
    public bool IsBlinkOn { get; private set; }
    public bool HeadlightOn { get; private set; }
    public bool RearLightOn { get; private set; }
    public bool StopLightsOn { get; private set; }

    public bool IsLeftLit => IsBlinkOn && currentBlinkState is BlinkState.Left or BlinkState.Hazard;
    public bool IsRightLit => IsBlinkOn && currentBlinkState is BlinkState.Right or BlinkState.Hazard;

    public void OnVehicleEnter() => isLocalPlayerDriving = true;

    public void OnVehicleExit()
    {
        Tell(OnHazardLightChanged, false); // no indicator may stay lit on the dashboard
        isLocalPlayerDriving = false;
    }

    public void SetHeadlightState(bool state)
    {
        HeadlightOn = state;
        Tell(OnHeadlightChanged, state);
    }

    public void SetRearLightState(bool state)
    {
        RearLightOn = state;
        Tell(OnRearLightChanged, state);
    }

    public void SetBrakeLightState(bool state) => StopLightsOn = state;

    // ---- signals

    public void SetSignalState(bool left, bool right, bool hazard)
    {
        var wanted = hazard ? BlinkState.Hazard : left ? BlinkState.Left : right ? BlinkState.Right : BlinkState.None;
        if (wanted == currentBlinkState && wanted != BlinkState.None) return; // keeps its rhythm
        Tell(OnLeftSignalChanged, false);
        Tell(OnRightSignalChanged, false);
        if (currentBlinkState == BlinkState.Hazard) Tell(OnHazardLightChanged, false);
        currentBlinkState = wanted;
        PerformBlink(wanted != BlinkState.None);
    }

    protected override void Frame()
    {
        if (currentBlinkState != BlinkState.None && Clock.Time >= nextBlink) PerformBlink(!IsBlinkOn);
    }

    void PerformBlink(bool isLit)
    {
        IsBlinkOn = isLit;
        nextBlink = Clock.Time + blinkInterval;
        var told = currentBlinkState switch
        {
            BlinkState.Left => OnLeftSignalChanged,
            BlinkState.Right => OnRightSignalChanged,
            BlinkState.Hazard => OnHazardLightChanged,
            _ => null,
        };
        Tell(told, isLit);
    }

    void Tell(Action<bool>? listeners, bool state)
    {
        if (isLocalPlayerDriving) listeners?.Invoke(state);
    }
}
