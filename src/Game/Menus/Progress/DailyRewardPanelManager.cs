/*
 * Draws the days of the reward streak as a row of cards and handles the claim of the current one.
 * While enabled, the page listens to the manager and redraws on each change, so Draw reads
 * everything afresh and keeps no state. A claim closes the panel first and then shows the result:
 * the money scene if it can play, otherwise the general display of a reward, or a short message if
 * the claim failed.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>A week of daily rewards, and the button that claims today's.</summary>
public sealed class DailyRewardPanelManager : ProgressPage
{
    const float LastShare = 2.1f; // width of the last day's card, relative to the others

    static DailyRewardsManager? Days => DailyRewardsManager.Instance;

    protected override TimeSpan TimeLeft => Days != null ? Days.TimeUntilNextRefresh : default;

    /// <summary>
    /// Changes made while the page was disabled went unheard, so it draws once right away.
    /// </summary>
    protected override void Enabled()
    {
        if (Days != null) Days.OnChanged += Redraw;
        Redraw();
    }

    protected override void Disabled()
    {
        if (Days != null) Days.OnChanged -= Redraw;
    }

    protected override void CheckTime()
    {
        if (Days != null) Days.RefreshStreakIfNeeded();
    }

    protected override void Draw(Area page)
    {
        // The page stays empty until the manager is ready.
        if (Days is not DailyRewardsManager days || days == null || !days.IsRuntimeReady) return;
        int today = days.CurrentStreakDay, last = days.EffectiveMaxDay;
        bool canClaim = days.IsDayClaimable(today);
        string line = canClaim ? today > 1 ? "Your streak continues. Take today's reward." : "Take today's reward." : "Next reward when the timer ends.";
        var (row, _, _) = ProgressScreen.AddHead(page, $"Day {today} of {last}", line);
        AddTimer(row);
        bool isOnlyWayOut = !canClaim && !ProgressPanelManager.Instance!.categoryPanel.IsActive; // the reward has just been claimed on another device
        var button = isOnlyWayOut ? row.MainButton("Continue", hint: Hint.Confirm) : row.MainButton("Claim", Icons.Gift, Hint.Confirm);
        (button.IsInteractable, button.Area.SizeDelta) = (canClaim || isOnlyWayOut, new(196, 52));
        // The day is fixed at drawing time, so a press claims the day that the button was drawn
        // for.
        button.Clicked += isOnlyWayOut ? ProgressPanelManager.Instance!.CloseFromCurrentContext : () => OnClaimButtonClicked(today);

        float[] widths = [.. Enumerable.Range(1, last).Select(Share)];
        var way = ProgressScreen.AddWay(page, widths);
        // The lane covers the days already taken: with day 4 still to claim it reaches 3, and
        // after the claim 4.
        ProgressScreen.AddLane(way.Content, canClaim ? today - 1 : today, widths);
        var cards = ProgressScreen.AddCards(way.Content);
        for (int day = 1; day <= last; day++)
        {
            // Claimed is tested first. Today is Next only while it can be claimed; the days after
            // it are Locked.
            var state = days.IsDayClaimed(day) ? PrizeState.Claimed : day == today && canClaim ? PrizeState.Next : PrizeState.Locked;
            var prize = Prize.Of(days.RewardOf(day));
            var card = cards.PrizeCard(prize, $"Day {day}", state, Share(day));
            card.SizeDelta = new(Share(day), ProgressScreen.CardHeight);
            // Scrolls to today's card, which may lie outside the view in a long row.
            if (day == today) way.Show(card, isCentred: true);
        }

        // The last card is wider: seven days make 6 * 1 + 2.1 = 8.1 shares. The lane and the cards
        // both use this, so their marks line up.
        float Share(int day) => day == last ? LastShare : 1;
    }

    /// <summary>The day may end just as the button is pressed.</summary>
    void OnClaimButtonClicked(int day)
    {
        var reward = Days!.RewardOf(day);
        // The result is kept while the panel closes, so that whatever is shown next does not open
        // beneath it.
        bool isClaimed = Days.TryClaim(day, out var won);
        ProgressPanelManager.Instance!.CloseFromCurrentContext();
        if (!isClaimed) InfoToast.Show(InfoToast.ToastId.ActionFailed);
        else if (!(GameState.IsInMenu && DailyClaim.TryPlay(reward, day, Days.RewardAfter(day)))) ShowWon(won);
    }
}
