/*
 * Chooses an icon from what an entry counts or asks for, so the tables need not name one.
 * ProgressTables calls both overloads while it builds the definitions and stores the result in
 * each entry.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Interface.Style;
using static Kestrava.Game.Progression.SkillStatType;

namespace Kestrava.Game.Progression;

/// <summary>The icons of counters and one-time actions.</summary>
static class ProgressIcons
{
    /// <summary>
    /// Online race wins, speed race wins and time trials have no case of their own and get the
    /// Events icon, as does a counter added later without a case.
    /// </summary>
    public static Icon Of(SkillStatType stat) => stat switch
    {
        PlayTimeMinutes => Icons.Clock,
        DriveDistanceKm => Icons.Map,
        NearMissCount or CrashCount => Icons.Hazard,
        DriftStreakMeters or DriftTotalMeters or BestDriftPoints or DriftCombos or DriftRaceWins or DriftChallengesCompleted => Icons.Drift,
        DriftCashEarned or BetsWon => Icons.Cash,
        JumpStreakMeters or JumpTotalMeters or JumpCount or JumpTrapsUsed => Icons.Jump,
        BreakPropsCount => Icons.Cone,
        SpeedTrapsHit => Icons.SpeedCheck,
        NightDriveKm => Icons.Night,
        TaxiJobs => Icons.Taxi,
        DeliveryJobs or CargoMissionRuns => Icons.Parts,
        RunOnFootKm => Icons.Profile,
        BestTopSpeedKph => Icons.Cruise,
        CarsOwned => Icons.Garage,
        NitroSeconds => Icons.Nitro,
        OceanFalls => Icons.Wash,
        FlipCount => Icons.Flip,
        DragWins => Icons.DragRace,
        _ => Icons.Events,
    };

    /// <summary>
    /// An action without a case gets the Tasks icon, so a new action can be used in the tables
    /// before it has an icon here.
    /// </summary>
    public static Icon Of(QuickActionType action) => action switch
    {
        QuickActionType.WashCar or QuickActionType.VisitCarWash => Icons.Wash,
        QuickActionType.Refuel or QuickActionType.VisitGasStation => Icons.Fuel,
        QuickActionType.ChangeOil or QuickActionType.VisitOilChange => Icons.Oil,
        QuickActionType.OpenGift => Icons.Gift,
        QuickActionType.TakePhoto => Icons.Photo,
        QuickActionType.UseDroneMode => Icons.Drone,
        _ => Icons.Tasks,
    };
}
