/*
 * Lays out the island's roads as centre lines in metres. DrawRoads runs the district methods in
 * turn; they turn lists of corners into lines with Alignment.Draw and append the roads to the
 * shared list Drawn, through Add or directly. Nothing here links one road to another: they meet
 * because their lines touch or cross, so a corner moved in one method can cut off a road drawn in
 * another. Part of the mountain roads is not fixed but found on the land by a Surveyor, which
 * first has to be told of the roads already drawn.
 */
using System.Numerics;
using Kestrava.Baker.World.Land;
using Kestrava.Baker.World.Roads;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Planning;

/// <summary>The roads, drawn freely: a line of corners with the radius of the bend at each. Junctions follow by themselves.</summary>
public static partial class Plan
{
    /// <summary>
    /// Diamond and Clover repeat this 9.5 in their corners so that ramps begin and end on the
    /// middle of a carriageway; change them together.
    /// </summary>
    const float CarriagewayOffset = 9.5f; // metres from the motorway's middle to the middle of each half

    /// <summary>
    /// Shared by the drawing methods and emptied at the start of DrawRoads, so two calls must not
    /// overlap.
    /// </summary>
    static readonly List<Road> Drawn = [];

    public static List<Road> DrawRoads(HeightField land)
    {
        Drawn.Clear();
        DrawCoast();
        DrawMotorway();
        DrawTown();
        DrawSuburbs();
        DrawDocks();
        // Must follow the five calls above, because DrawMountain tells the surveyor to avoid what
        // Drawn holds by now. Roads of the farmland and grounds come later and are not among them.
        DrawMountain(new Surveyor(land));
        DrawFarmland();
        DrawGrounds();
        // A new list, otherwise the Clear of the next call would empty the one handed out.
        return [.. Drawn];
    }

    static Road Add(string name, RoadClass kind, params (float, float, float)[] vias)
    {
        // Each easing pass blends a point with its neighbours about 4 m away, so 8 passes soften a
        // bend over some 32 m and 2 passes over some 8 m. Tight bends would be cut short by more.
        int easing = kind is RoadClass.Street or RoadClass.Dock or RoadClass.Track or RoadClass.Mountain ? 2 : 8;
        var road = new Road { Name = name, Class = kind, Line = Alignment.Draw(vias, false, easing) };
        Drawn.Add(road);
        return road;
    }

    /// <summary>
    /// The coast is a chain: each road starts at exactly the last corner of the one before, and
    /// Alignment.Draw leaves such ends in place. Quay Road, drawn with the docks, closes the ring
    /// from (1480, 470) to (1760, 560).
    /// </summary>
    static void DrawCoast()
    {
        Add("Harbour Bridge", RoadClass.Main, (1760, 560, 0), (2050, 500, 300), (2600, 440, 900), (3050, 440, 500), (3340, 425, 0)).Bridge =
            true;
        Add("Beach Road", RoadClass.Main, (3340, 425, 0), (3650, 445, 400), (4000, 520, 400), (4300, 620, 300), (4560, 760, 200),
            (4690, 860, 0));
        Add("Cape Road", RoadClass.Country, (4690, 860, 0), (4830, 880, 60), (4890, 990, 70), (4830, 1130, 70), (4740, 1230, 80),
            (4600, 1250, 0));
        Add("East Shore Road", RoadClass.Main, (4600, 1250, 0), (4590, 1400, 200), (4570, 1600, 200), (4660, 1850, 250), (4770, 2150, 300),
            (4740, 2450, 300),
            (4590, 2720, 250), (4450, 2960, 200), (4220, 3080, 0));
        Add("North Shore Road", RoadClass.Main, (4220, 3080, 0), (4060, 3030, 180), (3850, 2965, 180), (3620, 3030, 160), (3430, 3270, 200),
            (3130, 3330, 250), (2860, 3230, 200),
            (2690, 3070, 120), (2560, 2960, 90), (2380, 2950, 0));
        Add("Cliff Road", RoadClass.Mountain, (2380, 2950, 0), (2210, 3020, 80), (2110, 3190, 90), (1900, 3250, 100), (1720, 3200, 100),
            (1520, 3260, 100),
            (1300, 3170, 120), (1090, 3110, 120), (960, 2960, 100), (790, 2890, 100), (620, 2710, 120), (520, 2540, 120), (400, 2400, 120),
            (390, 2180, 120),
            (320, 2000, 120), (420, 1790, 0));
        Add("West Shore Road", RoadClass.Country, (420, 1790, 0), (440, 1520, 200), (520, 1280, 200), (610, 1050, 120), (750, 830, 120),
            (950, 640, 150),
            (1200, 500, 150), (1480, 470, 0));
    }

    static void DrawMotorway()
    {
        var axis = Alignment.Draw([(800, 1600, 0), (1150, 1640, 700), (1750, 1790, 900), (2250, 1800, 900), (2750, 1770, 900),
            (3250, 1800, 900), (3850, 1740, 800), (4380, 1560, 0)], false, 20);
        // The axis runs from west to east, so the offset to the right of travel is the eastbound
        // half, as traffic keeps right.
        var east = Carriageway(axis, CarriagewayOffset);
        Drawn.Add(new Road { Name = "A1 eastbound", Class = RoadClass.Motorway, Line = east });
        var west = Carriageway(axis, -CarriagewayOffset);
        // Offset keeps the order of the axis; turned round, the points run in the direction of
        // travel.
        Array.Reverse(west);
        Drawn.Add(new Road { Name = "A1 westbound", Class = RoadClass.Motorway, Line = west });

        // Both links begin at the very ends of the axis, where Carriageway has brought the two
        // halves together on one point.
        Add("West Link", RoadClass.Main, (800, 1600, 0), (620, 1590, 200), (430, 1640, 0));
        Add("East Link", RoadClass.Main, (4380, 1560, 0), (4480, 1530, 200), (4575, 1535, 0));

        // These X values match where Foundry Road (1570, 1790), Crown Avenue (2640, 1790) and
        // Orchard Road (3560, 1790) cross the motorway. Move a crossing road and its junction has
        // to move too.
        Diamond(axis, 1570);
        Clover(axis, 2640);
        Diamond(axis, 3560);
    }

    // Both halves bend together at the ends, where the motorway becomes an ordinary road.
    static Vector2[] Carriageway(Vector2[] axis, float offset)
    {
        // Points, so about 112 m at each end. The line needs more than twice as many, or the two
        // tapers would overlap.
        const int taper = 28;
        var line = Alignment.Offset(axis, offset);
        for (int i = 0; i < taper; i++)
        {
            // Rises from 0 at the very end to 1 at the end of the taper: halfway, at point 14, a
            // carriageway is 4.75 m from the axis instead of 9.5 m.
            float share = SmoothStep(0, taper, i);
            line[i] = Vector2.Lerp(axis[i], line[i], share);
            line[^(i + 1)] = Vector2.Lerp(axis[^(i + 1)], line[^(i + 1)], share);
        }
        return line;
    }

    /// <summary>Four ramps that meet the crossing road on either side of the motorway.</summary>
    static void Diamond(Vector2[] axis, float x)
    {
        // An exit leaves the carriageway 290 m before the crossing, swings out to about 75 m and
        // ends 28 m beyond the middle of the crossing road, so that the lines really cross. The
        // entry below mirrors it, and side -1 repeats both for the other direction.
        Ramp(axis, x, 1, (-290, 9.5f, 0), (-200, 17, 300), (-75, 74, 110), (28, 76, 0));
        Ramp(axis, x, 1, (-28, 76, 0), (75, 74, 110), (200, 17, 300), (290, 9.5f, 0));
        Ramp(axis, x, -1, (-290, 9.5f, 0), (-200, 17, 300), (-75, 74, 110), (28, 76, 0));
        Ramp(axis, x, -1, (-28, 76, 0), (75, 74, 110), (200, 17, 300), (290, 9.5f, 0));
    }

    /// <summary>Exits that loop back to the crossing road, and entries around them.</summary>
    static void Clover(Vector2[] axis, float x)
    {
        foreach (int side in new[] { 1, -1 })
        {
            // The exit starts 70 m past the crossing and turns right in a loop, back over the
            // crossing road. The side from 24 to 118 is 94 m long and two arcs share it, 47 m
            // each; a square corner of radius 46 needs 46 m, so a larger radius would be cut down.
            Ramp(axis, x, side, (70, 9.5f, 0), (150, 15, 300), (228, 24, 46), (228, 118, 46), (100, 118, 46), (-40, 118, 0));
            // The entry starts on the far side of the crossing road, 190 m out, so it passes
            // around the loop, which reaches only 118 m.
            Ramp(axis, x, side, (-45, 190, 0), (170, 190, 110), (330, 40, 140), (430, 14, 300), (520, 9.5f, 0));
        }
    }

    // Corners of a ramp: metres along the motorway from the crossing, metres to the right of its middle, radius.
    static void Ramp(Vector2[] axis, float x, int side, params (float Along, float Right, float Radius)[] corners)
    {
        // Takes the axis point whose X is nearest and turns its index into metres: point 200 lies
        // at about 800 m. This works because X grows along the whole axis.
        float centre = Enumerable.Range(0, axis.Length).MinBy(i => MathF.Abs(axis[i].X - x)) * Alignment.Step;
        var vias = corners.Select(c =>
        {
            // Side -1 reverses both the distance along and the distance to the right, a half turn
            // about the crossing. The corner (-290, 9.5) then lies 290 m further along the axis
            // and 9.5 m to its left, which is before the crossing for westbound traffic.
            var (point, direction) = Alignment.At(axis, centre + c.Along * side);
            var p = point + Right(direction) * c.Right * side;
            return (p.X, p.Y, c.Radius);
        }).ToArray();
        Drawn.Add(new Road { Name = "Ramp", Class = RoadClass.Ramp, Line = Alignment.Draw(vias, false, 3) });
    }

    /// <summary>
    /// This and the two directions below are computed on every use and are not static fields, so
    /// the initialiser of Tours can call InTown whatever order the static fields are set in.
    /// </summary>
    static Vector2 TownCentre => V(2620, 1205);
    static Vector2 TownEast => Heading(84);
    /// <summary>
    /// Six degrees off the map's north and square to TownEast, so the whole grid is turned by that
    /// much.
    /// </summary>
    static Vector2 TownNorth => Heading(-6);
    /// <summary>
    /// A block is 118 m wide only in row 0. Because the streets fan out, it is about 137 m in row 3
    /// and 100 m in row -2.8.
    /// </summary>
    const float BlockEast = 118, BlockNorth = 92, FanRadius = 1700; // the streets fan out from the harbour

    /// <summary>A place in the town, counted in blocks from the roundabout.</summary>
    public static Vector2 InTown(float east, float north)
    {
        // Blocks become an arc length, and divided by the radius an angle in radians: one block is
        // 0.069, about 4 degrees. The centre of the fan lies 1700 m south of the roundabout, so
        // (0, 0) gives TownCentre itself.
        float angle = east * BlockEast / FanRadius;
        return TownCentre - TownNorth * FanRadius
            + (TownEast * MathF.Sin(angle) + TownNorth * MathF.Cos(angle)) * (FanRadius + north * BlockNorth);
    }

    static (float, float, float) Block(float east, float north, float radius = 0)
    {
        var p = InTown(east, north);
        return (p.X, p.Y, radius);
    }

    /// <summary>
    /// Thirteen corners follow the curve of the fan. The radius of 2000 exceeds that of any row
    /// drawn here (1976 m in row 3), so Alignment shortens the arcs to the room they have and they
    /// join without straights between them.
    /// </summary>
    static (float, float, float)[] Row(float north, float from, float to) =>
        [.. Enumerable.Range(0, 13).Select(i => Block(from + (to - from) * i / 12, north, 2000))];

    static void DrawTown()
    {
        var ring = new (float, float, float)[12];
        for (int i = 0; i < ring.Length; i++) // counter-clockwise, because traffic keeps right
        {
            // Twelve corners on a circle of 36 m. The arcs asked for, 40 m, do not fit between
            // them and shrink to about 34.8 m, which makes a true circle touching the middle of
            // each side.
            var p = TownCentre + Heading(-30 * i) * 36;
            ring[i] = (p.X, p.Y, 40);
        }
        // Without easing, since a ring has no change from straight to arc that needs rounding, and
        // passes would only shrink it.
        Drawn.Add(new Road { Name = "Crown Circus", Class = RoadClass.Roundabout, Line = Alignment.Draw(ring, true, 0), Closed = true });

        Add("Crown Avenue", RoadClass.Boulevard, Block(0, -2.8f), Block(0, 0), Block(0, 3), (2590, 1620, 300), (2640, 1790, 200),
            (2640, 2020, 0));
        Add("Grand Parade", RoadClass.Boulevard, Row(0, -4.2f, 4.3f));
        Add("Promenade", RoadClass.Street, [Block(-4.2f, 0), Block(-4.0f, -1.5f, 70), .. Row(-2.8f, -3, 3.2f), Block(4.4f, -4.0f, 120),
            Block(4.9f, -6.0f, 120), (3340, 425, 0)]);

        Add("Mill Street", RoadClass.Street, Block(-3, -1), Block(-3, 2));
        Add("Ropewalk", RoadClass.Street, Block(-2, -2.8f), Block(-2, 3));
        OneWay("Copper Street", Block(-1, -2.8f), Block(-1, 3));
        // Corners in the opposite order to Copper Street: one of the pair leads north, the other
        // south. Crown Lap passes them in these directions.
        OneWay("Silver Street", Block(1, 3), Block(1, -2.8f));
        Add("Theatre Street", RoadClass.Street, Block(2, -2.8f), Block(2, 3));
        Add("Garden Street", RoadClass.Street, Block(3, -2.8f), Block(3, 2));
        Add("Station Street", RoadClass.Street, Row(3, -2, 2));
        Add("High Row", RoadClass.Street, Row(2, -3, 3));
        Add("Market Row", RoadClass.Street, Row(1, -3, 3));
        Add("Chapel Row", RoadClass.Street, Row(-1, -3, 3));
        Add("Sailor Row", RoadClass.Street, Row(-2, -2, 3));
    }

    static void OneWay(string name, params (float, float, float)[] vias)
    {
        var road = Add(name, RoadClass.Street, vias);
        road.OneWay = true;
        // The Street style has one lane each way; here both run the same way.
        road.Lanes = 2;
    }

    /// <summary>
    /// Where a side street meets a bend, its end is set to the arc and not to the corner, which the
    /// arc cuts off. Changing a radius can therefore part two roads as surely as moving a corner.
    /// </summary>
    static void DrawSuburbs()
    {
        Add("Orchard Road", RoadClass.Main, Block(4.3f, 0), (3270, 1230, 200), (3330, 1330, 150), (3560, 1450, 200), (3580, 1640, 150),
            (3560, 1790, 200), (3560, 1960, 0));
        Add("Larch Crescent", RoadClass.Street, (3255, 1230, 0), (3220, 1470, 70), (3380, 1590, 70), (3580, 1600, 0));
        Add("Finch Lane", RoadClass.Street, (3300, 1530, 0), (3180, 1600, 60), (3120, 1530, 0));
        Add("Hazel Close", RoadClass.Street, (3225, 1420, 0), (3350, 1430, 60), (3430, 1500, 0));
        Add("South Orchard", RoadClass.Street, (3290, 1260, 0), (3380, 1160, 60), (3560, 1130, 80), (3640, 1280, 70), (3570, 1480, 0));
        Add("Plum Close", RoadClass.Street, (3450, 1155, 0), (3440, 1050, 0));
        Add("Dune Road", RoadClass.Country, (3570, 1135, 0), (3640, 960, 120), (3560, 760, 120), (3620, 445, 0));
        Add("Cape Highway", RoadClass.Main, (3640, 1300, 0), (3900, 1180, 200), (4200, 1200, 250), (4600, 1250, 0));
        Add("Vine Road", RoadClass.Country, (4190, 1200, 0), (4130, 1000, 120), (4250, 820, 120), (4290, 615, 0));
        Add("Scrapyard Road", RoadClass.Country, (3960, 1167, 0), (3930, 1400, 160), (3980, 1560, 160), (3880, 1740, 160), (3860, 1935, 0));
        Add("Marsh Lane", RoadClass.Country, (3935, 1430, 0), (4150, 1470, 120), (4290, 1440, 100), (4380, 1560, 0));
        Add("Old Town Road", RoadClass.Main, Block(-4.2f, 0.1f), (1950, 1130, 150), (1640, 1080, 0));
        Add("Tanner Street", RoadClass.Street, (2090, 1098, 0), (2080, 1330, 70), (1900, 1400, 70), (1840, 1110, 0));
        Add("Weaver Close", RoadClass.Street, (2085, 1290, 0), (2190, 1330, 50), (2200, 1430, 0));
    }

    static void DrawDocks()
    {
        // Ends at (1560, 1960), where Foothill Road and Anvil Tunnel begin.
        Add("Foundry Road", RoadClass.Main, (1690, 720, 0), (1640, 1080, 300), (1600, 1450, 300), (1570, 1790, 200), (1560, 1960, 0));
        Add("Shepherd Lane", RoadClass.Country, (640, 1590, 0), (800, 1440, 100), (1050, 1500, 160), (1300, 1330, 160), (1620, 1300, 0));
        Add("Quay Road", RoadClass.Dock, (1480, 470, 0), (1760, 560, 0));
        Add("Crane Road", RoadClass.Dock, (1760, 560, 0), (1960, 560, 60), (2180, 560, 40), (2200, 760, 40), (2110, 960, 90),
            (2142, 1083, 0));
        Add("Cable Street", RoadClass.Dock, (1480, 470, 0), (1470, 720, 40), (1690, 720, 0));
        Add("Anchor Street", RoadClass.Dock, (1690, 720, 0), (2190, 720, 0));
        Add("Chandler Street", RoadClass.Dock, (1760, 560, 0), (1760, 720, 0));
        Add("Rigger Street", RoadClass.Dock, (1980, 560, 0), (1980, 870, 40), (2140, 900, 0));
        Add("Boiler Street", RoadClass.Dock, (1570, 720, 0), (1560, 880, 40), (1670, 890, 0));
        Add("Pier One", RoadClass.Dock, (1960, 560, 0), (1960, 380, 0));
    }

    static void DrawMountain(Surveyor surveyor)
    {
        foreach (var road in Drawn) surveyor.Avoid(road.Line);
        surveyor.Avoid([Quarry], QuarryRadius + 25);
        var stairs = surveyor.Climb(V(1795, 2075), Heading(-34), 290, 0.088f, 5);
        // The surveyed bends are spliced between fixed corners. The finished line, not the
        // corners, goes to the surveyor, so that the surveys below keep clear of it.
        surveyor.Avoid(Add("Eagle Stairs", RoadClass.Mountain,
            [(1700, 1962, 0), (1905, 2062, 19), (1888, 2102, 19), .. stairs, (1780, 2510, 60), (1740, 2700, 0)]).Line);
        Add("Anvil Tunnel", RoadClass.Mountain, (1560, 1960, 0), (1500, 2020, 60), (1180, 2490, 600), (905, 2925, 0)).Tunnel = true;
        // Starts where Eagle Stairs ends. Its last two stops are 83 m apart, so Survey joins them
        // by a straight; the last two of Pinewood Track are 96 m apart and are surveyed.
        Survey(surveyor, "Skyline Road", RoadClass.Mountain, 45, 0.085f, 260, V(1740, 2700), V(2135, 2990), V(2203, 3037));
        Survey(surveyor, "Badger Track", RoadClass.Track, 75, 0.11f, 300, V(570, 1130), V(900, 1280), V(1280, 1050), V(1630, 1150));
        Survey(surveyor, "Pinewood Track", RoadClass.Track, 40, 0.11f, 260, V(905, 680), V(1130, 820), V(1290, 950), V(1310, 1044));
    }

    // Each part begins in the direction in which the part before it ended.
    static void Survey(Surveyor surveyor, string name, RoadClass kind, float heading, float grade, float room, params Vector2[] stops)
    {
        var vias = new List<(float, float, float)>();
        for (int i = 0; i + 1 < stops.Length; i++)
        {
            // Only the last pair may be this close, because the loop ends here, and never the
            // first, because there would be no corner yet to replace.
            if (Vector2.Distance(stops[i], stops[i + 1]) < 90) // straight on to the road that it joins
            {
                // The end of the last part becomes a bend of 40 m, as the road now goes on.
                vias[^1] = (stops[i].X, stops[i].Y, 40);
                vias.Add((stops[i + 1].X, stops[i + 1].Y, 0));
                break;
            }
            var part = surveyor.FindWay(stops[i], heading, stops[i + 1], grade, room);
            var last = V(part[^1].Item1, part[^1].Item2) - V(part[^3].Item1, part[^3].Item2);
            // Degrees from north, clockwise: (1, 1) gives 45 and (-1, 0) gives -90. The direction
            // is taken over the last three corners, so a part needs at least three.
            heading = MathF.Atan2(last.X, last.Y) * 180 / MathF.PI;
            // Later parts drop their first corner, which repeats the end of the part before.
            vias.AddRange(i == 0 ? part : part[1..]);
        }
        surveyor.Avoid(Add(name, kind, [.. vias]).Line);
    }

    static void DrawFarmland()
    {
        Add("Valley Road", RoadClass.Main, (2640, 2020, 0), (2610, 2200, 250), (2500, 2420, 250), (2440, 2700, 250), (2480, 2955, 0));
        Add("Foothill Road", RoadClass.Country, (1560, 1960, 0), (1800, 1965, 200), (2050, 2065, 200), (2330, 2115, 200), (2625, 2140, 0));
        Add("Long Acre", RoadClass.Country, (2570, 2290, 0), (2850, 2370, 220), (3100, 2260, 220), (3330, 2420, 180), (3420, 2720, 220),
            (3260, 3010, 200), (3300, 3310, 0));
        Add("Barley Road", RoadClass.Country, (3370, 2560, 0), (3680, 2740, 220), (3950, 2830, 200), (4260, 2790, 200), (4520, 2850, 0));
        Add("Heron Road", RoadClass.Country, (3560, 1960, 0), (3480, 2130, 150), (3330, 2420, 0));
        Add("Windmill Lane", RoadClass.Country, (2450, 2660, 0), (2760, 2640, 180), (2980, 2800, 180), (3300, 2950, 0));
    }

    static void DrawGrounds()
    {
        Add("Hangar Road", RoadClass.Country, (3560, 1960, 0), (3660, 1925, 60), (3860, 1935, 0));
        // Two corners make one straight of about 1012 m. Taxiway and Windsock Lane start from its
        // ends.
        Add("Runway", RoadClass.DragStrip, (3600, 2010, 0), (4600, 2165, 0));
        Add("Taxiway", RoadClass.Track, (3600, 2010, 0), (3580, 1940, 0));
        Add("Windsock Lane", RoadClass.Country, (4600, 2165, 0), (4760, 2200, 0));

        (float, float, float)[] corners =
        [
            (3720, 2330, 55), (4420, 2395, 70), (4530, 2480, 38), (4440, 2560, 36), (4290, 2500, 45), (4200, 2590, 40), (4280, 2690, 40),
            (4050, 2720, 60), (3960, 2600, 40), (4030, 2490, 35), (3880, 2440, 45), (3800, 2560, 40), (3690, 2520, 50),
        ];
        // Drawn without Add, which makes open lines only and would ease a circuit 8 times, too
        // much for bends of 35 m.
        Drawn.Add(new Road { Name = "Kite Ring", Class = RoadClass.Circuit, Line = Alignment.Draw(corners, true, 3), Closed = true });
        Add("Paddock Road", RoadClass.Country, (3420, 2240, 0), (3640, 2235, 80), (3890, 2250, 50), (3900, 2346, 0));
        Add("Quarry Road", RoadClass.Track, (2510, 2400, 0), (2400, 2420, 60), (2300, 2400, 0));
    }

    public static readonly Vector2 Quarry = V(2270, 2400);
    /// <summary>
    /// The surveyor is given 25 m more, so mountain roads stay off the rim.
    /// </summary>
    public const float QuarryRadius = 150;
}
