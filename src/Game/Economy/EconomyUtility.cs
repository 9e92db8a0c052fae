/*
 * Converts prices to cash so that things sold in different currencies can be compared. An item's
 * value comes from the first source that applies: its override, its converted price, then a
 * fallback for its tier.
 */
namespace Kestrava.Game.Economy;

/// <summary>What things are worth, in cash.</summary>
public static class EconomyUtility
{
    public static int GetCurrencyValueRatio(CurrencyType type) => type switch
    {
        CurrencyType.Gold => 40,
        CurrencyType.Gem => 250,
        _ => 1,
    };

    /// <summary>
    /// The product is computed as a long and capped: 10 gems give 2,500, while 10,000,000 gems
    /// would give 2,500,000,000 and return int.MaxValue.
    /// </summary>
    public static int GetValue(CurrencyType type, int amount) =>
        amount < 1 ? 0 : (int)Math.Min((long)amount * GetCurrencyValueRatio(type), int.MaxValue);

    public static int GetValue(CurrencyAmount amount) => GetValue(amount.type, amount.amount);

    /// <summary>For items without a price.</summary>
    public static int GetTierFallbackValue(StoreTier tier) => tier switch
    {
        StoreTier.E => 3000,
        StoreTier.D => 5000,
        StoreTier.C => 7000,
        StoreTier.B => 9000,
        StoreTier.A => 12000,
        StoreTier.S => 15000,
        _ => 1000,
    };

    public static int GetCalculatedItemValue(int price, CurrencyType currency, StoreTier tier) =>
        price > 0 ? GetValue(currency, price) : GetTierFallbackValue(tier);

    public static int GetCalculatedItemValue(StoreItem item) => GetCalculatedItemValue(item.price, item.currency, item.tier);

    /// <summary>
    /// An override of 0 is a real value; only a negative one falls through to the price.
    /// </summary>
    public static int GetItemValue(int itemValueOverride, int price, CurrencyType currency, StoreTier tier) =>
        itemValueOverride >= 0 ? itemValueOverride : GetCalculatedItemValue(price, currency, tier);

    public static int GetItemValue(StoreItem item) => GetItemValue(item.itemValue, item.price, item.currency, item.tier);
}
