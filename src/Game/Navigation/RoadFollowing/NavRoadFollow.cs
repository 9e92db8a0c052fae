/*
 * Keeps one car on a road of the network, tick by tick, with everything that must last between
 * ticks in the caller's NavRoadFollowState. Tick clears the last debug values, then projects the
 * car onto its occupied edge and keeps that edge, steps onward or acquires another. Only after
 * that does it update the travel sign and call ResolveMouthChoice, since both need the new edge.
 * The result carries the lateral offset from DesiredT and the edge's tangent, or is default when
 * nothing is followed. CaptureHeldTOnRelease sets that offset, and CompleteHoldQuality must run
 * after Tick, which clears the snapshot that it completes.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Navigation.Tracking;

namespace Kestrava.Game.Navigation.RoadFollowing;

/// <summary>
/// Finds out on which road a car drives, in which direction, and which line it should hold, with or without a destination. It keeps the current road as
/// long as it can, moves on to the next one if there is only one, and searches nearby roads only if both fail.
/// </summary>
public static partial class NavRoadFollow
{
    public const float HeadingPerpendicularSlopDegrees = 1, TravelSignFlipDegrees = 135, LastEdgeRecoverMeters = 1.5f;
    public const float FirstChordDegrees = 1, OccupiedPathYawMinRemainingMeters = 1;

    const float WideHalf = 1.5f, EdgeDistance = 0.75f; // metres; on wide roads the car keeps away from the edges
    const float LeastFlatSquared = 1e-6f;

    /// <summary>Whether the car turns by itself where several turns are possible.</summary>
    public static bool EnableAutoIntersectionTurns { get; set; }

    public static NavRoadFollowTickResult Tick(NavNetwork? network, Vector3 pose, Vector3 heading, float maximumHeightDifference, ref NavRoadFollowState state,
        ref FollowDestHint destHint, bool allowChosenStep)
    {
        EnsureScratch(ref state);
        ForgetLastTick(ref state);
        // A lane path chosen on the way to a destination must not outlive it, so it is dropped
        // when the hint has none but the state still remembers one.
        if (!destHint.hasDestination && state.lastHasDestination) state.chosen = -1;
        if (network is not { IsUsable: true }) return default;

        var car = new Traveller(network, pose, heading, maximumHeightDifference, destHint);
        if (state.occupied.IsValid && IsForbiddenTurn(network, state.chosen)) state.chosen = -1;
        bool follows = state.occupied.IsValid ? KeepOrStepOrAcquire(car, ref state, allowChosenStep) : TryAcquireAndApply(car, ref state, pastTravelEnd: false);
        if (state.occupied.IsValid)
        {
            // In the F2 case the edge stays valid but is not followed: the sign is left alone and
            // the result is default, while the next tick can still start from this edge.
            if (follows) UpdateTravelSign(car, ref state);
            ResolveMouthChoice(car, ref state);
        }
        // A tick without a snapshot clears the latch, so the same reason on the same edge counts
        // as news when it returns.
        if (!state.debugHoldQuality.valid) (state.debugHoldQualityLatchEdgeId, state.debugHoldQualityLatchReason) = (-1, FollowHoldQualityReason.None);
        return follows && state.occupied.IsValid ? new(1, DesiredT(network, ref state), NavQuery.SampleTangent(network, state.occupied)) : default;
    }

    /// <summary>The car for which a tick runs, with its pose.</summary>
    readonly record struct Traveller(NavNetwork Network, Vector3 Pose, Vector3 Heading, float MaximumHeightDifference, FollowDestHint Hint)
    {
        public bool TryProject(int edge, out NavSnapResult snap) =>
            NavQuery.TryProjectOnEdge(Network, edge, 0, int.MaxValue, Pose, Heading, MaximumHeightDifference, 180, out snap);

        public bool IsInside(in NavSnapResult snap) => RouteTracker.IsInsideCorridor(snap, Network.corridorExitMargin);

        public NavEdge Edge(int id) => Network.edges[id];
    }

    public static void EnsureScratch(ref NavRoadFollowState state)
    {
        if (state.gatherScratch is not { Length: NavRoadFollowState.ScratchLength }) state.gatherScratch = new NavSnapResult[NavRoadFollowState.ScratchLength];
        if (state.gatherEdgeIds is not { Length: NavRoadFollowState.ScratchLength }) state.gatherEdgeIds = new int[NavRoadFollowState.ScratchLength];
    }

    static void ForgetLastTick(ref NavRoadFollowState state)
    {
        state.debugPastEnd = state.debugStepped = state.debugWasClamped = false;
        state.debugSnapHorizontalDistance = state.debugHeadingDeltaDegrees = 0;
        (state.debugTickPath, state.debugGatherCount, state.debugAcquireEdgeId) = (NavRoadFollowTickPath.None, 0, -1);
        (state.debugLost, state.debugLostChosen, state.debugLostTravelSign) = (EdgeLocation.Invalid, -1, 0);
        (state.debugStepDecision, state.debugHoldQuality) = (default, default);
    }

    // ---- the same road, the next one, or any

    static bool KeepOrStepOrAcquire(in Traveller car, ref NavRoadFollowState state, bool allowChosenStep)
    {
        if (!car.TryProject(state.occupied.edgeId, out var snap))
        {
            if (TryAcquireAndApply(car, ref state, pastTravelEnd: false)) return true;
            // The snapshot comes before Invalidate, which would wipe the edge and travel sign that
            // it records.
            CaptureHoldQuality(car, ref state, FollowHoldQualityReason.ProjectMiss, null);
            Invalidate(car, ref state);
            return false;
        }
        bool isPast = IsPastTravelEnd(car.Network, snap, car.Pose, state.lastAcceptedTravelSign), isInside = car.IsInside(snap);
        bool isStub = IsEndpointClampLeftoverStub(car.Network, snap);
        (state.debugPastEnd, state.debugSnapHorizontalDistance, state.debugWasClamped) = (isPast, snap.horizontalDistance, snap.wasClamped);
        state.debugHeadingDeltaDegrees = SignedYaw(Flatten(car.Heading), Flatten(snap.tangent * Factor(state.lastAcceptedTravelSign)));

        if (!isPast && isInside && !isStub)
        {
            // The product is negative only if the held line and the car lie on opposite sides of
            // the road's middle, as with 1.5 and −0.3. This is only recorded; the edge is kept
            // anyway.
            if (state.heldTCaptured && state.heldT * snap.location.t < 0) CaptureHoldQuality(car, ref state, FollowHoldQualityReason.HoldDeviation, snap);
            return Keep(ref state, snap, NavRoadFollowTickPath.Keep);
        }
        if (isPast)
        {
            if (TryStep(car, ref state, snap, allowChosenStep))
            {
                (state.debugStepped, state.debugTickPath) = (true, NavRoadFollowTickPath.Step);
                return true;
            }
            // No onward edge was taken, but the car is still near this one's end. The edge stays
            // for another try next tick, while false makes Tick report that nothing is followed.
            if (isInside && snap.horizontalDistance <= car.Network.endpointPreferenceRadius)
            {
                Keep(ref state, snap, NavRoadFollowTickPath.F2);
                return false;
            }
        }
        if (TryAcquireAndApply(car, ref state, isPast)) return true;
        // With no other edge found, a car outside the normal corridor may stay on its old edge
        // within this second margin, but not past the end or beside a stub.
        if (!isPast && !isStub && RouteTracker.IsInsideCorridor(snap, LastEdgeRecoverMeters)) return Keep(ref state, snap, NavRoadFollowTickPath.Keep);
        CaptureHoldQuality(car, ref state, FollowHoldQualityReason.FailedKeep, snap);
        Invalidate(car, ref state);
        return false;
    }

    static bool Keep(ref NavRoadFollowState state, in NavSnapResult snap, NavRoadFollowTickPath path)
    {
        (state.debugTickPath, state.occupied) = (path, snap.location);
        return true;
    }

    /// <summary>
    /// True if the car is beyond the end towards which it travels. A clamped snap may lie at either
    /// end, so the hint must name the outermost segment that way: 5 samples make segments 0 to 3,
    /// so 3 going forward and 0 going back. With only one segment both are 0, and the dot product
    /// alone tells the ends apart.
    /// </summary>
    public static bool IsPastTravelEnd(NavNetwork network, in NavSnapResult snap, Vector3 worldPosition, sbyte travelSign)
    {
        if (!snap.wasClamped || !snap.location.IsValid) return false;
        int samples = network.edges[snap.location.edgeId].sampleCount;
        return samples >= 2 && snap.location.segmentHint == (travelSign < 0 ? 0 : samples - 2)
            && Vector3.Dot(worldPosition - snap.worldPosition, snap.tangent * Factor(travelSign)) > 0;
    }

    /// <summary>The car is only beside the end of a short stub at an intersection, which does not mean that it drives there.</summary>
    static bool IsEndpointClampLeftoverStub(NavNetwork network, in NavSnapResult snap) =>
        RouteTracker.IsEndpointClampSnap(network, snap) && snap.horizontalDistance > network.corridorExitMargin
        && (network.edges[snap.location.edgeId].flags & (NavEdgeFlags.Entry | NavEdgeFlags.Exit)) != 0;

    static void UpdateTravelSign(in Traveller car, ref NavRoadFollowState state)
    {
        var tangent = NavQuery.SampleTangent(car.Network, state.occupied);
        if (state.lastAcceptedTravelSign != 0)
        {
            // Once decided, the sign flips only far beyond a right angle. A heading 140 degrees
            // off flips it and is then 40 degrees off the new direction, so a small swing back
            // changes nothing, and a car standing across the road keeps its sign.
            if (Maths.Angle(car.Heading, tangent * state.lastAcceptedTravelSign) > TravelSignFlipDegrees)
                state.lastAcceptedTravelSign = (sbyte)-state.lastAcceptedTravelSign;
            return;
        }
        // Almost square to the road, the dot product's sign would depend on tiny changes of
        // heading, so the first decision is then forward.
        bool isAcross = MathF.Abs(Maths.Angle(car.Heading, tangent) - 90) < HeadingPerpendicularSlopDegrees;
        state.lastAcceptedTravelSign = (sbyte)(isAcross || Vector3.Dot(car.Heading, tangent) >= 0 ? 1 : -1);
    }

    static void Invalidate(in Traveller car, ref NavRoadFollowState state)
    {
        (state.debugLost, state.debugLostChosen, state.debugLostTravelSign) = (state.occupied, state.chosen, state.lastAcceptedTravelSign);
        // The chosen connector outlives the lost edge only if it starts at the route's next
        // intersection and the edge was not solely on another maneuver. If the choice is no
        // connector, entry is −1 and the choice is dropped.
        int entry = IsConnector(car.Network, state.chosen) ? ConnectorEntryEdge(car.Network, state.chosen) : -1;
        bool isStillAhead = entry >= 0 && car.Hint.hasDestination && car.Hint.nextIntersectionId == car.Edge(entry).intersectionId
            && !(IsOnOtherManeuver(car.Network, state.occupied.edgeId, car.Network.intersectionConnectors[state.chosen].maneuverId)
                && !IsOnManeuver(car.Network, state.occupied.edgeId, car.Network.intersectionConnectors[state.chosen].maneuverId));
        if (!isStillAhead) state.chosen = -1;
        (state.occupied, state.lastAcceptedTravelSign, state.debugTickPath) = (EdgeLocation.Invalid, 0, NavRoadFollowTickPath.Invalidate);
    }

    // ---- the line to hold

    public static bool IsDriverSteering(float driverInput, float deadZone) => MathF.Abs(driverInput) > deadZone;

    /// <summary>When the driver stops steering, the car holds its current line.</summary>
    public static void CaptureHeldTOnRelease(ref NavRoadFollowState state, bool wasSteering, bool isSteering)
    {
        if (wasSteering && !isSteering && state.occupied.IsValid) (state.heldT, state.heldTCaptured) = (state.occupied.t, true);
    }

    /// <summary>
    /// Fits the held offset into the corridor without changing the state. In a corridor from −2 to
    /// 2, half the width exceeds WideHalf, so 1.8 becomes 1.25; from −1.5 to 1.5 it does not, so
    /// 1.8 becomes 1.5.
    /// </summary>
    public static float DesiredT(NavNetwork network, ref NavRoadFollowState state)
    {
        var corridor = NavQuery.SampleCorridor(network, state.occupied);
        // Reversed limits leave nothing to clamp to, and Math.Clamp would throw on them.
        if (corridor.Y < corridor.X) return state.heldT;
        float held = Math.Clamp(state.heldT, corridor.X, corridor.Y);
        return (corridor.Y - corridor.X) / 2 > WideHalf ? Math.Clamp(held, corridor.X + EdgeDistance, corridor.Y - EdgeDistance) : held;
    }

    /// <summary>
    /// The place s counts from the edge's start: at 30 of 100 metres, 70 remain going forward and
    /// 30 going back.
    /// </summary>
    public static float RemainingAlongTravel(NavNetwork network, EdgeLocation occupied, sbyte travelSign) =>
        travelSign < 0 ? occupied.s : network.edges[occupied.edgeId].length - occupied.s;

    // ---- for developers

    static void CaptureHoldQuality(in Traveller car, ref NavRoadFollowState state, FollowHoldQualityReason reason, NavSnapResult? seen)
    {
        bool isNews = (state.debugHoldQualityLatchEdgeId, state.debugHoldQualityLatchReason) != (state.occupied.edgeId, reason);
        (state.debugHoldQualityLatchEdgeId, state.debugHoldQualityLatchReason) = (state.occupied.edgeId, reason);
        var snap = seen ?? default;
        var place = seen?.location ?? state.occupied;
        // Callers capture before Keep or Invalidate replaces state.occupied, so this offset
        // belongs to the place held until then, not to the new snap.
        float desired = DesiredT(car.Network, ref state);
        sbyte sign = state.lastAcceptedTravelSign;
        state.debugHoldQuality = new()
        {
            valid = true, emit = isNews, snapAvailable = seen != null, headingAvailable = seen != null, reason = reason,
            previousEdgeId = state.occupied.edgeId, location = place, heldT = state.heldT, desiredT = desired, rawError = desired - place.t, travelSign = sign,
            corridor = snap.corridor, accessDistance = snap.horizontalDistance, wasClamped = snap.wasClamped, tangent = snap.tangent,
            remainingAlongTravel = seen != null ? RemainingAlongTravel(car.Network, place, sign) : 0,
            headingErrorDegrees = seen != null ? SignedYaw(Flatten(car.Heading), Flatten(snap.tangent * Factor(sign))) : 0,
        };
    }

    /// <summary>
    /// Adds the values that the caller supplies after the tick. Without a valid snapshot nothing
    /// changes, so the HUD copy keeps the last completed one.
    /// </summary>
    public static void CompleteHoldQuality(ref NavRoadFollowState state, float lateralRate, float speed)
    {
        if (!state.debugHoldQuality.valid) return;
        state.debugHoldQuality.speed = speed;
        if (state.debugHoldQuality.snapAvailable) state.debugHoldQuality.lateralRate = lateralRate;
        state.debugHoldQualityHud = state.debugHoldQuality;
    }

    // ---- directions

    internal static int Factor(sbyte travelSign) => travelSign < 0 ? -1 : 1;

    internal static Vector3 Flatten(Vector3 vector)
    {
        var flat = new Vector3(vector.X, 0, vector.Z);
        float squared = flat.LengthSquared();
        // An almost vertical vector has no clear direction on the ground and stays short, which
        // also avoids dividing by zero.
        return squared > LeastFlatSquared ? flat / MathF.Sqrt(squared) : flat;
    }

    /// <summary>Degrees from one direction to another; to the right is positive.</summary>
    internal static float SignedYaw(Vector3 from, Vector3 to)
    {
        float angle = Maths.Angle(from, to);
        // The cross product supplies the side that the angle lacks: from +Z to +X its Y is 1,
        // which gives 90, and from +Z to −X it is −1, which gives −90.
        return Vector3.Cross(from, to).Y < 0 ? -angle : angle;
    }
}
