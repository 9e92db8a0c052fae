/*
 * Lays a translucent dark box over its whole area, with the icon and reason centred on it as one
 * group.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>Covers something that is not available yet, and shows the reason.</summary>
public sealed class LockCover : Graphic
{
    public string Reason = "";
    public Icon Icon = Icons.Lock;
    public float Radius = Surfaces.Card;

    protected override void Draw(Pen pen)
    {
        pen.Box(pen.Bounds, Ink.Dark.WithAlpha(178), Radius);
        // The 20 units hold the icon: with width 200 and a reason 100 wide, left is 40 and the
        // text starts at 60.
        float left = (pen.Width - Pen.WidthOf(Reason, Letters.LabelBold) - 20) / 2, middle = pen.Height / 2;
        pen.Icon(Icon, left + 7, middle, 15, Ink.Text);
        pen.Text(Reason, left + 20, middle, Letters.LabelBold, Ink.Text);
    }
}
