using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.World;

namespace Kestrava.Game.Scenes;

/// <summary>The open world, seen by a camera that flies alone.</summary>
public static class IslandScene
{
    public const string Name = "Island";

    public static void Build()
    {
        var world = new SceneObject("world");
        var origin = world.Add<WorldOriginManager>();
        var streaming = world.Add<WorldChunkStreamingManager>();
        world.Add<WorldStartupCoordinator>(coordinator => coordinator.streamingManager = streaming);
        new SceneObject("sky").Add<Sky>().TimeOfDay = 10;
        AddCamera(new(4280, 30, 2650), 180);
    }

    static void AddCamera(Vector3 at, float yaw)
    {
        var eye = new SceneObject("camera");
        eye.Transform.Position = at;
        var camera = eye.Add<Camera>();
        eye.Add<FlightCamera>(flight => (flight.Camera, flight.Yaw) = (camera, yaw));
    }
}
