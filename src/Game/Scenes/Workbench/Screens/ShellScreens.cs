using Kestrava.Engine.Interface;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The game's frame: menus, first run, settings, dialogs, phone and map.</summary>
public static class ShellScreens
{
    public static void Register()
    {
        Backdrops.OnStage("Widgets", WidgetSheet.Build, null);
        Backdrops.OnStage("Play", PlayScreen.Build, "trackcoupe", 0.69f);
        Backdrops.OnStage("Play join", PlayScreen.BuildJoin, "trackcoupe", 0.69f);
        Backdrops.OnStage("Play no room", PlayScreen.BuildNoRoom, "trackcoupe", 0.69f);
        Backdrops.OnStage("Play create", PlayScreen.BuildCreate, "trackcoupe", 0.69f);
        Backdrops.OnStage("Play create private", PlayScreen.BuildCreatePrivate, "trackcoupe", 0.69f);
        Backdrops.OnStage("Play connecting", PlayScreen.BuildConnecting, "trackcoupe", 0.69f);
        Backdrops.OnStage("Map", MapScreen.Build);
        Backdrops.OnStage("Map route", MapScreen.BuildRoute);
        Backdrops.OnRoad("Minimap", MapScreen.BuildMinimap);
        Backdrops.OnRoad("Phone", PhoneScreen.Build, part: 0.25f, carAt: 0.36f);
        Backdrops.OnRoad("Phone card", PhoneScreen.BuildCard, part: 0.25f, carAt: 0.36f);
        Backdrops.OnRoad("Phone question", PhoneScreen.BuildQuestion, part: 0.25f, carAt: 0.36f);
        Backdrops.OnRoad("Phone garage", PhoneScreen.BuildGarage, part: 0.25f, carAt: 0.36f);
        Backdrops.OnStage("Dialog question", Dialogs.BuildQuestion);
        Backdrops.OnStage("Dialog purchase", Dialogs.BuildPurchase);
        Backdrops.OnStage("Dialog won", Dialogs.BuildWon);
        Backdrops.OnRoad("Toasts", Dialogs.BuildToasts, part: 0.4f);
    }
}
