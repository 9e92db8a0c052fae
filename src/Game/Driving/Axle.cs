using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Wheels;

namespace Kestrava.Game.Driving;

/// <summary>Two wheels and what they do.</summary>
public sealed class Axle(Wheel left, Wheel right)
{
    public readonly Wheel leftWheel = left, rightWheel = right;
    public readonly Wheel[] Wheels = [left, right];
    public bool isSteerable;
    public bool isPowered; // follows the car's drive train
    public bool isBrakeable = true;
    public readonly Differential differential = new();

    /// <summary>m/s by which the tyres outrun the car, as the one shows it that does so more.</summary>
    public float Spin => MathF.Abs(leftWheel.Spinning) > MathF.Abs(rightWheel.Spinning) ? leftWheel.Spinning : rightWheel.Spinning;

    public void SetMotorTorque(float left, float right) => (leftWheel.MotorTorque, rightWheel.MotorTorque) = (left, right);
    public void SetSteerAngle(float left, float right) => (leftWheel.SteerAngle, rightWheel.SteerAngle) = (left, right);

    public void SetHoldAtRest(bool holds)
    {
        foreach (var wheel in Wheels) wheel.HoldsAtRest = holds;
    }

    /// <summary>On each wheel.</summary>
    public void SetBrakeTorque(float torque)
    {
        foreach (var wheel in Wheels) wheel.BrakeTorque = torque;
    }
}
