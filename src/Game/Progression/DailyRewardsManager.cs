using System.Globalization;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using static Kestrava.Game.Progression.ProgressPanelRefreshWindowId;

namespace Kestrava.Game.Progression;

/// <summary>
/// A reward for each day on which the player comes back. Consecutive days lead through a week and on to the next one; after a missed day the week starts again.
/// </summary>
[ExecutionOrder(-50)]
[OnlyOne(Second.GoesAlone, "[DailyRewardsManager] Duplicate instance detected. Destroying the new one.")]
public sealed class DailyRewardsManager : Component
{
    public int maxDays = 14; // of one week
    public DailyRewardDatabase? database;

    DailyRewardData? _data;

    public static DailyRewardsManager? Instance => Only<DailyRewardsManager>.Living;
    public static event Action<DailyRewardsManager>? OnReady;
    public event Action? OnChanged;

    protected override void Created()
    {
        APIManager.OnNetworkTimeReady += HandleNetworkTime;
        if (database is null) GameLog.Error("[DailyRewardsManager] No DailyRewardDatabase assigned; daily rewards will be unavailable.");
        _data = ProgressionJsonHandler.GetData().DailyRewards;
        if (ClaimReceipts.Has(CurrentClaim) && !_data.IsDayClaimed(_data.CurrentStreakDay)) _data.ClaimedDays.Add(_data.CurrentStreakDay);
        EnsureStateCurrent(emitChangedEvent: false);
        if (HasRewardData) OnReady?.Invoke(this);
    }

    protected override void Destroyed() => APIManager.OnNetworkTimeReady -= HandleNetworkTime;

    /// <summary>
    /// Does not begin a new day: that waits until a screen asks for it, because on the road the reward would not be offered, and would count as missed.
    /// </summary>
    void HandleNetworkTime()
    {
        if (HasRewardData && TimeUntilNextRefresh > TimeSpan.Zero) RefreshStreakIfNeeded();
    }

    // ---- the player's place in the calendar

    public int MaxDays => Math.Max(maxDays, 1);
    public int WeekCount => database?.WeekCount ?? 0;
    public int CurrentWeekIndex => _data is null || WeekCount == 0 ? 0 : Math.Clamp(_data.WeekIndex, 0, WeekCount - 1);
    public int AvailableRewardDays => database?.GetDayCount(CurrentWeekIndex) ?? 0;
    public int EffectiveMaxDay => Math.Min(MaxDays, Math.Max(AvailableRewardDays, 1));

    /// <summary>The day to claim in this window, counted from 1.</summary>
    public int CurrentStreakDay
    {
        get
        {
            EnsureStateCurrent(emitChangedEvent: false);
            return _data?.CurrentStreakDay ?? 1;
        }
    }

    public bool HasRewardData => _data is not null && AvailableRewardDays > 0;
    public bool IsRuntimeReady => HasRewardData;

    public DateTime NextRefreshAtUtc =>
        ProgressionTimeUtil.TryParseUtcTimestamp(_data?.ClaimWindowEndsUtc, out var end) ? end : APIManager.NetworkUtcNow;

    public TimeSpan TimeUntilNextRefresh => ProgressionTimeUtil.TimeUntil(_data?.ClaimWindowEndsUtc);

    /// <summary>
    /// Also true when a new day is due. Asking does not begin that day, or a player who only drives past would lose the reward and the streak.
    /// </summary>
    public bool IsRewardWaiting => HasRewardData && (TimeUntilNextRefresh == TimeSpan.Zero || !_data!.IsDayClaimed(_data.CurrentStreakDay));

    public bool HasAnyClaimableReward => IsDayClaimable(CurrentStreakDay);

    /// <summary>
    /// The reward is due but could not be given, for example a car while the disk is full. The menu does not open it by itself then, as the player would be
    /// stuck there.
    /// </summary>
    public bool IsStuck { get; private set; }

    public DailyRewardDefinition? GetRewardForDay(int day) => database?.GetReward(CurrentWeekIndex, day - 1);

    /// <summary>What the player received for a day, or would receive for it now.</summary>
    public ProgressionReward RewardOf(int day)
    {
        var reward = GetRewardForDay(day)?.Reward ?? default;
        return !IsDayClaimed(day) ? reward.Due : _data!.DaysPaidInGems?.Contains(day) == true ? ProgressionReward.ForSecondCar : reward;
    }

    /// <summary>What the next day brings, also when it begins another week.</summary>
    public ProgressionReward RewardAfter(int day) =>
        day < EffectiveMaxDay ? RewardOf(day + 1) : database?.GetReward((CurrentWeekIndex + 1) % Math.Max(WeekCount, 1), 0)?.Reward.Due ?? default;

    public bool IsDayClaimed(int day)
    {
        EnsureStateCurrent(emitChangedEvent: false);
        return day > 0 && _data?.IsDayClaimed(day) == true;
    }

    public bool IsDayClaimable(int day) =>
        HasRewardData && day == CurrentStreakDay && GetRewardForDay(day) is { Reward.IsEmpty: false } && !IsDayClaimed(day);

    // ---- claiming

    /// <summary>Named after the date on which the window ends, so that devices whose windows began some hours apart share one claim.</summary>
    string CurrentClaim => $"day/{_data!.ClaimWindowEndsUtc?.Split('T')[0]}";

    /// <summary>The next day comes when this window ends.</summary>
    public bool TryClaim(int day, out ProgressionRewardClaimResult claimResult)
    {
        claimResult = default;
        if (!IsDayClaimable(day))
        {
            GameLog.Warn($"[DailyRewardsManager] Day {day} is not claimable.");
            return false;
        }
        string note = $"{_data!.WeekIndex}/{day}/{_data.ClaimWindowEndsUtc}";
        var reward = GetRewardForDay(day)!.Reward;
        bool isInGems = reward.Due != reward;
        IsStuck = !ClaimReceipts.TryPay(CurrentClaim, reward, 1, out claimResult, note);
        if (IsStuck) return false;
        _data.ClaimedDays.Add(day);
        if (isInGems) (_data.DaysPaidInGems ??= []).Add(day);
        _data.LastClaimEndsUtc = _data.ClaimWindowEndsUtc;
        ProgressionJsonHandler.Save();
        OnChanged?.Invoke();
        return true;
    }

    /// <summary>Week and day of the last reward that was claimed, also when the day to claim begins a new week.</summary>
    (int Week, int Day) LastClaimed => IsDayClaimed(CurrentStreakDay) ? (CurrentWeekIndex, CurrentStreakDay)
        : CurrentStreakDay > 1 ? (CurrentWeekIndex, CurrentStreakDay - 1)
        : CurrentWeekIndex > 0 ? (CurrentWeekIndex - 1, Math.Min(database!.GetDayCount(CurrentWeekIndex - 1), MaxDays))
        : default;

    /// <summary>Called when the account has claimed a day on another device. Of the two streaks, the longer one counts.</summary>
    /// <param name="note">of that claim</param>
    internal void GoOnFrom(string note)
    {
        if (_data is null || note.Split('/') is not [var week, var day, var end] || string.CompareOrdinal(end, _data.LastClaimEndsUtc) <= 0
            || ProgressionTimeUtil.TimeUntil(end).TotalSeconds > 2 * ProgressPanelRefreshClock.GetDurationSeconds(DailyRewards) // set by a wrong clock
            || !int.TryParse(week, CultureInfo.InvariantCulture, out int weekIndex)
            || !int.TryParse(day, CultureInfo.InvariantCulture, out int lastDay)) return;
        var (mine, theirs) = (LastClaimed, (weekIndex, lastDay));
        (_data.WeekIndex, _data.CurrentStreakDay) = mine.CompareTo(theirs) < 0 ? theirs : mine;
        _data.ClaimedDays = [.. Enumerable.Range(1, Math.Clamp(_data.CurrentStreakDay, 1, MaxDays))];
        _data.ClaimWindowEndsUtc = _data.LastClaimEndsUtc = end; // if that is over, the next day begins when a screen asks for it
        ProgressionJsonHandler.Save();
        OnChanged?.Invoke();
    }

    // ---- from day to day

    public void RefreshStreakIfNeeded() => EnsureStateCurrent(emitChangedEvent: true);

    void EnsureStateCurrent(bool emitChangedEvent)
    {
        if (_data is null) return;
        var before = (_data.WeekIndex, _data.CurrentStreakDay, _data.ClaimWindowEndsUtc);
        _data.WeekIndex = CurrentWeekIndex;
        _data.CurrentStreakDay = Math.Clamp(_data.CurrentStreakDay, 1, EffectiveMaxDay);
        _data.ClaimWindowEndsUtc = ProgressPanelRefreshClock.WithinReach(_data.ClaimWindowEndsUtc, DailyRewards);
        // until the network time is known, the clock stands where the game last ended: a day begun by it could be over before the player sees it
        bool mayRest = APIManager.IsTimeAwaited && _data.IsDayClaimed(_data.CurrentStreakDay);
        if (TimeUntilNextRefresh == TimeSpan.Zero && !mayRest) BeginWindow();
        if (before == (_data.WeekIndex, _data.CurrentStreakDay, _data.ClaimWindowEndsUtc)) return;
        ProgressionJsonHandler.Save();
        if (emitChangedEvent) OnChanged?.Invoke();
    }

    void BeginWindow()
    {
        IsStuck = false;
        if (ProgressionTimeUtil.TryParseUtcTimestamp(_data!.ClaimWindowEndsUtc, out _)) MoveOn();
        _data.ClaimWindowEndsUtc = ProgressPanelRefreshClock.BeginWindow(DailyRewards);
        if (APIManager.Instance != null) APIManager.Instance.HearOtherDevices(); // the streak may have continued there
    }

    void MoveOn()
    {
        bool isClaimed = _data!.IsDayClaimed(_data.CurrentStreakDay);
        if (isClaimed && _data.CurrentStreakDay < EffectiveMaxDay)
        {
            _data.CurrentStreakDay++;
            return;
        }
        if (isClaimed && WeekCount > 0) _data.WeekIndex = (CurrentWeekIndex + 1) % WeekCount;
        _data.CurrentStreakDay = 1;
        _data.ClaimedDays.Clear();
        _data.DaysPaidInGems = null;
    }

    static DailyRewardsManager() => Statics.ResetWith(() => OnReady = null);
}
