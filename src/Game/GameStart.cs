using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Events;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Scenes;
using Kestrava.Game.Scenes.Workbench;
using Kestrava.Game.Sounds;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game;

/// <summary>What the program calls after the engine has begun: registers every scene and loads the first one.</summary>
public static class GameStart
{
    /// <summary>Scenes by name. Another first scene than the usual one helps to look at a place or a screen alone.</summary>
    public static void Begin(string? scene = null)
    {
        RichText.Icons = Icons.InTexts;
        AppPlatformRuntimeRoot.Bootstrap();
        CarShaderDowngradeBinder.Init();
        RegisterScenes();
        BakedWorld.RegisterContent();
        SceneLoader.KeepAlive(LastingSounds.Build(leadsToMenu: scene is null));
        SceneLoader.Load(scene ?? StartScene.Name);
    }

    public static void RegisterScenes()
    {
        SceneLoader.Register(StartScene.Name, StartScene.Build);
        SceneLoader.Register(PersistentServicesScene.Name, PersistentServicesScene.Build, PersistentServicesScene.Prepare);
        SceneLoader.Register(PersistentUIScene.Name, PersistentUIScene.Build);
        SceneLoader.Register(MainMenuScene.Name, MainMenuScene.Build);
        SceneLoader.Register(GameplayCoreScene.Name, GameplayCoreScene.Build);
        SceneLoader.Register(IslandWorldScene.Name, IslandWorldScene.Build, BakedWorld.Load);
        SceneLoader.Register(IslandLayoutScene.Name, IslandLayoutScene.Build, () => Worker.Run(() => (BakedWorld.Placements, EventPlaces.Load())));
        WorkbenchScenes.Register();
    }
}
