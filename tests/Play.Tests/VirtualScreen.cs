using System.Diagnostics;

namespace Kestrava.Play.Tests;

/// <summary>A screen that nobody sees, for the programs that the tests start. It ends with the tests.</summary>
static class VirtualScreen
{
    static readonly Lazy<string?> display = new(Start);

    /// <summary>Its name for the environment of a program; none where a real screen serves.</summary>
    public static string? Display => display.Value;

    static string? Start()
    {
        if (!OperatingSystem.IsLinux()) return null;
        string number = Path.GetTempFileName();
        // the shell hands over a file in which the screen writes its number
        var screen = Process.Start(new ProcessStartInfo("/bin/sh",
            ["-c", $"exec Xvfb -displayfd 3 -screen 0 1280x720x24 3>'{number}' >/dev/null 2>&1"]))!;
        AppDomain.CurrentDomain.ProcessExit += (_, _) => screen.Kill();
        for (int tries = 0; tries < 100 && new FileInfo(number).Length == 0; tries++) Thread.Sleep(50);
        string name = File.ReadAllText(number).Trim();
        File.Delete(number);
        return name != "" ? $":{name}" : throw new InvalidOperationException("The virtual screen did not start: is Xvfb installed?");
    }
}
