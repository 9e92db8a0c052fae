using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Economy;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Events.Online;

/// <summary>
/// The local player's money in a pot: the one place where it is taken and given back. It leaves the wallet at once; what the pot does not show after some
/// seconds comes back.
/// </summary>
public sealed class RaceStake
{
    const float ConfirmationTimeoutSeconds = 8;

    readonly string serverLife = APIManager.Server.Life;
    int confirmed, pending; // cash
    double pendingSince;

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
        return true;
    }

    /// <summary>Compares with what the pot shows for this player.</summary>
    /// <param name="isClosed">the race has begun: what is not in the pot by now never will be</param>
    public void Follow(int bet, bool isClosed = false)
    {
        if (pending == 0) return;
        if (bet >= Total) (confirmed, pending) = (Total, 0);
        else if (isClosed || Clock.UnscaledTime - pendingSince >= ConfirmationTimeoutSeconds) GiveBack(ref pending);
    }

    /// <summary>The race goes on without him, or never began.</summary>
    public void GiveBackAll()
    {
        GiveBack(ref pending);
        GiveBack(ref confirmed);
    }

    /// <summary>It belongs to whoever wins.</summary>
    public void LeaveInPot() => confirmed = pending = 0;

    /// <summary>
    /// The room is gone. If its server comes back as the one that it was, the others raced on, and the money is theirs. A new one ended the race for
    /// everybody.
    /// </summary>
    public void LeaveToServer()
    {
        if (Total > 0 && serverLife.Length > 0) _ = GiveBackIfNew(Total, serverLife);
        LeaveInPot();
    }

    static async Task GiveBackIfNew(int amount, string life)
    {
        for (int answers = APIManager.Server.Answers; APIManager.Server.Answers == answers;) await Task.Yield();
        if (APIManager.Server.Life != life) GiveBack(ref amount);
    }

    static void GiveBack(ref int amount)
    {
        if (amount > 0) CurrencyManager.RefundCurrency(CurrencyType.Cash, amount);
        amount = 0;
    }
}
