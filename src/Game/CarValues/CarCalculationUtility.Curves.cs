using Kestrava.Engine.Numbers;

namespace Kestrava.Game.CarValues;

/// <summary>The curves of engines and motors.</summary>
public static partial class CarCalculationUtility
{
    /// <summary>Torque over rpm of a combustion engine. The engine's real torque and power peaks determine its shape; upgrades raise it.</summary>
    public static Curve GenerateTorqueCurve(float minRPM, float maxRPM, ICESystemData engine)
    {
        float min = MathF.Max(minRPM, 0), max = MathF.Max(maxRPM, min + 1);

        // what the upgrades add: mixture everywhere, breathing in the middle and at the top, intake at the bottom
        float mixture = Math.Clamp(engine.ecu * engine.fuelSystem, 0.8f, 1.3f);
        float breathing = 1 + 0.3f * (engine.intake - 1) + 0.5f * (engine.turbo - 1) + 0.2f * (engine.exhaust - 1) + 0.2f * (engine.fuelSystem - 1);
        float lowEnd = mixture * (1 + 0.5f * (engine.intake - 1) + 0.3f * (engine.fuelSystem - 1));

        // the peaks, scaled to the base torque
        float torque = MathF.Max(engine.baseTorque, 1);
        float scale = engine.baseTorque / MathF.Max(engine.peakTorqueNm, 1);
        float torqueRpm = Within(engine.peakTorqueRpm, min + 50, max - 100);
        float powerRpm = Within(engine.peakPowerRpm, torqueRpm + 50, max - 50);
        float middle = mixture * breathing * torque * 0.98f;
        float atPower = mixture * breathing * MathF.Max(scale * MathF.Max(engine.peakPowerHp, 1) * HorsepowerUnit / powerRpm, 1);
        float atRedline = 0;
        if (atPower > 1.25f * middle) // an engine with most of its power at high rpm
        {
            atPower = middle + 0.6f * (atPower - middle);
            atRedline = mixture * 0.6f * atPower;
        }

        return CreateMonotoneCubicCurve([
            new(min, 0.55f * mixture * torque),
            new(Within(torqueRpm * 0.55f, min + 50, torqueRpm - 50), 0.85f * lowEnd * torque),
            new(torqueRpm, lowEnd * torque),
            new(Within(torqueRpm + 0.55f * (powerRpm - torqueRpm), torqueRpm + 50, powerRpm - 25), middle),
            new(powerRpm, atPower),
            new(Within(powerRpm + 0.85f * (max - powerRpm), powerRpm + 50, max - 50), 0.85f * mixture * atPower),
            new(max, atRedline),
        ], startTangentScale: 0.3f, endTangentScale: 0.3f);

        // the lower bound wins where the bounds cross
        static float Within(float rpm, float low, float high) => rpm < low ? low : MathF.Min(rpm, high);
    }

    static Curve GenerateTorqueCurve(CarValuesData car) => GenerateTorqueCurve(ENGINE_MIN_RPM, GetMaxRpm(car), car.iceSystem ?? new());

    /// <summary>Torque over rpm of an electric motor: full from standstill, then falling as its power is reached.</summary>
    public static Curve GenerateEVTorqueCurve(float motorTorque, float motorPowerKW, float maxRPM)
    {
        float torque = MathF.Max(motorTorque, 1), max = MathF.Max(maxRPM, 1000);
        float fullUntil = MathF.Min(MathF.Max(motorPowerKW, 1) * KilowattUnit / torque, 0.8f * max);
        return CreateMonotoneCubicCurve([new(0, torque), new(fullUntil, torque), new(max, torque * fullUntil / max), new(1.01f * max, 0)]);
    }

    static Curve GenerateEVTorqueCurve(EVSystemData motor) => GenerateEVTorqueCurve(motor.motorTorque, motor.motorPower, MaxRpmOf(motor));

    /// <summary>Horsepower over rpm.</summary>
    public static Curve GeneratePowerCurve(Curve? torqueCurve)
    {
        if (torqueCurve is null) return new();
        var keys = new CurveKey[torqueCurve.Length];
        for (int i = 0; i < keys.Length; i++) keys[i] = new(torqueCurve[i].Time, torqueCurve[i].Time * torqueCurve[i].Value / HorsepowerUnit);
        return CreateMonotoneCubicCurve(keys);
    }

    public static float CalculatePeakHorsepower(Curve? torqueCurve)
    {
        if (torqueCurve is null or { Length: 0 }) return 0;
        float peak = torqueCurve[0].Time * torqueCurve[0].Value;
        for (float rpm = torqueCurve[0].Time; rpm <= torqueCurve[torqueCurve.Length - 1].Time; rpm += 25)
            peak = MathF.Max(peak, rpm * torqueCurve.Evaluate(rpm));
        return peak / HorsepowerUnit;
    }

    /// <summary>A smooth curve through the keys that never overshoots. Keys closer than 0.0001 count as one, with the later value.</summary>
    public static Curve CreateMonotoneCubicCurve(ReadOnlySpan<CurveKey> keys, CurveWrap preWrapMode = CurveWrap.Hold, CurveWrap postWrapMode = CurveWrap.Hold,
        float startTangentScale = 1, float endTangentScale = 1)
    {
        var points = new List<CurveKey>(keys.Length);
        foreach (var key in keys.ToArray().OrderBy(static key => key.Time))
            if (points.Count > 0 && key.Time - points[^1].Time < 0.0001f) points[^1] = new(points[^1].Time, key.Value);
            else points.Add(new(key.Time, key.Value));

        for (int i = 0; points.Count > 1 && i < points.Count; i++)
        {
            float tangent = i == 0 ? EndTangent(0, 1) * startTangentScale
                : i == points.Count - 1 ? EndTangent(i - 1, i - 2) * endTangentScale
                : InnerTangent(i);
            points[i] = points[i] with { InTangent = tangent, OutTangent = tangent };
        }
        return new([.. points]) { Before = preWrapMode, After = postWrapMode };

        float Width(int interval) => MathF.Max(points[interval + 1].Time - points[interval].Time, 0.0001f);
        float Slope(int interval) => (points[interval + 1].Value - points[interval].Value) / Width(interval);

        // the weighted harmonic mean of both slopes; flat at a peak
        float InnerTangent(int i)
        {
            float before = Slope(i - 1), after = Slope(i);
            if (before * after <= 0) return 0;
            float w1 = 2 * Width(i) + Width(i - 1), w2 = Width(i) + 2 * Width(i - 1);
            return (w1 + w2) / (w1 / before + w2 / after);
        }

        // from the outermost interval and its neighbour
        float EndTangent(int outer, int next)
        {
            float slope = Slope(outer);
            if (points.Count == 2) return slope;
            float nextSlope = Slope(next), w = Width(outer), nextW = Width(next);
            float tangent = ((2 * w + nextW) * slope - w * nextSlope) / (w + nextW);
            if (tangent * slope <= 0) return 0;
            return slope * nextSlope < 0 && MathF.Abs(tangent) > MathF.Abs(3 * slope) ? 3 * slope : tangent;
        }
    }
}
