/*
 * Plays online races between three simulated games, Ann, Bob and Cid, joined by a network that can
 * delay, drop or cut their messages. Meet brings the three onto a plain, OpenLobby and StartRace
 * take them through lobby and countdown, pressing the gas drives a car to the finish, and
 * Everybody waits until the listed peers agree on something. The static members have a value of
 * their own in each peer's world, so they are read and written through a peer's Do and Ask. Tests
 * then cut, kill or return peers and compare places, messages and money.
 */
using System.Numerics;
using System.Text.Json.Nodes;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Events;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World.Teleports;
using Kestrava.Realtime;
using Kestrava.Tests;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Tests.Events;

/// <summary>Ann opens a race with a pot, Bob and Cid join, over a connection with delay, jitter and loss. Whoever leaves, the money must add up.</summary>
public sealed class RaceTests : IDisposable
{
    /// <summary>
    /// What each driver has at the beginning and what a race for a pot costs to enter. Three
    /// drivers make a pot of 15,000 and are left with 15,000 each.
    /// </summary>
    const int Wallet = 20_000, Fee = 5_000;

    readonly PeerTown town = new(RoadQuality.Everyday);
    /// <summary>
    /// Holds Ann, Bob and Cid in this order until a test removes someone. OpenLobby takes the first
    /// as host and the others as guests, and Everybody asks those in the list, so removing a peer
    /// exempts it from both. Indices shift then: once Ann is removed, index 0 is Bob.
    /// </summary>
    readonly List<PeerWorld> peers = [];

    public void Dispose() => town.Dispose();

    // ---- in each peer's own world
    static EventMode kind;
    /// <summary>
    /// Zero until the local player has a final outcome. The handler added in Prepare writes it, and
    /// it keeps its value after the session is gone, so tests can still read it on the result
    /// screen.
    /// </summary>
    static int place; // in the result

    /// <summary>
    /// Picks the manager for this peer's current kind of race, so changing that field switches what
    /// Races and Binding refer to. It is null where no manager of that kind exists.
    /// </summary>
    static OnlineRaceEventManager Races => OnlineRaceEventManager.TryResolveManager(kind, out var manager) ? manager : null!;
    /// <summary>
    /// Takes the first entrance of the mode. A mode may have more than one, such as the second
    /// speed race, and that one has to be addressed by its event key.
    /// </summary>
    static EventSceneRegistry.Binding Binding => EventSceneRegistry.Bindings.First(static binding => binding.Mode == kind);
    static OnlineEventUIController Screens => OnlineEventUIController.Instance!;
    /// <summary>
    /// Guards the properties below. Outside a spawned session they fall back to neutral values
    /// (Aborted, 0, 0 and an empty slot), so a test can poll them while a lobby is still opening or
    /// already gone.
    /// </summary>
    static bool IsIn => Races.Session != null && Races.Session.HasSpawned;
    static RaceSessionState State => IsIn ? Races.Session!.SessionState : RaceSessionState.Aborted;
    static int Pot => IsIn ? Races.Session!.bettingState.TotalPot : 0;
    static int Drivers => IsIn ? Races.Session!.ParticipantCount : 0;
    /// <summary>
    /// An empty slot reads as not occupied, not ready and not finished, so a driver who is in no
    /// race can be asked without a check for null.
    /// </summary>
    static RaceParticipantSlot Own => IsIn && Races.Session!.TryGetParticipant(RoomRunner.LocalPlayer, out var driver) ? driver : default;
    /// <summary>
    /// A method and not a property, so that it can be handed to Ask by name.
    /// </summary>
    static bool HasFinished() => Own.HasFinished;

    static bool ReadsThatTimeRanOut() => Reads("Time ran out before the finish.");

    /// <summary>
    /// Looks for a text that equals the whole sentence anywhere on the result screen. A sentence
    /// that is part of a longer text does not count.
    /// </summary>
    static bool Reads(string sentence)
    {
        var said = new List<Text>();
        Screens.resultView.ToggleRoot.FindInChildren(said);
        return said.Any(text => text.Content == sentence);
    }

    // ---- a plain with a start, a finish and all race managers

    static void Prepare()
    {
        // Runs in each peer's world as it enters the town, before any car exists. Models and
        // templates are registered first, because the arrival spawns characters and cars from
        // them.
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models);
        CharacterTemplate.Register();
        // The box is 10 m high with its centre 5 m down, so its upper face lies at height 0. It
        // reaches 2,000 m to each side, which leaves room for the tests that move a car to 1,900
        // m.
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(4000, 10, 4000), new(0, -5, 0)));
        Raceway.Open(Fee);
        // Subscribes to each race as it is created and not to one session, so that a rematch or a
        // second lobby reports its place as well.
        RaceSessionTracker.Instance!.SessionCreated += static race => race.Changed += () =>
        {
            if (race.TryGetFinalOutcome(RoomRunner.LocalPlayer, out var outcome)) place = outcome.Placement;
        };
        (CurrencyManager.Cash, place) = (Wallet, 0);
    }

    /// <summary>
    /// Gives the local player a character and an own car 40 m before the origin. The car is spawned
    /// with its owner already set, and the character comes before it because it takes the seat in
    /// the last step.
    /// </summary>
    static void Arrive(float x)
    {
        CharacterTemplate.Spawn(1);
        var car = RoomRunner.Spawn(CarTemplate.NameOf("coupe"), car =>
        {
            car.Get<VehicleManager>()!.VehicleOwnerUserId = RoomRunner.UserIdOf(RoomRunner.LocalPlayer);
            car.Transform.Position = new(x, 0.05f, -40);
        }, RoomRunner.LocalPlayer).Get<VehicleManager>()!;
        car.carManager.carValuesManager.InitializeCar();
        CharacterManager.LocalInstance!.Sit(car);
    }

    /// <summary>
    /// The order of the names also settles the player numbers that tests use later: 1 is Ann, 2 is
    /// Bob and 3 is Cid. The mode travels as its name and is parsed inside each world.
    /// </summary>
    void Meet(string race)
    {
        foreach (string name in (string[])["ann", "bob", "cid"])
        {
            var peer = town.Enter(name, Prepare);
            peer.Do(static race => kind = Enum.Parse<EventMode>(race), race);
            peers.Add(peer);
        }
        town.Run(0.5);
        // The cars come after the peers have had half a second together, and stand 6 m apart at X
        // = 0, 6 and 12.
        for (int i = 0; i < peers.Count; i++) peers[i].Do(Arrive, i * 6f);
        town.Run(0.5);
    }

    /// <summary>Ann has opened a lobby, and Bob listens for her invitations.</summary>
    (PeerWorld Ann, PeerWorld Bob) MeetAtLobby()
    {
        // Bob's notification panel is built before the lobby opens, so that it is there for the
        // first invitation. Ann is alone in the lobby afterwards, and Cid stays out of it.
        Meet(Speed);
        peers[1].Do(HearOfInvitations);
        peers[0].Do(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default));
        town.Run(0.5);
        return (peers[0], peers[1]);
    }

    /// <summary>
    /// Runs the town until the condition holds in each listed peer at the same moment, or fails
    /// after the given seconds. The failure text is put together after the wait, even if it
    /// succeeded, so Sight has to work in the world of each listed peer. With zero seconds the
    /// condition has to be true already.
    /// </summary>
    void Everybody(string what, Func<bool> isSo, double seconds = 12) =>
        Assert.True(town.RunUntil(() => peers.All(peer => peer.Ask(isSo)), seconds), $"{what}: {string.Join(", ", peers.Select(peer => peer.Ask(Sight)))}");

    /// <summary>
    /// Describes one peer's view for a failed wait. The car may be gone by then, in which case the
    /// position reads as zero, but the local character has to exist.
    /// </summary>
    static string Sight()
    {
        var car = CharacterManager.LocalInstance!.currentVehicle;
        var place = car != null ? car.Transform.Position : default;
        return $"{State} with {CurrencyManager.Cash}, {Drivers} drivers, pot {Pot}, car at {place}, "
            + $"used {VehicleManager.UsedInstance != null}, gas {InputManager.GasInput}";
    }

    /// <summary>
    /// The moment at which Ann, the host, leaves the race.
    /// </summary>
    public enum When { Never, InTheLobby, DuringTheCountdown, InTheRace, OnTheFinishLine }

    /// <summary>With the button; disconnected; or killed, which the room has not noticed yet.</summary>
    public enum How { Politely, CutOff, Killed }

    /// <summary>
    /// Names and not enum values, because they serve as test data, are parsed back into the mode in
    /// each world and are also the event keys of these races.
    /// </summary>
    const string Speed = nameof(EventMode.OnlineSpeedRace), Drag = nameof(EventMode.OnlineDragRace), Drift = nameof(EventMode.OnlineDriftRace);

    [Theory]
    [InlineData(Speed, When.Never, How.Politely)]
    [InlineData(Drag, When.InTheLobby, How.CutOff)]
    [InlineData(Speed, When.DuringTheCountdown, How.CutOff)]
    [InlineData(Drag, When.InTheRace, How.Killed)]
    [InlineData(Speed, When.InTheRace, How.Politely)]
    [InlineData(Speed, When.OnTheFinishLine, How.CutOff)]
    [InlineData(Drift, When.Never, How.Politely)]
    [InlineData(Drift, When.InTheRace, How.Killed)]
    [InlineData(Drift, When.OnTheFinishLine, How.Politely)]
    public void A_race_continues_without_its_host_and_pays_out_the_exact_pot(string race, When leaves, How how)
    {
        // Ann opens the race and leaves at the given moment in the given manner. Bob drives first,
        // so he wins by time. In a drift race Cid arrives later but with 400 points, and points
        // decide.
        Meet(race);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        OpenLobby();
        // Starting the same event again while already in its lobby has to succeed and leave the
        // lobby as it is. The wait for three drivers below would fail if it had been closed.
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), "Pressed twice, the lobby is gone");
        Everybody("Three in the lobby", static () => Drivers == 3 && Pot == 3 * Fee && Screens.lobbyView.IsVisible);
        bob.Do(static () => Races.RaiseBet());
        // Bob's raise adds 1,000 from his own wallet, so the pot is 3 × 5,000 + 1,000 = 16,000.
        Everybody("The pot is higher", static () => Pot == 3 * Fee + 1000);

        int pot = 3 * Fee + 1000;
        // Whoever leaves before the start takes the entry fee along, so the pot falls to 11,000.
        // From the start on, the fee stays in the pot and goes to the winner.
        if (leaves == When.InTheLobby)
        {
            Leave(ann, how);
            pot -= Fee;
        }
        Everybody("The race is on", static () => State == RaceSessionState.Active);
        cid.Do(static () => Races.RaiseBet()); // too late, and it costs nothing
        if (leaves == When.DuringTheCountdown) Leave(ann, how);
        Everybody("Go", static () => !Races.HasCountdown);
        if (leaves == When.InTheRace) Leave(ann, how);
        bob.Do(static () => InputManager.GasInput = 1);
        if (leaves == When.OnTheFinishLine)
        {
            // In the drift rows, too, it is Bob's own finish that is awaited here, so that Ann
            // leaves at a moment when there is one result but no final order.
            Assert.True(town.RunUntil(() => bob.Ask(HasFinished), 10), "Nobody finishes");
            Leave(ann, how);
        }
        // Bob gets a lead of 1.5 s before the others press the gas, so the order at the finish
        // does not depend on chance.
        town.Run(1.5);
        if (race == Drift) cid.Do(static () => Races.Session!.RequestSetFinishScore(30, 400)); // late, but with points
        // Bob is driving already, and in a drift race Cid has just reported a finish without
        // driving. Ann is left out by herself if she was cut off or killed, as she is then no
        // longer in the list.
        foreach (var other in peers.Where(peer => peer != bob && (peer != cid || race != Drift))) other.Do(static () => InputManager.GasInput = 1);

        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        // The expected order, best first. Ann appears in it if she stayed to the end. If she left
        // politely she is still in the list of peers, so her money is checked below although she
        // has no place.
        PeerWorld[] result = [.. (race == Drift ? (PeerWorld[])[cid, bob, ann] : [bob, ann, cid]).Where(driver => driver != ann || leaves == When.Never)];
        Assert.Equal(Enumerable.Range(1, result.Length), result.Select(driver => driver.Ask(static () => place)));
        Dictionary<PeerWorld, int> paid = new() { [ann] = Fee, [bob] = Fee + 1000, [cid] = Fee };
        // In a speed race that nobody leaves, Bob ends with 20,000 − 6,000 + 16,000 = 30,000, and
        // Ann and Cid with 15,000 each. The sum of 60,000 is what the three brought along, so no
        // money appears or vanishes.
        foreach (var peer in peers) Assert.Equal(Wallet - paid[peer] + (peer == result[0] ? pot : 0), peer.Ask(static () => CurrencyManager.Cash));
        if (race == Drift) Assert.All(result, static driver => Assert.True(driver.Ask(Reads, $"{400:N0} points"))); // the reason for the result
    }

    /// <summary>
    /// Returns when the countdown is over for each listed peer, which means that their cars are
    /// free to drive.
    /// </summary>
    void StartRace(bool forPot = true)
    {
        OpenLobby(forPot);
        Everybody("Go", static () => State == RaceSessionState.Active && !Races.HasCountdown);
    }

    /// <summary>
    /// The prize mode is set before the start call, because it belongs to the lobby that the call
    /// opens. Each guest first waits until its own world shows the lobby as open, as the news takes
    /// time to arrive, and then joins.
    /// </summary>
    void OpenLobby(bool forPot = true)
    {
        Assert.True(peers[0].Ask(static (bool forPot) =>
        {
            Races.SetPendingPrizeMode(forPot);
            return EventManagerBase.TryStartEventByKey(Binding.EventKey, default);
        }, forPot));
        foreach (var guest in peers.Skip(1))
        {
            Assert.True(town.RunUntil(() => guest.Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "A guest sees no lobby");
            Assert.True(guest.Ask(static () => Races.TryJoinLobby(Binding)));
        }
    }

    /// <summary>
    /// Opens an account with an empty book in the peer's world, in which reports to the server are
    /// noted. The account has the same name in each peer, so the interesting name is the one inside
    /// the report.
    /// </summary>
    static void OpenBooks() => UserDetails.Instance = new() { Account = { UserId = "me" }, Books = { ["me"] = new() } };
    /// <summary>
    /// The body of this peer's report on the end of a race, or an empty string while there is none.
    /// Tests parse it as JSON and read the reported winner from "user_id".
    /// </summary>
    static string Word() => UserDetails.Instance!.Books["me"].Wishes.Find(static wish => wish.Path.EndsWith("/end", StringComparison.Ordinal))?.Body ?? "";

    /// <summary>The server asks all drivers, and some are still on their way.</summary>
    [Theory]
    [InlineData(1, "bob")]
    [InlineData(0, "")] // the host claims to have won, far from the finish
    [InlineData(0, "ann", true)] // the winner's connection was broken until just now, so the others still see the car there
    public void Racers_report_the_real_winner_and_reject_a_false_claim_by_the_host(int winner, string named, bool isBack = false)
    {
        // The second argument is the name that the two other drivers have to report. Bob's honest
        // win gives his name. Ann's claim from far away gives an empty name. Ann's finish directly
        // after her return gives her name, although the others last saw her far off.
        Meet(Speed);
        foreach (var peer in peers) peer.Do(OpenBooks);
        StartRace();
        if (winner == 1) peers[1].Do(static () => InputManager.GasInput = 1);
        else
        {
            peers[0].Do(static () => VehicleManager.UsedInstance!.vehicleRigidbody.Position = new(0, 1, -1900));
            // The half second lets the others learn that Ann's car stands almost 2 km away, which
            // is what they hold against her claim.
            town.Run(0.5);
            // Ann's car returns and reports its finish within one step, so the report is sent
            // before the others have seen the car move back.
            if (isBack) peers[0].Do(static () =>
            {
                VehicleManager.UsedInstance!.vehicleRigidbody.Position = new(0, 1, 0);
                Races.Session!.RequestSetFinishTime(0.5f);
            });
            else peers[0].Do(static () => Races.Session!.SetFinalOutcome(RoomRunner.LocalPlayer, 1));
        }
        Assert.True(town.RunUntil(() => peers.All(peer => peer.Ask(Word).Length > 0), 10), "Somebody says nothing");
        // The winner, or whoever claims to be, is left out: what counts is that the two others
        // agree.
        Assert.Equal([named, named], peers.Where((_, i) => i != winner).Select(static peer => JsonNode.Parse(peer.Ask(Word))!["user_id"]!.GetValue<string>()));
    }

    /// <summary>The winner's game dies behind the finish, before anybody has a place.</summary>
    [Theory]
    [InlineData(Speed)]
    [InlineData(Drift)]
    public void A_winner_who_left_after_finishing_still_wins(string race)
    {
        // Waits until each peer knows of one result, lets a tenth of a second pass and then cuts
        // Bob off. The two who remain have to come second and third, which shows that his place
        // stays taken, and both have to report him as the winner.
        Meet(race);
        foreach (var peer in peers) peer.Do(OpenBooks);
        StartRace();
        var bob = peers[1];
        bob.Do(static () => InputManager.GasInput = 1);
        Everybody("One has finished", static () => Races.Session!.FinalResultCount == 1);
        town.Run(0.1);
        Leave(bob, How.CutOff);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.Equal([2, 3], peers.Select(static driver => driver.Ask(static () => place)).Order());
        Assert.All(peers, static driver => Assert.Equal("bob", JsonNode.Parse(driver.Ask(Word))!["user_id"]!.GetValue<string>()));
    }

    /// <summary>The winner goes to the menu behind the finish, and another driver before it. Then the last one gives up, or leaves as well.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_only_finisher_wins_even_after_all_racers_have_left(bool leavesRoom)
    {
        // Ann finishes and is cut off, and Bob leaves without finishing and has nothing to report.
        // Cid is then the last one who can name the winner, and has to do so whether he gives up
        // or leaves the room.
        Meet(Drift);
        foreach (var peer in peers) peer.Do(OpenBooks);
        StartRace();
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        ann.Do(static () => InputManager.GasInput = 1);
        Everybody("One has finished", static () => Races.Session!.FinalResultCount == 1);
        town.Run(1);
        Leave(ann, How.CutOff);
        town.Run(1);
        bob.Do(static () => RoomRunner.Leave());
        town.Run(1);
        if (leavesRoom) cid.Do(static () => RoomRunner.Leave());
        else cid.Do(static () => Races.RequestExit());
        town.Run(0.1);
        Assert.Equal(("", "ann"), (bob.Ask(Word), JsonNode.Parse(cid.Ask(Word))!["user_id"]!.GetValue<string>()));
    }

    /// <summary>The room only notices the lost connection when the host is back, so nobody has taken the race over.</summary>
    [Fact]
    public void A_reconnecting_host_does_not_end_the_race_for_the_others()
    {
        // The host is cut off and returns before the town runs on, so there is no moment in which
        // the room could hand the race to someone else. All three have to be placed; who comes
        // first does not matter, hence the sorted comparison.
        Meet(Speed);
        StartRace();
        PeerTown.Lose(peers[0]);
        town.Return(peers[0]);
        town.Run(1);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.Equal([1, 2, 3], peers.Select(static driver => driver.Ask(static () => place)).Order());
    }

    /// <param name="absent">who is missing when the others meet again: the host, or a guest</param>
    [Theory]
    [InlineData(0, true)]
    [InlineData(0, false)]
    [InlineData(2, true)]
    public void A_race_continues_after_the_room_server_restarts(int absent, bool returns)
    {
        // The server restarts and the others return at once, while one driver stays away for
        // another six seconds or for good. The places have to run from 1 to the number of drivers
        // present: three if the late one came back, otherwise two.
        Meet(Speed);
        StartRace();
        town.Restart();
        town.Run(1);
        var late = peers[absent];
        // Removed before the others return, so that the loops below and the final wait leave this
        // driver out until it has come back.
        peers.Remove(late);
        foreach (var driver in peers) town.Return(driver);
        town.Run(6);
        if (returns)
        {
            peers.Add(late);
            town.Return(late);
        }
        town.Run(4);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.Equal(Enumerable.Range(1, peers.Count), peers.Select(static driver => driver.Ask(static () => place)).Order());
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_disconnected_racer_is_told_why_and_gets_the_last_prize_if_they_finished(bool finishes)
    {
        // Bob loses the connection for good during a race with fixed prizes of 900, nothing and
        // 300. If he finishes on his own, nobody can tell his place, so he gets the last prize,
        // 300. If he does not finish, he gets nothing.
        Meet(Speed);
        var bob = peers[1];
        bob.Do(static () => Binding.GroupRoot!.Get<OnlineRaceDefinition>()!.placementRewards = [new(900, 0, 0, 0), default, new(300, 0, 0, 0)]);
        StartRace(forPot: false);
        PeerTown.Lose(bob);
        if (finishes) bob.Do(static () => InputManager.GasInput = 1);
        // The exit button goes away when the local driver has finished, which makes it a sign that
        // works without a connection. A finisher has 10 s to get there; in the other case it has
        // to be still available after one second.
        Assert.Equal(finishes, town.RunUntil(() => bob.Ask(static () => !OnlineRaceEventManager.IsLocalExitButtonAvailable), finishes ? 10 : 1));
        town.Return(bob);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.resultView.IsVisible)));
        Assert.True(bob.Ask(Reads, "You lost the connection before the places were known."));
        Assert.Equal(Wallet + (finishes ? 300 : 0), bob.Ask(static () => CurrencyManager.Cash));
    }

    /// <summary>The connection breaks just behind the finish, while the others are still driving; or before it, until the time is up.</summary>
    [Theory]
    [InlineData(true, 1, 900)]
    [InlineData(false, 3, 300)]
    public void A_finisher_gets_the_prize_despite_a_broken_connection_at_the_end_of_the_race(bool isFirst, int reached, int prize)
    {
        // In the first row Bob alone drives and finishes before his connection breaks, so he is
        // first and gets 900. In the second Ann and Cid drive first, and Bob is cut off before the
        // finish until the time is up. He still crosses the line in his own game, so he gets the
        // third prize of 300 and must not read that his time ran out.
        Meet(Speed);
        foreach (var peer in peers)
            peer.Do(static () =>
            {
                ((OnlineSpeedRaceEventManager)Races).leastSecondsForTheLast = 5;
                Binding.GroupRoot!.Get<OnlineRaceDefinition>()!.placementRewards = [new(900, 0, 0, 0), default, new(300, 0, 0, 0)];
            });
        StartRace(forPot: false);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        foreach (var driver in isFirst ? (PeerWorld[])[bob] : [ann, cid]) driver.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => ann.Ask(static () => Races.Session == null || Races.Session.FinalResultCount > 0), 10), "Nobody finishes");
        // 13 s outlast the 5 s that the last drivers are given here, so Bob's news reaches the
        // others when the race may already be decided.
        PeerTown.Interrupt(bob, 13);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.Equal((reached, Wallet + prize, false), bob.Ask(static () => (place, CurrencyManager.Cash, ReadsThatTimeRanOut())));
    }

    [Fact]
    public void A_lobby_with_a_different_fee_than_the_entrance_cannot_be_joined()
    {
        // The host changes the terms of the lobby after opening it. The new fee is 20,000, exactly
        // what Bob owns, so he could pay it, and the refusal has to come from the difference to
        // the entrance and not from a lack of money.
        Meet(Speed);
        peers[0].Do(static () =>
        {
            Races.SetPendingPrizeMode(true);
            EventManagerBase.TryStartEventByKey(Binding.EventKey, default);
            Races.Session!.ConfigureBetting("dear", Wallet, 1000);
        });
        Assert.True(town.RunUntil(() => peers[1].Ask(static () => Races.EvaluateEntranceState(Binding).UsesPotPrizeMode)), "No lobby");
        Assert.False(peers[1].Ask(static () => Races.TryJoinLobby(Binding)));
        Assert.Equal(Wallet, peers[1].Ask(static () => CurrencyManager.Cash));
    }

    [Fact]
    public void A_host_cannot_flood_a_player_with_invitations()
    {
        // An invitation is set and withdrawn twenty times, once in half a second, so the whole
        // takes 10 s. It does not run out by itself, as its expiry is the largest tick. The panel
        // may be visible in one to five of the twenty rounds.
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        bob.Do(static () => NotificationPanel.Build(Canvas.New("notices").Area));
        ann.Do(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default));
        int asked = 0;
        for (int time = 0; time < 20; time++)
        {
            ann.Do(static () => Races.Session!.PendingInvites.Set(new(2), new() { Expiry = int.MaxValue }));
            town.Run(0.25);
            if (bob.Ask(static () => IsInvited)) asked++;
            ann.Do(static () => Races.Session!.PendingInvites.Remove(new(2)));
            town.Run(0.25);
        }
        Assert.InRange(asked, 1, 5);
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_accepts_every_invitation_keeps_receiving_new_ones(bool joinsAtRing)
    {
        // The counterpart to the limit on invitations: a player who takes part each time must not
        // be mistaken for one who is pestered. Seven rounds are more than the five invitations
        // tolerated from a host whose invitations go unanswered.
        var (ann, bob) = MeetAtLobby();
        for (int times = 0; times < 7; times++)
        {
            ann.Do(static () => Races.Session!.PendingInvites.Set(new(2), new() { Expiry = int.MaxValue }));
            Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited), 2), $"No invitation after {times} races");
            // An invited player may also drive into the entrance and join there. That has to count
            // as an acceptance just like the button on the panel.
            if (joinsAtRing) Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)));
            else bob.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
            Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.lobbyView.IsVisible), 5), "No lobby");
            // The next round begins after Bob is out of the lobby again, or the next invitation
            // would reach a player who is still busy.
            bob.Do(static () => Races.RequestExit());
            Assert.True(town.RunUntil(() => bob.Ask(static () => !Races.IsBusy), 5), "Bob cannot leave");
        }
    }

    /// <summary>Each game measures its own driver's time. The only gate of this course is its finish.</summary>
    [Fact]
    public void An_impossibly_early_finish_time_is_rejected()
    {
        // Bob reports a finish after a thousandth of a second. A second later, which is ample time
        // for the message to arrive, the host must still not count him as finished.
        Meet(Speed);
        StartRace();
        peers[1].Do(static () => Races.Session!.RequestSetFinishTime(0.001f));
        town.Run(1);
        Assert.False(peers[0].Ask(static () => Races.Session!.HasFinished(new(2))));
    }

    /// <summary>A cheater with a modified game stands at the finish when the race starts, 60 m from the others.</summary>
    [Fact]
    public void A_cheater_who_finishes_instantly_still_leaves_the_others_time_to_finish()
    {
        // The guaranteed time for the last drivers is set to zero, so that what remains is the
        // time derived from the race itself. Bob claims to have finished after 0.5 s, and the end
        // still has to lie 3 to 4 s after the start.
        Meet(Speed);
        foreach (var peer in peers) peer.Do(static () => ((OnlineSpeedRaceEventManager)Races).leastSecondsForTheLast = 0);
        StartRace();
        peers[1].Do(static () => Races.Session!.RequestSetFinishTime(0.5f));
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => Races.Session!.HasFinished(new(2)))), "The others ignore the cheater's finish");
        // Start and end are ticks, so their difference is multiplied by the length of a tick to
        // give seconds.
        Assert.InRange(peers[0].Ask(static () => (Races.Session!.RaceEndTick - Races.Session.RaceStartTick) * RoomRunner.TickLength), 3, 4);
    }

    /// <summary>A host with a modified game claims that eight drivers have finished, and leaves.</summary>
    [Theory]
    [InlineData(nameof(RaceSessionInstance.FinalResultCount))]
    [InlineData(nameof(RaceSessionInstance.FinalOutcomeCount))]
    public void A_race_with_a_false_finisher_count_from_the_host_still_ends(string count)
    {
        // Ann's world overwrites one of the two counters with the largest number of drivers and
        // she disappears. Whoever takes the race over inherits the false number and must still
        // bring the race to an end and free the course.
        Meet(Speed);
        StartRace();
        var ann = peers[0];
        // The property is set by reflection under the name from the test data, so one lambda
        // serves both rows.
        ann.Do(static count => typeof(RaceSessionInstance).GetProperty(count)!.SetValue(Races.Session, MaxDrivers), count);
        town.Run(0.5);
        Leave(ann, How.CutOff);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null, 25);
        Everybody("The course is free", static () => !RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _));
    }

    /// <summary>A player with a modified game creates a race out of nothing.</summary>
    [Fact]
    public void A_forged_race_does_not_replace_an_existing_lobby()
    {
        // Cid spawns a session object with the same mode and course as Ann's lobby, without going
        // through the list of races. Bob then joins, and Ann has to see two drivers, which proves
        // that he came into her lobby and not into the forged one.
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        ann.Do(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "No lobby");
        cid.Do(static () => RoomRunner.Spawn(RaceSessionInstance.Template, static race => race.Get<RaceSessionInstance>()!.Configure(kind, Binding.TrackKey)));
        town.Run(0.5);
        Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)), "Bob finds no lobby");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Drivers) == 2), "Bob is in another lobby");
    }

    /// <summary>A host with a modified game never says who has won, or that the race starts.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Racers_are_released_and_refunded_when_the_host_never_starts_or_ends_the_race(bool starts)
    {
        // Ann's session component is switched off right after the start, so nothing more comes
        // from the host. In the second row the start is also moved to a tick about a billion
        // ahead, so the countdown would not end. The guests have to be released within 60 s and
        // get their fee back.
        Meet(Speed);
        foreach (var peer in peers)
            peer.Do(static () => ((OnlineSpeedRaceEventManager)Races).leastSecondsForTheLast = 2);
        OpenLobby();
        Everybody("The race is on", static () => State == RaceSessionState.Active);
        peers[0].Do(static starts =>
        {
            Races.Session!.IsEnabled = false;
            if (!starts) typeof(RaceSessionInstance).GetProperty(nameof(RaceSessionInstance.RaceStartTick))!.SetValue(Races.Session, int.MaxValue / 2);
        }, starts);
        // Ann is taken out of the list, as her own world does not have to end the race.
        peers.RemoveAt(0);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 60);
        Assert.All(peers, static driver => Assert.Equal(Wallet, driver.Ask(static () => CurrencyManager.Cash)));
        Assert.All(peers, static driver => Assert.True(driver.Ask(static () =>
        {
            RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out var race);
            // The abandoned race is still listed at the first lookup, which the test needs to
            // shorten its life to one second. The second lookup then has to miss it, so that a new
            // race can be opened on the course.
            race.forgottenAfterSeconds = 1;
            return !RaceSessionTracker.Instance.TryGetSession(kind, Binding.TrackKey, out _);
        }), "The course is never free again"));
    }

    /// <summary>The last driver stands still, and the others do not wait.</summary>
    [Fact]
    public void Cars_that_finished_are_solid_again_in_the_next_race()
    {
        // Cid stays in the race but is removed from the list, so nobody waits for him and his car
        // remains on the grid. Ann and Bob finish, which turns their cars into ghosts, and then
        // start a drag race in which they have to become solid again.
        Meet(Speed);
        StartRace();
        peers.RemoveAt(2);
        foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
        Everybody("Both are home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        foreach (var peer in peers)
            peer.Do(static race =>
            {
                InputManager.GasInput = 0;
                kind = Enum.Parse<EventMode>(race);
            }, Drag);
        town.Run(6); // after this, only the finish can make ghosts of them
        Everybody("Others drive through them", static () => VehicleManager.UsedInstance!.IsIntangible);
        // Opened by the two in the list, for the drag race that their worlds have just been
        // switched to. Cid is not asked to join.
        OpenLobby();
        Everybody("The next race", static () => State == RaceSessionState.Active && !Races.HasCountdown);
        Everybody("Nobody is a ghost", static () => State == RaceSessionState.Active && !VehicleManager.UsedInstance!.IsIntangible, 8);
    }

    public enum Bar { ByDriving, OnFoot, ByParking }

    /// <summary>Cid takes no part, and blocks the way to the finish on foot, or with a car that may be empty.</summary>
    [Theory]
    [InlineData(Bar.ByDriving)]
    [InlineData(Bar.OnFoot)]
    [InlineData(Bar.ByParking)]
    public void Players_outside_a_race_cannot_block_its_racers(Bar how)
    {
        // Cid leaves the list before the start, so he is no participant. Afterwards he has to
        // stand where he stood, near Z = 40, which shows that the racers drove through him and did
        // not push him aside.
        Meet(Speed);
        var stranger = peers[2];
        peers.RemoveAt(2);
        StartRace();
        // He gets out before the wait, so that he is on foot when he is moved into the way.
        if (how == Bar.OnFoot) stranger.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
        town.Run(6); // until the ghosts of the start are solid again
        stranger.Do(BarTheWay);
        if (how == Bar.ByParking)
        {
            stranger.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
            // An empty car counts as parked once nobody in the room has authority over it. That
            // takes a moment after the driver has got out, and the race goes on when it has
            // happened.
            Assert.True(town.RunUntil(() => stranger.Ask(static () => CidsCar.NetworkedObject.StateAuthority.IsNone)));
        }
        foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
        Everybody("Both are home", static () => Races.Session == null && Screens.resultView.IsVisible, 10);
        Assert.InRange(stranger.Ask(static () => CharacterManager.LocalInstance!.Transform.Position.Z), 38, 42);
        if (how != Bar.OnFoot) Assert.InRange(stranger.Ask(static () => CidsCar.Transform.Position.Z), 39, 41);
    }

    /// <summary>
    /// Blocks the way 40 m down the course. A car is turned by 90 degrees, so that its full length
    /// lies across the road; someone on foot is put in the middle of it.
    /// </summary>
    static void BarTheWay()
    {
        var stranger = CharacterManager.LocalInstance!;
        if (!stranger.IsInVehicle) stranger.Transform.Position = new(0, 0, 40);
        else stranger.currentVehicle!.vehicleRigidbody.Teleport(new(2.5f, 0.05f, 40), Quaternion.CreateFromYawPitchRoll(MathF.PI / 2, 0, 0));
    }

    /// <summary>
    /// Found by its owner and not through the driver's seat, so it can still be found after Cid has
    /// got out.
    /// </summary>
    static VehicleManager CidsCar => VehicleManager.FindVehicleOwnedBy("cid")!;

    /// <summary>Ann drives against the clock, and Cid's game does not know of it.</summary>
    [Theory]
    [InlineData(Bar.ByDriving)]
    [InlineData(Bar.ByParking)]
    public void Other_players_cannot_block_a_solo_event(Bar how)
    {
        // The session is begun in Ann's world alone, with a bare manager and no course. Cid's game
        // therefore has no reason to let her through, and it is hers that has to ignore his car.
        Meet(Speed);
        var (ann, stranger) = (peers[0], peers[2]);
        stranger.Do(BarTheWay);
        if (how == Bar.ByParking) stranger.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
        ann.Do(static () =>
        {
            var trial = new SceneObject("trial");
            EventStateController.Instance!.TryBeginSession(trial.Add<TimeTrialEventManager>(), new() { Mode = EventMode.TimeTrial, GroupRoot = trial }, out _);
        });
        town.Run(3);
        ann.Do(static () => InputManager.GasInput = 1);
        // Ann has to get more than 60 m down the road, well beyond the car at 40 m, while that car
        // stays in its place.
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.UsedInstance!.Transform.Position.Z) > 60, 10), "A car blocks Ann");
        Assert.InRange(stranger.Ask(static () => CidsCar.Transform.Position.Z), 39, 41);
    }

    [Fact]
    public void A_player_who_agreed_to_a_free_race_does_not_join_a_pot_race()
    {
        // Bob's consent to a free race is refused because Ann's lobby plays for a pot, and costs
        // him nothing. Joining with the right consent has to work straight afterwards, which rules
        // out that the lobby was simply closed.
        Meet(Speed);
        peers[0].Do(static () => Races.SetPendingPrizeMode(true));
        Assert.True(peers[0].Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => peers[1].Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "No lobby");
        Assert.False(peers[1].Ask(static () => Races.TryJoinLobby(Binding, forPot: false)));
        Assert.Equal(Wallet, peers[1].Ask(static () => CurrencyManager.Cash));
        Assert.True(peers[1].Ask(static () => Races.TryJoinLobby(Binding, forPot: true)));
    }

    /// <summary>The host has a modified game, and also authority over the list of races.</summary>
    [Fact]
    public void A_guest_can_open_a_new_lobby_when_the_host_never_starts()
    {
        // Ann's lobby asks for 99 drivers and so does not start. Bob's patience is shortened to 5
        // s. He has to be released with his money back and then be able to open a lobby of his
        // own, although the race list is in Ann's hands.
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        bob.Do(static () => Races.longestLobbySeconds = 5);
        ann.Do(static () => Races.SetPendingPrizeMode(true));
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "No lobby");
        ann.Do(static () => Races.Session!.minimumParticipantsToStart = 99);
        Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.Session == null), 15), "Bob waits for ever");
        Assert.Equal(Wallet, bob.Ask(static () => CurrencyManager.Cash));
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "Bob cannot open a lobby");
        Assert.True(town.RunUntil(() => bob.Ask(static () => Own.Occupied), 5), "Bob does not come into his own lobby");
    }

    [Fact]
    public void A_guest_can_retry_joining_after_the_host_reconnects()
    {
        // The host's connection breaks for two seconds longer than a guest waits for an answer.
        // One second after that limit Bob has to be out again, with the host still cut off. He
        // then finds the lobby once more and joins.
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        ann.Do(static () => Races.SetPendingPrizeMode(true));
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "No lobby");
        PeerTown.Interrupt(ann, RaceSessionInstance.JoinTimeoutSeconds + 2);
        Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)));
        town.Run(RaceSessionInstance.JoinTimeoutSeconds + 1);
        Assert.False(bob.Ask(static () => IsIn), "Bob waits for ever");
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "Bob never finds the lobby again");
        Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)));
        Assert.True(town.RunUntil(() => ann.Ask(static () => Drivers) == 2 && bob.Ask(static () => Own.Occupied)), "They do not meet");
        // Two attempts were made, but one fee may be missing: 20,000 − 5,000 = 15,000.
        Assert.Equal(Wallet - Fee, bob.Ask(static () => CurrencyManager.Cash));
    }

    [Fact]
    public void Finishers_get_their_places_although_another_racers_game_crashed()
    {
        // Bob's game dies without the room noticing. Ann drives and has to see her result before
        // Cid even starts, and then Cid follows. That makes their places certain, and the dead
        // game must take neither of them.
        Meet(Speed);
        StartRace();
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        Leave(bob, How.Killed);
        foreach (var driver in (PeerWorld[])[ann, cid])
        {
            driver.Do(static () => InputManager.GasInput = 1);
            Assert.True(town.RunUntil(() => driver.Ask(static () => Screens.resultView.IsVisible), 20), "No result");
        }
        Assert.Equal((1, 2), (ann.Ask(static () => place), cid.Ask(static () => place)));
    }

    /// <param name="broken">whose connection breaks: the host's, or the winner's own</param>
    /// <param name="after">seconds from the start</param>
    [Theory]
    [InlineData(0, 1)]
    [InlineData(1, 1)]
    [InlineData(1, 0)] // the others still see the winner on the grid
    public void The_first_at_the_finish_wins_even_if_the_connection_to_the_host_is_broken(int broken, double after)
    {
        // Bob starts 2 s before Ann in each row, because the two waits add up to that: the first
        // is as long as the parameter says, the second takes the rest. Just the owner of the
        // broken connection and the moment of the break change, and Bob has to win regardless.
        Meet(Speed);
        StartRace();
        var (ann, bob) = (peers[0], peers[1]);
        bob.Do(static () => InputManager.GasInput = 1);
        town.Run(after);
        PeerTown.Interrupt(peers[broken], 10);
        town.Run(2 - after);
        ann.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => ann.Ask(static () => place) > 0 && bob.Ask(static () => place) > 0, 25), "No result");
        Assert.Equal((2, 1), (ann.Ask(static () => place), bob.Ask(static () => place)));
    }

    [Fact]
    public void The_first_at_the_finish_wins_even_if_the_host_hears_of_the_second_first()
    {
        // Both connections break together, but Ann's, the host's, returns after 10 s and Bob's
        // after 10.8 s. In the 0.8 s between, the host can hear of Cid's finish alone. Bob had a
        // lead of one second, so the earlier finish has to count and not the earlier message.
        Meet(Speed);
        StartRace();
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        bob.Do(static () => InputManager.GasInput = 1);
        town.Run(1);
        PeerTown.Interrupt(ann, 10);
        PeerTown.Interrupt(bob, 10.8);
        cid.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(static () => place) > 0 && cid.Ask(static () => place) > 0, 25), "No result");
        Assert.Equal((1, 2), (bob.Ask(static () => place), cid.Ask(static () => place)));
    }

    /// <summary>The room notices it after a while, and another peer decides the places.</summary>
    [Fact]
    public void There_is_one_winner_even_if_the_host_loses_the_connection_at_the_finish()
    {
        // Ann is cut off at 54 m, shortly before the finish, and crosses it unheard. The others
        // race on without her, so two sides could each declare a winner.
        Meet(Speed);
        StartRace();
        var ann = peers[0];
        ann.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.UsedInstance!.Transform.Position.Z > 54), 10), "Ann does not get there");
        PeerTown.Interrupt(ann, 60); // before anybody hears of her finish
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        // Waits as long as the room keeps a seat for a silent player and then breaks the
        // connection completely, so that Ann comes back to a race that others may have taken over.
        town.Run(PeerTown.SeatStaysWarm);
        PeerTown.Lose(ann);
        town.Run(2);
        town.Return(ann);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.Single(peers, static driver => driver.Ask(Reads, "YOU WIN!"));
    }

    /// <summary>No other driver may be left to report the winner.</summary>
    /// <param name="winner">the host, or a guest whose finish has not reached the host yet</param>
    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    public void The_winner_gets_the_pot_after_quitting_while_the_loser_is_disconnected(int winner)
    {
        // The first driver finishes, waits 2 s and quits, while the second is cut off. The test
        // does not prescribe who reports, but at least one of the two has to, and whatever is
        // reported has to name the first driver.
        Meet(Speed);
        foreach (var peer in peers) peer.Do(OpenBooks);
        StartRace();
        Leave(peers[2], How.CutOff);
        // Cid is gone by now, so two peers are left and the second is the one whose index is not
        // the winner's.
        var (first, second) = (peers[winner], peers[1 - winner]);
        first.Do(static () => InputManager.GasInput = 1);
        town.Run(1);
        PeerTown.Interrupt(second, 10);
        Assert.True(town.RunUntil(() => first.Ask(static () => !OnlineRaceEventManager.IsLocalExitButtonAvailable), 10), "The first driver never finishes");
        town.Run(2);
        // The manager is switched off before the room is left, as happens on the way to the menu.
        // The driver's last word has to be written in that moment.
        first.Do(static () =>
        {
            Races.IsEnabled = false;
            RoomRunner.Leave();
        });
        second.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => second.Ask(static () => Screens.resultView.IsVisible), 40), "No result");
        string[] words = [.. new[] { first, second }.Select(static driver => driver.Ask(Word)).Where(static word => word.Length > 0)];
        Assert.NotEmpty(words);
        Assert.All(words, word => Assert.Equal(winner == 0 ? "ann" : "bob", JsonNode.Parse(word)!["user_id"]!.GetValue<string>()));
    }

    [Fact]
    public void A_finisher_sees_a_waiting_message_when_another_racers_game_crashed()
    {
        // Bob's game is dead, but nobody knows it yet, so Ann has to read why there is no result.
        // When the result comes, the toast must be gone.
        Meet(Speed);
        StartRace();
        var ann = peers[0];
        ann.Do(static () =>
        {
            InfoToast.Build(Canvas.New("toast").Area);
            InputManager.GasInput = 1;
        });
        Leave(peers[1], How.Killed);
        Assert.True(town.RunUntil(() => ann.Ask(static () => InfoToast.Instance!.infoToastText.Content) == "Waiting for the other drivers", 10), "Not a word");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Screens.resultView.IsVisible), 16), "No result");
        Assert.Equal((1, false), ann.Ask(static () => (place, InfoToast.IsSeen)));
    }

    [Fact]
    public void A_disconnected_host_starts_the_race_together_with_the_others()
    {
        // The connection breaks after each peer knows when the countdown ends, so Ann can start on
        // her own. 0.3 s later the wait with zero seconds demands that the others have started
        // too, which limits how far apart they may be.
        Meet(Speed);
        OpenLobby();
        Everybody("The countdown runs", static () => IsIn && Races.Session!.LobbyCountdownEndTick > 0);
        PeerTown.Interrupt(peers[0], 8);
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => State == RaceSessionState.Active && !Races.HasCountdown), 20), "Nobody starts");
        town.Run(0.3);
        Everybody("Go", static () => State == RaceSessionState.Active && !Races.HasCountdown, 0);
    }

    [Fact]
    public void A_winner_whose_game_froze_until_the_race_ended_still_gets_the_pot()
    {
        // Cid finishes first, and then his world stands still for 14 s while the others end the
        // race. When it runs again he has one second to see the result, with his winnings: 20,000
        // − 5,000 + 15,000 = 30,000.
        Meet(Speed);
        StartRace();
        var cid = peers[2];
        cid.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => cid.Ask(HasFinished), 10), "Cid does not finish");
        foreach (var other in peers.Take(2)) other.Do(static () => InputManager.GasInput = 1);
        town.Run(14, without: cid);
        Assert.True(peers.Take(2).All(static other => other.Ask(static () => Races.Session == null)), "The others still race");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Screens.resultView.IsVisible), 1), "No result");
        Assert.Equal((1, Wallet + 2 * Fee), cid.Ask(static () => (place, CurrencyManager.Cash)));
    }

    /// <summary>The room notices the death of that game only much later.</summary>
    [Fact]
    public void A_racer_can_leave_at_once_although_the_hosts_game_crashed()
    {
        // Killing Ann takes her out of the list, so index 0 is Bob from then on. He has 2 s to get
        // out, less than the room needs to notice that the host is gone.
        Meet(Speed);
        StartRace();
        Leave(peers[0], How.Killed);
        var bob = peers[0];
        bob.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.Session == null && Screens.resultView.IsVisible), 2), "Bob waits for a driver who is gone");
    }

    [Fact]
    public void Racers_who_do_not_finish_time_out_after_the_winner_and_the_course_is_freed()
    {
        // Ann and Cid stay on the grid. Bob's finish sets a limit for them, which has to be
        // between 1 and 15 s when it is read. They lose their fee, and the sentence about the time
        // may appear on Cid's screen but not on Bob's.
        Meet(Speed);
        foreach (var peer in peers) peer.Do(static () => ((OnlineSpeedRaceEventManager)Races).leastSecondsForTheLast = 2);
        StartRace();
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        bob.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.resultView.IsVisible), 10), "No result");
        Assert.InRange(cid.Ask(static () => ((OnlineSpeedRaceEventManager)Races).TimeRemaining), 1, 15);
        foreach (var driver in (PeerWorld[])[ann, cid])
        {
            Assert.True(town.RunUntil(() => driver.Ask(static () => Screens.resultView.IsVisible), 15), "The race goes on for ever");
            Assert.Equal(Wallet - Fee, driver.Ask(static () => CurrencyManager.Cash));
        }
        Assert.Equal((false, true), (bob.Ask(ReadsThatTimeRanOut), cid.Ask(ReadsThatTimeRanOut)));
        Everybody("The course is free", static () => !RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _));
    }

    /// <param name="silence">seconds after that moment for which the connection stays broken</param>
    [Theory]
    [InlineData(Speed, 0)]
    [InlineData(Drift, 0)]
    [InlineData(Speed, 4)]
    [InlineData(Drift, 4)]
    public void A_last_second_finish_counts_even_if_its_message_arrives_late(string race, double silence)
    {
        // The race is cut to a few seconds and nobody drives. Cid reports a finish in the last
        // 0.04 s, at once or after a silence that outlasts the end by 4 s. The others must wait
        // long enough for the message to give him the first place.
        Meet(race);
        foreach (var peer in peers)
            peer.Do(static () =>
            {
                ((OnlineSpeedRaceEventManager)Races).longestRaceSeconds = 3;
                if (OnlineRaceEventManager.ResolveDefinition(Binding) is OnlineDriftRaceDefinition drift) drift.raceDurationSeconds = 0; // the least
            });
        StartRace();
        var cid = peers[2];
        // The break lasts for the rest of the race plus the extra seconds, so the finish falls
        // inside it and its message cannot leave before the end has passed.
        if (silence > 0) PeerTown.Interrupt(cid, cid.Ask(static () => RaceSessionInstance.SecondsUntil(Races.Session!.RaceEndTick)) + silence);
        Assert.True(town.RunUntil(() => cid.Ask(static () => RaceSessionInstance.SecondsUntil(Races.Session!.RaceEndTick)) < 0.04f, 12), "No end");
        // The time is measured from the start tick to the current tick and turned into seconds, so
        // the report is truthful and lies just inside the limit.
        cid.Do(static () => Races.Session!.RequestSetFinishScore((RoomRunner.CurrentTick - Races.Session!.RaceStartTick) * RoomRunner.TickLength, 400));
        Assert.True(town.RunUntil(() => cid.Ask(static () => Screens.resultView.IsVisible), 5 + silence), "No result");
        Assert.Equal(1, cid.Ask(static () => place));
        Assert.False(cid.Ask(Reads, "0 points"), "Who was not home in time had more, and nobody knows how many");
    }

    [Fact]
    public void A_player_missing_from_the_grid_at_the_start_is_refunded_and_told_why()
    {
        // Bob gets out of his car in the lobby. The race then starts without him, and he has to be
        // dropped with his fee returned and a reason given, while the host counts two drivers.
        Meet(Speed);
        var bob = peers[1];
        bob.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        bob.Do(OpenBooks);
        OpenLobby();
        Everybody("Three in the lobby", static () => Drivers == 3);
        bob.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
        // Bob may be out of the session already when the others start, so a peer without a session
        // is accepted here as well.
        Everybody("The race is on", static () => State == RaceSessionState.Active || Races.Session == null);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.Session == null && !Screens.lobbyView.IsVisible), 5), "Bob still waits");
        Assert.Equal((Wallet, "Race is on"), (bob.Ask(static () => CurrencyManager.Cash), bob.Ask(static () => InfoToast.Instance!.infoToastText.Content)));
        Assert.Equal(2, peers[0].Ask(static () => Drivers));
    }

    [Fact]
    public void A_player_disconnected_in_the_lobby_is_refunded_and_told_why()
    {
        // The host's lobby is made to wait for 99 drivers, so that it cannot start while Bob is
        // away. When he returns after a second he has to be out of the lobby, with his 20,000 back
        // and told about the connection.
        Meet(Speed);
        var bob = peers[1];
        bob.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        OpenLobby();
        Everybody("Three in the lobby", static () => Drivers == 3);
        peers[0].Do(static () => Races.Session!.minimumParticipantsToStart = 99);
        PeerTown.Lose(bob);
        town.Run(1);
        town.Return(bob);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.Session == null && !Screens.lobbyView.IsVisible), 2), "Bob still waits");
        Assert.Equal((Wallet, "You lost the connection."), bob.Ask(static () => (CurrencyManager.Cash, InfoToast.Instance!.infoToastText.Content)));
    }

    [Fact]
    public void Leaving_the_lobby_for_the_menu_is_not_reported_as_a_lost_connection()
    {
        // Leaving the room on purpose ends the connection as well, but must not be described as a
        // loss of it. The fee has to be back within 0.2 s.
        Meet(Speed);
        var bob = peers[1];
        bob.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        OpenLobby();
        Everybody("Three in the lobby", static () => Drivers == 3);
        bob.Do(static () => RoomRunner.Leave());
        town.Run(0.2);
        Assert.Equal((Wallet, false), bob.Ask(static () => (CurrencyManager.Cash, InfoToast.Instance!.infoToastText.Content.Contains("connection"))));
    }

    [Fact]
    public void A_player_who_joins_just_as_the_race_starts_is_refunded_at_once()
    {
        // The wait ends in the very step in which the host's race becomes active. No time passes
        // before Cid joins, so his world still shows an open lobby and the request goes out. The
        // host has to turn him away and his money has to return within 2 s.
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        cid.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.TryJoinLobby(Binding))), "No way in");
        Assert.True(town.RunUntil(() => ann.Ask(static () => State == RaceSessionState.Active), 15), "No start");
        Assert.True(cid.Ask(static () => Races.TryJoinLobby(Binding)), "Cid already knows that it has begun");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.Session == null), 2), "Cid still waits");
        Assert.Equal((Wallet, "Race is on"), (cid.Ask(static () => CurrencyManager.Cash), cid.Ask(static () => InfoToast.Instance!.infoToastText.Content)));
    }

    [Fact]
    public void A_car_that_left_the_race_does_not_block_the_grid()
    {
        // Cid leaves the lobby and puts his car right before Bob's place on the grid. Bob has to
        // drive off and win all the same, so the car of someone who is no longer in the race must
        // not stop him.
        Meet(Speed);
        OpenLobby();
        var (bob, cid) = (peers[1], peers[2]);
        Everybody("Three in the lobby", static () => Own.IsReady);
        cid.Do(static () => Races.RequestExit());
        cid.Do(static () => TeleportManager.TeleportVehicleWorld(VehicleManager.UsedInstance, new(5, 0.5f, 7), Quaternion.Identity)); // in front of Bob's place
        Assert.True(town.RunUntil(() => bob.Ask(static () => State == RaceSessionState.Active && !Races.HasCountdown), 12), "No race");
        bob.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(static () => place == 1), 10), $"Cid's car blocks Bob: {bob.Ask(Sight)}");
    }

    [Fact]
    public void A_racer_whose_borrowed_car_disappears_is_dropped_from_the_lobby()
    {
        // The car vanishes while the lobby is open. The host has to drop Bob while the state is
        // still Waiting, that is, before the countdown could start a race with an empty place.
        Meet(Speed);
        OpenLobby();
        Everybody("Three on the grid", static () => Own.IsReady);
        peers[1].Do(static () => RoomRunner.Despawn(VehicleManager.UsedInstance!.NetworkedObject));
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => Drivers == 2 && State == RaceSessionState.Waiting), 2), "The others wait for a driver without a car");
    }

    /// <summary>
    /// True if the request for another car is turned down at once. A request that is still running,
    /// has failed or got another answer counts as not refused.
    /// </summary>
    static bool IsRefusedAnother() => OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync("coupe~1")
        is { IsCompletedSuccessfully: true, Result: OwnedCarSwitchResult.Denied };

    /// <summary>
    /// Bob races in a car that belongs to Cid. The three flags say whether Cid leaves the room,
    /// whether he comes back, and whether Bob gets out for a while. In each case the car has to
    /// last until Bob's finish and be released afterwards.
    /// </summary>
    [Theory]
    [InlineData(false, false)]
    [InlineData(true, false)]
    [InlineData(true, true)]
    [InlineData(false, false, true)]
    [InlineData(true, false, true)]
    public void An_owner_cannot_take_back_a_lent_car_during_a_race(bool leaves, bool returns, bool getsOut = false)
    {
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        // Cid gives up his own car first, so that the one he has lent is the one car that can be
        // found under his name.
        cid.Do(static () => RoomRunner.Despawn(VehicleManager.UsedInstance!.NetworkedObject));
        cid.Do(static () => new SceneObject("cars").Add<OwnedCarSwitchCoordinator>());
        bob.Do(static () => VehicleManager.UsedInstance!.VehicleOwnerUserId = "cid");
        // Has Bob's game react to a departure as if Cid had gone, since that is what threatens the
        // car. The race has to protect it against this call.
        bob.Do(static () => RoomRunner.PlayerLeft += static _ => VehicleManager.OnRemoteUserLeft("cid"));
        peers.Remove(cid);
        StartRace();
        if (getsOut)
        {
            bob.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
            // The wait makes sure that Cid's world sees an empty car. He must be refused even so,
            // because the race still needs it.
            Assert.True(town.RunUntil(() => cid.Ask(static () => !VehicleManager.FindVehicleOwnedBy("cid")!.HasDriver)), "Cid does not get out");
            town.Run(2);
        }
        Assert.True(cid.Ask(IsRefusedAnother));
        if (leaves)
        {
            // The number of cars that Cid would take along on leaving. It has to be zero, or Bob
            // would lose the car in the middle of the race.
            Assert.Equal(0, cid.Ask(static () => VehicleManager.PrepareForLocalLeave_DespawnOwnedVehicles("cid").Count));
            town.Vanish(cid);
            if (returns) town.Enter("cid", Prepare);
        }
        if (getsOut)
        {
            town.Run(1);
            bob.Do(static () => CharacterManager.LocalInstance!.Sit(VehicleManager.FindVehicleOwnedBy("cid")!));
            Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.UsedInstance != null)), "Bob does not get in again");
        }
        bob.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(static () => place == 1), 15), "Bob never finishes");
        town.Run(0.5);
        // If Cid stayed, his request is no longer turned down after the race. If he left, the car
        // has to disappear: after one more notice of his departure, or without one if he has come
        // back.
        if (!leaves) Assert.False(cid.Ask(IsRefusedAnother));
        else
        {
            if (!returns) bob.Do(static () => VehicleManager.OnRemoteUserLeft("cid"));
            Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.FindVehicleOwnedBy("cid") == null), 2), "It stays for ever");
        }
    }

    [Fact]
    public void An_owner_cannot_take_back_a_lent_car_during_a_solo_event()
    {
        // While Bob drives alone in Cid's car the owner is refused another one. As soon as Bob's
        // event is over, the same request must no longer be denied.
        var (bob, cid) = LendForAnEvent();
        Assert.True(cid.Ask(IsRefusedAnother), "The car goes, and the event with it");
        bob.Do(static () => Screens.IsEnabled = true); // the screens say that it is over
        town.Run(0.5);
        Assert.False(cid.Ask(IsRefusedAnother), "Cid never gets the car back");
    }

    [Fact]
    public void An_owner_can_buy_a_car_while_their_own_is_lent_for_an_event()
    {
        // Buying a car usually leaves the owner with that one alone. Here the older car is on
        // loan, so the purchase has to succeed while the lent car stays with Bob until his event
        // is over.
        var (bob, cid) = LendForAnEvent();
        cid.Do(static () =>
        {
            var bought = RoomRunner.Spawn(CarTemplate.NameOf("coupe"),
                static car => car.Get<VehicleManager>()!.VehicleOwnerUserId = "cid", RoomRunner.LocalPlayer).Get<VehicleManager>()!;
            enforcement = OwnedCarSwitchCoordinator.Instance!.EnforceSingleCarAfterPurchaseAsync(bought);
        });
        town.Run(1);
        // Depends on the order of the enum: results that come before Busy count as success, so a
        // new value has to be inserted with this in mind.
        Assert.True(cid.Ask(static () => enforcement is { IsCompletedSuccessfully: true, Result: < OwnedCarSwitchResult.Busy }), "Cid reads that it failed");
        Assert.True(bob.Ask(static () => VehicleManager.UsedInstance != null), "The lent car goes, and the event with it");
        // Gives the lent car the key that IsRefusedAnother asks for. The request then concerns a
        // car that is already standing in the world.
        cid.Do(static () => VehicleManager.All.First(static car => car.IsLentToRacer).carManager.carValuesManager.ownedCarKey = "coupe~1");
        Assert.True(cid.Ask(IsRefusedAnother), "Cid fetches the lent car, which then stands here twice");
        bob.Do(static () => Screens.IsEnabled = true);
        Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.UsedInstance == null), 2), "It stays for ever");
    }

    /// <summary>
    /// Keeps the purchase's task in Cid's world between two steps, so that it is started in one and
    /// checked a second later in the other.
    /// </summary>
    static Task<OwnedCarSwitchResult>? enforcement;

    (PeerWorld Friend, PeerWorld Owner) LendForAnEvent()
    {
        Meet(Speed);
        var (bob, cid) = (peers[1], peers[2]);
        cid.Do(static () => RoomRunner.Despawn(VehicleManager.UsedInstance!.NetworkedObject));
        cid.Do(static () => new SceneObject("cars").Add<OwnedCarSwitchCoordinator>());
        bob.Do(static () => VehicleManager.UsedInstance!.VehicleOwnerUserId = "cid");
        // Bob's screens are switched off and the flag is set by hand, which saves running a real
        // event. When a test switches the screens on again they clear the flag, and that is how it
        // ends the event.
        bob.Do(static () => (Screens.IsEnabled, CharacterManager.LocalInstance!.IsInOwnEvent) = (false, true));
        town.Run(0.5);
        return (bob, cid);
    }

    /// <summary>The entrance lies on the grid, so latecomers would drive right into those who wait.</summary>
    [Fact]
    public void Cars_on_the_grid_cannot_be_pushed_before_the_start()
    {
        // The wait stops at the first moment at which Bob's car is solid or the race is underway.
        // The assertion then demands that it was the latter, so the car must have been intangible
        // up to the start.
        Meet(Speed);
        OpenLobby();
        Everybody("Three on the grid", static () => Own.IsReady);
        Assert.True(town.RunUntil(() => peers[1].Ask(static () => !VehicleManager.UsedInstance!.IsIntangible || IsUnderway()), 20), "No race");
        Assert.True(peers[1].Ask(IsUnderway), "A waiting car can be hit");

        static bool IsUnderway() => State == RaceSessionState.Active && !Races.HasCountdown;
    }

    /// <summary>
    /// Teleports to the edge of the plain, 1,900 m from the course but still on the ground, which
    /// ends 2,000 m out.
    /// </summary>
    static void Travel() => TeleportManager.TeleportVehicleWorld(VehicleManager.UsedInstance, new(1900, 0.5f, 0), Quaternion.Identity);

    [Fact]
    public void Teleporting_away_from_the_grid_leaves_the_race_and_refunds_the_fee()
    {
        // Bob teleports away after he has taken his place on the grid. That has to count as
        // leaving: he gets the fee back, and the race starts with the other two.
        Meet(Drag);
        OpenLobby();
        var bob = peers[1];
        Assert.True(town.RunUntil(() => bob.Ask(static () => Own.IsReady), 5), "Bob never stands on the grid");
        bob.Do(Travel);
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => State == RaceSessionState.Active), 12), "No race");
        Assert.Equal((false, Wallet, 2), (bob.Ask(static () => Own.Occupied), bob.Ask(static () => CurrencyManager.Cash), peers[0].Ask(static () => Drivers)));
    }

    [Fact]
    public void Teleports_to_friends_do_not_take_a_player_out_of_a_race()
    {
        // Bob asks to visit Cid and then joins a lobby, and Cid accepts when Bob is already in it.
        // The late answer has to settle the request without moving Bob, and so does a visit that
        // needs no answer.
        Meet(Speed);
        foreach (var peer in peers)
            peer.Do(static () =>
            {
                new SceneObject("ways").Add<TeleportManager>();
                NotificationPanel.Build(Canvas.New("notices").Area);
            });
        var (bob, cid) = (peers[1], peers[2]);
        bob.Do(static () => TeleportManager.Instance!.RequestTeleportTo(new(3), 5, 0));
        Assert.True(town.RunUntil(() => cid.Ask(static () => NotificationPanel.Instance!.Current is not null), 2), "Nobody asks");
        // Cid stays out of the race, so that he can answer from outside while the lobby consists
        // of Ann and Bob.
        peers.Remove(cid);
        OpenLobby();
        Assert.True(town.RunUntil(() => bob.Ask(static () => Own.Occupied), 2), "Bob is not in the lobby");
        cid.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
        town.Run(1);
        Assert.Equal((true, false), bob.Ask(static () => (Own.Occupied, TeleportManager.Instance!.IsAwaitingResponseFrom(new(3)))));
        bob.Do(static () => TeleportManager.Instance!.TeleportToPlayerNow(CharacterManager.FindByPlayerRef(new(3)))); // "Visit", in the list of friends
        town.Run(1);
        Assert.True(bob.Ask(static () => Own.Occupied), "A visit takes Bob out of the race without a question");
    }

    /// <summary>The most points win, so a driver who has finished waits for the others, and may look around.</summary>
    [Fact]
    public void A_finisher_keeps_their_place_after_travelling_away()
    {
        // Bob has finished, which is also why his exit button is gone, and then travels away.
        // Before the finish that would take him out of the race; now he has to keep the first
        // place and the pot.
        Meet(Drift);
        foreach (var peer in peers) peer.Do(OpenBooks);
        StartRace();
        var bob = peers[1];
        bob.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(HasFinished), 10), "Bob never finishes");
        Assert.False(bob.Ask(static () => OnlineRaceEventManager.IsLocalExitButtonAvailable));
        bob.Do(Travel);
        town.Run(6); // after this, only the finish can make a ghost of Bob
        Assert.True(bob.Ask(static () => VehicleManager.UsedInstance!.IsIntangible), "Who parks behind the line bars the others the way to it");
        foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        // When the result is known, the reason for the ghost is gone, and Bob's car has 8 s to
        // become solid again.
        Assert.True(town.RunUntil(() => bob.Ask(static () => !VehicleManager.UsedInstance!.IsIntangible), 8), "Bob remains a ghost");
        Assert.Equal(1, bob.Ask(static () => place));
        Assert.All(peers, static peer => Assert.Equal("bob", JsonNode.Parse(peer.Ask(Word))!["user_id"]!.GetValue<string>())); // and Bob gets the pot
    }

    [Fact]
    public void A_guest_of_a_crashed_host_can_join_another_lobby_at_once()
    {
        // Ann waits in a drag lobby and Cid is in a speed lobby whose host dies. Cid has to get
        // out within 2 s and join Ann directly, without waiting for the room to notice the death.
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        Assert.True(town.RunUntil(() => ann.Ask(static () => EventManagerBase.TryStartEventByKey(Drag, default)), 2), "No other lobby");
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No lobby");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.TryJoinLobby(Binding)), 5), "No way in");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Drivers == 2), 5), "Cid is not in");
        Leave(bob, How.Killed);
        cid.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.Session == null), 2), "Cid waits for a driver who is gone");
        // Switches Cid's world to the other mode, so that the properties below refer to Ann's
        // lobby from here on.
        cid.Do(static race => kind = Enum.Parse<EventMode>(race), Drag);
        Assert.True(cid.Ask(static () => Races.TryJoinLobby(Binding)), "Cid cannot join the other lobby");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Own.Occupied && Screens.lobbyView.IsVisible), 2), "Cid is still in the lobby whose host is gone");
    }

    [Fact]
    public void A_guest_of_a_crashed_host_can_open_a_new_lobby_that_the_other_guest_joins()
    {
        // Bob's game dies with two guests in his lobby. Ann leaves and opens a new one, while Cid
        // does nothing at all. He has to be brought into Ann's lobby by himself, for which the
        // test allows 40 s.
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No lobby");
        foreach (var guest in new[] { ann, cid })
        {
            Assert.True(town.RunUntil(() => guest.Ask(static () => Races.TryJoinLobby(Binding)), 5), "No way in");
            Assert.True(town.RunUntil(() => guest.Ask(static () => Own.Occupied), 5), "The guest is not in");
        }
        Leave(bob, How.Killed);
        ann.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => ann.Ask(static () => Races.Session == null), 2), "Ann waits for a driver who is gone");
        Assert.True(town.RunUntil(() => ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 3), "Ann cannot open a lobby");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Drivers == 2) && cid.Ask(static () => Drivers == 2 && Own.Occupied), 40), "They do not meet");
    }

    [Fact]
    public void A_race_can_be_opened_after_the_peer_with_the_race_list_crashed()
    {
        // The list of races was kept by Ann's game, which dies at the start. Index 0 is Bob from
        // then on. He has to get a lobby within 2 s, and Cid has to find that same one.
        Meet(Speed);
        Leave(peers[0], How.Killed);
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 2), "No lobby");
        Assert.True(town.RunUntil(() => peers[1].Ask(static () => Races.TryJoinLobby(Binding)), 2), "No way in");
        Everybody("One lobby", static () => Screens.lobbyView.IsVisible && Drivers == 2);
    }

    /// <summary>Neither found a peer with authority over the list of races, and both have invited a friend at once.</summary>
    [Fact]
    public void Duplicate_lobbies_merge_only_after_open_invitations_have_ended()
    {
        // With the keeper of the list gone, Bob and Cid each open a lobby. They have to be merged
        // into one, but not while a guest might still accept an invitation to one of them.
        Meet(Speed);
        Leave(peers[0], How.Killed);
        var opened = new HashSet<PeerWorld>();
        Assert.True(town.RunUntil(() =>
        {
            // The list is copied before the loop, because the set it is compared with grows inside
            // it. A peer that has opened its lobby is not asked again.
            foreach (var peer in peers.Except(opened).ToArray())
                if (peer.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default))) opened.Add(peer);
            return opened.Count == 2;
        }, 2), "No two lobbies");
        var cid = peers[1];
        // The invitation is open for another 120 ticks. For the next 1.5 s Cid has to remain the
        // host of his own lobby, and after that there are 5 s for the two lobbies to become one.
        cid.Do(static () => Races.Session!.PendingInvites.Set(new(1), new() { Expiry = RoomRunner.CurrentTick + 120 }));
        Assert.False(town.RunUntil(() => !cid.Ask(static () => IsIn && Races.Session!.HasStateAuthority), 1.5), "Cid joins and leaves again and again");
        Everybody("One lobby", static () => Screens.lobbyView.IsVisible && Drivers == 2, 5);
    }

    /// <summary>Ann's game receives the request for a lobby only when Bob has already opened his own.</summary>
    [Fact]
    public void The_peer_with_the_race_list_can_join_a_lobby_opened_while_it_was_offline()
    {
        // The limit of 1.4 s is shorter than Ann's break of 1.5 s, so Bob's lobby is certain to
        // exist before she hears of the request. Her game must then accept his lobby and not add
        // another.
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        PeerTown.Interrupt(ann, 1.5);
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 1.4), "No lobby");
        Assert.True(town.RunUntil(() => ann.Ask(static () => RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _)), 2), "Ann sees no lobby");
        town.Run(0.4);
        Assert.True(ann.Ask(static () => Races.TryJoinLobby(Binding)), "No way in");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Drivers == 2 && Own.Occupied), 2), "Ann is in another lobby");
    }

    /// <summary>The other driver's connection is only bad. The result must not wait for news of a car that stands still.</summary>
    [Fact]
    public void The_winner_sees_the_result_at_once_although_another_racer_has_a_bad_connection()
    {
        // The network is made much worse than usual, with a delay of 0.12 s, jitter of 0.06 s and
        // one message in twenty lost. The others stand still, and the result still has to come
        // within 2 s of Ann's finish.
        Meet(Speed);
        town.Room.Quality = new(Delay: 0.12, Jitter: 0.06, Loss: 0.05);
        StartRace();
        town.Run(3);
        var ann = peers[0];
        ann.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => ann.Ask(HasFinished), 10), "Ann never finishes");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Screens.resultView.IsVisible), 2), "The result comes late");
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // to the menu, while the others still drive
    public void A_finisher_gets_at_least_the_last_prize_when_leaving_or_losing_the_room(bool leaves)
    {
        // The prizes are 900, nothing and 300. Bob has finished, but his place is not settled when
        // he leaves, so he gets the last one, 300. Cid has not finished and gets nothing.
        Meet(Drift);
        foreach (var peer in peers)
            peer.Do(static () => Binding.GroupRoot!.Get<OnlineRaceDefinition>()!.placementRewards = [new(900, 0, 0, 0), default, new(300, 0, 0, 0)]);
        StartRace(forPot: false);
        var (bob, cid) = (peers[1], peers[2]);
        bob.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(HasFinished), 10), "Nobody finishes");
        foreach (var driver in (PeerWorld[])[bob, cid])
            driver.Do(static leaves =>
            {
                // Switching the manager off first makes it a deliberate way to the menu. Without
                // it, the room is simply gone while the race is still on the screen.
                if (leaves) Races.IsEnabled = false;
                RoomRunner.Leave();
            }, leaves);
        town.Run(0.2);
        Assert.Equal((Wallet + 300, Wallet), (bob.Ask(static () => CurrencyManager.Cash), cid.Ask(static () => CurrencyManager.Cash)));
    }

    /// <summary>
    /// The first error written to the log in this world, or null if there was none.
    /// </summary>
    static string? fault;

    [Fact]
    public void Going_to_the_menu_during_the_countdown_leaves_the_race()
    {
        // Bob leaves the room in the middle of the countdown. Within 0.2 s the countdown has to
        // stop, and nothing that was still waiting for it may write an error.
        Meet(Speed);
        OpenLobby();
        Everybody("The race is on", static () => State == RaceSessionState.Active && Races.HasCountdown);
        var bob = peers[1];
        bob.Do(static () =>
        {
            fault = null;
            Log.Written += static (level, line) => fault ??= level == LogLevel.Error ? line : null;
            RoomRunner.Leave();
        });
        town.Run(0.2);
        Assert.Equal((null, false), bob.Ask(static () => (fault, Races.HasCountdown)));
    }

    [Fact]
    public void A_player_who_keeps_joining_and_leaving_cannot_delay_the_start()
    {
        // Ann and Bob wait in the lobby while Cid joins and leaves again and again, at most ten
        // times in 15 s. His coming and going must not restart the countdown, so the race has to
        // be active by the end.
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.TryJoinLobby(Binding))), "No way in");
        for (int time = 0; time < 10 && ann.Ask(static () => State == RaceSessionState.Waiting); time++)
        {
            cid.Do(static () => Races.TryJoinLobby(Binding));
            town.Run(1);
            cid.Do(static () => Races.RequestExit());
            town.Run(0.5);
        }
        Assert.Equal(RaceSessionState.Active, ann.Ask(static () => State));
    }

    /// <summary>
    /// Whoever leaves politely stays in the list, because that game still runs and can be asked for
    /// its result. A peer that is cut off or killed is removed, so the waits no longer include it.
    /// </summary>
    void Leave(PeerWorld who, How how)
    {
        if (how == How.Politely)
        {
            who.Do(static () => Races.RequestExit());
            return;
        }
        peers.Remove(who);
        if (how == How.CutOff) town.Vanish(who);
        else town.Kill(who);
    }

    [Fact]
    public void Racers_who_all_press_rematch_at_once_meet_in_one_lobby()
    {
        // Races twice and asks for a rematch each time. All three press Enter on the result and
        // again on the entrance card in the same frame, so three requests for a lobby meet, and
        // one lobby with three drivers has to come out.
        Meet(Speed);
        OpenLobby(forPot: false);
        for (int race = 0; race < 2; race++)
        {
            Everybody("The race is on", static () => State == RaceSessionState.Active);
            foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
            Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
            foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 0);
            // Waits a second before each tap, because a screen that has just opened ignores the
            // key for a moment.
            town.Run(1);
            EverybodyTaps(Key.Enter); // a rematch
            Everybody("The way in", static () => Screens.entranceView.IsVisible && !Screens.entranceView.UsePotPrizeMode // as they raced before
                && Races.EvaluateEntranceState(Binding).CanCreateLobby);
            town.Run(1);
            EverybodyTaps(Key.Enter);
            Everybody("One lobby", static () => Screens.lobbyView.IsVisible && Drivers == 3);
        }
    }

    [Fact]
    public void A_rematch_without_a_car_tells_the_player_to_take_the_wheel_first()
    {
        // Bob's car disappears, which ends the race for him. With nothing to drive he must not get
        // to the entrance card; he has to be told what he needs, and the result has to close.
        Meet(Speed);
        StartRace(forPot: false);
        var bob = peers[1];
        bob.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        bob.Do(static () => RoomRunner.Despawn(VehicleManager.UsedInstance!.NetworkedObject));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.resultView.IsVisible), 5), "No result");
        town.Run(1);
        EverybodyTaps(Key.Enter); // a rematch
        town.Run(0.5);
        Assert.Equal((false, "Take the wheel first."),
            bob.Ask(static () => (EventUIController.ShowsResult || Screens.entranceView.IsVisible, InfoToast.Instance!.infoToastText.Content)));
    }

    /// <summary>
    /// The largest value the countdown has reported in this world.
    /// </summary>
    static float longestCountdown; // s

    [Fact]
    public void The_countdown_starts_at_three_seconds()
    {
        // The listener is added before the lobby opens, so it hears the first value too. Rounded
        // up, the largest value has to be 3, so it may lie anywhere above 2 and up to 3.
        Meet(Speed);
        foreach (var peer in peers) peer.Do(static () => Races.RegisterCountdownListener(static left => longestCountdown = Math.Max(longestCountdown, left)));
        StartRace(forPot: false);
        Assert.All(peers, static peer => Assert.Equal(3, Maths.CeilToInt(peer.Ask(static () => longestCountdown))));
    }

    static bool? runsEarly; // null until the race has come onto the screen

    [Fact]
    public void The_clock_of_a_drift_race_does_not_run_before_the_start()
    {
        Meet(Drift);
        // Reads the score state at the moment the event becomes active. The assertion fails for
        // null as well, so it also proves that the moment came.
        foreach (var peer in peers)
            peer.Do(static () => EventStateController.Instance!.EventActivated += static _ => runsEarly = ((IEventScoreProvider)Races).HasScore);
        StartRace(forPot: false);
        Assert.All(peers, static peer => Assert.False(peer.Ask(static () => runsEarly)));
    }

    /// <summary>
    /// Builds the panel for invitations and the toast in the peer's world. IsInvited reads that
    /// panel, so this, or at least a panel, has to come first.
    /// </summary>
    static void HearOfInvitations()
    {
        var screen = Canvas.New("road").Area;
        NotificationPanel.Build(screen);
        InfoToast.Build(screen);
    }

    static bool IsInvited => NotificationPanel.Instance!.IsVisible;

    /// <summary>Otherwise the guest would stand alone on a grid at the other end of the island.</summary>
    [Fact]
    public void An_invitation_disappears_when_the_host_leaves_the_lobby()
    {
        // The invitation is checked again after a second, so that its disappearance can be put
        // down to Ann's leaving and not to a short life of its own.
        var (ann, bob) = MeetAtLobby();
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited)), "No invitation");
        town.Run(1);
        Assert.True(bob.Ask(static () => IsInvited));
        ann.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => bob.Ask(static () => !IsInvited), 1), "Bob is still invited");
    }

    [Fact]
    public void A_delayed_invitation_still_gives_the_full_time_to_answer()
    {
        // Ann invites while her connection is broken for 6 s, so the invitation arrives late. Its
        // time has to count from the arrival: it must still be there 3 s later and be gone at most
        // 4 s after that.
        var (ann, bob) = MeetAtLobby();
        PeerTown.Interrupt(ann, 6);
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited), 8), "No invitation");
        town.Run(3);
        Assert.True(bob.Ask(static () => IsInvited), "No time to answer");
        Assert.True(town.RunUntil(() => bob.Ask(static () => !IsInvited), 4), "Bob is asked for ever");
    }

    [Fact]
    public void An_invitation_accepted_on_the_result_screen_leads_to_the_next_race()
    {
        // Bob still has the result of the last race on his screen when Ann's next invitation
        // comes. Accepting it has to close the result and open the lobby.
        Meet(Speed);
        peers[1].Do(HearOfInvitations);
        OpenLobby();
        Everybody("The race is on", static () => State == RaceSessionState.Active);
        foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        var (ann, bob) = (peers[0], peers[1]);
        Assert.True(town.RunUntil(() => ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No second lobby");
        town.Run(0.5);
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited)), "No invitation");
        town.Run(1);
        // The key is pressed in all three worlds, but Bob's is the one with a panel that can
        // answer.
        EverybodyTaps(Key.Y);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.lobbyView.IsVisible), 5), "No lobby");
        Assert.False(bob.Ask(static () => Screens.resultView.IsVisible || EventUIController.ShowsResult));
    }

    [Fact]
    public void A_player_who_accepts_too_late_stays_on_the_result_and_can_drive_on()
    {
        // Bob accepts when less than 0.05 s of the lobby is left, so his request reaches a race
        // that has begun. He has to be let go again and find the result as it was, not an empty
        // screen or a car that is held.
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        bob.Do(HearOfInvitations);
        OpenLobby();
        Everybody("The race is on", static () => State == RaceSessionState.Active);
        foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.True(town.RunUntil(() => ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No second lobby");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.TryJoinLobby(Binding)), 5), "No way in");
        // The countdown begins once Cid has joined, and a positive value shows that it is running.
        // The second wait then lets it run down almost to zero.
        Assert.True(town.RunUntil(() => ann.Ask(static () => Races.Session!.SecondsInLobby > 0), 5), "No countdown");
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => ann.Ask(static () => Races.Session!.SecondsInLobby < 0.05f)), "No start");
        bob.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.IsBusy), 1), "Bob has not asked");
        Assert.True(town.RunUntil(() => bob.Ask(static () => !Races.IsBusy), 10), "Bob still waits");
        Assert.Equal((true, true), bob.Ask(static () => (Screens.resultView.IsVisible, EventUIController.ShowsResult)));
        EverybodyTaps(Key.Escape);
        Assert.False(bob.Ask(static () => EventUIController.ShowsResult || VehicleManager.UsedInstance!.carManager.carController.IsHeldForRace));
    }

    [Fact]
    public void An_invitation_disappears_when_the_race_starts()
    {
        // Bob stays outside while Ann and Cid wait for the start. When his own world shows that
        // the lobby can no longer be joined, the invitation has half a second to go away.
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        bob.Do(HearOfInvitations);
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.TryJoinLobby(Binding))), "No way in");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Drivers == 2)), "Alone in the lobby");
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited)), "No invitation");
        Assert.True(town.RunUntil(() => bob.Ask(static () => !Races.EvaluateEntranceState(Binding).CanJoinLobby)), "No start");
        Assert.True(town.RunUntil(() => bob.Ask(static () => !IsInvited), 0.5), "Still invited");
    }

    /// <summary>
    /// Puts this peer into a solo drift event with its own screens, finish and manager. It starts
    /// through the manager directly, so no entry in the list of entrances is needed, and it has no
    /// time limit set.
    /// </summary>
    static void DriveAlone()
    {
        EventServices.AddOfflineScreens(new("screens"), time: null, points: null);
        var group = new SceneObject("alone");
        group.Add<DriftChallengeDefinition>(drift => drift.finishCheckpoint = new SceneObject("finish", group).Add<EventRaceCheckpoint>());
        var drifts = new SceneObject("drifts").Add<DriftChallengeEventManager>();
        (drifts.teleportPlayerToStart, drifts.preRaceCountdownSeconds) = (false, 0);
        Assert.True(drifts.TryStartInternal(new() { EventKey = "alone", Mode = EventMode.DriftChallenge, GroupRoot = group }, default));
    }

    static bool TryEnter(string race) => EventManagerBase.TryStartEventByKey(race, default);

    /// <summary>
    /// The name serves as the mode and as the event key. It looks the entrance up by key, so it
    /// works whatever race this world is currently switched to.
    /// </summary>
    static bool TryFollow(string race) => OnlineRaceEventManager.TryResolveManager(Enum.Parse<EventMode>(race), out var races)
        && races.TryJoinLobby(EventSceneRegistry.Bindings.First(binding => binding.EventKey == race));

    /// <summary>
    /// The first argument says what Bob is doing when he accepts: empty for a solo event, otherwise
    /// the key of another lobby that he opens, or that he joins if it is Cid's. The last row is a
    /// race of the same mode on another course, so comparing modes would not be enough.
    /// </summary>
    [Theory, InlineData(""), InlineData(Drag), InlineData(Drag, true), InlineData(Raceway.SecondSpeedRace)]
    public void Accepting_an_invitation_leaves_the_players_current_event(string lobby, bool isCids = false)
    {
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        bob.Do(HearOfInvitations);
        if (isCids) Assert.True(town.RunUntil(() => peers[2].Ask(TryEnter, lobby), 2), "Cid opens no lobby");
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        town.Run(0.5);
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited)), "No invitation");
        if (lobby.Length == 0) bob.Do(DriveAlone);
        else Assert.True(town.RunUntil(() => bob.Ask<string, bool>(isCids ? TryFollow : TryEnter, lobby), 2), "No other lobby"); // Bob is still on the way in
        bob.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
        // The course is compared as well, because the lobby screen would also be visible for the
        // lobby that Bob was about to leave.
        Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.lobbyView.IsVisible && IsIn && Races.Session!.TrackKey == Binding.TrackKey), 5),
            "No lobby");
        town.Run(1);
        Assert.False(bob.Ask(static () => EventStateController.Instance!.HasActiveOfflineSession || EventUIController.ShowsResult), "The lobby is covered");
        // Exactly one active session shows that the earlier event was really ended and not just
        // covered by the lobby.
        Assert.Equal((true, 1), bob.Ask(static () => (Own.Occupied, EventStateController.Instance!.ActiveSessionCount)));
    }

    [Fact]
    public void A_player_who_declined_can_be_invited_again_at_once()
    {
        // Bob declines twice, and each new invitation has to reach him within 5 s. After the
        // second refusal nothing may come for another 5 s, so an invitation must not return
        // without being sent again.
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        bob.Do(HearOfInvitations);
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        town.Run(0.5);
        for (int times = 0; times < 2; times++)
        {
            ann.Do(static () => Races.TryInviteEveryone());
            Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited), 5), "No invitation");
            town.Run(0.5);
            bob.Do(static () => NotificationPanel.Instance!.TriggerDecline());
            town.Run(0.5);
        }
        town.Run(5);
        Assert.False(bob.Ask(static () => IsInvited));
    }

    [Fact]
    public void Inviting_a_player_in_a_solo_event_reports_that_they_cannot_race()
    {
        // Bob is driving a solo event. Ann has to be told in the same step in which she invites,
        // before anything could come back from Bob, and he must not be asked at all.
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        ann.Do(HearOfInvitations);
        bob.Do(HearOfInvitations);
        bob.Do(DriveAlone);
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        town.Run(0.5);
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.EndsWith(" can't race now.", ann.Ask(static () => InfoToast.Instance!.infoToastText.Content));
        town.Run(1);
        Assert.False(bob.Ask(static () => IsInvited));
    }

    /// <summary>
    /// Presses the key in each listed world, lets one frame pass and releases it, with another
    /// frame after that. Key and state travel together as one argument.
    /// </summary>
    void EverybodyTaps(Key key)
    {
        foreach (bool isDown in (bool[])[true, false])
        {
            foreach (var peer in peers) peer.Do(static press => Devices.ReportKey((Key)press.Item1, press.Item2), ((int)key, isDown));
            town.Run(1 / 60.0);
        }
    }

    [Fact]
    public void Starting_a_solo_event_cancels_a_lobby_that_is_still_opening()
    {
        // Bob presses Enter on the entrance card and begins a solo event while his lobby is still
        // being arranged with Ann's game. When the answer comes, it must not pull him out of the
        // event or open a second session.
        Meet(Speed);
        var bob = peers[1]; // Ann has authority over the list of races, so Bob's lobby appears a moment later
        bob.Do(static () => Screens.HandleHologramEnter(new SceneObject("ring").Add<EventHologram>(static ring =>
            (ring.EventKey, ring.Mode) = (Binding.EventKey, kind))));
        town.Run(1);
        EverybodyTaps(Key.Enter);
        Assert.False(bob.Ask(static () => Races.IsBusy), "It is open already");
        bob.Do(DriveAlone);
        town.Run(6);
        Assert.Equal((1, false), bob.Ask(static () => (EventStateController.Instance!.ActiveSessionCount, Screens.lobbyView.IsVisible)));
    }

    [Fact]
    public void Leaving_the_lobby_refunds_the_entry_fee()
    {
        // Follows the fee through each way out of a lobby: a race nobody enters, leaving alone,
        // leaving a guest behind, coming back as a guest and closing the game.
        Meet(Speed);
        var (bob, cid) = (peers[1], peers[2]); // neither has authority over the list of races: their lobbies come from Ann
        cid.Do(static () => RaceSessionTracker.Instance!.GetOrCreateSession(kind, Binding.TrackKey));
        Everybody("A race", static () => RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _));
        Everybody("Cid has thought better of it", static () => !RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _));
        bob.Do(static () => Races.SetPendingPrizeMode(true));
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No lobby");
        town.Run(0.5);
        Assert.Equal(Wallet - Fee, bob.Ask(static () => CurrencyManager.Cash));
        bob.Do(static () => Races.RequestExit());
        // Bob was alone, so the lobby has to vanish in each world. His wallet has to be back at
        // 20,000, which is also what the others, who paid nothing, still have.
        Everybody("No lobby, and all money is back", static () =>
            CurrencyManager.Cash == Wallet && !RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _));

        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No second lobby");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.TryJoinLobby(Binding)), 5), "A guest sees no lobby");
        Assert.True(town.RunUntil(() => bob.Ask(static () => Drivers == 2), 5), "Nobody comes");
        // This time a guest remains. The lobby has to go on with Cid as its host, and Bob has to
        // be able to return to it as a guest.
        bob.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => cid.Ask(static () => IsIn && Races.Session!.HasStateAuthority), 5), "The lobby is without a host");
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.TryJoinLobby(Binding)), 5), "The host cannot come back as a guest");
        town.Run(0.5);
        Assert.Equal(Wallet - Fee, bob.Ask(static () => CurrencyManager.Cash));
        // Closing the game gives no later chance to pay anything back, so the refund has to be in
        // the wallet as soon as the call returns. The others then have a second to notice: Ann and
        // Cid are left in the room, and Cid alone in the lobby.
        bob.Do(static () => GameLoop.Quit());
        Assert.Equal(Wallet, bob.Ask(static () => CurrencyManager.Cash));
        Assert.True(town.RunUntil(() => cid.Ask(static () => RoomRunner.Players.Count == 2 && Drivers == 1), 1), "Others still see whoever closed the game");
    }
}
