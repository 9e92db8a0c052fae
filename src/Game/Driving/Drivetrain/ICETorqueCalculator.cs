/*
 * Works out, step by step, the speed of a combustion engine, its drive torque and its braking
 * torque. OnValuesChanged copies the car's values and prepares the limits and the torque curve;
 * until a highest rpm above 0 has arrived, steps do nothing and the torque getters give 0.
 * UpdateMotorState finds a target speed from the wheels or from free revving, lets Turn smooth
 * PhysicsRPM towards it, and only then reads the torque. The getters hand out the results of the
 * last step.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Driving.Drivetrain;

/// <summary>
/// A combustion engine. In gear it turns with the wheels, a little ahead of them under throttle; out of gear or in the air it revs freely.
/// </summary>
public sealed class ICETorqueCalculator : Component, IMotorTorqueCalculator
{
    /// <summary>
    /// At full throttle and a step of 0.02 s, this adds 150 rpm per step.
    /// </summary>
    const float FreeRevving = 7500; // rpm per second
    const float RpmSmoothing = 0.04f; // s
    const float NeutralIdlePull = 50; // rpm per second
    const float HighestOverMax = 1.2f;
    const float PressedThrottle = 0.01f, ReleasedThrottle = 0.05f;
    const float LeastRatio = 0.001f;

    // the needle and the sound bounce off the limiter
    const float REV_LIMITER_SHAKE_AMPLITUDE = 80, REV_LIMITER_SHAKE_OFFSET_RPM = 200; // rpm
    const float REV_LIMITER_SHAKE_FREQUENCY = 8; // Hz

    const float ENGINE_BRAKING_BASE_RESISTANCE = 20; // N·m
    const float ENGINE_BRAKING_RPM_FACTOR = 0.005f; // N·m per rpm

    [Needed] public CarManager carManager = null!;
    public Curve? torqueCurve;
    public bool autoGenerateTorqueCurve = true;
    public float reverseBrakingMultiplier = 25; // while the wheels turn against the gear

    CarValuesManager carValuesManager => carManager.carValuesManager;
    float managerIdleRPM, managerMaxRPM = 7000, finalDriveRatio = 3.5f;
    bool isInitialized;
    float revLimiterShakeThreshold;
    /// <summary>
    /// Belongs to SmoothDamp, which needs it carried over from step to step.
    /// </summary>
    float rpmVelocity;
    float currentEngineBrakingTorqueAtWheels;
    /// <summary>
    /// While set, the engine in the air is capped at HeldRpm and the slow pull to idle in neutral
    /// is off.
    /// </summary>
    bool externalRpmHoldActive;
    float externalRpmHoldTarget;

    public Curve? TorqueCurve => torqueCurve;
    public float idleRPM => managerIdleRPM;
    public float maxRPM => managerMaxRPM;
    public float engineOutputTorque { get; private set; }

    /// <summary>The rpm at which the gearbox assumes the rev limiter.</summary>
    public float revLimiterThreshold { get; private set; } = 6800;

    /// <summary>The engine's real speed, without the shaking at the limiter.</summary>
    public float PhysicsRPM { get; private set; }

    /// <summary>Engine turns for one turn of the wheels, of the last step; negative in reverse.</summary>
    public float currentEffectiveRatio { get; private set; }

    /// <summary>
    /// The shake is for show, while torque and gear choice use PhysicsRPM. With a highest rpm of
    /// 7000 it starts above 6800: a real 6850 swings between 6800 and 6930, because the lower side
    /// is cut at the threshold.
    /// </summary>
    public float currentRPM => PhysicsRPM <= revLimiterShakeThreshold ? PhysicsRPM
        : MathF.Max(revLimiterShakeThreshold, PhysicsRPM + REV_LIMITER_SHAKE_AMPLITUDE * Shake());

    static float Shake() => (float)Math.Sin(Math.Tau * REV_LIMITER_SHAKE_FREQUENCY * Clock.Time);

    TransmissionBase Transmission => carManager.transmission;
    int GetCurrentGear() => Transmission.currentGear;

    // ---- the car's values

    protected override void Started()
    {
        carValuesManager.Follow(this, CarValuesManager.ENGINE_FLAG, OnValuesChanged);
    }

    public void OnValuesChanged(CarValuesManager values)
    {
        isInitialized = values.MaxRPM > 0;
        if (!isInitialized) return;
        (managerIdleRPM, managerMaxRPM, finalDriveRatio) = (values.IdleRPM, values.MaxRPM, values.FinalDriveRatio);
        PerformInitialization();
    }

    public void PerformInitialization()
    {
        // New engine values put the engine back to idle speed; the following steps bring it to the
        // wheels' speed again.
        PhysicsRPM = managerIdleRPM;
        revLimiterThreshold = managerMaxRPM;
        revLimiterShakeThreshold = MathF.Max(managerIdleRPM, managerMaxRPM - REV_LIMITER_SHAKE_OFFSET_RPM);
        // A curve set by hand stays only if automatic generation is off and its Length is at least
        // 2. Otherwise the generated curve takes its place.
        if (!autoGenerateTorqueCurve && torqueCurve is { Length: >= 2 }) return;
        torqueCurve = CarCalculationUtility.GenerateTorqueCurve(CarCalculationUtility.ENGINE_MIN_RPM, managerMaxRPM, carValuesManager.CopyLiveEngine());
    }

    // ---- one physics step

    /// <summary>During a launch, holds the uncoupled engine at a fixed speed.</summary>
    public void SetExternalRpmHold(bool active, float targetRpm) => (externalRpmHoldActive, externalRpmHoldTarget) = (active, targetRpm);

    public void UpdateMotorState(float throttleInput, float brakeInput, float averageDrivenWheelRpm, bool wheelsGrounded)
    {
        if (!isInitialized) return;
        float throttle = Maths.Clamp01(throttleInput);
        int gear = GetCurrentGear();
        float ratio = Transmission.GetGearRatio(gear);
        currentEffectiveRatio = ratio * finalDriveRatio;
        // In neutral, with a ratio of about 0 or off the ground, the wheels give no usable speed,
        // so the engine revs freely.
        bool isCoupled = gear != 0 && !Maths.Approximately(ratio, 0) && wheelsGrounded;

        float target = isCoupled
            ? CarCalculationUtility.CalculateICEEngagedGearRpmTarget(averageDrivenWheelRpm, ratio, finalDriveRatio, managerIdleRPM, managerMaxRPM, throttle)
            : RevFreely(throttle, wheelsGrounded);
        // Must come before the torque lookup, which reads the PhysicsRPM set here.
        Turn(target, throttle, gear, wheelsGrounded);

        // Unlike isCoupled, this does not ask for ground contact, so engine braking also acts on
        // wheels in the air.
        bool isGeared = gear != 0 && MathF.Abs(currentEffectiveRatio) > LeastRatio;
        float shaftRpm = currentEffectiveRatio * averageDrivenWheelRpm;
        // In gear, the faster of engine and wheels counts, so smoothing lag does not distort the
        // torque: engine 3000 and shaft 3400 read the curve at 3400. The cap keeps the lookup
        // within the curve's highest rpm.
        float lookupRpm = isGeared && wheelsGrounded ? MathF.Min(MathF.Max(PhysicsRPM, MathF.Abs(shaftRpm)), managerMaxRPM) : PhysicsRPM;
        // Without throttle this is 0, not negative; the drag of the engine is reported separately
        // as engine braking.
        engineOutputTorque = throttle * Strength() * EvaluateTorque(lookupRpm);
        currentEngineBrakingTorqueAtWheels = isGeared && throttle < ReleasedThrottle && shaftRpm != 0
            ? EngineBraking(shaftRpm, isAgainstGear: gear * averageDrivenWheelRpm < 0)
            : 0;
    }

    float RevFreely(float throttle, bool wheelsGrounded)
    {
        // Throttle scales the rise, but the fall to idle runs at the full rate.
        float change = FreeRevving * Clock.FixedStep;
        PhysicsRPM = throttle > PressedThrottle
            ? Maths.MoveTowards(PhysicsRPM, managerMaxRPM, throttle * change)
            : Maths.MoveTowards(PhysicsRPM, managerIdleRPM, change);
        // PhysicsRPM has already moved here, so Turn starts from the new speed. The hold only
        // lowers the target; below it, the engine still needs throttle to climb.
        return externalRpmHoldActive && !wheelsGrounded ? MathF.Min(PhysicsRPM, HeldRpm) : PhysicsRPM;
    }

    float HeldRpm => MathF.Max(managerIdleRPM, externalRpmHoldTarget);

    void Turn(float target, float throttle, int gear, bool wheelsGrounded)
    {
        // Follows the target within a few hundredths of a second instead of jumping at a gear
        // change.
        float rpm = Maths.SmoothDamp(PhysicsRPM, target, ref rpmVelocity, RpmSmoothing, float.PositiveInfinity, Clock.FixedStep);
        if (gear == 0 && throttle < PressedThrottle && !externalRpmHoldActive)
            rpm = Maths.MoveTowards(rpm, managerIdleRPM, NeutralIdlePull * Clock.FixedStep);
        else if (externalRpmHoldActive && !wheelsGrounded && rpm >= HeldRpm) (rpm, rpmVelocity) = (HeldRpm, 0);
        // The engine may overshoot its highest rpm by 20 %: 8400 at a highest rpm of 7000.
        PhysicsRPM = Math.Clamp(rpm, CarCalculationUtility.ENGINE_MIN_RPM, HighestOverMax * managerMaxRPM);
    }

    /// <summary>Factor on the torque: performance modifiers, fuel type and nitro.</summary>
    float Strength()
    {
        float strength = carManager.performanceScale * carValuesManager.FuelPerformanceScale;
        return carValuesManager.NitroActive ? strength * carValuesManager.NitroPowerScale : strength;
    }

    /// <summary>
    /// A ratio of 10 and a shaft at 4000 rpm give 10 * (20 + 0.005 * 4000) = 400 N·m at the wheels,
    /// or 10000 N·m with the default multiplier when they turn against the gear.
    /// </summary>
    float EngineBraking(float shaftRpm, bool isAgainstGear) =>
        MathF.Abs(currentEffectiveRatio) * (ENGINE_BRAKING_BASE_RESISTANCE + ENGINE_BRAKING_RPM_FACTOR * MathF.Abs(shaftRpm))
        * (isAgainstGear ? reverseBrakingMultiplier : 1);

    // ---- what comes out

    public float GetCurrentEngineOutputTorque() => isInitialized ? engineOutputTorque : 0;
    public float GetEngineBrakingTorqueAtWheels() => isInitialized ? currentEngineBrakingTorqueAtWheels : 0;
    public float EvaluateTorque(float rpm) => torqueCurve?.Evaluate(rpm) ?? 0;

    /// <summary>
    /// Reads the gear at the time of the call, so a shift after the step counts at once, while
    /// engine braking keeps the ratio of the step. A negative ratio makes the car drive backwards.
    /// </summary>
    public float GetTorqueAtWheels() => isInitialized
        ? Transmission.GetGearRatio(GetCurrentGear()) * engineOutputTorque * finalDriveRatio
        : 0;
}
