/*
 * Turns total experience into levels through a table of thresholds that is built once. AddXp
 * changes the player's total, raises the events and saves; the level is not stored with it but
 * searched for in the table whenever it is needed. The other methods derive costs and progress
 * from a total or level passed to them.
 */
using Kestrava.Engine;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Progression;

// experience and the levels that it earns
public sealed partial class ProgressionManager
{
    public const int MinLevel = 1, MaxLevel = 500;

    /// <summary>The experience at which each level begins, by its number.</summary>
    static readonly int[] XpThresholds = BuildThresholds();

    /// <summary>Raised once with the old and the new level, however many levels were passed.</summary>
    public static event Action<int, int>? OnLevelUp;

    /// <summary>The amount, and the total before and after.</summary>
    public static event Action<int, int, int>? OnXpGained;

    static int[] BuildThresholds()
    {
        // One entry more than there are levels, so that a level is its own index. Level 1 begins
        // at 0.
        int[] thresholds = new int[MaxLevel + 1];
        // Level 1 costs 75 + 2.05, cut to 77, and level 2 costs 80, so level 3 begins at 157.
        // Costs stay positive, so thresholds rise, as the search in GetLevelForXp requires.
        for (int level = MinLevel; level < MaxLevel; level++)
            thresholds[level + 1] = thresholds[level] + (int)(75 + level * Math.Sqrt(level) * (0.05 * level + 2));
        return thresholds;
    }

    public void AddXp(int amount)
    {
        if (UserDetails.Instance is not { } details) return;
        // Adds as long, so that a large amount cannot overflow before the clamp. The total stops
        // at the start of the last level.
        int oldXp = details.Progress.Xp, newXp = (int)Math.Clamp((long)oldXp + amount, 0, XpThresholds[MaxLevel]);
        details.Progress.Xp = newXp;
        int oldLevel = GetLevelForXp(oldXp), newLevel = GetLevelForXp(newXp);
        if (newLevel > oldLevel) OnLevelUp?.Invoke(oldLevel, newLevel);
        // Reports the amount asked for, which at either limit can differ from the change in the
        // total.
        OnXpGained?.Invoke(amount, oldXp, newXp);
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    public static int GetLevelForXp(int xp)
    {
        int low = MinLevel, high = MaxLevel;
        while (low < high)
        {
            // Rounds up; otherwise low 4 and high 5 would give 4 again and the loop would never
            // end.
            int middle = (low + high + 1) / 2;
            if (xp < XpThresholds[middle]) high = middle - 1;
            else low = middle;
        }
        return low;
    }

    public static int GetXpForLevel(int level) => XpThresholds[Math.Clamp(level, MinLevel, MaxLevel)];
    public static int GetLevelCost(int level) => level is >= MinLevel and < MaxLevel ? XpThresholds[level + 1] - XpThresholds[level] : 0;
    /// <summary>
    /// For 100 experience, level 2 began at 77, which leaves 23 of its 80.
    /// </summary>
    public static int GetXpProgressInLevel(int xp) => xp < 1 ? 0 : xp - XpThresholds[GetLevelForXp(xp)];

    /// <summary>0 to 1 within the level.</summary>
    public static float GetLevelProgress(int xp) =>
        xp < 1 ? 0 : GetLevelCost(GetLevelForXp(xp)) is > 0 and var cost ? GetXpProgressInLevel(xp) / (float)cost : 1;

    public static int GetXpToNextLevel(int xp) => GetLevelForXp(xp) is < MaxLevel and var level ? XpThresholds[level + 1] - Math.Max(xp, 0) : 0;

    static ProgressionManager() => Statics.ResetWith(ResetStatics);

    /// <summary>
    /// Covers the static events of the whole class, so one added in another part must be cleared
    /// here too.
    /// </summary>
    static void ResetStatics()
    {
        OnLevelUp = null;
        OnXpGained = null;
        OnAchievementUnlocked = null;
        OnReady = null;
        OnProgressionChanged = null;
    }
}
