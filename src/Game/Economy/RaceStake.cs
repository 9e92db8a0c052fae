using Kestrava.Engine;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A stake as the device keeps it until the player knows what became of it.</summary>
/// <param name="IsRacing">the race has begun, and the money is the winner's</param>
/// <param name="Pot">its name on the server</param>
public sealed record OpenStake(int Cash, bool IsRacing, string Pot);

/// <summary>A race for a pot that the player left behind the finish, before he could read who has won.</summary>
/// <param name="Kind">as what a victory counts</param>
public sealed record UnseenEnd(string Pot, SkillStatType Kind);

/// <summary>
/// The local player's money in a pot: the one place where it is taken and given back. It leaves the wallet at once; what the pot does not show when the
/// race begins comes back. The server keeps the stakes of all, so nobody loses his by being cut off in the middle.
/// </summary>
public sealed class RaceStake
{
    int confirmed, pending; // cash
    OpenStake? kept;

    /// <summary>The pot's name on the server. Only who races for it knows it.</summary>
    public string Pot { get; set; } = "";

    public int Total => confirmed + pending;

    /// <summary>The server has his word on who has won.</summary>
    public bool HasSpoken { get; private set; }

    /// <summary>
    /// True as soon as the server has it, or can't be asked: only then the room hears of it, for whoever cannot pay does not race for the money of others.
    /// What it refuses is in the wallet again, and the player reads why.
    /// </summary>
    public async Task<bool> TryPay(int amount)
    {
        if (amount <= 0) return true;
        if (pending > 0 || !Ledger.CanPayOthers(amount)) return false; // one after the other
        pending = amount;
        Keep();
        var answer = await Tell(Pot, Total, isRacing: false, change: -amount);
        if (answer.IsSuccess || Ledger.IsUnderWay(answer)) return true;
        pending = 0;
        Keep();
        if (answer.Error is not null) InfoToast.Show(answer.Reason, Ledger.RefusalSeconds);
        return false;
    }

    static Task<APIManager.ApiResponse<string>> Tell(string pot, int stake, bool isRacing, int change, string[]? rivals = null) =>
        Ledger.Ask($"/pots/{pot}/stake", new { Cash = stake, IsRacing = isRacing, Rivals = rivals }, Balances.Of(CurrencyType.Cash, change));

    /// <summary>Compares with what the pot shows for this player.</summary>
    /// <param name="isClosed">the race has begun: what is not in the pot by now never will be</param>
    /// <param name="rivals">the ids of all who race for it: the server lets nobody else decide about this stake</param>
    public void Follow(int bet, bool isClosed = false, string[]? rivals = null)
    {
        if (pending > 0)
        {
            if (bet >= Total) (confirmed, pending) = (Total, 0);
            else if (isClosed) GiveBack(ref pending);
        }
        if (!isClosed || kept is not { IsRacing: false }) return;
        Keep(isRacing: true);
        _ = Tell(Pot, Total, isRacing: true, change: 0, rivals);
    }

    /// <summary>The race never began for him, or nobody has won it.</summary>
    public void GiveBackAll()
    {
        if (kept is { IsRacing: true }) Ledger.Claim($"/pots/{Pot}/end", new { UserId = "" }, kept.Cash);
        else
        {
            GiveBack(ref pending);
            GiveBack(ref confirmed);
        }
        Forget();
    }

    /// <summary>This player has seen who has won. The server gives the pot to whom most of them name.</summary>
    public void NameWinner(string userId, int everything = 0)
    {
        if (HasSpoken || Pot.Length == 0) return;
        HasSpoken = true;
        Ledger.Claim($"/pots/{Pot}/end", new { UserId = userId }, everything);
    }

    /// <summary>It belongs to whoever wins.</summary>
    public void LeaveInPot()
    {
        if (!HasSpoken && Pot.Length > 0) Leave(Pot);
        Forget();
    }

    public void TakePot(string winner, int everything)
    {
        NameWinner(winner, everything);
        Forget();
    }

    // ---- a victory that the player did not see

    public static event Action? WonUnseen;

    /// <summary>The server tells it as soon as the pot is paid.</summary>
    public void AwaitEnd(SkillStatType kind)
    {
        UserDetails.Instance?.UnseenEnds.Add(new(Pot, kind)); // saved with the stake
    }

    /// <param name="open">the pots that still hold money of the player</param>
    internal static async Task HearEnds(string[] open)
    {
        if (UserDetails.Instance is not { } details) return;
        foreach (var race in details.UnseenEnds.Where(race => !open.Contains(race.Pot)).ToArray())
        {
            var answer = await APIManager.Instance!.GetPotEndAsync(race.Pot);
            if (!answer.IsSuccess || !details.UnseenEnds.Remove(race)) continue; // asked again with the next news of the purse
            if (answer.Data!.HasWon)
            {
                StatisticsTracker.AddRaceWin(race.Kind, forPot: true);
                WonUnseen?.Invoke();
            }
            await UserDetailsJsonHandler.SaveUserDetails(details);
        }
    }

    static RaceStake() => Statics.ResetWith(static () => WonUnseen = null);

    /// <summary>Nobody waits for his word.</summary>
    static void Leave(string pot) => Ledger.Claim($"/pots/{pot}/leave", new { }, 0);

    void Forget()
    {
        confirmed = pending = 0;
        Keep();
    }

    /// <summary>The room is gone.</summary>
    public void LeaveToServer()
    {
        Keep(isRacing: true);
        if (kept is not null) Settle(kept);
        (confirmed, pending, kept) = (0, 0, null);
    }

    void GiveBack(ref int amount)
    {
        if (amount == 0) return;
        int change = amount;
        amount = 0;
        Keep();
        _ = Tell(Pot, Total, isRacing: false, change);
    }

    // ---- what the device keeps. Wallet and stake change within one frame, so one save holds both.

    void Keep(bool isRacing = false)
    {
        if (UserDetails.Instance is not { } details) return;
        var now = Total > 0 ? new OpenStake(Total, isRacing, Pot) : null;
        if (now == kept) return;
        if (kept is not null) details.OpenStakes.Remove(kept);
        if (now is not null) details.OpenStakes.Add(now);
        kept = now;
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    /// <summary>What a game that was ended in a lobby or a race left open.</summary>
    public static void SettleAll()
    {
        foreach (var stake in UserDetails.Instance?.OpenStakes.ToArray() ?? []) Settle(stake);
    }

    /// <summary>
    /// From a lobby it comes back. Once the race has begun, the others race on for it, also through a new start of the server, which gives it back when
    /// nobody wins.
    /// </summary>
    static void Settle(OpenStake stake)
    {
        UserDetails.Instance!.OpenStakes.Remove(stake);
        if (stake.IsRacing) Leave(stake.Pot);
        else _ = Tell(stake.Pot, 0, isRacing: false, stake.Cash);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
    }
}
