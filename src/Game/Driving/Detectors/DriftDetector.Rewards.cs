/*
 * Converts the points of a finished drift combo into money and XP. The preview and the payout
 * share GetEffectivePoints and the same minimum, so the cash shown matches the cash paid.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Game.Economy;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Driving.Detectors;

// Rewards for the points of a drift, which the HUD counts.
public sealed partial class DriftDetector
{
    public float moneyPerPoint = 0.15f, xpPerPoint = 0.015f;
    public int minPointsForReward = 25;
    public float rewardSoftcapPoints = 10000, rewardSoftcapCompressionFactor = 0.25f;

    public float GetEffectivePoints(int rawPoints) => SoftCap.Apply(rawPoints, rewardSoftcapPoints, rewardSoftcapCompressionFactor);

    public int GetComboCashPreview(int points) => points < minPointsForReward ? 0 : Maths.RoundToInt(GetEffectivePoints(points) * moneyPerPoint);

    public static Reward BuildReward(int cashEarned, int xpEarned) => new(cashEarned, 0, 0, xpEarned);

    public void HandleDriftComboEnded(int finalPoints, float totalDriftTime)
    {
        if (!_carManager.HasRuntimeStateAuthority || finalPoints < minPointsForReward) return;
        int cash = GetComboCashPreview(finalPoints);
        // XP is rounded separately from cash: 30 effective points give 0.45, which rounds to no
        // XP.
        BuildReward(cash, Maths.RoundToInt(GetEffectivePoints(finalPoints) * xpPerPoint)).Apply(RewardHudEventType.Drift);
        StatisticsTracker.AddDriftCombo();
        // A combo whose cash rounds to 0 is still counted above.
        if (cash > 0) StatisticsTracker.AddDriftCash(cash);
    }
}
