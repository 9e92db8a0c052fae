using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Signs;

namespace Kestrava.Game.Garage;

/// <summary>A car's figures as they would be: green is better, red is worse.</summary>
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
        Fact($"{then.TopSpeed}KPH", "Top speed", then.TopSpeed - now.TopSpeed);
        Fact($"{then.ToHundred:F1}S", "0 to 100", MathF.Round(now.ToHundred - then.ToHundred, 1));
        Fact($"{then.Power}HP", "Power", then.Power - now.Power);
        panel.Line();
        panel.Change(Icons.Steering, "Handling", $"{then.Handling}NM", now.Handling / CarWidgets.Best.Handling, then.Handling / CarWidgets.Best.Handling);
        panel.Change(Icons.Brakes, "Braking", $"{then.Braking}KG", now.Braking / CarWidgets.Best.Braking, then.Braking / CarWidgets.Best.Braking);
        panel.Change(Icons.Weight, "Weight", $"{then.Weight}KG", 1 - now.Weight / CarWidgets.Best.Weight, 1 - then.Weight / CarWidgets.Best.Weight);
        return panel;

        void Fact(string figure, string what, float gain)
        {
            var fact = figures.Column(4);
            (fact.Grow, fact.SizeDelta) = (1, new(10, 0));
            fact.Figure(figure, Letters.Title with { Size = 21 }).Color = gain == 0 ? Ink.Text : gain > 0 ? Ink.Rising : Ink.Falling;
            fact.Text(what, Letters.Label, Ink.Soft).Cuts = true;
        }
    }
}
