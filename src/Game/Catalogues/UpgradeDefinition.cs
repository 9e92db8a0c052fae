using System.Diagnostics.CodeAnalysis;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Catalogues;

/// <summary>The pages of the upgrade screen.</summary>
public enum UpgradeCategory { Engine, Chassis, Powertrain }

/// <summary>One part that can be upgraded, and its tiers; tier 0 is the stock part.</summary>
public sealed class UpgradeDefinition
{
    public string upgradeName = "";
    public string description = "";
    public UpgradeCategory category;
    public UpgradePartType partType;
    public bool isSequential = true; // each tier needs the one before it
    public StoreItem? partToken;
    public float confirmationPanelY = -1; // −1 leaves the panel where it is
    public List<TierInfo?> tiers = [];

    public sealed class TierInfo
    {
        public string name = "", tierDescription = "";
        public StoreItem? store;
        public List<CarTierEconomy?>? carTierEconomy = [];
        public List<UpgradeEffect>? effects = [];
        public string? visualPrefab;

        public bool TryGetEconomy(StoreTier carTier, [NotNullWhen(true)] out CarTierEconomy? economy)
        {
            economy = carTierEconomy?.Find(row => row?.carTier == carTier);
            return economy is not null;
        }
    }

    /// <summary>What a tier costs for the cars of one tier.</summary>
    public sealed class CarTierEconomy
    {
        public StoreTier carTier;
        public int price;
        public CurrencyType currency;
        public int requiredLevel; // of the player
    }

    /// <summary>Electric cars have no combustion engine and no clutch, so upgrades of these would have no effect.</summary>
    public bool Suits(VehicleType car) => car == VehicleType.ICE || category != UpgradeCategory.Engine && partType != UpgradePartType.Clutch;

    /// <summary>Whether a tier is offered for this car: not if it has the same drivetrain as the car, or a differential that is no better.</summary>
    public bool HasStepFor(CarScriptableData car, int tier) => tier > 0 && Suits(car.vehicleType) && GetTierInfo(tier) is { } step
        && step.effects?.Exists(effect => effect.affectedStat switch
        {
            UpgradeStat.DifferentialPart => effect.partId <= car.differential, // the higher, the better
            UpgradeStat.DrivetrainPart => effect.partId == car.driveTrain,
            _ => false,
        }) != true;

    public TierInfo? GetTierInfo(int tierLevel) => (uint)tierLevel < (uint)tiers.Count ? tiers[tierLevel] : null;

    public float GetTierMultiplier(int tierLevel) => GetTierInfo(tierLevel)?.effects is [var first, ..] ? first.multiplier : 1;

    /// <summary>The most upgrade tokens that any tier costs.</summary>
    public int GetMaxTokenCost(StoreTier carTier)
    {
        int most = 0;
        foreach (var tier in tiers)
            if (tier is not null && tier.TryGetEconomy(carTier, out var row) && row.currency == CurrencyType.Token) most = Math.Max(most, row.price);
        return most;
    }
}
