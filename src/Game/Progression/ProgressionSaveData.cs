using System.Text.Json.Serialization;
using Kestrava.Engine;

namespace Kestrava.Game.Progression;

/// <summary>Tasks, skills, achievements and reward calendars. Times are round-trip texts in UTC.</summary>
public sealed class ProgressionSaveData
{
    public static ProgressionSaveData? Instance { get; set; }

    static ProgressionSaveData() => Statics.ResetWith(static () => Instance = null);

    public PlayerStatistics Statistics { get; set; } = new();
    public string? RefreshAtUtc { get; set; } // when the daily tasks change
    public List<string> CompletedQuickTasks { get; set; } = [];
    public int QuickQueueIndex { get; set; }
    public Dictionary<string, int> SkillLevels { get; set; } = []; // levels done, by task
    public int SkillQueueIndex { get; set; }
    public ActiveTaskState? Slot0 { get; set; }
    public ActiveTaskState? Slot1 { get; set; }
    public ActiveTaskState? Slot2 { get; set; }
    public bool DailyTasksBonusClaimed { get; set; }
    public List<string> UnlockedAchievements { get; set; } = [];
    public DailyRewardData DailyRewards { get; set; } = new();
    public WatchRewardData WatchRewards { get; set; } = new();

    public bool IsRefreshDue => TimeUntilRefresh == TimeSpan.Zero;
    public TimeSpan TimeUntilRefresh => ProgressionTimeUtil.TimeUntil(RefreshAtUtc);

    public int GetSkillLevel(string skillId) => SkillLevels.GetValueOrDefault(skillId);
}

public enum TaskType { Quick, Skill }

/// <summary>One of the three daily tasks.</summary>
public sealed class ActiveTaskState
{
    public string? TaskId { get; set; }
    public TaskType Type { get; set; }
    public int LevelIndex { get; set; }
    public float BaselineValue { get; set; } // of the statistic, when the task began
    public bool IsCompleted { get; set; }
    public bool IsClaimed { get; set; }
}

/// <summary>The days in a row on which the player came.</summary>
public sealed class DailyRewardData
{
    public int CurrentStreakDay { get; set; } = 1;
    public int WeekIndex { get; set; }
    public string? ClaimWindowEndsUtc { get; set; }
    public List<int> ClaimedDays { get; set; } = [];

    /// <summary>Days on which gems were paid instead of a car that the player already had; null for none.</summary>
    [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingNull)] public List<int>? DaysPaidInGems { get; set; }

    /// <summary>End of the latest window for which the account was paid, on any device.</summary>
    [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingNull)] public string? LastClaimEndsUtc { get; set; }

    public bool IsDayClaimed(int day) => ClaimedDays.Contains(day);
}

public sealed class WatchRewardData
{
    public int ClaimedCount { get; set; }
    public int RewardDayIndex { get; set; }
    public string? RefreshAtUtc { get; set; }

    public TimeSpan TimeUntilRefresh => ProgressionTimeUtil.TimeUntil(RefreshAtUtc);
}
