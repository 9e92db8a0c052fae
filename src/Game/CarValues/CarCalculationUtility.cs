using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Driving;
using Kestrava.Game.Settings;

namespace Kestrava.Game.CarValues;

/// <summary>
/// Turns the values of a car into curves and figures: the engine's torque, top speed, time to 100 km/h, handling, braking. The same formulas drive the car and
/// fill the garage, so the figures in the shop hold on the road.
/// </summary>
public static partial class CarCalculationUtility
{
    public const float ENGINE_MIN_RPM = 800;
    public const float BASE_SHIFT_DELAY = 0.8f; // seconds
    public const float ICE_THROTTLE_TO_RPM_BOOST = 0.2f; // how far the engine may run ahead of the wheels
    public const float ICE_THROTTLE_RESPONSE_EXPONENT = 1.5f;
    public const float ICE_FULL_THROTTLE_STALL_RATIO = 0.32f; // of the highest rpm
    public const float DEFAULT_MAX_RPM = 7000;
    public const float LAUNCH_TARGET_RPM = 4000;
    public const float LAUNCH_COUPLE_TIME = 0.5f; // seconds until the clutch has closed

    const float HorsepowerUnit = 7121; // N·m × rpm in one horsepower
    const float KilowattUnit = 9549; // N·m × rpm in one kilowatt
    const float HorsepowerPerKilowatt = 1.341f;
    const float FastestEngine = 30000, FastestMotor = 100000; // rpm; keeps loops short when a value is damaged

    public sealed class GearboxPartData(int partId, float[]? gearRatios)
    {
        public readonly int partId = partId; // −1 when the ratios are the car's own
        public readonly float[]? gearRatios = gearRatios; // first gear first
    }

    public readonly record struct CarCalculatedStats(
        float topSpeed, // km/h
        float acceleration, // seconds to 100 km/h, −1 when it never gets there
        float handling,
        float braking,
        float weight, // kg
        float hp,
        int topSpeedGear,
        Curve? torqueCurve, // N·m over rpm
        Curve powerCurve, // horsepower over rpm
        Curve speedOverTimeCurve); // km/h over seconds

    public static CarCalculatedStats CalculateAllStats(CarValuesData carValues, bool returnTorqueCurve)
    {
        var torque = TorqueOf(carValues);
        var (topSpeed, hp, topSpeedGear) = CalculateFigures(carValues, torque);
        float acceleration = carValues.vehicleType == VehicleType.EV ? CalculateEV0to100Time(carValues)
            : Calculate0to100kphTime(carValues, carValues.wheelRadius, torque, GetGearboxData(carValues));
        return new(topSpeed, acceleration, CalculateHandling(carValues), CalculateBraking(carValues), carValues.weight, hp, topSpeedGear,
            returnTorqueCurve ? torque : null, GeneratePowerCurve(torque), GenerateSpeedOverTimeCurve(carValues));
    }

    /// <summary>What a card in a list shows, without the runs from a standstill, which take ten times as long.</summary>
    public static (float TopSpeed, float Hp, int TopSpeedGear) CalculateFigures(CarValuesData carValues) => CalculateFigures(carValues, TorqueOf(carValues));

    static (float TopSpeed, float Hp, int TopSpeedGear) CalculateFigures(CarValuesData carValues, Curve torque)
    {
        if (carValues.vehicleType == VehicleType.EV) return (CalculateTopSpeedKph(carValues), MotorOf(carValues).motorPower * HorsepowerPerKilowatt, 1);
        float topSpeed = CalculateTheoreticalMaxSpeed(carValues, carValues.wheelRadius, torque, GetGearboxData(carValues), GetMaxRpm(carValues), out int gear);
        return (topSpeed, CalculatePeakHorsepower(torque), gear);
    }

    static Curve TorqueOf(CarValuesData carValues) =>
        carValues.vehicleType == VehicleType.EV ? GenerateEVTorqueCurve(MotorOf(carValues)) : GenerateTorqueCurve(carValues);

    public static float CalculateHandling(CarValuesData data) =>
        (data.tires * 50 + 150 + (data.driveTrain == 3 ? 50 : 0)) * (1 + (data.downforceFactor - 1) * 0.22222222f);

    public static float CalculateBraking(CarValuesData data) => MathF.Max(100, data.brakes * 200 - (data.weight - 1000) * 0.1f);

    // ---- engine and gearbox

    public static float GetMaxRpm(CarValuesData carValues) => carValues is { vehicleType: VehicleType.ICE, iceSystem: { } engine }
        ? Math.Clamp(engine.maxRPM, ENGINE_MIN_RPM + 1, FastestEngine)
        : DEFAULT_MAX_RPM;

    public static GearboxPartData GetGearboxData(CarValuesData carData) => new(-1, carData.iceSystem?.gearRatios);

    /// <summary>Seconds without drive at each change of gear. A better clutch is quicker.</summary>
    public static float CalculateShiftDelay(float clutchValue) => BASE_SHIFT_DELAY / MathF.Max(clutchValue * 0.5f, 0.1f) * 0.94f;

    /// <summary>
    /// The engine speed to aim for in gear: that of the wheels, a little higher under throttle, and never so low that the engine would stall.
    /// </summary>
    public static float CalculateICEEngagedGearRpmTarget(
        float wheelRpm, float gearRatio, float finalDriveRatio, float idleRpm, float maxRpm, float throttleInput)
    {
        float throttle = Maths.Clamp01(throttleInput);
        float coupled = MathF.Abs(gearRatio * finalDriveRatio * wheelRpm);
        float idle = MathF.Max(idleRpm, 0), max = MathF.Max(maxRpm, idle + 1);
        float farFromLimiter = Maths.Clamp01(1 - coupled / MathF.Max(max - 1500, 100));
        float ahead = coupled * (1 + throttle * ICE_THROTTLE_TO_RPM_BOOST * farFromLimiter);
        float stall = MathF.Max(idle, ICE_FULL_THROTTLE_STALL_RATIO * max);
        return MathF.Max(ahead, Maths.Lerp(idle, stall, MathF.Pow(throttle, ICE_THROTTLE_RESPONSE_EXPONENT)));
    }

    /// <summary>In km/h; 0 for neutral and reverse.</summary>
    public static float CalculateSpeedFromRPM(float engineRPM, GearboxPartData gearboxData, int currentGear, float wheelRpmToEngineScale, float wheelRadius)
    {
        if (currentGear <= 0) return 0;
        if (gearboxData.gearRatios is not { } ratios || currentGear > ratios.Length)
        {
            Log.Error($"Invalid gear {currentGear} for gearbox");
            return 0;
        }
        float ratio = ratios[currentGear - 1] * wheelRpmToEngineScale;
        return ratio > 0 ? RollingSpeed(engineRPM / ratio, wheelRadius) * UnitSettingsUtility.MsToKph : 0;
    }

    public static float CalculateRPMFromSpeed(float speedMps, float gearRatio, float finalDriveRatio, float wheelRadius)
    {
        float ratio = MathF.Abs(gearRatio * finalDriveRatio);
        return wheelRadius <= 0.01f || ratio <= 0.01f ? 0 : ratio * WheelRpm(speedMps, wheelRadius);
    }

    static float RollingSpeed(float wheelRpm, float wheelRadius) => wheelRadius * MathF.Tau * wheelRpm / 60;
    static float WheelRpm(float speed, float wheelRadius) => speed / (MathF.Tau * wheelRadius) * 60;

    // ---- forces in newtons, masses in kilograms

    public static float CalculateRuntimeRollingResistanceForce(float wheelRadius) =>
        CarValuesApplier.WheelRollingResistanceTorquePerWheel * CarValuesApplier.WheelCount / MathF.Max(wheelRadius, 0.01f);

    public static float CalculateRuntimeTractionCap(CarValuesData carData) =>
        CarValuesApplier.CalculateMaxLongitudinalTractionForce(carData.weight, carData.tires, carData.driveTrain, carData.weightTransferRatio);

    public static float CalculateRuntimeDynamicTractionCap(CarValuesData carData, float currentAccelerationMps2) =>
        CarValuesApplier.CalculateDynamicLongitudinalTractionForce(
            carData.weight, carData.tires, carData.driveTrain, carData.weightTransferRatio, currentAccelerationMps2);

    public static float CalculateEffectiveAccelerationMass(CarValuesData carData) =>
        MathF.Max(carData.weight, 1) + CarValuesApplier.WheelRotationalEffectiveMass;

    public static float CalculateEffectiveAccelerationMassICE(CarValuesData carData, float currentGearRatio, float finalDriveRatio, float wheelRadius) =>
        CalculateEffectiveAccelerationMass(carData)
        + CarValuesApplier.CalculateEngineRotationalEffectiveMass(currentGearRatio, finalDriveRatio, wheelRadius);

    static float Resistance(CarValuesData car, float speed, float wheelRadius) =>
        CarDrag.CalculateAerodynamicDragForce(speed, car.dragCoefficient, car.frontalArea) + CalculateRuntimeRollingResistanceForce(wheelRadius);
}
