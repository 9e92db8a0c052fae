/*
 * Measures a session by remembering two lifetime counters at its start and subtracting them later,
 * so driving code needs no second set of counters.
 */
using Kestrava.Engine;

namespace Kestrava.Game.Progression;

// distance and driving time since the player came to the road
public static partial class StatisticsTracker
{
    static float _sessionStartDistanceKm, _sessionStartPlayTimeMinutes;
    static bool _hasSessionBaseline;

    static StatisticsTracker() => Statics.ResetWith(() => _hasSessionBaseline = false);

    public readonly record struct CurrentSessionStats(float DistanceMeters, float DrivingTimeSeconds, float AverageSpeedMetersPerSecond);

    public static CurrentSessionStats GetCurrentSessionStats()
    {
        if (Stats is not { } all) return default;
        EnsureSessionBaseline();
        // From 12 km at the start to 13.5 km now gives 1500 m. Counters below the baseline, as
        // after loading other progress, give 0.
        float metres = MathF.Max(0, (all.DriveDistanceKm - _sessionStartDistanceKm) * 1000);
        float seconds = MathF.Max(0, (all.PlayTimeMinutes - _sessionStartPlayTimeMinutes) * 60);
        return new(metres, seconds, seconds > 0 ? metres / seconds : 0);
    }

    public static void EnsureSessionBaseline()
    {
        if (!_hasSessionBaseline) ResetCurrentSessionStats();
    }

    public static void ResetCurrentSessionStats()
    {
        // Stays false while no progress is loaded, so the next call tries again.
        _hasSessionBaseline = Stats is not null;
        (_sessionStartDistanceKm, _sessionStartPlayTimeMinutes) = (Stats?.DriveDistanceKm ?? 0, Stats?.PlayTimeMinutes ?? 0);
    }
}
