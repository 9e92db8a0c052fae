using System.Text.Json;
using Kestrava.Engine;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>Something that moves this player's money on the server, from the moment he wants it until the answer is known.</summary>
/// <param name="Path">empty for what is settled elsewhere, see <see cref="CarDeals"/></param>
/// <param name="Change">of his balances; the wallet has it already</param>
/// <param name="Things">that came with the money, see <see cref="Belongings"/>, or by which the backpack has changed</param>
public sealed record Wish(string Key, string Path, string Body, Balances Change, Dictionary<string, int>? Things = null)
{
    /// <summary>Earned since this game began. A copy of its saves that was opened elsewhere has told the first part of it, under the same key.</summary>
    public bool GoesOn { get; init; }
}

/// <summary>What the device knows of an account's money on the server.</summary>
public sealed class AccountBook
{
    public string Device { get; set; } = Guid.NewGuid().ToString("N")[..16]; // begins the keys of all its wishes
    public Balances Told { get; set; } // what the server said last
    public long? FreeCash { get; set; } // of that what may go to others; null until it has told
    public Dictionary<string, int>? Things { get; set; } // what it counts in the player's backpack; null until it has told
    public List<Wish> Wishes { get; set; } = []; // the oldest first
    public HashSet<string> ReleasedCarKeys { get; set; } = new(StringComparer.Ordinal); // to be told at the next login there
    public Dictionary<string, AgreedLooks> Looks { get; set; } = new(StringComparer.Ordinal); // of his cars by their keys, see CarLooksBook
    public string NextReport { get; set; } = NewNumber(); // of the key for the next earnings: a copy of these saves would tell them under the same

    public string TakeReportKey()
    {
        string key = $"{Device}.{NextReport}";
        NextReport = NewNumber();
        return key;
    }

    public static string NewNumber() => Guid.NewGuid().ToString("N");
}

/// <summary>
/// Keeps the wallet and the account on the server together. The book holds what the server told last; by whatever else the wallet differs from that, the
/// server has not heard yet. All that moves money there is written into the book with its key before it is sent, is sent until it is answered, also at a
/// later start, and the key lets the server do it once. So the wallet always is what the server says, and what it has not heard.
/// </summary>
public static class Ledger
{
    /// <summary>What the player reads when nobody answers him.</summary>
    public const string UnderWay = "No answer yet. It is done as soon as the server is back.";
    public const float UnderWaySeconds = 4, RefusalSeconds = 4;

    internal const string EarnedPath = "/users/me/currency/change", FirstPath = "/users/me/currency/set", GiftPath = "/users/me/send-money";
    const string ThingsPath = "/users/me/things", PaidPath = "/users/me/claims";
    const string ClaimedPath = EarnedPath + "?claim=";
    const int TriesBeforeAWord = 3; // then the player is told that no answer comes
    const int FirstPause = 1000, LongestPause = 10_000; // milliseconds

    static readonly Dictionary<string, TaskCompletionSource<APIManager.ApiResponse<string>>> waiting = [];
    static Task running = Task.CompletedTask;
    static bool isAskedAgain;

    static readonly List<Wish> takenBack = []; // in this round, and not told yet

    /// <summary>What another device of the player had been given already.</summary>
    public static event Action<IReadOnlyList<Wish>>? TookBack;

    /// <summary>What the player gave or paid while nobody answered, with the server's word against it.</summary>
    public static event Action<Balances, string>? CameBack;

    /// <summary>The player has spent the same money on two devices, and owes it from now on.</summary>
    public static event Action? Overdrawn;

    /// <summary>The server has told which pots still hold money of the player; the wallet has what came out of the others.</summary>
    public static event Action<IReadOnlyList<string>>? HeardOfPots;

    /// <summary>Of whoever plays; null until he has an account.</summary>
    static AccountBook? Book => UserDetails.Instance is { Account.UserId: { } user } details ? details.Books.GetValueOrDefault(user) : null;

    internal static Dictionary<string, AgreedLooks>? AgreedLooks => Book?.Looks;

    static bool CanSend => CurrencyManager.SyncBalancesToServer && UserDetails.Instance is { Account.IsGuest: false }
        && APIManager.Instance?.HasSession == true;

    /// <summary>What the player earned and spent since the server was told.</summary>
    public static Balances Unheard => Book is { } book ? CurrencyManager.Wallet - Expected(book) : default;

    /// <summary>How much cash may go to others. What an account begins with stays in it, and the server refuses more.</summary>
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

    /// <summary>By how much a wish changes that: what is spent on the road may have been there from the beginning, and what is under way to others has gone.</summary>
    static int CashForOthers(Wish wish) => wish.Path == FirstPath ? 0
        : wish.Path.StartsWith(EarnedPath, StringComparison.Ordinal) ? Math.Max(wish.Change.Cash, 0) : wish.Change.Cash;

    public static bool CanGoToOthers(int cash) => cash <= EarnedCash;

    public static string OnlyEarned => $"Only money earned since your first time online can go to others: {Math.Clamp(EarnedCash, 0, CurrencyManager.Cash):N0} left.";

    /// <summary>False, with a word to the player, when he has too little, or has not earned it.</summary>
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
    /// With the first login of an account, in the same frame in which its id is kept. What was earned without it goes there once; an account that has money
    /// already keeps that.
    /// </summary>
    /// <param name="told">of an account that this device played on before it had a book: what its wallet was made of</param>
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

    /// <summary>What can be had only once; the money for it is in the wallet.</summary>
    static string[] PaidClaims => [.. FirstTimes.AllOf(UserDetails.Instance!.Data), .. UserDetails.Instance.PaidClaims];

    /// <summary>Old saves may hold stars and finds that the server never heard of: another device of the player would lack them, and pay again.</summary>
    static void TellPaidClaims(AccountBook book)
    {
        if (!book.Wishes.Exists(static wish => wish.Path == PaidPath)) book.Wishes.Add(new(NewKey(book), PaidPath, Write(PaidClaims), default));
    }

    /// <summary>
    /// At every start. The saves may be an older copy, brought back after a power cut, whose money and parts the server knows: told again under the same
    /// key, they count once. What is earned from here on gets a new key.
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

    /// <summary>Neither done nor refused: it is sent until somebody answers, and its money is set aside.</summary>
    public static bool IsUnderWay(APIManager.IApiResponse response) => response.StatusCode == 0;

    /// <summary>
    /// A fault of the server comes again each time, and nothing was done: what waits behind this wish shall not wait for ever. But all that was earned without
    /// an account hangs on the first one, which only an account that has money already may refuse.
    /// </summary>
    static bool IsAnswered(Wish wish, APIManager.ApiResponse<string> response, int tries) => response.IsSuccess || response.StatusCode == 409
        || wish.Path != FirstPath && (response.StatusCode is 400 or 404 or 405 or 413 or 429 || response.StatusCode == 500 && tries >= TriesBeforeAWord);

    /// <summary>Asks the server for something that moves money. The wallet pays, or gets it, at once; when the server refuses, it goes back.</summary>
    public static Task<APIManager.ApiResponse<string>> Ask(string path, object payload, Balances change)
    {
        if (Book is not { } book)
        {
            CurrencyManager.Follow(change);
            return Task.FromResult(new APIManager.ApiResponse<string> { Error = "There is no account." });
        }
        ReportEarnings(book); // the server must know of the money that is spent here
        var wish = new Wish(NewKey(book), path, Write(payload), change);
        book.Wishes.Add(wish);
        CurrencyManager.Follow(change);
        var answer = waiting[wish.Key] = new();
        _ = Settle();
        return answer.Task;
    }

    /// <summary>For money that comes when the server says so. Without an account it is the player's at once.</summary>
    public static void Claim(string path, object payload, int cash) => _ = Ask(path, payload, Balances.Of(CurrencyType.Cash, Book is null ? cash : 0));

    /// <summary>Money that is neither here nor there until somebody else knows what came of it.</summary>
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

    /// <summary>The server has booked this by itself, and the wallet has it.</summary>
    internal static void NoteBooked(Balances change)
    {
        if (Book is { } book) book.Told += change;
    }

    /// <summary>
    /// The player was given something that an account can have once. If another of his devices was first, it goes back.
    /// </summary>
    /// <param name="note">what the other devices need to go on from there</param>
    public static void NoteClaim(string name, string note, Belongings gain)
    {
        if (Book is not { } book) return;
        string path = $"{ClaimedPath}{Uri.EscapeDataString(name)}&note={Uri.EscapeDataString(note)}";
        book.Wishes.Add(new(NewKey(book), path, Write(ToRequest(gain.Money)), gain.Money, gain.Things));
        _ = Settle();
    }

    static APIManager.ChangeCurrencyRequest ToRequest(Balances change) => new(change.Cash, change.Gold, change.Gem, change.Xp);

    /// <summary>Whoever has spent the same money on two machines owes it until he has it again.</summary>
    static void ReportEarnings(AccountBook book, bool goesOn = true)
    {
        var expected = Expected(book);
        var news = (CurrencyManager.Wallet - expected).AtMost(expected);
        if (news == default) return;
        GameLog.Info($"[CurrencyManager] Pushing currency: Cash={news.Cash}, Gold={news.Gold}, Gem={news.Gem}, Xp={news.Xp}");
        book.Wishes.Add(new(book.TakeReportKey(), EarnedPath, Write(ToRequest(news)), news) { GoesOn = goesOn });
    }

    /// <summary>What was earned may go to others, whatever was bought before or after: the server must not hear only of the difference.</summary>
    /// <param name="cash">about to be earned or, below 0, spent</param>
    internal static void KeepApart(int cash)
    {
        if (!CanSend || Math.Sign(Unheard.Cash) != -Math.Sign(cash)) return;
        ReportEarnings(Book!);
        _ = Settle();
    }

    /// <summary>Parts and crates are kept like money: the server counts them, and hears by how much this device's player has more or less.</summary>
    static bool ReportThings(AccountBook book)
    {
        if (book.Things is null) return false;
        var expected = new Dictionary<string, int>(book.Things, StringComparer.Ordinal);
        foreach (var wish in book.Wishes)
            if (wish.Path == ThingsPath) Add(expected, wish.Things!);
        var news = Backpack.Compare(Backpack.Now, expected);
        if (news.Count == 0) return false;
        string body = JsonSerializer.Serialize(news), told = $"{RandomNameGenerator.ComputeStableHash(body):x}"; // a copy may have other parts by then
        book.Wishes.Add(new($"{book.Device}.{book.NextReport}.{told}", ThingsPath, body, default, news));
        return true;
    }

    static void Add(Dictionary<string, int> things, Dictionary<string, int> more)
    {
        foreach (var (thing, by) in more) things[thing] = things.GetValueOrDefault(thing) + by;
    }

    /// <summary>Devices that played before the server counted have the most that one of them had: parts that both know must not double.</summary>
    static void HearThings(AccountBook book, Dictionary<string, int> now)
    {
        bool isFirst = book.Things is null;
        var news = Backpack.Compare(now, book.Things ?? Backpack.Now);
        if (news.Count == 0 && !isFirst) return;
        book.Things = now;
        Backpack.Follow(isFirst ? news.Where(static thing => thing.Value > 0).ToDictionary() : news);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        isAskedAgain |= isFirst; // it has not heard of what is only here
    }

    /// <param name="isTaken">by another device: a claim that failed for any other reason is told again, with the next earnings</param>
    static void Close(AccountBook book, Wish wish, bool isDone, bool isTaken = false)
    {
        book.Wishes.Remove(wish);
        bool isClaim = wish.Path.StartsWith(ClaimedPath, StringComparison.Ordinal);
        bool isReport = wish.Path is EarnedPath or FirstPath || isClaim && !isTaken; // which the wallet does not depend on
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

    /// <summary>Tells what was earned, sends all that is open, and hears what there is. Whoever asks meanwhile is served in the next round.</summary>
    public static Task Settle()
    {
        isAskedAgain = true;
        return running.IsCompleted ? running = SettleAll() : running;
    }

    static async Task SettleAll()
    {
        await Task.Yield(); // what a purchase took may come back within the frame
        while (isAskedAgain && CanSend)
        {
            isAskedAgain = false;
            var book = Book!;
            string number = book.NextReport; // a copy of these saves tells things and earnings under it too
            bool hasThings = ReportThings(book);
            ReportEarnings(book);
            if (hasThings && book.NextReport == number) book.TakeReportKey();
            for (int tries = 1; CanSend && Book == book && book.Wishes.Find(static wish => wish.Path.Length > 0) is { } wish;)
                tries = await Send(book, wish, tries) ? 1 : tries + 1;
            if (takenBack.Count > 0) TookBack?.Invoke(takenBack);
            isAskedAgain |= takenBack.Exists(static claim => claim.Things is { Count: > 0 });
            takenBack.Clear();
            if (!CanSend) break;
            var answer = await APIManager.Instance!.GetUserCurrencyAsync();
            if (answer.StatusCode == APIManager.Busy || IsUnderWay(answer) && APIManager.IsRealtimeReady) // a new channel asks by itself
            {
                isAskedAgain = true;
                await APIManager.WaitAsync(APIManager.ApplySmallRetryJitterMs(FirstPause));
            }
            else if (answer is { IsSuccess: true, Data: { } now } && Book == book && !isAskedAgain
                && !CarDeals.IsPriceMoving) // whoever settles the deal asks again
            {
                book.FreeCash = now.FreeCash;
                Hear(book, new(now.Cash, now.Gold, now.Gem, now.Xp));
                if (now.Things is { } things) HearThings(book, things);
                HeardOfPots?.Invoke(now.Pots);
                _ = RaceStake.HearEnds(now.Pots);
            }
        }
        if (CanSend) return;
        foreach (string key in waiting.Keys.ToArray()) Answer(key, new() { Error = "There is no connection." });
    }

    /// <summary>True when it is settled. Its key is on the disk before anybody hears it.</summary>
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
            foreach (var late in book.Wishes.ToArray()) Answer(late.Key, new() { Error = response.Error }); // the others wait behind this one
        await APIManager.WaitAsync(APIManager.ApplySmallRetryJitterMs(Math.Min(FirstPause << Math.Min(tries - 1, 8), LongestPause)));
        return false;
    }

    /// <summary>Nobody waits for the answer any more: the player was told that it is done as soon as the server is back.</summary>
    static void HearLate(Wish wish, APIManager.ApiResponse<string> response)
    {
        bool isPurchase = wish.Path.EndsWith("/buy", StringComparison.Ordinal);
        if (isPurchase) _ = APIManager.Instance!.SyncCarsFromServerToLocalAsync();
        if (!response.IsSuccess && (isPurchase || wish.Path == GiftPath)) CameBack?.Invoke(default(Balances) - wish.Change, response.Reason);
    }

    /// <summary>The server books a key once. What a copy of these saves had not told with it is still to be told, with the next one.</summary>
    static void KeepRest(AccountBook book, Wish wish, string answer)
    {
        if (JsonSerializer.Deserialize<Booked>(answer, APIManager.json)?.Told is not { } told || told == wish.Change) return;
        book.Told += told - wish.Change;
        isAskedAgain = true;
    }

    sealed record Booked(Balances? Told);

    /// <summary>False when nobody waits for it: the game was started anew, or he was told that it takes long.</summary>
    static bool Answer(string key, APIManager.ApiResponse<string> response)
    {
        bool isAwaited = waiting.Remove(key, out var answer);
        answer?.SetResult(response);
        return isAwaited;
    }

    /// <summary>Whatever happened there that the device did not know of, happens to the wallet.</summary>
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
        (running, isAskedAgain, TookBack, CameBack, Overdrawn, HeardOfPots) = (Task.CompletedTask, false, null, null, null, null);
    }
}
