using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Foundation.Saves;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus.Style;
using Kestrava.Game.Scenes;
using Kestrava.Game.Settings;
using Kestrava.Game.World;

namespace Kestrava.Game;

/// <summary>What the program calls after the engine has begun: registers every scene and loads the first one.</summary>
public static class GameStart
{
    public const string FirstScene = "Start";

    /// <summary>Scenes by name. Another first scene than the usual one helps to look at a place or a screen alone.</summary>
    public static void Begin(string? scene = null)
    {
        ResetStatics();
        RichText.Icons = Icons.InTexts;
        MapRegistry.Reset();
        RegisterScenes();
        BakedWorld.RegisterContent();
        SceneLoader.Load(scene ?? FirstScene);
    }

    /// <summary>Forgets what a game before this one left in the same process.</summary>
    public static void ResetStatics()
    {
        GameState.IsInMenu = false;
        MainMenuStartupGate.ResetStatics();
        InitializationBootstrap.ResetStatics();
        GlobalReferencesInstaller.ResetStatics();
        References.ResetStatics();
        LiveConfigService.ResetStatics();
        UserDetailsJsonHandler.ResetStatics();
        GameSettingsJsonHandler.ResetStatics();
        ProgressionJsonHandler.ResetStatics();
        LocalSaveJsonCache.Clear();
        ControlSettingsRuntime.ResetStatics();
        APIManager.ResetStatics();
    }

    public static void RegisterScenes()
    {
        SceneLoader.Register(FirstScene, () => { });
        SceneLoader.Register(YardScene.Name, YardScene.Build);
        SceneLoader.Register(TestTrackScene.Name, TestTrackScene.Build);
        GalleryScene.Register();
        SceneLoader.Register(IslandScene.Name, IslandScene.Build, BakedWorld.Load);
        SceneLoader.Register(IslandLayoutScene.Name, IslandLayoutScene.Build, () => Task.Run(() => BakedWorld.Placements));
        LightScene.Register();
    }
}
