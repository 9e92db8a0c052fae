using System.Runtime.InteropServices;

namespace Kestrava.Realtime.Udp;

/// <summary>Makes sleeps precise on Windows, which by default wakes threads only every 15.6 ms, while a room's tick takes 16.7 ms.</summary>
static partial class FineSleep
{
    /// <summary>Stays in effect until the program ends.</summary>
    public static void Begin()
    {
        if (OperatingSystem.IsWindows()) AskForPeriod(1);
    }

    [LibraryImport("winmm.dll", EntryPoint = "timeBeginPeriod")]
    private static partial uint AskForPeriod(uint milliseconds);
}
