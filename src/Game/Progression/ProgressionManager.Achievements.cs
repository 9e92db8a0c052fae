/*
 * Unlocks achievements whose counters have reached their targets and pays their rewards. Changed
 * counters are marked dirty, and at each interval Frame has EvaluateChanged look only at locked
 * achievements of marked counters. TryUnlock pays through ClaimReceipts before it records the id,
 * and the marks are then cleared. NotePaid takes the other way in: it records achievements whose
 * claims are already paid.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Progression;

// achievements; paid as soon as they are reached
public sealed partial class ProgressionManager
{
    const float ShortestInterval = 0.1f; // seconds

    public float evaluateIntervalSeconds = 15;

    readonly DirtyStatistics _dirtyStats = new();
    float _evaluateTimer;

    public static event Action<AchievementDefinition>? OnAchievementUnlocked;

    public void MarkSkillStatDirty(SkillStatType stat) => _dirtyStats.Mark(stat);
    public void MarkAllSkillStatsDirty() => _dirtyStats.MarkAll();
    public void ClearDirty() => _dirtyStats.Clear();

    public bool IsAchievementUnlocked(string id) => Data?.UnlockedAchievements.Contains(id) == true;

    /// <summary>0 to 1.</summary>
    public float GetAchievementProgress(AchievementDefinition? def) =>
        def is null ? 0 : Maths.Clamp01((Statistics?.GetSkillStat(def.Stat) ?? 0) / def.TargetValue);

    /// <summary>Checks all achievements now.</summary>
    public void EvaluateAchievements()
    {
        // Marks everything so that counters that have not changed are checked too. If the manager
        // is not ready, the marks stay for a later check.
        MarkAllSkillStatsDirty();
        EvaluateChanged();
    }

    protected override void Frame()
    {
        if (!IsRuntimeReady) return;
        SaveNowAndThen();
        _evaluateTimer += Clock.UnscaledFrameTime;
        if (_evaluateTimer < MathF.Max(evaluateIntervalSeconds, ShortestInterval)) return;
        _evaluateTimer = 0;
        // Comes before the check, so that a counter it marks is looked at now and not an interval
        // later.
        StatisticsTracker.CountCars();
        EvaluateChanged();
    }

    void EvaluateChanged()
    {
        if (!_dirtyStats.Any || !IsRuntimeReady) return;
        bool hasUnlocked = false;
        foreach (var achievement in database!.Achievements)
            if (_dirtyStats[achievement.Stat] && !IsAchievementUnlocked(achievement.Id)) hasUnlocked |= TryUnlock(achievement);
        _dirtyStats.Clear();
        if (!hasUnlocked) return;
        OnProgressionChanged?.Invoke();
        Save();
    }

    /// <summary>
    /// Paying and NotePaid must use the same name; a reward paid under another name would not be
    /// recognised.
    /// </summary>
    static string ClaimOf(AchievementDefinition achievement) => $"achievement/{achievement.Id}";

    internal void NotePaid(HashSet<string> claims)
    {
        if (!IsRuntimeReady) return;
        // The filter reads the list that AddRange extends, so ToArray finishes it first.
        // OnAchievementUnlocked is not raised for these.
        var news = database!.Achievements.Where(achievement => claims.Contains(ClaimOf(achievement)) && !IsAchievementUnlocked(achievement.Id)).ToArray();
        if (news.Length == 0) return;
        Data!.UnlockedAchievements.AddRange(news.Select(static achievement => achievement.Id));
        OnProgressionChanged?.Invoke();
        Save();
    }

    /// <summary>A reward that cannot be given now is tried again when the counter next changes.</summary>
    bool TryUnlock(AchievementDefinition achievement)
    {
        if (Statistics!.GetSkillStat(achievement.Stat) < achievement.TargetValue) return false;
        string claim = ClaimOf(achievement);
        // An empty reward needs no claim, and an existing receipt means that it was paid but the
        // unlock not recorded, so both go straight on to the unlock.
        if (!achievement.Reward.IsEmpty && !ClaimReceipts.Has(claim) && !ClaimReceipts.TryPay(claim, achievement.Reward, 1, out _)) return false;
        Data!.UnlockedAchievements.Add(achievement.Id);
        OnAchievementUnlocked?.Invoke(achievement);
        return true;
    }
}
