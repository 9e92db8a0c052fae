/*
 * Copies the state of the car in use to the DrivingReadout on the same object, once per frame.
 * Without a car the instruments are hidden and nothing is written, so they keep their last values
 * until the next car overwrites them. Data flows one way, from the car to the instruments.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Hud;

/// <summary>Brings the numbers of the car that the player drives to the instruments.</summary>
public sealed class DriversReadings : Component
{
    const float KphPerMps = 3.6f;
    const float RedShare = 0.93f; // of the highest revolutions

    DrivingReadout readout = null!;
    /// <summary>
    /// Starts as true to match instruments that are still visible, so the first frame on foot
    /// really hides them.
    /// </summary>
    bool isShown = true;

    protected override void Created() => readout = Get<DrivingReadout>()!;

    protected override void Frame()
    {
        var car = VehicleManager.UsedInstance != null ? VehicleManager.UsedInstance.carManager : null;
        Show(car != null);
        if (car == null) return;
        // The cast cuts off the fraction: 20.8 m/s is 74.88 km/h and shows as 74.
        readout.Gauge.Speed = (int)(car.carRigidbody.Velocity.Length() * KphPerMps);
        readout.Gauge.Gear = GearOf(car);
        readout.Gauge.IsElectric = car.engineCalculator is EVTorqueCalculator;
        readout.Lever.Chosen = LeverOf(car.GetCurrentTransmissionMode());
        // While there is no living engine, the three revolution values stay as they were.
        if (Alive.IsAlive(car.engineCalculator))
        {
            readout.Gauge.Revolutions = car.engineCalculator.currentRPM;
            readout.Gauge.MostRevolutions = car.engineCalculator.maxRPM;
            // With a maximum of 8000 the red range starts at 7440.
            readout.Gauge.RedFrom = car.engineCalculator.maxRPM * RedShare;
        }
        ShowTanks(car);
        ShowLamps(car);
    }

    /// <summary>On foot there is nothing to read.</summary>
    void Show(bool isDriving)
    {
        // The children are touched only when the state changes, not in every frame.
        if (isShown == isDriving) return;
        isShown = isDriving;
        // Only the children are switched, so this component's own object stays active and can show
        // them again.
        foreach (var instrument in Object.Children) instrument.SetActive(isDriving);
    }

    void ShowTanks(CarManager car)
    {
        if (car.carValuesManager is var values && values != null)
        {
            // A capacity below 1 counts as 1, which prevents a division by zero; 30 of 60 litres
            // gives 0.5.
            readout.Gauge.Fuel = values.CurrentFuelLiters / MathF.Max(values.FuelTankCapacity, 1);
            readout.Nitro.Part = values.NitroCurrent / MathF.Max(values.NitroCapacity, 1);
        }
        // Each progress supplies half the scale: fully warm without overheating, 1 and 0, reads
        // 0.5.
        readout.Gauge.Heat = car.heatSystem.WarmupProgress * 0.5f + car.heatSystem.OverheatProgress * 0.5f;
    }

    /// <summary>
    /// For example, -1 gives "R", 0 gives "N" and 3 gives "3".
    /// </summary>
    static string GearOf(CarManager car) => car.gear switch { < 0 => "R", 0 => "N", var gear => gear.ToString() };

    static string LeverOf(Transmission.TransmissionMode mode) => mode switch
    {
        Transmission.TransmissionMode.Reverse => "R",
        Transmission.TransmissionMode.Neutral => "N",
        Transmission.TransmissionMode.Manual => "M",
        _ => "D",
    };

    void ShowLamps(CarManager car)
    {
        car.TryGetLightState(out bool left, out bool right, out bool hazard, out _, out bool head, out _, out bool ignition);
        // Hazard lights both signal lamps as well as its own, whatever the left and right states
        // are.
        Show(Icons.SignalLeft, left || hazard);
        Show(Icons.SignalRight, right || hazard);
        Show(Icons.Hazard, hazard);
        Show(Icons.Headlight, head);
        Show(Icons.Ignition, ignition);
        Show(Icons.Cruise, car.carController.IsCruiseControlActive);
        Show(Icons.Drift, car.driftController.IsDriftModeEnabled);
    }

    void Show(Icon icon, bool isOn) => readout.Lamps[icon] = isOn ? LampState.On : LampState.Off;
}
