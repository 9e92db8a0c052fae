/*
 * Builds the list of rewards that the player could get from each bucket, from which the rolls and
 * the shown chances both pick. CandidatesOf builds a list on first use and keeps it in a static
 * array until ForgetCandidates, which has to run whenever the request, the player's state or the
 * exclusions change. BeginOpening empties the exclusions, Exclude adds to them after a reward, and
 * Items and Cars leave out what they hold.
 */
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Economy.Crates;

// everything that this player could be given now, by kind
public static partial class RewardResolver
{
    /// <summary>
    /// Indexed by the bucket's number, so the values of CrateBucket must run from 0 without gaps.
    /// Null means not built yet; an empty list means that there is nothing to give.
    /// </summary>
    static readonly List<RewardGrant>?[] candidates = new List<RewardGrant>?[Enum.GetValues<CrateBucket>().Length];
    static readonly HashSet<StoreItem> grantedItems = [];
    static readonly HashSet<string> grantedCars = new(StringComparer.Ordinal);

    static void BeginOpening()
    {
        grantedItems.Clear();
        grantedCars.Clear();
    }

    /// <summary>Only money and tokens can come more than once in one opening.</summary>
    static void Exclude(RewardGrant grant)
    {
        // Tokens carry a storeItem too, but their kind is Token, so they stay available.
        if (grant.kind == RewardKind.StoreItem) grantedItems.Add(grant.storeItem!);
        if (grant.kind == RewardKind.Car) grantedCars.Add(grant.car!.carId);
    }

    /// <summary>
    /// Without this, a body kit just given would still be in the kept list and could be drawn
    /// again.
    /// </summary>
    static void ForgetCandidates() => Array.Clear(candidates);

    /// <summary>
    /// The bucket is the only key: a list built for one request or player would be returned for
    /// another. Buckets not named here are filled with cosmetics.
    /// </summary>
    static List<RewardGrant> CandidatesOf(CrateBucket bucket, RewardRequest request, CrateUserState state) => candidates[(int)bucket] ??= bucket switch
    {
        CrateBucket.Cash => Money(RewardKind.Cash),
        CrateBucket.Gold => Money(RewardKind.Gold),
        CrateBucket.Gem => Money(RewardKind.Gem),
        CrateBucket.Token => Tokens(request, state),
        CrateBucket.Car => Cars(state),
        CrateBucket.BodyKit => BodyKits(request, state),
        _ => Cosmetics(request, state),
    };

    /// <summary>
    /// Each tier with an amount becomes a candidate of that rarity, so the roll for rarity also
    /// settles the amount.
    /// </summary>
    static List<RewardGrant> Money(RewardKind kind) =>
        [.. AmountsOf(kind).Select(step => new RewardGrant { kind = kind, amount = step.Amount, rarity = step.Tier })];

    static IEnumerable<(StoreTier Tier, int Amount)> AmountsOf(RewardKind kind)
    {
        // Tiers without a positive amount are skipped, so if only F and C have one, no other
        // rarity can come up. Without a config there are none.
        for (var tier = StoreTier.F; tier <= StoreTier.S; tier++)
            if (References.RewardConfig?.CurrencyAmount(kind, tier) is > 0 and var amount) yield return (tier, amount);
    }

    /// <summary>Tokens for parts that can still be upgraded.</summary>
    static List<RewardGrant> Tokens(RewardRequest request, CrateUserState state)
    {
        // A focus crate without a car looks at parts of all owned cars, whereas BodyKits then
        // gives nothing.
        bool isFocused = request.focusSelectedCar && state.focusCarModelId.Length > 0;
        var tokens = new List<RewardGrant>();
        // Two upgradable parts and three tiers with an amount make six candidates.
        foreach (var upgrade in References.UpgradeDatabase?.allUpgrades ?? [])
            if (upgrade?.partToken is { } token && state.HasPartHeadroom(upgrade.partType, isFocused))
                foreach (var (tier, amount) in AmountsOf(RewardKind.Token))
                    tokens.Add(new() { kind = RewardKind.Token, amount = amount, storeItem = token, rarity = tier });
        return tokens;
    }

    /// <summary>
    /// Body kits only need to be outside events, while other items must be marked for crates. A
    /// focus crate gives global items here; kits for its car come from BodyKits.
    /// </summary>
    static List<RewardGrant> Cosmetics(RewardRequest request, CrateUserState state) => Items(state, item =>
        item.category is not (StoreCategory.Upgrade or StoreCategory.Car)
        && (item.category == StoreCategory.BodyKit ? item.acquisition != StoreAcquisition.Event : item.acquisition == StoreAcquisition.Crate)
        && (request.focusSelectedCar ? item.scope == StoreScope.Global : CarSpecificCosmeticIndex.IsForOwnedModel(item, state.ownedModelIds)));

    static List<RewardGrant> BodyKits(RewardRequest request, CrateUserState state) =>
        !request.focusSelectedCar || state.focusCarModelId.Length == 0 ? [] : Items(state, item =>
            item is { category: StoreCategory.BodyKit, scope: StoreScope.CarSpecific } && item.acquisition != StoreAcquisition.Event
            && CarSpecificCosmeticIndex.IsForModel(item, state.focusCarModelId));

    /// <summary>
    /// IsWanted comes last because it may read the saves of all cars, which the cheaper checks can
    /// spare.
    /// </summary>
    static List<RewardGrant> Items(CrateUserState state, Predicate<StoreItem> fits) =>
        (References.StoreItemDatabase?.Items ?? []).OfType<StoreItem>()
            .Where(item => item.ownership != OwnershipModel.StockDefault && state.level >= item.requiredLevel
                && !grantedItems.Contains(item) && fits(item) && IsWanted(item, state))
            .ToList().ConvertAll(static item => new RewardGrant { kind = RewardKind.StoreItem, amount = 1, storeItem = item, rarity = item.tier });

    /// <summary>Items that can be kept are only given while the player has a use for another one.</summary>
    static bool IsWanted(StoreItem item, CrateUserState state) => item is { scope: StoreScope.Global, requiresPreOwnership: true }
        ? !InventoryService.IsPreOwned(item)
        : item.ownership is not (OwnershipModel.ReusablePart or OwnershipModel.Permanent)
            || InventoryService.GetCount(item) == 0 && state.CanWearAnother(item);

    /// <summary>Models that the player has none of, and that can be driven.</summary>
    static List<RewardGrant> Cars(CrateUserState state) =>
        CarRegistryHolder.GetCarList().OfType<CarScriptableData>()
            .Where(car => car is { store: not null, carId.Length: > 0 } && !grantedCars.Contains(car.carId) && state.level >= car.store.requiredLevel
                && !state.ownedModelIds.Contains(car.carId) && CarDriveReady.IsReady(car.ToCarValuesData()))
            .ToList().ConvertAll(static car => new RewardGrant { kind = RewardKind.Car, amount = 1, car = car, rarity = car.store!.tier });
}
