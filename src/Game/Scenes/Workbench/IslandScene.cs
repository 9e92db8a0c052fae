/*
 * Builds the open world first, because the streaming manager it returns is needed by the tour
 * sheet, then adds a camera steered by a FlightCamera on the same object.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.World;
using Kestrava.Game.World.Viewing;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary>The open world, seen by a camera that flies alone.</summary>
public static class IslandScene
{
    public const string Name = "Island";

    public static void Build() => AddCamera(IslandWorldScene.AddWorld());

    static void AddCamera(WorldChunkStreamingManager streaming)
    {
        var eye = new SceneObject("camera");
        var camera = eye.Add<Camera>();
        var flight = eye.Add<FlightCamera>(flight => flight.Camera = camera);
        // This pattern does not match null, so without a tour no sheet is added.
        if (FlightCamera.Tour is var (views, file))
            eye.Add<TourSheet>(sheet => (sheet.Flight, sheet.Streaming, sheet.Views, sheet.File) = (flight, streaming, views, file));
    }
}
