using System.Text.Json;
using Kestrava.Engine;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A request that changes this player's money or parts on the server, kept until it is answered.</summary>
/// <param name="Path">empty when it is settled elsewhere, see <see cref="CarDeals"/></param>
/// <param name="Change">of the balances; already applied to the wallet</param>
/// <param name="Things">received together with the money, see <see cref="Belongings"/>, or the change of the backpack</param>
public sealed record Wish(string Key, string Path, string Body, Balances Change, Dictionary<string, int>? Things = null)
{
    /// <summary>
    /// Covers earnings since the game started. A copy of the saves on another device may have reported part of them already, under the same key.
    /// </summary>
    public bool GoesOn { get; init; }
}

/// <summary>What the device knows of an account's money on the server.</summary>
public sealed class AccountBook
{
    public string Device { get; set; } = Guid.NewGuid().ToString("N")[..16]; // prefix of the keys of all its requests
    public Balances Told { get; set; } // the balances that the server last reported
    public long? FreeCash { get; set; } // how much of that cash may go to other players; null until the server has reported it
    public Dictionary<string, int>? Things { get; set; } // the backpack as the server counts it; null until it has reported it
    public List<Wish> Wishes { get; set; } = []; // the oldest first
    public HashSet<string> ReleasedCarKeys { get; set; } = new(StringComparer.Ordinal); // cars to report as gone at the next login to this account
    public Dictionary<string, AgreedLooks> Looks { get; set; } = new(StringComparer.Ordinal); // by car key, see CarLooksBook
    public string NextReport { get; set; } = NewNumber(); // for the key of the next report; copies of these saves use the same, so it is booked once

    public string TakeReportKey()
    {
        string key = $"{Device}.{NextReport}";
        NextReport = NewNumber();
        return key;
    }

    public static string NewNumber() => Guid.NewGuid().ToString("N");
}

/// <summary>
/// Keeps the wallet in step with the account on the server. The book holds the balances that the server last reported; any other difference to the wallet has
/// not been reported yet. Every request that moves money is saved with its key before it is sent, and is retried until it is answered, even after a restart;
/// the key makes sure that the server executes it only once. So the wallet always equals the server's balances plus what is still unreported.
/// </summary>
public static class Ledger
{
    /// <summary>Shown to the player while the server does not answer.</summary>
    public const string UnderWay = "No answer yet. It will be done when the server is back.";
    public const float UnderWaySeconds = 4, RefusalSeconds = 4;

    internal const string EarnedPath = "/users/me/currency/change", FirstPath = "/users/me/currency/set", GiftPath = "/users/me/send-money";
    const string ThingsPath = "/users/me/things", PaidPath = "/users/me/claims";
    const string ClaimedPath = EarnedPath + "?claim=";
    const int TriesBeforeAWord = 3; // after that the player is told that there is no answer yet
    const int FirstPause = 1000, LongestPause = 10_000; // milliseconds

    static readonly Dictionary<string, TaskCompletionSource<APIManager.ApiResponse<string>>> waiting = [];
    static Rounds rounds = new();

    static readonly List<Wish> takenBack = []; // claims that were refused in this round; the player is told at its end

    /// <summary>Rewards that were taken back because another device of the player had received them first.</summary>
    public static event Action<IReadOnlyList<Wish>>? TookBack;

    /// <summary>A gift or purchase that the server refused only after a delay: the returned money, and the reason.</summary>
    public static event Action<Balances, string>? CameBack;

    /// <summary>The player has spent the same money on two devices, so a balance is below 0 now.</summary>
    public static event Action? Overdrawn;

    /// <summary>The server has reported which pots still hold the player's money. Payouts of all others are in the wallet already.</summary>
    public static event Action<IReadOnlyList<string>>? HeardOfPots;

    /// <summary>Of the current account; null as long as the player has none.</summary>
    static AccountBook? Book => UserDetails.Instance is { Account.UserId: { } user } details ? details.Books.GetValueOrDefault(user) : null;

    internal static Dictionary<string, AgreedLooks>? AgreedLooks => Book?.Looks;

    static bool CanSend => CurrencyManager.SyncBalancesToServer && UserDetails.Instance is { Account.IsGuest: false }
        && APIManager.Instance?.HasSession == true;

    /// <summary>What the player earned and spent that the server does not know of yet.</summary>
    public static Balances Unheard => Book is { } book ? CurrencyManager.Wallet - Expected(book) : default;

    /// <summary>How much cash may go to other players. An account's starting money may not, and the server enforces this.</summary>
    static long EarnedCash
    {
        get
        {
            if (Book is not { FreeCash: { } free } book) return long.MaxValue;
            long expected = book.Told.Cash;
            foreach (var wish in book.Wishes) (expected, free) = (expected + wish.Change.Cash, free + CashForOthers(wish));
            return free + Math.Max(CurrencyManager.Cash - expected, 0);
        }
    }

    /// <summary>
    /// How a request changes that amount. Money spent in the game may be starting money and does not count; money paid to other players does.
    /// </summary>
    static int CashForOthers(Wish wish) => wish.Path == FirstPath ? 0
        : wish.Path.StartsWith(EarnedPath, StringComparison.Ordinal) ? Math.Max(wish.Change.Cash, 0) : wish.Change.Cash;

    public static bool CanGoToOthers(int cash) => cash <= EarnedCash;

    public static string OnlyEarned => $"Only money earned since your first time online can go to others: {Math.Clamp(EarnedCash, 0, CurrencyManager.Cash):N0} left.";

    /// <summary>False, with a message to the player, when they have too little cash or have not earned it.</summary>
    public static bool CanPayOthers(int cash)
    {
        if (cash <= 0) return true;
        bool isThere = CurrencyManager.HasEnough(CurrencyType.Cash, cash);
        if (!isThere) InfoToast.Show(InfoToast.ToastId.NotEnoughCash);
        else if (!CanGoToOthers(cash)) InfoToast.Show(OnlyEarned, RefusalSeconds);
        else return true;
        return false;
    }

    static Balances Expected(AccountBook book) => book.Wishes.Aggregate(book.Told, static (sum, wish) => sum + wish.Change);

    // ---- an account

    /// <summary>
    /// Called at the first login of an account, in the same frame in which its id is saved. Money earned without an account is transferred to it once; an
    /// account that already has money keeps its own instead.
    /// </summary>
    /// <param name="told">the balances behind the wallet, for an account that was used on this device before it had a book</param>
    public static void Open(string user, Balances? told)
    {
        var details = UserDetails.Instance!;
        CurrencyManager.SyncBalancesToServer = true;
        if (details.Books.ContainsKey(user)) return;
        var book = details.Books[user] = new() { Told = told ?? default };
        var all = CurrencyManager.Wallet;
        if (told is not null) TellPaidClaims(book);
        else book.Wishes.Add(new(NewKey(book), FirstPath, Write(new { all.Cash, all.Gold, all.Gem, all.Xp, claims = PaidClaims }), all));
    }

    /// <summary>Rewards that can be had only once and are already paid into the wallet.</summary>
    static string[] PaidClaims => [.. FirstTimes.AllOf(UserDetails.Instance!.Data), .. UserDetails.Instance.PaidClaims];

    /// <summary>Old saves may contain stars and finds that the server does not know of; the player's other devices would pay for them again.</summary>
    static void TellPaidClaims(AccountBook book)
    {
        if (!book.Wishes.Exists(static wish => wish.Path == PaidPath)) book.Wishes.Add(new(NewKey(book), PaidPath, Write(PaidClaims), default));
    }

    /// <summary>
    /// Called at every start. The saves may be an older copy, restored after a power cut, and the server may already know its changes: reported again under the
    /// same key, they count once. Whatever is earned from here on gets a new key.
    /// </summary>
    public static void Begin()
    {
        if (Book is not { } book) return;
        Backpack.Sort();
        if (book.Things is null) TellPaidClaims(book);
        ReportThings(book);
        ReportEarnings(book, goesOn: false);
        book.TakeReportKey();
    }

    // ---- wishes

    /// <summary>Neither done nor refused yet: the request is retried until the server answers, and its money stays set aside.</summary>
    public static bool IsUnderWay(APIManager.IApiResponse response) => response.StatusCode == 0;

    /// <summary>
    /// A server error that persists counts as an answer, or the requests behind this one would wait for ever. The transfer of money earned without an account
    /// is the exception: it is retried until it is booked, or refused because the account already has money.
    /// </summary>
    static bool IsAnswered(Wish wish, APIManager.ApiResponse<string> response, int tries) => response.IsSuccess || response.StatusCode == 409
        || wish.Path != FirstPath && (response.StatusCode is 400 or 404 or 405 or 413 or 429 || response.StatusCode == 500 && tries >= TriesBeforeAWord);

    /// <summary>Sends a request that moves money. The wallet changes at once, and changes back if the server refuses.</summary>
    public static Task<APIManager.ApiResponse<string>> Ask(string path, object payload, Balances change)
    {
        if (Book is not { } book)
        {
            CurrencyManager.Follow(change);
            return Task.FromResult(new APIManager.ApiResponse<string> { Error = "There is no account." });
        }
        ReportEarnings(book); // the server must know of the money before it is spent
        var wish = new Wish(NewKey(book), path, Write(payload), change);
        book.Wishes.Add(wish);
        CurrencyManager.Follow(change);
        var answer = waiting[wish.Key] = new();
        _ = Settle();
        return answer.Task;
    }

    /// <summary>For money that the server pays out when it decides to. A player without an account gets it at once.</summary>
    public static void Claim(string path, object payload, int cash) => _ = Ask(path, payload, Balances.Of(CurrencyType.Cash, Book is null ? cash : 0));

    /// <summary>Sets money aside until the outcome of a deal is known, see <see cref="Release"/>.</summary>
    public static void SetAside(string key, Balances change)
    {
        Book?.Wishes.Add(new(key, "", "", change));
        CurrencyManager.Follow(change);
    }

    /// <summary>False when nothing was set aside under this key.</summary>
    public static bool Release(string key, bool isDone)
    {
        if (Book is not { } book || book.Wishes.Find(wish => wish.Key == key) is not { } wish) return false;
        Close(book, wish, isDone);
        return true;
    }

    /// <summary>For a change that the server has booked itself and the wallet already contains.</summary>
    internal static void NoteBooked(Balances change)
    {
        if (Book is { } book) book.Told += change;
    }

    /// <summary>Reports a reward that an account can have only once. If another device of the player got it first, it is taken back.</summary>
    /// <param name="note">what the player's other devices need in order to continue from there</param>
    public static void NoteClaim(string name, string note, Belongings gain)
    {
        if (Book is not { } book) return;
        string path = $"{ClaimedPath}{Uri.EscapeDataString(name)}&note={Uri.EscapeDataString(note)}";
        book.Wishes.Add(new(NewKey(book), path, Write(ToRequest(gain.Money)), gain.Money, gain.Things));
        _ = Settle();
    }

    static APIManager.ChangeCurrencyRequest ToRequest(Balances change) => new(change.Cash, change.Gold, change.Gem, change.Xp);

    /// <summary>
    /// Reports what was earned and spent, but never a loss larger than the known balance: money that was spent on two devices stays a debt in the wallet until
    /// the player has earned it again.
    /// </summary>
    static void ReportEarnings(AccountBook book, bool goesOn = true)
    {
        var expected = Expected(book);
        var news = (CurrencyManager.Wallet - expected).AtMost(expected);
        if (news == default) return;
        GameLog.Info($"[CurrencyManager] Pushing currency: Cash={news.Cash}, Gold={news.Gold}, Gem={news.Gem}, Xp={news.Xp}");
        book.Wishes.Add(new(book.TakeReportKey(), EarnedPath, Write(ToRequest(news)), news) { GoesOn = goesOn });
    }

    /// <summary>
    /// Reports income and spending separately instead of their sum: earned money may go to other players, no matter what was bought before or after.
    /// </summary>
    /// <param name="cash">about to be earned or, below 0, spent</param>
    internal static void KeepApart(int cash)
    {
        if (!CanSend || Math.Sign(Unheard.Cash) != -Math.Sign(cash)) return;
        ReportEarnings(Book!);
        _ = Settle();
    }

    /// <summary>Parts and crates are synchronised like money: the server keeps the counts, and this device reports how its own differ.</summary>
    static bool ReportThings(AccountBook book)
    {
        if (book.Things is null) return false;
        var expected = new Dictionary<string, int>(book.Things, StringComparer.Ordinal);
        foreach (var wish in book.Wishes)
            if (wish.Path == ThingsPath) Add(expected, wish.Things!);
        var news = Backpack.Compare(Backpack.Now, expected);
        if (news.Count == 0) return false;
        string body = JsonSerializer.Serialize(news), told = $"{RandomNameGenerator.ComputeStableHash(body):x}"; // a copy of these saves may hold other parts
        book.Wishes.Add(new($"{book.Device}.{book.NextReport}.{told}", ThingsPath, body, default, news));
        return true;
    }

    static void Add(Dictionary<string, int> things, Dictionary<string, int> more)
    {
        foreach (var (thing, by) in more) things[thing] = things.GetValueOrDefault(thing) + by;
    }

    /// <summary>For devices that played before the server counted parts, the highest count of each wins; a sum would double the parts known to both.</summary>
    static void HearThings(AccountBook book, Dictionary<string, int> now)
    {
        bool isFirst = book.Things is null;
        var news = Backpack.Compare(now, book.Things ?? Backpack.Now);
        if (news.Count == 0 && !isFirst) return;
        book.Things = now;
        Backpack.Follow(isFirst ? news.Where(static thing => thing.Value > 0).ToDictionary() : news);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        if (isFirst) _ = Settle(); // it does not know yet what only this device has
    }

    /// <param name="isTaken">another device had it first; a claim that failed for any other reason is reported with the next earnings</param>
    static void Close(AccountBook book, Wish wish, bool isDone, bool isTaken = false)
    {
        book.Wishes.Remove(wish);
        bool isClaim = wish.Path.StartsWith(ClaimedPath, StringComparison.Ordinal);
        bool isReport = wish.Path is EarnedPath or FirstPath || isClaim && !isTaken; // the wallet keeps this money even if the report fails
        if (isDone) book.FreeCash += CashForOthers(wish);
        if (isDone || wish.Path == FirstPath) book.Told += wish.Change;
        else if (!isReport) CurrencyManager.Follow(default(Balances) - wish.Change);
        if (isDone && wish.Path == ThingsPath) Add(book.Things!, wish.Things!);
        if (isClaim && isTaken)
        {
            Belongings.TakeBack(wish.Things ?? []);
            takenBack.Add(wish);
        }
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
    }

    static string NewKey(AccountBook book) => $"{book.Device}.{AccountBook.NewNumber()}";
    static string Write(object payload) => JsonSerializer.Serialize(payload, payload.GetType(), APIManager.json);

    // ---- the way to the server

    /// <summary>Reports earnings, sends all open requests and fetches the balances. A failed purchase may still be refunded within the same frame.</summary>
    public static Task Settle() => rounds.Ask(static async () =>
    {
        if (CanSend) await SettleAll(Book!);
        if (CanSend) return;
        foreach (string key in waiting.Keys.ToArray()) Answer(key, new() { Error = "There is no connection." });
    });

    static async Task SettleAll(AccountBook book)
    {
        string number = book.NextReport; // a copy of these saves would report under this number too
        bool hasThings = ReportThings(book);
        ReportEarnings(book);
        if (hasThings && book.NextReport == number) book.TakeReportKey();
        for (int tries = 1; CanSend && Book == book && book.Wishes.Find(static wish => wish.Path.Length > 0) is { } wish;)
            tries = await Send(book, wish, tries) ? 1 : tries + 1;
        if (takenBack.Count > 0) TookBack?.Invoke(takenBack);
        if (takenBack.Exists(static claim => claim.Things is { Count: > 0 })) _ = Settle();
        takenBack.Clear();
        if (!CanSend) return;
        var answer = await APIManager.Instance!.GetUserCurrencyAsync();
        if (answer.StatusCode == APIManager.Busy || IsUnderWay(answer) && APIManager.IsRealtimeReady) // reconnecting also starts a round
        {
            _ = Settle();
            await APIManager.WaitAsync(APIManager.ApplySmallRetryJitterMs(FirstPause));
        }
        else if (answer is { IsSuccess: true, Data: { } now } && Book == book && !rounds.IsAskedAgain
            && !CarDeals.IsPriceMoving) // settling the deal starts another round
        {
            book.FreeCash = now.FreeCash;
            Hear(book, new(now.Cash, now.Gold, now.Gem, now.Xp));
            if (now.Things is { } things) HearThings(book, things);
            HeardOfPots?.Invoke(now.Pots);
            _ = RaceStake.HearEnds(now.Pots);
        }
    }

    /// <summary>True when the request is settled. Its key is saved before it is sent.</summary>
    static async Task<bool> Send(AccountBook book, Wish wish, int tries)
    {
        await UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        var response = await APIManager.Instance!.FulfilAsync(wish);
        if (IsAnswered(wish, response, tries))
        {
            if (!response.IsSuccess) GameLog.Warn($"[CurrencyManager] Refused: {wish.Path} {wish.Change}: {response.Error}");
            if (book.Wishes.Contains(wish))
            {
                Close(book, wish, response.IsSuccess, isTaken: response.StatusCode == 409);
                if (wish.GoesOn && response.IsSuccess) KeepRest(book, wish, response.Data!);
            }
            if (!Answer(wish.Key, response)) HearLate(wish, response);
            return true;
        }
        if (tries >= TriesBeforeAWord)
            foreach (var late in book.Wishes.ToArray()) Answer(late.Key, new() { Error = response.Error }); // the requests behind this one are delayed too
        await APIManager.WaitAsync(APIManager.ApplySmallRetryJitterMs(Math.Min(FirstPause << Math.Min(tries - 1, 8), LongestPause)));
        return false;
    }

    /// <summary>Handles an answer that no caller awaits any more: the player was told that it will be done as soon as the server is back.</summary>
    static void HearLate(Wish wish, APIManager.ApiResponse<string> response)
    {
        bool isPurchase = wish.Path.EndsWith("/buy", StringComparison.Ordinal);
        if (isPurchase) _ = APIManager.Instance!.SyncCarsFromServerToLocalAsync();
        if (!response.IsSuccess && (isPurchase || wish.Path == GiftPath)) CameBack?.Invoke(default(Balances) - wish.Change, response.Reason);
    }

    /// <summary>
    /// The server books each key once. If a copy of these saves has used the key for another amount, the difference goes into the next report.
    /// </summary>
    static void KeepRest(AccountBook book, Wish wish, string answer)
    {
        if (JsonSerializer.Deserialize<Booked>(answer, APIManager.json)?.Told is not { } told || told == wish.Change) return;
        book.Told += told - wish.Change;
        _ = Settle();
    }

    sealed record Booked(Balances? Told);

    /// <summary>False when no caller is waiting: the game was restarted, or the player was told that it takes longer.</summary>
    static bool Answer(string key, APIManager.ApiResponse<string> response)
    {
        bool isAwaited = waiting.Remove(key, out var answer);
        answer?.SetResult(response);
        return isAwaited;
    }

    /// <summary>Applies changes to the wallet that the server made without this device knowing.</summary>
    static void Hear(AccountBook book, Balances now)
    {
        var news = now - book.Told;
        if (news == default) return;
        GameLog.Info($"[CurrencyManager] The server has {now}, which is {news} more than this device knew.");
        book.Told = now;
        bool hadDebt = CurrencyManager.Wallet.HasDebt();
        CurrencyManager.Follow(news);
        if (!hadDebt && CurrencyManager.Wallet.HasDebt()) Overdrawn?.Invoke();
    }

    static Ledger() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        waiting.Clear();
        takenBack.Clear();
        rounds = new();
        (TookBack, CameBack, Overdrawn, HeardOfPots) = (null, null, null, null);
    }
}
