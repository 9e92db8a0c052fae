/*
 * Runs the service panel, in the menu or at a building. A building calls ConfigureSource before
 * the panel is enabled; without that, Enabled takes the current vehicle and, in the menu, begins a
 * visit. SelectTab then puts a new ServiceStation into the panel, and its completed transaction
 * leads to a toast, a statistic and, for a single service on the road, Finished. Disabled reports
 * the visit and clears the source, the vehicle and the mode for the next opening.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Analytics;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage;

/// <summary>
/// The values from 0 to 2 are also the positions in stations and in the bar, and are cast both
/// ways, so the orders must agree. Repair has no tab in the bar.
/// </summary>
public enum MaintenanceTab { Unassigned = -1, FuelStation, CarWash, OilChange, Repair }

/// <summary>A building may offer one service or all of them.</summary>
public enum TabBarMode { SingleTab, AllTabs }

/// <summary>Fuel, wash, oil change and repair. The menu offers all but the repair; on the road it depends on the building.</summary>
[OnlyOne(Second.TakesOver)]
public sealed class MaintenancePanelManager : Component, IMenuVisit
{
    const float Standing = 0.5f; // m/s

    public int oilChangePrice = 2000, carWashPrice = 200, repairPrice = 1000; // cash

    static readonly (Icon, string)[] stations = [(Icons.Fuel, "Fuel station"), (Icons.Wash, "Car wash"), (Icons.Oil, "Oil change")];

    Choice bar = null!;
    Area panel = null!;

    VehicleManager? currentVehicle;
    MaintenanceTab currentTab, requestedTab = MaintenanceTab.Unassigned;
    TabBarMode currentMode = TabBarMode.AllTabs;
    object? activeSource;
    ServiceStation? station;

    readonly ScreenVisit _visit = new();
    /// <summary>
    /// Means something only while _visit is on; it is compared with the condition at the end.
    /// </summary>
    CarCondition entered;

    /// <summary>Raised when the panel that a building has opened is finished, so that the building releases the car.</summary>
    public static event Action? Finished;

    public static MaintenancePanelManager? Instance => Only<MaintenancePanelManager>.Living;

    public static void Build(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 150);
        var bar = screen.CategoryBar(0, stations);
        var panel = screen.Panel("Station", gap: 18).Hang(At.TopRight, 348, x: Surfaces.Margin, y: 88);
        screen.Object.Add<MaintenancePanelManager>(made =>
        {
            (made.bar, made.panel) = (bar, panel);
            bar.Changed += tab => made.SelectTab((MaintenanceTab)tab);
        });
    }

    // ---- opening

    /// <summary>Called before the panel opens at a building: sets the services on offer, and the car.</summary>
    public void ConfigureSource(object source, MaintenanceTab tab, TabBarMode mode, VehicleManager? vehicle) =>
        (activeSource, requestedTab, currentMode, currentVehicle) = (source, tab, mode, vehicle);

    protected override void Enabled()
    {
        // A vehicle given by ConfigureSource has precedence over the current one.
        if (currentVehicle == null) currentVehicle = References.CurrentVehicle.VehicleManager;
        if (!VehicleTuningAccess.CanDriverService(currentVehicle))
        {
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            Object.SetActive(false);
            return;
        }
        // Only the menu without a building counts as a visit. The condition is noted before a
        // service can be bought, or the change would be missed.
        if (GameState.IsInMenu && activeSource is null && !_visit.IsOn)
        {
            _visit.Begin();
            entered = CarCondition.Of(currentVehicle);
        }
        SelectTab(requestedTab);
    }

    protected override void Frame()
    {
        if (currentVehicle != null && currentVehicle.vehicleRigidbody.Velocity.Length() > Standing) Focus.Rest(); // the brake key must not press a button
    }

    protected override void Disabled()
    {
        // Must come before currentVehicle is cleared, because the report reads the car's condition
        // from it.
        EndVisitIfActive();
        station?.Hide();
        (station, activeSource, currentVehicle) = (null, null, null);
        (currentMode, requestedTab) = (TabBarMode.AllTabs, MaintenanceTab.Unassigned);
    }

    public static bool IsTabAllowedInContext(MaintenanceTab tab, bool isMenu) => tab != MaintenanceTab.Unassigned && !(isMenu && tab == MaintenanceTab.Repair);

    /// <summary>
    /// This also settles an opening without a requested tab: Unassigned becomes the fuel station,
    /// as does Repair in the menu.
    /// </summary>
    static MaintenanceTab ClampTabForContext(MaintenanceTab tab) => IsTabAllowedInContext(tab, GameState.IsInMenu) ? tab : MaintenanceTab.FuelStation;

    public void SelectTab(MaintenanceTab tab)
    {
        // The old station goes before the driver is checked, so a refusal leaves an empty panel
        // and not buttons for the previous service.
        station?.Hide();
        panel.Clear();
        if (!VehicleTuningAccess.CanDriverService(currentVehicle))
        {
            InfoToast.Show(InfoToast.ToastId.ActionFailed);
            return;
        }
        currentTab = ClampTabForContext(tab);
        bar.Object.SetActive(currentMode == TabBarMode.AllTabs && currentTab != MaintenanceTab.Repair);
        // The bar's Changed event calls SelectTab, so a notification from here would lead straight
        // back into this method.
        if (currentTab != MaintenanceTab.Repair) bar.SetWithoutNotifying((int)currentTab);
        var car = currentVehicle!.carManager!;
        station = currentTab switch
        {
            MaintenanceTab.CarWash => new CarWashUI(car, carWashPrice),
            MaintenanceTab.OilChange => new OilChangeUI(car, oilChangePrice),
            MaintenanceTab.Repair => new RepairUI(car, repairPrice),
            _ => new FuelStationUI(car),
        };
        // Each selection makes a new station, so the handler is attached once to each.
        station.TransactionCompleted += OnTransactionCompleted;
        station.Show(panel);
    }

    void OnTransactionCompleted()
    {
        InfoToast.Show(currentTab switch
        {
            MaintenanceTab.CarWash => InfoToast.ToastId.CarWashed,
            MaintenanceTab.OilChange => InfoToast.ToastId.OilChanged,
            MaintenanceTab.Repair => InfoToast.ToastId.CarRepaired,
            _ => InfoToast.ToastId.Refueled,
        });
        StatisticsTracker.ReportQuickAction(currentTab switch
        {
            MaintenanceTab.CarWash => QuickActionType.WashCar,
            MaintenanceTab.OilChange => QuickActionType.ChangeOil,
            MaintenanceTab.Repair => QuickActionType.RepairCar,
            _ => QuickActionType.Refuel,
        });
        // A building with all services keeps its panel open after a purchase, so that the player
        // can use another one.
        if (!GameState.IsInMenu && currentMode == TabBarMode.SingleTab) Finished?.Invoke();
    }

    /// <summary>Called when the car has left the place that opened the panel.</summary>
    public void CloseFromSource(object source)
    {
        // A call from a source other than the active one is ignored. As activeSource is cleared
        // before the event, a repeated call from the same source does not raise Finished again.
        if (activeSource != source) return;
        activeSource = null;
        Finished?.Invoke();
    }

    // ---- what the player did here

    public bool HasSavedChangesDuringVisit =>
        currentVehicle != null && CarCondition.Of(currentVehicle) is var now
        && (now.Fuel != entered.Fuel || now.HasFreshOilSince(entered) || now.IsCleanSince(entered));

    public void EndVisitIfActive()
    {
        // Without a visit to end nothing is logged, so the call from Disabled does no harm after a
        // visit at a building or one already ended.
        if (!_visit.TryEnd(out int seconds)) return;
        var now = CarCondition.Of(currentVehicle);
        GameAnalytics.LogMaintenanceVisit(now.Fuel != entered.Fuel, Name(entered.Fuel), Name(now.Fuel), now.HasFreshOilSince(entered),
            now.IsCleanSince(entered), seconds);

        static string Name(FuelType fuel) => GameAnalytics.NormalizeToken(FuelCatalog.GetDisplayName(fuel));
    }

    /// <summary>What a visit can change.</summary>
    readonly record struct CarCondition(FuelType Fuel, byte Oil, float Grime)
    {
        const float Clean = 0.001f;

        public static CarCondition Of(VehicleManager? vehicle)
        {
            // A missing car or system counts as default fuel and fresh oil, and a missing car also
            // as clean, so that it is not reported as a service on its own.
            var car = vehicle != null ? vehicle.carManager : null;
            if (car == null) return new(FuelCatalog.GetDefaultFuelType(), 255, 0);
            return new(car.fuelSystem != null ? car.fuelSystem.GetCurrentFuelType() : FuelCatalog.GetDefaultFuelType(),
                car.engineOilSystem != null ? car.engineOilSystem.GetOilConditionByte() : (byte)255, car.carValuesManager!.Grime01);
        }

        /// <summary>
        /// 255 stands for fresh oil: from 180 to 255 is a change, from 255 to 255 is not.
        /// </summary>
        public bool HasFreshOilSince(CarCondition before) => Oil == 255 && before.Oil != 255;
        /// <summary>
        /// The car must have been dirty before: grime going from 0.4 to 0 counts, from 0.0005 to 0
        /// does not.
        /// </summary>
        public bool IsCleanSince(CarCondition before) => Grime <= Clean && before.Grime > Clean;
    }
}
