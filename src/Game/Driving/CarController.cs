using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving.Drivetrain;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World.Daytime;

namespace Kestrava.Game.Driving;

/// <summary>
/// The driving pipeline of one car: on every physics step it turns the driver's pedals and steering into torque, brake and angle of each wheel. It
/// reads the local player's input without checking who drives, so it is only enabled in the car that the local player drives.
/// </summary>
public sealed partial class CarController : Component
{
    [Needed] public VehicleManager vehicleManager = null!;

    CarManager carManager = null!;
    CarValuesManager carValuesManager => vehicleManager.carManager.carValuesManager;
    Rigidbody body = null!;
    IMotorTorqueCalculator engineCalculator = null!;
    TransmissionBase transmission = null!;
    Axle rearAxle = null!;

    // ---- this physics step: m/s, degrees, pedals 0 to 1
    float speed, forwardSpeed;
    float steeringInput, gas, brake;
    bool isIgnitionOn;
    Transmission.TransmissionMode mode;

    bool IsDriftModeActive => carManager.driftController.IsDriftModeEnabled;

    protected override void PhysicsStep()
    {
        ReadCarAndDriver();
        ChooseDirection();
        if (!KeepCruising()) StartEngineOnGas();
        carManager.gasInput = throttle; // includes cruise control, because the gearbox goes by this value

        Steer();
        if (!steeringLocked && forwardSpeed > 0.5f && IsDriftModeActive) AssistDrift();
        carManager.steerAngle = steeringLocked ? 0 : steerAngle;

        MeasureDrivenWheels();
        HoldLaunch();
        carManager.ChangeBrakeLightState(isBraking || raceStagingHold);
        float wheelTorque = isIgnitionOn ? RunEngine() : 0;
        PublishTelemetry();
        TurnWheels(wheelTorque);
        ApplySteeringWheelVisuals(steerAngle);
    }

    void ReadCarAndDriver()
    {
        var velocity = body.Velocity;
        speed = velocity.Length();
        forwardSpeed = System.Numerics.Vector3.Dot(velocity, body.Forward);
        steeringInput = steeringLocked ? 0 : InputManager.HorizontalInput;
        (gas, brake) = (InputManager.GasInput, InputManager.BrakeInput);
        isIgnitionOn = GameState.IsInMenu || carManager.IsIgnitionOn;
        mode = carManager.GetCurrentTransmissionMode();
    }

    // ---- telemetry

    public float rpmNeedleFallSpeed = 12000; // rpm per second, after the ignition went off

    float displayedRpm;

    void PublishTelemetry()
    {
        var telemetry = carManager.carInternalState;
        if (!telemetry.CanWriteState) return;
        displayedRpm = isIgnitionOn ? engineCalculator.currentRPM : Maths.MoveTowards(displayedRpm, 0, rpmNeedleFallSpeed * Clock.FixedStep);
        (telemetry.Speed, telemetry.RPM) = (speed, displayedRpm);
        carManager.gear = transmission.currentGear;
        if (vehicleManager.isUsedByLocalPlayer) CountDriving();
    }

    void CountDriving()
    {
        StatisticsTracker.AddDistance(speed * Clock.FixedStep);
        if (NetworkTimeController.IsNight) StatisticsTracker.AddNightDrive(speed * Clock.FixedStep / 1000);
        StatisticsTracker.TryUpdateTopSpeed(speed);
        if (speed > 1) StatisticsTracker.AddDrivingTime(Clock.FixedStep);
    }

    // ---- life

    protected override void Started()
    {
        carManager = vehicleManager.carManager;
        body = carManager.carRigidbody;
        engineCalculator = carManager.engineCalculator;
        transmission = carManager.transmission;
        rearAxle = carManager.axles[^1];
        cruiseController = new(pGain, iGain, dGain, integralMax);
        Transmission.OnTransmissionModeChanged += EndCruiseOnModeChange;

        carValuesManager.Follow(this, CarValuesManager.POWERTRAIN_FLAG, ConfigureDifferentials);
        carValuesManager.Follow(this, CarValuesManager.SUSPENSION_FLAG, ApplySteeringSettings);
    }

    protected override void Destroyed() => Transmission.OnTransmissionModeChanged -= EndCruiseOnModeChange;

    /// <summary>The local player stopped driving this car.</summary>
    protected override void Disabled()
    {
        DeactivateCruiseControl();
        IsHandbrakeActive = false;
    }

    /// <summary>The driver got out: leaves the car in gear, half braked, idling, and without brake lights.</summary>
    public void LeaveVehicle()
    {
        raceStagingHold = steeringLocked = false; // these must not hold the next driver
        var car = vehicleManager.carManager;
        foreach (var axle in car.axles)
        {
            axle.SetHoldAtRest(true);
            if (axle.isPowered) axle.SetMotorTorque(0, 0);
            if (axle.isBrakeable) axle.SetBrakeTorque(brakeTorque / 2);
        }
        car.gasInput = 0;
        car.ChangeBrakeLightState(false);
        if (car.carInternalState.CanWriteState) car.carInternalState.RPM = car.engineCalculator.idleRPM;
    }
}
