using System.Globalization;
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using SkiaSharp;

namespace Kestrava.Game.Progression;

/// <summary>Things that are renewed after a fixed time.</summary>
public enum ProgressPanelRefreshWindowId { DailyTasks, DailyRewards, WatchRewards }

public readonly record struct ProgressPanelRefreshWindowDefinition(ProgressPanelRefreshWindowId id, float durationSeconds)
{
    public ProgressPanelRefreshWindowId Id => id;
    public float DurationSeconds => MathF.Max(durationSeconds, 1);
}

/// <summary>
/// How long tasks and rewards last before new ones come. A window begins when the game notices that the one before is over, so a long absence counts as a
/// single window.
/// </summary>
public static class ProgressPanelRefreshClock
{
    public static readonly ProgressPanelRefreshWindowDefinition[] DefaultDurations =
    [
        new(ProgressPanelRefreshWindowId.DailyTasks, 43200), // seconds
        new(ProgressPanelRefreshWindowId.DailyRewards, 86400),
        new(ProgressPanelRefreshWindowId.WatchRewards, 43200),
    ];

    public static readonly Dictionary<ProgressPanelRefreshWindowId, float> Durations = [];

    static ProgressPanelRefreshClock()
    {
        RestoreDefaultWindows();
        Statics.ResetWith(() => InitializeWindows(null));
    }

    public static void InitializeWindows(IReadOnlyList<ProgressPanelRefreshWindowDefinition>? definitions)
    {
        Durations.Clear();
        RestoreDefaultWindows();
        foreach (var definition in definitions ?? []) ConfigureWindow(definition);
    }

    public static void RestoreDefaultWindows()
    {
        foreach (var definition in DefaultDurations) ConfigureWindow(definition);
    }

    public static void ConfigureWindow(ProgressPanelRefreshWindowDefinition definition) => Durations[definition.Id] = definition.DurationSeconds;

    public static float GetDurationSeconds(ProgressPanelRefreshWindowId id)
    {
        if (Durations.TryGetValue(id, out float seconds)) return MathF.Max(seconds, 1);
        GameLog.Error($"[ProgressPanelRefreshClock] Missing refresh window duration for {id}.");
        return 1;
    }

    /// <summary>The end of a window that begins now.</summary>
    public static string BeginWindow(ProgressPanelRefreshWindowId id)
    {
        OfflineClock.Keep();
        return ProgressionTimeUtil.ToTimestamp(APIManager.NetworkUtcNow.AddSeconds(GetDurationSeconds(id)));
    }

    /// <summary>
    /// Returns the end of a running window. If a wrong device clock has put it too far ahead, a new window begins as soon as the network time is known.
    /// </summary>
    public static string? WithinReach(string? end, ProgressPanelRefreshWindowId id) =>
        APIManager.HasNetworkTime && ProgressionTimeUtil.TimeUntil(end).TotalSeconds > GetDurationSeconds(id) ? BeginWindow(id) : end;

    // ---- what a panel shows of it

    public static float GetFillAmount(ProgressPanelRefreshWindowId id, TimeSpan remaining) =>
        Maths.Clamp01((float)(remaining.TotalSeconds / GetDurationSeconds(id)));

    /// <summary>Changes the text only when the number of seconds has changed.</summary>
    /// <param name="lastTotalSeconds">kept by the panel; begins with <see cref="int.MinValue"/></param>
    public static void SetRemainingTime(Text? text, TimeSpan remaining, ref int lastTotalSeconds)
    {
        if (text == null) return;
        int seconds = Math.Max((int)remaining.TotalSeconds, 0);
        if (seconds == lastTotalSeconds) return;
        lastTotalSeconds = seconds;
        text.Content = string.Create(CultureInfo.InvariantCulture, $"{seconds / 3600:00}:{seconds / 60 % 60:00}:{seconds % 60:00}");
    }

    public static string ToRichTextColor(SKColor color) => $"#{(uint)color & 0xFFFFFF:X6}";
}
