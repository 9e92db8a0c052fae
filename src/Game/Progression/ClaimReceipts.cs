using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

/// <summary>
/// Pays each claim once, whatever dies in between. Money and progress are two files: the receipt stands in the one with the money, which is always
/// written first, and progress that was not written in time is put right by it at the next start.
/// </summary>
static class ClaimReceipts
{
    const int Kept = 64; // far more than can be claimed before the progress is written

    public static bool Has(string claim) => UserDetails.Instance?.PaidClaims.Contains(claim) == true;

    public static bool TryPay(string claim, in ProgressionReward reward, int multiplier, out ProgressionRewardClaimResult claimResult)
    {
        var receipts = UserDetails.Instance?.PaidClaims;
        receipts?.Add(claim); // first, for a won car is written at once
        if (!reward.TryGrant(multiplier, out claimResult))
        {
            receipts?.Remove(claim);
            return false;
        }
        receipts?.RemoveRange(0, Math.Max(0, receipts.Count - Kept));
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
        return true;
    }
}
