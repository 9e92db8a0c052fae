using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.CarLooks;

/// <summary>The lights that work while driving.</summary>
public sealed class CarLightManager : Component
{
    public bool leftSignalOn, rightSignalOn, hazardLightOn, brakeLightOn;
    public float blinkInterval = 0.5f; // s
    public bool isLocalPlayerDriving; // the dashboard then follows this car

    double blinkingSince;

    public bool HeadlightOn { get; private set; }
    public bool RearLightOn { get; private set; }
    public bool StopLightsOn { get; private set; }

    /// <summary>Whether a signal blinks at all.</summary>
    public bool IsBlinking { get; private set; }

    /// <summary>The lit phase of the signals.</summary>
    public bool IsBlinkOn => IsBlinking && (Clock.Time - blinkingSince) % (2 * blinkInterval) < blinkInterval;

    public static event Action<bool>? OnHeadlightChanged, OnRearLightChanged;

    public void SetHeadlightState(bool on)
    {
        HeadlightOn = on;
        RefreshStopLights();
        if (isLocalPlayerDriving) OnHeadlightChanged?.Invoke(on);
    }

    public void SetRearLightState(bool on)
    {
        RearLightOn = on;
        if (isLocalPlayerDriving) OnRearLightChanged?.Invoke(on);
    }

    public void RefreshStopLights() => StopLightsOn = brakeLightOn;

    public void UpdateBlinkState()
    {
        bool blinks = hazardLightOn || leftSignalOn || rightSignalOn;
        if (blinks && !IsBlinking) blinkingSince = Clock.Time;
        IsBlinking = blinks;
    }
}
