namespace Kestrava.Game.Driving.Wheels;

/// <summary>A tyre along its rolling direction or across it. The first three fields are set by the car's values, the others are results.</summary>
public struct TyreDirection
{
    public float LoadFactor, Grip, Stiffness;

    /// <summary>−1 to 1: slip ratio along the wheel, sine of the slip angle across it.</summary>
    public float Slip;
    /// <summary>Newtons on the car.</summary>
    public float Force;
    /// <summary>Of the contact patch over the ground, metres per second.</summary>
    public float Speed;
}
