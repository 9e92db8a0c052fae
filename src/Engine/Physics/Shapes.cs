/*
 * Turns sizes set on a collider into Jitter shapes. Sizes and points stay in the object's unscaled
 * units; scale enters only in Build, which appends to the list it is given. LocalSize therefore
 * ignores scale.
 */
using System.Numerics;
using Jitter2.Collision.Shapes;

namespace Kestrava.Engine.Physics;

public sealed class BoxCollider : Collider
{
    public Vector3 Size = Vector3.One;
    public override Vector3 LocalSize => Size;

    /// <summary>
    /// Sides are kept to at least 1 mm, so a zero or negative size still gives a box with volume.
    /// </summary>
    protected override void Build(List<RigidBodyShape> into, Vector3 scale) =>
        into.Add(new BoxShape(Vector3.Max(Size * scale, new Vector3(0.001f)).ToJitter()));
}

public sealed class SphereCollider : Collider
{
    public float Radius = 0.5f;
    public override Vector3 LocalSize => new(2 * Radius);

    /// <summary>
    /// A sphere cannot stretch, so the largest scale wins: radius 0.5 at scale (1, 3, 2) gives 1.5.
    /// </summary>
    protected override void Build(List<RigidBodyShape> into, Vector3 scale) =>
        into.Add(new SphereShape(Radius * Math.Max(scale.X, Math.Max(scale.Y, scale.Z))));
}

/// <summary>Stands along the object's y axis.</summary>
public sealed class CapsuleCollider : Collider
{
    public float Radius = 0.5f;
    /// <summary>From end to end, caps included.</summary>
    public float Height = 2;
    public override Vector3 LocalSize => new(2 * Radius, Height, 2 * Radius);

    protected override void Build(List<RigidBodyShape> into, Vector3 scale)
    {
        float radius = Radius * Math.Max(scale.X, scale.Z);
        // Jitter's length excludes the caps: height 2 with radius 0.5 leaves 1.
        into.Add(new CapsuleShape(radius, Math.Max(0.001f, Height * scale.Y - 2 * radius)));
    }
}

/// <summary>The convex hull of some points.</summary>
public sealed class ConvexCollider : Collider
{
    public Vector3[] Points = [];
    public override Vector3 LocalSize => Points.Length == 0 ? Vector3.Zero : Points.Aggregate(Vector3.Max) - Points.Aggregate(Vector3.Min);
    /// <summary>
    /// Middle of the bounding box, not the mean of the points.
    /// </summary>
    public override Vector3 LocalMiddle => Points.Length == 0 ? Centre : Centre + (Points.Aggregate(Vector3.Max) + Points.Aggregate(Vector3.Min)) / 2;

    protected override void Build(List<RigidBodyShape> into, Vector3 scale)
    {
        // Fewer than four points enclose no volume, so no shape is added.
        if (Points.Length >= 4) into.Add(new PointCloudShape(Points.Select(point => (point * scale).ToJitter())));
    }
}
