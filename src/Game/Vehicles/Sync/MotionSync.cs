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
/// Synchronises the motion of a body. The peer that simulates it writes its pose on every tick, and each packet carries the newest one. All others move the
/// body along the poses they receive, a little behind the owner's time.
/// </summary>
[ExecutionOrder(-100)] // before components that read the position of the body
public sealed partial class MotionSync : NetworkedComponent, IWorldShiftListener
{
    const double RestInterval = 0.2; // s between two snapshots of a body that lies still
    const float RestSpeed = 0.05f, RestTurn = 0.0087f; // m/s, rad/s
    const float Slack = 0.5f; // m/s, rad/s; a corrected body may move faster than its owner's, but pushes other cars only this much harder

    const float Touching = 8, Apart = 20; // m from the middle of one car to that of another

    [Needed] public Rigidbody body = null!;

    [Replicated(OnChanged = nameof(Hear))] internal partial NetSnapshot Net { get; set; }

    readonly RestDetector positionalRest = new(RestSpeed), rotationalRest = new(RestTurn);
    readonly DelayedMotion motion = new();
    double lastWritten;
    byte teleportSeq;
    (Vector3 Straight, Vector3 Turning) lastVelocity;
    bool wasSimulatedHere;

    /// <summary>The body has jumped: it was teleported, or nothing had arrived from its owner for a while.</summary>
    public event Action? Jumped;

    /// <summary>
    /// Shows other cars where they must be by now, instead of where they were. For races, in which centimetres count: the prediction can be wrong, so
    /// everyone else is better off without it.
    /// </summary>
    public static bool ShowsPresent { get; set; }

    static MotionSync() => Statics.ResetWith(static () =>
    {
        ShowsPresent = false;
        live.Clear();
    });

    static int Tick => (int)Math.Round(Clock.FixedTime / Clock.FixedStep);

    // ---- on the peer that simulates the body

    protected override void Announcing() => WriteSnapshot();

    protected override void NetworkTick()
    {
        if (!HasStateAuthority) return;
        positionalRest.Update(body.Velocity.Length(), Clock.FixedStep);
        rotationalRest.Update(body.AngularVelocity.Length(), Clock.FixedStep);
        bool isStill = positionalRest.IsAtRest && rotationalRest.IsAtRest;
        if (!isStill || Clock.FixedTime - lastWritten >= RestInterval) WriteSnapshot();
    }

    /// <summary>Called after the body was teleported, so that no other peer shows it flying there.</summary>
    public void Jump()
    {
        if (!HasStateAuthority) return;
        teleportSeq++;
        WriteSnapshot();
    }

    /// <summary>The body has stopped for good. Without this, others would see it roll on after it has been released.</summary>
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

    // ---- on all other peers

    protected override void Spawned()
    {
        live.Add(this);
        WorldOriginManager.Subscribe(this); // also while disabled: the owner's next position may arrive then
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
        bool isOld = !IsEnabled && net.TeleportSeq == teleportSeq; // sent before the character got into a car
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
    /// Cars that touch are shown to both drivers where they are by now: a driver who hit a delayed picture would touch nothing on the other's screen.
    /// Further away, or if snapshots arrive irregularly, the delayed position is better, as a prediction would jitter.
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

    /// <summary>Each owner has its own clock. Until the new one's first snapshot arrives, the body continues as everyone saw it move.</summary>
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

    /// <summary>This peer simulates the body now, which continues at the same speed.</summary>
    public void GoOn()
    {
        body.Wake();
        if (!body.IsKinematic) (body.Velocity, body.AngularVelocity) = lastVelocity;
    }

    /// <summary>False if no peer simulates the body, or if nothing arrives from the one that does and the body may still be moving.</summary>
    public bool TryGetTrustedSpeed(out float speed)
    {
        bool isKnown = HasSpawned && RoomRunner.IsHere(NetworkedObject.StateAuthority) && (HasStateAuthority || motion.HasHeard && !IsAstray);
        speed = isKnown ? body.Velocity.Length() : 0;
        return isKnown;
    }

    /// <summary>The body is shown waiting for snapshots while it really drives on, or it moves faster than any car can.</summary>
    public bool IsAstray => !HasStateAuthority && motion.IsAstray(Clock.FixedTime);

    /// <summary>Nothing arrives from the peer that simulates it, not even that the body stands still: the connection is down.</summary>
    public bool IsSilent => !HasStateAuthority && motion.IsSilent(Clock.FixedTime);

    protected override void Disabled() => motion.Reset(); // a character gets out of a car at another place than where they got in
    public void OnWorldShifted(Vector3 delta) => motion.Shift(delta); // the car moves its own transform
}
