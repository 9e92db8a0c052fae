using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Looks;

/// <summary>A place to go, like a line on a distance board: icon and name on the left, a figure on the right. Where you are is on paper.</summary>
public sealed class PlaceLook : Graphic, IContent
{
    [Needed] public Button Button = null!;
    public Icon Icon = Icons.Home;
    public string Label = "";

    /// <summary>How much is there: "6", "5 online".</summary>
    public string Figure = "";

    /// <summary>Something waits there for the player, so the figure is warm.</summary>
    public bool Calls;
    public bool IsHere;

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
        var ink = Button.State == ControlState.Off ? Ink.Faint : Ink.Mix(Ink.Light.WithAlpha(215), Ink.Dark, on);
        pen.Icon(Icon, 28, middle, 21, ink);
        pen.Text(Label, 54, middle, Letters.Lead, ink);
        if (Figure.Length == 0) return;
        if (!IsHere) // the car's grille may be behind it
        {
            float width = Pen.WidthOf(Figure, Letters.LabelBold) + 16;
            pen.Box(SKRect.Create(pen.Width - 6 - width, middle - 11, width, 22), Ink.Night.WithAlpha(190), 11);
        }
        var figureInk = IsHere ? Ink.Dark.WithAlpha(190) : Calls ? Ink.EmberLight : Ink.Soft;
        pen.Text(Figure, pen.Width - 14, middle, Letters.LabelBold, figureInk, 1);
    }
}
