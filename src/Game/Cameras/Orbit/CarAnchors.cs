using System.Numerics;
using Kestrava.Game.Driving;

namespace Kestrava.Game.Cameras.Orbit;

/// <summary>Finds the parts that a camera can look at.</summary>
sealed class CarAnchors
{
    public bool TryGetWorldPosition(CarManager car, CameraFocusAnchor anchor, out Vector3 position)
    {
        position = default;
        return false;
    }
}
