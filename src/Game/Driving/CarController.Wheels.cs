using Kestrava.Engine.Numbers;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving;

/// <summary>Between engine and road: speed and torque of the driven wheels, and the anti-roll bars.</summary>
public sealed partial class CarController
{
    const float DefaultRadius = 0.3f; // m, of a car without driven wheels
    const float SlidingRpm = 75; // a wheel whose speed differs more from the road's is sliding
    const float LooseHands = 0.05f; // steering input below this is only a thumb resting on the stick
    const float TrustedSpeed = 2; // m/s; below this, a rocking wheel would make the engine's rpm jump

    int drivenWheels;
    float drivenWheelRpm, engineWheelRpm; // as measured, and as passed to the engine

    void MeasureDrivenWheels()
    {
        drivenWheels = 0;
        float rpm = 0, radius = 0;
        bool isGrounded = false;
        foreach (var axle in carManager.axles)
        {
            if (!axle.isPowered) continue;
            foreach (var wheel in axle.Wheels)
            {
                drivenWheels++;
                rpm += wheel.Rpm;
                radius += wheel.Radius;
                isGrounded |= wheel.IsGrounded;
            }
        }
        (drivenWheelRpm, radius) = drivenWheels > 0 ? (rpm / drivenWheels, radius / drivenWheels) : (0, DefaultRadius);
        float speedRpm = radius > 0.01f ? forwardSpeed / (radius * MathF.Tau) * 60 : drivenWheelRpm;
        bool isWheelTrusted = MathF.Abs(drivenWheelRpm - speedRpm) > SlidingRpm || MathF.Abs(forwardSpeed) >= TrustedSpeed;
        engineWheelRpm = isWheelTrusted ? drivenWheelRpm : speedRpm;
        carManager.wheelsGrounded = isGrounded;
        carManager.carDrag.SetAverageDrivenWheelRadius(radius);
    }

    /// <summary>Runs the engine for one step and returns its torque at the wheels, N·m.</summary>
    float RunEngine()
    {
        var combustion = engineCalculator as ICETorqueCalculator;
        float wheelRpm = isLaunching ? 0 : engineWheelRpm;
        if (isCoupling && !isLaunching)
        {
            float ratio = combustion != null ? MathF.Abs(combustion.currentEffectiveRatio) : 0;
            wheelRpm = Maths.Lerp(ratio > 0.01f ? CarCalculationUtility.LAUNCH_TARGET_RPM / ratio : 0, drivenWheelRpm, ClutchBlend);
        }
        if (combustion != null) combustion.SetExternalRpmHold(isLaunching, CarCalculationUtility.LAUNCH_TARGET_RPM);
        engineCalculator.UpdateMotorState(isLaunching ? gas : throttle, isBraking ? brake : 0, wheelRpm, carManager.wheelsGrounded && !isLaunching);
        return engineCalculator.GetTorqueAtWheels();
    }

    void TurnWheels(float wheelTorque)
    {
        bool isCut = transmission.IsShifting || !isIgnitionOn || isBraking || drivenWheels == 0 || raceStagingHold;
        float axleTorque = isCut ? 0 : drivenWheels >= 4 ? wheelTorque / (drivenWheels / 2) : wheelTorque;
        float inertia = isCut ? 0 : EngineInertiaAtWheel();
        float brakeBasis = BrakeBasis() * carManager.axles.Count;
        var suspension = carManager.carSuspensionManager.GetEffectiveSuspensionSettings();
        bool isSteered = MathF.Abs(steeringInput) > LooseHands || IsHandbrakeActive;

        for (int i = 0; i < carManager.axles.Count; i++)
        {
            var axle = carManager.axles[i];
            bool isLast = i == carManager.axles.Count - 1;
            axle.SetHoldAtRest(axleTorque == 0);
            axle.leftWheel.IsSteered = axle.rightWheel.IsSteered = isSteered;
            if (axle.isSteerable && !carManager.carSuspensionManager.IsSteeringPreviewed) SteerAxle(axle, i);
            if (axle.isPowered) DriveAxle(axle, axleTorque, inertia);
            else DriveAxle(axle, 0, 0); // clears old torque, in case a workshop changed which axles are driven
            if (axle.isBrakeable && !(isLast && IsHandbrakeActive)) axle.SetBrakeTorque(brakeBasis * (isLast ? 1 - brakeBias : brakeBias));
            ApplyAntiRollBar(axle, i == 0 ? suspension.front.antiRollBarStiffness : suspension.rear.antiRollBarStiffness);
        }
    }

    void DriveAxle(Axle axle, float torque, float inertia)
    {
        var (left, right) = axle.differential.CalculateTorqueSplit(torque, axle.leftWheel, axle.rightWheel, steeringInput);
        axle.SetMotorTorque(left, right);
        axle.leftWheel.DrivelineInertia = axle.rightWheel.DrivelineInertia = inertia;
    }

    /// <summary>The part of the engine's inertia that each driven wheel has to turn in gear, kg·m².</summary>
    float EngineInertiaAtWheel()
    {
        if (engineCalculator is not ICETorqueCalculator combustion) return 0;
        return CarValuesApplier.EngineInertia * combustion.currentEffectiveRatio * combustion.currentEffectiveRatio / drivenWheels;
    }

    /// <summary>Pushes the car down on the side that rises, and up on the other.</summary>
    void ApplyAntiRollBar(Axle axle, float stiffness)
    {
        if (stiffness <= 0 || body.IsSleeping) return; // a force would wake the body, and a parked car would hop once a second
        Wheel left = axle.leftWheel, right = axle.rightWheel;
        if (!left.IsGrounded || !right.IsGrounded) return;
        float springRate = (left.SpringRate + right.SpringRate) / 2;
        float force = springRate > 0.001f ? (right.SpringForce - left.SpringForce) / springRate * stiffness : 0;
        if (force == 0 || !float.IsFinite(force)) return;
        body.AddForceAt(left.Transform.Up * -force, left.Transform.Position);
        body.AddForceAt(right.Transform.Up * force, right.Transform.Position);
    }

    void ConfigureDifferentials(CarValuesManager values)
    {
        foreach (var axle in carManager.axles) axle.differential.ConfigureFromPartId(values.Differential);
        GameLog.Info($"[CarController] Configured differentials to part ID: {values.Differential}");
    }
}
