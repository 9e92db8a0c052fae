using Kestrava.Game.Adverts;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Events.Offline;

// A star pays once, the first time that it is reached. Money and stars are settled together, when the player leaves the result.
public sealed partial class OfflineEventUIController
{
    const string DoubleRewardPlacement = "event_double_reward";
    const float DoubleReward = 2, MostMultiplied = 10;

    int _lastEarnedStars;
    float _pendingMultiplier = 1;
    bool _rewardGranted = true;

    public bool doubleScalesNonCashRewards = true;

    public static Reward ResolveTierReward(EventSceneRegistry.Binding? binding, int tier) => OfflineLevelSelectController.ResolveTierReward(binding, tier);

    /// <summary>The part of these stars' rewards that has not been paid yet.</summary>
    public static Reward ResolveDeltaReward(EventSceneRegistry.Binding? binding, int earnedStars)
    {
        var sum = default(Reward);
        if (binding is null) return sum;
        int best = UserDetailsJsonHandler.GetOfflineEventBestStars(binding.EventKey);
        for (int tier = best + 1; tier <= Math.Min(earnedStars, OfflineRewardDefinition.MostStars); tier++)
            sum = sum.WithAdditional(ResolveTierReward(binding, tier));
        return sum;
    }

    void GrantPendingReward(EventSceneRegistry.Binding? binding)
    {
        if (binding is null || _rewardGranted) return;
        (_rewardGranted, _pendingMultiplier) = (true, 1);
        PayOpenPrizes();
    }

    // ---- rewards of the open result, saved in case the game crashes

    void KeepPrizesOpen(EventSceneRegistry.Binding binding)
    {
        if (UserDetails.Instance is not { } player) return;
        player.OpenPrizes.RemoveAll(prize => prize.EventKey == binding.EventKey); // an advert may have raised them since
        for (int star = UserDetailsJsonHandler.GetOfflineEventBestStars(binding.EventKey) + 1; star <= _lastEarnedStars; star++)
        {
            var reward = ResolveTierReward(binding, star).Scaled(_pendingMultiplier, doubleScalesNonCashRewards);
            player.OpenPrizes.Add(new(binding.EventKey, star, reward.Cash, reward.Gold, reward.Gem, reward.Xp));
        }
        UserDetailsJsonHandler.SaveUserDetails(player);
    }

    /// <summary>Called when the result is closed, or at the next start after a crash.</summary>
    public static void PayOpenPrizes()
    {
        if (UserDetails.Instance is not { OpenPrizes: { Count: > 0 } prizes } player) return;
        foreach (var prize in prizes)
            FirstTimes.TryPay(FirstTimes.EventStar, $"{prize.EventKey}/{prize.Stars}", new Reward(prize.Cash, prize.Gold, prize.Gem, prize.Xp).Apply);
        prizes.Clear();
        UserDetailsJsonHandler.SaveUserDetails(player);
    }

    // ---- doubled by an advert

    bool WouldDoubleChangeReward(Reward reward) => !reward.IsEmpty && AdsManager.IsRewardedAdAvailable
        && (reward.Cash >= 1 || doubleScalesNonCashRewards && (reward.Gem >= 1 || reward.Xp > 0));

    void HandleCompletionDoubleReward()
    {
        var reward = ResolveDeltaReward(_lastCompletedBinding, _lastEarnedStars);
        AdsManager.ShowRewardedAd(DoubleRewardPlacement, () => HandleDoubleRewardAdGranted(reward), static () => { });
    }

    void HandleDoubleRewardAdGranted(Reward reward)
    {
        if (_rewardGranted) PayOnceMore(reward);
        if (_lastCompletedBinding is not { } binding) return;
        DoubleRewardRequested?.Invoke(binding);
        if (!ScheduleRewardMultiplier(binding, DoubleReward)) return;
        KeepPrizesOpen(binding);
        completionView.DisableDoubleRewardButton();
        completionView.ShowReward(ResolveDeltaReward(binding, _lastEarnedStars).Scaled(_pendingMultiplier, doubleScalesNonCashRewards));
    }

    /// <summary>For a reward that was already paid because the connection was lost during the advert.</summary>
    void PayOnceMore(Reward reward)
    {
        var rest = doubleScalesNonCashRewards ? reward : new(reward.Cash, 0, 0, 0);
        rest.Apply();
        if (GameState.IsInMenu) InfoToast.Show($"+{rest.ToInlineText()}"); // on the road the HUD shows it
    }

    bool ScheduleRewardMultiplier(EventSceneRegistry.Binding binding, float requestedMultiplier)
    {
        if (_rewardGranted || !WouldDoubleChangeReward(ResolveDeltaReward(binding, _lastEarnedStars))) return false;
        _pendingMultiplier = MathF.Max(_pendingMultiplier, Math.Clamp(requestedMultiplier, 1, MostMultiplied));
        return true;
    }
}
