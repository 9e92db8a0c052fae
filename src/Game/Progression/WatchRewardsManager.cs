using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using static Kestrava.Game.Progression.ProgressPanelRefreshWindowId;

namespace Kestrava.Game.Progression;

/// <summary>Each advert that is watched to its end pays the next reward of a short list, which begins anew with every window.</summary>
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
        _data = ProgressionJsonHandler.GetData().WatchRewards;
        while (ClaimReceipts.Has(NextClaim)) _data.ClaimedCount++;
        EnsureStateCurrent(emitChangedEvent: false);
        if (HasRewardData) OnReady?.Invoke(this);
    }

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
        get
        {
            EnsureStateCurrent(emitChangedEvent: false);
            return _data;
        }
    }

    // ---- claiming

    string NextClaim => $"watch/{_data!.RefreshAtUtc}/{_data.ClaimedCount}";

    public bool TryClaim(out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        int next = ClaimedCount;
        if (!TryGetReward(next, out var reward)) return false;
        _data!.ClaimedCount = next;
        if (!ClaimReceipts.TryPay(NextClaim, reward, 1, out claimResult, note: null)) return false;
        _data.ClaimedCount = next + 1;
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
        if (before == (_data.RewardDayIndex, _data.RefreshAtUtc)) return;
        ProgressionJsonHandler.Save();
        if (emitChangedEvent) OnChanged?.Invoke();
    }

    static WatchRewardsManager() => Statics.ResetWith(() => OnReady = null);
}
