/*
 * Prints what the player owns and fulfils the daily tasks without playing them. DoTasks goes
 * through three slots, reports quick actions directly and lifts the statistic behind a skill task
 * through Raise, then has the tasks evaluated.
 */
using Kestrava.Game.Economy;
using Kestrava.Game.Progression;

namespace Kestrava.Pilot;

/// <summary>Everything that a player collects from day to day.</summary>
static class Collector
{
    public static void Tell()
    {
        var has = Belongings.Now;
        Console.WriteLine($"  {has.Money}");
        // Where a key occurs in both sources, the backpack's entry wins, as it comes first.
        var things = Backpack.Now.Concat(has.Things).DistinctBy(static thing => thing.Key).OrderBy(static thing => thing.Key, StringComparer.Ordinal);
        Console.WriteLine($"  {string.Join(", ", things.Select(static thing => $"{thing.Key} {thing.Value}"))}");
    }

    public static void DoTasks()
    {
        var tasks = DailyTasksManager.Instance ?? throw new Failure("There are no tasks here");
        for (int i = 0; i < 3; i++)
        {
            var slot = tasks.GetSlot(i);
            if (tasks.TryGetQuickTaskInfo(slot, out var quick, out _)) tasks.ReportQuickAction(quick!.Action);
            else if (tasks.TryGetSkillTaskInfo(slot, out var task, out _, out float target)) Raise(task!.Stat, target);
        }
        tasks.EvaluateSkillTasks();
        PlayedGame.Run(1);
    }

    /// <summary>
    /// Finds the counter by reflection, so the enum member and the public field must share their
    /// name. The sum is a float and is converted to the field's own type, which SetValue requires;
    /// 12 raised by 5 is stored as 17.
    /// </summary>
    static void Raise(SkillStatType stat, float by)
    {
        var counter = typeof(PlayerStatistics).GetField(stat.ToString())!;
        var all = StatisticsTracker.Stats!;
        counter.SetValue(all, Convert.ChangeType(all.GetSkillStat(stat) + by, counter.FieldType, null));
        ProgressionManager.Instance!.MarkSkillStatDirty(stat);
    }
}
