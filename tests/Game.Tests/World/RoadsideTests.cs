/*
 * Checks how speed traps, collectible finds, the room leaderboard and the room challenge pay,
 * display and survive players coming and going. Tests without other players build scene objects
 * directly, call a manager or change a setting, and then read money, events or the text on a sign.
 * Tests of the room open a PeerTown, let players enter, and run code in one player's world with Do
 * or Ask. Players add the networked component to their own world before they report to it, and Run
 * passes time between steps so that a change in one world can reach the others.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Challenge;
using Kestrava.Game.Roadside.Finds;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;
using Kestrava.Game.Tests.Navigation;
using Kestrava.Game.Tests.Saves;
using Kestrava.Game.World;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.World;

/// <summary>Traps, finds and the room's challenge.</summary>
public sealed class RoadsideTests : SaveFolder
{
    [Fact]
    public void A_speed_trap_pays_each_star_once_and_keeps_the_best_speed()
    {
        var drive = new TestDrive("coupe");
        new SceneObject("Account").Add<APIManager>();
        var trap = new SceneObject("mile").Add<SpeedTrapObject>();
        int money = CurrencyManager.Cash;
        // Paid is the total since the start, not the sum for one pass. At 160 km/h the first two
        // stars bring 300 together, and 250 km/h later adds the third for another 300.
        Assert.Equal((300, 2, true), Pass(160));
        // 120 km/h alone is worth one star, but newTier stays at the best tier reached so far, so
        // two are reported and nothing more is paid.
        Assert.Equal((300, 2, false), Pass(120));
        Assert.Equal((600, 3, true), Pass(250));
        Assert.Equal(250, UserDetails.Instance!.Data.BestSpeedTrapKph["mile"]);
        Assert.Equal((600, 3, false), Pass(250)); // a new manager, as after a restart

        (int Paid, int Stars, bool IsBest) Pass(int kph)
        {
            var manager = new SceneObject("traps").Add<SpeedTrapManager>();
            // One frame passes between adding the manager and recording. The test with the parked
            // car records without this frame and at a standstill, and there no pass is reported.
            GameLoop.Step(1f / 60);
            TrapPassResult? told = null;
            // The event is static and each call adds its own closure, so a handler from an earlier
            // pass writes only to that pass's variable.
            TrapManager.OnPassEvaluated += pass => told = pass;
            // Velocity is in metres per second, so 160 km/h becomes about 44.4.
            drive.Body.Velocity = new(0, 0, kph / 3.6f);
            manager.RecordPass(trap, drive.Car.vehicleManager);
            // Whatever the manager kept in its own fields goes with it, so the next pass cannot
            // lean on them to know the stars already paid.
            manager.Object.Destroy();
            return (CurrencyManager.Cash - money, told!.newTier, told.isNewBest);
        }
    }

    /// <summary>
    /// A star is judged by the rounded speed that the player reads, not by the exact one. In miles
    /// the target of 100 km/h reads 62; 61.6 mph is only 99.1 km/h, yet it rounds to 62 and must
    /// earn the star.
    /// </summary>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void A_displayed_speed_equal_to_the_target_on_the_sign_earns_the_star(int unit)
    {
        var drive = new TestDrive("coupe");
        new SceneObject("Account").Add<APIManager>();
        GeneralSettingsRuntime.SetSpeedUnit(unit);
        var trap = new SceneObject("mile").Add<SpeedTrapObject>();
        var manager = new SceneObject("traps").Add<SpeedTrapManager>();
        GameLoop.Step(1f / 60);
        var passes = new List<TrapPassResult>();
        TrapManager.OnPassEvaluated += passes.Add;
        foreach (var tier in trap.tiers)
            foreach (float less in (float[])[1.4f, 0.4f]) // of what the player reads
            {
                // For a target that reads 100, 1.4 less is 98.6, which reads 99 and misses; 0.4
                // less is 99.6, which reads 100 and counts.
                int asked = UnitSettingsUtility.GetDisplayedRoundedSpeed(tier.thresholdKph / 3.6f);
                // GetDisplayedSpeed(1) gives the displayed units in one metre per second, 3.6 for
                // km/h, so the division turns a reading back into a velocity.
                drive.Body.Velocity = new(0, 0, (asked - less) / UnitSettingsUtility.GetDisplayedSpeed(1));
                manager.RecordPass(trap, drive.Car.vehicleManager);
            }
        // Two passes for each of three tiers: the first falls just short and keeps the tier
        // before, the second reaches the new one.
        Assert.Equal([0, 1, 1, 2, 2, 3], passes.Select(static pass => pass.newTier));
        Assert.Equal(unit == 0 ? ["99", "100", "149", "150", "199", "200"] : ["61", "62", "92", "93", "123", "124"],
            passes.Select(static pass => pass.displayValue));
    }

    [Theory]
    [InlineData(0)]
    [InlineData(-4)] // the middle of a road with as many lanes the other way
    public void A_speed_trap_measures_all_lanes_and_its_sign_stands_beside_them(float middle)
    {
        const float edge = 4; // of the lanes that lead north
        // The trap is described by a point and no width, so the roads have to be known before the
        // zones are added.
        References.SetWorldBakeRuntimeReferences(new() { navNetwork = SmallTown.Network });
        var layout = new SceneObject("layout").Add<MapLayoutData>();
        RoadsideZones.Add(layout, new([], [], [], [], [new(new(middle, 0, 50), 0)], [], [], []), layout.Object);
        var trap = Assert.Single(layout.SpeedTraps);
        // Half the box must reach from the middle to the edge of the lanes with at most a metre to
        // spare: 4 to 5 metres for a middle at 0, 8 to 9 for a middle at -4.
        Assert.InRange(trap.Get<BoxCollider>()!.Size.X / 2, edge - middle, edge - middle + 1);
        // Canvas sizes are in canvas units, so the width is divided by UnitsPerMetre before half
        // of it is taken off. It is the edge nearest the road that must be clear of the lanes, not
        // just the centre of the sign.
        Assert.True(trap.ui!.Canvas.Transform.Position.X - trap.ui.Canvas.Size.X / trap.ui.Canvas.UnitsPerMetre / 2 > edge);
    }

    [Fact]
    public void A_trap_sign_hidden_by_an_event_still_updates_its_speed_unit()
    {
        var everyday = new SceneObject("everyday");
        // The sign is assigned in the prepare step, so that the trap already has it when the first
        // text is read below.
        var trap = new SceneObject("mile", everyday).Add<SpeedTrapObject>(static trap => trap.ui = TrapLook.AddSpeedTrap(trap.Object, 4));
        Assert.Equal("100 KPH", trap.ui!.Next.Content);
        // Switching off the parent hides the trap and its sign while the unit changes. No frame
        // runs before the text is read again, so the sign must have caught up by the time
        // SetActive(true) returns.
        everyday.SetActive(false);
        GeneralSettingsRuntime.SetSpeedUnit(1);
        everyday.SetActive(true);
        Assert.Equal("62 MPH", trap.ui.Next.Content);
    }

    [Fact]
    public void Entering_a_car_parked_in_a_speed_trap_does_not_count_as_a_pass()
    {
        var drive = new TestDrive("coupe");
        int passes = 0;
        TrapManager.OnPassEvaluated += _ => passes++;
        // The car stands still and the manager has not lived through a frame, as when a player
        // takes over a car that is already inside the zone.
        new SceneObject("traps").Add<SpeedTrapManager>().RecordPass(new SceneObject("mile").Add<SpeedTrapObject>(), drive.Car.vehicleManager);
        Assert.Equal(0, passes);
    }

    [Fact]
    public void A_set_of_collectibles_pays_for_each_find_and_once_when_complete()
    {
        StartWithAccount();
        var manager = new SceneObject("finds").Add<CollectibleManager>();
        // Three finds meet a requirement of two. The second completes the set, and the third still
        // pays its 10 but must not complete the set again: 3 × 10 cash, and 7 gems once.
        CollectibleSet set = new()
        {
            id = "cup", requiredCount = 2, pickupReward = new() { amount = 10 }, completionReward = new() { kind = RewardKind.Gem, amount = 7 },
        };
        int completed = 0, money = CurrencyManager.Cash;
        CollectibleManager.OnCompleted += (_, _) => completed++;
        var finds = Enumerable.Range(1, 3).Select(number => new SceneObject($"cup {number}").Add<CollectibleObject>(find =>
            (find.set, find.collectibleId) = (set, $"{number}"))).ToArray();
        foreach (var find in finds) Assert.True(manager.TryCollect(find));
        // A find that was already collected is refused, and the totals below show that it pays
        // nothing.
        Assert.False(manager.TryCollect(finds[0]));
        Assert.Equal((1, 30, 7), (completed, CurrencyManager.Cash - money, CurrencyManager.Gem));
    }

    [Fact]
    public void A_player_who_already_owns_the_prize_car_gets_gems_and_is_told()
    {
        StartWithAccount();
        // The prize below names only the carId coupe, and it has to be recognised as this owned
        // car although the key reads coupe~1.
        UserDetails.Instance!.OwnedCarKeys.Add("coupe~1");
        RewardGrant won = default;
        CollectibleManager.OnCompleted += (_, prize) => won = prize;
        // The required count is left at its default, with which a single find completes the set.
        var find = new SceneObject("record").Add<CollectibleObject>(static find => (find.set, find.collectibleId) =
            (new() { id = "record", completionReward = new() { kind = RewardKind.Car, car = new() { carId = "coupe", store = new() } } }, "1"));
        Assert.True(new SceneObject("finds").Add<CollectibleManager>().TryCollect(find));
        // The event carries what was really given, the gems, and not the car that the set
        // promises. That is how the player can be told of the exchange.
        Assert.Equal((RewardKind.Gem, EconomyRewardResolver.GemsForSecondCar), (won.kind, won.amount));
        Assert.Equal(won.amount, CurrencyManager.Gem);
    }

    [Fact]
    public void A_prize_car_that_could_not_be_saved_is_given_with_the_next_find()
    {
        StartWithAccount();
        var content = new GameContent();
        new SceneObject("Car models").Add<CarRegistryHolder>(holder => holder.carRegistry = content.Cars);
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var coupe));
        var manager = new SceneObject("finds").Add<CollectibleManager>();
        int completed = 0;
        CollectibleManager.OnCompleted += (_, _) => completed++;
        // With a required count of 1 the first find already completes the set, so the second one
        // only gives the prize another chance.
        CollectibleSet set = new() { id = "record", requiredCount = 1, completionReward = new() { kind = RewardKind.Car, car = coupe } };
        // A file now occupies the path of the car folder, so saving the prize car fails.
        File.WriteAllText(CarJsonHandler.GetSaveFolder(), ""); // nothing can be written there
        Find("1");
        // The find itself was accepted, but without a saved car there is neither an owned key nor
        // a completion event. Announcing it here would leave nothing to announce when the car does
        // arrive.
        Assert.Equal((0, 0), (completed, UserDetails.Instance!.OwnedCarKeys.Count));
        File.Delete(CarJsonHandler.GetSaveFolder());
        Find("2");
        Assert.Equal((1, 1), (completed, UserDetails.Instance.OwnedCarKeys.Count));

        void Find(string id) =>
            Assert.True(manager.TryCollect(new SceneObject(id).Add<CollectibleObject>(find => (find.set, find.collectibleId) = (set, id))));
    }

    // ---- in a room of three

    /// <summary>An object that comes with the scene, and whose authority passes to a player who stays.</summary>
    static void Add<T>(Action<T>? prepare = null) where T : NetworkedComponent, new()
    {
        // The key depends only on the type, so the objects made in different worlds get the same
        // SceneKey and can be matched as one.
        var made = new SceneObject(typeof(T).Name);
        made.Add<NetworkedObject>(networked => networked.SceneKey = typeof(T).Name);
        made.Add(prepare);
    }

    [Fact]
    public void The_room_leaderboard_shows_the_best_two_players_present()
    {
        using var town = new PeerTown();
        var (ann, bob, cat) = (town.Enter("ann"), town.Enter("bob"), town.Enter("cat"));
        foreach (var player in (PeerWorld[])[ann, bob, cat]) player.Do(static () => Add<RoomLeaderboard>());
        town.Run(0.5);
        ann.Do(static () => Report(200, "ann"));
        bob.Do(static () => Report(210, "bob"));
        cat.Do(static () => Report(999, "bob")); // players can only report their own results
        cat.Do(static () => Report(205, "cat"));
        town.Run(0.5);
        // The 999 was sent by Cat in Bob's name and is ignored, so Bob keeps his 210. Ann's 200 is
        // third and is not shown.
        Assert.Equal("bob 210, cat 205", ann.Ask(static () => Best()));
        // A lost player can return, unlike one who vanishes. Cat's place goes to Ann meanwhile,
        // and 205 is back after the return without a new report.
        PeerTown.Lose(cat);
        town.Run(0.5);
        Assert.Equal("bob 210, ann 200", ann.Ask(static () => Best()));
        town.Return(cat);
        town.Run(0.5);
        Assert.Equal("bob 210, cat 205", ann.Ask(static () => Best()));
        town.Vanish(bob);
        town.Run(1);
        Assert.Equal("cat 205, ann 200", cat.Ask(static () => Best()));
        // Bob comes back as a new arrival: his 210 is gone, and he has to report again.
        bob = town.Enter("bob");
        bob.Do(static () => Add<RoomLeaderboard>());
        town.Run(0.5);
        bob.Do(static () => Report(100, "bob")); // third, so the sign does not show it
        town.Run(0.5);
        town.Vanish(ann); // the peer with authority over them all
        town.Run(0.5);
        // Bob's 100 was never among the two shown, yet it must appear once Ann has gone. The peer
        // that takes over therefore needs more than the visible entries.
        Assert.Equal("cat 205, bob 100", bob.Ask(static () => Best()));
        // Dan is in the room before the others leave but adds the leaderboard after they have
        // gone, so no result of an absent player may reach him.
        var dan = town.Enter("dan");
        town.Run(0.5);
        foreach (var last in (PeerWorld[])[cat, bob]) town.Vanish(last);
        town.Run(0.5);
        dan.Do(static () => Add<RoomLeaderboard>()); // the island has loaded only now
        town.Run(0.5);
        Assert.Equal("nobody", dan.Ask(static () => Best()));
    }

    /// <summary>
    /// Reports through the leaderboard of the world whose Do is running, with the same text as user
    /// id and display name, so that Best prints the id.
    /// </summary>
    static void Report(int score, string user) => RoomLeaderboard.Instance!.ReportPersonalBest(RoomLeaderboard.GetTrapId("mile"), score, user, user);

    /// <summary>
    /// Prints both entries once a list exists, so the tests read it only when two results are
    /// expected or none at all.
    /// </summary>
    static string Best() => RoomLeaderboard.TryGetRoomLeaderboard(RoomLeaderboard.GetTrapId("mile"), out var list)
        ? $"{list.entry0.playerDisplayName} {list.entry0.score}, {list.entry1.playerDisplayName} {list.entry1.score}" : "nobody";

    [Fact]
    public void Fake_traps_do_not_displace_real_ones_from_the_leaderboard()
    {
        using var town = new PeerTown();
        var (ann, bob, eve) = (town.Enter("ann"), town.Enter("bob"), town.Enter("eve"));
        // Ann enters first, and only her world gets a map, whose one speed trap is the real one.
        ann.Do(static () =>
        {
            new SceneObject("map").Add<MapRegistry>();
            new SceneObject("layout").Add<MapLayoutData>().SpeedTraps.Add(new SceneObject("mile").Add<SpeedTrapObject>());
        });
        foreach (var player in (PeerWorld[])[ann, bob, eve]) player.Do(static () => Add<RoomLeaderboard>());
        town.Run(0.5);
        eve.Do(static () =>
        {
            // Fifty made-up trap ids are reported before the real results. If they were accepted,
            // they could use up the room for the trap that exists.
            for (ushort trap = 1; trap <= 50; trap++) RoomLeaderboard.Instance!.ReportPersonalBest(trap, 999, "eve", "eve");
        });
        town.Run(0.5);
        ann.Do(static () => Report(200, "ann"));
        bob.Do(static () => Report(210, "bob"));
        town.Run(0.5);
        Assert.Equal("bob 210, ann 200", eve.Ask(static () => Best()));
    }

    /// <summary>The peer with authority over the list can write anything into it.</summary>
    [Fact]
    public void Forged_leaderboard_entries_disappear_when_the_cheater_leaves()
    {
        using var town = new PeerTown();
        var (eve, ann, bob) = (town.Enter("eve"), town.Enter("ann"), town.Enter("bob"));
        foreach (var player in (PeerWorld[])[eve, ann, bob]) player.Do(static () => Add<RoomLeaderboard>());
        town.Run(0.5);
        ann.Do(static () => Report(200, "ann"));
        bob.Do(static () => Report(210, "bob"));
        town.Run(0.5);
        eve.Do(static () =>
        {
            // This writes to the shared list itself and so goes round ReportPersonalBest. The
            // forged entries name Ann and Bob, who stay, so removing the entries of the player who
            // left would not be enough.
            RoomLeaderboard.Instance!.RoomBests.Set(RoomLeaderboard.GetTrapId("mile"), new()
            {
                entry0 = new() { score = 9999, playerUserId = "ann", playerDisplayName = "ann" },
                entry1 = new() { score = 9998, playerUserId = "bob", playerDisplayName = "bob" },
            });
        });
        // The forged list gets time to spread before Eve leaves.
        town.Run(0.5);
        town.Vanish(eve);
        town.Run(0.5);
        // Neither player reports again, so the true 210 and 200 must be restored from what was
        // known before the forgery.
        foreach (var player in (PeerWorld[])[ann, bob]) Assert.Equal("bob 210, ann 200", player.Ask(static () => Best()));
    }

    [Fact]
    public void A_room_challenge_continues_when_the_peer_that_started_it_leaves()
    {
        using var town = new PeerTown();
        var (ann, bob, cat) = (town.Enter("ann"), town.Enter("bob", name: "Bob"), town.Enter("cat"));
        foreach (var player in (PeerWorld[])[ann, bob, cat])
            player.Do(static () => Add<RoomFlash>(static flash =>
                (flash.minPlayersToStart, flash.cooldownSeconds, flash.roundDurationSeconds) = (2, 0.2f, 4)));
        town.Run(1);
        Assert.Equal("Active 1", bob.Ask(static () => $"{RoomFlash.Instance!.State} {RoomFlash.Instance.RoundId}"));
        ann.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(50, "ann", "Ann")); // players who leave win nothing
        bob.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(30, "bob", "Cat")); // not Bob's name
        cat.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(40, "cat", "Cat"));
        town.Run(0.5);
        // Bob is away for only 0.2 seconds, and his score must outlast that.
        PeerTown.Lose(bob);
        town.Run(0.2);
        town.Return(bob);
        town.Run(0.3);
        // Bob entered second, so his score is looked up under player 2.
        Assert.True(ann.Ask(static () => RoomFlash.Instance!.Scores.ContainsKey(new(2))));
        town.Kill(ann);
        // Dan subscribes on entering, before his world has the challenge, so the event must also
        // fire for the state that he finds on arrival.
        var dan = town.Enter("dan", static () => RoomFlash.SnapshotChanged += static () => seen = $"{RoomFlash.Instance!.State} {RoomFlash.Instance.RoundId}");
        dan.Do(static () => Add<RoomFlash>());
        town.Run(0.5);
        Assert.Equal("Active 1", dan.Ask(static () => seen)); // although nothing has changed since Dan came
        cat.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(60, "cat", "Cat")); // while no peer has authority; it must not be lost
        // Any of the three may be the one that runs the challenge next, so each gets the longer
        // cooldown. It keeps the result on show for the checks below.
        foreach (var player in (PeerWorld[])[bob, cat, dan]) player.Do(static () => RoomFlash.Instance!.cooldownSeconds = 4);
        // The limit allows for the time that Ann's seat is kept after the kill, plus 3 seconds for
        // the round to finish.
        Assert.True(town.RunUntil(() => cat.Ask(static () => RoomFlash.Instance!.State == RoomFlash.FlashState.Completed), PeerTown.SeatStaysWarm + 3));
        // Ann's 50 would have been second but has left with her. Bob appears under the name he
        // entered with, not the one he submitted.
        Assert.Equal("Cat 60, Bob 30", cat.Ask(static () => $"{ScoreOf(0)}, {ScoreOf(1)}"));
        town.Run(2);
        town.Vanish(bob); // the next round must not wait for Bob
        // With the 2 seconds before, 5 have passed since the end of round 1. That is more than the
        // cooldown of 4, so round 2 is running.
        town.Run(3);
        Assert.Equal("Active 2", cat.Ask(static () => $"{RoomFlash.Instance!.State} {RoomFlash.Instance.RoundId}"));

        static string ScoreOf(int place) => RoomFlash.TryGetWinner(place, out var winner) ? $"{winner.displayName} {winner.score}" : "nobody";
    }

    [Fact]
    public void An_endless_challenge_ends_when_the_cheater_who_started_it_leaves()
    {
        using var town = new PeerTown();
        var (eve, bob, cat) = (town.Enter("eve"), town.Enter("bob"), town.Enter("cat"));
        eve.Do(static () => AddChallenge(1e30f)); // in a modified game
        foreach (var player in (PeerWorld[])[bob, cat]) player.Do(static () => AddChallenge(3));
        town.Run(1);
        // Eve entered first, so her duration counts. A float of 1e30 is too coarse to change when
        // a start time of a few seconds is added, so the end time equals the duration exactly.
        Assert.Equal(1e30f, bob.Ask(static () => RoomFlash.Instance!.EndTime));
        town.Vanish(eve);
        // Bob and Cat use rounds of 3 seconds and a cooldown of 0.2, so 4 seconds are enough for
        // round 1 to end and round 2 to begin.
        town.Run(4);
        Assert.Equal(2, bob.Ask(static () => RoomFlash.Instance!.RoundId));

        static void AddChallenge(float seconds) => Add<RoomFlash>(flash =>
            (flash.minPlayersToStart, flash.cooldownSeconds, flash.roundDurationSeconds) = (2, 0.2f, seconds));
    }

    [Fact]
    public void A_challenge_prize_is_paid_once_another_player_is_in_the_room()
    {
        using var town = new PeerTown();
        var (ann, bob) = (town.Enter("ann"), town.Enter("bob"));
        ann.Do(static () => RoomFlashHud.New(Canvas.New("road").Area));
        ann.Do(static () => CurrencyManager.OnCurrencyAdded += static (_, amount, _) => won += amount);
        foreach (var player in (PeerWorld[])[ann, bob]) player.Do(static () => AddChallenge());
        town.Run(1);
        ann.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(50, "ann", "Ann"));
        town.Run(0.5);
        town.Vanish(bob);
        // The round of 4 seconds runs out while Ann is alone. She sees it completed, but the prize
        // is held back, and with one player of the two needed no new round starts.
        town.Run(4);
        Assert.Equal("Completed False", ann.Ask(State));
        // Cat brings the room back to two players. The prize must arrive while the old result
        // still stands, and the next round begins only after that.
        town.Enter("cat").Do(static () => AddChallenge());
        town.Run(1);
        Assert.Equal("Completed True", ann.Ask(State));
        town.Run(3);
        Assert.Equal("Active True", ann.Ask(State));

        static void AddChallenge() => Add<RoomFlash>(static flash =>
            (flash.minPlayersToStart, flash.cooldownSeconds, flash.roundDurationSeconds) = (2, 0.2f, 4));
        // Shows whether anything has been paid so far, whatever the amount.
        static string State() => $"{RoomFlash.Instance!.State} {won > 0}";
    }

    [Fact]
    public void A_player_below_third_place_sees_their_own_rank_and_score()
    {
        using var town = new PeerTown();
        var (ann, bob, cat, dan, eve) = (town.Enter("ann"), town.Enter("bob"), town.Enter("cat"), town.Enter("dan"), town.Enter("eve"));
        // Automatic start is off, so that the one round with the chosen objective is the only one
        // and takes all the scores.
        foreach (var player in (PeerWorld[])[ann, bob, cat, dan, eve])
            player.Do(static () => Add<RoomFlash>(static flash => (flash.minPlayersToStart, flash.cooldownSeconds, flash.autoStart) = (2, 0.2f, false)));
        town.Run(0.5);
        ann.Do(static () => RoomFlash.Instance!.StartRound(RoomFlash.FlashObjective.Drift));
        eve.Do(static () =>
        {
            var road = Canvas.New("road").Area;
            road.Object.Add<TopHudController>();
            ranks = RoomFlashHud.New(road).rows;
        });
        town.Run(0.5);
        ann.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(900, "ann", "Ann"));
        bob.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(800, "bob", "Bob"));
        cat.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(700, "cat", "Cat"));
        dan.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(200, "dan", "Dan"));
        eve.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(100, "eve", "Eve"));
        town.Run(2);
        Assert.Equal("5 100", eve.Ask(static () => OwnRow()));
        // 300 beats Dan's 200 but not Cat's 700, which moves Eve from fifth to fourth.
        eve.Do(static () => RoomFlash.Instance!.TrySubmitLocalScore(300, "eve", "Eve"));
        town.Run(2);
        Assert.Equal("4 300", eve.Ask(static () => OwnRow()));

        static string OwnRow()
        {
            var places = new List<PlacePlate>();
            var texts = new List<Text>();
            ranks!.Object.FindInChildren(places);
            ranks.Object.FindInChildren(texts);
            // The player's own row is the last one among the children, so the last plate and the
            // last text belong to it.
            return $"{places[^1].Place} {texts[^1].Content}";
        }
    }

    [Fact]
    public void Challenge_scores_are_shown_in_their_units()
    {
        var drive = new TestDrive("coupe");
        GeneralSettingsRuntime.SetSpeedUnit(1);
        // There is no town here, so the challenge is spawned from a template, and one player is
        // enough to start it.
        RoomRunner.AddTemplate("flash", static () =>
        {
            var made = new SceneObject("flash");
            made.Add<NetworkedObject>();
            made.Add<RoomFlash>(static flash => flash.minPlayersToStart = 1);
            return made;
        });
        var flash = RoomRunner.Spawn("flash").Get<RoomFlash>()!;
        var hud = RoomFlashHud.New(Canvas.New("road").Area);
        // Speed scores are kept in km/h: 161 is 100.04 mph, shown as 100.
        Assert.Equal("100 MPH", Read(RoomFlash.FlashObjective.TopSpeed, 161));
        GeneralSettingsRuntime.SetSpeedUnit(0);
        // No new round, score or frame comes in between, so the change of unit itself must rewrite
        // the row.
        Assert.Equal("161 KPH", Shown());
        // Airtime is scored in tenths of a second, so 25 reads 2.5.
        Assert.Equal("2.5s", Read(RoomFlash.FlashObjective.Airtime, 25));
        Assert.Equal("1,234", Read(RoomFlash.FlashObjective.Drift, 1234));

        string Read(RoomFlash.FlashObjective objective, int score)
        {
            // A new round for each objective leaves no score of the previous one, in another unit,
            // on the board.
            flash.StartRound(objective);
            flash.TrySubmitLocalScore(score, "ann", "Ann");
            drive.Run(0.1f);
            return Shown();
        }

        string Shown()
        {
            var texts = new List<Text>();
            hud.rows.Object.FindInChildren(texts);
            return texts[^1].Content;
        }
    }

    /// <summary>
    /// The static lambdas given to Do, Ask and Enter cannot capture locals, so they pass values on
    /// through these fields.
    /// </summary>
    static string seen = "";
    static int won;
    static Area? ranks;
}
