using Kestrava.Engine.Interface;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Hud;

// single-player events: their instruments, and the list of all of them
public sealed partial class CanvasElementsManager
{
    public EventInfoHud? eventInfoHud;
    public EventScoreHud? eventScoreHud;

    /// <summary>The card of an event's entrance is shown beside the road.</summary>
    public bool ShowsEntrance => Array.Exists(entranceCards, static card =>
        card != null && card.Get<EventUIPanel>() is var panel && panel != null && panel.ToggleRoot.IsActive);

    /// <summary>Only opens while driving, outside of events and their result screens.</summary>
    /// <param name="sign">the sign the player drove into; it opens its own page</param>
    public void OpenOfflineEventMenu(bool closePhone = true, Action? onClosed = null, EventMenuHologram? sign = null)
    {
        var (levels, events) = (OfflineLevelSelectController.Instance, EventStateController.Instance);
        if (levels == null || events == null || events.HasActiveSession || EventUIController.ShowsResult || VehicleManager.UsedInstance == null) return;
        BeginOverlay(GameplayOverlay.OfflineEvents, closePhone, onClosed);
        levels.MenuClosed -= EndOfflineEventMenu; // avoids a double subscription if the menu is open already
        levels.MenuClosed += EndOfflineEventMenu;
        if (sign != null) levels.OpenMenu(sign.TargetMode, sign.Object);
        else levels.OpenDefaultMenu();
        if (sign != null) Focus.Rest(); // players drift into the sign, and the handbrake key would press "Start"
    }

    /// <summary>If the list cannot be opened, the player is told why.</summary>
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
        if (EventStateController.Instance?.HasActiveSession == true) ClearRoad(); // the player is at the start and needs a clear screen
    }
}
