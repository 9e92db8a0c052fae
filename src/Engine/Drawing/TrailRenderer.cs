using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Drawing;

/// <summary>Draws the path of its object as a trail that fades.</summary>
public sealed class TrailRenderer : Drawable
{
    record struct Point(Vector3 Position, double Time);

    readonly Ribbon ribbon = new();
    readonly List<Point> points = []; // the oldest first

    public bool IsEmitting = true;
    public float FadeTime = 1;    // seconds that a point stays
    public float Spacing = 0.2f;  // metres between two points
    public float StartWidth = 0.2f, EndWidth;
    public Vector4 StartColor = Vector4.One, EndColor = new(1, 1, 1, 0);

    public TrailRenderer() => CastsShadows = false;

    public int PointCount => points.Count;

    /// <summary>Copies the points, oldest first, as far as there is room, and returns their number.</summary>
    public int GetPoints(Span<Vector3> into)
    {
        int count = Math.Min(points.Count, into.Length);
        for (int i = 0; i < count; i++) into[i] = points[i].Position;
        return count;
    }

    /// <summary>Moves the points, for example when the origin of the world shifts. They keep their age.</summary>
    public void SetPoints(ReadOnlySpan<Vector3> positions)
    {
        for (int i = 0; i < Math.Min(points.Count, positions.Length); i++) points[i] = points[i] with { Position = positions[i] };
    }

    protected internal override void LateFrame()
    {
        int old = 0;
        while (old < points.Count && Clock.Time - points[old].Time > FadeTime) old++;
        if (old > 0) points.RemoveRange(0, old);
        var here = Transform.Position;
        if (IsEmitting && (points.Count == 0 || Vector3.DistanceSquared(points[^1].Position, here) >= Spacing * Spacing))
            points.Add(new(here, Clock.Time));
    }

    public override Box Bounds
    {
        get
        {
            Vector3 low = Transform.Position, high = low, edge = new(MathF.Max(StartWidth, EndWidth) / 2);
            foreach (var point in points) (low, high) = (Vector3.Min(low, point.Position), Vector3.Max(high, point.Position));
            return new(low - edge, high + edge);
        }
    }

    internal override void Collect(View view)
    {
        var bounds = Bounds;
        if (points.Count == 0 || !view.Sees(bounds)) return;
        int count = points.Count + (IsEmitting ? 1 : 0); // the last piece ends at the object itself
        if (count < 2) return;
        float length = 0;
        ribbon.Begin(count);
        for (int i = 0; i < count; i++)
        {
            var point = At(i);
            if (i > 0) length += Vector3.Distance(At(i - 1), point);
            float age = i < points.Count ? Maths.Clamp01((float)(Clock.Time - points[i].Time) / FadeTime) : 0;
            ribbon.Add(point, At(Math.Min(i + 1, count - 1)) - At(Math.Max(i - 1, 0)), Maths.SafeNormalize(view.Eye - point, Vector3.UnitY),
                float.Lerp(StartWidth, EndWidth, age), Vector4.Lerp(StartColor, EndColor, age), length);
        }
        ribbon.End();
        view.Add(ribbon.Mesh, Materials, new(Matrix4x4.Identity, Tint), bounds.Center, CastsShadows);
    }

    Vector3 At(int index) => index < points.Count ? points[index].Position : Transform.Position;
}
