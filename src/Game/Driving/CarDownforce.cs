using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Driving;

/// <summary>Downforce: air presses the car onto the road, more at higher speed.</summary>
public sealed class CarDownforce : Component
{
    const float SpeedOffset = 20; // m/s added to the speed, so that even a slow car has some downforce
    const float PerFactor = 2 / 9f; // more downforce for each step of the car's downforce factor
    const float MostInWeights = 1.5f;

    [Needed] public CarManager carManager = null!;
    public float downforceCoefficient = 0.3f; // N per (m/s)²
    public float frontBias = 0.5f;
    public float multiplier = 1;

    Rigidbody body => carManager.carRigidbody;
    CarValuesManager carValuesManager => carManager.carValuesManager;
    float maxDownforce; // N

    protected override void Started()
    {
        carValuesManager.Follow(this, CarValuesManager.CHASSIS_FLAG, LimitByWeight);
    }

    void LimitByWeight(CarValuesManager values) => maxDownforce = values.Weight * MostInWeights * PhysicsWorld.Gravity;

    protected override void PhysicsStep()
    {
        if (body.IsSleeping || !carManager.wheelsGrounded) return;
        float speed = Vector3.Dot(body.Velocity, body.Forward) + SpeedOffset;
        float force = multiplier * speed * speed * downforceCoefficient * (1 + (carValuesManager.DownforceFactor - 1) * PerFactor);
        if (force <= 0) return;
        force = MathF.Min(force, maxDownforce);
        Press(carManager.axles[0], force * frontBias);
        Press(carManager.axles[1], force * (1 - frontBias));
    }

    void Press(Axle axle, float force) =>
        body.AddForceAt(body.Up * -force, (axle.leftWheel.Transform.Position + axle.rightWheel.Transform.Position) / 2);
}
