/*
 * Shows the car in the workshop from a named view, centred on a part if one is given.
 * SetCustomizationView clears the previous mode, then takes the first case that applies: the rear
 * plate, a seat inside, the part, the configured view or the stored defaults. A part's position
 * starts in the car's local space, passes through world space and ends in the target's local
 * space, where ApplyView expects it.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Cameras.Orbit;

// The workshop names a view and a part, and the camera finds them on any car.
public sealed partial class VehicleOrbitMode
{
    /// <summary>How a part is shown; without an angle of its own, from the angle of the view.</summary>
    /// <param name="Raised">share of the picture's height by which the part appears above the centre</param>
    public readonly record struct AnchorFraming(
        float Distance, bool OverrideRotation = false, float RotationX = 0, float RotationY = 0, float Raised = PartFocusViewportOffset);

    const float PartFocusViewportOffset = 0.05f;
    const float DefaultAnchorDistanceScale = 0.6f;
    const float UsualLength = 4.1f; // metres; longer cars are shown from further away

    public List<CustomizationViewConfig> customizationViews = [];

    SceneObject? plateMark; // stands on the rear plate and looks away from it

    public void SetCustomizationView(CustomizationViewType viewType) => SetCustomizationView(viewType, CameraFocusAnchor.None);

    public void SetCustomizationView(CustomizationViewType viewType, CameraFocusAnchor anchor)
    {
        // Drops the framing saved by a focus; otherwise a later ClearFocus would leave this view
        // for the old one.
        isFocused = false;
        ResetPresentationModes();
        ShowVehicle(isInterior: viewType == CustomizationViewType.Interior);
        if (viewType == CustomizationViewType.LicensePlate && FindLicensePlateTarget() is { } plate)
        {
            SetCustomTarget(plate);
            return;
        }
        if (viewType == CustomizationViewType.Interior && FindInteriorCameraReference() is var seat && seat != null)
        {
            SetupInteriorView(seat);
            return;
        }
        var config = FindView(viewType);
        // A part replaces the view's offsets and distance. Without one, GetStepBack stretches the
        // distance: a car 5.125 m long gives 5.125 / 4.1 = 1.25, so 5.2 m become 6.5. With neither
        // a part nor a config, only the Default view moves the camera, at its current distance.
        if (TryGetAnchorLocalPoint(anchor, out var point)) FrameAnchor(anchor, point, config);
        else if (config is not null) ApplyView(config.targetOffset, config.lookAtOffset, config.rotationX, config.rotationY,
            config.distance >= 0 ? config.distance * GetStepBack() : null, config.viewportX);
        else if (viewType == CustomizationViewType.Default) ApplyView(defaultTargetOffset, defaultLookAtOffset, defaultRotationX, defaultRotationY,
            newViewportX: defaultViewportX);
    }

    void FrameAnchor(CameraFocusAnchor anchor, Vector3 point, CustomizationViewConfig? config)
    {
        var framing = GetAnchorFraming(anchor, config is { distance: >= 0 } ? config.distance : distance);
        var (yaw, pitch) = framing.OverrideRotation ? (framing.RotationX, framing.RotationY)
            : config is not null ? (config.rotationX, config.rotationY) : (defaultRotationX, defaultRotationY);
        // Comes after the reset, which clears the override, and before ApplyView, which clamps:
        // 1.6 m for a plate is closer than the 3.4 m that OrbitFramings allows.
        SetDistanceLimitsOverride(defaultFocusMinDistance);
        // With a lens of 38 degrees, 1.6 m and a share of 0.05, the camera looks 0.05 * 2 * 1.6 *
        // tan 19° = 0.055 m below the part, which raises it in the picture.
        ApplyView(point, ComputeFocusLookAtOffset(framing.Distance, framing.Raised), yaw, pitch, framing.Distance,
            config?.viewportX);
    }

    CustomizationViewConfig? FindView(CustomizationViewType viewType)
    {
        foreach (var config in customizationViews)
            if (config.viewType == viewType) return config;
        return null;
    }

    /// <summary>
    /// An arm without OverrideRotation leaves the angle to the view, so a wheel at 1.8 m is seen
    /// from yaw 92 in the Wheel view and from 268 in WheelRight.
    /// </summary>
    static AnchorFraming GetAnchorFraming(CameraFocusAnchor anchor, float fallbackDistance) => anchor switch
    {
        CameraFocusAnchor.FrontHood or CameraFocusAnchor.HeadHood => new(2.5f, true, 180, 20),
        CameraFocusAnchor.Exhaust or CameraFocusAnchor.Towbar or CameraFocusAnchor.LicensePlate => new(1.6f, true, 0, 15),
        CameraFocusAnchor.Flag => new(1.5f),
        CameraFocusAnchor.Lightbar or CameraFocusAnchor.StrobeLights => new(2.2f, true, 180, 10),
        CameraFocusAnchor.Spoiler => new(4.4f, true, 38, 12, Raised: 0.2f), // the whole tail, above the cards
        CameraFocusAnchor.FrontLeftWheel or CameraFocusAnchor.FrontRightWheel or CameraFocusAnchor.RearLeftWheel
            or CameraFocusAnchor.RearRightWheel => new(1.8f),
        _ => new(fallbackDistance * DefaultAnchorDistanceScale),
    };

    bool TryGetAnchorLocalPoint(CameraFocusAnchor anchor, out Vector3 point)
    {
        point = default;
        if (target is not { IsThere: true } || !TryGetAnchorWorldPosition(anchor, out var place)) return false;
        // targetOffsetDeltaY is taken off in world space before the conversion, as in FrameFocus;
        // the two have to agree.
        point = target.InverseTransformPoint(place - new Vector3(0, targetOffsetDeltaY, 0));
        return true;
    }

    static bool TryGetAnchorWorldPosition(CameraFocusAnchor anchor, out Vector3 position)
    {
        position = default;
        if (FindShownCar() is not { } car || !CarAnchors.TryFind(car, anchor, out var own)) return false;
        position = References.CurrentVehicle.VehicleManager!.Transform.TransformPoint(own);
        return true;
    }

    /// <summary>Factor on the distance for long cars, whose bumpers would otherwise be outside the picture.</summary>
    static float GetStepBack() => FindShownCar() is { } car ? MathF.Max(1, (car.High.Z - car.Low.Z) / UsualLength) : 1;

    static CarModel? FindShownCar()
    {
        var vehicle = References.CurrentVehicle.VehicleManager;
        string car = vehicle != null ? vehicle.carManager.carValuesManager.carId : "";
        return CarContent.HasCar(car) ? CarContent.Car(car) : null;
    }

    Transform? FindLicensePlateTarget()
    {
        if (target is not { IsThere: true } || !TryGetAnchorWorldPosition(CameraFocusAnchor.LicensePlate, out var place)) return null;
        if (plateMark == null) plateMark = new("plate");
        plateMark.SetParent(target.Object);
        // The plate faces backwards, hence the half turn from the target's rotation. As a child of
        // the target the mark moves with it, and later calls place the same mark again.
        plateMark.Transform.SetPose(place, target.Rotation * Maths.Euler(0, 180, 0));
        return plateMark.Transform;
    }

    static CameraReference? FindInteriorCameraReference()
    {
        var vehicle = References.CurrentVehicle.VehicleManager;
        var holder = vehicle != null ? vehicle.Object.FindInChildren<VehicleCameraHolder>() : null;
        // Takes the first interior reference in the holder's list; null sends SetCustomizationView
        // on to its next case.
        return holder == null ? null : holder.cameraReferences.Find(static view => view != null && view.isInterior);
    }
}
