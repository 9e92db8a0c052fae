using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Screens;

/// <summary>Measures how long the player stays on a screen.</summary>
public class ScreenVisit
{
    double begin;

    public bool IsOn { get; private set; }

    public void Begin() => (IsOn, begin) = (true, Clock.SinceStart);

    /// <summary>Returns false if no visit was in progress.</summary>
    public bool TryEnd(out int seconds)
    {
        bool wasOn = IsOn;
        IsOn = false;
        seconds = Math.Max(0, Maths.RoundToInt((float)(Clock.SinceStart - begin)));
        return wasOn;
    }
}
