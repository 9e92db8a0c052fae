using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Game.Cameras.Orbit;
using Kestrava.Game.Characters;
using Kestrava.Game.Characters.OnFoot;
using Kestrava.Game.Foundation;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Cameras;

/// <summary>
/// Chooses the camera view of the game world. A car's views are numbered: −1 follows it from behind, the others are the cameras on the car.
/// </summary>
[OnlyOne(Second.TakesOver)]
public sealed class CameraManager : Component
{
    const int FollowView = -1;
    const float InstantTransitionTime = 0, SmoothTransitionTime = 0.3f; // s

    [Needed] public UnifiedCameraSystem unifiedCameraSystem = null!;
    [Needed] public VehicleCameraMode vehicleCameraMode = null!;
    [Needed] public StaticCameraMode staticCameraMode = null!;

    VehicleManager? _currentVehicleManager;
    Transform? currentVehicleTransform;
    bool _isDriver;
    float _nextFollowOrbitYaw; // degrees; used once, when the car is followed next

    public static CameraManager? Instance => Only<CameraManager>.Living;
    public UnifiedCameraSystem UnifiedCameraSystem => unifiedCameraSystem;
    public VehicleCameraHolder? CurrentVehicleHolder { get; private set; }
    public int CurrentCameraIndex { get; private set; } = FollowView;

    /// <summary>The current view is from inside the car.</summary>
    public bool IsInside => CurrentVehicleHolder != null
        && CurrentVehicleHolder.GetCameraReference(CurrentCameraIndex) is var view && view != null && view.isInterior;

    public int GetVehicleCameraCount() => CurrentVehicleHolder != null ? CurrentVehicleHolder.GetCameraCount() : 0;

    /// <summary>Yaw for the next time the car is followed: 180 shows it from the front.</summary>
    public void SetNextFollowOrbitYaw(float yaw) => _nextFollowOrbitYaw = yaw;
    public void ClearNextFollowOrbitYaw() => _nextFollowOrbitYaw = 0;

    // ---- getting in and out

    /// <summary>The player got into this car. The current view can be kept.</summary>
    public void SetCurrentVehicle(VehicleManager vehicle, bool isDriver, bool preserveCameraIndex = false)
    {
        _currentVehicleManager = vehicle;
        _isDriver = isDriver;
        CurrentVehicleHolder = vehicle.Object.FindInChildren<VehicleCameraHolder>();
        vehicleCameraMode.BindCarManager(vehicle.carManager); // crashes must shake the view from a seat too
        bool isKept = preserveCameraIndex && CurrentCameraIndex >= 0 && CurrentCameraIndex < GetVehicleCameraCount();
        if (!isKept) CurrentCameraIndex = FollowView;
        if (TryActivateCameraIndex(CurrentCameraIndex, instant: true) || CurrentCameraIndex == FollowView) return;
        CurrentCameraIndex = FollowView;
        TryActivateCameraIndex(FollowView, instant: true);
    }

    public void ExitVehicle()
    {
        ShowVehicle(isInterior: false);
        _currentVehicleManager = null;
        currentVehicleTransform = null;
        CurrentVehicleHolder = null;
        CurrentCameraIndex = FollowView;
        var walker = CharacterManager.LocalInstance;
        if (References.characterCameraMode == null || walker == null)
        {
            Engine.Log.Warn("[VehicleCameraManager] Cannot activate character camera - missing references.");
            return;
        }
        SetCharacterMode(walker.Transform, walker.localCharacterController, SmoothTransitionTime);
        vehicleCameraMode.DisableTracking(); // later crashes of the car must not shake this player's view
    }

    /// <summary>Shows a player on foot from behind.</summary>
    public void SetCharacterMode(Transform playerTransform, LocalCharacterController? controller, float transitionTime)
    {
        var view = References.characterCameraMode;
        if (view == null)
        {
            Engine.Log.Warn("[VehicleCameraManager] Character camera mode not configured.");
            return;
        }
        view.SetPlayer(playerTransform, controller);
        unifiedCameraSystem.SetMode(view, transitionTime);
    }

    /// <summary>
    /// After a teleport, follow and orbit views jump to the car's new place, because a smooth transition would lead through walls. All other views are
    /// attached to the car.
    /// </summary>
    public void NotifyVehicleTeleported(VehicleManager vehicle)
    {
        if (_currentVehicleManager == null || vehicle != _currentVehicleManager) return;
        var mode = unifiedCameraSystem.activeMode;
        if (mode is VehicleOrbitMode) unifiedCameraSystem.SetMode(mode, InstantTransitionTime);
        else if (CurrentCameraIndex == FollowView && ReferenceEquals(mode, vehicleCameraMode)) TryActivateCameraIndex(FollowView, instant: true);
    }

    // ---- choosing

    public void CycleCamera()
    {
        int count = GetVehicleCameraCount();
        if (count == 0) return;
        for (int attempt = 0; attempt <= count; attempt++)
        {
            int previous = CurrentCameraIndex;
            CurrentCameraIndex = previous + 1 > count - 1 ? FollowView : previous + 1;
            if (TryActivateCameraIndex(CurrentCameraIndex, IsInstant(previous, CurrentCameraIndex))) return;
        }
    }

    public void SwitchToCamera(int index)
    {
        if (GetVehicleCameraCount() == 0 || index < FollowView || index >= GetVehicleCameraCount()) return;
        int previous = CurrentCameraIndex;
        CurrentCameraIndex = index;
        TryActivateCameraIndex(index, IsInstant(previous, index));
    }

    /// <summary>Switches to and from a character's eyes at once, because a transition would lead through the seat.</summary>
    bool IsInstant(int from, int to) => IsAtCharacter(from) || IsAtCharacter(to);

    bool IsAtCharacter(int index)
    {
        var anchor = CurrentVehicleHolder == null ? null : CurrentVehicleHolder.GetCameraReference(index);
        return anchor != null && anchor.useLocalCharacterAnchor;
    }

    bool TryActivateCameraIndex(int index, bool instant) =>
        index == FollowView ? TryActivateVehicleCameraFollow(instant) : TryActivateCustomCamera(index, instant);

    bool TryActivateVehicleCameraFollow(bool instant)
    {
        currentVehicleTransform = _currentVehicleManager == null ? null
            : _currentVehicleManager.vehicleRigidbody != null ? _currentVehicleManager.vehicleRigidbody.Transform : _currentVehicleManager.Transform;
        if (currentVehicleTransform is null) return false;
        float yaw = _nextFollowOrbitYaw;
        _nextFollowOrbitYaw = 0;
        vehicleCameraMode.SetVehicleTransform(currentVehicleTransform, _isDriver, unifiedCameraSystem, _currentVehicleManager!.carManager, yaw);
        ShowVehicle(isInterior: false);
        Show(vehicleCameraMode, instant);
        return true;
    }

    bool TryActivateCustomCamera(int index, bool instant)
    {
        var anchor = CurrentVehicleHolder == null ? null : CurrentVehicleHolder.GetCameraReference(index);
        if (anchor == null) return false;
        ShowVehicle(anchor.isInterior);
        if (TryActivateDriverCameraView(anchor, instant)) return true;
        if (anchor.useLocalCharacterAnchor && CharacterManager.LocalInstance is var rider && rider != null) LookAsPassenger(anchor, rider, instant);
        else ActivateStaticCameraView(anchor, anchor.Transform, anchor.Transform, Vector3.Zero, Quaternion.Identity, anchor.fieldOfView, instant);
        return true;
    }

    /// <summary>Looks from the passenger's eyes, but does not nod with the head.</summary>
    void LookAsPassenger(CameraReference anchor, CharacterManager rider, bool instant)
    {
        var body = rider.Object.FindInChildren<CharacterPaintManager>();
        var eyes = body != null && body.firstPersonCameraAnchor is { } own ? own : anchor.Transform;
        ActivateStaticCameraView(anchor, rider.Transform, rider.Transform, rider.Transform.InverseTransformPoint(eyes.Position),
            Quaternion.Identity, anchor.fieldOfView, instant);
    }

    bool TryActivateDriverCameraView(CameraReference anchor, bool instant)
    {
        if (!_isDriver || anchor.driverCameraViewCalculator == null) return false;
        if (!anchor.driverCameraViewCalculator.TryGetView(out var place, out var frame, out var position, out var rotation, out float fov)) return false;
        ActivateStaticCameraView(anchor, place!, frame!, position, rotation, fov, instant);
        return true;
    }

    void ActivateStaticCameraView(CameraReference anchor, Transform place, Transform frame, Vector3 position, Quaternion rotation, float fov, bool instant)
    {
        staticCameraMode.SetupCustomView(place, frame, unifiedCameraSystem.Transform, position, rotation, fov,
            anchor.minFOV, anchor.maxFOV, anchor.horizontalLookLimits, anchor.verticalLookLimits);
        Show(staticCameraMode, instant);
    }

    /// <summary>Called when another camera mode is finished with the car: shows it from inside or outside again, as the current view needs it.</summary>
    public void ResumeView(ICameraMode mode, float transitionTime)
    {
        ShowVehicle(IsInside);
        unifiedCameraSystem.SetMode(mode, transitionTime);
    }

    /// <summary>Switches the car's model and sound between inside and outside.</summary>
    public void ShowVehicle(bool isInterior)
    {
        if (_currentVehicleManager != null) _currentVehicleManager.vehicleVisualChanger.ChangeVisual(isInterior);
        if (unifiedCameraSystem.cam != null)
            unifiedCameraSystem.cam.Mirrors = isInterior && _currentVehicleManager != null ? _currentVehicleManager.Transform : null;
    }

    void Show(ICameraMode mode, bool instant) => unifiedCameraSystem.SetMode(mode, instant ? InstantTransitionTime : SmoothTransitionTime);

    /// <summary>Applies a recalculated driver's view, if it is the one on screen.</summary>
    public bool TryRefreshActiveDriverCameraView(DriverCameraViewCalculator calculator)
    {
        var anchor = CurrentVehicleHolder == null ? null : CurrentVehicleHolder.GetCameraReference(CurrentCameraIndex);
        if (!_isDriver || anchor == null || calculator != anchor.driverCameraViewCalculator) return false;
        bool refreshed = TryActivateDriverCameraView(anchor, instant: true);
        GameLog.Info($"[CameraManager] Refresh active driver camera view: refreshed={refreshed} cameraIndex={CurrentCameraIndex}");
        return refreshed;
    }
}
