using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Catalogues;

/// <summary>
/// The compact table <c>content/upgrades.json</c>, which describes all upgrades: a tier has one price, and each car tier pays its share of it. The highest tier
/// of a part costs tokens of that part.
/// </summary>
sealed class UpgradeTable
{
    const string File = "upgrades.json";

    public Dictionary<StoreTier, float> priceShares = [];
    public Dictionary<StoreTier, int> tokens = [];
    public List<Part> parts = [];

    public sealed class Part
    {
        public required UpgradePartType part;
        public required UpgradeCategory category;
        public required string name, description;
        public bool anyOrder;
        public required List<Tier> tiers;
    }

    public sealed class Tier
    {
        public required string name;
        public string description = "";
        public int price, level; // level of the player
        public bool costsTokens;
        public Dictionary<UpgradeStat, float> factors = [];
        public int? fits; // number of the differential, or the driven axles
    }

    public static UpgradeDatabase Read(GameContent content)
    {
        var table = Table.Read<UpgradeTable>(File);
        var upgrades = new UpgradeDatabase();
        foreach (var partType in Enum.GetValues<UpgradePartType>())
        {
            var part = table.parts.Find(part => part.part == partType) ?? throw new TableException(File, $"{partType} is missing");
            upgrades.allUpgrades.Add(table.ToDefinition(part, content));
        }
        return upgrades;
    }

    UpgradeDefinition ToDefinition(Part part, GameContent content)
    {
        bool costsTokens = part.tiers.Exists(static tier => tier.costsTokens);
        var definition = new UpgradeDefinition
        {
            upgradeName = part.name, description = part.description, category = part.category, partType = part.part,
            isSequential = !part.anyOrder, partToken = costsTokens ? TokenOf(part, content) : null,
        };
        for (int i = 0; i < part.tiers.Count; i++) definition.tiers.Add(ToTier(part, i, content));
        return definition;
    }

    static StoreItem TokenOf(Part part, GameContent content)
    {
        var token = new StoreItem
        {
            displayName = $"{part.name.TrimEnd('s')} parts", tier = StoreTier.A, acquisition = StoreAcquisition.Crate, tokenSpriteIndex = (int)part.part,
            hideTierInfo = true, // crates show how valuable the number of tokens is
        };
        content.Sell(File, token, StoreCategory.Upgrade, $"{part.part}-token", OwnershipModel.UpgradeToken);
        return token;
    }

    UpgradeDefinition.TierInfo ToTier(Part part, int number, GameContent content)
    {
        var tier = part.tiers[number];
        var info = new UpgradeDefinition.TierInfo { name = tier.name, tierDescription = tier.description, effects = [.. EffectsOf(part, tier)] };
        if (number == 0) return info; // stock: every car has it
        info.store = new() { displayName = tier.name, tier = (StoreTier)(number + 1), requiredLevel = tier.level, tokenSpriteIndex = (int)part.part };
        content.Sell(File, info.store, StoreCategory.Upgrade, $"{part.part}-{number}", OwnershipModel.Permanent);
        info.carTierEconomy = [.. Enum.GetValues<StoreTier>().Select(carTier => PriceOf(part, tier, carTier))];
        return info;
    }

    UpgradeDefinition.CarTierEconomy PriceOf(Part part, Tier tier, StoreTier carTier)
    {
        if (!priceShares.TryGetValue(carTier, out float share) || !tokens.TryGetValue(carTier, out int count))
            throw new TableException(File, $"priceShares and tokens need car tier {carTier}");
        if (!tier.costsTokens && tier.price <= 0) throw new TableException(File, $"\"{tier.name}\" of {part.part} has no price");
        return new()
        {
            carTier = carTier,
            price = tier.costsTokens ? count : (int)MathF.Round(tier.price * share / 50) * 50,
            currency = tier.costsTokens ? CurrencyType.Token : CurrencyType.Cash,
            requiredLevel = tier.level,
        };
    }

    static IEnumerable<UpgradeEffect> EffectsOf(Part part, Tier tier)
    {
        foreach (var (stat, factor) in tier.factors) yield return new(stat, factor);
        if (tier.fits is not { } number) yield break;
        yield return part.part switch
        {
            UpgradePartType.Differential => new(UpgradeStat.DifferentialPart, number),
            UpgradePartType.Drivetrain => new(UpgradeStat.DrivetrainPart, number),
            _ => throw new TableException(File, $"{part.part} cannot have \"fits\""),
        };
    }
}
