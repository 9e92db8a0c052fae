using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Driving.Drivetrain;

/// <summary>An electric motor with one fixed reduction. Without throttle it brakes and charges.</summary>
public sealed class EVTorqueCalculator : Component, IMotorTorqueCalculator
{
    const float PressedPedal = 0.01f;
    const float LeastChargingRpm = 100;
    const float CoastingShare = 0.1f; // of the full regeneration
    const float HighestOverMax = 1.01f;
    const float ReverseShare = 0.3f; // of the highest rpm
    const float ReverseFade = 1000;  // rpm below that, over which the torque ends

    [Needed] public CarManager carManager = null!;

    CarValuesManager carValuesManager => carManager.carValuesManager;
    float maxMotorRPM = 15000;
    float motorTorque = 500; // N·m
    float motorPower = 300; // kW
    float driveRatio = 9; // motor turns for one turn of the wheels
    float regenStrength = 0.3f;
    bool isInitialized;
    float currentRegenTorque; // N·m at the motor

    public Curve? TorqueCurve { get; private set; }
    public float currentRPM { get; private set; }
    public float idleRPM => 0;
    public float maxRPM => maxMotorRPM;
    public float engineOutputTorque { get; private set; }

    protected override void Started()
    {
        carValuesManager.Follow(this, CarValuesManager.ENGINE_FLAG, OnValuesChanged);
    }

    public void OnValuesChanged(CarValuesManager values)
    {
        isInitialized = values.EvDriveRatio > 0 && values.EvMaxMotorRPM > 0;
        if (!isInitialized) return;
        (motorTorque, motorPower, regenStrength) = (values.MotorTorque, values.MotorPower, values.RegenBrakingStrength);
        (driveRatio, maxMotorRPM) = (values.EvDriveRatio, values.EvMaxMotorRPM);
        GenerateEVTorqueCurve();
    }

    public void GenerateEVTorqueCurve() => TorqueCurve = CarCalculationUtility.GenerateEVTorqueCurve(motorTorque, motorPower, maxMotorRPM);

    public void UpdateMotorState(float throttleInput, float brakeInput, float averageDrivenWheelRpm, bool wheelsGrounded)
    {
        if (!isInitialized) return;
        currentRPM = MathF.Min(MathF.Abs(driveRatio * averageDrivenWheelRpm), HighestOverMax * maxMotorRPM);
        float throttle = Maths.Clamp01(throttleInput), brake = Maths.Clamp01(brakeInput);
        bool isPushing = throttle > PressedPedal;
        engineOutputTorque = isPushing ? throttle * EvaluateTorque(currentRPM) * ReverseLimit(averageDrivenWheelRpm) : 0;
        currentRegenTorque = isPushing || currentRPM <= LeastChargingRpm ? 0
            : (brake > PressedPedal ? brake : CoastingShare) * motorTorque * regenStrength;
    }

    /// <summary>0 to 1. Without it, the car would be as fast backwards as forwards. A car that still rolls forwards is slowed down with full torque.</summary>
    float ReverseLimit(float wheelRpm) =>
        Direction < 0 && wheelRpm < 0 ? Maths.Clamp01((ReverseShare * maxMotorRPM - currentRPM) / ReverseFade) : 1;

    public float GetCurrentEngineOutputTorque() => isInitialized ? engineOutputTorque : 0;
    public float GetTorqueAtWheels() => isInitialized ? engineOutputTorque * driveRatio * Direction : 0;
    public float GetEngineBrakingTorqueAtWheels() => isInitialized ? currentRegenTorque * driveRatio : 0;

    /// <summary>An electric motor runs both ways, so reverse only changes the sign; neutral cuts the torque off.</summary>
    int Direction => Math.Sign(carManager.transmission.currentGear);

    public float EvaluateTorque(float rpm) => isInitialized && TorqueCurve is not null ? TorqueCurve.Evaluate(MathF.Abs(rpm)) : 0;
}
