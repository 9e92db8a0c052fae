using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing;

/// <summary>A strip of triangles along points in the world, rebuilt for each camera that sees it.</summary>
sealed class Ribbon
{
    public readonly Mesh Mesh = new() { Name = "ribbon", IsRewritten = true };
    int count;

    /// <summary>Begins a strip with this number of points.</summary>
    public void Begin(int points)
    {
        count = 0;
        if (Mesh.Vertices.Length == points * 2) return;
        Mesh.Vertices = new Vertex[points * 2];
        Mesh.Indices = new uint[Math.Max(0, points - 1) * 6];
        for (uint i = 0; i + 1 < points; i++)
        {
            uint first = i * 2;
            ReadOnlySpan<uint> quad = [first, first + 2, first + 1, first + 1, first + 2, first + 3];
            quad.CopyTo(Mesh.Indices.AsSpan((int)i * 6));
        }
    }

    /// <summary>Adds a point, with the direction in which the strip runs there and the direction it faces.</summary>
    public void Add(Vector3 point, Vector3 along, Vector3 facing, float width, Vector4 color, float length)
    {
        var side = Maths.SafeNormalize(Vector3.Cross(facing, along), Vector3.UnitX) * (width / 2);
        uint tint = Vertex.Pack(color);
        Mesh.Vertices[count++] = new() { Position = point - side, Normal = facing, Uv = new(0, length), Tint = tint };
        Mesh.Vertices[count++] = new() { Position = point + side, Normal = facing, Uv = new(1, length), Tint = tint };
    }

    public void End()
    {
        Mesh.MeasureBounds();
        Mesh.Touch();
    }
}
