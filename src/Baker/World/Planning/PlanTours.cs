/*
 * Holds the tours and the wished places of jumps as plain map positions. Nothing ties them to the
 * roads by name: they were set beside the lines drawn by DrawRoads, so when a road moves, the
 * stops along it have to be moved by hand. Only those given through InTown follow the town's grid.
 */
using System.Numerics;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Planning;

/// <summary>A drive that shows much of the island.</summary>
/// <param name="Stops">places that it passes, in order, by the quickest roads between them</param>
public sealed record TourPlan(string Name, params Vector2[] Stops);

public static partial class Plan
{
    /// <summary>
    /// The order of stops gives the direction. A tour that ends on its first stop is a lap; Kite
    /// Ring needs only that one stop, given twice. Crown Lap has to respect one-way streets: it
    /// goes south on Silver Street (1, 1.5 to -1.5), along the Promenade and north on Copper Street
    /// (-1), so reversing its stops would send it against the traffic.
    /// </summary>
    public static readonly TourPlan[] Tours =
    [
        new("Up the Eagle Stairs", V(1640, 1962), V(1800, 2016), V(1750, 2640)),
        new("Skyline Drop", V(1740, 2650), V(1960, 2690), V(2330, 2965)),
        new("Cliff Run", V(2330, 2965), V(1500, 3255), V(620, 2710), V(400, 1900)),
        new("Under the Anvil", V(1600, 1450), V(1380, 2200), V(620, 2710)),
        new("Silver Strand", V(1850, 540), V(2600, 440), V(3950, 505), V(4800, 880)),
        new("Round the Lantern", V(4560, 760), V(4890, 990), V(4600, 1330)),
        new("Crown Lap", InTown(1, 1.5f), InTown(1, -1.5f), InTown(-0.5f, -2.8f), InTown(-1, 1.5f), InTown(0, 3),
            InTown(1, 1.5f)),
        new("Iron Quay Slide", V(1850, 720), V(2190, 660), V(2050, 560), V(1760, 640), V(1850, 720)),
        new("Long Acre", V(2470, 2550), V(2700, 2345), V(3200, 2300), V(3410, 2700), V(2900, 2740), V(2470, 2550)),
        new("Kite Ring", V(4000, 2355), V(4000, 2355)),
        new("Motorway Mile", V(1150, 1630), V(2250, 1790), V(4000, 1690)),
        new("Orchard Crescents", V(3290, 1270), V(3240, 1470), V(3570, 1540), V(3620, 1270), V(3380, 1160)),
        new("Weavers Hill", V(1960, 1130), V(2080, 1250), V(1960, 1375), V(1860, 1200), V(1960, 1130)),
        new("Pinewood Slide", V(1010, 750), V(1290, 950), V(1100, 1180), V(760, 1240)),
        new("Runway Quarter", V(3680, 2022), V(4560, 2159)),
        new("Heron Bay", V(2560, 2980), V(3300, 3310), V(3850, 2965), V(4480, 2920)),
        new("Grand Tour", V(3600, 440), V(4600, 1450), V(4760, 2150), V(3850, 2965), V(2330, 2965), V(1500, 3255),
            V(400, 1900), V(750, 830), V(2600, 440), V(3600, 440)),
    ];

    /// <summary>Where the plan wants jumps; the generator finds room for the run-up.</summary>
    public static readonly Vector2[] Jumps =
    [
        V(3300, 3100), V(2760, 2330), V(3950, 2130), V(4350, 2200), V(1860, 380), V(4100, 1200), V(3120, 380), V(4250, 520), V(2980, 2520),
            V(1300, 1300), V(3700, 2600), V(3250, 720),
    ];
}
