using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>
/// Everything the player owns besides money and cars, in the form in which the server counts it: parts by item id, and the counters of each crate.
/// </summary>
static class Backpack
{
    public static Dictionary<string, int> Now
    {
        get
        {
            var things = new Dictionary<string, int>(UserDetails.Instance?.Inventory?.ItemCounts ?? [], StringComparer.Ordinal);
            foreach (var (kind, counts) in OfCrates)
                foreach (var (crate, count) in counts) things[kind + crate] = count;
            return things;
        }
    }

    static (string Kind, Dictionary<string, int> Counts)[] OfCrates
    {
        get
        {
            var all = CrateService.GetOrCreateCrateInventory();
            return [("crate/", all.OwnedCrates), ("luck/", all.PityCountByCrateId), ("bought/", all.CashBuysInCycle), ("advert/", all.AdOpensUsed)];
        }
    }

    /// <summary>Repairs saves of older versions, which stored the server's crate counters among the parts.</summary>
    public static void Sort()
    {
        var parts = UserDetails.Instance!.Inventory.ItemCounts;
        var strays = parts.Where(static thing => Array.Exists(OfCrates, crates => thing.Key.StartsWith(crates.Kind, StringComparison.Ordinal))).ToDictionary();
        foreach (string thing in strays.Keys) parts.Remove(thing);
        Follow(strays);
    }

    /// <summary>How many more of each thing the first has than the second; below 0 when it has fewer.</summary>
    public static Dictionary<string, int> Compare(Dictionary<string, int> one, Dictionary<string, int> other) => one.Keys.Union(other.Keys)
        .Select(thing => KeyValuePair.Create(thing, one.GetValueOrDefault(thing) - other.GetValueOrDefault(thing)))
        .Where(static thing => thing.Value != 0).ToDictionary(StringComparer.Ordinal);

    public static void Follow(Dictionary<string, int> news)
    {
        InventoryService.BeginBatch();
        var ofCrates = OfCrates;
        foreach (var (thing, by) in news)
            if (Array.Find(ofCrates, crates => thing.StartsWith(crates.Kind, StringComparison.Ordinal)) is { Counts: { } counts, Kind: var kind })
                CrateService.Change(counts, thing[kind.Length..], by);
            else InventoryService.Change(thing, by);
        InventoryService.EndBatch();
    }
}
