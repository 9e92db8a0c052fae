using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Steering;

namespace Kestrava.Game.Driving;

/// <summary>Steering: the angle shrinks with speed, and drifts are assisted.</summary>
public sealed partial class CarController
{
    public float maxSteerAngle = 30, minSteerAngle = 10; // degrees at rest and at speed; the first follows the car's values
    public float steerAngleVelocityFactor = 0.016f; // speed times this blends from the first to the second
    public float ackermannPercent = 100;

    AckermannSteeringUtility.Geometry ackermannGeometry;
    bool steeringLocked;
    float steerAngle, currentMaxSteerAngle;

    /// <summary>Keeps the wheels straight until a drag race begins.</summary>
    public void SetSteeringLocked(bool locked) => steeringLocked = locked;

    void ApplySteeringSettings(CarValuesManager values)
    {
        var alignment = values.SuspensionSettings.front.alignment;
        maxSteerAngle = alignment.steeringAngle;
        ackermannPercent = Math.Clamp(alignment.ackermann, 0, 100);
        RefreshAckermannGeometry();
    }

    public void RefreshAckermannGeometry() => ackermannGeometry = AckermannSteeringUtility.BuildGeometry(body.Transform, carManager.axles);

    void Steer()
    {
        currentMaxSteerAngle = MathF.Max(minSteerAngle, Maths.Lerp(maxSteerAngle, minSteerAngle, speed * steerAngleVelocityFactor));
        steerAngle = steeringInput * currentMaxSteerAngle;
        var assist = carManager.roadFlowSteeringAssist;
        if (!steeringLocked && assist != null) SteerFurther(currentMaxSteerAngle * assist.GetSteerAssistInput(steeringInput, speed, forwardSpeed));
    }

    void SteerFurther(float degrees) => steerAngle = Math.Clamp(steerAngle + degrees, -currentMaxSteerAngle, currentMaxSteerAngle);

    void SteerAxle(Axle axle, int index)
    {
        float left, right;
        if (ackermannGeometry.isValid && index == ackermannGeometry.steerableAxleIndex)
            AckermannSteeringUtility.CalculateFrontWheelSteerAngles(ackermannGeometry, steerAngle, ackermannPercent, out left, out right);
        else
            AckermannSteeringUtility.CalculateSteerAnglesForAxle(
                body.Transform, carManager.axles, axle, index, steerAngle, ackermannPercent, out left, out right);
        axle.SetSteerAngle(left, right);
    }

    // ---- drift assist: automatic counter-steering, and a force against spinning out

    public float driftAssistStrength = 0.3f; // degrees of steering for each degree of slip
    public float minSlipAngleForAssist = 5; // degrees; full help ten degrees above this
    public float driftAssistCounterSteerScale = 0.3f; // share of the help that remains while the driver counter-steers
    public float minDriftAssistSpeed = 8; // m/s
    public float maxDriftAngle = 24, spinOutAssistRange = 22; // degrees of slip where the force begins, and over how many it grows to its full strength
    public float spinOutPreventionForce = 12000; // N

    const float YawRateDamping = 0.04f; // degrees of steering for each degree per second

    void AssistDrift()
    {
        var drift = carManager.driftDetector;
        if (!drift.PhysicsIsDrifting && !drift.PhysicsDriftIntent || speed <= minDriftAssistSpeed) return;
        var travel = Vector3.Transform(body.Velocity, Quaternion.Conjugate(body.Rotation));
        float slip = MathF.Atan2(travel.X, travel.Z) * Maths.Degrees;
        float help = MathF.Min((MathF.Abs(slip) - minSlipAngleForAssist) / 10, 1);
        if (help > 0)
        {
            float wish = slip * driftAssistStrength, sameWay = Maths.Clamp01(wish >= 0 ? steeringInput : -steeringInput);
            float yawRate = Vector3.Dot(body.AngularVelocity, body.Up) * Maths.Degrees;
            SteerFurther(help * (wish - yawRate * YawRateDamping) * (1 + (driftAssistCounterSteerScale - 1) * sameWay));
        }
        if (drift.PhysicsIsDrifting) PreventSpinOut(slip);
    }

    void PreventSpinOut(float slip)
    {
        float beyond = MathF.Abs(slip) - maxDriftAngle;
        if (speed <= 10 || beyond <= 0) return;
        float share = Maths.Clamp01(beyond / spinOutAssistRange);
        float force = Maths.SmoothStep(share) * spinOutPreventionForce;
        var tail = new Vector3(0, body.CentreOfMass.Y, body.Transform.InverseTransformPoint(rearAxle.leftWheel.Transform.Position).Z);
        body.AddForceAt(body.Right * (slip >= 0 ? -force : force), body.Transform.TransformPoint(tail));
    }

    // ---- the steering wheel inside the car

    public float steeringWheelVisualMultiplier = 5; // degrees for each degree at the road

    /// <summary>Also used for cars that other players drive.</summary>
    public void ApplySteeringWheelVisuals(float steerAngle) =>
        vehicleManager.carManager.wheelSetup.TurnSteeringWheels(steeringWheelVisualMultiplier * steerAngle);
}
