/*
 * Measures the processor time and garbage of animated characters in one game world. Run builds
 * forty people on flat ground, times Walk, seats some of them in cars to time Sit, and finally
 * counts what Live allocates. The same animators serve all three, so walking must be timed before
 * SeatDrivers changes their pose and parent.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Vehicles;

namespace Kestrava.Benchmarks.People;

/// <summary>What a person costs in a frame, without drawing: motions blended, feet on the ground, hands on the wheel.</summary>
static class PeopleBenchmark
{
    const float Frame = 1 / 60f;
    const int Crowd = 40;

    public static void Run()
    {
        GameLoop.Begin();
        new SceneObject("ground").Add<BoxCollider>(box => (box.Size, box.Centre) = (new(400, 1, 400), new(0, -0.5f, 0)));
        GameLoop.Step(Frame);
        var people = Enumerable.Range(0, Crowd).Select(i => CharacterTemplate.Build(1 + i % CharacterContent.Count)).ToArray();
        for (int i = 0; i < Crowd; i++) people[i].Transform.Position = new(i * 2, 0, 0);
        // One call moves the whole crowd, hence the division by its size.
        Measure.Tell("one walking person, per frame", Measure.Median(() => Walk(people)) / Crowd, "µs", 30);

        var drivers = SeatDrivers(people);
        Measure.Tell("one driver at the wheel, per frame", Measure.Median(() => Sit(drivers)) / drivers.Length, "µs", 30);
        for (int i = 0; i < 600; i++) Live(people); // warm-up, until all footstep sounds are loaded
        // The limit is 0, so even a single allocation on this thread in 200 frames is reported as
        // over.
        Measure.Tell("allocated per frame for forty people", Measure.Garbage(() => Live(people)), "bytes", 0);
    }

    static void Live(Animator[] people)
    {
        Walk(people);
        GameLoop.Step(Frame);
    }

    static void Walk(Animator[] people)
    {
        foreach (var person in people)
        {
            person.Transform.Position += new Vector3(0, 0, 1.4f * Frame);
            person.Step(Frame);
        }
    }

    static Animator[] SeatDrivers(Animator[] people)
    {
        var models = new GameContent().Cars;
        // The slice is a new array of the same animators, so those seated here remain among the
        // forty. There must be no more car models than people, or the range throws.
        var drivers = people[..models.Cars.Count];
        for (int i = 0; i < drivers.Length; i++)
        {
            var model = models.Cars[i]!;
            var car = Templates.Build(() => CarTemplate.Build(model, CarChassis.Of(model)));
            car.Transform.Position = new(i * 5, 0.5f, 30);
            var seat = car.Get<CarSeats>()!.Seats[0];
            drivers[i].Object.SetParent(seat.root.Object);
            // A zero local pose puts the person exactly on the seat's root, and only works after
            // the parent is set.
            drivers[i].Transform.SetLocalPose(Vector3.Zero, Quaternion.Identity);
            drivers[i].Sitting = true;
            var hands = drivers[i].Object.Add<CharacterIKManager>(hold => hold.fullBodyIK = drivers[i].FullBodyIK);
            hands.SetIK(seat.ikHandler);
        }
        return drivers;
    }

    static void Sit(Animator[] drivers)
    {
        // The game loop does not run here, so the cars' physics stay out of the figure.
        foreach (var driver in drivers) driver.Step(Frame);
    }
}
