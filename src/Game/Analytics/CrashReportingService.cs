/*
 * Forwards crash reports, notes and keys from the whole game to one replaceable backend. Until a
 * backend is installed, and after installing null, a backend that ignores everything takes the
 * calls, so callers need no check. Blank or null input is dropped first, and what remains runs in
 * Execute, which turns an exception of the backend into a warning.
 */
namespace Kestrava.Game.Analytics;

/// <summary>The destination of crash reports, with the circumstances that explain them.</summary>
public interface ICrashReportingBackend
{
    bool IsReady { get; }
    void SetCollectionEnabled(bool enabled);
    void Log(string message);
    void SetCustomKey(string key, string? value);
    void RecordException(Exception exception);
}

public sealed class NullCrashReportingBackend : ICrashReportingBackend
{
    public static readonly NullCrashReportingBackend Instance = new();

    public bool IsReady => false;
    public void SetCollectionEnabled(bool enabled) { }
    public void Log(string message) { }
    public void SetCustomKey(string key, string? value) { }
    public void RecordException(Exception exception) { }
}

/// <summary>All calls about crash reports go through here, and never throw.</summary>
public static class CrashReportingService
{
    static ICrashReportingBackend backend = NullCrashReportingBackend.Instance;

    public static bool IsReady => backend.IsReady;

    /// <summary>
    /// Nothing is carried over to the new backend: the collection setting and the keys must be set
    /// again after each installation, as AppPlatformRuntimeRoot.FindFault does.
    /// </summary>
    public static void InstallBackend(ICrashReportingBackend? installed) => backend = installed ?? NullCrashReportingBackend.Instance;

    public static void SetCollectionEnabled(bool enabled) => Execute(() => backend.SetCollectionEnabled(enabled), "Failed to set collection enabled");

    public static void Log(string? message)
    {
        if (!string.IsNullOrWhiteSpace(message)) Execute(() => backend.Log(message), "Failed to log message");
    }

    public static void SetCustomKey(string key, string? value)
    {
        if (!string.IsNullOrWhiteSpace(key)) Execute(() => backend.SetCustomKey(key, value), $"Failed to set key '{key}'");
    }

    public static void RecordException(Exception? exception)
    {
        if (exception is not null) Execute(() => backend.RecordException(exception), "Failed to record exception");
    }

    /// <summary>
    /// A report that fails is lost, not tried again.
    /// </summary>
    static void Execute(Action action, string errorMessage)
    {
        try
        {
            action();
        }
        catch (Exception fault)
        {
            // Engine is spelled out because Log alone means this class's own method.
            Engine.Log.Warn($"[CrashReportingService] {errorMessage}: {fault.Message}");
        }
    }
}
