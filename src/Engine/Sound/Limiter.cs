using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>Looks 1.5 ms ahead and lowers the volume before a peak arrives, so that nothing exceeds the ceiling and nothing is clipped.</summary>
sealed class Limiter(float ceiling)
{
    const int Ahead = 72; // samples
    const float ReturnSeconds = 0.12f;

    readonly float[] left = new float[Ahead], right = new float[Ahead], gains = [.. Enumerable.Repeat(1f, Ahead)];
    double sum = Ahead;
    float lowest = 1;
    int hold, now;

    public (float Left, float Right) Next(float l, float r)
    {
        float allowed = Math.Min(1, ceiling / Math.Max(Math.Max(MathF.Abs(l), MathF.Abs(r)), 1e-6f));
        const float returnStep = Rate.Seconds / ReturnSeconds;
        // keep the volume low until the peak has passed
        if (allowed <= lowest + (1 - lowest) * returnStep * Ahead) (lowest, hold) = (Math.Min(lowest, allowed), Ahead);
        else if (--hold < 0) lowest += (1 - lowest) * returnStep;

        sum += lowest - gains[now];
        gains[now] = lowest;
        float gain = (float)(sum / Ahead);
        var heard = (left[now] * gain, right[now] * gain);
        (left[now], right[now]) = (l, r);
        if (++now == Ahead) now = 0;
        return heard;
    }
}
