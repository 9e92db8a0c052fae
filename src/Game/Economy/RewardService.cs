/*
 * Routes each reward by its kind to the EconomyRewardResolver method that hands it over. Grant
 * pays a single reward and shows nothing; GrantAll pays a list inside one inventory batch, gathers
 * a line for each success and, if asked, raises OnRewardsToShow once the batch has ended.
 */
using Kestrava.Engine;

namespace Kestrava.Game.Economy;

/// <summary>Pays out rewards of every kind.</summary>
public static class RewardService
{
    /// <summary>
    /// Reused by each GrantAll call, which empties it first. Listeners get a copy, so a later call
    /// can't change what they hold.
    /// </summary>
    static readonly List<RewardEntry> popupEntries = new(8);

    /// <summary>Raised when the player should be shown what they have won.</summary>
    public static event Action<RewardEntry[]>? OnRewardsToShow;

    public static EconomyRewardResolver.RewardGrantResult Grant(RewardGrant reward)
    {
        // An amount left at 0 counts as one; a car ignores the amount.
        int amount = Math.Max(reward.amount, 1);
        return reward.kind switch
        {
            RewardKind.Cash => EconomyRewardResolver.GrantCurrency(CurrencyType.Cash, amount),
            RewardKind.Gold => EconomyRewardResolver.GrantCurrency(CurrencyType.Gold, amount),
            RewardKind.Gem => EconomyRewardResolver.GrantCurrency(CurrencyType.Gem, amount),
            RewardKind.Token or RewardKind.StoreItem => EconomyRewardResolver.GrantStoreItem(reward.storeItem, null, amount),
            RewardKind.Car => EconomyRewardResolver.GrantCar(reward.car),
            _ => EconomyRewardResolver.NotGranted(),
        };
    }

    /// <summary>Saves all items together. Returns those that could be granted.</summary>
    public static List<RewardGrant> GrantAll(IReadOnlyList<RewardGrant>? rewards, bool showPopup)
    {
        var granted = new List<RewardGrant>();
        if (rewards is not { Count: > 0 }) return granted;
        popupEntries.Clear();
        InventoryService.BeginBatch();
        try
        {
            foreach (var reward in rewards)
            {
                var result = Grant(reward);
                // One failed reward doesn't stop the rest; it is missing from both the result and
                // the popup.
                if (!result.granted) continue;
                granted.Add(reward);
                popupEntries.Add(new(reward.ResolveStoreItem(), reward.amount, result.icon, result.title, result.amount, reward.rarity));
            }
        }
        finally
        {
            // In a finally block, so that the batch is closed even when a grant throws.
            InventoryService.EndBatch();
        }
        if (showPopup && popupEntries.Count > 0) Show([.. popupEntries]);
        return granted;
    }

    public static void Show(RewardEntry[] rewards) => OnRewardsToShow?.Invoke(rewards);

    static RewardService() => Statics.ResetWith(ResetStatics);

    /// <summary>
    /// Drops the listeners, which would otherwise stay referenced by the static event.
    /// </summary>
    static void ResetStatics() => OnRewardsToShow = null;
}
