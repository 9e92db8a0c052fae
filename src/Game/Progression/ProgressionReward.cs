/*
 * Describes one payment as a value that can be stored in calendars and copied freely. The
 * lower-case fields hold the settings, and the factories fill them for raw amounts, ladder amounts
 * or a store item. The capitalised properties turn those settings into payable amounts, and both
 * the granting code and the panel texts read these. Ladder amounts are looked up in
 * References.RewardConfig on every read, so they follow whatever configuration is present at that
 * moment.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Progression;

/// <summary>
/// Currency must stay first: a default ProgressionReward is then money with zero amounts, which is
/// what WatchRewardDatabase.GetReward returns for an index out of range.
/// </summary>
public enum ProgressionRewardType { Currency, StoreItem }

/// <summary>What tasks, days and achievements pay: money and experience, or an item of the store.</summary>
public partial record struct ProgressionReward
{
    public ProgressionRewardType rewardType;
    public int cash, gold, gem;
    public int xp; // only with "useCustomXp"; else it follows from the money
    public bool useCustomXp;
    public bool useLadderAmount; // the amounts are those of the economy's ladders, at "rung"
    /// <summary>
    /// Also read by ladderToken, which works without useLadderAmount.
    /// </summary>
    public int rung;
    /// <summary>
    /// Choose which currencies the ladder pays; an unmarked one pays 0, even if its raw amount is
    /// set.
    /// </summary>
    public bool ladderCash, ladderGold, ladderGem;
    public StoreItem? storeItem;
    public int storeItemAmount;
    public bool ladderToken; // as many items as the ladder of tokens says

    /// <summary>
    /// Negative amounts become 0. The xp given here counts only if useCustomXp is true.
    /// </summary>
    public static ProgressionReward Currency(int cash, int gold, int gem, int xp, bool useCustomXp) => new()
    {
        cash = Math.Max(cash, 0), gold = Math.Max(gold, 0), gem = Math.Max(gem, 0), xp = Math.Max(xp, 0), useCustomXp = useCustomXp,
    };

    public static ProgressionReward LadderCurrency(int rung, bool cash, bool gold, bool gem) => new()
    {
        useLadderAmount = true, rung = rung, ladderCash = cash, ladderGold = gold, ladderGem = gem,
    };

    /// <summary>
    /// Leaves storeItemAmount at 0, which StoreItemAmount turns into one item.
    /// </summary>
    public static ProgressionReward StoreItem(StoreItem? item) => new() { rewardType = ProgressionRewardType.StoreItem, storeItem = item };

    // ---- how much

    public readonly int Cash => ResolveAmount(RewardKind.Cash, ladderCash, cash);
    public readonly int Gold => ResolveAmount(RewardKind.Gold, ladderGold, gold);
    public readonly int Gem => ResolveAmount(RewardKind.Gem, ladderGem, gem);

    /// <summary>
    /// At least 1 in each case: a raw amount of 0 gives 1, and so does a token ladder without a
    /// configuration.
    /// </summary>
    public readonly int StoreItemAmount =>
        Math.Max(ladderToken ? References.RewardConfig?.LadderAmount(RewardKind.Token, rung) ?? 1 : storeItemAmount, 1);

    public readonly Reward CurrencyReward => useCustomXp ? new(Cash, Gold, Gem, xp) : Reward.WithDerivedXp(Cash, Gold, Gem);

    readonly int ResolveAmount(RewardKind kind, bool ladderEnabled, int rawAmount)
    {
        // The fields are public and can be set without the factory, so negative amounts are caught
        // here too.
        if (!useLadderAmount) return Math.Max(rawAmount, 0);
        // With only ladderCash set and rung 3, Cash is the ladder's cash amount at 3, while Gold
        // and Gem are 0. Without a configuration, all three are 0.
        return ladderEnabled ? References.RewardConfig?.LadderAmount(kind, rung) ?? 0 : 0;
    }

    /// <summary>
    /// A ladder reward is judged by its flags, without looking up amounts; TryGrantCurrency tests
    /// the resolved amounts itself.
    /// </summary>
    public readonly bool IsEmpty => rewardType switch
    {
        ProgressionRewardType.StoreItem => storeItem is null,
        ProgressionRewardType.Currency => useLadderAmount ? !(ladderCash || ladderGold || ladderGem) : CurrencyReward.IsEmpty,
        _ => true,
    };

    /// <summary>Whether the reward can be multiplied.</summary>
    public readonly bool SupportsMultiplier => rewardType switch
    {
        ProgressionRewardType.Currency => true,
        ProgressionRewardType.StoreItem => storeItem is { category: not StoreCategory.Car, requiresPreOwnership: false },
        _ => false,
    };

    // ---- what panels show

    public readonly Icon? GetIcon() => rewardType switch
    {
        ProgressionRewardType.StoreItem => storeItem is null ? null : ItemIcons.Of(storeItem),
        ProgressionRewardType.Currency when Gem > 0 => ItemIcons.Of(CurrencyType.Gem),
        ProgressionRewardType.Currency when Gold > 0 => ItemIcons.Of(CurrencyType.Gold),
        ProgressionRewardType.Currency when Cash > 0 => ItemIcons.Of(CurrencyType.Cash),
        _ => null,
    };

    /// <summary>
    /// A single item gives an empty text, so that panels show no "x1".
    /// </summary>
    public readonly string GetAmountText() => rewardType switch
    {
        ProgressionRewardType.StoreItem => StoreItemAmount > 1 ? $"x{StoreItemAmount}" : "",
        ProgressionRewardType.Currency => CurrencyReward.ToInlineText(),
        _ => "",
    };

    /// <summary>
    /// Names a store item without its count; a panel that needs the count takes it from
    /// GetAmountText.
    /// </summary>
    public readonly string GetUnlockText() => rewardType == ProgressionRewardType.StoreItem ? storeItem?.displayName ?? "" : GetAmountText();
    public readonly string ToInlineText() => GetUnlockText();
}

/// <summary>What has been given, for the screen that shows it.</summary>
/// <param name="item">null for money</param>
public readonly record struct ProgressionRewardClaimResult(Icon? icon, string? text, StoreItem? item = null, int count = 0)
{
    /// <summary>
    /// Leaves item null and count 0; the granting methods add them for real items.
    /// </summary>
    public static ProgressionRewardClaimResult FromGrantResult(EconomyRewardResolver.RewardGrantResult result) => new(result.icon, result.text);
}
