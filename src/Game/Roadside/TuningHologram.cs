using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Buildings;
using Kestrava.Game.Hud;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Roadside;

public enum TuningHologramType { Customize, Upgrade, Suspension, Maintenance }

/// <summary>A place where a car is filled up, washed, repaired or tuned. Its panel opens when a player drives in, and closes when they leave.</summary>
public sealed class TuningHologram : HologramObject
{
    public Building? associatedBuilding;
    public TuningHologramType tuningType;
    public MaintenanceTab maintenanceTab = MaintenanceTab.Unassigned;
    public TabBarMode maintenanceMode;
    public bool autoCloseOnExit = true, hologramLogging;

    Routine? arrival;

    public bool IsFuelStation => tuningType == TuningHologramType.Maintenance && maintenanceTab == MaintenanceTab.FuelStation;

    public bool HasValidMaintenanceConfiguration =>
        tuningType != TuningHologramType.Maintenance || maintenanceMode == TabBarMode.AllTabs || maintenanceTab != MaintenanceTab.Unassigned;

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramEnter(character, vehicle);
        if (hologramLogging) GameLog.Info($"[TuningHologram] OnHologramEnter {Name} type={tuningType} vehicle={(vehicle != null ? vehicle.Name : "null")}");
        if (vehicle != null) arrival = StartRoutine(ServeOnceReady(vehicle));
    }

    /// <summary>A player who is still getting in must wait: the camera would afterwards change to the driver's view, and no longer show the car.</summary>
    static bool IsSeated => InputManager.Instance == null || InputManager.Instance.playerStateManager is var state && (state == null || state.IsDriver);

    static bool IsReady(VehicleManager vehicle) => GameBuildingEnterManager.Instance != null && vehicle.isUsedByLocalPlayer
        && vehicle.HasRuntimeStateAuthority && vehicle.carManager.carValuesManager.IsLiveDriveReady
        && !TeleportManager.IsAboutToLeave(vehicle) && IsSeated
        && (CanvasElementsManager.Instance == null || CanvasElementsManager.Instance.ShowsRoad) && !EventUIController.ShowsResult;

    /// <summary>
    /// Waits until the car can be served: it may be in the zone before it has a driver, or while the player looks at the map or a result. If it is locked,
    /// the player is told so, and is served once it is open.
    /// </summary>
    IEnumerator<Wait> ServeOnceReady(VehicleManager vehicle)
    {
        if (!IsReady(vehicle)) yield return Wait.Until(() => vehicle == null || IsReady(vehicle));
        if (vehicle == null) yield break;
        Serve(vehicle);
        if (!vehicle.IsLocked) yield break;
        yield return Wait.Until(() => vehicle == null || IsReady(vehicle) && !vehicle.IsLocked);
        if (vehicle != null) Serve(vehicle);
    }

    void Serve(VehicleManager vehicle)
    {
        var buildings = GameBuildingEnterManager.Instance!;
        switch (tuningType)
        {
            case TuningHologramType.Customize: buildings.EnterCustomize(associatedBuilding, vehicle); break;
            case TuningHologramType.Upgrade: buildings.EnterUpgrade(associatedBuilding, vehicle); break;
            case TuningHologramType.Suspension: buildings.EnterSuspension(associatedBuilding, vehicle); break;
            default: TryOpenMaintenance(vehicle, buildings); break;
        }
    }

    bool TryOpenMaintenance(VehicleManager vehicle, GameBuildingEnterManager buildings)
    {
        if (HasValidMaintenanceConfiguration) return buildings.EnterMaintenance(associatedBuilding, vehicle, this, maintenanceTab, maintenanceMode);
        Log.Warn($"[TuningHologram] {Name} is set to single-tab maintenance but no maintenance tab is assigned.");
        return false;
    }

    public override void OnHologramExit(CharacterManager? character, VehicleManager? vehicle)
    {
        base.OnHologramExit(character, vehicle);
        StopRoutine(arrival);
        if (hologramLogging) GameLog.Info($"[TuningHologram] OnHologramExit {Name} autoCloseOnExit={autoCloseOnExit}");
        if (HasDrivenOff(vehicle)) GameBuildingEnterManager.Instance!.HandleDrivenOff();
        if (ShouldIgnoreExitBecauseVehicleEnteredBuilding || !autoCloseOnExit) return;
        if (tuningType == TuningHologramType.Maintenance && MaintenancePanelManager.Instance != null) MaintenancePanelManager.Instance.CloseFromSource(this);
        else CanvasElementsManager.Instance?.CloseSuspensionPanel();
    }

    /// <summary>The car leaves the zone for a moment when it is moved into the building.</summary>
    bool ShouldIgnoreExitBecauseVehicleEnteredBuilding =>
        associatedBuilding != null && GameBuildingEnterManager.Instance?.IsInsideBuilding == true;

    /// <summary>The player has driven off while the car was being washed or repaired.</summary>
    bool HasDrivenOff(VehicleManager? vehicle) =>
        tuningType == TuningHologramType.Maintenance && associatedBuilding != null && vehicle != null
        && GameBuildingEnterManager.Instance is { isInsideBuilding: true } buildings && buildings.currentVehicle == vehicle
        && !associatedBuilding.Holds(vehicle);

    /// <summary>On the current map, by straight distance; null if there is none.</summary>
    public static TuningHologram? FindNearestFuelStation(Vector3 localPosition)
    {
        var layout = MapRegistry.ActiveLayout;
        if (layout == null) return null;
        TuningHologram? nearest = null;
        float shortest = float.PositiveInfinity;
        foreach (var station in layout.FuelStations)
        {
            if (station == null) continue;
            float distance = Vector3.DistanceSquared(station.Transform.Position, localPosition);
            if (distance >= shortest) continue;
            (nearest, shortest) = (station, distance);
        }
        return nearest;
    }
}
