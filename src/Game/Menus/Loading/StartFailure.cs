using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Loading;

/// <summary>Says why the game cannot start, over everything else, and lets the player leave.</summary>
public static class StartFailure
{
    const int OverTheLoadingScreen = 2000;

    public static void Show(string reason)
    {
        var panel = Canvas.New("Start failure", OverTheLoadingScreen).Area.Column().Hang(At.Middle, 640).Panel("Failure");
        panel.Text("The game cannot start", Letters.Lead);
        panel.Text(reason, Letters.Body).Wraps = true;
        var quit = panel.Button("Quit");
        quit.Clicked += GameLoop.Quit;
        quit.AddEscape();
        panel.Object.Add<FocusPanel>(static keys => keys.StaysOnTop = true); // otherwise the loading screen keeps all keys
    }
}
