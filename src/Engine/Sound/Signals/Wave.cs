namespace Kestrava.Engine.Sound.Signals;

/// <summary>Functions of a phase, which runs from 0 to 1 in one turn.</summary>
public static class Wave
{
    /// <summary>A sine from two parabolas, accurate to 0.1 %, for the many partials of live voices.</summary>
    public static float Sine(float turns)
    {
        turns -= MathF.Round(turns);
        float arch = turns * (8 - 16 * MathF.Abs(turns));
        return arch * (0.775f + 0.225f * MathF.Abs(arch));
    }

    /// <summary>Compresses loud sound smoothly, as air, tape and ears do, and never exceeds 1.</summary>
    public static float Press(float sound) => sound / MathF.Sqrt(1 + sound * sound);

    /// <summary>Moves a phase on and keeps it within one turn. True when a new turn began.</summary>
    public static bool Turn(ref float phase, float step)
    {
        phase += step;
        if (phase < 1) return false;
        phase -= MathF.Floor(phase);
        return true;
    }
}
