using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;

namespace Kestrava.Game.Driving;

/// <summary>How much force a car's tyres can transfer, by its tyre level (1 is stock, 10 the best). The garage calculates with the same formulas.</summary>
public sealed partial class CarValuesApplier : Component
{
    public const float BaseLongitudinalStiffness = 3, BaseLongitudinalGrip = 1.2875f;
    public const float BaseFrontLateralStiffness = 1.3f, BaseFrontLateralGrip = 1.25f, BaseFrontLateralLoadFactor = 1.3f;
    public const float BaseRearLateralStiffness = 1.4f, BaseRearLateralGrip = 1.42f, BaseRearLateralLoadFactor = 1.5f;
    public const float TireMultiplierMin = 0.9f, TireMultiplierMax = 1.45f;
    public const float NormalFrictionCircleStrength = 0.35f;
    public const float WheelForwardLoadFactor = 0.7f, WheelForwardGrip = 1;
    public const float WheelRollingResistanceTorquePerWheel = 30; // N·m
    public const int WheelCount = 4;
    public const float WheelMass = 30; // kg
    public const float WheelRotationalEffectiveMass = WheelMass * WheelCount;
    public const float DefaultWeightTransferRatio = 0.2f;
    public const float SlipRampTimeSeconds = 0.12f; // until a tyre that starts to pull reaches its full force

    const float PeakSlipFriction = 2.575f; // of the stock friction curve
    public const float EngineInertia = 0.2f; // kg·m²

    public static float GetTireMultiplier(float tireLevel) => Maths.Lerp(TireMultiplierMin, TireMultiplierMax, (tireLevel - 1) / 9);
    public static float GetLongitudinalPacejkaD(float tireLevel) => GetTireMultiplier(tireLevel) * PeakSlipFriction;
    public static int GetDrivenWheelCount(int driveTrain) => driveTrain == 2 ? 4 : 2;
    public static float ResolveTransferRatio(float ratio) => ratio > 0.001f ? ratio : DefaultWeightTransferRatio;

    public static float CalculatePeakLongitudinalForcePerWheel(float weight, float tireLevel) =>
        weight / WheelCount * PhysicsWorld.Gravity * FrictionOf(tireLevel);

    /// <summary>The greatest steady traction force in newtons. Accelerating shifts weight to the rear, which helps rear-wheel drive.</summary>
    public static float CalculateMaxLongitudinalTractionForce(float weight, float tireLevel, int driveTrain, float weightTransferRatio)
    {
        float friction = FrictionOf(tireLevel), grip = weight * PhysicsWorld.Gravity * friction;
        float transfer = ResolveTransferRatio(weightTransferRatio) * friction;
        return driveTrain switch
        {
            2 => grip,
            1 => grip * 0.5f / MathF.Max(0.1f, 1 - transfer),
            _ => grip * 0.5f / (1 + transfer),
        };
    }

    /// <summary>The greatest traction force in newtons while the car already accelerates, by the given m/s².</summary>
    public static float CalculateDynamicLongitudinalTractionForce(float weight, float tireLevel, int driveTrain, float weightTransferRatio, float acceleration)
    {
        float load = weight * PhysicsWorld.Gravity, transfer = weight * acceleration * ResolveTransferRatio(weightTransferRatio);
        float drivenLoad = driveTrain switch
        {
            2 => load,
            1 => load * 0.5f + transfer,
            _ => load * 0.5f - transfer,
        };
        return FrictionOf(tireLevel) * MathF.Max(drivenLoad, 0);
    }

    /// <summary>The engine's inertia as additional mass of the car: in a low gear it is worth hundreds of kilograms.</summary>
    public static float CalculateEngineRotationalEffectiveMass(float gearRatio, float finalDriveRatio, float wheelRadius)
    {
        float ratio = gearRatio * finalDriveRatio;
        return wheelRadius > 0.01f ? ratio * ratio * EngineInertia / (wheelRadius * wheelRadius) : 0;
    }

    static float FrictionOf(float tireLevel) => GetLongitudinalPacejkaD(tireLevel) * WheelForwardLoadFactor;
}
