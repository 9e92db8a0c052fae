/*
 * Times the frames of one game world, the onlooker, while a second one, the driver, supplies
 * moving cars through a shared room. Run takes a median frame three times: with nobody else, with
 * the driver's cars, and with walking people added as well. Nothing is removed in between, so the
 * order matters: both costs are differences from the first figure, and the last one contains cars
 * and people together.
 */
using System.Diagnostics;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;
using Kestrava.Tests;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.People;

/// <summary>What others cost in a frame, without drawing: sixteen cars that other players drive past, and forty people who walk.</summary>
static class CompanyBenchmark
{
    const int People = 40, Frames = 301;
    const float Pace = 12; // m/s

    public static void Run()
    {
        using var town = new PeerTown();
        var (driver, onlooker) = (town.Enter("driver", Prepare), town.Enter("onlooker", Prepare));
        town.Run(1);
        double alone = Frame();
        driver.Do(BringCars);
        // Gives the new cars time to reach the onlooker through the room before its frames are
        // timed.
        town.Run(2);
        double withCars = Frame();
        onlooker.Do(AddPeople);
        double withAll = Frame();
        Measure.Tell("frame without other players", alone, "ms", 2);
        Measure.Tell($"added by {onlooker.Ask(static () => Cars().Count)} remote cars", withCars - alone, "ms", 2);
        Measure.Tell($"added by these cars and {People} people", withAll - alone, "ms", 2);

        double Frame()
        {
            // Only the onlooker's step lies between the two clock readings; the driver's step and
            // the room's are left out of the figure.
            var times = new List<double>();
            for (int i = 0; i < Frames; i++)
            {
                driver.Do(DriveAll);
                driver.Do(static () => GameLoop.Step(1 / 60f));
                long start = Stopwatch.GetTimestamp();
                onlooker.Do(static () => GameLoop.Step(1 / 60f));
                times.Add(Stopwatch.GetElapsedTime(start).TotalMilliseconds);
                town.Room.Step();
            }
            // The middle of 301 sorted times is index 150, so a few slow frames do not shift the
            // result.
            return times.Order().ElementAt(Frames / 2);
        }
    }

    static List<VehicleManager> Cars()
    {
        var cars = new List<VehicleManager>();
        SceneLoader.FindAll(cars);
        return cars;
    }

    static void Prepare()
    {
        GameState.IsInMenu = false;
        var models = new GameContent().Cars;
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        CarTemplate.Register(models);
        // Ten high and centred at -5, the box has its top at height 0, just below the spawned
        // cars.
        new SceneObject("plain").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(9000, 10, 9000), new(0, -5, 0)));
    }

    static void BringCars()
    {
        float across = 0;
        foreach (var model in CarRegistryHolder.Registry!.Cars) TestDrive.SpawnCar(model!.carId, new Vector3(across += 6, 0.05f, 0));
    }

    static void DriveAll()
    {
        foreach (var car in Cars())
        {
            // The speed is set anew before each step, so that no car slows down or falls asleep
            // and stops causing traffic.
            car.vehicleRigidbody.Wake();
            car.vehicleRigidbody.Velocity = car.vehicleRigidbody.Velocity with { Z = Pace };
        }
    }

    static void AddPeople()
    {
        for (int i = 0; i < People; i++)
        {
            var person = CharacterTemplate.Build(1 + i % CharacterContent.Count);
            person.Transform.Position = new(i * 2, 0, -6);
            person.Object.Add<Stroller>(stroller => stroller.Person = person);
        }
    }

    sealed class Stroller : Component
    {
        public Animator Person = null!;

        protected override void Frame()
        {
            // A walk of 1.4 m/s, cut into sixtieths of a second.
            Transform.Position += new Vector3(0, 0, 1.4f / 60);
            Person.Step(1 / 60f); // people off screen are not animated by themselves
        }
    }
}
