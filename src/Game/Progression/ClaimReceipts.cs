using Kestrava.Game.Backend;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>
/// Makes sure that each reward is paid only once, even if the game dies in between. Money and progress are saved in two files. The receipt is in the one with
/// the money, which is always written first; progress that was not saved in time is corrected from it at the next start. The server keeps the receipts too, so
/// that each reward is paid once across all devices of an account. A receipt is therefore named after what was achieved, not after the time.
/// </summary>
static class ClaimReceipts
{
    const int Kept = 64; // far more than can be claimed before the progress is written

    public static bool Has(string claim) => UserDetails.Instance?.PaidClaims.Contains(claim) == true;

    /// <param name="note">what another device needs in order to continue from there; null for rewards that each device pays separately</param>
    public static bool TryPay(string claim, in ProgressionReward reward, int multiplier, out ProgressionRewardClaimResult claimResult, string? note = "")
    {
        var before = Belongings.Now;
        var receipts = UserDetails.Instance?.PaidClaims;
        receipts?.Add(claim); // added first, because a car that is won is saved at once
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

    /// <summary>Called at each login: marks what was claimed on other devices as done here too.</summary>
    public static void Hear(List<APIManager.PaidClaim> claims)
    {
        CarDeals.HearSales(claims.Select(static claim => claim.Name));
        if (!APIManager.HasNetworkTime)
        {
            APIManager.OnNetworkTimeReady += () => Hear(claims); // the streak depends on the time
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
