namespace Kestrava.Game.Economy;

enum WishKind
{
    FirstMoney, // earned without an account
    Earnings, // earned and spent since
    Claim, // a reward that an account can have only once
    PaidClaims, // the names of all such rewards that the wallet already contains
    Things, // changes of the backpack
    Gift, Purchase, // money for another player
    Pot, // a stake or a payout
    Deal, // money that is set aside
}

/// <summary>A request that changes this player's money or parts on the server, kept until it is answered.</summary>
/// <param name="Path">empty when it is settled elsewhere, see <see cref="CarDeals"/></param>
/// <param name="Change">of the balances; already applied to the wallet</param>
/// <param name="Things">received together with the money, see <see cref="Belongings"/>, or the change of the backpack</param>
public sealed record Wish(string Key, string Path, string Body, Balances Change, Dictionary<string, int>? Things = null)
{
    /// <summary>
    /// Covers earnings since the game started. A copy of the saves on another device may have reported part of them already, under the same key.
    /// </summary>
    public bool GoesOn { get; init; }

    internal const string EarnedPath = "/users/me/currency/change", ClaimedPath = EarnedPath + "?claim=", FirstPath = "/users/me/currency/set";
    internal const string PaidPath = "/users/me/claims", ThingsPath = "/users/me/things", GiftPath = "/users/me/send-money";

    internal WishKind Kind => Path switch
    {
        "" => WishKind.Deal,
        EarnedPath => WishKind.Earnings,
        FirstPath => WishKind.FirstMoney,
        PaidPath => WishKind.PaidClaims,
        ThingsPath => WishKind.Things,
        GiftPath => WishKind.Gift,
        _ when Path.StartsWith(ClaimedPath, StringComparison.Ordinal) => WishKind.Claim,
        _ when Path.EndsWith("/buy", StringComparison.Ordinal) => WishKind.Purchase,
        _ => WishKind.Pot,
    };
}
