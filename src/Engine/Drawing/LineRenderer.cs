/*
 * Builds a ribbon mesh from world points anew for each view, so changed points or widths show
 * without any notice. Collect culls by Bounds, then walks the points through At, which wraps the
 * index for closed lines. The view gets the mesh with an identity matrix, since the points are
 * already in the world.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Engine.Drawing;

/// <summary>A ribbon through points, which faces the camera or lies flat on the ground.</summary>
public sealed class LineRenderer : Drawable
{
    readonly Ribbon ribbon = new();

    public readonly List<Vector3> Points = []; // in the world

    public bool LiesFlat;
    public bool IsClosed;
    public float StartWidth = 0.1f, EndWidth = 0.1f; // metres
    public Vector4 StartColor = Vector4.One, EndColor = Vector4.One;

    public LineRenderer() => CastsShadows = false;

    public override Box Bounds
    {
        get
        {
            // Without points the loop below would leave low above high, an inverted box.
            if (Points.Count == 0) return new(Transform.Position, Transform.Position);
            Vector3 low = new(float.MaxValue), high = new(float.MinValue), edge = new(MathF.Max(StartWidth, EndWidth) / 2);
            foreach (var point in Points) (low, high) = (Vector3.Min(low, point), Vector3.Max(high, point));
            return new(low - edge, high + edge);
        }
    }

    internal override void Collect(View view)
    {
        var bounds = Bounds;
        if (Points.Count < 2 || !view.Sees(bounds)) return;
        int count = Points.Count + (IsClosed ? 1 : 0);
        float length = 0;
        ribbon.Begin(count);
        for (int i = 0; i < count; i++)
        {
            var point = At(i);
            // A closed line of 4 points gives count 5: index 4 wraps to point 0, and at both ends
            // its neighbours are points 3 and 1, so the seam has one direction.
            var before = i > 0 ? At(i - 1) : IsClosed ? At(count - 2) : point;
            var after = i + 1 < count ? At(i + 1) : IsClosed ? At(1) : point;
            if (i > 0) length += Vector3.Distance(before, point);
            var facing = LiesFlat ? Vector3.UnitY : Maths.SafeNormalize(view.Eye - point, Vector3.UnitY);
            float t = i / (float)(count - 1);
            ribbon.Add(point, after - before, facing, float.Lerp(StartWidth, EndWidth, t), Vector4.Lerp(StartColor, EndColor, t), length);
        }
        ribbon.End();
        view.Add(ribbon.Mesh, Materials, new(Matrix4x4.Identity, Tint), bounds.Center, CastsShadows);
    }

    Vector3 At(int index) => Points[index % Points.Count];
}
