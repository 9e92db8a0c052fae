using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Hud.Map;

/// <summary>Round the small map: a rim, and where north is.</summary>
public sealed class MapRing : Graphic
{
    /// <summary>Degrees; what lies in this direction is up.</summary>
    public float Up;

    protected override void Draw(Pen pen)
    {
        float middle = pen.Width / 2, radius = middle - 1;
        pen.Arc(middle, middle, radius, 0, 360, Ink.Night.WithAlpha(170), 5);
        pen.Arc(middle, middle, radius, 0, 360, Ink.Light.WithAlpha(200), 2);
        var (sin, cos) = MathF.SinCos(-Up * MathF.PI / 180);
        float x = middle + sin * radius, y = middle - cos * radius;
        pen.Disc(x, y, 10, Ink.Light);
        pen.Text("N", x, y, Letters.Micro, Ink.Dark, 0.5f);
    }
}
