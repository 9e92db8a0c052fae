/*
 * Converts the distance of a jump into money and XP, with a preview that uses the same formula and
 * minimum as the payout.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Game.Economy;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Driving.Detectors;

// Rewards for jumps.
public sealed partial class JumpDetector
{
    public float moneyPerMeter = 2, xpPerMeter = 0.2f;
    public float minAirDistanceForReward = 5; // metres
    public float rewardSoftcapMeters = 250, rewardSoftcapCompressionFactor = 0.25f;

    public float GetEffectiveDistance(float rawMeters) => SoftCap.Apply(rawMeters, rewardSoftcapMeters, rewardSoftcapCompressionFactor);

    public int GetJumpCashPreview(float meters) =>
        _suppressRewardForCurrentJump || meters < minAirDistanceForReward ? 0 : Maths.RoundToInt(GetEffectiveDistance(meters) * moneyPerMeter);

    public static Reward BuildReward(int cashEarned, int xpEarned) => new(cashEarned, 0, 0, xpEarned);

    /// <summary>
    /// Does not check for suppression itself: TellChange does so before calling it on landing.
    /// </summary>
    public void GiveMoneyForJump()
    {
        if (CurrentAirDistance < minAirDistanceForReward || !_carManager.IsDrivenHere) return;
        float metres = GetEffectiveDistance(CurrentAirDistance);
        // 100 effective metres give 200 money and 20 XP.
        BuildReward(Maths.RoundToInt(metres * moneyPerMeter), Maths.RoundToInt(metres * xpPerMeter)).Apply(RewardHudEventType.Jump);
        // Records use the real distance, not the effective one.
        StatisticsTracker.TryUpdateJumpStreak(CurrentAirDistance);
        StatisticsTracker.AddJump(1);
    }
}
