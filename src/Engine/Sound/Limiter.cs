using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Sees a peak 1.5 ms before it is heard and has stepped back when it arrives: nothing passes the ceiling, nothing is cut off.
/// </summary>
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
        // until it has passed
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
