using Kestrava.Engine;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>
/// The player's wallet. Every change is saved with the player's document. All changes within one frame are saved together, so a purchase is saved completely or
/// not at all.
/// </summary>
public static class CurrencyManager
{
    const int BackupThresholdGemEquivalent = 20, CashOfAGem = 2000, GoldOfAGem = 4; // unreported changes worth this many gems are sent to the server at once

    public static int Cash { get; set; }
    public static int Gold { get; set; }
    public static int Gem { get; set; }

    public static Balances Wallet => new(Cash, Gold, Gem, UserDetails.Instance?.Progress.Xp ?? 0);

    /// <summary>Whether the server keeps the balances too, as gifts and sales between players require. Switched on at login.</summary>
    public static bool SyncBalancesToServer { get; set; }

    /// <summary>Raised after every change, with the new balance.</summary>
    public static event Action<CurrencyType, int>? OnCurrencyChanged;

    /// <summary>Raised before the player receives money, but not for refunds.</summary>
    public static event Action<CurrencyType, int, RewardHudEventType>? OnCurrencyAdded;

    // ---- questions

    public static string GetCurrencyIcon(CurrencyType type) => type switch
    {
        CurrencyType.Gem => "<sprite=2>",
        CurrencyType.Gold => "<sprite=1>",
        _ => "<sprite=0>",
    };

    public static int GetBalance(CurrencyType type) => type switch
    {
        CurrencyType.Cash => Cash,
        CurrencyType.Gold => Gold,
        CurrencyType.Gem => Gem,
        _ => 0,
    };

    public static bool HasEnough(CurrencyType type, int amount) =>
        amount >= 0 && (amount == 0 || EconomyDebugOptions.InfiniteMoney || GetBalance(type) >= amount);

    public static bool HasEnough(CurrencyCostBundle cost) =>
        EconomyDebugOptions.InfiniteMoney || Cash >= cost.Cash && Gold >= cost.Gold && Gem >= cost.Gem || cost.IsEmpty;

    /// <summary>Which page of the store to open for a player who cannot pay. Cash when nothing is missing.</summary>
    public static CurrencyType GetFirstMissingCurrency(CurrencyCostBundle cost)
    {
        for (var type = CurrencyType.Cash; type <= CurrencyType.Gem; type++)
            if (cost.GetAmount(type) is > 0 and var amount && GetBalance(type) < amount) return type;
        return CurrencyType.Cash;
    }

    // ---- changes

    /// <paramref name="queueServerDelta"/> is false when the server has already deducted the amount itself.
    public static bool TryRemoveCurrency(CurrencyType type, int amount, bool queueServerDelta)
    {
        if (amount < 0) return false;
        if (amount == 0 || EconomyDebugOptions.InfiniteMoney) return true;
        if (!HasEnough(type, amount))
        {
            GameLog.Warn($"[CurrencyManager] Insufficient {type}! Need {amount} but have {GetBalance(type)}");
            return false;
        }
        Change(type, -amount, queueServerDelta);
        return true;
    }

    /// <summary>Removes the whole cost or nothing.</summary>
    public static bool TryRemoveCurrency(CurrencyCostBundle cost)
    {
        if (cost.IsEmpty) return true;
        if (!HasEnough(cost))
        {
            GameLog.Warn($"[CurrencyManager] Insufficient currency! Need {cost.ToFormattedString()} but have "
                + $"<sprite=0> {Cash:N0} <sprite=1> {Gold:N0} <sprite=2> {Gem:N0}");
            return false;
        }
        if (EconomyDebugOptions.InfiniteMoney) return true;
        for (var type = CurrencyType.Cash; type <= CurrencyType.Gem; type++)
            if (cost.GetAmount(type) is > 0 and var amount) Change(type, -amount, queueServerDelta: true);
        return true;
    }

    /// <paramref name="queueServerDelta"/> is false when the server has already credited the amount itself.
    public static void AddCurrency(
        CurrencyType type, int amount, RewardHudEventType eventType = RewardHudEventType.Default, bool queueServerDelta = true)
    {
        if (amount <= 0) return;
        OnCurrencyAdded?.Invoke(type, amount, eventType);
        Change(type, amount, queueServerDelta);
    }

    /// <summary>Returns the price of a purchase that failed.</summary>
    public static void RefundCurrency(CurrencyType type, int amount)
    {
        if (amount > 0 && !EconomyDebugOptions.InfiniteMoney) Change(type, amount, queueServerDelta: true, isRefund: true);
    }

    /// <summary>The balance is clamped instead of overflowing.</summary>
    static void Change(CurrencyType type, int delta, bool queueServerDelta, bool isRefund = false)
    {
        if (type > CurrencyType.Gem) return;
        if (type == CurrencyType.Cash && queueServerDelta && !isRefund) Ledger.KeepApart(delta);
        int before = GetBalance(type);
        Set(type, (int)Math.Clamp((long)before + delta, int.MinValue, int.MaxValue));
        if (!queueServerDelta) Ledger.NoteBooked(Balances.Of(type, GetBalance(type) - before));
        OnCurrencyChanged?.Invoke(type, GetBalance(type));
        SaveLocally();
        if (CanPush && CrossedBackupThreshold) _ = PushCurrencyChangesToServerAsync();
    }

    static void Set(CurrencyType type, int balance)
    {
        if (type == CurrencyType.Cash) Cash = balance;
        else if (type == CurrencyType.Gold) Gold = balance;
        else Gem = balance;
    }

    /// <summary>Applies a combined change to the wallet, such as one that the server has made.</summary>
    internal static void Follow(Balances change)
    {
        var now = Wallet + change;
        if (UserDetails.Instance is { } details) details.Progress.Xp = Math.Max(now.Xp, 0);
        var before = Wallet;
        (Cash, Gold, Gem) = (now.Cash, now.Gold, now.Gem);
        SaveLocally();
        if (now.Cash != before.Cash) OnCurrencyChanged?.Invoke(CurrencyType.Cash, Cash);
        if (now.Gold != before.Gold) OnCurrencyChanged?.Invoke(CurrencyType.Gold, Gold);
        if (now.Gem != before.Gem) OnCurrencyChanged?.Invoke(CurrencyType.Gem, Gem);
    }

    static void SaveLocally()
    {
        if (UserDetails.Instance is not { } details) return;
        (details.Progress.Cash, details.Progress.Gold, details.Progress.Gem) = (Cash, Gold, Gem);
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    // ---- the start, and the server

    /// <summary>Loads the balances from the player's document, whenever a new one is loaded.</summary>
    public static void InitializeBalances(UserDetails? userDetails)
    {
        var saved = userDetails?.Progress ?? new();
        (Cash, Gold, Gem) = (saved.Cash, saved.Gold, saved.Gem);
        GameLog.Info($"[CurrencyManager] Initialized: {Cash} Cash, {Gold} Gold, {Gem} Gem");
    }

    static bool CanPush => SyncBalancesToServer && UserDetails.Instance is { Account.IsGuest: false }
        && APIManager.Instance != null && APIManager.IsLoggedIn;

    /// <summary>Smaller changes wait for the next login, or for the next request that moves money.</summary>
    static bool CrossedBackupThreshold => Ledger.Unheard is var news
        && (Math.Abs((long)news.Cash) >= BackupThresholdGemEquivalent * CashOfAGem
        || Math.Abs((long)news.Gold) >= BackupThresholdGemEquivalent * GoldOfAGem
        || Math.Abs((long)news.Gem) >= BackupThresholdGemEquivalent);

    /// <summary>Reports all changes and fetches the server's balances. True when nothing is left to report.</summary>
    public static async Task<bool> PushCurrencyChangesToServerAsync()
    {
        if (!CanPush) return true;
        await Ledger.Settle();
        return Ledger.Unheard == default;
    }

    static CurrencyManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        Cash = Gold = Gem = 0;
        SyncBalancesToServer = false;
        OnCurrencyChanged = null;
        OnCurrencyAdded = null;
    }
}
