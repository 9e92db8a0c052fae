/*
 * Pays a reward to the player and reports what was given. TryGrant checks the multiplier, then
 * branches by reward type to money or a store item, and cars split off from the other items. A
 * branch that cannot pay returns false before it applies anything. Due answers beforehand what a
 * player would receive, using the same ownership test that TryGrantCar makes.
 */
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Progression;

// giving it to the player: all of it, or nothing
public partial record struct ProgressionReward
{
    /// <summary>What this player actually gets: a car that they already own is replaced by gems.</summary>
    public readonly ProgressionReward Due => rewardType == ProgressionRewardType.StoreItem && FindCar(storeItem) is { } car
        && CarOwnershipManager.IsCarModelOwned(car.carId) ? ForSecondCar : this;

    /// <summary>
    /// Experience is fixed at 0 through useCustomXp; without it, CurrencyReward would derive
    /// experience from the gems.
    /// </summary>
    public static ProgressionReward ForSecondCar => Currency(0, 0, EconomyRewardResolver.GemsForSecondCar, 0, useCustomXp: true);

    public readonly bool TryGrant(out ProgressionRewardClaimResult claimResult) => TryGrant(1, out claimResult);

    public readonly bool TryGrant(int multiplier, out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        // A multiplier of 1 suits both reward types, 0 or less is refused, and 2 passes only with
        // SupportsMultiplier, so a car cannot be doubled.
        if (multiplier <= 0 || multiplier != 1 && !SupportsMultiplier) return false;
        return rewardType switch
        {
            ProgressionRewardType.StoreItem => TryGrantStoreItem(multiplier, out claimResult),
            ProgressionRewardType.Currency => TryGrantCurrency(multiplier, out claimResult),
            _ => false,
        };
    }

    readonly bool TryGrantCurrency(int multiplier, out ProgressionRewardClaimResult claimResult)
    {
        // Scaled before the test and the text, so the claim shows the multiplied amounts that
        // Apply pays.
        var reward = CurrencyReward.Scaled(multiplier);
        claimResult = reward.IsEmpty ? default : new(GetIcon(), reward.ToInlineText());
        if (reward.IsEmpty) return false;
        reward.Apply();
        return true;
    }

    readonly bool TryGrantStoreItem(int multiplier, out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        if (storeItem is null) return false;
        if (storeItem.category == StoreCategory.Car) return TryGrantCar(storeItem, out claimResult);
        string? carName = null;
        // Only car-specific items need a selected car; for the others carName stays null.
        if (storeItem.scope == StoreScope.CarSpecific && !EconomyRewardResolver.TryResolveSelectedCarContext(out _, out carName))
        {
            GameLog.Warn($"[ProgressionReward] No selected car context for store item reward: {storeItem.displayName}");
            return false;
        }
        // With a multiplier of 2 and a StoreItemAmount of 5, ten items are granted and shown.
        int count = multiplier * StoreItemAmount;
        var result = EconomyRewardResolver.GrantStoreItem(storeItem, carName, count);
        if (result.granted) claimResult = ProgressionRewardClaimResult.FromGrantResult(result) with { item = storeItem, count = count };
        return result.granted;
    }

    static bool TryGrantCar(StoreItem item, out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        if (FindCar(item) is not { } car)
        {
            GameLog.Warn($"[ProgressionReward] No car data found for car reward: {item.displayName}");
            return false;
        }
        // Read before GrantCar, since a car just given could already count as owned afterwards.
        bool isPaidInGems = CarOwnershipManager.IsCarModelOwned(car.carId);
        var result = EconomyRewardResolver.GrantCar(car);
        claimResult = ProgressionRewardClaimResult.FromGrantResult(result);
        // When gems are paid instead, item stays null, which marks the result as money.
        if (result.granted && !isPaidInGems) claimResult = claimResult with { item = item, count = 1 };
        return result.granted;
    }

    /// <summary>
    /// Null entries in the list match nothing, because item is not null once the pattern has
    /// passed.
    /// </summary>
    static CarScriptableData? FindCar(StoreItem? item) =>
        item is { category: StoreCategory.Car } ? CarRegistryHolder.GetCarList().FirstOrDefault(car => car?.store == item) : null;
}
