namespace Kestrava.Game.CarValues;

/// <summary>The first value that keeps a car from being driven.</summary>
public enum CarDriveReadyFail : byte { None, IceGears, EvDriveRatio, Tires, Weight, WheelRadius, Suspension, Numbers }

/// <summary>
/// Decides whether a car can be driven at all. This is checked before a car is loaded, saved, bought or received, also for values sent by another player or the
/// server: values that the game itself cannot produce are rejected.
/// </summary>
public static class CarDriveReady
{
    // Open bounds: the limit itself fails.
    public const float MinWeight = 100, MaxWeight = 10000; // kg
    public const float MinWheelRadius = 0.05f, MaxWheelRadius = 1; // m

    public static bool IsReady(CarValuesData data) => Evaluate(data) == CarDriveReadyFail.None;

    public static CarDriveReadyFail Evaluate(CarValuesData data)
    {
        float leadingGear = HasLeadingDriveGears(data.iceSystem?.gearRatios) ? data.iceSystem!.gearRatios![0] : 0;
        var fail = EvaluateLive(data.vehicleType, leadingGear, data.evSystem?.driveRatio ?? 0,
            data.visual?.frontWheel ?? default, data.visual?.rearWheel ?? default, data.weight, data.wheelRadius, data.suspensionSettings);
        return fail != CarDriveReadyFail.None || CarLimits.Allows(data) ? fail : CarDriveReadyFail.Numbers;
    }

    public static CarDriveReadyFail EvaluateLive(VehicleType vehicleType, float leadingGear, float evDriveRatio,
        WheelConfig frontWheel, WheelConfig rearWheel, float weight, float wheelRadius, in SuspensionSettings suspension)
    {
        if (vehicleType == VehicleType.ICE && !IsUsable(leadingGear)) return CarDriveReadyFail.IceGears;
        if (vehicleType != VehicleType.ICE && !IsUsable(evDriveRatio)) return CarDriveReadyFail.EvDriveRatio;
        if (!HasDriveReadyTires(frontWheel) || !HasDriveReadyTires(rearWheel)) return CarDriveReadyFail.Tires;
        if (!IsWeightInRange(weight)) return CarDriveReadyFail.Weight;
        if (!IsWheelRadiusInRange(wheelRadius)) return CarDriveReadyFail.WheelRadius;
        return HasSuspension(suspension) ? CarDriveReadyFail.None : CarDriveReadyFail.Suspension;
    }

    // ---- single values

    public static bool IsWeightInRange(float weight) => weight is > MinWeight and < MaxWeight;
    public static bool IsWheelRadiusInRange(float radius) => radius is > MinWheelRadius and < MaxWheelRadius;
    public static bool HasLeadingDriveGears([System.Diagnostics.CodeAnalysis.NotNullWhen(true)] float[]? gears) => gears is [var first, ..] && IsUsable(first);
    public static bool HasTires(WheelConfig wheel) => wheel is { tireWidth: >= 1, tireAspectRatio: >= 1, tireDiameter: >= 1 };
    public static bool HasDriveReadyTires(WheelConfig wheel) => TryGetDriveReadyRadius(wheel, out _);

    public static bool HasSuspension(in SuspensionSettings settings) =>
        IsUsable(settings.front.damping.rideHeight) && IsUsable(settings.front.damping.stiffness)
        && IsUsable(settings.rear.damping.rideHeight) && IsUsable(settings.rear.damping.stiffness);

    /// <summary>The radius that the tyre sizes give, or 0 without tyres.</summary>
    public static bool TryGetDriveReadyRadius(WheelConfig wheel, out float radius)
    {
        radius = HasTires(wheel) ? wheel.MeasureRadius() : 0;
        return IsWheelRadiusInRange(radius);
    }

    public static float GetDriveReadyRadiusOrDefault(WheelConfig wheel, float defaultRadius) =>
        TryGetDriveReadyRadius(wheel, out float radius) ? radius : defaultRadius;

    internal static bool IsUsable(float value) => value > 0 && float.IsFinite(value);
}
