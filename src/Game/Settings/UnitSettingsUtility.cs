using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Settings;

public enum UnitSystem { Metric, Imperial }

/// <summary>Speeds and distances in the units that the player has chosen.</summary>
public static class UnitSettingsUtility
{
    public const float MsToKph = 3.6f, MsToMph = 2.236936f, MetersToKm = 0.001f, MetersToMiles = 0.000621371f, MetersToFeet = 3.28084f;

    public static UnitSystem GetCurrentUnitSystem() => GeneralSettingsRuntime.GetSpeedUnit() == 1 ? UnitSystem.Imperial : UnitSystem.Metric;
    public static bool IsMetric() => GetCurrentUnitSystem() == UnitSystem.Metric;

    public static float GetDisplayedSpeed(float speedMetersPerSecond) => speedMetersPerSecond * (IsMetric() ? MsToKph : MsToMph);
    public static int GetDisplayedRoundedSpeed(float speedMetersPerSecond) => Maths.RoundToInt(GetDisplayedSpeed(speedMetersPerSecond));

    /// <summary>Converts a speed that is given in km/h.</summary>
    public static int GetDisplayedKph(float kph) => GetDisplayedRoundedSpeed(kph / MsToKph);

    /// <summary>Whole km/h for the speed on the display: a sign that asks for "62 MPH" means 100 km/h, which are reached when the display shows 62.</summary>
    public static int GetReadKph(float speedMetersPerSecond) =>
        Maths.RoundToInt(GetDisplayedRoundedSpeed(speedMetersPerSecond) / GetDisplayedSpeed(1) * MsToKph);

    public static float GetDisplayDistance(float distanceMeters) => distanceMeters * (IsMetric() ? MetersToKm : MetersToMiles);

    public static string GetSpeedUnitLabel() => IsMetric() ? "KPH" : "MPH";
    public static string GetDistanceUnitLabel() => IsMetric() ? "KM" : "MI";

    /// <summary>A distance as on maps and signs: "1.6 km" and, for short distances, "80 m"; or miles and feet.</summary>
    public static string FormatDistance(float distanceMeters) =>
        GetDisplayDistance(distanceMeters) is var distance and >= 0.1f ? $"{distance:0.0} {GetDistanceUnitLabel().ToLowerInvariant()}"
        : IsMetric() ? $"{distanceMeters:0} m" : $"{distanceMeters * MetersToFeet:0} ft";

    public static string FormatSpeed(float speedMetersPerSecond, string format) =>
        $"{GetDisplayedSpeed(speedMetersPerSecond).ToString(format)} {GetSpeedUnitLabel()}";
}
