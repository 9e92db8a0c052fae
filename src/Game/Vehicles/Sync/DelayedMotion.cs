using System.Numerics;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>
/// Turns snapshots that arrive late and irregularly into smooth motion, by showing them with as much delay as the connection needs. All times are seconds
/// of the local physics.
/// </summary>
public sealed class DelayedMotion
{
    const int Remembered = 64;
    const double TickLength = 1 / 60.0;

    // How long snapshots take to arrive. The estimate follows the fastest ones, and changes slowly, because every millisecond is 4 cm at 40 m/s.
    const double ownerDelayDownDriftRatePerSecond = 0.005, ownerDelayUpDriftRatePerSecond = 0.001; // s for each second
    const double ownerDelayWarmupBoost = 50, ownerDelayWarmupSeconds = 2; // at first it changes faster, for this many seconds
    const double Astray = 0.15, MostAstray = 0.5; // s of error, and for how long, until the estimate starts again: one of the two games was suspended

    // Additional delay, so that the next snapshot has nearly always arrived
    const double minBacktime = 0.025, maxBacktimeAtRest = 0.4, maxBacktimeAtTopSpeed = 0.1; // s
    const float TopSpeed = 120; // m/s
    const float jitterStddevMultiplier = 2;
    const double backtimeEmaTauSeconds = 1; // s

    // Prediction of the present: the owner's time follows from the room's clock, which is corrected now and then
    const double LeadSettles = 0.5; // s
    const int BrakingSeenIn = 6; // snapshots
    const float Steady = 0.03f, Unsteady = 0.04f; // s by which the arrival of snapshots varies
    const float SteadyAgainIn = 1; // s; the body moves some metres ahead meanwhile, and must not jump there

    const double maxExtrapolationSeconds = 0.08; // s past the newest snapshot; then the body waits there
    const double LongestRoll = 1; // s without any owner
    const double LongestSilence = 0.3, LongestStillness = 1; // s; a moving body is heard of many times a second, and a resting one five times
    const float Walking = 2; // m/s
    const float LongestTangent = 3; // of the way between two snapshots; with more the curve would swing past them

    const float renderPositionErrorTauSeconds = 0.1f, renderRotationErrorTauSeconds = 0.08f; // s
    const float renderPredictionSnapDistance = 5, renderPredictionSnapAngleDegrees = 30; // m and degrees; beyond, gliding would look worse than a leap

    readonly SnapshotRing snapshotRing = new(Remembered);
    readonly JitterTracker jitterTracker = new(Remembered);
    Snapshot shown;
    double ownerDelaySec, firstArrival, lastArrival, lastSound;
    double backtime, lead, rollsUntil, lastShown = double.NaN;

    public MotionMetrics Metrics = new();

    public bool HasHeard => snapshotRing.Count > 0;

    /// <summary>Nothing was shown since the last reset.</summary>
    public bool IsNew => double.IsNaN(lastShown);

    public void Reset()
    {
        snapshotRing.Clear();
        jitterTracker.Reset();
        lastShown = double.NaN;
    }

    /// <summary>The body was too far off to glide to its place, for example after a silence. It has jumped there, even if someone is in the way.</summary>
    public bool HasLeapt { get; private set; }

    /// <summary>Another peer simulates the body now, starting from where it is.</summary>
    public void ChangeOwner(in Snapshot body, double now)
    {
        snapshotRing.Clear();
        jitterTracker.Reset();
        (shown, lastShown, rollsUntil) = (body, now, now + LongestRoll);
    }

    /// <summary>The last velocity from the owner, even if the body is already waiting for the next snapshot; zero after a long wait.</summary>
    public (Vector3 Straight, Vector3 Turning) SpeedAt(double now)
    {
        if (now >= (HasHeard ? lastArrival + LongestRoll : rollsUntil)) return default;
        var last = HasHeard ? snapshotRing[0] : shown;
        return (last.Velocity, last.AngularVelocity);
    }

    public bool IsSilent(double now) => HasHeard
        && now - lastArrival > (snapshotRing[0].Rest.HasFlag(RestFlags.FLAG_AT_POS_REST) ? LongestStillness : LongestSilence);

    /// <summary>
    /// It was moving when its owner fell silent, so it is no longer where it is shown; or it is faster than any car, and would throw others aside.
    /// </summary>
    public bool IsAstray(double now) => HasHeard && snapshotRing[0].Velocity.Length() > (IsSilent(now) ? Walking : TopSpeed);

    /// <param name="lastRoomTick">the number of the last physics step</param>
    public void Hear(in NetSnapshot net, Vector3 position, double now, int lastRoomTick)
    {
        int last = HasHeard ? snapshotRing[0].OwnerTick : (ushort)net.OwnerTick;
        int tick = last + (short)(net.OwnerTick - last); // only the lower half is sent
        var snapshot = new Snapshot
        {
            OwnerTick = tick, OwnerTimeSec = tick * TickLength, Rest = (RestFlags)net.Flags,
            Position = position, Rotation = net.Rotation, Velocity = net.Velocity, AngularVelocity = net.AngularVelocity,
        };
        bool isFirst = !HasHeard;
        if (!snapshotRing.TryAppend(snapshot))
        {
            if (tick == last) Metrics.DiscardSameTickCount++;
            else Metrics.DiscardGenuinelyOlderCount++;
            return;
        }
        Metrics.AppendCount++;
        jitterTracker.RecordReceive(now);
        MeasureLead((tick + (short)(lastRoomTick - net.Ahead - tick)) * TickLength - now, now, isFirst);
        MeasureOwnerDelay(now - snapshot.OwnerTimeSec, now, isFirst);
    }

    void MeasureLead(double sample, double now, bool isFirst) => lead = isFirst || Math.Abs(sample - lead) > Astray ? sample
        : lead + (sample - lead) * (1 - Math.Exp((lastArrival - now) / LeadSettles));

    void MeasureOwnerDelay(double sample, double now, bool isFirst)
    {
        if (Math.Abs(sample - ownerDelaySec) < Astray) lastSound = now;
        if (isFirst || now - lastSound > MostAstray) (ownerDelaySec, firstArrival, lastSound) = (sample, now, now);
        double passed = (now - lastArrival) * (now - firstArrival < ownerDelayWarmupSeconds ? ownerDelayWarmupBoost : 1);
        ownerDelaySec = sample < ownerDelaySec
            ? Math.Max(sample, ownerDelaySec - ownerDelayDownDriftRatePerSecond * passed)
            : Math.Min(sample, ownerDelaySec + ownerDelayUpDriftRatePerSecond * passed);
        lastArrival = now;
    }

    /// <param name="presence">1 for the predicted present position, 0 for the delayed one</param>
    public Snapshot At(double now, float presence = 0)
    {
        HasLeapt = false;
        float passed = IsNew ? 0 : (float)(now - lastShown);
        if (!HasHeard)
        {
            lastShown = now;
            return now < rollsUntil ? shown = GoOn(shown, passed) : shown;
        }
        double most = double.Lerp(maxBacktimeAtRest, maxBacktimeAtTopSpeed, Math.Min(shown.Velocity.Length() / TopSpeed, 1));
        double wished = Math.Clamp(Math.Max(jitterTracker.Mean, TickLength) + jitterStddevMultiplier * jitterTracker.StdDev, minBacktime, most);
        backtime = IsNew ? wished : backtime + (wished - backtime) * (1 - Math.Exp(-passed / backtimeEmaTauSeconds));
        float steady = Maths.InverseLerp(Unsteady, Steady, jitterTracker.StdDev);
        Steadiness = IsNew ? steady : Math.Min(steady, Steadiness + passed / SteadyAgainIn);
        var target = presence < 1 ? Find(now - ownerDelaySec - backtime) : Guess(now);
        if (presence is > 0 and < 1) target = Between(target, Guess(now), presence);
        shown = IsNew ? target : ApplyRenderTimePrediction(target, passed);
        lastShown = now;
        return shown;
    }

    /// <summary>1 if snapshots arrive as regularly as on most connections, 0 on a bad one.</summary>
    public float Steadiness { get; private set; }

    Snapshot Guess(double now) => GuessedMotion.Continue(snapshotRing[0], snapshotRing[Math.Min(BrakingSeenIn, snapshotRing.Count - 1)],
        (float)(now + lead - snapshotRing[0].OwnerTimeSec));

    static Snapshot Between(in Snapshot a, in Snapshot b, float t) => b with
    {
        Position = Vector3.Lerp(a.Position, b.Position, t),
        Rotation = Quaternion.Slerp(a.Rotation, b.Rotation, t),
        Velocity = Vector3.Lerp(a.Velocity, b.Velocity, t),
        AngularVelocity = Vector3.Lerp(a.AngularVelocity, b.AngularVelocity, t),
    };

    Snapshot Find(double ownerTime)
    {
        if (snapshotRing.TryFindBracket(ownerTime, out var from, out var to, out float t))
        {
            Metrics.BracketHitCount++;
            return Hermite(from, to, t);
        }
        ref readonly var nearest = ref snapshotRing[ownerTime > snapshotRing[0].OwnerTimeSec ? 0 : snapshotRing.Count - 1];
        double beyond = ownerTime - nearest.OwnerTimeSec;
        if (snapshotRing.Count == 1) Metrics.WarmupFrameCount++;
        else if (Math.Abs(beyond) <= maxExtrapolationSeconds) Metrics.ExtrapolatedFrameCount++;
        else if (beyond > 0) Metrics.UnderrunNewerThanRingCount++;
        else Metrics.UnderrunOlderThanRingCount++;
        return GoOn(nearest, (float)Math.Clamp(beyond, -maxExtrapolationSeconds, maxExtrapolationSeconds));
    }

    public string DescribeDelay() => FormattableString.Invariant($"  Backtime: {backtime * 1000:F1}ms (jitter mean={jitterTracker.Mean * 1000:F1}ms ")
        + FormattableString.Invariant($"std={jitterTracker.StdDev * 1000:F1}ms n={jitterTracker.Count}) ownerDelay={ownerDelaySec * 1000:F1}ms");

    static Snapshot GoOn(in Snapshot body, float seconds) => body with
    {
        Position = body.Position + body.Velocity * seconds,
        Rotation = Quaternion.Normalize(ExpMap(body.AngularVelocity * seconds) * body.Rotation),
    };

    static Quaternion ExpMap(Vector3 radians)
    {
        float angle = radians.Length();
        return angle < 1e-6f ? Quaternion.Identity : Quaternion.CreateFromAxisAngle(radians / angle, angle);
    }

    /// <summary>A curve that leaves and arrives with the velocities that the owner measured.</summary>
    static Snapshot Hermite(in Snapshot a, in Snapshot b, float t)
    {
        float seconds = (float)(b.OwnerTimeSec - a.OwnerTimeSec), longest = Vector3.Distance(a.Position, b.Position) * LongestTangent;
        float t2 = t * t, t3 = t2 * t;
        return Between(a, b, t) with
        {
            Position = (2 * t3 - 3 * t2 + 1) * a.Position + (t3 - 2 * t2 + t) * Tangent(a.Velocity)
                + (3 * t2 - 2 * t3) * b.Position + (t3 - t2) * Tangent(b.Velocity),
        };

        Vector3 Tangent(Vector3 velocity)
        {
            var way = velocity * seconds;
            return way.Length() > longest ? way * (longest / way.Length()) : way;
        }
    }

    /// <summary>A wrong position is not corrected at once: the body moves on as it should, and the error fades out.</summary>
    Snapshot ApplyRenderTimePrediction(in Snapshot target, float seconds)
    {
        if (seconds <= 0) return shown;
        var expected = GoOn(shown with { Velocity = target.Velocity, AngularVelocity = target.AngularVelocity }, seconds);
        var mistake = target.Position - expected.Position;
        HasLeapt = mistake.Length() > renderPredictionSnapDistance;
        if (HasLeapt || Maths.Angle(expected.Rotation, target.Rotation) > renderPredictionSnapAngleDegrees)
        {
            Metrics.SnapEventCount++;
            return target;
        }
        return target with
        {
            Position = expected.Position + mistake * (1 - MathF.Exp(-seconds / renderPositionErrorTauSeconds)),
            Rotation = Quaternion.Slerp(expected.Rotation, target.Rotation, 1 - MathF.Exp(-seconds / renderRotationErrorTauSeconds)),
        };
    }

    /// <summary>The world's origin moved.</summary>
    public void Shift(Vector3 distance)
    {
        snapshotRing.RebaseLocalPositions(distance);
        shown.Position -= distance;
    }
}
