using Kestrava.Game.Scenes.Workbench;

namespace Kestrava.Game.Scenes;

/// <summary>The island itself: land, sea and sky. A session adds it to what every world needs.</summary>
public static class IslandWorldScene
{
    public const string Name = "Island world";

    public static void Build() => IslandScene.AddWorld();
}
