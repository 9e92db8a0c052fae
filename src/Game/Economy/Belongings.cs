using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>What the player owns, or what they gained: money, and things, which are items by id and cars by key.</summary>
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

    /// <summary>Of the things, only those that became more.</summary>
    public static Belongings operator -(Belongings now, Belongings before) => new(now.Money - before.Money, now.Things
        .Select(thing => KeyValuePair.Create(thing.Key, thing.Value - before.Things.GetValueOrDefault(thing.Key)))
        .Where(static gain => gain.Value > 0).ToDictionary(StringComparer.Ordinal));

    /// <summary>If the player has already used up an item, its count goes below 0 and they owe it until they get another one.</summary>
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
