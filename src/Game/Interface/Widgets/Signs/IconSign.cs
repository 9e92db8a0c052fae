/*
 * Draws an icon in the middle of its area; Size alone sets the icon and the natural measurements,
 * so a larger area only adds room around it.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>One icon.</summary>
public sealed class IconSign : Graphic, IContent
{
    public Icon Icon = Icons.Info;
    public float Size = 20;
    public bool HasShadow;

    public IconSign() => Color = Ink.Text;

    public float NaturalWidth => Size;
    public float HeightAt(float width) => Size;
    protected override void Draw(Pen pen) => pen.Icon(Icon, pen.Width / 2, pen.Height / 2, Size, Color, HasShadow);
}
