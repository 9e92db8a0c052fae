using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>A menu entry for a place, like a line on a road sign: icon and name on the left, a figure on the right. The current place is on white.</summary>
public sealed class PlaceLook : Graphic, IContent
{
    [Needed] public Button Button = null!;
    public Icon Icon = Icons.Home;
    public string Label = "";

    /// <summary>A short figure, such as "6" or "5 online".</summary>
    public string Figure = "";

    /// <summary>Something is waiting there for the player, so the figure is highlighted.</summary>
    public bool Calls;

    public bool IsHere
    {
        get => Button.IsHere;
        set => Button.IsHere = value;
    }

    const float LabelAt = 54, Gap = 8;

    Glide here, hover, focus;

    public PlaceLook() => CatchesTouches = true;

    public float NaturalWidth => 216;
    public float HeightAt(float width) => 46;

    protected override void Draw(Pen pen)
    {
        float on = here.Towards(IsHere, Motion.Hover), middle = pen.Height / 2;
        float over = hover.Towards(Button.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        pen.Box(pen.Bounds, Ink.Light.WithAlpha((byte)(26 * over * (1 - on) + 255 * on)), Surfaces.Segment);
        pen.FocusRing(pen.Bounds, Surfaces.Segment, focus.Towards(Button.ShowsFocus, Motion.Hover));
        var lit = on > 0.5f ? Ink.Dark : Ink.Light.WithAlpha(215); // halfway between them it would be as grey as its ground
        var ink = Button.State == ControlState.Off ? Ink.Faint : lit;
        pen.Icon(Icon, 28, middle, 21, ink);
        float plate = Figure.Length > 0 ? Pen.WidthOf(Figure, Letters.LabelBold) + 16 : 0, plateAt = pen.Width - 6 - plate;
        float part = MathF.Min(1, (plateAt - Gap - LabelAt) / MathF.Max(1, Pen.WidthOf(Label, Letters.Lead))); // smaller text if name and figure are both long
        pen.Text(Label, LabelAt, middle, Letters.Lead with { Size = Letters.Lead.Size * part }, ink);
        if (Figure.Length == 0) return;
        if (!IsHere) pen.Box(SKRect.Create(plateAt, middle - 11, plate, 22), Ink.Night.WithAlpha(190), 11); // the car's grille may be behind it
        var figureInk = IsHere ? Ink.Dark.WithAlpha(190) : Calls ? Ink.EmberLight : Ink.Soft;
        pen.Text(Figure, pen.Width - 14, middle, Letters.LabelBold, figureInk, 1);
    }
}
