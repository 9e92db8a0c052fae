using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using Kestrava.Game.World.Scenery;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Land;

/// <summary>What covers the ground: meadow, crops, slabs, concrete, gravel; and how high it lies between houses.</summary>
public sealed class GroundCover
{
    const float Cell = 4;           // metres; one number is kept for each square
    const float Headland = 4;       // metres of grass between a field and its hedge
    const int Paved = 10;
    const float QuarryFloor = 0.35f; // rise on a metre
    const float Embankment = 0.6f;   // metres above the docks from which grass grows on the slopes of a road that climbs to the bridge
    static readonly int columns = (int)(Plan.Width / Cell), rows = (int)(Plan.Depth / Cell);

    static readonly Crop[] crops =
    [
        new(new(0.40f, 0.30f, 0.115f), 0.62f, 1.1f, 0.95f),   // wheat
        new(new(0.082f, 0.118f, 0.034f), 0.24f, 1.6f, 0.62f), // beet
        new(new(0.17f, 0.115f, 0.072f), 0, 1.3f, 0.20f),      // ploughed
        new(new(0.42f, 0.35f, 0.045f), 0.66f, 1.2f, 0.92f),   // rape
        new(new(0.33f, 0.27f, 0.13f), 0.13f, 1.8f, 0.7f),     // stubble
        new(new(0.125f, 0.10f, 0.185f), 0.38f, 2.0f, 0.66f),  // lavender
        new(new(0.105f, 0.115f, 0.045f), 0, VineRows, 0.45f),
    ];
    const int Vines = 6, Pasture = 6; // numbers of crops; from pasture on, fields are meadows, or vineyards in the wine country
    internal const float VineRows = 3.1f; // metres
    static readonly Surface[] paved = [Surface.Pavement, Surface.Concrete, Surface.Gravel];

    readonly Island island;
    readonly Streets streets;
    readonly IReadOnlyList<Placing.Pose> ramps;
    readonly List<GardenPath> paths = [];
    readonly byte[] covers = new byte[columns * rows]; // 0 is meadow, then the crops, then paved surfaces

    /// <param name="ramps">jump ramps, around which the meadow is worn away</param>
    public GroundCover(Island island, Streets streets, IReadOnlyList<Placing.Pose>? ramps = null)
    {
        (this.island, this.streets, this.ramps) = (island, streets, ramps ?? []);
        Parallel.For(0, rows, row =>
        {
            for (int column = 0; column < columns; column++) covers[row * columns + column] = Find(V(column + 0.5f, row + 0.5f) * Cell);
        });
    }

    byte Find(Vector2 p)
    {
        var docks = Plan.LevelGround[1];
        if (Contains(docks.Corners, p) && island.Land.At(p) < docks.Height + Embankment || Contains(Plan.Apron, p)) return Paved + 1;
        foreach (var ramp in ramps)
        {
            var away = p - ramp.Position;
            float along = Vector2.Dot(away, Heading(ramp.Yaw));
            if (along is > -34 and < 46 && MathF.Abs(Cross(Heading(ramp.Yaw), away)) < 3.2f + 1.2f * Ripple(p)) return Paved + 2;
        }
        float town = island.Use.BuiltUp(p);
        if (Vector2.Distance(p, Plan.InTown(0, 0)) < 26) return 0; // the green middle of the roundabout
        if (town > 0.3f && Contains(Plan.Quarters[0].Corners, p) && !Plan.Parks.Any(park => Contains(park, p))) return Paved;
        if (town > 0.3f && IsBeforeShops(p)) return Paved;
        if (Vector2.Distance(p, Plan.Quarry) < Plan.QuarryRadius * 0.8f)
            return (byte)(island.Land.Slope(p).Length() < QuarryFloor ? Paved + 2 : 0); // lorries drive on the benches, between them the rock stands bare
        if (town >= 0.1f || island.Use.Field(p) is not var (kind, hedge) || hedge <= Headland || !island.Ground.IsFree(p)) return 0;
        int crop = (int)(kind * 7.99f);
        return (byte)(crop < Pasture ? 1 + crop : SignedDistance(Plan.WineCountry, p) > -200 ? 1 + Vines : 0);
    }

    /// <summary>The crops of all fields, for the code that plants them.</summary>
    public FieldMap Fields => new(Plan.Origin, Cell, columns, crops, [.. covers.Select(cover => cover < Paved ? cover : (byte)0)], [.. paths]);

    /// <summary>Adds a path from a door to the street, on which nothing grows.</summary>
    public void Clear(Vector2 door, Vector2 street) => paths.Add(new(door + Plan.Origin, street + Plan.Origin));

    public bool HasVines(Vector2 p) => At(p) == 1 + Vines;

    /// <summary>Whether a place lies between a street and its shops, where there is no lawn.</summary>
    bool IsBeforeShops(Vector2 p) => streets.At(p) is { Walk: > 0, Beyond: < 14 }
        && island.Ground.Buildings.Any(house => house.Kind is Quarter.Centre or Quarter.Resort
            && Vector2.DistanceSquared(house.Centre, p) < 3600 && SignedDistance(house.Corners, p) > -9);

    /// <summary>The exact cover of a point, also where the squares around it differ.</summary>
    public (Surface Surface, Crop? Crop) Exactly(Vector2 p)
    {
        byte found = Find(p);
        return found is > 0 and < Paved ? (Surface.Field, crops[found - 1]) : (SurfaceOf(found), null);
    }

    /// <summary>Varies the edges of worn tracks, which are never straight.</summary>
    static float Ripple(Vector2 p) => MathF.Sin(p.X * 0.31f) * MathF.Cos(p.Y * 0.37f);

    static Surface SurfaceOf(byte cover) => cover switch { 0 => Surface.Grass, < Paved => Surface.Field, _ => paved[cover - Paved] };

    /// <summary>Whether the border between two covers may run through a square or beside it.</summary>
    public bool IsNearBorder(Vector2 middle)
    {
        byte here = At(middle);
        for (int x = -1; x <= 1; x++)
            for (int z = -1; z <= 1; z++)
                if (At(middle + V(x, z) * Cell) != here) return true;
        return false;
    }

    byte At(Vector2 p) => covers[Math.Clamp((int)(p.Y / Cell), 0, rows - 1) * columns + Math.Clamp((int)(p.X / Cell), 0, columns - 1)];

    public Crop? CropAt(Vector2 p) => At(p) is > 0 and < Paved and var i ? crops[i - 1] : null;

    public Surface SurfaceAt(Vector2 p) => SurfaceOf(At(p));

    /// <summary>Whether more than one thing covers a square.</summary>
    public bool IsMixed(Vector2 corner, float size)
    {
        byte first = At(corner + V(Cell / 2, Cell / 2));
        for (float x = Cell / 2; x < size; x += Cell)
            for (float z = Cell / 2; z < size; z += Cell)
                if (At(corner + V(x, z)) != first) return true;
        return false;
    }

    /// <summary>The vertex data for the land's shader. The uv of a meadow holds its share of forest floor and its share of roadside gravel.</summary>
    public (uint Tint, Vector2 Uv) Dress(Surface surface, Vector2 p, Crop? crop) => surface switch
    {
        Surface.Grass => (Turf(p), V(SmoothStep(-0.03f, 0.10f, island.Use.Wood(p)), 0)),
        Surface.Field => (Tint.Of(crop!.Value.Colour, crop.Value.Cover),
            V(Vector2.Dot(p, FieldMap.AcrossRows) / crop.Value.Rows, Cross(FieldMap.AcrossRows, p))),
        Surface.Pavement => (Tint.Grey(0.82f), p),
        Surface.Concrete => (Tint.Of(0.75f, 0.35f, 0.8f), p), // masks of the road's shader: skid marks, dust and age
        _ => (Tint.Of(0, 0.35f, 0.8f), p),
    };

    /// <summary>The large-scale colour of the meadow, as its shader expects it: lush in hollows, dry on knolls.</summary>
    public static uint Turf(Vector2 p) => Tint.Of(MeadowColour.At(p + Plan.Origin) * 3);

    /// <summary>
    /// The height of the ground. The land lies 36 cm below every road, which between houses and behind pavements would leave a ditch that traps cars, so
    /// there the ground is raised to the street.
    /// </summary>
    public float Level(Vector2 p)
    {
        float land = island.Land.At(p);
        if (streets.At(p) is not { Span: Span.Ground } road || road.Walk == 0 && island.Use.BuiltUp(p) < 0.25f
            || MathF.Abs(road.Side) < road.Link.Road.HalfWidth + 1.5f) return land;
        float street = road.Height + (road.Walk > 0 ? Streets.Kerb - 0.03f : -0.03f);
        if (MathF.Abs(street - land) > 1.3f) return land;
        foreach (var lot in island.Ground.Lots) // a car park has its own height, and no ditch in front of it
            if (Vector2.DistanceSquared(lot.Centre, p) < 4000 && SignedDistance(lot.Corners, p) > -4) street = MathF.Min(street, lot.Height - 0.06f);
        foreach (var junction in island.Junctions)
            if (Vector2.DistanceSquared(junction.Node.Position, p) < 8000 && SignedDistance(junction.Outline, p) > -1.5f) return land;
        return Mix(land, street, SmoothStep(16, 6, road.Beyond));
    }
}
