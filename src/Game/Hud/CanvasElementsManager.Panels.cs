using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Hud.Map;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Chat;

namespace Kestrava.Game.Hud;

// the permanent interface over the road, the map and the phone
public sealed partial class CanvasElementsManager
{
    const string Back = "BACK";

    public SceneObject? characterUI, vehicleUI, passengerDriverSharedUI, passengerUI, genericUI, phoneUI;
    public SceneObject?[] gameObjectsToHideForPhoneUI = [], entranceCards = [];
    public MinimapRuntime? minimapRuntime;
    public Button? getInOutButton;
    public Text? getInOutCar;

    public bool phoneUIVisible { get; private set; }

    /// <summary>A full screen is open: keyboard and pad control it, not the car.</summary>
    public static bool CoversRoad => Instance != null && Instance.ActiveOverlay is GameplayOverlay.Minimap or >= GameplayOverlay.Friends;

    /// <summary>No screen hides the interface over the road.</summary>
    public static bool ShowsInstruments => Instance != null && IsShown(Instance.genericUI);

    /// <summary>The open screen has content of its own where messages appear over the road.</summary>
    public static bool HasOwnHead => Instance != null
        && (Instance.droneUIVisible || Instance.ActiveOverlay is GameplayOverlay.Settings or GameplayOverlay.OfflineEvents);

    /// <summary>A screen hides new messages. In a workshop they stay visible beside the car.</summary>
    public static bool CoversNews => LoadingScreenSingleton.Instance is { isVisible: true } || OnlineEventUIController.ShowsLobby
        || Instance != null && (Instance.droneUIVisible || !Instance.ShowsRoad && Instance.ActiveOverlay != GameplayOverlay.Suspension);

    /// <summary>Nothing is open that the player must close before driving on. The phone does not count.</summary>
    public bool ShowsRoad => ActiveOverlay is GameplayOverlay.None or GameplayOverlay.SpeedCheck;

    static PersistentReferenceHolder Holder => PersistentReferenceHolder.Instance!;
    public static SceneObject? SettingsPanel => PersistentReferenceHolder.Instance != null ? Holder.settingsPanel : null;
    public static SceneObject? StorePanel => PersistentReferenceHolder.Instance != null ? Holder.storePanel : null;
    static SceneObject? ProgressPanel => PersistentReferenceHolder.Instance != null ? Holder.progressPanel : null;
    static SceneObject? FriendPanel => PersistentReferenceHolder.Instance != null ? Holder.friendPanel : null;
    static SceneObject? SuspensionPanel => PersistentReferenceHolder.Instance != null ? Holder.suspensionPanel : null;

    protected override void Disabled()
    {
        PersistentMenuBackButton.UnregisterGameplayRouter(this);
        SetCurrentVehicle(null);
        if (driftHud != null) driftHud.OnDriftComboEnded -= HandleDriftComboEnded;
    }

    // ---- keys; touch players have buttons on the driver's screen

    protected override void Frame()
    {
        if (ActiveOverlay is not (GameplayOverlay.None or GameplayOverlay.SpeedCheck) || !Focus.Reaches(Object)) return;
        if (Devices.WasPressed(Key.Escape) && !ChatUIController.IsOpen || Devices.WasPressed(PadButton.Start)) OpenSettingsPanel();
        else if (Devices.WasPressed(Key.P) || Devices.WasPressed(PadButton.RightStick)) TogglePhoneUI();
        else if (Devices.WasPressed(Key.Q) || Devices.WasPressed(PadButton.LeftStick)) OpenMinimap();
        else if (Devices.WasPressed(Key.U)) AskForEvents();
    }

    // ---- the screens on foot, for drivers and for passengers

    static PlayerVehicleStateManager? StateManager => InputManager.Instance?.playerStateManager;

    public void ShowCharacterUI() => Show(isInCar: false, isPassenger: false);
    public void ShowVehicleUIForDriver() => Show(isInCar: true, isPassenger: false);
    public void ShowVehicleUIForPassenger() => Show(isInCar: true, isPassenger: true);

    /// <summary>Does nothing while a screen hides the interface; closing that screen refreshes it.</summary>
    void Show(bool isInCar, bool isPassenger)
    {
        if (genericUI != null && !genericUI.IsActiveSelf) return;
        foreach (var card in entranceCards) Switch(card, !ChatUIController.IsOpen);
        Switch(characterUI, !isInCar);
        Switch(vehicleUI, isInCar);
        if (vehicleUI != null)
            foreach (var part in vehicleUI.Children) part.SetActive(part == passengerDriverSharedUI || part == passengerUI == isPassenger);
    }

    /// <summary>Shows the button for getting in while a car's door is near.</summary>
    public void UpdateGetInOutButton(bool isVisible, bool isInVehicle, string car = "")
    {
        if (getInOutButton != null) getInOutButton.Object.SetActive(isVisible && !isInVehicle);
        if (getInOutCar != null) getInOutCar.Content = car;
    }

    // ---- hiding the interface behind a screen; short messages stay visible

    public void HideGameplayUI()
    {
        foreach (var part in (SceneObject?[])[characterUI, vehicleUI, phoneUI, droneUI, genericUI, .. entranceCards]) Switch(part, false);
    }

    public void RestoreGameplayUI()
    {
        Switch(genericUI, true);
        if (StateManager != null) StateManager.RefreshGameplayUI();
        else ShowVehicleUIForDriver();
        if (phoneUIVisible) SetPhoneUI(true);
        if (droneUIVisible) SetDroneUI(true);
    }

    public void SetPhoneUI(bool show)
    {
        phoneUIVisible = show;
        Switch(phoneUI, show);
        foreach (var other in gameObjectsToHideForPhoneUI) Switch(other, !show);
    }

    public void TogglePhoneUI() => SetPhoneUI(!phoneUIVisible);

    static void Switch(SceneObject? part, bool isOn)
    {
        if (part != null) part.SetActive(isOn);
    }

    static bool IsShown(SceneObject? panel) => panel != null && panel.IsActive;

    // ---- pause

    public static bool IsSettingsPanelVisible => IsShown(SettingsPanel);

    public void OpenSettingsPanel()
    {
        if (SettingsPanel == null) return;
        BeginOverlay(GameplayOverlay.Settings, closePhone: false, onClosed: null);
        HideGameplayUI();
        Switch(SettingsPanel, true);
    }

    public void CloseSettingsPanel()
    {
        Switch(SettingsPanel, false);
        RestoreGameplayUI();
        EndOverlay(GameplayOverlay.Settings);
    }

    public void LeaveGameFromSettings() => EventStateController.AskBeforeEndingEvent(() =>
    {
        CloseSettingsPanel();
        NetworkConnectionManager.Instance?.LeaveGameAndReturnToMenu();
    });

    // ---- the map, and the stopwatch

    public bool IsMinimapVisible => minimapRuntime != null && minimapRuntime.IsOpen;
    public bool IsSpeedCheckHudVisible => speedCheckHud != null && speedCheckHud.IsVisible;

    public void OpenMinimap()
    {
        if (minimapRuntime == null) return;
        BeginOverlay(GameplayOverlay.Minimap, closePhone: true, onClosed: null);
        HideGameplayUI();
        minimapRuntime.Open();
        PersistentMenuBackButton.ShowGameplay(GameplayOverlay.Minimap, Back);
    }

    public void CloseMinimap()
    {
        if (minimapRuntime != null) minimapRuntime.Close();
        PersistentMenuBackButton.HideGameplay();
        RestoreGameplayUI();
        EndOverlay(GameplayOverlay.Minimap);
    }

    public void OpenSpeedCheckHud(bool closePhone = false, Action? onClosed = null)
    {
        if (speedCheckHud == null) return;
        BeginOverlay(GameplayOverlay.SpeedCheck, closePhone, onClosed);
        speedCheckHud.OpenPopup();
    }

    public void CloseSpeedCheckHud()
    {
        if (speedCheckHud != null) speedCheckHud.ClosePopup();
        EndOverlay(GameplayOverlay.SpeedCheck);
    }

    // ---- store, progress, friends, suspension

    public static bool IsStorePanelVisible => IsShown(StorePanel);
    public static bool IsProgressPanelVisible => IsShown(ProgressPanel);
    public static bool IsFriendPanelVisible => IsShown(FriendPanel);
    public static bool IsSuspensionPanelVisible => IsShown(SuspensionPanel);

    public void OpenStorePanel(bool closePhone = true, Action? onClosed = null) => Open(GameplayOverlay.Store, StorePanel, closePhone, onClosed);
    public void CloseStorePanel() => Close(GameplayOverlay.Store, StorePanel);
    public void OpenFriendPanel(bool closePhone = true, Action? onClosed = null) => Open(GameplayOverlay.Friends, FriendPanel, closePhone, onClosed);
    public void CloseFriendPanel() => Close(GameplayOverlay.Friends, FriendPanel);

    public void OpenSuspensionPanel(bool closePhone = true, Action? onClosed = null)
    {
        if (GameBuildingEnterManager.Instance == null) return;
        BeginOverlay(GameplayOverlay.Suspension, closePhone, onClosed);
        if (!GameBuildingEnterManager.Instance.EnterSuspension()) EndOverlay(GameplayOverlay.Suspension);
    }

    static bool IsInBuilding => GameBuildingEnterManager.Instance?.IsInsideBuilding == true;

    /// <summary>Also closes every other screen that changes the car.</summary>
    public void CloseSuspensionPanel()
    {
        if (IsInBuilding)
        {
            GameBuildingEnterManager.Instance!.ExitBuilding();
            return;
        }
        TuningDetailsManager.Instance?.CloseAllPanels();
        EndSuspension();
    }

    /// <summary>Called when the panel has closed, even if only because the car was lost. If the store is open on top of it, its back button stays.</summary>
    public void EndSuspension()
    {
        if (!ShowsRoad && ActiveOverlay != GameplayOverlay.Suspension) return;
        PersistentMenuBackButton.HideGameplay();
        RestoreGameplayUI();
        EndOverlay(GameplayOverlay.Suspension);
    }

    public void OpenProgressPanel(bool closePhone = true, Action? onClosed = null) => OpenProgressPanel(ProgressPanelManager.Tab.Tasks, closePhone, onClosed);

    public void CloseProgressPanel() => Close(GameplayOverlay.Progress, ProgressPanel);

    public void OpenProgressPanel(ProgressPanelManager.Tab tab, bool closePhone = true, Action? onClosed = null)
    {
        if (ProgressPanel == null) return;
        ProgressPanel.Get<ProgressPanelManager>()!.ChooseTab(tab, showCategory: true);
        Open(GameplayOverlay.Progress, ProgressPanel, closePhone, onClosed);
    }

    void Open(GameplayOverlay overlay, SceneObject? panel, bool closePhone, Action? onClosed)
    {
        if (panel == null) return;
        BeginOverlay(overlay, closePhone, onClosed);
        HideGameplayUI();
        panel.SetActive(true);
        PersistentMenuBackButton.ShowGameplay(overlay, Back);
    }

    void Close(GameplayOverlay overlay, SceneObject? panel)
    {
        if (IsShown(panel) && IsInBuilding)
        {
            PersistentMenuBackButton.ShowGameplay(GameplayOverlay.Suspension, Back);
            TuningDetailsManager.Instance?.ComeBack();
        }
        else if (IsShown(panel))
        {
            PersistentMenuBackButton.HideGameplay();
            RestoreGameplayUI();
        }
        Switch(panel, false);
        EndOverlay(overlay);
    }

    // ---- the back button

    void ForceCloseOverlay(GameplayOverlay overlay)
    {
        if (overlay is GameplayOverlay.Drone or GameplayOverlay.SpeedCheck or GameplayOverlay.OfflineEvents) EndOverlay(overlay);
        else CloseOverlay(overlay);
    }

    /// <summary>Called when the back button is pressed while this overlay is open.</summary>
    public void HandleGameplayBack(GameplayOverlay overlay)
    {
        bool isHandled = overlay switch
        {
            GameplayOverlay.Suspension => TuningDetailsManager.Instance?.HandleBackButton() == true,
            GameplayOverlay.Store => StoreManager.Active != null && StoreManager.Active.HandleBackButton(),
            _ => false,
        };
        if (!isHandled) CloseOverlay(overlay);
    }

    void CloseOverlay(GameplayOverlay overlay)
    {
        switch (overlay)
        {
            case GameplayOverlay.Minimap: CloseMinimap(); break;
            case GameplayOverlay.Friends: CloseFriendPanel(); break;
            case GameplayOverlay.Progress: CloseProgressPanel(); break;
            case GameplayOverlay.Store: CloseStorePanel(); break;
            case GameplayOverlay.Suspension: CloseSuspensionPanel(); break;
            case GameplayOverlay.Settings: CloseSettingsPanel(); break;
        }
    }
}
