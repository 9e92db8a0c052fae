using System.Runtime.InteropServices;

namespace Kestrava.Engine.Window;

/// <summary>
/// Saves the game when the player logs out while it is open. The system then does not ask the window to close: Windows ends the program as soon as the window
/// has handled the message, and X11 when the screen is gone. Until then, the game can still save.
/// </summary>
static unsafe partial class SessionEnd
{
    const uint EndSession = 0x16; // WM_ENDSESSION

    /// <param name="window">its handle on Windows; 0 elsewhere</param>
    public static void QuitsGame(nint window)
    {
        if (OperatingSystem.IsWindows()) SetWindowSubclass(window, &HearWindows, 1, 0);
        else if (OperatingSystem.IsLinux() && NativeLibrary.TryLoad("libX11.so.6", out nint x11)
            && NativeLibrary.TryGetExport(x11, "XSetIOErrorHandler", out nint set))
            ((delegate* unmanaged<delegate* unmanaged<nint, int>, nint>)set)(&LoseScreen);
    }

    [UnmanagedCallersOnly]
    static int LoseScreen(nint display)
    {
        GameLoop.Quit();
        return 0;
    }

    [UnmanagedCallersOnly]
    static nint HearWindows(nint window, uint message, nint isEnding, nint reason, nint id, nint data)
    {
        if (message == EndSession && isEnding != 0) GameLoop.Quit();
        return DefSubclassProc(window, message, isEnding, reason);
    }

    [LibraryImport("comctl32.dll")]
    [return: MarshalAs(UnmanagedType.Bool)]
    private static partial bool SetWindowSubclass(nint window, delegate* unmanaged<nint, uint, nint, nint, nint, nint, nint> hear, nint id, nint data);

    [LibraryImport("comctl32.dll")]
    private static partial nint DefSubclassProc(nint window, uint message, nint first, nint second);
}
