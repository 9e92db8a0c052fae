/*
 * Turns a crate's definition into a request for RewardResolver, which rolls the rewards or lists
 * their chances, and turns the answers into views with icon, text and rarity. Nothing is paid or
 * granted here: CrateService grants the reward that each view carries, and shows only the views
 * whose reward was granted.
 */
using Kestrava.Engine.Interface;

namespace Kestrava.Game.Economy.Crates;

/// <summary>Rolls a crate, and puts rewards and chances into the form that screens show.</summary>
public static class CrateRollEngine
{
    public sealed record CrateRewardView(RewardGrant reward, Icon icon, string text, string title, string amount, StoreTier rarity, CrateBucket bucket);

    public sealed record CrateDropChanceView(RewardGrant reward, Icon icon, string text, StoreTier rarity, float chancePercent);

    /// <summary>
    /// Rolls, forced rolls and displayed chances all start from this request, so a new crate
    /// setting that affects rewards has to be passed on here. The cast needs CurrencyType and
    /// CrateBucket to number the same currencies alike; a price in tokens has no bucket.
    /// </summary>
    public static RewardRequest BuildRequest(CrateDefinition crate) => new()
    {
        value = crate.value, generosity = crate.generosity, allowedBuckets = crate.allowedBuckets, focusSelectedCar = crate.focusSelectedCar,
        maxTier = crate.maxTier, minTier = crate.minTier,
        purchaseCurrencyBucket = crate.priceCurrency == CurrencyType.Token ? null : (CrateBucket)(int)crate.priceCurrency,
    };

    /// <summary>
    /// Adds to the output list without clearing it.
    /// </summary>
    public static void Roll(CrateDefinition crate, CrateUserState state, List<CrateRewardView> output)
    {
        var grants = new List<RewardGrant>();
        RewardResolver.Resolve(BuildRequest(crate), state, grants);
        output.AddRange(grants.Select(ToRewardView));
    }

    public static StoreTier? FindCertainCar(CrateDefinition crate, CrateUserState state) =>
        RewardResolver.FindCertainCar(BuildRequest(crate), crate.pityValue, state);

    /// <summary>
    /// Rolls one reward at the given value instead of the crate's own. The view is null exactly
    /// when this returns false.
    /// </summary>
    public static bool TryRollForcedValue(CrateDefinition crate, int value, CrateUserState state, out CrateRewardView? view)
    {
        view = RewardResolver.ResolveForced(BuildRequest(crate), value, state, out var grant) ? ToRewardView(grant) : null;
        return view is not null;
    }

    public static CrateRewardView ToRewardView(RewardGrant grant)
    {
        // Relies on the money kinds coming first in RewardKind, with Gem as the last of them.
        if (grant.kind <= RewardKind.Gem)
        {
            var currency = (CurrencyType)(int)grant.kind; // both begin with cash, gold and gems
            string gain = RewardTextFormatter.CurrencyGain(currency, grant.amount);
            return new(grant, ItemIcons.Of(currency), gain, currency.ToString(), gain, grant.rarity, (CrateBucket)(int)grant.kind);
        }
        if (grant.car is { } car) return new(grant, ItemIcons.Of(car.store), car.carName, car.carName, "", grant.rarity, CrateBucket.Car);
        // A grant that is neither money nor a car must have a store item.
        var item = grant.storeItem!;
        return new(grant, ItemIcons.Of(item), RewardTextFormatter.ItemLine(item, grant.amount), StoreItemTitleUtility.GetTitle(item),
            RewardTextFormatter.ItemQuantity(grant.amount), grant.rarity, grant.kind == RewardKind.Token ? CrateBucket.Token : CrateBucket.Cosmetic);
    }

    /// <summary>Most likely first. Rewards that look the same on screen are merged into one line.</summary>
    public static CrateDropChanceView[] GetDropChanceViews(CrateDefinition crate, CrateUserState state)
    {
        // Lines merge when icon and text are both equal: chances of 10 and 5 percent become one
        // line of 15, with the first one's reward and the highest rarity among them. Equal chances
        // are ordered by rarity, highest first.
        var chances = new List<RewardResolver.RewardChance>();
        RewardResolver.GetChances(BuildRequest(crate), state, chances);
        return
        [
            .. chances.Select(chance => (View: ToRewardView(chance.grant), chance.chancePercent)).GroupBy(chance => (chance.View.icon, chance.View.text))
                .Select(same => new CrateDropChanceView(same.First().View.reward, same.Key.icon, same.Key.text, same.Max(one => one.View.rarity),
                    same.Sum(one => one.chancePercent)))
                .OrderByDescending(line => line.chancePercent).ThenByDescending(line => line.rarity),
        ];
    }
}
