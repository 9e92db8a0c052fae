/*
 * Receives events and measurements from the game and writes them into the counters of
 * PlayerStatistics. Most methods fetch Stats, do nothing if it is null, and pass a reference to
 * one counter to Add, for sums, or Raise, for records. Both then call MarkDirty, which tells
 * ProgressionManager and DailyTasksManager which counter changed. Saving and evaluating tasks are
 * separate steps that callers request through Save and Evaluate.
 */
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;
using static Kestrava.Game.Progression.SkillStatType;

namespace Kestrava.Game.Progression;

/// <summary>
/// Counts what the local player does, and tells tasks and achievements which counters have changed. Nothing counts until the player's progress is loaded.
/// </summary>
public static partial class StatisticsTracker
{
    /// <summary>The exact sums behind the counters. A counter is a float, and after some hundred hours small amounts added to it would be lost.</summary>
    static readonly double[] sums = new double[PlayerStatistics.Count];

    /// <summary>
    /// Null until the manager and its save data both exist; what is reported before then is lost,
    /// not queued.
    /// </summary>
    public static PlayerStatistics? Stats => ProgressionManager.Instance?.Statistics;

    /// <summary>
    /// Achievements and daily tasks are told separately, so one still hears of the change when the
    /// other manager is absent.
    /// </summary>
    public static void MarkDirty(SkillStatType stat)
    {
        ProgressionManager.Instance?.MarkSkillStatDirty(stat);
        DailyTasksManager.Instance?.MarkSkillStatDirty(stat);
    }

    public static void Save()
    {
        ProgressionManager.Instance?.Save();
    }

    /// <summary>
    /// Goes through ProgressionManager to DailyTasksManager; if either is missing, nothing is
    /// evaluated.
    /// </summary>
    public static void Evaluate()
    {
        ProgressionManager.Instance?.EvaluateSkillTasks();
    }

    // ---- driving

    public static void AddPlayTime(float minutes) { if (Stats is { } all) Add(PlayTimeMinutes, ref all.PlayTimeMinutes, minutes); }
    /// <summary>
    /// Feeds the same counter as AddPlayTime, so one stretch of time must go to only one of them.
    /// Dividing by 60.0 makes the result a double, which keeps the small share of a single frame
    /// exact enough for the sum.
    /// </summary>
    public static void AddDrivingTime(float seconds) { if (Stats is { } all) Add(PlayTimeMinutes, ref all.PlayTimeMinutes, seconds / 60.0); }
    public static void AddDriveDistance(float km) { if (Stats is { } all) Add(DriveDistanceKm, ref all.DriveDistanceKm, km); }
    /// <summary>
    /// Shares its counter with AddDriveDistance: 25 m adds 0.025 km.
    /// </summary>
    public static void AddDistance(float meters) { if (Stats is { } all) Add(DriveDistanceKm, ref all.DriveDistanceKm, meters / 1000.0); }
    /// <summary>
    /// Raises the night counter alone; the total distance needs its own call.
    /// </summary>
    public static void AddNightDrive(float km) { if (Stats is { } all) Add(NightDriveKm, ref all.NightDriveKm, km); }

    /// <summary>Uses the speed as displayed: a task that asks for 200 km/h is done when the speedometer shows 200.</summary>
    public static void TryUpdateTopSpeed(float speedMs)
    {
        if (Stats is { } all) Raise(BestTopSpeedKph, ref all.BestTopSpeedKph, UnitSettingsUtility.GetReadKph(speedMs));
    }

    public static void AddNitroTime(float seconds) { if (Stats is { } all) Add(NitroSeconds, ref all.NitroSeconds, seconds); }
    public static void AddNearMiss(int count) { if (Stats is { } all) Add(NearMissCount, ref all.NearMissCount, count); }
    public static void AddCrash(int count) { if (Stats is { } all) Add(CrashCount, ref all.CrashCount, count); }
    public static void AddFlip() { if (Stats is { } all) Add(FlipCount, ref all.FlipCount); }
    public static void AddOceanFall() { if (Stats is { } all) Add(OceanFalls, ref all.OceanFalls); }
    public static void AddBreakProps(int count) { if (Stats is { } all) Add(BreakPropsCount, ref all.BreakPropsCount, count); }
    public static void AddSpeedTrapHit() { if (Stats is { } all) Add(SpeedTrapsHit, ref all.SpeedTrapsHit); }

    // ---- drifting and jumping

    public static void AddDriftStreak(float meters) { if (Stats is { } all) Add(DriftStreakMeters, ref all.DriftStreakMeters, meters); }

    /// <summary>Records are rounded to whole metres, as tasks show them: 39.6 m appears as 40 of 40.</summary>
    public static void TryUpdateDriftStreak(float meters) { if (Stats is { } all) Raise(DriftStreakMeters, ref all.DriftStreakMeters, MathF.Round(meters)); }

    public static void AddDriftTotal(float meters) { if (Stats is { } all) Add(DriftTotalMeters, ref all.DriftTotalMeters, meters); }
    public static void AddDriftCombo() { if (Stats is { } all) Add(DriftCombos, ref all.DriftCombos); }
    public static void AddDriftCash(int cash) { if (Stats is { } all) Add(DriftCashEarned, ref all.DriftCashEarned, cash); }

    /// <summary>
    /// An equal score changes nothing and marks nothing. Points are whole already, so no rounding
    /// is needed as for the streaks.
    /// </summary>
    public static void TryUpdateDriftRecord(int points)
    {
        if (Stats is not { } all || points <= all.BestDriftPoints) return;
        all.BestDriftPoints = points;
        MarkDirty(BestDriftPoints);
    }

    public static void AddJump(int count) { if (Stats is { } all) Add(JumpCount, ref all.JumpCount, count); }
    public static void AddJumpStreak(float meters) { if (Stats is { } all) Add(JumpStreakMeters, ref all.JumpStreakMeters, meters); }
    /// <summary>
    /// With 39 stored, 39.6 rounds to 40 and is kept, while 39.4 rounds to 39 and changes nothing.
    /// </summary>
    public static void TryUpdateJumpStreak(float meters) { if (Stats is { } all) Raise(JumpStreakMeters, ref all.JumpStreakMeters, MathF.Round(meters)); }
    public static void AddJumpTotal(float meters) { if (Stats is { } all) Add(JumpTotalMeters, ref all.JumpTotalMeters, meters); }
    public static void AddJumpTrapUsed() { if (Stats is { } all) Add(JumpTrapsUsed, ref all.JumpTrapsUsed); }

    // ---- races, trials and jobs

    public static void AddOnlineRaceWin() { if (Stats is { } all) Add(OnlineRaceWins, ref all.OnlineRaceWins); }
    public static void AddDragWin() { if (Stats is { } all) Add(DragWins, ref all.DragWins); }
    public static void AddDriftRaceWin() { if (Stats is { } all) Add(DriftRaceWins, ref all.DriftRaceWins); }
    public static void AddSpeedRaceWin() { if (Stats is { } all) Add(SpeedRaceWins, ref all.SpeedRaceWins); }
    public static void AddBetWon() { if (Stats is { } all) Add(BetsWon, ref all.BetsWon); }

    /// <param name="kind">the counter of this kind of race, raised besides that of all online wins</param>
    public static void AddRaceWin(SkillStatType kind, bool forPot)
    {
        // Winning an online drag race for a pot raises three counters: OnlineRaceWins, BetsWon and
        // DragWins. Callers must not add the online win themselves, or it counts twice.
        AddOnlineRaceWin();
        if (forPot) AddBetWon();
        // Any kind other than these two counts as a speed race.
        if (kind == DragWins) AddDragWin();
        else if (kind == DriftRaceWins) AddDriftRaceWin();
        else AddSpeedRaceWin();
    }

    public static void AddTimeTrialCompleted() { if (Stats is { } all) Add(TimeTrialsCompleted, ref all.TimeTrialsCompleted); }
    public static void AddDriftChallengeCompleted() { if (Stats is { } all) Add(DriftChallengesCompleted, ref all.DriftChallengesCompleted); }
    public static void AddTaxiJob() { if (Stats is { } all) Add(TaxiJobs, ref all.TaxiJobs); }
    public static void AddDeliveryJob() { if (Stats is { } all) Add(DeliveryJobs, ref all.DeliveryJobs); }
    public static void AddCargoMission() { if (Stats is { } all) Add(CargoMissionRuns, ref all.CargoMissionRuns); }

    // ---- apart from driving

    public static void AddRunOnFoot(float km) { if (Stats is { } all) Add(RunOnFootKm, ref all.RunOnFootKm, km); }

    public static void OnCarAcquired(bool save)
    {
        // Counted before saving, so that the saved progress includes the new car. Callers that
        // pass false leave the saving to a later step.
        if (Stats is { } all) Add(CarsOwned, ref all.CarsOwned);
        if (save) Save();
    }

    /// <summary>Raises the counter to the number of cars owned, which includes cars bought from other players or received on another device.</summary>
    public static void CountCars()
    {
        // Seven keys against a counter of 5 give 2 more. With three keys the difference is -2 and
        // the counter stays, so selling cars does not undo progress. A second call finds no
        // difference and adds nothing.
        int more = Stats is { } all && UserDetails.Instance is { } details ? details.OwnedCarKeys.Count - all.CarsOwned : 0;
        // Stats cannot be null here, because more is above 0 only if the pattern above found it.
        if (more > 0) Add(CarsOwned, ref Stats!.CarsOwned, more);
    }

    // ---- counting

    static void Add(SkillStatType stat, ref float counter, double more)
    {
        // The enum's value is the index, so each counter passed here needs a value from 0 to
        // PlayerStatistics.Count - 1.
        ref double sum = ref sums[(int)stat];
        // The counter wins when the two differ, which also happens after Raise has written it
        // without touching the sum.
        if ((float)sum != counter) sum = counter; // just loaded
        sum += more;
        // Near 16384, neighbouring floats lie about 0.002 apart, so adding 0.0005 straight to the
        // counter would change nothing. The sum keeps it: after two such additions it is
        // 16384.001, and the counter moves to the next float.
        counter = (float)sum;
        MarkDirty(stat);
    }

    /// <summary>
    /// Whole numbers add up exactly, so these counters need no entry in sums.
    /// </summary>
    static void Add(SkillStatType stat, ref int counter, int more = 1)
    {
        counter += more;
        MarkDirty(stat);
    }

    static void Raise(SkillStatType stat, ref float counter, float value)
    {
        // Stopping at an equal value keeps a steady top speed from marking the counter dirty on
        // every call.
        if (value <= counter) return;
        counter = value;
        MarkDirty(stat);
    }
}
