using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Interface.Screens;

/// <summary>How long the player stays on a screen.</summary>
public class ScreenVisit
{
    double begin;

    public bool IsOn { get; private set; }

    public void Begin() => (IsOn, begin) = (true, Clock.SinceStart);

    /// <summary>False when nobody was there.</summary>
    public bool TryEnd(out int seconds)
    {
        bool wasOn = IsOn;
        IsOn = false;
        seconds = Math.Max(0, Maths.RoundToInt((float)(Clock.SinceStart - begin)));
        return wasOn;
    }
}
