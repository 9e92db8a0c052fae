/*
 * Tells for a point on the map how built-up it is, whether a wood grows there and which crop field
 * it lies in. The constructor spreads each building's influence over two coarse grids, industry
 * apart from the rest, which are only read afterwards. Woods thin out by those grids; fields
 * ignore them and follow the land height, the farmland outlines and seeded noise.
 */
using System.Numerics;
using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Land;

/// <summary>Land use: what grows where. Used for the map, the ground textures and the scattered trees.</summary>
public sealed class LandUse
{
    readonly HeightField land;
    readonly HeightField houses = new(12);  // share of the ground around that is built on
    readonly HeightField works = new(12);

    public LandUse(HeightField land, IEnumerable<Building> buildings)
    {
        this.land = land;
        foreach (var building in buildings)
        {
            var field = building.Kind == Quarter.Industry ? works : houses;
            float reach = building.Kind switch { Quarter.Centre => 75f, Quarter.Industry => 85f, _ => 48f };
            Vector2 low = (building.Centre - new Vector2(reach)) / field.Cell, high = (building.Centre + new Vector2(reach)) / field.Cell;
            for (int row = Math.Max(0, (int)low.Y); row <= Math.Min(field.Rows - 1, high.Y); row++)
                for (int column = Math.Max(0, (int)low.X); column <= Math.Min(field.Columns - 1, high.X); column++)
                    field[column, row] = Math.Max(field[column, row],
                        1 - Vector2.Distance(field.Position(column, row), building.Centre) / reach);
        }
    }

    /// <summary>Above 0 near buildings, 1 among them.</summary>
    public float BuiltUp(Vector2 p) => Math.Max(houses.At(p), works.At(p));

    /// <summary>
    /// Strictly greater, so open land, where both are 0, is not industry.
    /// </summary>
    public bool IsIndustry(Vector2 p) => works.At(p) > houses.At(p);

    static readonly Noise Growth = new(Plan.Seed + 3);
    static readonly Vector2 FieldTurn = Heading(70);

    /// <summary>Above 0 inside a wood; 0 is its edge.</summary>
    public float Wood(Vector2 p)
    {
        float height = land.At(p);
        if (height < 3.5f) return -1;
        float steep = land.Slope(p, 12).Length();
        float density = Growth.Fractal(p, 520, 4) * 1.5f - 0.13f + SmoothStep(0.1f, 0.45f, steep) * 0.5f
            - SmoothStep(250, 340, height) * 1.2f - SmoothStep(0.85f, 1.3f, steep) * 0.8f;
        foreach (var field in Plan.Fields) density -= SmoothStep(-60, 40, SignedDistance(field, p)) * 0.45f;
        density -= SmoothStep(0.02f, 0.5f, BuiltUp(p)) * 2;
        foreach (var (corners, _) in Plan.LevelGround) density -= SmoothStep(-60, 0, SignedDistance(corners, p)) * 2;
        // open slope
        density -= SmoothStep(Plan.HardRock.Radius, Plan.HardRock.Radius * 0.5f, Vector2.Distance(p, V(Plan.HardRock.X, Plan.HardRock.Z)))
            * 0.75f;
        // The edges run backwards: the full 2 is taken from 10 m inside the quarry's rim, nothing
        // from 30 m outside it.
        return density - SmoothStep(30, -10, Vector2.Distance(p, Plan.Quarry) - Plan.QuarryRadius) * 2;
    }

    /// <summary>The crop (0 to 1) and the distance to the hedge; null outside farmland.</summary>
    public (float Crop, float Hedge)? Field(Vector2 p)
    {
        // The margin exceeds the 134 m or so from the largest field's corner to its middle, so the
        // exact test below still sees border fields.
        if (land.At(p) < 4 || !Plan.Fields.Any(f => SignedDistance(f, p) > -200)) return null;
        var q = V(Vector2.Dot(p, FieldTurn), Vector2.Dot(p, Right(FieldTurn))) + V(Growth.At(p, 700), Growth.At(p + V(99, 0), 700)) * 60;
        const float depth = 118;
        // Floor, not a cast, because q can be negative: -10 / 118 must give row -1, or row 0 would
        // be twice as deep.
        int row = (int)MathF.Floor(q.Y / depth);
        float length = 130 + 110 * Growth.Cell(row, 1);
        float x = q.X + Growth.Cell(row, 2) * 300;
        int column = (int)MathF.Floor(x / length);
        // A field lies in farmland as a whole or not at all.
        var toMiddle = V((column + 0.5f) * length - x, (row + 0.5f) * depth - q.Y);
        var middle = p + FieldTurn * toMiddle.X + Right(FieldTurn) * toMiddle.Y;
        if (!Plan.Fields.Any(f => Contains(f, middle))) return null;
        float hedge = Math.Min(Math.Min(q.Y - row * depth, (row + 1) * depth - q.Y),
            Math.Min(x - column * length, (column + 1) * length - x));
        return (Growth.Cell(row * 31 + 7, column), hedge);
    }
}
