/*
 * Tests the displays over the road, such as rewards, level-ups, traps, questions, invitations, the
 * map and the gear lever. The constructor prepares an account, a canvas and the TopHudController
 * before each test; the test then builds the displays it needs, raises events or reports key, pad
 * and touch input, and lets time pass with Run. Displays compete for zones by priority, and a Sign
 * of priority 9 plays the stronger rival that covers the one under test. Many checks depend on
 * exact seconds, so the durations passed to Run belong to what is tested.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside.Finds;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.Social.Room;
using Kestrava.Game.Spare;
using Kestrava.Game.Tests.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Hud;

/// <summary>Notices and displays over the road, with a clock that the test moves.</summary>
public sealed class DriversScreenTests : SaveFolder
{
    /// <summary>
    /// Tests that make a TestDrive do not use this area, because it belongs to the world from
    /// before, and build a canvas of their own.
    /// </summary>
    readonly Area screen;

    /// <summary>
    /// xUnit makes a new instance for each test, so each one starts with its own account, canvas
    /// and controller.
    /// </summary>
    public DriversScreenTests()
    {
        StartWithAccount();
        screen = Canvas.New("road").Area;
        new SceneObject("zones").Add<TopHudController>();
    }

    /// <summary>
    /// Time passes in whole frames of 1/60 second: 0.1 gives 6 frames and 0.05 gives 3. Nothing
    /// happens between two calls, so whatever a test does there falls between two frames.
    /// </summary>
    static void Run(float seconds)
    {
        for (int i = 0; i < MathF.Round(seconds * 60); i++) GameLoop.Step(1f / 60);
    }

    /// <summary>The map stops scrolling at the edge of the land, so the crosshair itself must move on to reach places by the sea.</summary>
    [Fact]
    public void The_map_crosshair_can_reach_the_coast()
    {
        var map = MapScreen.New(0, screen.Object, screen.Child<IslandMap>());
        map.Open();
        map.LookAt(new(4000, 3000));
        Run(0.1f);
        var aim = map.Object.FindInChildren<MapAim>()!;
        float lowest = 0;
        aim.Chosen += place => lowest = place.Y;
        aim.Take();
        // Ten seconds of holding are meant to go well past the edge, so that the end position is
        // set by the limit and not by the duration.
        Devices.ReportPad(PadButton.Down, true);
        Run(10);
        Devices.ReportPad(PadButton.Down, false);
        aim.LetGo(isMeant: true);
        // The chosen place is exactly the edge of the world. The crosshair below its anchor shows
        // that it moved itself after the map had stopped.
        Assert.Equal(map.trueWorldMinXZ.Y, lowest);
        Assert.True(aim.Area.AnchoredPosition.Y < 0);
    }

    [Fact]
    public void The_land_on_the_map_stays_under_two_fingers()
    {
        var map = MapScreen.New(0, screen.Object, screen.Child<IslandMap>());
        map.Open();
        map.LookAt(new(4300, 3300));
        Run(0.1f);
        Hold(TouchPhase.Began, 0.5f, 0.7f);
        var (left, right) = (Land(0.5f), Land(0.7f));
        // In ten moves the fingers go from 0.5 and 0.7 to 0.44 and 0.74. Their distance grows from
        // 0.2 to 0.3 and their middle shifts from 0.6 to 0.59, so zooming and scrolling are tested
        // together. The places first touched must then lie under the new positions, within 2 units
        // for both together.
        for (int i = 1; i <= 10; i++) Hold(TouchPhase.Moved, 0.5f - 0.006f * i, 0.7f + 0.004f * i);
        Assert.InRange(Vector2.Distance(left, Land(0.44f)) + Vector2.Distance(right, Land(0.74f)), 0, 2);

        Vector2 Land(float part) => map.expandedRenderer.PlaceAt(new(part, 0.5f));

        // All fingers are reported before the frame runs, so the map sees them move together and
        // not one after the other.
        void Hold(TouchPhase phase, params ReadOnlySpan<float> parts)
        {
            for (int finger = 0; finger < parts.Length; finger++)
                Devices.ReportTouch(finger, phase, map.expandedRenderer.Area.ScreenPoint(new(parts[finger], 0.5f)));
            GameLoop.Step(1f / 60);
        }
    }

    [Fact]
    public void A_drift_combo_survives_a_short_break_and_ends_once()
    {
        var hud = DriftHud.New(screen);
        List<(int Points, float Time)> ended = [];
        hud.OnDriftComboEnded += (points, time) => ended.Add((points, time));
        Run(0.1f);

        hud.HandleDriftStateChanged(true);
        Run(1);
        Assert.True(hud.IsVisible);
        Assert.Equal(50, hud.CurrentComboPoints, 1f);
        hud.HandleDriftStateChanged(false);
        // The break stays just under the time that ends a combo, so the second drift must continue
        // the first.
        Run(2.9f);
        Assert.Empty(ended);
        hud.HandleDriftStateChanged(true);
        Run(4); // by now the multiplier is 2
        int points = hud.CurrentComboPoints;
        // Five seconds of drifting at the first second's rate of 50 would give 250. At least 251
        // therefore proves that the multiplier has had an effect.
        Assert.InRange(points, 251, 400);
        hud.HandleDriftStateChanged(false);
        // This break is long enough to end the combo. Single also fails if the end were reported
        // twice.
        Run(4);
        var (total, seconds) = Assert.Single(ended);
        Assert.Equal(points, total);
        // The 1 and 4 seconds of drifting count, the 2.9 seconds between them do not.
        Assert.Equal(5, seconds, 0.1f);
        Assert.False(hud.IsVisible);
    }

    [Fact]
    public void Rewards_in_one_currency_add_up_while_another_currency_waits()
    {
        var hud = RewardHud.New(screen);
        // It stands in the zone of the won rewards but asks for nothing until RequestShow further
        // down.
        var stronger = new SceneObject("find").Add<Sign>(sign => (sign.zoneId, sign.priority) = ((int)HudZone.Won, 9));
        Run(0.1f);
        for (int i = 0; i < 3; i++)
        {
            CurrencyManager.AddCurrency(CurrencyType.Cash, 100, RewardHudEventType.Drift);
            Run(0.3f);
        }
        Assert.Equal(300, hud.CurrentTotal);
        CurrencyManager.AddCurrency(CurrencyType.Gold, 5);
        // The gold must neither be added to the 300 nor replace them at once. It gets its turn
        // when the cash has had its time.
        Assert.Equal(300, hud.CurrentTotal);
        Run(3);
        Assert.Equal((5, true), (hud.CurrentTotal, hud.IsVisible));
        Run(3);
        Assert.False(hud.IsVisible);

        stronger.RequestShow(); // gold and cash are not mixed either while another element covers the display
        CurrencyManager.AddCurrency(CurrencyType.Cash, 100);
        CurrencyManager.AddCurrency(CurrencyType.Gold, 5);
        Assert.Equal((100, false), (hud.CurrentTotal, hud.IsVisible));
        stronger.RequestHide();
        Run(3);
        // Being covered must not use up the cash's turn: it is shown first after the rival has
        // gone, and within 3 seconds the gold follows.
        Assert.Equal((5, true), (hud.CurrentTotal, hud.IsVisible));
    }

    [Fact]
    public void A_found_collectible_is_shown_before_its_money_reward()
    {
        var hud = RewardHud.New(screen);
        Run(0.1f);
        hud.ShowCollectibleProgress(new(), 3, 10);
        CurrencyManager.AddCurrency(CurrencyType.Cash, 100);
        // Progress and money share one text, so "3" and "/10" must stay while the 100 that arrived
        // meanwhile wait, and the total is still 0.
        Assert.Equal((true, 0, 3, "/10"), (hud.IsVisible, hud.CurrentTotal, hud.rewardText.Value, hud.rewardText.Unit));
        Run(3);
        Assert.Equal((true, 100, 100, ""), (hud.IsVisible, hud.CurrentTotal, hud.rewardText.Value, hud.rewardText.Unit));
        Run(3);
        Assert.False(hud.IsVisible);
    }

    [Fact]
    public void A_collectible_set_that_pays_money_shows_no_claim_button()
    {
        var hud = CollectibleHud.New(screen);
        var finds = new SceneObject("finds").Add<CollectibleManager>();
        Run(0.1f);
        // One find completes this set. Gold is a reward that needs no fetching, so the display
        // closes by itself.
        CollectibleSet cups = new() { id = "cup", requiredCount = 1, completionReward = new() { kind = RewardKind.Gold, amount = 25 } };
        finds.TryCollect(new SceneObject("cup").Add<CollectibleObject>(cup => (cup.set, cup.collectibleId) = (cups, "1")));
        Assert.Equal((true, false), (hud.IsVisible, hud.claimButton.Object.IsActive));
        Run(4);
        Assert.False(hud.IsVisible);
    }

    [Fact]
    public void The_claim_button_for_a_won_car_stays_until_the_player_fetches_the_car()
    {
        var content = new GameContent();
        new SceneObject("Car models").Add<CarRegistryHolder>(holder => holder.carRegistry = content.Cars);
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var coupe));
        var hud = CollectibleHud.New(screen);
        var finds = new SceneObject("finds").Add<CollectibleManager>();
        Run(0.1f);
        Find(new() { id = "record", requiredCount = 1, completionReward = new() { kind = RewardKind.Car, car = coupe } });
        // This set stands at 1 of 2 after the find. Its passing notice must not take away the
        // claim button of the completed one.
        Find(new() { id = "cup", requiredCount = 2, completionReward = new() { kind = RewardKind.Gold, amount = 25 } });
        Run(4);
        Assert.Equal((true, true), (hud.IsVisible, hud.claimButton.Object.IsActive));
        CarTemplate.Register(content.Cars, areSeen: false);
        RoomRunner.StartAlone("ann");
        // The fetched car is of the model that was won, and owning it is what closes the display.
        References.SetOwnedVehicle(TestDrive.SpawnCar("coupe", default).vehicleManager); // the player has fetched the car from the garage
        Run(0.1f);
        Assert.False(hud.IsVisible);

        void Find(CollectibleSet set) => finds.TryCollect(new SceneObject(set.id).Add<CollectibleObject>(find => (find.set, find.collectibleId) = (set, "1")));
    }

    [Fact]
    public void Level_ups_are_announced_together_after_the_level_panel_closes()
    {
        var hud = LevelHud.New(screen);
        List<(int, int)> told = [];
        LevelHud.OnLevelUpHudFinished += (from, to) => told.Add((from, to));
        var progress = new SceneObject("progress").Add<ProgressionManager>();
        Run(0.1f);
        // Too little for a new level, so nothing may appear yet.
        progress.AddXp(9);
        Run(0.1f);
        Assert.False(hud.IsVisible);
        progress.AddXp(ProgressionManager.GetXpForLevel(3));
        Run(1);
        // The second gain comes while the display is still collecting. The total is now 9 more
        // than level 5 needs, and one announcement must cover the way from 1 to 5.
        progress.AddXp(ProgressionManager.GetXpForLevel(5) - ProgressionManager.GetXpForLevel(3));
        Assert.True(hud.IsVisible);
        Run(5);
        Assert.False(hud.IsVisible);
        Assert.Equal([(1, 5)], told);

        var events = new SceneObject("events").Add<EventStateController>();
        var drifts = new SceneObject("drifts").Add<DriftChallengeEventManager>();
        Assert.True(events.TryBeginSession(drifts, new() { EventKey = "round", Mode = drifts.Mode, GroupRoot = new("round") }, out _));
        // This reaches level 6 during a running event, so the announcement has to wait.
        progress.AddXp(ProgressionManager.GetXpForLevel(6) - ProgressionManager.GetXpForLevel(5));
        Run(5);
        Assert.Single(told); // the driver is busy now
        events.ForceEnd(drifts.Mode, EventEndReason.Completed);
        // The 10 points reach no further level. What is announced is the step from 5 to 6 held
        // back during the event.
        progress.AddXp(10);
        Run(5);
        Assert.Equal((5, 6), told[^1]);
    }

    [Fact]
    public void A_trap_pass_is_shown_even_if_the_trap_manager_was_added_later()
    {
        var drive = new TestDrive("coupe"); // brings a world of its own
        new SceneObject("zones").Add<TopHudController>();
        var hud = TrapHud.New(Canvas.New("road").Area);
        Run(0.1f);
        // The display has already run for some frames without a manager, and must still find the
        // one that appears now.
        var manager = new SceneObject("traps").Add<SpeedTrapManager>();
        Run(0.1f);
        // 50 metres per second are 180 km/h.
        drive.Body.Velocity = new(0, 0, 50);
        manager.RecordPass(new SceneObject("mile").Add<SpeedTrapObject>(), drive.Car.vehicleManager);
        Assert.True(hud.IsVisible);
        Run(6);
        Assert.False(hud.IsVisible);
    }

    /// <summary>
    /// The order counts: TestDrive replaces the world, so it comes first, and the controller, the
    /// display and the manager are then made in the new one.
    /// </summary>
    static (TestDrive Drive, TrapHud Hud, SpeedTrapManager Traps) BuildTraps()
    {
        var drive = new TestDrive("coupe"); // brings a world of its own
        new SceneObject("zones").Add<TopHudController>();
        return (drive, TrapHud.New(Canvas.New("road").Area), new SceneObject("traps").Add<SpeedTrapManager>());
    }

    [Fact]
    public void Earning_all_stars_of_a_trap_again_counts_as_success()
    {
        var (drive, hud, manager) = BuildTraps();
        var trap = new SceneObject("mile").Add<SpeedTrapObject>(); // stars from 100, 150 and 200 km/h
        Run(0.1f);
        // Drives through the same trap again at the given speed in metres per second and returns
        // the verdict, so earlier passes count as the record to beat.
        string Pass(float speed)
        {
            drive.Body.Velocity = new(0, 0, speed);
            manager.RecordPass(trap, drive.Car.vehicleManager);
            return hud.statusText.Content;
        }
        // 45 is 162 km/h and wins two stars, 60 is 216 km/h and wins all three. The first 45 is a
        // new best, the second gains nothing, the first 60 improves, and the next 60 succeeds
        // because no more stars can be had. The last 45 falls short again.
        Assert.Equal(["SUCCESS", "FAILED", "SUCCESS", "SUCCESS", "FAILED"], new[] { 45f, 45, 60, 60, 45 }.Select(Pass));
    }

    [Fact]
    public void Won_trap_stars_light_up_only_after_their_panel_is_visible()
    {
        var (drive, hud, manager) = BuildTraps();
        var trap = new SceneObject("mile").Add<SpeedTrapObject>();
        Run(0.1f);
        // 216 km/h, enough for all three stars.
        drive.Body.Velocity = new(0, 0, 60);
        manager.RecordPass(trap, drive.Car.vehicleManager);
        // The panel with the stars is up after 1.1 seconds, but they are still dark. They are lit
        // at 2.1 seconds, and the leaderboard follows by 2.7.
        Run(1.1f);
        Assert.Equal((true, 0), (hud.secondContent.IsActive, hud.starImages.Won));
        Run(1);
        Assert.Equal((true, 3), (hud.secondContent.IsActive, hud.starImages.Won));
        Run(0.6f);
        Assert.True(hud.leaderboardContent.IsActive);
    }

    [Fact]
    public void The_trap_leaderboard_shows_a_better_result_of_a_player_in_the_same_room()
    {
        var (drive, hud, manager) = BuildTraps();
        // The room spawns by name, so the template has to be registered before Spawn.
        RoomRunner.AddTemplate("bests", static () =>
        {
            var made = new SceneObject("bests");
            made.Add<NetworkedObject>();
            made.Add<RoomLeaderboard>();
            return made;
        });
        var room = RoomRunner.Spawn("bests").Get<RoomLeaderboard>()!;
        Run(0.1f);
        drive.Body.Velocity = new(0, 0, 50);
        manager.RecordPass(new SceneObject("mile").Add<SpeedTrapObject>(), drive.Car.vehicleManager);
        Run(0.2f);
        // Bob's result is entered under the trap's name after the pass but before the leaderboard
        // appears. His 200 must then stand above the player's 180.
        room.RoomBests.Set(RoomLeaderboard.GetTrapId("mile"), new() { entry0 = new() { score = 200, playerUserId = "bob", playerDisplayName = "Bob" } });
        Run(2.6f);
        var texts = new List<Text>();
        hud.rows.Object.FindInChildren(texts);
        Assert.Equal(["Bob", "200 KPH", "You", "180 KPH"], texts.Select(static text => text.Content));
    }

    [Fact]
    public void An_interrupted_daily_task_notice_returns_and_then_closes_on_time()
    {
        var hud = DailyTaskHud.Build(screen);
        var stronger = new SceneObject("invitation").Add<Sign>(sign => (sign.zoneId, sign.priority) = ((int)HudZone.Notice, 9));
        Run(0.1f);
        hud.RequestShow();
        Assert.True(hud.IsVisible);
        stronger.RequestShow();
        // Covered and uncovered between two frames. The notice must neither be lost nor start anew
        // without an end: it is still there after 2 seconds and gone after 3.
        stronger.RequestHide();
        Run(2);
        Assert.True(hud.IsVisible);
        Run(1);
        Assert.False(hud.IsVisible);
    }

    [Fact]
    public void Notices_raised_behind_another_screen_are_shown_after_it_closes()
    {
        var road = new SceneObject("road").Add<CanvasElementsManager>();
        new SceneObject("progress").Add<ProgressionManager>();
        var (level, reward) = (LevelHud.New(screen), RewardHud.New(screen));
        Run(0.1f);
        CurrencyManager.AddCurrency(CurrencyType.Cash, 700);
        Run(0.1f);
        Assert.True(reward.IsVisible);
        // The 700 are on display when the drone's screen covers them, whereas the level and the
        // gold arrive while it is open. Together they cover both an interrupted notice and one
        // that has not started.
        road.SetDroneUI(true);
        Run(0.1f);
        ProgressionManager.Instance!.AddXp(500);
        CurrencyManager.AddCurrency(CurrencyType.Gold, 3);
        // Far longer than any of the notices lasts, so one whose time ran on in the background
        // would be missing afterwards.
        Run(20);
        Assert.False(level.IsVisible || reward.IsVisible);

        road.SetDroneUI(false);
        Run(0.5f);
        // Level and reward are visible side by side. The interrupted 700 come back first and the 3
        // gold follow after them.
        Assert.Equal((true, true, 700), (level.IsVisible, reward.IsVisible, reward.CurrentTotal));
        Run(3);
        Assert.Equal((true, true, 3), (level.IsVisible, reward.IsVisible, reward.CurrentTotal));
        Run(3);
        Assert.False(level.IsVisible || reward.IsVisible);
    }

    /// <summary>
    /// A display with no content. Tests give it a zone and a priority and use it to cover others.
    /// </summary>
    sealed class Sign : HudEntity;

    [Fact]
    public void A_notification_is_answered_once_and_a_timeout_counts_as_no()
    {
        var panel = NotificationPanel.Build(Canvas.New("notices").Area);
        List<string> heard = [];
        void Ask(string who, float time) => panel.Show(NotificationType.NotificationYesNoTime1, who, "", NotificationIcon.Player, time,
            showDeclineButton: true, () => heard.Add($"{who} yes"), () => heard.Add($"{who} no"));

        Ask("ann", 5);
        Run(1);
        // The five seconds start again with the new question, which answers itself with no after
        // 5.1.
        Ask("bea", 5); // replaces the first one without an answer
        Run(5.1f);
        // Nothing is open any more, so this must not produce a second "bea no".
        panel.TriggerDecline();
        // A time of 0 means no timeout here: the question is still open after a minute. Of the two
        // clicks that follow, one may count.
        Ask("cat", 0);
        Run(60);
        panel.OnAcceptClicked();
        panel.OnAcceptClicked();
        Assert.Equal(["bea no", "cat yes"], heard);
        Assert.False(panel.IsVisible);
    }

    [Fact]
    public void An_open_question_returns_after_a_notice_has_covered_it()
    {
        var panel = NotificationPanel.Build(Canvas.New("notices").Area);
        bool isForSale = true;
        // isOpen lets a covered question be dropped when its reason has gone, here when the car is
        // no longer for sale.
        Notification Ask(string who, float time, Func<bool>? isOpen = null) => panel.Show(NotificationType.NotificationYesNoTime1, who, "",
            NotificationIcon.Money, time, showDeclineButton: true, isOpen: isOpen);
        void Tell() => panel.Show(NotificationType.NotificationTime1, "LOW FUEL", "", NotificationIcon.Fuel, 5);

        var sell = Ask("sell", 0);
        Ask("buy", 0, () => isForSale);
        Ask("race", 4);
        Ask("teleport", 8);
        // The same notice twice in a row must count as one. Shown one after the other they would
        // take 10 seconds, and LOW FUEL would still be up at 5.2.
        Tell();
        Tell();
        Assert.Equal("LOW FUEL", panel.Current?.Main);
        // The clocks of the covered questions run on: the race's 4 seconds are over, while the
        // teleport has 2.8 of its 8 left.
        Run(5.2f);
        Assert.Equal("teleport", panel.Current?.Main);
        panel.OnAcceptClicked();
        Run(0.1f);
        Assert.Equal("buy", panel.Current?.Main); // the invitation to the race has timed out
        Tell();
        // The offer lapses while the notice covers it, so the older question below is the one that
        // returns.
        isForSale = false;
        Run(5.2f);
        Assert.Equal("sell", panel.Current?.Main);
        Tell();
        // A question can also be withdrawn while it is covered, and then nothing is left to
        // return.
        panel.TakeBack(sell);
        Run(5.2f);
        Assert.Null(panel.Current);
    }

    [Fact]
    public void Notices_and_questions_without_a_timeout_wait_for_a_question_with_one()
    {
        var panel = NotificationPanel.Build(Canvas.New("notices").Area);
        int accepted = 0;
        // This question would expire, so it keeps its place although two others arrive later.
        panel.Show(NotificationType.NotificationYesNoTime1, "race", "", NotificationIcon.Info, 5, showDeclineButton: true, onAccept: () => accepted++);
        panel.Show(NotificationType.NotificationYesNoTime1, "friend", "", NotificationIcon.Player, showDeclineButton: true);
        panel.Show(NotificationType.NotificationTime1, "LOW FUEL", "", NotificationIcon.Fuel, 5);
        // Keys are ignored just after a question appears, so the answer has to wait a little.
        Run(1);
        Tap(Key.Y);
        // Once the race is answered the notice goes first, as it ends by itself, and the friend's
        // question follows after it.
        Assert.Equal((1, "LOW FUEL"), (accepted, panel.Current?.Main));
        Run(5.2f);
        Assert.Equal("friend", panel.Current?.Main);
    }

    [Fact]
    public void A_question_from_the_menu_stays_on_the_road_and_ends_with_the_session()
    {
        var panel = NotificationPanel.Build(Canvas.New("notices").Area);
        var task = DailyTaskHud.Build(screen);
        var road = TopHudController.Instance!;
        void Ask() => panel.Show(NotificationType.NotificationYesNoTime1, "Ann", "", NotificationIcon.Player, showDeclineButton: true);

        // A disabled road controller stands for being in the menu, which is where the question is
        // asked.
        road.IsEnabled = false;
        Ask();
        Run(0.1f);
        road.IsEnabled = true;
        Run(0.1f);
        // The question came over from the menu, so it must already hold its place in the zone and
        // keep the task notice out.
        task.RequestShow(); // competes for the same zone
        Assert.Equal((true, false), (panel.IsVisible, task.IsVisible));

        // Leaving the road a second time ends the session. The question must then be gone for
        // good, even when the road comes back.
        road.IsEnabled = false;
        Run(0.1f);
        road.IsEnabled = true;
        Run(0.1f);
        Assert.Equal((null, false), (panel.Current, panel.IsVisible));
    }

    [Fact]
    public void In_a_menu_the_dpad_moves_the_focus_and_answers_no_question()
    {
        var panel = NotificationPanel.Build(Canvas.New("notices").Area);
        int refused = 0;
        panel.Show(NotificationType.NotificationYesNoTime1, "Ann", "", NotificationIcon.Player, showDeclineButton: true, onDecline: () => refused++);
        var menu = MenuPanel.Build("Friends", 0, static page => page.Button("Invite"));
        // The same question stays open through both rounds. With the menu open, down belongs to
        // the menu and nothing is refused; with it closed, the same press refuses the question
        // once.
        foreach (bool isOpen in (bool[])[true, false])
        {
            menu.SetActive(isOpen);
            Run(1);
            Devices.ReportPad(PadButton.Down, true);
            Run(0.1f);
            Devices.ReportPad(PadButton.Down, false);
            Run(0.1f);
            Assert.Equal(isOpen ? 0 : 1, refused);
        }
    }

    [Fact]
    public void During_a_question_dpad_hints_appear_only_beside_the_answers()
    {
        var panel = NotificationPanel.Build(Canvas.New("notices").Area);
        // The entrance card brings a key hint of its own for the pad's up button, which is also on
        // the d-pad and so competes with the answers.
        var race = RaceScreens.AddEntrance(screen, Icons.Events, "Mile", "", true, "", true, null, false, true, static _ => { });
        List<KeyPress> keys = [];
        race.Object.FindInChildren(keys);
        var other = keys.Single(static key => key.Pad == PadButton.Up).Object;
        // A press on the pad makes it the device last used before any hint is checked.
        Devices.ReportPad(PadButton.Left, true);
        Devices.ReportPad(PadButton.Left, false);
        // The last round shows that the card's hint comes back when the question is gone.
        foreach (bool asks in (bool[])[false, true, false])
        {
            if (asks) panel.Show(NotificationType.NotificationYesNoTime1, "Ann", "", NotificationIcon.Player, showDeclineButton: true);
            else panel.Hide(triggerDeclineCallback: false);
            Run(1);
            // The two states must always be opposite: either the card shows its hint or the hazard
            // key is lent to the question.
            Assert.Equal((!asks, asks), (KeyPress.IsNamedOn(other), KeyLetters.IsLent(RoadKeys.Hazard)));
        }
    }

    /// <summary>
    /// Three frames down and three up, so a tap takes 0.1 second. Tests that check how soon a key
    /// counts rely on this.
    /// </summary>
    static void Tap(Key key)
    {
        foreach (bool isDown in (bool[])[true, false])
        {
            Devices.ReportKey(key, isDown);
            Run(0.05f);
        }
    }

    [Fact]
    public void A_key_press_right_after_a_question_appears_does_not_answer_it()
    {
        var panel = NotificationPanel.Build(Canvas.New("notices").Area);
        int heard = 0;
        Run(0.1f);
        panel.Show(NotificationType.NotificationYesNoTime1, "Ann", "", NotificationIcon.Player, showDeclineButton: true, onAccept: () => heard++);
        Tap(Key.Y);
        // No is tried as well as yes. Had it been heard, the question would be closed and the last
        // tap could not raise the count to 1.
        Tap(Key.N);
        Assert.Equal(0, heard);
        // After this pause the player has had time to read, and the same key counts.
        Run(0.6f);
        Tap(Key.Y);
        Assert.Equal(1, heard);
    }

    /// <summary>Drivers claim rewards with the same key that asks for the price of a car nearby and then buys it.</summary>
    [Fact]
    public void Pressing_the_yes_key_again_and_again_does_not_answer_a_question_that_appears_meanwhile()
    {
        var panel = NotificationPanel.Build(Canvas.New("notices").Area);
        int bought = 0;
        // One round takes 0.5 second, so seven more presses of yes follow the question at that
        // distance. Each must put off the moment from which an answer counts, although the
        // question has been visible for over 3 seconds at the end.
        for (int i = 0; i < 10; i++)
        {
            Tap(Key.Y);
            if (i == 2) panel.Show(NotificationType.NotificationYesNoTime1, "Buy?", "", NotificationIcon.Money, showDeclineButton: true, onAccept: () => bought++);
            Tap(Key.A); // drivers go on steering
            Run(0.3f);
        }
        Assert.Equal(0, bought);
        // With the yes key at rest for this long, the next press is meant for the question.
        Run(0.6f);
        Tap(Key.Y);
        Assert.Equal(1, bought);
    }

    [Fact]
    public void Drivers_who_join_a_race_do_not_stop_others_from_joining_raising_or_leaving()
    {
        var card = Canvas.New("card").Object.Add<OnlineEventEntranceView>();
        var lobby = Canvas.New("lobby").Object.Add<OnlineEventLobbyView>();
        var race = new SceneObject("race").Add<RaceSessionInstance>();
        int joined = 0;
        card.CreateClicked += () => joined++;
        Run(1);
        // The card changes every 0.2 second as drivers arrive. If each change started the waiting
        // time anew, the Enter below would be ignored.
        for (int drivers = 1; drivers < 5; drivers++)
        {
            Show(drivers);
            Run(0.2f);
        }
        Tap(Key.Enter);
        List<Button> buttons = [];
        lobby.Object.FindInChildren(buttons);
        // The lobby is rebuilt with each driver too, and its buttons must all count as seen by
        // now.
        Assert.Equal((1, true), (joined, buttons.TrueForAll(static button => button.WasSeen)));

        // The race stays the same object while the number of drivers grows, which sets this apart
        // from a race that has just opened.
        void Show(int drivers)
        {
            card.Configure(Icons.Events, "Mile", "", new(false, true, drivers, 8, 500, true, RaceSessionTracker.RaceSessionState.Waiting, race));
            lobby.Show(new(Icons.Events, "Mile", true, "", [.. Enumerable.Repeat(new Racer("Ann", null, 0, default, 500, true, false, false), drivers)],
                8, 500, 100, true, []));
        }
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    [InlineData(false, true)]
    public void A_race_that_just_opened_cannot_be_joined_before_its_stake_could_be_read(bool wantsPot, bool choosesLast = false)
    {
        var card = Canvas.New("card").Object.Add<OnlineEventEntranceView>();
        var chat = new SceneObject("chat").Add<Chat>();
        int pressed = 0;
        card.CreateClicked += () => pressed++;
        card.OfferAgain(wantsPot || choosesLast);
        // No race is open at first. The card has been readable for 0.6 second when one appears,
        // and that time must not count for the new one.
        Show(null);
        Run(0.6f);
        var lobby = new SceneObject("lobby").Add<RaceSessionInstance>();
        // In the third case the lobby appears as the answer to the player's own choice of prize
        // with J, and the wait has to hold there too.
        card.PrizeModeChanged += () => Show(lobby);
        if (choosesLast) Tap(Key.J);
        else Show(lobby);
        Tap(Key.Enter);
        Assert.Equal(0, pressed);
        Run(0.6f);
        Tap(Key.Enter);
        Assert.Equal(1, pressed);
        // The Enter that came too early must be swallowed and not passed on, or it would open the
        // chat.
        Assert.False(chat.HasHeard);

        // Without an open race the first flag is set, with one the second.
        void Show(RaceSessionInstance? open) => card.Configure(Icons.Events, "Mile", "",
            new(open == null, open != null, 1, 8, 500, true, RaceSessionTracker.RaceSessionState.Waiting, open));
    }

    /// <summary>
    /// Listens for Enter the way a chat would. The flag stays set once it has heard a press, so one
    /// look at the end covers the whole test.
    /// </summary>
    sealed class Chat : Component
    {
        public bool HasHeard;

        protected override void LateFrame() => HasHeard |= Devices.WasPressed(Key.Enter) && Focus.Reaches(Object);
    }

    [Fact]
    public void Closing_the_stopwatch_during_an_event_does_not_leave_the_event()
    {
        var events = new SceneObject("events").Add<EventStateController>();
        var drifts = new SceneObject("drifts").Add<DriftChallengeEventManager>();
        Assert.True(events.TryBeginSession(drifts, new() { EventKey = "round", Mode = drifts.Mode, GroupRoot = new("round") }, out _));
        LeaveEventButton.Add(screen);
        int left = 0;
        screen.Object.Children.First(static part => part.Name == "Leave event").Get<Button>()!.Clicked += () => left++;
        var stopwatch = SpeedCheckHud.New(screen);
        // The popup does not close itself on a click here, so the test connects the two.
        stopwatch.exitButton.Clicked += stopwatch.ClosePopup;
        Run(0.1f);
        stopwatch.OpenPopup();
        Run(1);
        // The first tap closes the stopwatch. The second finds it closed and reaches the button
        // for leaving, but is too short to count.
        Tap(Key.Delete);
        Tap(Key.Delete);
        Assert.Equal((false, 0), (stopwatch.IsVisible, left));
        Run(1);
        // Held down, the same key does leave the event, even before it is released.
        Devices.ReportKey(Key.Delete, true);
        Run(1);
        Assert.Equal(1, left);
    }

    [Theory]
    [InlineData(true, 0.2f, 0)]
    [InlineData(true, 1f, 1)]
    [InlineData(false, 0.2f, 0)]
    [InlineData(false, 1f, 1)]
    public void Leaving_an_event_needs_a_long_press_that_triggers_nothing_else(bool isPad, float seconds, int gaveUp)
    {
        // Stands for controls of the car that use the same pad button. It must hear neither a
        // short nor a long press, because the button for leaving keeps both to itself.
        var driver = new SceneObject("driver").Add<PadListener>();
        var events = new SceneObject("events").Add<EventStateController>();
        var drifts = new SceneObject("drifts").Add<DriftChallengeEventManager>();
        Assert.True(events.TryBeginSession(drifts, new() { EventKey = "round", Mode = drifts.Mode, GroupRoot = new("round") }, out _));
        LeaveEventButton.Add(screen);
        int left = 0;
        screen.Object.Children.First(static part => part.Name == "Leave event").Get<Button>()!.Clicked += () => left++;
        Run(1);
        Hold(true);
        Run(seconds);
        Hold(false);
        Run(1);
        Assert.Equal((gaveUp, false), (left, driver.HasHeard));

        // Pad and keyboard have different keys for leaving, and the same durations must hold for
        // both.
        void Hold(bool isDown)
        {
            if (isPad) Devices.ReportPad(PadButton.Down, isDown);
            else Devices.ReportKey(Key.Delete, isDown);
        }
    }

    /// <summary>
    /// Remembers whether a press of down ever got past the displays to an object that belongs to no
    /// panel.
    /// </summary>
    sealed class PadListener : Component
    {
        public bool HasHeard;

        protected override void Frame() => HasHeard |= Devices.WasPressed(PadButton.Down) && Focus.Reaches(Object);
    }

    [Fact]
    public void The_player_list_holds_the_focus_only_while_it_is_open()
    {
        var road = new SceneObject("over the road").Add<CanvasElementsManager>(screens => screens.genericUI = screen.Object);
        var players = PlayerDetailPanel.Build(screen);
        PlayerListController.Build(screen, players);
        Run(0.1f);
        // The list is closed once by clearing the road and once by its own button. The second
        // round also shows that after being cleared away it opens again with a single click.
        foreach (bool isPutAway in (bool[])[true, false])
        {
            players.OnListButtonClicked();
            Assert.True(Focus.HasPanel);
            if (isPutAway) road.ClearRoad(); // for the lobby
            else players.OnListButtonClicked();
            Assert.False(Focus.HasPanel);
        }
    }

    [Fact]
    public void In_manual_mode_the_shift_up_button_is_not_shown_for_the_car_door()
    {
        var drive = new TestDrive("coupe");
        new SceneObject("input").Add<InputManager>();
        foreach (var mode in (Transmission.TransmissionMode[])[Transmission.TransmissionMode.Drive, Transmission.TransmissionMode.Manual])
        {
            drive.Car.SetTransmissionMode(mode);
            bool isManual = mode == Transmission.TransmissionMode.Manual;
            // In manual mode the door is lent the key for getting in and out, in Drive it is not.
            // The key for shifting up must stay free in both, since the driver needs it for the
            // gears.
            Assert.Equal((isManual, false), (RoadKeys.IsDoorLent(RoadKeys.InAndOut), RoadKeys.IsDoorLent(RoadKeys.ShiftUp)));
        }
    }

    [Fact]
    public void A_race_invitation_waits_until_it_can_be_shown_and_is_answered_once()
    {
        var hud = RaceInviteHud.New(screen);
        var stronger = new SceneObject("notice").Add<Sign>(sign => (sign.zoneId, sign.priority) = ((int)HudZone.Notice, 9));
        List<string> heard = [];
        void Invite(string who, float time) => hud.ShowInvite(who, time, () => heard.Add($"{who} yes"), () => heard.Add($"{who} no"));
        Run(0.1f);

        // The rival covers the zone first, so the invitation has to wait unseen.
        stronger.RequestShow();
        Invite("ann", 0);
        // The time must not run while the invitation is hidden, or it would be refused before the
        // player has seen it.
        Run(9); // it was not visible yet
        Assert.Empty(heard);
        stronger.RequestHide();
        // A time of 0 still ends after 5 seconds here: the invitation is open at 4.8 seconds of
        // being visible and refused by 5.1.
        Run(4.8f);
        Assert.True(hud.IsVisible && heard.Count == 0);
        Run(0.3f);
        Invite("bea", 5);
        Invite("cat", 5); // replaces the first one without an answer
        Run(1);
        hud.approveButton.Press();
        // The invitation has been accepted, so neither this refusal nor the timeout during the
        // next 9 seconds may add an answer.
        hud.OnInviteDeclined();
        Run(9);
        Assert.Equal(["ann no", "cat yes"], heard);
        Assert.False(hud.IsVisible);
    }

    [Fact]
    public void Dragging_the_gear_lever_along_its_gate_selects_the_transmission_mode()
    {
        _ = new TestDrive("coupe");
        var input = new SceneObject("input").Add<InputManager>();
        var lever = Canvas.New("road").Area.Child<GearSelector>();
        lever.Area.Hang(At.Middle, GearSelector.Width, GearSelector.Height);
        Run(0.1f);
        // Places on the lever in its own units, counted from the top left corner. Reverse, neutral
        // and drive lie above one another on the left, and manual is to the right of drive with
        // the place for shifting up above it.
        Vector2 reverse = new(28, 28), neutral = new(28, 70), drive = new(28, 113), manual = new(70, 113), up = new(70, 70);

        Assert.Equal(Transmission.TransmissionMode.Drive, Pull(drive - new Vector2(0, 15), drive - new Vector2(-9, 15))); // a finger slips on the knob's edge
        Assert.Equal(Transmission.TransmissionMode.Manual, Pull(drive, manual));
        // Pushing up from manual is no change of mode, so the lever stays in manual. Each pull
        // starts where the one before left the knob, so the order of these lines matters.
        Assert.Equal(Transmission.TransmissionMode.Manual, Pull(manual, up));
        Assert.Equal(Transmission.TransmissionMode.Drive, Pull(manual, up, manual, drive));
        Assert.Equal(Transmission.TransmissionMode.Reverse, Pull(drive, neutral, reverse));
        // The finger goes from 28 to 46.9, less than half of the way to 70, and the lever must
        // still go on to neutral.
        Assert.Equal(Transmission.TransmissionMode.Neutral, Pull(reverse, Vector2.Lerp(reverse, neutral, 0.45f))); // a short flick is enough

        // Moves the finger through the given points, ten frames for each stretch, and lifts it at
        // the last one. The half second afterwards lets the knob settle before the mode is read.
        Transmission.TransmissionMode Pull(params Vector2[] way)
        {
            Touch(TouchPhase.Began, way[0]);
            for (int i = 1; i < way.Length; i++)
                for (int step = 1; step <= 10; step++) Touch(TouchPhase.Moved, Vector2.Lerp(way[i - 1], way[i], step / 10f));
            Touch(TouchPhase.Ended, way[^1]);
            Run(0.5f);
            return input.GetCurrentTransmissionMode();
        }

        void Touch(TouchPhase phase, Vector2 at)
        {
            // The points count downwards from the top, while ScreenPoint takes fractions from the
            // bottom, hence the 1 minus.
            Devices.ReportTouch(1, phase, lever.Area.ScreenPoint(new(at.X / GearSelector.Width, 1 - at.Y / GearSelector.Height)));
            GameLoop.Step(1f / 60);
        }
    }
}
