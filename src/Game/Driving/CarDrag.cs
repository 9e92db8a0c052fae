using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Driving;

/// <summary>What holds a car back: air, water and engine braking.</summary>
public sealed class CarDrag : Component
{
    public const float airDensity = 1.225f; // kg/m³
    const float WaterDensity = 1000, WaterDrag = 0.4f; // kg/m³; the coefficient is low because the bow wave streamlines the nose
    const float NoseWidth = 1.7f; // m

    [Needed] public VehicleManager vehicleManager = null!;

    float dragCoefficient, frontalArea; // m²
    float averageDrivenWheelRadius = 0.3f; // m
    bool isInitialized;
    Vector3 currentAirDragForce, currentWaterDragForce, currentEngineBrakingForce; // N

    Rigidbody body => vehicleManager.vehicleRigidbody;
    CarManager carManager => vehicleManager.carManager;
    CarValuesManager carValuesManager => carManager.carValuesManager;

    public Vector3 GetCurrentAirDragForce() => currentAirDragForce;
    public Vector3 GetCurrentEngineBrakingForce() => currentEngineBrakingForce;
    public Vector3 GetTotalDragForce() => currentAirDragForce + currentWaterDragForce + currentEngineBrakingForce;

    /// <summary>Newtons, at a speed in m/s.</summary>
    public static float CalculateAerodynamicDragForce(float speed, float dragCoefficient, float frontalArea) =>
        0.5f * airDensity * dragCoefficient * frontalArea * speed * speed;

    public void SetAverageDrivenWheelRadius(float radius)
    {
        if (radius > 0) averageDrivenWheelRadius = radius;
        else GameLog.Warn("Attempted to set non-positive average driven wheel radius.");
    }

    protected override void Started()
    {
        carValuesManager.Follow(this, CarValuesManager.AERODYNAMICS_FLAG, ReadValues);
    }

    void ReadValues(CarValuesManager values)
    {
        (dragCoefficient, frontalArea, isInitialized) = (values.DragCoefficient, values.FrontalArea, true);
        GameLog.Info("[CarDrag] Updated values");
    }

    protected override void PhysicsStep()
    {
        if (!isInitialized || body.IsSleeping) return;
        var velocity = body.Velocity;
        float speed = velocity.Length();
        var back = speed > 0.1f ? -velocity / speed : Vector3.Zero;
        currentAirDragForce = back * CalculateAerodynamicDragForce(speed, dragCoefficient, frontalArea);
        currentWaterDragForce = back * MathF.Min(WaterDragAt(speed), body.Mass * speed / Clock.FixedStep / 2); // limited: water stops a car, never reverses it
        currentEngineBrakingForce = back * (speed * speed > 0.1f ? EngineBraking() : 0);
        var total = GetTotalDragForce();
        if (total.LengthSquared() > 0.001f) body.AddForce(total);
    }

    float WaterDragAt(float speed) => 0.5f * WaterDensity * WaterDrag * NoseWidth * WaterSplash.DepthAt(vehicleManager.Transform.Position) * speed * speed;

    /// <summary>
    /// Needs wheels on the ground, otherwise it would slow down a falling car, and is limited by their grip: with reverse engaged at full speed the engine
    /// would be stronger than any brake.
    /// </summary>
    float EngineBraking()
    {
        float torque = carManager.wheelsGrounded ? carManager.engineCalculator.GetEngineBrakingTorqueAtWheels() : 0;
        if (torque <= 0.01f || averageDrivenWheelRadius <= 0.001f) return 0;
        var (weight, tyres, driven) = (carValuesManager.Weight, carValuesManager.Tires, carValuesManager.DriveTrain);
        return MathF.Min(torque / averageDrivenWheelRadius, CarValuesApplier.CalculateMaxLongitudinalTractionForce(weight, tyres, driven, 0));
    }
}
