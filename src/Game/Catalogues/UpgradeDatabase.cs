/*
 * Works out a car's performance from its stock model and its fitted upgrade tiers.
 * ApplyUpgradesToCar writes the stock values over the car's, then finds the definition of each
 * part through GetUpgrade and applies the effects of the equipped tier one by one. ReadFittedParts
 * uses the same two steps to recognise the tiers of a car, so a change to them also changes which
 * tiers it finds.
 */
using Kestrava.Game.CarValues;

namespace Kestrava.Game.Catalogues;

/// <summary>All upgrades, and what the fitted ones do to a car.</summary>
public sealed partial class UpgradeDatabase
{
    public List<UpgradeDefinition?> allUpgrades = [];
    /// <summary>
    /// Built from allUpgrades at the first lookup; later changes to that list only reach GetUpgrade
    /// when BuildCache runs again.
    /// </summary>
    Dictionary<UpgradePartType, UpgradeDefinition>? byPart;

    public UpgradeDefinition? GetUpgrade(UpgradePartType partType)
    {
        if (byPart is null) BuildCache();
        return byPart!.GetValueOrDefault(partType);
    }

    public List<UpgradeDefinition> GetUpgradesByCategory(UpgradeCategory category) =>
        [.. allUpgrades.OfType<UpgradeDefinition>().Where(upgrade => upgrade.category == category)];

    /// <summary>Resets the performance to stock, then applies the fitted tiers. Lower tiers that were bought before do not count.</summary>
    public CarValuesData ApplyUpgradesToCar(CarValuesData carData, UpgradesData upgradesData, CarScriptableData baseCarData)
    {
        // Effects multiply the value they find, so without this reset a second call would apply
        // them twice: 1.1 would become 1.21.
        CopyStockUpgradePerformance(carData, baseCarData);
        // The index in partUpgrades is the number of the part in UpgradePartType. With a null
        // array the comparison is false and the car stays stock.
        for (int part = 0; part < upgradesData.partUpgrades?.Length; part++)
        {
            int tier = upgradesData.GetEquippedTier((UpgradePartType)part);
            foreach (var effect in GetUpgrade((UpgradePartType)part)?.GetTierInfo(tier)?.effects ?? []) ApplyEffectToCarData(carData, effect);
        }
        return carData;
    }

    internal static CarValuesData ApplyEffectToCarData(CarValuesData carData, UpgradeEffect effect)
    {
        var engine = carData.iceSystem ??= new();
        float factor = effect.multiplier;
        switch (effect.affectedStat)
        {
            case UpgradeStat.Intake: engine.intake *= factor; break;
            case UpgradeStat.Turbo: engine.turbo *= factor; break;
            case UpgradeStat.ECU: engine.ecu *= factor; break;
            case UpgradeStat.FuelSystem: engine.fuelSystem *= factor; break;
            case UpgradeStat.Exhaust: engine.exhaust *= factor; break;
            case UpgradeStat.CoolingSystem: engine.coolingSystem *= factor; break;
            case UpgradeStat.Brakes: carData.brakes *= factor; break;
            case UpgradeStat.Tires: carData.tires *= factor; break;
            // A factor of 2 would leave no weight at all, and a larger one a negative weight.
            case UpgradeStat.WeightReduction: carData.weight *= 2 - factor; break; // 1.1 takes 10 % off
            case UpgradeStat.Clutch: carData.clutch *= factor; break;
            case UpgradeStat.Downforce: carData.downforceFactor *= factor; break;
            // Parts are swapped, not scaled: the multiplier is ignored, and of several effects the
            // last one counts.
            case UpgradeStat.DifferentialPart: carData.differential = effect.partId; break;
            case UpgradeStat.DrivetrainPart: carData.driveTrain = effect.partId; break;
        }
        return carData;
    }

    /// <summary>Copies what upgrades can change, and nothing else.</summary>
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
        // If the source has no engine, the target keeps its own or gets a new one, so it has one
        // afterwards; the same goes for the electric system.
        target.iceSystem = source.iceSystem?.Clone() ?? target.iceSystem ?? new();
        target.evSystem = source.evSystem?.Clone() ?? target.evSystem ?? new();
    }

    public static void CopyStockUpgradePerformance(CarValuesData target, CarScriptableData stock)
    {
        target.dragCoefficient = stock.dragCoefficient;
        target.downforceFactor = stock.downforceFactor;
        target.brakes = stock.brakes;
        target.tires = stock.tires;
        target.weight = stock.weight;
        target.clutch = stock.clutch;
        target.differential = stock.differential;
        target.driveTrain = stock.driveTrain;
        // ApplyEffectToCarData changes the engine in place, so with the model's own object the
        // upgrades of one car would alter the stock values. The model needs both systems, as null
        // is not checked here.
        target.iceSystem = stock.iceSystem.Clone();
        target.evSystem = stock.evSystem.Clone();
    }

    /// <summary>If a part has two definitions, the later one counts.</summary>
    internal void BuildCache()
    {
        byPart = [];
        foreach (var upgrade in allUpgrades)
            if (upgrade is not null) byPart[upgrade.partType] = upgrade;
    }
}
