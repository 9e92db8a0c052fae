using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

// Sends the requests to the server, the oldest first, until each is answered.
public static partial class Ledger
{
    const int TriesBeforeAWord = 3; // after that the player is told that there is no answer yet
    const int FirstPause = 1000, LongestPause = 10_000; // milliseconds

    static readonly Dictionary<string, TaskCompletionSource<APIManager.ApiResponse<string>>> waiting = [];
    static Rounds rounds = new();
    static readonly List<Wish> takenBack = []; // claims that were refused in this round; the player is told at its end

    static bool CanSend => CurrencyManager.SyncBalancesToServer && UserDetails.Instance is { Account.IsGuest: false }
        && APIManager.Instance?.HasSession == true;

    /// <summary>
    /// Reports earnings, sends all open requests and fetches the balances. The first round begins after the caller: a failed purchase may still be refunded.
    /// </summary>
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
        for (int tries = 1; CanSend && Book == book && book.Wishes.Find(static wish => wish.Kind != WishKind.Deal) is { } wish;)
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

    /// <summary>
    /// A server error that persists counts as an answer, or the requests behind this one would wait for ever. The transfer of money earned without an account
    /// is the exception: it is retried until it is booked, or refused because the account already has money.
    /// </summary>
    static bool IsAnswered(Wish wish, APIManager.ApiResponse<string> response, int tries) => response.IsSuccess || response.StatusCode == 409
        || wish.Kind != WishKind.FirstMoney
            && (response.StatusCode is 400 or 404 or 405 or 413 or 429 || response.StatusCode == 500 && tries >= TriesBeforeAWord);

    /// <summary>Handles an answer that no caller awaits any more: the player was told that it will be done as soon as the server is back.</summary>
    static void HearLate(Wish wish, APIManager.ApiResponse<string> response)
    {
        bool isPurchase = wish.Kind == WishKind.Purchase;
        if (isPurchase) _ = APIManager.Instance!.SyncCarsFromServerToLocalAsync();
        if (!response.IsSuccess && (isPurchase || wish.Kind == WishKind.Gift)) CameBack?.Invoke(default(Balances) - wish.Change, response.Reason);
    }

    /// <summary>False when no caller is waiting: the game was restarted, or the player was told that it takes longer.</summary>
    static bool Answer(string key, APIManager.ApiResponse<string> response)
    {
        bool isAwaited = waiting.Remove(key, out var answer);
        answer?.SetResult(response);
        return isAwaited;
    }
}
