using Kestrava.Engine.Drawing;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Settings;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Roadside.Traps;

/// <summary>A place on the road that measures the player's car. What it measures earns stars, and each star pays once. Names must be unique.</summary>
public abstract class TrapObject : HologramObject
{
    public TrapSign? ui;

    int starsShown;

    protected TrapObject() => (responder, requireDriver) = (Responder.Vehicle, true);

    public string GetTrapKey() => Name;

    /// <summary>The stars that a result earns.</summary>
    public abstract int ComputeTier(int score);

    /// <summary>The first tier is 1.</summary>
    public abstract Reward GetRewardForTier(int tier);

    protected abstract string NextToBeat(int stars);

    // ---- its sign

    public void ShowStars(int stars)
    {
        starsShown = stars;
        if (ui is null) return;
        for (int i = 0; i < ui.Rewards.Length; i++)
            ui.Rewards[i].Content = FormatTierLabel(GetRewardForTier(i + 1));
        ui.Next.Content = NextToBeat(stars);
        ui.LightStars(stars);
    }

    static string FormatTierLabel(Reward reward) => reward.IsEmpty ? "" : $"+{reward.ToInlineText()}";

    protected override void LateFrame()
    {
        if (Camera.Main is var viewer && viewer != null) ui?.TurnTo(viewer.Transform.Position);
    }

    /// <summary>The player may have chosen other units while an event had hidden the trap.</summary>
    protected override void Enabled()
    {
        GeneralSettingsRuntime.SettingsChanged += ShowNewUnits;
        ShowStars(starsShown);
    }

    protected override void Disabled()
    {
        GeneralSettingsRuntime.SettingsChanged -= ShowNewUnits;
        base.Disabled();
    }

    void ShowNewUnits(GeneralSettingsRuntime.SettingsChange change)
    {
        if (change.SpeedUnitChanged) ShowStars(starsShown);
    }
}

/// <summary>Measures the speed of a passing car, in km/h.</summary>
public sealed class SpeedTrapObject : TrapObject
{
    public readonly record struct SpeedTrapTier(int thresholdKph, Reward reward);

    public SpeedTrapTier[] tiers = [new(100, new(100, 0, 0, 0)), new(150, new(200, 0, 0, 0)), new(200, new(300, 0, 0, 0))];

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        if (vehicle != null && SpeedTrapManager.Instance != null) SpeedTrapManager.Instance.RecordPass(this, vehicle);
    }

    public override int ComputeTier(int score) => ComputeTierForSpeed(score);

    public int ComputeTierForSpeed(int speedKph)
    {
        int tier = 0;
        while (tier < tiers.Length && tiers[tier].thresholdKph <= speedKph) tier++;
        return tier;
    }

    public override Reward GetRewardForTier(int tier) => tier >= 1 && tier <= tiers.Length ? tiers[tier - 1].reward : default;

    protected override string NextToBeat(int stars) =>
        stars < tiers.Length ? UnitSettingsUtility.FormatSpeed(tiers[stars].thresholdKph / UnitSettingsUtility.MsToKph, "0") : "";
}

/// <summary>Measures the length of a jump, in decimetres.</summary>
public sealed class JumpTrapObject : TrapObject
{
    const float CarLength = 4; // metres

    public int[] tierThresholdsMeters = [10, 20, 30];
    public Reward[] tierRewards = [new(100, 0, 0, 0), new(200, 0, 0, 0), new(300, 0, 0, 0)];

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        if (vehicle != null && JumpTrapManager.Instance != null) JumpTrapManager.Instance.RecordPass(this, vehicle);
    }

    /// <summary>The car has left the ramp completely, which ends above the middle of the zone.</summary>
    public bool IsPassedBy(VehicleManager vehicle) => Transform.InverseTransformPoint(vehicle.Transform.Position).Z > CarLength;

    public override int ComputeTier(int score) => ComputeTierForDistanceDm(score);

    public int ComputeTierForDistanceDm(int distanceDm)
    {
        int tier = 0;
        while (tier < tierThresholdsMeters.Length && Math.Max(tierThresholdsMeters[tier], 0) * 10 <= distanceDm) tier++;
        return tier;
    }

    /// <summary>Higher tiers pay the same as the last one in the list.</summary>
    public override Reward GetRewardForTier(int tier) =>
        tierRewards.Length == 0 ? default : tierRewards[Math.Clamp(tier - 1, 0, tierRewards.Length - 1)];

    protected override string NextToBeat(int stars) =>
        stars < tierThresholdsMeters.Length ? $"{Math.Max(tierThresholdsMeters[stars], 0)} m" : "";
}
