using Kestrava.Engine;

namespace Kestrava.Game.Analytics;

/// <summary>Where reports about crashes go, with the circumstances that explain them.</summary>
public interface ICrashReportingBackend
{
    void SetCollectionEnabled(bool enabled);
    void SetCustomKey(string key, string? value);
}

public sealed class NullCrashReportingBackend : ICrashReportingBackend
{
    public static readonly NullCrashReportingBackend Instance = new();

    public void SetCollectionEnabled(bool enabled) { }
    public void SetCustomKey(string key, string? value) { }
}

/// <summary>Every call about crash reports passes here, and none of them ever fails for its caller.</summary>
public static class CrashReportingService
{
    static ICrashReportingBackend backend = NullCrashReportingBackend.Instance;

    public static void InstallBackend(ICrashReportingBackend? installed) => backend = installed ?? NullCrashReportingBackend.Instance;

    public static void SetCollectionEnabled(bool enabled) => Execute(() => backend.SetCollectionEnabled(enabled), "Failed to set collection enabled");

    public static void SetCustomKey(string key, string? value)
    {
        if (!string.IsNullOrWhiteSpace(key)) Execute(() => backend.SetCustomKey(key, value), $"Failed to set key '{key}'");
    }

    static void Execute(Action action, string errorMessage)
    {
        try
        {
            action();
        }
        catch (Exception fault)
        {
            Log.Warn($"[CrashReportingService] {errorMessage}: {fault.Message}");
        }
    }
}
