/*
 * Runs each registered scene for some frames and builds each car model once, and fails if an error
 * line appears in the log. The constructor starts the loop on a temporary folder and begins to
 * listen. Listen collects the error lines in faults, which the tests check at the end of their
 * work. xUnit creates a new instance for each test, so the lists do not mix.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Vehicles;
using Kestrava.Tests;

namespace Kestrava.Game.Tests.Scenes;

/// <summary>Most of the game quietly passes over a missing reference, so everything that can be built is built here once.</summary>
public sealed class EverySceneTests : IDisposable
{
    readonly string folder = Directory.CreateTempSubdirectory("kestrava-scenes").FullName;
    readonly List<string> faults = [];

    public EverySceneTests()
    {
        GameLoop.Begin();
        Storage.DataFolder = folder;
        Log.Written += Listen;
    }

    public void Dispose()
    {
        Log.Written -= Listen;
        GameLoop.Begin(); // releases the files
        Folders.Remove(folder);
    }

    void Listen(LogLevel level, string line)
    {
        if (level == LogLevel.Error) faults.Add(line);
    }

    [Fact]
    public void Every_scene_loads_and_runs_without_errors()
    {
        GameStart.RegisterScenes();
        foreach (string name in SceneLoader.Names.ToArray())
        {
            GameLoop.Begin();
            Storage.DataFolder = folder;
            GameStart.Begin(name);
            // Loading takes an unknown number of frames, so the game is stepped until the scene is
            // listed, for at most 120 seconds on its own clock.
            for (double end = Clock.SinceStart + 120; SceneLoader.Loaded.All(scene => scene.Name != name); GameLoop.Step(1f / 60))
                Assert.True(Clock.SinceStart < end, $"{name} does not come");
            for (int i = 0; i < 20; i++) GameLoop.Step(1f / 60);
            Leave.AllScenes();
            Assert.True(faults.Count == 0, $"{name}: {string.Join("\n", faults)}");
        }
    }

    [Fact]
    public void Every_car_can_be_built()
    {
        var models = new GameContent().Cars;
        new SceneObject("car models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        GameLoop.Step(1f / 60); // later awaits continue in the game's loop; in the test's own context they would never finish
        foreach (var model in models.Cars)
        {
            var car = Templates.Build(() => CarTemplate.Build(model!, CarChassis.Of(model!)));
            GameLoop.Step(1f / 60);
            // Counts two wheels per axle, so a car passes with exactly two axles.
            Assert.Equal(4, car.Get<CarManager>()!.axles.Count * 2);
            car.Destroy();
        }
        Assert.Empty(faults);
    }
}
