using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>Keeps the wheels of a car that somebody else drives on the road, and turns the one in his hands.</summary>
public sealed class RollingWheels : Component
{
    const float Pressed = 0.1f; // of the gas pedal

    [Needed] public CarManager car = null!;

    protected override void PhysicsStep()
    {
        if (car.HasRuntimeStateAuthority) return; // they roll by themselves
        car.TryGetAudioState(out float skid, out _);
        if (car.gasInput < Pressed) skid = -skid; // locked, not spinning
        car.carController.ApplySteeringWheelVisuals(car.steerAngle);
        foreach (var axle in car.axles)
        {
            float angle = axle.isSteerable ? car.steerAngle : 0;
            axle.leftWheel.RollAlong(angle, axle.isPowered || skid < 0 ? skid : 0);
            axle.rightWheel.RollAlong(angle, axle.isPowered || skid < 0 ? skid : 0);
        }
    }
}
