using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A car that changes hands, from the moment both players agree until each knows what came of it.</summary>
/// <param name="Id">both sides know it, and nobody else can guess it</param>
public sealed record CarDeal(string Id, string OwnedCarKey, int PriceCash, bool IsSale);

/// <summary>
/// Sales from hand to hand. Both players write down what they agreed before anything moves, and a notary whom both can reach says once and for all
/// whether it came about. Whoever is cut off in the middle asks again at the next login: each side ends with either the car or the money.
/// </summary>
public static class CarDeals
{
    /// <summary>Answers whether a deal came about. The first wish that it hears is its answer for ever; null: it cannot be reached.</summary>
    public static Func<string, bool, Task<bool?>> Notary { get; set; } = AskServer;

    static Task<bool?> AskServer(string id, bool cameAbout) =>
        APIManager.Instance != null ? APIManager.Instance.DecideDealAsync(id, cameAbout) : Task.FromResult<bool?>(null);

    public static bool IsOpen(string ownedCarKey) => UserDetails.Instance?.OpenDeals.Exists(deal => deal.OwnedCarKey == ownedCarKey) == true;

    /// <summary>From here on the buyer's money is set aside and the car waits beside his others. Ends when that is on the disk.</summary>
    /// <param name="document">of the car that is bought</param>
    public static async Task<bool> TryAgree(CarDeal deal, string document = "")
    {
        if (UserDetails.Instance is not { } details || IsOpen(deal.OwnedCarKey) || details.OwnedCarKeys.Contains(deal.OwnedCarKey) != deal.IsSale) return false;
        if (!deal.IsSale)
        {
            if (!CurrencyManager.HasEnough(CurrencyType.Cash, deal.PriceCash) || !CarJsonHandler.TryWriteRawCarSaveJson(deal.OwnedCarKey, document)) return false;
            CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, deal.PriceCash, queueServerDelta: true);
        }
        details.OpenDeals.Add(deal);
        await UserDetailsJsonHandler.SaveUserDetails(details);
        return true;
    }

    /// <summary>True when the car has changed hands. What cannot be found out now stays open.</summary>
    public static async Task<bool> Settle(CarDeal deal, bool isWanted)
    {
        bool? cameAbout = await Notary(deal.Id, isWanted);
        if (cameAbout is { } isDone && UserDetails.Instance?.OpenDeals.Remove(deal) == true) _ = Book(deal, isDone);
        return cameAbout == true;
    }

    /// <summary>What an earlier evening or a broken line left open.</summary>
    public static async Task SettleAll()
    {
        foreach (var deal in UserDetails.Instance?.OpenDeals.ToArray() ?? []) await Settle(deal, isWanted: false);
    }

    /// <summary>Money and list change within one frame, so one save holds both. A document goes last: no list may name a car without one.</summary>
    static async Task Book(CarDeal deal, bool cameAbout)
    {
        GameLog.Info($"[CarDeals] {(deal.IsSale ? "Sale" : "Purchase")} of '{deal.OwnedCarKey}' for {deal.PriceCash} {(cameAbout ? "came about" : "came to nothing")}");
        if (cameAbout && deal.IsSale)
        {
            CurrencyManager.AddCurrency(CurrencyType.Cash, deal.PriceCash);
            CarJsonHandler.UnregisterOwnedCarKeyAndClearSelectionIfNeeded(deal.OwnedCarKey);
        }
        else if (cameAbout) CarJsonHandler.RegisterOwnedCarKey(deal.OwnedCarKey, setSelected: true);
        else if (!deal.IsSale) CurrencyManager.RefundCurrency(CurrencyType.Cash, deal.PriceCash);
        await UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        if (cameAbout == deal.IsSale) CarJsonHandler.DeleteCarFile(deal.OwnedCarKey);
    }

    static CarDeals() => Statics.ResetWith(static () => Notary = AskServer);
}
