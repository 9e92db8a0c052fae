namespace Kestrava.Engine.Sound.Signals;

/// <summary>Shapes over one turn, 0 to 1.</summary>
public static class Wave
{
    /// <summary>A sine by two parabolas, right to 0.1 %: for the many partials of live voices.</summary>
    public static float Sine(float turns)
    {
        turns -= MathF.Round(turns);
        float arch = turns * (8 - 16 * MathF.Abs(turns));
        return arch * (0.775f + 0.225f * MathF.Abs(arch));
    }

    /// <summary>Air, tape and ears all give way to loud sound; so does this, smoothly, and never passes 1.</summary>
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
