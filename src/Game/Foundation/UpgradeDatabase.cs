/*
 * Works out a car's driving values from its model and its fitted parts. ApplyUpgradesToCar first
 * overwrites the performance values with the model's own, then looks up the equipped tier of each
 * part and lets Apply work its effects into the car. Because of that reset, a repeated call does
 * not multiply the same effects twice. The car passed in is itself changed and returned.
 */
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Foundation;

/// <summary>One part that can be upgraded, with its tiers; the first is stock.</summary>
public sealed class UpgradeDefinition
{
    public UpgradePartType partType;
    public List<TierInfo> tiers = [];

    public sealed class TierInfo
    {
        public List<UpgradeEffect> effects = [];
    }

    public TierInfo? GetTierInfo(int tierLevel) => tiers.ElementAtOrDefault(tierLevel);
}

/// <summary>All upgrades, and what they make of a car.</summary>
public sealed class UpgradeDatabase
{
    public List<UpgradeDefinition> allUpgrades = [];

    /// <summary>
    /// If several definitions share a part type, the last in the list counts. Null means that there
    /// is none.
    /// </summary>
    public UpgradeDefinition? GetUpgrade(UpgradePartType partType) => allUpgrades.FindLast(upgrade => upgrade.partType == partType);

    /// <summary>Sets the car back to its model's performance, then adds what is fitted.</summary>
    public CarValuesData ApplyUpgradesToCar(CarValuesData carData, UpgradesData upgradesData, CarScriptableData baseCarData)
    {
        CopyUpgradePerformance(carData, baseCarData.ToCarValuesData());
        for (int part = 0; part < (upgradesData.partUpgrades?.Length ?? 0); part++)
        {
            // The position in partUpgrades is the enum value of the part.
            var partType = (UpgradePartType)part;
            // A part without a definition, or a tier outside the list, has no effects and leaves
            // the car as it is.
            foreach (var effect in GetUpgrade(partType)?.GetTierInfo(upgradesData.GetEquippedTier(partType))?.effects ?? []) Apply(effect, carData);
        }
        return carData;
    }

    public static void CopyUpgradePerformance(CarValuesData target, CarValuesData source)
    {
        target.dragCoefficient = source.dragCoefficient;
        target.downforceFactor = source.downforceFactor;
        target.brakes = source.brakes;
        target.tires = source.tires;
        target.weight = source.weight;
        target.clutch = source.clutch;
        target.differential = source.differential;
        target.driveTrain = source.driveTrain;
        // Cloned, because Apply multiplies into this object and would otherwise change the source
        // too. A missing system becomes a new one, as Apply relies on iceSystem not being null.
        target.iceSystem = source.iceSystem?.Clone() ?? new();
        target.evSystem = source.evSystem?.Clone() ?? new();
    }

    static void Apply(UpgradeEffect effect, CarValuesData car)
    {
        var engine = car.iceSystem!;
        switch (effect.affectedStat)
        {
            case UpgradeStat.Intake: engine.intake *= effect.multiplier; break;
            case UpgradeStat.Turbo: engine.turbo *= effect.multiplier; break;
            case UpgradeStat.ECU: engine.ecu *= effect.multiplier; break;
            case UpgradeStat.FuelSystem: engine.fuelSystem *= effect.multiplier; break;
            case UpgradeStat.Exhaust: engine.exhaust *= effect.multiplier; break;
            case UpgradeStat.CoolingSystem: engine.coolingSystem *= effect.multiplier; break;
            case UpgradeStat.Brakes: car.brakes *= effect.multiplier; break;
            case UpgradeStat.Tires: car.tires *= effect.multiplier; break;
            // A higher multiplier makes the car lighter: 1.1 gives a factor of 0.9, so a weight of
            // 1500 becomes 1350.
            case UpgradeStat.WeightReduction: car.weight *= 2 - effect.multiplier; break;
            case UpgradeStat.Clutch: car.clutch *= effect.multiplier; break;
            case UpgradeStat.Downforce: car.downforceFactor *= effect.multiplier; break;
            // Part ids replace the model's part instead of multiplying, so the last such effect
            // wins.
            case UpgradeStat.DifferentialPart: car.differential = effect.partId; break;
            case UpgradeStat.DrivetrainPart: car.driveTrain = effect.partId; break;
        }
    }
}
