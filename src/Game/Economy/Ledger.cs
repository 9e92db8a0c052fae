using System.Text.Json;
using Kestrava.Engine;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>
/// Keeps the wallet in step with the account on the server. The book holds the balances that the server last reported; any other difference to the wallet has
/// not been reported yet. Every request that moves money is saved with its key before it is sent, and is retried until it is answered, even after a restart;
/// the key makes sure that the server executes it only once. So the wallet always equals the server's balances plus what is still unreported.
/// </summary>
public static partial class Ledger
{
    /// <summary>Shown to the player while the server does not answer.</summary>
    public const string UnderWay = "No answer yet. It will be done when the server is back.";
    public const float UnderWaySeconds = 4, RefusalSeconds = 4;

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
    static int CashForOthers(Wish wish) => wish.Kind switch
    {
        WishKind.FirstMoney => 0,
        WishKind.Earnings or WishKind.Claim => Math.Max(wish.Change.Cash, 0),
        _ => wish.Change.Cash,
    };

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
        else book.Wishes.Add(new(NewKey(book), Wish.FirstPath, Write(new { all.Cash, all.Gold, all.Gem, all.Xp, claims = PaidClaims }), all));
    }

    /// <summary>Rewards that can be had only once and are already paid into the wallet.</summary>
    static string[] PaidClaims => [.. FirstTimes.AllOf(UserDetails.Instance!.Data), .. UserDetails.Instance.PaidClaims];

    /// <summary>Old saves may contain stars and finds that the server does not know of; the player's other devices would pay for them again.</summary>
    static void TellPaidClaims(AccountBook book)
    {
        if (!book.Wishes.Exists(static wish => wish.Kind == WishKind.PaidClaims))
            book.Wishes.Add(new(NewKey(book), Wish.PaidPath, Write(PaidClaims), default));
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

    // ---- requests

    /// <summary>Neither done nor refused yet: the request is retried until the server answers, and its money stays set aside.</summary>
    public static bool IsUnderWay(APIManager.IApiResponse response) => response.StatusCode == 0;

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
        string path = $"{Wish.ClaimedPath}{Uri.EscapeDataString(name)}&note={Uri.EscapeDataString(note)}";
        book.Wishes.Add(new(NewKey(book), path, Write(ToRequest(gain.Money)), gain.Money, gain.Things));
        _ = Settle();
    }

    /// <param name="isTaken">another device had it first; a claim that failed for any other reason is reported with the next earnings</param>
    static void Close(AccountBook book, Wish wish, bool isDone, bool isTaken = false)
    {
        book.Wishes.Remove(wish);
        isTaken &= wish.Kind == WishKind.Claim;
        bool isReport = wish.Kind is WishKind.FirstMoney or WishKind.Earnings or WishKind.Claim; // the wallet keeps this money even if the report fails
        if (isDone) book.FreeCash += CashForOthers(wish);
        if (isDone || wish.Kind == WishKind.FirstMoney) book.Told += wish.Change;
        else if (!isReport || isTaken) CurrencyManager.Follow(default(Balances) - wish.Change);
        if (isDone && wish.Kind == WishKind.Things) Add(book.Things!, wish.Things!);
        if (isTaken)
        {
            Belongings.TakeBack(wish.Things ?? []);
            takenBack.Add(wish);
        }
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
    }

    static string NewKey(AccountBook book) => $"{book.Device}.{AccountBook.NewNumber()}";
    static string Write(object payload) => JsonSerializer.Serialize(payload, payload.GetType(), APIManager.json);

    static Ledger() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        waiting.Clear();
        takenBack.Clear();
        rounds = new();
        (TookBack, CameBack, Overdrawn, HeardOfPots) = (null, null, null, null);
    }
}
