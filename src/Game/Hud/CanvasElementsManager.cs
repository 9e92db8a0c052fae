using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Menus;
using Kestrava.Game.Social.Chat;

namespace Kestrava.Game.Hud;

/// <summary>Manages what is open over the road, one overlay at a time.</summary>
[OnlyOne(Second.TakesOver)]
public sealed partial class CanvasElementsManager : Component
{
    public enum GameplayOverlay { None, Drone, SpeedCheck, Minimap, Friends, OfflineEvents, Progress, Store, Suspension, Settings }

    public DroneModeManager? droneModeManager;
    public SceneObject? droneUI;
    public SceneObject?[] gameObjectsToHideForDroneUI = [];

    Action? onActiveOverlayClosed;

    public static CanvasElementsManager? Instance => Only<CanvasElementsManager>.Living;
    public GameplayOverlay ActiveOverlay { get; private set; }
    public bool droneUIVisible { get; private set; }

    protected override void Enabled()
    {
        phoneUIVisible = phoneUI != null && phoneUI.IsActive;
        PersistentMenuBackButton.RegisterGameplayRouter(this);
        if (driftHud != null) driftHud.OnDriftComboEnded += HandleDriftComboEnded;
    }

    void BeginOverlay(GameplayOverlay overlay, bool closePhone, Action? onClosed)
    {
        if (ActiveOverlay != GameplayOverlay.None && ActiveOverlay != overlay) ForceCloseOverlay(ActiveOverlay);
        (ActiveOverlay, onActiveOverlayClosed) = (overlay, closePhone ? onClosed : null);
        if (closePhone) SetPhoneUI(false);
    }

    void EndOverlay(GameplayOverlay overlay)
    {
        if (ActiveOverlay != overlay) return;
        var closed = onActiveOverlayClosed;
        (ActiveOverlay, onActiveOverlayClosed) = (GameplayOverlay.None, null);
        closed?.Invoke();
    }

    /// <summary>Closes everything that is open, because whatever comes up next would be hidden beneath it and still take the keys.</summary>
    public void ClearRoad()
    {
        if (droneUIVisible) CloseDroneMode();
        else if (ActiveOverlay == GameplayOverlay.OfflineEvents) OfflineLevelSelectController.Instance?.CloseMenu();
        else if (CoversRoad) ForceCloseOverlay(ActiveOverlay);
        if (phoneUIVisible) SetPhoneUI(false);
        ChatUIController.Instance?.SetChatVisibility(false); // an unfinished message is kept
        List<FocusPanel> panels = []; // the player list, gifts, emoji
        if (genericUI != null) genericUI.FindInChildren(panels);
        foreach (var panel in panels)
            if (panel.IsActiveAndEnabled) panel.Object.SetActive(false);
    }

    // ---- drone mode

    public void ToggleDroneMode()
    {
        if (droneUIVisible) CloseDroneMode();
        else OpenDroneMode();
    }

    public void OpenDroneMode(bool closePhone = false, Action? onClosed = null)
    {
        BeginOverlay(GameplayOverlay.Drone, closePhone, onClosed);
        SetDroneUI(true);
        if (droneModeManager != null) droneModeManager.EnterDroneMode();
    }

    public void CloseDroneMode()
    {
        if (droneModeManager != null) droneModeManager.ExitDroneModeDirect();
        else SetDroneUI(false);
        RestoreGameplayUI();
        EndOverlay(GameplayOverlay.Drone);
    }

    public void SetDroneUI(bool show)
    {
        droneUIVisible = show;
        if (droneUI != null) droneUI.SetActive(show);
        foreach (var other in gameObjectsToHideForDroneUI)
            if (other != null) other.SetActive(!show);
    }
}
