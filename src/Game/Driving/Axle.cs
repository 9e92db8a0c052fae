using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Wheels;

namespace Kestrava.Game.Driving;

/// <summary>One axle: its two wheels and the differential between them.</summary>
public sealed class Axle(Wheel left, Wheel right)
{
    public readonly Wheel leftWheel = left, rightWheel = right;
    public readonly Wheel[] Wheels = [left, right];
    public bool isSteerable;
    public bool isPowered; // follows the car's drive train
    public bool isBrakeable = true;
    public readonly Differential differential = new();

    /// <summary>Wheel spin in m/s: how much faster the tyres roll than the car moves. Taken from the wheel that spins more.</summary>
    public float Spin => MathF.Abs(leftWheel.Spinning) > MathF.Abs(rightWheel.Spinning) ? leftWheel.Spinning : rightWheel.Spinning;

    public void SetMotorTorque(float left, float right) => (leftWheel.MotorTorque, rightWheel.MotorTorque) = (left, right);
    public void SetSteerAngle(float left, float right) => (leftWheel.SteerAngle, rightWheel.SteerAngle) = (left, right);

    public void SetHoldAtRest(bool holds)
    {
        foreach (var wheel in Wheels) wheel.HoldsAtRest = holds;
    }

    /// <summary>Applies the full torque to each wheel.</summary>
    public void SetBrakeTorque(float torque)
    {
        foreach (var wheel in Wheels) wheel.BrakeTorque = torque;
    }
}
