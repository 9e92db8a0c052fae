using System.Diagnostics.CodeAnalysis;
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Menus;

/// <summary>
/// Decides which screen of the main menu is shown, keeps the history, and labels the back button with its destination. Screens are assigned in
/// <c>MainMenuScene</c> and <c>PersistentUIScene</c>, one line each. What else they can do is declared with the interfaces in Interface/Screens.
/// </summary>
[OnlyOne(Second.TakesOver)]
public sealed partial class MenuTransitionManager : Component
{
    /// <summary>Screens that exist only in the menu. The persistent ones are in the <see cref="PersistentReferenceHolder"/>.</summary>
    public SceneObject? mainPanel, garagePanel, tuningPanel, playPanel, profilePanel, editProfilePanel;

    /// <summary>Visible on every screen except the settings and the choice of the first car.</summary>
    public SceneObject? menuPersistentPanel;

    public SceneObject? upgradePanel, customizePanel, suspensionPanel, maintenancePanel, settingPanel, storePanel, progressPanel, inventoryPanel, friendPanel;
    public bool backButtonLogging;

    readonly Stack<MenuState> navigationHistory = [];
    readonly Dictionary<MenuState, Control?> leftThrough = []; // the control that gets the focus when the player returns
    Control? openedPage; // the button that opened the current page of a screen, while that page hides it
    bool isOnPage;
    MenuState currentState;

    public static MenuTransitionManager? Instance => Only<MenuTransitionManager>.Living;

    public MenuState CurrentState => currentState;
    public CarGarageManager? CarGarageManager => Find(MenuState.Garage, out CarGarageManager? garage) ? garage : null;

    /// <summary>Raised when another screen is shown, or the same one is refreshed.</summary>
    public event Action? Redrawn;

    protected override void Created()
    {
        PersistentMenuBackButton.RegisterMenuRouter(this);
    }

    protected override void Started()
    {
        if (PersistentReferenceHolder.Instance is not PersistentReferenceHolder holder || holder == null) return;
        (upgradePanel, customizePanel, suspensionPanel) = (holder.upgradePanel, holder.customizePanel, holder.suspensionPanel);
        (maintenancePanel, settingPanel, storePanel) = (holder.maintenancePanel, holder.settingsPanel, holder.storePanel);
        (progressPanel, inventoryPanel, friendPanel) = (holder.progressPanel, holder.inventoryPanel, holder.friendPanel);
        foreach (var state in Enum.GetValues<MenuState>())
            if (PanelOf(state) is SceneObject panel && panel != null) panel.SetActive(false);
    }

    protected override void Destroyed()
    {
        PersistentMenuBackButton.UnregisterMenuRouter(this);
        foreach (var open in (SceneObject?[])[PanelOf(currentState), customizePanel]) // persistent screens would stay open in the next scene
            if (open != null) open.SetActive(false);
    }

    // ---- forward

    /// <summary>Returns false if the screen is already open or cannot be opened now, for example because the first car has not been chosen.</summary>
    public bool NavigateTo(MenuState nextState, bool clearHistory = false)
    {
        if (IsInitialCarSelection || nextState == currentState || !CanOpen(nextState)) return false;
        string? trigger = TrackNavigation(currentState, nextState);
        if (clearHistory) navigationHistory.Clear();
        else navigationHistory.Push(currentState);
        Enter(nextState, trigger);
        return true;
    }

    /// <summary>Opens a screen from which one step back leads to the main menu, however the player came there.</summary>
    public bool NavigateToTab(MenuState nextState)
    {
        if (IsInitialCarSelection || nextState == currentState || !CanOpen(nextState)) return false;
        string? trigger = TrackNavigation(currentState, nextState);
        navigationHistory.Clear();
        if (nextState != MenuState.Main) navigationHistory.Push(MenuState.Main);
        Enter(nextState, trigger);
        return true;
    }

    /// <summary>False if there is no such screen, or if it would close itself at once, for example because the car is being sold.</summary>
    bool CanOpen(MenuState state)
    {
        if (PanelOf(state) == null)
        {
            InfoToast.Show("COMING SOON");
            return false;
        }
        var car = References.CurrentVehicle.VehicleManager;
        if (state is not (MenuState.Upgrade or MenuState.Customize or MenuState.Suspension) || car == null || VehicleTuningAccess.CanOwnerTune(car)) return true;
        InfoToast.Show(InfoToast.ToastId.ActionFailed);
        return false;
    }

    bool IsInitialCarSelection => CarGarageManager is CarGarageManager garage && garage.IsInitialCarSelection;

    void Enter(MenuState state, string? trigger)
    {
        var previous = currentState;
        bool isKept = Focus.Current is Control button && (previous == MenuState.Main || button.Object.FindInParents<FocusFrame>() == null);
        leftThrough[previous] = isKept ? Focus.Current : null; // otherwise the focus starts at the screen's main button
        currentState = state;
        Redraw(previous);
        RequestExitInterstitial(trigger);
    }

    /// <summary>Fetches changes from the player's other devices before they look at their cars or work on one.</summary>
    void AskForCars()
    {
        if ((currentState == MenuState.Garage || IsTuningState(currentState)) && APIManager.Instance != null) APIManager.Instance.AskForCarsElsewhere();
    }

    // ---- back

    public void GoBack()
    {
        LogStep($"currentState={currentState} navigationHistoryCount={navigationHistory.Count}");
        if (Find(currentState, out IMenuInternalBackHandler? pages) && pages.HasInternalBack && pages.HandleBackButton())
        {
            LogStep($"{currentState} handled internally, return");
            RefreshBackButtonState();
            if (!isOnPage && openedPage != null && openedPage.IsActiveAndEnabled) Focus.Set(openedPage);
            return;
        }
        ReturnToPrevious();
    }

    bool ReturnToPrevious()
    {
        if (navigationHistory.Count == 0)
        {
            if (backButtonLogging) Log.Warn("[ReturnButton] MenuTransitionManager.GoBack no previous state to go back to");
            return false;
        }
        var left = currentState;
        string? trigger = FlushExitAnalytics(left, navigationHistory.Peek());
        currentState = navigationHistory.Pop();
        if (left == MenuState.EditProfile && Find(left, out IntroPanelManager? intro)) intro.Cancel();
        LogStep($"popped state {left} -> {currentState}");
        Redraw(left);
        if (leftThrough.GetValueOrDefault(currentState) is var button && button != null && button.IsActiveAndEnabled) Focus.Set(button);
        if (Find(currentState, out IMenuInternalBackHandler? pages)) pages.ComeBack();
        RequestExitInterstitial(trigger);
        return true;
    }

    // ---- showing screens

    /// <summary>Shows the current screen as the first one.</summary>
    public void StartUI() => Redraw(null);

    void Redraw(MenuState? previous)
    {
        SetMenuPersistentPanelVisible(!ShouldHideMenuPersistentPanelForState(currentState));
        // the workshop stays open beneath the store, so that parts being tried on the car are kept
        bool staysInWorkshop = customizePanel != null && customizePanel.IsActive
            && (previous, currentState) is (MenuState.Customize, MenuState.Store) or (MenuState.Store, MenuState.Customize);
        if (References.vehicleOrbitMode != null && !staysInWorkshop) FrameCar(References.vehicleOrbitMode);
        if (previous != currentState)
        {
            GameLog.Info($"[Screen] {currentState}");
            AskForCars();
            if (previous is { } left && !(staysInWorkshop && left == MenuState.Customize)) Show(left, false);
            if (previous == MenuState.Store && !staysInWorkshop) Show(MenuState.Customize, false);
            Show(currentState, true);
            if (currentState == MenuState.Main && !IsInitialCarSelection) MenuVehicleManager.Instance?.ReturnToOwnCar();
        }
        RefreshBackButtonState();
        Redrawn?.Invoke();
    }

    void Show(MenuState state, bool isShown)
    {
        var panel = PanelOf(state);
        if (Find(state, out IMenuStatePresenter? presenter))
        {
            if (isShown) presenter.ShowMenuState(panel);
            else presenter.HideMenuState(panel);
        }
        else if (panel != null) panel.SetActive(isShown);
    }

    /// <summary>Points the camera at the subject of the screen. If a screen has no view of its own, the most recent one in the history is kept.</summary>
    void FrameCar(VehicleOrbitMode orbit)
    {
        if (UnifiedCameraSystem.Instance is { } host && !ReferenceEquals(host.GetActiveMode(), orbit)) host.SetMode(orbit, 0);
        orbit.targetOffsetDeltaY = 0;
        var config = orbit.GetConfigForState(currentState);
        foreach (var state in navigationHistory) config ??= orbit.GetConfigForState(state);
        if (config is null) orbit.ResetToDefault();
        else orbit.ApplyStateConfig(config);
    }

    public void RefreshBackButton() => RefreshBackButtonState();

    /// <summary>Call it when a screen has changed its page, because the back button may now lead elsewhere.</summary>
    public void RefreshBackButtonState()
    {
        if (PersistentMenuBackButton.Instance is not PersistentMenuBackButton button || button == null) return;
        bool wasOnPage = isOnPage;
        isOnPage = Find(currentState, out IMenuInternalBackHandler? pages) && pages.HasInternalBack;
        if (isOnPage && !wasOnPage) openedPage = Focus.Current == null ? Focus.Last : null;
        string? label = isOnPage ? pages!.InternalBackLabel
            : navigationHistory.TryPeek(out var previous) ? LabelOf(previous) : null;
        button.SetVisible(label is not null);
        if (label is not null) button.SetMenuText(label);
    }

    /// <summary>The title of the open page, or of its screen.</summary>
    public string CurrentTitle => Find(currentState, out IMenuInternalBackHandler? pages)
        && pages.HasInternalBack && pages.PageTitle is { } title ? title : LabelOf(currentState);

    public bool ShouldHideMenuPersistentPanelForState(MenuState state) =>
        state == MenuState.Settings || state == MenuState.Garage && IsInitialCarSelection;

    public void SetMenuPersistentPanelVisible(bool isVisible)
    {
        if (menuPersistentPanel != null) menuPersistentPanel.SetActive(isVisible);
    }

    /// <summary>Finds an interface or component on the object of a screen's panel.</summary>
    bool Find<T>(MenuState state, [NotNullWhen(true)] out T? manager) where T : class
    {
        manager = PanelOf(state) is SceneObject panel && panel != null ? panel.Get<T>() : null;
        return Alive.IsAlive(manager);
    }

    SceneObject? PanelOf(MenuState state) => state switch
    {
        MenuState.Main => mainPanel,
        MenuState.Garage => garagePanel,
        MenuState.Tuning => tuningPanel,
        MenuState.Upgrade => upgradePanel,
        MenuState.Customize => customizePanel,
        MenuState.Suspension => suspensionPanel,
        MenuState.Maintenance => maintenancePanel,
        MenuState.Settings => settingPanel,
        MenuState.Play => playPanel,
        MenuState.Store => storePanel,
        MenuState.Profile => profilePanel,
        MenuState.EditProfile => editProfilePanel,
        MenuState.Progress => progressPanel,
        MenuState.Inventory => inventoryPanel,
        MenuState.Friends => friendPanel,
        _ => null,
    };

    public static string LabelOf(MenuState state) => state switch
    {
        MenuState.Main => "Menu",
        MenuState.EditProfile => "Edit Profile",
        _ when Enum.IsDefined(state) => state.ToString(),
        _ => "Back",
    };

    void LogStep(string step)
    {
        if (backButtonLogging) Log.Info($"[ReturnButton] MenuTransitionManager.GoBack {step}");
    }

    /// <summary>Logs the whole history, for debugging.</summary>
    public void LogMenuStatePath() =>
        Log.Info($"Menu State Tree: {string.Concat(navigationHistory.Reverse().Select(static state => $"{state} -> "))}{currentState}");
}
