/*
 * Lamps, grilles, plates and lettering for the backs of the cars, as arrays that Fleet spreads
 * into the Drawings of each design. Points are "across,height", counted from the middle of the car
 * and from the ground; a semicolon starts a new line and "o" a circle with its radius. A shape is
 * drawn for one side and appears on both, so those that begin at -10 run past the middle and leave
 * no gap there. Part and the highest point decide what a body kit removes: whatever belongs to the
 * rear bumper and ends more than 3 cm below BumperRear. Some arrays serve two cars, so redrawing
 * one changes both.
 */
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Designs;

/// <summary>The rear ends, drawn by hand in centimetres on the rear sheet.</summary>
static class Tails
{
    /// <summary>
    /// Builds the opening low in the rear bumper, with fins unless the caller asks for another
    /// fill. Part has to be the rear bumper, since the kits find the drawings they replace by it;
    /// without it, the kit's diffuser would be laid over this one. For the same reason the shape
    /// must stay low: on Hatch it ends at 43 cm, under the limit of 0.62 * 100 - 3 = 59. A larger
    /// pitch sets the fins further apart, as 0.17 does for Coupe.
    /// </summary>
    static Mouth Valance(string shape, Fill fill = Fill.Fins, float pitch = 0.14f)
        => new(Sheet.Rear, shape, fill, 0.05f) { Part = PartName.RearBumper, Pitch = pitch, Bold = 0.005f, Round = 0.022f };

    // tall lamps on the corners
    public static readonly Drawn[] Hatch =
    [
        new Light(Sheet.Rear, "72,66 92,68 104,74 100,94 78,94 74,84")
        { Lines = "77,70 80,91 97,91", Half = 0.009f, Cells = "88,75,9,4", Amber = "90,82,9,4", Depth = 0.025f },
        Valance("-10,31 50,31 56,42 -10,43"),
    ];

    // slim, with a hook, joined by chrome
    public static readonly Drawn[] Saloon =
    [
        new Light(Sheet.Rear, "38,88 84,87 112,90 112,96 80,97 40,96")
        { Lines = "41,90 84,89.2 108,92;41,90 41,94.5", Half = 0.007f, Cells = "56,93.6,8,2.5 66,93.8,8,2.5 76,94,8,2.5", Depth = 0.025f },
        new Strip(Sheet.Rear, "0,92 37,92", Surface.Chrome, 0.007f, 0.005f),
        Valance("-10,31 60,31 66,43 -10,45"),
    ];

    // boomerangs that climb the pillars
    public static readonly Drawn[] Estate =
    [
        new Light(Sheet.Rear, "50,80 88,79 110,83 108,101 94,101 90,89 52,88")
        { Lines = "53,84 93,84 101,87 101,98.5", Half = 0.011f, Depth = 0.025f, Round = 0.022f },
        Valance("-10,31 58,31 62,41 -10,42"),
    ];

    // one thin line with hooks, below it a black mesh
    public static readonly Drawn[] Coupe =
    [
        new Light(Sheet.Rear, "-10,80 90,80 112,84 112,89 90,87 -10,86.5")
        { Lines = "0,83.2 90,83.4 108,86;88,85.5 84,81.5", Half = 0.007f, Depth = 0.02f, Round = 0.012f },
        new Mouth(Sheet.Rear, "-10,52 62,52 76,62 72,74 -10,74", Fill.Honeycomb, 0.03f) { Part = PartName.RearBumper, Round = 0.022f },
        Valance("-10,26 64,26 74,40 -10,43", Fill.Fins, 0.17f),
        new Mouth(Sheet.Rear, "86,34 100,38 102,56 96,55", Fill.Empty, 0.03f) { Part = PartName.RearBumper },
    ];

    // five leaning bars in a black band
    public static readonly Drawn[] Muscle =
    [
        new Light(Sheet.Rear, "40,78 94,78 96,91 38,91")
        { Lines = "46,79.5 44,89.5;56,79.5 54,89.5;66,79.5 64,89.5;76,79.5 74,89.5;86,79.5 84,89.5", Half = 0.022f, Depth = 0.02f,
            Round = 0.012f },
        new Patch(Sheet.Rear, "-10,76 98,76 100,93 -10,93") { Round = 0.014f },
        Valance("-10,29 66,29 70,42 -10,42"),
    ];

    // brackets
    public static readonly Drawn[] Suv =
    [
        new Light(Sheet.Rear, "58,92 88,91 110,94 108,109 86,109 60,107")
        { Lines = "84,94 62,94.5 63,104.5 85,106.5", Half = 0.009f, Amber = "94,100,9,6", Depth = 0.03f, Round = 0.022f },
        new Patch(Sheet.Rear, "-10,98 57,98 58,103 -10,103") { Round = 0.012f },
        new Patch(Sheet.Rear, "-10,33 54,34 60,43 -10,44", Surface.Steel, 1) { Part = PartName.RearBumper, Lift = 0.010f },
    ];

    // upright blocks on the bed, a pressed name on the gate
    public static readonly Drawn[] Pickup =
    [
        new Light(Sheet.Rear, "82,78 104,79 105,112 82,112")
        { Lines = "86,82 86,108;100,82 100,108", Half = 0.012f, Amber = "93,95,7,6", Depth = 0.03f, Round = 0.014f },
        new Letters(Sheet.Rear, "0,97", "CORVANE", 0.085f) { Surface = Surface.Paint, Wide = 2.1f, Bold = 0.1f, Tone = 0.05f },
        new Patch(Sheet.Rear, "-10,47 99,47 105,50 105,59 99,62 -10,62", Surface.Chrome, 1) { Part = PartName.RearBumper, Lift = 0.05f,
            Round = 0.02f },
    ];

    // a row of dashes from corner to corner
    public static readonly Drawn[] Electric =
    [
        new Light(Sheet.Rear, "-10,88 92,88 114,91 114,95 92,94 -10,94")
        { Lines = string.Join(';', Enumerable.Range(0, 13).Select(i => $"{i * 8 + 1.2},91 {i * 8 + 6.8},91")), Half = 0.011f,
            Depth = 0.018f,
            Round = 0.012f },
        Valance("-10,29 60,29 68,40 -10,41"),
    ];

    // two pairs of round lamps
    public static readonly Drawn[] Roadster =
    [
        new Light(Sheet.Rear, "o 76,71,6.6") { Ring = 0.012f, Half = 0.007f, Eyes = "76,71,2.6", Depth = 0.03f, Round = 0.02f },
        new Light(Sheet.Rear, "o 59,71,6.6") { Ring = 0.012f, Half = 0.007f, Eyes = "59,71,2.6", Depth = 0.03f, Round = 0.02f },
        Valance("-10,26 50,26 56,36 -10,38"),
    ];

    // the whole tail is a grille, with two sharp frames of light
    public static readonly Drawn[] Supercar =
    [
        new Mouth(Sheet.Rear, "-10,50 84,52 98,66 94,82 -10,84", Fill.Honeycomb, 0.03f) { Part = PartName.RearBumper, Round = 0.02f },
        new Light(Sheet.Rear, "o 70,70,5") { Behind = true, Lines = "48,76 92,78 86,66 64,66;52,73 60,66", Half = 0.008f, Depth = 0.004f },
        Valance("-10,29 72,29 84,42 -10,45", Fill.Fins, 0.19f),
    ];

    /// <summary>
    /// One lamp across the whole tail, 74 to 90 cm high, with six cells on each side: three across
    /// at 60, 67 and 74, in rows at 85 and 79. Steps of 7 and 6 are wider than the cells' 4.6,
    /// which keeps them apart. The plate, centred at 50.5, needs the room between the valance's top
    /// at 40 and the lamp's lower edge at 74.
    /// </summary>
    public static readonly Drawn[] Dot =
    [
        new Light(Sheet.Rear, "-10,74 80,74 92,78 90,90 -10,90")
        { Cells = "60,85,4.6,4.6 67,85,4.6,4.6 74,85,4.6,4.6 60,79,4.6,4.6 67,79,4.6,4.6 74,79,4.6,4.6", Depth = 0.025f, Round = 0.03f },
        Valance("-10,31 48,31 52,40 -10,40"),
    ];

    /// <summary>
    /// The outline is one closed loop: out along the upper edge to 108,80, down to the hook's foot
    /// at 60, then back along the lower edge, so the points must keep this order. Over the middle
    /// the band is 4 cm tall, from 69 to 73, and the line of light runs at 71, halfway; further out
    /// it climbs to 97,77 and turns down to 99,64 inside the hook. If the band moves, Lines must
    /// move with it.
    /// </summary>
    public static readonly Drawn[] Arc =
    [
        new Light(Sheet.Rear, "-10,73 60,73 100,80 108,80 100,60 94,60 92,74 60,69 -10,69")
        { Lines = "0,71 60,71 97,77 99,64", Half = 0.007f, Depth = 0.015f, Round = 0.014f },
        Valance("-10,29 72,29 84,45 -10,48", Fill.Fins, 0.15f),
    ];
}
