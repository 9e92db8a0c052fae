using Kestrava.Engine;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A stake as it is saved on the device until its outcome is known.</summary>
/// <param name="IsRacing">the race has begun, and the money goes to the winner</param>
/// <param name="Pot">its name on the server</param>
public sealed record OpenStake(int Cash, bool IsRacing, string Pot);

/// <summary>A race for a pot that the player finished but left before the winner was known.</summary>
/// <param name="Kind">the statistic in which a victory counts</param>
public sealed record UnseenEnd(string Pot, SkillStatType Kind);

/// <summary>
/// The local player's money in a pot. Only this class takes it and gives it back. It leaves the wallet at once; whatever the pot does not show when the race
/// begins is returned. The server keeps all stakes, so nobody loses theirs by being disconnected.
/// </summary>
public sealed class RaceStake
{
    int confirmed, pending; // cash
    OpenStake? kept;

    /// <summary>The pot's name on the server, known only to those who race for it.</summary>
    public string Pot { get; set; } = "";

    public int Total => confirmed + pending;

    /// <summary>Whether this player has told the server who won.</summary>
    public bool HasSpoken { get; private set; }

    /// <summary>
    /// True as soon as the server has accepted the stake, or cannot be reached. Only then do the other racers see it, so that nobody races for their money
    /// without paying. A refused stake returns to the wallet, with a message to the player.
    /// </summary>
    public async Task<bool> TryPay(int amount)
    {
        if (amount <= 0) return true;
        if (pending > 0 || !Ledger.CanPayOthers(amount)) return false; // one payment at a time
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

    /// <summary>Compares the stake with what the pot shows for this player.</summary>
    /// <param name="isClosed">the race has begun: what is not in the pot by now never will be</param>
    /// <param name="rivals">user ids of all racers; the server lets only them decide about this stake</param>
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

    /// <summary>For a race that never began for this player, or that nobody has won.</summary>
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

    /// <summary>Tells the server who won, as this player saw it. The pot goes to the player whom most racers name.</summary>
    public void NameWinner(string userId, int everything = 0)
    {
        if (HasSpoken || Pot.Length == 0) return;
        HasSpoken = true;
        Ledger.Claim($"/pots/{Pot}/end", new { UserId = userId }, everything);
    }

    /// <summary>Gives the stake up: it goes to the winner.</summary>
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

    /// <summary>The server reports the winner as soon as the pot is paid out.</summary>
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
            if (!answer.IsSuccess || !details.UnseenEnds.Remove(race)) continue; // asked again at the next update of the balances
            if (answer.Data!.HasWon)
            {
                StatisticsTracker.AddRaceWin(race.Kind, forPot: true);
                WonUnseen?.Invoke();
            }
            await UserDetailsJsonHandler.SaveUserDetails(details);
        }
    }

    static RaceStake() => Statics.ResetWith(static () => WonUnseen = null);

    /// <summary>The server no longer waits for this player to name a winner.</summary>
    static void Leave(string pot) => Ledger.Claim($"/pots/{pot}/leave", new { }, 0);

    void Forget()
    {
        confirmed = pending = 0;
        Keep();
    }

    /// <summary>For when the room no longer exists: the server decides about the stake.</summary>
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

    /// <summary>Settles stakes that were left open because the game ended during a lobby or a race.</summary>
    public static void SettleAll()
    {
        foreach (var stake in UserDetails.Instance?.OpenStakes.ToArray() ?? []) Settle(stake);
    }

    /// <summary>
    /// A stake from a lobby is returned. Once the race has begun, the others keep racing for it, even across a restart of the server, which returns it if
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
