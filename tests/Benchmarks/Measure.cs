using System.Diagnostics;
using System.Runtime.InteropServices;

namespace Kestrava.Benchmarks;

static partial class Measure
{
    const int ThreadTime = 3; // CLOCK_THREAD_CPUTIME_ID

    /// <summary>Milliseconds that this thread has worked: on Linux without the time in which other programs had the processor.</summary>
    public static double Worked
    {
        get
        {
            if (!OperatingSystem.IsLinux()) return Stopwatch.GetTimestamp() * 1000.0 / Stopwatch.Frequency;
            Span<long> time = stackalloc long[2]; // seconds, nanoseconds
            ReadClock(ThreadTime, ref time[0]);
            return time[0] * 1000.0 + time[1] / 1e6;
        }
    }

    [LibraryImport("libc", EntryPoint = "clock_gettime")]
    private static partial int ReadClock(int clock, ref long time);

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
