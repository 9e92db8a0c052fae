/*
 * Builds the alignment and damping pages from fixed example values, without a live car behind
 * them. BuildAlignment and BuildDamping hand their table to Build, which lays out the frame and
 * calls AddSetting for each entry; moving a slider then rewrites only the number above it.
 * StockMark and AxleSign, drawn here, also serve the live panel in SuspensionPanelManager.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Scenes.Workbench.Screens;
using SkiaSharp;

namespace Kestrava.Game.Garage;

/// <summary>One thing that can be set on an axle. <paramref name="Shown"/> writes its value.</summary>
public sealed record ShownSetting(string Name, float Low, float High, float Value, float Stock, Func<float, string> Shown);

/// <summary>Wheels and springs. The car beside the sliders follows every move at once.</summary>
public static class SuspensionScreen
{
    static readonly (Icon, string)[] categories =
        [(Icons.Wheel, "Alignment"), (Icons.Scale, "Spacers"), (Icons.Flip, "Anti-roll"), (Icons.Suspension, "Damping")];

    static readonly ShownSetting[] alignment =
    [
        new("Camber", -10, 10, -4.5f, -1.2f, Unit("F1", "°")), new("Toe", -5, 5, 0.3f, 0.1f, Unit("F1", "°")),
        new("Ackermann", 0, 100, 65, 65, Unit("F1", "%")), new("Max Steer", 10, 50, 42, 35, Unit("F1", "°")),
    ];

    /// <summary>
    /// Values stay in the unit of the slider's range, and only the text is scaled: a Stiffness of
    /// 31000 is written as 31.0kN.
    /// </summary>
    static readonly ShownSetting[] damping =
    [
        new("Ride Height", 0.2f, 0.8f, 0.31f, 0.42f, Unit("F2", "m")), new("Stiffness", 5000, 50000, 31000, 25000, Unit("F1", "kN", 1000)),
        new("Bump Rate", 1000, 8000, 3500, 3500, Unit("F1", "kNs/m", 1000)), 
        new("Rebound Rate", 1000, 8000, 4200, 4000, Unit("F1", "kNs/m", 1000)),
    ];

    /// <summary>
    /// Returns a function that divides by per, formats and appends the unit, so 0.31 with F2 and m
    /// gives 0.31m. The invariant culture keeps the decimal point whatever the player's language.
    /// </summary>
    static Func<float, string> Unit(string format, string unit, float per = 1) =>
        value => (value / per).ToString(format, CultureInfo.InvariantCulture) + unit;

    /// <summary>
    /// The numbers 0 and 3 are positions in categories and must follow it if its order changes.
    /// </summary>
    public static void BuildAlignment(Area screen) => Build(screen, 0, isFront: true, alignment);
    public static void BuildDamping(Area screen) => Build(screen, 3, isFront: false, damping);

    static void Build(Area screen, int category, bool isFront, ShownSetting[] settings)
    {
        screen.CarFrame(ExampleCars.Wallet, "Suspension", "Tuning", hasStrip: false);
        screen.CategoryBar(category, categories);
        var panel = screen.Panel("Settings", gap: 16).Hang(At.TopRight, 348, x: Surfaces.Margin, y: 88);
        var axles = panel.Row(18);
        axles.Child<AxleSign>("Car", car => car.IsFront = isFront);
        var side = axles.Column(8);
        side.Grow = 1;
        side.Text("Axle", Letters.Label, Ink.Soft);
        side.Segments(isFront ? 0 : 1, "Front", "Rear").Area.SizeDelta = new(0, 38);
        foreach (var setting in settings) AddSetting(panel, setting);
        var buttons = panel.Row(8);
        buttons.Button("Revert", Icons.Undo).Area.SizeDelta = new(0, 48);
        var save = buttons.MainButton("Save", hint: Hint.Confirm);
        (save.Area.Grow, save.Area.SizeDelta) = (1, new(0, 48));
    }

    /// <summary>A name, a value and a slider with a mark where the factory left it.</summary>
    static void AddSetting(Area panel, ShownSetting setting)
    {
        var row = panel.Column(4, setting.Name);
        var words = row.Row();
        words.Text(setting.Name, Letters.Label, Ink.Soft).Area.Grow = 1;
        var value = words.Text(setting.Shown(setting.Value), Letters.BodyBold);
        var line = row.Child("Line");
        line.SizeDelta = new(0, 30);
        // Not clamped, so Stock must lie between Low and High, and these must differ. Camber gives
        // (-1.2 + 10) / 20 = 0.44.
        line.Child<StockMark>("Stock", mark => mark.Part = (setting.Stock - setting.Low) / (setting.High - setting.Low)).Area.Fill();
        var slider = line.Slider(setting.Low, setting.High, setting.Value);
        slider.Area.Fill();
        slider.Changed += now => value.Content = setting.Shown(now);
    }
}

/// <summary>Where the value stood when the car was new.</summary>
public sealed class StockMark : Graphic
{
    /// <summary>
    /// From 0 at the left end to 1 at the right; Draw does not limit it, so the caller must.
    /// </summary>
    public float Part;

    /// <summary>
    /// Part runs between insets of 6 at both ends, and taking off 1 centres the mark, which is 2
    /// wide. At a width of 300, a Part of 0.5 puts its centre at 6 + 288 * 0.5 = 150.
    /// </summary>
    protected override void Draw(Pen pen) =>
        pen.Box(SKRect.Create(6 + (pen.Width - 12) * Part - 1, pen.Height / 2 - 10, 2, 20), Ink.Light.WithAlpha(90), 1);
}

/// <summary>The car from above; the wheels of the chosen axle are blue.</summary>
public sealed class AxleSign : Graphic, IContent
{
    public bool IsFront, IsBoth;

    /// <summary>
    /// Draw uses fixed coordinates and ignores the pen's size, so these must match them: the body
    /// spans 9 to 43 across and 2 to 90 down, leaving equal margins in 52 by 92.
    /// </summary>
    public float NaturalWidth => 52;
    public float HeightAt(float width) => 92;

    protected override void Draw(Pen pen)
    {
        var body = SKRect.Create(9, 2, 34, 88);
        pen.Box(body, Ink.Light.WithAlpha(26), 12);
        pen.Outline(body, Ink.Light.WithAlpha(120), 12, 1.5f);
        pen.Box(SKRect.Create(14, 28, 24, 10), Ink.Light.WithAlpha(70), 4);
        pen.Box(SKRect.Create(15, 66, 22, 7), Ink.Light.WithAlpha(50), 3);
        // Drawn after the body because the wheels overlap its edges by 2. IsBoth overrides
        // IsFront; without it, a false IsFront matches the rear pair at 62 and leaves the front
        // pair at 12 pale.
        foreach (bool front in (ReadOnlySpan<bool>)[true, false])
            foreach (float x in (ReadOnlySpan<float>)[3, 41])
                pen.Box(SKRect.Create(x, front ? 12 : 62, 8, 18), IsBoth || front == IsFront ? Ink.Primary : Ink.Light.WithAlpha(150), 3);
    }
}
