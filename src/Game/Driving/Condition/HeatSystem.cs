/*
 * Steps the engine temperature on the peer with authority: Warm weighs heating against cooling,
 * smooths the resulting rate and applies it, after which the tick publishes the value, scales the
 * engine's performance and warns the driver. lastValidTemperature is the exact value there, while
 * other peers read Telemetry through CurrentTemperature. OnEngineValuesChanged has to run first,
 * as it sets the reference power, the cooling factor and the starting temperature. TakeOver picks
 * up the replicated temperature, so that a new simulating peer goes on from it.
 */
using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Hud.PopUps;

namespace Kestrava.Game.Driving.Condition;

/// <summary>The temperature of a combustion engine, °C: it warms up, suffers under power, and is cooled by radiator, fan and speed.</summary>
public sealed class HeatSystem : EngineCondition
{
    public enum TemperatureState { Cold, Optimal, Overheating, Failed }

    public readonly record struct TemperatureInfo(
        float Temperature, TemperatureState State, float PerformanceScale, float ChangeRate, float WarmupProgress, float OverheatProgress);

    const float NetworkTemperaturePublishThreshold = 0.5f, NetworkTemperaturePublishMaxIntervalSeconds = 0.5f; // °C, s
    const float PerformancePublishEpsilon = 0.001f;
    const float MAX_POWER_STRESS = 2;
    const float SPEED_FOR_FULL_AIRFLOW = 40, FAN_FADE_OUT_SPEED = 15; // m/s
    const float SIDEWAYS_AIRFLOW_FACTOR = 0.2f;
    const float THERMOSTAT_START_BELOW_TARGET = 4, FAN_FULL_DELTA_TEMP = 5;
    const float RpmToRadians = MathF.PI / 30;

    public float ambientTemperature = 25, coldThreshold = 80, targetIdleTemperature = 90, overheatThreshold = 110, failureThreshold = 140;
    public float thermalTimeConstantSeconds = 3;
    public float engineOffCoolingMultiplier = 2;
    public Curve heatingCurve = CreateDefaultHeatingCurve(); // degrees a second over power stress
    public Curve coolingCurve = CreateDefaultCoolingCurve(); // over the temperature's share of the way from ambient to failure
    public float idleHeatDegPerSec = 0.36f, powerHeatMultiplier = 1, coolingStrength = 1, airflowStrength = 1.25f, fanStrength = 0.0035f;
    public float performanceAtCold = 0.85f, performanceAtOverheat = 0.5f;

    bool isInitialized, _overheatNotified;
    float lastValidTemperature, _smoothedNetRateDegPerSec, referencePowerKW = 150, _cachedCoolingSystem, _lastAppliedPerformanceScale = 1;
    PublishGate gate = new(NetworkTemperaturePublishThreshold, smallest: 0.01f, NetworkTemperaturePublishMaxIntervalSeconds);

    /// <summary>
    /// Worked out in NetworkTick alone, so a peer that does not simulate the car keeps its last
    /// local value.
    /// </summary>
    public float PerformanceScale { get; private set; } = 1;
    public float TemperatureChangeRate => _smoothedNetRateDegPerSec;
    public float CurrentTemperature => !HasStateAuthority && IsTelemetryReadable ? Telemetry.Temperature : lastValidTemperature;
    /// <summary>
    /// From 25 to 80 °C, 52.5 gives 0.5. The tiny lower bound keeps equal thresholds from dividing
    /// by zero.
    /// </summary>
    public float WarmupProgress => Maths.Clamp01((CurrentTemperature - ambientTemperature) / MathF.Max(coldThreshold - ambientTemperature, 0.0001f));
    public float OverheatProgress => Maths.Clamp01((CurrentTemperature - overheatThreshold) / MathF.Max(failureThreshold - overheatThreshold, 0.0001f));

    public TemperatureState GetTemperatureState()
    {
        float temperature = CurrentTemperature;
        // Tested from the hottest down. With the defaults, exactly 80 and 110 still count as
        // Optimal, and exactly 140 as Failed.
        return temperature >= failureThreshold ? TemperatureState.Failed
            : temperature > overheatThreshold ? TemperatureState.Overheating
            : temperature < coldThreshold ? TemperatureState.Cold : TemperatureState.Optimal;
    }

    public TemperatureInfo GetTemperatureInfo() =>
        new(CurrentTemperature, GetTemperatureState(), PerformanceScale, TemperatureChangeRate, WarmupProgress, OverheatProgress);

    public static bool IsValidTemperature(float temp) => float.IsFinite(temp) && temp is >= -273 and <= 1000;

    /// <summary>
    /// Flat up to half stress, so gentle driving adds no heat beyond the idle share; at full stress
    /// the engine gains 0.7 degrees a second.
    /// </summary>
    public static Curve CreateDefaultHeatingCurve() => Smooth(new(0, 0), new(0.5f, 0), new(1, 0.7f), new(1.5f, 1.45f), new(2, 2.2f));
    /// <summary>
    /// The values are multiplied by the degrees above ambient: at 140 °C in 25 °C air, 0.01 * 115
    /// takes off 1.15 degrees a second.
    /// </summary>
    public static Curve CreateDefaultCoolingCurve() => Smooth(new(0, 0), new(0.4f, 0.0015f), new(0.6f, 0.0035f), new(0.8f, 0.0065f), new(1, 0.01f));

    internal static Curve Smooth(params ReadOnlySpan<CurveKey> keys)
    {
        var curve = new Curve(keys);
        CurveUtility.ApplyMonotoneSmoothTangents(curve);
        return curve;
    }

    protected override string PerformanceKey => "heat";

    // ---- taking over

    protected override void OnEngineValuesChanged()
    {
        referencePowerKW = ComputeReferencePowerKW(carValuesManager, carValuesManager.MaxRPM);
        _cachedCoolingSystem = carValuesManager.CoolingSystem;
        if (heatingCurve.Length < 2) heatingCurve = CreateDefaultHeatingCurve();
        if (coolingCurve.Length < 2) coolingCurve = CreateDefaultCoolingCurve();
        // The steps below belong to the first call; later tuning changes must not reset a warm
        // engine.
        if (isInitialized) return;
        isInitialized = true;
        // Zero or less is taken as not set yet, so the engine starts at ambient.
        if (Telemetry.Temperature <= 0) Telemetry.Temperature = ambientTemperature;
        lastValidTemperature = Telemetry.Temperature;
        gate.Remember(lastValidTemperature);
    }

    protected override void TakeOver()
    {
        if (isInitialized && IsTelemetryReadable) lastValidTemperature = Telemetry.Temperature;
    }

    /// <summary>The power that counts as full stress: 80 % of the engine's base torque at its highest rpm.</summary>
    public static float ComputeReferencePowerKW(CarValuesManager values, float maxRpm) =>
        MathF.Max(50, MathF.Max(maxRpm, 1) * RpmToRadians * MathF.Max(values.BaseTorque, 1) / 1000 * 0.8f);

    // ---- one tick

    protected override void NetworkTick()
    {
        if (!isInitialized || !HasAuthorityState) return;
        // Falls back from the local value to the replicated one and then to ambient, so that one
        // NaN does not spread through all later ticks.
        float temperature = IsValidTemperature(lastValidTemperature) ? lastValidTemperature
            : IsValidTemperature(Telemetry.Temperature) ? Telemetry.Temperature : ambientTemperature;
        lastValidTemperature = temperature = Warm(temperature, Clock.FixedStep);
        PublishTemperatureIfNeeded(temperature);
        PerformanceScale = ScaleAt(temperature);
        // Compared with the scale last applied, not that of the last tick, so a slow drift adds up
        // until it is passed on.
        if (MathF.Abs(PerformanceScale - _lastAppliedPerformanceScale) >= PerformancePublishEpsilon)
            carManager.SetPerformanceModifier(PerformanceKey, _lastAppliedPerformanceScale = PerformanceScale);
        WarnWhenHot(temperature);
    }

    void PublishTemperatureIfNeeded(float temperature)
    {
        if (!gate.IsDue(temperature)) return;
        Telemetry.Temperature = temperature;
        gate.Remember(temperature);
    }

    float Warm(float temperature, float seconds)
    {
        // With the ignition off there is no heating, and cooling is doubled by default.
        float goal = carManager.IsIgnitionOn ? Heating(temperature) - Cooling(temperature)
            : -Cooling(temperature) * MathF.Max(engineOffCoolingMultiplier, 0.1f);
        // Exponential smoothing by elapsed time, so the pace does not depend on the tick length:
        // with a constant of 3 s, about 63 % of the gap to the goal closes in 3 s.
        float share = Maths.Clamp01(1 - MathF.Exp(-seconds / MathF.Max(thermalTimeConstantSeconds, 0.001f)));
        _smoothedNetRateDegPerSec += (goal - _smoothedNetRateDegPerSec) * share;
        // Never below ambient, and at most 10 degrees past failure, so a failed engine does not
        // need endless cooling to recover.
        return Math.Clamp(temperature + _smoothedNetRateDegPerSec * seconds, ambientTemperature, failureThreshold + 10);
    }

    float Heating(float temperature)
    {
        // Idle heat ends at the target. At 0.36 degrees a second, idling from 25 to 86 °C, where
        // the thermostat begins to open, takes about 170 s.
        float idle = temperature < targetIdleTemperature ? MathF.Max(idleHeatDegPerSec, 0) : 0;
        float torque = MathF.Max(carManager.engineCalculator.GetCurrentEngineOutputTorque(), 0);
        // Kilowatts from angular speed times torque: 6000 rpm is about 628 rad/s, and with 300 Nm
        // gives 188 kW. Against a reference of 151 kW that is a stress of about 1.25.
        float power = MathF.Max(Telemetry.RPM, 0) * RpmToRadians * torque / 1000;
        float stress = Math.Clamp(power / MathF.Max(referencePowerKW, 1), 0, MAX_POWER_STRESS);
        return idle + powerHeatMultiplier * MathF.Max(heatingCurve.Evaluate(stress), 0);
    }

    float Cooling(float temperature)
    {
        float air = Airflow();
        // Closed up to 86 °C, half open at 88 and fully open at 90 with the defaults, so the
        // radiator does not hold back a warming engine.
        float thermostat = Maths.Clamp01((temperature - (targetIdleTemperature - THERMOSTAT_START_BELOW_TARGET)) / THERMOSTAT_START_BELOW_TARGET);
        float excess = MathF.Max(temperature - ambientTemperature, 0);
        float strength = MathF.Max(coolingCurve.Evaluate(Maths.Clamp01(excess / MathF.Max(failureThreshold - ambientTemperature, 1))), 0);
        float radiator = coolingStrength * strength * thermostat * (1 + airflowStrength * Maths.Clamp01(air / SPEED_FOR_FULL_AIRFLOW));
        // The fan stands in for missing airflow: full at standstill, gone at 15 m/s, and rising
        // from 90 to 95 °C. At 140 °C, with a cooling factor of 1, a standing car loses 115 *
        // 0.0135 = 1.55 degrees a second, one at 40 m/s 115 * 0.0225 = 2.59.
        float fan = fanStrength * (1 - Maths.Clamp01(air / FAN_FADE_OUT_SPEED))
            * Maths.Clamp01((temperature - targetIdleTemperature) / FAN_FULL_DELTA_TEMP);
        return excess * (radiator + fan) * MathF.Max(_cachedCoolingSystem, 0.1f);
    }

    float Airflow()
    {
        var body = carManager.carRigidbody;
        // Reversing cools like driving forwards. Sliding sideways at 20 m/s counts as 4 m/s.
        return MathF.Max(MathF.Abs(Vector3.Dot(body.Velocity, body.Forward)), SIDEWAYS_AIRFLOW_FACTOR * body.Velocity.Length());
    }

    /// <summary>A cold engine gives a little less, a hot one much less, a failed one nothing.</summary>
    internal float ScaleAt(float temperature)
    {
        if (temperature >= failureThreshold) return 0;
        // Climbs from 0.85 at ambient to 1 at 80 °C; halfway, at 52.5 °C, it is 0.925.
        if (temperature < coldThreshold)
            return performanceAtCold + (1 - performanceAtCold) * Maths.InverseLerp(ambientTemperature, coldThreshold, temperature);
        if (temperature <= overheatThreshold) return 1;
        // The loss starts gently: at 125 °C over is 0.5, its power 0.354, and the scale about
        // 0.82. Just below 140 °C it nears 0.5, then drops to 0.
        float over = Maths.Clamp01((temperature - overheatThreshold) / (failureThreshold - overheatThreshold));
        return performanceAtOverheat + (1 - performanceAtOverheat) * Maths.Clamp01(1 - MathF.Pow(over, 1.5f));
    }

    void WarnWhenHot(float temperature)
    {
        // Rearms 5 degrees below the threshold, so a temperature hovering around 110 °C does not
        // repeat the warning.
        if (temperature < overheatThreshold - 5) _overheatNotified = false;
        if (temperature <= overheatThreshold || _overheatNotified || !IsDrivenHere) return;
        _overheatNotified = true;
        if (NotificationPanel.Instance is NotificationPanel panel)
            panel.Show(NotificationType.NotificationTime1, "ENGINE OVERHEAT", "Performance reduced. Cool down!", NotificationIcon.Heat, 5,
                isOpen: () => IsDrivenHere && CurrentTemperature > overheatThreshold);
    }
}
