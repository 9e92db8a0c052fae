using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>A stake as the device keeps it until the player knows what became of it.</summary>
/// <param name="ServerLife">of the server whose room has the pot</param>
/// <param name="IsRacing">the race has begun, and the money is the winner's</param>
public sealed record OpenStake(int Cash, string ServerLife, bool IsRacing);

/// <summary>
/// The local player's money in a pot: the one place where it is taken and given back. It leaves the wallet at once; what the pot does not show after some
/// seconds comes back. A game that is ended in the middle finds it at its next start.
/// </summary>
public sealed class RaceStake
{
    const float ConfirmationTimeoutSeconds = 8;

    readonly string serverLife = APIManager.Server.Life;
    int confirmed, pending; // cash
    double pendingSince;
    OpenStake? kept;

    public int Total => confirmed + pending;

    /// <summary>False, with a word to the player, when he has too little.</summary>
    public static bool CanPay(int amount)
    {
        if (amount <= 0 || CurrencyManager.HasEnough(CurrencyType.Cash, amount)) return true;
        if (InfoToast.Instance != null) InfoToast.Show(InfoToast.ToastId.NotEnoughCash);
        return false;
    }

    public bool TryPay(int amount)
    {
        if (amount <= 0) return true;
        if (pending > 0 || !CanPay(amount) || !CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, amount, queueServerDelta: true)) return false; // one after the other
        (pending, pendingSince) = (amount, Clock.UnscaledTime);
        Keep();
        return true;
    }

    /// <summary>Compares with what the pot shows for this player.</summary>
    /// <param name="isClosed">the race has begun: what is not in the pot by now never will be</param>
    public void Follow(int bet, bool isClosed = false)
    {
        if (pending > 0)
        {
            if (bet >= Total) (confirmed, pending) = (Total, 0);
            else if (isClosed || Clock.UnscaledTime - pendingSince >= ConfirmationTimeoutSeconds) GiveBack(ref pending);
        }
        if (isClosed) Keep(isRacing: true);
    }

    /// <summary>The race goes on without him, or never began.</summary>
    public void GiveBackAll()
    {
        GiveBack(ref pending);
        GiveBack(ref confirmed);
    }

    /// <summary>It belongs to whoever wins.</summary>
    public void LeaveInPot()
    {
        confirmed = pending = 0;
        Keep();
    }

    /// <summary>The room is gone.</summary>
    public void LeaveToServer()
    {
        Keep(isRacing: true);
        if (kept is not null) _ = Settle(kept);
        (confirmed, pending, kept) = (0, 0, null);
    }

    void GiveBack(ref int amount)
    {
        CurrencyManager.RefundCurrency(CurrencyType.Cash, amount);
        amount = 0;
        Keep();
    }

    // ---- what the device keeps. Wallet and stake change within one frame, so one save holds both.

    void Keep(bool isRacing = false)
    {
        if (UserDetails.Instance is not { } details) return;
        var now = Total > 0 ? new OpenStake(Total, serverLife, isRacing) : null;
        if (now == kept) return;
        if (kept is not null) details.OpenStakes.Remove(kept);
        if (now is not null) details.OpenStakes.Add(now);
        kept = now;
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    /// <summary>What a game that was ended in a lobby or a race left open.</summary>
    public static void SettleAll()
    {
        foreach (var stake in UserDetails.Instance?.OpenStakes.ToArray() ?? []) _ = Settle(stake);
    }

    /// <summary>
    /// From a lobby it comes back. Once the race has begun, the others race on for it, if the server is still the one that it was; a new one ended the
    /// race for everybody.
    /// </summary>
    static async Task Settle(OpenStake stake)
    {
        if (stake.IsRacing)
            for (int answers = APIManager.Server.Answers; APIManager.Server.Answers == answers;) await Task.Yield();
        if (UserDetails.Instance is not { } details || !details.OpenStakes.Remove(stake)) return;
        if (!stake.IsRacing || stake.ServerLife.Length > 0 && stake.ServerLife != APIManager.Server.Life) CurrencyManager.RefundCurrency(CurrencyType.Cash, stake.Cash);
        await UserDetailsJsonHandler.SaveUserDetails(details);
    }
}
