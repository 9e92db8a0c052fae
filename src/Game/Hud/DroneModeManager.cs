/*
 * Lends the player's camera to a drone camera mode and gives it back. EnterDroneMode remembers the
 * active mode, sets up the drone, locks the driving controls and, in single player, stops time;
 * ExitDroneModeDirect returns from there and does nothing unless IsActive is set. In between,
 * Frame turns keys, pad and the on-screen stick into virtual axes and slider pulls, and the
 * sliders report back through the Handle methods, which pass the values to droneCameraMode. While
 * time stands still, LateFrame has to advance the camera system itself. Photos run separately, as
 * a routine followed by a background task.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Cameras;
using Kestrava.Game.Cameras.Drone;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Progression;
using Kestrava.Game.Sessions;
using SkiaSharp;

namespace Kestrava.Game.Hud;

/// <summary>Drone mode, for taking photos: the camera leaves the player, is flown with the drone screen, and returns.</summary>
public sealed class DroneModeManager : Component
{
    public enum DroneViewMode { Free, LookAtCar }

    const float ReadingTime = 3.5f; // seconds

    public CanvasElementsManager? canvasElementsManager;
    public DroneCameraMode? droneCameraMode;
    [Needed] public CenteredDragSlider tiltSlider = null!, zoomSlider = null!, heightSlider = null!;
    [Needed] public Choice targetMode = null!;
    [Needed] public IconSign lockSign = null!;
    [Needed] public Joystick joystick = null!;
    [Needed] public Group controls = null!;              // takes taps even while invisible
    [Needed] public SceneObject reenableUIButton = null!;
    public DroneViewMode startMode;
    public float enterTransitionTime = 0.15f, exitTransitionTime = 0.15f; // seconds

    ICameraMode? _previousCameraMode;
    /// <summary>
    /// Not null while a photo is being taken, which makes TakePhoto ignore further presses.
    /// </summary>
    Routine? _photoRoutine;
    Vector2 stick;
    bool _uiHidden, holdsTime;

    public bool IsActive { get; private set; }

    static UnifiedCameraSystem? Host => CameraManager.Instance?.unifiedCameraSystem;

    /// <summary>False once another camera is active, for example because the player lost or changed their car.</summary>
    bool IsShown => Host is var host && host != null && ReferenceEquals(host.GetActiveMode(), droneCameraMode);

    // ---- taking off and coming back

    public void EnterDroneMode()
    {
        if (IsActive) return;
        var host = Host;
        // Checked before anything changes, so that a refused start leaves nothing to undo.
        if (host == null || droneCameraMode == null)
        {
            GameLog.Warn("[DroneModeManager] Missing references. Cannot enter Drone Mode.");
            return;
        }
        if (canvasElementsManager != null) canvasElementsManager.SetDroneUI(true);
        // Read before SetMode below, after which the active mode would be the drone itself.
        _previousCameraMode = host.GetActiveMode();
        var car = References.CurrentVehicle.CarManager;
        droneCameraMode.Setup(car != null ? car.Transform : null, host.Transform, host.cam);
        joystick.Object.SetActive(DrivingWidgets.ForFingers);
        CentreSliders();
        droneCameraMode.SetViewMode(startMode == DroneViewMode.LookAtCar ? DroneCameraMode.DroneViewMode.LookAt : DroneCameraMode.DroneViewMode.Free);
        host.SetMode(droneCameraMode, enterTransitionTime);
        CameraManager.Instance!.ShowVehicle(isInterior: false);
        IsActive = true;
        StatisticsTracker.OnUseDroneMode();
        LockDriver(true);
        HoldTime();
        ShowState();
    }

    /// <summary>Exits through the overlay, so that whoever opened it is notified.</summary>
    public void ExitDroneMode()
    {
        if (canvasElementsManager != null) canvasElementsManager.CloseDroneMode();
        else ExitDroneModeDirect();
    }

    /// <summary>
    /// ShowUI comes first so that the next flight does not start with hidden controls. A second
    /// call returns at once, because IsActive is already false.
    /// </summary>
    public void ExitDroneModeDirect()
    {
        if (!IsActive) return;
        ShowUI();
        // Goes back to the earlier view only from the drone. When Frame leaves because another
        // camera took over, IsShown is false and that camera keeps the screen. The remembered mode
        // may also have been destroyed during the flight.
        if (IsShown && Alive.IsAlive(_previousCameraMode)) CameraManager.Instance!.ResumeView(_previousCameraMode, exitTransitionTime);
        _previousCameraMode = null;
        IsActive = false;
        LetTimeGoOn();
        LetStickGo();
        LockDriver(false);
        if (canvasElementsManager != null) canvasElementsManager.SetDroneUI(false);
    }

    // ---- freezing time for the photo

    /// <summary>Stops everything but the drone. Only in single player, because time cannot be stopped for others.</summary>
    void HoldTime()
    {
        // With no connection manager the comparison is null != true, so time runs on, as in
        // multiplayer.
        if (NetworkConnectionManager.Instance?.IsSingleplayer != true) return;
        (holdsTime, Clock.TimeScale, Host!.useManualUpdate) = (true, 0, true);
    }

    /// <summary>
    /// Undoes HoldTime, both on leaving and on destruction. The flag makes it do nothing if this
    /// component did not stop the clock or has already restarted it.
    /// </summary>
    void LetTimeGoOn()
    {
        if (!holdsTime) return;
        (holdsTime, Clock.TimeScale) = (false, 1);
        if (Host is var host && host != null) host.useManualUpdate = false;
    }

    protected override void LateFrame()
    {
        // With useManualUpdate set, the camera system is advanced from here. It gets unscaled
        // time, because with a TimeScale of 0 the drone would otherwise stand still too.
        if (holdsTime && Host is var host && host != null) host.ManualUpdate(Clock.UnscaledFrameTime);
    }

    /// <summary>Locks the driving controls, because the drone uses the same keys.</summary>
    void LockDriver(bool isLocked) => InputManager.Instance?.LockInput(this, isLocked);

    /// <summary>Receives the on-screen joystick's position.</summary>
    internal void HandleJoystick(Vector2 pulled) => stick = pulled;

    /// <summary>
    /// The axes and the clock are static and outlive this component, so a drone destroyed in flight
    /// must not leave a pushed stick or a stopped clock behind.
    /// </summary>
    protected override void Destroyed()
    {
        LetStickGo();
        LetTimeGoOn();
    }

    /// <summary>
    /// Frame stops writing the axes once IsActive is false, so without these zeros the last
    /// deflection would remain.
    /// </summary>
    void LetStickGo()
    {
        if (droneCameraMode == null) return;
        VirtualControls.SetAxis(droneCameraMode.joystickHorizontalAxis, this, 0);
        VirtualControls.SetAxis(droneCameraMode.joystickVerticalAxis, this, 0);
    }

    protected override void Frame()
    {
        if (!IsActive || droneCameraMode == null) return;
        if (!IsShown)
        {
            ExitDroneMode();
            return;
        }
        joystick.Object.SetActive(DrivingWidgets.ForFingers);
        VirtualControls.SetAxis(droneCameraMode.joystickHorizontalAxis, this, Pulled(Key.A, Key.D, stick.X + Devices.Axis(PadAxis.LeftX)));
        VirtualControls.SetAxis(droneCameraMode.joystickVerticalAxis, this, Pulled(Key.S, Key.W, stick.Y + Devices.Axis(PadAxis.LeftY)));
        Adjust(tiltSlider, Pulled(Key.Z, Key.X, Held(PadButton.Right) - Held(PadButton.Left)));
        Adjust(zoomSlider, Pulled(Key.Minus, Key.Equals, Held(PadButton.RightShoulder) - Held(PadButton.LeftShoulder)));
        Adjust(heightSlider, Pulled(Key.Q, Key.E, Devices.Axis(PadAxis.RightTrigger) - Devices.Axis(PadAxis.LeftTrigger)));
        if (Devices.WasPressed(Key.V) || Devices.WasPressed(PadButton.LeftStick)) ToggleObjectCarMode();

        static float Held(PadButton button) => Devices.IsHeld(button) ? 1 : 0;
        // Adds the keys to the pad value and keeps the result within −1 to 1: D with the stick at
        // 0.4 gives 1.4, cut to 1, while A and D together cancel out.
        static float Pulled(Key less, Key more, float pad) =>
            Math.Clamp((Devices.IsHeld(more) ? 1 : 0) - (Devices.IsHeld(less) ? 1 : 0) + pad, -1, 1);
    }

    /// <summary>Keys do not move a slider that a finger or the mouse is holding.</summary>
    static void Adjust(CenteredDragSlider slider, float pulled)
    {
        // Pulls only on a change. Holding a key calls Pull once with 1; releasing it makes pulled
        // 0, which differs from Value and brings the slider back to the middle.
        if (!slider.IsHeld && slider.Value != pulled) slider.Pull(pulled);
    }

    // ---- what its buttons do

    public void SetModeFree() => SetMode(DroneCameraMode.DroneViewMode.Free);
    public void SetModeLookAtCar() => SetMode(DroneCameraMode.DroneViewMode.LookAt);

    public void ToggleObjectCarMode()
    {
        if (droneCameraMode == null) return;
        bool looksAtCar = droneCameraMode.CurrentViewMode == DroneCameraMode.DroneViewMode.LookAt;
        if (looksAtCar) droneCameraMode.ClearLock();
        SetMode(looksAtCar ? DroneCameraMode.DroneViewMode.Free : DroneCameraMode.DroneViewMode.LookAt);
    }

    void SetMode(DroneCameraMode.DroneViewMode mode)
    {
        if (droneCameraMode != null) droneCameraMode.SetViewMode(mode);
        ShowState();
    }

    public void ToggleLock()
    {
        if (droneCameraMode != null) droneCameraMode.ToggleLockToViewPoint();
        ShowState();
    }

    /// <summary>
    /// Slider values are speeds, so centring them only stops the movement; the adjustments already
    /// made are left to ResetAdjustments.
    /// </summary>
    public void ResetCamera()
    {
        if (droneCameraMode != null) droneCameraMode.ResetAdjustments();
        CentreSliders();
    }

    public void HandleTiltSlider(float value)
    {
        if (droneCameraMode != null) droneCameraMode.SetTiltInput(value);
    }

    public void HandleZoomSlider(float value)
    {
        if (droneCameraMode != null) droneCameraMode.SetZoomInput(value);
    }

    public void HandleHeightSlider(float value)
    {
        if (droneCameraMode != null) droneCameraMode.SetHeightInput(value);
    }

    /// <summary>
    /// The silent setter moves only the knobs, so the camera gets its zeros through the handlers. A
    /// key that is still held pulls its slider again in the next Frame.
    /// </summary>
    void CentreSliders()
    {
        foreach (var slider in (ReadOnlySpan<CenteredDragSlider>)[tiltSlider, zoomSlider, heightSlider]) slider.SetValueWithoutNotify(0);
        HandleTiltSlider(0);
        HandleZoomSlider(0);
        HandleHeightSlider(0);
    }

    void ShowState()
    {
        if (droneCameraMode == null) return;
        // The cast makes the mode the index of the segment, so Free must stay 0 and LookAt 1. Set
        // silently, because a notification would toggle the mode again.
        targetMode.SetWithoutNotifying((int)droneCameraMode.CurrentViewMode);
        lockSign.Object.Parent!.SetActive(droneCameraMode.CurrentViewMode == DroneCameraMode.DroneViewMode.Free); // otherwise the car is already the target
        (lockSign.Icon, lockSign.Color) = droneCameraMode.IsLockEnabled ? (Icons.Lock, Ink.Success) : (Icons.Unlock, Ink.Text);
    }

    // ---- hiding the controls

    public void HideUI() => SetUIHidden(true);
    public void ShowUI() => SetUIHidden(false);
    public void ToggleUI() => SetUIHidden(!_uiHidden);

    /// <summary>
    /// Only the alpha changes, so the buttons stay active and their keys go on working, including
    /// the one that shows the controls again.
    /// </summary>
    void SetUIHidden(bool hidden)
    {
        _uiHidden = hidden;
        controls.Alpha = _uiHidden ? 0 : 1;
        reenableUIButton.SetActive(_uiHidden);
    }

    // ---- photos

    public void TakePhoto()
    {
        if (_photoRoutine is null && IsActiveAndEnabled) _photoRoutine = StartRoutine(CaptureScreenshotRoutine());
    }

    IEnumerator<Wait> CaptureScreenshotRoutine()
    {
        try
        {
            Canvases.AreHidden = true; // including messages and questions
            yield return Wait.NextFrame; // the current frame may already be laid out
            yield return Wait.EndOfFrame;
            // The canvases return as soon as Keep reaches its first await; encoding continues
            // behind them. Milliseconds keep quick shots from sharing a name, and the invariant
            // format keeps the device's language out of digits and calendar.
            GameLoop.KeepAliveFor(Keep(Renderer.ReadWindow(), FormattableString.Invariant($"Photo_{Clock.ToLocal(Clock.UtcNow):yyyyMMdd_HHmmss_fff}.png")));
        }
        finally
        {
            Canvases.AreHidden = false;
            _photoRoutine = null;
        }
    }

    /// <summary>Runs in the background: encoding a large picture takes longer than a frame, and the player may leave drone mode or the game.</summary>
    static async Task Keep(SKBitmap? picture, string fileName)
    {
        string? folder = null;
        try
        {
            folder = await Worker.Run(() => DevicePhotoGallery.SavePng(Encode(picture), fileName));
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException)
        {
            GameLog.Error("[DroneModeManager] Not saved: " + fault.Message);
        }
        InfoToast.Show(folder is null ? "The photo could not be saved" : $"Photo saved in {folder}", ReadingTime);
    }

    /// <summary>
    /// Takes over the bitmap and disposes of it. ToArray copies the bytes, so they remain valid
    /// after the PNG data is released. No picture gives an empty array.
    /// </summary>
    static byte[] Encode(SKBitmap? picture)
    {
        if (picture is null) return [];
        using (picture)
        using (var png = picture.Encode(SKEncodedImageFormat.Png, 100)) return png.ToArray();
    }
}
