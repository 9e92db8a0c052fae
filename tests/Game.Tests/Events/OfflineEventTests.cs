/*
 * Runs single-player events in one simulated world and checks what the player is told, paid and
 * shown. The constructor builds a car, the road interface and a map with two courses, a drift
 * challenge and a time trial, and then the event services that find those courses by key. A test
 * usually starts an event by its key, plays the driver by calling a checkpoint's or entrance's
 * enter method directly, steps the game loop by fixed frames and reads texts or state. Controllers
 * are reached through static instances, so the world has to be built before a test touches them
 * and is shut down after it.
 */
using System.Numerics;
using Kestrava.Engine.Content;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Adverts;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Events;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus.Phone;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Tests.Navigation;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Friends;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Events;

/// <summary>A drift challenge on a plain, with a finish that can be crossed at any time.</summary>
public sealed class OfflineEventTests : IDisposable
{
    /// <summary>
    /// Each constant is both the key that starts the event and the name of the scene object
    /// grouping its parts, and the entrance rings use the same keys.
    /// </summary>
    const string Course = "Round the tree", Trial = "Gate by gate";

    /// <summary>
    /// Field initialisers run before the constructor body, so the car and the road interface exist
    /// by the time the event services are added to that road.
    /// </summary>
    readonly VehicleManager car = new TestDrive("coupe").Car.vehicleManager;
    readonly CanvasElementsManager road = new SceneObject("road").Add<CanvasElementsManager>(static road => road.genericUI = road.Object);
    EventRaceCheckpoint finish = null!;
    /// <summary>
    /// Filled by AddTrial in ascending order, so index 0 holds gate 1 and the last index holds the
    /// finish of the trial.
    /// </summary>
    EventRaceCheckpoint[] gates = [];

    /// <summary>
    /// The order matters: the map registry and the layout with its bindings come first, the
    /// services after them, and the loop at the end can find the two managers only once the
    /// services exist.
    /// </summary>
    public OfflineEventTests()
    {
        new SceneObject("map").Add<MapRegistry>();
        Templates.Build(() =>
        {
            var layout = new SceneObject("layout").Add<MapLayoutData>();
            SceneObject everyday = new("everyday", layout.Object), events = new("events", layout.Object), group = new(Course, events);
            (layout.NormalObjectsRoot, layout.EventObjectsRoot) = (everyday.Transform, events.Transform);
            finish = new SceneObject("finish", group).Add<EventRaceCheckpoint>();
            // One second is short enough to run out within a test: 70 frames of 1/60 s are about
            // 1.17 s. A test that needs the event to stay alive has to step fewer than 60 frames
            // after the start.
            group.Add<DriftChallengeDefinition>(drift => (drift.finishCheckpoint, drift.timeLimitSeconds) = (finish, 1));
            layout.Bindings.Add(new() { EventKey = Course, Mode = EventMode.DriftChallenge, GroupRoot = group });
            layout.Bindings.Add(new() { EventKey = Trial, Mode = EventMode.TimeTrial, GroupRoot = AddTrial(events) });
        });
        Templates.Build(() => EventServices.Add(road));
        // With the start teleport off, the car stays where a test puts it, and with a countdown of
        // zero the event can be driven directly after the start call, without stepping frames
        // first.
        foreach (var mode in (EventMode[])[EventMode.DriftChallenge, EventMode.TimeTrial])
        {
            Assert.True(EventManagerBase.TryGet(mode, out var manager));
            var alone = (OfflineEventManager)manager;
            (alone.teleportPlayerToStart, alone.preRaceCountdownSeconds) = (false, 0);
        }
    }

    /// <summary>
    /// Makes four gates numbered 1 to 4 under one group. The first three become the ordered
    /// checkpoints and the fourth the finish, so a complete run passes the gates in the order 1, 2,
    /// 3, 4.
    /// </summary>
    SceneObject AddTrial(SceneObject events)
    {
        var group = new SceneObject(Trial, events);
        gates = [.. Enumerable.Range(1, 4).Select(order => new SceneObject($"gate {order}", group).Add<EventRaceCheckpoint>(gate => gate.order = order))];
        group.Add<TimeTrialDefinition>(trial => (trial.orderedCheckpoints, trial.finishCheckpoint) = (gates[..^1], gates[^1]));
        return group;
    }

    /// <summary>
    /// xUnit creates a new instance of the class for each test case, so quitting the loop here ends
    /// one case's world before the next constructor builds another.
    /// </summary>
    public void Dispose() => GameLoop.Quit();

    /// <summary>
    /// The first argument is a script, matched partly by equality and partly by fragments: "round",
    /// "owner", "away" and "line" each switch on a step. Rewording a row can therefore turn a step
    /// on or off without a compile error. The second argument is the sentence the failure screen
    /// has to contain.
    /// </summary>
    [Theory]
    [InlineData("nothing", "Time ran out before the finish.")]
    [InlineData("finishes", "Too few points.")]
    [InlineData("crosses the start of a round again", "Time ran out before the finish.")]
    [InlineData("leaves", "You left the event.")]
    [InlineData("takes another car", "You left the event.")]
    [InlineData("sends the car away", "You left the event.")]
    [InlineData("loses the car while the line is down", "You lost the connection.")]
    [InlineData("loses the car to its owner", "The car left with its owner.")]
    [InlineData("has no car", "Take the wheel first.")]
    public void A_failed_event_tells_the_player_the_reason(string does, string why)
    {
        // Drone mode and the phone are opened beforehand so that the last assertion has something
        // to prove: both must be gone when the failure message is up.
        road.OpenDroneMode();
        road.SetPhoneUI(true);
        if (does.Contains("round")) LayRound();
        // A start is refused in the one case that passes no car. That case still runs through the
        // rest of the test, because a refused start has to explain itself on the same failure
        // screen.
        Assert.Equal(does != "has no car", EventManagerBase.TryStartEventByKey(Course, new(null, does == "has no car" ? null : car, null, false)));
        // Crossing the finish at once ends the plain drift challenge with too few points. On a
        // closed round the same crossing is merely the beginning of the lap, so there the event
        // has to go on until its time runs out.
        if (does == "finishes" || does.Contains("round")) finish.OnHologramEnter(null, car);
        if (does == "leaves") EventStateController.Instance!.TryRequestExitActiveSession(EventEndReason.Cancelled);
        // The owner is set after the start and decides which sentence follows when the car goes:
        // with "bob" as owner the car left with him, with the local user as owner the player left
        // the event.
        car.VehicleOwnerUserId = does.Contains("owner") ? "bob" : RoomRunner.UserIdOf(RoomRunner.LocalPlayer);
        if (does.Contains("away") || does.Contains("owner")) car.DespawnWithOccupantCleanup();
        if (does.Contains("line")) RoomRunner.Despawn(car.NetworkedObject);
        if (does == "takes another car") TestDrive.SpawnCar("roadster", new(20, 0.1f, 0)).vehicleManager.EnableLocalDriverMode();
        // 70 frames of 1/60 s last about 1.17 s, just past the time limit of one second, so a run
        // that nothing else has ended fails by the clock.
        for (int frame = 0; frame < 70; frame++) GameLoop.Step(1 / 60f);
        var said = new List<Text>();
        OfflineEventUIController.Instance!.failureView.ToggleRoot.FindInChildren(said);
        Assert.Contains(why, said.Select(static text => text.Content));
        Assert.False(road.droneUIVisible || road.phoneUIVisible); // they would hide the message
    }

    /// <summary>
    /// No frame is stepped between the teleport and the assertions, so the session has to end
    /// inside the teleport call itself, and neither the result nor the failure view may come up.
    /// </summary>
    [Fact]
    public void Teleporting_away_ends_an_event_without_a_result_screen()
    {
        Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false)));
        TeleportManager.TeleportVehicle(car, new(100, 0.1f, 0), Quaternion.Identity);
        Assert.False(EventStateController.Instance!.HasActiveSession || EventUIController.ShowsResult);
        Assert.False(OfflineEventUIController.Instance!.failureView.IsVisible);
    }

    /// <summary>
    /// The car is checked directly after the crossing and again directly after leaving the result,
    /// without a frame in between, so both changes have to happen within those calls.
    /// </summary>
    [Fact]
    public void A_car_is_intangible_while_its_driver_reads_the_result()
    {
        CarTemplate.Register(new GameContent().Cars);
        CharacterTemplate.Register();
        var own = TestDrive.SpawnCar("coupe", new(20, 0.1f, 0)).vehicleManager;
        CharacterTemplate.Spawn(1).Sit(own);
        for (int frame = 0; frame < 5; frame++) GameLoop.Step(1 / 60f);
        Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, own, null, false)));
        finish.OnHologramEnter(null, own);
        Assert.True(own.IsIntangible);
        OfflineEventUIController.Instance!.LeaveResult();
        Assert.False(own.IsIntangible);
    }

    /// <summary>Players see both at once.</summary>
    [Theory]
    [InlineData(EventMode.TimeTrial, "4,000 <sprite=0> 1 <sprite=2>")]
    [InlineData(EventMode.OnlineSpeedRace, "1,000 <sprite=0>")]
    public void An_entrance_sign_shows_the_same_rewards_as_the_event_card(EventMode mode, string reward)
    {
        var words = new SceneObject("words").Add<HologramMergedText>(static text => text.Template = "{a}: {c}");
        // The sign of the solo trial adds up its three entries: 1000 + 1250 + 1750 = 4,000 cash
        // and 0 + 0 + 1 = 1 gem. The sign of the online race shows 1,000, the amount of its first
        // entry, and no gems.
        var plan = new EventPlan { Name = "Harbour", Mode = mode, Cash = [1000, 1250, 1750], Gems = [0, 0, 1] };
        new SceneObject("sign").Add<EntranceSign>(sign => (sign.Words, sign.Plan) = (words, plan));
        Assert.EndsWith($": {reward}", words.GeneratedText);
    }

    /// <summary>Some entrances lie two car lengths apart, and a card stays open while the car rolls out.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)] // a rematch, offered where a race has ended, which is no entrance
    public void A_new_event_card_ignores_the_enter_key_for_a_moment(bool hasReadOfRematch)
    {
        // The first card is up for 90 frames and stays for 30 more after the car has left its
        // ring. The second card then opens, and Enter comes 20 frames later, about 0.33 s, and has
        // to be ignored. After the two frames of that press and 20 more, about 0.7 s, it has to
        // work. The waiting time must therefore start anew with each card.
        EventHologram[] rings = [Ring(Course, EventMode.DriftChallenge), Ring(Trial, EventMode.TimeTrial)];
        if (hasReadOfRematch) OnlineEventUIController.Instance!.entranceView.Show();
        else rings[0].OnHologramEnter(null, car);
        Steps(90);
        if (!hasReadOfRematch) rings[0].OnHologramExit(null, car);
        Steps(30);
        rings[1].OnHologramEnter(null, car);
        Steps(20);
        Assert.False(IsRunningAfterEnter(), "The press was meant for the card before");
        Steps(20);
        Assert.True(IsRunningAfterEnter());

        // Reports the key down and then up with a frame after each, so that a second call is a
        // fresh press and not a key still held.
        static bool IsRunningAfterEnter()
        {
            foreach (bool isDown in (bool[])[true, false])
            {
                Devices.ReportKey(Key.Enter, isDown);
                Steps(1);
            }
            return EventStateController.Instance!.HasActiveSession;
        }

        static void Steps(int frames)
        {
            for (int frame = 0; frame < frames; frame++) GameLoop.Step(1 / 60f);
        }
    }

    /// <summary>
    /// Opening the chat puts the player into its input field, so the case that is not typing has to
    /// end that first. Exactly one of the two may be visible afterwards: the chat if the player is
    /// writing, otherwise the card.
    /// </summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void An_event_card_closes_the_chat_unless_the_player_is_typing(bool writes)
    {
        var (chat, card) = (ChatUIController.Build(Canvas.New("chat").Area), OfflineEventUIController.Instance!.entranceView.Object);
        chat.hideOnChatRestore.Add(card);
        chat.SetChatVisibility(true);
        if (!writes) chat.inputField.EndWriting();
        Ring(Course, EventMode.DriftChallenge).OnHologramEnter(null, car);
        Assert.Equal((writes, !writes), (ChatUIController.IsOpen, card.IsActive));
    }

    static EventHologram Ring(string key, EventMode mode) =>
        new SceneObject("ring").Add<EventHologram>(ring => (ring.EventKey, ring.Mode) = (key, mode));

    [Fact]
    public void The_event_card_is_hidden_in_drone_mode()
    {
        var card = OfflineEventUIController.Instance!.entranceView.Object;
        road.OpenDroneMode();
        Assert.False(card.IsActive);
        road.CloseDroneMode();
        Assert.True(card.IsActive);
    }

    /// <summary>
    /// The first argument lists gate numbers in the order they are passed, the second the direction
    /// along Z, and the third the expected message, empty if there must be none. The first and
    /// third rows differ in direction alone, so the warning has to depend on where the car is
    /// heading.
    /// </summary>
    [Theory]
    [InlineData("1 3", 1, "You missed a gate. Go back for it.")]
    [InlineData("1 4", 1, "You missed a gate. Go back for it.")]
    [InlineData("1 3", -1, "")] // on the way back to it
    [InlineData("1 2 1", 1, "")]
    [InlineData("4 1", 1, "")]  // a round ends where it begins
    public void A_driver_who_misses_a_gate_is_told_to_go_back(string passes, int way, string said)
    {
        InfoToast.Build(Canvas.New("toast").Area);
        Assert.True(EventManagerBase.TryStartEventByKey(Trial, new(null, car, null, false)));
        car.vehicleRigidbody.Velocity = new(0, 0, 20 * way);
        foreach (string gate in passes.Split(' ')) gates[int.Parse(gate) - 1].OnHologramEnter(null, car);
        Assert.Equal(said, InfoToast.Instance!.infoToastText.Content);
    }

    /// <summary>
    /// The round is a square from 0 to 90 m in X and Z. The first place lies 10 m outside its side
    /// at X = 90, which is tolerated, and the second lies 210 m outside, which is not.
    /// </summary>
    [Fact]
    public void A_driver_far_off_the_course_is_told_to_go_back()
    {
        InfoToast.Build(Canvas.New("toast").Area);
        LayRound();
        Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false)));
        Assert.Equal("", SaidAt(new(100, 1, 45)));
        Assert.Equal("You left the course. Go back to it.", SaidAt(new(300, 1, 45)));

        string SaidAt(Vector3 place)
        {
            car.Transform.Position = place;
            for (int frame = 0; frame < 3; frame++) GameLoop.Step(1 / 60f);
            return InfoToast.Instance!.infoToastText.Content;
        }
    }

    /// <summary>
    /// The arch is the finish's visual object. It has to be hidden at the start, which is also
    /// where the lap ends, and to appear once the car is at (90, 90), the opposite corner and 180 m
    /// into a lap of 360 m.
    /// </summary>
    [Fact]
    public void The_finish_of_a_round_appears_only_on_the_way_back_to_it()
    {
        var arch = new SceneObject("arch");
        finish.visualObjects = [arch];
        LayRound();
        Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false)));
        Assert.False(arch.IsActive);
        car.Transform.Position = new(90, 1, 90);
        GameLoop.Step(1 / 60f);
        Assert.True(arch.IsActive);
    }

    /// <summary>
    /// Lays a closed square course with sides of 90 m and hands it to the drift challenge, which
    /// sits on the parent of the finish. Call it before starting the event, as its users do, so
    /// that the event begins with the course in place.
    /// </summary>
    void LayRound()
    {
        (Vector3, Vector3)[] square =
            [(new(0, 0, 0), Vector3.UnitY), (new(0, 0, 90), Vector3.UnitY), (new(90, 0, 90), Vector3.UnitY), (new(90, 0, 0), Vector3.UnitY)];
        var line = new SceneObject("line").Add<RoadLineRenderer>(static line => line._materialTemplate = RoadLineLook.ForCourse());
        finish.Object.Parent!.Get<DriftChallengeDefinition>()!.roadLineRenderer = line.Object.Add<CourseRoadLineRenderer>(course =>
            (course._lineRenderer, course._courseAsset) = (line, RoadLineCourseAsset.FromRoad(square, isClosed: true)));
    }

    /// <summary>
    /// The reward for one star is 500 cash and 2 gems, so the doubled one is 1,000 and 4. In the
    /// second case the result screen is destroyed while the advert is running, and the player still
    /// has to be paid in full.
    /// </summary>
    [Theory]
    [InlineData("reads on")]
    [InlineData("is thrown out of the room")]
    public void Watching_a_whole_advert_doubles_the_reward(string does)
    {
        UserDetails.Instance = new();
        // Does nothing until the button is pressed. The advert screen then stores its own callback
        // here, and calling it with true later in the test plays the end of a completely watched
        // advert.
        Action<bool> end = static _ => { };
        new SceneObject("adverts").Add<AdsManager>();
        AdvertService.Screen = finished => end = finished;
        gates[0].Object.Parent!.Get<TimeTrialDefinition>()!.oneStarReward = new(500, 0, 2, 0);
        for (int frame = 0; frame < 5; frame++) GameLoop.Step(1 / 60f);

        Assert.True(EventManagerBase.TryStartEventByKey(Trial, new(null, car, null, false)));
        foreach (var gate in gates) gate.OnHologramEnter(null, car);
        var results = OfflineEventUIController.Instance!;
        var texts = new List<Text>();
        results.completionView.ToggleRoot.FindInChildren(texts);
        // The button is found through its label: the one text that begins with "X2" leads up to
        // the button around it.
        texts.Single(static text => text.Content.StartsWith("X2", StringComparison.Ordinal)).Object.FindInParents<Button>()!.Press();
        if (does != "reads on") results.Object.Destroy();
        GameLoop.Step(1 / 60f);
        end(true);
        if (does == "reads on") results.LeaveResult();
        Assert.Equal((1000, 4), (CurrencyManager.Cash, CurrencyManager.Gem));
    }

    /// <summary>
    /// An empty answer means that the list has to open without a message. In the other rows it has
    /// to stay closed and the toast must name the reason, so the comparison covers both at once.
    /// </summary>
    [Theory]
    [InlineData("drives", "")]
    [InlineData("rides along", "Take the wheel first.")]
    [InlineData("is in an event", "Leave the event first.")]
    public void The_event_list_opens_only_for_drivers_outside_an_event(string does, string answer)
    {
        InfoToast.Build(Canvas.New("toast").Area);
        road.SetCurrentVehicle(car);
        if (does == "rides along") car.DisableLocalDriverMode();
        if (does == "is in an event") EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false));
        road.AskForEvents();
        Assert.Equal((answer.Length == 0, answer), (OfflineLevelSelectController.Instance!.IsOpen, InfoToast.Instance!.infoToastText.Content));
    }

    /// <summary>Following the friend would lose the run, and in a race the stake.</summary>
    [Fact]
    public void Joining_a_friends_room_is_refused_during_an_event()
    {
        InfoToast.Build(Canvas.New("toast").Area);
        Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false)));
        FriendRooms.Join("bob", "beach", null);
        Assert.Equal("Leave the event first.", InfoToast.Instance!.infoToastText.Content);
    }

    /// <summary>
    /// The phone is open before the menu. Closing the menu after an event has started must not
    /// bring the phone back, which is why it is checked once more at the end.
    /// </summary>
    [Fact]
    public void Messages_do_not_cover_the_level_list_opened_from_a_road_sign()
    {
        road.SetPhoneUI(true);
        new SceneObject("all levels").Add<EventMenuHologram>(static sign => sign.menuType = EventMenuHologram.MenuType.DriftTrialMenu)
            .OnHologramEnter(null, car);
        var menu = OfflineLevelSelectController.Instance!;
        Assert.Equal((true, true), (menu.IsOpen, CanvasElementsManager.HasOwnHead)); // otherwise questions of others would cover its "BACK" button
        Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false)));
        menu.CloseMenu();
        Assert.Equal((false, false), (road.phoneUIVisible, CanvasElementsManager.HasOwnHead)); // the driver needs both hands
    }

    /// <summary>Changing the car would give up the run, and in a race the stake.</summary>
    [Fact]
    public void The_phone_cannot_switch_cars_during_an_event()
    {
        // The test writes a car file, so it works in a temporary folder. The user details are
        // static and would outlive the test, so the finally block clears them and removes the
        // folder even if an assertion fails.
        string folder = Directory.CreateTempSubdirectory("kestrava").FullName;
        Storage.DataFolder = folder;
        try
        {
            const string Other = "roadster~000000000001";
            UserDetails.Instance = new() { OwnedCarKeys = [Other] };
            Assert.True(CarJsonHandler.TryPatchDocument(Other, static file => file.carValues = new() { iceSystem = new() { gearRatios = [3, 2, 1] } }, true));
            InfoToast.Build(Canvas.New("toast").Area);
            new SceneObject("cars").Add<OwnedCarSwitchCoordinator>();
            var phone = Canvas.New("phone").Area;
            PhoneGarageApp.Build(phone, static () => { });
            Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false)));
            phone.Object.FindInChildren<PhoneGarageApp>()!.carCardParent.Object.FindInChildren<Button>()!.Press();
            Assert.Equal("Leave the event first.", InfoToast.Instance!.infoToastText.Content);
            Assert.True(EventStateController.Instance!.HasActiveSession);
        }
        finally
        {
            UserDetails.Instance = null;
            Folders.Remove(folder);
        }
    }

    /// <summary>
    /// The panel is asserted to be visible before the start, since otherwise the last line would
    /// also hold for a panel that had not opened.
    /// </summary>
    [Fact]
    public void The_unlocked_items_panel_closes_when_an_event_starts()
    {
        new SceneObject("zones").Add<TopHudController>();
        var unlocked = UnlockedItemHud.New(Canvas.New("news").Area);
        GameLoop.Step(1 / 60f);
        unlocked.RequestShow();
        GameLoop.Step(1 / 60f);
        Assert.True(unlocked.IsVisible);
        Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false)));
        GameLoop.Step(1 / 60f);
        Assert.False(unlocked.IsVisible);
    }

    /// <summary>
    /// Level 6 of ten has neighbours on both sides, so the list can scroll it to the middle. The
    /// horizontal centres of card and window may differ by one unit.
    /// </summary>
    [Fact]
    public void The_level_list_is_centred_on_the_chosen_level()
    {
        var view = ShowLevels();
        var cards = new List<Button>();
        view.ToggleRoot.FindInChildren(cards);
        float Middle(Area area) => area.ScreenPoint(new(0.5f)).X;
        Assert.Equal(Middle(view.ToggleRoot.FindInChildren<ScrollView>()!.Window), Middle(cards.Single(static card => card.Name == "Level 6").Area), 1f);
    }

    /// <summary>
    /// The focus is set once, and both presses go through it. After the first page change it must
    /// therefore still rest on an arrow that works, or the second press would not lead back to the
    /// time trials.
    /// </summary>
    [Fact]
    public void Pressing_the_page_arrow_twice_returns_to_the_first_page()
    {
        var menu = OfflineLevelSelectController.Instance!;
        menu.OpenTimeTrialMenu();
        Press(Key.Up); // shows the keyboard's focus
        var buttons = new List<Button>();
        menu.view.ToggleRoot.FindInChildren(buttons);
        Focus.Set(buttons.Find(static button => button.Object.Parent!.Name == "Page"));
        foreach (string page in (string[])["Drift Challenges", "Time Trials"])
        {
            Press(Key.Enter);
            var texts = new List<Text>();
            menu.view.ToggleRoot.FindInChildren(texts);
            Assert.Contains(page, texts.Select(static text => text.Content));
        }

        static void Press(Key key)
        {
            foreach (bool isDown in (bool[])[true, false])
            {
                Devices.ReportKey(key, isDown);
                for (int frame = 0; frame < 30; frame++) GameLoop.Step(1 / 60f);
            }
        }
    }

    /// <summary>
    /// The texts are collected before the money arrives, so the label already on the screen has to
    /// change. It gets 90 frames, 1.5 s, to show the new balance.
    /// </summary>
    [Fact]
    public void The_level_list_updates_the_balance_when_money_arrives()
    {
        var texts = new List<Text>();
        ShowLevels().ToggleRoot.FindInChildren(texts);
        CurrencyManager.AddCurrency(CurrencyType.Gold, 73);
        for (int frame = 0; frame < 90; frame++) GameLoop.Step(1 / 60f);
        Assert.Contains(texts, static text => text.Content == $"<sprite=1> {CurrencyManager.Gold}");
    }

    /// <summary>
    /// Opens a list of ten levels with the sixth chosen. The menu is shown from a routine after one
    /// frame, so it opens inside the game loop, and the five frames that follow let the routine run
    /// before a test reads the view.
    /// </summary>
    OfflineLevelSelectView ShowLevels()
    {
        var view = OfflineLevelSelectController.Instance!.view;
        road.StartRoutine(Open());
        for (int frame = 0; frame < 5; frame++) GameLoop.Step(1 / 60f);
        return view;

        IEnumerator<Wait> Open()
        {
            yield return Wait.NextFrame;
            var levels = Enumerable.Range(1, 10).Select(static level => new OfflineLevelSelectView.EntryData($"{level}", 0, true, default, default, default));
            view.ShowMenu(EventMode.TimeTrial, null, [.. levels], "6");
        }
    }

    /// <summary>
    /// The car is put on the line X = 0 at the given distance, turned by the given yaw, and the
    /// assist must then hold the steering fully (1) or not at all (0). The row at 115 m shows the
    /// difference: held in free driving, released in an event.
    /// </summary>
    [Theory]
    [InlineData(true, 20, 0, true)]
    [InlineData(true, 70, 0, true)]
    [InlineData(true, 115, 0, false)] // the course may go on another way than the path below the car
    [InlineData(false, 115, 0, true)]
    [InlineData(false, 125, 180, false)] // the path of oncoming cars
    [InlineData(false, 115, 60, false)] // a path that crosses the car's way
    public void Steering_assist_works_in_events_except_at_crossings(bool isEvent, float metres, float yaw, bool isHeld)
    {
        References.SetWorldBakeRuntimeReferences(new() { navNetwork = SmallTown.Network });
        References.SetCurrentVehicle(car);
        new SceneObject("way").Add<PlayerRouteNavigation>();
        if (isEvent) Assert.True(EventManagerBase.TryStartEventByKey(Course, new(null, car, null, false)));
        // 30 frames here and 5 further down make about 0.58 s, which stays below the time limit of
        // one second. The event is still running when the assist is read.
        for (int frame = 0; frame < 30; frame++) GameLoop.Step(1 / 60f);
        Assert.Equal(isEvent, EventStateController.Instance!.HasActiveSession);
        var turn = Maths.Euler(0, yaw, 0);
        car.vehicleRigidbody.Transform.SetPose(new(0, car.Transform.Position.Y, metres), turn);
        // The velocity is turned with the car, so it rolls forwards at 10 m/s whatever its yaw. At
        // 180 degrees it drives towards smaller Z, against the direction of the other rows.
        car.vehicleRigidbody.Velocity = Vector3.Transform(10 * Vector3.UnitZ, turn);
        for (int frame = 0; frame < 5; frame++) GameLoop.Step(1 / 60f);
        var hands = car.carManager!.roadFlowSteeringAssist;
        Assert.Equal(isHeld ? 1 : 0, hands.Authority);
    }
}
