/*
 * Keeps the camera at a seat and lets the player look around and zoom. SetupInteriorView copies
 * the seat's local pose and lens limits and sets UseInteriorView, which switches the input code to
 * ApplyInteriorLook and ZoomInside; LookFromInside builds the camera's pose from these values.
 * LeaveInterior clears them, so it has to run before a setup and not after it.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Cameras.Orbit;

// The view from a seat of the car, in which the player looks around and zooms with the lens.
public sealed partial class VehicleOrbitMode
{
    public float interiorLookSensitivity = 1, interiorTouchSensitivity = 0.1f;
    public Vector2 interiorPitchLimits = new(-40, 40);                          // degrees
    public float interiorFovSmoothSpeed = 5;                                    // per second, in every view
    public float interiorMouseZoomStep = 2, interiorPinchZoomStep = 0.1f;       // degrees a notch, degrees a pixel
    public Vector2 interiorFirstLook = new(20, 62);                             // degrees down and to the right, at what can be painted

    Transform? interiorCameraTarget, interiorCameraParent;
    Vector3 interiorCameraLocalPosition;
    Quaternion interiorCameraLocalRotation = Quaternion.Identity;
    float interiorLookYaw, interiorLookPitch, interiorMinFov = 30, interiorMaxFov = 90;

    public bool UseInteriorView { get; private set; }

    void SetupInteriorView(CameraReference seat)
    {
        var place = seat.Transform;
        UseInteriorView = true;
        (interiorCameraTarget, interiorCameraParent) = (place, seat.Object.Parent != null ? seat.Object.Parent.Transform : null);
        (interiorCameraLocalPosition, interiorCameraLocalRotation) = (place.LocalPosition, place.LocalRotation);
        (interiorLookPitch, interiorLookYaw) = (interiorFirstLook.X, interiorFirstLook.Y);
        (interiorMinFov, interiorMaxFov) = (seat.minFOV, seat.maxFOV);
        // Math.Clamp throws if the seat's minFOV is above its maxFOV.
        targetFieldOfView = Math.Clamp(seat.fieldOfView, interiorMinFov, interiorMaxFov);
    }

    void LeaveInterior()
    {
        UseInteriorView = false;
        interiorCameraTarget = interiorCameraParent = null;
        (interiorCameraLocalPosition, interiorCameraLocalRotation) = (Vector3.Zero, Quaternion.Identity);
        interiorLookYaw = interiorLookPitch = 0;
        (interiorMinFov, interiorMaxFov) = (30, 90);
    }

    void LookFromInside()
    {
        var cabin = interiorCameraParent;
        // The copied local pose is applied to the parent, so the view moves with it. Without a
        // parent the seat's own position is used, and its copied local rotation serves as the
        // world rotation. SetupInteriorView must have run, or interiorCameraTarget is null.
        currentPosition = cabin is not null ? cabin.TransformPoint(interiorCameraLocalPosition) : interiorCameraTarget!.Position;
        currentRotation = (cabin is not null ? cabin.Rotation : Quaternion.Identity) * interiorCameraLocalRotation
            * Maths.Euler(interiorLookPitch, interiorLookYaw, 0);
    }

    void ApplyInteriorLook(Vector2 input)
    {
        // A swipe that turns the outside view by 3 degrees turns this one by 0.3, while the mouse
        // keeps the full amount.
        input *= Engine.Input.Devices.Touches.Count > 0 ? interiorTouchSensitivity : interiorLookSensitivity;
        interiorLookYaw += input.X;
        interiorLookPitch = ViewGesture.Clamp(interiorLookPitch - input.Y, interiorPitchLimits);
    }

    void ZoomInside(float degrees) => targetFieldOfView = Math.Clamp(targetFieldOfView - degrees, interiorMinFov, interiorMaxFov);
}
