using System.Numerics;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Cameras;

/// <summary>A camera position on a car.</summary>
public sealed class CameraReference : Component
{
    public string cameraName = "Default Camera";
    public Vector3 positionOffset, rotationOffset;
    public float fieldOfView = 60, minFOV = 30, maxFOV = 90;
    public Vector2 horizontalLookLimits = new(-80, 80), verticalLookLimits = new(-30, 30);

    /// <summary>The view is inside the car, which then shows its interior.</summary>
    public bool isInterior;
    /// <summary>The view is from the head of the character in the car, not from this object.</summary>
    public bool useLocalCharacterAnchor;
    /// <summary>The driver sees this computed view instead.</summary>
    public DriverCameraViewCalculator? driverCameraViewCalculator;
}

/// <summary>All camera positions on one car.</summary>
public sealed class VehicleCameraHolder : Component
{
    public List<CameraReference> cameraReferences = [];

    public List<CameraReference> GetCameraReferences() => cameraReferences;
    public int GetCameraCount() => cameraReferences.Count;
    public CameraReference? GetCameraReference(int index) => (uint)index < cameraReferences.Count ? cameraReferences[index] : null;
}
