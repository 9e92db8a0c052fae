/*
 * Makes the island's heights and then shapes them for what will be built. Raise drives it all: it
 * fills a coarse grid from Height, erodes, refines and roughens it in turn, redraws the waterline
 * with DrawShore, and on the finest grid evens out one slope and cuts the building sites. Height
 * and DrawShore both take their coast from Inland, so the rough land and the final shore agree.
 * Order matters, since each step works on the heights the last one left.
 */
using System.Numerics;
using Kestrava.Baker.World.Planning;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Land;

/// <summary>The island before anyone built on it.</summary>
public static class Terrain
{
    static readonly Noise Bumps = new(Plan.Seed);
    static readonly Vector2[] Lagoon = Smooth(Plan.Lagoon);
    static readonly Noise Shores = new(Plan.Seed + 1);

    public static HeightField Raise()
    {
        var coast = Smooth(Plan.Coast);
        var land = new HeightField(32);
        land.Fill(p => Height(coast, p));
        // Large valleys first, then smaller ones on a finer grid.
        new Erosion(land).Run(45);
        land = Roughen(land.Refine(16), 16, 150);
        new Erosion(land).Run(14);
        land = Roughen(land.Refine(8), 6, 60);
        // Comes before Build, so that quays, basins and moles are cut into the true shore and not
        // blurred by it.
        DrawShore(land, coast);
        new Erosion(land).Run(3);
        land = land.Refine(4);
        EvenOut(land, Plan.HardRock);
        Build(land);
        return land;
    }

    // An open slope without humps, for the road that will climb it.
    static void EvenOut(HeightField land, Hill slope)
    {
        land.Fill(p =>
        {
            // The edges are given in falling order: the share is 1 within 65% of the radius and 0
            // from the radius outwards.
            float share = SmoothStep(slope.Radius, slope.Radius * 0.65f, Vector2.Distance(p, V(slope.X, slope.Z)));
            if (share <= 0) return land.At(p);
            float sum = 0f;
            for (int x = -3; x <= 3; x++)
                for (int z = -3; z <= 3; z++) sum += land.At(p + V(x, z) * 26);
            return Mix(land.At(p), sum / 49, share);
        });
    }

    static void Build(HeightField land)
    {
        // Levels are read before the fill changes the land. An area without a height of its own
        // gets the mean along its outline.
        float[] levels = Plan.LevelGround.Select(area =>
            area.Height > 0 ? area.Height : area.Corners.Concat(Terrain.Smooth(area.Corners)).Average(land.At)).ToArray();
        float quarryFloor = land.At(Plan.Quarry + V(150, 0)) + 1;
        land.Fill(p =>
        {
            float height = land.At(p);
            for (int i = 0; i < levels.Length; i++)
            {
                float inside = SignedDistance(Plan.LevelGround[i].Corners, p);
                // Banks reach 70 m outwards; 35 m from the edge the height is halfway between land
                // and site. Sea bed outside the area is left alone, so a quay drops straight into
                // the water.
                if (inside > -70) height = height < 0 && inside < 0 ? height : Mix(height, levels[i], SmoothStep(-70, 0, inside));
            }
            // The quarry goes down in benches, open towards its road.
            float fromFloor = Vector2.Distance(p, Plan.Quarry) - 58 + Bumps.Fractal(p, 90, 2) * 34;
            if (fromFloor < Plan.QuarryRadius - 58)
            {
                // Every 15 m outwards climbs 9 m, all in the second half of the step: at 36 m,
                // bench is 2.4 and the ground lies 18 m above the floor. The minimum only digs, so
                // lower land stays open.
                float bench = Math.Max(0, fromFloor) / 15;
                height = Math.Min(height, quarryFloor + 9 * (MathF.Floor(bench) + SmoothStep(0.5f, 1, bench - MathF.Floor(bench))));
            }
            // Basins come after the level ground so that they cut into it, and moles last so that
            // they rise out of basins.
            foreach (var basin in Plan.Basins) if (Contains(basin, p)) height = Math.Min(height, -5);
            foreach (var mole in Plan.Moles)
                if (SignedDistance(mole, p) is > -5 and var wall) height = Math.Max(height, Mix(-6, 2.6f, SmoothStep(-5, 1, wall)));
            return height;
        });
    }

    // The coarse grids blur the water's edge; here it gets its true line, with beaches and cliffs.
    static void DrawShore(HeightField land, Vector2[] coast) => land.Fill(p =>
    {
        float inland = Inland(coast, p);
        if (inland < 0) return SeaFloor(inland);
        float height = Math.Max(land.At(p), 0.4f + Math.Min(inland, 25) * 0.09f);
        float cliff = Cliff(p);
        // For the first 20 m this limit lies below the minimum above, so a beach climbs 5.5 cm a
        // metre, to 1.5 m at 20 m.
        return cliff > 4 ? height + cliff * 0.35f * SmoothStep(2, 16, inland) * SmoothStep(120, 16, inland)
            : Math.Min(height, 0.4f + inland * Mix(0.055f, 0.3f, SmoothStep(20, 90, inland)));
    });

    /// <summary>
    /// At 200 m from the shore this gives -14 - 2 - 0.4 = -16.4 m.
    /// </summary>
    static float SeaFloor(float inland) => Math.Max(inland * 0.09f, -14) + Math.Min(0, inland + 160) * 0.05f - 0.4f;

    static float Cliff(Vector2 p)
    {
        float cliff = 0f;
        foreach (var c in Plan.Cliffs)
            cliff = Math.Max(cliff, c.Height * SmoothStep(c.Radius, c.Radius * 0.55f, Vector2.Distance(p, V(c.X, c.Z))));
        return cliff;
    }

    static HeightField Roughen(HeightField land, float metres, float wavelength)
    {
        land.Fill(p =>
        {
            float height = land.At(p);
            return height <= 1 ? height : height + Bumps.Fractal(p, wavelength, 2) * metres
                * SmoothStep(0.05f, 0.5f, land.Slope(p).Length());
        });
        return land;
    }

    /// <summary>Distance inland, in metres; negative at sea.</summary>
    static float Inland(Vector2[] coast, Vector2 p)
    {
        float distance = SignedDistance(coast, p);
        foreach (var islet in Plan.Islets)
            distance = Math.Max(distance, (islet.Radius - Vector2.Distance(p, V(islet.X, islet.Z)) + Shores.Fractal(p, 110, 3) * 70)
                * 0.8f);
        distance = Math.Min(distance, -SignedDistance(Lagoon, p));
        // Noise moves the coast little near the harbour or the beach (factor 20), where the plan
        // has to hold, and much more far from both (170).
        float wild = 20 + 150 * SmoothStep(650, 1150, Vector2.Distance(p, Plan.HarbourCentre))
            * SmoothStep(300, 900, Vector2.Distance(p, Plan.BeachCentre));
        return distance + Shores.Fractal(p, 520, 5) * wild;
    }

    static float Height(Vector2[] coast, Vector2 p)
    {
        float inland = Inland(coast, p);
        if (inland < 0) return SeaFloor(inland);
        float shore = 4 * SmoothStep(0, 70, inland) + Cliff(p) * SmoothStep(4, 38, inland);

        float rise = 0f;
        foreach (var hill in Plan.Hills)
        {
            float away = Vector2.Distance(p, V(hill.X, hill.Z)) / hill.Radius;
            if (away < 1) rise += hill.Height * MathF.Pow(1 - away * away, 2) * (0.55f + 0.45f * (1 - away));
        }
        // Folding the noise at zero makes ridges: there hills grow to 1.14 times their height, and
        // they shrink on both sides.
        float crests = 1 - MathF.Abs(Bumps.Fractal(p, 620, 5)) * 2.2f;
        rise *= 0.72f + 0.42f * crests;
        float rolling = 9 + 12 * Bumps.Fractal(p + V(900, 100), 700, 6);
        return 0.5f + shore + (rise + rolling) * SmoothStep(10, 330, inland);
    }

    public static Vector2[] Smooth(Vector2[] corners)
    {
        var points = new List<Vector2>();
        int n = corners.Length;
        for (int i = 0; i < n; i++)
        {
            Vector2 a = corners[(i + n - 1) % n], b = corners[i], c = corners[(i + 1) % n], d = corners[(i + 2) % n];
            // A closed Catmull-Rom curve through every corner. The step of 1/8 is exact, so each
            // corner gives 8 points and t = 1 is left to the next: 4 corners make 32 points.
            for (float t = 0f; t < 1; t += 0.125f)
                points.Add(b + 0.5f * t * (c - a + t * (2 * a - 5 * b + 4 * c - d + t * (3 * (b - c) + d - a))));
        }
        return [.. points];
    }
}
