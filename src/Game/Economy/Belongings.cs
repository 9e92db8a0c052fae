using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>What the player has, or by how much it has grown: money, and things, which are items by their id and cars by their key.</summary>
public readonly record struct Belongings(Balances Money, Dictionary<string, int> Things)
{
    public static Belongings Now
    {
        get
        {
            var things = new Dictionary<string, int>(UserDetails.Instance?.Inventory?.ItemCounts ?? [], StringComparer.Ordinal);
            foreach (string car in UserDetails.Instance?.OwnedCarKeys ?? []) things[car] = 1;
            return new(CurrencyManager.Wallet, things);
        }
    }

    /// <summary>Only what became more.</summary>
    public static Belongings operator -(Belongings now, Belongings before) => new(now.Money - before.Money, now.Things
        .Select(thing => KeyValuePair.Create(thing.Key, thing.Value - before.Things.GetValueOrDefault(thing.Key)))
        .Where(static gain => gain.Value > 0).ToDictionary(StringComparer.Ordinal));

    /// <summary>Whoever has used an item up owes it until he wins it again.</summary>
    public static void TakeBack(Dictionary<string, int> things)
    {
        foreach (var (thing, count) in things)
            if (!CarJsonHandler.TryParseOwnedCarKey(thing, out _, out _)) InventoryService.Change(thing, -count);
            else if (UserDetails.Instance!.OwnedCarKeys.Contains(thing))
            {
                CarLooksBook.Strip(thing);
                CarOwnershipManager.AbandonMintedOwnedCarDocument(thing);
            }
    }
}
