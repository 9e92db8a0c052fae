using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Driving.Wheels;

/// <summary>Moves the visible wheel with its strut and turns it. The carrier has the same parent as the simulated wheel.</summary>
[ExecutionOrder(105)]
public sealed class WheelModel : Component
{
    [Needed] public Wheel Wheel = null!;
    [Needed] public Transform Carrier = null!; // brake caliper and whatever else does not turn
    [Needed] public Transform Spinning = null!; // below the carrier: rim, tyre, disc

    float angle; // degrees

    protected override void PhysicsStep()
    {
        if (Wheel.Body.IsSleeping) return;
        FollowStrut();
        angle = Maths.Repeat(angle + Wheel.AngularVelocity * Maths.Degrees * Clock.FixedStep, 360);
        Spinning.LocalRotation = Maths.Euler(angle, 0, 0);
    }

    void FollowStrut()
    {
        var place = Wheel.Transform.LocalPosition;
        place.Y -= Wheel.SpringLength;
        var turn = Wheel.Transform.LocalRotation * Maths.Euler(0, Wheel.SteerAngle, 0) * Maths.Euler(0, 0, Wheel.IsRight ? -Wheel.Camber : Wheel.Camber);
        Carrier.SetLocalPose(place, turn);
    }
}
