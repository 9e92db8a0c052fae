using System.Runtime.InteropServices;

namespace Kestrava.Desktop;

/// <summary>
/// Ends the game when the system asks for it: the player logs out, shuts down, or presses Ctrl+C in its console. Everything is saved, as if the player had
/// closed the window.
/// </summary>
sealed class SystemEnd : IDisposable
{
    readonly ManualResetEventSlim isSaved = new();
    readonly PosixSignalRegistration[] signals;
    volatile bool isWanted;

    public bool IsWanted => isWanted;

    public SystemEnd() => signals =
        [.. new[] { PosixSignal.SIGINT, PosixSignal.SIGTERM, PosixSignal.SIGHUP }.Select(signal => PosixSignalRegistration.Create(signal, End))];

    void End(PosixSignalContext signal)
    {
        signal.Cancel = true;
        isWanted = true;
        if (OperatingSystem.IsWindows()) isSaved.Wait(); // the system ends the process as soon as this returns
    }

    /// <summary>Call this after the last save.</summary>
    public void Dispose()
    {
        isSaved.Set();
        foreach (var signal in signals) signal.Dispose();
    }
}
