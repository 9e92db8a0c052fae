using System.Diagnostics;

namespace Kestrava.Benchmarks;

static class Measure
{
    /// <summary>Median time of one call in microseconds, after a warm-up.</summary>
    public static double Median(Action work, int rounds = 200)
    {
        for (int i = 0; i < 50; i++) work();
        double[] times = new double[rounds];
        for (int i = 0; i < rounds; i++)
        {
            long start = Stopwatch.GetTimestamp();
            work();
            times[i] = Stopwatch.GetElapsedTime(start).TotalMicroseconds;
        }
        Array.Sort(times);
        return times[rounds / 2];
    }

    /// <summary>Bytes of garbage that one call makes, on average.</summary>
    public static double Garbage(Action work, int rounds = 200)
    {
        work();
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < rounds; i++) work();
        return (GC.GetAllocatedBytesForCurrentThread() - before) / (double)rounds;
    }

    public static void Tell(string what, double value, string unit, double limit) =>
        Console.WriteLine($"  {what,-56} {value,10:0.##} {unit,-6} {(value <= limit ? "within" : "OVER")} {limit:0.##}");
}
