using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.Cars.Body;

/// <summary>
/// The body: a lattice bent into a car, smoothed by subdivision, creased along the designer's lines, then cut into parts with outlines
/// drawn in the side, front, rear and top view. Only the right half is made; the left half is its mirror image.
/// </summary>
sealed partial class CarBody
{
    static readonly float[] tolerances = [0.0007f, 0.014f, 0.026f]; // metres, by level
    static readonly uint dark = Tint.Grey(1, 0.08f);                // wheel wells and the underside get no light from the sky
    static readonly uint black = Tint.Grey(0.25f);                  // on lamp glass: a gloss black without the colour of the car

    readonly CarDesign design;
    readonly BodyLines lines;
    readonly BodyLattice lattice;
    readonly Skin skin;  // what the cuts so far have left
    readonly Skin whole; // as it was before the first cut; the drawing sheets lie on it
    readonly PartMeshes parts;

    /// <summary>The right half as it was before the first cut.</summary>
    public Skin Whole => whole;

    /// <summary>0 close by, 1 across the street, 2 far away.</summary>
    public int Level { get; }

    public CarBody(CarDesign design, int level, PartMeshes parts)
    {
        this.design = design;
        this.parts = parts;
        Level = level;
        charts = [];
        lines = new(design);
        lattice = new(design, lines);
        skin = Smooth();
        SwellArches();
        if (design.OpenTop) RaiseFairings();
        skin.FindNormalsOfHalf();
        StepArches();
        PressFolds();
        FindMiddle();
        whole = skin.Compact();

        CutArches();
        CutWindows();
        foreach (var drawn in design.Drawings) Draw(drawn);
        SinkPlate();
        CutPanels();
        AddFittings();
    }

    /// <summary>The same body with the bumpers, skirts and fenders of a kit, and nothing else.</summary>
    public CarBody(CarBody standard, CarDesign kit, PartMeshes parts)
    {
        (design, this.parts, Level) = (kit, parts, standard.Level);
        (lines, lattice, whole, charts) = (standard.lines, standard.lattice, standard.whole, standard.charts);
        (noseLine, tailLine) = (standard.noseLine, standard.tailLine);
        skin = whole.Copy();
        float sill = design.Clearance + 0.25f;
        skin.Cut((p, _) => MathF.Max(sill - p.Y, MathF.Abs(p.Z) - design.FrontAxle)); // between the wheels only the lowest part counts

        CutArches();
        foreach (var drawn in design.Drawings) Draw(drawn);
        SinkPlate();
        CutHems();
        CutBumpers();
        AddAprons();
        AddOverfenders();
    }

    MeshBuilder Part(string name) => parts.Half(name);

    Skin Smooth()
    {
        var cage = lattice.Build();
        cage.Fit(3, 0.75f);
        int rounds = Level == 2 ? 2 : 3;
        for (int i = 0; i < rounds; i++) cage = cage.Subdivide();
        var half = Skin.From(cage).Half();
        half.Tolerance = tolerances[Level];
        return half;
    }
}
