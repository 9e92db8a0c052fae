using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Menus.Style;
using Kestrava.Game.Scenes;
using Kestrava.Game.World;

namespace Kestrava.Game;

/// <summary>What the program calls after the engine has begun: registers every scene and loads the first one.</summary>
public static class GameStart
{
    public const string FirstScene = "Start";

    /// <summary>Scenes by name. Another first scene than the usual one helps to look at a place or a screen alone.</summary>
    public static void Begin(string? scene = null)
    {
        RichText.Icons = Icons.InTexts;
        MapRegistry.Reset();
        RegisterScenes();
        BakedWorld.RegisterContent();
        SceneLoader.Load(scene ?? FirstScene);
    }

    public static void RegisterScenes()
    {
        SceneLoader.Register(FirstScene, () => { });
        SceneLoader.Register(YardScene.Name, YardScene.Build);
        GalleryScene.Register();
        SceneLoader.Register(IslandScene.Name, IslandScene.Build, BakedWorld.Load);
        SceneLoader.Register(IslandLayoutScene.Name, IslandLayoutScene.Build, () => Task.Run(() => BakedWorld.Placements));
        LightScene.Register();
    }
}
