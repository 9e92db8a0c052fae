/*
 * Keeps parts, plates, emotes and gifts in lists and finds them by id or by the store item that
 * sells them. Where a class has several lists, a switch picks one by type, and both kinds of
 * search go through it. A search by id passes over null entries and gives null if nothing fits,
 * which KnownParts takes as the sign to use another part. Gifts are found through a dictionary
 * instead, built from their list at the first lookup.
 */
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Catalogues;

// Lists of parts in their shop order. If two parts have the same id, the first one is found.

/// <summary>The body kits of one car model; its own parts have the id 0.</summary>
public sealed class BodyKitDatabase
{
    public List<BodyKitData?> frontBumpers = [], rearBumpers = [], sideSkirts = [], fenders = [];

    /// <summary>
    /// Gives the list itself and not a copy, so what a caller adds or removes changes the database.
    /// An unknown type gets a new empty list, in which a search finds nothing.
    /// </summary>
    public List<BodyKitData?> GetBodyKitsByType(BodyKitType type)
    {
        switch (type)
        {
            case BodyKitType.FrontBumper: return frontBumpers;
            case BodyKitType.RearBumper: return rearBumpers;
            case BodyKitType.SideSkirts: return sideSkirts;
            case BodyKitType.Fender: return fenders;
            default:
                GameLog.Warn($"No database list found for body kit type: {type}");
                return [];
        }
    }

    public BodyKitData? GetBodyKitByNetIdAndType(int netId, BodyKitType type) => GetBodyKitsByType(type).Find(kit => kit?.netId == netId);

    /// <summary>
    /// The out parameter is also the loop variable, so it already holds the answer when a list
    /// contains the item. FrontBumper and Fender must stay the first and last of the enum: a type
    /// added after Fender would not be searched.
    /// </summary>
    public bool TryGetBodyKitType(StoreItem? store, out BodyKitType type)
    {
        for (type = BodyKitType.FrontBumper; type <= BodyKitType.Fender; type++)
            if (Contains(GetBodyKitsByType(type), store)) return true;
        // A failed search leaves type at 4, one past Fender, which is no kit type.
        type = BodyKitType.FrontBumper;
        return false;
    }

    /// <summary>
    /// A single entry is taken for the stock part, so counts of 1, 1, 2 and 1 give true, but four
    /// times 1 gives false. Null entries count as well.
    /// </summary>
    public bool HasNonStockBodyKit() => frontBumpers.Count > 1 || rearBumpers.Count > 1 || sideSkirts.Count > 1 || fenders.Count > 1;

    internal static bool Contains(List<BodyKitData?>? list, StoreItem? store) =>
        list is not null && list.Exists(kit => kit is not null && kit.store == store);
}

public sealed class BrakeDatabase
{
    public List<BrakeDiscData?> brakeDiscs = [];
    public List<BrakeCaliperData?> brakeCalipers = [];

    public BrakeDiscData? GetDiscByNetId(int netId) => brakeDiscs.Find(disc => disc?.netId == netId);
    public BrakeCaliperData? GetCaliperByNetId(int netId) => brakeCalipers.Find(caliper => caliper?.netId == netId);
}

public sealed class RimDatabase
{
    public List<RimData?>? Rims;

    public RimData? GetRimByNetId(int netId) => Rims?.Find(rim => rim?.netId == netId);
}

public sealed class SpoilerDatabase
{
    /// <summary>
    /// The id of a spoiler is its index here, so inserting or removing an entry changes the ids of
    /// those behind it. With 5 entries the last id is 4, and KnownParts replaces 5.
    /// </summary>
    public List<SpoilerData?> customSpoilers = [];
}

public sealed class CarLightsDatabase
{
    public List<CarLightData?> strobeLights = [], lightbars = [], neonLights = [];

    public List<CarLightData?> GetLightsByType(CarLightType type)
    {
        switch (type)
        {
            case CarLightType.StrobeLight: return strobeLights;
            case CarLightType.Lightbar: return lightbars;
            case CarLightType.Neon: return neonLights;
            default:
                GameLog.Warn($"No database list found for car light type: {type}");
                return [];
        }
    }

    public CarLightData? GetLightByNetIdAndType(int netId, CarLightType type) => GetLightsByType(type).Find(light => light?.netId == netId);
}

public sealed class CarPartsDatabase
{
    public List<CarPartData?> exhausts = [], towbars = [], frontHoods = [], headHoods = [];

    public List<CarPartData?> GetPartsByType(CarPartType type)
    {
        switch (type)
        {
            case CarPartType.Exhaust: return exhausts;
            case CarPartType.Towbar: return towbars;
            case CarPartType.FrontHood: return frontHoods;
            case CarPartType.HeadHood: return headHoods;
            default:
                GameLog.Warn($"No database list found for car part type: {type}");
                return [];
        }
    }

    public CarPartData? GetPartByNetIdAndType(int netId, CarPartType type) => GetPartsByType(type).Find(part => part?.netId == netId);

    /// <summary>
    /// Works like TryGetBodyKitType and relies on Exhaust and HeadHood being the ends of the enum.
    /// </summary>
    public bool TryGetPartType(StoreItem? store, out CarPartType type)
    {
        for (type = CarPartType.Exhaust; type <= CarPartType.HeadHood; type++)
            if (Contains(GetPartsByType(type), store)) return true;
        type = CarPartType.Exhaust;
        return false;
    }

    internal static bool Contains(List<CarPartData?>? list, StoreItem? store) =>
        list is not null && list.Exists(part => part is not null && part.store == store);
}

public sealed class FlagsDatabase
{
    public List<FlagData?> flags = [];

    public FlagData? GetFlagByNetId(int netId) => flags.Find(flag => flag?.netId == netId);
}

public sealed class LicensePlateDatabase
{
    public List<LicensePlateData?> licensePlates = [];

    public LicensePlateData? GetLicensePlateById(int id) => licensePlates.Find(plate => plate?.id == id);
}

public sealed class EmoteDatabase
{
    public List<EmoteData?> emotes = [];

    public EmoteData? GetEmoteByNetId(int netId) => emotes.Find(emote => emote?.netId == netId);
}

/// <summary>The gifts that may be collected; one that isn't listed is refused.</summary>
public sealed class GiftDatabase
{
    public List<GiftDefinition?>? gifts = [];
    Dictionary<string, GiftDefinition>? byId;

    /// <summary>
    /// A null list is replaced by an empty one that is kept, so RebuildIndex can loop over it.
    /// </summary>
    public IReadOnlyList<GiftDefinition?> Gifts => gifts ??= [];

    public bool IsRegisteredGiftId(string? giftId) => TryGetById(giftId, out _);

    public bool TryGetById(string? giftId, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out GiftDefinition? definition)
    {
        // An empty index is built again at each lookup, so gifts listed later are still found.
        // Once it holds a gift, changes to the list only show after RebuildIndex.
        if (byId is not { Count: > 0 }) RebuildIndex();
        // TryGetValue throws on a null key, so a null id is replaced first.
        return byId!.TryGetValue(giftId ?? "", out definition);
    }

    internal void RebuildIndex()
    {
        byId = new(StringComparer.Ordinal);
        // TryAdd keeps the first of two gifts with the same id, as the searches in the lists do;
        // the indexer would keep the last.
        foreach (var gift in Gifts)
            if (gift is { giftId.Length: > 0 }) byId.TryAdd(gift.giftId, gift);
    }
}
