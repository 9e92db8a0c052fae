/*
 * Works out how fast a car can go and how long it takes to get there. Top speed comes from a scan:
 * engine speed or road speed rises in small steps until resistance beats the smaller of drive
 * force and grip. Standing starts are simulated, with EngineRun or MotorRun holding time and speed
 * between fixed steps while the calling method loops and decides when to stop. For an engine,
 * CanRun must pass first; each step then adds to Time, asks EngineRpm, and calls either ShiftUp or
 * Push. Speeds are m/s inside and km/h in the results.
 */
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Driving;
using Kestrava.Game.Settings;

namespace Kestrava.Game.CarValues;

/// <summary>Simulates standing starts and calculates top speeds.</summary>
public static partial class CarCalculationUtility
{
    const float HundredKph = 27.777779f; // m/s
    /// <summary>
    /// EngineRun.Push reckons with RunStep itself, so a loop that adds another amount to Time would
    /// put clock and speed at odds. MotorRun.Push takes its step as an argument.
    /// </summary>
    const float RunStep = 0.1f, EVRunStep = 0.05f; // seconds
    const float LongestEVRun = 20, LongestCurve = 20; // seconds
    const float FastestCar = 1000; // m/s; keeps loops short when a value is damaged

    // ---- top speed in km/h

    public static float CalculateTopSpeedKph(CarValuesData carValues)
    {
        if (carValues.vehicleType != VehicleType.EV)
            return CalculateTheoreticalMaxSpeed(carValues, carValues.wheelRadius, GenerateTorqueCurve(carValues), GetGearboxData(carValues));
        var motor = MotorOf(carValues);
        return CalculateEVTheoreticalMaxSpeedKph(carValues, carValues.wheelRadius, GenerateEVTorqueCurve(motor), DriveRatioOf(motor), MaxRpmOf(motor));
    }

    public static float CalculateTheoreticalMaxSpeed(CarValuesData carData, float wheelRadius, Curve torqueCurve, GearboxPartData gearboxData) =>
        CalculateTheoreticalMaxSpeed(carData, wheelRadius, torqueCurve, gearboxData, GetMaxRpm(carData));

    public static float CalculateTheoreticalMaxSpeed(
        CarValuesData carData, float wheelRadius, Curve torqueCurve, GearboxPartData gearboxData, float engineMaxRpm) =>
        CalculateTheoreticalMaxSpeed(carData, wheelRadius, torqueCurve, gearboxData, engineMaxRpm, out _);

    public static float CalculateTheoreticalMaxSpeed(CarValuesData carData, float wheelRadius, Curve torqueCurve, GearboxPartData? gearboxData,
        float engineMaxRpm, out int bestGear)
    {
        // Gears count from 1 here, and 0 means that no gear moves the car. On a tie the lower gear
        // stays, because only a higher speed replaces it.
        bestGear = 0;
        if (gearboxData?.gearRatios is not { Length: > 0 } ratios)
        {
            Log.Error("CalculateTheoreticalMaxSpeed: Gearbox data is invalid.");
            return 0;
        }
        if (engineMaxRpm <= 0) engineMaxRpm = GetMaxRpm(carData);
        float finalDrive = carData.iceSystem?.finalDriveRatio ?? 0, best = 0;
        for (int gear = 1; gear <= ratios.Length; gear++)
        {
            float speed = TopSpeedInGear(carData, wheelRadius, torqueCurve, finalDrive * ratios[gear - 1], engineMaxRpm);
            if (speed > best) (best, bestGear) = (speed, gear);
        }
        return best * UnitSettingsUtility.MsToKph;
    }

    /// <summary>Raises the engine speed until the driving force no longer exceeds air and rolling resistance.</summary>
    static float TopSpeedInGear(CarValuesData car, float wheelRadius, Curve torqueCurve, float ratio, float maxRpm)
    {
        if (ratio <= 0 || wheelRadius <= 0) return 0;
        float best = 0, grip = CalculateRuntimeTractionCap(car);
        // The first engine speed that cannot hold the car against resistance ends the scan, so a
        // gear too long to pull at 800 rpm counts as 0. Steps of 25 make the result slightly
        // coarse: with a limit of 7010, the last one tried is 7000.
        for (float rpm = ENGINE_MIN_RPM; rpm <= maxRpm; rpm += 25)
        {
            float speed = RollingSpeed(rpm / ratio, wheelRadius);
            float push = MathF.Min(ratio * torqueCurve.Evaluate(rpm) / wheelRadius, grip);
            if (push < Resistance(car, speed, wheelRadius)) break;
            best = speed;
        }
        return best;
    }

    public static float CalculateEVTheoreticalMaxSpeedKph(CarValuesData carData, float wheelRadius, Curve motorTorqueCurve, float driveRatio, float maxMotorRpm)
    {
        float ratio = MathF.Max(driveRatio, 0.01f);
        float motorLimit = MathF.Min(RollingSpeed(maxMotorRpm / ratio, wheelRadius), FastestCar);
        if (motorLimit <= 0) return 0;
        float best = 0, grip = CalculateRuntimeTractionCap(carData);
        for (float speed = 0; speed <= motorLimit; speed += 0.25f)
        {
            float torque = motorTorqueCurve.Evaluate(MathF.Min(maxMotorRpm, WheelRpm(speed, wheelRadius) * ratio));
            if (MathF.Min(torque * ratio / wheelRadius, grip) <= Resistance(carData, speed, wheelRadius)) break;
            best = speed;
        }
        // The last step rarely lands on the motor's limit, so a car that came within one step of
        // it gets the limit itself: with 50.1 m/s the loop ends at 50, and the result is 50.1 ×
        // 3.6 = 180.36 km/h.
        return (best >= motorLimit - 0.25f ? motorLimit : best) * UnitSettingsUtility.MsToKph;
    }

    // ---- standing starts; −1 for a car that never gets to 100 km/h

    public static float Calculate0to100kphTime(CarValuesData carData, float wheelRadius, Curve torqueCurve, GearboxPartData gearboxData) =>
        Calculate0to100kphTime(carData, wheelRadius, torqueCurve, gearboxData, GetMaxRpm(carData), useLaunchControl: true, maxSimTimeSeconds: 60);

    public static float Calculate0to100kphTime(CarValuesData carData, float wheelRadius, Curve torqueCurve, GearboxPartData? gearboxData,
        float engineMaxRpm, bool useLaunchControl, float maxSimTimeSeconds)
    {
        if (!CanRun(carData, wheelRadius, gearboxData)) return -1;
        var run = new EngineRun(carData, wheelRadius, torqueCurve, gearboxData!.gearRatios!, engineMaxRpm);
        // Slightly under 100, so that rounding does not turn away a car geared for just that
        // speed.
        if (run.HighestSpeed * UnitSettingsUtility.MsToKph < 99.99f) return -1;
        while (run.Speed < HundredKph)
        {
            run.Time += RunStep;
            float rpm = run.EngineRpm(useLaunchControl);
            // With a limit of 7000 the change comes at 6900 rpm; with 900, where 800 would be too
            // low, at 900. The new gear is first used in the next pass, which computes its own
            // rpm.
            if (run.IsDueToShift(rpm))
            {
                run.ShiftUp();
                continue;
            }
            // Only the last gear gets here at the limiter, as the others have shifted by then. The
            // launch phase is left out, since launch control may hold the rpm above what the
            // wheels give.
            if (run.Time > LAUNCH_COUPLE_TIME && rpm >= engineMaxRpm) return -1;
            if (run.Push(rpm) <= 0 || run.Time > maxSimTimeSeconds) return -1;
        }
        return run.Time;
    }

    public static float CalculateEV0to100Time(CarValuesData carData)
    {
        var run = new MotorRun(carData);
        // Push holds the rpm at the motor's maximum but does not stop there, so this check is what
        // turns away a car geared too short. With 10000 rpm, radius 0.3 and ratio 10 the limit is
        // 31.4 m/s, which passes; ratio 12 gives 26.2 and −1.
        if (run.HighestSpeed < 27.77678f) return -1;
        while (run.Speed < HundredKph)
            if (run.Push(EVRunStep) <= 0 || run.Time > LongestEVRun) return -1;
        return run.Time;
    }

    /// <summary>Km/h over the first 20 seconds.</summary>
    public static Curve GenerateSpeedOverTimeCurve(CarValuesData carData)
    {
        var keys = new List<CurveKey> { new(0, 0) };
        if (carData.vehicleType == VehicleType.EV) RecordMotorRun(carData, keys);
        else if (carData.iceSystem?.gearRatios is { Length: > 0 }) RecordEngineRun(carData, keys);
        else Log.Error("GenerateSpeedOverTimeCurve: Missing gearRatios on carData.iceSystem. Provide per-car ratios.");
        return CreateMonotoneCubicCurve([.. keys]);
    }

    static void RecordMotorRun(CarValuesData car, List<CurveKey> keys)
    {
        var run = new MotorRun(car);
        bool pushes = run.HighestSpeed > 0;
        while (pushes && run.Speed < run.HighestSpeed && run.Time < LongestCurve)
        {
            // Time moves on even when Push finds no force left, so the closing key still lies
            // later than the one before it.
            pushes = run.Push(RunStep) > 0;
            keys.Add(new(run.Time, run.Speed * UnitSettingsUtility.MsToKph));
        }
    }

    static void RecordEngineRun(CarValuesData car, List<CurveKey> keys)
    {
        var gearbox = GetGearboxData(car);
        if (!CanRun(car, car.wheelRadius, gearbox)) return;
        var run = new EngineRun(car, car.wheelRadius, GenerateTorqueCurve(car), gearbox.gearRatios!, GetMaxRpm(car));
        bool pushes = true;
        while (pushes && run.Time < LongestCurve)
        {
            run.Time += RunStep;
            // The acceleration figure is computed with launch control and this curve without it,
            // so the curve need not cross 100 km/h at that figure.
            float rpm = run.EngineRpm(useLaunchControl: false);
            if (run.IsDueToShift(rpm)) run.ShiftUp();
            else pushes = run.Push(rpm) >= 0;
            keys.Add(new(run.Time, run.Speed * UnitSettingsUtility.MsToKph));
        }
    }

    /// <summary>
    /// EngineRun relies on this: it reads iceSystem and the ratios without a null check and divides
    /// by ratios, final drive and wheel radius. NaN fails too, as it is not above 0.
    /// </summary>
    static bool CanRun(CarValuesData car, float wheelRadius, GearboxPartData? gearbox) =>
        gearbox?.gearRatios is { Length: > 0 } ratios && ratios.All(static ratio => ratio > 0)
        && wheelRadius > 0 && car.weight > 0 && car.iceSystem is { finalDriveRatio: > 0 };

    static EVSystemData MotorOf(CarValuesData car) => car.evSystem ?? new();
    static float DriveRatioOf(EVSystemData motor) => MathF.Max(motor.driveRatio, 0.01f);
    static float MaxRpmOf(EVSystemData motor) => Math.Clamp(motor.maxMotorRPM, 1000, FastestMotor);

    /// <summary>Tyres need a moment to bite after each start and each change of gear.</summary>
    static float Bite(float since) => MathF.Min(since / CarValuesApplier.SlipRampTimeSeconds, 1);

    /// <summary>A combustion car at full throttle.</summary>
    struct EngineRun(CarValuesData car, float wheelRadius, Curve torqueCurve, float[] ratios, float maxRpm)
    {
        readonly float finalDrive = car.iceSystem!.finalDriveRatio;
        int gear; // 0 is the first
        /// <summary>
        /// Grip depends on acceleration and acceleration on grip, so each step takes the grip from
        /// the acceleration of the step before, starting at 0.
        /// </summary>
        float timeInGear, acceleration;

        public float Time, Speed; // s, m/s
        /// <summary>
        /// Looks at the last gear alone, so it is the highest speed only if that gear is the
        /// longest.
        /// </summary>
        public readonly float HighestSpeed => RollingSpeed(maxRpm / (finalDrive * ratios[^1]), wheelRadius);

        readonly float Ratio => finalDrive * ratios[gear];

        public readonly float EngineRpm(bool useLaunchControl)
        {
            float wheelRpm = Speed > 0.1f ? WheelRpm(Speed, wheelRadius) : 0;
            // Fades from 4000 engine rpm to the true wheel speed. The division by Ratio is undone
            // in the call below. At 0.1 s and standstill 3200 rpm remain, which a limiter of 7000
            // raises to about 3468 under full throttle.
            if (useLaunchControl && Time <= LAUNCH_COUPLE_TIME)
                wheelRpm = Maths.Lerp(LAUNCH_TARGET_RPM / Ratio, wheelRpm, Time / LAUNCH_COUPLE_TIME);
            return CalculateICEEngagedGearRpmTarget(wheelRpm, ratios[gear], finalDrive, car.iceSystem!.idleRPM, maxRpm, throttleInput: 1);
        }

        /// <summary>A little below the limiter, where many engines have no torque left to reach it.</summary>
        public readonly bool IsDueToShift(float rpm) => gear < ratios.Length - 1 && rpm >= (maxRpm - 100 < 850 ? maxRpm : maxRpm - 100);

        public void ShiftUp()
        {
            gear++;
            timeInGear = 0;
            // Speed stays unchanged meanwhile. A clutch of 1 costs 0.8 / 0.5 × 0.94 = 1.504 s, on
            // top of the RunStep that the loop has already added.
            Time += CalculateShiftDelay(car.clutch);
        }

        /// <summary>Advances the speed by one step. Returns the remaining force; below 0 the car does not accelerate.</summary>
        public float Push(float rpm)
        {
            // Counted before Bite is asked: at 0 there would be no grip, and the car could never
            // pull away.
            timeInGear += RunStep;
            float force = Ratio * torqueCurve.Evaluate(Math.Clamp(rpm, ENGINE_MIN_RPM, maxRpm)) / wheelRadius;
            float grip = CalculateRuntimeDynamicTractionCap(car, acceleration) * Bite(timeInGear);
            float net = MathF.Min(force, grip) - Resistance(car, Speed, wheelRadius);
            // Speed and acceleration keep their values here, so the car holds its speed instead of
            // slowing down.
            if (net < 0) return net;
            acceleration = net / CalculateEffectiveAccelerationMassICE(car, ratios[gear], finalDrive, wheelRadius);
            Speed += acceleration * RunStep;
            return net;
        }
    }

    /// <summary>An electric car at full throttle.</summary>
    struct MotorRun(CarValuesData car)
    {
        readonly float ratio = DriveRatioOf(MotorOf(car)), maxRpm = MaxRpmOf(MotorOf(car));
        readonly Curve torqueCurve = GenerateEVTorqueCurve(MotorOf(car));
        float acceleration;

        public float Time, Speed; // s, m/s
        public readonly float HighestSpeed => RollingSpeed(maxRpm / ratio, car.wheelRadius);

        public float Push(float step)
        {
            float rpm = MathF.Min(maxRpm, ratio * WheelRpm(Speed, car.wheelRadius));
            float force = ratio * torqueCurve.Evaluate(rpm) / car.wheelRadius;
            // Unlike EngineRun, this advances its own clock, so callers must not add to Time. With
            // no gears to change, Bite counts from the start of the run.
            Time += step;
            float grip = CalculateRuntimeDynamicTractionCap(car, acceleration) * Bite(Time);
            float net = MathF.Min(force, grip) - Resistance(car, Speed, car.wheelRadius);
            if (net < 0) return net;
            acceleration = net / CalculateEffectiveAccelerationMass(car);
            Speed += acceleration * step;
            return net;
        }
    }
}
