namespace Kestrava.Game.Progression;

/// <summary>A task that is done, what it pays, and the receipt for it.</summary>
public readonly record struct TaskClaim(ActiveTaskState Task, ProgressionReward Reward, string Receipt);

// rewards for completed tasks
public sealed partial class DailyTasksManager
{
    string BonusClaim => $"bonus/{Slot0?.TaskId}/{Slot0?.LevelIndex}"; // unique, because no task comes twice on the same level

    public int CompletedTaskCount => Count(Slot0) + Count(Slot1) + Count(Slot2);
    public bool IsBonusClaimed => Data?.DailyTasksBonusClaimed == true;
    public ProgressionReward BonusReward => database?.DailyTasksBonusReward ?? default;

    /// <summary>True when all tasks are done, even if they are not claimed yet.</summary>
    public bool CanClaimBonus =>
        IsRuntimeReady && !Data!.IsRefreshDue && !IsBonusClaimed && CompletedTaskCount == Slots && !BonusReward.IsEmpty;

    static int Count(ActiveTaskState? slot) => slot is { IsCompleted: true } ? 1 : 0;
    static bool IsOpen(ActiveTaskState? slot) => slot is { IsCompleted: true, IsClaimed: false };
    string ClaimOf(int slotIndex) => ClaimOf(GetSlot(slotIndex)?.TaskId, GetSlot(slotIndex)?.LevelIndex);
    static string ClaimOf(string? taskId, int? level) => $"task/{taskId}/{level}";

    public bool TryClaimTask(int slotIndex) => TryClaimTask(slotIndex, out _);
    public bool TryClaimTask(int slotIndex, out ProgressionRewardClaimResult claimResult) => TryClaimTask(slotIndex, 1, out claimResult);

    /// <summary>Rewards that are not claimed before the next set of tasks are lost.</summary>
    public bool TryClaimTask(int slotIndex, int rewardMultiplier, out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        return BeginClaim(slotIndex) is { } claim && TryPay(claim, rewardMultiplier, out claimResult);
    }

    /// <summary>For a reward that is paid later, after an advert: it stays valid even if new tasks arrive in the meantime.</summary>
    public TaskClaim? BeginClaim(int slotIndex) =>
        !IsOver() && GetSlot(slotIndex) is { IsCompleted: true, IsClaimed: false } task && TryGetReward(task, out var reward)
            ? new(task, reward, ClaimOf(slotIndex)) : null;

    public bool TryPay(TaskClaim claim, int rewardMultiplier, out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        if (rewardMultiplier <= 0 || claim.Task.IsClaimed) return false;
        if (!ClaimReceipts.TryPay(claim.Receipt, claim.Reward, rewardMultiplier, out claimResult)) return false;
        claim.Task.IsClaimed = true;
        OnChanged?.Invoke();
        Save();
        return true;
    }

    public bool TryClaimBonus(out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        if (IsOver() || !CanClaimBonus || !ClaimReceipts.TryPay(BonusClaim, BonusReward, 1, out claimResult)) return false;
        Data!.DailyTasksBonusClaimed = true;
        OnChanged?.Invoke();
        Save();
        return true;
    }

    /// <summary>True when it is too late to claim because new tasks have replaced the old ones, or when there are no tasks yet.</summary>
    bool IsOver()
    {
        if (Data is null || database is null) return true;
        if (!ShouldRefreshAllSlots) return false;
        RefreshAllSlots();
        OnChanged?.Invoke();
        return true;
    }

    /// <summary>For when the game died after the money was saved, but before the progress was.</summary>
    void PutPaidClaimsRight() => MarkPaid(ClaimReceipts.Has);

    void MarkPaid(Predicate<string> isPaid)
    {
        for (int i = 0; i < Slots; i++)
            if (GetSlot(i) is { } slot && isPaid(ClaimOf(i))) slot.IsCompleted = slot.IsClaimed = true;
        if (isPaid(BonusClaim)) Data!.DailyTasksBonusClaimed = true;
    }

    /// <summary>
    /// Marks tasks that were claimed on another device as done, so that the next ones continue from there. In a set that has only just been created they are
    /// replaced by others, so that a player who returns after days has something to do.
    /// </summary>
    internal void NotePaid(HashSet<string> claims)
    {
        if (!IsRuntimeReady) return;
        foreach (var task in database!.SkillTasks)
            for (int level = Data!.GetSkillLevel(task.Id); level < GetSkillLevelCount(task); level++)
                if (claims.Contains(ClaimOf(task.Id, level))) Data.SkillLevels[task.Id] = level + 1;
        foreach (var task in database.QuickTasks)
            if (claims.Contains(ClaimOf(task.Id, 0)) && !Data!.CompletedQuickTasks.Contains(task.Id)) Data.CompletedQuickTasks.Add(task.Id);
        for (int i = 0; isNewSet && i < Slots; i++)
            if (GetSlot(i) is { IsCompleted: false } && claims.Contains(ClaimOf(i))) SetSlot(i, CreateTaskForSlot(i) ?? GetSlot(i));
        isNewSet = false;
        MarkPaid(claims.Contains);
        CaptureProgress();
        MarkAllSkillStatsDirty(); // an existing record may already complete a new task
        OnChanged?.Invoke();
        Save();
    }
}
