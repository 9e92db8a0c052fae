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
    const int Wallet = 20_000, Fee = 5_000;

    readonly PeerTown town = new(RoadQuality.Everyday);
    readonly List<PeerWorld> peers = [];

    public void Dispose() => town.Dispose();

    // ---- in each peer's own world
    static EventMode kind;
    static int place; // in the result

    static OnlineRaceEventManager Races => OnlineRaceEventManager.TryResolveManager(kind, out var manager) ? manager : null!;
    static EventSceneRegistry.Binding Binding => EventSceneRegistry.Bindings.First(static binding => binding.Mode == kind);
    static OnlineEventUIController Screens => OnlineEventUIController.Instance!;
    static bool IsIn => Races.Session != null && Races.Session.HasSpawned;
    static RaceSessionState State => IsIn ? Races.Session!.SessionState : RaceSessionState.Aborted;
    static int Pot => IsIn ? Races.Session!.bettingState.TotalPot : 0;
    static int Drivers => IsIn ? Races.Session!.ParticipantCount : 0;
    static RaceParticipantSlot Own => IsIn && Races.Session!.TryGetParticipant(RoomRunner.LocalPlayer, out var driver) ? driver : default;
    static bool HasFinished() => Own.HasFinished;

    static bool ReadsThatTimeRanOut() => Reads("Time ran out before the finish.");

    static bool Reads(string sentence)
    {
        var said = new List<Text>();
        Screens.resultView.ToggleRoot.FindInChildren(said);
        return said.Any(text => text.Content == sentence);
    }

    // ---- a plain with a start, a finish and all race managers

    static void Prepare()
    {
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models);
        CharacterTemplate.Register();
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(4000, 10, 4000), new(0, -5, 0)));
        Raceway.Open(Fee);
        RaceSessionTracker.Instance!.SessionCreated += static race => race.Changed += () =>
        {
            if (race.TryGetFinalOutcome(RoomRunner.LocalPlayer, out var outcome)) place = outcome.Placement;
        };
        (CurrencyManager.Cash, place) = (Wallet, 0);
    }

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

    void Meet(string race)
    {
        foreach (string name in (string[])["ann", "bob", "cid"])
        {
            var peer = town.Enter(name, Prepare);
            peer.Do(static race => kind = Enum.Parse<EventMode>(race), race);
            peers.Add(peer);
        }
        town.Run(0.5);
        for (int i = 0; i < peers.Count; i++) peers[i].Do(Arrive, i * 6f);
        town.Run(0.5);
    }

    /// <summary>Ann has opened a lobby, and Bob listens for her invitations.</summary>
    (PeerWorld Ann, PeerWorld Bob) MeetAtLobby()
    {
        Meet(Speed);
        peers[1].Do(HearOfInvitations);
        peers[0].Do(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default));
        town.Run(0.5);
        return (peers[0], peers[1]);
    }

    void Everybody(string what, Func<bool> isSo, double seconds = 12) =>
        Assert.True(town.RunUntil(() => peers.All(peer => peer.Ask(isSo)), seconds), $"{what}: {string.Join(", ", peers.Select(peer => peer.Ask(Sight)))}");

    static string Sight()
    {
        var car = CharacterManager.LocalInstance!.currentVehicle;
        var place = car != null ? car.Transform.Position : default;
        return $"{State} with {CurrencyManager.Cash}, {Drivers} drivers, pot {Pot}, car at {place}, "
            + $"used {VehicleManager.UsedInstance != null}, gas {InputManager.GasInput}";
    }

    public enum When { Never, InTheLobby, DuringTheCountdown, InTheRace, OnTheFinishLine }

    /// <summary>With the button; disconnected; or killed, which the room has not noticed yet.</summary>
    public enum How { Politely, CutOff, Killed }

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
    public void The_race_goes_on_without_its_host_and_the_pot_is_right_to_the_coin(string race, When leaves, How how)
    {
        Meet(race);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        OpenLobby();
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), "Pressed twice, the lobby is gone");
        Everybody("Three in the lobby", static () => Drivers == 3 && Pot == 3 * Fee && Screens.lobbyView.IsVisible);
        bob.Do(static () => Races.RaiseBet());
        Everybody("The pot is higher", static () => Pot == 3 * Fee + 1000);

        int pot = 3 * Fee + 1000;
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
            Assert.True(town.RunUntil(() => bob.Ask(HasFinished), 10), "Nobody finishes");
            Leave(ann, how);
        }
        town.Run(1.5);
        if (race == Drift) cid.Do(static () => Races.Session!.RequestSetFinishScore(30, 400)); // late, but with points
        foreach (var other in peers.Where(peer => peer != bob && (peer != cid || race != Drift))) other.Do(static () => InputManager.GasInput = 1);

        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        PeerWorld[] result = [.. (race == Drift ? (PeerWorld[])[cid, bob, ann] : [bob, ann, cid]).Where(driver => driver != ann || leaves == When.Never)];
        Assert.Equal(Enumerable.Range(1, result.Length), result.Select(driver => driver.Ask(static () => place)));
        Dictionary<PeerWorld, int> paid = new() { [ann] = Fee, [bob] = Fee + 1000, [cid] = Fee };
        foreach (var peer in peers) Assert.Equal(Wallet - paid[peer] + (peer == result[0] ? pot : 0), peer.Ask(static () => CurrencyManager.Cash));
        if (race == Drift) Assert.All(result, static driver => Assert.True(driver.Ask(Reads, $"{400:N0} points"))); // the reason for the result
    }

    void StartRace(bool forPot = true)
    {
        OpenLobby(forPot);
        Everybody("Go", static () => State == RaceSessionState.Active && !Races.HasCountdown);
    }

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

    static void OpenBooks() => UserDetails.Instance = new() { Account = { UserId = "me" }, Books = { ["me"] = new() } };
    static string Word() => UserDetails.Instance!.Books["me"].Wishes.Find(static wish => wish.Path.EndsWith("/end", StringComparison.Ordinal))?.Body ?? "";

    /// <summary>The server asks all drivers, and some are still on their way.</summary>
    [Theory]
    [InlineData(1, "bob")]
    [InlineData(0, "")] // the host claims to have won, far from the finish
    [InlineData(0, "ann", true)] // the winner's connection was broken until just now, so the others still see the car there
    public void Everybody_names_the_winner_whom_he_has_seen(int winner, string named, bool isBack = false)
    {
        Meet(Speed);
        foreach (var peer in peers) peer.Do(OpenBooks);
        StartRace();
        if (winner == 1) peers[1].Do(static () => InputManager.GasInput = 1);
        else
        {
            peers[0].Do(static () => VehicleManager.UsedInstance!.vehicleRigidbody.Position = new(0, 1, -1900));
            town.Run(0.5);
            if (isBack) peers[0].Do(static () =>
            {
                VehicleManager.UsedInstance!.vehicleRigidbody.Position = new(0, 1, 0);
                Races.Session!.RequestSetFinishTime(0.5f);
            });
            else peers[0].Do(static () => Races.Session!.SetFinalOutcome(RoomRunner.LocalPlayer, 1));
        }
        Assert.True(town.RunUntil(() => peers.All(peer => peer.Ask(Word).Length > 0), 10), "Somebody says nothing");
        Assert.Equal([named, named], peers.Where((_, i) => i != winner).Select(static peer => JsonNode.Parse(peer.Ask(Word))!["user_id"]!.GetValue<string>()));
    }

    /// <summary>The winner's game dies behind the finish, before anybody has a place.</summary>
    [Theory]
    [InlineData(Speed)]
    [InlineData(Drift)]
    public void Whoever_was_the_best_has_won_though_he_has_gone(string race)
    {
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
    public void The_only_one_who_comes_to_the_finish_has_won_though_the_others_give_up_after_she_has_gone(bool leavesRoom)
    {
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
    public void A_host_who_comes_back_throws_nobody_out_of_his_race()
    {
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
    public void A_race_goes_on_though_its_server_starts_anew(int absent, bool returns)
    {
        Meet(Speed);
        StartRace();
        town.Restart();
        town.Run(1);
        var late = peers[absent];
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
    public void Whose_line_broke_in_a_race_does_not_read_that_he_left_and_has_the_last_prize_if_he_came_to_the_finish(bool finishes)
    {
        Meet(Speed);
        var bob = peers[1];
        bob.Do(static () => Binding.GroupRoot!.Get<OnlineRaceDefinition>()!.placementRewards = [new(900, 0, 0, 0), default, new(300, 0, 0, 0)]);
        StartRace(forPot: false);
        PeerTown.Lose(bob);
        if (finishes) bob.Do(static () => InputManager.GasInput = 1);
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
    public void Who_comes_to_the_finish_has_his_prize_though_his_line_was_broken_when_the_race_ended(bool isFirst, int reached, int prize)
    {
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
        PeerTown.Interrupt(bob, 13);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.Equal((reached, Wallet + prize, false), bob.Ask(static () => (place, CurrencyManager.Cash, ReadsThatTimeRanOut())));
    }

    [Fact]
    public void Nobody_pays_another_fee_than_the_one_at_the_entrance()
    {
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
    public void Nobody_is_invited_without_end()
    {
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
    public void Whoever_follows_every_invitation_of_a_friend_hears_the_next_one_too(bool joinsAtRing)
    {
        var (ann, bob) = MeetAtLobby();
        for (int times = 0; times < 7; times++)
        {
            ann.Do(static () => Races.Session!.PendingInvites.Set(new(2), new() { Expiry = int.MaxValue }));
            Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited), 2), $"No invitation after {times} races");
            if (joinsAtRing) Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)));
            else bob.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
            Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.lobbyView.IsVisible), 5), "No lobby");
            bob.Do(static () => Races.RequestExit());
            Assert.True(town.RunUntil(() => bob.Ask(static () => !Races.IsBusy), 5), "He can't leave");
        }
    }

    /// <summary>Each game measures its own driver's time. The only gate of this course is its finish.</summary>
    [Fact]
    public void Nobody_has_come_in_before_a_car_can_have_driven_there()
    {
        Meet(Speed);
        StartRace();
        peers[1].Do(static () => Races.Session!.RequestSetFinishTime(0.001f));
        town.Run(1);
        Assert.False(peers[0].Ask(static () => Races.Session!.HasFinished(new(2))));
    }

    /// <summary>A cheater with a modified game stands at the finish when the race starts, 60 m from the others.</summary>
    [Fact]
    public void Whoever_says_that_he_came_in_at_once_leaves_the_others_time_to_do_so()
    {
        Meet(Speed);
        foreach (var peer in peers) peer.Do(static () => ((OnlineSpeedRaceEventManager)Races).leastSecondsForTheLast = 0);
        StartRace();
        peers[1].Do(static () => Races.Session!.RequestSetFinishTime(0.5f));
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => Races.Session!.HasFinished(new(2)))), "Nobody believes him");
        Assert.InRange(peers[0].Ask(static () => (Races.Session!.RaceEndTick - Races.Session.RaceStartTick) * RoomRunner.TickLength), 3, 4);
    }

    /// <summary>A host with a modified game claims that eight drivers have finished, and leaves.</summary>
    [Theory]
    [InlineData(nameof(RaceSessionInstance.FinalResultCount))]
    [InlineData(nameof(RaceSessionInstance.FinalOutcomeCount))]
    public void A_race_whose_host_told_nonsense_ends_all_the_same(string count)
    {
        Meet(Speed);
        StartRace();
        var ann = peers[0];
        ann.Do(static count => typeof(RaceSessionInstance).GetProperty(count)!.SetValue(Races.Session, MaxDrivers), count);
        town.Run(0.5);
        Leave(ann, How.CutOff);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null, 25);
        Everybody("The course is free", static () => !RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _));
    }

    /// <summary>A player with a modified game creates a race out of nothing.</summary>
    [Fact]
    public void Nobody_puts_his_lobby_in_the_place_of_another()
    {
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
    public void Nobody_is_kept_for_ever_in_a_race_by_its_host(bool starts)
    {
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
        peers.RemoveAt(0);
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 60);
        Assert.All(peers, static driver => Assert.Equal(Wallet, driver.Ask(static () => CurrencyManager.Cash)));
        Assert.All(peers, static driver => Assert.True(driver.Ask(static () =>
        {
            RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out var race);
            race.forgottenAfterSeconds = 1;
            return !RaceSessionTracker.Instance.TryGetSession(kind, Binding.TrackKey, out _);
        }), "The course is never free again"));
    }

    /// <summary>The last driver stands still, and the others do not wait.</summary>
    [Fact]
    public void Whoever_is_home_in_one_race_is_no_ghost_in_the_next()
    {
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
    public void Strangers_cannot_spoil_a_race(Bar how)
    {
        Meet(Speed);
        var stranger = peers[2];
        peers.RemoveAt(2);
        StartRace();
        if (how == Bar.OnFoot) stranger.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
        town.Run(6); // until the ghosts of the start are solid again
        stranger.Do(BarTheWay);
        if (how == Bar.ByParking)
        {
            stranger.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
            Assert.True(town.RunUntil(() => stranger.Ask(static () => HisCar.NetworkedObject.StateAuthority.IsNone)));
        }
        foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
        Everybody("Both are home", static () => Races.Session == null && Screens.resultView.IsVisible, 10);
        Assert.InRange(stranger.Ask(static () => CharacterManager.LocalInstance!.Transform.Position.Z), 38, 42);
        if (how != Bar.OnFoot) Assert.InRange(stranger.Ask(static () => HisCar.Transform.Position.Z), 39, 41);
    }

    static void BarTheWay()
    {
        var stranger = CharacterManager.LocalInstance!;
        if (!stranger.IsInVehicle) stranger.Transform.Position = new(0, 0, 40);
        else stranger.currentVehicle!.vehicleRigidbody.Teleport(new(2.5f, 0.05f, 40), Quaternion.CreateFromYawPitchRoll(MathF.PI / 2, 0, 0));
    }

    static VehicleManager HisCar => VehicleManager.FindVehicleOwnedBy("cid")!;

    /// <summary>Ann drives against the clock, and Cid's game does not know of it.</summary>
    [Theory]
    [InlineData(Bar.ByDriving)]
    [InlineData(Bar.ByParking)]
    public void Strangers_cannot_spoil_an_event_that_one_drives_alone(Bar how)
    {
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
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.UsedInstance!.Transform.Position.Z) > 60, 10), "Somebody is in her way");
        Assert.InRange(stranger.Ask(static () => HisCar.Transform.Position.Z), 39, 41);
    }

    [Fact]
    public void Nobody_who_was_asked_to_race_for_prizes_pays_for_a_pot()
    {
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
    public void A_host_who_never_starts_leaves_the_course_to_others()
    {
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        bob.Do(static () => Races.longestLobbySeconds = 5);
        ann.Do(static () => Races.SetPendingPrizeMode(true));
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "No lobby");
        ann.Do(static () => Races.Session!.minimumParticipantsToStart = 99);
        Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.Session == null), 15), "He waits for ever");
        Assert.Equal(Wallet, bob.Ask(static () => CurrencyManager.Cash));
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No lobby of his own");
        Assert.True(town.RunUntil(() => bob.Ask(static () => Own.Occupied), 5), "He does not come into his own lobby");
    }

    [Fact]
    public void Whoever_gave_up_on_a_host_with_a_broken_line_can_join_him_when_he_is_back()
    {
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        ann.Do(static () => Races.SetPendingPrizeMode(true));
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "No lobby");
        PeerTown.Interrupt(ann, RaceSessionInstance.JoinTimeoutSeconds + 2);
        Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)));
        town.Run(RaceSessionInstance.JoinTimeoutSeconds + 1);
        Assert.False(bob.Ask(static () => IsIn), "He waits for ever");
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.EvaluateEntranceState(Binding).CanJoinLobby)), "He never finds the lobby again");
        Assert.True(bob.Ask(static () => Races.TryJoinLobby(Binding)));
        Assert.True(town.RunUntil(() => ann.Ask(static () => Drivers) == 2 && bob.Ask(static () => Own.Occupied)), "They do not meet");
        Assert.Equal(Wallet - Fee, bob.Ask(static () => CurrencyManager.Cash));
    }

    [Fact]
    public void Whoever_comes_in_after_the_winner_gets_his_place_though_the_next_in_the_list_has_died()
    {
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
    public void Whoever_is_first_at_the_line_has_won_though_the_host_could_not_hear_it(int broken, double after)
    {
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
    public void Whoever_is_first_at_the_line_has_won_though_the_host_hears_the_second_before_him()
    {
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
    public void Only_one_has_won_though_the_line_of_the_host_breaks_at_the_finish()
    {
        Meet(Speed);
        StartRace();
        var ann = peers[0];
        ann.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.UsedInstance!.Transform.Position.Z > 54), 10), "She does not get there");
        PeerTown.Interrupt(ann, 60); // before anybody hears of her finish
        foreach (var driver in peers) driver.Do(static () => InputManager.GasInput = 1);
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
    public void Whoever_is_first_at_the_line_has_the_pot_though_he_goes_to_the_menu_while_the_loser_has_a_broken_line(int winner)
    {
        Meet(Speed);
        foreach (var peer in peers) peer.Do(OpenBooks);
        StartRace();
        Leave(peers[2], How.CutOff);
        var (first, second) = (peers[winner], peers[1 - winner]);
        first.Do(static () => InputManager.GasInput = 1);
        town.Run(1);
        PeerTown.Interrupt(second, 10);
        Assert.True(town.RunUntil(() => first.Ask(static () => !OnlineRaceEventManager.IsLocalExitButtonAvailable), 10), "He never finishes");
        town.Run(2);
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
    public void Whoever_is_home_reads_that_he_waits_when_another_game_has_died()
    {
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
    public void A_host_who_hears_nobody_does_not_drive_off_alone()
    {
        Meet(Speed);
        OpenLobby();
        Everybody("The countdown runs", static () => IsIn && Races.Session!.LobbyCountdownEndTick > 0);
        PeerTown.Interrupt(peers[0], 8);
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => State == RaceSessionState.Active && !Races.HasCountdown), 20), "Nobody starts");
        town.Run(0.3);
        Everybody("Go", static () => State == RaceSessionState.Active && !Races.HasCountdown, 0);
    }

    [Fact]
    public void A_winner_whose_game_stands_still_until_the_race_is_gone_has_the_pot_all_the_same()
    {
        Meet(Speed);
        StartRace();
        var cid = peers[2];
        cid.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => cid.Ask(HasFinished), 10), "He does not finish");
        foreach (var other in peers.Take(2)) other.Do(static () => InputManager.GasInput = 1);
        town.Run(14, without: cid);
        Assert.True(peers.Take(2).All(static other => other.Ask(static () => Races.Session == null)), "The others still race");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Screens.resultView.IsVisible), 1), "No result");
        Assert.Equal((1, Wallet + 2 * Fee), cid.Ask(static () => (place, CurrencyManager.Cash)));
    }

    /// <summary>The room notices the death of that game only much later.</summary>
    [Fact]
    public void Whoever_leaves_a_race_is_out_at_once_though_its_holder_has_died()
    {
        Meet(Speed);
        StartRace();
        Leave(peers[0], How.Killed);
        var bob = peers[0];
        bob.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.Session == null && Screens.resultView.IsVisible), 2), "He waits for somebody dead");
    }

    [Fact]
    public void Whoever_stands_still_loses_some_time_after_the_winner_and_the_course_is_free()
    {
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
    public void Whoever_comes_in_at_the_last_moment_has_finished_though_his_word_comes_later(string race, double silence)
    {
        Meet(race);
        foreach (var peer in peers)
            peer.Do(static () =>
            {
                ((OnlineSpeedRaceEventManager)Races).longestRaceSeconds = 3;
                if (OnlineRaceEventManager.ResolveDefinition(Binding) is OnlineDriftRaceDefinition drift) drift.raceDurationSeconds = 0; // the least
            });
        StartRace();
        var cid = peers[2];
        if (silence > 0) PeerTown.Interrupt(cid, cid.Ask(static () => RaceSessionInstance.SecondsUntil(Races.Session!.RaceEndTick)) + silence);
        Assert.True(town.RunUntil(() => cid.Ask(static () => RaceSessionInstance.SecondsUntil(Races.Session!.RaceEndTick)) < 0.04f, 12), "No end");
        cid.Do(static () => Races.Session!.RequestSetFinishScore((RoomRunner.CurrentTick - Races.Session!.RaceStartTick) * RoomRunner.TickLength, 400));
        Assert.True(town.RunUntil(() => cid.Ask(static () => Screens.resultView.IsVisible), 5 + silence), "No result");
        Assert.Equal(1, cid.Ask(static () => place));
        Assert.False(cid.Ask(Reads, "0 points"), "Who was not home in time had more, and nobody knows how many");
    }

    [Fact]
    public void Whoever_is_not_on_the_grid_at_the_start_has_his_money_back_and_reads_why()
    {
        Meet(Speed);
        var bob = peers[1];
        bob.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        bob.Do(OpenBooks);
        OpenLobby();
        Everybody("Three in the lobby", static () => Drivers == 3);
        bob.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
        Everybody("The race is on", static () => State == RaceSessionState.Active || Races.Session == null);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.Session == null && !Screens.lobbyView.IsVisible), 5), "He still waits");
        Assert.Equal((Wallet, "Race is on"), (bob.Ask(static () => CurrencyManager.Cash), bob.Ask(static () => InfoToast.Instance!.infoToastText.Content)));
        Assert.Equal(2, peers[0].Ask(static () => Drivers));
    }

    [Fact]
    public void Whose_line_broke_in_the_lobby_has_his_money_back_and_reads_why_he_is_out()
    {
        Meet(Speed);
        var bob = peers[1];
        bob.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        OpenLobby();
        Everybody("Three in the lobby", static () => Drivers == 3);
        peers[0].Do(static () => Races.Session!.minimumParticipantsToStart = 99);
        PeerTown.Lose(bob);
        town.Run(1);
        town.Return(bob);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.Session == null && !Screens.lobbyView.IsVisible), 2), "He still waits");
        Assert.Equal((Wallet, "You lost the connection."), bob.Ask(static () => (CurrencyManager.Cash, InfoToast.Instance!.infoToastText.Content)));
    }

    [Fact]
    public void Whoever_goes_to_the_menu_out_of_the_lobby_does_not_read_that_he_lost_the_connection()
    {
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
    public void Whoever_asks_in_the_moment_of_the_start_has_his_money_back_at_once()
    {
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        cid.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        Assert.True(ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.TryJoinLobby(Binding))), "No way in");
        Assert.True(town.RunUntil(() => ann.Ask(static () => State == RaceSessionState.Active), 15), "No start");
        Assert.True(cid.Ask(static () => Races.TryJoinLobby(Binding)), "He already knows that it has begun");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.Session == null), 2), "He still waits");
        Assert.Equal((Wallet, "Race is on"), (cid.Ask(static () => CurrencyManager.Cash), cid.Ask(static () => InfoToast.Instance!.infoToastText.Content)));
    }

    [Fact]
    public void Whoever_stands_before_the_grid_and_does_not_race_blocks_nobody()
    {
        Meet(Speed);
        OpenLobby();
        var (bob, cid) = (peers[1], peers[2]);
        Everybody("Three in the lobby", static () => Own.IsReady);
        cid.Do(static () => Races.RequestExit());
        cid.Do(static () => TeleportManager.TeleportVehicleWorld(VehicleManager.UsedInstance, new(5, 0.5f, 7), Quaternion.Identity)); // in front of Bob's place
        Assert.True(town.RunUntil(() => bob.Ask(static () => State == RaceSessionState.Active && !Races.HasCountdown), 12), "No race");
        bob.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(static () => place == 1), 10), $"He stands in the way: {bob.Ask(Sight)}");
    }

    [Fact]
    public void Whose_borrowed_car_is_taken_back_before_the_start_keeps_nobody_waiting()
    {
        Meet(Speed);
        OpenLobby();
        Everybody("Three on the grid", static () => Own.IsReady);
        peers[1].Do(static () => RoomRunner.Despawn(VehicleManager.UsedInstance!.NetworkedObject));
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => Drivers == 2 && State == RaceSessionState.Waiting), 2), "They wait for him");
    }

    static bool IsRefusedAnother() => OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync("coupe~1")
        is { IsCompletedSuccessfully: true, Result: OwnedCarSwitchResult.Denied };

    [Theory]
    [InlineData(false, false)]
    [InlineData(true, false)]
    [InlineData(true, true)]
    [InlineData(false, false, true)]
    [InlineData(true, false, true)]
    public void Nobody_takes_his_car_back_from_under_whoever_races_in_it(bool leaves, bool returns, bool getsOut = false)
    {
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        cid.Do(static () => RoomRunner.Despawn(VehicleManager.UsedInstance!.NetworkedObject));
        cid.Do(static () => new SceneObject("cars").Add<OwnedCarSwitchCoordinator>());
        bob.Do(static () => VehicleManager.UsedInstance!.VehicleOwnerUserId = "cid");
        bob.Do(static () => RoomRunner.PlayerLeft += static _ => VehicleManager.OnRemoteUserLeft("cid"));
        peers.Remove(cid);
        StartRace();
        if (getsOut)
        {
            bob.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
            Assert.True(town.RunUntil(() => cid.Ask(static () => !VehicleManager.FindVehicleOwnedBy("cid")!.HasDriver)), "He does not get out");
            town.Run(2);
        }
        Assert.True(cid.Ask(IsRefusedAnother));
        if (leaves)
        {
            Assert.Equal(0, cid.Ask(static () => VehicleManager.PrepareForLocalLeave_DespawnOwnedVehicles("cid").Count));
            town.Vanish(cid);
            if (returns) town.Enter("cid", Prepare);
        }
        if (getsOut)
        {
            town.Run(1);
            bob.Do(static () => CharacterManager.LocalInstance!.Sit(VehicleManager.FindVehicleOwnedBy("cid")!));
            Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.UsedInstance != null)), "He does not get in again");
        }
        bob.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(static () => place == 1), 15), "He never finishes");
        town.Run(0.5);
        if (!leaves) Assert.False(cid.Ask(IsRefusedAnother));
        else
        {
            if (!returns) bob.Do(static () => VehicleManager.OnRemoteUserLeft("cid"));
            Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.FindVehicleOwnedBy("cid") == null), 2), "It stays for ever");
        }
    }

    [Fact]
    public void Nobody_takes_his_car_back_from_under_whoever_drives_an_event_alone_in_it()
    {
        var (bob, cid) = LendForAnEvent();
        Assert.True(cid.Ask(IsRefusedAnother), "The car goes, and the event with it");
        bob.Do(static () => Screens.IsEnabled = true); // the screens say that it is over
        town.Run(0.5);
        Assert.False(cid.Ask(IsRefusedAnother), "He never has it back");
    }

    [Fact]
    public void Whoever_buys_a_car_while_his_own_is_lent_for_an_event_has_it_at_once()
    {
        var (bob, cid) = LendForAnEvent();
        cid.Do(static () =>
        {
            var bought = RoomRunner.Spawn(CarTemplate.NameOf("coupe"),
                static car => car.Get<VehicleManager>()!.VehicleOwnerUserId = "cid", RoomRunner.LocalPlayer).Get<VehicleManager>()!;
            enforcement = OwnedCarSwitchCoordinator.Instance!.EnforceSingleCarAfterPurchaseAsync(bought);
        });
        town.Run(1);
        Assert.True(cid.Ask(static () => enforcement is { IsCompletedSuccessfully: true, Result: < OwnedCarSwitchResult.Busy }), "He reads that it failed");
        Assert.True(bob.Ask(static () => VehicleManager.UsedInstance != null), "The lent car goes, and the event with it");
        cid.Do(static () => VehicleManager.All.First(static car => car.IsLentToRacer).carManager.carValuesManager.ownedCarKey = "coupe~1");
        Assert.True(cid.Ask(IsRefusedAnother), "He fetches the lent one, which then stands here twice");
        bob.Do(static () => Screens.IsEnabled = true);
        Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.UsedInstance == null), 2), "It stays for ever");
    }

    static Task<OwnedCarSwitchResult>? enforcement;

    (PeerWorld Friend, PeerWorld Owner) LendForAnEvent()
    {
        Meet(Speed);
        var (bob, cid) = (peers[1], peers[2]);
        cid.Do(static () => RoomRunner.Despawn(VehicleManager.UsedInstance!.NetworkedObject));
        cid.Do(static () => new SceneObject("cars").Add<OwnedCarSwitchCoordinator>());
        bob.Do(static () => VehicleManager.UsedInstance!.VehicleOwnerUserId = "cid");
        bob.Do(static () => (Screens.IsEnabled, CharacterManager.LocalInstance!.IsInOwnEvent) = (false, true));
        town.Run(0.5);
        return (bob, cid);
    }

    /// <summary>The entrance lies on the grid, so latecomers would drive right into those who wait.</summary>
    [Fact]
    public void Nobody_is_shoved_off_the_grid_before_the_start()
    {
        Meet(Speed);
        OpenLobby();
        Everybody("Three on the grid", static () => Own.IsReady);
        Assert.True(town.RunUntil(() => peers[1].Ask(static () => !VehicleManager.UsedInstance!.IsIntangible || IsUnderway()), 20), "No race");
        Assert.True(peers[1].Ask(IsUnderway), "He can be hit where he waits");

        static bool IsUnderway() => State == RaceSessionState.Active && !Races.HasCountdown;
    }

    static void Travel() => TeleportManager.TeleportVehicleWorld(VehicleManager.UsedInstance, new(1900, 0.5f, 0), Quaternion.Identity);

    [Fact]
    public void Whoever_travels_from_the_grid_has_left_the_race_and_has_his_money_back()
    {
        Meet(Drag);
        OpenLobby();
        var bob = peers[1];
        Assert.True(town.RunUntil(() => bob.Ask(static () => Own.IsReady), 5), "He never stands on the grid");
        bob.Do(Travel);
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => State == RaceSessionState.Active), 12), "No race");
        Assert.Equal((false, Wallet, 2), (bob.Ask(static () => Own.Occupied), bob.Ask(static () => CurrencyManager.Cash), peers[0].Ask(static () => Drivers)));
    }

    [Fact]
    public void An_answer_that_comes_too_late_takes_nobody_out_of_a_race()
    {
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
        peers.Remove(cid);
        OpenLobby();
        Assert.True(town.RunUntil(() => bob.Ask(static () => Own.Occupied), 2), "He is not in the lobby");
        cid.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
        town.Run(1);
        Assert.Equal((true, false), bob.Ask(static () => (Own.Occupied, TeleportManager.Instance!.IsAwaitingResponseFrom(new(3)))));
        bob.Do(static () => TeleportManager.Instance!.TeleportToPlayerNow(CharacterManager.FindByPlayerRef(new(3)))); // "Visit", in the list of friends
        town.Run(1);
        Assert.True(bob.Ask(static () => Own.Occupied), "A visit takes him out of the race without a word");
    }

    /// <summary>The most points win, so a driver who has finished waits for the others, and may look around.</summary>
    [Fact]
    public void Whoever_has_finished_keeps_his_place_wherever_he_goes()
    {
        Meet(Drift);
        foreach (var peer in peers) peer.Do(OpenBooks);
        StartRace();
        var bob = peers[1];
        bob.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(HasFinished), 10), "He never finishes");
        Assert.False(bob.Ask(static () => OnlineRaceEventManager.IsLocalExitButtonAvailable));
        bob.Do(Travel);
        town.Run(6); // after this, only the finish can make a ghost of Bob
        Assert.True(bob.Ask(static () => VehicleManager.UsedInstance!.IsIntangible), "Who parks behind the line bars the others the way to it");
        foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.True(town.RunUntil(() => bob.Ask(static () => !VehicleManager.UsedInstance!.IsIntangible), 8), "He remains a ghost");
        Assert.Equal(1, bob.Ask(static () => place));
        Assert.All(peers, static peer => Assert.Equal("bob", JsonNode.Parse(peer.Ask(Word))!["user_id"]!.GetValue<string>())); // and Bob gets the pot
    }

    [Fact]
    public void Whoever_leaves_a_lobby_whose_host_has_died_enters_another_at_once()
    {
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        Assert.True(town.RunUntil(() => ann.Ask(static () => EventManagerBase.TryStartEventByKey(Drag, default)), 2), "No other lobby");
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No lobby");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.TryJoinLobby(Binding)), 5), "No way in");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Drivers == 2), 5), "He is not in");
        Leave(bob, How.Killed);
        cid.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.Session == null), 2), "He waits for somebody dead");
        cid.Do(static race => kind = Enum.Parse<EventMode>(race), Drag);
        Assert.True(cid.Ask(static () => Races.TryJoinLobby(Binding)), "The other lobby is closed to him");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Own.Occupied && Screens.lobbyView.IsVisible), 2), "The dead one holds him");
    }

    [Fact]
    public void Whoever_leaves_a_lobby_whose_host_has_died_opens_his_own_at_once_and_the_other_guest_comes_over()
    {
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No lobby");
        foreach (var guest in new[] { ann, cid })
        {
            Assert.True(town.RunUntil(() => guest.Ask(static () => Races.TryJoinLobby(Binding)), 5), "No way in");
            Assert.True(town.RunUntil(() => guest.Ask(static () => Own.Occupied), 5), "He is not in");
        }
        Leave(bob, How.Killed);
        ann.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => ann.Ask(static () => Races.Session == null), 2), "She waits for somebody dead");
        Assert.True(town.RunUntil(() => ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 3), "No lobby of her own");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Drivers == 2) && cid.Ask(static () => Drivers == 2 && Own.Occupied), 40), "They do not meet");
    }

    [Fact]
    public void A_race_can_be_opened_at_once_though_whoever_kept_the_list_of_races_has_died()
    {
        Meet(Speed);
        Leave(peers[0], How.Killed);
        Assert.True(town.RunUntil(() => peers[0].Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 2), "No lobby");
        Assert.True(town.RunUntil(() => peers[1].Ask(static () => Races.TryJoinLobby(Binding)), 2), "No way in");
        Everybody("One lobby", static () => Screens.lobbyView.IsVisible && Drivers == 2);
    }

    /// <summary>Neither found a peer with authority over the list of races, and both have invited a friend at once.</summary>
    [Fact]
    public void Whoever_has_invited_somebody_stays_in_her_lobby_until_he_answers()
    {
        Meet(Speed);
        Leave(peers[0], How.Killed);
        var opened = new HashSet<PeerWorld>();
        Assert.True(town.RunUntil(() =>
        {
            foreach (var peer in peers.Except(opened).ToArray())
                if (peer.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default))) opened.Add(peer);
            return opened.Count == 2;
        }, 2), "No two lobbies");
        var cid = peers[1];
        cid.Do(static () => Races.Session!.PendingInvites.Set(new(1), new() { Expiry = RoomRunner.CurrentTick + 120 }));
        Assert.False(town.RunUntil(() => !cid.Ask(static () => IsIn && Races.Session!.HasStateAuthority), 1.5), "She is in and out");
        Everybody("One lobby", static () => Screens.lobbyView.IsVisible && Drivers == 2, 5);
    }

    /// <summary>Ann's game receives the request for a lobby only when Bob has already opened his own.</summary>
    [Fact]
    public void Whoever_keeps_the_list_of_races_comes_into_a_lobby_that_was_opened_while_her_line_was_broken()
    {
        Meet(Speed);
        var (ann, bob) = (peers[0], peers[1]);
        PeerTown.Interrupt(ann, 1.5);
        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 1.4), "No lobby");
        Assert.True(town.RunUntil(() => ann.Ask(static () => RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _)), 2), "She sees none");
        town.Run(0.4);
        Assert.True(ann.Ask(static () => Races.TryJoinLobby(Binding)), "No way in");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Drivers == 2 && Own.Occupied), 2), "She is in another lobby");
    }

    /// <summary>The other driver's connection is only bad. The result must not wait for news of a car that stands still.</summary>
    [Fact]
    public void The_winner_has_his_result_at_once_though_another_stands_still_on_a_bad_line()
    {
        Meet(Speed);
        town.Room.Quality = new(Delay: 0.12, Jitter: 0.06, Loss: 0.05);
        StartRace();
        town.Run(3);
        var ann = peers[0];
        ann.Do(static () => InputManager.GasInput = 1);
        Assert.True(town.RunUntil(() => ann.Ask(HasFinished), 10), "She never finishes");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Screens.resultView.IsVisible), 2), "She waits for somebody who is there");
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // to the menu, while the others still drive
    public void Whoever_has_finished_gets_at_least_the_last_prize_when_the_room_is_gone_or_he_leaves_it(bool leaves)
    {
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
                if (leaves) Races.IsEnabled = false;
                RoomRunner.Leave();
            }, leaves);
        town.Run(0.2);
        Assert.Equal((Wallet + 300, Wallet), (bob.Ask(static () => CurrencyManager.Cash), cid.Ask(static () => CurrencyManager.Cash)));
    }

    static string? fault;

    [Fact]
    public void Whoever_goes_to_the_menu_before_the_start_has_left_the_race()
    {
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
    public void Nobody_holds_up_a_race_by_coming_and_going()
    {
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
    public void Everybody_presses_rematch_at_once_and_all_meet_in_one_lobby()
    {
        Meet(Speed);
        OpenLobby(forPot: false);
        for (int race = 0; race < 2; race++)
        {
            Everybody("The race is on", static () => State == RaceSessionState.Active);
            foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
            Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
            foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 0);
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
    public void Whose_borrowed_car_has_left_in_the_race_reads_that_a_rematch_needs_one()
    {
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

    static float longestCountdown; // s

    [Fact]
    public void Nobody_reads_one_second_too_many_before_the_start()
    {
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
        foreach (var peer in peers)
            peer.Do(static () => EventStateController.Instance!.EventActivated += static _ => runsEarly = ((IEventScoreProvider)Races).HasScore);
        StartRace(forPot: false);
        Assert.All(peers, static peer => Assert.False(peer.Ask(static () => runsEarly)));
    }

    static void HearOfInvitations()
    {
        var screen = Canvas.New("road").Area;
        NotificationPanel.Build(screen);
        InfoToast.Build(screen);
    }

    static bool IsInvited => NotificationPanel.Instance!.IsVisible;

    /// <summary>Otherwise the guest would stand alone on a grid at the other end of the island.</summary>
    [Fact]
    public void Nobody_is_invited_any_more_by_somebody_who_has_left()
    {
        var (ann, bob) = MeetAtLobby();
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited)), "No invitation");
        town.Run(1);
        Assert.True(bob.Ask(static () => IsInvited));
        ann.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => bob.Ask(static () => !IsInvited), 1), "He is still invited");
    }

    [Fact]
    public void Whoever_is_invited_over_a_broken_line_has_all_his_time_to_answer()
    {
        var (ann, bob) = MeetAtLobby();
        PeerTown.Interrupt(ann, 6);
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => bob.Ask(static () => IsInvited), 8), "No invitation");
        town.Run(3);
        Assert.True(bob.Ask(static () => IsInvited), "No time to answer");
        Assert.True(town.RunUntil(() => bob.Ask(static () => !IsInvited), 4), "He is asked for ever");
    }

    [Fact]
    public void Whoever_follows_an_invitation_over_a_result_drives_the_next_race()
    {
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
        EverybodyTaps(Key.Y);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.lobbyView.IsVisible), 5), "No lobby");
        Assert.False(bob.Ask(static () => Screens.resultView.IsVisible || EventUIController.ShowsResult));
    }

    [Fact]
    public void Whoever_is_not_let_in_by_an_invitation_reads_on_in_his_result_and_can_drive_after_it()
    {
        Meet(Speed);
        var (ann, bob, cid) = (peers[0], peers[1], peers[2]);
        bob.Do(HearOfInvitations);
        OpenLobby();
        Everybody("The race is on", static () => State == RaceSessionState.Active);
        foreach (var peer in peers) peer.Do(static () => InputManager.GasInput = 1);
        Everybody("Everybody is home", static () => Races.Session == null && Screens.resultView.IsVisible, 25);
        Assert.True(town.RunUntil(() => ann.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No second lobby");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.TryJoinLobby(Binding)), 5), "No way in");
        Assert.True(town.RunUntil(() => ann.Ask(static () => Races.Session!.SecondsInLobby > 0), 5), "No countdown");
        ann.Do(static () => Races.TryInviteEveryone());
        Assert.True(town.RunUntil(() => ann.Ask(static () => Races.Session!.SecondsInLobby < 0.05f)), "No start");
        bob.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.IsBusy), 1), "He has not asked");
        Assert.True(town.RunUntil(() => bob.Ask(static () => !Races.IsBusy), 10), "He still waits");
        Assert.Equal((true, true), bob.Ask(static () => (Screens.resultView.IsVisible, EventUIController.ShowsResult)));
        EverybodyTaps(Key.Escape);
        Assert.False(bob.Ask(static () => EventUIController.ShowsResult || VehicleManager.UsedInstance!.carManager.carController.IsHeldForRace));
    }

    [Fact]
    public void An_invitation_ends_with_the_start()
    {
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

    static bool TryFollow(string race) => OnlineRaceEventManager.TryResolveManager(Enum.Parse<EventMode>(race), out var races)
        && races.TryJoinLobby(EventSceneRegistry.Bindings.First(binding => binding.EventKey == race));

    [Theory, InlineData(""), InlineData(Drag), InlineData(Drag, true), InlineData(Raceway.SecondSpeedRace)]
    public void Whoever_accepts_an_invitation_in_an_event_of_his_own_has_left_that(string lobby, bool isCids = false)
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
        Assert.True(town.RunUntil(() => bob.Ask(static () => Screens.lobbyView.IsVisible && IsIn && Races.Session!.TrackKey == Binding.TrackKey), 5),
            "No lobby");
        town.Run(1);
        Assert.False(bob.Ask(static () => EventStateController.Instance!.HasActiveOfflineSession || EventUIController.ShowsResult), "The lobby is covered");
        Assert.Equal((true, 1), bob.Ask(static () => (Own.Occupied, EventStateController.Instance!.ActiveSessionCount)));
    }

    [Fact]
    public void Whoever_has_said_no_can_be_invited_again_at_once()
    {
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
    public void Whoever_invites_somebody_out_of_an_event_of_his_own_reads_that_he_does_not_come()
    {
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

    void EverybodyTaps(Key key)
    {
        foreach (bool isDown in (bool[])[true, false])
        {
            foreach (var peer in peers) peer.Do(static press => Devices.ReportKey((Key)press.Item1, press.Item2), ((int)key, isDown));
            town.Run(1 / 60.0);
        }
    }

    [Fact]
    public void Whoever_begins_an_event_while_his_lobby_opens_wants_it_no_more()
    {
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
    public void Who_leaves_the_lobby_takes_his_money_along()
    {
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
        Everybody("No lobby, and everybody has his money", static () =>
            CurrencyManager.Cash == Wallet && !RaceSessionTracker.Instance!.TryGetSession(kind, Binding.TrackKey, out _));

        Assert.True(town.RunUntil(() => bob.Ask(static () => EventManagerBase.TryStartEventByKey(Binding.EventKey, default)), 5), "No second lobby");
        Assert.True(town.RunUntil(() => cid.Ask(static () => Races.TryJoinLobby(Binding)), 5), "A guest sees no lobby");
        Assert.True(town.RunUntil(() => bob.Ask(static () => Drivers == 2), 5), "Nobody comes");
        bob.Do(static () => Races.RequestExit());
        Assert.True(town.RunUntil(() => cid.Ask(static () => IsIn && Races.Session!.HasStateAuthority), 5), "The lobby is without a host");
        Assert.True(town.RunUntil(() => bob.Ask(static () => Races.TryJoinLobby(Binding)), 5), "The host cannot come back as a guest");
        town.Run(0.5);
        Assert.Equal(Wallet - Fee, bob.Ask(static () => CurrencyManager.Cash));
        bob.Do(static () => GameLoop.Quit());
        Assert.Equal(Wallet, bob.Ask(static () => CurrencyManager.Cash));
        Assert.True(town.RunUntil(() => cid.Ask(static () => RoomRunner.Players.Count == 2 && Drivers == 1), 1), "Others still see whoever closed the game");
    }
}
