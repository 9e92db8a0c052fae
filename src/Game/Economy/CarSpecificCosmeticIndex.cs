/*
 * Tells whether a store item fits a given car, using a map from item id to car id that is filled
 * on first use and then kept. Rebuild fills it from the store items, then from each car's body
 * kits, and the model checks read it through TryGetOwningCar. A reset empties it, so the next
 * lookup fills it again.
 */
using System.Diagnostics.CodeAnalysis;
using Kestrava.Engine;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Economy;

/// <summary>Which car a body kit, or another part that fits one car only, is made for.</summary>
public static class CarSpecificCosmeticIndex
{
    static readonly Dictionary<string, string> ItemIdToCarId = new(StringComparer.Ordinal);
    static bool built;

    public static bool TryGetOwningCar(StoreItem? item, [NotNullWhen(true)] out string? carId)
    {
        carId = null;
        if (item is not { id.Length: > 0 }) return false;
        EnsureBuilt();
        return ItemIdToCarId.TryGetValue(item.id, out carId);
    }

    /// <summary>
    /// An item that is not car-specific passes even when carId is null. A car-specific one passes
    /// only if the index names this very car, so without an entry it passes for none.
    /// </summary>
    public static bool IsForModel(StoreItem? item, string? carId) =>
        item is not null && (item.scope != StoreScope.CarSpecific
            || !string.IsNullOrEmpty(carId) && TryGetOwningCar(item, out string? owner) && owner == carId);

    /// <summary>Electric cars have no exhaust, and some upgrade tiers are not available for every car.</summary>
    public static bool Fits(StoreItem item, CarScriptableData car) => IsForModel(item, car.carId) && item.category switch
    {
        StoreCategory.CarPart => car.vehicleType != VehicleType.EV || References.CarPartsDatabase?.exhausts.Exists(part => part?.store == item) != true,
        StoreCategory.Upgrade => References.UpgradeDatabase?.allUpgrades.Exists(
            upgrade => upgrade?.HasStepFor(car, upgrade.tiers.FindIndex(step => step?.store == item)) == true) == true,
        _ => true,
    };

    /// <summary>
    /// Without a set of owned models, only items that are not car-specific pass.
    /// </summary>
    public static bool IsForOwnedModel(StoreItem? item, IReadOnlySet<string>? ownedModelIds) =>
        item is not null && (item.scope != StoreScope.CarSpecific
            || ownedModelIds is not null && TryGetOwningCar(item, out string? owner) && ownedModelIds.Contains(owner));

    public static void EnsureBuilt()
    {
        if (!built) Rebuild();
    }

    public static void Rebuild()
    {
        ItemIdToCarId.Clear();
        // Lookups no longer fill the index after this, even if a catalogue was null and added
        // nothing.
        built = true;
        foreach (var item in References.StoreItemDatabase?.Items ?? [])
            if (item is { onlyForCar.Length: > 0 }) ItemIdToCarId[item.id] = item.onlyForCar;
        // These entries come second, so a body kit's car replaces an onlyForCar entry with the
        // same id.
        foreach (var car in CarRegistryHolder.GetCarList())
        {
            if (car is not { carId.Length: > 0, bodyKitDatabase: { } kits }) continue;
            for (var type = BodyKitType.FrontBumper; type <= BodyKitType.Fender; type++)
                foreach (var kit in kits.GetBodyKitsByType(type))
                    if (kit?.store is { id.Length: > 0 } store) ItemIdToCarId[store.id] = car.carId;
        }
    }

    static CarSpecificCosmeticIndex() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        ItemIdToCarId.Clear();
        built = false;
    }
}
