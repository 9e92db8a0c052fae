/*
 * Builds the flat water surface at height 0 in two independent parts. Fill works on the chunks in
 * parallel and has Lay put a grid into three of a chunk's detail meshes, with coarser cells for
 * the farther ones. Lay asks DepthAt for the depth at each vertex and stores it in the tint.
 * OpenSea uses neither chunks nor land and returns one mesh for the area outside the map.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Meshes;

/// <summary>The sea, only where there is water. Its tint tells the shader how deep it is, 1 for 25 m.</summary>
public sealed class SeaMesher(HeightField land)
{
    const float Deepest = 25; // metres

    public void Fill(Chunks chunks) => Parallel.ForEach(chunks.All, chunk =>
    {
        Lay(chunk, Detail.Near, 8);
        Lay(chunk, Detail.Middle, 16);
        Lay(chunk, Detail.Far, 64);
    });

    void Lay(Chunk chunk, Detail detail, float cell)
    {
        int count = (int)(Plan.ChunkSize / cell);
        // Corner fills this on first use, so neighbouring cells share a vertex and a corner that
        // touches no wet cell adds none.
        uint?[,] corners = new uint?[count + 1, count + 1];
        Vector2 P(int i, int j) => chunk.Corner + V(i, j) * cell;
        uint Corner(int i, int j) =>
            corners[i, j] ??= chunk[detail].Add(new(P(i, j).X, 0, P(i, j).Y), Vector3.UnitY, default, Surface.Water,
            Tint.Of(DepthAt(P(i, j)) / Deepest, 0, 0));

        for (int i = 0; i < count; i++)
            for (int j = 0; j < count; j++)
            {
                float lowest = MathF.Min(MathF.Min(land.At(P(i, j)), land.At(P(i, j + 1))),
                    MathF.Min(land.At(P(i + 1, j + 1)), land.At(P(i + 1, j))));
                // One corner at 0.2 m or lower is enough to lay the whole cell, so the water
                // reaches under the shore instead of stopping short of it.
                if (lowest > 0.2f) continue;
                uint a = Corner(i, j), b = Corner(i, j + 1), c = Corner(i + 1, j + 1), d = Corner(i + 1, j);
                chunk[detail].Triangle(a, b, c);
                chunk[detail].Triangle(a, c, d);
            }
    }

    // Towards the rim of the map the sea grows deep, so that it joins the open sea without an edge.
    float DepthAt(Vector2 p)
    {
        float rim = MathF.Min(MathF.Min(p.X, Plan.Width - p.X), MathF.Min(p.Y, Plan.Depth - p.Y));
        // At the edge of the map rim is 0 and the depth is 25 m whatever the land does; from 200 m
        // inwards it is the land's own depth, so a bed at -10 m gives a tint of 0.4.
        return Mix(Deepest, -land.At(p), SmoothStep(0, 200, rim));
    }

    /// <summary>The open sea around the map, out to the horizon, relative to the map's south-west corner.</summary>
    public static MeshBuilder OpenSea()
    {
        const float far = 15_000;
        const int parts = 8;
        var mesh = new MeshBuilder();
        float[] x = [-far, 0, Plan.Width, Plan.Width + far], z = [-far, 0, Plan.Depth, Plan.Depth + far];
        for (int i = 0; i < 3; i++)
            for (int j = 0; j < 3; j++)
            {
                if (i == 1 && j == 1) continue;
                uint Corner(int a, int b) => mesh.Add(new(Mix(x[i], x[i + 1], a / (float)parts), 0, Mix(z[j], z[j + 1], b / (float)parts)),
                    Vector3.UnitY, default, Surface.Water);
                for (int a = 0; a < parts; a++)
                    for (int b = 0; b < parts; b++)
                    {
                        // Corner adds a new vertex at each call, so these four get consecutive
                        // indices; the triangles count on from the first and depend on this order.
                        uint first = Corner(a, b);
                        Corner(a, b + 1);
                        Corner(a + 1, b + 1);
                        Corner(a + 1, b);
                        mesh.Triangle(first, first + 1, first + 2);
                        mesh.Triangle(first, first + 2, first + 3);
                    }
            }
        return mesh;
    }
}
