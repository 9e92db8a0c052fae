/*
 * Pays advert rewards from a list, one after another, until the window ends and the count returns
 * to zero. BeginClaim fixes a reward and its receipt, TryPay pays that claim later, and TryClaim
 * does both at once. The receipt joins the end of the window to the number of the reward, and a
 * receipt that is already known is not paid again. Day index, count and end of window live in the
 * saved data that Created loads, and EnsureStateCurrent renews them whenever a property is read or
 * the network time arrives.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using static Kestrava.Game.Progression.ProgressPanelRefreshWindowId;

namespace Kestrava.Game.Progression;

/// <summary>What an advert pays at its end, and the receipt for it.</summary>
public readonly record struct WatchClaim(ProgressionReward Reward, string Receipt);

/// <summary>Each advert that is watched to its end pays the next reward of a short list, which starts again with every window.</summary>
[ExecutionOrder(-50)]
[OnlyOne(Second.GoesAlone, "[WatchRewardsManager] Duplicate instance detected. Destroying the new one.")]
public sealed class WatchRewardsManager : Component
{
    public WatchRewardDatabase? database;

    WatchRewardData? _data;

    public static WatchRewardsManager? Instance => Only<WatchRewardsManager>.Living;
    public static event Action<WatchRewardsManager>? OnReady;
    public event Action? OnChanged;

    protected override void Created()
    {
        APIManager.OnNetworkTimeReady += HandleNetworkTime;
        if (database is null) GameLog.Error("[WatchRewardsManager] No WatchRewardDatabase assigned; watch rewards will be unavailable.");
        // If the saved count is behind the receipts, it moves past each number already paid: count
        // 2 with receipts for 2 and 3 becomes 4. This comes before the refresh because the
        // receipts contain the saved RefreshAtUtc.
        _data = ProgressionJsonHandler.GetData().WatchRewards;
        while (ClaimReceipts.Has(ReceiptOf(_data.ClaimedCount))) _data.ClaimedCount++;
        EnsureStateCurrent(emitChangedEvent: false);
        if (HasRewardData) OnReady?.Invoke(this);
    }

    /// <summary>
    /// The static event would otherwise keep calling, and holding, a destroyed component.
    /// </summary>
    protected override void Destroyed() => APIManager.OnNetworkTimeReady -= HandleNetworkTime;

    void HandleNetworkTime()
    {
        if (HasRewardData) RefreshRewardsIfNeeded();
    }

    // ---- what is there

    public bool HasRewardData => _data is not null && database is { DayCount: > 0 };
    public bool IsRuntimeReady => HasRewardData;
    public int CurrentRewardDayIndex => HasRewardData ? Math.Clamp(Current!.RewardDayIndex, 0, database!.DayCount - 1) : 0;
    public int CurrentRewardCount => database?.GetRewardCount(CurrentRewardDayIndex) ?? 0;
    public int ClaimedCount => Math.Clamp(Current?.ClaimedCount ?? 0, 0, CurrentRewardCount);
    public TimeSpan TimeUntilRefresh => Current?.TimeUntilRefresh ?? TimeSpan.Zero;
    public bool CanClaimReward => TryGetReward(ClaimedCount, out _);

    public bool TryGetReward(int rewardIndex, out ProgressionReward reward)
    {
        reward = HasRewardData ? database!.GetReward(CurrentRewardDayIndex, rewardIndex) : default;
        return !reward.IsEmpty;
    }

    WatchRewardData? Current
    {
        // Reading a property can therefore start a new window and save it. It raises no OnChanged,
        // so a handler of that event can read the properties without setting it off again.
        get
        {
            EnsureStateCurrent(emitChangedEvent: false);
            return _data;
        }
    }

    // ---- claiming

    string ReceiptOf(int number) => $"watch/{_data!.RefreshAtUtc}/{number}";

    /// <summary>The reward for an advert that begins now.</summary>
    public WatchClaim? BeginClaim() => TryGetReward(ClaimedCount, out var reward) ? new(reward, ReceiptOf(ClaimedCount)) : null;

    public bool TryClaim(out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        return BeginClaim() is { } claim && TryPay(claim, out claimResult);
    }

    /// <summary>A promised reward stays valid even if the next window has begun during the advert.</summary>
    public bool TryPay(WatchClaim claim, out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        // Reading the count renews the window first, so the receipt below is compared with the
        // window of now. A claim from an earlier window is still paid, but the count of the new
        // one stays at 0.
        int next = ClaimedCount;
        bool isOfThisWindow = claim.Receipt == ReceiptOf(next);
        if (ClaimReceipts.Has(claim.Receipt) || !ClaimReceipts.TryPay(claim.Receipt, claim.Reward, 1, out claimResult, note: null)) return false;
        if (isOfThisWindow) _data!.ClaimedCount = next + 1;
        ProgressionJsonHandler.Save();
        OnChanged?.Invoke();
        return true;
    }

    // ---- from window to window

    public void RefreshRewardsIfNeeded() => EnsureStateCurrent(emitChangedEvent: true);

    void EnsureStateCurrent(bool emitChangedEvent)
    {
        if (_data is null) return;
        var before = (_data.RewardDayIndex, _data.RefreshAtUtc);
        if (HasRewardData) _data.RewardDayIndex = Math.Clamp(_data.RewardDayIndex, 0, database!.DayCount - 1);
        _data.RefreshAtUtc = ProgressPanelRefreshClock.WithinReach(_data.RefreshAtUtc, WatchRewards);
        if (_data.TimeUntilRefresh == TimeSpan.Zero)
            (_data.ClaimedCount, _data.RefreshAtUtc) = (0, ProgressPanelRefreshClock.BeginWindow(WatchRewards));
        // The count needs no comparison, as it is reset only together with RefreshAtUtc. Without a
        // change nothing is saved, which matters because every read comes through here.
        if (before == (_data.RewardDayIndex, _data.RefreshAtUtc)) return;
        ProgressionJsonHandler.Save();
        if (emitChangedEvent) OnChanged?.Invoke();
    }

    static WatchRewardsManager() => Statics.ResetWith(() => OnReady = null);
}
