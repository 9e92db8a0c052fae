using Kestrava.Engine;
using Kestrava.Engine.Content;

namespace Kestrava.Game.Analytics;

/// <summary>
/// What analytics need to remember: how often the game and its menu were entered, what was looked at there, and what happened for the first time.
/// </summary>
public static class AnalyticsContext
{
    public const string AppSessionCountPrefsKey = "analytics.app_session_count", FtueCompletedPrefsKey = "analytics.ftue_completed";
    public const string FirstGameEnteredPrefsKey = "analytics.first_game_entered";
    public const string AppSessionCountUserProperty = "app_session_count", TotalCarCountUserProperty = "total_car_count";
    public const string FtueCompletedUserProperty = "ftue_completed";

    static readonly List<string> menuScreensVisited = []; // in the order of the first visit
    static bool sessionStarted, menuFirstButtonTapLogged;
    static string pendingPlayMode = "", pendingMenuEnterSource = "";

    public static int SessionNumber { get; private set; }
    public static int CurrentMenuEntranceCount { get; private set; }
    public static int CurrentPlayPanelOpenCount { get; private set; }

    public static void BeginAppSession()
    {
        if (sessionStarted) return;
        sessionStarted = true;
        SessionNumber = Preferences.GetInt(AppSessionCountPrefsKey) + 1;
        Save(AppSessionCountPrefsKey, SessionNumber);
        CurrentMenuEntranceCount = 0;
        pendingMenuEnterSource = "";
        ForgetEntrance();
    }

    public static void ApplyUserProperties()
    {
        AnalyticsService.SetUserProperty(AppSessionCountUserProperty, $"{SessionNumber}");
        AnalyticsService.SetUserProperty(FtueCompletedUserProperty, Preferences.GetInt(FtueCompletedPrefsKey) == 1 ? "true" : "false");
    }

    /// <summary>Called after every purchase of a car.</summary>
    public static void SyncTotalCarCount(int totalCarCount) => AnalyticsService.SetUserProperty(TotalCarCountUserProperty, $"{Math.Max(0, totalCarCount)}");

    public static void MarkFtueCompleted()
    {
        if (Preferences.GetInt(FtueCompletedPrefsKey) == 1) return;
        Save(FtueCompletedPrefsKey, 1);
        AnalyticsService.SetUserProperty(FtueCompletedUserProperty, "true");
    }

    /// <summary>Called when the player enters the main menu. Returns how often that has happened in this run.</summary>
    public static int BeginMenuEntrance()
    {
        ForgetEntrance();
        return ++CurrentMenuEntranceCount;
    }

    static void ForgetEntrance()
    {
        (pendingPlayMode, CurrentPlayPanelOpenCount, menuFirstButtonTapLogged) = ("", 0, false);
        menuScreensVisited.Clear();
    }

    /// <summary>True only for the first call after each entrance to the menu.</summary>
    public static bool TryLogFirstMenuTap() => !menuFirstButtonTapLogged && (menuFirstButtonTapLogged = true);

    public static void NoteMenuScreenVisited(string? screenName)
    {
        if (!string.IsNullOrWhiteSpace(screenName) && !menuScreensVisited.Contains(screenName)) menuScreensVisited.Add(screenName);
    }

    public static string GetVisitedMenuScreensCsv() => menuScreensVisited.Count == 0 ? "none" : string.Join(',', menuScreensVisited);
    public static int RecordPlayPanelOpen() => ++CurrentPlayPanelOpenCount;

    /// <summary>Keeps the mode until the game is entered.</summary>
    public static void SetPendingPlayMode(string? playMode) => pendingPlayMode = OrEmpty(playMode);

    public static string ConsumePendingPlayMode()
    {
        string mode = pendingPlayMode;
        pendingPlayMode = "";
        return mode.Length == 0 ? "none" : mode;
    }

    /// <summary>Sets why the player returns to the menu, before it opens.</summary>
    public static void QueueMenuEnterSource(string? enterSource) => pendingMenuEnterSource = OrEmpty(enterSource);

    public static string ConsumePendingMenuEnterSource()
    {
        string source = pendingMenuEnterSource;
        pendingMenuEnterSource = "";
        return source;
    }

    /// <summary>True the first time that a drive is started on this machine.</summary>
    public static bool TryConsumeFirstGame()
    {
        if (Preferences.GetInt(FirstGameEnteredPrefsKey) != 0) return false;
        Save(FirstGameEnteredPrefsKey, 1);
        MarkFtueCompleted();
        return true;
    }

    static void Save(string key, int value)
    {
        Preferences.SetInt(key, value);
        Preferences.Flush();
    }

    static string OrEmpty(string? text) => string.IsNullOrWhiteSpace(text) ? "" : text;

    static AnalyticsContext() => Statics.ResetWith(ResetStatics);

    static void ResetStatics() => sessionStarted = false;
}
