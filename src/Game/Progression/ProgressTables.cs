/*
 * Builds the task, achievement, daily and watch databases from their tables, all within the
 * constructor. Rows become definitions, with ToReward turning each reward row into money or a
 * store item and GoOn lengthening the levels of tasks. The checks run last, on the finished lists,
 * and a bad entry ends construction with a TableException that names the file. The store items
 * must be loaded beforehand, because rewards look them up.
 */
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Progression;

/// <summary>Tasks, achievements and rewards, read from the tables in <c>content/progress</c> and checked.</summary>
public sealed class ProgressTables
{
    const string TasksFile = "progress/tasks.json", AchievementsFile = "progress/achievements.json";
    const string DailyFile = "progress/daily.json", WatchFile = "progress/watch.json";

    /// <summary>
    /// Levels is the length of a list after GoOn has filled it up, not the number added.
    /// LastRewards is how many rewards at the end are repeated in turn.
    /// </summary>
    const int Levels = 400, LastRewards = 5; // of a task: enough for years

    public readonly ProgressionDatabase Tasks = new();
    public readonly DailyRewardDatabase Daily = new();
    public readonly WatchRewardDatabase Watch = new();

    readonly StoreItemDatabase items;

    public ProgressTables(StoreItemDatabase items)
    {
        // Must come first, since ToReward searches these items for every reward that names one.
        this.items = items;
        ReadTasks(Table.Read<TaskTable>(TasksFile));
        foreach (var row in Table.Read<AchievementRow[]>(AchievementsFile)) Tasks.Achievements.Add(new()
        {
            Id = row.id, Title = row.title, Description = row.description, Icon = ProgressIcons.Of(row.stat),
            Stat = row.stat, TargetValue = row.target, Reward = ToReward(AchievementsFile, row.reward),
        });
        // The outer array holds weeks and the inner ones their days. These rewards are not earned
        // by driving, so their money brings no experience.
        foreach (var week in Table.Read<RewardRow[][]>(DailyFile))
            Daily.Weeks.Add(new() { Days = [.. week.Select(day => new DailyRewardDefinition { Reward = ToReward(DailyFile, day, isEarned: false) })] });
        foreach (var day in Table.Read<WatchRow[]>(WatchFile))
            Watch.RewardDays.Add(new() { Title = day.title, Rewards = [.. day.rewards.Select(row => ToReward(WatchFile, row, isEarned: false))] });
        // Ids must be unique within one list only; a skill task and a quick task may share one.
        Check(TasksFile, Tasks.SkillTasks);
        Check(TasksFile, Tasks.QuickTasks);
        Check(AchievementsFile, Tasks.Achievements);
    }

    void ReadTasks(TaskTable table)
    {
        // With 8 rows, the ninth level pays the fourth reward again, the thirteenth the eighth,
        // and the fourteenth the fourth once more. The table needs at least 5 rows and at most
        // 400. All skill tasks share this one array, so a change to it would reach each of them.
        var rewards = GoOn([.. table.levelRewards.Select(row => ToReward(TasksFile, row))], LastRewards);
        // Only the last target is repeated, so a counter task keeps its highest target up to level
        // 400. A record task ends with its own targets and has fewer targets than rewards.
        foreach (var row in table.skillTasks) Tasks.SkillTasks.Add(new()
        {
            Id = row.id, Title = row.title, Description = row.description, Icon = ProgressIcons.Of(row.stat),
            Stat = row.stat, LevelTargets = DailyTasksManager.IsBestStat(row.stat) ? row.targets : GoOn(row.targets, 1), LevelRewards = rewards,
        });
        foreach (var row in table.quickTasks) Tasks.QuickTasks.Add(new()
        {
            Id = row.id, Title = row.title, Description = row.description, Icon = ProgressIcons.Of(row.action),
            Action = row.action, Reward = ToReward(TasksFile, row.reward),
        });
        Tasks.DailyTasksBonusReward = ToReward(TasksFile, table.bonus);
    }

    /// <summary>Repeats the last levels for players who have done all of them. Not used for the targets of records, which would be reached already.</summary>
    static T[] GoOn<T>(T[] levels, int last) =>
        [.. levels, .. Enumerable.Range(0, Levels - levels.Length).Select(level => levels[levels.Length - last + level % last])];

    /// <param name="isEarned">earned by driving; only then does money bring experience</param>
    ProgressionReward ToReward(string file, RewardRow row, bool isEarned = true)
    {
        // The item decides: without one the row is money, and with one its cash, gold and gem are
        // ignored.
        if (row.item is null) return ProgressionReward.Currency(row.cash, row.gold, row.gem, 0, useCustomXp: !isEarned);
        var item = items.GetById(row.item) ?? throw new TableException(file, $"there is no item \"{row.item}\"");
        return ProgressionReward.StoreItem(item) with { storeItemAmount = row.amount };
    }

    static void Check<T>(string file, List<T> entries) where T : ProgressEntry
    {
        var seen = new HashSet<string>(StringComparer.Ordinal);
        foreach (var entry in entries)
        {
            if (entry.Id.Length == 0 || !seen.Add(entry.Id)) throw new TableException(file, $"the id \"{entry.Id}\" is empty or there twice");
            // Drops targets that are not above 0, sorts the rest and compares with the original:
            // 10, 20, 20 passes, while 20, 10 and 0, 10 fail. Equal neighbours must pass, because
            // GoOn repeats the last target.
            if (entry is SkillTaskDefinition task && !task.LevelTargets.SequenceEqual(task.LevelTargets.Where(static target => target > 0).Order()))
                throw new TableException(file, $"the targets of \"{entry.Id}\" must rise");
        }
    }

    // ---- the rows of the tables

    sealed record TaskTable(SkillTaskRow[] skillTasks, RewardRow[] levelRewards, RewardRow bonus, QuickTaskRow[] quickTasks);
    sealed record SkillTaskRow(string id, string title, string description, SkillStatType stat, float[] targets);
    sealed record QuickTaskRow(string id, string title, string description, QuickActionType action, RewardRow reward);
    sealed record AchievementRow(string id, string title, string description, SkillStatType stat, float target, RewardRow reward);
    sealed record WatchRow(string title, RewardRow[] rewards);

    /// <summary>Money, or an item of the store by its id, such as "Rim/3".</summary>
    sealed record RewardRow(int cash = 0, int gold = 0, int gem = 0, string? item = null, int amount = 1);
}
