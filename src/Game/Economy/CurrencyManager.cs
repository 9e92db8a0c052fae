using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>
/// The player's wallet. Every change is saved with the player's document; what happens within one frame is saved together, so a purchase is
/// there whole or not at all.
/// </summary>
public static class CurrencyManager
{
    const int BackupThresholdGemEquivalent = 20, CashOfAGem = 2000, GoldOfAGem = 4; // when the server hears of it

    static int _cashDelta, _goldDelta, _gemDelta, _lastPushedXp;
    static bool _pushInFlight;
    static Task<bool> _push = Task.FromResult(true);

    public static int Cash { get; set; }
    public static int Gold { get; set; }
    public static int Gem { get; set; }

    /// <summary>Lets the server keep a copy of the balances, for gifts and purchases between players. A login switches it on.</summary>
    public static bool SyncBalancesToServer { get; set; }

    /// <summary>After every change, with the new balance.</summary>
    public static event Action<CurrencyType, int>? OnCurrencyChanged;

    /// <summary>The player is about to be given something. Refunds don't count.</summary>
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

    /// <summary>The page of the store that helps. Cash when nothing is missing.</summary>
    public static CurrencyType GetFirstMissingCurrency(CurrencyCostBundle cost)
    {
        for (var type = CurrencyType.Cash; type <= CurrencyType.Gem; type++)
            if (cost.GetAmount(type) is > 0 and var amount && GetBalance(type) < amount) return type;
        return CurrencyType.Cash;
    }

    // ---- changes

    /// <summary>Without <paramref name="queueServerDelta"/> for what the server has already taken by itself.</summary>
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

    /// <summary>All of it or nothing.</summary>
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

    /// <summary>Without <paramref name="queueServerDelta"/> for what the server has already given by itself.</summary>
    public static void AddCurrency(
        CurrencyType type, int amount, RewardHudEventType eventType = RewardHudEventType.Default, bool queueServerDelta = true)
    {
        if (amount <= 0) return;
        OnCurrencyAdded?.Invoke(type, amount, eventType);
        Change(type, amount, queueServerDelta);
    }

    /// <summary>Gives back what a purchase took that did not come about.</summary>
    public static void RefundCurrency(CurrencyType type, int amount)
    {
        if (amount > 0 && !EconomyDebugOptions.InfiniteMoney) Change(type, amount, queueServerDelta: true);
    }

    /// <summary>A balance stops at the largest number there is.</summary>
    static void Change(CurrencyType type, int delta, bool queueServerDelta)
    {
        int before = GetBalance(type), after = (int)Math.Clamp((long)before + delta, int.MinValue, int.MaxValue);
        int queued = queueServerDelta ? after - before : 0;
        switch (type)
        {
            case CurrencyType.Cash: (Cash, _cashDelta) = (after, _cashDelta + queued); break;
            case CurrencyType.Gold: (Gold, _goldDelta) = (after, _goldDelta + queued); break;
            case CurrencyType.Gem: (Gem, _gemDelta) = (after, _gemDelta + queued); break;
            default: return;
        }
        OnCurrencyChanged?.Invoke(type, after);
        SaveLocally();
        if (!_pushInFlight && CanPush && CrossedBackupThreshold) _ = PushCurrencyChangesToServerAsync();
    }

    static void SaveLocally()
    {
        if (UserDetails.Instance is not { } details) return;
        (details.Progress.Cash, details.Progress.Gold, details.Progress.Gem) = (Cash, Gold, Gem);
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    // ---- the start, and the copy on the server

    /// <summary>Takes the balances over from the player's document, whenever a new one is loaded.</summary>
    public static void InitializeBalances(UserDetails? userDetails)
    {
        var saved = userDetails?.Progress ?? new() { Xp = 0 };
        (Cash, Gold, Gem, _lastPushedXp) = (saved.Cash, saved.Gold, saved.Gem, saved.Xp);
        _cashDelta = _goldDelta = _gemDelta = 0;
        GameLog.Info($"[CurrencyManager] Initialized: {Cash} Cash, {Gold} Gold, {Gem} Gem");
    }

    /// <summary>
    /// What the server's copy lacks, reckoned anew at each login. So a change whose sending was cut off counts once all the same.
    /// </summary>
    public static void MeasureAgainstServer(long cash, long gold, long gem, int xp)
    {
        (_cashDelta, _goldDelta, _gemDelta, _lastPushedXp) = (Lack(Cash, cash), Lack(Gold, gold), Lack(Gem, gem), xp);
        _ = PushCurrencyChangesToServerAsync();
    }

    static int Lack(int here, long there) => (int)Math.Clamp(here - there, int.MinValue, int.MaxValue);

    static bool CanPush => SyncBalancesToServer && UserDetails.Instance is { Account.IsGuest: false }
        && APIManager.Instance != null && APIManager.IsLoggedIn;

    static bool CrossedBackupThreshold =>
        Math.Abs((long)_cashDelta) >= BackupThresholdGemEquivalent * CashOfAGem
        || Math.Abs((long)_goldDelta) >= BackupThresholdGemEquivalent * GoldOfAGem
        || Math.Abs((long)_gemDelta) >= BackupThresholdGemEquivalent;

    /// <summary>What does not arrive is sent again with the next change that is large enough.</summary>
    public static Task<bool> PushCurrencyChangesToServerAsync() => _pushInFlight ? _push : _push = PushAsync();

    static async Task<bool> PushAsync()
    {
        if (!CanPush) return true;
        var (cash, gold, gem, xp) = (_cashDelta, _goldDelta, _gemDelta, UserDetails.Instance!.Progress.Xp - _lastPushedXp);
        if (cash == 0 && gold == 0 && gem == 0 && xp == 0) return true;
        (_cashDelta, _goldDelta, _gemDelta, _pushInFlight) = (0, 0, 0, true);
        GameLog.Info($"[CurrencyManager] Pushing currency: Cash={cash}, Gold={gold}, Gem={gem}, Xp={xp}");
        var response = await APIManager.Instance!.ChangeUserCurrencyAsync(cash, gold, gem, xp);
        _pushInFlight = false;
        if (response.IsSuccess)
        {
            _lastPushedXp += xp;
            return true;
        }
        GameLog.Warn($"[CurrencyManager] Failed to push currency: {response.Error}");
        (_cashDelta, _goldDelta, _gemDelta) = (_cashDelta + cash, _goldDelta + gold, _gemDelta + gem);
        return false;
    }

    static CurrencyManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        Cash = Gold = Gem = _cashDelta = _goldDelta = _gemDelta = _lastPushedXp = 0;
        SyncBalancesToServer = _pushInFlight = false;
        OnCurrencyChanged = null;
        OnCurrencyAdded = null;
    }
}
