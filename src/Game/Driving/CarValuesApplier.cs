/*
 * Turns a car's weight, brake and tyre values into settings of its rigidbody, brakes and wheels.
 * ApplyAllValues does so when the followed values change and again when SetDriftMode switches the
 * mode. While drift mode is on, the peer that simulates the car also runs ShapeDriftGrip on each
 * physics step, which overwrites the friction circle of the wheels and the side grip of the rear
 * ones. Applying all values on leaving drift mode is what puts the normal ones back.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Driving.Wheels;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Driving;

/// <summary>Applies a car's values to the physics: weight, brakes and tyres. In drift mode the rear tyres get different grip.</summary>
public sealed partial class CarValuesApplier : Component
{
    [Needed] public CarManager carManager = null!;
    public float baseMaxBrakeTorque = 400; // N·m for each step of the brakes

    // ---- drift mode
    public float driftFrictionCircleStrength = 0.4f, counterSteerFrictionCircleStrength = 0.2f;
    public float driftCurveB = 1.2f, driftCurveC = 1.1f, driftCurveE = 0.1f; // of the rear tyres
    public float driftRearSideGripMultiplier = 0.4f, driftRearForwardGripMultiplier = 1;
    public float pulledRearSideGripMultiplier = 0.2f; // for cars with driven front wheels, which pull the car straight
    public float driftDynamicGripMinAngle = 12; // degrees of slip at which grip is fully reduced

    // ---- donuts
    public float donutMaxSpeed = 10; // m/s
    public float donutMinSteer = 0.7f, donutMinGas = 0.6f;
    public float donutFrictionCircleStrength = 0.9f;
    public float donutBlendSpeed = 5; // per second

    const float CurveB = 1.6f, CurveC = 1.8f, CurveE = 0.65f;
    /// <summary>
    /// About 0.97 in front and 1.10 at the rear, so outside drift mode the rear tyres have more
    /// side grip than the front ones.
    /// </summary>
    const float FrontSideGrip = BaseFrontLateralGrip / BaseLongitudinalGrip, RearSideGrip = BaseRearLateralGrip / BaseLongitudinalGrip;
    const float CounterSteerFrom = 5; // degrees of slip

    CarValuesManager carValuesManager => carManager.carValuesManager;
    Rigidbody body => carManager.carRigidbody;

    bool isDriftMode;
    float donutBlend;

    protected override void Started()
    {
        carValuesManager.Follow(this, CarValuesManager.CHASSIS_FLAG, ApplyAllValues);
    }

    public void SetDriftMode(bool enabled)
    {
        if (enabled == isDriftMode) return;
        isDriftMode = enabled;
        ApplyAllValues(carValuesManager);
        GameLog.Info(enabled ? "[CarValuesApplier] Drift mode physics applied" : "[CarValuesApplier] Drift mode physics removed");
    }

    void ApplyAllValues(CarValuesManager values)
    {
        if (!values.IsReadyForConsumers) return;
        // A weight out of range leaves the mass as it is; brakes and tyres are still applied.
        if (CarDriveReady.IsWeightInRange(values.Weight)) Weigh(values.Weight);
        carManager.carController.brakeTorque = baseMaxBrakeTorque * values.Brakes;
        float multiplier = GetTireMultiplier(values.Tires);
        for (int i = 0; i < carManager.axles.Count; i++)
            foreach (var wheel in carManager.axles[i].Wheels) FitTyre(wheel, i == 0, multiplier);
    }

    /// <summary>The inertia changes with the mass, otherwise a car that got lighter would turn in more slowly.</summary>
    void Weigh(float mass)
    {
        // Must come before the new mass is set, because it divides by the old one: from 1500 to
        // 1200 kg the inertia is scaled by 0.8. The same weight again scales by 1, so repeated
        // calls do not add up.
        body.Inertia *= mass / body.Mass;
        body.Mass = mass;
    }

    void FitTyre(Wheel wheel, bool isFront, float multiplier)
    {
        bool drifts = isDriftMode && !isFront;
        wheel.Forward.LoadFactor = WheelForwardLoadFactor;
        wheel.Forward.Grip = drifts ? driftRearForwardGripMultiplier : WheelForwardGrip;
        wheel.Forward.Stiffness = BaseLongitudinalStiffness * multiplier;
        wheel.Side.LoadFactor = isFront ? BaseFrontLateralLoadFactor : BaseRearLateralLoadFactor;
        wheel.Side.Grip = isFront ? FrontSideGrip : RearSideGrip;
        wheel.Side.Stiffness = (isFront ? BaseFrontLateralStiffness : BaseRearLateralStiffness) * multiplier;
        wheel.FrictionCircleStrength = isDriftMode ? driftFrictionCircleStrength : NormalFrictionCircleStrength;
        (wheel.Curve.B, wheel.Curve.C, wheel.Curve.E) = drifts ? (driftCurveB, driftCurveC, driftCurveE) : (CurveB, CurveC, CurveE);
        // The tyre level acts here and on both stiffnesses, not on Grip: level 1 gives 0.9 × 2.575
        // ≈ 2.32, level 10 gives 1.45 × 2.575 ≈ 3.73.
        wheel.Curve.D = multiplier * PeakSlipFriction;
        wheel.Curve.Rebuild();
    }

    // ---- drift mode, on every physics step

    protected override void PhysicsStep()
    {
        if (isDriftMode && carManager.HasRuntimeStateAuthority && carValuesManager.IsReadyForConsumers) ShapeDriftGrip();
    }

    void ShapeDriftGrip()
    {
        // The velocity as seen from the car, X sideways and Z forward: 5 m/s sideways at 20 m/s
        // forward is a slip of about 14°.
        var travel = Vector3.Transform(body.Velocity, Quaternion.Conjugate(body.Rotation));
        float slip = MathF.Atan2(travel.X, travel.Z) * Maths.Degrees, sliding = MathF.Abs(slip);
        float steer = InputManager.HorizontalInput, gas = carManager.gasInput;

        bool wantsDonut = MathF.Abs(travel.Z) < donutMaxSpeed && MathF.Abs(steer) > donutMinSteer && gas > donutMinGas;
        // Fades in and out over 0.2 s at 5 per second, so that the friction circle does not jump
        // when an input crosses its threshold.
        donutBlend = Maths.MoveTowards(donutBlend, wantsDonut ? 1 : 0, donutBlendSpeed * Clock.FixedStep);
        // Steering counts only with the same sign as the slip. At 14° of slip and 0.5 of steering,
        // the circle goes halfway from 0.4 to 0.2, which is 0.3 without a donut.
        float counterSteer = sliding > CounterSteerFrom ? Maths.Clamp01(slip >= 0 ? steer : -steer) : 0;
        float circle = Maths.Lerp(driftFrictionCircleStrength, donutFrictionCircleStrength, donutBlend);
        circle = Maths.Lerp(circle, counterSteerFrictionCircleStrength, counterSteer);

        bool isHandbraked = carManager.carController.IsHandbrakeActive;
        // The stronger of two causes counts: steering 0.5 with gas 0.8 gives 0.4, but 6° of slip
        // gives 6 / 12 = 0.5. With undriven front wheels the side grip is then 0.7 × 1.10 ≈ 0.77.
        float drift = isHandbraked ? 1 : MathF.Max(MathF.Abs(steer) * gas, sliding / driftDynamicGripMinAngle);
        // The front axle is powered with four-wheel drive too, so those cars also get the lower
        // grip.
        float slidingGrip = carManager.axles[0].isPowered ? pulledRearSideGripMultiplier : driftRearSideGripMultiplier;
        float rearGrip = Maths.Lerp(1, slidingGrip, drift) * RearSideGrip;

        for (int i = 0; i < carManager.axles.Count; i++)
            foreach (var wheel in carManager.axles[i].Wheels)
            {
                wheel.FrictionCircleStrength = circle;
                if (i > 0) wheel.Side.Grip = rearGrip;
            }
    }
}
