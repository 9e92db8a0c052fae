/*
 * Forwards analytics calls to one replaceable backend, and drops blank event names, transaction
 * ids and property keys on the way. The calls that send or change something run through Execute,
 * which turns an exception from the backend into a warning, so a failing backend does not
 * interrupt the game. NullAnalyticsBackend fills the place until InstallBackend is called, so the
 * backend is never null.
 */
namespace Kestrava.Game.Analytics;

/// <summary>One value of an event.</summary>
public readonly record struct AnalyticsParam(string Key, object? Value);

/// <summary>The destination of analytics. Until a backend is installed, events are dropped.</summary>
public interface IAnalyticsBackend
{
    bool IsReady { get; }
    /// <summary>
    /// The parameters can be null, since AnalyticsService passes them on unchecked.
    /// </summary>
    void Log(string eventName, IReadOnlyList<AnalyticsParam>? parameters);
    void LogAppleTransaction(string transactionId);
    void SetUserId(string? userId);
    void SetUserProperty(string key, string value);
    void SetCollectionEnabled(bool enabled);
    void ResetData();
}

public sealed class NullAnalyticsBackend : IAnalyticsBackend
{
    public static readonly NullAnalyticsBackend Instance = new();

    public bool IsReady => false;
    public void Log(string eventName, IReadOnlyList<AnalyticsParam>? parameters) { }
    public void LogAppleTransaction(string transactionId) { }
    public void SetUserId(string? userId) { }
    public void SetUserProperty(string key, string value) { }
    public void SetCollectionEnabled(bool enabled) { }
    public void ResetData() { }
}

/// <summary>All analytics calls go through here, and never throw. <see cref="GameAnalytics"/> defines the events.</summary>
public static class AnalyticsService
{
    static IAnalyticsBackend backend = NullAnalyticsBackend.Instance;

    /// <summary>
    /// Informs callers only: Log and the other methods forward their calls whether or not the
    /// backend is ready.
    /// </summary>
    public static bool IsReady => backend.IsReady;

    /// <summary>
    /// Null puts the empty backend back. Events logged before a backend is installed are not kept
    /// or sent to it later.
    /// </summary>
    public static void InstallBackend(IAnalyticsBackend? installed) => backend = installed ?? NullAnalyticsBackend.Instance;

    public static void Log(string? eventName, IReadOnlyList<AnalyticsParam>? parameters)
    {
        if (!string.IsNullOrWhiteSpace(eventName)) Execute(() => backend.Log(eventName, parameters), $"Failed to log '{eventName}'");
    }

    public static void LogAppleTransaction(string? transactionId)
    {
        if (!string.IsNullOrWhiteSpace(transactionId))
            Execute(() => backend.LogAppleTransaction(transactionId), $"Failed to log Apple transaction '{transactionId}'");
    }

    public static void SetUserId(string? userId) => Execute(() => backend.SetUserId(userId), "Failed to set user id");
    public static void SetCollectionEnabled(bool enabled) => Execute(() => backend.SetCollectionEnabled(enabled), "Failed to set collection enabled");
    public static void ResetData() => Execute(backend.ResetData, "Failed to reset analytics data");

    public static void SetUserProperty(string key, string? value)
    {
        // A null value is sent as empty text, because the backend's method takes no null.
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
            // Engine is spelled out because Log alone would mean this class's own method.
            Engine.Log.Warn($"[AnalyticsService] {errorMessage}: {fault.Message}");
        }
    }
}
