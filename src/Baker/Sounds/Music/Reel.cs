using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds.Music;

/// <summary>One track of a loop, stored as a ring: notes that sound past the end continue at the beginning, which makes every loop seamless.</summary>
sealed class Reel(Tempo tempo)
{
    const double MemorySeconds = 8; // the longest that any effect remembers
    const int MostAtOnce = 64; // notes that are computed in parallel before they are mixed in

    readonly float[] left = new float[tempo.LoopSamples], right = new float[tempo.LoopSamples];
    readonly Queue<(double Beat, Task<float[]> Note, float Gain, float Pan)> coming = [];

    public Tempo Tempo => tempo;
    public float[] Left { get { Record(0); return left; } }
    public float[] Right { get { Record(0); return right; } }

    /// <param name="pan">-1 left, 1 right</param>
    public void Add(double beat, Func<float[]> play, float gain = 1, float pan = 0)
    {
        coming.Enqueue((beat, Task.Run(play), gain, pan));
        Record(MostAtOnce);
    }

    /// <summary>Mixes in the order of the score, so that the sum is the same on every machine.</summary>
    void Record(int leave)
    {
        while (coming.Count > leave)
        {
            var (beat, note, gain, pan) = coming.Dequeue();
            float toLeft = gain * MathF.Cos((pan + 1) * MathF.PI / 4), toRight = gain * MathF.Sin((pan + 1) * MathF.PI / 4);
            int at = (Rate.Samples(tempo.SecondsAt(beat)) % left.Length + left.Length) % left.Length;
            foreach (float sample in note.Result)
            {
                left[at] += toLeft * sample;
                right[at] += toRight * sample;
                if (++at == left.Length) at = 0;
            }
        }
    }

    /// <summary>Runs an effect around the ring. It hears the end first, so that the beginning already has its echoes.</summary>
    public Reel Through(Func<int, float, float, (float Left, float Right)> effect)
    {
        Record(0);
        var result = new Reel(tempo);
        for (int i = left.Length - Math.Min(Rate.Samples(MemorySeconds), left.Length); i < left.Length; i++) effect(i, left[i], right[i]);
        for (int i = 0; i < left.Length; i++) (result.left[i], result.right[i]) = effect(i, left[i], right[i]);
        return result;
    }

    /// <summary>
    /// Appends a second round of the same bars with other players, because a tune that repeats every minute gets tiring. The rounds run
    /// in step and are crossfaded within a bar.
    /// </summary>
    public Reel Then(Reel next)
    {
        Record(0);
        next.Record(0);
        var both = new Reel(tempo with { Bars = 2 * tempo.Bars });
        int fader = Rate.Samples(4 * 60 / tempo.BeatsPerMinute);
        for (int i = 0; i < both.left.Length; i++)
        {
            bool isFirst = i < left.Length;
            int at = isFirst ? i : Math.Min(i - left.Length, left.Length - 1);
            float share = Math.Min((float)at / fader, 1);
            var (now, before) = isFirst ? (this, next) : (next, this);
            both.left[i] = float.Lerp(before.left[at], now.left[at], share);
            both.right[i] = float.Lerp(before.right[at], now.right[at], share);
        }
        return both;
    }

    public Reel Mix(Reel other, float gain = 1)
    {
        Record(0);
        other.Record(0);
        for (int i = 0; i < left.Length; i++)
        {
            left[i] += gain * other.left[i];
            right[i] += gain * other.right[i];
        }
        return this;
    }
}

/// <param name="Swing">how late every second sixteenth comes, in parts of a sixteenth</param>
sealed record Tempo(float BeatsPerMinute, int Bars, float Swing = 0)
{
    public double SecondsAt(double beat)
    {
        double sixteenth = beat * 4;
        double between = 1 - Math.Abs(sixteenth - 2 * Math.Floor(sixteenth / 2) - 1); // 1 on the off sixteenths
        return (beat + 0.25 * Swing * between) * 60 / BeatsPerMinute;
    }

    public int LoopSamples => Rate.Samples(Bars * 4 * 60.0 / BeatsPerMinute);
}
