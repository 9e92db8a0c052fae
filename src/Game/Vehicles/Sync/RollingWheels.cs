using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>Keeps the wheels of a car that somebody else drives on the road.</summary>
public sealed class RollingWheels : Component
{
    [Needed] public CarManager car = null!;

    protected override void PhysicsStep()
    {
        foreach (var axle in car.axles)
        {
            float angle = axle.isSteerable ? car.steerAngle : 0;
            axle.leftWheel.RollAlong(angle);
            axle.rightWheel.RollAlong(angle);
        }
    }
}
