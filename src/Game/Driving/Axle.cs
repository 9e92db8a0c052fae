using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Wheels;

namespace Kestrava.Game.Driving;

/// <summary>Two wheels and what they do.</summary>
public sealed class Axle
{
    public Wheel? leftWheel, rightWheel;
    public bool isSteerable;
    public bool isPowered; // follows the car's drive train
    public bool isBrakeable = true;
    public readonly Differential differential = new();

    public void SetMotorTorque(float left, float right)
    {
        if (leftWheel != null) leftWheel.MotorTorque = left;
        if (rightWheel != null) rightWheel.MotorTorque = right;
    }

    public void SetHoldAtRest(bool holds)
    {
        if (leftWheel != null) leftWheel.HoldsAtRest = holds;
        if (rightWheel != null) rightWheel.HoldsAtRest = holds;
    }

    /// <summary>On each wheel.</summary>
    public void SetBrakeTorque(float torque)
    {
        if (leftWheel != null) leftWheel.BrakeTorque = torque;
        if (rightWheel != null) rightWheel.BrakeTorque = torque;
    }
}
