using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>Keeps the wheels of a car that somebody else drives on the road, and turns the one in his hands.</summary>
public sealed class RollingWheels : Component
{
    [Needed] public CarManager car = null!;

    protected override void PhysicsStep()
    {
        if (car.HasRuntimeStateAuthority) return; // they roll by themselves
        car.carController.ApplySteeringWheelVisuals(car.steerAngle);
        foreach (var axle in car.axles)
        {
            float angle = axle.isSteerable ? car.steerAngle : 0;
            foreach (var wheel in axle.Wheels) wheel.RollAlong(angle, car.SpinOf(axle));
        }
    }
}
