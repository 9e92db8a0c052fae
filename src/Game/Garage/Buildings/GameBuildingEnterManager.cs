using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Garage.Buildings;

/// <summary>
/// Handles a visit to a building: moves the car in, and replaces the driving display by a panel. The visit ends with the panel, or when the player may no
/// longer change the car.
/// </summary>
[OnlyOne(Second.TakesOver)]
public sealed class GameBuildingEnterManager : Component
{
    public bool isInsideBuilding, isExitingBuilding;
    public Building? currentBuilding;
    public VehicleManager? currentVehicle;
    public bool requiresOwnerPermission; // if false, driving the car is enough

    public static GameBuildingEnterManager? Instance => Only<GameBuildingEnterManager>.Living;

    /// <summary>Still true while the panels close.</summary>
    public bool IsInsideBuilding => isInsideBuilding || isExitingBuilding;

    protected override void Created()
    {
        References.OnCurrentVehicleChanged += HandleCurrentVehicle;
        VehicleManager.OnVehicleSeatMembershipChanged += CheckAccess;
        MaintenancePanelManager.Finished += ExitBuilding;
        TeleportManager.VehicleTeleported += HandleTeleported;
    }

    protected override void Started()
    {
        TuningDetailsManager.Instance?.VehicleLost += ExitBuilding;
    }

    protected override void Destroyed()
    {
        References.OnCurrentVehicleChanged -= HandleCurrentVehicle;
        VehicleManager.OnVehicleSeatMembershipChanged -= CheckAccess;
        TuningDetailsManager.Instance?.VehicleLost -= ExitBuilding;
        MaintenancePanelManager.Finished -= ExitBuilding;
        TeleportManager.VehicleTeleported -= HandleTeleported;
        if (currentVehicle != null) currentVehicle.OnStateAuthorityChangedEvent -= CheckAccess;
    }

    // ---- in

    public bool EnterCustomize(Building? building, VehicleManager? vehicle) => Enter(building, vehicle, true, static panels => panels.OpenCustomize());
    public bool EnterUpgrade(Building? building, VehicleManager? vehicle) => Enter(building, vehicle, true, static panels => panels.OpenUpgrade());
    public bool EnterSuspension(Building? building, VehicleManager? vehicle) => Enter(building, vehicle, true, static panels => panels.OpenSuspension());
    public bool EnterSuspension() => EnterSuspension(null, References.CurrentVehicle.VehicleManager);

    public bool EnterMaintenance(Building? building, VehicleManager? vehicle, Component source, MaintenanceTab tab, TabBarMode mode) =>
        Enter(building, vehicle, false, panels => panels.OpenMaintenance(source, tab, mode, vehicle));

    bool Enter(Building? building, VehicleManager? vehicle, bool lockVehicleInput, Func<TuningDetailsManager, bool> open)
    {
        if (!EnterTuningMode(building, vehicle, lockVehicleInput)) return false;
        if (TuningDetailsManager.Instance != null && open(TuningDetailsManager.Instance)) return true;
        ExitBuilding();
        return false;
    }

    bool EnterTuningMode(Building? building, VehicleManager? vehicle, bool lockVehicleInput)
    {
        if (isInsideBuilding) return false;
        if (!MayStay(vehicle, lockVehicleInput))
        {
            if (lockVehicleInput && vehicle != null && !vehicle.IsOwnedByLocalPlayer) InfoToast.Because("Only its owner can change this car.");
            else if (vehicle != null && vehicle.IsLocked) InfoToast.Because("Unlock the car first.");
            else if (VehicleManager.UsedInstance == null) InfoToast.Because("Take the wheel first.");
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            return false;
        }
        (currentBuilding, currentVehicle, isInsideBuilding, requiresOwnerPermission) = (building, vehicle, true, lockVehicleInput);
        vehicle!.OnStateAuthorityChangedEvent += CheckAccess;
        if (building != null)
        {
            building.ShowHologram(false);
            building.MoveVehicleInside(vehicle);
            InputManager.Instance?.ForgetPedals(); // otherwise the car would drive on
            Focus.Rest(); // the handbrake's key would press the first button
        }
        if (CanvasElementsManager.Instance != null)
        {
            CanvasElementsManager.Instance.SetPhoneUI(false);
            CanvasElementsManager.Instance.HideGameplayUI();
            PersistentMenuBackButton.ShowGameplay(CanvasElementsManager.GameplayOverlay.Suspension, "BACK");
        }
        if (lockVehicleInput) InputManager.Instance?.LockInput(this, true);
        return true;
    }

    static bool MayStay(VehicleManager? vehicle, bool asOwner) =>
        asOwner ? VehicleTuningAccess.CanOwnerTune(vehicle) : VehicleTuningAccess.CanDriverService(vehicle);

    // ---- out

    public void ExitBuilding()
    {
        if (!isInsideBuilding) return;
        var (building, vehicle) = (currentBuilding, currentVehicle);
        (isInsideBuilding, isExitingBuilding, requiresOwnerPermission, currentBuilding, currentVehicle) = (false, true, false, null, null);
        try
        {
            if (vehicle != null) vehicle.OnStateAuthorityChangedEvent -= CheckAccess;
            if (building != null) building.ShowHologram(true);
            if (building != null && vehicle != null) building.MoveVehicleOutside(vehicle);
        }
        finally
        {
            TuningDetailsManager.Instance?.CloseAllPanels();
            InputManager.Instance?.LockInput(this, false);
            isExitingBuilding = false;
            CanvasElementsManager.Instance?.EndSuspension();
        }
    }

    /// <summary>Called when the player has driven off without closing the panel: the car stays where it is now.</summary>
    public void HandleDrivenOff()
    {
        if (currentBuilding != null) currentBuilding.ShowHologram(true);
        currentBuilding = null;
        ExitBuilding();
    }

    /// <summary>
    /// Ends the visit when the car is teleported away, for example to a friend whom the player has asked to visit. Making way for another customer does not
    /// count.
    /// </summary>
    void HandleTeleported(VehicleManager vehicle, VehicleTeleportContext context)
    {
        if (context == VehicleTeleportContext.MakesWay || !isInsideBuilding || vehicle != currentVehicle) return;
        if (currentBuilding != null && !currentBuilding.Holds(vehicle)) HandleDrivenOff();
    }

    void HandleCurrentVehicle(VehicleManager? vehicle)
    {
        if (isInsideBuilding && vehicle != currentVehicle) ExitBuilding();
    }

    /// <summary>Called when somebody else drives the car, or when its state authority has changed.</summary>
    void CheckAccess(VehicleManager vehicle)
    {
        if (isInsideBuilding && vehicle == currentVehicle && !MayStay(vehicle, requiresOwnerPermission)) ExitBuilding();
    }
}
