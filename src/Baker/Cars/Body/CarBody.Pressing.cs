using System.Numerics;
using Kestrava.Baker.Cars.Designs;
using Kestrava.Baker.Shapes;
using Kestrava.Engine.Numbers;

namespace Kestrava.Baker.Cars.Body;

// what is pressed into the smooth skin before it is cut: swelling arches, fairings and the designer's creases
sealed partial class CarBody
{
    float OuterFlank => design.Width * 0.36f; // nearer to the middle there is no flank

    /// <summary>Distance to the edge of the nearer wheel arch; negative inside it.</summary>
    float ToArch(Vector3 p) => MathF.Min(Vector2.Distance(new(p.Z, p.Y), new(design.FrontAxle, design.WheelRadius)),
        Vector2.Distance(new(p.Z, p.Y), new(design.RearAxle, design.WheelRadius))) - design.ArchRadius;

    /// <summary>The skin swells towards the wheels.</summary>
    void SwellArches()
    {
        const float reach = 0.018f; // m²
        for (int i = 0; i < skin.Points.Count; i++)
        {
            var point = skin.Points[i];
            if (point.X < OuterFlank) continue;
            float away = ToArch(point), share = away < 0 ? 1 : MathF.Exp(-away * away / reach);
            skin.Points[i] = point with { X = point.X + share * design.Flare };
        }
    }

    /// <summary>A widened arch: a band round the wheel stands out by a step.</summary>
    void StepArches()
    {
        const float step = 0.016f, width = 0.018f;
        if (design.ArchBand <= 0 || Level > 0) return;
        bool Near(Vector3 p, Vector3 n) => p.X > OuterFlank && n.X > 0.3f;
        for (int i = 0; i < 3; i++)
        {
            float edge = design.ArchBand + width * i / 2;
            skin.Score((p, n) => Near(p, n) ? ToArch(p) - edge : 0.05f);
        }
        for (int i = 0; i < skin.Points.Count; i++)
        {
            Vector3 p = skin.Points[i], n = skin.Normals[i];
            float share = Near(p, n) ? Math.Clamp((design.ArchBand + width - ToArch(p)) / width, 0, 1) : 0;
            if (share == 0) continue;
            var away = p - new Vector3(p.X, design.WheelRadius, p.Z > 0 ? design.FrontAxle : design.RearAxle);
            var slope = -Vector3.Normalize(away) * step * 6 * share * (1 - share) / width;
            skin.Points[i] = p with { X = p.X + step * Maths.SmoothStep(share) };
            skin.Normals[i] = Tilted(n, slope, Vector3.UnitX);
        }
    }

    /// <summary>The normal of a surface that was pushed in one direction by a height with this slope.</summary>
    static Vector3 Tilted(Vector3 normal, Vector3 slope, Vector3 push) =>
        Vector3.Normalize(normal - slope * Vector3.Dot(push, normal) / (1 + Vector3.Dot(slope, push)));

    /// <summary>Two fairings run back from the headrests of an open car.</summary>
    void RaiseFairings()
    {
        const float height = 0.115f, halfWidth = 0.17f;
        float end = design.Tail + 0.18f;
        for (int i = 0; i < skin.Points.Count; i++)
        {
            var p = skin.Points[i];
            if (p.Z > design.BackBase + 0.06f || p.Y < design.BeltRear - 0.12f) continue;
            float off = (p.X - SeatAcross) / halfWidth, along = (p.Z - end) / (design.BackBase - end);
            skin.Points[i] = p with { Y = p.Y + height * Maths.SmoothStep(along) * MathF.Exp(-off * off * off * off) };
        }
    }

    /// <summary>How far the seats are from the middle of the car.</summary>
    float SeatAcross => design.Width * 0.195f;

    void PressFolds()
    {
        if (Level == 2) return;
        foreach (var fold in design.Drawings.OfType<Fold>()) Press(fold);
    }

    void Press(Fold fold)
    {
        // the line runs along one axis, bends along a second, and the metal moves along the third
        var (along, across, push) = fold.Sheet switch
        {
            Sheet.Flank => (Vector3.UnitZ, Vector3.UnitY, Vector3.UnitX),
            Sheet.Top => (Vector3.UnitZ, Vector3.UnitX, Vector3.UnitY),
            Sheet.Front => (Vector3.UnitX, Vector3.UnitY, Vector3.UnitZ),
            _ => (Vector3.UnitX, Vector3.UnitY, -Vector3.UnitZ),
        };
        var points = Outline.Points(fold.Shape);
        if (fold.Sheet == Sheet.Top) points = [.. points.Select(point => new Vector2(point.Y, point.X))];
        var line = new Spline([.. points.Select(point => (point.X, point.Y))]);
        float from = points.Min(point => point.X), to = points.Max(point => point.X);
        bool crossesMiddle = fold.Sheet is Sheet.Front or Sheet.Rear; // such a line goes on in the other half

        // how strongly the fold acts on a point: fully where the skin faces the push, not at all round the corner
        float Share(Vector3 p, Vector3 n)
        {
            bool elsewhere = fold.Sheet switch
            {
                Sheet.Flank => p.X < design.Width * 0.3f,
                Sheet.Front => p.Z < design.FrontAxle,
                Sheet.Rear => p.Z > design.RearAxle,
                _ => false,
            };
            return elsewhere ? 0 : Math.Clamp((Vector3.Dot(n, push) - 0.25f) / 0.4f, 0, 1);
        }
        float Off(Vector3 p) => Vector3.Dot(p, across) - line[Vector3.Dot(p, along)];

        // an edge on the crease and one on each side of it keep the highlight narrow
        const float edge = 0.010f;
        foreach (float side in Level == 0 ? [0, -edge, edge] : (ReadOnlySpan<float>)[0])
        {
            skin.Score((p, n) =>
            {
                float at = Vector3.Dot(p, along);
                return Share(p, n) == 0 || at < from || at > to ? 0.2f : Off(p) - side;
            });
        }
        for (int i = 0; i < skin.Points.Count; i++)
        {
            Vector3 p = skin.Points[i], n = skin.Normals[i];
            float share = Share(p, n), at = Vector3.Dot(p, along);
            if (share == 0 || at <= from || at >= to) continue;
            float off = Off(p), end = Math.Clamp((crossesMiddle ? to - at : MathF.Min(at - from, to - at)) / fold.Fade, 0, 1);
            float away = MathF.Abs(off) / (off > 0 ? fold.Above : fold.Below);
            float height = fold.Height * share * Maths.SmoothStep(end) * MathF.Exp(-away);
            // the normal is computed from the slope, which turns over between the two edges; normals taken from the
            // triangles would make reflections flicker
            float slope = float.Lerp(1 / fold.Below, -1 / fold.Above, Math.Clamp((off + edge) / (2 * edge), 0, 1));
            float bend = (line[at + 0.01f] - line[at - 0.01f]) / 0.02f;
            skin.Points[i] = p + push * height;
            skin.Normals[i] = Tilted(n, height * slope * (across - along * bend), push);
        }
    }
}
