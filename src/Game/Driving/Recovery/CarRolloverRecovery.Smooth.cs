/*
 * Runs the recovery as a timed move. BeginSmoothRecovery stores a start and a target pose and
 * makes the body kinematic; from then on PhysicsStep calls ApplySmoothRecovery once per fixed step
 * until the time is up. FinalizeSmoothRecovery then hands the car back to physics. Without a
 * supported place here, it falls back to RecoverUpright or waits out the cooldown.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Driving.Recovery;

// Lifts the car, turns it and sets it down where it lay, or a little towards the side with more room.
public sealed partial class CarRolloverRecovery
{
    const float SmoothRecoveryDuration = 1.15f; // s
    const float LiftHeight = 1, SmoothStartLiftMultiplier = 0.5f; // m
    const float SmoothOpenSideOffsetMultiplier = 0.8f; // of the car's radius
    const float SmoothOpenSpaceMinDistanceGain = 1; // m more room on one side than on the other

    /// <summary>The car is being put back on its wheels, or is about to be.</summary>
    public bool IsRighting => smoothActive || tippedTimer > 0;

    bool smoothActive;
    float smoothRecoveryElapsed;
    Vector3 smoothStartPosition, smoothTargetPosition, smoothTravel;
    Quaternion smoothStartRot, smoothTargetRot;

    void BeginSmoothRecovery()
    {
        body.Wake();
        var upright = GetUprightRotation();
        // Must come before the searches below: they use the supports, radius and height measured
        // here for the upright pose.
        probe.TakeMeasures(carManager, upright);
        if (!probe.TryGetSupportedRecoveryPosition(body.Position, out var target))
        {
            if (allowAutomaticClearPositionRecovery) RecoverUpright();
            else ResetDetection();
            cooldownTimer = CooldownSeconds;
            return;
        }
        if (TryGetMoreOpenSidePosition(target, upright, out var open)) target = open;
        (smoothStartPosition, smoothTargetPosition) = (body.Position, target);
        (smoothStartRot, smoothTargetRot) = (body.Rotation, upright);
        // Kept because the kinematic move replaces the car's own motion; FinalizeSmoothRecovery
        // gives it back, and a teleport zeroes it first.
        smoothTravel = body.Velocity with { Y = 0 };
        smoothRecoveryElapsed = 0;
        smoothActive = true;
        body.IsKinematic = true; // no collision can stop the turn
        ResetDetection();
    }

    void ApplySmoothRecovery()
    {
        smoothRecoveryElapsed += Clock.FixedStep;
        float time = Maths.Clamp01(smoothRecoveryElapsed / SmoothRecoveryDuration), share = Maths.SmoothStep(time);
        // Half a sine wave: 0 at both ends and 0.5 m at half time, so the car starts and lands
        // without a jump in height.
        float lift = MathF.Sin(time * MathF.PI) * LiftHeight * SmoothStartLiftMultiplier;
        var place = Vector3.Lerp(smoothStartPosition, smoothTargetPosition, share) + Vector3.UnitY * lift;
        body.Transform.SetPose(place, Maths.Slerp(smoothStartRot, smoothTargetRot, share));
        if (time < 1) return;
        FinalizeSmoothRecovery();
        cooldownTimer = CooldownSeconds;
    }

    void FinalizeSmoothRecovery()
    {
        // RecoverUpright and HearTeleport also call this when no move is running; the velocity
        // must then stay untouched.
        if (!smoothActive) return;
        smoothActive = false;
        body.IsKinematic = false;
        (body.Velocity, body.AngularVelocity) = (smoothTravel, Vector3.Zero);
        ResetDetection();
    }

    bool TryGetMoreOpenSidePosition(Vector3 from, Quaternion upright, out Vector3 place)
    {
        place = default;
        var right = Vector3.Transform(Vector3.UnitX, upright);
        float roomRight = probe.MeasureOpenSpace(from, right), roomLeft = probe.MeasureOpenSpace(from, -right);
        // Measurements end at 8 m, so two open sides tie and the car stays where it lay.
        if (MathF.Abs(roomRight - roomLeft) < SmoothOpenSpaceMinDistanceGain) return false;
        var aside = (roomRight > roomLeft ? right : -right) * MathF.Max(probe.Radius * SmoothOpenSideOffsetMultiplier, RecoveryProbe.MinRecoverySearchStep);
        // The halfway point must be able to hold the car too. With a radius of 2 m the step is 2.5
        // m, as 1.6 m is below the minimum.
        return probe.TryGetSupportedRecoveryPosition(from + aside / 2, out _) && probe.TryGetSupportedRecoveryPosition(from + aside, out place);
    }
}
