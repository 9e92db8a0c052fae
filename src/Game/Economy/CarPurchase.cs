using System.Security.Cryptography;
using System.Text;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>What was paid for something that the car does not have yet.</summary>
/// <param name="CarBefore">tells whether the car's save is still the same</param>
/// <param name="Come">parts that came off the car</param>
public sealed record OpenPurchase(string CarKey, string CarBefore, Belongings Gone, Belongings Come);

/// <summary>
/// Something is paid and comes onto a car, or neither. They stand in two files: the player's is written first, with the way back, and a game that died
/// before the car's was written goes that way at its next start.
/// </summary>
public static class CarPurchase
{
    /// <param name="pay">out of wallet and backpack</param>
    /// <param name="commit">writes the car's save; false when it could not</param>
    public static bool TryComplete(string ownedCarKey, Action pay, Func<bool> commit)
    {
        var before = Belongings.Now;
        pay();
        var now = Belongings.Now;
        var purchase = new OpenPurchase(ownedCarKey, Describe(ownedCarKey), before - now, now - before);
        if (purchase is { Gone: { Money: var price, Things.Count: 0 }, Come.Things.Count: 0 } && price == default) return commit();
        Keep(purchase);
        bool isDone = false;
        try
        {
            isDone = commit();
        }
        finally
        {
            if (!isDone) Undo(purchase);
            Keep(null);
        }
        return isDone;
    }

    /// <summary>At every start, before anything else happens to the purse.</summary>
    public static void Settle()
    {
        if (UserDetails.Instance?.OpenPurchase is not { } purchase) return;
        if (Describe(purchase.CarKey) == purchase.CarBefore) Undo(purchase);
        Keep(null);
    }

    static void Keep(OpenPurchase? purchase)
    {
        if (UserDetails.Instance is not { } details) return;
        details.OpenPurchase = purchase;
        if (purchase is not null) UserDetailsJsonHandler.SaveUserDetailsSync(details);
        else UserDetailsJsonHandler.SaveUserDetails(details);
    }

    static void Undo(OpenPurchase purchase)
    {
        CurrencyManager.Follow(purchase.Gone.Money);
        foreach (var (item, count) in purchase.Gone.Things) InventoryService.Change(item, count);
        Belongings.TakeBack(purchase.Come.Things);
    }

    static string Describe(string ownedCarKey) => CarJsonHandler.TryReadRawCarSaveJson(ownedCarKey, out string? save)
        ? Convert.ToHexStringLower(SHA256.HashData(Encoding.UTF8.GetBytes(save!))) : "";
}
