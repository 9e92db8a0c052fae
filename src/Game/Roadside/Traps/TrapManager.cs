/*
 * Turns passes through traps into stars, rewards, saved bests, room reports and an event for
 * listeners. A trap calls RecordPass on the manager of its kind: a speed trap is scored at once, a
 * jump only when the car's jump detector reports a landing. Both paths end in TrapManager.Score,
 * which needs the best result from before the pass. Started loads the saved bests, and signs are
 * refreshed then and whenever the layout changes or FirstTimes is heard from.
 */
using System.Globalization;
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside.Challenge;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Roadside.Traps;

/// <summary>One pass through a trap. Tiers are stars; the old tier is that of the previous best.</summary>
public sealed record TrapPassResult(
    string trapKey, string displayValue, string unitLabel, int rawScore, int passTier, int previousBest, int newBest, int sessionBest,
    bool isNewBest, int oldTier, int newTier, double time);

/// <summary>
/// Keeps the player's best results at all traps of one kind: permanently in the save, and since entering the world for the room's leaderboard.
/// </summary>
public abstract class TrapManager : Component
{
    /// <summary>
    /// The session best starts empty, so a result below the saved best can still be reported to the
    /// room.
    /// </summary>
    readonly Dictionary<string, int> bestByTrap = [], sessionBestByTrap = [];

    /// <summary>Shared by all managers, since the HUD is there before the traps are.</summary>
    public static event Action<TrapPassResult>? OnPassEvaluated;

    static TrapManager() => Statics.ResetWith(static () => OnPassEvaluated = null);

    protected abstract IEnumerable<TrapObject> Traps { get; }
    protected abstract Dictionary<string, int> SavedIn(PlayerData data);

    protected override void Enabled()
    {
        // Enabled and Disabled must stay paired, or these events would go on calling a disabled
        // manager.
        MapRegistry.ActiveLayoutChanged += HandleActiveLayoutChanged;
        FirstTimes.Heard += SyncTrapUiFromBestScores;
    }

    protected override void Disabled()
    {
        MapRegistry.ActiveLayoutChanged -= HandleActiveLayoutChanged;
        FirstTimes.Heard -= SyncTrapUiFromBestScores;
    }

    protected override void Started()
    {
        if (UserDetails.Instance is { } player)
            foreach (var (trap, best) in SavedIn(player.Data)) bestByTrap[trap] = best;
        SyncTrapUiFromBestScores();
    }

    void HandleActiveLayoutChanged(MapLayoutData? layout) => SyncTrapUiFromBestScores();

    void SyncTrapUiFromBestScores()
    {
        foreach (var trap in Traps)
        {
            if (trap == null) continue;
            // A trap without a result leaves best at 0, so its sign is still refreshed.
            TryGetBest(trap.GetTrapKey(), out int best);
            trap.ShowStars(StarsOf(trap, best));
        }
    }

    /// <summary>Includes stars that the player has won on another device.</summary>
    static int StarsOf(TrapObject trap, int best)
    {
        // Climbs from the earned tier through paid stars without a gap. With one star earned and
        // stars 2 and 3 paid the result is 3; with only star 3 paid it stays 1.
        int stars = trap.ComputeTier(best);
        while (UserDetails.Instance?.Data.PaidTrapStars.Contains(ClaimOf(trap, stars + 1)) == true) stars++;
        return stars;
    }

    /// <summary>
    /// Used both for looking up paid stars and for paying them, so the two must keep the same
    /// format, such as "jump 2/3".
    /// </summary>
    static string ClaimOf(TrapObject trap, int star) => $"{trap.GetTrapKey()}/{star}";

    protected bool TryGetBest(string trapKey, out int best) => bestByTrap.TryGetValue(trapKey, out best);

    // ---- a pass

    /// <param name="previousBest">the best result before this pass, if there was one; its stars have been paid already</param>
    protected void Score(TrapObject trap, int score, int? previousBest, string value, string unit)
    {
        string key = trap.GetTrapKey();
        // With the default speed tiers, a best of 130 and a pass at 210 give old tier 1 and new
        // tier 3. A pass at 90 earns none, but the maximum keeps the sign at 1.
        int oldTier = StarsOf(trap, previousBest ?? 0), passTier = trap.ComputeTier(score), newTier = Math.Max(oldTier, passTier);
        // Compares with the best known now, not with previousBest, because another result may have
        // been kept between ramp and landing.
        bool isNewBest = !TryGetBest(key, out int known) || known < score;
        if (isNewBest) KeepBest(key, score);
        if (!sessionBestByTrap.TryGetValue(key, out int session) || session < score)
        {
            sessionBestByTrap[key] = score;
            SubmitRoomBest(key, score);
        }
        trap.ShowStars(newTier);
        GrantTierRewards(trap, oldTier, newTier);
        OnPassEvaluated?.Invoke(new(key, value, unit, score, passTier, previousBest ?? 0, isNewBest ? score : previousBest ?? 0, sessionBestByTrap[key],
            isNewBest, oldTier, newTier, Clock.Time));
    }

    static void GrantTierRewards(TrapObject trap, int oldTier, int newTier)
    {
        // Going from tier 1 to 3 pays stars 2 and 3 separately; an unchanged tier pays nothing.
        for (int tier = oldTier + 1; tier <= newTier; tier++)
            FirstTimes.TryPay(FirstTimes.TrapStar, ClaimOf(trap, tier), trap.GetRewardForTier(tier).Apply);
    }

    void KeepBest(string key, int score)
    {
        bestByTrap[key] = score;
        // Without user details the best lasts only as long as this manager.
        if (UserDetails.Instance is not { } player) return;
        SavedIn(player.Data)[key] = score;
        UserDetailsJsonHandler.SaveUserDetails(player);
    }

    static void SubmitRoomBest(string key, int score)
    {
        if (UserDetails.Instance?.Account is not { } account || RoomLeaderboard.Instance == null) return;
        RoomLeaderboard.Instance.ReportPersonalBest(RoomLeaderboard.GetTrapId(key), score, account.UserId ?? "",
            string.IsNullOrEmpty(account.Username) ? "Unknown" : account.Username);
    }
}

[OnlyOne]
public sealed class SpeedTrapManager : TrapManager
{
    const int SlowestPass = 5; // km/h

    public static SpeedTrapManager? Instance => Only<SpeedTrapManager>.Living;

    protected override IEnumerable<TrapObject> Traps => HologramManager.Instance?.SpeedTraps ?? [];
    protected override Dictionary<string, int> SavedIn(PlayerData data) => data.BestSpeedTrapKph;

    public bool TryGetBestKph(string trapKey, out int bestKph) => TryGetBest(trapKey, out bestKph);

    public void RecordPass(SpeedTrapObject trap, VehicleManager vehicle)
    {
        if (vehicle.vehicleRigidbody == null) return;
        int speed = UnitSettingsUtility.GetReadKph(vehicle.vehicleRigidbody.Velocity.Length());
        if (speed < SlowestPass) return; // the player got into a parked car here, or was put back on the road here
        if (vehicle.isUsedByLocalPlayer)
        {
            StatisticsTracker.AddSpeedTrapHit();
            RoomFlashReporter.NotifySpeedTrap();
        }
        // Must be read before Score, which overwrites the best.
        int? previousBest = TryGetBestKph(trap.GetTrapKey(), out int best) ? best : null;
        // Starts from the whole km/h that is scored, not from the raw velocity, so that display
        // and score agree.
        string shown = UnitSettingsUtility.GetDisplayedRoundedSpeed(speed / UnitSettingsUtility.MsToKph).ToString(CultureInfo.InvariantCulture);
        Score(trap, speed, previousBest, shown, UnitSettingsUtility.GetSpeedUnitLabel());
    }
}

[OnlyOne]
public sealed class JumpTrapManager : TrapManager
{
    const double PendingWindowSeconds = 8; // from the ramp to the landing

    sealed record PendingJump(JumpTrapObject trap, int? previousBestDm, double time);

    /// <summary>
    /// Each car with a listener also has a pending jump: RecordPass sets the jump first, and
    /// StopListening removes both. HandleJumpEnded relies on this when it reads the entry without a
    /// check.
    /// </summary>
    readonly Dictionary<VehicleManager, PendingJump> pendingByVehicle = [];
    readonly Dictionary<VehicleManager, Action<float>> listeners = [];

    public static JumpTrapManager? Instance => Only<JumpTrapManager>.Living;

    protected override IEnumerable<TrapObject> Traps => HologramManager.Instance?.JumpTraps ?? [];
    protected override Dictionary<string, int> SavedIn(PlayerData data) => data.BestJumpTrapDm;

    public bool TryGetBestDm(string trapKey, out int bestDm) => TryGetBest(trapKey, out bestDm);

    protected override void Destroyed()
    {
        // The copy is needed because StopListening removes entries from the dictionary being
        // walked.
        foreach (var car in listeners.Keys.ToArray()) StopListening(car);
    }

    /// <summary>The next landing beyond the ramp counts for this trap only.</summary>
    public void RecordPass(JumpTrapObject trap, VehicleManager vehicle)
    {
        if (vehicle.carManager == null || vehicle.carManager.jumpDetector == null) return;
        // Entering a ramp again replaces the trap, the best and the time, while the existing
        // listener is kept; a second one would handle each landing twice.
        pendingByVehicle[vehicle] = new(trap, TryGetBestDm(trap.GetTrapKey(), out int best) ? best : null, Clock.Time);
        if (listeners.ContainsKey(vehicle)) return;
        listeners[vehicle] = metres => HandleJumpEnded(vehicle, metres);
        vehicle.carManager.jumpDetector.OnJumpEnded += listeners[vehicle];
    }

    void StopListening(VehicleManager vehicle)
    {
        pendingByVehicle.Remove(vehicle);
        // The entries go even if the car no longer exists; only the unsubscribing needs it.
        if (listeners.Remove(vehicle, out var listener) && vehicle != null && vehicle.carManager != null)
            vehicle.carManager.jumpDetector.OnJumpEnded -= listener;
    }

    void HandleJumpEnded(VehicleManager vehicle, float metres)
    {
        var jump = pendingByVehicle[vehicle];
        bool counts = jump.trap != null && Clock.Time - jump.time <= PendingWindowSeconds;
        // Returning here keeps the jump pending, so the next landing is tested again within the
        // same 8 seconds.
        if (counts && !jump.trap!.IsPassedBy(vehicle)) return; // a fast car hops while it is still on the ramp
        // Comes before scoring so that one pass over the ramp counts once; a landing that is too
        // late also ends the wait.
        StopListening(vehicle);
        if (!counts) return;
        if (vehicle.isUsedByLocalPlayer) StatisticsTracker.AddJumpTrapUsed();
        // Whole decimetres, never negative: 23.46 m becomes 235, which earns two stars with the
        // default thresholds.
        int distance = Math.Max(0, Maths.RoundToInt(metres * 10));
        Score(jump.trap!, distance, jump.previousBestDm, (distance * 0.1f).ToString("F1"), "m");
    }
}
