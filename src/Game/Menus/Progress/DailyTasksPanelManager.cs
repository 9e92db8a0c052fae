/*
 * Draws the current tasks and their bonus as cards, and pays out what the player claims. The page
 * redraws when the manager reports a change, and each Draw reads the tasks anew. Describe turns a
 * slot into a card, or into nothing if the slot holds no known task. A claim takes two steps:
 * Begin gets an open claim from the manager, and Pay redeems it once or, after an advert, twice.
 * ShowWon follows only when the payment succeeded.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Adverts;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>The three current tasks, which change every half day, and the bonus for completing all of them.</summary>
public sealed class DailyTasksPanelManager : ProgressPage
{
    public const string Placement = "daily_task_double_reward";

    static DailyTasksManager? Tasks => DailyTasksManager.Instance;

    /// <summary>
    /// Without a manager the time left is zero.
    /// </summary>
    protected override TimeSpan TimeLeft => Tasks != null ? Tasks.TimeUntilRefresh : default;

    protected override void Enabled()
    {
        if (Tasks != null)
        {
            Tasks.OnChanged += Redraw;
            Tasks.OnTasksRefreshed += Redraw;
        }
        // Draws at once, since changes made while the page was disabled were not heard.
        Redraw();
    }

    protected override void Disabled()
    {
        if (Tasks == null) return;
        Tasks.OnChanged -= Redraw;
        Tasks.OnTasksRefreshed -= Redraw;
    }

    /// <summary>The tasks refresh on their own. This only explains why a card with a reward has just disappeared in front of the player.</summary>
    protected override void CheckTime()
    {
        if (Tasks != null) Tasks.TellLostRewards();
    }

    // ---- the cards

    protected override void Draw(Area page)
    {
        if (Tasks is not DailyTasksManager tasks || tasks == null || !tasks.IsRuntimeReady) return;
        // Comes before the header, the lane and the cards, because they show counts and states
        // that must be up to date.
        tasks.EvaluateSkillTasks();
        UpdateHeader(page, tasks);
        // One more stop than there are tasks, for the bonus card at the end: three slots give four
        // equal widths.
        ProgressScreen.AddLane(page, tasks.CompletedTaskCount, [.. Enumerable.Repeat(1f, tasks.TotalTaskSlots + 1)]).EndsAtLast = true;
        var cards = ProgressScreen.AddCards(page);
        for (int i = 0; i < tasks.TotalTaskSlots; i++)
        {
            // The buttons run long after the loop has ended and would share the loop variable, so
            // each needs its own copy. Otherwise they would all claim the slot after the last.
            int index = i;
            if (Describe(tasks, tasks.GetSlot(i)) is { } card)
                ProgressScreen.AddTask(cards, card, () => OnClaimTask(index),
                    AdsManager.IsRewardedAdAvailable ? () => OnClaimTaskDoubleReward(index) : null);
        }
        // Claimed is tested first; the bonus is Next only while it can be taken, and Locked before
        // that.
        var state = tasks.IsBonusClaimed ? PrizeState.Claimed : tasks.CanClaimBonus ? PrizeState.Next : PrizeState.Locked;
        cards.PrizeCard(Prize.Of(tasks.BonusReward), "BONUS REWARD", state, 1).SizeDelta = new(1, ProgressScreen.CardHeight);
    }

    void UpdateHeader(Area page, DailyTasksManager tasks)
    {
        string accent = ProgressPanelRefreshClock.ToRichTextColor(ColorSheet.Instance.accent);
        int done = tasks.CompletedTaskCount;
        // The first match decides, so a claimed bonus wins over completed tasks. With 1 of 3 done,
        // neither holds and the count is shown.
        var (title, line) = (tasks.IsBonusClaimed, done >= tasks.TotalTaskSlots) switch
        {
            (true, _) => ("FULL CLEAR!", "BONUS CLAIMED — NEW TASKS INCOMING"),
            (_, true) => ("BONUS UNLOCKED!", "CLAIM IT NOW!"),
            _ => ($"COMPLETE ALL TASKS TO GET <color={accent}>BONUS REWARD!</color>",
                $"<color={accent}>{done}</color> / {tasks.TotalTaskSlots} DONE{(done > 0 ? " — ALMOST THERE!" : "")}"),
        };
        var (row, _, _) = ProgressScreen.AddHead(page, title, line);
        AddTimer(row);
        // The button exists only while the bonus can be claimed, unlike the one for daily rewards,
        // which is merely disabled.
        if (!tasks.CanClaimBonus) return;
        var button = row.MainButton("Claim", Icons.Gift, Hint.Confirm);
        button.Area.SizeDelta = new(196, 52);
        button.Clicked += ClaimBonus;
    }

    /// <summary>
    /// Tries the slot as a skill task, then as a quick task, and returns null if it is neither;
    /// Draw then leaves the card out.
    /// </summary>
    internal static TaskCard? Describe(DailyTasksManager tasks, ActiveTaskState? slot)
    {
        // A claimed slot can also be completed, so Claimed has to be tested before Claimable. An
        // empty slot counts as Open.
        var state = slot is { IsClaimed: true } ? TaskState.Claimed : slot is { IsCompleted: true } ? TaskState.Claimable : TaskState.Open;
        if (tasks.TryGetSkillTaskInfo(slot, out var skill, out var reward, out float target))
        {
            string now = TaskStatTextFormatter.FormatValue(skill!.Stat, tasks.GetTaskCurrentValue(slot), isTarget: false);
            string markup = TaskStatTextFormatter.FormatProgressMarkup(now, TaskStatTextFormatter.FormatTargetWithUnit(skill.Stat, target));
            string description = TaskStatTextFormatter.ApplyDescriptionPlaceholders(skill.Description, skill.Stat, target);
            return new(skill.Icon!, description.ToUpperInvariant(), markup, tasks.GetTaskProgress(slot), reward, state);
        }
        if (!tasks.TryGetQuickTaskInfo(slot, out var quick, out reward)) return null;
        // A quick task has no steps in between: this 0 or 1 is both the count shown out of 1 and
        // the filled share of the lane.
        int done = slot!.IsCompleted ? 1 : 0;
        return new(quick!.Icon!, quick.Description.ToUpperInvariant(), TaskStatTextFormatter.FormatProgressMarkup($"{done}", "1"), done, reward, state);
    }

    // ---- claiming

    void OnClaimTask(int slotIndex) => Pay(Begin(slotIndex), 1);

    void OnClaimTaskDoubleReward(int slotIndex)
    {
        // The claim is opened before the advert, and the callback pays that same claim, not
        // whatever the slot holds afterwards. If it cannot be opened, no advert is shown.
        if (Begin(slotIndex) is { } claim) AdsManager.ShowRewardedAd(Placement, () => Pay(claim, 2), ShowNoAdvert);
    }

    /// <summary>
    /// A refusal means that the card no longer matches the manager's state, so the page is redrawn
    /// and the caller gets null.
    /// </summary>
    TaskClaim? Begin(int slotIndex)
    {
        if (Tasks != null && Tasks.BeginClaim(slotIndex) is { } claim) return claim;
        GameLog.Warn($"[DailyTasksPanelManager] Cannot claim slot {slotIndex}.");
        Redraw();
        return null;
    }

    static void Pay(TaskClaim? claim, int multiplier)
    {
        // Does nothing for a null claim, which lets OnClaimTask pass on the result of Begin
        // unchecked. The manager is tested again because it may have gone while the advert ran.
        if (claim is { } open && Tasks != null && Tasks.TryPay(open, multiplier, out var won)) ShowWon(won);
    }

    static void ClaimBonus()
    {
        if (Tasks != null && Tasks.TryClaimBonus(out var won)) ShowWon(won);
    }
}
