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
        GameLoop.Begin(); // lets go of the files
        Folders.Remove(folder);
    }

    void Listen(LogLevel level, string line)
    {
        if (level == LogLevel.Error) faults.Add(line);
    }

    [Fact]
    public void Every_scene_can_be_built_and_lives_for_a_while()
    {
        GameStart.RegisterScenes();
        foreach (string name in SceneLoader.Names.ToArray())
        {
            GameLoop.Begin();
            Storage.DataFolder = folder;
            GameStart.Begin(name);
            for (int i = 0; i < 2000 && SceneLoader.Loaded.All(scene => scene.Name != name); i++)
            {
                GameLoop.Step(1f / 60);
                Thread.Sleep(5);
            }
            for (int i = 0; i < 20; i++) GameLoop.Step(1f / 60);
            LeaveScene();
            Assert.True(faults.Count == 0, $"{name}: {string.Join("\n", faults)}");
        }
    }

    /// <summary>What is only forgotten keeps listening, and so does all that it holds.</summary>
    static void LeaveScene()
    {
        SceneLoader.Register("Nothing", static () => { });
        SceneLoader.Load("Nothing");
        for (int i = 0; i < 3; i++) GameLoop.Step(1f / 60);
    }

    [Fact]
    public void Every_car_can_be_built()
    {
        var models = new GameContent().Cars;
        new SceneObject("car models").Add<CarRegistryHolder>(holder => holder.carRegistry = models);
        GameLoop.Step(1f / 60); // what is awaited from here on comes back to the game, not to the test, which would wait for it without end
        foreach (var model in models.Cars)
        {
            var car = Templates.Build(() => CarTemplate.Build(model!, CarChassis.Of(model!)));
            GameLoop.Step(1f / 60);
            Assert.Equal(4, car.Get<CarManager>()!.axles.Count * 2);
            car.Destroy();
        }
        Assert.Empty(faults);
    }
}
