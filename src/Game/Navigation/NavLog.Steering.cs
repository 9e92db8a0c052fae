/*
 * Composes the log lines of the steering assist: the place on the road that the follow state
 * holds, the quality of that hold, the steering command and a summary of the drive. Parts that may
 * be missing are first turned into short strings, which read "n", "-" or nothing when there is no
 * value, and are then set into one line for Info. The methods only read what they are given and
 * keep no state; while LogsEnabled is false they write nothing.
 */
using Kestrava.Game.Navigation.Following;
using Kestrava.Game.Navigation.Guidance;
using Kestrava.Game.Navigation.RoadFollowing;

namespace Kestrava.Game.Navigation;

// the steering assist: on which road it sees the car, and how it steers
public static partial class NavLog
{
    /// <param name="trackedBy">also logs where this follower sees the same car; null to leave that out</param>
    public static void FollowOccupancy(in NavRoadFollowState state, in RoadSteerCommand command, float desiredT, float weight, float authority,
        float vehicleSpeed, float budgetEndYawDegrees, float firstChordYawDegrees, RouteFollower? trackedBy)
    {
        // The parts below are composed before the line itself, so the check inside Info would come
        // too late to save that work.
        if (!LogsEnabled) return;
        var path = state.debugTickPath;
        bool isLost = path == NavRoadFollowTickPath.Invalidate;
        string occupied = state.occupied.IsValid ? Precise(state.occupied) : state.debugLost.IsValid ? "lost=" + Precise(state.debugLost) : "-";
        // The two fallbacks have different conditions: the sign comes from the lost record only on
        // an Invalidate tick, the chosen value whenever the current one is negative.
        int sign = isLost ? state.debugLostTravelSign : state.lastAcceptedTravelSign, chosen = state.chosen < 0 ? state.debugLostChosen : state.chosen;
        string chord = float.IsNaN(firstChordYawDegrees) ? "n" : Piece($"{firstChordYawDegrees:F1}");
        string tracker = trackedBy is { TrackerFrame.HasAnswer: true } ? Tracker(trackedBy) : "";
        // The pattern covers both paths before && applies, so either path also needs an evaluated
        // decision.
        string step = path is NavRoadFollowTickPath.Step or NavRoadFollowTickPath.F2 && state.debugStepDecision.evaluated
            ? Step(state.debugStepDecision, state.lastHasDestination) : "";
        // Each piece joined by + must stay an interpolated string. A plain literal among them
        // would make the whole a string and select the other Info, which adds no head.
        Info($"Follow occupancy path={path}, occ={occupied}, heldT={state.heldT:F2}, desT={desiredT:F2}, "
            + $"sign={sign}, chosen={chosen}, gather={state.debugGatherCount}, pick={state.debugAcquireEdgeId}, "
            + $"consumer={RoadFlowSteeringAssist.ConsumerLabel(command.consumer)}, spd={vehicleSpeed:F1}, "
            + $"headingDelta={state.debugHeadingDeltaDegrees:F1}, headingError={command.headingErrorDegrees:F1}, "
            + $"e={command.lateralError:F2}, budgetYaw={budgetEndYawDegrees:F1}, firstChord={chord}, "
            + $"w={weight:F2}, auth={authority:F2}.{tracker}{step}");
    }

    /// <summary>With two decimals, because here a few centimetres beside the centre matter.</summary>
    static string Precise(EdgeLocation place) => Piece($"{place}/t{place.t:F2}");

    /// <summary>
    /// Does not check the follower itself; the caller has made sure that it is not null and that
    /// its frame has an answer.
    /// </summary>
    static string Tracker(RouteFollower follower)
    {
        var frame = follower.TrackerFrame;
        var crossing = follower.Intersection;
        return Piece($" trk={frame.location.ToEdgeLocation()}/t{frame.tRaw:F2} trkKind={frame.kind} "
            + $"latch={crossing.intersectionId}/{crossing.ingressPort}/{crossing.plannedIndex}");
    }

    static string Step(in FollowStepDecision step, bool hasDestination)
    {
        var there = step.candidate;
        // A projected candidate is shown in full. Without a projection, a negative id gives
        // candEdge=-, and an id such as 57 gives candEdge=57@projectMiss.
        string candidate = step.hasCandidateProjection
            ? Piece($"candEdge={there.location} candT={there.location.t:F2} candCorridor=({there.corridor.X:F2},{there.corridor.Y:F2}) "
                + $"candHoriz={there.horizontalDistance:F1} candClamp={there.wasClamped:yn}")
            : step.candidateEdgeId < 0 ? "candEdge=-" : $"candEdge={step.candidateEdgeId}@projectMiss";
        // The mask is hexadecimal with at least two digits, so 5 reads 0x05.
        return Piece($" stepBranch={step.branch} stepGate={step.gate} attempted=0x{step.attemptedBranchMask:X2} "
            + $"allowChosen={step.allowChosenStep:yn} dest={hasDestination:yn} "
            + $"stepCurrent={step.currentEdgeId}/{step.currentFlags} stepCandidate={candidate} candFlags={step.candidateFlags}.");
    }

    public static void FollowQuality(in FollowHoldQualitySnapshot hold)
    {
        if (!LogsEnabled) return;
        // Without a snap, the rate, remaining, access and clamp read "n", so that they cannot be
        // taken for measured values. The heading has a flag of its own.
        bool seen = hold.snapAvailable;
        string heading = hold.headingAvailable ? Piece($"{hold.headingErrorDegrees:F1}") : "n";
        string rate = seen ? Piece($"{hold.lateralRate:F2}") : "n", remaining = seen ? Piece($"{hold.remainingAlongTravel:F1}") : "n";
        string access = seen ? Piece($"{hold.accessDistance:F1}") : "n", clamp = seen ? Piece($"{hold.wasClamped:yn}") : "n";
        Info($"Follow quality reason={hold.reason}, prevEdge={hold.previousEdgeId}, edge={Precise(hold.location)}, "
            + $"heldT={hold.heldT:F2}, desT={hold.desiredT:F2}, e={hold.rawError:F2}, eDot={rate}, heading={heading}, "
            + $"remaining={remaining}, access={access}, clamp={clamp}, speed={hold.speed:F1}, sign={hold.travelSign}.");
    }

    /// <summary>
    /// Needs no check up front: while the log is off, the handler skips the expressions in the
    /// braces, including the call of ConsumerLabel.
    /// </summary>
    public static void FollowSteer(in RoadSteerCommand c) =>
        Info($"Follow steer path={c.path}, consumer={RoadFlowSteeringAssist.ConsumerLabel(c.consumer)}, "
            + $"psi={c.headingErrorDegrees:F1}, e={c.lateralError:F2}, pathYaw={c.pathYawDegrees:F1}, "
            + $"L={c.lookAheadL:F1}, delta={c.stanleyDelta:F1}, raw={c.rawTarget:F3}, cap={c.assistCappedTarget:F3}, "
            + $"applied={c.applied:F3}, spdFac={c.speedFactor:F2}, assistCap={c.assistCapped:yn}.");

    /// <summary>
    /// The last two values share one label: 12.34 and 3 seconds read 12.3|3.0.
    /// </summary>
    public static void AssistSummary(in AssistDriveMetrics m) =>
        Info($"Follow summary occupied={m.occupiedEdgeId}, heldT={m.heldT:F2}, travelSign={m.travelSign}, "
            + $"chosen={m.chosen}, seconds following|zero={m.secondsFollowing:F1}|{m.secondsZero:F1}.");
}
