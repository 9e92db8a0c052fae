using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A car's parts, and the time when its looks were chosen, as last agreed between the server and this device.</summary>
public sealed record AgreedLooks(long Chosen, Dictionary<string, int> Parts)
{
    public UpgradesData? Upgrades { get; init; } // null until both have agreed on them too
    public bool HasDecals { get; init; } // false in older saves, whose parts do not include the decals
}

/// <summary>
/// Merges changes that a player made to the same car on two devices. The latest looks win: parts and decals of the other looks return to the backpack, and the
/// parts they had replaced leave it. An upgrade that was bought on both devices, or for a car that the other device has sold, is refunded.
/// </summary>
static class CarLooksBook
{
    /// <summary>Called before the server's version of the car is merged into its save.</summary>
    public static void Hear(string ownedCarKey, CarValuesData there)
    {
        if (Ledger.AgreedLooks is not { } book || book.GetValueOrDefault(ownedCarKey) is var agreed && IsAgreed(agreed, there)) return;
        if (agreed is not null && CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(ownedCarKey)) is { carValues: var here, upgrades: var bought })
        {
            if (here.looksChosen != agreed.Chosen && !IsOneLine(here, there))
                TakeOff(ownedCarKey, agreed, here.looksChosen > there.looksChosen ? there : here);
            if (here.buildChosen != there.buildChosen) // equal times mean copies of the same saves, whose upgrades were paid for once
                PayBack(ownedCarKey, agreed, bought, there.upgrades ?? new());
            _ = Ledger.Settle(); // reports the returned parts and refunds to the server
        }
        book[ownedCarKey] = new(there.looksChosen, CountParts(ownedCarKey, there)) { Upgrades = there.upgrades?.Clone() ?? new(), HasDecals = true };
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
    }

    /// <summary>True when one of the looks developed from the other, as with copied saves: then no part was taken from two backpacks.</summary>
    static bool IsOneLine(CarValuesData here, CarValuesData there) => here.looksChosen == there.looksChosen
        || here.earlierLooks?.Contains(there.looksChosen) == true || there.earlierLooks?.Contains(here.looksChosen) == true;

    /// <summary>The player has sold the car on another device, with the parts it had there.</summary>
    /// <param name="here">the car as it is on this device</param>
    public static void HearSale(string ownedCarKey, CarSaveFileData here)
    {
        if (Ledger.AgreedLooks is not { } book || !book.Remove(ownedCarKey, out var agreed)) return;
        TakeOff(ownedCarKey, agreed, here.carValues);
        PayBack(ownedCarKey, agreed, here.upgrades, here.upgrades);
    }

    /// <summary>
    /// Called when the server takes back a car that the player had already received on another device. Returns the parts and refunds the upgrades that were
    /// added here.
    /// </summary>
    public static void Strip(string ownedCarKey)
    {
        if (CarJsonHandler.FindModel(ownedCarKey) is not { } model || CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(ownedCarKey)) is not { } car) return;
        var asItCame = new AgreedLooks(0, CountParts(ownedCarKey, model.ToCarValuesData())) { Upgrades = new(), HasDecals = true };
        TakeOff(ownedCarKey, asItCame, car.carValues);
        PayBack(ownedCarKey, asItCame, car.upgrades, car.upgrades);
    }

    /// <summary>Drops the agreement while a car is being sent: until the server answers, it is unknown which looks it has. Returns the old agreement.</summary>
    public static AgreedLooks? Forget(string ownedCarKey, CarValuesData sent)
    {
        if (Ledger.AgreedLooks is not { } book || !book.TryGetValue(ownedCarKey, out var agreed) || IsAgreed(agreed, sent)) return null;
        book.Remove(ownedCarKey);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        return agreed;
    }

    /// <summary>Restores the agreement after the server has rejected what was sent.</summary>
    public static void Remember(string ownedCarKey, AgreedLooks? agreed)
    {
        if (agreed is not null) Ledger.AgreedLooks?.TryAdd(ownedCarKey, agreed);
    }

    static bool IsAgreed(AgreedLooks? agreed, CarValuesData car) =>
        agreed is { Upgrades: { } known, HasDecals: true } && agreed.Chosen == car.looksChosen && !known.Clone().AddPurchasesOf(car.upgrades);

    static void TakeOff(string ownedCarKey, AgreedLooks agreed, CarValuesData outdone)
    {
        if (outdone.looksChosen == CarValuesData.NeverChosen) return; // rebuilt after its file was lost, so its parts came from no backpack
        var parts = Backpack.Compare(CountParts(ownedCarKey, outdone), agreed.Parts);
        Backpack.Follow(parts.Where(part => agreed.HasDecals && part.Value > 0 || !IsDecal(References.StoreItemDatabase?.GetById(part.Key)))
            .ToDictionary());
    }

    /// <summary>Decals are used up when they are applied: one that was removed from a car never returned to the backpack.</summary>
    static bool IsDecal(StoreItem? item) => item is { category: StoreCategory.Vinyl, ownership: OwnershipModel.Consumable };

    /// <param name="had">upgrades of the car on the other device; the same object as <paramref name="here"/> refunds all that are new here</param>
    static void PayBack(string ownedCarKey, AgreedLooks agreed, UpgradesData here, UpgradesData had)
    {
        if (agreed.Upgrades is not { } known || CarJsonHandler.FindModel(ownedCarKey)?.store is not { } car) return;
        foreach (var upgrade in References.UpgradeDatabase?.allUpgrades ?? [])
            for (int tier = 1; tier < upgrade?.tiers.Count; tier++)
            {
                var part = upgrade.partType;
                if (known.HasPurchasedTier(part, tier) || !here.HasPurchasedTier(part, tier) || !had.HasPurchasedTier(part, tier)
                    || here != had && here.FindReceipt(part, tier) is { } receipt && receipt == had.FindReceipt(part, tier) // same receipt: paid for once
                    || upgrade.tiers[tier] is not { store: not null } step || !step.TryGetEconomy(car.tier, out var paid)) continue;
                if (paid.currency == CurrencyType.Token) InventoryService.Add(upgrade.partToken, paid.price);
                else CurrencyManager.RefundCurrency(paid.currency, paid.price);
            }
    }

    static Dictionary<string, int> CountParts(string ownedCarKey, CarValuesData car)
    {
        var parts = new Dictionary<string, int>(StringComparer.Ordinal);
        if (car.visual is not { } looks) return parts;
        InstalledCosmeticParts.VisitWithPaints(looks, CarJsonHandler.FindModel(ownedCarKey), Count);
        foreach (var decal in (VinylDecalData?[])[.. looks.vinyls ?? [], .. looks.windowVinyls ?? [], .. looks.licensePlateVinyls ?? []])
            if (decal is not null) Count(References.StoreItemDatabase?.GetById($"{StoreCategory.Vinyl}/{decal.netId}"));
        return parts;

        void Count(StoreItem? item)
        {
            if (item is { id.Length: > 0, ownership: OwnershipModel.ReusablePart } || IsDecal(item))
                parts[item!.id] = parts.GetValueOrDefault(item.id) + 1;
        }
    }
}
