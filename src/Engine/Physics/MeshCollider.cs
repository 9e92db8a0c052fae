using System.Numerics;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;

namespace Kestrava.Engine.Physics;

/// <summary>Ground, walls and other static objects of any shape. It never belongs to a body.</summary>
public sealed class MeshCollider : Collider
{
    SolidMesh? solid;

    public CollisionMesh? Mesh;
    public override Vector3 LocalSize => Mesh is { Count: > 0 } ? Mesh.High - Mesh.Low : Vector3.Zero;

    internal override bool IsGround => true;
    internal override bool IsAttached => solid is not null;
    internal override JBoundingBox Box => solid!.WorldBoundingBox;

    private protected override bool IsEmpty => Mesh is not { Count: > 0 };

    protected override void Build(List<RigidBodyShape> into, Vector3 scale) { }

    private protected override void Join(RigidBody body)
    {
        solid = new(this, Mesh!, body);
        PhysicsWorld.World.DynamicTree.AddProxy(solid, active: false);
    }

    private protected override void HasMoved()
    {
        solid!.Measure();
        PhysicsWorld.World.DynamicTree.Update(solid);
    }

    /// <summary>The nearest point on the front of a triangle.</summary>
    public override Vector3 ClosestPoint(Vector3 place) => IsAttached ? PhysicsWorld.ToScene(solid!.ClosestTo(PhysicsWorld.ToPhysics(place))) : place;

    private protected override void Leave()
    {
        PhysicsWorld.World.DynamicTree.RemoveProxy(solid!);
        solid = null;
    }

    /// <summary>The material of a triangle that a cast has hit.</summary>
    public byte SurfaceOf(int triangle) => Mesh != null && (uint)triangle < Mesh.Surfaces.Length ? Mesh.Surfaces[triangle] : (byte)0;
}
