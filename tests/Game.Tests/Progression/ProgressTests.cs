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

/// <summary>A player's days with the game: its real tables, a clock that the test moves, and new starts on the same folder.</summary>
public sealed class ProgressTests : PlayerWithMoney
{
    readonly MovedClock clock = new();

    public ProgressTests()
    {
        Clock.Source = clock;
        ComeBack();
    }

    sealed class MovedClock : TimeProvider
    {
        public DateTimeOffset Now = new(2026, 3, 1, 22, 0, 0, TimeSpan.Zero);
        public TimeSpan Ahead;
        public override DateTimeOffset GetUtcNow() => Now + Ahead;
        public override long GetTimestamp() => Now.Ticks;
        public override long TimestampFrequency => TimeSpan.TicksPerSecond;
    }

    /// <summary>A new start of the game, some time later. Without a network it counts only time at the wheel, which the player has spent or not.</summary>
    void ComeBack(double hoursLater = 0, float minutesAtTheWheel = 10_000)
    {
        if (hoursLater != 0) StatisticsTracker.AddPlayTime(minutesAtTheWheel);
        GameLoop.Quit();
        clock.Now += TimeSpan.FromHours(hoursLater);
        Start();
        Clock.Source = clock;
        new SceneObject("Account").Add<APIManager>();
        new SceneObject("Car models").Add<CarRegistryHolder>(holder => holder.carRegistry = Content.Cars);
        new SceneObject("Progress").Add<ProgressionManager>(manager => (manager.database, manager.evaluateIntervalSeconds) = (Content.Progress.Tasks, 0));
        new SceneObject("Tasks").Add<DailyTasksManager>();
        new SceneObject("Days").Add<DailyRewardsManager>(manager => manager.database = Content.Progress.Daily);
        new SceneObject("Adverts").Add<WatchRewardsManager>(manager => manager.database = Content.Progress.Watch);
    }

    [Theory]
    [InlineData(0)]
    [InlineData(25)]
    [InlineData(-25)]
    [InlineData(24 * 365)]
    public void A_wrong_clock_neither_takes_nor_gives_a_day(double hoursAhead)
    {
        clock.Ahead = TimeSpan.FromHours(hoursAhead);
        APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
        string? tasks = Tasks.TaskSetId;
        Assert.True(Days.TryClaim(1, out _));
        ComeBack(1, minutesAtTheWheel: 60);
        Assert.Equal((tasks, false), (Tasks.TaskSetId, Days.HasAnyClaimableReward));
        ComeBack(12, minutesAtTheWheel: 0); // a look in the morning, without a network
        Assert.Equal((false, false), (Tasks.TaskSetId == tasks, Days.HasAnyClaimableReward));
        ComeBack(11.5, minutesAtTheWheel: 0);
        Assert.True(Days.IsDayClaimable(2));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // the last reward was taken there
    public void A_day_that_the_network_tells_of_on_the_road_does_not_pass_unseen(bool hasOtherDevice)
    {
        Assert.True(Days.TryClaim(1, out _));
        string endThere = ProgressionTimeUtil.ToTimestamp(clock.Now.UtcDateTime.AddHours(49));
        Wait(hasOtherDevice ? 50 : 25);
        APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
        if (hasOtherDevice) Days.GoOnFrom($"0/2/{endThere}");
        Assert.True(Days.IsRewardWaiting); // as a page on the road may tell
        ComeBack(25);
        Assert.True(Days.IsDayClaimable(hasOtherDevice ? 3 : 2));
    }

    [Fact]
    public void A_day_that_begins_on_the_road_and_ends_after_the_game_does_not_pass_unseen()
    {
        string? before = APIManager.ServerAddress;
        APIManager.ServerAddress = "127.0.0.1:9"; // a server that could soon tell the time
        try
        {
            ComeBack();
            APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
            Assert.True(Days.TryClaim(1, out _));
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
    public void A_clock_that_is_set_while_the_game_runs_changes_nothing_but_time_that_passes_does()
    {
        string? tasks = Tasks.TaskSetId;
        foreach (double hours in (double[])[25, -50, 24 * 365])
        {
            clock.Ahead += TimeSpan.FromHours(hours);
            GameLoop.Step(1);
            Assert.Equal((tasks, 1, 24), (Tasks.TaskSetId, Days.CurrentStreakDay, Math.Round(Days.TimeUntilNextRefresh.TotalHours)));
            Assert.True(Days.HasAnyClaimableReward);
        }
        Assert.True(Days.TryClaim(1, out _));
        Wait(25); // the device may be asleep
        Assert.NotEqual(tasks, Tasks.TaskSetId);
        Assert.True(Days.IsDayClaimable(2));
    }

    [Fact]
    public void Who_only_turns_his_clock_must_drive_after_a_week()
    {
        Assert.Equal(7, Enumerable.Range(0, 20).Count(_ => ClaimWithTurnedClock(minutesAtTheWheel: 0)));
        Assert.True(ClaimWithTurnedClock(minutesAtTheWheel: 11));

        bool ClaimWithTurnedClock(float minutesAtTheWheel)
        {
            ComeBack(24.5, minutesAtTheWheel);
            bool isClaimed = Days.HasAnyClaimableReward && Days.TryClaim(Days.CurrentStreakDay, out _);
            ComeBack(-24.5, minutesAtTheWheel: 0);
            return isClaimed;
        }
    }

    [Fact]
    public void Who_drives_one_event_an_evening_has_every_reward_without_a_network()
    {
        for (int evening = 0; evening < 30; evening++)
        {
            Assert.True(Days.HasAnyClaimableReward && Days.TryClaim(Days.CurrentStreakDay, out _), $"evening {evening}");
            ComeBack(24.5, minutesAtTheWheel: 2);
        }
    }

    void Wait(double hours)
    {
        clock.Now += TimeSpan.FromHours(hours);
        GameLoop.Step(1);
    }

    static DailyTasksManager Tasks => DailyTasksManager.Instance!;
    static DailyRewardsManager Days => DailyRewardsManager.Instance!;
    static WatchRewardsManager Adverts => WatchRewardsManager.Instance!;
    static ProgressionSaveData Data => ProgressionSaveData.Instance!;

    /// <summary>Does what the task in a slot requires.</summary>
    static void Do(int slotIndex)
    {
        var slot = Tasks.GetSlot(slotIndex)!;
        Assert.True(Tasks.TryGetSkillTaskInfo(slot, out var task, out _, out float target));
        var field = typeof(PlayerStatistics).GetField(task!.Stat.ToString())!;
        float reached = DailyTasksManager.IsBestStat(task.Stat) ? target : slot.BaselineValue + target;
        field.SetValue(Data.Statistics, Convert.ChangeType(reached, field.FieldType));
        StatisticsTracker.MarkDirty(task.Stat);
        GameLoop.Step(1);
    }

    sealed class Sign : HudEntity;

    [Fact]
    public void What_a_task_pays_can_be_claimed_on_the_road_also_when_a_message_of_somebody_came_in_between()
    {
        new SceneObject("zones").Add<TopHudController>();
        var hud = DailyTaskHud.Build(Canvas.New("road").Area);
        var stronger = new SceneObject("invitation").Add<Sign>(sign => (sign.zoneId, sign.priority) = ((int)HudZone.Notice, 9));
        Do(0);
        Assert.True(hud.IsVisible);
        stronger.RequestShow();
        for (int second = 0; second < 10; second++) GameLoop.Step(1);
        Assert.False(hud.IsVisible);
        stronger.RequestHide();
        for (int second = 0; second < 3; second++) GameLoop.Step(1);
        Assert.True(hud.part1.IsActive);
        hud.claimButton.Press();
        Assert.Equal((true, false), (Tasks.Slot0!.IsClaimed, hud.claimButton.Object.IsActive && hud.part1.IsActive));
    }

    [Fact]
    public void A_task_done_behind_the_open_chat_can_be_claimed_after_it()
    {
        new SceneObject("zones").Add<TopHudController>();
        var hud = DailyTaskHud.Build(Canvas.New("road").Area);
        for (int second = 0; second < 15; second++) GameLoop.Step(1); // today's tasks are introduced
        foreach (bool isNew in new[] { true, false })
        {
            hud.Object.SetActive(false);
            if (isNew) Do(0);
            GameLoop.Step(1);
            hud.Object.SetActive(true);
            for (int second = 0; second < 3; second++) GameLoop.Step(1);
            Assert.Equal(isNew, hud.IsVisible && hud.part1.IsActive);
            for (int second = 0; second < 4; second++) GameLoop.Step(1);
        }
    }

    [Theory]
    [InlineData(1000, "1.7")]
    [InlineData(300, "1.0")] // not as far as the next step
    public void A_step_that_had_to_wait_is_told_as_far_as_the_task_has_come_by_then(float metresMore, string told)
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
        Assert.False(hud.IsVisible); // and only once
    }

    [Fact]
    public void Driving_completes_tasks_that_pay_once_and_come_back_harder()
    {
        Assert.Equal(["drive", "drift", "props"], new[] { Tasks.Slot0, Tasks.Slot1, Tasks.Slot2 }.Select(slot => slot!.TaskId));
        var told = new List<float>();
        Tasks.OnTaskProgressed += update => told.Add(update.CurrentValue);
        foreach (float metres in new[] { 300f, 400, 1000, 900 })
        {
            StatisticsTracker.AddDistance(metres);
            GameLoop.Step(1);
        }
        Assert.Equal([0.7f, 1.7f, 2.6f], told.Select(value => MathF.Round(value, 3)));
        Assert.False(Tasks.TryClaimTask(0));
        StatisticsTracker.AddDistance(400);
        GameLoop.Step(1);
        Assert.Equal((3, 1, false), (told.Count, Tasks.CompletedTaskCount, Tasks.CanClaimBonus));

        int cash = CurrencyManager.Cash;
        Assert.True(Tasks.TryClaimTask(0, 2, out var won));
        Assert.Equal((cash + 1200, "1,200 <sprite=0>"), (CurrencyManager.Cash, won.text));
        Assert.False(Tasks.TryClaimTask(0));
        Do(1);
        Do(2);
        Assert.True(Tasks.TryClaimBonus(out _));
        Assert.False(Tasks.TryClaimBonus(out _));

        ComeBack(1);
        Assert.Equal((true, true, 3), (Tasks.Slot0!.IsClaimed, Tasks.IsBonusClaimed, Tasks.CompletedTaskCount));
        for (int i = 0; i < 10; i++) ComeBack(13);
        Assert.Equal(("drive", 1, false), (Tasks.Slot0!.TaskId, Tasks.Slot0.LevelIndex, Tasks.Slot0.IsCompleted)); // 27 others were in between
        Assert.Equal(4, Tasks.GetTaskTargetValue(Tasks.Slot0));
    }

    [Fact]
    public void An_advert_pays_the_task_for_which_it_was_watched_also_when_other_tasks_have_come()
    {
        Do(0);
        var claim = Tasks.BeginClaim(0)!.Value;
        int cash = CurrencyManager.Cash;
        Wait(13);
        Assert.NotSame(claim.Task, Tasks.Slot0);
        Assert.True(Tasks.TryPay(claim, 2, out _));
        Assert.False(Tasks.TryPay(claim, 2, out _));
        Assert.Equal((cash + 1200, false), (CurrencyManager.Cash, Tasks.Slot0!.IsClaimed));
        Assert.Null(Tasks.BeginClaim(0));
        var toast = InfoToast.Build(Canvas.New("toast").Area);
        Tasks.TellLostRewards();
        Assert.Equal("", toast.infoToastText.Content); // nothing is gone
    }

    [Fact]
    public void The_car_of_the_last_day_is_promised_as_what_it_pays_once_the_player_has_it()
    {
        var car = Days.RewardOf(7);
        Assert.True(car.TryGrant(out _));
        int gems = CurrencyManager.Gem;
        int promised = Days.RewardOf(7).Gem;
        Assert.True(promised > 0 && car.TryGrant(out _));
        Assert.Equal(gems + promised, CurrencyManager.Gem);

        for (int day = 1; day <= 7; day++)
        {
            Assert.True(Days.TryClaim(day, out _));
            if (day < 7) Wait(25);
        }
        Assert.Equal(promised, Days.RewardOf(7).Gem); // also on the card of a day that is claimed
    }

    [Fact]
    public void An_open_page_offers_the_next_reward_as_soon_as_it_is_there()
    {
        ProgressPanelManager.Build(Canvas.New("progress").Area);
        var panel = ProgressPanelManager.Instance!;
        panel.ShowDailyReward();
        Assert.True(Days.TryClaim(1, out _));
        Assert.False(Says("Day 2 of"));
        WaitBeforeIt(23);
        WaitBeforeIt(2);
        Assert.True(Says("Day 2 of"));

        panel.ShowWatch();
        Assert.True(Adverts.TryClaim(out _));
        Assert.True(Says("1 <color"));
        WaitBeforeIt(11);
        WaitBeforeIt(2);
        Assert.True(Says("0 <color"));

        void WaitBeforeIt(double hours)
        {
            clock.Now += TimeSpan.FromHours(hours);
            for (int i = 0; i < 15; i++) GameLoop.Step(0.1f);
        }

        bool Says(string beginning)
        {
            var texts = new List<Text>();
            foreach (var tab in panel.TabPanels)
                if (tab.IsActive) tab.FindInChildren(texts);
            return texts.Exists(text => text.Content.StartsWith(beginning, StringComparison.Ordinal));
        }
    }

    [Fact]
    public void The_greeting_can_be_left_when_another_device_was_first()
    {
        ProgressPanelManager.Build(Canvas.New("progress").Area);
        var panel = ProgressPanelManager.Instance!;
        panel.ShowTab(ProgressPanelManager.Tab.DailyReward, showCategory: false);
        Days.GoOnFrom($"0/1/{ProgressionTimeUtil.ToTimestamp(clock.Now.UtcDateTime.AddHours(20))}");
        var buttons = new List<Button>();
        panel.TabPanels[(int)ProgressPanelManager.Tab.DailyReward].FindInChildren(buttons);
        Assert.False(Days.HasAnyClaimableReward);
        Assert.Contains(buttons, static button => button.IsInteractable);
    }

    /// <summary>The other device did not know of the days before.</summary>
    [Theory]
    [InlineData(3, 4, 0)]
    [InlineData(7, 1, 1)]
    public void A_day_on_another_device_throws_nobody_back_in_his_streak(int days, int next, int week)
    {
        for (int day = 1; day <= days; day++)
        {
            Assert.True(Days.TryClaim(day, out _));
            Wait(25);
        }
        Days.GoOnFrom($"0/1/{ProgressionTimeUtil.ToTimestamp(clock.Now.UtcDateTime.AddHours(20))}");
        Assert.False(Days.HasAnyClaimableReward);
        Wait(21);
        Assert.Equal((next, week, true), (Days.CurrentStreakDay, Days.CurrentWeekIndex, Days.IsDayClaimable(next)));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Rewards_that_go_with_their_time_are_told_once(bool isClaimed)
    {
        Do(0);
        if (isClaimed) Assert.True(Tasks.TryClaimTask(0));
        ComeBack(hoursLater: 13, minutesAtTheWheel: 0);
        var toast = InfoToast.Build(Canvas.New("toast").Area);
        Tasks.TellLostRewards();
        Assert.Equal(isClaimed ? "" : "New tasks are here. Rewards that were not claimed in time are gone.", toast.infoToastText.Content);
        toast.infoToastText.Content = "";
        Tasks.TellLostRewards();
        Assert.Equal("", toast.infoToastText.Content);
    }

    [Fact]
    public void Who_has_done_everything_keeps_his_last_tasks()
    {
        foreach (var task in Content.Progress.Tasks.SkillTasks.Skip(2)) Data.SkillLevels[task.Id] = task.LevelTargets.Length;
        int sets = 0;
        Tasks.OnTasksRefreshed += () => sets++;
        Wait(13);
        Assert.Equal((1, 2), (sets, new[] { Tasks.Slot0, Tasks.Slot1, Tasks.Slot2 }.Count(slot => slot is not null)));
        Do(Tasks.Slot0 is null ? 1 : 0);
        for (int i = 0; i < 20; i++) GameLoop.Step(1);
        Assert.Equal((1, 1), (sets, Tasks.CompletedTaskCount));
    }

    [Fact]
    public void Who_has_reached_every_level_still_gets_three_tasks_that_are_not_done_yet()
    {
        foreach (var task in Content.Progress.Tasks.SkillTasks) Data.SkillLevels[task.Id] = 20;
        for (int set = 0; set < 20; set++)
        {
            Wait(13);
            GameLoop.Step(1);
            Assert.All([Tasks.Slot0, Tasks.Slot1, Tasks.Slot2], static slot => Assert.False(slot!.IsCompleted));
        }
    }

    [Fact]
    public void Who_has_only_electric_cars_is_not_asked_to_fill_up_or_to_burn_nitro()
    {
        string[] forEngines = ["refuel", "oil", "nitro", "burn"];
        Tasks.enableQuickTasks = true;
        Data.CompletedQuickTasks.Add("wash");
        Player.OwnedCarKeys.Add("dot~000000000001");
        Assert.Empty(AskedFor().Intersect(forEngines));
        Player.OwnedCarKeys.Add("hatch~000000000002");
        Assert.Equal(4, AskedFor().Intersect(forEngines).Count());

        List<string?> AskedFor()
        {
            var asked = new List<string?>();
            for (int set = 0; set < 20; set++)
            {
                Wait(13);
                asked.AddRange([Tasks.Slot0?.TaskId, Tasks.Slot1?.TaskId, Tasks.Slot2?.TaskId]);
            }
            return asked;
        }
    }

    [Theory]
    [InlineData("dot", "wash")]
    [InlineData("hatch", "refuel")]
    public void Whose_first_car_is_electric_gets_another_task_than_to_fill_up(string firstCar, string task)
    {
        Tasks.enableQuickTasks = true;
        Wait(13);
        GameLoop.Step(1);
        Assert.Equal("refuel", Tasks.Slot0?.TaskId);
        Assert.True(CarRegistryHolder.TryGetCarById(firstCar, out var car));
        CarOwnershipManager.AcquireCar(car);
        GameLoop.Step(1);
        Assert.Equal(task, Tasks.Slot0?.TaskId);
    }

    [Fact]
    public void Who_has_sold_his_last_car_with_an_engine_is_not_asked_to_fill_it_up()
    {
        Tasks.enableQuickTasks = true;
        Buy("dot");
        string last = Buy("hatch");
        Wait(13);
        GameLoop.Step(1);
        Assert.Equal("refuel", Tasks.Slot0?.TaskId);
        CarJsonHandler.UnregisterOwnedCarKey(last);
        GameLoop.Step(1);
        Assert.NotEqual("refuel", Tasks.Slot0?.TaskId);

        static string Buy(string model) => CarRegistryHolder.TryGetCarById(model, out var car) ? CarOwnershipManager.AcquireCar(car) : "";
    }

    [Fact]
    public void The_streak_rolls_on_from_day_to_day_and_breaks_when_one_is_missed()
    {
        for (int day = 1; day <= 7; day++)
        {
            Assert.Equal((0, day, true), (Days.CurrentWeekIndex, Days.CurrentStreakDay, Days.HasAnyClaimableReward));
            Assert.False(Days.TryClaim(day + 1, out _));
            Assert.True(Days.TryClaim(day, out _));
            Assert.False(Days.TryClaim(day, out _));
            ComeBack(day == 3 ? 24 * 7 : 24.5); // a week's absence after a claim counts as one night
        }
        Assert.Single(Player.OwnedCarKeys);
        Assert.Equal((1, 1), (Days.CurrentWeekIndex, Days.CurrentStreakDay));
        Assert.True(Days.TryClaim(1, out _));
        Wait(25);
        Assert.Equal((2, true), (Days.CurrentStreakDay, Days.IsDayClaimed(1)));
        Wait(25);
        Assert.Equal((1, 1, false), (Days.CurrentWeekIndex, Days.CurrentStreakDay, Days.IsDayClaimed(1)));
    }

    [Fact]
    public void Adverts_pay_their_list_once_per_window()
    {
        for (int window = 0; window < 2; window++)
        {
            for (int i = 0; i < 5; i++) Assert.True(Adverts.TryClaim(out _));
            Assert.False(Adverts.TryClaim(out _));
            ComeBack(1);
            Assert.Equal((5, false), (Adverts.ClaimedCount, Adverts.CanClaimReward));
            Wait(12);
        }
        Assert.Equal(0, Adverts.ClaimedCount);
    }

    [Fact]
    public void An_advert_pays_what_it_promised_also_when_its_end_lies_in_the_next_window()
    {
        for (int i = 0; i < 4; i++) Assert.True(Adverts.TryClaim(out _));
        var claim = Adverts.BeginClaim()!.Value;
        int gems = CurrencyManager.Gem;
        Wait(13);
        Assert.True(Adverts.TryPay(claim, out _));
        Assert.False(Adverts.TryPay(claim, out _));
        Assert.Equal((gems + 1, 0), (CurrencyManager.Gem, Adverts.ClaimedCount));
    }

    [Fact]
    public void A_device_whose_clock_was_a_year_ahead_is_not_frozen_for_a_year()
    {
        var crate = new CrateDefinition { id = "daily", freeClaim = true, cooldownMinutes = 240 };
        ComeBack(24 * 365);
        CrateService.GetOrCreateCrateInventory().NextFreeClaimUtc[crate.id] = ProgressionTimeUtil.ToTimestamp(clock.Now.UtcDateTime.AddHours(4));
        ComeBack(-24 * 365);
        Assert.True(Tasks.TimeUntilRefresh.TotalHours <= 12);
        APIManager.ApplyNetworkTime(clock.Now.UtcDateTime, "test");
        Assert.True(CrateService.TryGetCooldownRemaining(crate, out var left));
        Assert.Equal(4, left.TotalHours);
        Assert.Equal((12, 24, 12), (Tasks.TimeUntilRefresh.TotalHours, Days.TimeUntilNextRefresh.TotalHours, Adverts.TimeUntilRefresh.TotalHours));
    }

    [Fact]
    public void What_is_claimed_is_paid_once_whatever_dies_in_between()
    {
        Do(0);
        ProgressionJsonHandler.SaveSync();
        byte[] before = File.ReadAllBytes(PathOf("progression.json"));
        Assert.True(Tasks.TryClaimTask(0));
        Assert.True(Days.TryClaim(1, out _));
        Assert.True(Adverts.TryClaim(out _));
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        Assert.Single(Data.UnlockedAchievements);
        int cash = CurrencyManager.Cash;
        GameLoop.Quit();
        File.WriteAllBytes(PathOf("progression.json"), before); // the money was written, the progress was not
        ComeBack();
        Assert.Empty(Data.UnlockedAchievements);
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        Assert.Single(Data.UnlockedAchievements);
        Assert.Equal((cash, true, true, 1), (CurrencyManager.Cash, Tasks.Slot0!.IsClaimed, Days.IsDayClaimed(1), Adverts.ClaimedCount));
        Assert.False(Tasks.TryClaimTask(0) || Days.TryClaim(1, out _));
    }

    [Fact]
    public void The_end_of_a_drive_is_kept_although_the_game_dies_in_the_menu()
    {
        Assert.True(IsWritten("0.0")); // on the road, a moment ago
        StatisticsTracker.AddDistance(500); // which completes nothing
        GameState.IsInMenu = true;
        Assert.True(IsWritten("0.5"));

        bool IsWritten(string km) => SpinWait.SpinUntil(() =>
        {
            for (int i = 0; i < 5; i++) GameLoop.Step(0.01f);
            return LocalSaveJsonCache.TryGetUpToDateJson(PathOf("progression.json"), out string? json) && json!.Contains($"\"DriveDistanceKm\":{km}");
        }, TimeSpan.FromSeconds(5));
    }

    [Fact]
    public void The_file_keeps_its_form()
    {
        StatisticsTracker.AddDistance(12500);
        string json = LocalSaveJsonSerializer.Serialize(Data);
        Assert.StartsWith("""{"Statistics":{"PlayTimeMinutes":0.0,"OnlineRaceWins":0,"NearMissCount":0,"DriveDistanceKm":12.5,""", json);
        Assert.Contains("""},"RefreshAtUtc":"2026-03-02T10:00:00.0000000Z","CompletedQuickTasks":[],"QuickQueueIndex":0,""", json);
        Assert.Contains("""SkillQueueIndex":3,"Slot0":{"TaskId":"drive","Type":1,"LevelIndex":0,"BaselineValue":0.0,"""
            + "\"IsCompleted\":false,\"IsClaimed\":false},\"Slot1\":{", json);
        Assert.Contains("\"DailyRewards\":{\"CurrentStreakDay\":1,\"WeekIndex\":0,\"ClaimWindowEndsUtc\":", json);
        Assert.Contains(""","ClaimedDays":[]},"WatchRewards":{""", json);
        Assert.EndsWith("""RewardDayIndex":0,"RefreshAtUtc":"2026-03-02T10:00:00.0000000Z","TimeUntilRefresh":"12:00:00"},"""
            + "\"IsRefreshDue\":false,\"TimeUntilRefresh\":\"12:00:00\"}", json);
        Assert.Equal(json, LocalSaveJsonSerializer.Serialize(LocalSaveJsonSerializer.Deserialize<ProgressionSaveData>(json)));
    }

    [Fact]
    public void Counters_grow_after_a_hundred_hours_too()
    {
        Data.Statistics.PlayTimeMinutes = 9000;
        for (int i = 0; i < 60 * 600; i++) StatisticsTracker.AddDrivingTime(1 / 60f);
        Assert.Equal(9010, Data.Statistics.PlayTimeMinutes, 0.01f);
    }

    [Fact]
    public void Achievements_pay_when_they_are_reached()
    {
        var unlocked = new List<string>();
        ProgressionManager.OnAchievementUnlocked += achievement => unlocked.Add(achievement.Id);
        int cash = CurrencyManager.Cash;
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        ComeBack();
        Assert.Equal(["flash"], unlocked);
        Assert.Equal((cash + 1000, 1), (CurrencyManager.Cash, Data.UnlockedAchievements.Count));
    }

    [Fact]
    public void A_record_counts_although_the_game_was_left_at_once_or_nobody_had_asked_for_it_yet()
    {
        StatisticsTracker.TryUpdateTopSpeed(199.6f / UnitSettingsUtility.MsToKph); // the speedometer reads 200
        StatisticsTracker.TryUpdateJumpStreak(39.6f); // its task reads 40
        ComeBack();
        GameLoop.Step(1);
        Assert.Equal(["far-jump", "two-hundred"], Data.UnlockedAchievements.Order());
        Data.SkillQueueIndex = Content.Progress.Tasks.SkillTasks.FindIndex(task => task.Stat == BestTopSpeedKph);
        Wait(13);
        GameLoop.Step(1);
        Assert.Equal((BestTopSpeedKph, true), (Content.Progress.Tasks.GetSkillTask(Tasks.Slot0!.TaskId)!.Stat, Tasks.Slot0.IsCompleted));
    }

    [Fact]
    public void An_achievement_is_told_in_the_players_language()
    {
        InfoToast.Build(Canvas.New("toast").Area);
        new SceneObject("Notices").Add<AchievementNotices>();
        StatisticsTracker.AddSpeedTrapHit();
        GameLoop.Step(1);
        Wording.Speak(Words.In("de"));
        string told = Wording.Of(InfoToast.Instance!.infoToastText.Content);
        Wording.Speak(null);
        Assert.StartsWith(Words.In("de")["Caught"].ToUpperInvariant(), told);
    }

    [Fact]
    public void Achievements_of_one_moment_are_told_one_after_the_other_and_cover_nothing_that_is_being_read()
    {
        const string Fate = "You get your entry back.";
        InfoToast.Build(Canvas.New("toast").Area);
        new SceneObject("Notices").Add<AchievementNotices>();
        InfoToast.Show(Fate, 2.5f);
        StatisticsTracker.AddSpeedTrapHit();
        StatisticsTracker.TryUpdateTopSpeed(70); // m/s
        var told = new List<string>();
        for (int second = 0; second < 10; second++)
        {
            GameLoop.Step(1);
            if (InfoToast.IsSeen) told.Add(InfoToast.Instance!.infoToastText.Content.Split("   ")[0]);
        }
        Assert.Equal([Fate, Fate], told[..2]);
        Assert.Equal(["CAUGHT", "TWO HUNDRED"], told.Distinct().Skip(1).Order());
    }

    [Theory]
    [InlineData(DriveDistanceKm, 12, "12 km", "12.0")]
    [InlineData(DriveDistanceKm, 2.75f, "2.8 km", "2.8")]
    [InlineData(BreakPropsCount, 7.9f, "7", "7")]
    [InlineData(DriftTotalMeters, 7.9f, "8 m", "8")]
    [InlineData(BestTopSpeedKph, 200, "200 km/h", "200")]
    public void Counters_read_well(SkillStatType stat, float value, string target, string current) =>
        Assert.Equal((target, current),
            (TaskStatTextFormatter.FormatTargetWithUnit(stat, value), TaskStatTextFormatter.FormatValue(stat, value, isTarget: false)));
}
