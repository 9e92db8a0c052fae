using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Menus.Loading;

/// <summary>A loading bar like a road: its centre line fills, with the player's arrow at the end.</summary>
public sealed class RoadBar : Graphic
{
    const float Arrow = 26;

    /// <summary>0 to 1.</summary>
    public float Part;

    protected override void Draw(Pen pen)
    {
        float middle = pen.Height / 2;
        pen.Lane(0, middle, pen.Width, Part, Ink.Light, 6, 34, 14, Ink.Light.WithAlpha(52));
        pen.Canvas.Save();
        pen.Canvas.Translate(MathF.Min(pen.Width * Part + 14, pen.Width), middle);
        pen.Canvas.RotateDegrees(90);
        pen.Icon(Icons.You, 0, 0, Arrow, Ink.Ember);
        pen.Canvas.Restore();
    }
}
