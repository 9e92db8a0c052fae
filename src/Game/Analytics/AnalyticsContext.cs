using Kestrava.Engine.Content;

namespace Kestrava.Game.Analytics;

/// <summary>What is told about every player: how often the game was started, and whether the introduction is behind them.</summary>
public static class AnalyticsContext
{
    const string SessionCountKey = "analytics.app_session_count", FtueCompletedKey = "analytics.ftue_completed";

    public static int SessionNumber { get; private set; }

    public static void BeginAppSession()
    {
        SessionNumber = Preferences.GetInt(SessionCountKey) + 1;
        Preferences.SetInt(SessionCountKey, SessionNumber);
        Preferences.Flush();
    }

    public static void ApplyUserProperties()
    {
        AnalyticsService.SetUserProperty("app_session_count", $"{SessionNumber}");
        AnalyticsService.SetUserProperty("ftue_completed", Preferences.GetInt(FtueCompletedKey) == 1 ? "true" : "false");
    }
}
