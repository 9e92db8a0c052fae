/*
 * Holds the fee, the raise step and the rewards of an online race as component fields, read
 * through IOnlineRaceDefinition. The properties limit what the fields contain, so callers should
 * read those. Each mode has its own sealed type, and only drift adds settings.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Events.Online;

/// <summary>What a race against others costs and pays.</summary>
public interface IOnlineRaceDefinition
{
    int BaseEntryFee { get; }
    int BetIncrement { get; }
    IReadOnlyList<Reward> PlacementRewards { get; }
    Reward DefaultPlacementReward { get; }

    /// <summary>
    /// Places count from 1. With three rewards, places 1 to 3 get entries 0 to 2, place 4 the
    /// default reward, and 0 or less an empty one.
    /// </summary>
    Reward ResolvePlacementReward(int placement) =>
        placement < 1 ? default : placement <= PlacementRewards.Count ? PlacementRewards[placement - 1] : DefaultPlacementReward;
}

public abstract class OnlineRaceDefinition : Component, IOnlineRaceDefinition
{
    public int baseEntryFee = 5000, betIncrement = 1000; // cash
    public Reward[] placementRewards = [];
    public Reward defaultPlacementReward;

    public int BaseEntryFee => Math.Max(baseEntryFee, 0);
    /// <summary>
    /// At least 1, so that a raise always adds something to the pot.
    /// </summary>
    public int BetIncrement => Math.Max(betIncrement, 1);
    public IReadOnlyList<Reward> PlacementRewards => placementRewards;
    public Reward DefaultPlacementReward => defaultPlacementReward;
}

public sealed class OnlineSpeedRaceDefinition : OnlineRaceDefinition;

public sealed class OnlineDragRaceDefinition : OnlineRaceDefinition;

/// <summary>Adds the length of a drift race and the points for each bend.</summary>
public sealed class OnlineDriftRaceDefinition : OnlineRaceDefinition
{
    public const float LeastRaceDuration = 10; // s

    public float raceDurationSeconds = 120;
    public int scorePerTrigger = 100;

    public float RaceDurationSeconds => MathF.Max(raceDurationSeconds, LeastRaceDuration);
    public int ScorePerTrigger => Math.Max(scorePerTrigger, 0);
}
