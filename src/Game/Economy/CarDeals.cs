using System.Globalization;
using Kestrava.Engine;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A car that changes hands, from the moment both players agree until each knows what came of it.</summary>
/// <param name="Id">both sides know it, and nobody else can guess it; it tells the notary that the seller wants so much for this car</param>
public sealed record CarDeal(string Id, string OwnedCarKey, int PriceCash, bool IsSale)
{
    const int SecretLetters = 12;

    /// <summary>The user id that this player had. Another server, where he has another one, knows nothing of the deal.</summary>
    public string Player { get; init; } = UserDetails.Instance?.Account.UserId ?? "";

    public static string NewId(string seller, int priceCash, string car)
    {
        string deal = Terms(seller, priceCash, car) + Guid.NewGuid().ToString("N")[..SecretLetters];
        return $"{deal}-{(APIManager.Instance != null ? APIManager.Instance.Sign(deal) : "")}";
    }

    public static string Terms(string seller, int priceCash, string car) => string.Create(CultureInfo.InvariantCulture, $"{seller}-{priceCash}-{car}-");

    internal bool IsPaidByNotary => Id.Contains('-'); // those of an older game were paid from wallet to wallet
    internal string Sale => $"{CarDeals.SoldClaim}/{OwnedCarKey}/{Id.Split('-')[^1]}"; // as the server tells it to all devices of the seller
}

/// <summary>
/// Sales from hand to hand. Both players write down what they agreed before anything moves, and a notary whom both can reach says once and for all
/// whether it came about, and moves the price. Whoever is cut off in the middle asks again at the next login: each side ends with either the car or the money.
/// </summary>
public static class CarDeals
{
    internal const string SoldClaim = "sold"; // "sold/car/deal"
    const int Pause = 3000; // milliseconds until the notary is asked again

    /// <summary>Answers whether a deal came about. The first wish that it hears is its answer for ever; null: it cannot be reached.</summary>
    public static Func<string, bool, Task<bool?>> Notary { get; set; } = AskServer;

    static readonly HashSet<CarDeal> awaited = []; // whoever asks about them tells the player too

    /// <summary>What the server said against the last purchase; empty when it had nothing against it.</summary>
    public static string Refusal { get; internal set; } = "";

    /// <summary>For whoever does not stand beside the car when it is settled: the seller, and a buyer who was cut off.</summary>
    public static event Action<CarDeal, bool>? HeardLater;

    /// <summary>The player has sold this car, by its key, on another of his devices.</summary>
    public static event Action<string>? SoldElsewhere;

    public static void TellLater(CarDeal deal, bool cameAbout) => HeardLater?.Invoke(deal, cameAbout);

    static Task<bool?> AskServer(string id, bool cameAbout) =>
        APIManager.Instance != null ? APIManager.Instance.DecideDealAsync(id, cameAbout) : Task.FromResult<bool?>(null);

    public static bool IsOpen(string ownedCarKey) => UserDetails.Instance?.OpenDeals.Exists(deal => deal.OwnedCarKey == ownedCarKey) == true;

    /// <summary>The server may have moved the price of a deal that this device has not booked yet.</summary>
    internal static bool IsPriceMoving => UserDetails.Instance?.OpenDeals.Exists(static deal => deal.IsPaidByNotary && IsOfThisPlayer(deal)) == true;

    /// <summary>From here on the buyer's money is set aside and the car waits beside his others. Ends when that is on the disk.</summary>
    /// <param name="document">of the car that is bought</param>
    public static async Task<bool> TryAgree(CarDeal deal, string document = "")
    {
        Refusal = "";
        if (UserDetails.Instance is not { } details || IsOpen(deal.OwnedCarKey) || details.OwnedCarKeys.Contains(deal.OwnedCarKey) != deal.IsSale) return false;
        if (!deal.IsSale)
        {
            if (!CurrencyManager.HasEnough(CurrencyType.Cash, deal.PriceCash)
                || !CarJsonHandler.TryWriteRawCarSaveJson(deal.OwnedCarKey, document)) return false;
            Ledger.SetAside(deal.Id, Balances.Of(CurrencyType.Cash, -deal.PriceCash));
        }
        details.OpenDeals.Add(deal);
        await UserDetailsJsonHandler.SaveUserDetails(details);
        return true;
    }

    /// <summary>True when the car has changed hands. Asks until somebody knows.</summary>
    public static async Task<bool> Settle(CarDeal deal, bool isWanted)
    {
        awaited.Add(deal);
        for (bool isTold = deal.IsSale; IsOfThisPlayer(deal); isTold = true)
        {
            if (await TrySettle(deal, isWanted) is { } cameAbout) return cameAbout;
            if (!isTold) InfoToast.Show("No answer yet. You get the car or keep your money.", Ledger.UnderWaySeconds);
            await APIManager.WaitAsync(Pause);
        }
        awaited.Remove(deal);
        return false; // for whoever plays now
    }

    static bool IsOfThisPlayer(CarDeal deal) => deal.Player.Length == 0 || deal.Player == UserDetails.Instance?.Account.UserId;

    /// <summary>Null when that cannot be found out now.</summary>
    static async Task<bool?> TrySettle(CarDeal deal, bool isWanted)
    {
        bool? cameAbout = await Notary(deal.Id, isWanted);
        if (cameAbout is { } isDone) Close(deal, isDone);
        return cameAbout;
    }

    static void Close(CarDeal deal, bool cameAbout)
    {
        if (UserDetails.Instance?.OpenDeals.Remove(deal) != true) return;
        _ = Book(deal, cameAbout);
        _ = Ledger.Settle();
    }

    /// <summary>What an earlier evening left open. Who wanted a car then still wants it, unless its seller has given up waiting.</summary>
    public static async Task SettleAll()
    {
        foreach (var deal in UserDetails.Instance?.OpenDeals.ToArray() ?? [])
            if (IsOfThisPlayer(deal) && await TrySettle(deal, isWanted: !deal.IsSale) is { } cameAbout && !deal.IsSale && !awaited.Contains(deal))
                TellLater(deal, cameAbout);
    }

    /// <summary>Money and list change within one frame, so one save holds both. A document goes last: no list may name a car without one.</summary>
    static async Task Book(CarDeal deal, bool cameAbout)
    {
        GameLog.Info($"[CarDeals] {(deal.IsSale ? "Sale" : "Purchase")} of '{deal.OwnedCarKey}' for {deal.PriceCash} "
            + $"{(cameAbout ? "came about" : "came to nothing")}");
        bool wasSetAside = Ledger.Release(deal.Id, cameAbout);
        if (cameAbout && deal.IsSale)
        {
            CurrencyManager.AddCurrency(CurrencyType.Cash, deal.PriceCash, queueServerDelta: !deal.IsPaidByNotary);
            CarJsonHandler.UnregisterOwnedCarKeyAndClearSelectionIfNeeded(deal.OwnedCarKey);
            UserDetails.Instance!.KnownSales.Add(deal.Sale);
            TellLater(deal, cameAbout);
        }
        else if (cameAbout) // in the menu he sees another, and drives that
            CarJsonHandler.RegisterOwnedCarKey(deal.OwnedCarKey, setSelected: !GameState.IsInMenu || !CarJsonHandler.HasSelectedCar());
        else if (!deal.IsSale && !wasSetAside) CurrencyManager.RefundCurrency(CurrencyType.Cash, deal.PriceCash);
        await UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        if (cameAbout == deal.IsSale) CarJsonHandler.DeleteCarFile(deal.OwnedCarKey);
    }

    /// <summary>
    /// With each login, and after a silence: what was sold on another device is gone here too, before this one tells the server which cars there are. Each
    /// sale counts once, for the player may have bought the car back since; then it comes from the server.
    /// </summary>
    internal static void HearSales(IEnumerable<string> claims)
    {
        if (UserDetails.Instance is not { } details) return;
        foreach (string claim in claims)
        {
            if (details.OpenDeals.Find(deal => deal.Sale == claim) is { } deal) Close(deal, cameAbout: true);
            if (claim.Split('/') is not [SoldClaim, var key, _] || !details.KnownSales.Add(claim)) continue;
            var car = CarJsonHandler.LoadAll(CarJsonHandler.GetFilePath(key));
            bool wasHere = details.OwnedCarKeys.Remove(key);
            if (car is not null) CarLooksBook.HearSale(key, car);
            CarJsonHandler.ReleaseElsewhere(details, key);
            if (details.SelectedOwnedCarKey == key) details.SelectedOwnedCarKey = "";
            UserDetailsJsonHandler.SaveUserDetails(details);
            CarJsonHandler.DeleteCarFile(key);
            if (!wasHere) continue;
            GameLog.Info($"[CarDeals] '{key}' was sold on another device.");
            SoldElsewhere?.Invoke(key);
        }
    }

    static CarDeals() => Statics.ResetWith(static () =>
    {
        (Notary, Refusal) = (AskServer, "");
        awaited.Clear();
    });
}
