using System.Runtime.InteropServices;

namespace Kestrava.Engine.Time;

/// <summary>The system's clocks. Time in which the machine was suspended counts too: where the usual clock stops then, another one is read.</summary>
sealed unsafe partial class SystemTime : TimeProvider
{
    const int LinuxWithSleep = 7, MacWithSleep = 6; // CLOCK_BOOTTIME, and there CLOCK_MONOTONIC; both count nanoseconds, as the usual one does

    struct Moment
    {
        public nint Seconds, Nanoseconds;
    }

    static readonly int clock = OperatingSystem.IsLinux() ? LinuxWithSleep : OperatingSystem.IsMacOS() ? MacWithSleep : -1;

    public override long GetTimestamp()
    {
        Moment now;
        return clock >= 0 && Read(clock, &now) == 0 ? now.Seconds * 1_000_000_000L + now.Nanoseconds : base.GetTimestamp();
    }

    [LibraryImport("libc", EntryPoint = "clock_gettime")]
    private static partial int Read(int clock, Moment* now);
}
