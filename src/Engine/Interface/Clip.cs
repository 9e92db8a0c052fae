using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Interface;

/// <summary>Clips everything below its element, for drawing and for pointers.</summary>
public sealed class Clip : Component
{
    public float Radius;
}
