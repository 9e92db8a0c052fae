using System.Numerics;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Physics;

/// <summary>A shape for collisions. It belongs to the nearest <see cref="Rigidbody"/> above it, or is static.</summary>
public abstract class Collider : Component
{
    readonly List<RigidBodyShape> shapes = [];
    RigidBody? ownBody;     // of a static collider
    int seenVersion = -1;
    bool isTrigger;

    /// <summary>Middle of the shape, relative to the object.</summary>
    public Vector3 Centre;

    /// <summary>A mask of layers that this collider alone passes through.</summary>
    public int ExcludedLayers;
    public float Friction = 0.5f;
    public float Bounciness;

    /// <summary>Notices what enters it, and stops nothing.</summary>
    public bool IsTrigger
    {
        get => isTrigger;
        set
        {
            if (isTrigger == value) return;
            isTrigger = value;
            if (IsAttached) Reattach();
        }
    }

    /// <summary>The body that carries it; null for a static collider.</summary>
    public Rigidbody? Body { get; private set; }

    internal List<RigidBodyShape> Shapes => shapes;
    internal virtual bool IsAttached => shapes.Count > 0;
    internal bool IsMover => Body != null || Object.Get<CharacterBody>() != null;
    internal virtual bool IsGround => false;

    /// <summary>Width, height and length along the object's own axes, unscaled.</summary>
    public abstract Vector3 LocalSize { get; }

    /// <summary>The middle of that box, along the same axes.</summary>
    public virtual Vector3 LocalMiddle => Centre;

    /// <summary>World box round the shape; both corners are equal while it is inactive.</summary>
    public (Vector3 Min, Vector3 Max) Bounds
    {
        get
        {
            if (!IsAttached) return (Transform.Position, Transform.Position);
            var box = Box;
            return (PhysicsWorld.ToScene(box.Min), PhysicsWorld.ToScene(box.Max));
        }
    }

    internal virtual JBoundingBox Box
    {
        get
        {
            var box = shapes[0].WorldBoundingBox;
            for (int i = 1; i < shapes.Count; i++) JBoundingBox.CreateMerged(box, shapes[i].WorldBoundingBox, out box);
            return box;
        }
    }

    /// <summary>The point of the shape that is nearest to a place; the place itself when it lies inside.</summary>
    public virtual Vector3 ClosestPoint(Vector3 place)
    {
        var closest = place;
        float shortest = float.MaxValue;
        foreach (var shape in shapes)
        {
            var body = shape.RigidBody!;
            if (!NarrowPhase.Distance(SupportPrimitives.CreateSphere(0.001f), shape, JQuaternion.Identity, body.Orientation,
                    PhysicsWorld.ToPhysics(place), body.Position, out _, out var onShape, out _, out float distance)) return place;
            if (distance >= shortest) continue;
            shortest = distance;
            closest = PhysicsWorld.ToScene(onShape);
        }
        return closest;
    }

    /// <summary>Makes the shapes in the object's own space, scaled.</summary>
    protected abstract void Build(List<RigidBodyShape> into, Vector3 scale);

    protected internal override void Enabled() => Attach();
    protected internal override void Disabled() => Detach();

    /// <summary>Call this after a change of size, or when the object has moved to another body.</summary>
    public void Reattach()
    {
        if (!IsActiveAndEnabled) return;
        Detach();
        Attach();
    }

    void Attach()
    {
        Body = IsGround ? null : Object.FindInParents<Rigidbody>();
        if (Body != null && Body.Jitter is null) Body = null; // switched off
        Build(shapes, Vector3.Abs(Transform.Scale));
        if (IsEmpty) return;
        if (Body != null)
        {
            Body.Carry(this);
            if (!Body.IsAside) PhysicsWorld.Add(this);
            return;
        }
        ownBody = PhysicsWorld.World.CreateRigidBody();
        ownBody.Tag = this;
        if (Centre != Vector3.Zero)
            for (int i = 0; i < shapes.Count; i++) shapes[i] = new TransformedShape(shapes[i], (Centre * Transform.Scale).ToJitter());
        ownBody.MotionType = Object.Get<CharacterBody>() != null ? MotionType.Kinematic : MotionType.Static;
        (ownBody.Friction, ownBody.Restitution) = (Friction, Bounciness);
        FollowTransform();
        Join(ownBody);
        if (ownBody.MotionType == MotionType.Static) ownBody.SetActivationState(false); // or each new piece of ground costs a second of work
        PhysicsWorld.Add(this);
    }

    void Detach()
    {
        if (!IsAttached) return;
        PhysicsWorld.Remove(this);
        if (ownBody != null)
        {
            Leave();
            PhysicsWorld.World.Remove(ownBody);
        }
        else if (Body != null) Body.Release(this);
        ownBody = null;
        Body = null;
        shapes.Clear();
        seenVersion = -1;
    }

    /// <summary>Without any shape it touches nothing.</summary>
    private protected virtual bool IsEmpty => shapes.Count == 0;

    /// <summary>Adds the shapes to a body of the collider's own.</summary>
    private protected virtual void Join(RigidBody still) => still.AddShapes(shapes, MassInertiaUpdateMode.Preserve);
    private protected virtual void HasMoved() { }
    private protected virtual void Leave() { }

    /// <summary>The body is removed. If the collider stays, it becomes static.</summary>
    internal void BodyLeaves()
    {
        Detach();
        if (IsActiveAndEnabled && !IsDying) Attach();
    }

    /// <summary>Places the shapes in their body's frame.</summary>
    internal void PlaceInBody(Vector3 bodyCentre)
    {
        var top = Body!.Transform;
        var turn = Quaternion.Conjugate(top.Rotation) * Transform.Rotation;
        var place = Vector3.Transform(Transform.TransformPoint(Centre) - top.Position, Quaternion.Conjugate(top.Rotation)) - bodyCentre;
        for (int i = 0; i < shapes.Count; i++)
        {
            var plain = shapes[i] is TransformedShape placed ? placed.OriginalShape : shapes[i];
            shapes[i] = new TransformedShape(plain, place.ToJitter(), JMatrix.CreateFromQuaternion(turn.ToJitter()));
        }
    }

    /// <summary>Moves a static collider with its object. A shift of the whole world does not count as a move.</summary>
    internal void FollowTransform()
    {
        if (ownBody == null || Transform.Version == seenVersion) return;
        seenVersion = Transform.Version;
        var place = PhysicsWorld.ToPhysics(Transform.Position);
        var turn = Transform.Rotation;
        bool isElsewhere = (place - ownBody.Position).LengthSquared() > PhysicsWorld.SamePlace * PhysicsWorld.SamePlace;
        bool isTurned = !Maths.IsSameTurn(turn, ownBody.Orientation.ToQuaternion());
        if (isElsewhere) ownBody.Position = place;
        if (isTurned) ownBody.Orientation = turn.ToJitter();
        if (IsAttached && (isElsewhere || isTurned)) HasMoved();
    }
}
