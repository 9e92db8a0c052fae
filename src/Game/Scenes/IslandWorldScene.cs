using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Scenes.Workbench;
using Kestrava.Game.World.Daytime;

namespace Kestrava.Game.Scenes;

/// <summary>The island itself: land, sea and sky. A session adds it to what every world needs.</summary>
public static class IslandWorldScene
{
    public const string Name = "Island world";

    public static void Build()
    {
        IslandScene.AddWorld();
        var clock = new SceneObject("clock");
        clock.Add<NetworkedObject>().SceneKey = NetworkTimeController.SceneKey;
        clock.Add<NetworkTimeController>().startTimeOfDay = IslandScene.Hour;
    }
}
