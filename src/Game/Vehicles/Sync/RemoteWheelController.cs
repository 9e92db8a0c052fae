using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;

namespace Kestrava.Game.Vehicles.Sync;

/// <summary>Keeps the wheels on the road and turns the steering wheel in cars that other players drive.</summary>
public sealed class RemoteWheelController : Component
{
    [Needed] public CarManager carManager = null!;

    protected override void PhysicsStep()
    {
        if (carManager.HasRuntimeStateAuthority) return; // they roll by themselves
        if (!carManager.chunkPresentationController.IsPresentationActive) return; // nobody sees them
        carManager.carController.ApplySteeringWheelVisuals(carManager.steerAngle);
        carManager.wheels.FindGround();
        carManager.carSuspensionManager.Steer(carManager.steerAngle);
        foreach (var axle in carManager.axles)
            foreach (var wheel in axle.Wheels) wheel.RollAlong(carManager.SpinOf(axle));
    }
}
