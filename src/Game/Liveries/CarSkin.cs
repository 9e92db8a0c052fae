using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Liveries;

/// <summary>
/// The painted surface of a car with its current parts, or its windows. Maps a ray to a position in the livery, and a position in the livery to a point on
/// the car. Points are in the car's local space.
/// </summary>
public sealed class CarSkin
{
    const int Cells = 64; // grid cells along each side of the livery, for finding triangles quickly
    const int Stretch = 32 * 3; // vertices per group of consecutive triangles, which mostly lie close together
    const float SameHeight = 0.35f; // metres; skin further away belongs to another part of the car

    readonly List<Vector3> points = [], normals = [];
    readonly List<Box> stretches = []; // bounds of each group; a ray that misses them skips its triangles
    readonly List<Vector2> places = []; // metres from the middle of the livery
    readonly List<int>[] grid = new List<int>[Cells * Cells]; // triangles by the cells that they touch
    readonly bool hasSheets; // false for windows, which are not divided into sheets
    readonly int spoiler; // the first vertex of the car's own spoiler

    public CarSkin(CarModel car, CarValuesManager values, string material)
    {
        hasSheets = material == CarMaterial.Paint;
        Add(car.Parts, material);
        var shown = values.FindShownParts();
        Add([Kit(PartName.FrontBumper, shown.frontBumperId), Kit(PartName.RearBumper, shown.rearBumperId), Kit(PartName.SideSkirts, shown.sideSkirtId),
            Kit(PartName.Fenders, shown.fenderId)], material);
        spoiler = points.Count;
        if (shown.spoilerId == -1) Add([Kit(PartName.Spoiler, 0)], material);
        for (int i = 0; i < points.Count; i += 3) Sort(i);
        foreach (var stretch in points.Chunk(Stretch)) stretches.Add(new(stretch.Aggregate(Vector3.Min), stretch.Aggregate(Vector3.Max)));

        CarPart Kit(string slot, int variant) => CarContent.Kit(car.Id, slot, Math.Max(variant, 0));
    }

    void Add(IEnumerable<CarPart> parts, string material)
    {
        foreach (var part in parts)
        {
            var mesh = part.Levels[0];
            foreach (var piece in mesh.SubMeshes)
                for (int i = piece.FirstIndex; piece.Name == material && i < piece.End; i++)
                {
                    ref readonly var vertex = ref mesh.Vertices[mesh.Indices[i]];
                    points.Add(vertex.Position);
                    normals.Add(vertex.Normal);
                    places.Add(vertex.Uv * PaintSheets.Side - new Vector2(VinylPainter.HalfSide));
                }
        }
    }

    static PaintSheet SheetOf(Vector2 place) => PaintSheets.At(place + new Vector2(VinylPainter.HalfSide));
    static int CellOf(float place) => Math.Clamp((int)((place / PaintSheets.Side + 0.5f) * Cells), 0, Cells - 1);

    void Sort(int triangle)
    {
        Vector2 a = places[triangle], b = places[triangle + 1], c = places[triangle + 2];
        Vector2 low = Vector2.Min(a, Vector2.Min(b, c)), high = Vector2.Max(a, Vector2.Max(b, c));
        for (int y = CellOf(low.Y); y <= CellOf(high.Y); y++)
            for (int x = CellOf(low.X); x <= CellOf(high.X); x++) (grid[y * Cells + x] ??= []).Add(triangle);
    }

    /// <summary>Finds the nearest surface that faces the ray.</summary>
    /// <param name="direction">of length 1</param>
    public bool TryHit(Vector3 origin, Vector3 direction, out Vector2 place, out Vector3 point, out Vector3 normal)
    {
        float nearest = float.MaxValue;
        (place, point, normal) = (default, default, default);
        for (int i = 0; i < points.Count; i += 3)
        {
            if (i % Stretch == 0 && Vector3.Cross(stretches[i / Stretch].Center - origin, direction).Length() > stretches[i / Stretch].Radius)
            {
                i += Stretch - 3;
                continue;
            }
            Vector3 ab = points[i + 1] - points[i], ac = points[i + 2] - points[i], side = Vector3.Cross(direction, ac);
            float area = Vector3.Dot(ab, side);
            if (MathF.Abs(area) < 1e-9f) continue;
            var from = origin - points[i];
            float toB = Vector3.Dot(from, side) / area;
            if (toB is < 0 or > 1) continue;
            var across = Vector3.Cross(from, ab);
            float toC = Vector3.Dot(direction, across) / area, away = Vector3.Dot(ac, across) / area;
            if (toC < 0 || toB + toC > 1 || away <= 0 || away >= nearest) continue;
            var facing = normals[i] + (normals[i + 1] - normals[i]) * toB + (normals[i + 2] - normals[i]) * toC;
            if (Vector3.Dot(facing, direction) > 0) continue;
            (nearest, point, normal) = (away, origin + direction * away, Maths.SafeNormalize(facing, -direction));
            place = places[i] + (places[i + 1] - places[i]) * toB + (places[i + 2] - places[i]) * toC;
        }
        return nearest < float.MaxValue;
    }

    /// <summary>
    /// Finds the point on the car for a position in the livery. A spoiler shares its positions with the body below: then the point is on the spoiler, or as
    /// close as possible to the height of another point of the same decal.
    /// </summary>
    public bool TryFind(Vector2 place, out Vector3 point, float? height = null)
    {
        bool isOnBody = TryFindOnBody(place, out point);
        if (!Covers(place, spoiler, out var above)
            || isOnBody && height is { } level && MathF.Abs(point.Y - level) < MathF.Abs(above.Y - level)) return isOnBody;
        point = above;
        return true;
    }

    /// <summary>In a gap of the body, the nearest surface is extended.</summary>
    bool TryFindOnBody(Vector2 place, out Vector3 point)
    {
        float nearest = float.MaxValue;
        point = default;
        var sheet = SheetOf(place);
        int cellX = CellOf(place.X), cellY = CellOf(place.Y);
        for (int around = 0; around <= 3 && nearest > 0; around++)
            for (int y = Math.Max(0, cellY - around); y <= Math.Min(Cells - 1, cellY + around); y++)
                for (int x = Math.Max(0, cellX - around); x <= Math.Min(Cells - 1, cellX + around); x++)
                    if (Math.Max(Math.Abs(x - cellX), Math.Abs(y - cellY)) == around && grid[y * Cells + x] is { } triangles)
                        foreach (int triangle in triangles)
                            // the neighbouring sheet is another side of the car
                            if (triangle < spoiler && (!hasSheets || SheetOf((places[triangle] + places[triangle + 1] + places[triangle + 2]) / 3) == sheet))
                                Compare(triangle, place, ref nearest, ref point);
        return nearest < SameHeight;
    }

    /// <summary>Whether a position is on the surface, not on a window, a wheel or a gap.</summary>
    public bool Covers(Vector2 place) => Covers(place, 0, out _);

    bool Covers(Vector2 place, int first, out Vector3 point)
    {
        float nearest = float.MaxValue;
        point = default;
        foreach (int triangle in grid[CellOf(place.Y) * Cells + CellOf(place.X)] ?? [])
            if (triangle >= first) Compare(triangle, place, ref nearest, ref point);
        return nearest == 0;
    }

    void Compare(int i, Vector2 place, ref float nearest, ref Vector3 point)
    {
        Vector2 ab = places[i + 1] - places[i], ac = places[i + 2] - places[i], ap = place - places[i];
        float area = ab.X * ac.Y - ab.Y * ac.X;
        if (MathF.Abs(area) < 1e-9f) return;
        float toB = (ap.X * ac.Y - ap.Y * ac.X) / area, toC = (ab.X * ap.Y - ab.Y * ap.X) / area;
        Vector3 toward = points[i + 1] - points[i], across = points[i + 2] - points[i];
        // measured on the car, because a folded edge has almost no width in the livery and would be extended far above or below the body
        float outside = MathF.Max(0, -MathF.Min(MathF.Min(toB, toC), 1 - toB - toC)), away = outside * MathF.Max(toward.Length(), across.Length());
        if (away >= nearest) return;
        (nearest, point) = (away, points[i] + toward * toB + across * toC);
    }
}
