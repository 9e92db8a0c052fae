using System.Security.Cryptography;
using System.Text;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A payment for something that has not been saved on the car yet.</summary>
/// <param name="CarBefore">hash of the car's save, to see whether it has changed since</param>
/// <param name="Come">parts that came off the car and went into the backpack</param>
public sealed record OpenPurchase(string CarKey, string CarBefore, Belongings Gone, Belongings Come);

/// <summary>
/// Makes paying for something and fitting it one transaction, although wallet and car are saved in two files. The player's file is written first, with what is
/// needed to undo the payment. If the game dies before the car's file is written, its next start undoes the payment.
/// </summary>
public static class CarPurchase
{
    /// <param name="pay">takes the price from wallet and backpack</param>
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

    /// <summary>At every start, before anything else changes the player's money.</summary>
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
