using System.Numerics;

namespace Kestrava.Game.Navigation;

/// <summary>Where a pose is relative to an edge, and the point of the road next to it.</summary>
public record struct NavSnapResult
{
    public EdgeLocation location;        // its t is the pose's own, also outside the corridor
    public Vector3 worldPosition;        // kept inside the corridor
    public Vector3 tangent, surfaceUp;
    public Vector2 corridor;
    public float distance, horizontalDistance; // metres from the pose to the point
    public float verticalDelta;          // metres that the pose lies above the road
    public bool laterallyInsideCorridor;
    public bool isReliable;
    public bool wasClamped;              // the pose lies before the start or beyond the end
    public float longitudinalOverhang;   // by so many metres
}

/// <summary>The road at one place of the network.</summary>
public readonly record struct NavSampleFrame(Vector3 worldPosition, Vector3 tangent, Vector3 surfaceUp, Vector2 corridor);
