using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>The parts of a car, with the choice that they belong to, as the server and this device last agreed on them.</summary>
public sealed record AgreedLooks(long Chosen, Dictionary<string, int> Parts)
{
    public UpgradesData? Upgrades { get; init; } // null until both have agreed on them too
    public bool HasDecals { get; init; } // the same of the decals among the parts
}

/// <summary>
/// A player may change one car on two devices that do not hear of each other. The car then wears his last choice; the parts and decals of the other one
/// go into the backpack again, and the parts that came off for them leave it. An upgrade that he bought on both, or for a car that the other one has sold, is
/// paid back.
/// </summary>
static class CarLooksBook
{
    /// <summary>Before the car's save follows what the server has.</summary>
    public static void Hear(string ownedCarKey, CarValuesData there)
    {
        if (Ledger.AgreedLooks is not { } book || book.GetValueOrDefault(ownedCarKey) is var agreed && IsAgreed(agreed, there)) return;
        if (agreed is not null && CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(ownedCarKey)) is { carValues: var here, upgrades: var bought })
        {
            if (here.looksChosen != agreed.Chosen && !IsOneLine(here, there))
                TakeOff(ownedCarKey, agreed, here.looksChosen > there.looksChosen ? there : here);
            if (here.buildChosen != there.buildChosen) // else they are copies of the same saves, and it was paid once
                PayBack(ownedCarKey, agreed, bought, there.upgrades ?? new());
            _ = Ledger.Settle(); // what came back is his there too
        }
        book[ownedCarKey] = new(there.looksChosen, CountParts(ownedCarKey, there)) { Upgrades = there.upgrades?.Clone() ?? new(), HasDecals = true };
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
    }

    /// <summary>They are copies of the same saves, on one of which the player has perhaps gone on: no part came from two backpacks.</summary>
    static bool IsOneLine(CarValuesData here, CarValuesData there) => here.looksChosen == there.looksChosen
        || here.earlierLooks?.Contains(there.looksChosen) == true || there.earlierLooks?.Contains(here.looksChosen) == true;

    /// <summary>The player has sold the car on another device, as it was there.</summary>
    /// <param name="here">what this one made of it</param>
    public static void HearSale(string ownedCarKey, CarSaveFileData here)
    {
        if (Ledger.AgreedLooks is not { } book || !book.Remove(ownedCarKey, out var agreed)) return;
        TakeOff(ownedCarKey, agreed, here.carValues);
        PayBack(ownedCarKey, agreed, here.upgrades, here.upgrades);
    }

    /// <summary>The player was given the car on two devices, and this one goes back as it came: what he bought for it stays his.</summary>
    public static void Strip(string ownedCarKey)
    {
        if (CarJsonHandler.FindModel(ownedCarKey) is not { } model || CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(ownedCarKey)) is not { } car) return;
        var asItCame = new AgreedLooks(0, CountParts(ownedCarKey, model.ToCarValuesData())) { Upgrades = new(), HasDecals = true };
        TakeOff(ownedCarKey, asItCame, car.carValues);
        PayBack(ownedCarKey, asItCame, car.upgrades, car.upgrades);
    }

    /// <summary>Until the server has answered, nobody knows which looks it has. Returns what was known of them.</summary>
    public static AgreedLooks? Forget(string ownedCarKey, CarValuesData sent)
    {
        if (Ledger.AgreedLooks is not { } book || !book.TryGetValue(ownedCarKey, out var agreed) || IsAgreed(agreed, sent)) return null;
        book.Remove(ownedCarKey);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        return agreed;
    }

    /// <summary>The server has taken nothing of what was sent.</summary>
    public static void Remember(string ownedCarKey, AgreedLooks? agreed)
    {
        if (agreed is not null) Ledger.AgreedLooks?.TryAdd(ownedCarKey, agreed);
    }

    static bool IsAgreed(AgreedLooks? agreed, CarValuesData car) =>
        agreed is { Upgrades: { } known, HasDecals: true } && agreed.Chosen == car.looksChosen && !known.Clone().AddPurchasesOf(car.upgrades);

    static void TakeOff(string ownedCarKey, AgreedLooks agreed, CarValuesData outdone)
    {
        if (outdone.looksChosen == CarValuesData.NeverChosen) return; // its file was lost, and its parts lie in no backpack
        var parts = Backpack.Compare(CountParts(ownedCarKey, outdone), agreed.Parts);
        Backpack.Follow(parts.Where(part => agreed.HasDecals && part.Value > 0 || !IsDecal(References.StoreItemDatabase?.GetById(part.Key)))
            .ToDictionary());
    }

    /// <summary>One that came off a car was used up, and lies in no backpack.</summary>
    static bool IsDecal(StoreItem? item) => item is { category: StoreCategory.Vinyl, ownership: OwnershipModel.Consumable };

    /// <param name="had">what the car had, or got, without this device</param>
    static void PayBack(string ownedCarKey, AgreedLooks agreed, UpgradesData here, UpgradesData had)
    {
        if (agreed.Upgrades is not { } known || CarJsonHandler.FindModel(ownedCarKey)?.store is not { } car) return;
        foreach (var upgrade in References.UpgradeDatabase?.allUpgrades ?? [])
            for (int tier = 1; tier < upgrade?.tiers.Count; tier++)
            {
                var part = upgrade.partType;
                if (known.HasPurchasedTier(part, tier) || !here.HasPurchasedTier(part, tier) || !had.HasPurchasedTier(part, tier)
                    || here != had && here.FindReceipt(part, tier) is { } receipt && receipt == had.FindReceipt(part, tier) // it was paid once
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
