using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Input;

/// <summary>
/// Impatient players press the same key, or click in the same place, again and again until something happens. Such presses form a series. It ends with a pause
/// or when the player chooses something else, but not with other presses in between, because drivers go on steering.
/// </summary>
static class PressSeries
{
    const double Pause = 0.6; // seconds without such a press
    const float SamePlace = 40; // units; hands are unsteady

    static readonly List<(object Device, long Key, Vector2 Place, double BeganAt, double PressedAt)> presses = []; // of the last moments

    /// <summary>When the series began that this press belongs to. The present time if there is no such press in this frame.</summary>
    /// <param name="on">the device; any object that stands for it</param>
    /// <param name="at">for mouse and fingers</param>
    public static double BeganAt(object on, long key, Vector2 at = default) => BeganAt(on, key, at, pressedFrom: Clock.UnscaledTime);

    public static void Add(object on, long key, Vector2 at = default)
    {
        presses.RemoveAll(static press => Clock.UnscaledTime >= press.PressedAt + Pause);
        presses.Add((on, key, at, BeganAt(on, key, at, pressedFrom: 0), Clock.UnscaledTime));
    }

    static double BeganAt(object on, long key, Vector2 at, double pressedFrom)
    {
        float near = SamePlace * MathF.Max(1, Display.Scale);
        var same = presses.Where(press => press.Device == on && press.Key == key && press.PressedAt >= pressedFrom && Vector2.Distance(press.Place, at) < near);
        return same.Select(static press => press.BeganAt).Append(Clock.UnscaledTime).Min();
    }

    /// <summary>Call this when the player has chosen what the next press is for.</summary>
    public static void End() => presses.Clear();
}
