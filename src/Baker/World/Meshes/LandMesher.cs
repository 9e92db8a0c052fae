using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using Kestrava.Game.World.Scenery;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Meshes;

/// <summary>The ground of the island in three levels of detail.</summary>
public sealed class LandMesher
{
    const float NearCell = 4; // metres
    const float Sunk = -1.2f; // metres; lower ground is not visible through the water

    readonly Island island;
    readonly GroundCover cover;
    readonly List<(Vector2 Point, float Height, float Room)> tunnels = [];
    readonly Vector2[] mouths; // points of tunnels above which the land is open

    public LandMesher(Island island, GroundCover cover)
    {
        (this.island, this.cover) = (island, cover);
        foreach (var link in island.Roads.Links)
            for (int i = 0; i < link.Points.Length; i++)
                if (link.Spans[i] == Span.Tunnel) tunnels.Add((link.Points[i], link.Heights[i], link.Road.HalfWidth + 4.5f));
        mouths = [.. tunnels.Select(tunnel => tunnel.Point).Where(InTunnelMouth)];
    }

    public void Shape(Chunks chunks) => Parallel.ForEach(chunks.All, chunk =>
    {
        Lay(chunk, Detail.Near, NearCell, skirt: 2);
        chunk.FirstRoadIndex = chunk[Detail.Near].Indices.Count;
        Lay(chunk, Detail.Middle, cell: 8, skirt: 6);
        Lay(chunk, Detail.Far, cell: 16, skirt: 25);
    });

    /// <summary>
    /// Whether a cell belongs to the hole in the hill at a tunnel's mouth: those of which a corner would hang into the tube. The portal frames it.
    /// </summary>
    public bool InTunnelMouth(Vector2 p)
    {
        const float vault = 9; // metres above the road, with room for the skirts of the land
        Vector2 corner = V(MathF.Floor(p.X / NearCell), MathF.Floor(p.Y / NearCell)) * NearCell, middle = corner + V(NearCell / 2, NearCell / 2);
        foreach (var (point, height, room) in tunnels)
            if (Vector2.DistanceSquared(point, middle) < room * room && LowestOf(corner) < height + vault) return true;
        return false;
    }

    float LowestOf(Vector2 corner) => MathF.Min(MathF.Min(island.Land.At(corner), island.Land.At(corner + V(NearCell, 0))),
        MathF.Min(island.Land.At(corner + V(0, NearCell)), island.Land.At(corner + V(NearCell, NearCell))));

    /// <param name="skirt">metres that the rim hangs down, so that no gap shows towards a coarser neighbour</param>
    void Lay(Chunk chunk, Detail detail, float cell, float skirt)
    {
        var sheet = new Sheet(this, chunk, detail, cell);
        for (int i = 0; i < sheet.Count; i++)
            for (int j = 0; j < sheet.Count; j++) sheet.AddCell(i, j);
        if (detail == Detail.Near)
        {
            sheet.AddSolid(0, 0, sheet.Count);
            sheet.AddCaves();
        }
        for (int i = 0; i < sheet.Count; i++)
        {
            sheet.AddSkirt(i, 0, i + 1, 0, skirt);
            sheet.AddSkirt(i + 1, sheet.Count, i, sheet.Count, skirt);
            sheet.AddSkirt(0, i + 1, 0, i, skirt);
            sheet.AddSkirt(sheet.Count, i, sheet.Count, i + 1, skirt);
        }
    }

    /// <summary>The grid of one chunk. Between its points everything is interpolated, so that a cell can be divided without a gap to its neighbours.</summary>
    sealed class Sheet
    {
        readonly LandMesher land;
        readonly MeshBuilder mesh, solid;
        readonly Vector2 corner;
        readonly float cell;
        readonly bool isNear;
        readonly float[,] heights;
        readonly Vector3[,] normals;
        readonly uint?[,] grass;

        public readonly int Count;

        public Sheet(LandMesher land, Chunk chunk, Detail detail, float cell)
        {
            (this.land, this.cell, mesh, solid, corner, Count) = (land, cell, chunk[detail], chunk.Solid, chunk.Corner,
                (int)(Plan.ChunkSize / cell));
            (heights, normals, grass) = (new float[Count + 1, Count + 1], new Vector3[Count + 1, Count + 1],
                new uint?[Count + 1, Count + 1]);
            isNear = detail == Detail.Near;
            for (int i = 0; i <= Count; i++)
                for (int j = 0; j <= Count; j++)
                {
                    var p = P(i, j);
                    heights[i, j] = detail == Detail.Far ? land.island.Land.At(p) : land.cover.Level(p);
                    var slope = land.island.Land.Slope(p, land.island.Use.BuiltUp(p) > 0.25f ? 16 : cell);
                    normals[i, j] = Vector3.Normalize(new(-slope.X, 1, -slope.Y));
                }
        }

        Vector2 P(float i, float j) => corner + V(i, j) * cell;

        uint Add(float x, float z, Surface surface, Crop? crop, float down = 0)
        {
            int i = Math.Min((int)x, Count - 1), j = Math.Min((int)z, Count - 1);
            float u = x - i, v = z - j;
            float height = Mix(Mix(heights[i, j], heights[i + 1, j], u), Mix(heights[i, j + 1], heights[i + 1, j + 1], u), v);
            var normal = Vector3.Lerp(Vector3.Lerp(normals[i, j], normals[i + 1, j], u),
                Vector3.Lerp(normals[i, j + 1], normals[i + 1, j + 1], u), v);
            var p = P(x, z);
            var (tint, uv) = land.cover.Dress(surface, p, crop);
            return mesh.Add(new(p.X, height - down, p.Y), normal, uv, surface, tint);
        }

        uint Grass(int i, int j) => grass[i, j] ??= Add(i, j, Surface.Grass, null);

        public void AddCell(int i, int j)
        {
            float a = heights[i, j], b = heights[i, j + 1], c = heights[i + 1, j + 1], d = heights[i + 1, j];
            var middle = P(i + 0.5f, j + 0.5f);
            if (MathF.Max(MathF.Max(a, b), MathF.Max(c, d)) < Sunk || isNear && land.InTunnelMouth(middle)) return;
            bool level = MathF.Abs(a - c) < MathF.Abs(d - b);
            if (isNear && land.cover.IsNearBorder(middle))
            {
                AddBorder(i, j, level);
                return;
            }
            int parts = land.cover.IsMixed(P(i, j), cell) ? (int)(cell / 4) : 1;
            if (parts == 1 && land.cover.SurfaceAt(middle) == Surface.Grass)
            {
                AddQuad(Grass(i, j), Grass(i, j + 1), Grass(i + 1, j + 1), Grass(i + 1, j), level);
                return;
            }
            float size = 1f / parts;
            for (int u = 0; u < parts; u++)
                for (int v = 0; v < parts; v++)
                {
                    float x = i + u * size, z = j + v * size;
                    var p = P(x + size / 2, z + size / 2);
                    var (surface, crop) = (land.cover.SurfaceAt(p), land.cover.CropAt(p));
                    AddQuad(Add(x, z, surface, crop), Add(x, z + size, surface, crop), Add(x + size, z + size, surface, crop),
                        Add(x + size, z, surface, crop), level);
                }
        }

        /// <summary>Fields, squares and tracks end in a line that runs across the cell, not in steps.</summary>
        void AddBorder(int i, int j, bool level)
        {
            const int parts = 3;
            var corners = new Corner[parts + 1, parts + 1];
            for (int u = 0; u <= parts; u++)
                for (int v = 0; v <= parts; v++) corners[u, v] = At(V(i + u / (float)parts, j + v / (float)parts));
            for (int u = 0; u < parts; u++)
                for (int v = 0; v < parts; v++)
                {
                    Corner a = corners[u, v], b = corners[u, v + 1], c = corners[u + 1, v + 1], d = corners[u + 1, v];
                    AddParted(a, b, level ? c : d);
                    AddParted(level ? a : b, c, d);
                }
        }

        /// <summary>A point of the grid, and what covers the ground there.</summary>
        readonly record struct Corner(Vector2 Point, (Surface Surface, Crop? Crop) Cover);

        Corner At(Vector2 point) => new(point, land.cover.Exactly(P(point.X, point.Y)));

        void AddParted(Corner a, Corner b, Corner c)
        {
            if (b.Cover == c.Cover) (a, b, c) = (b, c, a);
            else if (a.Cover == c.Cover) (a, b, c) = (c, a, b);
            if (a.Cover != b.Cover || a.Cover == c.Cover) // three that differ, or none
            {
                Fill(a.Cover, a.Point, b.Point, c.Point);
                return;
            }
            Vector2 fromA = FindBorder(a, c), fromB = FindBorder(b, c);
            Fill(a.Cover, a.Point, b.Point, fromB);
            Fill(a.Cover, a.Point, fromB, fromA);
            Fill(c.Cover, fromA, fromB, c.Point);
        }

        void Fill((Surface Surface, Crop? Crop) cover, Vector2 a, Vector2 b, Vector2 c) => mesh.Triangle(
            Add(a.X, a.Y, cover.Surface, cover.Crop), Add(b.X, b.Y, cover.Surface, cover.Crop), Add(c.X, c.Y, cover.Surface, cover.Crop));

        /// <summary>Where the cover changes between two corners. Both neighbours must find the same point, otherwise a gap would show.</summary>
        Vector2 FindBorder(Corner from, Corner to)
        {
            const int steps = 4; // to 8 cm
            if ((from.Point.X, from.Point.Y).CompareTo((to.Point.X, to.Point.Y)) > 0) (from, to) = (to, from);
            for (int i = 0; i < steps; i++)
            {
                var middle = At((from.Point + to.Point) / 2);
                if (middle.Cover == from.Cover) from = middle;
                else to = middle;
            }
            return (from.Point + to.Point) / 2;
        }

        // The diagonal of a cell joins its two most level corners, otherwise steep slopes get a jagged edge.
        void AddQuad(uint a, uint b, uint c, uint d, bool level)
        {
            mesh.Triangle(a, b, level ? c : d);
            mesh.Triangle(level ? a : b, c, d);
        }

        /// <summary>
        /// The same ground for physics, with wide faces where it is nearly flat: that saves more than half of the triangles. The sea has a bed, otherwise
        /// cars that drive in would fall for ever.
        /// </summary>
        public void AddSolid(int i, int j, int size)
        {
            if (size > 1 && !IsFlat(i, j, size))
            {
                int half = size / 2;
                AddSolid(i, j, half);
                AddSolid(i, j + half, half);
                AddSolid(i + half, j, half);
                AddSolid(i + half, j + half, half);
                return;
            }
            float a = heights[i, j], b = heights[i, j + size], c = heights[i + size, j + size], d = heights[i + size, j];
            if (size == 1 && land.InTunnelMouth(P(i + 0.5f, j + 0.5f))) return;
            uint first = (uint)solid.Vertices.Count;
            foreach (var (x, z) in ((int, int)[])[(i, j), (i, j + size), (i + size, j + size), (i + size, j)])
                solid.Add(new(P(x, z).X, heights[x, z], P(x, z).Y), Vector3.UnitY, default, TouchedAt(i, j));
            bool level = size > 1 || MathF.Abs(a - c) < MathF.Abs(d - b);
            solid.Triangle(first, first + 1, first + (level ? 2u : 3));
            solid.Triangle(first + (level ? 0u : 1), first + 2, first + 3);
        }

        /// <summary>A floor below the holes at tunnel mouths and the hill round them, for cars that get behind a portal or into a gap beside it.</summary>
        public void AddCaves()
        {
            const float reach = 28, down = 0.6f; // metres from the mouth; below the road and the land
            var middle = P(Count / 2f, Count / 2f);
            var near = land.mouths.Where(mouth => Vector2.Distance(mouth, middle) < Plan.ChunkSize).ToArray();
            if (near.Length == 0) return;
            for (int i = 0; i < Count; i++)
                for (int j = 0; j < Count; j++)
                    if (near.Any(mouth => Vector2.Distance(mouth, P(i + 0.5f, j + 0.5f)) < reach))
                        solid.Quad(Floor(i, j), Floor(i, j + 1), Floor(i + 1, j + 1), Floor(i + 1, j), Surface.Grass);

            Vector3 Floor(int x, int z)
            {
                var p = P(x, z);
                float road = land.tunnels.MinBy(tunnel => Vector2.DistanceSquared(tunnel.Point, p)).Height;
                return new(p.X, MathF.Min(heights[x, z], road) - down, p.Y);
            }
        }

        Surface TouchedAt(int i, int j) => land.cover.SurfaceAt(P(i + 0.5f, j + 0.5f)) is var surface && surface == Surface.Field
            ? Surface.Grass : surface;

        bool IsSunk(int i, int j, int size)
        {
            for (int x = 0; x <= size; x++)
                for (int z = 0; z <= size; z++)
                    if (heights[i + x, j + z] > Sunk) return false;
            return true;
        }

        /// <summary>Whether two triangles can stand for a square of cells.</summary>
        bool IsFlat(int i, int j, int size)
        {
            float bump = IsSunk(i, j, size) ? 1.5f : 0.04f; // metres; smaller bumps are not noticeable
            float a = heights[i, j], b = heights[i, j + size], c = heights[i + size, j + size], d = heights[i + size, j];
            var surface = TouchedAt(i, j);
            for (int x = 0; x <= size; x++)
                for (int z = 0; z <= size; z++)
                {
                    float u = x / (float)size, v = z / (float)size;
                    float plane = v > u ? a + v * (b - a) + u * (c - b) : a + u * (d - a) + v * (c - d);
                    if (MathF.Abs(heights[i + x, j + z] - plane) > bump) return false;
                    if (x < size && z < size && (TouchedAt(i + x, j + z) != surface || land.InTunnelMouth(P(i + x + 0.5f, j + z + 0.5f))))
                        return false;
                }
            return true;
        }

        public void AddSkirt(int i, int j, int toI, int toJ, float down)
        {
            var middle = P(MathF.Min(MathF.Min(i, toI), Count - 1) + 0.5f, MathF.Min(MathF.Min(j, toJ), Count - 1) + 0.5f);
            if (MathF.Max(heights[i, j], heights[toI, toJ]) < Sunk || isNear && land.InTunnelMouth(middle)) return;
            uint a = Grass(i, j), b = Grass(toI, toJ), low = Add(i, j, Surface.Grass, null, down),
                next = Add(toI, toJ, Surface.Grass, null, down);
            mesh.Triangle(a, b, next);
            mesh.Triangle(a, next, low);
        }
    }
}
