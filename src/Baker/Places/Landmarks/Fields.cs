using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Places.Landmarks;

/// <summary>What lies between the roads: dry-stone walls, rocks and bales; and the obelisk in the middle of the roundabout.</summary>
static class Fields
{
    const float End = 1.55f; // metres from the middle of a piece of wall, which meets the next after 1.5

    /// <summary>
    /// Three metres of dry-stone wall. Near by every stone is rounded, further away a block, and then the wall is one box.
    /// </summary>
    public static MeshBuilder DryWall(int level)
    {
        var mesh = new MeshBuilder();
        if (level == 2)
        {
            mesh.Box(-End, -0.3f, -0.26f, End, 0.95f, 0.26f, Surface.Stone, Tint.Grey(0.95f));
            return mesh;
        }
        mesh.Box(-1.5f, -0.3f, -0.2f, 1.5f, 0.85f, 0.2f, Surface.Stone, Tint.Grey(0.35f, 0.4f)); // the dark between the stones
        var dice = new Random(4);
        for (int row = 0; row < 5; row++)
            for (float x = -End; x < 1.5f;)
                x += AddStone(mesh, dice, x, row, isRound: level == 0);
        return mesh;
    }

    /// <summary>Returns how wide the stone is. The wall grows thinner upwards.</summary>
    static float AddStone(MeshBuilder mesh, Random dice, float x, int row, bool isRound)
    {
        float width = 0.22f + 0.26f * dice.NextSingle();
        if (x + width > End - 0.15f) width = End - x; // otherwise a sliver would be left
        Vector3 centre = new(x + width / 2, 0.05f + row * 0.2f, 0),
            half = new(width / 2 - 0.008f, row == 4 ? 0.085f : 0.10f, 0.25f + 0.04f * dice.NextSingle() - row * 0.012f);
        uint tint = Tint.Of(new Vector3(0.96f, 0.93f, 0.88f) * (0.72f + 0.36f * dice.NextSingle()));
        if (isRound) mesh.RoundBox(centre, half, 0.035f, Surface.Stone, null, 1, tint);
        else mesh.Box(centre - half, centre + half, Surface.Stone, tint);
        return width;
    }

    /// <summary>A ball of two metres that noise has dented, with a hint of edges between its faces.</summary>
    public static MeshBuilder Rock(int seed, int detail)
    {
        var round = new MeshBuilder();
        round.RoundBox(Vector3.Zero, new(1, 0.8f, 1), 0.7f, Surface.Stone, null, detail, Tint.Of(0.74f, 0.70f, 0.66f));
        round.Change(vertex =>
        {
            var p = vertex.Position;
            float dent = 0.78f + 0.5f * Ripple.At(p.X * 1.3f + seed * 9, p.Y * 1.3f + p.Z * 1.7f, 61);
            return vertex with { Position = p * dent, Uv = new(p.X + p.Z, p.Y) };
        });
        return Edged(round);
    }

    /// <summary>The same shape with normals between flat and round.</summary>
    static MeshBuilder Edged(MeshBuilder round)
    {
        const float roundness = 0.35f, nothing = 1e-9f; // triangles without an area have no normal
        var edged = new MeshBuilder();
        for (int i = 0; i < round.Indices.Count; i += 3)
        {
            Vertex a = Corner(i), b = Corner(i + 1), c = Corner(i + 2);
            var across = Vector3.Cross(b.Position - a.Position, c.Position - a.Position);
            if (across.LengthSquared() < nothing) continue;
            var normal = Vector3.Normalize(across);
            if (Vector3.Dot(normal, a.Position) < 0) normal = -normal;
            foreach (var corner in (ReadOnlySpan<Vertex>)[a, b, c])
                edged.Indices.Add(edged.Add(corner.Position, Vector3.Normalize(normal + corner.Normal * roundness), corner.Uv,
                    Surface.Stone,
                    corner.Tint));
        }
        return edged;

        Vertex Corner(int index) => round.Vertices[(int)round.Indices[index]];
    }

    public static MeshBuilder Bale()
    {
        var mesh = new MeshBuilder();
        mesh.Tube(new(-0.6f, 0.62f, 0), new(0.6f, 0.62f, 0), 0.64f, Surface.Cloth, 16, tint: Tint.Of(0.82f, 0.62f, 0.28f, 0.9f));
        return mesh;
    }

    /// <summary>A heap as it falls from a conveyor belt.</summary>
    public static MeshBuilder Heap(Surface surface)
    {
        const float FarFromLanes = 100; // metres across the shader's road: on gravel it would draw ruts
        var mesh = new MeshBuilder();
        mesh.Lathe([new(-1, 7.6f), new(0.3f, 6), new(2.2f, 3.3f), new(4, 0.7f), new(4.2f, 0)], 18, surface, MeshExtensions.Upright);
        mesh.Change(vertex => vertex with { Uv = new(FarFromLanes + vertex.Position.X, vertex.Position.Z) });
        return mesh;
    }

    public static MeshBuilder Obelisk()
    {
        uint stone = Tint.Of(1, 0.95f, 0.86f);
        var mesh = new MeshBuilder();
        mesh.Box(-3, -1, -3, 3, 0.5f, 3, Surface.Kerb, Tint.Grey(0.95f));
        mesh.Box(-1.8f, 0.5f, -1.8f, 1.8f, 2.4f, 1.8f, Surface.Stone, stone);
        mesh.Loft([Ring(1.1f, 2.4f), Ring(0.75f, 14), Ring(0.01f, 15.6f)], Surface.Kerb, stone);
        return mesh;

        static Vector3[] Ring(float half, float y) => [new(-half, y, half), new(half, y, half), new(half, y, -half), new(-half, y, -half)];
    }
}
