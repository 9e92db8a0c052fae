/*
 * Holds the reward calendars as nested lists: weeks of days, and advert days with several rewards
 * each. Lookups count from 0 and answer an index out of range with null, 0 or an empty reward
 * instead of throwing.
 */
namespace Kestrava.Game.Progression;

/// <summary>Weeks of daily rewards.</summary>
public sealed class DailyRewardDatabase
{
    public List<DailyRewardWeek> Weeks = [];

    public int WeekCount => Weeks.Count;
    /// <summary>
    /// As uint, -1 becomes 4294967295, so one comparison refuses negative and too large indexes
    /// alike.
    /// </summary>
    public int GetDayCount(int weekIndex) => (uint)weekIndex < (uint)WeekCount ? Weeks[weekIndex].Days.Count : 0;

    /// <summary>Both counted from 0.</summary>
    public DailyRewardDefinition? GetReward(int weekIndex, int dayIndex) =>
        (uint)dayIndex < (uint)GetDayCount(weekIndex) ? Weeks[weekIndex].Days[dayIndex] : null;
}

public sealed class DailyRewardWeek
{
    public List<DailyRewardDefinition> Days = [];
}

public sealed class DailyRewardDefinition
{
    /// <summary>
    /// A day whose reward is not set pays 100 cash and no experience.
    /// </summary>
    public ProgressionReward Reward = ProgressionReward.Currency(100, 0, 0, 0, useCustomXp: true);
}

/// <summary>What is paid for watching adverts.</summary>
public sealed class WatchRewardDatabase
{
    public List<WatchRewardDayDefinition> RewardDays = [];

    public int DayCount => RewardDays.Count;
    public WatchRewardDayDefinition? GetRewardDay(int dayIndex) => (uint)dayIndex < (uint)DayCount ? RewardDays[dayIndex] : null;
    public int GetRewardCount(int dayIndex) => GetRewardDay(dayIndex)?.Rewards.Count ?? 0;

    /// <summary>
    /// A wrong day has a count of 0, so this one test guards both list accesses.
    /// </summary>
    public ProgressionReward GetReward(int dayIndex, int rewardIndex) =>
        (uint)rewardIndex < (uint)GetRewardCount(dayIndex) ? RewardDays[dayIndex].Rewards[rewardIndex] : default;
}

public sealed class WatchRewardDayDefinition
{
    public string Title = "";
    public List<ProgressionReward> Rewards = []; // in the order in which they are paid
}
