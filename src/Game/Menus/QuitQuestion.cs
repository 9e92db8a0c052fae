using Kestrava.Engine.Window;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Menus;

/// <summary>Asks before quitting the game. Everything is saved, as when its window is closed.</summary>
public static class QuitQuestion
{
    public static void Ask()
    {
        bool isInEvent = EventStateController.Instance?.HasActiveSession == true;
        ConfirmationDialog.Show(isInEvent ? "Leave the event and quit the game?" : "Do you want to quit the game?", "Quit", "Stay", static isSure =>
        {
            if (isSure) GameWindow.Close();
        });
    }
}
