/*
 * Puts a whole triangle mesh into the physics tree as one entry and answers collision, overlap,
 * cast and nearest-point queries against it. Places and directions arrive in world space and are
 * turned into the mesh's own frame, where the mesh picks candidate triangles for the exact tests;
 * results are turned back. RayCast and Sweep start from the static Reach, so it has to be set
 * before them, and they leave the triangle in Met.
 */
using System.Numerics;
using Jitter2;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Kestrava.Engine.Physics;

/// <summary>
/// Represents a <see cref="CollisionMesh"/> in the physics library, as a single object however many triangles it has. With the library's own triangles, the
/// land around a car would take hundreds of megabytes.
/// </summary>
sealed class SolidMesh : IDynamicTreeProxy, IRayCastable, ISweepTestable
{
    /// <summary>
    /// Shared by all meshes and refilled by each call of Near, so a result must be used up before
    /// the next call; a nested query would break the loop that is still reading it.
    /// </summary>
    static readonly List<int> near = [];

    readonly CollisionMesh mesh;
    readonly RigidBody body;
    readonly ulong firstId; // each triangle has an id for its contacts

    public readonly MeshCollider Collider;

    /// <summary>How far the current cast looks, in multiples of its direction, and which triangle it hit here.</summary>
    public static float Reach = float.MaxValue;
    /// <summary>
    /// Index of the triangle, negative after a miss. RayCast and Sweep overwrite it; Cast reports
    /// its triangles in the hits instead.
    /// </summary>
    public int Met { get; private set; }

    public JBoundingBox WorldBoundingBox { get; private set; }
    public JVector Velocity => JVector.Zero;
    public int NodePtr { get; set; }
    public int SetIndex { get; set; } = -1;

    public SolidMesh(MeshCollider collider, CollisionMesh mesh, RigidBody body)
    {
        (Collider, this.mesh, this.body) = (collider, mesh, body);
        (firstId, _) = World.RequestId(mesh.Count);
        Measure();
    }

    /// <summary>Call this after the body has moved.</summary>
    public void Measure()
    {
        var box = new JBoundingBox(mesh.Low.ToJitter(), mesh.High.ToJitter());
        var turn = JMatrix.CreateFromQuaternion(body.Orientation);
        box = JBoundingBox.CreateTransformed(box, turn);
        // The position is added only now because the matrix holds just the rotation.
        WorldBoundingBox = new(box.Min + body.Position, box.Max + body.Position);
    }

    Vector3 ToOwn(JVector place) => WayToOwn(place - body.Position);
    /// <summary>
    /// Directions are only rotated, never shifted. Their length stays the same, so a fraction of
    /// the way found in the mesh's frame also holds in the world.
    /// </summary>
    Vector3 WayToOwn(JVector way) => JVector.ConjugatedTransform(way, body.Orientation).ToVector();
    JVector ToWorld(JVector place) => JVector.Transform(place, body.Orientation) + body.Position;

    List<int> Near(in JBoundingBox box)
    {
        near.Clear();
        var (middle, half) = (ToOwn(box.Center), ((box.Max - box.Min) * 0.5f).ToVector());
        // In a turned mesh the box no longer lies along the axes, so the search takes the cube
        // around its enclosing sphere: half sizes of 1, 2 and 2 become 3 on each axis. This can
        // only add candidates, never lose one.
        if (body.Orientation != JQuaternion.Identity) half = new(half.Length());
        mesh.Find(middle - half, middle + half, near);
        return near;
    }

    /// <summary>Pushes a shape out of the front of every triangle that it reaches through.</summary>
    public void Push(World world, RigidBodyShape shape)
    {
        var other = shape.RigidBody!;
        if (other.MotionType != MotionType.Dynamic || !other.IsActive) return;
        foreach (int index in Near(shape.WorldBoundingBox))
        {
            var triangle = mesh[index];
            if (SolidFronts.IsBehind(triangle, ToOwn(other.Position))) continue;
            if (!NarrowPhase.MprEpa(triangle, shape, body.Orientation, other.Orientation, body.Position, other.Position,
                    out var onTriangle, out var onShape, out var normal, out float depth)) continue;
            // Without a way out the triangle gives no contact. Otherwise its direction replaces
            // the normal of the overlap test, and the manifold is built along it.
            if (SolidFronts.WayOut(mesh, index, ToOwn(onTriangle), WayToOwn(normal), depth) is not { } wayOut) continue;
            normal = JVector.Transform(wayOut.ToJitter(), body.Orientation);
            var touch = new CollisionManifold();
            touch.BuildManifold(triangle, shape, body.Orientation, other.Orientation, body.Position, other.Position, onTriangle, onShape, normal);
            // Triangle index 5 always gets the id firstId + 5, so the same pair is recognised from
            // step to step.
            world.RegisterContact(firstId + (ulong)index, shape.ShapeId, body, other, normal, ref touch, ContactData.SolveMode.FullBody1);
        }
    }

    public bool Overlaps<T>(T shape, Quaternion turn, JVector place, in JBoundingBox box) where T : ISupportMappable
    {
        foreach (int index in Near(box))
            if (NarrowPhase.Overlap(mesh[index], shape, body.Orientation, turn.ToJitter(), body.Position, place)) return true;
        return false;
    }

    public bool RayCast(in JVector origin, in JVector direction, out JVector normal, out float lambda)
    {
        var (from, way) = (ToOwn(origin), WayToOwn(direction));
        var ray = new Ray(from, way);
        lambda = Reach;
        Met = mesh.FindFirst(from, way, Vector3.Zero, ref lambda, ref ray);
        normal = Met < 0 ? JVector.Zero : JVector.Transform(mesh[Met].Front.ToJitter(), body.Orientation);
        return Met >= 0;
    }

    /// <summary>Casts four parallel rays, which lie in a box. Each hit is the nearest one so far, or contains only the ray's length.</summary>
    public void Cast(ReadOnlySpan<Vector3> from, Vector3 direction, in JBoundingBox box, Span<CastHit> hits)
    {
        Span<Vector3> own = stackalloc Vector3[4];
        Span<float> reaches = stackalloc float[4];
        Span<int> met = [-1, -1, -1, -1];
        for (int i = 0; i < 4; i++) (own[i], reaches[i]) = (ToOwn(PhysicsWorld.ToPhysics(from[i])), hits[i].Distance);
        var rays = new FourRays(own, WayToOwn(direction.ToJitter()), reaches);
        // Each set bit stands for one ray: 1010 in binary stores the index for rays 1 and 3. Later
        // triangles overwrite earlier ones, which relies on Meet reporting only nearer hits.
        foreach (int index in Near(box))
            for (uint meets = rays.Meet(mesh[index]); meets != 0; meets &= meets - 1) met[BitOperations.TrailingZeroCount(meets)] = index;
        for (int i = 0; i < 4; i++)
        {
            // A ray that met nothing here keeps the hit it came with, so the same hits can be
            // passed from mesh to mesh.
            if (met[i] < 0) continue;
            var front = JVector.Transform(mesh[met[i]].Front.ToJitter(), body.Orientation).ToVector();
            hits[i] = new(Collider, from[i] + direction * rays.Reach[i], front, rays.Reach[i], met[i]);
        }
    }

    public bool Sweep<T>(in T support, in JQuaternion orientation, in JVector position, in JVector sweep,
        out JVector pointA, out JVector pointB, out JVector normal, out float lambda) where T : ISupportMappable
    {
        // Orientation relative to the mesh, which lets the triangles be tested unturned.
        var turn = JQuaternion.Conjugate(body.Orientation) * orientation;
        // The shape's box need not be centred on its position, so its centre is added to the start
        // of the search below.
        ShapeHelper.CalculateBoundingBox(support, turn, JVector.Zero, out var box);
        var (from, way) = (ToOwn(position), WayToOwn(sweep));
        var mover = new Sweep<T>(support, turn, from.ToJitter(), way.ToJitter());
        lambda = Reach;
        Met = mesh.FindFirst(from + box.Center.ToVector(), way, ((box.Max - box.Min) * 0.5f).ToVector(), ref lambda, ref mover);
        (pointA, pointB, normal) = (ToWorld(mover.OnShape), ToWorld(mover.OnTriangle), JVector.Transform(mover.Normal, body.Orientation));
        return Met >= 0;
    }

    /// <summary>The nearest point on the front of a triangle.</summary>
    public JVector ClosestTo(JVector place)
    {
        var closest = place;
        for (float reach = 0.5f; reach < 1000; reach *= 4)
        {
            // Only distances below the reach count: a triangle found in a corner of the box could
            // be farther than one just outside it. The reach then grows from 0.5 to 2, 8 and so on
            // up to 512; beyond that, the place itself is returned.
            float shortest = reach;
            foreach (int index in Near(new(place - new JVector(reach), place + new JVector(reach))))
            {
                // No distance means that the point touches the triangle, so it is its own nearest
                // point.
                if (!NarrowPhase.Distance(SupportPrimitives.CreatePoint(), mesh[index], JQuaternion.Identity, body.Orientation, place, body.Position,
                        out _, out var onTriangle, out _, out float distance)) return place;
                if (distance < shortest) (shortest, closest) = (distance, onTriangle);
            }
            if (shortest < reach) break;
        }
        return closest;
    }
}
