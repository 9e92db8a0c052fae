/*
 * Plays through getting in and out of cars, changing seats, parking and losing the connection,
 * with up to three games in one simulated town. A peer enters with Prepare, gets a character
 * through Arrive, and one of them brings a car with BringCar; this order matters, since each step
 * uses what the one before has created. Actions run inside a peer with Do and are read back with
 * Ask, while the town has to run for the others to learn of them. Everybody waits until the named
 * peers describe seats and authority with the same text, built by Sight.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Economy;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Room;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.World.Daytime;
using Kestrava.Realtime;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.Vehicles;

/// <summary>Ann brings her car, Bob and Cid get in, out, and take the wheel, over a connection with delay, jitter and loss.</summary>
public sealed class BoardingTests : IDisposable
{
    /// <summary>
    /// The test framework creates a new instance for each test, so each starts in an empty town.
    /// </summary>
    readonly PeerTown town = new(RoadQuality.Everyday);

    public void Dispose() => town.Dispose();

    /// <summary>
    /// Finds any one car, so tests with two cars use CarOf instead.
    /// </summary>
    static VehicleManager Car => SceneLoader.FindFirst<VehicleManager>()!;
    static CharacterManager Me => CharacterManager.LocalInstance!;

    /// <summary>Degrees by which the steering wheel is turned; 0 before it was first used.</summary>
    static float SteeringWheelTurn()
    {
        var wheels = Car.carManager.wheelSetup;
        // The list pattern also fails for a null or empty list, which gives 0. The angle has no
        // sign, so left and right look the same.
        return wheels.steeringWheelsBaseRotations is [var rest, ..] ? Maths.Angle(wheels.steeringWheels[0]!.LocalRotation, rest) : 0;
    }

    /// <summary>Whether the wheel that is drawn has turned away from its first position.</summary>
    static bool FrontWheelTurns() =>
        Maths.Angle(Car.Object.FindInChildren<WheelModel>()!.Spinning.LocalRotation, System.Numerics.Quaternion.Identity) > 40;

    /// <summary>N·m at the rear wheels.</summary>
    static float Push() => Car.carManager.axles[1].leftWheel.MotorTorque;

    static bool HeadlightAndLeftSignalAreOn()
    {
        var lamps = Car.carManager.carLightManager;
        return lamps.HeadlightOn && lamps.currentBlinkState == CarLightManager.BlinkState.Left;
    }

    /// <summary>
    /// A tag that is scaled to zero still exists but cannot be seen, so it does not count.
    /// </summary>
    static bool ParkedCarIsNamed()
    {
        var tags = new List<TagController>();
        SceneLoader.FindAll(tags);
        return tags.Exists(static tag => tag.marksParkedCar && tag.Transform.LocalScale.X > 0);
    }

    /// <summary>
    /// Has to run in each game, since a car or character from another peer can only be built from a
    /// template registered here.
    /// </summary>
    static void Prepare()
    {
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models);
        CharacterTemplate.Register();
        // The top of the box lies at height 0, the level at which Arrive puts the characters.
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(4000, 10, 4000), new(0, -5, 0)));
    }

    /// <summary>
    /// Needs the template from Prepare. The tests give each player another x, such as 0, 3 and 6,
    /// so that they do not stand in each other.
    /// </summary>
    static void Arrive(float x)
    {
        CharacterTemplate.Spawn(1).Transform.Position = new(x, 0, -4);
        Me.SetCharacterVisibleState(true);
    }

    /// <summary>
    /// Needs Arrive first, because Me sits down in the new car. The owner is always "ann", so only
    /// her game calls it.
    /// </summary>
    static void BringCar()
    {
        // The owner is set in the spawn callback, so it belongs to the car from the start and is
        // not a later change.
        RoomRunner.Spawn(CarTemplate.NameOf("coupe"), static car => car.Get<VehicleManager>()!.VehicleOwnerUserId = "ann", RoomRunner.LocalPlayer);
        Car.carManager.carValuesManager.InitializeCar();
        Me.Sit(Car);
    }

    /// <summary>Who sits where, as this peer sees it, and who has authority over the car.</summary>
    static string Sight()
    {
        // The car may still be on its way. A text instead of an exception lets Everybody go on
        // waiting.
        if (Car == null) return "no car";
        var people = Enumerable.Range(0, Car.SeatCapacity)
            .Select(static seat => Car.GetPassengerInSeat(seat) is CharacterManager person ? Shown(person, seat) : "-");
        // With Ann driving a car with two seats this gives "ann - at ann". An empty car without
        // authority gives "- - at ", with nothing after the last space.
        return $"{string.Join(' ', people)} at {RoomRunner.UserIdOf(Car.NetworkedObject.StateAuthority)}";
    }

    /// <summary>
    /// Brackets mean that the seat is known but the character is not yet shown in it. "(ann)"
    /// differs from "ann", so Everybody waits for the picture as well as for the data.
    /// </summary>
    static string Shown(CharacterManager person, int seat) => person.HasAppliedVehicleSeatPresentation(Car, seat) ? person.UserId : $"({person.UserId})";

    /// <summary>
    /// All peers must give the same text in one and the same check; agreeing one after another is
    /// not enough. On failure the message shows what each of them sees.
    /// </summary>
    void Everybody(string sees, params PeerWorld[] peers)
    {
        bool agree = town.RunUntil(() => peers.All(peer => peer.Ask(Sight) == sees));
        Assert.True(agree, $"expected {sees}, but they see {string.Join(" | ", peers.Select(peer => peer.Ask(Sight)))}");
    }

    [Fact]
    public void An_unfinished_drift_is_paid_when_the_player_leaves_the_room()
    {
        var ann = town.Enter("ann", static () =>
        {
            Prepare();
            UserDetails.Instance = new();
            new SceneObject("road").Add<CanvasElementsManager>(static road => road.driftHud = DriftHud.New(Canvas.New("news").Area));
        });
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        ann.Do(BringCar);
        town.Run(0.5);
        // The drift is started but never reported as finished, so the two seconds of points are
        // still open when Ann leaves.
        ann.Do(static () => CanvasElementsManager.Instance!.driftHud!.HandleDriftStateChanged(true));
        town.Run(2);
        ann.Do(static () =>
        {
            // Nothing has been paid so far, so the sum below can only come from leaving.
            Assert.Equal(0, CurrencyManager.Cash);
            RoomRunner.Leave();
            // One frame runs between leaving the room and destroying the HUD, and another one
            // after it, so that both get their turn before the cash is counted.
            GameLoop.Step(1 / 60f);
            CanvasElementsManager.Instance!.Object.Destroy();
            GameLoop.Step(1 / 60f);
            Assert.InRange(CurrencyManager.Cash, 10, 20);
        });
    }

    [Fact]
    public void Headlights_follow_the_time_of_day_until_the_driver_switches_them()
    {
        var ann = town.Enter("ann", static () =>
        {
            Prepare();
            new SceneObject("clock").Add<NetworkTimeController>().startTimeOfDay = 22;
        });
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        ann.Do(BringCar);
        // The hour is passed as an argument because a static lambda cannot capture it. The short
        // run lets the lights react before they are read.
        bool IsLitAt(float hour)
        {
            ann.Do(static hour => NetworkTimeController.Instance!.startTimeOfDay = hour, hour);
            town.Run(0.2);
            return ann.Ask(static () => Car.carManager.Headlight);
        }
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.isUsedByLocalPlayer && Car.carManager.Headlight)));
        Assert.False(IsLitAt(9));
        Assert.True(IsLitAt(21));
        // Turns off the lights that were on at 21. From now on the hour no longer matters: they
        // stay off at 23 and, after the second switch, on at 12.
        ann.Do(static () => Car.carManager.ChangeHeadlightState());
        Assert.False(IsLitAt(23));
        ann.Do(static () => Car.carManager.ChangeHeadlightState());
        Assert.True(IsLitAt(12));
    }

    [Fact]
    public void Automatic_headlights_still_go_off_after_a_change_of_driver()
    {
        // Both games need a clock of their own, as each peer has its own objects.
        static void PrepareNight()
        {
            Prepare();
            new SceneObject("clock").Add<NetworkTimeController>().startTimeOfDay = 22;
        }
        PeerWorld ann = town.Enter("ann", PrepareNight), bob = town.Enter("bob", PrepareNight);
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        bob.Do(Arrive, 3f);
        ann.Do(BringCar);
        // Ann's lights were switched on by the hour and not by hand, which is the state that Bob
        // has to take over.
        Assert.True(town.RunUntil(() => bob.Ask(static () => Car != null && Car.carManager.Headlight)));
        ann.Do(static () => Me.ExitVehicle());
        // Waits until the car is empty and without authority, so that Bob becomes driver of a
        // released car and does not merely swap with Ann.
        Everybody("- - at ", ann, bob);
        bob.Do(static () => Me.Sit(Car));
        Everybody("bob - at bob", ann, bob);
        town.Run(0.2);
        Assert.True(bob.Ask(static () => Car.carManager.Headlight));
        // Only Bob's clock is changed, so the lights go off only if his game now treats them as
        // automatic.
        bob.Do(static () => NetworkTimeController.Instance!.startTimeOfDay = 9);
        town.Run(0.2);
        Assert.False(bob.Ask(static () => Car.carManager.Headlight));
    }

    /// <summary>New players have the same car in the same colour, so only the name tells them apart.</summary>
    [Fact]
    public void The_prompt_to_enter_another_players_car_shows_the_owners_name()
    {
        static void PrepareWithScreen()
        {
            Prepare();
            new SceneObject("road").Add<CanvasElementsManager>(static road => road.getInOutCar = Canvas.New("door").Area.Text("", Letters.Label));
        }
        static string Door() => CanvasElementsManager.Instance!.getInOutCar!.Content;
        PeerWorld ann = town.Enter("ann", PrepareWithScreen), bob = town.Enter("bob", PrepareWithScreen);
        town.Run(0.5);
        // The name comes from Ann's own account data, so it is set before she brings the car.
        ann.Do(static () => UserDetails.Instance = new() { Account = new() { UserId = "ann", Username = "Ann" } });
        ann.Do(Arrive, 0f);
        bob.Do(Arrive, 3f);
        ann.Do(BringCar);
        Everybody("ann - at ann", ann, bob);
        ann.Do(static () => Me.ExitVehicle());
        // Puts Bob beside the car, within reach of the door, instead of walking him there.
        bob.Do(static () => Me.Transform.Position = Car.Transform.Position + new System.Numerics.Vector3(1.6f, 0, 0));
        Assert.True(town.RunUntil(() => ann.Ask(Door).Length > 0 && bob.Ask(Door).Length > 0), $"'{ann.Ask(Door)}' '{bob.Ask(Door)}'");
        // Both read the same prompt, but Ann sees no name at her own car, while Bob sees hers
        // after a comma.
        Assert.Equal($"{ann.Ask(Door)}, Ann", bob.Ask(Door));
    }

    [Fact]
    public void Other_players_see_the_wheels_on_the_ground_at_any_ride_height()
    {
        PeerWorld ann = town.Enter("ann", Prepare), bob = town.Enter("bob", Prepare);
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        bob.Do(Arrive, 3f);
        ann.Do(BringCar);
        // A high and a low setting, one after the other on the same car, so the second also proves
        // that a change on a standing car arrives.
        foreach (float height in (float[])[0.8f, 0.25f])
        {
            ann.Do(static height =>
            {
                var settings = Car.carManager.carValuesManager.SuspensionSettings;
                settings.front.damping.rideHeight = height;
                // The changed settings are assigned back as a whole, so that they pass through the
                // property's setter.
                Car.carManager.carValuesManager.SuspensionSettings = settings;
            }, height);
            // Gives the springs time to settle and Bob's copy time to follow.
            town.Run(4);
            // The height of the wheel's centre minus its radius is the bottom of the tyre, which
            // should be at 0, the height of the ground, within 2 cm.
            float standsAt = bob.Ask(static () => Car.Object.FindInChildren<WheelModel>()!.Carrier.Position.Y - Car.carManager.axles[0].leftWheel.Radius);
            Assert.Equal(0, standsAt, 0.02f);
        }
    }

    [Fact]
    public void A_car_called_to_a_hillside_does_not_roll_away()
    {
        var ann = town.Enter("ann", static () =>
        {
            Prepare();
            var hill = new SceneObject("hill");
            // Tilted by 15 degrees around x, the hill rises towards negative z: 48 m from its
            // middle the surface is about 48 * tan 15° = 12.9 m high.
            hill.Transform.SetPose(new(200, 0, 0), Maths.Euler(15, 0, 0));
            hill.Add<BoxCollider>(box => (box.Size, box.Centre) = (new(50, 10, 200), new(0, -5, 0)));
        });
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        ann.Do(static () =>
        {
            // BringCar is not used here, because the car needs its place on the slope from the
            // start and nobody sits in it.
            RoomRunner.Spawn(CarTemplate.NameOf("coupe"), static car =>
            {
                // Less than a metre above the slope and tilted like it, so the car drops gently
                // onto its wheels.
                car.Transform.SetPose(new(200, 13.7f, -48), Maths.Euler(15, 0, 0));
                car.Get<VehicleManager>()!.VehicleOwnerUserId = "ann";
            }, RoomRunner.LocalPlayer);
            Car.carManager.carValuesManager.InitializeCar();
        });
        town.Run(4);
        // Without a holding brake, four seconds on this slope would carry it many metres away. One
        // metre is left for settling.
        Assert.Equal(-48, ann.Ask(static () => Car.Transform.Position.Z), 1f);
    }

    [Fact]
    public void Players_can_swap_the_drivers_seat_while_the_car_rolls()
    {
        var (ann, bob) = (town.Enter("ann", Prepare), town.Enter("bob", Prepare));
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        bob.Do(Arrive, 3f);
        ann.Do(BringCar);
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.isUsedByLocalPlayer)));
        // Headlights and left signal are switched on before Cid enters, so that he can only learn
        // of them from the state of the car.
        Assert.True(ann.Ask(static () => Car.carManager.ChangeHeadlightState() && Car.carManager.ChangeLeftSignalState()));
        ann.Do(static () => InputManager.GasInput = 1);
        town.Run(0.5);
        Assert.NotEqual(0, ann.Ask(Push));
        ann.Do(static () => Me.SwitchToSeat(1));
        // Read without running the town in between, so changing the seat itself has to cut the
        // torque.
        Assert.Equal(0, ann.Ask(Push)); // otherwise it would race on without a driver
        ann.Do(static () => Me.SwitchToSeat(0));
        ann.Do(static () => InputManager.GasInput = 0);
        var cid = town.Enter("cid", Prepare);
        town.Run(0.5);
        cid.Do(Arrive, 6f);
        int seats = ann.Ask(static () => Car.SeatCapacity);
        // Fills up the empty seats of the text that Sight gives. With two seats, Rest(1) is " -"
        // and Rest(2) is empty.
        string Rest(int taken) => string.Concat(Enumerable.Repeat(" -", seats - taken));
        Everybody($"ann{Rest(1)} at ann", ann, bob, cid);
        Assert.True(cid.Ask(HeadlightAndLeftSignalAreOn)); // switched on before Cid came

        Assert.True(bob.Ask(static () => Me.EnterVehicle(Car, 1)));
        Everybody($"ann bob{Rest(2)} at ann", ann, bob, cid);
        // Cid asks to get out of a car in which he has no seat. He must still have none, and the
        // seats of the others are checked again further down.
        Assert.False(cid.Ask(static () => { Car.RPC_RequestExitVehicle(Me.NetworkedObject); return Car.GetSeatIndex(Me) >= 0; }));

        ann.Do(static () => InputManager.HorizontalInput = 1);
        Assert.True(town.RunUntil(() => bob.Ask(static () => SteeringWheelTurn() > 30))); // Bob sees Ann steer
        ann.Do(static () => InputManager.HorizontalInput = 0);

        // An impulse of 30 times the mass adds 30 m/s, whatever the car weighs.
        ann.Do(static () => Car.vehicleRigidbody.AddImpulse(new(0, 0, 30 * Car.vehicleRigidbody.Mass)));
        town.Run(1);
        float before = ann.Ask(static () => Car.vehicleRigidbody.Velocity.Z);
        // Seat 1 is taken by Bob, so Ann's move has to put him in the driver's seat, and the
        // authority has to follow him.
        ann.Do(static () => Me.SwitchToSeat(1)); // they change places
        Everybody($"bob ann{Rest(2)} at bob", ann, bob, cid);
        Assert.True(bob.Ask(static () => Car.isUsedByLocalPlayer) && !ann.Ask(static () => Car.isUsedByLocalPlayer));
        // The rolling car may lose up to a quarter of its speed while the authority moves, but
        // must neither stop nor gain. From 28 m/s, 21 to 28.56 pass.
        Assert.InRange(bob.Ask(static () => Car.vehicleRigidbody.Velocity.Z), before * 0.75f, before * 1.02f);
        // Cid has no part in the change of seats and must still see the wheels turn under the new
        // authority.
        Assert.True(town.RunUntil(() => cid.Ask(FrontWheelTurns), 1));

        bob.Do(static () => Me.ExitVehicle());
        // The driver's seat is empty now, so the authority goes to Ann as a passenger, without her
        // changing seats.
        Everybody($"- ann{Rest(2)} at ann", ann, bob, cid);
        ann.Do(static () => Me.ExitVehicle());
        // Nobody is inside, yet the car is released only after it has come to rest, hence the long
        // limit of 15 seconds.
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.NetworkedObject.StateAuthority.IsNone), 15), ann.Ask(Sight)); // it rolled out
        Assert.True(ann.Ask(static () => Car.vehicleRigidbody.Velocity.Length()) < 0.5f);

        // Only Cid's game shows name tags, so he alone is asked for them.
        cid.Do(static () => new SceneObject("names").Add<NameTags>());
        Assert.True(town.RunUntil(() => cid.Ask(ParkedCarIsNamed)));
        // Seat -1 names no particular seat. The car is empty, so he ends up in the driver's seat.
        Assert.True(cid.Ask(static () => Me.EnterVehicle(Car, -1)));
        Everybody($"cid{Rest(1)} at cid", ann, bob, cid);
        // The tag marks parked cars, so it has to vanish once somebody drives.
        Assert.True(town.RunUntil(() => cid.Ask(static () => !ParkedCarIsNamed())));
    }

    [Fact]
    public void A_player_who_joins_later_sees_others_in_their_seats()
    {
        var ann = town.Enter("ann", Prepare);
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        ann.Do(BringCar);
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.isUsedByLocalPlayer)));
        // Ann gets out and in again so that her last position on foot differs from her seat, which
        // a newcomer could mix up.
        ann.Do(static () => Me.ExitVehicle());
        Assert.True(town.RunUntil(() => ann.Ask(static () => !Me.IsInVehicle)));
        Assert.True(ann.Ask(static () => Me.EnterVehicle(Car, VehicleManager.DriverSeatIndex))); // her last place on foot is beside the door
        // By now the boarding is long over, so Cid has to build the scene from state and not from
        // the event.
        town.Run(3);
        var cid = town.Enter("cid", Prepare);
        Assert.True(town.RunUntil(() => cid.Ask(static () => CharacterManager.FindByUserId("ann") is var her && her != null && her.IsInVehicle)));
        // Zero is relative to the parent, so she sits exactly in her place. Any leftover of her
        // walking position would show here.
        Assert.Equal(System.Numerics.Vector3.Zero, cid.Ask(static () => CharacterManager.FindByUserId("ann")!.Transform.LocalPosition));
    }

    [Fact]
    public void A_disconnected_owners_car_disappears_and_its_passengers_stand()
    {
        var (ann, bob) = (town.Enter("ann", Prepare), town.Enter("bob", Prepare));
        town.Run(0.5);
        // Connects the room's event to the two reactions: one takes the user id of the owner, the
        // other frees the seats of the player who left.
        bob.Do(static () => RoomRunner.PlayerLeft += static player =>
        {
            VehicleManager.OnRemoteUserLeft(RoomRunner.UserIdOf(player));
            VehicleManager.OnRemotePlayerLeft_ClearSeats(player);
        });
        ann.Do(Arrive, 0f);
        bob.Do(Arrive, 3f);
        ann.Do(BringCar);
        // Bob can take the passenger seat only after the car and its driver have reached his game.
        Assert.True(town.RunUntil(() => bob.Ask(static () => Car != null && Car.HasDriver)));
        bob.Do(static () => Me.EnterVehicle(Car, 1));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Me.IsInVehicle)));
        town.Vanish(ann);
        Assert.True(town.RunUntil(() => bob.Ask(static () => Car == null), 10));
        // Bob must be detached before the car goes, since a child is destroyed together with its
        // parent. His capsule has to be on again so that he can stand and collide.
        Assert.True(bob.Ask(static () => Me != null && !Me.IsInVehicle && Me.Object.Parent == null && Me.capsule.IsEnabled));
        // Ann entered first and is player 1. Her character must be gone too, which leaves Bob's as
        // the one that is found.
        Assert.True(town.RunUntil(() => bob.Ask(static () =>
            CharacterManager.FindByPlayerRef(new(1)) == null && SceneLoader.FindFirst<CharacterManager>() == Me)));
    }

    [Fact]
    public void A_player_who_rejoins_after_a_crash_has_only_one_car()
    {
        var (ann, bob) = (town.Enter("ann", Prepare), town.Enter("bob", Prepare));
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        ann.Do(BringCar);
        Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.All.Count == 1)));
        town.Vanish(ann);
        // She returns under the same user id while the town may still hold the car from her lost
        // game.
        var again = town.Enter("ann", Prepare);
        again.Do(static () => RoomRunner.PlayerLeft += VehicleManager.OnRemotePlayerLeft_ClearSeats);
        town.Run(0.5);
        again.Do(Arrive, 0f);
        // Another model than the first car, so its name tells whether the old or the new one is
        // left.
        again.Do(static () => RoomRunner.Spawn(CarTemplate.NameOf("hatch"),
            static car => car.Get<VehicleManager>()!.VehicleOwnerUserId = "ann", RoomRunner.LocalPlayer));
        // Counting alone would also pass with the old car, so the name is checked as well.
        Assert.True(town.RunUntil(() => bob.Ask(static () => VehicleManager.All.Count == 1 && VehicleManager.All[0].Name == "hatch"), 15),
            bob.Ask(static () => string.Join(' ', VehicleManager.All.Select(car => car.Name))));
    }

    /// <summary>Otherwise the engine would roar on for ever, and the tyres would smoke.</summary>
    [Fact]
    public void A_car_is_parked_by_another_peer_when_its_drivers_game_crashes()
    {
        var (ann, bob) = (town.Enter("ann", Prepare), town.Enter("bob", Prepare));
        town.Run(0.5);
        // Ann's game is the one that stays, so it has to react to the loss of the driver.
        ann.Do(static () => RoomRunner.PlayerLeft += VehicleManager.OnRemotePlayerLeft_ClearSeats);
        ann.Do(Arrive, 0f);
        bob.Do(Arrive, 3f);
        ann.Do(BringCar);
        town.Run(1);
        // The car is Ann's, but Bob should be its driver, so she makes room and he waits until he
        // sees the empty seat.
        ann.Do(static () => Me.ExitVehicle());
        Assert.True(town.RunUntil(() => bob.Ask(static () => Car != null && !Car.HasDriver)));
        Assert.True(bob.Ask(static () => Me.EnterVehicle(Car, VehicleManager.DriverSeatIndex)));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Car.isUsedByLocalPlayer)));
        bob.Do(static () => InputManager.GasInput = 1);
        town.Run(3);
        town.Kill(bob);
        // One second before the town gives up the lost player's seat, the car must still drive
        // with Bob's last gas input. This proves that the crash really leaves it running.
        town.Run(PeerTown.SeatStaysWarm - 1);
        Assert.True(ann.Ask(static () => Car.carManager.carInternalState.Speed > 5 && Car.carManager.NetworkedGasInput == 1));
        // Speed and gas input must both be cleared, or the sounds that follow them would go on.
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.carManager.carInternalState.Speed == 0 && Car.carManager.NetworkedGasInput == 0)));
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.NetworkedObject.StateAuthority.IsNone)));
    }

    /// <summary>
    /// Throws if that owner's car has not reached the asking game yet, so callers wait for it
    /// first.
    /// </summary>
    static VehicleManager CarOf(string owner) => VehicleManager.All.First(car => car.VehicleOwnerUserId == owner);

    /// <summary>Ann has got out of her car, 60 m ahead of Bob's.</summary>
    (PeerWorld Ann, PeerWorld Bob) ParkOnBobsWay(bool locks)
    {
        var (ann, bob) = (town.Enter("ann", Prepare), town.Enter("bob", Prepare));
        town.Run(0.5);
        ann.Do(Arrive, 0f);
        // 20 m to the side, out of the way between the two cars.
        bob.Do(Arrive, 20f);
        ann.Do(BringCar);
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.isUsedByLocalPlayer)));
        // Permits the release of the empty car, so it is called while she is still in it and
        // before she gets out.
        ann.Do(static () => Car.AllowEmptyParkRelease());
        if (locks) ann.Do(static () => Car.ChangeLockState());
        ann.Do(static () => Me.ExitVehicle());
        // A locked car may keep its authority, so there it is enough that Ann has left it. An
        // unlocked one has to be released.
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.NetworkedObject.StateAuthority.IsNone || Car.IsLocked && Me.currentVehicle == null)));
        bob.Do(static () =>
        {
            var car = RoomRunner.Spawn(CarTemplate.NameOf("coupe"), static car =>
            {
                car.Get<VehicleManager>()!.VehicleOwnerUserId = "bob";
                // 60 m behind Ann's car, with nothing in between.
                car.Transform.Position = new(0, 0.1f, -60);
            }, RoomRunner.LocalPlayer).Get<VehicleManager>()!;
            car.carManager.carValuesManager.InitializeCar();
            Me.Sit(car);
        });
        Assert.True(town.RunUntil(() => bob.Ask(static () => CarOf("bob").isUsedByLocalPlayer)));
        town.Run(1);
        return (ann, bob);
    }

    [Fact]
    public void A_parked_car_moves_when_another_player_rams_it()
    {
        var (ann, bob) = ParkOnBobsWay(locks: false);
        // At 20 m/s the 60 m take about three seconds, so the six seconds below cover the way, the
        // crash and the rolling after it.
        bob.Do(static () => CarOf("bob").vehicleRigidbody.Velocity = new(0, 0, 20));
        town.Run(6);
        // Measured in Ann's game although Bob causes the crash, so the push has to arrive there
        // too. At least 4 m shows that it was a real one.
        Assert.InRange(ann.Ask(static () => CarOf("ann").Transform.Position.Z), 4, 40);
        bob.Do(static () => CarOf("bob").vehicleRigidbody.Teleport(CarOf("ann").Transform.Position + new Vector3(3, 0, 0), Quaternion.Identity));
        Assert.True(town.RunUntil(() => ann.Ask(static () => CarOf("ann").NetworkedObject.StateAuthority.IsNone)), "a player on foot keeps the car");
    }

    [Fact]
    public void A_driver_can_pass_through_a_locked_car_without_moving_it()
    {
        var (ann, bob) = ParkOnBobsWay(locks: true);
        // Remembered in Ann's game before the approach, to be compared with the same game's view
        // at the end.
        var place = ann.Ask(static () => CarOf("ann").Transform.Position);
        bob.Do(static () => InputManager.GasInput = 1);
        // 6 m behind the locked car and with the gas already pressed, so Bob soon pushes against
        // it.
        bob.Do(static () => CarOf("bob").vehicleRigidbody.Teleport(CarOf("ann").Transform.Position - new Vector3(0, 0, 6), Quaternion.Identity));
        town.Run(0.8);
        Assert.True(bob.Ask(static () => CarOf("bob").Transform.Position.Z < CarOf("ann").Transform.Position.Z), "it is no ghost before");
        // After the first resistance the car lets him through. 8 m from centre to centre puts him
        // clearly past it.
        Assert.True(town.RunUntil(() => bob.Ask(static () => CarOf("bob").Transform.Position.Z > CarOf("ann").Transform.Position.Z + 8)));
        Assert.InRange(Vector3.Distance(place, ann.Ask(static () => CarOf("ann").Transform.Position)), 0, 0.5f);
        // Being intangible is temporary, so the locked car has to become solid again once he is
        // through.
        Assert.True(town.RunUntil(() => bob.Ask(static () => !CarOf("ann").IsIntangible)));
    }

    static void Build(Vector3 size, Vector3 middle) => new SceneObject("concrete").Add<BoxCollider>(box => (box.Size, box.Centre) = (size, middle));

    static void ParkBetweenWalls() => ParkBetween(height: 5);
    static void ParkBetweenRailings() => ParkBetween(height: 1.1f);

    /// <summary>
    /// The walls stand 1.6 m to each side and are 0.3 m thick, so 2.9 m are free between them.
    /// Their centre is at half their height, which puts their foot on the ground.
    /// </summary>
    static void ParkBetween(float height)
    {
        Build(new(0.3f, height, 30), new(-1.6f, height / 2, 0));
        Build(new(0.3f, height, 30), new(1.6f, height / 2, 0));
    }

    static void ParkOnNarrowBridge()
    {
        // The deck is 1 m thick around a height of 7.5, so its top is at 8, and it ends 1.2 m to
        // each side of the middle.
        Build(new(2.4f, 1, 30), new(0, 7.5f, 0));
        // 0.1 m above the deck, so the car settles on it without a hard drop.
        Car.vehicleRigidbody.Teleport(new(0, 8.1f, 0), System.Numerics.Quaternion.Identity);
    }

    [Theory]
    [InlineData("between walls")]
    [InlineData("between railings")]
    [InlineData("on a narrow bridge")]
    public void A_driver_never_gets_out_into_a_wall_or_off_a_bridge(string parks)
    {
        var ann = town.Enter("ann", Prepare);
        town.Run(0.3);
        ann.Do(Arrive, 3f);
        ann.Do(BringCar);
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.isUsedByLocalPlayer)));
        // The last arm takes any other text, here the narrow bridge.
        ann.Do(parks switch { "between walls" => ParkBetweenWalls, "between railings" => ParkBetweenRailings, _ => ParkOnNarrowBridge });
        town.Run(2);
        ann.Do(static () => Me.ExitVehicle());
        town.Run(2);
        var way = ann.Ask(static () => Me.Transform.Position - Car.Transform.Position);
        // The position relative to the car: sideways she must stay between the walls, so the way
        // out leads to the front or the back.
        Assert.InRange(way.X, -1.5f, 1.5f);
        // About the same height as the car. A fall from the bridge would give about -8, and
        // standing on the roof would be too high.
        Assert.InRange(way.Y, -0.1f, 0.1f);
        Assert.False(ann.Ask(static () => Me.IsIntangible)); // nor in the car
    }

    /// <summary>
    /// Gives "ann car" when both are intangible, "- car" for the car alone and "- -" for neither.
    /// </summary>
    static string Ghosts() => $"{(Me.IsIntangible ? "ann" : "-")} {(Car.IsIntangible ? "car" : "-")}";

    [Fact]
    public void An_intangible_area_tracks_players_who_enter_and_leave_cars()
    {
        var ann = town.Enter("ann", Prepare);
        town.Run(0.3);
        ann.Do(static () => IntangibilityAreaTrigger.AddTo(new SceneObject("service"), new(12, 4, 12)));
        ann.Do(Arrive, 3f);
        ann.Do(BringCar);
        Assert.True(town.RunUntil(() => ann.Ask(Ghosts) == "- car"), ann.Ask(Ghosts));
        // Done twice, because a reason that is not taken back, or is taken back once too often,
        // may show only at the second visit.
        for (int visit = 0; visit < 2; visit++)
        {
            ann.Do(static () => Me.ExitVehicle());
            town.Run(2);
            // On foot in the area she is intangible herself. Seated she is not, and only the car
            // counts.
            Assert.Equal("ann car", ann.Ask(Ghosts));
            ann.Do(static () => Me.Sit(Car));
            town.Run(2);
            Assert.Equal("- car", ann.Ask(Ghosts));
        }
        ann.Do(static () => Me.ExitVehicle());
        town.Run(2);
        // She leaves the area on foot, so her own state must end while the car, which stays, keeps
        // its.
        ann.Do(static () => Me.Transform.Position = new(30, 0, 0));
        Assert.True(town.RunUntil(() => ann.Ask(Ghosts) == "- car"), ann.Ask(Ghosts));
        ann.Do(static () => Me.Sit(Car));
        Assert.True(town.RunUntil(() => ann.Ask(static () => Car.isUsedByLocalPlayer)));
        // Now the car leaves with her in it. Neither may keep a reason from the area, not even one
        // from before she got in.
        ann.Do(static () => Car.Transform.Position = new(0, 0.1f, 60));
        Assert.True(town.RunUntil(() => ann.Ask(Ghosts) == "- -"), ann.Ask(Ghosts));
    }

    /// <summary>Otherwise players and their cars would stay in memory, one more after each visit.</summary>
    [Fact]
    public void An_intangible_player_who_despawns_is_not_kept_in_memory()
    {
        var ann = town.Enter("ann", Prepare);
        town.Run(0.3);
        ann.Do(static () => IntangibilityAreaTrigger.AddTo(new SceneObject("service"), new(12, 4, 12)));
        ann.Do(Arrive, 3f);
        // Makes sure that there is a reason to remove; otherwise the check below would pass
        // without proving anything.
        Assert.True(town.RunUntil(() => ann.Ask(static () => IntangibilityUtility.HasReason(Me))));
        Assert.False(ann.Ask(static () =>
        {
            // Kept in a variable, as Me may no longer lead to this character once it has
            // despawned.
            var gone = Me;
            RoomRunner.Despawn(gone.NetworkedObject);
            // Asked without a frame in between, so the despawn itself has to remove the reason.
            return IntangibilityUtility.HasReason(gone);
        }));
    }
}
