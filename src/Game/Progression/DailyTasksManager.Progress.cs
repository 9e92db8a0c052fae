/*
 * Turns changes in the player's statistics into completed tasks and progress notices. Statistics
 * are first marked dirty; Evaluate then replaces an expired set, or else swaps tasks that need an
 * engine, completes those that reached their target, reports milestones and clears the marks.
 * Slots, levels and the list of finished quick tasks live in Data, which is saved when a task is
 * completed or replaced, but not for a milestone alone. One-time actions skip this pass and
 * complete their task directly.
 */
using Kestrava.Game.Saves;
using static Kestrava.Game.Progression.SkillStatType;

namespace Kestrava.Game.Progression;

/// <summary>A task has passed a milestone.</summary>
public readonly record struct DailyTaskProgressUpdate(int SlotIndex, SkillTaskDefinition Definition, float CurrentValue, float TargetValue);

// progress of the tasks; checked twice a second, and only where a counter has changed
public sealed partial class DailyTasksManager
{
    /// <summary>The fractions of a target at which the player is notified.</summary>
    static readonly float[] ProgressNotificationMilestones = [0.2f, 0.5f, 0.8f];

    readonly DirtyStatistics _dirtyStats = new();
    /// <summary>
    /// Per slot, how many milestones are already dealt with, which is also the index of the next
    /// one. The count belongs to the slot and not to the task, so CaptureProgress must run whenever
    /// a slot gets another task.
    /// </summary>
    readonly int[] _nextProgressMilestone = new int[Slots];
    int _cars; // number owned at the last check

    public static event Action<QuickTaskDefinition>? OnQuickTaskCompleted;
    public static event Action<SkillTaskDefinition, int>? OnSkillTaskCompleted;
    public event Action<DailyTaskProgressUpdate>? OnTaskProgressed;

    public void MarkSkillStatDirty(SkillStatType stat) => _dirtyStats.Mark(stat);
    public void MarkAllSkillStatsDirty() => _dirtyStats.MarkAll();

    /// <summary>Records count as they are; everything else counts from the moment when the task was assigned.</summary>
    public static bool IsBestStat(SkillStatType stat) => stat is DriftStreakMeters or JumpStreakMeters or BestTopSpeedKph or BestDriftPoints;

    // ---- what is shown

    public float GetTaskProgress(ActiveTaskState? slot) => slot switch
    {
        null => 0,
        { IsCompleted: true } => 1,
        _ => GetTaskTargetValue(slot) is > 0 and var target ? GetTaskCurrentValue(slot) / target : 0,
    };

    /// <summary>
    /// Limited to the target, so a record of 900 against a target of 500 reads 500. Quick tasks
    /// give 0.
    /// </summary>
    public float GetTaskCurrentValue(ActiveTaskState? slot) =>
        TryGetSkillTaskInfo(slot, out var task, out _, out float target) ? Math.Clamp(ValueOf(slot!, task!), 0, target) : 0;

    /// <summary>
    /// Zero stands for an empty slot, a quick task or an invalid level; GetTaskProgress relies on
    /// that to avoid dividing by zero.
    /// </summary>
    public float GetTaskTargetValue(ActiveTaskState? slot) => TryGetSkillTaskInfo(slot, out _, out _, out float target) ? target : 0;

    float ValueOf(ActiveTaskState slot, SkillTaskDefinition task)
    {
        // With a baseline of 120, a counter at 150 yields 30, whereas a record of 150 stays 150.
        float value = Statistics!.GetSkillStat(task.Stat);
        return IsBestStat(task.Stat) ? value : value - slot.BaselineValue;
    }

    // ---- checking

    /// <summary>Checks all tasks now.</summary>
    public void EvaluateSkillTasks()
    {
        if (Data is not null && database is not null) Evaluate(forceAllStats: true);
    }

    void Evaluate(bool forceAllStats)
    {
        // Comes first, so that late progress cannot complete a task whose time is over. The
        // refresh leaves all statistics marked, and the next check therefore examines the new
        // tasks.
        if (ShouldRefreshAllSlots)
        {
            RefreshAllSlots();
            OnChanged?.Invoke();
            return;
        }
        if (forceAllStats) _dirtyStats.MarkAll();
        if (UserDetails.Instance is { } details && details.OwnedCarKeys.Count != _cars) // the last combustion car may have been sold
        {
            _cars = details.OwnedCarKeys.Count;
            _dirtyStats.Mark(CarsOwned);
        }
        if (!_dirtyStats.Any) return;
        // Runs before the completion loop because a replacement marks all statistics, which lets
        // the new task be examined in this same pass.
        bool hasChanged = _dirtyStats[CarsOwned] && ReplaceWhatNeedsAnEngine();
        for (int i = 0; i < Slots; i++) hasChanged |= TryComplete(GetSlot(i));
        // Follows completion, so a task that has just reached its target raises no milestone
        // notice as well.
        for (int i = 0; i < Slots; i++) TellProgress(i);
        _dirtyStats.Clear();
        if (!hasChanged) return;
        OnChanged?.Invoke();
        Save();
    }

    /// <summary>
    /// The out values are only meaningful when this returns true.
    /// </summary>
    bool HasMoved(ActiveTaskState? slot, out SkillTaskDefinition? task, out float target)
    {
        bool isOpen = TryGetSkillTaskInfo(slot, out task, out _, out target) && !slot!.IsCompleted;
        return isOpen && _dirtyStats[task!.Stat];
    }

    bool TryComplete(ActiveTaskState? slot)
    {
        if (!HasMoved(slot, out var task, out float target) || ValueOf(slot!, task!) < target) return false;
        // Stores the next level to assign: finishing level index 0 stores 1.
        Data!.SkillLevels[task!.Id] = slot!.LevelIndex + 1;
        slot.IsCompleted = true;
        OnSkillTaskCompleted?.Invoke(task, slot.LevelIndex);
        return true;
    }

    /// <summary>Notifies once for all milestones that were passed since the last check.</summary>
    void TellProgress(int slotIndex)
    {
        if (!HasMoved(GetSlot(slotIndex), out var task, out float target)) return;
        float value = GetTaskCurrentValue(GetSlot(slotIndex));
        // With a target of 100, a jump from 10 to 60 passes 20 and 50: the count goes from 0 to 2,
        // and one notice is sent.
        int passed = CountMilestones(value, target);
        if (passed <= _nextProgressMilestone[slotIndex]) return;
        _nextProgressMilestone[slotIndex] = passed;
        OnTaskProgressed?.Invoke(new(slotIndex, task!, value, target));
    }

    /// <summary>Milestones that are already passed are not announced again.</summary>
    void CaptureProgress()
    {
        // Slots without a valid skill task get the full count, which no later count can exceed.
        for (int i = 0; i < Slots; i++)
            _nextProgressMilestone[i] = TryGetSkillTaskInfo(GetSlot(i), out _, out _, out float target)
                ? CountMilestones(GetTaskCurrentValue(GetSlot(i)), target) : ProgressNotificationMilestones.Length;
    }

    static int CountMilestones(float value, float target)
    {
        int passed = 0;
        while (passed < ProgressNotificationMilestones.Length && value >= target * ProgressNotificationMilestones[passed]) passed++;
        return passed;
    }

    // ---- one-time actions

    public void ReportQuickAction(QuickActionType action)
    {
        // Only the first slot is examined, as CreateTaskForSlot puts quick tasks nowhere else.
        if (Slot0 is not { Type: TaskType.Quick, IsCompleted: false } slot
            || database?.GetQuickTask(slot.TaskId) is not { } task || task.Action != action) return;
        // Keeps IsEligible from choosing this task again in later sets.
        Data!.CompletedQuickTasks.Add(task.Id);
        slot.IsCompleted = true;
        OnQuickTaskCompleted?.Invoke(task);
        OnChanged?.Invoke();
        Save();
    }
}
