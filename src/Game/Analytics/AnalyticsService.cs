using Kestrava.Engine;

namespace Kestrava.Game.Analytics;

/// <summary>Where statistics about the game go. Until one is installed they go nowhere.</summary>
public interface IAnalyticsBackend
{
    void SetUserId(string? userId);
    void SetUserProperty(string key, string value);
    void SetCollectionEnabled(bool enabled);
}

public sealed class NullAnalyticsBackend : IAnalyticsBackend
{
    public static readonly NullAnalyticsBackend Instance = new();

    public void SetUserId(string? userId) { }
    public void SetUserProperty(string key, string value) { }
    public void SetCollectionEnabled(bool enabled) { }
}

/// <summary>Every call about statistics passes here, and none of them ever fails for its caller.</summary>
public static class AnalyticsService
{
    static IAnalyticsBackend backend = NullAnalyticsBackend.Instance;

    public static void InstallBackend(IAnalyticsBackend? installed) => backend = installed ?? NullAnalyticsBackend.Instance;

    public static void SetUserId(string? userId) => Execute(() => backend.SetUserId(userId), "Failed to set user id");
    public static void SetCollectionEnabled(bool enabled) => Execute(() => backend.SetCollectionEnabled(enabled), "Failed to set collection enabled");

    public static void SetUserProperty(string key, string? value)
    {
        if (!string.IsNullOrWhiteSpace(key)) Execute(() => backend.SetUserProperty(key, value ?? ""), $"Failed to set user property '{key}'");
    }

    static void Execute(Action action, string errorMessage)
    {
        try
        {
            action();
        }
        catch (Exception fault)
        {
            Log.Warn($"[AnalyticsService] {errorMessage}: {fault.Message}");
        }
    }
}
