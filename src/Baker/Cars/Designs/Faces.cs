/*
 * Holds the front ends as lists of shapes, one half of the car each, with a start at -10 for
 * shapes that cross the middle. Points are in centimetres, but depths, pitches, radii and line
 * widths are in metres, so 0.05 beside a point of 50 means 5 cm. Order matters twice: static
 * fields are filled from top to bottom, so hatchEyes must stand before the two lists that spread
 * it, and Saloon before FastSaloon, which takes its lamp as Saloon[1]. Those records are shared,
 * so editing one changes both faces, and inserting a shape ahead of Saloon's lamp would hand
 * FastSaloon the wrong one.
 */
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Designs;

/// <summary>Ten faces and two more for electric cars, drawn by hand in centimetres on the front sheet.</summary>
static class Faces
{
    // wide awake: round eyes, a slit between them, a laughing mouth
    static readonly Drawn[] hatchEyes =
    [
        new Light(Sheet.Front, "o 68,65,11.5,10.5") { Round = 0.02f, Ring = 0.016f, Half = 0.0075f, Eyes = "68,65,5.2", Depth = 0.045f },
        new Mouth(Sheet.Front, "-10,61 51,61 53,66.5 -10,68", Fill.Bars, 0.03f) { Bar = Surface.Gap, Pitch = 0.03f, Part = PartName.Body },
    ];

    /// <summary>
    /// The lamp and the slit from hatchEyes come first, then the lower mouth, the cheek opening and
    /// the fog lamp. The fog lamp has Behind set and so cuts no opening of its own: its circle,
    /// 83.9 to 91.1 across and 33.4 to 40.6 up, must stay inside the cheek opening before it, and
    /// the two have to be moved together. It names its part because a Light's part is empty by
    /// default, whereas a Mouth falls to the front bumper unless told otherwise, as the slit is.
    /// The bar pitch of 0.045 is 4.5 cm, a little over three pitches in the 15 cm at the middle.
    /// </summary>
    public static readonly Drawn[] Hatch =
    [
        .. hatchEyes,
        new Mouth(Sheet.Front, "-10,27 52,27 66,35 62,45 -10,42", Fill.Bars, 0.05f) { Pitch = 0.045f },
        new Mouth(Sheet.Front, "80,30 94,32 99,43 85,42", Fill.Empty, 0.035f),
        new Light(Sheet.Front, "o 87.5,37,3.6") { Behind = true, Part = PartName.FrontBumper, Eyes = "87.5,37,3.6" },
    ];

    // the same eyes over a bumper for the street: one wide jaw and open cheeks
    public static readonly Drawn[] HatchStreet =
    [
        .. hatchEyes,
        new Mouth(Sheet.Front, "-10,24 56,24 64,30 58,48 -10,49", Fill.Honeycomb, 0.05f),
        new Mouth(Sheet.Front, "72,24 98,27 103,50 92,50 78,40", Fill.Bars, 0.06f) { Pitch = 0.06f, Bold = 0.006f },
        new Strip(Sheet.Front, "66,26 62,47", Surface.Lens, 0.007f, 0.014f) { Part = PartName.FrontBumper, Tone = 0.25f },
    ];

    // composed: swept slim lamps, a broad grille of chrome bars
    public static readonly Drawn[] Saloon =
    [
        new Mouth(Sheet.Front, "-10,43 38,43 50,56 46,69 -10,70", Fill.Bars, 0.05f)
        { Frame = Surface.Chrome, FrameWidth = 0.014f, Bar = Surface.Chrome, Pitch = 0.042f, Bold = 0.005f },
        new Light(Sheet.Front, "53,62 92,62 112,70 110,74 78,73 54,70")
        { Lines = "57,64.2 91,64.2 107,70.5;57,64.2 57,68", Cells = "66,68,6,3 75,68.8,6,3 84,69.4,6,3", Depth = 0.04f },
        new Mouth(Sheet.Front, "-10,25 56,25 62,33 -10,35", Fill.Honeycomb, 0.05f),
        new Mouth(Sheet.Front, "72,27 96,30 104,46 98,46 90,37 74,35", Fill.Empty, 0.035f),
        new Strip(Sheet.Front, "74,36 90,38 98,47", Surface.Chrome, 0.004f, 0.004f) { Part = PartName.FrontBumper },
    ];

    // the same lamps over black bars and a wider jaw
    public static readonly Drawn[] FastSaloon =
    [
        new Mouth(Sheet.Front, "-10,43 38,43 50,56 46,69 -10,70", Fill.Honeycomb, 0.05f) { Frame = Surface.Lens, FrameWidth = 0.018f },
        Saloon[1],
        new Mouth(Sheet.Front, "-10,23 58,23 66,33 -10,37", Fill.Honeycomb, 0.05f),
        new Mouth(Sheet.Front, "70,24 96,27 106,50 97,50 82,40 72,34", Fill.Bars, 0.05f) { Pitch = 0.05f, Bold = 0.006f },
    ];

    // upright and honest: a concave shield of slats, lamps with a lying T of light
    public static readonly Drawn[] Estate =
    [
        new Mouth(Sheet.Front, "-10,45 44,45 48,58 45,72 -10,73", Fill.Slats, 0.05f)
        { Frame = Surface.Chrome, FrameWidth = 0.020f, Bar = Surface.Chrome, Pitch = 0.052f, Bold = 0.0030f, Round = 0.022f },
        new Light(Sheet.Front, "52,59 96,61 112,66 110,74 52,73")
        { Lines = "55,66 108,69", Half = 0.008f, Eyes = "70,70.6,2.4 80,70.9,2.4 70,62.6,2.4 80,62.9,2.4", Depth = 0.04f, Round = 0.022f },
        new Mouth(Sheet.Front, "-10,26 60,26 66,37 -10,37", Fill.Bars, 0.05f) { Pitch = 0.04f },
        new Mouth(Sheet.Front, "78,30 98,33 100,40 80,38", Fill.Empty, 0.03f),
    ];

    // a boomerang of light round a hungry mouth
    public static readonly Drawn[] Coupe =
    [
        new Light(Sheet.Front, "57,53 86,53.5 91,40 97,41 103,60 98,62.5 60,59")
        { Lines = "60.5,55 90,56 94.5,43", Half = 0.0075f, Cells = "69,57.4,6,2 78,58.2,6,2 87,59.4,6,2", Depth = 0.035f },
        new Mouth(Sheet.Front, "-10,19 48,19 66,27 70,39 58,47.5 26,45 -10,44", Fill.Honeycomb, 0.06f) { Round = 0.03f },
        new Mouth(Sheet.Front, "78,18 100,22 105,37 92,35 82,27", Fill.Bars, 0.06f) { Pitch = 0.05f, Round = 0.014f },
        new Strip(Sheet.Front, "0,30.5 64,33", Surface.Lens, 0.007f, 0.006f) { Part = PartName.FrontBumper, Tone = 0.25f },
        new Fold(Sheet.Front, "0,50 40,51 70,55", 0.006f, 0.06f, 0.03f, 0.2f),
    ];

    // four round eyes behind one long grille
    public static readonly Drawn[] Muscle =
    [
        new Mouth(Sheet.Front, "-10,55 86,55 90,62 88,74 -10,75", Fill.Bars, 0.06f)
        { Frame = Surface.Chrome, FrameWidth = 0.012f, Pitch = 0.034f, Bold = 0.004f, Round = 0.02f },
        new Light(Sheet.Front, "o 75,64.5,8") { Behind = true, Eyes = "75,64.5,8.2 56,64.5,6.6", Depth = 0.035f },
        new Mouth(Sheet.Front, "-10,27 58,27 62,38 -10,38", Fill.Honeycomb, 0.05f),
        new Mouth(Sheet.Front, "76,29 92,30 94,40 78,39", Fill.Slats, 0.04f) { Pitch = 0.035f },
    ];

    // thin brows above, lamps low in the bumper, a framed shield
    public static readonly Drawn[] Suv =
    [
        new Mouth(Sheet.Front, "-10,62 46,62 56,74 54,91 -10,92", Fill.Lattice, 0.05f)
        { Frame = Surface.Lens, FrameWidth = 0.026f, Bar = Surface.Chrome, Pitch = 0.07f, Bold = 0.004f, Round = 0.022f },
        new Light(Sheet.Front, "59,87 98,88 112,91 112,95 59,94") { Lines = "62,90.4 98,91.2 110,93", Half = 0.010f, Depth = 0.025f,
            Round = 0.02f },
        new Light(Sheet.Front, "72,62 96,63 99,78 73,77") { Cells = "81,73.2,10,5 90,73.4,6,5 81.5,67,10,5", Depth = 0.045f,
            Round = 0.022f },
        new Patch(Sheet.Front, "-10,31 52,32 58,43 -10,44", Surface.Steel, 1) { Part = PartName.FrontBumper, Lift = 0.012f },
        new Mouth(Sheet.Front, "-10,47 60,47 64,56 -10,57", Fill.Bars, 0.04f) { Pitch = 0.04f },
    ];

    // a wall with a name on it
    public static readonly Drawn[] Pickup =
    [
        new Mouth(Sheet.Front, "-10,66 60,66 62,96 -10,97", Fill.Honeycomb, 0.06f) { Frame = Surface.Lens, FrameWidth = 0.030f,
            Round = 0.014f },
        new Strip(Sheet.Front, "0,81.5 58,81.5", Surface.Plastic, 0.042f, 0.012f) { Part = PartName.FrontBumper },
        new Letters(Sheet.Front, "0,81.5", "CORVANE", 0.045f) { Surface = Surface.Steel, Wide = 2.0f, Bold = 0.12f, Raised = 0.017f },
        new Light(Sheet.Front, "65,69 92,70 96,95 65,95")
        { Lines = "90,72 68,72 68,92.5 92,92.5", Half = 0.009f, Cells = "80,86,13,7 80,77.5,13,6", Depth = 0.045f, Round = 0.02f },
        new Patch(Sheet.Front, "-10,47 99,47 105,50 105,59 99,62 -10,62", Surface.Chrome, 1) { Part = PartName.FrontBumper, Lift = 0.035f,
            Round = 0.02f },
        new Strip(Sheet.Front, "0,54.5 96,54.5", Surface.Plastic, 0.010f, 0.040f) { Part = PartName.FrontBumper },
        new Light(Sheet.Front, "o 80,41,4") { Behind = true, Part = PartName.FrontBumper, Eyes = "80,41,4" },
        new Strip(Sheet.Front, "46,41 54,41", Surface.Indicator, 0.018f, 0.03f) { Part = PartName.FrontBumper },
    ];

    // one line of light from wheel to wheel, and no grille
    public static readonly Drawn[] Electric =
    [
        new Light(Sheet.Front, "-10,60 92,60.5 114,64 114,67 92,65 -10,65")
        { Lines = "0,62.5 92,62.7 111,65.3", Half = 0.009f, Depth = 0.018f, Round = 0.012f },
        new Light(Sheet.Front, "62,50 96,52 104,58 66,57") { Cells = "73,53.8,6,2.8 82,54.4,6,2.8 91,55.2,6,2.8", Depth = 0.03f,
            Round = 0.022f },
        new Mouth(Sheet.Front, "-10,23 52,23 60,30 -10,31", Fill.Bars, 0.04f) { Pitch = 0.03f },
        new Mouth(Sheet.Front, "88,26 96,27 100,44 95,45", Fill.Empty, 0.04f),
    ];

    // drops of glass on the wings, an oval mouth
    public static readonly Drawn[] Roadster =
    [
        new Light(Sheet.Front, "60,50 74,49 92,57 104,68 96,69 74,64 62,58")
        { Ring = 0.014f, Half = 0.005f, Eyes = "72,56.5,4.4 85,60.5,3.4", Depth = 0.045f, Round = 0.06f },
        new Mouth(Sheet.Front, "-10,29 30,29 46,34 50,41 42,48 26,51 -10,52", Fill.Lattice, 0.05f)
        { Frame = Surface.Chrome, FrameWidth = 0.012f, Bar = Surface.Chrome, Bold = 0.003f, Pitch = 0.05f, Round = 0.06f },
        new Mouth(Sheet.Front, "74,27 94,30 98,38 78,36", Fill.Empty, 0.035f) { Round = 0.06f },
        new Mouth(Sheet.Front, "-10,19.5 42,20 48,24.5 -10,25", Fill.Empty, 0.04f) { Round = 0.02f },
    ];

    // a black arrow between two deep intakes
    public static readonly Drawn[] Supercar =
    [
        new Light(Sheet.Front, "58,45.5 84,48 106,60 117,74 110,73 92,62 62,53")
        { Lines = "61,47.6 84,50 103,60.5 113,71.5", Half = 0.0065f, Cells = "71,51.6,6,2 80,53.6,6,2 89,57.6,6,2", Depth = 0.035f },
        new Mouth(Sheet.Front, "50,17 94,20 106,44 84,42 56,33", Fill.Bars, 0.08f) { Pitch = 0.085f, Bold = 0.007f, Round = 0.014f },
        new Mouth(Sheet.Front, "-10,19 38,19 45,32 22,38 -10,39", Fill.Honeycomb, 0.05f) { Round = 0.014f },
        new Patch(Sheet.Front, "-10,16 42,16 50,33 26,42 -10,43") { Part = PartName.FrontBumper, Round = 0.014f },
    ];

    // a mask with square pupils
    public static readonly Drawn[] Dot =
    [
        new Light(Sheet.Front, "-10,56 84,56 92,62 90,71 -10,72")
        { Cells = "62,66.7,4.6,4.6 69,66.7,4.6,4.6 76,66.7,4.6,4.6 62,60.6,4.6,4.6 69,60.6,4.6,4.6 76,60.6,4.6,4.6", Depth = 0.03f,
            Round = 0.03f },
        new Mouth(Sheet.Front, "-10,27 48,27 54,36 -10,36", Fill.Bars, 0.04f) { Pitch = 0.03f },
        new Mouth(Sheet.Front, "82,28 94,30 96,42 86,41", Fill.Empty, 0.03f) { Round = 0.06f },
    ];

    // four standing blades of light
    public static readonly Drawn[] Arc =
    [
        new Light(Sheet.Front, "73,32 81,33 95,64 86,63") { Lines = "77.5,35 90,61", Half = 0.012f, Depth = 0.022f, Round = 0.02f },
        new Light(Sheet.Front, "86,35 94,37 107,65 99,65") { Lines = "90.5,38.5 102.5,62.5", Half = 0.012f, Depth = 0.022f, Round = 0.02f },
        new Mouth(Sheet.Front, "-10,16 58,16 70,27 62,31 -10,29", Fill.Slats, 0.07f) { Pitch = 0.12f, Bold = 0.006f, Round = 0.014f },
        new Patch(Sheet.Front, "-10,42 62,44 70,50 -10,49") { Part = PartName.FrontBumper, Round = 0.022f },
    ];
}
