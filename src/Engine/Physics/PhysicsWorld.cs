using System.Numerics;
using System.Reflection;
using Jitter2;
using Jitter2.Collision;
using Jitter2.Collision.Shapes;
using Jitter2.Dynamics;
using Jitter2.LinearMath;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Physics;

/// <summary>
/// Bodies, contacts and casts. Physics has its own coordinates: when the scene's origin is shifted, only the offset between the two changes, and bodies,
/// contacts and triggers are not affected.
/// </summary>
public static partial class PhysicsWorld
{
    public const float Gravity = 9.81f; // m/s²
    internal const float SamePlace = 0.001f; // metres; positions closer together than this count as the same

    static readonly List<Rigidbody> bodies = [];
    static readonly List<Collider> still = [];   // colliders without a body, ground excluded
    static readonly List<Collider> ground = [];
    static readonly ContactTracker contacts = new();
    static readonly TriggerTracker triggers = new();
    static World? world;

    /// <summary>Where the scene's origin lies in the physics frame.</summary>
    public static Vector3 Offset { get; private set; }

    /// <summary>The library that computes collisions. It is compiled ahead, because otherwise the first crash would have to wait for it.</summary>
    public static Assembly Library => typeof(World).Assembly;

    internal static World World => world ??= Create();

    static World Create()
    {
        var created = new World
        {
            Gravity = new(0, -PhysicsWorld.Gravity, 0),
            BroadPhaseFilter = new LayerFilter(),
            NarrowPhaseFilter = null,
            SolveMode = SolveMode.Deterministic,
        };
        created.DynamicTree.Filter = static (a, b) => !StandStillTogether(a, b) && World.DefaultDynamicTreeFilter(a, b);
        return created;
    }

    /// <summary>Whether both are static, such as walls and ground: these can never collide with each other.</summary>
    static bool StandStillTogether(IDynamicTreeProxy a, IDynamicTreeProxy b) => StandsStill(a) && StandsStill(b);

    static bool StandsStill(IDynamicTreeProxy proxy) => proxy is SolidMesh or RigidBodyShape { RigidBody.MotionType: MotionType.Static };

    internal static JVector ToPhysics(Vector3 scene) => (scene + Offset).ToJitter();
    internal static Vector3 ToScene(JVector place) => place.ToVector() - Offset;

    internal static void Add(Rigidbody body) => bodies.Add(body);
    internal static void Remove(Rigidbody body) => bodies.Remove(body);

    internal static void Add(Collider collider)
    {
        if (collider.Body == null) (collider.IsGround ? ground : still).Add(collider);
        if (!collider.IsGround) triggers.Add(collider);
    }

    internal static void Remove(Collider collider)
    {
        if (collider.Body == null) (collider.IsGround ? ground : still).Remove(collider);
        triggers.Remove(collider);
        contacts.Forget(collider);
    }

    /// <summary>One step: applies to the bodies what the game has done to them, moves them, and reports contacts and triggers.</summary>
    internal static void Simulate()
    {
        if (world is null) return;
        float seconds = Clock.FixedStep;
        foreach (var collider in ground) collider.FollowTransform();
        foreach (var collider in still) collider.FollowTransform();
        foreach (var body in bodies) body.BeforeStep(seconds);
        world.Step(seconds, multiThread: false);
        contacts.Read(bodies); // before AfterStep, because placing a kinematic body discards its contacts
        foreach (var body in bodies) body.AfterStep();
        triggers.Read();
        contacts.Raise();
        triggers.Raise();
    }

    /// <summary>
    /// Shifts the scene's origin by a distance. <paramref name="notify"/> tells the game, which subtracts the distance from all positions that it stores.
    /// Everything that is at the same place in the world afterwards counts as not moved.
    /// </summary>
    public static void Shift(Vector3 distance, Action notify)
    {
        foreach (var body in bodies) body.BeforeShift();
        PoseBlend.BeginShift(distance);
        try
        {
            notify();
        }
        finally
        {
            PoseBlend.EndShift();
            Offset += distance;
        }
        foreach (var body in bodies) body.AfterShift(distance);
    }

    internal static Collider? ColliderOf(IDynamicTreeProxy proxy) => proxy switch
    {
        SolidMesh ground => ground.Collider,
        RigidBodyShape { RigidBody: { } body } shape => body.Tag switch { Collider collider => collider, Rigidbody carrier => carrier.Find(shape), _ => null },
        _ => null,
    };

    /// <summary>Decides what may collide. The library asks for every pair whose boxes touch. Contacts with ground are computed here at once.</summary>
    sealed class LayerFilter : IBroadPhaseFilter
    {
        public bool Filter(IDynamicTreeProxy proxyA, IDynamicTreeProxy proxyB)
        {
            if (ColliderOf(proxyA) is not { } a || ColliderOf(proxyB) is not { } b) return false;
            if (a.IsTrigger || b.IsTrigger || !AreSolid(a, b)) return false;
            if (proxyA is SolidMesh groundA) groundA.Push(World, (RigidBodyShape)proxyB);
            else if (proxyB is SolidMesh groundB) groundB.Push(World, (RigidBodyShape)proxyA);
            else return true;
            return false;
        }
    }

    internal static bool AreSolid(Collider a, Collider b)
    {
        int layerA = a.Object.Layer, layerB = b.Object.Layer;
        return Layers.Collide(layerA, layerB) && (a.ExcludedLayers >> layerB & 1) == 0 && (b.ExcludedLayers >> layerA & 1) == 0;
    }

    internal static void Reset()
    {
        world?.Dispose();
        world = null;
        bodies.Clear();
        still.Clear();
        ground.Clear();
        contacts.Reset();
        triggers.Reset();
        Offset = Vector3.Zero;
        Layers.Reset();
    }
}
