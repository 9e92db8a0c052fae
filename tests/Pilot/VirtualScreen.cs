using System.Diagnostics;
using static SDL.SDL3;

namespace Kestrava.Pilot;

/// <summary>On Linux the window stands on a screen that nobody sees, so nobody's mouse or keyboard gets in its way.</summary>
static class VirtualScreen
{
    const string Size = "3840x2160x24"; // room for every window

    public static void Start()
    {
        if (!OperatingSystem.IsLinux()) return;
        // the shell hands over a file in which the screen writes its number; it ends with the last window
        string number = Path.GetTempFileName();
        var screen = Process.Start("/bin/sh", ["-c", $"exec Xvfb -terminate -displayfd 3 -screen 0 {Size} 3>'{number}' >/dev/null 2>&1"]);
        while (!screen.HasExited && new FileInfo(number).Length == 0) Thread.Sleep(20);
        string name = File.ReadAllText(number).Trim();
        File.Delete(number);
        if (name.Length == 0) throw new InvalidOperationException("The virtual screen did not start: is Xvfb installed?");
        SDL_setenv_unsafe("DISPLAY", $":{name}", 1);
    }
}
