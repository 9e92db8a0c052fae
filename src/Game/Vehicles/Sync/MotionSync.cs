using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.World;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>
/// Keeps a body where the peer that simulates it has it. That one writes its pose on every tick, and each packet carries the newest. Everybody
/// else moves the body through what arrived, a little behind its owner's time.
/// </summary>
[ExecutionOrder(-100)] // before whatever asks where the body is
public sealed partial class MotionSync : NetworkedComponent, IWorldShiftListener
{
    const double RestInterval = 0.2; // s between two snapshots of a body that lies still
    const float RestSpeed = 0.05f, RestTurn = 0.0087f; // m/s, rad/s
    const float Slack = 0.5f; // m/s, rad/s; a corrected picture comes back to its place faster, but is no blow to the car beside it

    const float Touching = 8, Apart = 20; // m from the middle of one car to that of another

    [Needed] public Rigidbody body = null!;

    [Replicated(OnChanged = nameof(Hear))] internal partial NetSnapshot Net { get; set; }

    readonly RestDetector positionalRest = new(RestSpeed), rotationalRest = new(RestTurn);
    readonly DelayedMotion motion = new();
    double lastWritten;
    byte teleportSeq;
    (Vector3 Straight, Vector3 Turning) lastVelocity;
    bool wasSimulatedHere;

    /// <summary>The body is elsewhere at once: whoever simulates it has put it there, or nothing was heard of him for a while.</summary>
    public event Action? Jumped;

    /// <summary>
    /// Others are drawn where they are by now, not where they were: for races, in which inches count. What they do meanwhile is a guess, so strollers and
    /// films are better without it.
    /// </summary>
    public static bool ShowsPresent { get; set; }

    static MotionSync() => Statics.ResetWith(static () =>
    {
        ShowsPresent = false;
        live.Clear();
    });

    static int Tick => (int)Math.Round(Clock.FixedTime / Clock.FixedStep);

    // ---- where it is simulated

    protected override void Announcing() => WriteSnapshot();

    protected override void NetworkTick()
    {
        if (!HasStateAuthority) return;
        positionalRest.Update(body.Velocity.Length(), Clock.FixedStep);
        rotationalRest.Update(body.AngularVelocity.Length(), Clock.FixedStep);
        bool isStill = positionalRest.IsAtRest && rotationalRest.IsAtRest;
        if (!isStill || Clock.FixedTime - lastWritten >= RestInterval) WriteSnapshot();
    }

    /// <summary>The body was put elsewhere: nobody must see it fly there.</summary>
    public void Jump()
    {
        if (!HasStateAuthority) return;
        teleportSeq++;
        WriteSnapshot();
    }

    /// <summary>It has been stopped for good: nobody sees it roll on once it belongs to no one.</summary>
    public void PublishRestStateNow()
    {
        if (!HasStateAuthority) return;
        if (!body.IsKinematic) body.Velocity = body.AngularVelocity = Vector3.Zero;
        positionalRest.Reset(true);
        rotationalRest.Reset(true);
        WriteSnapshot();
    }

    void WriteSnapshot()
    {
        lastWritten = Clock.FixedTime;
        motion.Metrics.SendCount++;
        var rest = (positionalRest.IsAtRest ? RestFlags.FLAG_AT_POS_REST : 0) | (rotationalRest.IsAtRest ? RestFlags.FLAG_AT_ROT_REST : 0);
        var now = new Snapshot
        {
            OwnerTick = Tick, Rotation = Transform.Rotation, Velocity = body.Velocity, AngularVelocity = body.AngularVelocity, Rest = rest,
        };
        Net = NetSnapshot.Of(now, WorldOriginManager.WorldFromLocal(Transform.Position), WorldOriginManager.CellSize) with
        {
            TeleportSeq = teleportSeq, Ahead = (ushort)(RoomRunner.CurrentTick - Tick),
        };
    }

    // ---- everywhere else

    protected override void Spawned()
    {
        live.Add(this);
        WorldOriginManager.Subscribe(this); // also while it is switched off: it may hear then where its owner stands next
        wasSimulatedHere = HasStateAuthority;
        if (!HasStateAuthority) Hear();
    }

    protected override void Despawned()
    {
        live.Remove(this);
        WorldOriginManager.Unsubscribe(this);
    }

    void Hear()
    {
        var net = Net;
        bool isOld = !IsEnabled && net.TeleportSeq == teleportSeq; // it was still underway when he sat down
        if (HasStateAuthority || !net.HasInitialSnapshot || isOld) return;
        bool jumps = net.TeleportSeq != teleportSeq && !motion.IsNew;
        if (net.TeleportSeq != teleportSeq) motion.Reset();
        teleportSeq = net.TeleportSeq;
        motion.Hear(net, WorldOriginManager.LocalFromWorld(net.ToWorldPosition(WorldOriginManager.CellSize)), Clock.FixedTime,
            lastRoomTick: RoomRunner.CurrentTick - 1);
        if (!motion.IsNew || !IsEnabled) return;
        var first = motion.At(Clock.FixedTime);
        body.Teleport(first.Position, first.Rotation);
        if (jumps) Jumped?.Invoke();
    }

    protected override void PhysicsStep()
    {
        if (!HasSpawned || HasStateAuthority || motion.IsNew && !motion.HasHeard) return;
        var shown = motion.At(Clock.FixedTime, Presence);
        (body.FastestPush, body.FastestTurn) = (shown.Velocity.Length() + Slack, shown.AngularVelocity.Length() + Slack);
        Transform.SetPose(shown.Position, shown.Rotation);
        if (motion.HasLeapt) Jumped?.Invoke();
    }

    /// <summary>
    /// Two cars that touch are for both where they are by now: who rams a picture of the past hits nothing that the other one feels. Further away, or with
    /// news that come at odd times, the past is better: a guess would tremble.
    /// </summary>
    float Presence
    {
        get
        {
            if (ShowsPresent) return 1;
            var own = VehicleManager.UsedInstance;
            return own == null || Object.Layer != Layers.Car ? 0
                : Maths.InverseLerp(Apart, Touching, Vector3.Distance(own.Transform.Position, Transform.Position)) * motion.Steadiness;
        }
    }

    /// <summary>Each owner counts his own time. Until the next one is heard, the body goes on as everybody saw it go.</summary>
    protected override void AuthorityChanged()
    {
        lastVelocity = wasSimulatedHere ? (body.Velocity, body.AngularVelocity) : motion.SpeedAt(Clock.FixedTime);
        wasSimulatedHere = HasStateAuthority;
        motion.ChangeOwner(new()
        {
            Position = Transform.Position, Rotation = Transform.Rotation,
            Velocity = lastVelocity.Straight, AngularVelocity = lastVelocity.Turning,
        }, Clock.FixedTime);
    }

    /// <summary>This peer simulates the body now: it is as fast as it was.</summary>
    public void GoOn()
    {
        body.Wake();
        if (!body.IsKinematic) (body.Velocity, body.AngularVelocity) = lastVelocity;
    }

    /// <summary>False as long as nobody simulates the body, or nothing is heard of whoever does while it may drive on.</summary>
    public bool TryGetTrustedSpeed(out float speed)
    {
        bool isKnown = HasSpawned && RoomRunner.IsHere(NetworkedObject.StateAuthority) && (HasStateAuthority || motion.HasHeard && !IsAstray);
        speed = isKnown ? body.Velocity.Length() : 0;
        return isKnown;
    }

    /// <summary>Its picture waits here for news, while the body itself drives on somewhere, or moves as no car can.</summary>
    public bool IsAstray => !HasStateAuthority && motion.IsAstray(Clock.FixedTime);

    /// <summary>Nothing is heard of whoever simulates it, not even that it stands: his line is broken.</summary>
    public bool IsSilent => !HasStateAuthority && motion.IsSilent(Clock.FixedTime);

    protected override void Disabled() => motion.Reset(); // whoever gets out of a car is elsewhere than where he got in
    public void OnWorldShifted(Vector3 delta) => motion.Shift(delta); // the car moves its own transform
}
