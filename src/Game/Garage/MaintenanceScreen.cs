/*
 * Builds the four maintenance views on a given screen area, with fixed figures. Fuel, wash and oil
 * start with Frame, which adds the car frame, the station bar and the head of the panel; they then
 * add their own content and end with AddPay. Repair makes its own panel, since it has no entry in
 * the station bar. The fuel view is the one that changes after it is built: its slider rewrites
 * the price and locks or unlocks the pay button.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Garage;

/// <summary>Fuel, wash, oil and dents: how the car stands, what it costs to put right, and an advert that pays for it.</summary>
public static class MaintenanceScreen
{
    /// <summary>
    /// The order counts: the builders pass 0, 1 and 2 to Frame, which uses the number for both the
    /// bar and the panel's head.
    /// </summary>
    static readonly (Icon, string)[] stations = [(Icons.Fuel, "Fuel station"), (Icons.Wash, "Car wash"), (Icons.Oil, "Oil change")];

    public static void BuildFuel(Area screen)
    {
        const int Tank = 64, Has = 18, PerLitre = 8;
        var panel = Frame(screen, 0);
        panel.Segments(2, "RON 92", "RON 95", "RON 98", "E85").Area.SizeDelta = new(0, 38);
        var amount = panel.Text($"{Tank}/{Tank} L", Letters.Headline);
        var slider = panel.Slider(0, Tank, Tank);
        slider.Area.SizeDelta = new(0, 34);
        // The price starts empty because Show fills it in, first through the direct call below and
        // then on each change of the slider.
        var (price, refuel) = AddPay(panel, "", "Refuel", hasAdvert: true);
        slider.Changed += Show;
        Show(Tank);

        void Show(float litres)
        {
            // Part litres are dropped, and the 18 already in the tank are free: 64 costs (64 - 18)
            // * 8 = 368, and 40.9 counts as 40 and costs 176. At 18 or less the cost is 0, which
            // also locks the button.
            int cost = Math.Max(0, (int)litres - Has) * PerLitre;
            (amount.Content, price.Content) = ($"{(int)litres}/{Tank} L", $"<sprite=0> {cost:N0}");
            refuel.IsInteractable = cost > 0;
        }
    }

    public static void BuildWash(Area screen)
    {
        var panel = Frame(screen, 1);
        AddState(panel, "38%", "Clean", 0.38f, Ink.Light);
        AddPay(panel, "<sprite=0> 200", "Wash", hasAdvert: true);
    }

    public static void BuildOil(Area screen)
    {
        var panel = Frame(screen, 2);
        AddState(panel, "34%", "Some performance degradation.", 0.34f, Ink.Warning);
        AddPay(panel, "<sprite=0> 2,000", "Change oil", hasAdvert: true);
    }

    /// <summary>Only in the world, at a station that does nothing else.</summary>
    public static void BuildRepair(Area screen)
    {
        screen.CarFrame(ExampleCars.Wallet, "Repair", "Leave", hasStrip: false);
        var panel = screen.Panel("Station", gap: 18).Hang(At.TopRight, 348, x: Surfaces.Margin, y: 88);
        panel.Text("Your car has dents.", Letters.Body, Ink.Soft);
        AddPay(panel, "<sprite=0> 1,000", "Repair", hasAdvert: false);
    }

    static Area Frame(Area screen, int station)
    {
        screen.CarFrame(ExampleCars.Wallet, "Maintenance", "Tuning", hasStrip: false);
        screen.CategoryBar(station, stations);
        var panel = screen.Panel("Station", gap: 18).Hang(At.TopRight, 348, x: Surfaces.Margin, y: 88);
        var head = panel.Row(12);
        head.Icon(stations[station].Item1, 24);
        head.Text(stations[station].Item2, Letters.Title);
        return panel;
    }

    /// <summary>
    /// The figure is plain text and part sets the lane, so a caller has to give the same share
    /// twice, as in 38% and 0.38.
    /// </summary>
    static void AddState(Area panel, string figure, string words, float part, SKColor color)
    {
        var state = panel.Column(12);
        state.Text(figure, Letters.Hero);
        var lane = state.Lane(part, color);
        (lane.Thickness, lane.Dash) = (7, 22);
        state.Text(words, Letters.Body, Ink.Soft).Wraps = true;
    }

    /// <summary>What it costs, the button that pays, and the one that asks for an advert instead.</summary>
    static (Text Price, Button Pay) AddPay(Area panel, string cost, string label, bool hasAdvert)
    {
        panel.Line();
        var row = panel.Row();
        var price = row.Price(cost, style: Letters.Title);
        (price.SmallestSize, price.Area.Grow) = (15, 1);
        var pay = row.MainButton(label, hint: Hint.Confirm);
        pay.Area.SizeDelta = new(0, 48);
        if (hasAdvert) panel.Button("Watch an advert instead", Icons.Watch).Area.SizeDelta = new(0, 44);
        return (price, pay);
    }
}
