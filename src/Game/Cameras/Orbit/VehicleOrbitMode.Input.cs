/*
 * Turns touches, mouse, stick and letter keys into changes of yaw, pitch, distance or lens angle.
 * HandleInput first settles whether a drag is under way, then feeds the drag or else the stick to
 * the interior look or the exterior orbit, and zooms last. Outside, each turn records its speed in
 * orbitVelocity, which the inertia step uses up once there is no input. Without a
 * TouchIgnoreDetector nothing here happens.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Cameras.Orbit;

// Touch, mouse and the gamepad's right stick turn the view around the car and zoom. After a drag the view keeps turning for a moment.
public sealed partial class VehicleOrbitMode
{
    const float TouchDragSensitivity = 1 / 600f, MouseDragSensitivity = 1 / 30f;
    const float MouseWheelAxis = 0.1f;            // of a notch
    const float PinchZoom = -0.01f;
    const float LeastFov = 30, MostFov = 90;      // degrees, while Shift is held
    const float Halted = 0.0001f;                 // (degrees a second)²

    public float rotationSpeed = 90;              // of drags
    public float verticalOrbitMultiplier = 0.45f;
    public float orbitInertiaDamping = 6;         // per second
    public float maxOrbitVelocity = 600;          // degrees a second
    public float zoomSpeed = 5;

    Vector2 orbitVelocity; // degrees a second, after the finger left
    bool isDragging;
    bool hasOldLetters;    // driving keys still held from before; ignored until they are released
    long activeDragFingerId = -1;
    ViewGesture gesture = new();

    public void StopOrbitInertia() => orbitVelocity = Vector2.Zero;

    void HandleInput(float deltaTime)
    {
        var detector = TouchIgnoreDetector.Instance;
        if (detector == null) return;
        UpdateDragState(detector);
        var letters = ViewGesture.LetterTurn;
        hasOldLetters &= letters != Vector2.Zero;
        var stick = ViewGesture.Stick + (hasOldLetters ? Vector2.Zero : letters);
        if (isDragging || stick != Vector2.Zero)
        {
            var input = isDragging ? GetDragInput(detector) : stick;
            if (UseInteriorView) ApplyInteriorLook(input);
            else if (deltaTime > 0) ApplyExteriorOrbitInput(input, deltaTime);
        }
        else if (!UseInteriorView) ApplyExteriorOrbitInertia(deltaTime);
        HandleZoomInput(detector);
    }

    /// <summary>
    /// A mouse press over the UI starts no drag, but a drag begun on the stage goes on when the
    /// pointer crosses the UI, until the button is released.
    /// </summary>
    void UpdateDragState(TouchIgnoreDetector detector)
    {
        if (Devices.Touches.Count > 0)
        {
            if (!detector.TryGetActiveTouch(ref activeDragFingerId, out var touch)) isDragging = false;
            else if (touch.Phase == TouchPhase.Began) isDragging = true;
            else if (ViewGesture.IsOver(touch)) (isDragging, activeDragFingerId) = (false, -1);
        }
        else if (detector.UseTouchDeviceInput) isDragging = false;
        else if (Devices.WasPressed(MouseButton.Left) && !detector.IsMouseOverUI) isDragging = true;
        else if (!Devices.IsHeld(MouseButton.Left)) isDragging = false;
    }

    Vector2 GetDragInput(TouchIgnoreDetector detector)
    {
        if (Devices.Touches.Count == 0) return ViewGesture.MousePull * (rotationSpeed * MouseDragSensitivity);
        // Two fingers are a pinch and must not turn the view. The zero also matters for a resting
        // finger: outside, it sets orbitVelocity to zero, so holding still before letting go
        // leaves no inertia.
        if (detector.TryGetTwoNonUiTouches(out _, out _) || !detector.TryGetActiveTouch(ref activeDragFingerId, out var touch)
            || touch.Phase != TouchPhase.Moved) return Vector2.Zero;
        // At a PixelScale of 1, 20 pixels across make 20 * 90 / 600 = 3 degrees.
        return new Vector2(touch.Move.X, -touch.Move.Y) * (rotationSpeed * ViewGesture.PixelScale * TouchDragSensitivity);
    }

    void ApplyExteriorOrbitInput(Vector2 input, float deltaTime)
    {
        var turn = new Vector2(input.X, -input.Y * verticalOrbitMultiplier);
        Turn(turn);
        // At least 1, so that the clamp's range stays valid when maxOrbitVelocity is 0 or
        // negative. 3 degrees in 1/60 s are 180 degrees a second; 12 would be 720 and are cut to
        // 600, each axis by itself.
        var fastest = new Vector2(MathF.Max(1, maxOrbitVelocity));
        orbitVelocity = Vector2.Clamp(turn / deltaTime, -fastest, fastest);
    }

    void ApplyExteriorOrbitInertia(float deltaTime)
    {
        if (deltaTime <= 0 || orbitVelocity == Vector2.Zero) return;
        Turn(orbitVelocity * deltaTime);
        // The factor comes to e^(-damping * deltaTime), so the spin fades equally at any frame
        // rate: about 0.905 for 1/60 s at a damping of 6. The clamp keeps a negative damping from
        // speeding it up.
        orbitVelocity *= 1 - Maths.Clamp01(1 - MathF.Exp(-orbitInertiaDamping * deltaTime));
        if (orbitVelocity.LengthSquared() < Halted) orbitVelocity = Vector2.Zero;
    }

    /// <summary>Also shifts a running transition, which still completes: a click on the stage must not leave the camera halfway.</summary>
    void Turn(Vector2 by)
    {
        (rotationX, rotationY) = (rotationX + by.X, rotationY + by.Y);
        // UpdateTransition computes the angles from start and end alone, so a turn added just to
        // the live angles would be lost at its next step.
        start = start with { Yaw = start.Yaw + by.X, Pitch = start.Pitch + by.Y };
        end = end with { Yaw = end.Yaw + by.X, Pitch = end.Pitch + by.Y };
    }

    void HandleZoomInput(TouchIgnoreDetector detector)
    {
        if (Devices.Touches.Count > 0)
        {
            if (!detector.TryGetTwoNonUiTouches(out var a, out var b))
            {
                gesture.EndPinch();
                return;
            }
            // A positive change brings the camera closer: outside, 20 scaled units move it by 20 *
            // 5 * 0.01 = 1 m.
            float change = gesture.Pinch(a, b) * ViewGesture.PixelScale;
            if (UseInteriorView) ZoomInside(change * interiorPinchZoomStep);
            else distance += change * zoomSpeed * PinchZoom;
        }
        else if (Devices.Wheel != 0 && !detector.IsMouseOverUI)
        {
            if (UseInteriorView) ZoomInside(Devices.Wheel * interiorMouseZoomStep);
            else if (Devices.IsModifierHeld(Key.LeftShift))
                targetFieldOfView = Math.Clamp(targetFieldOfView - Devices.Wheel * interiorMouseZoomStep, LeastFov, MostFov);
            else distance -= Devices.Wheel * MouseWheelAxis * zoomSpeed;
        }
    }
}
