using Kestrava.Engine.Objects;
using Kestrava.Game.Analytics;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Menus;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Garage;

/// <summary>
/// Opens and closes the screens that change a car. On the road the camera orbits the car meanwhile, and returns when the last of them closes.
/// </summary>
[OnlyOne]
public sealed class TuningDetailsManager : Component
{
    public float tuningCameraTransitionTime = 0.25f; // seconds
    public float gameplayTargetOffsetDeltaY = 0.7f; // metres

    SceneObject? currentActivePanel;
    ICameraMode? previousGameplayCameraMode;
    bool usingGameplayOrbitMode;

    public static TuningDetailsManager? Instance => Only<TuningDetailsManager>.Living;

    protected override void Created()
    {
        References.OnCurrentVehicleChanged += HandleOtherCar;
    }

    protected override void Destroyed()
    {
        References.OnCurrentVehicleChanged -= HandleOtherCar;
    }

    static PersistentReferenceHolder Panels => PersistentReferenceHolder.Instance!;

    public bool IsOpen => currentActivePanel != null;
    public string NameOfOpen => IsOpen ? currentActivePanel!.Name : "";
    public bool IsSuspensionOpen => IsShown(Panels.suspensionPanel);
    public bool IsMaintenanceOpen => IsShown(Panels.maintenancePanel);

    static bool IsShown(SceneObject? panel) => panel != null && panel.IsActive;

    /// <summary>Raised when the car was sold or replaced while a screen was open, so that the building releases it.</summary>
    public event Action? VehicleLost;

    // ---- opening

    public bool OpenUpgrade() => OpenForOwner(Panels.upgradePanel, MenuState.Upgrade);
    public bool OpenSuspension() => OpenForOwner(Panels.suspensionPanel, MenuState.Suspension);
    public bool OpenCustomize() => OpenForOwner(Panels.customizePanel, MenuState.Customize);

    bool OpenForOwner(SceneObject? panel, MenuState view)
    {
        if (panel == null) return false;
        if (!VehicleTuningAccess.CanOwnerTune(References.CurrentVehicle.VehicleManager))
        {
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            return false;
        }
        EnterGameplayOrbitMode(view); // screens choose views of their own as they open
        if (Open(panel)) return true;
        if (!IsOpen) ExitGameplayOrbitMode();
        return false;
    }

    public bool OpenMaintenance(object? source, MaintenanceTab tab, TabBarMode mode, VehicleManager? vehicle = null)
    {
        if (vehicle == null) vehicle = References.CurrentVehicle.VehicleManager;
        if (!VehicleTuningAccess.CanDriverService(vehicle))
        {
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            return false;
        }
        var panel = Panels.maintenancePanel;
        if (panel == null) return false;
        if (source is not null) panel.Get<MaintenancePanelManager>()!.ConfigureSource(source, tab, mode, vehicle);
        return Open(panel);
    }

    /// <summary>False if the screen has closed itself again at once.</summary>
    bool Open(SceneObject panel)
    {
        panel.SetActive(true);
        if (!panel.IsActive) return false;
        currentActivePanel = panel;
        return true;
    }

    // ---- closing

    public void CloseMaintenance() => Close(Panels.maintenancePanel);
    public void CloseSuspension() => Close(Panels.suspensionPanel);

    void Close(SceneObject? panel)
    {
        if (panel == null) return;
        panel.SetActive(false);
        if (currentActivePanel == panel) currentActivePanel = null;
    }

    public void CloseAllPanels()
    {
        Close(Panels.customizePanel);
        Close(Panels.upgradePanel);
        Close(Panels.suspensionPanel);
        Close(Panels.maintenancePanel);
        currentActivePanel = null;
        ExitGameplayOrbitMode();
    }

    /// <summary>True if the screen went back to its own first page; otherwise the caller closes it.</summary>
    public bool HandleBackButton() =>
        currentActivePanel != null && currentActivePanel.Get<IMenuInternalBackHandler>() is var pages && Alive.IsAlive(pages) && pages.HandleBackButton();

    /// <summary>Called when the player returns from the store, which was opened because something was too expensive.</summary>
    public void ComeBack()
    {
        if (currentActivePanel == null) return;
        if (currentActivePanel == Panels.upgradePanel) currentActivePanel.Get<UpgradePanelManager>()!.AskAgain();
        else if (currentActivePanel == Panels.customizePanel) currentActivePanel.Get<CustomizePanelManager>()!.ComeBack();
    }

    void HandleOtherCar(VehicleManager? vehicle)
    {
        if (GameState.IsInMenu && vehicle != null) BeginAnew();
        if (GameState.IsInMenu || currentActivePanel == null) return;
        CloseAllPanels();
        VehicleLost?.Invoke();
    }

    /// <summary>
    /// Reopens the screens when another car is on the menu's stage, for example after a sale, because their contents belong to the old one. The customise
    /// screen resets itself.
    /// </summary>
    static void BeginAnew()
    {
        foreach (var panel in (SceneObject?[])[Panels.upgradePanel, Panels.suspensionPanel, Panels.maintenancePanel])
        {
            if (!IsShown(panel)) continue;
            panel!.SetActive(false);
            panel.SetActive(true);
        }
    }

    // ---- the camera

    void EnterGameplayOrbitMode(MenuState view)
    {
        var (orbit, host, car) = (References.vehicleOrbitMode, UnifiedCameraSystem.Instance, References.CurrentVehicle.VehicleManager);
        if (GameState.IsInMenu || orbit == null || host == null || car == null) return;
        if (!usingGameplayOrbitMode) previousGameplayCameraMode = host.activeMode;
        orbit.SetTarget(car.Transform);
        orbit.SetTargetOffsetDeltaY(gameplayTargetOffsetDeltaY);
        if (orbit.GetConfigForState(view) is { } config) orbit.ApplyStateConfig(config, isOutside: true);
        else orbit.ResetToDefault();
        if (!ReferenceEquals(host.activeMode, orbit)) host.SetMode(orbit, tuningCameraTransitionTime);
        usingGameplayOrbitMode = true;
    }

    void ExitGameplayOrbitMode()
    {
        if (!usingGameplayOrbitMode) return;
        usingGameplayOrbitMode = false;
        if (References.vehicleOrbitMode is VehicleOrbitMode orbit && orbit != null)
        {
            orbit.SetTargetOffsetDeltaY(0);
            orbit.ResetToDefault();
        }
        var cameras = CameraManager.Instance;
        bool isShown = cameras != null && cameras.unifiedCameraSystem.activeMode is VehicleOrbitMode; // a player who has lost the car sees something else now
        if (isShown && Alive.IsAlive(previousGameplayCameraMode)) cameras!.ResumeView(previousGameplayCameraMode, tuningCameraTransitionTime);
        previousGameplayCameraMode = null;
    }

    // ---- one visit in the menu, across all these screens

    readonly List<string> _menuSectionsVisited = [];
    readonly ScreenVisit _menuVisit = new();

    public bool HasSavedChangesDuringMenuVisit => _menuVisit.IsOn
        && (Panels.customizePanel!.Get<CustomizePanelManager>()!.HasSavedChangesDuringVisit
            || Panels.upgradePanel!.Get<UpgradePanelManager>()!.HasSavedChangesDuringVisit
            || Panels.suspensionPanel!.Get<SuspensionPanelManager>()!.HasSavedChangesDuringVisit
            || Panels.maintenancePanel!.Get<MaintenancePanelManager>()!.HasSavedChangesDuringVisit);

    public void BeginMenuVisitIfNeeded()
    {
        if (!GameState.IsInMenu || _menuVisit.IsOn) return;
        _menuVisit.Begin();
        _menuSectionsVisited.Clear();
    }

    public void NoteMenuSectionVisited(string sectionName)
    {
        if (string.IsNullOrWhiteSpace(sectionName)) return;
        BeginMenuVisitIfNeeded();
        _menuSectionsVisited.Add(sectionName);
    }

    public void EndMenuVisitIfActive()
    {
        if (!_menuVisit.TryEnd(out int seconds)) return;
        GameAnalytics.LogTuningVisit(_menuSectionsVisited, seconds);
        _menuSectionsVisited.Clear();
    }
}
