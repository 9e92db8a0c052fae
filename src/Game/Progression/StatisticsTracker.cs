using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>Counts what the local player does. Until his statistics are loaded, nothing counts.</summary>
public static class StatisticsTracker
{
    static PlayerStatistics? Statistics => ProgressionSaveData.Instance?.Statistics;

    /// <summary>Something has been counted since the file was written.</summary>
    public static bool HasChanges { get; internal set; }

    /// <summary>Since the game was started.</summary>
    public readonly record struct CurrentSessionStats(float DistanceMeters, float DrivingTimeSeconds)
    {
        public float AverageSpeedMetersPerSecond => DrivingTimeSeconds > 0 ? DistanceMeters / DrivingTimeSeconds : 0;
    }

    static CurrentSessionStats session;

    public static CurrentSessionStats GetCurrentSessionStats() => Statistics is null ? default : session;

    public static void AddDistance(float metres)
    {
        if (Statistics is not { } all) return;
        Add(ref all.DriveDistanceKm, metres / 1000);
        session = session with { DistanceMeters = session.DistanceMeters + metres };
    }

    public static void AddDrivingTime(float seconds)
    {
        if (Statistics is not { } all) return;
        Add(ref all.PlayTimeMinutes, seconds / 60);
        session = session with { DrivingTimeSeconds = session.DrivingTimeSeconds + seconds };
    }

    public static void TryUpdateTopSpeed(float metresPerSecond) { if (Statistics is { } all) Raise(ref all.BestTopSpeedKph, metresPerSecond * 3.6f); }
    public static void AddNitroTime(float seconds) { if (Statistics is { } all) Add(ref all.NitroSeconds, seconds); }
    public static void AddCrash(int count) { if (Statistics is { } all) Add(ref all.CrashCount, count); }
    public static void AddFlip() { if (Statistics is { } all) Add(ref all.FlipCount, 1); }
    public static void AddOceanFall() { if (Statistics is { } all) Add(ref all.OceanFalls, 1); }

    public static void AddDriftTotal(float meters) { if (Statistics is { } all) Add(ref all.DriftTotalMeters, meters); }
    public static void TryUpdateDriftStreak(float meters) { if (Statistics is { } all) Raise(ref all.DriftStreakMeters, meters); }
    public static void TryUpdateDriftRecord(int points)
    {
        if (Statistics is not { } all || points <= all.BestDriftPoints) return;
        all.BestDriftPoints = points;
        HasChanges = true;
    }

    public static void AddDriftCombo() { if (Statistics is { } all) Add(ref all.DriftCombos, 1); }
    public static void AddDriftCash(int cash) { if (Statistics is { } all) Add(ref all.DriftCashEarned, cash); }

    public static void AddJump(int count) { if (Statistics is { } all) Add(ref all.JumpCount, count); }
    public static void AddJumpTotal(float meters) { if (Statistics is { } all) Add(ref all.JumpTotalMeters, meters); }
    public static void TryUpdateJumpStreak(float meters) { if (Statistics is { } all) Raise(ref all.JumpStreakMeters, meters); }

    public static void OnCarAcquired(bool save)
    {
        if (Statistics is { } all) Add(ref all.CarsOwned, 1);
        if (save) ProgressionJsonHandler.Save();
    }

    static void Add(ref float statistic, float more)
    {
        statistic += more;
        HasChanges = true;
    }

    static void Add(ref int statistic, int more)
    {
        statistic += more;
        HasChanges = true;
    }

    static void Raise(ref float statistic, float value)
    {
        if (value <= statistic) return;
        statistic = value;
        HasChanges = true;
    }
}
