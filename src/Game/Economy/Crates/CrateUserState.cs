using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy.Crates;

/// <summary>The player as a crate sees him: no crate gives what he has or cannot use.</summary>
public sealed class CrateUserState
{
    public int level = 1;
    public readonly List<StoreTier> ownedCarTiers = [];
    public readonly HashSet<string> ownedModelIds = new(StringComparer.Ordinal);
    public readonly HashSet<UpgradePartType> partsWithHeadroom = [], focusPartsWithHeadroom = [];
    public string focusCarModelId = "";
    public StoreTier focusCarTier;

    public bool HasFocusedCarHeadroom => focusPartsWithHeadroom.Count > 0;
    public bool HasPartHeadroom(UpgradePartType part, bool focused) => (focused ? focusPartsWithHeadroom : partsWithHeadroom).Contains(part);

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
        ownedModelIds.Add(car.carId);
        ownedCarTiers.Add(tier);
        bool isFocus = car.carId == focusCarModelId;
        if (isFocus) focusCarTier = tier;
        if (References.UpgradeDatabase?.allUpgrades is not { } upgrades) return;
        var fitted = CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(key)) ?? new();
        foreach (var upgrade in upgrades)
        {
            if (upgrade?.partToken is null || !HasUpgradeHeadroom(upgrade, fitted, car)) continue;
            partsWithHeadroom.Add(upgrade.partType);
            if (isFocus) focusPartsWithHeadroom.Add(upgrade.partType);
        }
    }

    /// <summary>Whether there is a step left to buy for this car.</summary>
    public static bool HasUpgradeHeadroom(UpgradeDefinition? upgrade, UpgradesData fitted, CarScriptableData car)
    {
        var steps = Enumerable.Range(1, Math.Max(upgrade?.tiers.Count - 1 ?? 0, 0)).Where(tier => upgrade!.HasStepFor(car, tier));
        return upgrade?.isSequential == true
            ? steps.Any() && !fitted.HasPurchasedTier(upgrade.partType, steps.Last())
            : steps.Any(tier => !fitted.HasPurchasedTier(upgrade!.partType, tier));
    }
}
