using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Scenes.Workbench;
using Kestrava.Game.Vehicles;

namespace Kestrava.Benchmarks.CarLooks;

/// <summary>
/// What it costs a frame when cars get their parts and paint. Everything is done several times, and the fastest run of each frame counts, because other
/// programs can only add to it.
/// </summary>
static class DressBenchmark
{
    const int Rounds = 7, Arriving = 8;
    const float Apart = 6; // metres

    public static void Run()
    {
        CompileAhead.Begin().Join(); // the game does this while the menu is open
        var content = new GameContent();
        CarContent.RegisterContent();
        foreach (var model in content.Cars.Cars.Take(Arriving)) DrivenCar.Prepare(model!.carId); // as when joining a room
        Begin(content);
        Follow(_ => Arrive(content, 0), frames: 240); // the player has a car, too

        double[] calmest = [.. Enumerable.Repeat(double.MaxValue, 240)];
        double first = 0;
        for (int round = 0; round < Rounds; round++)
        {
            Begin(content);
            double[] took = Follow(i => Arrive(content, i), calmest.Length, changes: Arriving);
            if (round == 0) first = took.Max();
            for (int i = 0; i < took.Length; i++) calmest[i] = Math.Min(calmest[i], took[i]);
        }
        Measure.Tell("slowest frame, 8 customised cars arrive, first time", first, "ms", 12);
        Measure.Tell("slowest frame, 8 customised cars arrive", calmest.Max(), "ms", 12);

        Begin(content);
        var values = Arrive(content, 0).carValuesManager;
        Follow(static _ => { }, frames: 240);
        foreach (var (part, change) in Changes(values))
        {
            double longest = double.MaxValue;
            for (int round = 0; round < Rounds; round++) longest = Math.Min(longest, Follow(_ => change(round), frames: 40).Max());
            Measure.Tell($"slowest frame after changing the {part}", longest, "ms", 4);
        }
        GameLoop.Begin();
    }

    static void Begin(GameContent content)
    {
        GameLoop.Begin();
        GameState.IsInMenu = true;
        new SceneObject("catalogues").Add<GlobalReferencesInstaller>(holder => holder.content = content);
        new SceneObject("models").Add<CarRegistryHolder>(holder => holder.carRegistry = content.Cars);
        CarTemplate.Register(content.Cars);
        new SceneObject("ground").Add<BoxCollider>(static ground => (ground.Size, ground.Centre) = (new(200, 1, 200), new(0, -0.5f, 0)));
        for (int i = 0; i < 30; i++) GameLoop.Step(1f / 60);
    }

    /// <summary>Adds a car in the same way as remote cars, of which one arrives per frame.</summary>
    static CarManager Arrive(GameContent content, int number)
    {
        var model = content.Cars.Cars[number]!;
        var car = Templates.Build(() => CarTemplate.Build(model, CarChassis.Of(model))).Get<CarManager>()!;
        car.Transform.Position = new(number * Apart, 0.1f, 0);
        car.carValuesManager.InitializeCar();
        WornCarScene.WearEverything(car.carValuesManager);
        return car;
    }

    static IEnumerable<(string, Action<int>)> Changes(CarValuesManager values) =>
    [
        ("front bumper", round => values.FrontBumperId = round % 3),
        ("side skirt", round => values.SideSkirtId = round % 3),
        ("rim", round => values.FrontWheel = values.RearWheel = values.RearWheel with { rimId = round }),
        ("wing", round => values.SpoilerId = round % 6),
        ("exhaust", round => values.ExhaustId = round % 4),
        ("disc", round => values.BrakeDiscId = round % 6),
        ("neon", round => values.NeonLightId = round % 5),
        ("flag", round => values.FlagId = round * 3),
    ];

    /// <summary>Milliseconds of work in each frame, including the changes in the first ones.</summary>
    static double[] Follow(Action<int> change, int frames, int changes = 1)
    {
        double[] took = new double[frames];
        for (int i = 0; i < frames; i++)
        {
            double start = Measure.Worked;
            if (i < changes) change(i);
            GameLoop.Step(1f / 60);
            took[i] = Measure.Worked - start;
            Thread.Sleep(1); // gives worker threads time to load files and join meshes
        }
        return took;
    }
}
