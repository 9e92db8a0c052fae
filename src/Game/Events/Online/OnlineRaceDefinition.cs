using Kestrava.Engine.Objects;
using Kestrava.Game.Economy;

namespace Kestrava.Game.Events.Online;

/// <summary>What a race against others costs and pays.</summary>
public class OnlineRaceDefinition : Component
{
    public int baseEntryFee = 5000, betIncrement = 1000; // cash
    public Reward[] placementRewards = [];
    public Reward defaultPlacementReward;

    public int BaseEntryFee => Math.Max(baseEntryFee, 0);
    public int BetIncrement => Math.Max(betIncrement, 1);

    public Reward ResolvePlacementReward(int placement) =>
        placement < 1 ? default : placement <= placementRewards.Length ? placementRewards[placement - 1] : defaultPlacementReward;
}

/// <summary>How long one slides, and for how much.</summary>
public sealed class OnlineDriftRaceDefinition : OnlineRaceDefinition
{
    public const float LeastRaceDuration = 10; // s

    public float raceDurationSeconds = 120;
    public int scorePerTrigger = 100;

    public float RaceDurationSeconds => MathF.Max(raceDurationSeconds, LeastRaceDuration);
    public int ScorePerTrigger => Math.Max(scorePerTrigger, 0);
}
