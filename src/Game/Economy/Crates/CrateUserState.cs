using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy.Crates;

/// <summary>What a crate needs to know about the player, so that it never gives anything they already have or cannot use.</summary>
public sealed class CrateUserState
{
    public int level = 1;
    public readonly List<StoreTier> ownedCarTiers = [];
    public readonly HashSet<string> ownedModelIds = new(StringComparer.Ordinal);
    public string focusCarModelId = "";
    public StoreTier focusCarTier;

    readonly List<(string Key, CarScriptableData Model)> cars = [];
    bool hasLookedAtCars;
    readonly HashSet<UpgradePartType> partsWithHeadroom = [], focusPartsWithHeadroom = [];
    readonly Dictionary<StoreItem, int> worn = []; // on how many cars

    bool? hasFocusedCarHeadroom;

    /// <summary>Reads only the save of the focused car, because the store asks for this very often.</summary>
    public bool HasFocusedCarHeadroom => hasFocusedCarHeadroom ??= cars.Exists(car => car.Model.carId == focusCarModelId
        && FindHeadroom(CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(car.Key)), car.Model).Any());

    public bool HasPartHeadroom(UpgradePartType part, bool focused)
    {
        LookAtCars();
        return (focused ? focusPartsWithHeadroom : partsWithHeadroom).Contains(part);
    }

    /// <summary>False when every car that it fits wears one already.</summary>
    public bool CanWearAnother(StoreItem item)
    {
        LookAtCars();
        return worn.GetValueOrDefault(item) < cars.Count(car => CarSpecificCosmeticIndex.Fits(item, car.Model));
    }

    public StoreTier GetRepresentativeCarTier() =>
        focusCarModelId.Length > 0 ? focusCarTier : ownedCarTiers.Count > 0 ? ownedCarTiers.Max() : StoreTier.F;

    public static CrateUserState Read(string? focusCarModelId)
    {
        var state = new CrateUserState { focusCarModelId = focusCarModelId ?? "" };
        if (UserDetails.Instance is not { } details) return state;
        state.level = ProgressionManager.GetLevelForXp(details.Progress.Xp);
        if (state.focusCarModelId.Length == 0 && CarJsonHandler.TryParseOwnedCarKey(details.SelectedOwnedCarKey, out string selected, out _))
            state.focusCarModelId = selected;
        foreach (string key in details.OwnedCarKeys)
            if (CarJsonHandler.TryParseOwnedCarKey(key, out string modelId, out _) && CarRegistryHolder.TryGetCarById(modelId, out var car))
                state.Add(key, car);
        return state;
    }

    void Add(string key, CarScriptableData car)
    {
        var tier = car.store?.tier ?? StoreTier.F;
        cars.Add((key, car));
        ownedModelIds.Add(car.carId);
        ownedCarTiers.Add(tier);
        if (car.carId == focusCarModelId) focusCarTier = tier;
    }

    /// <summary>Called only when parts are asked for, because it reads the saves of all cars.</summary>
    void LookAtCars()
    {
        if (hasLookedAtCars) return;
        hasLookedAtCars = true;
        foreach (var (key, car) in cars)
        {
            var document = CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(key));
            foreach (var upgrade in FindHeadroom(document?.upgrades, car))
            {
                partsWithHeadroom.Add(upgrade.partType);
                if (car.carId == focusCarModelId) focusPartsWithHeadroom.Add(upgrade.partType);
            }
            if (document?.carValues.visual is { } visual) InstalledCosmeticParts.VisitWithPaints(visual, car, Wear);
        }
    }

    void Wear(StoreItem? item)
    {
        if (item is not null) worn[item] = worn.GetValueOrDefault(item) + 1;
    }

    static IEnumerable<UpgradeDefinition> FindHeadroom(UpgradesData? fitted, CarScriptableData car) =>
        (References.UpgradeDatabase?.allUpgrades ?? []).OfType<UpgradeDefinition>()
            .Where(upgrade => upgrade.partToken is not null && HasUpgradeHeadroom(upgrade, fitted ?? new(), car));

    static bool CostsTokens(UpgradeDefinition.TierInfo step, CarScriptableData car) =>
        step.TryGetEconomy(car.store?.tier ?? StoreTier.F, out var cost) && cost.currency == CurrencyType.Token;

    /// <summary>Whether there is a tier left to buy for this car. Where tiers can be bought in any order, only those that cost tokens count.</summary>
    public static bool HasUpgradeHeadroom(UpgradeDefinition? upgrade, UpgradesData fitted, CarScriptableData car)
    {
        var steps = Enumerable.Range(1, Math.Max(upgrade?.tiers.Count - 1 ?? 0, 0)).Where(tier => upgrade!.HasStepFor(car, tier));
        return upgrade?.isSequential == true
            ? steps.Any() && !fitted.HasPurchasedTier(upgrade.partType, steps.Last())
            : steps.Any(tier => !fitted.HasPurchasedTier(upgrade!.partType, tier) && CostsTokens(upgrade.tiers[tier]!, car));
    }
}
