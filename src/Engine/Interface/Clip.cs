using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

/// <summary>Cuts off what leaves its element, for the eye and for the finger.</summary>
public sealed class Clip : Component
{
    public float Radius;
}
