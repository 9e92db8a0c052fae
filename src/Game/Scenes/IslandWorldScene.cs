using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Roadside;
using Kestrava.Game.Scenes.Workbench;
using Kestrava.Game.Sounds.Nature;
using Kestrava.Game.World.Daytime;

namespace Kestrava.Game.Scenes;

/// <summary>The island itself: land, sea and sky. A session adds it to what every world needs.</summary>
public static class IslandWorldScene
{
    public const string Name = "Island world";

    public static void Build()
    {
        IslandScene.AddWorld();
        IslandSounds.Build();
        AddForRoom<NetworkTimeController>(NetworkTimeController.SceneKey).startTimeOfDay = IslandScene.Hour;
        AddForRoom<RoomLeaderboard>(RoomLeaderboard.SceneKey);
        AddForRoom<RoomFlash>(RoomFlash.SceneKey).minPlayersToStart = 2;
    }

    /// <summary>One for the whole room, which comes with the scene.</summary>
    static T AddForRoom<T>(string key) where T : NetworkedComponent, new()
    {
        var made = new SceneObject(key);
        made.Add<NetworkedObject>().SceneKey = key;
        return made.Add<T>();
    }
}
