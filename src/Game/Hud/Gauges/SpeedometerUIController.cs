/*
 * Reads the state of the current car in each frame and writes it to both displays, so either can
 * be shown at any moment. SetCurrentVehicle chooses the car; without one, or before it has
 * spawned, Frame leaves the last values standing. The unit label doesn't pass through Frame: it is
 * set on enabling and when the settings change.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Dashboard;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Condition;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Settings;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Hud.Gauges;

/// <summary>Passes the car's values to the instruments: the round gauge, and the flat display for touch. Passengers see the same values.</summary>
public sealed class SpeedometerUIController : Component
{
    const float PullTime = 0.15f; // seconds until the digits lean fully

    public float tempMinCelsius = 60, tempMaxCelsius = 125;

    [Needed] public Gauge gauge = null!;
    [Needed] public SpeedReadout readout = null!;

    CarInternalState? carInternalState;
    CarValuesManager? carValuesManager;
    float pull;

    public VehicleManager? currentVehicle { get; private set; }

    public void SetCurrentVehicle(VehicleManager? vehicle)
    {
        currentVehicle = vehicle;
        var car = vehicle != null ? vehicle.carManager : null;
        (carValuesManager, carInternalState) = car != null ? (car.carValuesManager, car.carInternalState) : (null, null);
    }

    /// <summary>Fits the dial to the engine's maximum revolutions.</summary>
    void FitDial(CarManager car)
    {
        // Set before the check below, so it is right even when the engine gives no usable maximum.
        // The dial then keeps its previous range.
        gauge.IsElectric = readout.IsElectric = car.engineCalculator is EVTorqueCalculator;
        if (!Alive.IsAlive(car.engineCalculator) || car.engineCalculator.maxRPM <= 0) return;
        (gauge.MostRevolutions, gauge.RedFrom) = (car.engineCalculator.maxRPM, car.engineCalculator.maxRPM * DriversDials.RedShare);
    }

    protected override void Enabled()
    {
        GeneralSettingsRuntime.SettingsChanged += OnGeneralSettingsChanged;
        // A change of unit made while this was disabled was not heard, so the label is read again.
        UpdateUnitText();
    }

    protected override void Disabled() => GeneralSettingsRuntime.SettingsChanged -= OnGeneralSettingsChanged;

    void OnGeneralSettingsChanged(GeneralSettingsRuntime.SettingsChange change)
    {
        if (change.SpeedUnitChanged) UpdateUnitText();
    }

    void UpdateUnitText() => gauge.Unit = readout.Unit = UnitSettingsUtility.GetSpeedUnitLabel();

    protected override void Frame()
    {
        var state = carInternalState;
        if (state == null || !state.HasSpawned) return;
        // Comes first: UpdateRpm divides by the maximum set here, and UpdateFuel asks whether the
        // car is electric.
        FitDial(state.carManager);
        UpdateSpeed(state.Speed);
        UpdateGear(state.CurrentGear);
        UpdateRpm(state.RPM);
        UpdateFuel(state.CurrentFuel);
        UpdateTemperature(state.Temperature, state.carManager.heatSystem.overheatThreshold);
    }

    void UpdateSpeed(float speedMetersPerSecond)
    {
        gauge.Speed = readout.Speed = Math.Max(0, UnitSettingsUtility.GetDisplayedRoundedSpeed(speedMetersPerSecond));
        // Tests the rounded speed, so the digits straighten as soon as a 0 is shown, even with the
        // throttle held.
        float wanted = readout.Speed == 0 ? 0 : InputManager.GasInput - InputManager.BrakeInput;
        // At 60 frames a second a step is about 0.11, so 0 to 1 takes nine frames, and full
        // throttle to full braking 0.3 seconds.
        pull = Maths.MoveTowards(pull, wanted, Engine.Time.Clock.FrameTime / PullTime);
        gauge.Pull = readout.Pull = pull;
    }

    void UpdateGear(string gear) => gauge.Gear = readout.Gear = gear;
    /// <summary>
    /// The gauge takes plain revolutions, the readout a share from 0 to 1.
    /// </summary>
    void UpdateRpm(float rpm) => (gauge.Revolutions, readout.Revolutions) = (rpm, Share(rpm, gauge.MostRevolutions));

    /// <summary>Electric cars always show a full battery.</summary>
    void UpdateFuel(float currentFuelLiters)
    {
        float level = gauge.IsElectric ? 1 : Share(currentFuelLiters, carValuesManager != null ? carValuesManager.FuelTankCapacity : 0);
        gauge.Fuel = readout.Fuel = level;
        gauge.IsLow = readout.IsLow = level <= FuelSystem.Low;
    }

    void UpdateTemperature(float temperatureCelsius, float tooHot)
    {
        // With the default limits 60 degrees gives 0, 92.5 gives 0.5 and 125 or more gives 1. The
        // warning below uses the car's own threshold instead, so it can light before the scale is
        // full.
        gauge.Heat = readout.Heat = Share(temperatureCelsius - tempMinCelsius, tempMaxCelsius - tempMinCelsius);
        gauge.IsHot = readout.IsHot = temperatureCelsius > tooHot;
    }

    /// <summary>
    /// An unknown capacity of 0 gives 0 instead of a division by zero.
    /// </summary>
    static float Share(float amount, float of) => of > 0 ? Maths.Clamp01(amount / of) : 0;
}
