using System.Numerics;
using static Kestrava.Baker.World.Geometry;

namespace Kestrava.Baker.World.Planning;

public readonly record struct Hill(float X, float Z, float Radius, float Height);

/// <summary>
/// The part of the island that is designed by hand: its size, its shape, its roads and its places. Everything else is computed. Plan coordinates are metres
/// from the south-west corner of the map rectangle; world coordinates add <see cref="Origin"/>.
/// </summary>
public static partial class Plan
{
    public const int Seed = 20;
    public const float ChunkSize = 256;
    public const int ChunksEast = 20, ChunksNorth = 14;
    public const float Width = ChunksEast * ChunkSize, Depth = ChunksNorth * ChunkSize; // 5,120 by 3,584 m
    public static readonly Vector2 Origin = new(7 * ChunkSize, 6 * ChunkSize);          // 1,792 and 1,536

    public static readonly Vector2[] Coast =
    [
        V(340, 1390), V(450, 1425), V(640, 1400), V(810, 1470), V(640, 1495), V(440, 1520), V(290, 1600), // the inlet
        V(210, 1800), V(230, 2200), V(380, 2600), V(640, 2950), V(1050, 3230), V(1500, 3370), V(1950, 3350),
        V(2200, 3230), V(2320, 3090), V(2480, 3080), V(2600, 3230),                                    // the fishing cove
        V(2830, 3400), V(3150, 3480), V(3420, 3440), V(3570, 3290), V(3700, 3130), V(3860, 3080), V(4010, 3130), V(4120, 3290),
        V(4300, 3340), V(4500, 3210), V(4620, 2980), V(4770, 2720), V(4940, 2430), V(4900, 2150), V(4750, 1980), V(4690, 1760),
        V(4780, 1560), V(4700, 1450), V(4500, 1420), V(4330, 1350), V(4490, 1310), V(4730, 1340), V(4860, 1200), // the estuary
        V(4970, 980), V(4900, 800),                                                                     // the cape
        V(4700, 700), V(4450, 560), V(4100, 440), V(3700, 370), V(3350, 330), V(3050, 320), V(2900, 390), // the beach
        V(2900, 540), V(3000, 680), V(2950, 820), V(2800, 890), V(2600, 895), V(2430, 850), V(2320, 740), // the harbour
        V(2290, 560), V(2250, 400), V(2050, 330), V(1700, 310), V(1350, 320), V(1050, 400), V(800, 560), V(600, 800), V(430, 1100),
    ];

    /// <summary>Heights before the water has worn them down by about a quarter.</summary>
    public static readonly Hill[] Hills =
    [
        new(1180, 2700, 950, 400), new(1780, 2850, 620, 210), new(640, 2350, 640, 170), new(2130, 2480, 460, 130),
        new(900, 1250, 620, 90), new(3300, 2850, 800, 55), new(4250, 2500, 700, 60), new(4820, 1020, 330, 70),
        new(3380, 1560, 520, 50), new(3800, 1000, 420, 30), new(1700, 1500, 500, 35),
    ];

    /// <summary>Rock that water hardly wears: the open slope under the hairpins.</summary>
    public static readonly Hill HardRock = new(1640, 2270, 430, 0);

    /// <summary>Level ground for buildings that need it: corners, height above the sea (0 takes the mean of the ground).</summary>
    public static readonly (Vector2[] Corners, float Height)[] LevelGround =
    [
        (Box(V(4110, 2040), Heading(81.2f), 1180, 190), 0),                                                  // airfield
        ([V(1400, 330), V(2300, 290), V(2300, 640), V(2240, 800), V(1700, 800), V(1400, 640)], 3.4f),        // docks
    ];

    /// <summary>Concrete in and in front of the hangars of the airfield.</summary>
    public static readonly Vector2[] Apron = Box(V(3978, 1939), Heading(81.2f), 108, 60);

    /// <summary>Water with straight walls, cut into the quays.</summary>
    public static readonly Vector2[][] Basins =
    [
        [V(2010, 200), V(2130, 200), V(2130, 480), V(2010, 480)],
        [V(1600, 200), V(1720, 200), V(1720, 420), V(1600, 420)],
    ];

    /// <summary>Walls in the sea that keep the harbour calm.</summary>
    public static readonly Vector2[][] Moles =
    [
        [V(2910, 400), V(2900, 420), V(2790, 350), V(2740, 290), V(2755, 280), V(2805, 335)],
        [V(2280, 330), V(2290, 290), V(2400, 270), V(2402, 285), V(2300, 310)],
    ];

    /// <summary>Salt water behind the beach; the beach road runs between it and the sea.</summary>
    public static readonly Vector2[] Lagoon =
    [
        V(3470, 590), V(3560, 545), V(3760, 565), V(4000, 640), V(4230, 735), V(4400, 790), V(4420, 860), V(4290, 905), V(4100, 850),
        V(3930, 800), V(3760, 800), V(3620, 740), V(3500, 690),
    ];

    public static readonly Vector2 HarbourCentre = V(2640, 620);
    public static readonly Vector2 Fairway = V(2600, 440); // where ships pass under the bridge
    public static readonly Vector2 BeachCentre = V(3800, 400);

    /// <summary>Land of its own, off the coast.</summary>
    public static readonly Hill[] Islets =
    [
        new(2760, 190, 60, 0), new(4900, 560, 45, 0), new(130, 2500, 40, 0), new(560, 3330, 70, 0), new(640, 3250, 40, 0),
            new(2390, 3400, 45, 0),
    ];

    /// <summary>Where the land ends in a cliff instead of a beach: place, reach, height.</summary>
    public static readonly Hill[] Cliffs =
    [
        new(250, 1900, 900, 45), new(900, 3150, 900, 55), new(1600, 3360, 500, 40), new(3500, 3400, 800, 28),
        new(4900, 1000, 380, 35), new(4850, 2300, 450, 18), new(600, 900, 500, 25),
    ];
}
