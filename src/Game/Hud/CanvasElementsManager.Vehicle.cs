using Kestrava.Engine.Interface;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Hud.Gauges;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Roadside.Challenge;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Hud;

// the player's current car: its instruments and switches, and the displays for drifts and jumps
public sealed partial class CanvasElementsManager
{
    public SpeedometerUIController? speedometerController;
    public DriftHud? driftHud;
    public AirborneHud? airborneHud;
    public SpeedCheckHud? speedCheckHud;
    public NitroBar? nitroFillImage;
    public TouchPad? nitroPad;
    public GearPlate? gearPlate;
    public Area? manualKeys;
    public Switchboard[] switches = [];

    DriftDetector? _driftDetector, _driftComboDetector;
    JumpDetector? _jumpDetector;

    public VehicleManager? currentVehicle { get; private set; }

    /// <summary>Connects the instruments to a car; null when the player is on foot.</summary>
    public void SetCurrentVehicle(VehicleManager? vehicle)
    {
        if (vehicle != null && vehicle == currentVehicle) return; // null continues: a destroyed car must still be unbound
        if (vehicle == null) FinishDriftCombo(); // while there is still a car to pay it out
        if (currentVehicle != null) currentVehicle.StopHorn();
        currentVehicle = vehicle;
        var car = vehicle != null ? vehicle.carManager : null;
        BindDrifts(car != null ? car.driftDetector : null);
        BindJumps(car != null ? car.jumpDetector : null);
        if (speedCheckHud != null) speedCheckHud.SetCurrentVehicle(vehicle);
        if (speedometerController != null) speedometerController.SetCurrentVehicle(vehicle);
    }

    // ---- drifts and jumps

    void BindDrifts(DriftDetector? detector)
    {
        if (_driftDetector != null) _driftDetector.OnDriftStateChanged -= HandleDriftStateChanged;
        (_driftDetector, _driftComboDetector) = (detector, null);
        if (detector != null) detector.OnDriftStateChanged += HandleDriftStateChanged;
        if (driftHud == null) return;
        driftHud.SetRewardSource(detector);
        driftHud.HandleDriftStateChanged(detector != null && detector.IsDrifting);
    }

    void HandleDriftStateChanged(bool isDrifting)
    {
        if (isDrifting) _driftComboDetector = _driftDetector;
        if (driftHud != null) driftHud.HandleDriftStateChanged(isDrifting);
    }

    /// <summary>The combo is paid out by the car that began it or, if that is gone, by the current one.</summary>
    void HandleDriftComboEnded(int finalPoints, float totalDriftTime)
    {
        var paying = _driftComboDetector != null ? _driftComboDetector : _driftDetector;
        _driftComboDetector = null;
        if (paying != null) paying.HandleDriftComboEnded(finalPoints, totalDriftTime);
        RoomFlashReporter.NotifyDriftCombo(finalPoints);
    }

    void FinishDriftCombo()
    {
        if (driftHud != null) driftHud.FinishCombo();
    }

    protected override void Quitting() => FinishDriftCombo();

    void BindJumps(JumpDetector? detector)
    {
        if (_jumpDetector != null)
        {
            _jumpDetector.OnAirborneStateChanged -= HandleAirborneStateChanged;
            _jumpDetector.OnJumpDistanceChanged -= HandleJumpDistanceChanged;
        }
        _jumpDetector = detector;
        if (detector != null)
        {
            detector.OnAirborneStateChanged += HandleAirborneStateChanged;
            detector.OnJumpDistanceChanged += HandleJumpDistanceChanged;
        }
        if (airborneHud != null) airborneHud.SetRewardSource(detector);
        bool isAirborne = detector != null && detector.IsAirborne;
        HandleAirborneStateChanged(isAirborne);
        HandleJumpDistanceChanged(isAirborne ? detector!.CurrentAirDistance : 0);
    }

    void HandleAirborneStateChanged(bool isAirborne)
    {
        if (airborneHud != null) airborneHud.HandleAirborneStateChanged(isAirborne);
    }

    void HandleJumpDistanceChanged(float metres)
    {
        if (airborneHud != null) airborneHud.HandleJumpDistanceChanged(metres);
    }

    // ---- switches, which also show the car's state

    protected override void LateFrame()
    {
        var car = currentVehicle != null ? currentVehicle.carManager : null;
        if (car == null) return;
        if (nitroFillImage != null && car.carValuesManager is var values && values != null)
        {
            nitroFillImage.IsEnabled = values.NitroCapacity > 0;
            if (nitroPad != null) nitroPad.Object.SetActive(nitroFillImage.IsEnabled);
            nitroFillImage.Part = values.NitroCapacity > 0 ? Math.Clamp(values.NitroCurrent / values.NitroCapacity, 0, 1) : 0;
        }
        var gears = car.GetCurrentTransmissionMode();
        if (gearPlate != null) gearPlate.Chosen = LetterOf(gears);
        if (manualKeys != null) manualKeys.Object.SetActive(gears == Transmission.TransmissionMode.Manual); // S alone no longer selects reverse
        SetVehicleUI(car);
    }

    /// <summary>The indicators blink in step with the car's own lamps.</summary>
    void SetVehicleUI(CarManager car)
    {
        var state = currentVehicle!.GetVehicleStateForUI();
        bool isLit = car.carLightManager.IsBlinkOn;
        ShowSwitch(Icons.SignalLeft, state.leftSignal && isLit);
        ShowSwitch(Icons.SignalRight, state.rightSignal && isLit);
        ShowSwitch(Icons.Hazard, state.hazardLight && isLit);
        ShowSwitch(Icons.Headlight, state.headlight);
        ShowSwitch(Icons.Ignition, state.ignitionOn);
        ShowSwitch(Icons.Cruise, car.carController.IsCruiseControlActive);
        ShowSwitch(Icons.Drift, car.driftController.IsDriftModeEnabled);
        foreach (var board in switches) board[Icons.Lock] = state.IsLocked ? LampState.Locked : LampState.On;
    }

    void ShowSwitch(Icon icon, bool isOn)
    {
        foreach (var board in switches) board[icon] = isOn ? LampState.On : LampState.Off;
    }

    static string LetterOf(Transmission.TransmissionMode mode) => mode switch
    {
        Transmission.TransmissionMode.Reverse => "R",
        Transmission.TransmissionMode.Neutral => "N",
        Transmission.TransmissionMode.Manual => "M",
        _ => "D",
    };

    // ---- the driver's other actions

    public void OnHornDown()
    {
        if (currentVehicle != null) currentVehicle.StartHorn();
    }

    public void OnHornUp()
    {
        if (currentVehicle != null) currentVehicle.StopHorn();
    }

    /// <summary>Only the driver can put the car back on its wheels.</summary>
    public void SnapRecoverCurrentDriverCar()
    {
        if ((StateManager == null || StateManager.IsDriver) && currentVehicle != null) currentVehicle.carManager.PerformSnapRecovery();
    }
}
