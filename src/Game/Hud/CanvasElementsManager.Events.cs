using Kestrava.Engine.Interface;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Hud;

// events that one drives alone: their instruments, and the list of all of them
public sealed partial class CanvasElementsManager
{
    public EventInfoHud? eventInfoHud;
    public EventScoreHud? eventScoreHud;

    /// <summary>For whoever drives, and not in an event or over its result: one first leaves that.</summary>
    /// <param name="sign">into which he has driven: it opens its own page</param>
    public void OpenOfflineEventMenu(bool closePhone = true, Action? onClosed = null, EventMenuHologram? sign = null)
    {
        var (levels, events) = (OfflineLevelSelectController.Instance, EventStateController.Instance);
        if (levels == null || events == null || events.HasActiveSession || EventUIController.ShowsResult || VehicleManager.UsedInstance == null) return;
        BeginOverlay(GameplayOverlay.OfflineEvents, closePhone, onClosed);
        levels.MenuClosed -= EndOfflineEventMenu; // whoever turns back to the sign finds it open
        levels.MenuClosed += EndOfflineEventMenu;
        if (sign != null) levels.OpenMenu(sign.TargetMode, sign.Object);
        else levels.OpenDefaultMenu();
        if (sign != null) Focus.Rest(); // people drift there, and the handbrake would press "Start"
    }

    /// <summary>Whoever can't have them hears why.</summary>
    public void AskForEvents(Action? onClosed = null)
    {
        OpenOfflineEventMenu(closePhone: true, onClosed);
        if (ActiveOverlay != GameplayOverlay.OfflineEvents)
            InfoToast.Show(VehicleManager.UsedInstance == null ? "Take the wheel first." : EventStateController.WhyBusy ?? "Leave the event first.");
    }

    void EndOfflineEventMenu()
    {
        OfflineLevelSelectController.Instance?.MenuClosed -= EndOfflineEventMenu;
        EndOverlay(GameplayOverlay.OfflineEvents);
        if (EventStateController.Instance?.HasActiveSession == true) ClearRoad(); // he is at the start, and needs both hands and the clock
    }
}
