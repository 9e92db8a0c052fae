using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;

namespace Kestrava.Baker.Cars.Body;

// the drawing sheets: nose, tail, flank and top laid flat
sealed partial class CarBody
{
    const float RoundTheCorner = 0.72f; // metres on the sheet for each metre behind the middle of nose or tail

    readonly Dictionary<Sheet, Chart> charts;
    (float Y, float Z)[] noseLine = [], tailLine = [];

    /// <summary>Finds the outline of nose and tail in the middle of the car, from which distances round the corner are measured.</summary>
    void FindMiddle()
    {
        var middle = skin.Points.Where(p => p.X == 0).OrderBy(p => p.Y).ToArray();
        noseLine = [.. middle.Where(p => p.Z > design.FrontAxle).Select(p => (p.Y, p.Z))];
        tailLine = [.. middle.Where(p => p.Z < design.RearAxle).Select(p => (p.Y, p.Z))];
    }

    static float MiddleAt((float Y, float Z)[] line, float y)
    {
        int i = Array.FindIndex(line, p => p.Y > y);
        if (i < 0) return line[^1].Z;
        if (i == 0) return line[0].Z;
        return float.Lerp(line[i - 1].Z, line[i].Z, (y - line[i - 1].Y) / MathF.Max(line[i].Y - line[i - 1].Y, 1e-5f));
    }

    /// <summary>Where a point of the skin lies on a sheet.</summary>
    Vector2 Flatten(Sheet sheet, Vector3 p) => sheet switch
    {
        Sheet.Front => new(p.X + MathF.Max(0, MiddleAt(noseLine, p.Y) - p.Z) * RoundTheCorner, p.Y),
        Sheet.Rear => new(p.X + MathF.Max(0, p.Z - MiddleAt(tailLine, p.Y)) * RoundTheCorner, p.Y),
        Sheet.Flank => new(p.Z, p.Y),
        _ => new(p.X, p.Z),
    };

    bool Covers(Sheet sheet, Vector3 p, Vector3 n) => sheet switch
    {
        Sheet.Front => p.Z > design.FrontAxle + 0.12f && n.Y < 0.985f,
        Sheet.Rear => p.Z < design.RearAxle - 0.12f && n.Y < 0.95f,
        Sheet.Flank => n.X > 0.3f,
        _ => n.Y > 0.25f,
    };

    static Vector3 Facing(Sheet sheet) => sheet switch
    {
        Sheet.Flank => Vector3.UnitX,
        Sheet.Top => Vector3.UnitY,
        Sheet.Front => Vector3.UnitZ,
        _ => -Vector3.UnitZ,
    };

    /// <summary>The place on the uncut skin under a point of a drawing. Points beyond the middle lie on the left half.</summary>
    public Spot On(Sheet sheet, Vector2 point)
    {
        if (!charts.TryGetValue(sheet, out var chart))
            charts[sheet] = chart = new(whole, p => Flatten(sheet, p), (p, n) => Covers(sheet, p, n), Facing(sheet));
        bool left = point.X < 0 && sheet != Sheet.Flank;
        var spot = chart.At(left ? point with { X = -point.X } : point);
        return left ? spot.Mirrored : spot;
    }

    public Func<Vector2, Spot> On(Sheet sheet) => point => On(sheet, point);

    /// <summary>Distance to an outline on a sheet, for points of the skin.</summary>
    Skin.Distance Region(Sheet sheet, Outline outline) => (p, n) =>
    {
        if (!Covers(sheet, p, n)) return 0.05f;
        var point = Flatten(sheet, p);
        return outline.Distance(point.X, point.Y);
    };

    void Draw(Drawn drawn)
    {
        switch (drawn)
        {
            case Mouth mouth: CutMouth(mouth); break;
            case Light lamp: CutLamp(lamp); break;
            case Patch patch: CutPatch(patch); break;
            case Strip strip when Level < 2: LayStrip(strip); break;
        }
    }

    void LayStrip(Strip strip)
    {
        var bar = new Bar(strip.Half, -0.004f, strip.High, strip.Surface, Tint.Grey(strip.Tone));
        foreach (string drawing in strip.Shape.Split(';'))
        {
            var line = Outline.Points(drawing);
            string part = !strip.OnDoors ? PartOf(strip.Sheet, strip.Part) : line[0].X > lines.DoorPost - 0.1f || design.Doors == 2
                ? PartMeshes.FrontDoor : PartMeshes.RearDoor;
            Part(part).Strip(On(strip.Sheet), line, bar, Level == 0 ? 0.07f : 0.2f, caps: strip.High > 0.012f);
        }
    }

    /// <summary>Drawings on the tail that belong to no bumper open with the boot.</summary>
    static string PartOf(Sheet sheet, string part) => sheet == Sheet.Rear && part == PartName.Body ? PartName.Boot : part;

    void CutPatch(Patch patch)
    {
        var part = Part(PartOf(patch.Sheet, patch.Part));
        var piece = skin.Cut(Region(patch.Sheet, new Outline(Outline.Points(patch.Shape)).Soft(patch.Round)));
        uint tint = Tint.Grey(patch.Tone);
        piece.To(part, patch.Surface, patch.Lift, tint, FrontView);
        if (patch.Lift != 0 && Level == 0) piece.Walls(i => piece.Normals[i] * patch.Lift).To(part, patch.Surface, 0, tint);
    }

    /// <summary>UV for patterned surfaces that are seen from the front or the rear.</summary>
    static Vector2 FrontView(Vector3 p) => new(p.X, p.Y);

    /// <summary>Reads "across,up,size ..." in centimetres.</summary>
    static IEnumerable<(Vector2 At, float[] Size)> Sized(string drawing) => drawing.Split(' ', StringSplitOptions.RemoveEmptyEntries)
        .Select(Outline.Numbers).Select(numbers => (new Vector2(numbers[0], numbers[1]), numbers[2..]));
}
