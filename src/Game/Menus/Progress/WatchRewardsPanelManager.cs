/*
 * Shows the advert rewards as a row of cards with a button that plays the next advert.
 * ProgressPage clears the page and calls Draw, first when the page is enabled and again whenever
 * the manager reports a change. A click begins a claim, the advert runs, and Pay hands the same
 * claim back to the manager for the prize.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Adverts;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Menus.Progress;

/// <summary>The rewards for watching adverts, in their order.</summary>
public sealed class WatchRewardsPanelManager : ProgressPage
{
    /// <summary>
    /// ProgressPanelManager cancels the wait under this same name when the panel closes.
    /// </summary>
    public const string Placement = "watch_rewards_panel";

    static WatchRewardsManager? Rewards => WatchRewardsManager.Instance;

    protected override TimeSpan TimeLeft => Rewards != null ? Rewards.TimeUntilRefresh : default;

    protected override void Enabled()
    {
        // Pairs with Disabled, so that a hidden page is not redrawn. Changes reported while a
        // drawing runs are ignored by Redraw.
        if (Rewards != null) Rewards.OnChanged += Redraw;
        Redraw();
    }

    protected override void Disabled()
    {
        if (Rewards != null) Rewards.OnChanged -= Redraw;
    }

    protected override void CheckTime()
    {
        if (Rewards != null) Rewards.RefreshRewardsIfNeeded();
    }

    protected override void Draw(Area page)
    {
        // Redraw has already cleared the page, so it stays empty until the manager is ready and a
        // later redraw comes.
        if (Rewards is not WatchRewardsManager rewards || rewards == null || !rewards.IsRuntimeReady) return;
        int claimed = rewards.ClaimedCount, count = rewards.CurrentRewardCount;
        bool canWatch = rewards.CanClaimReward;
        var (row, _, _) = ProgressScreen.AddHead(page, "Watch and win", $"{claimed} <color=#B9B9B9>/ {count}</color>");
        AddTimer(row);
        var button = canWatch ? row.MainButton("WATCH AD", Icons.Watch, Hint.Confirm) : row.MainButton("COME BACK LATER");
        (button.IsInteractable, button.Area.SizeDelta) = (canWatch, new(252, 52));
        button.Clicked += HandleWatchAdClicked;

        float[] widths = [.. Enumerable.Repeat(1f, count)];
        var way = ProgressScreen.AddWay(page, widths);
        ProgressScreen.AddLane(way.Content, claimed, widths);
        var cards = ProgressScreen.AddCards(way.Content);
        for (int i = 0; i < count; i++)
        {
            rewards.TryGetReward(i, out var reward);
            // With 2 claimed, cards 0 and 1 are Claimed, card 2 is Next and the rest are Locked.
            // This holds even while the player has to wait for the next advert.
            var state = i < claimed ? PrizeState.Claimed : i == claimed ? PrizeState.Next : PrizeState.Locked;
            var card = cards.PrizeCard(Prize.Of(reward), $"{i + 1}", state, 1);
            card.SizeDelta = new(1, ProgressScreen.CardHeight);
            // Scrolls to the next reward. Once 5 of 5 are claimed there is no card 5, so the last
            // one, 4, is shown.
            if (i == Math.Min(claimed, count - 1)) way.Show(card, isCentred: true);
        }
    }

    static void HandleWatchAdClicked()
    {
        // The claim is taken before the advert starts; if the manager gives none, no advert is
        // requested.
        if (Rewards != null && Rewards.BeginClaim() is { } claim) AdsManager.ShowRewardedAd(Placement, () => Pay(claim), ShowNoAdvert);
    }

    static void Pay(WatchClaim claim)
    {
        if (Rewards != null && Rewards.TryPay(claim, out var won)) ShowWon(won);
    }
}
