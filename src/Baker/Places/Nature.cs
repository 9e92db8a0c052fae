/*
 * Decides where trees, hedges, field walls, vines, bushes and rocks stand, and hands them to the
 * stock by name with place, heading and scale. Plant runs the four passes in turn. Woods, borders
 * and scrub go through Everywhere, which puts a question to the grid's cells on several threads
 * and returns the answers in a fixed order; vineyards walk their own rows. The choices rest on
 * land use, height, slope, roads, ripples and hashes rather than a random generator. Trees of the
 * woods also get simple shapes in the chunks' coarser meshes.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using Kestrava.Game.World.Scenery;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places;

/// <summary>Plants woods, hedges and scrub, and places rocks, as the plan's land use says.</summary>
public sealed class Nature(Island island, Streets streets, GroundCover cover, Chunks chunks, Stock stock)
{
    const float TreeGrid = 7.5f, HedgeGrid = 2.9f, ScrubGrid = 6; // metres between things of a kind

    // Race tracks and the cape keep a free view.
    readonly Vector2[] circuit =
        [.. island.Roads.Links.Where(link => link.Road.Class == RoadClass.Circuit).SelectMany(link => link.Points)];

    public void Plant()
    {
        PlantWoods();
        PlantHedges();
        PlantVineyards();
        ScatterScrub();
    }

    /// <summary>
    /// Gives 0 to 1, both included, and the same value for the same input. The number in what
    /// separates the draws of one cell: 1 and 2 place a thing, 3 to 5 serve trees. Reusing a number
    /// would tie two properties together. From x = 30 on the first product overflows int, so the
    /// arithmetic must stay unchecked.
    /// </summary>
    static float Chance(int x, int z, int what)
    {
        uint hash = (uint)(x * 73856093 ^ z * 19349663 ^ what * 83492791);
        hash = (hash ^ hash >> 13) * 1274126177;
        return (hash >> 8 & 0xffff) / 65535f;
    }

    // Evaluates all cells of a grid in parallel and returns the results in order, so that the island is always the same.
    static IEnumerable<T> Everywhere<T>(float cell, Func<int, int, Vector2, T?> ask) where T : struct
    {
        int columns = (int)(Plan.Width / cell), rows = (int)(Plan.Depth / cell);
        // A row's list is filled by one thread, so it needs no lock. The ask function does run on
        // several threads at once and must not change shared state.
        var found = new List<T>[rows];
        Parallel.For(0, rows, z =>
        {
            found[z] = [];
            for (int x = 0; x < columns; x++)
            {
                // The point keeps to the middle eight tenths of its cell, so things in
                // neighbouring cells stay at least 0.2 cells apart: 1.5 m for trees.
                var somewhere = V(x + 0.1f + 0.8f * Chance(x, z, 1), z + 0.1f + 0.8f * Chance(x, z, 2)) * cell;
                if (ask(x, z, somewhere) is { } answer) found[z].Add(answer);
            }
        });
        return found.SelectMany(row => row);
    }

    // Nothing grows on roads, nor in the hole that the land leaves behind a tunnel's mouth.
    bool IsClear(Vector2 p, float room)
    {
        if (!island.Ground.IsFree(p)) return false;
        if (streets.At(p) is not { } road) return true;
        // Over a tunnel the caller's room does not count: a point is clear beyond 7 m, or where
        // the land lies more than 9 m above the road, so the hill over the tube can still be
        // planted.
        return road.Span == Span.Tunnel ? road.Beyond > 7 || island.Land.At(p) > road.Height + 9 : road.Beyond > room;
    }

    /// <summary>
    /// Woods alone ask this. The box round the circuit is a quick test before the search through
    /// its points, so it must be moved along with the circuit.
    /// </summary>
    bool IsInView(Vector2 p) => Vector2.Distance(p, V(4890, 960)) < 230
        || p.X > 3600 && p.Y is > 2250 and < 2800 && circuit.Any(point => Vector2.DistanceSquared(point, p) < 50 * 50);

    // ---- woods

    const float RootReach = 0.6f; // m

    void PlantWoods()
    {
        int number = 0;
        // Inside a wood the chance of a tree is 0.55 + 2 * wood, for example 0.75 where wood is
        // 0.1, provided that crop, road, slope and view allow one.
        foreach (var (p, size, kind) in Everywhere<(Vector2, float, float)>(TreeGrid, (x, z, p) => IsWood(x, z, p)
            ? (p, 0.75f + 0.6f * Chance(x, z, 4), Chance(x, z, 5)) : null))
        {
            float height = cover.Level(p);
            // Firs take over with height, and the ripple blurs the line. At height 105 with a
            // ripple of 0.5 the value is 115, midway between 40 and 190, so trees with a kind
            // below 0.5 become firs.
            bool isFir = SmoothStep(40, 190, height + 60 * Ripple.At(p.X / 90, p.Y / 90, 51) - 20) > kind;
            float sunk = 0.1f + RootReach * size * island.Land.Slope(p).Length(); // otherwise the roots on the downhill side would hang in the air
            stock.Stand($"{(isFir ? "fir" : "oak")} {1 + (int)(kind * 97) % 3}", p, height - sunk, Heading(kind * 360), null,
                new(size * 1.08f, size * 1.15f, size * 1.08f));
            AddDistantTree(p, height, size, kind, isFir, number++);
        }
    }

    /// <summary>Whether a tree stands in this cell. Beyond the edge of a wood there are loose groups of trees in the meadow.</summary>
    bool IsWood(int x, int z, Vector2 p) => island.Use.Wood(p) is > -0.5f and var wood
        && Chance(x, z, 3) < (wood > 0 ? 0.55f + wood * 2
            : island.Use.BuiltUp(p) > 0.02f ? 0
            : 0.16f * SmoothStep(0.52f, 0.72f, Ripple.At(p.X / 55, p.Y / 55, 54)))
        && cover.CropAt(p) is null && IsClear(p, 4.5f)
        && island.Land.Slope(p).Length() < 1.1f && !IsInView(p);

    // Beyond the near chunks a tree is a dark shape in the mesh of its chunk; at the horizon every second one is left, a little larger.
    void AddDistantTree(Vector2 p, float height, float size, float kind, bool isFir, int number)
    {
        var green = Vector3.Lerp(new(0.040f, 0.066f, 0.020f), new(0.064f, 0.088f, 0.028f), kind) * (isFir ? 0.72f : 1) * Greens.At(p);
        AddShape(chunks.At(p)[Detail.Middle], sides: 5, wide: 1);
        if (number % 2 == 0) AddShape(chunks.At(p)[Detail.Far], sides: 4, wide: 1.35f);

        void AddShape(MeshBuilder mesh, uint sides, float wide)
        {
            uint low = Tint.Of(green * 0.55f, 0.6f), middle = Tint.Of(green * 0.8f, 0.8f), high = Tint.Of(green);
            float radius = size * (isFir ? 2.5f : 3.5f) * wide, belly = isFir ? 0 : size * 3.2f, top = size * (isFir ? 11 : 7.4f);
            var foot = new Vector3(p.X, height + (isFir ? 0.5f : 1.2f), p.Y);
            // A fir is one ring and a tip; an oak has two rings whose corners alternate, upper
            // then lower. With 5 sides an oak's tip is first + 10, which holds because the tip is
            // added last.
            uint first = (uint)mesh.Vertices.Count, rings = isFir ? 1u : 2, tip = first + sides * rings;
            for (int i = 0; i < sides; i++)
            {
                var (sin, cos) = MathF.SinCos(kind * 9 + i * MathF.Tau / sides);
                var outwards = new Vector3(cos, 0, sin) * (0.8f + 0.4f * Chance(number, i, 7));
                mesh.Add(foot + outwards * radius + Vector3.UnitY * belly, Vector3.Normalize(outwards + Vector3.UnitY * 0.5f), default,
                    Surface.Blade, isFir ? low : middle);
                if (!isFir) mesh.Add(foot + outwards * radius * 0.32f - Vector3.UnitY * 1.6f, Vector3.Normalize(outwards - Vector3.UnitY * 0.3f), default,
                    Surface.Blade, low);
            }
            mesh.Add(foot + Vector3.UnitY * top, Vector3.UnitY, default, Surface.Blade, high);
            for (uint i = 0; i < sides; i++)
            {
                // The remainder closes the ring: for the last of 5 sides, b is first again.
                uint a = first + i * rings, b = first + (i + 1) % sides * rings;
                mesh.Triangle(b, a, tip);
                if (isFir) continue;
                mesh.Triangle(a, b, b + 1);
                mesh.Triangle(a, b + 1, a + 1);
            }
        }
    }

    // ---- borders of fields

    void PlantHedges()
    {
        foreach (var (p, along, kind) in Everywhere<(Vector2, Vector2, float)>(HedgeGrid,
            (x, z, _) => FindBorder(V(x + 0.5f, z + 0.5f) * HedgeGrid)))
        {
            if (kind > 0.62f) continue; // a border without hedge or wall
            bool isWall = kind < 0.33f;
            float height = cover.Level(p);
            stock.Stand(isWall ? "wall" : "hedge", p, height, Right(along));
            // About one hedge piece in 17 gets an oak beside it. These oaks have no distant shape,
            // unlike those of the woods.
            if (!isWall && Chance((int)p.X, (int)p.Y, 8) < 0.06f)
                stock.Stand($"oak {1 + (int)p.X % 3}", p + Right(along) * 1.5f, height, along, null,
                    new(0.8f + 0.5f * Chance((int)p.X, (int)p.Y, 9)));
        }
    }

    (Vector2, Vector2, float)? FindBorder(Vector2 p)
    {
        float Away(float x, float z) => island.Use.Field(p + V(x, z)) is var (_, hedge) ? hedge : 99;
        float here = Away(0, 0);
        // A border more than half a cell away is left to a nearer cell, which keeps pieces from
        // piling up.
        if (here > HedgeGrid / 2 || !IsClear(p, 2.5f)) return null;
        // The differences over 0.8 m point to where the distance grows, away from the border.
        // Going back by here lands on it: with here = 1.2 and inwards = (1, 0), x = 100 becomes
        // 98.8.
        var inwards = Unit(V(Away(0.4f, 0) - Away(-0.4f, 0), Away(0, 0.4f) - Away(0, -0.4f)));
        return (p - inwards * here, Right(inwards), Ripple.At(p.X / 130, p.Y / 130, 52));
    }

    // ---- wine

    void PlantVineyards()
    {
        const float length = 3; // metres of a row in one piece
        Vector2 across = FieldMap.AcrossRows, along = new(-across.Y, across.X), middle = Plan.WineCountry.Aggregate((a, b) => a + b) / Plan.WineCountry.Length;
        const int reach = 700; // metres
        // Rows and pieces are counted from the world's origin, so their lines stay put when the
        // middle of the wine country shifts. Vines farther than reach from that middle are not
        // planted.
        int row = (int)(Vector2.Dot(middle, across) / GroundCover.VineRows), piece = (int)(Vector2.Dot(middle, along) / length);
        for (int i = row - (int)(reach / GroundCover.VineRows); i < row + reach / GroundCover.VineRows; i++)
            for (int k = piece - (int)(reach / length); k < piece + reach / length; k++)
            {
                var p = across * (i * GroundCover.VineRows) + along * (k * length);
                // A piece reaches 1.5 m to both sides; testing at 2 m ends the row before the
                // vineyard does.
                if (!cover.HasVines(p) || !cover.HasVines(p + along * 2) || !cover.HasVines(p - along * 2) || !IsClear(p, 2.5f)) continue;
                stock.Stand("vine", p, island.Land.At(p), across, null, new(1, 0.95f + 0.12f * Chance(i, k, 15), 1));
            }
    }

    // ---- bushes on banks and at the edge of woods, boulders under cliffs and along the shore

    void ScatterScrub()
    {
        foreach (var (p, what, size) in Everywhere<(Vector2, string, float)>(ScrubGrid, (x, z, p) => FindScrub(x, z, p)))
        {
            bool isRock = what.StartsWith("rock"); // half buried, and flatter than wide
            stock.Stand(what, p, cover.Level(p) - (isRock ? 0.1f : 0), Heading(size * 999), null,
                new(size, isRock ? size * 0.7f : size, size));
        }
    }

    (Vector2, string, float)? FindScrub(int x, int z, Vector2 p)
    {
        float height = island.Land.At(p);
        if (height < -0.8f || cover.SurfaceAt(p) != Surface.Grass || !IsClear(p, 3)) return null;
        var rise = island.Land.Slope(p);
        float steep = rise.Length(), dice = Chance(x, z, 11), spread = Chance(x, z, 12);
        string rock = $"rock {x % 3}";
        // On the shore, rocks lie in about half of the steeper cells. The cube keeps most of them
        // small: a spread of 0.5 gives a size of 0.75, and 1 gives 2.5.
        if (height < 1.6f) return steep > 0.25f && dice < 0.5f ? (p, rock, 0.5f + 2 * MathF.Pow(spread, 3)) : null;
        if (steep > 0.8f) return dice < 0.10f ? (p, rock, 0.4f + 1.6f * MathF.Pow(spread, 4)) : null;
        // The look downhill grows with the slope: at 0.5 it tests the land 2 m below the point.
        if (height < 3 || island.Use.BuiltUp(p) > 0.3f || island.Land.At(p - 4 * rise) < 1.6f) return null; // nor over a quay's edge
        float often = island.Use.Wood(p) > 0 ? 0.30f : Ripple.At(p.X / 40, p.Y / 40, 53) > 0.55f ? 0.35f : 0.04f;
        // Slopes raise the limit: open grass has 0.04 when level and 0.14 at a slope of 0.5.
        // Flowering bushes take the lowest 0.012 of the dice, so they make up three in ten on
        // level open grass but one in 25 in a level wood.
        return dice > often + steep * 0.2f ? null : (p, dice < 0.012f ? "flowering bush 1" : $"bush {1 + x % 2}", 0.7f + 0.7f * spread);
    }
}
