/*
 * Plays through days of tasks, daily rewards, adverts and achievements without waiting for them. A
 * clock owned by the test gives both the device's time and the time that really passed. ComeBack
 * restarts the game on the same save folder with new managers, and Wait lets time pass while the
 * game stays open. The tests claim rewards in between and check what was paid, what is due and
 * what the save contains. Since managers notice changes in a step of the game loop, a change has
 * to be followed by a step before it can be checked.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;
using Kestrava.Game.Tests.Economy;
using static Kestrava.Game.Progression.SkillStatType;

namespace Kestrava.Game.Tests.Progression;

/// <summary>Tasks and rewards over several days, with the game's real tables, a clock that the test moves, and restarts on the same folder.</summary>
public sealed class ProgressTests : PlayerWithMoney
{
    /// <summary>
    /// One clock serves the whole test and survives the restarts, as the folder does, so that time
    /// goes on from one session to the next.
    /// </summary>
    readonly MovedClock clock = new();

    public ProgressTests()
    {
        Clock.Source = clock;
        ComeBack();
    }

    /// <summary>
    /// Now is the real time and Ahead the error of the device clock. The date includes the error,
    /// but the timestamp does not, just as a system's running counter ignores a changed clock.
    /// Changing Ahead is therefore a wrong clock, and changing Now is time that passes.
    /// </summary>
    sealed class MovedClock : TimeProvider
    {
        public DateTimeOffset Now = new(2026, 3, 1, 22, 0, 0, TimeSpan.Zero);
        public TimeSpan Ahead;
        public override DateTimeOffset GetUtcNow() => Now + Ahead;
        public override long GetTimestamp() => Now.Ticks;
        /// <summary>
        /// The timestamp is in ticks, so the frequency must be too, or elapsed times would come out
        /// in the wrong unit.
        /// </summary>
        public override long TimestampFrequency => TimeSpan.TicksPerSecond;
    }

    /// <summary>Restarts the game some time later. Offline, that time counts only if the game was open long enough before.</summary>
    void ComeBack(double hoursLater = 0, double minutesOpen = OfflineClock.MostTrustedDays)
    {
        // The default is one minute for each day that OfflineClock trusts at most. A plain restart
        // moves no time at all.
        var open = TimeSpan.FromMinutes(hoursLater == 0 ? 0 : minutesOpen);
        // The open minutes pass before the game quits, so that the old session can still count
        // them. The rest passes while it is closed, and both together make hoursLater: ComeBack(1,
        // 60) has an hour open and none closed.
        clock.Now += open;
        GameLoop.Quit();
        clock.Now += TimeSpan.FromHours(hoursLater) - open;
        Start();
        // The source is set again after the start and before the managers exist, so that they read
        // the moved clock from their first moment.
        Clock.Source = clock;
        new SceneObject("Account").Add<APIManager>();
        new SceneObject("Car models").Add<CarRegistryHolder>(holder => holder.carRegistry = Content.Cars);
        // With an interval of 0, tasks and achievements are evaluated in each step, and a test
        // needs no extra steps to wait for it.
        new SceneObject("Progress").Add<ProgressionManager>(manager => (manager.database, manager.evaluateIntervalSeconds) = (Content.Progress.Tasks, 0));
        new SceneObject("Tasks").Add<DailyTasksManager>();
        new SceneObject("Days").Add<DailyRewardsManager>(manager => manager.database = Content.Progress.Daily);
        new SceneObject("Adverts").Add<WatchRewardsManager>(manager => manager.database = Content.Progress.Watch);
    }

    /// <summary>
    /// The network time corrects the wrong clock once, and the later restarts have to manage
    /// without it. Counted from the claim, the checks come after 1, 13 and 24.5 hours: tasks change
    /// after 12 hours and the daily reward after 24, so the second check sees new tasks but no
    /// reward yet.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(25)]
    [InlineData(-25)]
    [InlineData(24 * 365)]
    public void A_wrong_device_clock_does_not_change_when_daily_rewards_are_due(double hoursAhead)
    {
        clock.Ahead = TimeSpan.FromHours(hoursAhead);
        APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
        string? tasks = Tasks.TaskSetId;
        Assert.True(Days.TryClaim(1, out _));
        ComeBack(1, minutesOpen: 60);
        Assert.Equal((tasks, false), (Tasks.TaskSetId, Days.HasAnyClaimableReward));
        ComeBack(12, minutesOpen: 0); // a short start in the morning, offline
        Assert.Equal((false, false), (Tasks.TaskSetId == tasks, Days.HasAnyClaimableReward));
        ComeBack(11.5, minutesOpen: 0);
        Assert.True(Days.IsDayClaimable(2));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // the last reward was claimed on another device
    public void A_daily_reward_that_became_due_on_the_road_is_kept_for_the_next_start(bool hasOtherDevice)
    {
        Assert.True(Days.TryClaim(1, out _));
        // The other device claimed day 2 after 25 hours, and its window ends 24 hours later, at
        // 49. This must be computed before the wait, while the clock still shows the moment of the
        // first claim.
        string endThere = ProgressionTimeUtil.ToTimestamp(clock.Now.UtcDateTime.AddHours(49));
        Wait(hasOtherDevice ? 50 : 25);
        APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
        // The text holds the week, the day and the end of its window. At hour 50 that window is
        // over too, so day 3 is due.
        if (hasOtherDevice) Days.GoOnFrom($"0/2/{endThere}");
        Assert.True(Days.IsRewardWaiting); // asking for this on the road does not begin the new day
        // Had the question above begun the new day, these 25 hours would let it pass unclaimed,
        // and the streak would start over at day 1.
        ComeBack(25);
        Assert.True(Days.IsDayClaimable(hasOtherDevice ? 3 : 2));
    }

    [Fact]
    public void After_a_restart_a_reward_day_begins_only_once_the_network_time_is_known()
    {
        string? before = APIManager.ServerAddress;
        APIManager.ServerAddress = "127.0.0.1:9"; // with a server configured, the game waits for the network time
        // The address is static and would make later tests wait for a network time as well, so it
        // is put back even if an assertion fails.
        try
        {
            ComeBack();
            APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
            Assert.True(Days.TryClaim(1, out _));
            // The reward becomes due while the game is open, and a further 25 hours follow with
            // the restart. Day 2 is still the next one, but it is withheld until the network time
            // arrives.
            clock.Now += TimeSpan.FromHours(25);
            ComeBack(25);
            Assert.False(Days.HasAnyClaimableReward);
            APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
            Assert.True(Days.IsDayClaimable(2));
        }
        finally
        {
            APIManager.ServerAddress = before;
        }
    }

    [Fact]
    public void Tasks_and_rewards_follow_elapsed_time_not_changes_of_the_device_clock()
    {
        string? tasks = Tasks.TaskSetId;
        // The changes add up: the device clock is 25 hours ahead, then 25 behind, then almost a
        // year ahead. The real time stands still meanwhile, so the same tasks remain and the
        // reward window still has its full 24 hours.
        foreach (double hours in (double[])[25, -50, 24 * 365])
        {
            clock.Ahead += TimeSpan.FromHours(hours);
            GameLoop.Step(1);
            Assert.Equal((tasks, 1, 24), (Tasks.TaskSetId, Days.CurrentStreakDay, Math.Round(Days.TimeUntilNextRefresh.TotalHours)));
            Assert.True(Days.HasAnyClaimableReward);
        }
        Assert.True(Days.TryClaim(1, out _));
        // This moves the real time and not the clock's error, so now both the tasks and the reward
        // must change.
        Wait(25); // for example while the device sleeps
        Assert.NotEqual(tasks, Tasks.TaskSetId);
        Assert.True(Days.IsDayClaimable(2));
    }

    [Fact]
    public void Changing_the_clock_gives_at_most_seven_rewards_without_playing()
    {
        // The restarts cheat by turning the clock on for a day and back again. Of twenty tries
        // seven succeed, since absences are believed for a limited number of days without play.
        // After that, open time is needed to earn belief again, as the 11 minutes in the next line
        // do.
        Assert.Equal(7, Enumerable.Range(0, 20).Count(_ => ClaimWithTurnedClock(minutesOpen: 0)));
        Assert.True(ClaimWithTurnedClock(minutesOpen: 11));

        bool ClaimWithTurnedClock(double minutesOpen)
        {
            // Half an hour more than a day makes sure that the 24-hour window is over.
            ComeBack(24.5, minutesOpen);
            bool isClaimed = Days.HasAnyClaimableReward && Days.TryClaim(Days.CurrentStreakDay, out _);
            // Turning the clock back leaves no time gained over the whole try, apart from what the
            // game recorded.
            ComeBack(-24.5, minutesOpen: 0);
            return isClaimed;
        }
    }

    /// <summary>
    /// Thirty days are far more than the seven that are believed in advance, so this passes only if
    /// one open minute earns back one day of absence.
    /// </summary>
    [Fact]
    public void A_minute_a_day_without_driving_earns_every_daily_reward_offline()
    {
        for (int evening = 0; evening < 30; evening++)
        {
            Assert.True(Days.HasAnyClaimableReward && Days.TryClaim(Days.CurrentStreakDay, out _), $"evening {evening}");
            ComeBack(24.5, minutesOpen: 1);
        }
    }

    [Fact]
    public void After_many_very_short_visits_the_time_away_still_counts_within_a_minute()
    {
        // The first visit needs no absence and the next seven use up the days believed in advance.
        // The loop's last restart and the 30 days after it then find nothing left, so no reward is
        // due until the game has been open for a minute.
        for (int visit = 0; visit < 8; visit++)
        {
            Assert.True(Days.HasAnyClaimableReward && Days.TryClaim(Days.CurrentStreakDay, out _), $"visit {visit}");
            ComeBack(24.5, minutesOpen: 0);
        }
        ComeBack(24 * 30, minutesOpen: 0);
        Assert.False(Days.HasAnyClaimableReward);
        Wait(1 / 60.0);
        Assert.True(Days.HasAnyClaimableReward);
    }

    /// <summary>
    /// Time passes with the game open. The step lets the managers notice it; its own second does
    /// not move the clock.
    /// </summary>
    void Wait(double hours)
    {
        clock.Now += TimeSpan.FromHours(hours);
        GameLoop.Step(1);
    }

    /// <summary>
    /// These look up the instance on each use, because ComeBack creates new managers. A reference
    /// kept from before a restart would belong to the ended session.
    /// </summary>
    static DailyTasksManager Tasks => DailyTasksManager.Instance!;
    static DailyRewardsManager Days => DailyRewardsManager.Instance!;
    static WatchRewardsManager Adverts => WatchRewardsManager.Instance!;
    static ProgressionSaveData Data => ProgressionSaveData.Instance!;

    /// <summary>Does what the task in a slot requires.</summary>
    static void Do(int slotIndex)
    {
        var slot = Tasks.GetSlot(slotIndex)!;
        Assert.True(Tasks.TryGetSkillTaskInfo(slot, out var task, out _, out float target));
        // The statistic's field has the same name as the enum value, so one method serves all
        // kinds of task.
        var field = typeof(PlayerStatistics).GetField(task!.Stat.ToString())!;
        // A record counts as it stands, but a total counts from the moment the task was given:
        // with a baseline of 2 and a target of 3, the statistic must reach 5.
        float reached = DailyTasksManager.IsBestStat(task.Stat) ? target : slot.BaselineValue + target;
        // Some statistics are whole numbers, and reflection would refuse a float for them.
        field.SetValue(Data.Statistics, Convert.ChangeType(reached, field.FieldType));
        // Writing the field directly bypasses the tracker, which has to be told before the step
        // evaluates the task.
        StatisticsTracker.MarkDirty(task.Stat);
        GameLoop.Step(1);
    }

    /// <summary>
    /// An entity without behaviour, with which tests occupy the notice zone at a higher priority
    /// than the task notice.
    /// </summary>
    sealed class Sign : HudEntity;

    [Fact]
    public void A_task_reward_can_be_claimed_on_the_road_after_another_notice_covered_it()
    {
        new SceneObject("zones").Add<TopHudController>();
        var hud = DailyTaskHud.Build(Canvas.New("road").Area);
        var stronger = new SceneObject("invitation").Add<Sign>(sign => (sign.zoneId, sign.priority) = ((int)HudZone.Notice, 9));
        Do(0);
        Assert.True(hud.IsVisible);
        stronger.RequestShow();
        // The ten seconds go by while the notice is covered. They must not use up its time on
        // screen, or the reward could no longer be claimed on the road.
        for (int second = 0; second < 10; second++) GameLoop.Step(1);
        Assert.False(hud.IsVisible);
        stronger.RequestHide();
        for (int second = 0; second < 3; second++) GameLoop.Step(1);
        Assert.True(hud.part1.IsActive);
        hud.claimButton.Press();
        // It is enough that either the button or the part around it is hidden, since both make the
        // button disappear.
        Assert.Equal((true, false), (Tasks.Slot0!.IsClaimed, hud.claimButton.Object.IsActive && hud.part1.IsActive));
    }

    [Fact]
    public void A_task_completed_while_the_chat_is_open_can_be_claimed_afterwards()
    {
        new SceneObject("zones").Add<TopHudController>();
        var hud = DailyTaskHud.Build(Canvas.New("road").Area);
        for (int second = 0; second < 15; second++) GameLoop.Step(1); // today's tasks are introduced
        // The first round completes a task while the notice is switched off and expects it once
        // the notice is back. The second changes nothing, so the same task, still unclaimed, must
        // not be announced again.
        foreach (bool isNew in new[] { true, false })
        {
            hud.Object.SetActive(false);
            if (isNew) Do(0);
            GameLoop.Step(1);
            hud.Object.SetActive(true);
            for (int second = 0; second < 3; second++) GameLoop.Step(1);
            Assert.Equal(isNew, hud.IsVisible && hud.part1.IsActive);
            // This lets the notice end before the next round, which would otherwise find it still
            // on screen.
            for (int second = 0; second < 4; second++) GameLoop.Step(1);
        }
    }

    /// <summary>
    /// The notice is raised at 0.7 km and has to wait behind the stronger one. When it appears, it
    /// shows the progress of that moment: 1.7 km after another 1000 metres, and 1.0 km after 300,
    /// although that distance alone would raise no notice.
    /// </summary>
    [Theory]
    [InlineData(1000, "1.7")]
    [InlineData(300, "1.0")] // the next step is not reached yet
    public void A_delayed_task_notice_shows_the_latest_progress_once(float metresMore, string told)
    {
        new SceneObject("zones").Add<TopHudController>();
        var hud = DailyTaskHud.Build(Canvas.New("road").Area);
        var stronger = new SceneObject("invitation").Add<Sign>(sign => (sign.zoneId, sign.priority) = ((int)HudZone.Notice, 9));
        for (int second = 0; second < 15; second++) GameLoop.Step(1); // today's tasks are introduced
        stronger.RequestShow();
        foreach (float metres in new[] { 700, metresMore })
        {
            StatisticsTracker.AddDistance(metres);
            GameLoop.Step(1);
        }
        stronger.RequestHide();
        Assert.Equal((true, true), (hud.IsVisible, hud.targetText.Content.Contains(told)));
        for (int second = 0; second < 4; second++) GameLoop.Step(1);
        // In the first case a second notice came due during the wait. It must be merged into the
        // first and not follow it.
        Assert.False(hud.IsVisible); // and only once
    }

    [Fact]
    public void A_task_notice_counts_every_object()
    {
        new SceneObject("zones").Add<TopHudController>();
        var hud = DailyTaskHud.Build(Canvas.New("road").Area);
        for (int second = 0; second < 15; second++) GameLoop.Step(1); // today's tasks are introduced
        // At this level the target is 75 objects, and a progress of 49 must appear as that number,
        // not rounded to a coarser step.
        Tasks.Slot2!.LevelIndex = 15;
        StatisticsTracker.AddBreakProps(49);
        GameLoop.Step(1);
        Assert.Equal("KNOCK OVER 49/75 ROADSIDE OBJECTS", hud.targetText.Content);
    }

    [Fact]
    public void Tasks_completed_by_driving_pay_once_and_return_with_a_higher_target()
    {
        // The first set comes from the head of the queue. Later tests rely on these slots: driving
        // in 0, drifting in 1 and objects in 2.
        Assert.Equal(["drive", "drift", "props"], new[] { Tasks.Slot0, Tasks.Slot1, Tasks.Slot2 }.Select(slot => slot!.TaskId));
        var told = new List<float>();
        Tasks.OnTaskProgressed += update => told.Add(update.CurrentValue);
        // The sums are 0.3, 0.7, 1.7 and 2.6 km. The first is too little for a notice, so three
        // updates arrive for four drives.
        foreach (float metres in new[] { 300f, 400, 1000, 900 })
        {
            StatisticsTracker.AddDistance(metres);
            GameLoop.Step(1);
        }
        Assert.Equal([0.7f, 1.7f, 2.6f], told.Select(value => MathF.Round(value, 3)));
        Assert.False(Tasks.TryClaimTask(0));
        // The target of 3 km is reached here. Completion is not reported as progress, so the count
        // of updates stays at 3.
        StatisticsTracker.AddDistance(400);
        GameLoop.Step(1);
        Assert.Equal((3, 1, false), (told.Count, Tasks.CompletedTaskCount, Tasks.CanClaimBonus));

        int cash = CurrencyManager.Cash;
        // The factor 2 doubles the reward of 600.
        Assert.True(Tasks.TryClaimTask(0, 2, out var won));
        Assert.Equal((cash + 1200, "1,200 <sprite=0>"), (CurrencyManager.Cash, won.text));
        Assert.False(Tasks.TryClaimTask(0));
        Do(1);
        Do(2);
        // The bonus requires three completed tasks, not three claimed ones: the rewards of slots 1
        // and 2 are still open at this point.
        Assert.True(Tasks.TryClaimBonus(out _));
        Assert.False(Tasks.TryClaimBonus(out _));

        ComeBack(1);
        Assert.Equal((true, true, 3), (Tasks.Slot0!.IsClaimed, Tasks.IsBonusClaimed, Tasks.CompletedTaskCount));
        // Each restart is 13 hours later and so past the 12 hours of a set. The tenth new set
        // begins with the first task again, now one level higher, with a target of 4 km instead of
        // 3.
        for (int i = 0; i < 10; i++) ComeBack(13);
        Assert.Equal(("drive", 1, false), (Tasks.Slot0!.TaskId, Tasks.Slot0.LevelIndex, Tasks.Slot0.IsCompleted)); // 27 other tasks came in between
        Assert.Equal(4, Tasks.GetTaskTargetValue(Tasks.Slot0));
    }

    [Fact]
    public void An_advert_pays_for_its_task_even_if_new_tasks_have_replaced_it()
    {
        Do(0);
        // The claim holds on to the task itself, not to its slot, so it stays valid while an
        // advert runs and the slot gets a new task.
        var claim = Tasks.BeginClaim(0)!.Value;
        int cash = CurrencyManager.Cash;
        Wait(13);
        Assert.NotSame(claim.Task, Tasks.Slot0);
        Assert.True(Tasks.TryPay(claim, 2, out _));
        Assert.False(Tasks.TryPay(claim, 2, out _));
        // The new task in the slot must not be marked as claimed by the payment for the old one.
        Assert.Equal((cash + 1200, false), (CurrencyManager.Cash, Tasks.Slot0!.IsClaimed));
        Assert.Null(Tasks.BeginClaim(0));
        var toast = InfoToast.Build(Canvas.New("toast").Area);
        Tasks.TellLostRewards();
        Assert.Equal("", toast.infoToastText.Content); // nothing is gone
    }

    [Fact]
    public void The_last_daily_reward_shows_gems_if_the_player_already_owns_its_car()
    {
        var car = Days.RewardOf(7);
        // Granting the reward once gives the player the car. From then on the same reward is worth
        // gems.
        Assert.True(car.TryGrant(out _));
        int gems = CurrencyManager.Gem;
        int promised = Days.RewardOf(7).Gem;
        Assert.True(promised > 0 && car.TryGrant(out _));
        // The amount that was shown beforehand has to be the amount paid.
        Assert.Equal(gems + promised, CurrencyManager.Gem);

        for (int day = 1; day <= 7; day++)
        {
            Assert.True(Days.TryClaim(day, out _));
            // After day 7 no time passes, so its card is still that of a claimed day when it is
            // read below.
            if (day < 7) Wait(25);
        }
        Assert.Equal(promised, Days.RewardOf(7).Gem); // also on the card of a day that is claimed
    }

    [Fact]
    public void An_open_rewards_page_updates_when_the_next_reward_is_due()
    {
        ProgressPanelManager.Build(Canvas.New("progress").Area);
        var panel = ProgressPanelManager.Instance!;
        panel.ShowDailyReward();
        Assert.True(Days.TryClaim(1, out _));
        Assert.False(Says("Day 2 of"));
        // Together 25 hours pass, which is more than the 24 of the reward. The page stays open
        // meanwhile and has to update by itself, without being shown again.
        WaitBeforeIt(23);
        WaitBeforeIt(2);
        Assert.True(Says("Day 2 of"));

        panel.ShowWatch();
        Assert.True(Adverts.TryClaim(out _));
        // The count of claimed adverts is followed directly by markup for its colour, which is why
        // the text is compared up to that point.
        Assert.True(Says("1 <color"));
        WaitBeforeIt(11);
        WaitBeforeIt(2);
        Assert.True(Says("0 <color"));

        void WaitBeforeIt(double hours)
        {
            clock.Now += TimeSpan.FromHours(hours);
            // Fifteen frames make 1.5 seconds, enough for a page that refreshes about once a
            // second. They follow the change of the clock, so the page sees the new time.
            for (int i = 0; i < 15; i++) GameLoop.Step(0.1f);
        }

        bool Says(string beginning)
        {
            var texts = new List<Text>();
            // Texts on hidden tabs are left out, since an old text there would prove nothing about
            // the open page.
            foreach (var tab in panel.TabPanels)
                if (tab.IsActive) tab.FindInChildren(texts);
            return texts.Exists(text => text.Content.StartsWith(beginning, StringComparison.Ordinal));
        }
    }

    [Fact]
    public void The_daily_reward_page_can_be_closed_if_another_device_claimed_first()
    {
        ProgressPanelManager.Build(Canvas.New("progress").Area);
        var panel = ProgressPanelManager.Instance!;
        panel.ShowTab(ProgressPanelManager.Tab.DailyReward, showCategory: false);
        // The page is already open when the other device's claim of day 1 arrives, and it takes
        // away what there was to claim. The tab is shown without the category buttons, so a usable
        // button must remain on the tab itself for the player to leave it.
        Days.GoOnFrom($"0/1/{ProgressionTimeUtil.ToTimestamp(clock.Now.UtcDateTime.AddHours(20))}");
        var buttons = new List<Button>();
        panel.TabPanels[(int)ProgressPanelManager.Tab.DailyReward].FindInChildren(buttons);
        Assert.False(Days.HasAnyClaimableReward);
        Assert.Contains(buttons, static button => button.IsInteractable);
    }

    /// <summary>The other device had not heard of the earlier claims.</summary>
    [Theory]
    [InlineData(3, 4, 0)]
    [InlineData(7, 1, 1)]
    public void A_claim_on_another_device_does_not_reset_the_streak(int days, int next, int week)
    {
        // The last wait leaves the next reward due: day 4 after three claims, or day 1 of the next
        // week after seven.
        for (int day = 1; day <= days; day++)
        {
            Assert.True(Days.TryClaim(day, out _));
            Wait(25);
        }
        // The other device believes that it is still day 1 of week 0, with 20 hours left. Its
        // claim uses up today's reward here as well, but the higher streak of this device stays.
        // After 21 hours the streak goes on where it was.
        Days.GoOnFrom($"0/1/{ProgressionTimeUtil.ToTimestamp(clock.Now.UtcDateTime.AddHours(20))}");
        Assert.False(Days.HasAnyClaimableReward);
        Wait(21);
        Assert.Equal((next, week, true), (Days.CurrentStreakDay, Days.CurrentWeekIndex, Days.IsDayClaimable(next)));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Lost_task_rewards_are_announced_once(bool isClaimed)
    {
        Do(0);
        if (isClaimed) Assert.True(Tasks.TryClaimTask(0));
        // 13 hours replace the tasks. The reward is lost only if it was earned and not claimed.
        ComeBack(hoursLater: 13, minutesOpen: 0);
        var toast = InfoToast.Build(Canvas.New("toast").Area);
        Tasks.TellLostRewards();
        Assert.Equal(isClaimed ? "" : "New tasks are here. Rewards that were not claimed in time are gone.", toast.infoToastText.Content);
        // The text is cleared so that a second announcement would show, even with the same words.
        toast.infoToastText.Content = "";
        Tasks.TellLostRewards();
        Assert.Equal("", toast.infoToastText.Content);
    }

    [Fact]
    public void The_last_tasks_stay_when_no_new_ones_are_left()
    {
        // A level equal to the number of targets means that a task has no level left. Skipping two
        // leaves driving and drifting, so the new set has two tasks and an empty slot.
        foreach (var task in Content.Progress.Tasks.SkillTasks.Skip(2)) Data.SkillLevels[task.Id] = task.LevelTargets.Length;
        int sets = 0;
        Tasks.OnTasksRefreshed += () => sets++;
        Wait(13);
        Assert.Equal((1, 2), (sets, new[] { Tasks.Slot0, Tasks.Slot1, Tasks.Slot2 }.Count(slot => slot is not null)));
        Do(Tasks.Slot0 is null ? 1 : 0);
        // The steps do not move the clock. Completing a task while few are left must not make the
        // manager deal new sets again and again.
        for (int i = 0; i < 20; i++) GameLoop.Step(1);
        Assert.Equal((1, 1), (sets, Tasks.CompletedTaskCount));
    }

    [Fact]
    public void A_player_at_the_highest_task_levels_still_gets_three_open_tasks()
    {
        // At such levels the player's records and totals are high for most needs, yet a new task
        // must not count as done when it is dealt. The extra step below would complete one that
        // is.
        foreach (var task in Content.Progress.Tasks.SkillTasks) Data.SkillLevels[task.Id] = 20;
        for (int set = 0; set < 20; set++)
        {
            Wait(13);
            GameLoop.Step(1);
            Assert.All([Tasks.Slot0, Tasks.Slot1, Tasks.Slot2], static slot => Assert.False(slot!.IsCompleted));
        }
    }

    [Fact]
    public void A_player_with_only_electric_cars_gets_no_combustion_engine_tasks()
    {
        string[] forEngines = ["refuel", "oil", "nitro", "burn"];
        Tasks.enableQuickTasks = true;
        // Marking this quick task as done keeps it from taking a slot ahead of the others.
        Data.CompletedQuickTasks.Add("wash");
        // A key begins with the model's id. The first model is electric and the one added below
        // has a combustion engine.
        Player.OwnedCarKeys.Add("dot~000000000001");
        Assert.Empty(AskedFor().Intersect(forEngines));
        Player.OwnedCarKeys.Add("hatch~000000000002");
        // Intersect drops duplicates, so 4 means that each of the engine tasks came up at least
        // once.
        Assert.Equal(4, AskedFor().Intersect(forEngines).Count());

        List<string?> AskedFor()
        {
            var asked = new List<string?>();
            // Twenty sets offer 60 places, twice the 30 after which the queue began again in the
            // test of completed tasks. An engine task that is wrongly included would therefore
            // show up.
            for (int set = 0; set < 20; set++)
            {
                Wait(13);
                asked.AddRange([Tasks.Slot0?.TaskId, Tasks.Slot1?.TaskId, Tasks.Slot2?.TaskId]);
            }
            return asked;
        }
    }

    /// <summary>
    /// Without a car the player is offered the refuel task. An electric first car makes it
    /// impossible, so the washing task takes its place; a car with an engine leaves it.
    /// </summary>
    [Theory]
    [InlineData("dot", "wash")]
    [InlineData("hatch", "refuel")]
    public void The_refuel_task_is_replaced_if_the_first_car_is_electric(string firstCar, string task)
    {
        Tasks.enableQuickTasks = true;
        Wait(13);
        GameLoop.Step(1);
        Assert.Equal("refuel", Tasks.Slot0?.TaskId);
        Assert.True(CarRegistryHolder.TryGetCarById(firstCar, out var car));
        CarOwnershipManager.AcquireCar(car);
        // The slot is replaced in the step after the purchase, without waiting for the next set.
        GameLoop.Step(1);
        Assert.Equal(task, Tasks.Slot0?.TaskId);
    }

    [Fact]
    public void The_refuel_task_is_replaced_when_the_last_combustion_car_is_sold()
    {
        Tasks.enableQuickTasks = true;
        Buy("dot");
        string last = Buy("hatch");
        Wait(13);
        GameLoop.Step(1);
        Assert.Equal("refuel", Tasks.Slot0?.TaskId);
        // Only the electric car is left now, so the task can no longer be done.
        CarJsonHandler.UnregisterOwnedCarKey(last);
        GameLoop.Step(1);
        Assert.NotEqual("refuel", Tasks.Slot0?.TaskId);

        static string Buy(string model) => CarRegistryHolder.TryGetCarById(model, out var car) ? CarOwnershipManager.AcquireCar(car) : "";
    }

    [Fact]
    public void The_streak_grows_daily_and_restarts_after_a_missed_day()
    {
        for (int day = 1; day <= 7; day++)
        {
            Assert.Equal((0, day, true), (Days.CurrentWeekIndex, Days.CurrentStreakDay, Days.HasAnyClaimableReward));
            // Tomorrow's reward cannot be claimed early, nor today's twice.
            Assert.False(Days.TryClaim(day + 1, out _));
            Assert.True(Days.TryClaim(day, out _));
            Assert.False(Days.TryClaim(day, out _));
            // Time while the game is closed does not break the streak, unlike the waits at the end
            // of this test, where the game stays open.
            ComeBack(day == 3 ? 24 * 7 : 24.5); // a week's absence after a claim counts as one night
        }
        // The one car is the reward of day 7; the rewards of the other days add none.
        Assert.Single(Player.OwnedCarKeys);
        Assert.Equal((1, 1), (Days.CurrentWeekIndex, Days.CurrentStreakDay));
        Assert.True(Days.TryClaim(1, out _));
        Wait(25);
        Assert.Equal((2, true), (Days.CurrentStreakDay, Days.IsDayClaimed(1)));
        // Day 2 was open during these 25 hours and was not claimed. That resets the streak to day
        // 1 and clears the claimed days, while the week stays.
        Wait(25);
        Assert.Equal((1, 1, false), (Days.CurrentWeekIndex, Days.CurrentStreakDay, Days.IsDayClaimed(1)));
    }

    [Fact]
    public void A_car_won_as_daily_reward_is_shown_unless_gems_were_paid_instead()
    {
        // Setting the saved day skips the six claims before it.
        Data.DailyRewards.CurrentStreakDay = 7;
        Assert.True(Days.TryClaim(7, out var won));
        Assert.Equal("Car/pickup", won.item?.id);
        Wait(25);
        Assert.Equal(1, Days.CurrentStreakDay); // of the next week
        (Data.DailyRewards.WeekIndex, Data.DailyRewards.CurrentStreakDay) = (0, 7);
        // Day 7 is claimed for a second time, when the car is already owned. The claim succeeds
        // and pays gems, and without an item no car is presented.
        Assert.True(Days.TryClaim(7, out won));
        Assert.Null(won.item);
    }

    [Fact]
    public void Each_advert_reward_is_paid_once_per_time_window()
    {
        for (int window = 0; window < 2; window++)
        {
            // A window holds five rewards. The restart an hour later must not refill them; 12 more
            // hours end the window.
            for (int i = 0; i < 5; i++) Assert.True(Adverts.TryClaim(out _));
            Assert.False(Adverts.TryClaim(out _));
            ComeBack(1);
            Assert.Equal((5, false), (Adverts.ClaimedCount, Adverts.CanClaimReward));
            Wait(12);
        }
        Assert.Equal(0, Adverts.ClaimedCount);
    }

    [Fact]
    public void An_advert_pays_its_promised_reward_even_if_it_ends_in_the_next_window()
    {
        for (int i = 0; i < 4; i++) Assert.True(Adverts.TryClaim(out _));
        // The fifth reward is promised here and paid after the window has ended. It must not be
        // replaced by the first reward of the new window, nor count towards the new five, hence
        // the 0 below.
        var claim = Adverts.BeginClaim()!.Value;
        int gems = CurrencyManager.Gem;
        Wait(13);
        Assert.True(Adverts.TryPay(claim, out _));
        Assert.False(Adverts.TryPay(claim, out _));
        Assert.Equal((gems + 1, 0), (CurrencyManager.Gem, Adverts.ClaimedCount));
    }

    [Fact]
    public void Timers_recover_after_the_device_clock_was_a_year_ahead()
    {
        var crate = new CrateDefinition { id = "daily", freeClaim = true, cooldownMinutes = 240 };
        ComeBack(24 * 365);
        // The crate's next free claim is saved as a time a year too late, as if it had been opened
        // under the wrong clock.
        CrateService.GetOrCreateCrateInventory().NextFreeClaimUtc[crate.id] = ProgressionTimeUtil.ToTimestamp(clock.Now.UtcDateTime.AddHours(4));
        ComeBack(-24 * 365);
        // This must hold even before the network time is known, or the player would wait for a
        // year.
        Assert.True(Tasks.TimeUntilRefresh.TotalHours <= 12);
        APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
        Assert.True(CrateService.TryGetCooldownRemaining(crate, out var left));
        // The remaining time is cut to the crate's full cooldown, 240 minutes. The result is exact
        // because the test's clock stands still.
        Assert.Equal(4, left.TotalHours);
        Assert.Equal((12, 24, 12), (Tasks.TimeUntilRefresh.TotalHours, Days.TimeUntilNextRefresh.TotalHours, Adverts.TimeUntilRefresh.TotalHours));
    }

    [Fact]
    public void A_claimed_reward_is_paid_once_even_if_the_game_dies_before_saving()
    {
        Do(0);
        ProgressionJsonHandler.SaveSync();
        // This copy knows the task as completed but not as claimed, and knows nothing of the daily
        // reward, the advert or the achievement.
        byte[] before = File.ReadAllBytes(PathOf("progression.json"));
        Assert.True(Tasks.TryClaimTask(0));
        Assert.True(Days.TryClaim(1, out _));
        Assert.True(Adverts.TryClaim(out _));
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        Assert.Single(Data.UnlockedAchievements);
        int cash = CurrencyManager.Cash;
        // The game must end before the old file is put back, since its last save would overwrite
        // it. ComeBack ends it again, which changes nothing more.
        GameLoop.Quit();
        File.WriteAllBytes(PathOf("progression.json"), before); // as if the game had died after saving the money but before saving the progress
        ComeBack();
        Assert.Empty(Data.UnlockedAchievements);
        // The achievement is missing from the old file, so it is reached a second time. It is
        // entered again but must not be paid again, which the comparison of the cash shows.
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        Assert.Single(Data.UnlockedAchievements);
        // The claims are still known although progression.json has lost them, so the record of
        // what was paid has to be kept outside that file.
        Assert.Equal((cash, true, true, 1), (CurrencyManager.Cash, Tasks.Slot0!.IsClaimed, Days.IsDayClaimed(1), Adverts.ClaimedCount));
        Assert.False(Tasks.TryClaimTask(0) || Days.TryClaim(1, out _));
    }

    [Fact]
    public void The_driven_distance_is_saved_when_the_player_returns_to_the_menu()
    {
        // This first waits until the save from the start is finished, so that the later match can
        // only come from the new one.
        Assert.True(IsWritten("0.0")); // on the road, a moment ago
        StatisticsTracker.AddDistance(500); // which completes nothing
        // No task or achievement is completed by these 500 metres, so entering the menu has to
        // cause the save by itself.
        GameState.IsInMenu = true;
        Assert.True(IsWritten("0.5"));

        // Saving may finish later than the step that begins it, so this polls for up to five real
        // seconds. Each try also moves the game by 0.05 seconds, in case the save waits for a
        // step.
        bool IsWritten(string km) => SpinWait.SpinUntil(() =>
        {
            for (int i = 0; i < 5; i++) GameLoop.Step(0.01f);
            return LocalSaveJsonCache.TryGetUpToDateJson(PathOf("progression.json"), out string? json) && json!.Contains($"\"DriveDistanceKm\":{km}");
        }, TimeSpan.FromSeconds(5));
    }

    [Fact]
    public void The_format_of_the_progression_file_does_not_change()
    {
        // 12500 metres appear in the file as 12.5 km.
        StatisticsTracker.AddDistance(12500);
        string json = LocalSaveJsonSerializer.Serialize(Data);
        Assert.StartsWith("""{"Statistics":{"PlayTimeMinutes":0.0,"OnlineRaceWins":0,"NearMissCount":0,"DriveDistanceKm":12.5,""", json);
        // The clock starts at 22:00 and a set lasts 12 hours, so it ends at 10:00 on the next day.
        // Names, order and number formats are all compared, since existing saves depend on them.
        Assert.Contains("""},"RefreshAtUtc":"2026-03-02T10:00:00.0000000Z","CompletedQuickTasks":[],"QuickQueueIndex":0,""", json);
        Assert.Contains("""SkillQueueIndex":3,"Slot0":{"TaskId":"drive","Type":1,"LevelIndex":0,"BaselineValue":0.0,"""
            + "\"IsCompleted\":false,\"IsClaimed\":false},\"Slot1\":{", json);
        Assert.Contains("\"DailyRewards\":{\"CurrentStreakDay\":1,\"WeekIndex\":0,\"ClaimWindowEndsUtc\":", json);
        Assert.Contains(""","ClaimedDays":[]},"WatchRewards":{""", json);
        Assert.EndsWith("""RewardDayIndex":0,"RefreshAtUtc":"2026-03-02T10:00:00.0000000Z","TimeUntilRefresh":"12:00:00"},"""
            + "\"IsRefreshDue\":false,\"TimeUntilRefresh\":\"12:00:00\"}", json);
        // Reading the text and writing it again must give the same text, so no field is lost on
        // the way.
        Assert.Equal(json, LocalSaveJsonSerializer.Serialize(LocalSaveJsonSerializer.Deserialize<ProgressionSaveData>(json)));
    }

    [Fact]
    public void Play_time_is_still_counted_exactly_after_a_hundred_hours()
    {
        Data.Statistics.PlayTimeMinutes = 9000;
        // A frame adds 1/3600 of a minute, about 0.00028. Near 9000 a float moves in steps of
        // about 0.00098, so adding each frame directly would be rounded away and leave 9000. The
        // 36000 frames have to add up to 10 minutes.
        for (int i = 0; i < 60 * 600; i++) StatisticsTracker.AddDrivingTime(1 / 60f);
        Assert.Equal(9010, Data.Statistics.PlayTimeMinutes, 0.01f);
    }

    [Fact]
    public void Achievements_pay_once_when_they_are_reached()
    {
        var unlocked = new List<string>();
        ProgressionManager.OnAchievementUnlocked += achievement => unlocked.Add(achievement.Id);
        int cash = CurrencyManager.Cash;
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        // The second hit and the restart both evaluate the achievement again, and neither may pay
        // the 1000 again.
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        ComeBack();
        Assert.Equal(["flash"], unlocked);
        Assert.Equal((cash + 1000, 1), (CurrencyManager.Cash, Data.UnlockedAchievements.Count));
    }

    [Fact]
    public void A_record_counts_even_if_set_just_before_quitting_or_before_its_task_came()
    {
        // Both values lie just below their thresholds but are displayed as the full number, so
        // they have to count as that.
        StatisticsTracker.TryUpdateTopSpeed(199.6f / UnitSettingsUtility.MsToKph); // the speedometer reads 200
        StatisticsTracker.TryUpdateJumpStreak(39.6f); // its task reads 40
        // No step follows the records, so the achievements have not been evaluated when the game
        // quits. The next session must catch up from the save.
        ComeBack();
        GameLoop.Step(1);
        Assert.Equal(["far-jump", "two-hundred"], Data.UnlockedAchievements.Order());
        // The queue is moved so that the next set begins with the task for top speed. Its target
        // was already beaten, and as a record counts without a baseline, the task is complete at
        // once.
        Data.SkillQueueIndex = Content.Progress.Tasks.SkillTasks.FindIndex(task => task.Stat == BestTopSpeedKph);
        Wait(13);
        GameLoop.Step(1);
        Assert.Equal((BestTopSpeedKph, true), (Content.Progress.Tasks.GetSkillTask(Tasks.Slot0!.TaskId)!.Stat, Tasks.Slot0.IsCompleted));
    }

    [Fact]
    public void An_achievement_notice_is_shown_in_the_players_language()
    {
        InfoToast.Build(Canvas.New("toast").Area);
        new SceneObject("Notices").Add<AchievementNotices>();
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        // The language changes after the notice was made, so the notice must hold words that can
        // still be translated when they are displayed.
        Wording.Speak(Words.In("de"));
        string told = Wording.Of(InfoToast.Instance!.infoToastText.Content);
        // The language is static. It is reset before the assertion, so that a failure does not
        // leave German behind for other tests.
        Wording.Speak(null);
        Assert.StartsWith(Words.In("de")["Caught"].ToUpperInvariant(), told);
    }

    [Fact]
    public void Achievement_notices_appear_one_by_one_after_the_current_toast()
    {
        const string Fate = "You get your entry back.";
        InfoToast.Build(Canvas.New("toast").Area);
        new SceneObject("Notices").Add<AchievementNotices>();
        InfoToast.Show(Fate, 2.5f);
        StatisticsTracker.AddSpeedTrapHit();
        // 70 metres a second are 252 km/h, so two achievements fall due while the toast is still
        // showing.
        StatisticsTracker.TryUpdateTopSpeed(70); // m/s
        var told = new List<string>();
        for (int second = 0; second < 10; second++)
        {
            GameLoop.Step(1);
            // The achievement's name stands before three spaces, and the part after them is left
            // out of the comparison.
            if (InfoToast.IsSeen) told.Add(InfoToast.Instance!.infoToastText.Content.Split("   ")[0]);
        }
        // A toast of 2.5 seconds is seen after the first and the second step. The notices must
        // wait for it and then appear separately; their order is left open.
        Assert.Equal([Fate, Fate], told[..2]);
        Assert.Equal(["CAUGHT", "TWO HUNDRED"], told.Distinct().Skip(1).Order());
    }

    /// <summary>
    /// Distances in progress keep one decimal, but a whole target drops it. Counts are cut off, so
    /// 7.9 objects show as 7 and do not look finished too early, while drift metres are rounded to
    /// 8.
    /// </summary>
    [Theory]
    [InlineData(DriveDistanceKm, 12, "12 km", "12.0")]
    [InlineData(DriveDistanceKm, 2.75f, "2.8 km", "2.8")]
    [InlineData(BreakPropsCount, 7.9f, "7", "7")]
    [InlineData(DriftTotalMeters, 7.9f, "8 m", "8")]
    [InlineData(BestTopSpeedKph, 200, "200 km/h", "200")]
    public void Task_targets_and_progress_are_formatted_for_display(SkillStatType stat, float value, string target, string current) =>
        Assert.Equal((target, current),
            (TaskStatTextFormatter.FormatTargetWithUnit(stat, value), TaskStatTextFormatter.FormatValue(stat, value, isTarget: false)));
}
