using Kestrava.Engine;
using Kestrava.Game.Economy;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>Rewards that are paid only the first time, counted over all devices of the player.</summary>
public static class FirstTimes
{
    public const string Gift = "gift", Find = "find", Set = "set", Follow = "follow", TrapStar = "trap", EventStar = "event";

    /// <summary>Raised when the server reports rewards that were received on another device.</summary>
    public static event Action? Heard;

    static FirstTimes() => Statics.ResetWith(static () => Heard = null);

    /// <summary>False when it is noted already.</summary>
    static bool Note(string kind, string id) => UserDetails.Instance is { Data: var data } && kind switch
    {
        Gift => data.CollectedGiftIds.Add(id),
        Find => data.CollectedCollectibleIds.Add(id),
        Set => data.CompletedCollectibleSetIds.Add(id),
        Follow => data.ClaimedSocialFollows.Add(id),
        TrapStar => data.PaidTrapStars.Add(id),
        EventStar => id.LastIndexOf('/') is > 0 and var end && int.TryParse(id[(end + 1)..], out int star)
            && UserDetailsJsonHandler.TrySetOfflineEventBestStars(id[..end], star),
        _ => false,
    };

    /// <summary>Everything that the player has received, as the names of its claims.</summary>
    internal static IEnumerable<string> AllOf(PlayerData data) =>
    [
        .. Claims(Gift, data.CollectedGiftIds), .. Claims(Find, data.CollectedCollectibleIds), .. Claims(Set, data.CompletedCollectibleSetIds),
        .. Claims(Follow, data.ClaimedSocialFollows), .. Claims(TrapStar, data.PaidTrapStars),
        .. data.OfflineEventBestStars.SelectMany(static best => Claims(EventStar, Enumerable.Range(1, best.Value).Select(star => $"{best.Key}/{star}"))),
    ];

    static IEnumerable<string> Claims(string kind, IEnumerable<string> ids) => ids.Select(id => $"{kind}/{id}");

    /// <summary>False if the player has received it before.</summary>
    public static bool TryPay(string kind, string id, Action pay) => TryPay(kind, id, () =>
    {
        pay();
        return true;
    });

    /// <param name="pay">returns false when the reward could not be given, such as a car while the disk is full; a set can then be claimed later</param>
    public static bool TryPay(string kind, string id, Func<bool> pay)
    {
        if (!Note(kind, id)) return false;
        var before = Belongings.Now;
        if (!pay())
        {
            if (kind == Set) UserDetails.Instance!.Data.CompletedCollectibleSetIds.Remove(id);
            return false;
        }
        Ledger.NoteClaim($"{kind}/{id}", note: "", Belongings.Now - before);
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        return true;
    }

    internal static void NotePaid(IEnumerable<string> claims)
    {
        bool isNew = false;
        foreach (string claim in claims)
            if (claim.Split('/', 2) is [var kind, var id]) isNew |= Note(kind, id);
        if (!isNew) return;
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        Heard?.Invoke();
    }
}
