using Kestrava.Game.Backend;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>
/// Pays each claim once, whatever dies in between. Money and progress are two files: the receipt stands in the one with the money, which is always
/// written first, and progress that was not written in time is put right by it at the next start. The server keeps them too, so that each pays once on all
/// devices of an account: their names say what was achieved, not when this device heard of it.
/// </summary>
static class ClaimReceipts
{
    const int Kept = 64; // far more than can be claimed before the progress is written

    public static bool Has(string claim) => UserDetails.Instance?.PaidClaims.Contains(claim) == true;

    /// <param name="note">what another device needs to go on from there; null for what each device pays by itself</param>
    public static bool TryPay(string claim, in ProgressionReward reward, int multiplier, out ProgressionRewardClaimResult claimResult, string? note = "")
    {
        var before = Belongings.Now;
        var receipts = UserDetails.Instance?.PaidClaims;
        receipts?.Add(claim); // first, for a won car is written at once
        if (!reward.TryGrant(multiplier, out claimResult))
        {
            receipts?.Remove(claim);
            return false;
        }
        if (note is not null) Ledger.NoteClaim(claim, note, Belongings.Now - before);
        receipts?.RemoveRange(0, Math.Max(0, receipts.Count - Kept));
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        return true;
    }

    /// <summary>With each login: what was claimed on another device is done here too.</summary>
    public static void Hear(List<APIManager.PaidClaim> claims)
    {
        CarDeals.HearSales(claims.Select(static claim => claim.Name));
        if (!APIManager.HasNetworkTime)
        {
            APIManager.OnNetworkTimeReady += () => Hear(claims); // a streak goes by it
            return;
        }
        var names = claims.Select(static claim => claim.Name).ToHashSet();
        FirstTimes.NotePaid(names);
        ProgressionManager.Instance?.NotePaid(names);
        DailyTasksManager.Instance?.NotePaid(names);
        foreach (var claim in claims)
            if (claim.Note.Length == 0) continue;
            else if (claim.Name.Split('/') is [CrateService.FreeClaim, var crate, _]) CrateService.GoOnFrom(crate, claim.Note);
            else DailyRewardsManager.Instance?.GoOnFrom(claim.Note);
    }
}
