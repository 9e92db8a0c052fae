/*
 * Builds box, ball and ground meshes by calculation, keeping nothing between calls. Each public
 * method fills one list of vertices and one of indices, three indices a triangle, and hands both
 * to Finish, which turns them into a mesh. Triangles run counterclockwise as seen from the side
 * their normals point to, so a changed index order would turn faces over.
 */
using System.Numerics;

namespace Kestrava.Engine.Drawing;

/// <summary>Plain meshes for things that need no modelling.</summary>
public static class Solids
{
    /// <summary>A box around the origin; UVs are in metres.</summary>
    public static Mesh Box(Vector3 size, Surface surface)
    {
        var vertices = new List<Vertex>();
        var indices = new List<uint>();
        foreach (var normal in (Vector3[])[Vector3.UnitX, -Vector3.UnitX, Vector3.UnitY, -Vector3.UnitY, Vector3.UnitZ, -Vector3.UnitZ])
        {
            // Cross needs an up that is not parallel to the normal, or right would be zero and the
            // face would collapse.
            var up = MathF.Abs(normal.Y) > 0.5f ? Vector3.UnitZ : Vector3.UnitY;
            var right = Vector3.Cross(normal, up);
            AddFace(vertices, indices, size, normal, right, up, surface);
        }
        return Finish("Box", vertices, indices);
    }

    static void AddFace(List<Vertex> vertices, List<uint> indices, Vector3 size, Vector3 normal, Vector3 right, Vector3 up, Surface surface)
    {
        uint first = (uint)vertices.Count;
        // Corners go up first, then right; as right is normal × up, this order makes both
        // triangles face outwards. With size (4, 2, 6), the +X face gets U from -3 to 3 and V from
        // -1 to 1.
        foreach (var (x, y) in ((float, float)[])[(-1, -1), (-1, 1), (1, 1), (1, -1)])
            vertices.Add(new()
            {
                Position = (normal + right * x + up * y) * size / 2, Normal = normal, Tint = uint.MaxValue, Surface = (int)surface,
                Uv = new(x * Vector3.Dot(Vector3.Abs(right), size) / 2, y * Vector3.Dot(Vector3.Abs(up), size) / 2),
            });
        indices.AddRange([first, first + 1, first + 2, first, first + 2, first + 3]);
    }

    /// <summary>A ball around the origin; UVs run once around it and from bottom to top.</summary>
    public static Mesh Ball(float radius, int rings, Surface surface)
    {
        var vertices = new List<Vertex>();
        var indices = new List<uint>();
        int around = rings * 2;
        // Both loops include their end: the last column repeats the first position with U = 1, so
        // the texture closes without a seam running backwards. 8 rings give 9 × 17 = 153 vertices.
        for (int ring = 0; ring <= rings; ring++)
            for (int i = 0; i <= around; i++)
            {
                var (low, wide) = MathF.SinCos((ring / (float)rings - 0.5f) * MathF.PI);
                var (x, z) = MathF.SinCos(i * MathF.Tau / around);
                var normal = new Vector3(x * wide, low, z * wide);
                vertices.Add(new()
                {
                    Position = normal * radius, Normal = normal, Uv = new(i / (float)around, ring / (float)rings), Tint = uint.MaxValue,
                    Surface = (int)surface,
                });
                if (ring == rings || i == around) continue;
                // A row holds around + 1 vertices, so this is the same column one ring up, which
                // is added later.
                uint here = (uint)vertices.Count - 1, above = here + (uint)around + 1;
                indices.AddRange([here, here + 1, above, here + 1, above + 1, above]);
            }
        return Finish("Ball", vertices, indices);
    }

    /// <summary>A square piece of ground; <paramref name="height"/> is called for every corner of its cells.</summary>
    public static Mesh Terrain(float side, int cells, Func<float, float, float> height, Surface surface)
    {
        float cell = side / cells;
        var vertices = new List<Vertex>();
        var indices = new List<uint>();
        for (int row = 0; row <= cells; row++)
            for (int column = 0; column <= cells; column++)
            {
                float x = column * cell - side / 2, z = row * cell - side / 2;
                // Height differences across one metre, whatever the cell size: ground rising 0.5
                // per metre along x gives (-0.5, 1, 0). Height is therefore also asked up to half
                // a metre outside the square.
                var slope = new Vector3(height(x - 0.5f, z) - height(x + 0.5f, z), 1, height(x, z - 0.5f) - height(x, z + 0.5f));
                vertices.Add(new()
                {
                    Position = new(x, height(x, z), z), Normal = Vector3.Normalize(slope),
                    Uv = surface == Surface.Grass ? default : new(x, z), Tint = uint.MaxValue, Surface = (int)surface,
                });
                if (row == cells || column == cells) continue;
                uint near = (uint)vertices.Count - 1, far = near + (uint)cells + 1;
                indices.AddRange([near, far, near + 1, near + 1, far, far + 1]);
            }
        return Finish("Terrain", vertices, indices);
    }

    static Mesh Finish(string name, List<Vertex> vertices, List<uint> indices)
    {
        // Callers must use the mesh that SplitBySurface returns.
        var mesh = new Mesh { Name = name, Vertices = [.. vertices], Indices = [.. indices] };
        mesh.MeasureBounds();
        return mesh.SplitBySurface();
    }
}
