/*
 * Cuts openings out of the car's skin and gives them walls, a back and bars. CutMouth takes a
 * piece out of the shared skin, draws walls from its edge, then pushes the same piece inwards to
 * become the back. At Level 0 FoldRim can bevel the edge first, and Furnish adds bars, which
 * Inside clips to the outline. Level 2 gets only a flat patch. The cuts must come before CutPanels
 * draws what is left of the skin as body, or paint would cover the holes. SinkPlate takes the same
 * path.
 */
using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Drawing;

namespace Kestrava.Baker.Cars.Body;

// grilles, intakes, vents and diffusers: openings with a folded rim, walls, and something in them
sealed partial class CarBody
{
    void CutMouth(Mouth mouth)
    {
        var outline = new Outline(Outline.Points(mouth.Shape)).Soft(mouth.Round);
        var edge = Region(mouth.Sheet, outline);
        var part = Part(mouth.Part);
        var open = skin.Cut(edge);
        if (open.IsEmpty) return;
        bool body = mouth.Fill == Fill.Body;
        if (body) open.Tolerance = 0; // keeps enough vertices to be dented as deep as the plate before it
        if (Level == 2)
        {
            open.To(part, body ? Surface.Paint : Surface.Gap);
            return;
        }
        // From here on open is only the inner piece, already sunk by the lip, so walls and back
        // start at the foot of the bevel.
        if (Level == 0 && mouth.FrameWidth == 0) open = FoldRim(open, edge, part);

        // openings in the bonnet sink straight down, all others into the surface
        float depth = mouth.Fill == Fill.Honeycomb ? MathF.Min(mouth.Depth, 0.022f) : mouth.Depth;
        Vector3 Into(int i) => (mouth.Sheet == Sheet.Top ? -Vector3.UnitY : -open.Normals[i]) * depth;
        var (back, tint) = mouth.Fill switch
        {
            Fill.Body => (Surface.Paint, Tint.White),
            Fill.Honeycomb => (Surface.Grille, Tint.Grey(0.75f, 0.45f)),
            _ => (Surface.Gap, Tint.Grey(1, 0.35f)),
        };
        // The walls run from where the points are now, so they must be drawn before the points
        // move.
        open.Thin().Walls(Into).To(part, body ? Surface.Paint : Surface.Gap, 0, tint);
        for (int i = 0; i < open.Points.Count; i++) open.Points[i] += Into(i);
        if (body)
        {
            open.FindNormals();
            // The middle that Cut returns is dropped, and a ring 5.5 cm wide stays in open as the
            // back.
            open.Cut((p, n) => edge(p, n) + 0.055f, 0.03f); // leaves no surface right behind the plate, where a dent would push it through
        }
        open.To(part, back, 0, tint, FrontView);

        if (mouth.FrameWidth > 0)
        {
            // An outline with no point left of the middle comes back whole, and its frame closes
            // into a loop.
            var frame = RightHalf(outline.Corners);
            var bar = new Bar(mouth.FrameWidth / 2, -0.012f, 0.007f, mouth.Frame, mouth.Frame == Surface.Lens ? black : Tint.White);
            part.Strip(On(mouth.Sheet), frame, bar, 0.05f, closed: frame.Length == outline.Corners.Length);
        }
        if (Level == 0) Furnish(mouth, outline, part);
    }

    /// <summary>The sheet is folded in at the rim: a bevel that catches the light.</summary>
    static Skin FoldRim(Skin open, Skin.Distance edge, MeshBuilder part)
    {
        const float lip = 0.007f;
        var inner = open.Cut((p, n) => edge(p, n) + lip);
        // Distance is negative inside, so depth grows with it: 3 mm from the edge the sheet sinks
        // 3 mm, and at 7 mm it meets the inner piece.
        open.Lift((p, n) => Math.Clamp(edge(p, n), -lip, 0)).FindNormals();
        open.To(part, Surface.Paint);
        return inner.Lift((_, _) => -lip);
    }

    /// <summary>
    /// Body and Honeycomb match no case and get no bars.
    /// </summary>
    void Furnish(Mouth mouth, Outline outline, MeshBuilder part)
    {
        Vector2 low = outline.Low with { X = MathF.Max(outline.Low.X, 0) }, high = outline.High;
        float tall = high.Y - low.Y;
        Bar Between(float back, float front) => new(mouth.Bold, back, front, mouth.Bar);
        void Put(Vector2 from, Vector2 to, Bar bar)
        {
            foreach (var (start, end) in Inside(outline, from, to)) part.Strip(On(mouth.Sheet), [start, end], bar, 0.12f);
        }
        switch (mouth.Fill)
        {
            case Fill.Bars:
                // An opening 0.2 tall with a pitch of 0.05 gives 4 gaps and so 3 bars; the minimum
                // of 2 leaves at least one bar.
                int count = Math.Max(2, (int)MathF.Round(tall / mouth.Pitch));
                for (int i = 1; i < count; i++)
                {
                    float y = float.Lerp(low.Y, high.Y, i / (float)count);
                    Put(new(low.X, y), new(high.X, y), Between(-0.028f, -0.006f));
                }
                break;
            case Fill.Slats or Fill.Fins:
                // Counted from the middle of the car, not from the opening: a pitch of 0.04 puts
                // slats at 0.02, 0.06 and so on.
                for (float x = mouth.Pitch / 2; x < high.X; x += mouth.Pitch)
                    if (x > low.X)
                        Put(new(x, low.Y), new(x, high.Y), Between(-mouth.Depth * 0.9f, mouth.Fill == Fill.Fins ? mouth.Stands : -0.006f));
                break;
            case Fill.Lattice:
                // Each diagonal moves sideways by the full height, so the row starts that far
                // outside to fill the corners too.
                for (float x = low.X - tall; x < high.X + tall; x += mouth.Pitch)
                {
                    Put(new(x, low.Y), new(x + tall, high.Y), Between(-0.03f, -0.012f));
                    Put(new(x + tall, low.Y), new(x, high.Y), Between(-0.03f, -0.012f));
                }
                break;
        }
    }

    /// <summary>The pieces of a line that lie inside an outline, on the right half of the car.</summary>
    static IEnumerable<(Vector2 From, Vector2 To)> Inside(Outline outline, Vector2 from, Vector2 to)
    {
        const float step = 0.008f, shortest = 0.015f;
        // The added step keeps samples at most 8 mm apart and avoids dividing by zero when both
        // ends coincide.
        int steps = (int)(Vector2.Distance(from, to) / step) + 1;
        Vector2? start = null;
        var last = from;
        // The extra round past the end closes a piece that is still open there.
        for (int i = 0; i <= steps + 1; i++)
        {
            var at = Vector2.Lerp(from, to, i / (float)steps);
            if (i <= steps && at.X >= 0 && outline.Distance(at.X, at.Y) < -0.001f)
            {
                // A piece that begins within 8.8 mm of the middle is pulled onto it, so that no
                // gap stays there.
                start ??= at.X < step * 1.1f ? at with { X = 0 } : at;
                last = at;
            }
            else if (start is { } begun)
            {
                if (Vector2.Distance(begun, last) > shortest) yield return (begun, last);
                start = null;
            }
        }
    }

    /// <summary>The part of a closed outline on the right half of the car, opened at the middle line.</summary>
    static Vector2[] RightHalf(Vector2[] outline)
    {
        // The index may run past the end and wraps round. The outline needs a point at X >= 0,
        // where the walk stops.
        int count = outline.Length, i = Array.FindIndex(outline, point => point.X < 0);
        if (i < 0) return outline;
        while (outline[i % count].X < 0) i++;
        // From X -0.1 to 0.3 the crossing lies a quarter of the way along.
        static Vector2 OnMiddle(Vector2 a, Vector2 b) => new(0, float.Lerp(a.Y, b.Y, a.X / (a.X - b.X)));
        var half = new List<Vector2> { OnMiddle(outline[(i + count - 1) % count], outline[i % count]) };
        // Stops at the first point left of the middle, so the right side must be one unbroken run.
        for (; outline[i % count].X >= 0; i++) half.Add(outline[i % count]);
        half.Add(OnMiddle(outline[(i - 1) % count], outline[i % count]));
        return [.. half];
    }

    /// <summary>The rear plate lies in a shallow tray.</summary>
    void SinkPlate()
    {
        if (design.PlateRear <= 0 || Level > 0) return;
        // Whole hundredths: 0.5 gives a tray from 41 to 59. Its shape starts left of the middle,
        // so no rim falls on the middle line.
        int y = (int)(design.PlateRear * 100), low = y - 9, high = y + 9;
        CutMouth(new Mouth(Sheet.Rear, $"-10,{low} 30,{low} 32,{high} -10,{high}", Fill.Body, 0.010f)
        {
            Part = design.PlateRear > design.BumperRear ? PartName.Boot : PartName.RearBumper,
        });
    }
}
