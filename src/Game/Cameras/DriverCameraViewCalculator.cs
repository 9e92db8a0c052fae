using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Characters.Seated;
using Kestrava.Game.Driving;

namespace Kestrava.Game.Cameras;

/// <summary>Calculates a car's driver view from its steering wheel, which has the same place and size on the screen in every car.</summary>
public sealed class DriverCameraViewCalculator : Component
{
    const float MinScreenFraction = 0.01f;
    const float MinFieldOfView = 1;

    public CarManager? carManager;
    public float targetViewportX = 0.5f, targetViewportY = 0.1f; // of the wheel's middle, from the left and from below
    public float targetScreenHeight = 0.6f;                      // that the wheel's rim fills
    public float targetAspect = 16 / 9f;
    public float fieldOfView = 60;
    public float steeringWheelLookAmount = 0.4f;                 // 0 straight ahead, 1 at the wheel

    /// <summary>The object to which the view is relative; if null, the parent of this object.</summary>
    public SceneObject? viewParent;
    public Vector3 calculatedLocalPosition, calculatedLocalEulerAngles;

    public bool TryGetView(
        out Transform? positionParent, out Transform? rotationParent, out Vector3 localPosition, out Quaternion localRotation, out float fov)
    {
        positionParent = rotationParent = viewParent != null ? viewParent.Transform : null;
        (localPosition, localRotation, fov) = (calculatedLocalPosition, Maths.Euler(calculatedLocalEulerAngles), fieldOfView);
        return IsActiveAndEnabled && viewParent != null;
    }

    /// <summary>Lowers the steering wheel in the picture until the eye is this many metres above it.</summary>
    public void PlaceAbove(SteeringWheelPlace wheel, float height) => targetViewportY = 0.5f - height / (2 * Tangent * DistanceTo(wheel.HandRadius));

    float Tangent => MathF.Tan(MathF.Max(fieldOfView, MinFieldOfView) * Maths.Radians / 2);
    float DistanceTo(float handRadius) => MathF.Max(2 * handRadius, MinScreenFraction) / (2 * MathF.Max(targetScreenHeight, MinScreenFraction) * Tangent);

    /// <summary>Call this when the steering wheel or the driver's hands have changed. False if one of them is missing.</summary>
    public bool TryRecalculateDriverCameraView()
    {
        var wheel = carManager != null && carManager.wheelSetup != null
            ? Array.Find(carManager.wheelSetup.steeringWheels, static wheel => wheel is { IsThere: true }) : null;
        var hands = carManager != null ? carManager.Object.FindInChildren<SteeringWheelIKController>() : null;
        if (wheel is null) Engine.Log.Warn("[DriverCameraViewCalculator] Recalculate failed: no steering wheel target.");
        else if (hands == null) Engine.Log.Warn("[DriverCameraViewCalculator] Recalculate failed: no SteeringWheelIKController hand radius source.");
        else
        {
            RecalculateDriverCameraView(wheel, hands.handRadius);
            return true;
        }
        return false;
    }

    /// <summary>Recalculates the view for a steering wheel and the radius at which hands grip it.</summary>
    public void RecalculateDriverCameraView(Transform? steeringWheelTarget, float handRadius)
    {
        if (steeringWheelTarget is null)
        {
            Engine.Log.Warn("[DriverCameraViewCalculator] Missing steering wheel target.");
            return;
        }
        if (viewParent == null) viewParent = Object.Parent;
        if (viewParent == null)
        {
            Engine.Log.Warn("[DriverCameraViewCalculator] Missing view parent.");
            return;
        }

        float tangent = Tangent, distance = DistanceTo(handRadius), aspect = MathF.Max(targetAspect, MinScreenFraction);
        var offset = new Vector3((2 * targetViewportX - 1) * aspect * tangent * distance, (2 * targetViewportY - 1) * tangent * distance, distance);

        var frame = viewParent.Transform;
        var place = steeringWheelTarget.Position - Vector3.Transform(offset, frame.Rotation);
        var toWheel = steeringWheelTarget.Position - place;
        var turn = Quaternion.Identity;
        if (steeringWheelLookAmount > 0 && toWheel.LengthSquared() > 0.0001f)
            turn = Maths.Slerp(turn, Quaternion.Conjugate(frame.Rotation) * Maths.LookRotation(toWheel, frame.Up), steeringWheelLookAmount);

        calculatedLocalPosition = frame.InverseTransformPoint(place);
        calculatedLocalEulerAngles = Maths.ToEuler(turn);
        Object.SetParent(viewParent, keepWorldPose: false);
        Transform.SetLocalPose(calculatedLocalPosition, turn);
        CameraManager.Instance?.TryRefreshActiveDriverCameraView(this);
    }
}
