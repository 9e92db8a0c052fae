using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Hud.Map;

/// <summary>The rim of the small map, with north and the distance to the destination.</summary>
public sealed class MapRing : Graphic
{
    /// <summary>The direction that is at the top of the map, in degrees.</summary>
    public float Up;

    public string Distance = "";

    protected override void Draw(Pen pen)
    {
        float middle = pen.Width / 2, radius = middle - 1;
        pen.Arc(middle, middle, radius, 0, 360, Ink.Night.WithAlpha(170), 5);
        pen.Arc(middle, middle, radius, 0, 360, Ink.Light.WithAlpha(200), 2);
        var (sin, cos) = MathF.SinCos(-Up * MathF.PI / 180);
        float x = middle + sin * radius, y = middle - cos * radius;
        pen.Disc(x, y, 10, Ink.Light);
        pen.Text("N", x, y, Letters.Micro, Ink.Dark, 0.5f);
        if (Distance.Length == 0) return;
        float width = Pen.WidthOf(Distance, Letters.LabelBold) + 16, height = 22, above = pen.Height - 30; // leaves room for the sign of north
        pen.Box(SKRect.Create(middle - width / 2, above - height / 2, width, height), Ink.Night.WithAlpha(190), height / 2); // hides the road behind the text
        pen.Text(Distance, middle, above, Letters.LabelBold, Ink.Light, 0.5f);
    }
}
