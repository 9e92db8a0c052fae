/*
 * Sets the landmarks at fixed points of the plan and lays the quays, pit lane and gravel beds that
 * belong to them. Build runs one step for each place and then the single large things. Those go
 * through Best, which rates 400 spots in a disc and keeps the top one, and Stand, which rests a
 * thing on the land. Things are collected in the stock, while ground is swept as pieces for the
 * chunk they lie in. Stock.Stand claims no ground, so a later IsFree does not see what it put
 * down.
 */
using System.Numerics;
using Kestrava.Baker.Shapes;
using Kestrava.Baker.World;
using Kestrava.Baker.World.Meshes;
using Kestrava.Baker.World.Planning;
using Kestrava.Baker.World.Roads;
using Kestrava.Engine.Drawing;
using static Kestrava.Baker.Places.MeshExtensions;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.Places;

/// <summary>Builds the landmarks of the plan, and the ground that they need.</summary>
public sealed class Sights(Island island, Streets streets, Chunks chunks, Stock stock)
{
    public void Build()
    {
        BuildDocks();
        BuildCircuit();
        BuildAirfield();
        DressBeach();
        PlantCircus();
        HangTrafficLights();
        MoorBoats();

        // the lighthouse stands on the outermost high ground of its cape
        Stand("lighthouse", Best(V(4905, 985), 75, p => island.Land.At(p) > 27 && IsFree(p, 6) ? p.X : 0), V(-1, 0), 1.15f, -0.5f);
        // A spot that is not free rates -1e6, far below any distance here, so the nearest free one
        // wins. If none is free, all tie and MaxBy keeps the first, which is the centre itself.
        Stand("wheel", Best(V(3060, 690), 70, p => IsFree(p, 12) ? -Vector2.Distance(p, V(3060, 690)) : -1e6f), V(-0.9f, -0.4f));
        Stand("castle", Best(V(2030, 2740), 190, p => IsFree(p, 14) ? island.Land.At(p) : -1e6f), V(0.4f, -1));
        // Slope is traded against distance: a gradient of 0.1 costs 20 points, as much as standing
        // 20 m further from the village.
        foreach (var village in (Vector2[])[V(3400, 2600), V(2430, 2940), V(3290, 2980), V(4560, 1240), V(4480, 2850)])
            Stand("church", Best(village, 150, p => IsFree(p, 15) ? -Vector2.Distance(p, village) - 200 * island.Land.Slope(p, 12).Length()
                : -1e6f), V(0.3f, -1));
        // Spots 170 m apart along the row. i & 1 is 1 for odd numbers, negative ones too, so each
        // second spot moves by 60 m before the highest free ground around it is taken.
        for (int i = -3; i <= 3; i++)
            Stand("turbine", Best(V(2820, 2660) + V(i * 170, 60 * (i & 1)), 60, p => IsFree(p, 8) ? island.Land.At(p) : -1e6f),
                V(-0.8f, -0.6f));
    }

    /// <summary>
    /// The height is read at the spot alone, so a negative up sinks the foot where the ground is
    /// uneven or the thing has to be planted in it.
    /// </summary>
    void Stand(string thing, Vector2 at, Vector2 facing, float size = 1, float up = 0, Vector3? tint = null) =>
        stock.Stand(thing, at, island.Land.At(at) + up, facing, tint, new(size));

    /// <summary>
    /// The limit of 2 m keeps things off the water and the low beach. DressBeach wants just that
    /// low ground and so asks island.Ground directly.
    /// </summary>
    bool IsFree(Vector2 p, float room) => island.Land.At(p) > 2 && island.Ground.IsFree(p, room);

    /// <summary>The best-rated of many spots around a point.</summary>
    static Vector2 Best(Vector2 around, float reach, Func<Vector2, float> good) =>
        Enumerable.Range(0, 400).Select(i => around + Heading(i * 137.5f) * reach * MathF.Sqrt(i / 400f)).MaxBy(good);

    void MoorBoats()
    {
        foreach (var (centre, radius, count) in ((Vector2, float, int)[])[(V(2400, 3120), 80, 12), (V(2620, 800), 170, 16),
            (V(3000, 560), 90, 7)])
            for (int i = 0; i < count; i++)
            {
                // The root spreads the boats evenly over the disc instead of crowding the middle:
                // with 12 boats in 80 m, the first lies 16 m out and the last 78 m.
                var p = centre + Heading(i * 137) * radius * MathF.Sqrt((i + 0.5f) / count);
                // A boat needs the bottom more than 1 m below zero. Its mesh has the waterline at
                // the origin, so height 0 floats it.
                if (island.Land.At(p) < -1) stock.Stand("boat", p, 0, Heading(i * 67), Colours.Plaster[i % 8] * 0.9f, new(1.2f));
            }
    }

    /// <summary>Lights where boulevards meet other streets: one for each road that leads there, with its arm over the lanes.</summary>
    void HangTrafficLights()
    {
        foreach (var junction in island.Junctions.Where(j => j.Mouths.Length > 3
            && j.Mouths.Any(m => m.Link.Road.Class == RoadClass.Boulevard)
            && j.Mouths.All(m => m.Link.Road.Class != RoadClass.Roundabout)))
            foreach (var mouth in junction.Mouths)
            {
                // Where the link starts at the junction, traffic arrives on the backward lanes,
                // otherwise on the forward ones. A road with no such lanes only leads away and
                // needs no light.
                if (mouth.AtStart ? mouth.Link.Road.Backward == 0 : mouth.Link.Road.Forward == 0) continue;
                // Outward points away from the junction, but drivers come the other way, so their
                // right is the opposite of Right.
                var right = -Right(mouth.Outward);
                // The post stands 5 m before the mouth and half a metre beyond the road's edge.
                // Facing -right then carries the arm, which runs along the front of the mesh, over
                // the lanes.
                var at = mouth.Centre + mouth.Outward * 5 + right * (mouth.Half + 0.5f);
                stock.Stand("traffic light", at, streets.Top(at), -right, null, new(-1, 1, 1)); // mirrored, so that its lamps face the other way
            }
    }

    /// <summary>Plants the middle of the roundabout: palms, flowers, flags and an obelisk.</summary>
    void PlantCircus()
    {
        var middle = Plan.InTown(0, 0);
        Stand("obelisk", middle, V(0.1f, 1));
        // 24 steps of 15 degrees close the circle. The remainders thin out the rings: 8 palms, 4
        // flags and 12 bushes, with the flags at steps 1, 7, 13 and 19, where no palm stands.
        for (int i = 0; i < 24; i++)
        {
            Vector2 At(float radius) => middle + Heading(i * 15) * radius;
            Stand("flowering bush 1", At(8.5f), Heading(i * 40), 0.8f);
            if (i % 3 == 0) Stand($"palm {i % 2}", At(19), Heading(i * 71), 1.1f);
            if (i % 6 == 1) Stand($"flag {6 + i / 6 % 2}", At(14), Heading(90));
            if (i % 2 == 0) Stand("bush 1", At(24), Heading(i * 50), 0.7f);
        }
    }

    // ---- Iron Quay

    void BuildDocks()
    {
        // Height of the quay's surface. Quays, cranes, trucks and the dock ground share it, so
        // they must change together.
        const float level = 3.45f;
        Vector3 blue = new(0.035f, 0.14f, 0.36f), orange = new(0.62f, 0.16f, 0.03f);
        foreach (var basin in Plan.Basins)
            for (int i = 0; i < 4; i++)
            {
                // Water is the edge turned by a quarter, so the corners of a basin must run in the
                // order that makes it point into the basin. The remainder joins the last corner to
                // the first.
                Vector2 a = basin[i], b = basin[(i + 1) % 4], along = Unit(b - a), water = V(-along.Y, along.X);
                if (a.Y < 210 && b.Y < 210) continue; // open to the sea
                // The strip moves 1.5 m out over the water and grows by 1.5 m at both ends, so
                // that the strips of two edges overlap at their corner.
                LayQuay(a + (water - along) * 1.5f, b + (water + along) * 1.5f, water, level);
            }
        foreach (var (x, count) in ((float, int)[])[(1998, 4), (1588, 3)])
            for (int i = 0; i < count; i++)
            {
                var at = V(x, 262 + i * 62);
                // The land is tested 9 m behind the crane as well, so that it does not stand on a
                // narrow rim.
                if (island.Land.At(at) > 3 && island.Land.At(at - V(9, 0)) > 3)
                    stock.Stand("crane", at, level, V(1, 0), i % 3 == 2 ? orange : blue);
            }
        stock.Stand("ship", V(2026, 335), 0.2f, V(1, 0), new(0.07f, 0.13f, 0.24f));
        stock.Stand("ship", V(1617, 300), 0.2f, V(1, 0), new(0.30f, 0.05f, 0.04f));
        foreach (var (x, z, turn) in ((float, float, float)[])[(1800, 640, 90), (1905, 480, 20), (2160, 610, 180)])
            if (island.Ground.IsFree(V(x, z), 4)) stock.Stand("truck", V(x, z), level, Heading(turn), orange);
        StackContainers();
        new DockGround(island, streets, chunks).Build(level);
    }

    // Wherever houses and roads leave room.
    void StackContainers()
    {
        for (float x = 1440; x < 2240; x += Containers.Long)
            for (float z = 335; z < 800; z += Containers.Wide)
            {
                var p = V(x, z);
                // Leaves lanes in the grid: of 9 columns 7 are used, of 12 rows also 7. Broad
                // noise then clears whole patches, so the yard does not look uniformly full.
                if ((int)(x / Containers.Long) % 9 > 6 || (int)(z / Containers.Wide) % 12 > 6 || Ripple.At(x / 60, z / 60, 72) < 0.46f) continue;
                // Stays 38 m away from the basins, which leaves the quays to cranes and trucks.
                if (!island.Ground.IsFree(p, 6) || island.Land.At(p) < 3 || Plan.Basins.Any(basin => SignedDistance(basin, p) > -38))
                    continue;
                // Finer noise sets the number passed for the stack, from 0 to 5: a value of 0.5
                // gives 2.6, cut to 2.
                Containers.Stack(stock, island.Land, p, island.Land.At(p), V(0, 1), (int)(Ripple.At(x / 14, z / 9, 71) * 5.2f));
            }
    }

    /// <summary>A quay's edge: a strip of slabs that covers the ragged rim of the land, a kerb, a wall down into the water.</summary>
    void LayQuay(Vector2 from, Vector2 to, Vector2 water, float level)
    {
        // Pieces are 20 m or somewhat longer: 70 m make 3 pieces of 23.3 m. A short edge still
        // gets one, which also avoids dividing by zero below.
        int count = Math.Max(1, (int)(Vector2.Distance(from, to) / 20));
        var right = new Vector3(water.X, 0, water.Y);
        for (int i = 0; i < count; i++)
            foreach (var detail in Chunk.Details)
            {
                Vector2 a = Vector2.Lerp(from, to, i / (float)count), b = Vector2.Lerp(from, to, (i + 1f) / count);
                // Without land 9 m behind the edge there is nothing to border, so this piece is
                // left out.
                if (island.Land.At((a + b) / 2 - water * 9) < 2) continue;
                float s = Vector2.Distance(from, a);
                var piece = new Piece(new(new(a.X, level, a.Y), right, s), new(new(b.X, level, b.Y), right, s + Vector2.Distance(a, b)),
                    chunks.At((a + b) / 2), detail);
                // the water lies to the right
                if (Vector2.Dot(Right(Unit(b - a)), water) < 0) piece = piece with { A = piece.B, B = piece.A };
                // Offsets count towards the water: slabs from 7 m inland to the kerb, which is 0.6
                // m wide. The kerb's sweep starts where the slabs end, so no gap opens.
                piece.Strip(Surface.Concrete, new(-7, 0), new(-0.6f, 0), Tint.Of(0.05f, 0.25f, 0.7f));
                piece.Sweep(1, Surface.Kerb, Tint.Grey(0.9f), new(-0.6f, 0), new(-0.6f, 0.25f), new(0, 0.25f), new(0, -8));
                if (detail == Detail.Near) piece.Mesh.Tube(piece.A.At(-0.3f, 0.2f), piece.A.At(-0.3f, 0.65f), 0.17f, Surface.Gap, 8);
            }
    }

    // ---- Kite Ring

    void BuildCircuit()
    {
        // the start lies on the long straight; the stands look at it from outside, the pits from within
        if (streets.At(V(4000, 2355), link => link.Road.Class == RoadClass.Circuit) is not { } start) return;
        var road = new Ribbon(start.Link);
        float length = start.Link.Length;
        // Wraps round the closed circuit, so callers may count backwards from the start: on a lap
        // of 2000 m with the start at 50, -150 gives 1900. One added length suffices for less than
        // a lap back.
        Slice At(float s) => road[(start.S + s + length) % length];
        // The sign of the side on which a point inside the circuit lies. Multiplying an offset by
        // it means inwards, by its negative outwards.
        int within = Vector2.Dot(V(4050, 2550) - At(0).OnPlan, new(At(0).Right.X, At(0).Right.Z)) > 0 ? 1 : -1;

        void Put(string thing, float s, float side, float half = 0)
        {
            var cut = At(s);
            var at = cut.PlanAt(side);
            // Both ends are tested, half a length before and behind, because a long stand could
            // have a free middle and still reach into something.
            if (!island.Ground.IsFree(At(s - half).PlanAt(side), 4) || !island.Ground.IsFree(At(s + half).PlanAt(side), 4)) return;
            // Takes the higher of road and land, so that the thing is neither buried in a bank nor
            // sunk below the track. The sign of the side turns its front to the road.
            stock.Stand(thing, at, MathF.Max(cut.Middle.Y - 0.05f, island.Land.At(at) - 0.2f), new Vector2(cut.Right.X, cut.Right.Z)
                * -MathF.Sign(side));
        }
        // Steps of 12 m with a half length of 6 set the stands end to end; the pits below do the
        // same.
        for (int i = -12; i <= 12; i++) Put("stand", i * 12, -within * 21, 6);
        for (int i = -7; i <= 7; i++) Put("pits", i * 12, within * 23, 6);
        for (int i = -3; i <= 3; i++) Put($"flag {6 + (i & 1)}", i * 26, within * 15.5f);
        var line = At(14);
        stock.Stand("gantry", line.OnPlan, line.Middle.Y - 0.05f, new(line.Along.X, line.Along.Z), null, new(1.05f, 1, 1));

        // the pit lane, and the ground under stands and pits
        uint slabs = Tint.Of(0.05f, 0.25f, 0.6f);
        for (int i = -16; i < 16; i++)
        {
            Slice a = At(i * 10), b = At(i * 10 + 10);
            // A piece across the seam of the lap would run from the end back to the beginning,
            // through the whole circuit, so it is skipped.
            if (b.S < a.S) continue;
            var piece = new Piece(a, b, chunks.At(a.OnPlan), Detail.Near);
            if (Math.Abs(i) < 10) piece.Sweep(within, Surface.Concrete, slabs, new(12, -0.05f), new(34, -0.05f), new(36, -1.6f));
            piece.Sweep(-within, Surface.Kerb, Tint.Grey(0.85f), new(16.5f, -4), new(16.5f, 0.3f), new(17, 0.3f));
            piece.Sweep(-within, Surface.Concrete, slabs, new(17, -0.05f), new(33, -0.05f), new(36, -4));
            if (Math.Abs(i) >= 9) continue;
            piece.Sweep(within, Surface.Wall, Tint.Grey(0.96f), new(11, -0.3f), new(11, 1.1f), new(11.4f, 1.1f), new(11.4f, -0.3f));
            // Has the same offset and heights as the front of the wall above; change both
            // together.
            piece.Stop(within, 11, -0.3f, 1.1f);
        }
        // gravel beds outside the bends
        foreach (var piece in road.Pieces(chunks, Detail.Near, 0, length, 6))
            if (road.Bend(piece.A.S + 3) > 0.007f)
                foreach (int side in Sides)
                    if (Rests(piece.A, side) && Rests(piece.B, side))
                        piece.Sweep(side, Surface.Gravel, Tint.Of(0, 1, 0.5f), new(7.1f, 0), new(18, -0.12f), new(20, -0.6f), new(21, -1.6f));

        // beside the bridge, and where the land falls away, a bed would hang in the air
        bool Rests(Slice cut, int side) => island.Land.At(cut.PlanAt(side * 20)) > cut.At(side * 20, -1.6f).Y;
    }

    void BuildAirfield()
    {
        Vector2 along = Heading(81.2f), north = -Right(along);
        // Positions in metres along the airfield's own axes. A negative z lies on the south side,
        // so facing north turns the fronts to the middle.
        foreach (var (name, x, z) in ((string, float, float)[])[("hangar", -180, -75), ("hangar", -146, -75), ("hangar", -112, -75),
            ("tower", -60, -72)])
        {
            var p = V(4110, 2040) + along * x + north * z;
            if (island.Ground.IsFree(p, 5)) Stand(name, p, north, tint: new(0.62f, 0.72f, 0.78f));
        }
    }

    /// <summary>Parasols and boats on the sand of Silver Strand.</summary>
    void DressBeach()
    {
        // A fixed seed gives the same beach in each run.
        var dice = new Random(5);
        for (int i = 0; i < 900; i++)
        {
            var p = V(3350 + 900 * dice.NextSingle(), 300 + 320 * dice.NextSingle());
            // Keeps to the band of sand between 0.8 and 2.1 m. Far from streets At gives null, the
            // comparison is then false and the spot is allowed.
            if (island.Land.At(p) is < 0.8f or > 2.1f || !island.Ground.IsFree(p, 2) || streets.At(p)?.Beyond < 6) continue;
            if (i % 40 == 0) Stand("boat", p, Heading(i), tint: Colours.Plaster[i / 40 % 8]);
            else Stand("parasol", p, Heading(i), 0.95f, -0.3f, Colours.Parasols[i % 4]);
        }
    }
}
