using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;

namespace Kestrava.Game.Events.Offline;

/// <summary>What the stars of an event pay, each of them once.</summary>
public abstract class OfflineRewardDefinition : Component
{
    public const int MostStars = 3;

    public Reward oneStarReward, twoStarReward, threeStarReward;

    public Reward GetTierReward(int tier) => Math.Clamp(tier, 1, MostStars) switch
    {
        1 => oneStarReward,
        2 => twoStarReward,
        _ => threeStarReward,
    };

    // ---- in words and pictures

    /// <summary>What a star requires, as text.</summary>
    public abstract string Asks(int tier);

    /// <summary>Position of each star on the bar of the result, 0 to 1.</summary>
    public abstract float[] Limits { get; }

    public abstract string ValueOf(EventManagerBase manager);
    public abstract float PartOf(EventManagerBase manager);
}
