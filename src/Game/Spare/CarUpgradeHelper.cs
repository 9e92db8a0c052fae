/*
 * Answers questions about a car's upgrades from a cached copy of its saved data. The queries go
 * through GetUpgrades, which calls RefreshCache when there is no copy yet or it is older than
 * CACHE_DURATION. Calling RefreshCache directly shows a new save at once.
 */
using System.Text;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Spare;

/// <summary>Tells which upgrades a car has, from its save file. The data may be up to a second old.</summary>
public sealed class CarUpgradeHelper : Component
{
    const float CACHE_DURATION = 1; // seconds

    CarValuesManager? carValuesManager;
    UpgradesData? cachedUpgrades;
    double cacheTime;

    protected override void Created()
    {
        carValuesManager = Get<CarValuesManager>();
        if (carValuesManager == null) Log.Error($"CarUpgradeHelper on \"{Name}\" has no CarValuesManager beside it");
    }

    public UpgradesData GetUpgrades()
    {
        if (cachedUpgrades is null || Clock.Time - cacheTime > CACHE_DURATION) RefreshCache();
        return cachedUpgrades!;
    }

    public void RefreshCache()
    {
        // Without a manager, a key or loaded data the cache gets an empty UpgradesData. It is
        // therefore never null after this, which GetUpgrades relies on.
        string key = carValuesManager != null ? carValuesManager.ownedCarKey : "";
        cachedUpgrades = (key.Length > 0 ? CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(key)) : null) ?? new();
        // The time is also set when nothing was loaded, so a car without data does not cause a new
        // attempt at every query.
        cacheTime = Clock.Time;
    }

    public bool HasUpgrade(UpgradePartType partType, int minTier = 1) => GetUpgrades().HasUpgrade(partType, minTier);
    public int GetUpgradeTier(UpgradePartType partType) => GetUpgrades().GetEquippedTier(partType);

    public bool HasTurbo => HasUpgrade(UpgradePartType.Turbo);
    public bool HasAntiLag => HasUpgrade(UpgradePartType.Turbo, 3);
    public bool HasLaunchControl => HasUpgrade(UpgradePartType.ECU, 3);
    public bool HasRacingTires => HasUpgrade(UpgradePartType.Tires, 3);
    public bool IsStripped => HasUpgrade(UpgradePartType.WeightReduction);
    public int BrakeLevel => GetUpgradeTier(UpgradePartType.Brakes);

    /// <summary>
    /// Adds up the equipped tiers: a turbo of tier 3 and brakes of tier 2, with the rest at 0,
    /// score 5.
    /// </summary>
    public int GetPerformanceScore() => Enum.GetValues<UpgradePartType>().Sum(GetUpgradeTier);

    /// <summary>One line for each upgraded part.</summary>
    public string GetUpgradesSummary()
    {
        var summary = new StringBuilder();
        foreach (var partType in Enum.GetValues<UpgradePartType>())
            if (GetUpgradeTier(partType) is var tier and > 0) summary.Append(summary.Length > 0 ? "\n" : "").Append($"{partType}: Tier {GetTierLetter(tier)}");
        return summary.ToString();
    }

    /// <summary>
    /// Tier 4 gives the digit '4'. The 'S' for tiers below 1 does not show up in the summary, which
    /// lists only tiers above 0.
    /// </summary>
    public static char GetTierLetter(int tier) => tier switch
    {
        < 1 => 'S',
        1 => 'A',
        2 => 'B',
        3 => 'C',
        _ => (char)('0' + tier),
    };
}
