/*
 * Times a car from a standstill to two speeds and one distance. SetCurrentVehicle supplies the
 * body to watch, and OpenPopup, the button or a newly taken car leads to BeginRun, which clears
 * the results and arms the stopwatch. From then on Frame moves the state along by comparing the
 * car's speed with startSpeedThreshold, and Measure records each target as it is reached.
 * Teleports, world shifts and unit changes interfere with a run from outside, so each has a
 * handler that keeps the recorded distance and targets valid.
 */
using System.Numerics;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Settings;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Hud.PopUps;

/// <summary>A stopwatch for standing starts: it starts when the car pulls away, and records the time for each target speed and distance.</summary>
public sealed class SpeedCheckHud : HudEntity, IWorldShiftListener
{
    /// <summary>
    /// BeginRun enters one of the two waiting states. A moving car has to stop first, then its
    /// launch leads to Running, and the third result leads to Completed. A new car or closing the
    /// popup leads back to Idle.
    /// </summary>
    public enum TimingState { Idle, WaitingForStop, WaitingForLaunch, Running, Completed }

    const float HalfMileMeters = 804.672f, KphPerMs = 3.6f, MphPerMs = 2.2369363f;

    /// <summary>One measurement: the time to a speed in m/s, or to a distance in metres.</summary>
    sealed class SpeedCheckMeasurement(Text label, Text value, bool isDistance)
    {
        /// <summary>
        /// Any negative value means that there is no result yet; 0 would count as one.
        /// </summary>
        float result = -1; // seconds

        public readonly bool IsDistance = isDistance;
        public float Threshold { get; private set; }
        public bool Completed => result >= 0;

        public void Configure(string name, float threshold)
        {
            (label.Content, Threshold) = (name, threshold);
            // An earlier result belonged to the old target.
            Set(-1);
        }

        public void Set(float seconds)
        {
            result = seconds;
            value.Content = Completed ? $"{seconds:0.00}s" : "--";
            value.Color = Completed ? Ink.Text : Ink.Faint;
        }
    }

    /// <summary>
    /// If true, opening the popup or taking the wheel while it is open arms the stopwatch without a
    /// press of the button.
    /// </summary>
    public bool startAlreadyPressed = true;
    /// <summary>
    /// Serves both as the limit for standing still and as the launch signal, so the time starts in
    /// the first frame above 0.5 m/s, which is 1.8 km/h.
    /// </summary>
    public float startSpeedThreshold = 0.5f; // m/s

    [Needed] public Text currentSpeedText = null!;
    [Needed] public Button startResetButton = null!, exitButton = null!;
    [Needed] public KeyPress exitKey = null!;

    /// <summary>
    /// Two speeds and then the distance. New and ConfigureMeasurements both rely on this order.
    /// </summary>
    readonly SpeedCheckMeasurement[] measurements = new SpeedCheckMeasurement[3];
    Rigidbody? _currentRigidbody;
    TimingState _state;
    double _runStartTime;
    /// <summary>
    /// Only meaningful during a run; it is set at the launch and followed by Measure.
    /// </summary>
    Vector3 _lastPosition;
    float _distanceTravelled; // metres
    int _lastDisplaySpeed = int.MinValue;

    public static SpeedCheckHud New(Area screen) => New<SpeedCheckHud>(screen, HudZone.Timing, 1, static (hud, panel) =>
    {
        var card = panel.Panel("Timing", padding: 12, gap: 6);
        var head = card.Row(8);
        head.Icon(Icons.SpeedCheck);
        hud.currentSpeedText = head.Text("", Letters.Lead.Running());
        head.Spring();
        hud.startResetButton = head.Button("Reset");
        hud.startResetButton.Area.SizeDelta = new(70, 36);
        hud.startResetButton.Object.Add<FocusFrame>(); // reachable by keys and pad from the phone
        hud.exitButton = head.IconButton(Icons.Close, 36);
        hud.exitKey = hud.exitButton.Object.Add<KeyPress>(keys => (keys.Button, keys.Key, keys.Pad) = (hud.exitButton, Key.Delete, PadButton.Down));
        hud.exitButton.Area.Cap(RoadKeys.LeaveEvent);
        for (int i = 0; i < hud.measurements.Length; i++)
        {
            var row = card.Row(8);
            var label = row.Text("", Letters.Label, Ink.Soft);
            label.Area.Grow = 1;
            hud.measurements[i] = new(label, row.Text("", Letters.Lead.Running()), isDistance: i == 2);
        }
        panel.Object.Add<PanelMotion>(motion => motion.Side = 1);
    });

    /// <summary>
    /// Without a car the speed is 0, which counts as stopped, so no launch can happen.
    /// </summary>
    float CurrentSpeedMs => _currentRigidbody != null ? _currentRigidbody.Velocity.Length() : 0;
    bool IsStopped => CurrentSpeedMs <= startSpeedThreshold;
    bool HasResults => Array.Exists(measurements, static measurement => measurement.Completed);
    bool HasCompletedAllMeasurements => Array.TrueForAll(measurements, static measurement => measurement.Completed);

    protected override void OnCreated()
    {
        // Needs the three measurements that the callback in New creates.
        ConfigureMeasurements();
        startResetButton.Clicked += HandleStartResetButton;
        exitButton.Clicked += CloseFromButton;
    }

    protected override void OnStarted() => RequestHide();

    protected override void Enabled()
    {
        GeneralSettingsRuntime.SettingsChanged += OnSettingsChanged;
        WorldOriginManager.Subscribe(this);
        TeleportManager.VehicleTeleported += EndRun;
    }

    protected override void Disabled()
    {
        GeneralSettingsRuntime.SettingsChanged -= OnSettingsChanged;
        WorldOriginManager.Unsubscribe(this);
        TeleportManager.VehicleTeleported -= EndRun;
    }

    /// <summary>A teleport ends the run, because the distance was not driven. Times recorded before it stay visible.</summary>
    void EndRun(VehicleManager vehicle, VehicleTeleportContext context)
    {
        if (_state != TimingState.Running || vehicle.vehicleRigidbody != _currentRigidbody) return;
        // With a result on display the run ends here, and targets not reached keep their "--".
        // Without one there is nothing to keep, so the stopwatch is armed again.
        if (HasResults) _state = TimingState.Completed;
        else HandleStartResetButton();
    }

    /// <summary>New units change the targets. A running car may have passed some of them already, so the measurement starts again.</summary>
    void OnSettingsChanged(GeneralSettingsRuntime.SettingsChange change)
    {
        if (!change.SpeedUnitChanged) return;
        ConfigureMeasurements();
        if (_state == TimingState.Running) BeginRun();
    }

    void ConfigureMeasurements()
    {
        bool isMetric = UnitSettingsUtility.IsMetric();
        string unit = UnitSettingsUtility.GetSpeedUnitLabel();
        // Speeds are compared in m/s, so the targets are converted: 100 km/h / 3.6 is about 27.78
        // m/s, and 60 mph / 2.2369363 about 26.82 m/s.
        var (first, second, factor) = isMetric ? (100, 200, KphPerMs) : (60, 100, MphPerMs);
        measurements[0].Configure($"0-{first} {unit}", first / factor);
        measurements[1].Configure($"0-{second} {unit}", second / factor);
        measurements[2].Configure(isMetric ? "400 M" : "1/2 Mile", isMetric ? 400 : HalfMileMeters);
        // Forces the speed text to be written again. At a standstill the number is 0 in both
        // units, and the old unit would otherwise stay.
        _lastDisplaySpeed = int.MinValue;
        ShowButton();
    }

    // ---- opened and closed

    public void OpenPopup()
    {
        RequestShow();
        // Without a car this only shows the hint; SetCurrentVehicle then begins the run when the
        // player takes the wheel.
        if (startAlreadyPressed) HandleStartResetButton();
        ShowButton();
    }

    /// <summary>Keeps the results.</summary>
    public void ClosePopup()
    {
        // Idle stops the measuring in Frame. The results are not cleared, so the button goes on
        // saying "Reset" if there are some.
        _state = TimingState.Idle;
        ShowButton();
        RequestHide();
    }

    static void CloseFromButton()
    {
        CanvasElementsManager.Instance?.CloseSpeedCheckHud();
    }

    public void SetCurrentVehicle(VehicleManager? vehicle)
    {
        // Has to be read before the body is replaced below. It is true only if the popup was open
        // without a car; a change from one car to another leaves the stopwatch idle.
        bool waitedForWheel = IsVisible && _currentRigidbody == null && vehicle != null;
        _currentRigidbody = vehicle != null ? vehicle.vehicleRigidbody : null;
        _state = TimingState.Idle;
        ClearResults();
        ShowButton();
        if (waitedForWheel && startAlreadyPressed) BeginRun();
    }

    // ---- a run

    public void HandleStartResetButton()
    {
        if (_currentRigidbody != null) BeginRun();
        else InfoToast.Show("Take the wheel first.");
    }

    void BeginRun()
    {
        _distanceTravelled = 0;
        ClearResults();
        // A car doing 20 m/s must first come to a stop, because a rolling start would shorten the
        // times.
        _state = IsStopped ? TimingState.WaitingForLaunch : TimingState.WaitingForStop;
        ShowButton();
    }

    void ClearResults()
    {
        foreach (var measurement in measurements) measurement.Set(-1);
    }

    protected override void Frame()
    {
        if (!IsVisible) return;
        // While a notification takes the pad's Down button, one press must not decline it and
        // close this popup as well. With another device in use the exit key stays enabled.
        exitKey.IsEnabled = Devices.LastUsed != DeviceKind.Pad || !NotificationPanel.Takes(PadButton.Down);
        ShowSpeed();
        // The branches allow one change of state in a frame. The launch branch may use the body
        // without a check because a missing car counts as stopped.
        if (_state == TimingState.WaitingForStop && IsStopped) _state = TimingState.WaitingForLaunch;
        else if (_state == TimingState.WaitingForLaunch && !IsStopped)
        {
            (_state, _runStartTime, _lastPosition) = (TimingState.Running, Clock.Time, _currentRigidbody!.Position);
            // The distance counts from the position at the launch, so both are set together.
            _distanceTravelled = 0;
        }
        else if (_state == TimingState.Running && IsStopped && !HasResults) _state = TimingState.WaitingForLaunch; // the car had only settled on its wheels
        // This also runs in the launch frame itself, where the distance and the time are still 0.
        // After a first result, a stop no longer takes the run back to waiting, and the clock goes
        // on.
        if (_state == TimingState.Running && _currentRigidbody != null) Measure(_currentRigidbody.Position);
    }

    void Measure(Vector3 position)
    {
        // Adds up the way from frame to frame, so bends count with their driven length and not as
        // the straight line from the start.
        _distanceTravelled += Vector3.Distance(position, _lastPosition);
        _lastPosition = position;
        // A target is recorded in the first frame in which it is reached or passed, and later
        // frames leave it alone. Slowing down again therefore does not change a recorded speed
        // time.
        foreach (var measurement in measurements)
            if (!measurement.Completed && (measurement.IsDistance ? _distanceTravelled : CurrentSpeedMs) >= measurement.Threshold)
                measurement.Set((float)(Clock.Time - _runStartTime));
        if (!HasCompletedAllMeasurements) return;
        _state = TimingState.Completed;
        ShowButton();
    }

    /// <summary>Adjusts the last position, because the world has moved and not the car.</summary>
    public void OnWorldShifted(Vector3 delta)
    {
        // Without this, the next frame would add the shift to the distance: a shift of 1000 m
        // would complete the 400 m at once. Outside a run the position is not used, and the launch
        // sets it anew.
        if (_state == TimingState.Running) _lastPosition -= delta;
    }

    // ---- appearance

    void ShowSpeed()
    {
        int speed = UnitSettingsUtility.GetDisplayedRoundedSpeed(CurrentSpeedMs);
        // The text is built only when the rounded number changes.
        if (speed == _lastDisplaySpeed) return;
        _lastDisplaySpeed = speed;
        currentSpeedText.Content = $"{speed} {UnitSettingsUtility.GetSpeedUnitLabel()}";
    }

    /// <summary>
    /// Depends on both the state and the results, so it has to be called after either has changed.
    /// Results kept by ClosePopup give "Reset" even in Idle.
    /// </summary>
    void ShowButton() => startResetButton.Get<Interface.Widgets.Looks.ButtonLook>()!.Label = _state == TimingState.Idle && !HasResults ? "Start" : "Reset";
}
