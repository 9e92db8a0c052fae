using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using SkiaSharp;

namespace Kestrava.Game.Interface.Widgets;

/// <summary>Darkens the world softly towards an edge with text.</summary>
public sealed class Shade : Graphic
{
    /// <summary>The edge where it is darkest, see <see cref="At"/>.</summary>
    public Vector2 From = At.Top;
    public float Strength = 0.48f;

    protected override void Draw(Pen pen)
    {
        var end = At.Middle * 2 - From;
        pen.Box(pen.Bounds, Ink.Night.WithAlpha(Surfaces.Part(Strength)), Ink.Night.WithAlpha(0), Point(From), Point(end));

        SKPoint Point(Vector2 part) => new(part.X * pen.Width, (1 - part.Y) * pen.Height);
    }
}
