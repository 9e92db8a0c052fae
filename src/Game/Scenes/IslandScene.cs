/*
 * Builds the island without a player's car: chunk streaming, the distant land, a sky set to ten
 * o'clock and a flying camera. The streaming manager is made first, because the startup
 * coordinator and the distance both take a reference to it.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes;

/// <summary>The open world, seen by a camera that flies alone.</summary>
public static class IslandScene
{
    public const string Name = "Island";

    public static void Build()
    {
        var world = new SceneObject("world");
        world.Add<WorldOriginManager>();
        var streaming = world.Add<WorldChunkStreamingManager>(manager => manager.propLibrary = BakedWorld.Things);
        world.Add<WorldStartupCoordinator>(coordinator => coordinator.streamingManager = streaming);
        new SceneObject("distance").Add<DistantWorld>(distance =>
        {
            // Set before Show is called, so that the distance already knows the streaming when it
            // is built.
            distance.Streaming = streaming;
            distance.Show(BakedWorld.Distance, BakedWorld.Things, BakedWorld.OpenSea, References.ChunkStreamingManifest!.chunkSize);
        });
        new SceneObject("sky").Add<Sky>().TimeOfDay = 10;
        AddCamera();
    }

    static void AddCamera()
    {
        var eye = new SceneObject("camera");
        var camera = eye.Add<Camera>();
        eye.Add<FlightCamera>(flight => flight.Camera = camera);
    }
}
