/*
 * Builds a statistics page of three columns from fixed example figures, and offers the pieces it
 * is made of. Build makes each card with Box and lets one of the Add methods fill it with curves,
 * bars or a description. AddBars works out the change and whether it is an improvement, then
 * passes both figures to TwoBars, which draws them on a common scale.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Garage;

/// <summary>All that the statistics can show beside the car's figures. A part of the car brings the one that explains it.</summary>
public static class StatisticsScreen
{
    const float Width = 396, Height = 286;

    public static void Build(Area screen)
    {
        screen.GlassFrame(ExampleCars.Wallet);
        screen.Head("Statistics", "Upgrades");
        var left = screen.Column(Surfaces.CardGap, "Left").Hang(At.TopLeft, Width, x: Surfaces.Margin, y: 96);
        AddCurves(Box(left), 0, ExampleCurves.Torque(1), ExampleCurves.Torque(1.09f), 600);
        AddCurves(Box(left), 1, ExampleCurves.Power(1), ExampleCurves.Power(1.09f), 600);
        var middle = screen.Column(Surfaces.CardGap, "Middle").Hang(At.Top, Width, y: 96);
        AddRun(Box(middle));
        AddBars(Box(middle), "BRAKING", 638, 740);
        var right = screen.Column(Surfaces.CardGap, "Right").Hang(At.TopRight, Width, x: Surfaces.Margin, y: 96);
        AddInformation(Box(right), "All-wheel drive", "Pulled, pushed or both.", [("Drift", -31.6f), ("Grip", 35.7f)]);
        AddBars(Box(right), "WEIGHT", 1420, 1505, isLessBetter: true);
    }

    static Area Box(Area column)
    {
        var box = column.Panel("Box", Ground.Card, 20, 14);
        // Each box has the same height, and the columns share their top and gap, so the cards of
        // the three columns line up in rows.
        box.SizeDelta = new(0, Height);
        return box;
    }

    /// <summary>The engine over its revolutions.</summary>
    public static void AddCurves(Area panel, int shown, float[] now, float[] then, float highest)
    {
        // The index shown selects the segment here and the chart title below, so the order of the
        // two names must match: 0 is torque.
        panel.Segments(shown, "Torque", "Power").Area.SizeDelta = new(0, 34);
        panel.Child<Chart>("Chart", chart =>
        {
            (chart.Title, chart.Highest, chart.Low, chart.High) = (shown == 0 ? "TORQUE (NM)" : "POWER (HP)", highest, "1000", "7800 RPM");
            (chart.Now, chart.Then) = (now, then);
        }).Area.Grow = 1;
    }

    /// <summary>Twenty seconds with the pedal down.</summary>
    static void AddRun(Area panel) => panel.Child<Chart>("Chart", chart =>
    {
        (chart.Title, chart.Highest, chart.Low, chart.High) = ("SPEED (KPH)", 400, "0", "20 S");
        (chart.Now, chart.Then) = (ExampleCurves.Speed(326, 6.2f), ExampleCurves.Speed(341, 5.5f));
    }).Area.Grow = 1;

    /// <summary>One figure: now beside then, and the difference in words.</summary>
    public static void AddBars(Area panel, string title, float now, float then, bool isLessBetter = false)
    {
        // Relative to now, which must therefore not be zero: 638 to 740 gives +16.0%.
        float change = (then - now) / now * 100;
        // The comparison with 0 is evaluated first, then set against isLessBetter. Weight going
        // from 1420 to 1505 rises, and true != true is false, so it counts as worse. No change
        // counts as better.
        bool isBetter = change == 0 || change > 0 != isLessBetter;
        var head = panel.Row();
        head.Text(title, Letters.Micro, Ink.Soft).Area.Grow = 1;
        head.Icon(change > 0 ? Icons.Up : Icons.Down, 14, isBetter ? Ink.Rising : Ink.Falling);
        head.Text($"{change:+0.0;−0.0}%", Letters.Title, isBetter ? Ink.Rising : Ink.Falling);
        panel.Child<TwoBars>("Bars", bars => (bars.Now, bars.Then, bars.IsBetter) = (now, then, isBetter)).Area.Grow = 1;
    }

    /// <summary>What a part does when no curve can tell it.</summary>
    static void AddInformation(Area panel, string title, string description, (string Name, float Change)[] changes)
    {
        var head = panel.Row(14);
        head.Signboard(Icons.Steering, Ink.Steel, 48);
        var words = head.Column(4);
        words.Grow = 1;
        words.Text(title, Letters.Lead);
        words.Text(description, Letters.Label, Ink.Soft).Wraps = true;
        panel.Line();
        foreach (var (name, change) in changes)
        {
            // Unlike in AddBars, a rise is good here without exception, so a figure where less is
            // better does not fit this list.
            var color = change > 0 ? Ink.Rising : Ink.Falling;
            var row = panel.Row();
            row.SizeDelta = new(0, 34);
            row.Text(name, Letters.Body).Area.Grow = 1;
            row.Icon(change > 0 ? Icons.Up : Icons.Down, 14, color);
            // The arrow already tells the direction, so the number goes without its sign: -31.6 is
            // a falling arrow and "31.6%".
            row.Text($"{MathF.Abs(change):F1}%", Letters.Title, color);
        }
    }
}

/// <summary>Two bars of dashes that stand on one line.</summary>
public sealed class TwoBars : Graphic
{
    const float Dash = 10, Gap = 4, BarWidth = 74;

    public float Now, Then;
    public bool IsBetter = true;

    protected override void Draw(Pen pen)
    {
        // Both bars are measured against the larger value, so their heights can be compared. The
        // 2% leaves a little air above the taller one, and the 22 units below the foot hold the
        // figures.
        float highest = MathF.Max(Now, Then) * 1.02f, foot = pen.Height - 22;
        Bar(pen.Width * 0.28f, Now, Ink.Light, "Now");
        Bar(pen.Width * 0.72f, Then, IsBetter ? Ink.Success : Ink.Error, "Then");

        void Bar(float x, float value, SKColor color, string word)
        {
            // y grows downwards, so a larger value gives a smaller top. With the foot at 100, the
            // larger value ends at about 2.
            float top = foot - foot * value / highest;
            // Stacks dashes from the foot upwards, and the last one is cut to end at the exact
            // value: a bar 50 high gets three dashes of 10 and one of 8. The + 1 leaves out a
            // remainder too thin to see.
            for (float y = foot; y > top + 1; y -= Dash + Gap)
            {
                float height = MathF.Min(Dash, y - top);
                pen.Box(SKRect.Create(x - BarWidth / 2, y - height, BarWidth, height), color, 2);
            }
            pen.Text($"{value:0}", x, pen.Height - 7, Letters.LabelBold, Ink.Text, 0.5f);
        }
    }
}
