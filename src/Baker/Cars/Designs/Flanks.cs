/*
 * Lists the creases, trims and openings of flanks and bonnets, one list per body style. Points are
 * in centimetres and negative values of "ahead" lie behind the middle of the car, while heights
 * and widths of folds are in metres. Upper folds on the flank spread widest above their line, and
 * the low ones near the sill widest below it, which decides which side catches light and which
 * shadow. A Mouth needs its part set here, since it would otherwise belong to the front bumper.
 */
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Designs;

/// <summary>
/// The lines that run along the flanks and over the bonnets: "ahead,up" on the side sheet, "across,ahead" on the top sheet.
/// </summary>
static class Flanks
{
    /// <summary>
    /// The upper fold drops 10 cm from tail to nose, from 84 to 74, and the lower one 9 cm, which
    /// gives the flank its wedge. No fold names a fade, so all use 0.35.
    /// </summary>
    public static readonly Drawn[] Hatch =
    [
        new Fold(Sheet.Flank, "-195,84 -60,80 60,76 150,74", 0.018f, 0.16f, 0.045f),
        new Fold(Sheet.Flank, "-92,47 0,42 86,38", 0.018f, 0.05f, 0.14f),
        new Fold(Sheet.Top, "50,95 42,180", 0.008f, 0.03f, 0.25f),
    ];

    /// <summary>
    /// The semicolon splits the chrome strip into two pieces with a 2 cm gap from -1 to 1, so each
    /// can go to the door beneath it. The inner bonnet fold is about half as high as the outer one.
    /// </summary>
    public static readonly Drawn[] Saloon =
    [
        new Fold(Sheet.Flank, "-235,88 -100,85 60,80 205,70", 0.020f, 0.18f, 0.045f, 0.5f),
        new Fold(Sheet.Flank, "-100,46 0,40 95,37", 0.018f, 0.045f, 0.16f),
        new Fold(Sheet.Top, "56,95 44,205", 0.009f, 0.03f, 0.25f),
        new Fold(Sheet.Top, "26,95 20,205", 0.005f, 0.03f, 0.2f),
        new Strip(Sheet.Flank, "-97,36.5 -1,35;1,35 90,33.5", Surface.Chrome, 0.005f, 0.005f) { OnDoors = true },
    ];

    /// <summary>
    /// The upper fold is almost level, 8 cm lower after 440 cm. The chrome strip repeats Saloon's
    /// figures as a record of its own, so a change there does not reach this one.
    /// </summary>
    public static readonly Drawn[] Estate =
    [
        new Fold(Sheet.Flank, "-235,84 60,82 205,76", 0.018f, 0.20f, 0.05f, 0.5f),
        new Fold(Sheet.Flank, "-100,42 95,38", 0.018f, 0.05f, 0.14f),
        new Fold(Sheet.Top, "54,95 46,205", 0.009f, 0.03f, 0.25f),
        new Strip(Sheet.Flank, "-97,36.5 -1,35;1,35 90,33.5", Surface.Chrome, 0.005f, 0.005f) { OnDoors = true },
    ];

    /// <summary>
    /// The main fold falls 36 cm between -140 and 80. The second runs above it and overlaps it from
    /// -140 to -60, with about 6 cm between them at the rear end, so moving either line alters that
    /// gap.
    /// </summary>
    public static readonly Drawn[] Coupe =
    [
        new Fold(Sheet.Flank, "-140,76 -70,70 0,58 80,40", 0.029f, 0.20f, 0.05f, 0.4f),
        new Fold(Sheet.Flank, "-205,80 -120,82 -60,78", 0.022f, 0.12f, 0.05f),
        new Fold(Sheet.Top, "52,88 40,205", 0.012f, 0.03f, 0.25f),
    ];

    /// <summary>
    /// The upper fold peaks at 88 near the rear wheel and drops 10 cm by -60. On the bonnet, equal
    /// "across" values keep the fold parallel to the car's axis, and the short fade of 0.15 holds
    /// its height nearly to the ends.
    /// </summary>
    public static readonly Drawn[] Muscle =
    [
        new Fold(Sheet.Flank, "-235,84 -130,88 -60,78 80,76 215,74", 0.025f, 0.14f, 0.05f, 0.3f),
        new Fold(Sheet.Flank, "-92,48 90,42", 0.022f, 0.05f, 0.16f),
        new Fold(Sheet.Top, "46,72 46,215", 0.020f, 0.03f, 0.5f, 0.15f),
    ];

    /// <summary>
    /// The plastic strip has a half width of 0.030, so it makes a band 6 cm tall along the line of
    /// the lower fold. Its gap lies from -6 to -2 and not around 0 as on Saloon.
    /// </summary>
    public static readonly Drawn[] Suv =
    [
        new Fold(Sheet.Flank, "-220,104 0,101 205,94", 0.022f, 0.18f, 0.05f, 0.4f),
        new Fold(Sheet.Flank, "-95,58 95,54", 0.025f, 0.05f, 0.16f),
        new Fold(Sheet.Top, "58,95 52,210", 0.014f, 0.03f, 0.3f, 0.2f),
        new Strip(Sheet.Flank, "-90,57 -6,56;-2,56 80,55", Surface.Plastic, 0.030f, 0.010f) { OnDoors = true },
    ];

    /// <summary>
    /// The patch is a groove 1.6 cm wide, sunk 1.2 cm by its negative lift. Its rounding is 0
    /// because the default radius of 2 cm would be larger than the groove is wide.
    /// </summary>
    public static readonly Drawn[] Pickup =
    [
        // cab and bed are two boxes
        new Fold(Sheet.Flank, "-270,104 235,100", 0.018f, 0.12f, 0.04f, 0.2f),
        new Fold(Sheet.Flank, "-120,62 120,60", 0.022f, 0.05f, 0.16f),
        new Fold(Sheet.Top, "52,100 52,235", 0.024f, 0.03f, 0.6f, 0.15f),
        new Patch(Sheet.Flank, "-57.8,40 -56.2,40 -56.2,116 -57.8,116", Surface.Paint, 0.3f) { Round = 0, Lift = -0.012f },
    ];

    /// <summary>
    /// The lower fold dips to 38 at the middle and rises again to 44 in front. The upper one stops
    /// at -20 and fades over a longer stretch, 0.6, so that it dissolves into the flank.
    /// </summary>
    public static readonly Drawn[] Electric =
    [
        new Fold(Sheet.Flank, "-225,90 -120,86 -20,74", 0.022f, 0.16f, 0.06f, 0.6f),
        new Fold(Sheet.Flank, "-110,40 0,38 112,44", 0.025f, 0.06f, 0.20f),
        new Fold(Sheet.Top, "52,105 46,205", 0.007f, 0.05f, 0.3f),
    ];

    /// <summary>
    /// A single fold shapes the flank: it climbs to 78 at -110, then sinks 30 cm on its way to 85
    /// ahead.
    /// </summary>
    public static readonly Drawn[] Roadster =
    [
        new Fold(Sheet.Flank, "-190,74 -110,78 -40,72 40,60 85,48", 0.025f, 0.18f, 0.055f, 0.4f),
        new Fold(Sheet.Top, "36,80 28,180", 0.010f, 0.04f, 0.25f),
    ];

    /// <summary>
    /// The intake begins at -96, where the fold also starts, so the two should move together.
    /// Louvres spreads 7 blades evenly from -122 to -62, one every 60 / 6 = 10 cm, each reaching 42
    /// across and 4 further ahead at its outer end. It divides by the count less one, so it needs
    /// at least two blades.
    /// </summary>
    public static readonly Drawn[] Supercar =
    [
        new Fold(Sheet.Flank, "-96,71 -40,66 20,52 92,34", 0.034f, 0.22f, 0.05f, 0.35f),
        new Mouth(Sheet.Flank, "-96,40 -58,44 -34,64 -62,70 -94,74", Fill.Empty, 0.10f) { Part = PartName.Body, Round = 0.02f },
        new Fold(Sheet.Top, "44,112 20,215", 0.016f, 0.03f, 0.25f),
        .. Louvres(-122, -62, 7, 42),
    ];

    // the electric one: a slit for air, and a crease that runs the other way round
    public static readonly Drawn[] Arc =
    [
        new Fold(Sheet.Flank, "-100,58 -20,44 92,40", 0.030f, 0.05f, 0.20f, 0.4f),
        new Fold(Sheet.Flank, "-150,80 0,74 92,72", 0.014f, 0.14f, 0.05f),
        new Mouth(Sheet.Flank, "-92,60 -44,62 -60,68 -94,70", Fill.Empty, 0.08f) { Part = PartName.Body, Round = 0.02f },
        new Fold(Sheet.Top, "44,112 20,215", 0.016f, 0.03f, 0.25f),
    ];

    // air vents in the bonnet
    public static readonly Drawn[] Vents = [new Mouth(Sheet.Top, "30,120 50,113 52,127 33,137", Fill.Bars, 0.03f) { Part = PartName.Bonnet,
        Round = 0.02f,
        Pitch = 0.035f }];

    /// <summary>Blades across the engine cover.</summary>
    static IEnumerable<Drawn> Louvres(float from, float to, int count, float half) =>
        Enumerable.Range(0, count).Select(i => from + (to - from) * i / (count - 1)).Select(z
            => new Strip(Sheet.Top, $"0,{z} {half},{z + 4}", Surface.Plastic, 0.016f, 0.016f) { Part = PartName.Boot });
}
