/*
 * Simulates several players in one town, each with a PeerWorld of their own, and checks that they
 * agree on who sits where, who has authority over the car and what a player is told. A test gives
 * a peer an action with Do, lets time pass for the town with Run or RunUntil, and reads the result
 * with Ask. Helpers such as Me, Car and Sight answer for the peer that runs them, so they belong
 * inside Do or Ask. Requests need time to travel, so a step that relies on an earlier one first
 * waits until the peers see its effect.
 */
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Cameras;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;
using Kestrava.Game.Tests.Cameras;
using Kestrava.Game.Tests.Driving;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.Vehicles.OwnedCars;
using Kestrava.Game.Vehicles.Sync;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;
using Kestrava.Realtime;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Vehicles;

/// <summary>Ann's friends ride with her, over a connection with delay, jitter and loss, and everybody sees the same people in the same seats.</summary>
public sealed class RidingAlongTests : IDisposable
{
    readonly PeerTown town = new(RoadQuality.Everyday);
    /// <summary>
    /// The order counts: Ann, Bob and Cid are read by index, and the theory about getting out uses
    /// a seat number as an index here as well.
    /// </summary>
    readonly PeerWorld[] all;

    PeerWorld Ann => all[0];
    PeerWorld Bob => all[1];
    PeerWorld Cid => all[2];

    public RidingAlongTests()
    {
        all = [town.EnterOnFoot("ann", 0, Prepare), town.EnterOnFoot("bob", 3, Prepare), town.EnterOnFoot("cid", 6, Prepare)];
        town.Run(0.5);
    }

    public void Dispose() => town.Dispose();

    /// <summary>
    /// Read anew on each use, because the answer depends on the peer in whose world the code runs.
    /// It throws later on if that peer has no local character yet.
    /// </summary>
    static CharacterManager Me => CharacterManager.LocalInstance!;
    /// <summary>
    /// The last car in this peer's list, or null when there is none. With two cars in the world it
    /// means the one listed last, which is why the test with two parked cars looks them up by name
    /// instead.
    /// </summary>
    static VehicleManager? Car => VehicleManager.All.Count > 0 ? VehicleManager.All[^1] : null;

    static void Prepare()
    {
        Walkers.Prepare();
        // Passes a departure on to the vehicle code, which gets the user id first and then the
        // player. The tests on lost connections wait for the seat of a lost player to be shown as
        // empty.
        RoomRunner.PlayerLeft += static player =>
        {
            VehicleManager.OnRemoteUserLeft(RoomRunner.UserIdOf(player));
            VehicleManager.OnRemotePlayerLeft_ClearSeats(player);
        };
    }

    /// <summary>Buys the local player a car: the first one appears with the player at the wheel, another one replaces it.</summary>
    static void DriveOwn(string model)
    {
        // The model has to be an id in the registry, as the result of the lookup is not looked at
        // here.
        CarRegistryHolder.Registry!.TryGetCarById(model, out var car);
        string key = CarOwnershipManager.AcquireCar(car);
        // Both ways start a task and return at once, so the car does not exist yet when this
        // method ends. Callers have to wait, for example with EverybodySees.
        if (Me.IsInVehicle) _ = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(key);
        else _ = Bring(key);

        static async Task Bring(string key)
        {
            // The driver's seat is reserved while the car is being spawned, and the car is
            // registered as the owned one before the player sits down in it.
            var car = await OwnedCarSpawnService.SpawnOwnedCarAsync(key, default, Quaternion.Identity, Me, reserveDriverSeat: true);
            References.SetOwnedVehicle(car);
            Me.Sit(car!);
        }
    }

    /// <summary>The car, the people on its seats as they are shown, and who has authority over it.</summary>
    static string Sight()
    {
        Thread.Sleep(1); // cars are loaded in the background
        if (Car is not VehicleManager car) return "no car";
        // A free seat is shown as "-", a person who already appears on the seat by their id, and
        // one who is assigned but not yet shown there in brackets. So "saloon: ann (bob) - - at
        // ann" differs from "saloon: ann bob - - at ann", and a test that waits for the second
        // also waits for the presentation.
        var people = Enumerable.Range(0, car.SeatCapacity).Select(seat => car.GetPassengerInSeat(seat) is not CharacterManager person ? "-"
            : person.HasAppliedVehicleSeatPresentation(car, seat) ? person.UserId : $"({person.UserId})");
        // The tests expect an empty id when nobody has authority, so such a text ends with "at "
        // and its space, as in "saloon: - - - - at ".
        return $"{car.Name}: {string.Join(' ', people)} at {RoomRunner.UserIdOf(car.NetworkedObject.StateAuthority)}";
    }

    /// <summary>
    /// The names come in this fixed order, whoever got out first. A user whom this peer cannot find
    /// is left out just like one who sits in a car.
    /// </summary>
    static string WhoStands() => string.Join(' ', ((string[])["ann", "bob", "cid"])
        .Where(static user => CharacterManager.FindByUserId(user) is CharacterManager person && !person.IsInVehicle));

    /// <summary>
    /// Waits until Ann, Bob and Cid give exactly this text in the same check, so one peer that lags
    /// behind keeps it waiting. A limit of 0 states that it has to be so already. A fourth player
    /// who joins later is not asked.
    /// </summary>
    void EverybodySees(string sight, double mostSeconds = 10) =>
        Assert.True(town.RunUntil(() => all.All(peer => peer.Ask(Sight) == sight), mostSeconds),
            $"expected {sight}, but they see {string.Join(" | ", all.Select(peer => peer.Ask(Sight)))}");

    /// <summary>
    /// The answer of EnterVehicle is dropped, so a refused request shows up as a sight that does
    /// not come. The car has to exist in this peer's world before the call.
    /// </summary>
    static void Board(int seat) => Me.EnterVehicle(Car!, seat);

    /// <summary>
    /// Leaves Ann at the wheel, Bob on seat 1, Cid on seat 2 and seat 3 free. The friends board
    /// after everybody has seen the car, because Board needs it in their own worlds; the first wait
    /// is longer since the car still has to be loaded.
    /// </summary>
    void AllInAnnsSaloon()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        Bob.Do(Board, 1);
        Cid.Do(Board, 2);
        EverybodySees("saloon: ann bob cid - at ann");
    }

    /// <summary>
    /// The roadster has two seats, so of the three people in the saloon Ann and Bob fit and Cid is
    /// left standing.
    /// </summary>
    [Fact]
    public void Passengers_move_straight_into_the_drivers_next_car_if_it_has_a_seat()
    {
        AllInAnnsSaloon();
        town.Run(1.5);
        Ann.Do(DriveOwn, "roadster");
        string stood = "";
        bool areThere = town.RunUntil(() =>
        {
            // Collects whoever is seen on foot at each check and ignores Cid. The text stays empty
            // if no peer sees Ann or Bob standing between the two cars at a check, which a look at
            // the end alone would miss.
            foreach (var peer in all) stood += peer.Ask(WhoStands).Replace("cid", "").Trim();
            // The count makes sure that the saloon is gone too, as Sight describes just the last
            // car of the list.
            return all.All(peer => peer.Ask(Sight) == "roadster: ann bob at ann" && peer.Ask(static () => VehicleManager.All.Count) == 1);
        }, 30);
        Assert.True(areThere, string.Join(" | ", all.Select(peer => peer.Ask(Sight))));
        Assert.Equal("", stood);
        Assert.True(town.RunUntil(() => all.All(peer => peer.Ask(WhoStands) == "cid")), "Cid has no seat");
        town.Run(0.5);
        var places = all.Select(peer => peer.Ask(static () => CharacterManager.FindByUserId("cid")!.Transform.Position)).ToArray();
        // The third place is where Cid's own game has him, and the other two views may differ from
        // it by less than 0.1.
        Assert.All(places, place => Assert.True(Vector3.Distance(place, places[2]) < 0.1f, string.Join(" | ", places)));
    }

    /// <summary>
    /// Pushes the stick forward and returns the position at that moment. Two calls therefore give
    /// the start and the end of a stretch, and the stick stays pushed until somebody sets the axis
    /// back to 0.
    /// </summary>
    static Vector3 Walk()
    {
        VirtualControls.SetAxis("Vertical", Me, 1);
        return Me.Transform.Position;
    }

    void BobCanWalk()
    {
        var before = Bob.Ask(Walk);
        town.Run(0.5);
        Assert.True(Vector3.Distance(Bob.Ask(Walk), before) > 1, "Bob stands as if frozen");
        // Without this Bob would go on walking during the next part of the test.
        Bob.Do(static () => VirtualControls.SetAxis("Vertical", Me, 0));
    }

    /// <summary>
    /// Covers two ways in which an approach can fail. Each time 0.2 s pass after Bob sets out, so
    /// that he is still on his way when the car is locked or removed, and 3 s later he has to react
    /// to the stick again.
    /// </summary>
    [Fact]
    public void A_player_can_walk_on_when_the_car_they_approach_is_locked_or_removed()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        Bob.Do(static () => Me.EnterByDoor(Car!, 1));
        town.Run(0.2);
        Ann.Do(static () => Car!.ChangeLockState());
        town.Run(3);
        BobCanWalk();
        // ChangeLockState switches back and forth, so the second call unlocks the car for Bob's
        // second approach.
        Ann.Do(static () => Car!.ChangeLockState());
        town.Run(0.5);
        Bob.Do(static () => Me.EnterByDoor(Car!, 1));
        town.Run(0.2);
        Ann.Do(static () => Car!.DespawnWithOccupantCleanup());
        town.Run(3);
        BobCanWalk();
    }

    [Fact]
    public void A_player_who_travels_on_the_way_to_a_car_door_does_not_walk_on_at_the_destination()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        Bob.Do(static () => Me.EnterByDoor(Car!, 1));
        town.Run(0.2);
        // Bob is moved while his walk to the door is still going on. If that walk went on at the
        // destination, he would be further than 0.1 from it after a second.
        Bob.Do(static () => TeleportManager.TeleportCharacterToPose(Me, new(60, 0, 60), Quaternion.Identity, MotionSync.TeleportMotionPolicy.Zero, 0));
        town.Run(1);
        Assert.InRange(Bob.Ask(static () => Vector3.Distance(Me.Transform.Position, new(60, 0, 60))), 0, 0.1f);
    }

    [Fact]
    public void A_player_who_tries_to_enter_a_locked_car_is_told_that_it_is_locked()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        Ann.Do(static () => Car!.ChangeLockState());
        town.Run(1);
        Bob.Do(static () =>
        {
            // The toast has to exist in Bob's world before the key is pressed, as its text is read
            // from there afterwards.
            InfoToast.Build(Canvas.New("toast").Area);
            Car!.TryGetSeatIkHandler(1, out var passengers);
            // Puts Bob on the ground beside seat 1, where the door key can reach the car.
            Me.Transform.Position = CharacterManager.BesideSeat(passengers) with { Y = 0 };
        });
        town.Run(0.1);
        Bob.Do(PressDoorKey);
        Assert.Equal("This car is locked.", Bob.Ask(static () => InfoToast.Instance!.infoToastText.Content));
    }

    [Fact]
    public void Pressing_exit_twice_in_a_standing_car_shows_no_slow_down_message()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        Ann.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        Ann.Do(PressDoorKey);
        town.Run(0.3);
        // Makes sure that the second press comes while Ann is still getting out. If she were
        // outside already, the key would mean getting in, and the empty toast would prove nothing.
        Assert.True(Ann.Ask(static () => Me.IsInVehicle), "Ann is out before the second press");
        Ann.Do(PressDoorKey);
        Assert.Equal("", Ann.Ask(static () => InfoToast.Instance!.infoToastText.Content));
        Assert.True(town.RunUntil(() => !Ann.Ask(static () => Me.IsInVehicle), 5));
    }

    [Fact]
    public void A_player_between_two_cars_enters_the_one_with_the_nearest_door()
    {
        // The cars stand 3.4 apart, and they are spawned without a character, so both are empty.
        Ann.Do(static () => { _ = Park("saloon", 0); _ = Park("hatch", 3.4f); });
        Assert.True(town.RunUntil(() => Ann.Ask(static () => VehicleManager.All.Count) == 2, 30));
        town.Run(1);
        Ann.Do(static () =>
        {
            // The car is picked by name because the two are loaded side by side, and either could
            // be the last in the list.
            VehicleManager.All.Single(static car => car.Name == "saloon").TryGetSeatIkHandler(1, out var passengers);
            Me.Transform.Position = CharacterManager.BesideSeat(passengers) with { Y = 0 };
        });
        town.Run(0.1);
        Ann.Do(PressDoorKey);
        // Ann stands at the door of seat 1 but is expected at the wheel: the nearest door decides
        // on the car, not on the seat.
        Assert.True(town.RunUntil(() => Ann.Ask(static () => Me.isDriver), 15));
        Assert.Equal("saloon", Ann.Ask(static () => Me.currentVehicle!.Name));

        static async Task Park(string model, float x)
        {
            CarRegistryHolder.Registry!.TryGetCarById(model, out var car);
            await OwnedCarSpawnService.SpawnOwnedCarAsync(CarOwnershipManager.AcquireCar(car), new(x, 0, 0), Quaternion.Identity);
        }
    }

    /// <summary>All press the same key on arrival, so the last request may reach a peer that has just given up authority over the car.</summary>
    [Fact]
    public void A_passenger_who_exits_just_after_the_driver_is_seen_outside_by_all()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        // At 60 ticks a second Bob follows Ann after 0, 0.07, 0.13 and 0.23 s, so that his request
        // meets the handover of authority at different moments.
        foreach (int ticks in (int[])[0, 4, 8, 14])
        {
            Bob.Do(Board, 1);
            EverybodySees("saloon: ann bob - - at ann");
            town.Run(1.5);
            Ann.Do(static () => Me.ExitVehicle());
            town.Run(ticks / 60.0);
            Bob.Do(static () => Me.ExitVehicle());
            EverybodySees("saloon: - - - - at ");
            // Empty seats are not enough: each peer also has to find the three characters outside
            // a vehicle.
            Assert.True(town.RunUntil(() => all.All(peer => peer.Ask(WhoStands) == "ann bob cid")),
                string.Join(" | ", all.Select(peer => peer.Ask(WhoStands))));
            // Brings Ann back to the wheel, so that the next round starts from the same sight as
            // the first.
            Ann.Do(Board, 0);
            EverybodySees("saloon: ann - - - at ann");
        }
    }

    [Fact]
    public void A_passenger_returns_to_their_seat_after_a_connection_loss()
    {
        AllInAnnsSaloon();
        PeerTown.Lose(Bob);
        // Ann alone is asked here, because Bob's own view does not change with hers while he is
        // cut off.
        Assert.True(town.RunUntil(() => Ann.Ask(Sight) == "saloon: ann - cid - at ann"), Ann.Ask(Sight));
        town.Return(Bob);
        EverybodySees("saloon: ann bob cid - at ann");
        town.Run(3);
        // Three seconds later the sight has to hold without further waiting, so a seat that is
        // given back and then lost again is noticed.
        EverybodySees("saloon: ann bob cid - at ann", 0);
    }

    /// <summary>
    /// The seat is also the index of the peer who gets out: Ann on 0 or Bob on 1. The last value is
    /// how Cid's sight has to begin afterwards; the name behind "at" is left open, as it differs
    /// between the two cases.
    /// </summary>
    [Theory]
    [InlineData(0, "ann", "saloon: - ")]
    [InlineData(1, "bob", "saloon: ann - ")]
    public void A_player_who_gets_out_is_seen_beside_the_car_not_where_they_got_in(int seat, string user, string left)
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        Bob.Do(Board, 1);
        EverybodySees("saloon: ann bob - - at ann");
        town.Run(1.5);
        // Takes the car about 500 away from where both got in, so the limit of 5 below clearly
        // tells the two places apart.
        Ann.Do(static () => Car!.carManager.motionSync.Teleport(new(500, 1, 0), Quaternion.Identity, MotionSync.TeleportMotionPolicy.Zero));
        town.Run(1);
        all[seat].Do(static () => Me.ExitVehicle());
        Assert.True(town.RunUntil(() => Cid.Ask(Sight).StartsWith(left)), Cid.Ask(Sight));
        // The player who got out is left out of this run, so what Cid sees cannot come from
        // anything that player's game would send later.
        town.Run(2, without: all[seat]); // the game freezes before it sends the position on foot
        var (person, car) = Cid.Ask(static user => (CharacterManager.FindByUserId(user)!.Transform.Position, Car!.Transform.Position), user);
        Assert.True(Vector3.Distance(person, car) < 5, $"the person is seen at {person}, the car at {car}");
    }

    [Fact]
    public void A_driver_who_loses_a_friends_car_to_a_connection_loss_is_told_why()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        town.Run(1.5);
        Ann.Do(static () => Me.ExitVehicle());
        EverybodySees("saloon: - - - - at ");
        Bob.Do(Board, 0);
        EverybodySees("saloon: bob - - - at bob");
        Bob.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        PeerTown.Lose(Bob);
        // Compares the beginning only, since the free seats matter here and not who has authority
        // over the car.
        Assert.True(town.RunUntil(() => Ann.Ask(Sight).StartsWith("saloon: - - - -")), Ann.Ask(Sight));
        town.Run(1);
        town.Return(Bob);
        // Bob's own game has to learn that he no longer sits in the car before the message can be
        // checked.
        Assert.True(town.RunUntil(() => !Bob.Ask(static () => Me.IsInVehicle)), Bob.Ask(Sight));
        town.Run(0.1);
        Assert.Equal("You lost the connection.", Bob.Ask(static () => InfoToast.Instance!.infoToastText.Content));
    }

    [Fact]
    public void Leaving_the_room_from_a_friends_car_shows_no_message_about_the_car()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        var dan = town.EnterOnFoot("dan", 9, Prepare); // joins when the car is already there
        // Dan is not among the three peers that EverybodySees asks, so his view is awaited on its
        // own.
        Assert.True(town.RunUntil(() => dan.Ask(Sight) == "saloon: ann - - - at ann", 30), dan.Ask(Sight));
        dan.Do(Board, 1);
        Assert.True(town.RunUntil(() => dan.Ask(static () => Me.IsInVehicle)), dan.Ask(Sight));
        dan.Do(static () => InfoToast.Build(Canvas.New("toast").Area));
        dan.Do(RoomRunner.Leave);
        // One frame in Dan's world after he has left, in which a message about the car would have
        // the chance to appear.
        dan.Do(static () => GameLoop.Step(1 / 60f));
        Assert.Equal("", dan.Ask(static () => InfoToast.Instance!.infoToastText.Content));
    }

    /// <summary>As when a car that a player has bought arrives while they already ride with a friend.</summary>
    [Fact]
    public void A_player_cannot_sit_in_two_cars()
    {
        AllInAnnsSaloon();
        town.Run(1.5);
        Cid.Do(static () => Me.ExitVehicle());
        EverybodySees("saloon: ann bob - - at ann");
        town.Run(1.5);
        Cid.Do(DriveOwn, "hatch");
        EverybodySees("hatch: cid - - - at cid", 30);
        // The hatch is now the last car in Bob's list, so Car means Cid's hatch while Bob still
        // sits in Ann's saloon. The request has to be refused at once.
        Assert.False(Bob.Ask(static () => Me.EnterVehicle(Car!, 1)));
        town.Run(2);
        // Each peer counts the cars that have a seat for Bob. A count of 2 would mean that he sits
        // twice, and 0 that the refused request cost him his seat.
        Assert.All(all, static peer => Assert.Equal(1, peer.Ask(static () =>
            VehicleManager.All.Count(static car => car.GetSeatIndex(CharacterManager.FindByUserId("bob")) >= 0))));
        // A request that stayed pending would keep Bob from later actions.
        Assert.False(Bob.Ask(static () => Me.IsVehicleActionPending));
    }

    /// <summary>The key is pressed a second time before the peer with authority over the car has received the first request.</summary>
    [Fact]
    public void A_player_who_gets_out_and_tries_to_board_at_once_can_board_later()
    {
        AllInAnnsSaloon();
        town.Run(1.5);
        Ann.Do(static () => Car!.vehicleRigidbody.AddImpulse(new(0, 0, 3 * Car.vehicleRigidbody.Mass))); // the car moves, so Bob gets out at once
        town.Run(0.3);
        Bob.Do(static () => Me.ExitVehicle());
        Bob.Do(Board, 1);
        // The second press has no effect that lasts: Bob is out. Only the request made 3 s later
        // has to bring him back to the seat.
        EverybodySees("saloon: ann - cid - at ann");
        town.Run(3);
        Bob.Do(Board, 1);
        EverybodySees("saloon: ann bob cid - at ann");
    }

    [Fact]
    public void A_rolling_car_is_released_after_its_last_drivers_game_crashes()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        town.Run(4);
        Ann.Do(static () => Me.ExitVehicle());
        EverybodySees("saloon: - - - - at ");
        Bob.Do(Board, 0);
        EverybodySees("saloon: bob - - - at bob");
        town.Run(1);
        // An impulse of 4 times the mass changes the speed by 4, so the car still rolls when Bob
        // gets out 0.3 s later.
        Bob.Do(static () => Car!.vehicleRigidbody.AddImpulse(new(0, 0, 4 * Car.vehicleRigidbody.Mass)));
        town.Run(0.3);
        Bob.Do(static () => Me.ExitVehicle());
        town.Run(0.3);
        // Confirms from Ann's side that the car is still being slowed down when Bob's game ends;
        // otherwise there would be nothing left to take over.
        Assert.True(Ann.Ask(static () => Car!.carManager.gradualStopHandler.IsGradualStopping));
        town.Kill(Bob);
        // Two steps are awaited: authority first passes to Ann although she sits in no seat, and
        // is then given up, which leaves nobody behind "at".
        Assert.True(town.RunUntil(() => Ann.Ask(Sight) == "saloon: - - - - at ann", 25));
        Assert.True(town.RunUntil(() => Ann.Ask(Sight) == "saloon: - - - - at "));
    }

    static bool HasDents() => Car!.carManager.carDentDeformer.HasAnyDent(0.0005f);

    /// <summary>Only Bob's game shows the dents, and they are repaired while Ann drives.</summary>
    [Fact]
    public void A_repair_removes_the_dents_in_every_players_game()
    {
        Ann.Do(DriveOwn, "coupe");
        EverybodySees("coupe: ann - at ann", 30);
        town.Run(4);
        Ann.Do(static () => Me.ExitVehicle());
        EverybodySees("coupe: - - at ");
        Bob.Do(Board, 0);
        EverybodySees("coupe: bob - at bob");
        town.Run(1);
        Bob.Do(static () =>
        {
            // The sheet and the wall exist in Bob's world alone, so no other game can dent the
            // car. For a car that faces along z the wall begins 7.5 ahead and the sheet lies at
            // 2.2, so at a speed of 15 they meet after roughly a third of a second.
            var nose = new SceneObject("nose", Car!.Object).Add<MeshRenderer>(static looks => looks.Mesh = DentTests.Sheet(z: 2.2f));
            Car.carManager.carDentDeformer.SetBaseContentMeshes([nose]);
            var ahead = Car.Transform.Position + Car.Transform.Forward * 8;
            new SceneObject("wall").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(20, 4, 1), ahead));
            Car.vehicleRigidbody.AddImpulse(Car.Transform.Forward * (15 * Car.vehicleRigidbody.Mass));
        });
        Assert.True(town.RunUntil(() => Bob.Ask(HasDents), 3));
        town.Run(3);
        Bob.Do(static () => Me.ExitVehicle());
        EverybodySees("coupe: - - at ");
        Ann.Do(Board, 0);
        EverybodySees("coupe: ann - at ann");
        // The dents have to outlast the change of driver, or their absence below would not be due
        // to the repair.
        Assert.True(Bob.Ask(HasDents));
        Ann.Do(static () => Car!.carManager.RPC_Repair());
        Assert.True(town.RunUntil(() => !Bob.Ask(HasDents), 2));
    }

    /// <summary>
    /// The box is 10 high and its centre lies 5 below the given point, so its upper side is exactly
    /// at that height: for a height of 0 it reaches from -10 to 0.
    /// </summary>
    static void LayIsland(Vector3 at) => new SceneObject("island")
        .Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 10, 400), at - new Vector3(0, 5, 0)));

    /// <summary>
    /// One key for both directions: it gets a player in or out, depending on where they are.
    /// </summary>
    static void PressDoorKey() => Me.vehicleInOutController.TryGetInOutVehicle();

    [Fact]
    public void A_passenger_cannot_get_out_until_the_ground_has_loaded()
    {
        AllInAnnsSaloon();
        town.Run(4);
        var far = new Vector3(5000, 0, 0);
        Ann.Do(LayIsland, far);
        // Bob's world gets a streaming manager with an empty manifest but no island yet, while
        // Ann's already has the ground under the car.
        Bob.Do(static () => new SceneObject("world").Add<WorldChunkStreamingManager>(world => world.SetManifest(new())));
        Ann.Do(static far => TeleportManager.TeleportVehicle(Car, far + new Vector3(0, 0.2f, 0), Quaternion.Identity), far);
        town.Run(1);
        Bob.Do(PressDoorKey);
        town.Run(2);
        EverybodySees("saloon: ann bob cid - at ann");

        Bob.Do(LayIsland, far);
        town.Run(0.1);
        Bob.Do(PressDoorKey);
        EverybodySees("saloon: ann - cid - at ann");
        town.Run(2);
        // The upper side of the island is at height 0, so this shows that Bob stands on it and has
        // not fallen through.
        Assert.InRange(Bob.Ask(static () => Me.Transform.Position.Y), -0.1f, 0.1f);
    }

    /// <summary>The passenger's game shows the car waiting for news, while it really drives on.</summary>
    [Fact]
    public void A_passenger_whose_connection_hangs_cannot_leave_a_moving_car()
    {
        AllInAnnsSaloon();
        town.Run(1.5);
        Ann.Do(static () => Car!.vehicleRigidbody.AddImpulse(Car.Transform.Forward * 20 * Car.vehicleRigidbody.Mass));
        town.Run(0.5);
        PeerTown.Interrupt(Bob, 2);
        town.Run(1);
        // Checks the premise in Ann's world, where the car is simulated: it still moves faster
        // than 5 while Bob's game hears nothing.
        Assert.True(Ann.Ask(static () => Car!.vehicleRigidbody.Velocity.Length()) > 5);
        Bob.Do(PressDoorKey);
        town.Run(3);
        EverybodySees("saloon: ann bob cid - at ann");
    }

    /// <summary>How much the camera looks along the car, and how far from it.</summary>
    static (float Along, float Distance) View()
    {
        // The first value is 1 when camera and car face the same way, 0 when the camera looks
        // across and -1 when it looks against the car.
        var eye = CameraManager.Instance!.unifiedCameraSystem.Transform;
        return (Vector3.Dot(eye.Forward, Car!.Transform.Forward), Vector3.Distance(eye.Position, Car.Transform.Position));
    }

    [Fact]
    public void A_passengers_camera_stays_behind_the_car_after_a_teleport()
    {
        Bob.Do(static () => CameraTests.BuildCamera());
        AllInAnnsSaloon();
        town.Run(1.5);
        Ann.Do(static () => TeleportManager.TeleportVehicle(Car, new(60, 0.2f, 0), Maths.Euler(0, 180, 0)));
        town.Run(0.5);
        var (along, distance) = Bob.Ask(View);
        // The car is turned by 180 degrees, so a camera that kept its direction would give about
        // -1. The lower limit of 0.9 allows some 26 degrees between the two directions.
        Assert.InRange(along, 0.9f, 1);
        Assert.InRange(distance, 4, 12);
    }

    /// <summary>How much the camera shakes when the car flattens a fence.</summary>
    static float Shake()
    {
        var shake = UnifiedCameraSystem.Instance!.crashShake;
        // Clears what is left of an earlier shake, so the intensity returned comes from this one
        // impact.
        shake.Reset();
        Car!.carManager.ReportPropImpact(default, Vector3.UnitZ, new(0, 0, 20));
        return shake.Intensity;
    }

    [Fact]
    public void Crashes_shake_the_camera_only_for_players_in_the_car()
    {
        Ann.Do(static () => CameraTests.BuildCamera());
        AllInAnnsSaloon();
        Assert.InRange(Ann.Ask(Shake), 0.1f, 1);
        Ann.Do(static () => CameraManager.Instance!.SwitchToCamera(0));
        Ann.Do(DriveOwn, "coupe");
        // Waits until the saloon is gone and the coupe has its values, as Car could still mean the
        // old car before that.
        Assert.True(town.RunUntil(() => Ann.Ask(static () => VehicleManager.All.Count == 1 && Car!.carManager.carValuesManager.carId == "coupe"), 10));
        town.Run(1);
        Assert.Equal(0, Ann.Ask(static () => CameraManager.Instance!.CurrentCameraIndex));
        Assert.InRange(Ann.Ask(Shake), 0.1f, 1);
        Ann.Do(static () => Me.ExitVehicle());
        town.Run(3);
        // The same impact is reported to the same car, but Ann now stands outside, so her camera
        // must not move at all.
        Assert.Equal(0, Ann.Ask(Shake));
    }

    static float Yaw() => Maths.ToEuler(Me.Transform.Rotation).Y;

    [Fact]
    public void A_player_who_gets_out_turns_smoothly_to_the_camera_direction()
    {
        Ann.Do(static () => CameraTests.BuildCamera());
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        town.Run(4);
        Ann.Do(static () => Me.ExitVehicle());
        float last = Ann.Ask(Yaw), most = 0;
        for (int frame = 0; frame < 180; frame++)
        {
            town.Run(1 / 60.0);
            float now = Ann.Ask(Yaw);
            // DeltaAngle goes the short way round, so a step from 359 to 1 counts as 2 and not as
            // 358. The largest step of 180 frames, or 3 s, is kept.
            most = MathF.Max(most, MathF.Abs(Maths.DeltaAngle(last, now)));
            last = now;
        }
        Assert.False(Ann.Ask(static () => Me.IsInVehicle));
        Assert.InRange(most, 0, 15);
        Assert.Equal(0, Maths.DeltaAngle(0, last), 1f);
    }

    static (float Fuel, byte Oil) Supplies() => (Car!.carManager.fuelSystem.GetCurrentFuelLiters(), Car.carManager.engineOilSystem.GetOilConditionByte());

    [Theory]
    [InlineData(0)]
    [InlineData(1)]
    [InlineData(2)]
    public void A_new_driver_gets_the_cars_fuel_and_oil_after_a_very_short_first_drive(int frames)
    {
        Ann.Do(DriveOwn, "saloon");
        // Asks Ann alone, so that she leaves right after she is seated and not after the others
        // have seen her there.
        Assert.True(town.RunUntil(() => Ann.Ask(static () => Me.IsInVehicle)));
        town.Run(frames / 60.0);
        Ann.Do(static () => Me.ExitVehicle());
        EverybodySees("saloon: - - - - at ");
        Bob.Do(Board, 0);
        EverybodySees("saloon: bob - - - at bob");
        town.Run(1);
        var (fuel, oil) = Bob.Ask(Supplies);
        Assert.InRange(fuel, 30, 80);
        Assert.InRange(oil, 250, 255);
        // Both games have to hold exactly the same values, not just plausible ones.
        Assert.Equal((fuel, oil), Ann.Ask(Supplies));
    }

    /// <summary>The change is less than what is saved while driving.</summary>
    [Fact]
    public void A_car_called_by_its_owner_keeps_its_fuel_and_oil()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        town.Run(1);
        // The change stays unsaved, so a car that is fetched with its saved values would come back
        // with different oil.
        Ann.Do(static () => Car!.carManager.engineOilSystem.SetOilConditionByte(235, saveImmediately: false));
        var (fuel, oil) = Ann.Ask(Supplies);
        Ann.Do(static () => Me.ExitVehicle());
        Assert.True(town.RunUntil(() => !Ann.Ask(static () => Me.IsInVehicle)));
        EverybodySees("saloon: - - - - at ");
        Ann.Do(static () => _ = OwnedCarSwitchCoordinator.Instance!.SwitchToOwnedCarAsync(UserDetails.Instance!.OwnedCarKeys.Single()));
        // No seat is taken, yet Ann has authority over the car that she has called.
        EverybodySees("saloon: - - - - at ann");
        Assert.Equal((fuel, oil), Ann.Ask(Supplies));
    }

    static bool IsGhost() => Car!.IsIntangible;

    void EverybodySeesGhost(bool isSo, double mostSeconds) =>
        Assert.True(town.RunUntil(() => all.All(peer => peer.Ask(IsGhost) == isSo), mostSeconds),
            $"ghost: {string.Join(' ', all.Select(peer => peer.Ask(IsGhost)))}, expected {isSo}");

    /// <summary>
    /// The tests below treat the 3 as seconds: the car is still a ghost after 1.5 s and has to be
    /// solid within the 4 s that follow.
    /// </summary>
    static void Haunt() => IntangibilityUtility.RequestPhaseFor(Car!, 3, 0.15f);

    /// <summary>Ann has just put her car back onto the road, so it is intangible for a moment, and Bob stands inside it.</summary>
    [Fact]
    public void A_player_inside_a_car_that_becomes_solid_is_not_pushed_away()
    {
        Ann.Do(DriveOwn, "saloon");
        EverybodySees("saloon: ann - - - at ann", 30);
        Ann.Do(Haunt);
        EverybodySeesGhost(true, 1);
        // Puts Bob 0.4 beside the middle of the car, which is inside its body and possible only
        // while the car is intangible.
        Bob.Do(static () => TeleportManager.TeleportCharacterToPose(Me, Car!.Transform.TransformPoint(new(0.4f, 0, 0)), Quaternion.Identity, default, 0));
        town.Run(0.5);
        var place = Bob.Ask(static () => Me.Position);
        EverybodySeesGhost(false, 4);
        town.Run(1);
        Assert.InRange(Vector3.Distance(place, Bob.Ask(static () => Me.Position)), 0, 0.05f);
    }

    [Fact]
    public void A_new_pull_of_the_gamepad_trigger_takes_the_free_drivers_seat()
    {
        AllInAnnsSaloon();
        Bob.Do(static () => new SceneObject("input").Add<InputManager>().playerStateManager = Me.playerVehicleStateManager);
        Bob.Do(Pull, 1f);
        town.Run(0.5);
        Ann.Do(static () => Me.ExitVehicle());
        Assert.True(town.RunUntil(() => Bob.Ask(static () => Me.vehicleInOutController.IsWheelFree), 5));
        town.Run(0.5);
        Assert.False(Bob.Ask(static () => Me.isDriver)); // the trigger was already pulled before the wheel was free, so it does not count
        // The trigger keeps its last reported value, so it has to be let go for a moment before a
        // second pull can count as a new one.
        Bob.Do(Pull, 0f);
        town.Run(0.1);
        Bob.Do(Pull, 1f);
        Assert.True(town.RunUntil(() => Bob.Ask(static () => Me.isDriver), 5));

        static void Pull(float way) => Devices.ReportPad(PadAxis.RightTrigger, way);
    }

    [Fact]
    public void An_intangible_car_becomes_solid_on_time_whoever_drives_it()
    {
        AllInAnnsSaloon();
        town.Run(4);
        // The car has to be solid at the start, otherwise the ghost seen next might come from its
        // arrival.
        EverybodySeesGhost(false, 1);

        Ann.Do(Haunt);
        EverybodySeesGhost(true, 1);
        // Ann and Bob change places, so the peer that began the ghost phase no longer has
        // authority when it has to end.
        Ann.Do(static () => Me.SwitchToSeat(1)); // Bob drives on
        EverybodySees("saloon: bob ann cid - at bob");
        EverybodySeesGhost(false, 4);

        Ann.Do(static () => Me.ExitVehicle());
        Cid.Do(static () => Me.ExitVehicle());
        EverybodySees("saloon: bob - - - at bob");
        Bob.Do(Haunt);
        EverybodySeesGhost(true, 1);
        Bob.Do(static () => Me.ExitVehicle());
        town.Run(1.5);
        EverybodySeesGhost(true, 0); // its time as a ghost is not over yet
        EverybodySeesGhost(false, 4);
        EverybodySees("saloon: - - - - at ");

        Bob.Do(Board, 0);
        EverybodySees("saloon: bob - - - at bob");
        Cid.Do(Board, 1);
        EverybodySees("saloon: bob cid - - at bob");
        town.Run(1.5);
        Bob.Do(Haunt);
        EverybodySeesGhost(true, 1);
        town.Kill(Bob); // at the wheel of Ann's car, so that nobody receives Cid's request to get out
        Cid.Do(static () => Me.ExitVehicle());
        town.Run(2);
        Assert.Equal("ann cid", Cid.Ask(WhoStands));
        // Ann and Cid are asked directly, because Bob's world has ended and a question to all
        // three could not succeed.
        Assert.True(town.RunUntil(() => Ann.Ask(Sight) == "saloon: - - - - at " && Cid.Ask(Sight) == "saloon: - - - - at ", 25),
            $"{Ann.Ask(Sight)} | {Cid.Ask(Sight)}");
        Assert.True(town.RunUntil(() => !Ann.Ask(IsGhost) && !Cid.Ask(IsGhost), 4));
    }
}
