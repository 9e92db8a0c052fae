/*
 * Holds the table of named places and the outlines of town quarters, parks and farmland, all in
 * plan metres. A place's kind and sizes steer Placements: the kind decides whether its car park
 * gets a service spot, a spawn point, nitro or a cleared view, and the sizes set the distances
 * there. Outlines are plain corner lists, written as coordinates, through InTown, or as circles
 * from Ring. Places and outlines are not linked, so moving one leaves the other where it was.
 */
using System.Numerics;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Planning;

/// <summary>
/// The order carries meaning, because Place.Serves compares values. The names matter too:
/// Placements.Named writes them as text into the world data, so renaming a member changes that
/// output.
/// </summary>
public enum PlaceKind
{
    /// <summary>
    /// Entries of these kinds in Places give only a position, so their Length and Width stay 0.
    /// </summary>
    Town, Village, Hamlet, Quarter, Mountain, Water, Road, // names on the map
    /// <summary>
    /// A car park of these kinds gets a spawn point, and a teleport point if Teleport is set.
    /// Circuit also gets nitro, as Fuel does.
    /// </summary>
    View, Beach, Light, Harbour, Airfield, Circuit, Quarry, Stadium, Square, // things to see
    /// <summary>
    /// Garage has to stay first and the services have to stay last: a service inserted before it
    /// would not count as serving, and a sight added after it would. Garage is also the one service
    /// whose car park gets a spawn point; PlaceOnLots skips the others before it looks at Teleport.
    /// </summary>
    Garage, Showroom, Fuel, Wash, Oil, Repair, Customise, Upgrade, Suspension, // services
}

/// <param name="Length">metres of the car park along the road; 0 for none</param>
/// <param name="Teleport">players can travel here from the menu</param>
/// <param name="Yard">metres of level ground behind the car park, along the road and away from it, for the sight that gave the place its name</param>
public sealed record Place(string Name, PlaceKind Kind, float X, float Z, float Length = 0, float Width = 0, bool Teleport = false,
    Vector2 Yard = default)
{
    /// <summary>
    /// Without Plan.Origin: Home Garage is at (2860, 1040) here and at (4652, 2576) in the world.
    /// </summary>
    public Vector2 Position => V(X, Z);
    public bool Serves => Kind >= PlaceKind.Garage;
    /// <summary>
    /// Placements then keeps trees away on the outlook side, unless the outlook is towards the
    /// road. Clearing starts at Width / 2 + Yard.Y + 5 metres from the centre, so 15 m for Eagle
    /// View and 25 m for Wave Organ.
    /// </summary>
    public bool HasView => Kind is PlaceKind.View or PlaceKind.Light or PlaceKind.Beach or PlaceKind.Harbour;
}

/// <summary>
/// The character of an area outlined in Quarters. PlaceKind.Quarter is something else, a name on
/// the map, and nothing here ties the two together.
/// </summary>
public enum Quarter { Centre, Suburb, Industry, Village, Resort }

public static partial class Plan
{
    /// <summary>
    /// Names are used as keys and as output: PlaceFirstArrivals looks up "Silver Strand" among the
    /// car parks and throws if it is missing, so that entry needs its name and a car park.
    /// </summary>
    public static readonly Place[] Places =
    [
        new("Port Corvessa", PlaceKind.Town, 2620, 1205),
        new("Kittiwake Cove", PlaceKind.Village, 2420, 2960),
        new("Barley Cross", PlaceKind.Hamlet, 3400, 2600),
        new("Saltmarsh", PlaceKind.Hamlet, 4560, 1240),
        new("Northmill", PlaceKind.Hamlet, 3290, 2980),
        new("Eastmere", PlaceKind.Hamlet, 4440, 2860),
        new("Orchard Heights", PlaceKind.Quarter, 3400, 1480),
        new("Weavers Hill", PlaceKind.Quarter, 1990, 1330),
        new("Iron Quay", PlaceKind.Quarter, 1830, 640),
        new("The Anvil", PlaceKind.Mountain, 1330, 2640),
        new("Badger Hill", PlaceKind.Mountain, 900, 1240),

        new("Crown Square", PlaceKind.Square, 2690, 1300, 44, 26, true, V(40, 22)),
        new("Harbour Steps", PlaceKind.Harbour, 2560, 960, 46, 20, true),
        new("Eagle View", PlaceKind.View, 1720, 2670, 40, 20, true),
        new("Anvil Gate", PlaceKind.View, 1575, 1930, 40, 20),
        new("Cliff Terrace", PlaceKind.View, 700, 2800, 30, 15),
        new("Selkie View", PlaceKind.View, 470, 1380, 36, 18),
        new("Fishmarket", PlaceKind.Harbour, 2480, 2975, 46, 22, true, V(40, 10)),
        new("Heron Sands", PlaceKind.Beach, 3850, 2980, 46, 20),
        new("Silver Strand", PlaceKind.Beach, 3700, 445, 60, 22, true),
        new("Glass Lagoon", PlaceKind.View, 4180, 585, 40, 20),
        new("Lantern Cape", PlaceKind.Light, 4880, 960, 36, 18, true),
        new("Westwind Field", PlaceKind.Airfield, 3800, 1930, 70, 34, true),
        new("Kite Ring Paddock", PlaceKind.Circuit, 3700, 2285, 70, 34, true, V(62, 20)),
        new("Redcut Quarry", PlaceKind.Quarry, 2420, 2415, 40, 22, true, V(40, 18)),
        new("Corvessa Arena", PlaceKind.Stadium, 2060, 1250, 70, 34, Yard: V(107, 83)),
        new("Container Yard", PlaceKind.Harbour, 1850, 590, 80, 40, true),
        new("Badger Hill Top", PlaceKind.View, 900, 1280, 30, 16),
        new("North Point", PlaceKind.View, 3200, 3320, 36, 18),

        new("Skywatch Observatory", PlaceKind.View, 1960, 2720, 34, 18, Yard: V(26, 20)),
        new("Big Wheel Pier", PlaceKind.Beach, 3060, 700, 44, 22, true),
        new("Old Salt Works", PlaceKind.Quarry, 4130, 960, 36, 20, Yard: V(40, 16)),
        new("Windmill Ridge", PlaceKind.View, 2820, 2645, 32, 16),
        new("Marsh Bird Hide", PlaceKind.View, 4420, 1400, 30, 16, Yard: V(14, 12)),
        new("Pinewood Rally Start", PlaceKind.Circuit, 1130, 800, 36, 20, Yard: V(40, 18)),
        new("Foothill Drive-in", PlaceKind.Square, 2250, 2090, 60, 34, Yard: V(36, 10)),
        new("East Gate Scrapyard", PlaceKind.Quarry, 3960, 1420, 40, 28, Yard: V(42, 22)),
        new("Puffin Ledge", PlaceKind.View, 1560, 3230, 26, 14),
        new("Halfway Rest", PlaceKind.View, 1640, 2240, 26, 14),
        new("Gannet Gate", PlaceKind.View, 390, 2250, 30, 15),
        new("Smugglers Steps", PlaceKind.View, 760, 820, 30, 16),
        new("Wave Organ", PlaceKind.View, 4745, 2440, 30, 16, Yard: V(26, 12)),
        new("Lighthouse Tea Room", PlaceKind.View, 4560, 1650, 32, 16, Yard: V(30, 18)),

        new("Home Garage", PlaceKind.Garage, 2860, 1040, 40, 24),
        new("Corvessa Motors", PlaceKind.Showroom, 2610, 1560, 50, 30),
        new("Anchor Fuel", PlaceKind.Fuel, 2330, 960, 34, 22),
        new("Motorway Services", PlaceKind.Fuel, 2610, 1640, 40, 26),
        new("Cove Fuel", PlaceKind.Fuel, 2450, 2800, 34, 22),
        new("Strand Fuel", PlaceKind.Fuel, 3450, 430, 34, 22),
        new("Eastern Fuel", PlaceKind.Fuel, 4500, 1540, 34, 22),
        new("Anvil Fuel", PlaceKind.Fuel, 1600, 1500, 34, 22),
        new("Bubble Wash", PlaceKind.Wash, 3310, 1300, 30, 20),
        new("Quayside Wash", PlaceKind.Wash, 1650, 900, 30, 20),
        new("Black Drop Oil", PlaceKind.Oil, 1640, 1000, 28, 18),
        new("Orchard Oil", PlaceKind.Oil, 3580, 1560, 28, 18),
        new("Dockside Repairs", PlaceKind.Repair, 1900, 720, 34, 24),
        new("Valley Repairs", PlaceKind.Repair, 2480, 2500, 30, 20),
        new("Paint & Chrome", PlaceKind.Customise, 2100, 860, 34, 24),
        new("Strand Customs", PlaceKind.Customise, 3390, 440, 34, 24),
        new("Boiler Street Tuning", PlaceKind.Upgrade, 1470, 800, 34, 24),
        new("Hangar Nine", PlaceKind.Upgrade, 3720, 1930, 34, 24),
        new("Low & High", PlaceKind.Suspension, 2160, 780, 30, 22),
        new("Paddock Suspension", PlaceKind.Suspension, 3560, 2250, 30, 22),
    ];

    /// <summary>
    /// Village rings repeat coordinates by hand instead of reading Places. The one for Eastmere is
    /// centred on (4480, 2850), 40 m east of the name at (4440, 2860).
    /// </summary>
    public static readonly (Quarter Kind, Vector2[] Corners)[] Quarters =
    [
        (Quarter.Centre, [InTown(-3.5f, -2.7f), InTown(0, -2.75f), InTown(3.5f, -2.8f), InTown(3.5f, 2.4f), InTown(2.4f, 3.5f),
            InTown(-2.4f, 3.5f), InTown(-3.5f, 2.4f)]),
        (Quarter.Suburb, [V(3110, 1060), V(3700, 1040), V(3770, 1330), V(3660, 1670), V(3060, 1680), V(3060, 1300)]),
        (Quarter.Suburb, [V(1770, 1010), V(2230, 1020), V(2250, 1480), V(1770, 1480)]),
        (Quarter.Industry, [V(1380, 330), V(2300, 290), V(2300, 640), V(2230, 990), V(1380, 990)]),
        (Quarter.Village, Ring(2430, 2940, 250)), (Quarter.Village, Ring(3400, 2600, 130)), (Quarter.Village, Ring(4560, 1240, 140)),
        (Quarter.Village, Ring(3290, 2980, 110)), (Quarter.Village, Ring(4480, 2850, 120)),
        (Quarter.Resort, [V(3300, 380), V(3900, 430), V(3900, 540), V(3300, 500)]),
    ];

    /// <summary>
    /// In InTown's units each park measures 0.84 by 0.76 and lies between whole numbers on both
    /// axes, such as -1.92 to -1.08, without touching them.
    /// </summary>
    public static readonly Vector2[][] Parks =
    [
        [InTown(-1.92f, 0.14f), InTown(-1.08f, 0.14f), InTown(-1.08f, 0.9f), InTown(-1.92f, 0.9f)],
        [InTown(2.08f, -0.9f), InTown(2.92f, -0.9f), InTown(2.92f, -0.14f), InTown(2.08f, -0.14f)],
    ];

    /// <summary>Open farmland: corners.</summary>
    public static readonly Vector2[][] Fields =
    [
        [V(2480, 2030), V(3480, 2000), V(3640, 2230), V(3660, 2700), V(4500, 2800), V(4380, 3000), V(3850, 2900), V(3560, 3010),
            V(3350, 3230), V(2880, 3170), V(2560, 2880), V(2520, 2500)],
        [V(3760, 950), V(4500, 960), V(4480, 1150), V(3950, 1560), V(3760, 1600)],
        [V(1180, 560), V(1380, 560), V(1360, 1000), V(1560, 1020), V(1520, 1600), V(1120, 1560), V(1300, 1100)],
    ];

    /// <summary>The vineyards that gave Vine Road its name.</summary>
    public static Vector2[] WineCountry => Fields[1];

    /// <summary>
    /// Ten corners, 36 degrees apart, with the first not repeated at the end. The radius reaches
    /// the corners only; the sides cut inside the circle, to about 124 m from the centre for a
    /// radius of 130.
    /// </summary>
    static Vector2[] Ring(float x, float z, float radius) => [.. Enumerable.Range(0, 10).Select(i => V(x, z) + Heading(i * 36) * radius)];
}
