using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Menus.Main;
using Kestrava.Game.Menus.Play;
using Kestrava.Game.Menus.Profile;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Scenes.Workbench;
using Kestrava.Game.Social;

namespace Kestrava.Game.Scenes;

/// <summary>The player's car on a lit stage, the screens of the menu, and the way out onto the island.</summary>
public static class MainMenuScene
{
    public const string Name = "MainMenu";

    // drawing order; the balances are also above the screens of the persistent interface, but below its head
    const int Panels = 0, Frame = 150, News = 160;

    public static void Build()
    {
        EveningStage.Build();
        OrbitFramings.BuildCamera();
        var stage = new SceneObject("Stage");
        var menu = new SceneObject("Menu").Add<MenuTransitionManager>(menu =>
        {
            // The screens of the menu: a line for each. Panel gives a closed screen of its own to build on.
            menu.menuPersistentPanel = MenuPanel.BuildFrame("Balances", Frame, MenuWallet.Build);
            menu.mainPanel = Panel("Main", MainMenuPanel.Build);
            menu.garagePanel = Panel("Garage", CarGarageManager.Build);
            menu.playPanel = Panel("Play", PlayScreen.Build);
            menu.tuningPanel = Panel("Tuning", CarTuningPanelManager.Build);
            menu.profilePanel = Panel("Profile", PlayerProfilePanelManager.Build);
            menu.editProfilePanel = Panel("Edit profile", IntroPanelManager.Build);
        });
        var news = MenuPanel.BuildDialog("News", News, InboxPanel.Build);
        menu.Redrawn += () => news.SetActive(false);
        menu.Object.Add<MenuManager>(manager => manager.cameraTarget = stage.Transform);
        var cars = stage.Add<MenuVehicleManager>(cars => (cars.spawnTransform, cars.menuLoadingPlaceholder) = (stage.Transform, BuildPlaceholder()));
        stage.Add<MenuEngineRevController>();
        if (OneScreen.Wanted is not null) menu.Object.Add<OneScreen>(opener => opener.Menu = menu);
        menu.Object.Add<MainMenuFlowDirector>(director =>
        {
            (director.menuTransitionManager, director.menuVehicleManager) = (menu, cars);
            director.introPanelManager = menu.editProfilePanel!.Get<IntroPanelManager>()!;
        });
    }

    static SceneObject Panel(string name, Action<Area> build) => MenuPanel.Build(name, Panels, build);

    /// <summary>Shown while the car is still loading; everything else works already.</summary>
    static SceneObject BuildPlaceholder()
    {
        var canvas = Canvas.New("Car on its way", Panels);
        canvas.Area.Column(16, "Loading").Hang(At.Middle, 230, x: 10, y: -20).Running();
        canvas.Object.SetActive(false);
        return canvas.Object;
    }
}
