using System.Numerics;

namespace Kestrava.Engine.Objects;

/// <summary>A line through the scene, drawn by its knots, which move with the object.</summary>
public sealed class SplineContainer : Component
{
    public readonly List<Vector3> Knots = []; // in the object's own space
    public bool IsClosed;
}
