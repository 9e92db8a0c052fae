using Kestrava.Engine;
using Kestrava.Game.Economy;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>What pays the player only the first time, on whichever of his devices that is.</summary>
public static class FirstTimes
{
    public const string Gift = "gift", Find = "find", Set = "set", Follow = "follow", TrapStar = "trap";

    /// <summary>Some of it was had on another device.</summary>
    public static event Action? Heard;

    static FirstTimes() => Statics.ResetWith(static () => Heard = null);

    static HashSet<string>? Had(string kind) => UserDetails.Instance is not { Data: var data } ? null : kind switch
    {
        Gift => data.CollectedGiftIds,
        Find => data.CollectedCollectibleIds,
        Set => data.CompletedCollectibleSetIds,
        Follow => data.ClaimedSocialFollows,
        TrapStar => data.PaidTrapStars,
        _ => null,
    };

    /// <summary>False when the player has had it.</summary>
    public static bool TryPay(string kind, string id, Action pay)
    {
        if (Had(kind)?.Add(id) != true) return false;
        var before = CurrencyManager.Wallet;
        pay();
        Ledger.NoteClaim($"{kind}/{id}", note: "", CurrencyManager.Wallet - before);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        return true;
    }

    internal static void NotePaid(IEnumerable<string> claims)
    {
        bool isNew = false;
        foreach (string claim in claims)
            if (claim.Split('/', 2) is [var kind, var id]) isNew |= Had(kind)?.Add(id) == true;
        if (!isNew) return;
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        Heard?.Invoke();
    }
}
