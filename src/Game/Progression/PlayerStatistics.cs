namespace Kestrava.Game.Progression;

/// <summary>What the player has done in all the time with the game.</summary>
public sealed class PlayerStatistics
{
    public float PlayTimeMinutes;
    public int OnlineRaceWins;
    public int NearMissCount;
    public float DriveDistanceKm;
    public float DriftStreakMeters;
    public float DriftTotalMeters;
    public float JumpStreakMeters;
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
}
