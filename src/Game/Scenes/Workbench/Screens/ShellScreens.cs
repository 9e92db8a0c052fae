/*
 * Hands the name and builder of each shell screen to Backdrops, which puts the toasts on the road
 * and the others on the stage.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The game's frame: menus, first run, settings, dialogs, phone and map.</summary>
public static class ShellScreens
{
    public static void Register()
    {
        Backdrops.OnStage("Widgets", WidgetSheet.Build, null);
        // The four play scenes differ just in the view they open. PlayPages.Show runs at once, but
        // the builder it returns does the work later.
        Backdrops.OnStage("Play", PlayPages.Show(play => play.ShowMainView()), "trackcoupe", 0.69f);
        Backdrops.OnStage("Play join", PlayPages.Show(PlayPages.Join), "trackcoupe", 0.69f);
        Backdrops.OnStage("Play no room", PlayPages.Show(play => play.ShowJoinRoomView()), "trackcoupe", 0.69f);
        Backdrops.OnStage("Play create", PlayPages.Show(play => play.ShowCreateRoomView()), "trackcoupe", 0.69f);
        Backdrops.OnStage("Dialog question", Dialogs.BuildQuestion);
        Backdrops.OnStage("Dialog purchase", Dialogs.BuildPurchase);
        Backdrops.OnStage("Dialog won", Dialogs.BuildWon);
        Backdrops.OnRoad("Toasts", Dialogs.BuildToasts, part: 0.4f);
    }
}
