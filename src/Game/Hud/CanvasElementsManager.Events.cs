namespace Kestrava.Game.Hud;

// the list of events that one drives alone
public sealed partial class CanvasElementsManager
{
    public void OpenOfflineEventMenu(bool closePhone = true, Action? onClosed = null) { }
}
