namespace Kestrava.Game.Progression;

/// <summary>The counters of <see cref="PlayerStatistics"/>, by which tasks and achievements name them.</summary>
public enum SkillStatType
{
    PlayTimeMinutes, OnlineRaceWins, NearMissCount, DriveDistanceKm, DriftStreakMeters, DriftTotalMeters, JumpStreakMeters, BreakPropsCount,
    SpeedTrapsHit, NightDriveKm, TaxiJobs, DeliveryJobs, CargoMissionRuns, RunOnFootKm, BestTopSpeedKph, BestDriftPoints,
    CarsOwned, JumpTotalMeters, CrashCount, JumpCount, NitroSeconds, OceanFalls, FlipCount, DriftCashEarned,
    DriftCombos, JumpTrapsUsed, BetsWon, DragWins, DriftRaceWins, SpeedRaceWins, TimeTrialsCompleted, DriftChallengesCompleted,
}

/// <summary>What the player has done in all the time with the game.</summary>
public sealed class PlayerStatistics
{
    public const int Count = (int)SkillStatType.DriftChallengesCompleted + 1;

    public float PlayTimeMinutes;
    public int OnlineRaceWins;
    public int NearMissCount;
    public float DriveDistanceKm;
    public float DriftStreakMeters; // the longest
    public float DriftTotalMeters;
    public float JumpStreakMeters; // the longest
    public int BreakPropsCount;
    public int SpeedTrapsHit;
    public float NightDriveKm;
    public int TaxiJobs;
    public int DeliveryJobs;
    public int CargoMissionRuns;
    public float RunOnFootKm;
    public float BestTopSpeedKph;
    public int BestDriftPoints;
    public int CarsOwned;
    public float JumpTotalMeters;
    public int CrashCount;
    public int JumpCount;
    public float NitroSeconds;
    public int OceanFalls;
    public int FlipCount;
    public int DriftCashEarned;
    public int DriftCombos;
    public int JumpTrapsUsed;
    public int BetsWon;
    public int DragWins;
    public int DriftRaceWins;
    public int SpeedRaceWins;
    public int TimeTrialsCompleted;
    public int DriftChallengesCompleted;

    /// <summary>0 for a counter that there is not.</summary>
    public float GetSkillStat(SkillStatType type) => type switch
    {
        SkillStatType.PlayTimeMinutes => PlayTimeMinutes,
        SkillStatType.OnlineRaceWins => OnlineRaceWins,
        SkillStatType.NearMissCount => NearMissCount,
        SkillStatType.DriveDistanceKm => DriveDistanceKm,
        SkillStatType.DriftStreakMeters => DriftStreakMeters,
        SkillStatType.DriftTotalMeters => DriftTotalMeters,
        SkillStatType.JumpStreakMeters => JumpStreakMeters,
        SkillStatType.BreakPropsCount => BreakPropsCount,
        SkillStatType.SpeedTrapsHit => SpeedTrapsHit,
        SkillStatType.NightDriveKm => NightDriveKm,
        SkillStatType.TaxiJobs => TaxiJobs,
        SkillStatType.DeliveryJobs => DeliveryJobs,
        SkillStatType.CargoMissionRuns => CargoMissionRuns,
        SkillStatType.RunOnFootKm => RunOnFootKm,
        SkillStatType.BestTopSpeedKph => BestTopSpeedKph,
        SkillStatType.BestDriftPoints => BestDriftPoints,
        SkillStatType.CarsOwned => CarsOwned,
        SkillStatType.JumpTotalMeters => JumpTotalMeters,
        SkillStatType.CrashCount => CrashCount,
        SkillStatType.JumpCount => JumpCount,
        SkillStatType.NitroSeconds => NitroSeconds,
        SkillStatType.OceanFalls => OceanFalls,
        SkillStatType.FlipCount => FlipCount,
        SkillStatType.DriftCashEarned => DriftCashEarned,
        SkillStatType.DriftCombos => DriftCombos,
        SkillStatType.JumpTrapsUsed => JumpTrapsUsed,
        SkillStatType.BetsWon => BetsWon,
        SkillStatType.DragWins => DragWins,
        SkillStatType.DriftRaceWins => DriftRaceWins,
        SkillStatType.SpeedRaceWins => SpeedRaceWins,
        SkillStatType.TimeTrialsCompleted => TimeTrialsCompleted,
        SkillStatType.DriftChallengesCompleted => DriftChallengesCompleted,
        _ => 0,
    };
}
