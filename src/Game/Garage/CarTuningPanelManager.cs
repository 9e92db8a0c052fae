/*
 * Builds a row of cards along the bottom of the screen, each leading to a menu where the current
 * car is changed. The row is made anew whenever the panel is enabled or the car changes, from the
 * car's saved document. Each card remembers its name in last when pressed, so that the next
 * rebuild can mark it as the first one.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving.Condition;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Garage;

/// <summary>Links to the four screens where a car is changed, each with the car's current state there.</summary>
public sealed class CarTuningPanelManager : Component
{
    const float Height = 164;

    Area rooms = null!;
    string last = ""; // the screen from which the player has come back

    public static void Build(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 150);
        screen.Child<Shade>(prepare: shade => (shade.From, shade.Strength) = (At.Bottom, 0.8f)).Area.Band(0, 300);
        var rooms = screen.Row(Surfaces.CardGap, name: "Rooms").Hang(At.Bottom, 1216, Height, y: 28);
        // ShowRooms uses this field as soon as the component is enabled, so it is set here and not
        // after Add has returned.
        screen.Object.Add<CarTuningPanelManager>(panel => panel.rooms = rooms);
    }

    /// <summary>The car may still be loading, and another device of the player may change it.</summary>
    protected override void Enabled()
    {
        References.OnCurrentVehicleChanged += ShowRooms;
        CarValuesManager.ChangedElsewhere += ShowRooms;
        ShowRooms();
    }

    /// <summary>
    /// Mirrors Enabled. The events are static, so a subscription left behind would rebuild a hidden
    /// panel, and enabling it again would rebuild the row twice for each change.
    /// </summary>
    protected override void Disabled()
    {
        References.OnCurrentVehicleChanged -= ShowRooms;
        CarValuesManager.ChangedElsewhere -= ShowRooms;
    }

    void ShowRooms() => ShowRooms(null);

    /// <summary>
    /// The argument only fits the event's signature; the car is read from References. As the row is
    /// cleared first, it stays empty when there is no car, model, owned key or saved document.
    /// </summary>
    void ShowRooms(VehicleManager? vehicle)
    {
        rooms.Clear();
        var menu = MenuTransitionManager.Instance!;
        var values = References.CurrentVehicle.CarValuesManager;
        if (values == null || values.carScriptableData is not { } car || string.IsNullOrEmpty(values.ownedCarKey)) return;
        var document = CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(values.ownedCarKey));
        if (document is null) return;

        if (menu.customizePanel != null) AddRoom("Customize", Icons.Paint, "Paint, wheels, vinyls").Clicked += menu.GoCustomize;
        var (done, all) = CountSteps(document.upgrades, car);
        int score = GarageCarDataUtility.CalculateScore(document.carValues);
        var upgrade = AddRoom("Upgrade", Icons.Turbo, $"{done} of {all} steps", (StoreTier)GarageCarDataUtility.CalculateUpgradedTier(car, score), score);
        upgrade.Clicked += menu.GoUpgrade;
        upgrade.Area.Child("Gap").SizeDelta = new(0, 1);
        // CountSteps returns at least 1 for all, so this never divides 0 by 0. With 3 of 12 steps
        // the lane is filled to 0.25.
        upgrade.Area.Lane(done / (float)all);
        bool isStock = SliderData.AreAlike(document.carValues.suspensionSettings, car.ToStockSuspensionSettings());
        AddRoom("Suspension", Icons.Suspension, isStock ? "As built" : "Your own").Clicked += menu.GoSuspension;
        AddMaintenance(document.carValues).Clicked += menu.GoMaintenance;
    }

    static (int Done, int All) CountSteps(UpgradesData upgrades, CarScriptableData car)
    {
        int done = 0, all = 0;
        foreach (var upgrade in References.UpgradeDatabase!.allUpgrades)
        {
            // Starts at 1, so tier 0 does not count as a step. For a null entry the comparison
            // with null is false and the loop is skipped.
            for (int tier = 1; tier < upgrade?.tiers.Count; tier++)
            {
                // A step that this car does not have counts neither as done nor towards the total.
                if (!upgrade.HasStepFor(car, tier)) continue;
                all++;
                if (upgrades.HasPurchasedTier(upgrade.partType, tier)) done++;
            }
        }
        return (done, Math.Max(all, 1));
    }

    Button AddMaintenance(CarValuesData car)
    {
        bool isElectric = car.vehicleType == VehicleType.EV;
        // The capacity is raised to at least 1, which covers a missing combustion system and a
        // tank of 0. 30 litres in a tank of 60 give 0.5.
        float fuel = isElectric ? 1 : car.currentFuelLiters / MathF.Max(car.iceSystem?.fuelTankCapacity ?? 1, 1);
        float oil = isElectric ? 1 : car.oilCondition / 255f, clean = 1 - car.grimeAmount / 255f;
        // Only the first need is named: fuel before oil before washing. The 0.6 is twice the
        // default low of AddLevel, so the words for oil and dirt appear as their lanes turn
        // yellow, but those for fuel only when its lane turns red.
        string state = fuel < FuelSystem.Low ? "Needs fuel" : oil < 0.6f ? "Needs oil" : clean < 0.6f ? "Needs a wash" : "All is well";
        var room = AddRoom("Maintenance", Icons.Wrench, state);
        var levels = room.Area.Row(14);
        if (!isElectric) AddLevel(levels, Icons.Fuel, fuel, FuelSystem.Low);
        AddLevel(levels, Icons.Wash, clean);
        if (!isElectric) AddLevel(levels, Icons.Oil, oil);
        return room;
    }

    /// <summary>
    /// A score of 0 leaves out the plate, and the tier then has no effect.
    /// </summary>
    Button AddRoom(string name, Icon icon, string state, StoreTier tier = default, int score = 0)
    {
        var room = rooms.Pressable(name, padding: 20);
        room.IsFirst = name == last;
        // Subscribed before the caller adds its own handler, so last is already set when the menu
        // changes.
        room.Clicked += () => last = name;
        (room.Area.Grow, room.Area.SizeDelta) = (1, new(10, Height));
        room.Get<Column>()!.Gap = 7;
        var head = room.Area.Row();
        head.SizeDelta = new(0, 46);
        head.Icon(icon, 38);
        head.Spring();
        if (score > 0) head.Plate(score, 22, tier);
        room.Area.Text(name, Letters.Title with { Size = 20 });
        room.Area.Text(state, Letters.Label, Ink.Soft);
        return room;
    }

    /// <summary>Turns yellow and red at the same levels as the warnings on the road.</summary>
    static void AddLevel(Area row, Icon icon, float part, float low = 0.3f)
    {
        var level = row.Row(7);
        level.Grow = 1;
        level.Icon(icon, 14, Ink.Soft);
        // With the default low, a part below 0.3 is red, from 0.3 to just under 0.6 yellow, and
        // from 0.6 on light.
        var lane = level.Lane(part, part < low ? Ink.Error : part < 2 * low ? Ink.Warning : Ink.Light);
        (lane.Dash, lane.Gap, lane.Area.SizeDelta, lane.Area.Grow) = (9, 3, new(10, 0), 1);
    }
}
