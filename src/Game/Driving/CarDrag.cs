using Kestrava.Engine.Objects;

namespace Kestrava.Game.Driving;

/// <summary>What holds a car back: air and engine braking.</summary>
public sealed class CarDrag : Component
{
    public const float airDensity = 1.225f; // kg/m³

    /// <summary>Newtons, at a speed in m/s.</summary>
    public static float CalculateAerodynamicDragForce(float speed, float dragCoefficient, float frontalArea) =>
        0.5f * airDensity * dragCoefficient * frontalArea * speed * speed;
}
