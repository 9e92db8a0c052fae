using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings.Quality;
using Kestrava.Game.World;
using Kestrava.Game.World.Daytime;
using Kestrava.Game.World.Scenery;
using Kestrava.Game.World.Teleports;
using Kestrava.Game.World.Viewing;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>The open world, seen by a camera that flies alone.</summary>
public static class IslandScene
{
    public const string Name = "Island";

    /// <summary>Of the day, when the scene is built.</summary>
    public static float Hour { get; set; } = 7.4f;

    public static void Build() => AddCamera(AddWorld());

    /// <summary>Land, sea and sky, streamed around whoever is there.</summary>
    public static WorldChunkStreamingManager AddWorld()
    {
        var world = new SceneObject("world");
        var streaming = world.Add<WorldChunkStreamingManager>(manager => manager.propLibrary = BakedWorld.Things);
        var coordinator = world.Add<WorldStartupCoordinator>(coordinator => coordinator.streamingManager = streaming);
        world.Add<MapRegistry>();
        world.Add<TeleportManager>();
        world.Add<GameReferencesInstaller>(installer =>
            (installer.worldBakeRuntimeReferences, installer.worldStartupCoordinator) = (BakedWorld.RuntimeReferences, coordinator));
        new SceneObject("distance").Add<DistantWorld>(distance =>
        {
            distance.Streaming = streaming;
            distance.Show(BakedWorld.Distance, BakedWorld.Things, BakedWorld.OpenSea, References.ChunkStreamingManifest!.chunkSize);
            distance.Object.Add<ShaderDowngradeTarget>();
        });
        new SceneObject("skidmarks").Add<SkidmarkManager>();
        new SceneObject("meadow").Add<Meadow>(meadow => (meadow.Library, meadow.Streaming) = (BakedWorld.Things, streaming));
        var sky = new SceneObject("sky");
        sky.Add<Sky>();
        sky.Add<TimeVisualApplier>().timeOfDay = Hour;
        return streaming;
    }

    static void AddCamera(WorldChunkStreamingManager streaming)
    {
        var eye = new SceneObject("camera");
        var camera = eye.Add<Camera>();
        var flight = eye.Add<FlightCamera>(flight => flight.Camera = camera);
        if (FlightCamera.Tour is var (views, file))
            eye.Add<TourSheet>(sheet => (sheet.Flight, sheet.Streaming, sheet.Views, sheet.File) = (flight, streaming, views, file));
    }
}
