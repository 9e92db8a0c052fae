using System.Runtime.InteropServices;

namespace Kestrava.Desktop;

/// <summary>
/// The system wants the game to end: the player logs out, shuts down, or presses Ctrl+C in its console. It then ends as if he had closed the window,
/// with everything saved.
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
        if (OperatingSystem.IsWindows()) isSaved.Wait(); // which ends the process as soon as this returns
    }

    /// <summary>After the last save.</summary>
    public void Dispose()
    {
        isSaved.Set();
        foreach (var signal in signals) signal.Dispose();
    }
}
