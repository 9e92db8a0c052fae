using Kestrava.Game.Adverts;
using Kestrava.Game.Catalogues;
using Kestrava.Game.CarValues;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

// which tasks the player has, and new ones when their time is over
public sealed partial class DailyTasksManager
{
    const int Slots = 3;

    public ActiveTaskState? Slot0 => Data?.Slot0;
    public ActiveTaskState? Slot1 => Data?.Slot1;
    public ActiveTaskState? Slot2 => Data?.Slot2;
    public int TotalTaskSlots => Slots;
    public TimeSpan TimeUntilRefresh => Data?.TimeUntilRefresh ?? TimeSpan.Zero;

    /// <summary>Identifies the current set of tasks.</summary>
    public string? TaskSetId => Data?.RefreshAtUtc;

    public ActiveTaskState? GetSlot(int index) => index switch { 0 => Slot0, 1 => Slot1, 2 => Slot2, _ => null };

    void SetSlot(int index, ActiveTaskState? task)
    {
        if (index == 0) Data!.Slot0 = task;
        if (index == 1) Data!.Slot1 = task;
        if (index == 2) Data!.Slot2 = task;
    }

    // ---- what a slot stands for

    public bool TryGetQuickTaskInfo(ActiveTaskState? slot, out QuickTaskDefinition? definition, out ProgressionReward reward)
    {
        definition = slot?.Type == TaskType.Quick ? database?.GetQuickTask(slot.TaskId) : null;
        bool isValid = IsValidQuickTask(definition);
        reward = isValid ? definition!.Reward : default;
        return isValid;
    }

    public bool TryGetSkillTaskInfo(ActiveTaskState? slot, out SkillTaskDefinition? definition, out ProgressionReward reward, out float target)
    {
        definition = slot?.Type == TaskType.Skill ? database?.GetSkillTask(slot.TaskId) : null;
        bool isValid = slot is not null && HasValidSkillLevel(definition, slot.LevelIndex);
        (reward, target) = isValid ? (definition!.LevelRewards[slot!.LevelIndex], definition.LevelTargets[slot.LevelIndex]) : default;
        return isValid;
    }

    public static bool IsValidQuickTask(QuickTaskDefinition? definition) => definition is { Id.Length: > 0, Reward.IsEmpty: false };

    public static bool HasValidSkillLevel(SkillTaskDefinition? definition, int levelIndex) =>
        levelIndex >= 0 && levelIndex < GetSkillLevelCount(definition)
        && definition!.LevelTargets[levelIndex] > 0 && !definition.LevelRewards[levelIndex].IsEmpty;

    public static int GetSkillLevelCount(SkillTaskDefinition? definition) =>
        Math.Min(definition?.LevelTargets?.Length ?? 0, definition?.LevelRewards?.Length ?? 0);

    bool TryGetReward(ActiveTaskState? slot, out ProgressionReward reward) =>
        slot?.Type == TaskType.Quick ? TryGetQuickTaskInfo(slot, out _, out reward) : TryGetSkillTaskInfo(slot, out _, out reward, out _);

    // ---- a new set

    readonly List<ActiveTaskState> lostTasks = []; // done and not claimed when their time was over
    bool hasLostBonus;
    bool isNewSet; // created since the server last reported what was claimed

    /// <summary>
    /// Tells the player, once, that unclaimed rewards of the last set are lost. Called by the screens that show the new tasks. Waits while an advert is
    /// showing, because that may still pay for one of them.
    /// </summary>
    public void TellLostRewards()
    {
        if (AdsManager.IsRewardedAdShowing) return;
        if (hasLostBonus || lostTasks.Exists(IsOpen)) InfoToast.Show("New tasks are here. Rewards that were not claimed in time are gone.");
        hasLostBonus = false;
        lostTasks.Clear();
    }

    public void RefreshTasksIfNeeded()
    {
        if (ShouldRefreshAllSlots) RefreshAllSlots();
    }

    /// <summary>
    /// True when the time is over, or when a task no longer exists in the tables. A slot for which no task was found stays empty until the next set.
    /// </summary>
    bool ShouldRefreshAllSlots
    {
        get
        {
            if (Data is null || database is null) return false;
            if (Data.IsRefreshDue) return true;
            for (int i = 0; i < Slots; i++)
                if (GetSlot(i) is { } slot && !TryGetReward(slot, out _)) return true;
            return Slot0 is null && Slot1 is null && Slot2 is null && database.SkillTasks.Exists(IsEligible);
        }
    }

    void RefreshAllSlots()
    {
        hasLostBonus |= CompletedTaskCount == Slots && !IsBonusClaimed;
        for (int i = 0; i < Slots; i++)
            if (GetSlot(i) is { } slot && IsOpen(slot)) lostTasks.Add(slot);
        isNewSet = true;
        for (int i = 0; i < Slots; i++) SetSlot(i, CreateTaskForSlot(i));
        for (int i = 0; i < Slots; i++)
            if (GetSlot(i) is null) SetSlot(i, CreateTaskForSlot(i)); // tasks of the old set could not be chosen while they were still active
        Data!.DailyTasksBonusClaimed = false;
        Data.RefreshAtUtc = ProgressPanelRefreshClock.BeginWindow(ProgressPanelRefreshWindowId.DailyTasks);
        CaptureProgress();
        MarkAllSkillStatsDirty(); // an existing record may already complete a task
        OnTasksRefreshed?.Invoke();
        Save();
    }

    ActiveTaskState? CreateTaskForSlot(int slotIndex)
    {
        if (slotIndex == 0 && enableQuickTasks && PickNext(database!.QuickTasks, Data!.QuickQueueIndex, IsEligible) is var quick and >= 0)
        {
            Data.QuickQueueIndex = (quick + 1) % database.QuickTasks.Count;
            return new() { TaskId = database.QuickTasks[quick].Id };
        }
        int skill = PickNext(database!.SkillTasks, Data!.SkillQueueIndex, IsEligible);
        if (skill < 0) return null;
        Data.SkillQueueIndex = (skill + 1) % database.SkillTasks.Count;
        var task = database.SkillTasks[skill];
        return new()
        {
            TaskId = task.Id, Type = TaskType.Skill, LevelIndex = Data.GetSkillLevel(task.Id), BaselineValue = Statistics!.GetSkillStat(task.Stat),
        };
    }

    /// <summary>Index of the next eligible task, starting where the last search ended; -1 if there is none.</summary>
    static int PickNext<T>(List<T> tasks, int queueIndex, Predicate<T> isEligible)
    {
        for (int i = 0; i < tasks.Count; i++)
        {
            int index = (int)((i + (uint)queueIndex) % tasks.Count);
            if (isEligible(tasks[index])) return index;
        }
        return -1;
    }

    bool IsEligible(QuickTaskDefinition task) =>
        task.Enabled && IsValidQuickTask(task) && !Data!.CompletedQuickTasks.Contains(task.Id) && !IsTaskActive(task.Id)
        && (!NeedsEngine(task) || HasEngine);

    bool IsEligible(SkillTaskDefinition task) =>
        task.Enabled && HasValidSkillLevel(task, Data!.GetSkillLevel(task.Id)) && !IsTaskActive(task.Id)
        && (!NeedsEngine(task) || HasEngine);

    static bool NeedsEngine(QuickTaskDefinition? task) => task?.Action is QuickActionType.Refuel or QuickActionType.ChangeOil;
    static bool NeedsEngine(SkillTaskDefinition? task) => task?.Stat == SkillStatType.NitroSeconds;

    /// <summary>The first tasks are assigned before the player has a car, and that may turn out to be electric.</summary>
    bool ReplaceWhatNeedsAnEngine()
    {
        if (HasEngine) return false;
        bool hasReplaced = false;
        for (int i = 0; i < Slots; i++)
        {
            if (GetSlot(i) is not { IsCompleted: false } slot) continue;
            if (!(slot.Type == TaskType.Quick ? NeedsEngine(database!.GetQuickTask(slot.TaskId)) : NeedsEngine(database!.GetSkillTask(slot.TaskId)))) continue;
            SetSlot(i, CreateTaskForSlot(i) ?? slot);
            hasReplaced = true;
        }
        if (!hasReplaced) return false;
        CaptureProgress();
        MarkAllSkillStatsDirty();
        return true;
    }

    /// <summary>
    /// False if all of the player's cars are electric, as these use neither fuel nor nitro. True before the first car, which may still be any.
    /// </summary>
    static bool HasEngine => UserDetails.Instance is not { OwnedCarKeys: { Count: > 0 } cars } || !cars.All(IsElectric);

    static bool IsElectric(string ownedCarKey) => CarJsonHandler.TryParseOwnedCarKey(ownedCarKey, out string model, out _)
        && CarRegistryHolder.TryGetCarById(model, out var car) && car.vehicleType == VehicleType.EV;

    bool IsTaskActive(string taskId)
    {
        for (int i = 0; i < Slots; i++)
            if (GetSlot(i) is { IsCompleted: false } slot && slot.TaskId == taskId) return true;
        return false;
    }
}
