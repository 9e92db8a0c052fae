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

    /// <summary>When the series began that this press belongs to. The present time if there is no such press in this frame.</summary>
    /// <param name="on">the device; any object that stands for it</param>
    /// <param name="at">for mouse and fingers</param>
    public static double BeganAt(object on, long key, Vector2 at = default) =>
        Find(on, key, at) is >= 0 and var same && going[same].PressedAt == Clock.UnscaledTime ? going[same].BeganAt : Clock.UnscaledTime;

    public static void Add(object on, long key, Vector2 at = default)
    {
        double now = Clock.UnscaledTime, began = now;
        going.RemoveAll(series => now >= series.PressedAt + Pause);
        if (Find(on, key, at) is >= 0 and var same)
        {
            began = going[same].BeganAt;
            going.RemoveAt(same);
        }
        going.Add((on, key, at, began, now));
    }

    static int Find(object on, long key, Vector2 at)
    {
        float near = SamePlace * MathF.Max(1, Display.Scale);
        return going.FindLastIndex(series => series.Device == on && series.Key == key && Vector2.Distance(series.Place, at) < near);
    }

    /// <summary>Call this when the player has chosen what the next press is for.</summary>
    public static void End() => going.Clear();
}
