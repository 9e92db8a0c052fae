namespace Kestrava.Game.Driving;

/// <summary>Two wheels and what they do.</summary>
public sealed class Axle
{
    public Wheel? leftWheel, rightWheel;
    public bool isSteerable;
    public bool isPowered; // follows the car's drive train
    public bool isBrakeable = true;
}
