using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Designs;

/// <summary>
/// The four sheets on which a designer draws. Front and rear are measured round the corner, so that a lamp can wrap round it.
/// </summary>
enum Sheet { Front, Rear, Flank, Top }

/// <summary>What fills an opening.</summary>
enum Fill { Empty, Bars, Slats, Lattice, Honeycomb, Fins, Body }

/// <summary>
/// One thing drawn on one half of a body: points "across,up" in centimetres from the middle of the car and from the ground. On the flank
/// they are "ahead,up", on the top "across,ahead". A shape that crosses the middle starts at -10.
/// </summary>
abstract record Drawn(Sheet Sheet, string Shape);

/// <summary>
/// A crease pressed into the metal. The sheet rises towards the line over one width and falls behind it over the other: the narrow side
/// catches the shadow, the wide one the sky. It fades out towards its ends.
/// </summary>
sealed record Fold(Sheet Sheet, string Shape, float Height, float Above, float Below, float Fade = 0.35f) : Drawn(Sheet, Shape);

/// <summary>An opening with a folded rim, walls and something in it. A frame replaces the rim.</summary>
sealed record Mouth(Sheet Sheet, string Shape, Fill Fill = Fill.Empty, float Depth = 0.05f) : Drawn(Sheet, Shape)
{
    public string Part = PartName.FrontBumper;
    public Surface Frame = Surface.Gap, Bar = Surface.Plastic;
    public float FrameWidth, Pitch = 0.05f, Bold = 0.007f, Round = 0.025f;
    public float Stands = 0.006f; // how far fins reach out of the opening
}

/// <summary>A piece of the skin in another material, flush with its surroundings or lifted.</summary>
sealed record Patch(Sheet Sheet, string Shape, Surface Surface = Surface.Lens, float Tone = 0.25f) : Drawn(Sheet, Shape)
{
    public string Part = PartName.Body;
    public float Round = 0.02f, Lift;
}

/// <summary>Strips that lie on the skin, parted by semicolons; high ones make blades and bumpers.</summary>
sealed record Strip(Sheet Sheet, string Shape, Surface Surface = Surface.Chrome, float Half = 0.006f, float High = 0.005f)
    : Drawn(Sheet, Shape)
{
    public string Part = PartName.Body;
    public bool OnDoors; // on the door that lies under it
    public float Tone = 1;
}

/// <summary>
/// A lamp: a dark housing behind a clear cover. Lines, a ring along the edge, round eyes ("across,up,radius") and square cells
/// ("across,up,width,height") glow in it, turn signals in amber. Fog lamps belong to the bumper. A lamp behind a grille has no opening of its
/// own; with a negative depth it stands out.
/// </summary>
sealed record Light(Sheet Sheet, string Shape) : Drawn(Sheet, Shape)
{
    public string Lines = "", Eyes = "", Cells = "", Amber = "", Part = "";
    public float Half = 0.006f, Depth = 0.035f, Round = 0.012f, Ring;
    public bool Behind;
}

/// <summary>Letters on the skin.</summary>
sealed record Letters(Sheet Sheet, string Shape, string Text, float Height = 0.05f) : Drawn(Sheet, Shape)
{
    public Surface Surface = Surface.Chrome;
    public float Wide = 1.2f, Bold = 0.08f, Tone = 1, Raised = 0.003f;
}
