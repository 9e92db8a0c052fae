using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>
/// All that the player carries besides money, as the server counts it for his devices: parts by the id of their item, and crates that he has not opened yet.
/// </summary>
static class Backpack
{
    const string Crate = "crate/";

    public static Dictionary<string, int> Now
    {
        get
        {
            var things = new Dictionary<string, int>(UserDetails.Instance?.Inventory?.ItemCounts ?? [], StringComparer.Ordinal);
            foreach (var (crate, count) in CrateService.GetOrCreateCrateInventory().OwnedCrates) things[Crate + crate] = count;
            return things;
        }
    }

    /// <summary>By how much the one is more, or less, than the other.</summary>
    public static Dictionary<string, int> Compare(Dictionary<string, int> one, Dictionary<string, int> other) => one.Keys.Union(other.Keys)
        .Select(thing => KeyValuePair.Create(thing, one.GetValueOrDefault(thing) - other.GetValueOrDefault(thing)))
        .Where(static thing => thing.Value != 0).ToDictionary(StringComparer.Ordinal);

    public static void Follow(Dictionary<string, int> news)
    {
        InventoryService.BeginBatch();
        foreach (var (thing, by) in news)
            if (thing.StartsWith(Crate, StringComparison.Ordinal)) CrateService.ChangeOwned(thing[Crate.Length..], by);
            else InventoryService.Change(thing, by);
        InventoryService.EndBatch();
    }
}
