using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Foundation;
using Kestrava.Game.Roadside.Challenge;
using Kestrava.Game.Roadside.Traps;
using Kestrava.Game.Settings.Quality;
using Kestrava.Game.Sounds.Nature;
using Kestrava.Game.World;
using Kestrava.Game.World.Daytime;
using Kestrava.Game.World.Scenery;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Scenes;

/// <summary>The island itself: land, sea and sky. A session adds it to what every world needs.</summary>
public static class IslandWorldScene
{
    public const string Name = "Island world";

    /// <summary>The time of day with which the scene starts.</summary>
    public static float Hour { get; set; } = 9.2f; // the sun already reaches the street of the first drive

    public static void Build()
    {
        AddWorld();
        IslandSounds.Build();
        new SceneObject("time of day").Add<NetworkTimeController>().startTimeOfDay = Hour;
        AddForRoom<RoomLeaderboard>(RoomLeaderboard.SceneKey);
        AddForRoom<RoomFlash>(RoomFlash.SceneKey).minPlayersToStart = 2;
    }

    /// <summary>Land, sea and sky, streamed around the player.</summary>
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
        new SceneObject("skidmarks").Add<SkidmarkManager>().updateMeshEveryFrame = true; // or they would end half a metre behind the tyres
        new SceneObject("meadow").Add<Meadow>(meadow => (meadow.Library, meadow.Fields, meadow.Streaming) = (BakedWorld.Things, BakedWorld.Fields, streaming));
        var sky = new SceneObject("sky");
        sky.Add<Sky>();
        sky.Add<TimeVisualApplier>().timeOfDay = Hour;
        return streaming;
    }

    /// <summary>Adds a component that the whole room shares. It comes with the scene.</summary>
    static T AddForRoom<T>(string key) where T : NetworkedComponent, new()
    {
        var made = new SceneObject(key);
        made.Add<NetworkedObject>().SceneKey = key;
        return made.Add<T>();
    }
}
