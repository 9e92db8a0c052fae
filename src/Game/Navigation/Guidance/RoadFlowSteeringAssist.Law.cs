/*
 * Works out how far the assist turns the wheel in one physics step, using static functions whose
 * only memory is the RoadSteerHistory passed by reference. GetSteerAssistInput calls
 * ApplySteerFrame, which asks IsLiveAssistPath whether the assist may steer. If so,
 * ComposeRoadSteer supplies a capped target; otherwise FinishWithZero uses 0. Both ways ease the
 * same smoothed value towards their target, so control comes and goes without a jerk. The sample
 * kept beside it serves only to measure how fast the sideways error changes.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Navigation.RoadFollowing;

namespace Kestrava.Game.Navigation.Guidance;

/// <summary>What controls the steering instead of the assist. <see cref="RoadFlowSteeringAssist.ClassifyConsumer"/> decides the priority.</summary>
public enum RoadSteerConsumer : byte { None, Driver, Speed, Handbrake, Airborne, Drift, Occupancy, Reverse }

/// <summary>One steering step and the values behind it. Angles in degrees, positive to the right; targets are shares of the widest steering angle.</summary>
public record struct RoadSteerCommand(RoadSteerConsumer consumer, NavRoadFollowTickPath path, float headingErrorDegrees, float lateralError, float lookAheadL,
    float pathYawDegrees, float stanleyDelta, float speedFactor, float rawTarget, float assistCappedTarget, float applied, bool assistCapped);

/// <summary>What the next step needs to know about the last one.</summary>
public record struct RoadSteerHistory
{
    /// <summary>
    /// Holds desiredT - occupiedT without the travel factor, and counts only while hasSample is
    /// true and edgeId is still the same edge.
    /// </summary>
    public float lastE;      // metres beside the line
    public int edgeId;
    public bool hasSample;
    /// <summary>
    /// Survives ClearRate, because the steering must fade out even when the error sample is
    /// dropped.
    /// </summary>
    public float smoothed;
}

// the steering law: back to the road's direction, back to the line, and into the bend ahead, all of it gently
public sealed partial class RoadFlowSteeringAssist
{
    public const float AssistOnSpeed = 5, AssistFullSpeed = 13; // metres per second
    public const float AssistCap = 0.55f, AssistStrength = 0.75f;
    public const float HeadingScaleDegrees = 60, NoseOpposesTravelDegrees = 90, PathYawMaxDegrees = 15;
    public const float LateralCollapseMeters = 0.5f;
    public const float LookaheadSeconds = 0.5f, LookaheadMinMeters = 6, LookaheadMaxMeters = 10;
    public const float SmoothRate = 8; // per second

    const float LeastYaw = 1; // degrees

    /// <summary>
    /// Half a second ahead: 8 m at 16 m/s, but 6 m up to 12 m/s and 10 m from 20 m/s on.
    /// </summary>
    public static float LookaheadMeters(float speed) => Math.Clamp(MathF.Abs(speed) * LookaheadSeconds, LookaheadMinMeters, LookaheadMaxMeters);
    /// <summary>
    /// Rises evenly from 0 at 5 m/s to 1 at 13 m/s, so 9 m/s gives 0.5.
    /// </summary>
    public static float ComputeSpeedFactor(float speed) => Math.Clamp((MathF.Abs(speed) - AssistOnSpeed) / (AssistFullSpeed - AssistOnSpeed), 0, 1);

    public static RoadSteerCommand ComposeRoadSteer(sbyte travelSign, Vector3 carForward, Vector3 occupiedTangent, float desiredT, float occupiedT,
        float speedMagnitude, float pathYawDegrees)
    {
        int factor = NavRoadFollow.Factor(travelSign);
        Vector3 travel = NavRoadFollow.Flatten(occupiedTangent * factor), forward = NavRoadFollow.Flatten(carForward);
        // Takes the same factor as the tangent, so that the sideways error and the heading error
        // refer to the same direction of travel.
        float beside = (desiredT - occupiedT) * factor;
        // Its targets stay 0, so returning it early lets the smoothing ease the wheel back.
        var idle = new RoadSteerCommand
        {
            lateralError = beside, lookAheadL = LookaheadMeters(speedMagnitude), speedFactor = ComputeSpeedFactor(speedMagnitude),
        };
        // A vector shorter than about a millimetre has no usable direction to measure an angle
        // from.
        if (travel.LengthSquared() <= 1e-6f || forward.LengthSquared() <= 1e-6f) return idle;
        float headingError = NavRoadFollow.SignedYaw(forward, travel);
        if (MathF.Abs(headingError) > NoseOpposesTravelDegrees) return idle with { headingErrorDegrees = headingError };

        // Within half a metre nothing is corrected. Beyond that, the angle points at the line at
        // look-ahead distance: 1 m beside it with 8 m ahead gives about 7.1 degrees.
        float lateral = MathF.Abs(beside) < LateralCollapseMeters ? 0 : MathF.Atan2(beside, idle.lookAheadL) * Maths.Degrees;
        float yaw = MathF.Abs(pathYawDegrees) < LeastYaw ? 0 : Math.Clamp(pathYawDegrees, -PathYawMaxDegrees, PathYawMaxDegrees);
        // At full speed factor, 10 degrees of heading, 7.1 of lateral and 3 of yaw make 20.1,
        // hence a target of about 0.25. The cap of 0.55 is reached at 44 degrees.
        float delta = headingError + lateral + yaw, raw = idle.speedFactor * (delta / HeadingScaleDegrees * AssistStrength);
        float capped = Math.Clamp(raw, -AssistCap, AssistCap);
        return idle with
        {
            headingErrorDegrees = headingError, pathYawDegrees = yaw, stanleyDelta = delta, rawTarget = raw, assistCappedTarget = capped, applied = capped,
            assistCapped = capped != raw,
        };
    }

    /// <summary>One step: towards the target while the assist is active, otherwise smoothly back to 0.</summary>
    public static RoadSteerCommand ApplySteerFrame(ref RoadSteerHistory history, NavRoadFollowTickPath path, bool gateOpen, RoadSteerConsumer consumer,
        bool occupyOk, int edgeId, sbyte travelSign, Vector3 carForward, Vector3 occupiedTangent, float desiredT, float occupiedT, float speed, float dt,
        float pathYawDegrees)
    {
        // Without an occupied edge there is no position to compare, so the error counts as 0.
        float error = occupyOk ? desiredT - occupiedT : 0;
        if (!IsLiveAssistPath(path, gateOpen, occupyOk)) return FinishWithZero(ref history, consumer, path, error, speed, dt);
        var command = ComposeRoadSteer(travelSign, carForward, occupiedTangent, desiredT, occupiedT, speed, pathYawDegrees);
        history.smoothed = SmoothExponential(history.smoothed, command.assistCappedTarget, dt, SmoothRate);
        // Step and Acquire steer too but leave no sample, so a rate needs a preceding Keep step.
        if (path == NavRoadFollowTickPath.Keep) ApplyKeepSample(ref history, edgeId, error);
        else ClearRate(ref history);
        // Replaces the unsmoothed target that ComposeRoadSteer put in applied.
        return command with { consumer = consumer, path = path, applied = history.smoothed };
    }

    public static RoadSteerCommand FinishWithZero(
        ref RoadSteerHistory history, RoadSteerConsumer consumer, NavRoadFollowTickPath path, float error, float speed, float dt)
    {
        ClearRate(ref history);
        history.smoothed = SmoothExponential(history.smoothed, 0, dt, SmoothRate);
        // Here lateralError is the plain difference passed in, without the travel factor used by
        // ComposeRoadSteer.
        return new()
        {
            consumer = consumer, path = path, lateralError = error, lookAheadL = LookaheadMeters(speed), speedFactor = ComputeSpeedFactor(speed),
            applied = history.smoothed,
        };
    }

    /// <summary>
    /// Also decides Authority in GetSteerAssistInput, so the reported state matches the branch
    /// taken here.
    /// </summary>
    public static bool IsLiveAssistPath(NavRoadFollowTickPath path, bool gateOpen, bool occupyOk) =>
        gateOpen && occupyOk && path is (NavRoadFollowTickPath.Keep or NavRoadFollowTickPath.Step or NavRoadFollowTickPath.Acquire);

    /// <summary>
    /// Covers the same share of the gap however the time is divided: at rate 8, a step of 0.02 s
    /// closes about 15 percent. Without a positive dt or rate it jumps to the target.
    /// </summary>
    public static float SmoothExponential(float current, float target, float dt, float rate) =>
        dt <= 0 || rate <= 0 ? target : current + (target - current) * (1 - MathF.Exp(-dt * rate));

    // ---- how fast the car drifts off its line; for developers

    public static float QualityEDot(in FollowHoldQualitySnapshot snapshot, in RoadSteerHistory history, float eDotCmd, float dt)
    {
        if (!snapshot.valid) return 0;
        if (snapshot.reason == FollowHoldQualityReason.HoldDeviation) return eDotCmd;
        // Offsets on different edges can't be compared, so a change of edge gives 0 instead of a
        // false rate.
        bool isKnown = snapshot.snapAvailable && history.hasSample && history.edgeId == snapshot.location.edgeId && dt > 0;
        return isKnown ? (snapshot.rawError - history.lastE) / dt : 0;
    }

    public static float QualitySampleEDot(
        in RoadSteerHistory history, NavRoadFollowTickPath path, bool occupyOk, bool gateOpen, int edgeId, float rawE, float dt) =>
        path == NavRoadFollowTickPath.Keep && occupyOk && gateOpen && history.hasSample && history.edgeId == edgeId && dt > 0 ? (rawE - history.lastE) / dt : 0;

    public static void ApplyKeepSample(ref RoadSteerHistory history, int edgeId, float rawE) =>
        (history.lastE, history.edgeId, history.hasSample) = (rawE, edgeId, true);

    public static void ClearRate(ref RoadSteerHistory history) => (history.lastE, history.edgeId, history.hasSample) = (0, -1, false);

    /// <summary>
    /// Drops the smoothed steering at once instead of fading it, as ResetAll needs after a pose
    /// jump or a new route follower.
    /// </summary>
    public static void ResetSteerHistory(ref RoadSteerHistory history)
    {
        ClearRate(ref history);
        history.smoothed = 0;
    }
}
