/*
 * Builds a panel that sets two states of a car side by side. Score and tier come first, then three
 * main figures made by the local function Fact, then bars with counted values. The figures are
 * read from both cars once, during the call, so a later change needs a new panel.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using static Kestrava.Game.Settings.UnitSettingsUtility;
using Most = Kestrava.Game.Garage.CarWidgets.CarStatMaxValues;

namespace Kestrava.Game.Garage;

/// <summary>Compares a car's figures with those after a change: green is better, red is worse.</summary>
public static class CarComparison
{
    public static Area Comparison(this Area screen, ShownCar now, ShownCar then)
    {
        var panel = screen.Panel("Comparison", gap: 13).Hang(At.TopRight, CarWidgets.SideWidth, x: Surfaces.Margin, y: 88);
        var plates = panel.Row(10);
        plates.Plate(now.Score, tier: now.Tier);
        plates.Icon(Icons.Next, 13, Ink.Soft);
        plates.Plate(then.Score, tier: then.Tier);
        var figures = panel.Row();
        Fact("Top speed", GetSpeedUnitLabel(), GetDisplayedKph(now.TopSpeed), GetDisplayedKph(then.TopSpeed));
        // Only the label follows the player's unit; the times are passed on unconverted. Inverted,
        // because a shorter time is better.
        Fact($"0 to {GetDisplayedKph(100)}", "S", now.ToHundred, then.ToHundred, decimals: 2, isInverted: true);
        Fact("Power", "HP", now.Power, then.Power);
        panel.Line();
        // The bar gets a share of the maximum, while Count gets the real values.
        panel.Change(Icons.Steering, "Handling", "", Most.Fill(now.Handling, Most.Handling), Most.Fill(then.Handling, Most.Handling))
            .Count(now.Handling, then.Handling, "NM");
        panel.Change(Icons.Brakes, "Braking", "", Most.Fill(now.Braking, Most.Braking), Most.Fill(then.Braking, Most.Braking))
            .Count(now.Braking, then.Braking, "KG");
        // The bar shows lightness: a quarter of the maximum weight fills 0.75 of it. The count is
        // inverted to match, so that losing weight shows as better.
        panel.Change(Icons.Weight, "Weight", "", 1 - now.Weight / Most.Weight, 1 - then.Weight / Most.Weight)
            .Count(now.Weight, then.Weight, "KG", isInverted: true);
        return panel;

        // Adds a column to the row declared above, so the order of the calls is the order on the
        // screen.
        void Fact(string what, string unit, float before, float after, int decimals = 0, bool isInverted = false)
        {
            var fact = figures.Column(4);
            (fact.Grow, fact.SizeDelta) = (1, new(10, 0));
            fact.Figure("", Letters.Title with { Size = 18 }).Count(before, after, unit, decimals, isInverted);
            fact.Text(what, Letters.Label, Ink.Soft).SmallestSize = 9;
        }
    }
}
