/*
 * Measures the network traffic of eight connected game worlds while their cars accelerate, brake
 * and weave. Run enters the players, spawns a car for each, and lets the room settle before it
 * reads the byte counters. It then alternates Weave, which sets the inputs in each world, with a
 * tenth of a second of simulation, and reads the counters again.
 */
using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Realtime;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Rooms;

/// <summary>Eight whole games in a room, in each of which the player drives as hard as possible: how much data does each connection carry?</summary>
static class EightCarsBenchmark
{
    const int Players = 8;
    const double Seconds = 12;

    public static void Run()
    {
        using var town = new PeerTown(RoadQuality.Everyday);
        var drivers = Enumerable.Range(0, Players).Select(i => town.Enter($"driver{i}", Prepare)).ToArray();
        town.Run(1);
        for (int i = 0; i < Players; i++) drivers[i].Do(BringCar, i * 12f);
        town.Run(3);
        // The counters keep growing from the start, so this reading takes out the traffic of
        // joining and spawning.
        var (up, down) = Bytes(drivers);
        for (double time = 0; time < Seconds; time += 0.1)
        {
            foreach (var driver in drivers) driver.Do(Weave, (float)time);
            town.Run(0.1);
        }
        var (upThen, downThen) = Bytes(drivers);
        // Bytes of all players become kilobits per second for one: 240,000 bytes are 1,920 kbit,
        // over 12 s and 8 players 20 kbit/s, just at the limit.
        Measure.Tell("upload per player, eight drivers", (upThen - up) * 8 / 1000.0 / Seconds / Players, "kbit/s", 20);
        Measure.Tell("download per player, eight drivers", (downThen - down) * 8 / 1000.0 / Seconds / Players, "kbit/s", 65);
    }

    static (long Up, long Down) Bytes(PeerWorld[] drivers) =>
        (drivers.Sum(driver => driver.Connection.Up.Bytes), drivers.Sum(driver => driver.Connection.Down.Bytes));

    static void Prepare()
    {
        GameState.IsInMenu = false;
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models, areSeen: false);
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(9000, 10, 9000), new(0, -5, 0)));
    }

    static void BringCar(float x) => TestDrive.SpawnCar("coupe", new Vector3(x, 0.05f, 0)).vehicleManager.EnableLocalDriverMode();

    static void Weave(float time)
    {
        // Full throttle for 6.5 s, then full brakes for 1.5 s; a run of 12 s contains one such
        // braking.
        bool brakes = time % 8 > 6.5f;
        (InputManager.GasInput, InputManager.BrakeInput) = (brakes ? 0 : 1, brakes ? 1 : 0);
        InputManager.HorizontalInput = 0.5f * MathF.Sin(time * 1.7f);
    }
}
