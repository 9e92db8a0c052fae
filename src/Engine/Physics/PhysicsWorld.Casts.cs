/*
 * Answers questions about the scene by asking the physics library's tree of shapes: rays, moving
 * shapes, and shapes at rest. A public method first stores its filter with Want; the tree, or the
 * loop over its results, then calls IsWanted for each candidate. That filter, the list of
 * candidates and the reach of the meshes are static, so one query must finish before the next
 * begins. Positions go through ToPhysics on the way in, while hits come back in scene coordinates.
 */
using System.Numerics;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.LinearMath;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Physics;

/// <summary>What a cast has hit.</summary>
public record struct CastHit(Collider Collider, Vector3 Point, Vector3 Normal, float Distance, int Triangle = -1)
{
    /// <summary>
    /// Body and Object need a collider, so ask for them only after a hit. Surface gives 0 without
    /// one.
    /// </summary>
    public readonly Rigidbody? Body => Collider.Body;
    public readonly SceneObject Object => Collider.Object;

    /// <summary>The material of the triangle, on ground that has materials.</summary>
    public readonly byte Surface => Collider is MeshCollider ground ? ground.SurfaceOf(Triangle) : (byte)0;
}

// Casts and overlaps, on the main thread. Those that find several results write them into the caller's buffer and return their number.
public static partial class PhysicsWorld
{
    static readonly DynamicTree.RayCastFilterPre beforeRay = IsWanted;
    static readonly DynamicTree.RayCastFilterPost afterRay = static hit => hit.Normal != JVector.Zero; // otherwise the ray began inside the shape
    static readonly DynamicTree.SweepCastFilterPre beforeSweep = IsWanted;
    static readonly List<IDynamicTreeProxy> near = [];

    // parameters of the current cast
    static int wantedLayers;
    static Rigidbody? leftOut;
    static int walking; // the layer of the walking character, as a mask
    /// <summary>
    /// Colliders already reported by the current query. IsWanted rejects them, so one with several
    /// shapes appears only once.
    /// </summary>
    static readonly List<Collider> found = [];

    /// <summary>
    /// Every query has to begin here, or it would inherit the layers, the body and the found
    /// colliders of the one before.
    /// </summary>
    static void Want(int layers, Rigidbody? except = null, int walker = 0)
    {
        (wantedLayers, leftOut, walking) = (layers, except, walker);
        found.Clear();
    }

    /// <summary>
    /// Layers are tested as bits: Castable lacks bit 2, so an object on layer 2 fails. A walking
    /// mask of 0 matches no exclusion, which lets every other query ignore that rule.
    /// </summary>
    static bool IsWanted(IDynamicTreeProxy proxy) =>
        (leftOut is null || proxy is not RigidBodyShape shape || !ReferenceEquals(shape.RigidBody?.Tag, leftOut))
        && ColliderOf(proxy) is { } collider && (wantedLayers >> collider.Object.Layer & 1) != 0 && !collider.IsTrigger
        && (collider.ExcludedLayers & walking) == 0 && (leftOut is null || !leftOut.Passes(collider)) && !found.Contains(collider);

    /// <summary>The first hit along a ray. Shapes around its starting point are ignored.</summary>
    /// <param name="except">the body that casts the ray: the ray ignores it, and everything that it can pass through</param>
    public static bool Raycast(
        Vector3 from, Vector3 direction, float length, out CastHit hit, int layers = Layers.Castable, Rigidbody? except = null)
    {
        Want(layers, except);
        return CastRay(from, direction, length, out hit);
    }

    static bool CastRay(Vector3 from, Vector3 direction, float length, out CastHit hit)
    {
        // With a direction of length 1, the distance is in scene units. A zero direction hits
        // nothing.
        direction = Numbers.Maths.SafeNormalize(direction);
        hit = default;
        if (direction == Vector3.Zero) return false;
        // The meshes get the length through a static field, so it must be set before the tree is
        // asked.
        SolidMesh.Reach = length;
        if (!World.DynamicTree.RayCast(
                ToPhysics(from), direction.ToJitter(), length, beforeRay, afterRay, out var proxy, out var normal, out float distance)) return false;
        hit = new(ColliderOf(proxy!)!, from + direction * distance, normal.ToVector(), distance, TriangleOf(proxy!));
        return true;
    }

    /// <summary>The first hit along each of four parallel rays, much faster than one after the other. A ray that hits nothing has no collider.</summary>
    public static void RaycastFour(
        ReadOnlySpan<Vector3> from, Vector3 direction, ReadOnlySpan<float> lengths, Span<CastHit> hits, int layers = Layers.Castable, Rigidbody? except = null)
    {
        // The direction is not normalized here: lengths and distances are multiples of it. With
        // (0, -2, 0) and a length of 0.5, a ray ends 1 below its start. All three spans need at
        // least four elements.
        Want(layers, except);
        var (low, high) = (new Vector3(float.MaxValue), new Vector3(float.MinValue));
        for (int i = 0; i < 4; i++)
        {
            // The distance starts as the ray's full length and shrinks with each nearer hit, so it
            // also serves as the limit for the shapes still to come.
            hits[i] = new() { Distance = lengths[i] };
            var end = from[i] + direction * lengths[i];
            (low, high) = (Vector3.Min(low, Vector3.Min(from[i], end)), Vector3.Max(high, Vector3.Max(from[i], end)));
        }
        // One box around all four rays, so that the tree is searched once.
        var box = new JBoundingBox(ToPhysics(low), ToPhysics(high));
        near.Clear();
        World.DynamicTree.Query(near, box);
        foreach (var proxy in near)
        {
            // This search takes no filter, so it is applied by hand.
            if (!IsWanted(proxy)) continue;
            if (proxy is SolidMesh ground) ground.Cast(from, direction, box, hits);
            else for (int i = 0; i < 4; i++) Meet((RigidBodyShape)proxy, from[i], direction, ref hits[i]);
        }
    }

    static void Meet(RigidBodyShape shape, Vector3 from, Vector3 direction, ref CastHit hit)
    {
        if (!shape.RayCast(ToPhysics(from), direction.ToJitter(), out var normal, out float distance)) return;
        // With a length of 2, a box at 1.5 is taken and one at 1.8 after it is not. A zero normal
        // means that the ray began inside the shape, which is ignored as in a single ray.
        if (distance < hit.Distance && normal != JVector.Zero) hit = new(ColliderOf(shape)!, from + direction * distance, normal.ToVector(), distance);
    }

    /// <summary>
    /// For anything but a mesh the result is -1, which SurfaceOf turns into material 0.
    /// </summary>
    static int TriangleOf(IDynamicTreeProxy proxy) => proxy is SolidMesh ground ? ground.Met : -1;

    /// <summary>The first thing that a moving ball touches.</summary>
    public static bool SphereCast(
        Vector3 from, float radius, Vector3 direction, float length, out CastHit hit, int layers = Layers.Castable, Rigidbody? except = null)
    {
        Want(layers, except);
        return Sweep(SupportPrimitives.CreateSphere(radius), from, Quaternion.Identity, direction, length, out hit);
    }

    /// <summary>
    /// Hits come nearest first, one for each collider, until the buffer is full.
    /// </summary>
    public static int SphereCastAll(
        Vector3 from, float radius, Vector3 direction, float length, Span<CastHit> into, int layers = Layers.Castable)
    {
        Want(layers);
        return SweepAll(SupportPrimitives.CreateSphere(radius), from, Quaternion.Identity, direction, length, into);
    }

    /// <summary>The first thing that a walking character touches. Colliders that exclude the character's layer are ignored.</summary>
    internal static bool WalkerCast(CapsuleCollider walker, Vector3 centre, Vector3 direction, float length, out CastHit hit, int layers)
    {
        Want(layers, walker: 1 << walker.Object.Layer);
        // Half the length between the caps: a height of 1.8 and a radius of 0.3 give 0.6. A walker
        // lower than its two caps becomes a ball.
        var shape = SupportPrimitives.CreateCapsule(walker.Radius, Math.Max(0, walker.Height / 2 - walker.Radius));
        return Sweep(shape, centre, Quaternion.Identity, direction, length, out hit);
    }

    /// <summary>
    /// Does not call Want itself, because SweepAll repeats it with a growing list of found
    /// colliders.
    /// </summary>
    static bool Sweep<T>(T shape, Vector3 from, Quaternion rotation, Vector3 direction, float length, out CastHit hit) where T : struct, ISupportMappable
    {
        direction = Numbers.Maths.SafeNormalize(direction);
        var place = ToPhysics(from);
        hit = default;
        SolidMesh.Reach = length;
        if (!World.DynamicTree.SweepCast(shape, rotation.ToJitter(), place, direction.ToJitter(), length, beforeSweep, null,
                out var proxy, out _, out var point, out var normal, out float distance)) return false;
        var collider = ColliderOf(proxy!)!;
        // The shape touched something before it moved. The hit then gets the collider's point
        // closest to the start and a normal straight against the movement.
        if (distance <= 0) hit = new(collider, collider.ClosestPoint(from), -direction, 0, TriangleOf(proxy!));
        else
        {
            var facing = normal.ToVector();
            // Normals are made to face the mover: moving along (0, -1, 0), a normal of (0, -1, 0)
            // becomes (0, 1, 0).
            if (Vector3.Dot(facing, direction) > 0) facing = -facing;
            hit = new(collider, ToScene(point), facing, distance, TriangleOf(proxy!));
        }
        return true;
    }

    static int SweepAll<T>(T shape, Vector3 from, Quaternion rotation, Vector3 direction, float length, Span<CastHit> into)
        where T : struct, ISupportMappable
    {
        int count = 0;
        while (count < into.Length && Sweep(shape, from, rotation, direction, length, out var hit))
        {
            into[count++] = hit;
            // Without this the next sweep would return the same collider again. Each result costs
            // a whole sweep.
            found.Add(hit.Collider);
        }
        return count;
    }

    /// <summary>
    /// Results come in the order of the tree, not by distance, and those that no longer fit are
    /// left out.
    /// </summary>
    public static int OverlapSphere(Vector3 centre, float radius, Span<Collider> into, int layers = Layers.Castable)
    {
        Want(layers);
        return Overlap(SupportPrimitives.CreateSphere(radius), centre, Quaternion.Identity, new Vector3(radius), into);
    }

    public static int OverlapBox(
        Vector3 centre, Vector3 halfSize, Quaternion rotation, Span<Collider> into, int layers = Layers.Castable)
    {
        Want(layers);
        // The distance to a corner covers the box in any rotation: half sizes of 1, 2 and 2 give 3
        // on each axis.
        return Overlap(SupportPrimitives.CreateBox(halfSize.ToJitter()), centre, rotation, new Vector3(halfSize.Length()), into);
    }

    /// <summary>An upright capsule between two points, the middles of its caps.</summary>
    public static int OverlapCapsule(Vector3 low, Vector3 high, float radius, Span<Collider> into, int layers = Layers.Castable)
    {
        Want(layers);
        var axis = high - low;
        // Points closer than 0.0001 give no usable direction, and the shape is nearly a ball
        // anyway. Otherwise the quarter turn acts first and takes the capsule's long axis from Y
        // to Z, which is then turned along the line between the points.
        var turn = axis.LengthSquared() < 1e-8f ? Quaternion.Identity
            : Numbers.Maths.LookRotation(axis, Vector3.UnitX) * Quaternion.CreateFromAxisAngle(Vector3.UnitX, MathF.PI / 2);
        float half = axis.Length() / 2;
        // For points 1 apart and a radius of 0.3, the search reaches 0.8 to each side, enough for
        // any tilt.
        return Overlap(SupportPrimitives.CreateCapsule(radius, half), (low + high) / 2, turn, new Vector3(radius + half), into);
    }

    static int Overlap<T>(T shape, Vector3 centre, Quaternion rotation, Vector3 reach, Span<Collider> into) where T : struct, ISupportMappable
    {
        // RaycastFour uses the same list, so old candidates must go first.
        near.Clear();
        var place = ToPhysics(centre);
        var box = new JBoundingBox(place - reach.ToJitter(), place + reach.ToJitter());
        World.DynamicTree.Query(near, box);
        int count = 0;
        foreach (var proxy in near)
        {
            if (count == into.Length) break;
            // The tree compares only bounding boxes, so the exact shapes are tested here, after
            // the filter has removed what needs no such test.
            if (!IsWanted(proxy) || !(proxy is SolidMesh ground ? ground.Overlaps(shape, rotation, place, box) : Overlaps((RigidBodyShape)proxy))) continue;
            var collider = ColliderOf(proxy)!;
            found.Add(collider);
            into[count++] = collider;
        }
        return count;

        // Each shape is placed by the position and orientation of its own body.
        bool Overlaps(RigidBodyShape other) =>
            NarrowPhase.Overlap(shape, other, rotation.ToJitter(), other.RigidBody!.Orientation, place, other.RigidBody.Position);
    }
}
