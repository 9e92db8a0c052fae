/*
 * Runs two games, Ann's and Bob's, in one simulated town and checks what Bob hears and sees of a
 * car that Ann's game simulates. The constructor opens the same road in both games, lets Ann spawn
 * and drive a coupe, waits for its network state to reach Bob and then starts counting impacts and
 * pops on his side. The tests act on a peer with Do, let network time pass with town.Run or
 * RunUntil, and read values with Ask. Nothing reaches Bob before the town runs, so each check of
 * an effect follows such a run.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Foundation;
using Kestrava.Game.Sounds;
using Kestrava.Game.Sounds.Engines;
using Kestrava.Game.Vehicles;
using Kestrava.Realtime;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Sounds;

/// <summary>Ann drives, Bob stands beside the road. Bob's game does not simulate Ann's car, but plays its sounds and shows its smoke.</summary>
public sealed class HeardByOthersTests : IDisposable
{
    /// <summary>What exists once in each of their games.</summary>
    static class Street
    {
        /// <summary>
        /// Holds the impact levels as they arrive, so both a wrong level and a repeated sound show
        /// up in the list.
        /// </summary>
        public static readonly List<int> Impacts = [];
        public static int Pops;

        /// <summary>
        /// Looked up again at each use, because it is null until the spawned car has reached the
        /// game that asks.
        /// </summary>
        public static CarManager? Car => SceneLoader.FindFirst<CarManager>();
        public static EngineSynthesiser Engine => Car!.Object.FindInChildren<EngineSynthesiser>()!;

        /// <summary>
        /// Runs once in each game before a car is spawned, as the car models must be registered by
        /// then.
        /// </summary>
        public static void Open(string folder)
        {
            Storage.DataFolder = folder;
            GameState.IsInMenu = false;
            var models = new GameContent().Cars;
            new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
            CarTemplate.Register(models, areSeen: false);
            new SceneObject("tyre marks").Add<SkidmarkManager>();
            References.SetCameraTransform(new SceneObject("eye").Transform);
            // The box is 10 m high with its centre at -5, so the surface of the road lies at
            // height 0.
            new SceneObject("road").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(4000, 10, 4000), new(0, -5, 0)));
        }

        public static void Listen()
        {
            Car!.OnImpactSound += (level, _) => Impacts.Add(level);
            Car.OnExhaustPop += () => Pops++;
        }
    }

    readonly string folder = Directory.CreateTempSubdirectory("kestrava-street").FullName;
    readonly PeerTown town = new(RoadQuality.Everyday);
    readonly PeerWorld ann, bob;

    public HeardByOthersTests()
    {
        (ann, bob) = (town.Enter("ann"), town.Enter("bob"));
        // Each game gets its own subfolder, so the two do not share saved data.
        ann.Do(Street.Open, Path.Combine(folder, "ann"));
        bob.Do(Street.Open, Path.Combine(folder, "bob"));
        town.Run(0.5);
        ann.Do(static () => TestDrive.SpawnCar("coupe", new(0, 0.05f, 0)).vehicleManager.EnableLocalDriverMode());
        // Listen subscribes to the car without a null check, so Bob must have the car first; its
        // state must have come too, or the tests would read default values.
        Assert.True(town.RunUntil(() => bob.Ask(static () => Street.Car != null && Street.Car.HasNetworkState)));
        bob.Do(Street.Listen);
        town.Run(1);
    }

    public void Dispose()
    {
        // The games end before the folder that they use is removed.
        town.Dispose();
        Folders.Remove(folder);
    }

    [Fact]
    public void Other_players_hear_a_cars_engine_tyres_impacts_and_horn()
    {
        Assert.True(bob.Ask(static () => Street.Engine.Object.IsActive));
        // 14 m/s across the car and 6 m/s along it make it slide mostly sideways. A sleeping body
        // is woken first so that the speed takes effect.
        ann.Do(static () => { Street.Car!.carRigidbody.Wake(); Street.Car.carRigidbody.Velocity = new(14, 0, 6); });
        Assert.True(town.RunUntil(() => bob.Ask(static () => Street.Car!.carSoundManager.tireSkid.source!.IsPlaying), 1));
        // The condition itself pushes the car again at each check, because the grip of the tyres
        // would otherwise end the slide before Bob sees enough slip.
        Assert.True(town.RunUntil(() =>
        {
            ann.Do(static () => { Street.Car!.carRigidbody.Wake(); Street.Car.carRigidbody.Velocity = new(14, 0, 6); });
            return bob.Ask(static () => MathF.Abs(Street.Car!.axles[1].leftWheel!.Side.Slip) > 0.4f); // it marks the road
        }, 1));
        // Nobody pushes the car any more, so five seconds let the slide and its sound end.
        town.Run(5);
        Assert.False(bob.Ask(static () => Street.Car!.carSoundManager.tireSkid.source!.IsPlaying));

        float rpm = ann.Ask(static () => Street.Engine.Rpm);
        // Bob's value comes over the network and may lag a little: if Ann's engine turns at 1000
        // rpm, 900 to 1100 pass.
        Assert.InRange(bob.Ask(static () => Street.Engine.Rpm), 0.9f * rpm, 1.1f * rpm);

        ann.Do(static () => Street.Car!.carSoundManager.TryPlayImpactSound(12, false));
        ann.Do(static () => Street.Car!.RPC_PlayExhaustPop());
        town.Run(0.5);
        // Strength 12 arrives as level 2. The joined text also proves that it came once, as a
        // second impact would give "2 2".
        Assert.Equal("2", bob.Ask(static () => string.Join(' ', Street.Impacts)));
        Assert.Equal(1, bob.Ask(static () => Street.Pops));

        bob.Do(static () => Street.Car!.vehicleManager.StartHorn()); // Bob does not drive it
        ann.Do(static () => Street.Car!.vehicleManager.StartHorn());
        town.Run(0.5);
        Assert.True(bob.Ask(static () => Street.Car!.vehicleManager.vehicleSoundManager!.source!.IsPlaying));
        // Bob is cut off while the horn stops, so he misses the moment of the change and has to
        // learn the silent state after his return.
        PeerTown.Lose(bob);
        town.Run(1);
        ann.Do(static () => Street.Car!.vehicleManager.DisableLocalDriverMode()); // she gets out while pressing the horn
        town.Run(1);
        town.Return(bob);
        town.Run(1);
        Assert.False(bob.Ask(static () => Street.Car!.vehicleManager.vehicleSoundManager!.source!.IsPlaying));

        ann.Do(static () => Street.Car!.SetIgnitionState(false));
        town.Run(0.5);
        Assert.False(bob.Ask(static () => Street.Engine.Object.IsActive));
    }

    /// <summary>Bob's game receives the speed of the motor only eight times a second, in steps of up to three semitones.</summary>
    [Fact]
    public void The_pitch_of_another_players_electric_car_rises_smoothly()
    {
        // The second car stands 20 m beside the coupe, so the two do not touch.
        ann.Do(static () => TestDrive.SpawnCar("arc", new(20, 0.05f, 0)).vehicleManager.EnableLocalDriverMode());
        town.Run(1);
        ann.Do(static () => InputManager.GasInput = 1);
        town.Run(1);
        float steepest = 0, before = bob.Ask(Heard), first = before;
        // The loop step reads the pitch again after each frame, so each ratio compares two
        // neighbouring frames. 90 frames cover 1.5 seconds.
        for (int frame = 0; frame < 90; frame++, before = bob.Ask(Heard))
        {
            town.Run(1 / 60.0);
            steepest = MathF.Max(steepest, bob.Ask(Heard) / before);
        }
        Assert.True(before > 2 * first);
        // A factor of 1.05 is a little less than one semitone (about 1.06). A bare step of three
        // semitones would be about 1.19 and fail.
        Assert.InRange(steepest, 1, 1.05f);

        // Reads the speed that the voice is given to play, not the value that came over the
        // network.
        static float Heard() => ((ElectricVoice)SceneLoader.FindFirst<ElectricDriveSound>()!.Source.Voice!).Controls.Rpm;
    }

    [Fact]
    public void A_passenger_hears_the_brakes()
    {
        // Makes the car Bob's current vehicle without seating him, which is enough for his game to
        // treat him as a passenger here.
        bob.Do(static () => References.SetCurrentVehicle(Street.Car!.vehicleManager));
        ann.Do(static () => InputManager.GasInput = 1);
        // The car needs some speed first, and while it gains it the brakes must be silent.
        town.Run(4);
        Assert.False(bob.Ask(static () => Street.Car!.carSoundManager.brake.source!.IsPlaying));
        ann.Do(static () => (InputManager.GasInput, InputManager.BrakeInput) = (0, 1));
        Assert.True(town.RunUntil(() => bob.Ask(static () => Street.Car!.carSoundManager.brake.source!.IsPlaying), 1));
    }

    [Fact]
    public void Other_players_see_tyre_smoke_only_while_the_wheels_spin()
    {
        Assert.False(bob.Ask(Smokes));
        Assert.True(town.RunUntil(SpinsAndSmokes, 2));
        // Only the rear wheels were spun, so a front wheel that slips in Bob's game would mean
        // that the slip is not kept apart by axle.
        Assert.InRange(bob.Ask(static () => Street.Car!.axles[0].leftWheel.Forward.Slip), -0.1f, 0.1f);
        Assert.True(town.RunUntil(() => !bob.Ask(Smokes), 5));

        Assert.True(town.RunUntil(SpinsAndSmokes, 2));
        ann.Do(static () => // she gets out where a wall has stopped her, with her foot on the gas
        {
            var car = Street.Car!;
            car.carRigidbody.Velocity = default;
            car.OnVehicleExit();
            car.vehicleManager.DisableLocalDriverMode();
            car.vehicleManager.AllowEmptyParkRelease();
        });
        // From here no game has authority over the car, so the smoke has to end although no driver
        // updates it any more.
        Assert.True(town.RunUntil(() => bob.Ask(static () => Street.Car!.NetworkedObject.StateAuthority.IsNone), 2));
        Assert.True(town.RunUntil(() => !bob.Ask(Smokes), 5));

        bool SpinsAndSmokes()
        {
            ann.Do(static () =>
            {
                Street.Car!.carRigidbody.Wake();
                // Set again at each check, since the road slows the wheels down between two
                // checks.
                foreach (var wheel in Street.Car.axles[1].Wheels) wheel.AngularVelocity = 60;
            });
            return bob.Ask(Smokes);
        }
    }

    /// <summary>Whether the smoke is thick enough to be noticed.</summary>
    static bool Smokes() =>
        Street.Car!.axles[1].leftWheel.Object.FindInChildren<ParticleSystem>() is var smoke && smoke != null && smoke.IsPlaying
        && smoke.ColorOverLifetime.Alphas.Max(static key => key.Alpha) > 0.1f;
}
