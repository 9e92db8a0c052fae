using System.Diagnostics;

namespace Kestrava.Tests;

/// <summary>An invisible screen for Linux, where a window needs one.</summary>
static class HiddenScreen
{
    /// <summary>Its name is what a program expects as DISPLAY.</summary>
    public static (Process Screen, string Name) Start(string size, string options)
    {
        string number = Path.GetTempFileName();
        // the shell hands over a file in which the screen writes its number
        var screen = Process.Start("/bin/sh", ["-c", $"exec Xvfb -displayfd 3 -screen 0 {size}x24 {options} 3>'{number}' >/dev/null 2>&1"]);
        while (!screen.HasExited && new FileInfo(number).Length == 0) Thread.Sleep(20);
        string name = File.ReadAllText(number).Trim();
        File.Delete(number);
        return name != "" ? (screen, $":{name}") : throw new InvalidOperationException("The virtual screen did not start: is Xvfb installed?");
    }
}
