/*
 * Draws evenly spaced lines over the whole area. Both edges get a line, so 10 columns take 11
 * vertical lines.
 */
using Kestrava.Engine.Interface;
using SkiaSharp;

namespace Kestrava.Game.Spare;

/// <summary>A grid of lines behind a graph.</summary>
public sealed class GridView : MeshGraphic
{
    public int gridX = 10, gridY = 8;
    public float gridLineThickness = 1;
    public SKColor gridColor = new(255, 204, 102, 128);

    protected override void Build(Triangles into, float width, float height)
    {
        for (int i = 0; i <= gridY; i++) into.AddLine(new(0, height * i / gridY), new(width, height * i / gridY), gridLineThickness, gridColor);
        for (int i = 0; i <= gridX; i++) into.AddLine(new(width * i / gridX, 0), new(width * i / gridX, height), gridLineThickness, gridColor);
    }
}
