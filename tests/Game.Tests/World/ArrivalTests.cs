/*
 * Puts simulated players into a shared town and checks where their cars and characters end up
 * after teleports, respawns, car calls and workshop entries. A test lets players enter, changes
 * one player's game through Do, advances the town with Run or RunUntil, and reads the result
 * through Ask. The static helpers Mine, Other and FromSquare look at the game whose delegate is
 * running, so they belong inside Do or Ask. Some tests use the town field with its bad connection,
 * others make a PeerTown of their own. Requests address Ann as player 1, so she has to enter
 * first.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Tests.Navigation;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.World;
using Kestrava.Game.World.Spawning;
using Kestrava.Game.World.Teleports;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.World;

/// <summary>Friends travel to one place, over a bad connection.</summary>
public sealed class ArrivalTests : IDisposable
{
    static readonly Vector3 square = new(100, 0, 100);

    static readonly string[] names = ["ann", "bob", "cid", "dan"];
    /// <summary>
    /// xUnit creates a new instance of the class for every test case, so no case sees players or
    /// cars left by another, and Dispose ends the town after each.
    /// </summary>
    readonly PeerTown town = new(new(Delay: 0.2, Jitter: 0.03, Loss: 0.1));

    public void Dispose() => town.Dispose();

    /// <summary>
    /// Null until the player has a car, which is why the tests wait for UsedInstance before they
    /// use this.
    /// </summary>
    static VehicleManager Mine => VehicleManager.UsedInstance!;
    /// <summary>
    /// Height is left out, so a car that stands a little above the ground is not counted as off the
    /// spot: (103, 1, 104) is 5 away.
    /// </summary>
    static float FromSquare() => ((Mine.Transform.Position - square) with { Y = 0 }).Length();
    static void Travel() => TeleportManager.RequestCurrentPlayerToWorldPose(square, Quaternion.Identity);

    /// <summary>Ann's screen has room for one question, and another message may cover it by then.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_teleport_request_is_declined_when_another_player_asks(bool isCoveredMeanwhile)
    {
        // The order of entry matters, as AskAnn addresses player 1. The friends start at x = 0, 8
        // and 16, so their cars have room beside each other.
        PeerWorld[] friends = [.. names.Take(3).Select((name, i) => town.EnterOnFoot(name, i * 8, static () => Walkers.Prepare()))];
        foreach (var friend in friends)
        {
            friend.Do(Walkers.BringCar);
            friend.Do(static () => new SceneObject("ways").Add<TeleportManager>());
        }
        // Only Ann gets a panel, because only her screen is examined.
        friends[0].Do(static () => NotificationPanel.Build(Canvas.New("notices").Area));
        Assert.True(town.RunUntil(() => friends.All(static friend => friend.Ask(static () => VehicleManager.UsedInstance != null)), 10));

        friends[1].Do(AskAnn);
        // Bob's question has to be on the screen before the next step, or there would be nothing
        // for Cid's to replace.
        Assert.True(town.RunUntil(() => friends[0].Ask(IsAsked)));
        if (isCoveredMeanwhile)
            friends[0].Do(static () => NotificationPanel.Instance!.Show(
                NotificationType.NotificationTime1, "LOW FUEL", "", NotificationIcon.Fuel));
        friends[2].Do(AskAnn);
        // No button is pressed on Ann's panel, so Bob's wait must end without her doing anything.
        Assert.True(town.RunUntil(() => !friends[1].Ask(IsWaiting), 3));
        // Declining both requests would also end Bob's wait, so Cid must still be waiting and a
        // question must still be visible to Ann.
        Assert.True(friends[2].Ask(IsWaiting) && friends[0].Ask(IsAsked));

        static void AskAnn() => TeleportManager.Instance!.RequestTeleportTo(new(1), 5, 0);
        static bool IsWaiting() => TeleportManager.Instance!.IsAwaitingResponseFrom(new(1));
        // The pattern is false for an empty panel too, and the decline button tells a question
        // from a plain message such as the one about fuel.
        static bool IsAsked() => NotificationPanel.Instance!.Current is { ShowDeclineButton: true };
    }

    /// <summary>Players who rejoin get a new number in the room, but must still be recognised.</summary>
    [Fact]
    public void Rejoining_does_not_reset_the_limit_of_teleport_requests()
    {
        using var room = new PeerTown();
        PeerWorld ann = EnterByCar(room, "ann", 0), bob = EnterByCar(room, "bob", 8);
        ann.Do(static () => NotificationPanel.Build(Canvas.New("notices").Area));
        // Five questions are shown and declined, which uses up the limit; the sixth, after the
        // loop, must stay hidden.
        for (int i = 0; i < 5; i++)
        {
            // IsAsked also sends the request, so every call counts towards the limit.
            Assert.True(IsAsked(room, ann, bob));
            ann.Do(static () => NotificationPanel.Instance!.TriggerDecline());
            // Gives the answer time to reach Bob before he asks again.
            room.Run(1);
        }
        Assert.False(IsAsked(room, ann, bob));
        room.Vanish(bob);
        // The new Bob shares only his name with the one who vanished, so a limit kept by player
        // number would let this request through.
        Assert.False(IsAsked(room, ann, EnterByCar(room, "bob", 8)));
    }

    [Fact]
    public void Teleport_requests_from_muted_players_are_not_shown()
    {
        using var room = new PeerTown();
        PeerWorld ann = EnterByCar(room, "ann", 0), bob = EnterByCar(room, "bob", 8), cem = EnterByCar(room, "cem", 16);
        ann.Do(static () =>
        {
            NotificationPanel.Build(Canvas.New("notices").Area);
            // The mute is set by name and only in Ann's game; Bob can still send his request.
            new SceneObject("chat").Add<ChatService>().Mute("bob");
        });
        Assert.False(IsAsked(room, ann, bob));
        // Cem is the counter-check: without him, a panel that shows nothing at all would pass the
        // test for Bob.
        Assert.True(IsAsked(room, ann, cem));
        ann.Do(static () =>
        {
            // Cem's question must go first, since IsAsked accepts whatever is on the panel and
            // would otherwise succeed at once.
            NotificationPanel.Instance!.TriggerDecline();
            ChatService.Instance!.Unmute("bob");
        });
        room.Run(8); // Bob's first question has expired
        Assert.True(IsAsked(room, ann, bob));
    }

    /// <summary>
    /// Returns only when the player sits in a car and can send requests. It builds no notification
    /// panel, so a test that looks at one has to add it first.
    /// </summary>
    static PeerWorld EnterByCar(PeerTown room, string name, float x)
    {
        var player = room.EnterOnFoot(name, x, static () => Walkers.Prepare());
        player.Do(Walkers.BringCar);
        player.Do(static () => new SceneObject("ways").Add<TeleportManager>());
        Assert.True(room.RunUntil(() => player.Ask(static () => VehicleManager.UsedInstance != null), 10));
        return player;
    }

    /// <summary>
    /// Sends a request to player 1 and reports whether a notice appears in time. The first player
    /// must be number 1, own a panel and have nothing on it, because any notice counts as the
    /// question. A false result takes the full waiting time.
    /// </summary>
    static bool IsAsked(PeerTown room, PeerWorld first, PeerWorld by)
    {
        by.Do(static () => TeleportManager.Instance!.RequestTeleportTo(new(1), 5, 0));
        return room.RunUntil(() => first.Ask(static () => NotificationPanel.Instance!.Current is not null), 3);
    }

    /// <summary>
    /// The players start 200 apart. If each were simply sent to where the other had been, they
    /// would swap places and still be 200 apart.
    /// </summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Two_players_who_teleport_to_each_other_at_once_meet(bool haveAsked)
    {
        using var room = new PeerTown();
        PeerWorld[] friends = [EnterByCar(room, "ann", 0), EnterByCar(room, "bob", 200)];
        room.Run(1);
        if (haveAsked)
        {
            // Panels come first in both games, so that neither question arrives where nothing can
            // show it.
            foreach (var friend in friends) friend.Do(static () => NotificationPanel.Build(Canvas.New("notices").Area));
            foreach (var friend in friends) friend.Do(static () => TeleportManager.Instance!.RequestTeleportTo(Other, 5, 0));
            // Both questions must be visible before either is accepted; otherwise one journey
            // could be over before the other begins.
            Assert.True(room.RunUntil(() => friends.All(static friend => friend.Ask(static () => NotificationPanel.Instance!.Current is not null)), 3));
            // The town does not run between the two clicks, so neither player has seen the other
            // move when accepting.
            foreach (var friend in friends) friend.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
        }
        else foreach (var friend in friends) friend.Do(static () => TeleportManager.Instance!.TeleportToPlayerNow(CharacterManager.FindByPlayerRef(Other)));
        room.Run(4);
        // Below 2 the cars would stand in each other, and above 15 the players would not have met.
        Assert.InRange(Vector3.Distance(friends[0].Ask(static () => Mine.Transform.Position), friends[1].Ask(static () => Mine.Transform.Position)), 2, 15);
    }

    [Fact]
    public void A_teleport_request_delayed_by_a_connection_loss_still_works()
    {
        using var room = new PeerTown();
        PeerWorld ann = EnterByCar(room, "ann", 0), bob = EnterByCar(room, "bob", 200);
        ann.Do(static () => NotificationPanel.Build(Canvas.New("notices").Area));
        // The interruption starts before Bob asks, so his request is made while he is cut off.
        PeerTown.Interrupt(bob, 6);
        bob.Do(static () => TeleportManager.Instance!.RequestTeleportTo(Other, 5, 0));
        Assert.True(room.RunUntil(() => ann.Ask(static () => NotificationPanel.Instance!.Current is not null), 8), "Ann is not asked");
        // If the question only arrives once the interruption of 6 is over, Ann accepts about 9
        // after Bob asked, and her answer must still count.
        room.Run(3);
        ann.Do(static () => NotificationPanel.Instance!.OnAcceptClicked());
        room.Run(4);
        // They began 200 apart, so this range can only be met if the teleport took place.
        Assert.InRange(Vector3.Distance(ann.Ask(static () => Mine.Transform.Position), bob.Ask(static () => Mine.Transform.Position)), 2, 15);
    }

    [Fact]
    public void A_teleport_request_ends_when_the_other_player_leaves()
    {
        using var room = new PeerTown();
        PeerWorld ann = EnterByCar(room, "ann", 0), bob = EnterByCar(room, "bob", 8);
        bob.Do(static () => TeleportManager.Instance!.RequestTeleportTo(Other, 5, 0));
        room.Run(0.5);
        // Shows that the wait had begun; without this, the last check would also pass if the
        // request had never been made.
        Assert.True(bob.Ask(IsWaiting));
        room.Vanish(ann);
        room.Run(0.5);
        Assert.False(bob.Ask(IsWaiting));

        static bool IsWaiting() => TeleportManager.Instance!.IsAwaitingResponseFrom(new(1));
    }

    /// <summary>
    /// Swaps the numbers 1 and 2: player 1 gets 3 - 1 = 2, and player 2 gets 1. This works only in
    /// a room of two players who have not rejoined.
    /// </summary>
    static PlayerRef Other => new(3 - RoomRunner.LocalPlayer.Number);

    [Fact]
    public void Players_who_teleport_to_one_place_at_once_arrive_side_by_side()
    {
        PeerWorld[] friends = [.. names.Select((name, i) => town.EnterOnFoot(name, i * 8, static () => Walkers.Prepare()))];
        foreach (var friend in friends) friend.Do(Walkers.BringCar);
        // Every game must know all four cars, not just its own, before the friends have to make
        // room for each other.
        Assert.True(town.RunUntil(() => friends.All(friend => friend.Ask(static () =>
            VehicleManager.All.Count == 4 && VehicleManager.UsedInstance != null)), 10));

        // Dan travels alone first, to show that he is moved aside because of the others and not
        // because he was the fourth to enter.
        friends[3].Do(Travel);
        Assert.True(town.RunUntil(() => friends[3].Ask(FromSquare) < 0.5f), "A player alone arrives in the middle of the place");
        // Clears the square again; the new place is about 108 away from it.
        friends[3].Do(static () => TeleportManager.RequestCurrentPlayerToWorldPose(new(0, 0, 60), Quaternion.Identity));
        town.Run(3);

        // All four set off without a step of the town in between, so none can see where another
        // one has arrived.
        foreach (var friend in friends) friend.Do(Travel);
        town.Run(8);
        // Ann keeps the middle of the place, and the others have to give way to her.
        Assert.InRange(friends[0].Ask(FromSquare), 0, 0.5f);
        var places = friends.Select(static friend => friend.Ask(static () => Mine.Transform.Position)).ToArray();
        // Compares each pair once, six pairs for four friends: far enough apart not to overlap,
        // but still near one another.
        for (int i = 0; i < places.Length; i++)
            for (int other = 0; other < i; other++) Assert.InRange(Vector3.Distance(places[i], places[other]), 2, 25);
        // Cars that still overlapped could hide it by being intangible, so all must be solid again
        // by now.
        Assert.All(friends, static friend => Assert.False(friend.Ask(static () => Mine.IsIntangible)));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_player_on_foot_arrives_beside_the_car_or_person_at_the_destination(bool isCar)
    {
        PeerWorld ann = town.EnterOnFoot("ann", 0, static () => Walkers.Prepare()), bob = town.EnterOnFoot("bob", 60, static () => Walkers.Prepare());
        if (isCar) ann.Do(Walkers.BringCar);
        // Waits for the car if there is one. Without a car the condition already holds while
        // UsedInstance is null.
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.UsedInstance != null) == isCar, 10));
        ann.Do(Travel);
        // Asked in Bob's game, not in Ann's: he can only be placed beside her once his own game
        // shows her at the square.
        Assert.True(town.RunUntil(() => bob.Ask(static () =>
            CharacterManager.FindByPlayerRef(new(1)) is CharacterManager ann && ann != null && Vector3.Distance(ann.Transform.Position, square) < 1), 10));
        bob.Do(Travel);
        town.Run(1);
        // Bob has to keep further from the middle of a car than from that of a person, but within
        // 4 of either.
        Assert.InRange(bob.Ask(static () => Vector3.Distance(CharacterManager.LocalInstance!.Transform.Position, square)), isCar ? 1 : 0.7f, 4);
    }

    /// <summary>Every car in front of the workshop's door is intangible, however long it stands there.</summary>
    [Theory]
    [InlineData(0, 1)]
    [InlineData(1, 0)]
    public void A_car_that_enters_an_occupied_workshop_is_placed_beside_the_other_car(int first, int second)
    {
        // Both orders are tried, so that the result cannot depend on which player entered the town
        // first.
        PeerWorld[] friends = [.. names.Take(2).Select((name, i) => town.EnterOnFoot(name, i * 8, static () => Walkers.Prepare()))];
        foreach (var friend in friends)
        {
            friend.Do(Walkers.BringCar);
            friend.Do(static () =>
            {
                // Each game builds its own workshop at the same place, as scene objects made here
                // exist only in the game that runs the delegate.
                var door = new SceneObject("door");
                door.Transform.Position = square;
                IntangibilityAreaTrigger.AddTo(door, new(6, 5, 9));
                // Inside and outside are the same point here, so both cars are sent to the middle
                // of the square and FromSquare measures how far they were moved aside.
                door.Add<Building>(shop => shop.insideSpawnPoint = shop.outsideSpawnPoint = door.Transform);
            });
        }
        Assert.True(town.RunUntil(() => friends.All(static friend => friend.Ask(static () =>
            VehicleManager.All.Count == 2 && VehicleManager.UsedInstance != null)), 10));
        friends[first].Do(DriveIn);
        town.Run(5);
        friends[second].Do(DriveIn);
        town.Run(3);
        // The car that was there first must not be pushed away; only the second one moves aside.
        Assert.InRange(friends[first].Ask(FromSquare), 0, 0.5f);
        Assert.InRange(friends[second].Ask(FromSquare), 2, 8);

        static void DriveIn() => SceneLoader.FindFirst<Building>()!.MoveVehicleInside(Mine);
    }

    /// <summary>
    /// Takes the centre and the full size: a middle height of 3 with a size of 6 gives a wall from
    /// 0 to 6.
    /// </summary>
    static void Build(Vector3 middle, Vector3 size) => new SceneObject("house").Add<BoxCollider>(box => (box.Centre, box.Size) = (middle, size));

    /// <summary>The usual spot lies in the house beside which the friend has parked, or below the roof over the pumps.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_player_who_teleports_to_a_friend_arrives_on_the_friends_road(bool isAtPumps)
    {
        PeerWorld ann = town.EnterOnFoot("ann", 0, static () => Walkers.Prepare()), bob = town.EnterOnFoot("bob", 60, static () => Walkers.Prepare());
        foreach (var friend in (PeerWorld[])[ann, bob])
        {
            // A static lambda cannot capture the test's parameter, so it is handed over as an
            // argument.
            friend.Do(static isAtPumps =>
            {
                // The roof spans heights 4.85 to 5.15 over x from -7 to 7. The wall of the house,
                // in the other case, fills x from 2.8 to 3.2 and is 60 long.
                if (isAtPumps) Build(new(0, 5, 4), new(14, 0.3f, 30));
                else Build(new(3, 3, 0), new(0.4f, 6, 60));
            }, isAtPumps);
            friend.Do(Walkers.BringCar);
        }
        bob.Do(static () => new SceneObject("ways").Add<TeleportManager>());
        Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.All.Count == 2 && VehicleManager.UsedInstance != null), 10));
        town.Run(1);
        bob.Do(static () => TeleportManager.Instance!.TeleportToPlayerNow(CharacterManager.FindByPlayerRef(new(1))));
        // Bob starts at x = 60, so an x below 30 means that the teleport has happened.
        Assert.True(town.RunUntil(() => bob.Ask(static () => Mine.Transform.Position.X < 30), 5));
        var place = bob.Ask(static () => Mine.Transform.Position);
        // With the house, x may be 2 at most, which is Ann's side of the wall at 2.8. The roof
        // leaves both sides open.
        Assert.InRange(place.X, -10, isAtPumps ? 10 : 2);
        // Rules out an arrival on top of the roof, at about 5, or on the house, at 6.
        Assert.InRange(place.Y, -0.2f, 0.3f);
    }

    /// <summary>Ann looks at a wall, or at a parked car, while she picks the car on her phone.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_called_car_arrives_on_the_road_on_the_players_side_of_a_wall(bool isBesideParkedCar)
    {
        var ann = town.EnterOnFoot("ann", 0, static () => Walkers.Prepare());
        ann.Do(static isBesideParkedCar =>
        {
            // The parked car fills z from -6.3 to -1.7 beside Ann. The wall stands at z = 0, 60
            // wide and 6 high.
            if (isBesideParkedCar) Build(new(1.5f, 0.45f, -4), new(1.9f, 0.9f, 4.6f));
            else Build(new(0, 3, 0), new(60, 6, 0.4f));
            CarRegistryHolder.Registry!.TryGetCarById("coupe", out var model);
            // The task is not awaited, because the switch can only go on while the town runs; the
            // wait below sees its result.
            _ = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(CarOwnershipManager.AcquireCar(model));
        }, isBesideParkedCar);
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.All.Count == 1), 10));
        town.Run(1);
        var place = ann.Ask(static () => VehicleManager.All[0].Transform.Position);
        // Behind the wall z would be positive, so -2 is the limit there. A parked car blocks
        // neither direction, so both are allowed.
        Assert.InRange(place.Z, -16, isBesideParkedCar ? 16 : -2);
        Assert.InRange(place.Y, -0.2f, 0.2f);
    }

    /// <summary>A car that fell from a bridge is put back on it; a swimmer cannot climb up there, but can climb a cliff.</summary>
    [Theory]
    [InlineData(true, 50, -4)]
    [InlineData(false, 50, -4)]
    [InlineData(true, 200, -45)]
    [InlineData(false, 200, -4)]
    [InlineData(false, 200, -45, true)]
    public void A_player_who_sinks_respawns_on_the_nearest_reachable_road(bool isInCar, float north, float east, bool isAtCliff = false)
    {
        // The player sinks at x = -40. An expected east of -45 stands for the road close by, from
        // -45 to -37, and -4 for the one further away, from -4 to 4.
        var ann = town.EnterOnFoot("ann", 0, static () => Walkers.Prepare());
        if (isInCar) ann.Do(Walkers.BringCar);
        // The cliff is 8 high and begins at z = 205, just 5 north of the swimmer.
        if (isAtCliff) ann.Do(static () => Build(new(0, 4, 225), new(100, 8, 40)));
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.UsedInstance != null) == isInCar));
        ann.Do(static north =>
        {
            // The spawner is added after the road network is set, so that the network is there
            // from its first moment.
            References.SetWorldBakeRuntimeReferences(new() { navNetwork = SmallTown.Network });
            new SceneObject("spawner").Add<GameSpawner>();
            TeleportManager.RequestCurrentPlayerToWorldPose(new(-40, 0, north), Quaternion.Identity);
        }, north);
        town.Run(2);
        // Proves that the player really got to the water. Ann starts at x = 0, which the cases
        // with -4 would accept as a respawn.
        Assert.InRange(ann.Ask(Place).X, -45, -35);
        ann.Do(static () => GameSpawner.Instance!.RespawnLocalPlayerFromSubmerged(null, null));
        town.Run(2);
        Assert.InRange(ann.Ask(Place).X, east, east + 8);
        Assert.InRange(ann.Ask(Place).Z, north - 5, north + 5);

        static Vector3 Place() => CharacterManager.LocalInstance!.Transform.Position;
    }

    /// <summary>The ground of the square is still loading.</summary>
    static void LoadSlowly()
    {
        // The manifest is set while the manager is being added and stays until HaveLoaded removes
        // it, so a teleport begun in between finds the ground unfinished.
        var world = new SceneObject("world").Add<WorldChunkStreamingManager>(world => world.SetManifest(new()));
        References.WorldStartupCoordinator = world.Object.Add<WorldStartupCoordinator>(ground => ground.streamingManager = world);
    }

    /// <summary>
    /// Ends what LoadSlowly began, and must run in the same player's game after it.
    /// </summary>
    static void HaveLoaded() => References.WorldChunkStreamingManager!.SetManifest(null);

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_player_who_gets_in_or_out_before_a_teleport_stays_with_the_car(bool getsOut)
    {
        var ann = town.EnterOnFoot("ann", 0, static () => Walkers.Prepare());
        ann.Do(Walkers.BringCar);
        Assert.True(town.RunUntil(() => ann.Ask(static () => VehicleManager.UsedInstance != null)));
        town.Run(4);
        ann.Do(static () => Mine.ChangeLockState()); // locked, so that it stays hers without her, too
        // The starting state is the opposite of what is tested: whoever is to get in during the
        // teleport must first be outside.
        if (!getsOut) ann.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
        town.Run(2);
        // Has to come before the journey, which could otherwise be over before Ann changes places.
        ann.Do(LoadSlowly);
        ann.Do(Travel);
        town.Run(0.5);
        // Ann changes between car and foot while the teleport is still waiting for the ground.
        if (getsOut) ann.Do(static () => CharacterManager.LocalInstance!.ExitVehicle());
        else ann.Do(static () => CharacterManager.LocalInstance!.EnterVehicle(VehicleManager.All[0], 0));
        town.Run(2);
        ann.Do(HaveLoaded);
        town.Run(3);
        // It does not matter where the two are, only that they are together. If just one had
        // travelled, they would be more than 100 apart.
        Assert.InRange(ann.Ask(static () =>
            Vector3.Distance(CharacterManager.LocalInstance!.Transform.Position, VehicleManager.All[0].Transform.Position)), 0, 5);
    }
}
