using Kestrava.Game.CarValues;

namespace Kestrava.Game.Catalogues;

// finds out from a car's values which upgrade tiers it has
public sealed partial class UpgradeDatabase
{
    const float Air = 1.25f; // margin around the values possible today, as tables change and cars may be older

    /// <summary>
    /// Corrects the list of fitted upgrades from the car's actual values, because these also come from the server and from other players. A value that no tier
    /// produces leaves the list as it is.
    /// </summary>
    public void ReadFittedParts(UpgradesData upgrades, CarValuesData values, CarScriptableData stock)
    {
        foreach (var upgrade in allUpgrades)
        {
            if (upgrade is null || !upgrade.Suits(stock.vehicleType) || Gives(upgrade, upgrades.GetEquippedTier(upgrade.partType), values, stock)) continue;
            int fitted = Enumerable.Range(0, upgrade.tiers.Count).FirstOrDefault(tier => Gives(upgrade, tier, values, stock), -1);
            if (fitted < 0) continue;
            upgrades.SetEquippedTier(upgrade.partType, fitted);
            for (int tier = upgrade.isSequential ? 1 : Math.Max(fitted, 1); tier <= fitted; tier++) upgrades.AddPurchasedTier(upgrade.partType, tier);
        }
    }

    static bool Gives(UpgradeDefinition upgrade, int tier, CarValuesData values, CarScriptableData stock)
    {
        if (upgrade.GetTierInfo(tier) is not { } step) return false;
        var built = new CarValuesData();
        CopyStockUpgradePerformance(built, stock);
        foreach (var effect in step.effects ?? []) ApplyEffectToCarData(built, effect);
        return upgrade.tiers.SelectMany(static one => one?.effects ?? [])
            .All(effect => Math.Abs(Read(built, effect.affectedStat) - Read(values, effect.affectedStat)) < 0.001f);
    }

    /// <summary>
    /// Whether the values of a car lie between those of its stock model and those with the best of all upgrades. Otherwise another player could send made-up
    /// values and sell a car that hardly drives.
    /// </summary>
    public bool CanMake(CarValuesData values, CarScriptableData stock)
    {
        CarValuesData plain = stock.ToCarValuesData(), best = stock.ToCarValuesData();
        foreach (var upgrade in allUpgrades.OfType<UpgradeDefinition>())
            foreach (var effects in upgrade.tiers.SelectMany(static tier => tier?.effects ?? []).GroupBy(static effect => effect.affectedStat))
                ApplyEffectToCarData(best, effects.MaxBy(static effect => effect.multiplier)!);
        return values.vehicleType == stock.vehicleType && Figures(values).Zip(Figures(plain), Figures(best))
            .All(static figure => figure.First >= figure.Second / Air && figure.First <= figure.Third * Air);
    }

    /// <summary>The values to compare. Upgrades make some of them larger, and none smaller.</summary>
    static float[] Figures(CarValuesData car)
    {
        float[] chassis =
        [
            car.brakes, car.tires, car.clutch, car.downforceFactor, 1 / car.weight, car.weightTransferRatio, car.dragCoefficient, car.frontalArea,
            car.nitroCapacity, car.nitroRechargeRate, car.nitroPowerScale,
        ];
        if (car.vehicleType == VehicleType.EV)
            return car.evSystem is { } motor ? [.. chassis, motor.motorPower, motor.motorTorque, motor.maxMotorRPM, motor.motorEfficiency,
                motor.driveRatio, motor.batteryCapacity, motor.regenBrakingStrength] : chassis;
        return car.iceSystem is { gearRatios: [var first, ..] gears } engine ? [.. chassis, engine.baseTorque, engine.peakTorqueNm, engine.peakPowerHp,
            engine.idleRPM, engine.maxRPM, engine.intake, engine.turbo, engine.ecu, engine.fuelSystem, engine.exhaust, engine.coolingSystem,
            first, gears.Min(), gears.Max(), engine.finalDriveRatio, engine.fuelTankCapacity, engine.fuelConsumptionFactor] : chassis;
    }

    static float Read(CarValuesData car, UpgradeStat stat) => stat switch
    {
        UpgradeStat.Intake => car.iceSystem?.intake ?? 0,
        UpgradeStat.Turbo => car.iceSystem?.turbo ?? 0,
        UpgradeStat.ECU => car.iceSystem?.ecu ?? 0,
        UpgradeStat.FuelSystem => car.iceSystem?.fuelSystem ?? 0,
        UpgradeStat.Exhaust => car.iceSystem?.exhaust ?? 0,
        UpgradeStat.CoolingSystem => car.iceSystem?.coolingSystem ?? 0,
        UpgradeStat.Brakes => car.brakes,
        UpgradeStat.Tires => car.tires,
        UpgradeStat.WeightReduction => car.weight,
        UpgradeStat.Clutch => car.clutch,
        UpgradeStat.Downforce => car.downforceFactor,
        UpgradeStat.DifferentialPart => car.differential,
        _ => car.driveTrain,
    };

    /// <summary>
    /// Repairs the effects of an old bug: the upgrade screen mistook the part number of a car's differential or drivetrain for the number of a tier. It gave
    /// that tier away at the first visit, so nobody has paid for it, and fitted it with the next purchase. Such a car gets its original part back.
    /// </summary>
    public void TakeOutMisfittedParts(UpgradesData upgrades, CarValuesData values, CarScriptableData stock)
    {
        if (IsMisfitted(UpgradePartType.Differential, stock.differential)) values.differential = stock.differential;
        if (IsMisfitted(UpgradePartType.Drivetrain, stock.driveTrain)) values.driveTrain = stock.driveTrain;

        bool IsMisfitted(UpgradePartType part, int given)
        {
            int steps = GetUpgrade(part)?.tiers.Count ?? 0;
            upgrades.RemovePurchasedTiers(part, tier => tier > 0 && (tier == given || tier >= steps));
            int equipped = upgrades.GetEquippedTier(part);
            if (equipped == 0 || upgrades.HasPurchasedTier(part, equipped)) return false;
            upgrades.SetEquippedTier(part, 0);
            return true;
        }
    }
}
