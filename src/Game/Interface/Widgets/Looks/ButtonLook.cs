/*
 * Draws a button from the state of its Control and tells the layout how much room it needs. Draw
 * turns hover, press and focus into gliding values, then paints the ground for the Kind, the focus
 * ring, the content and the badge, in that order, so that later parts lie on top. Measuring and
 * drawing share StyleAt and ContentWidth, so a change to the spacing in DrawContent has to be made
 * in ContentWidth too.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets.Looks;

public enum ButtonKind
{
    /// <summary>The main action, at most one on a screen.</summary>
    Main,
    Paper,
    Quiet,
    /// <summary>Like Quiet, but for the road or a map, where the label needs a background of its own.</summary>
    Veil,
    Danger,
    /// <summary>A line of a list: no background until it is touched, the label on the left.</summary>
    Line,
}

/// <summary>Draws a button's background, label, icon and key.</summary>
public sealed class ButtonLook : Graphic, IContent
{
    const float HighFrom = 52; // from this height on the letters are larger

    [Needed] public Control Control = null!;

    public ButtonKind Kind = ButtonKind.Quiet;

    /// <summary>With another label the button means something else. Another number in it changes nothing.</summary>
    public string Label
    {
        get;
        set
        {
            // Compares letters only, and before the field is overwritten: "Claim 3" to "Claim 5"
            // leaves the button as it is, "Claim" to "Open" renews it.
            if (value != field && Control is Button button && !field.Where(char.IsLetter).SequenceEqual(value.Where(char.IsLetter))) button.Renew();
            field = value;
        }
    } = "";

    public Icon? Icon;
    public bool IconBehind;
    public Hint Hint;
    public TextStyle? Style;

    /// <summary>The number of things that wait behind the button.</summary>
    public int Badge;

    Glide hover, press, focus;

    public ButtonLook() => CatchesTouches = true;

    /// <summary>
    /// Without a label the button is as wide as it is high. Otherwise 32 leaves 16 on either side
    /// of the content.
    /// </summary>
    public float NaturalWidth => Label.Length == 0 ? HeightAt(0) : ContentWidth(StyleAt(HeightAt(0))) + 32;
    public float HeightAt(float width) => Style is { Size: > 20 } ? 68 : 44;

    /// <summary>
    /// A style set from outside wins. Otherwise the height decides: Lead from 52, LabelBold below
    /// 32, BodyBold between them, as at the usual 44.
    /// </summary>
    TextStyle StyleAt(float height) => Style ?? (height >= HighFrom ? Letters.Lead : height < 32 ? Letters.LabelBold : Letters.BodyBold);

    float ContentWidth(TextStyle style, bool hasKey = true)
    {
        float width = Pen.WidthOf(Label, style);
        // 1.85 is the icon's 1.3 plus the gap of 0.55 that DrawContent puts beside it; without a
        // label there is no gap.
        if (Icon is not null) width += style.Size * (Label.Length == 0 ? 1.3f : 1.85f);
        if (hasKey && Hint.Text.Length > 0) width += Surfaces.KeyWidth(Hint.Text) + 10;
        return width;
    }

    protected override void Draw(Pen pen)
    {
        var state = Control.State;
        float over = hover.Towards(state is ControlState.Hovered or ControlState.Pressed, Motion.Hover);
        float down = press.Towards(state == ControlState.Pressed, state == ControlState.Pressed ? Motion.Press : Motion.Release);
        // The negative amounts shrink the box on each side while pressed: 200 by 44 loses 3 at the
        // left and right and 1.32 at the top and bottom.
        var box = SKRect.Inflate(pen.Bounds, -pen.Width * 0.015f * down, -pen.Height * 0.03f * down);
        float radius = MathF.Min(Surfaces.Button, pen.Height / 4);

        var ink = state == ControlState.Off ? Ink.Light.WithAlpha(80) : Kind switch
        {
            ButtonKind.Main or ButtonKind.Paper => Ink.Dark,
            ButtonKind.Danger => Ink.Falling,
            _ => Ink.Text,
        };
        // A control that is off gets the same faint ground whatever its Kind.
        if (state == ControlState.Off) pen.Box(box, Ink.Light.WithAlpha(12), radius);
        else DrawGround(pen, box, radius, over, down);
        pen.FocusRing(box, radius, focus.Towards(Control.ShowsFocus, Motion.Hover));
        DrawContent(pen, ink);
        if (Badge > 0) pen.Badge(pen.Width - 2, 2, Badge);
    }

    void DrawGround(Pen pen, SKRect box, float radius, float over, float down)
    {
        switch (Kind)
        {
            case ButtonKind.Main:
                // The press colour is mixed in last, so at full press it replaces the hover colour
                // instead of adding to it.
                var top = Ink.Mix(Ink.Mix(Ink.EmberLight, new(0xFFFFB27E), over), new(0xFFEE6A30), down);
                var low = Ink.Mix(Ink.Mix(Ink.Ember, new(0xFFFF8A54), over), new(0xFFE86026), down);
                pen.Box(box, top, low, radius);
                break;
            case ButtonKind.Paper:
                pen.Box(box, Ink.Mix(Ink.Mix(Ink.Light.WithAlpha(236), SKColors.White, over), new(0xFFCDD3E0), down), radius);
                break;
            case ButtonKind.Line:
                pen.Box(box, Ink.Light.WithAlpha((byte)(26 * over)), Surfaces.Segment);
                break;
            default:
                if (Kind == ButtonKind.Veil) pen.Box(box, Ink.Night.WithAlpha(228), radius);
                // Opacity is 26 at rest, 46 when hovered and 14 when fully pressed, because
                // Pressed counts as hovered too.
                pen.Box(box, Ink.Light.WithAlpha((byte)(26 + 20 * over - 32 * down)), radius);
                if (Kind == ButtonKind.Danger) pen.Outline(box, Ink.Falling.WithAlpha(120), radius, 1);
                break;
        }
    }

    void DrawContent(Pen pen, SKColor ink)
    {
        var style = StyleAt(pen.Height);
        float icon = Label.Length == 0 ? MathF.Min(pen.Height * 0.52f, style.Size * 1.6f) : style.Size * 1.3f;
        float gap = style.Size * 0.55f, middle = pen.Height / 2;
        // A line starts at a fixed 12; other kinds centre their content. Room for the key is kept
        // while the control is interactable, even when the key itself is not drawn below, so the
        // label does not shift when the key comes and goes.
        float x = Kind == ButtonKind.Line ? 12 : (pen.Width - (Label.Length == 0 ? icon : ContentWidth(style, hasKey: Control.IsInteractable))) / 2;
        if (Icon is not null && !IconBehind)
        {
            pen.Icon(Icon, x + icon / 2, middle, icon, ink);
            x += icon + gap;
        }
        x += pen.Text(Label, x, middle, style, ink);
        if (Icon is not null && IconBehind)
        {
            pen.Icon(Icon, x + gap + icon / 2, middle, icon, ink);
            x += gap + icon;
        }
        // The key shows only beside a label, and only if it would work now: not while the player
        // is typing and it is a letter, nor under another screen.
        if (Label.Length > 0 && Hint.Text is { Length: > 0 } key && !Hint.IsWritten && KeyPress.IsNamedOn(Object)) pen.Key(key, x + 10, middle, ink);
    }
}
