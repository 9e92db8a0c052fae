using System.Numerics;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Input;

/// <summary>
/// Impatient players press the same key, or click in the same place, again and again until something happens. Such presses form a series. It ends with a pause
/// or when the player presses something else.
/// </summary>
static class PressSeries
{
    const double Pause = 0.6; // seconds without a press
    const float SamePlace = 40; // pixels; hands are unsteady

    static object? device;
    static long code;
    static Vector2 place;
    static double beganAt, pressedAt;

    /// <summary>When the series began that a press in this frame belongs to. The present time if there is none.</summary>
    public static double BeganAt => pressedAt == Clock.UnscaledTime ? beganAt : Clock.UnscaledTime;

    /// <param name="on">the device; any object that stands for it</param>
    /// <param name="at">for mouse and fingers</param>
    public static void Add(object on, long key, Vector2 at = default)
    {
        bool goesOn = on == device && key == code && Vector2.Distance(at, place) < SamePlace && Clock.UnscaledTime < pressedAt + Pause;
        if (!goesOn) beganAt = Clock.UnscaledTime;
        (device, code, place, pressedAt) = (on, key, at, Clock.UnscaledTime);
    }

    /// <summary>Call this when the player has chosen what the next press is for.</summary>
    public static void End() => (device, pressedAt) = (null, double.NegativeInfinity);
}
