using Kestrava.Engine.Interface;

namespace Kestrava.Game.Progression;

/// <summary>The tasks of the day and the achievements, read from <c>content/progress</c>.</summary>
public sealed class ProgressionDatabase
{
    public List<QuickTaskDefinition> QuickTasks = [];
    public List<SkillTaskDefinition> SkillTasks = [];
    public ProgressionReward DailyTasksBonusReward;
    public List<AchievementDefinition> Achievements = [];

    public QuickTaskDefinition? GetQuickTask(string? id) => Find(QuickTasks, id);
    public SkillTaskDefinition? GetSkillTask(string? id) => Find(SkillTasks, id);
    public AchievementDefinition? GetAchievement(string? id) => Find(Achievements, id);

    /// <summary>Called twice a second on the road, so it must not allocate.</summary>
    static T? Find<T>(List<T> entries, string? id) where T : ProgressEntry
    {
        foreach (var entry in entries)
            if (entry.Id == id) return entry;
        return null;
    }
}

public abstract class ProgressEntry
{
    public string Id = "";
    public string Title = "", Description = "";
    public Icon? Icon;
}

/// <summary>Something to do once, such as washing the car.</summary>
public sealed class QuickTaskDefinition : ProgressEntry
{
    public bool Enabled = true;
    public QuickActionType Action;
    public ProgressionReward Reward;
}

/// <summary>A task to raise a counter, with a higher target on each level. In the description {x} stands for the target, {unit} for its unit.</summary>
public sealed class SkillTaskDefinition : ProgressEntry
{
    public bool Enabled = true;
    public SkillStatType Stat;
    public float[] LevelTargets = new float[5];
    public ProgressionReward[] LevelRewards = new ProgressionReward[5];
}

/// <summary>A goal that can be reached only once.</summary>
public sealed class AchievementDefinition : ProgressEntry
{
    public SkillStatType Stat;
    public float TargetValue;
    public ProgressionReward Reward;
}
