/*
 * Draws grounds and marks for pressable areas, and the bar of categories. PressLook and
 * CheckOnPicture read a Control on each draw and let its states glide, VeilGround has no state,
 * and CategoryBarLook draws the options of a Choice. The bar also tells that Choice which option
 * lies under a point, so its drawing and its hit test share Step.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Looks;

public enum PressGround
{
    /// <summary>Directly over the world.</summary>
    Glass,
    /// <summary>On a panel or on full glass.</summary>
    Card,
    /// <summary>On a picture or a map, which glass would leave out.</summary>
    Veil,
    /// <summary>No background until it is touched.</summary>
    None,
}

/// <summary>The background of a <see cref="ScreenWidgets.Pressable"/>.</summary>
public sealed class PressLook : Graphic
{
    [Needed] public Control Control = null!;
    public PressGround Ground;
    public float Radius = Surfaces.Card;
    Glide hover, chosen, focus;

    public PressLook() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        var box = pen.Bounds;
        float over = hover.Towards(Control.State is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        float on = chosen.Towards(Control.IsChosen, Motion.Hover);
        // Glass and veil mix the chosen colour into their own ground. Card and None have none to
        // mix it into, so they get a steel box that fades in.
        if (Ground == PressGround.Glass) pen.Glass(box, Radius, 0.62f, Ink.Mix(Ink.Dark, Ink.Steel, on));
        else if (Ground == PressGround.Veil)
        {
            pen.Box(box, Ink.Mix(Ink.Night, Ink.Steel, on).WithAlpha(228), Radius);
            pen.Edge(box, Radius);
        }
        else if (on > 0) pen.Box(box, Ink.Steel.WithAlpha(Surfaces.Part(on)), Radius);
        // A card has 0.09 at rest and 0.16 when hovered. As it becomes chosen the steel replaces
        // the 0.09, and only the 0.07 for hovering is left.
        float light = (Ground == PressGround.Card ? 0.09f * (1 - on) : 0) + 0.07f * over;
        if (light > 0) pen.Box(box, Ink.Light.WithAlpha(Surfaces.Part(light)), Radius);
        pen.Chosen(box, on);
        pen.FocusRing(box, Radius, focus.Towards(Control.ShowsFocus, Motion.Hover));
    }
}

/// <summary>Repeats the check mark of a chosen button above a picture that covers it.</summary>
public sealed class CheckOnPicture : Graphic
{
    [Needed] public Control Control = null!;
    public float Rim;
    Glide chosen;

    /// <summary>
    /// A positive Rim draws the mark outside this graphic's own bounds, for a picture that is
    /// smaller than its button.
    /// </summary>
    protected override void Draw(Pen pen) => pen.Chosen(SKRect.Inflate(pen.Bounds, Rim, Rim), chosen.Towards(Control.IsChosen, Motion.Hover));
}

/// <summary>A background dark enough for text over any picture.</summary>
public sealed class VeilGround : Graphic
{
    public VeilGround() => CatchesTouches = true;

    protected override void Draw(Pen pen)
    {
        pen.Box(pen.Bounds, Ink.Night.WithAlpha(246), Surfaces.Panel);
        pen.Edge(pen.Bounds, Surfaces.Panel);
    }
}

/// <summary>A bar of icons and words in equal parts, with a mark over the open one.</summary>
public sealed class CategoryBarLook : Graphic
{
    public const float BarHeight = 58;

    [Needed] public Choice Choice = null!;
    /// <summary>
    /// One for each option, in the same order: Draw takes them by the option's index, and a shorter
    /// array would throw.
    /// </summary>
    public Icon[] Icons = [];
    Glide focus;

    public CategoryBarLook() => CatchesTouches = true;

    /// <summary>
    /// The width of one option between the two margins. The maximum avoids a division by zero when
    /// there are no options.
    /// </summary>
    float Step => (Area.Width - 2 * Surfaces.Margin) / MathF.Max(1, Choice.Options.Count);

    /// <summary>
    /// Part is a share of the whole width, so the left margin is taken off before dividing. Step is
    /// worked out at each call and follows a resized bar.
    /// </summary>
    protected override void Created() => Choice.OptionAt = part => (int)((part * Area.Width - Surfaces.Margin) / Step);

    protected override void Draw(Pen pen)
    {
        pen.Glass(pen.Bounds, 0, 0.78f, edge: false);
        pen.Box(new(0, 0, pen.Width, 1), Ink.Line);
        float middle = pen.Height / 2;
        // The pattern needs exactly two words, such as "LB RB". On touch the text is empty and
        // splits into one, so no keys are drawn.
        if (!Hint.Tabs.IsWritten && Focus.IsOnTop(Object) && Hint.Tabs.Text.Split(' ') is [var back, var on]) // one key at either end
        {
            pen.Key(back, 5, middle, Ink.Light.WithAlpha(140));
            pen.Key(on, pen.Width - 5 - Surfaces.KeyWidth(on), middle, Ink.Light.WithAlpha(140));
        }
        var style = Letters.BodyBold;
        // One name that is too wide makes the style smaller for all, since the loop never goes
        // back to the larger one. 44 is the 28 for the icon plus 16 to spare.
        foreach (string name in Choice.Options) style = Step < Pen.WidthOf(name, style) + 44 ? Letters.LabelBold : style;
        for (int i = 0; i < Choice.Options.Count; i++)
        {
            bool isOpen = i == Choice.Chosen;
            // The 28 before the label counts towards the width, so icon and label are centred
            // together.
            float centre = Surfaces.Margin + (i + 0.5f) * Step, left = centre - (Pen.WidthOf(Choice.Options[i], style) + 28) / 2;
            var ink = isOpen ? Ink.Text : Ink.Light.WithAlpha(150);
            pen.Icon(Icons[i], left + 10, middle, 20, ink);
            pen.Text(Choice.Options[i], left + 28, middle, style, ink);
            if (!isOpen) continue;
            pen.Box(SKRect.Create(centre - 22, -1, 44, 3), Ink.Light, 1);
            var place = SKRect.Create(centre - Step / 2 + 10, 10, Step - 20, pen.Height - 20);
            // Only the open option gets this far, so a single Glide is enough for the whole bar.
            pen.FocusRing(place, Surfaces.Segment, focus.Towards(Choice.ShowsFocus, Motion.Hover));
        }
    }
}
