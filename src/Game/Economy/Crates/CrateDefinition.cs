namespace Kestrava.Game.Economy.Crates;

/// <summary>A kind of reward that a crate may hold, and its weight beside the others.</summary>
public record struct BucketBias(CrateBucket bucket, int bias);

/// <summary>One crate: what it costs, how else it can be had, and how its contents are rolled. Read from <c>content/crates.json</c>.</summary>
public sealed class CrateDefinition
{
    public string id = "crate_id"; // key of saved counts, so it must never change
    public string displayName = "New Crate", subtitle = "CRATE", rewardDescription = "";
    public string descriptionWithoutCars = "", descriptionWithoutTokens = ""; // for a player who has no cars, or no tokens, left to win
    public string look = "Junkyard"; // paint of the box
    public int analyticsTier = 1; // 1 to 4

    // ---- ways to get it
    public CurrencyType priceCurrency;
    public int price;
    public bool freeClaim;
    public int cooldownMinutes = 240;
    public bool adOpenEnabled, adOnlyCooldown;
    public int adOpenLimitPerCooldown = 1; // 0 is without limit
    public bool cashBuyPriceRises; // with each purchase, until the next free crate
    public int cashBuyPriceIncrease;

    // ---- for one car
    public bool focusSelectedCar;
    public int[]? focusCarTierPrice; // by the car's tier, F to S; if empty, the price above is used

    // ---- what is in it
    public int value = 50; // 0 is junk, 100 the best there is
    public int generosity = 30; // 0 to 100: how many things
    public List<BucketBias>? allowedBuckets = [];
    public StoreTier maxTier = StoreTier.S, minTier = StoreTier.F;

    // ---- pity: after enough openings without anything good, something good is certain
    public bool pityEnabled;
    public int pityThreshold = 10, pityValue = 80;

    public CurrencyAmount GetPrice(int cashBuysInCycle)
    {
        bool rises = priceCurrency == CurrencyType.Cash && cashBuyPriceRises && cashBuysInCycle >= 0;
        return new(price + (rises ? cashBuysInCycle * cashBuyPriceIncrease : 0), priceCurrency);
    }

    public CurrencyAmount GetFocusPrice(StoreTier carTier) => focusCarTierPrice is { Length: > 0 } prices
        ? new(prices[Math.Clamp((int)carTier, 0, prices.Length - 1)], priceCurrency)
        : GetPrice(0);
}

/// <summary>All crates of the store, in their order there.</summary>
public sealed class CrateDatabase
{
    public const string File = "crates.json";

    public List<CrateDefinition> crates = [];

    public CrateDefinition? Get(string? id) => crates.Find(crate => crate.id == id);
}
