/*
 * Holds the settings of one drift course, which DriftChallengeEventManager reads when a run
 * starts, and turns them into star limits and progress. The score properties bound the raw fields,
 * so readers should use them instead of the fields.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Navigation.RoadLines;

namespace Kestrava.Game.Events.Offline;

/// <summary>A course for drift points. Gates that are passed while drifting add some.</summary>
public sealed class DriftChallengeDefinition : OfflineRewardDefinition
{
    public Transform? startTransform;
    public EventRaceCheckpoint? finishCheckpoint;
    public EventTriggerObject?[] bonuses = [];
    public SceneObject? runtimeGuidanceRoot;
    public CourseRoadLineRenderer? roadLineRenderer;
    public int scorePerTrigger = 100;
    public float timeLimitSeconds; // 0 for no limit
    public int oneStarScore = 1000, twoStarScore = 1500, threeStarScore = 2000;

    public int ScorePerTrigger => Math.Max(scorePerTrigger, 0);
    public int OneStarScore => Math.Max(oneStarScore, 0);
    /// <summary>
    /// A target is never below the one before it: with 1000 and 800 entered, two stars cost 1000.
    /// </summary>
    public int TwoStarScore => Math.Max(OneStarScore, twoStarScore);
    public int ThreeStarScore => Math.Max(TwoStarScore, threeStarScore);

    /// <summary>
    /// A tenth above the top target: 2000 gives 2200, and limits of about 0.45, 0.68 and 0.91 with
    /// the default scores. The minimum of 1 prevents a division by zero.
    /// </summary>
    float Whole => MathF.Max(ThreeStarScore * 1.1f, 1);

    public override float[] Limits => [OneStarScore / Whole, TwoStarScore / Whole, ThreeStarScore / Whole];
    public override string Asks(int tier) => $"{(tier == 1 ? OneStarScore : tier == 2 ? TwoStarScore : ThreeStarScore):N0} points";
    public override string ValueOf(EventManagerBase manager) => $"Score: {ScoreOf(manager):N0}";
    public override float PartOf(EventManagerBase manager) => Maths.Clamp01(ScoreOf(manager) / Whole);

    static int ScoreOf(EventManagerBase manager) => manager is IEventScoreProvider score ? score.CurrentScore : 0;
}
