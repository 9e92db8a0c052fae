/*
 * Keeps a ring of intervals with their running sum and sum of squares, so mean and spread need no
 * loop.
 */
namespace Kestrava.Game.Vehicles.Sync;

/// <summary>How regularly something arrives: mean and spread of the last intervals.</summary>
public sealed class JitterTracker(int windowSize)
{
    readonly float[] intervals = new float[Math.Max(windowSize, 2)];
    double sum, sumOfSquares, last = double.NaN;
    int next;

    public int Count { get; private set; }
    public float Mean => Count > 0 ? (float)(sum / Count) : 0;
    public float StdDev => Count > 1 ? (float)Math.Sqrt(Math.Max(sumOfSquares / Count - sum / Count * (sum / Count), 0)) : 0;

    public void Reset()
    {
        (sum, sumOfSquares, last) = (0, 0, double.NaN);
        next = Count = 0;
    }

    public void RecordReceive(double time)
    {
        float interval = (float)(time - last);
        last = time;
        // After a reset `last` is NaN, so the first call only stores its time, as does a repeated
        // time.
        if (!(interval > 0)) return;
        if (Count == intervals.Length)
        {
            // In a full ring `next` is the oldest interval, which must leave both sums before it
            // is overwritten.
            sum -= intervals[next];
            sumOfSquares -= (double)intervals[next] * intervals[next];
        }
        else Count++;
        intervals[next] = interval;
        sum += interval;
        sumOfSquares += (double)interval * interval;
        next = (next + 1) % intervals.Length;
    }
}
