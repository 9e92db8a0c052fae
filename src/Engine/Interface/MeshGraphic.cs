using SkiaSharp;

namespace Kestrava.Engine.Interface;

/// <summary>Triangles with a colour at each corner, for graphs, grids and the like. They are built when the size changes.</summary>
public abstract class MeshGraphic : Graphic
{
    SKVertices? vertices;
    (float Width, float Height) builtFor;

    /// <summary>Adds triangles in units from the upper left corner.</summary>
    protected abstract void Build(Triangles into, float width, float height);

    protected override void Draw(Pen pen)
    {
        if (vertices is null || builtFor != (pen.Width, pen.Height))
        {
            builtFor = (pen.Width, pen.Height);
            var triangles = new Triangles();
            Build(triangles, pen.Width, pen.Height);
            vertices = triangles.ToVertices();
        }
        using var paint = new SKPaint { Color = pen.Faded(SKColors.White), IsAntialias = true };
        pen.Canvas.DrawVertices(vertices, SKBlendMode.Modulate, paint);
    }
}

/// <summary>Corners and colours of a custom shape.</summary>
public sealed class Triangles
{
    readonly List<SKPoint> corners = [];
    readonly List<SKColor> colors = [];

    public int Count => corners.Count / 3;

    public void Add(SKPoint a, SKPoint b, SKPoint c, SKColor color)
    {
        corners.AddRange([a, b, c]);
        colors.AddRange([color, color, color]);
    }

    public void AddQuad(SKPoint a, SKPoint b, SKPoint c, SKPoint d, SKColor color)
    {
        Add(a, b, c, color);
        Add(a, c, d, color);
    }

    /// <summary>A straight line; nothing when both ends are the same point.</summary>
    public void AddLine(SKPoint from, SKPoint to, float thickness, SKColor color)
    {
        var way = to - from;
        float length = way.Length;
        if (length < 1e-5f) return;
        var side = new SKPoint(-way.Y / length * thickness / 2, way.X / length * thickness / 2);
        AddQuad(from - side, from + side, to + side, to - side, color);
    }

    internal SKVertices ToVertices() => SKVertices.CreateCopy(SKVertexMode.Triangles, [.. corners], [.. colors]);
}
