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

    static readonly List<(object Device, long Key, Vector2 Place, double BeganAt, double PressedAt)> going = [];
    static double beganAt, pressedAt;

    /// <summary>When the series began that a press in this frame belongs to; of several, the latest. The present time if there is none.</summary>
    public static double BeganAt => pressedAt == Clock.UnscaledTime ? beganAt : Clock.UnscaledTime;

    /// <param name="on">the device; any object that stands for it</param>
    /// <param name="at">for mouse and fingers</param>
    public static void Add(object on, long key, Vector2 at = default)
    {
        double now = Clock.UnscaledTime;
        float near = SamePlace * MathF.Max(1, Display.Scale);
        going.RemoveAll(series => now >= series.PressedAt + Pause);
        int same = going.FindIndex(series => series.Device == on && series.Key == key && Vector2.Distance(series.Place, at) < near);
        double began = same < 0 ? now : going[same].BeganAt;
        if (same >= 0) going.RemoveAt(same);
        going.Add((on, key, at, began, now));
        (beganAt, pressedAt) = (pressedAt == now ? Math.Max(beganAt, began) : began, now);
    }

    /// <summary>Call this when the player has chosen what the next press is for.</summary>
    public static void End()
    {
        going.Clear();
        pressedAt = double.NegativeInfinity;
    }
}
