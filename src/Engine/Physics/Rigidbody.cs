using System.Numerics;
using Jitter2.Dynamics;
using Jitter2.LinearMath;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Physics;

/// <summary>
/// An object with mass. Forces and torques given in a physics step change its velocities in the same step. Its own pose is the exact one of the last step; the
/// transform shows an interpolated one.
/// </summary>
public sealed class Rigidbody : Component
{
    const float TeleportDistance = 10; // metres in one step; nothing moves that fast by itself

    readonly List<Collider> colliders = [];
    RigidBody? body;
    Vector3 force, torque;
    Vector3 position;                 // of the object, in the scene, as last seen or written
    Quaternion rotation = Quaternion.Identity;
    int seenVersion = -1;
    bool isKinematic, usesGravity = true, isMassOld, isAside;
    bool isWaking;                    // the library wakes it only in the next step, but forces given until then must count
    float mass = 1;
    Vector3? centreOfMass, inertia;
    Vector3 centre;                   // of mass, in use
    Vector3 velocity, angularVelocity;
    Vector3 shownBeforeShift;

    internal Vector3 VelocityBefore; // the step
    internal RigidBody? Jitter => body;
    internal List<Collider> ColliderList => colliders;

    public IReadOnlyList<Collider> Colliders => colliders;

    public float Mass
    {
        get => mass;
        set { mass = MathF.Max(value, 0.0001f); isMassOld = true; }
    }

    /// <summary>Relative to the object. Until it is set, it follows from the colliders.</summary>
    public Vector3 CentreOfMass
    {
        get { WeighIfNeeded(); return centre; }
        set { centreOfMass = value; isMassOld = true; }
    }

    /// <summary>Moments about the object's axes through the centre of mass, kg m². Until set, they follow from the colliders.</summary>
    public Vector3 Inertia
    {
        set { inertia = value; isMassOld = true; }
        get
        {
            WeighIfNeeded();
            if (inertia is { } given) return given;
            if (body == null) return Vector3.One;
            var inverse = body.InverseInertia;
            return new(1 / inverse.M11, 1 / inverse.M22, 1 / inverse.M33);
        }
    }

    /// <summary>Moved only by its transform. It pushes others, and reports the velocity of that motion.</summary>
    public bool IsKinematic
    {
        get => isKinematic;
        set
        {
            if (isKinematic == value) return;
            isKinematic = value;
            if (body == null) return;
            body.MotionType = value ? MotionType.Kinematic : MotionType.Dynamic;
            if (!value) isMassOld = true;
            Velocity = AngularVelocity = Vector3.Zero;
        }
    }

    public bool UsesGravity
    {
        get => usesGravity;
        set
        {
            usesGravity = value;
            if (body != null) body.AffectedByGravity = value;
        }
    }

    /// <summary>Seconds of stillness before it sleeps.</summary>
    public float SleepDelay { get; set; } = 1;

    /// <summary>Does not fall asleep, however slowly it moves.</summary>
    public bool StaysAwake
    {
        set
        {
            if (body != null) body.DeactivationTime = value ? TimeSpan.MaxValue : TimeSpan.FromSeconds(SleepDelay);
        }
    }

    /// <summary>For small fast things that would pass through walls.</summary>
    public bool IsFast { get; set; }

    /// <summary>Share of speed lost in a second, straight and turning.</summary>
    public float Damping, AngularDamping = 0.05f;

    /// <summary>
    /// Speed limits of a kinematic body, in m/s and radians per second. Movement of its transform beyond them is a correction, and does not push others.
    /// </summary>
    public float FastestPush = float.PositiveInfinity, FastestTurn = float.PositiveInfinity;

    /// <summary>Metres per second, at the centre of mass.</summary>
    public Vector3 Velocity
    {
        get => body != null ? body.Velocity.ToVector() : velocity;
        set
        {
            velocity = value;
            if (body != null) Write(ref body.Data.Velocity, value);
        }
    }

    /// <summary>Radians per second.</summary>
    public Vector3 AngularVelocity
    {
        get => body != null ? body.AngularVelocity.ToVector() : angularVelocity;
        set
        {
            angularVelocity = value;
            if (body != null) Write(ref body.Data.AngularVelocity, value);
        }
    }

    /// <summary>The exact pose after the last physics step, not interpolated. Setting it teleports the body.</summary>
    public Vector3 Position
    {
        get { NoticeMove(); return position; }
        set => Teleport(value, Rotation);
    }

    public Quaternion Rotation
    {
        get { NoticeMove(); return rotation; }
        set => Teleport(Position, value);
    }

    public Vector3 WorldCentreOfMass
    {
        get { NoticeMove(); return position + Vector3.Transform(CentreOfMass, rotation); }
    }

    public bool IsSleeping => body is { IsActive: false } && !isWaking;

    /// <summary>The body's own axes in its true pose.</summary>
    public Vector3 Right => Vector3.Transform(Vector3.UnitX, Rotation);
    public Vector3 Up => Vector3.Transform(Vector3.UnitY, Rotation);
    public Vector3 Forward => Vector3.Transform(Vector3.UnitZ, Rotation);

    /// <summary>How heavy the body feels to a push at a point along a direction.</summary>
    public float EffectiveMass(Vector3 point, Vector3 direction)
    {
        var arm = Vector3.Cross(point - WorldCentreOfMass, direction);
        return 1 / (1 / mass + Vector3.Dot(arm, TurnBy(arm)));
    }

    public Vector3 VelocityAt(Vector3 point) => Velocity + Vector3.Cross(AngularVelocity, point - WorldCentreOfMass);

    public void Teleport(Vector3 newPosition, Quaternion newRotation)
    {
        (position, rotation) = (newPosition, newRotation);
        if (Clock.InPhysicsStep) Transform.DropBlend();
        Transform.SetPose(newPosition, newRotation);
        Transform.DropBlend();
        seenVersion = Transform.Version;
        PlaceBody();
        Wake();
    }

    // ---- pushes

    public void AddForce(Vector3 newtons)
    {
        force += newtons;
        Wake();
    }

    public void AddForceAt(Vector3 newtons, Vector3 point)
    {
        force += newtons;
        torque += Vector3.Cross(point - WorldCentreOfMass, newtons);
        Wake();
    }

    public void AddTorque(Vector3 newtonMetres)
    {
        torque += newtonMetres;
        Wake();
    }

    /// <summary>Radians per second squared, whatever the mass.</summary>
    public void AddAngularAcceleration(Vector3 acceleration)
    {
        Wake();
        AngularVelocity += acceleration * Clock.FixedStep;
    }

    public void AddImpulse(Vector3 newtonSeconds)
    {
        Wake();
        Velocity += newtonSeconds / mass;
    }

    public void AddImpulseAt(Vector3 newtonSeconds, Vector3 point)
    {
        AddImpulse(newtonSeconds);
        AddAngularImpulse(Vector3.Cross(point - WorldCentreOfMass, newtonSeconds));
    }

    public void AddAngularImpulse(Vector3 impulse)
    {
        Wake();
        AngularVelocity += TurnBy(impulse);
    }

    public void Wake()
    {
        if (isKinematic || !IsSleeping) return;
        body!.SetActivationState(true);
        isWaking = true;
    }

    public void Sleep()
    {
        if (body == null) return;
        Velocity = AngularVelocity = Vector3.Zero;
        body.SetActivationState(false);
        isWaking = false;
    }

    /// <summary>The change of angular velocity that an angular impulse makes.</summary>
    public Vector3 TurnBy(Vector3 impulse)
    {
        WeighIfNeeded();
        return body == null ? Vector3.Zero : JVector.Transform(impulse.ToJitter(), body.Data.InverseInertiaWorld).ToVector();
    }

    // ---- life cycle

    protected internal override void Enabled()
    {
        body = PhysicsWorld.World.CreateRigidBody();
        body.Tag = this;
        body.MotionType = isKinematic ? MotionType.Kinematic : MotionType.Dynamic;
        body.AffectedByGravity = usesGravity;
        body.DeactivationTime = TimeSpan.FromSeconds(SleepDelay);
        body.EnableCcd = IsFast;
        body.Damping = (0, 0); // we apply our own, which is given per second
        (position, rotation) = (Transform.Position, Transform.Rotation);
        seenVersion = Transform.Version;
        isMassOld = true;
        PlaceBody();
        (Velocity, AngularVelocity) = (velocity, angularVelocity);
        if (!isAside) PhysicsWorld.Add(this);

        // colliders that existed before this body were static until now
        var below = new List<Collider>();
        Object.FindInChildren(below);
        foreach (var collider in below)
            if (collider.IsAttached && collider.Body != this) collider.Reattach();
    }

    protected internal override void Disabled()
    {
        (velocity, angularVelocity) = (Vector3.Zero, Vector3.Zero);
        PhysicsWorld.Remove(this);
        var left = colliders.ToArray();
        foreach (var collider in left) collider.BodyLeaves();
        PhysicsWorld.World.Remove(body!);
        body = null;
    }

    /// <summary>
    /// Takes the body out of the physics world for a while: nothing touches it, and it costs nothing. Unlike with a disabled object, its shapes are kept, so
    /// that objects which come and go during a drive create no garbage.
    /// </summary>
    public bool IsAside
    {
        get => isAside;
        set
        {
            if (isAside == value) return;
            isAside = value;
            if (body == null) return;
            if (value) StepAside();
            else StepBack();
        }
    }

    void StepAside()
    {
        Velocity = AngularVelocity = force = torque = Vector3.Zero;
        PhysicsWorld.Remove(this);
        foreach (var collider in colliders)
        {
            PhysicsWorld.Remove(collider);
            foreach (var shape in collider.Shapes) body!.RemoveShape(shape, MassInertiaUpdateMode.Preserve);
        }
        body!.SetActivationState(false);
    }

    void StepBack()
    {
        (position, rotation, seenVersion) = (Transform.Position, Transform.Rotation, Transform.Version);
        PlaceBody();
        foreach (var collider in colliders)
        {
            foreach (var shape in collider.Shapes) body!.AddShape(shape, MassInertiaUpdateMode.Preserve);
            PhysicsWorld.Add(collider);
        }
        PhysicsWorld.Add(this);
        body!.SetActivationState(true);
    }

    /// <summary>Whether the body passes through a collider, because layers or exclusions of either say so.</summary>
    internal bool Passes(Collider other)
    {
        foreach (var own in colliders)
            if (!own.IsTrigger) return !PhysicsWorld.AreSolid(own, other);
        return false;
    }

    internal void Carry(Collider collider)
    {
        colliders.Add(collider);
        collider.PlaceInBody(centre);
        if (!isAside) body!.AddShapes(collider.Shapes, MassInertiaUpdateMode.Preserve);
        (body!.Friction, body.Restitution) = (collider.Friction, collider.Bounciness);
        isMassOld = true;
    }

    internal void Release(Collider collider)
    {
        if (!colliders.Remove(collider) || body == null || isAside) return;
        body.RemoveShapes(collider.Shapes, MassInertiaUpdateMode.Preserve);
        isMassOld = true;
    }

    internal Collider? Find(Jitter2.Collision.Shapes.RigidBodyShape shape)
    {
        foreach (var collider in colliders)
            foreach (var own in collider.Shapes)
                if (ReferenceEquals(own, shape)) return collider;
        return null;
    }

    /// <summary>Computes mass, centre and inertia, only after a change, and once for all changes together.</summary>
    void WeighIfNeeded()
    {
        if (!isMassOld || body == null || isAside) return;
        isMassOld = false;
        var newCentre = centreOfMass ?? MeasureCentre();
        if ((newCentre - centre).LengthSquared() > 1e-10f)
        {
            centre = newCentre;
            foreach (var collider in colliders)
            {
                body.RemoveShapes(collider.Shapes, MassInertiaUpdateMode.Preserve);
                collider.PlaceInBody(centre);
                body.AddShapes(collider.Shapes, MassInertiaUpdateMode.Preserve);
            }
            PlaceBody();
        }
        if (isKinematic) return;
        if (inertia is { } moments)
            body.SetMassInertia(new JSymmetricMatrix(moments.X, 0, 0, moments.Y, 0, moments.Z), mass, setAsInverse: false);
        else if (colliders.Exists(static collider => !collider.IsTrigger && !collider.IsGround)) body.SetMassInertia(mass);
        else body.SetMassInertia(new JSymmetricMatrix(mass * 0.4f, 0, 0, mass * 0.4f, 0, mass * 0.4f), mass, setAsInverse: false);
    }

    Vector3 MeasureCentre()
    {
        var sum = Vector3.Zero;
        float total = 0;
        foreach (var collider in colliders)
        {
            if (collider.IsTrigger) continue;
            foreach (var shape in collider.Shapes)
            {
                shape.CalculateMassInertia(out _, out var middle, out float weight);
                sum += (middle.ToVector() + centre) * weight;
                total += weight;
            }
        }
        return total > 0 ? sum / total : Vector3.Zero;
    }

    // ---- one step

    /// <summary>When the object was moved by its transform, the body must follow.</summary>
    void NoticeMove()
    {
        if (body == null)
        {
            (position, rotation) = (Transform.Position, Transform.Rotation);
            return;
        }
        if (!Clock.InPhysicsStep || isKinematic || Transform.Version == seenVersion) return;
        seenVersion = Transform.Version;
        var (newPosition, newRotation) = (Transform.Position, Transform.Rotation);
        if (Vector3.DistanceSquared(newPosition, position) < PhysicsWorld.SamePlace * PhysicsWorld.SamePlace
            && Maths.IsSameTurn(newRotation, rotation)) return;
        (position, rotation) = (newPosition, newRotation);
        PlaceBody();
        Wake();
    }

    internal void BeforeStep(float seconds)
    {
        WeighIfNeeded();
        if (isKinematic) FollowTransform(seconds);
        else
        {
            NoticeMove();
            if (!IsSleeping)
            {
                Velocity += force * (seconds / mass);
                AngularVelocity += TurnBy(torque * seconds);
                Velocity *= 1 / (1 + Damping * seconds);
                AngularVelocity *= 1 / (1 + AngularDamping * seconds);
            }
        }
        force = torque = Vector3.Zero;
        VelocityBefore = Velocity;
    }

    void FollowTransform(float seconds)
    {
        var (from, to) = (position, Transform.Position);
        var turn = Transform.Rotation * Quaternion.Conjugate(rotation);
        if (turn.W < 0) turn = -turn;
        (position, rotation) = (to, Transform.Rotation);
        if (Vector3.DistanceSquared(from, to) > TeleportDistance * TeleportDistance)
        {
            Velocity = AngularVelocity = Vector3.Zero;
            PlaceBody();
            return;
        }
        float sine = new Vector3(turn.X, turn.Y, turn.Z).Length();
        AngularVelocity = sine < 1e-6f ? Vector3.Zero
            : new Vector3(turn.X, turn.Y, turn.Z) / sine * MathF.Min(2 * MathF.Atan2(sine, turn.W) / seconds, FastestTurn);
        var way = (to - from) / seconds;
        Velocity = way.Length() > FastestPush ? Vector3.Normalize(way) * FastestPush : way;
    }

    internal void AfterStep()
    {
        isWaking = false;
        if (isKinematic)
        {
            PlaceBody(); // exactly, so that rounding does not add up
            return;
        }
        if (IsSleeping)
        {
            Velocity = AngularVelocity = Vector3.Zero; // the rest of its speed when it fell asleep
            return;
        }
        rotation = body!.Orientation.ToQuaternion();
        position = PhysicsWorld.ToScene(body.Position) - Vector3.Transform(centre, rotation);
        Transform.SetPose(position, rotation);
        seenVersion = Transform.Version;
    }

    void PlaceBody()
    {
        if (body == null) return;
        body.Data.Orientation = rotation.ToJitter();
        body.Position = PhysicsWorld.ToPhysics(position + Vector3.Transform(centre, rotation));
    }

    internal void BeforeShift() => shownBeforeShift = Transform.Position;

    /// <summary>
    /// Called after the scene's origin was shifted. An object that moved with the origin is still at the same place in the world; one whose coordinates stayed
    /// the same is not.
    /// </summary>
    internal void AfterShift(Vector3 distance)
    {
        bool hasFollowed = Vector3.Distance(shownBeforeShift - distance, Transform.Position) < PhysicsWorld.SamePlace;
        seenVersion = Transform.Version;
        if (hasFollowed) position -= distance;
        else PlaceBody();
    }

    /// <summary>Writes straight into the data, because the library's own setter would wake a parked car in every step.</summary>
    static void Write(ref JVector place, Vector3 value) => place = value.ToJitter();
}
