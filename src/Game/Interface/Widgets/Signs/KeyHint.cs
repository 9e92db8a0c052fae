using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Interface.Widgets.Signs;

/// <summary>What a key does: "ESC Back". Hidden on touch devices, under another screen, and while the key would write a letter.</summary>
public sealed class KeyHint : Graphic, IContent
{
    public Hint Hint;
    public string Does = "";

    public float NaturalWidth => Hint.Text.Length == 0 ? 0 : Surfaces.KeyWidth(Hint.Text) + 7 + Pen.WidthOf(Does, Letters.Label);
    public float HeightAt(float width) => 20;

    protected override void Draw(Pen pen)
    {
        if (Hint.Text.Length == 0 || Hint.IsWritten || !Focus.IsOnTop(Object)) return;
        float width = pen.Key(Hint.Text, 0, pen.Height / 2, Ink.Light.WithAlpha(215), shadow: true);
        pen.Text(Does, width + 7, pen.Height / 2, Letters.Label, Ink.Light.WithAlpha(215), shadow: true);
    }
}
