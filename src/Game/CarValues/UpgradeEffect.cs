namespace Kestrava.Game.CarValues;

/// <summary>What an upgrade changes. From 9 on the order differs from <see cref="UpgradePartType"/>.</summary>
public enum UpgradeStat
{
    Intake, Turbo, ECU, FuelSystem, Exhaust, CoolingSystem, Brakes, Tires, WeightReduction, Clutch, Downforce, DifferentialPart, DrivetrainPart,
}

/// <summary>One effect of one upgrade tier: a factor on a value, or another part.</summary>
public sealed class UpgradeEffect
{
    public UpgradeStat affectedStat;
    public float multiplier = 1;
    public int partId; // for the differential and the drivetrain

    public UpgradeEffect() { }

    public UpgradeEffect(UpgradeStat affectedStat, float multiplier)
    {
        this.affectedStat = affectedStat;
        this.multiplier = multiplier;
    }

    public UpgradeEffect(UpgradeStat affectedStat, int partId)
    {
        this.affectedStat = affectedStat;
        this.partId = partId;
    }
}
