/*
 * Plays the whole game without a screen to check when a rewarded advert pays, when it fails, and
 * what happens without adverts. FinishTask puts a finished task on the screen, Press uses its
 * buttons, and Wait lets the game's clock run while the balance is compared before and after. The
 * clock only moves while frames are stepped, so the waits are game seconds, not real ones.
 */
using Kestrava.Engine;
using Kestrava.Engine.Time;
using Kestrava.Game.Adverts;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Menus;
using Kestrava.Game.Progression;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;

namespace Kestrava.Play.Tests;

/// <summary>From the button with the sign of an advert to the reward.</summary>
[Collection(BlindGame.Alone)]
public sealed class AdvertTests : WholeGame
{
    const float Poster = 8; // seconds

    static DailyTasksManager Tasks => DailyTasksManager.Instance!;
    static (int, int, int) Balance => (CurrencyManager.Cash, CurrencyManager.Gold, CurrencyManager.Gem);

    /// <summary>One task is done, and its card is on the screen.</summary>
    static ProgressionReward FinishTask(int slot)
    {
        Until(static () => Tasks is { IsRuntimeReady: true }, "the tasks");
        Tasks.GetSlot(slot)!.IsCompleted = true;
        // The tasks screen is entered after the task is marked as done, so its card shows the
        // finished state.
        MenuTransitionManager.Instance!.GoToMainMenu();
        MenuTransitionManager.Instance.GoToTasks();
        Wait(0.2f);
        // A slot holds either a skill task or a quick task; whichever call succeeds fills in the
        // reward.
        Assert.True(Tasks.TryGetSkillTaskInfo(Tasks.GetSlot(slot), out _, out var reward, out _)
            || Tasks.TryGetQuickTaskInfo(Tasks.GetSlot(slot), out _, out reward));
        return reward;
    }

    static void Wait(float seconds)
    {
        double end = Clock.Time + seconds;
        Until(() => Clock.Time >= end, "time to pass");
    }

    [Fact]
    public void A_doubled_reward_is_paid_once_and_only_after_the_whole_advert()
    {
        StartGameAgain();
        var reward = FinishTask(0);
        Until(static () => AdsManager.IsRewardedAdReady, "an advert");
        var before = Balance;
        var doubled = (before.Item1 + 2 * reward.Cash, before.Item2 + 2 * reward.Gold, before.Item3 + 2 * reward.Gem);
        // A reward of nothing would let the checks below pass without proof.
        Assert.NotEqual(before, doubled);

        Press("x2");
        Wait(Poster / 2);
        // Closed after 4 of 8 seconds: nothing is paid, and the task can still be claimed.
        Press("Close");
        Wait(0.2f);
        Assert.Equal((before, false), (Balance, Tasks.GetSlot(0)!.IsClaimed));

        // the window is hidden for a while: that time does not count, and the advert goes on afterwards
        Press("x2");
        GameLoop.Pause(true);
        GameLoop.Pause(false);
        // 7.5 s are too short for the advert; the second after that takes it past 8 s and the
        // reward is due.
        Wait(Poster - 0.5f);
        Assert.Equal(before, Balance);
        Wait(1);
        Assert.Equal((doubled, true), (Balance, Tasks.GetSlot(0)!.IsClaimed));

        // the scene changes during the next one
        reward = FinishTask(1);
        // Taken anew, since the first reward is in the balance by now.
        before = Balance;
        Press("x2");
        NetworkConnectionManager.Instance!.StartPlayNow();
        Until(static () => VehicleManager.UsedInstance != null, "the road");
        Wait(Poster + 0.2f); // a quick machine gets there before the advert is over
        Assert.Equal((before.Item1 + 2 * reward.Cash, before.Item2 + 2 * reward.Gold, before.Item3 + 2 * reward.Gem), Balance);
    }

    [Fact]
    public void A_missing_advert_is_reported_after_a_timeout()
    {
        StartGameAgain();
        Until(static () => AdsManager.IsRewardedAdReady, "an advert");
        var screen = AdvertService.Screen;
        // Without a screen no advert can be shown; the old one is kept to be put back later.
        AdvertService.Screen = null;
        int failures = 0, rewards = 0;
        void Ask() => AdsManager.ShowRewardedAd("test", () => rewards++, () => failures++);
        Ask();
        Assert.Equal(1, failures); // the loaded one cannot be shown
        Ask();
        // The second request is still open after 14 s and has failed after 15.5 s, so the timeout
        // must lie between.
        Wait(14);
        Assert.Equal(1, failures);
        Wait(1.5f);
        Assert.Equal(2, failures);
        Ask();
        // Pausing ends an open request at once, without waiting for the timeout.
        GameLoop.Pause(true);
        Assert.Equal(3, failures);
        GameLoop.Pause(false);

        Ask();
        AdvertService.Screen = screen;
        // The request made without a screen is still open, so the advert loaded now serves it: one
        // reward, and no further failure.
        AdsManager.Instance!.MediationAds!.LoadRewarded();
        Wait(Poster + 0.5f);
        Assert.Equal((3, 1), (failures, rewards));
    }

    [Fact]
    public void Rewards_are_paid_normally_when_adverts_are_disabled()
    {
        // Written before the game starts again, so that this start finds the setting.
        File.WriteAllText(Path.Combine(folder, AppPlatform.RemoteConfigFile), """{ "ads_enabled": false }""");
        StartGameAgain();
        var reward = FinishTask(0);
        int cash = CurrencyManager.Cash;
        // Press throws when there is no such button, which proves that doubling is not offered.
        Assert.Throws<InvalidOperationException>(static () => Press("x2"));
        Press("Claim");
        Assert.Equal(cash + reward.Cash, CurrencyManager.Cash);
        int failures = 0;
        AdsManager.ShowRewardedAd("test", static () => Assert.Fail("paid without an advert"), () => failures++);
        Until(() => failures > 0, "the answer");
        AppPlatform.Current = new(); // remembers what it has heard
    }
}
