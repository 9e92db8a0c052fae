/*
 * Holds the player's lifetime counters as plain fields and lets tasks and achievements read one by
 * its enum value. Reflection matches enum names to fields once, when the class is first used, and
 * the numeric enum value then serves as the index into that array. Writers set the fields
 * directly, while GetSkillStat converts each counter to float, so whole numbers above 16,777,216
 * may be rounded.
 */
using System.Globalization;
using System.Reflection;

namespace Kestrava.Game.Progression;

/// <summary>The counters of <see cref="PlayerStatistics"/>, each named like its field. Tasks and achievements refer to them by these names.</summary>
public enum SkillStatType
{
    /// <summary>
    /// The values must run from 0 without gaps, because they index the field array here and the
    /// flags in DirtyStatistics. A new counter needs a member here and a public field of the same
    /// name.
    /// </summary>
    PlayTimeMinutes, OnlineRaceWins, NearMissCount, DriveDistanceKm, DriftStreakMeters, DriftTotalMeters, JumpStreakMeters, BreakPropsCount,
    SpeedTrapsHit, NightDriveKm, TaxiJobs, DeliveryJobs, CargoMissionRuns, RunOnFootKm, BestTopSpeedKph, BestDriftPoints,
    CarsOwned, JumpTotalMeters, CrashCount, JumpCount, NitroSeconds, OceanFalls, FlipCount, DriftCashEarned,
    DriftCombos, JumpTrapsUsed, BetsWon, DragWins, DriftRaceWins, SpeedRaceWins, TimeTrialsCompleted, DriftChallengesCompleted,
}

/// <summary>What the player has done since they first played.</summary>
public sealed class PlayerStatistics
{
    /// <summary>
    /// GetNames sorts by value, which puts each field at its counter's index. A name without a
    /// public field would leave null here and fail only when that counter is read.
    /// </summary>
    static readonly FieldInfo[] counters = [.. Enum.GetNames<SkillStatType>().Select(static name => typeof(PlayerStatistics).GetField(name)!)];

    public static int Count => counters.Length;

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

    /// <summary>0 for an unknown counter.</summary>
    public float GetSkillStat(SkillStatType type) =>
        (uint)type < Count ? Convert.ToSingle(counters[(int)type].GetValue(this), CultureInfo.InvariantCulture) : 0;
}
