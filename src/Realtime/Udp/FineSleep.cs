using System.Runtime.InteropServices;

namespace Kestrava.Realtime.Udp;

/// <summary>Windows wakes a sleeper every 15.6 ms unless a program asks for more, and a room beats every 16.7.</summary>
static partial class FineSleep
{
    /// <summary>Until the program ends.</summary>
    public static void Begin()
    {
        if (OperatingSystem.IsWindows()) AskForPeriod(1);
    }

    [LibraryImport("winmm.dll", EntryPoint = "timeBeginPeriod")]
    private static partial uint AskForPeriod(uint milliseconds);
}
