using System.Text.Json.Serialization;

namespace Kestrava.Game.CarValues;

public enum UpgradePartType
{
    Intake, Turbo, ECU, FuelSystem, Exhaust, CoolingSystem, Brakes, Tires, WeightReduction, Downforce, Clutch, Differential, Drivetrain,
}

/// <summary>Which tiers of each part a car's owner has bought, and which one is fitted. Tier 0 is the stock part. It is saved with the car.</summary>
public sealed class UpgradesData
{
    const int HighestTier = 20; // no part has so many

    static readonly int partCount = Enum.GetValues<UpgradePartType>().Length;

    public PartUpgrades?[]? partUpgrades = NewParts(); // by part type; parts missing at its end are stock

    public sealed class PartUpgrades
    {
        public int equippedTier;
        public List<int>? purchasedTiers = [0]; // in the order of buying

        /// <summary>The id of each purchase, by tier. It is the same in copies of a save, and different if the tier was bought on two devices.</summary>
        [JsonIgnore(Condition = JsonIgnoreCondition.WhenWritingNull)] public Dictionary<int, long>? receipts;
    }

    public int GetEquippedTier(UpgradePartType partType) => Find(partType)?.equippedTier ?? 0;

    public void SetEquippedTier(UpgradePartType partType, int tier)
    {
        if (Find(partType) is { } part) part.equippedTier = tier;
    }

    public bool HasPurchasedTier(UpgradePartType partType, int tier) => Find(partType)?.purchasedTiers?.Contains(tier) == true;

    public long? FindReceipt(UpgradePartType partType, int tier) =>
        Find(partType)?.receipts is { } all && all.TryGetValue(tier, out long receipt) ? receipt : null;

    public void AddPurchasedTier(UpgradePartType partType, int tier, long? receipt = null)
    {
        if (Find(partType) is not { } part || HasPurchasedTier(partType, tier)) return;
        (part.purchasedTiers ??= [0]).Add(tier);
        if (receipt is { } number) (part.receipts ??= [])[tier] = number;
    }

    /// <summary>Adds everything that was bought on another device. True if any of it was new here.</summary>
    public bool AddPurchasesOf(UpgradesData? other)
    {
        bool isNew = false;
        for (int part = 0; part < Math.Min(other?.partUpgrades?.Length ?? 0, partCount); part++)
            foreach (int tier in other!.partUpgrades![part]?.purchasedTiers ?? [])
            {
                if (tier is < 0 or > HighestTier || HasPurchasedTier((UpgradePartType)part, tier)) continue;
                AddPurchasedTier((UpgradePartType)part, tier, other.FindReceipt((UpgradePartType)part, tier));
                isNew = true;
            }
        return isNew;
    }

    public void RemovePurchasedTiers(UpgradePartType partType, Predicate<int> match) => Find(partType)?.purchasedTiers?.RemoveAll(match);

    public bool HasUpgrade(UpgradePartType partType, int minTier) => GetEquippedTier(partType) >= minTier;

    public bool HasEquippedUpgrade() => partUpgrades is not null && partUpgrades.Any(static part => part?.equippedTier > 0);

    /// <summary>The copy has exactly one entry for each part, even if an older version or another player's game wrote more or fewer.</summary>
    public UpgradesData Clone()
    {
        var copy = new UpgradesData();
        copy.AddPurchasesOf(this);
        foreach (var part in Enum.GetValues<UpgradePartType>()) copy.SetEquippedTier(part, GetEquippedTier(part));
        return copy;
    }

    PartUpgrades? Find(UpgradePartType partType) =>
        partUpgrades is not null && (uint)partType < (uint)partUpgrades.Length ? partUpgrades[(int)partType] : null;

    static PartUpgrades[] NewParts()
    {
        var parts = new PartUpgrades[partCount];
        for (int i = 0; i < partCount; i++) parts[i] = new();
        return parts;
    }
}
