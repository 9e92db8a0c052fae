using System.Globalization;
using Kestrava.Engine;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A car sale between two players, from their agreement until each side knows the outcome.</summary>
/// <param name="Id">known only to the two sides; contains the terms signed by the seller, so that the notary can check the price</param>
public sealed record CarDeal(string Id, string OwnedCarKey, int PriceCash, bool IsSale)
{
    const int SecretLetters = 12;

    /// <summary>This player's user id at the time. On another server, where their id is different, the deal is unknown.</summary>
    public string Player { get; init; } = UserDetails.Instance?.Account.UserId ?? "";

    public static string NewId(string seller, int priceCash, string car)
    {
        string deal = Terms(seller, priceCash, car) + Guid.NewGuid().ToString("N")[..SecretLetters];
        return $"{deal}-{(APIManager.Instance != null ? APIManager.Instance.Sign(deal) : "")}";
    }

    public static string Terms(string seller, int priceCash, string car) => string.Create(CultureInfo.InvariantCulture, $"{seller}-{priceCash}-{car}-");

    internal bool IsPaidByNotary => Id.Contains('-'); // deals of older versions were paid by the devices themselves
    internal string Sale => $"{CarDeals.SoldClaim}/{OwnedCarKey}/{Id.Split('-')[^1]}"; // as the server reports it to all of the seller's devices
}

/// <summary>
/// Car sales between players. Both devices save the agreed deal before anything moves. The notary, which is the server, then decides once and for all whether
/// the deal holds, and moves the price. A player who was disconnected asks again at the next login, so each side ends up with either the car or the money.
/// </summary>
public static class CarDeals
{
    internal const string SoldClaim = "sold"; // "sold/car/deal"
    const int Pause = 3000; // milliseconds until the notary is asked again

    /// <summary>Decides whether a deal holds. The first side to ask determines the answer for good. Null: the notary cannot be reached.</summary>
    public static Func<string, bool, Task<bool?>> Notary { get; set; } = AskServer;

    static readonly HashSet<CarDeal> awaited = []; // callers of Settle wait for these, and tell the player themselves

    /// <summary>Why the server refused the last purchase; empty if it did not.</summary>
    public static string Refusal { get; internal set; } = "";

    /// <summary>Raised for players who are not waiting beside the car: the seller, and a buyer who was disconnected.</summary>
    public static event Action<CarDeal, bool>? HeardLater;

    /// <summary>The player has sold the car with this key on another device.</summary>
    public static event Action<string>? SoldElsewhere;

    public static void TellLater(CarDeal deal, bool cameAbout) => HeardLater?.Invoke(deal, cameAbout);

    static Task<bool?> AskServer(string id, bool cameAbout) =>
        APIManager.Instance != null ? APIManager.Instance.DecideDealAsync(id, cameAbout) : Task.FromResult<bool?>(null);

    public static bool IsOpen(string ownedCarKey) => UserDetails.Instance?.OpenDeals.Exists(deal => deal.OwnedCarKey == ownedCarKey) == true;

    /// <summary>The server may have moved the price of a deal that this device has not booked yet.</summary>
    internal static bool IsPriceMoving => UserDetails.Instance?.OpenDeals.Exists(static deal => deal.IsPaidByNotary && IsOfThisPlayer(deal)) == true;

    /// <summary>Sets the buyer's money aside and stores the car's file, without listing it as owned yet. Completes when the deal is saved.</summary>
    /// <param name="document">save of the car that is bought</param>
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

    /// <summary>True when the car has changed hands. Retries until the notary answers.</summary>
    public static async Task<bool> Settle(CarDeal deal, bool isWanted)
    {
        awaited.Add(deal);
        for (bool isTold = deal.IsSale; IsOfThisPlayer(deal); isTold = true)
        {
            if (await TrySettle(deal, isWanted) is { } cameAbout) return cameAbout;
            if (!isTold) InfoToast.Show("No answer yet. You will get the car or keep your money.", Ledger.UnderWaySeconds);
            await APIManager.WaitAsync(Pause);
        }
        awaited.Remove(deal);
        return false; // another account is logged in by now
    }

    static bool IsOfThisPlayer(CarDeal deal) => deal.Player.Length == 0 || deal.Player == UserDetails.Instance?.Account.UserId;

    /// <summary>Null while the notary cannot be reached.</summary>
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

    /// <summary>
    /// Settles deals that an earlier session left open. A buyer still wants the car, a seller cancels; the notary keeps whichever it heard first.
    /// </summary>
    public static async Task SettleAll()
    {
        foreach (var deal in UserDetails.Instance?.OpenDeals.ToArray() ?? [])
            if (IsOfThisPlayer(deal) && await TrySettle(deal, isWanted: !deal.IsSale) is { } cameAbout && !deal.IsSale && !awaited.Contains(deal))
                TellLater(deal, cameAbout);
    }

    /// <summary>
    /// Money and the list of cars change within one frame, so one save holds both. The car's file is deleted last: the list must never name a car without one.
    /// </summary>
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
        else if (cameAbout) // the menu is showing another car, which stays selected
            CarJsonHandler.RegisterOwnedCarKey(deal.OwnedCarKey, setSelected: !GameState.IsInMenu || !CarJsonHandler.HasSelectedCar());
        else if (!deal.IsSale && !wasSetAside) CurrencyManager.RefundCurrency(CurrencyType.Cash, deal.PriceCash);
        await UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        if (cameAbout == deal.IsSale) CarJsonHandler.DeleteCarFile(deal.OwnedCarKey);
    }

    /// <summary>
    /// Removes cars that the player sold on another device, before this device reports its cars to the server. Called at each login and after each
    /// reconnection. Each sale is applied once, since the player may have bought the car back later; in that case it comes from the server.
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
