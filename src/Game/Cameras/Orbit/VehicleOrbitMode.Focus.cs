using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Cameras.Orbit;

// Focuses on a point of the car, for example to place a sticker there, and later returns to the previous framing.
public sealed partial class VehicleOrbitMode
{
    const float TooClose = 0.001f, NoDirection = 0.0001f; // m²

    public float defaultFocusMinDistance = 1;          // metres
    public float focusViewportVerticalOffset = 0.15f;  // of the picture's height, above its middle

    bool isFocused;
    Vector3 preFocusTargetOffset, preFocusLookAtOffset;
    float preFocusDistance;
    bool preFocusUseCustomTargetView;
    Transform? preFocusCustomTargetTransform;

    /// <summary>Looks at the point from the camera's current side. A distance of 0 or less keeps the current one.</summary>
    public void FocusOnPoint(Vector3 worldPoint, float forcedDistance)
    {
        if (target is not { IsThere: true }) return;
        PrepareFocusState();
        var offset = FromPoint(worldPoint);
        if (forcedDistance <= 0) forcedDistance = offset.Length();
        FrameFocus(worldPoint, offset, forcedDistance);
    }

    /// <summary>Places the camera in this direction from the point.</summary>
    public void FocusOnPointWithDirection(Vector3 worldPoint, Vector3 worldDirection, float forcedDistance)
    {
        if (worldDirection.LengthSquared() < NoDirection)
        {
            FocusOnPoint(worldPoint, forcedDistance);
            return;
        }
        if (target is not { IsThere: true }) return;
        PrepareFocusState();
        if (forcedDistance <= 0) forcedDistance = FromPoint(worldPoint).Length();
        FrameFocus(worldPoint, Vector3.Normalize(worldDirection) * forcedDistance, forcedDistance);
    }

    public void FocusOnPointWithNormal(Vector3 worldPoint, Vector3 worldNormal, float forcedDistance) =>
        FocusOnPointWithDirection(worldPoint, worldNormal, forcedDistance);

    /// <summary>Moves on to another point without turning or zooming.</summary>
    public void MoveFocus(Vector3 worldPoint)
    {
        if (target is not { IsThere: true }) return;
        PrepareFocusState();
        var (yaw, pitch, away) = isTransitioning ? (end.Yaw, end.Pitch, end.Distance) : (rotationX, rotationY, distance);
        FrameFocus(worldPoint, Vector3.Transform(AsideAt(yaw, pitch), target.Rotation), away);
    }

    /// <summary>Returns to the previous framing, but on the side where the camera is now, and no closer than before the focus.</summary>
    public void ClearFocus()
    {
        ClearDistanceLimitsOverride();
        if (!isFocused) return;
        isFocused = false;
        (useCustomTargetView, customTargetTransform) = (preFocusUseCustomTargetView, preFocusCustomTargetTransform);
        if (target is not { IsThere: true }) return;
        var offset = FromPoint(PivotOf(preFocusTargetOffset));
        var (yaw, pitch) = CalculateLookRotation(offset);
        ApplyView(preFocusTargetOffset, preFocusLookAtOffset, yaw, pitch, MathF.Max(offset.Length(), preFocusDistance));
    }

    void PrepareFocusState()
    {
        if (!isFocused)
        {
            (preFocusTargetOffset, preFocusLookAtOffset, preFocusDistance) = isTransitioning // on its way back from another point
                ? (end.TargetOffset, end.LookAtOffset, end.Distance)
                : (targetOffset, lookAtOffset, distance);
            (preFocusUseCustomTargetView, preFocusCustomTargetTransform) = (useCustomTargetView, customTargetTransform);
            isFocused = true;
        }
        useCustomTargetView = false;
        SetDistanceLimitsOverride(defaultFocusMinDistance);
    }

    void FrameFocus(Vector3 worldPoint, Vector3 offset, float focusDistance)
    {
        var pivot = target!.InverseTransformPoint(worldPoint - new Vector3(0, targetOffsetDeltaY, 0));
        var (yaw, pitch) = CalculateLookRotation(offset);
        ApplyView(pivot, ComputeFocusLookAtOffset(focusDistance, focusViewportVerticalOffset), yaw, pitch, focusDistance);
    }

    /// <summary>From a point to the camera. If the camera is at the point, against its direction of view.</summary>
    Vector3 FromPoint(Vector3 point)
    {
        var offset = currentPosition - point;
        if (offset.LengthSquared() >= TooClose) return offset;
        return -(activeCameraTransform is not null ? activeCameraTransform.Forward : Vector3.Transform(Vector3.UnitZ, currentRotation));
    }

    /// <summary>Yaw and pitch that put the camera on this side of its pivot.</summary>
    (float Yaw, float Pitch) CalculateLookRotation(Vector3 worldOffset)
    {
        var own = Vector3.Transform(worldOffset, Quaternion.Conjugate(target!.Rotation));
        var angles = Maths.ToEuler(Maths.LookRotation(-own));
        return (angles.Y, Maths.DeltaAngle(0, angles.X));
    }

    /// <summary>Lowers the point that the camera looks at, so that the focused point appears this much above the centre of the picture.</summary>
    Vector3 ComputeFocusLookAtOffset(float focusDistance, float viewportOffset)
    {
        float fov = activeCamera != null ? activeCamera.FieldOfView : 60;
        return new(0, -viewportOffset * 2 * MathF.Max(focusDistance, 0.01f) * MathF.Tan(fov / 2 * Maths.Radians), 0);
    }
}
