using Kestrava.Engine.Numbers;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds.Music;

/// <summary>Studio effects for whole tracks. Periodic ones make a whole number of turns in a loop, so that it stays seamless.</summary>
static class Effects
{
    public static Reel Hall(this Reel reel, float size = 1, float seconds = 2.2f, float brightHertz = 5200)
    {
        var room = new Reverb(size, seconds, brightHertz, 0.025f);
        return reel.Through((_, left, right) => room.Next(left, right));
    }

    /// <summary>Echoes that cross from side to side and grow duller.</summary>
    public static Reel Echo(this Reel reel, double seconds, float kept = 0.4f)
    {
        var (left, right) = (new Delay(seconds), new Delay(seconds));
        var (duller, dullerRight, thin, thinRight) = (new OnePole(2800), new OnePole(2800), new OnePole(220), new OnePole(220));
        float samples = (float)(seconds * Rate.Hertz) - 1;
        return reel.Through((_, l, r) =>
        {
            var (fromLeft, fromRight) = (thin.High(duller.Low(left.Read(samples))), thinRight.High(dullerRight.Low(right.Read(samples))));
            left.Push(0.5f * (l + r) + kept * fromRight);
            right.Push(kept * fromLeft + 0.15f * (r - l));
            return (fromLeft, fromRight);
        });
    }

    /// <summary>Two copies that drift against the original, so that one player sounds like several.</summary>
    public static Reel Chorus(this Reel reel, float depth = 0.5f)
    {
        var (left, right) = (new Delay(0.05), new Delay(0.05));
        double turns = Math.Round(0.35 * reel.Left.Length / Rate.Hertz); // about a third of a hertz
        return reel.Through((i, l, r) =>
        {
            left.Push(l);
            right.Push(r);
            float phase = (float)(i * turns / reel.Left.Length % 1);
            var (near, far) = (700 + 170 * Wave.Sine(phase), 900 + 170 * Wave.Sine(phase + 0.37f));
            return (
                l + depth * (left.Read(near) - 0.6f * right.Read(far)),
                r + depth * (right.Read(far + 130) - 0.6f * left.Read(near + 90)));
        });
    }

    /// <summary>Lowers the volume at every kick and lets it recover, the typical pulse of electronic music.</summary>
    public static Reel Duck(this Reel reel, Tempo tempo, IEnumerable<double> kicks, float depth, float beats = 0.75f)
    {
        float[] level = new float[reel.Left.Length];
        Array.Fill(level, 1f);
        int length = Rate.Samples(beats * 60 / tempo.BeatsPerMinute);
        foreach (double kick in kicks)
        {
            int start = Rate.Samples(tempo.SecondsAt(kick)) - 200; // down just before the kick, without a click
            for (int i = 0; i < length; i++)
            {
                float down = Math.Min(1, i / 250f) * (1 - Maths.SmoothStep((float)i / length));
                int at = (start + i + level.Length) % level.Length;
                level[at] = Math.Min(level[at], 1 - depth * down);
            }
        }
        return reel.Through((i, left, right) => (left * level[i], right * level[i]));
    }

    /// <summary>Holds the mix together: gentle compression, then soft saturation as on tape.</summary>
    /// <param name="air">how much of the range above 3 kHz is added</param>
    public static Reel Master(this Reel reel, float gain, float air)
    {
        var (cutLeft, cutRight) = (new Filter(30, 1.4f), new Filter(30, 1.4f));
        var (airLeft, airRight) = (new OnePole(3000), new OnePole(3000));
        var (power, smooth) = (new OnePole(6), new OnePole(12));
        return reel.Through((_, left, right) =>
        {
            (left, right) = (cutLeft.High(gain * left), cutRight.High(gain * right));
            (left, right) = (left + air * airLeft.High(left), right + air * airRight.High(right));
            float loud = MathF.Sqrt(power.Low(left * left + right * right) + 1e-9f);
            float held = smooth.Low(loud > 0.25f ? MathF.Pow(0.25f / loud, 0.4f) : 1);
            return (Wave.Press(left * held), Wave.Press(right * held));
        });
    }
}
