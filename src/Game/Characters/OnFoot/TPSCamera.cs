/*
 * Turns mouse or touch input into a yaw and a pitch and places the camera from them. Frame picks
 * the input source and adds to currentX and currentY; LateFrame reads both, sets the camera's pose
 * and passes the yaw to the character's controller. Spawned fetches that controller, or switches
 * the component off if there is no local character or this peer lacks authority over it.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Cameras;

namespace Kestrava.Game.Characters.OnFoot;

/// <summary>
/// Moves its own object behind the local player, and turns the character to where it looks. The game itself uses <see cref="CharacterCameraMode"/>; both in one
/// scene would fight over the character's rotation.
/// </summary>
public sealed class TPSCamera : NetworkedComponent
{
    const float HeadHeight = 1.5f, PercentOfScreen = 100;

    [Needed] public Transform player = null!;
    public Vector3 offset;
    public float mouseSensitivity = 5;            // degrees for each unit of the mouse's axes
    public float touchSensitivity = 2;            // degrees for each percent of the screen
    public float distanceFromPlayer = 2;
    public float minYAngle = -35, maxYAngle = 60; // degrees

    LocalCharacterController? localCharacterController;
    float currentX, currentY;
    Vector2 lastTouchPosition;
    bool isTouching;
    long activeFingerId = -1;

    protected override void Spawned()
    {
        var local = CharacterManager.LocalInstance;
        if (local == null || !local.HasStateAuthority) IsEnabled = false;
        else localCharacterController = local.localCharacterController;
    }

    protected override void Frame()
    {
        var detector = TouchIgnoreDetector.Instance;
        // Fingers on the screen win over the mouse. Where touch input is in use, the mouse is
        // ignored even with no finger down.
        if (Devices.Touches.Count > 0) HandleTouch(detector);
        else if (detector != null && detector.UseTouchDeviceInput) EndTouch();
        else if (!isTouching) Turn(ViewGesture.MouseAxes * mouseSensitivity);
        currentY = Math.Clamp(currentY, minYAngle, maxYAngle);
    }

    void HandleTouch(TouchIgnoreDetector? detector)
    {
        if (detector == null || !detector.TryGetActiveTouch(ref activeFingerId, out var touch) || ViewGesture.IsOver(touch))
        {
            EndTouch();
            return;
        }
        // A touch that has not moved only records its position, so the next movement is measured
        // from there and the view does not leap.
        if (touch.Phase == TouchPhase.Moved)
        {
            // Dividing by the screen size makes a drag turn equally far at any resolution: a tenth
            // of the width gives 0.1 * 2 * 100 = 20 degrees at the default sensitivity.
            var share = (touch.Position - lastTouchPosition) / new Vector2(Renderer.Width, Renderer.Height);
            Turn(new Vector2(share.X, -share.Y) * (touchSensitivity * PercentOfScreen));
        }
        (isTouching, lastTouchPosition) = (true, touch.Position);
    }

    void EndTouch() => (isTouching, activeFingerId) = (false, -1);
    void Turn(Vector2 degrees) => (currentX, currentY) = (currentX + degrees.X, currentY - degrees.Y);

    protected override void LateFrame()
    {
        if (localCharacterController == null || !player.IsThere) return;
        var place = player.Position + Vector3.Transform(new(0, 0, -distanceFromPlayer), Maths.Euler(currentY, currentX, 0)) + offset;
        // Aims from the final place at the head, so offset changes the viewing angle as well as
        // the position.
        Transform.SetPose(place, Maths.LookRotation(player.Position + new Vector3(0, HeadHeight, 0) - place));
        localCharacterController.SetRotation(currentX);
    }
}
