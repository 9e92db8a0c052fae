using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Navigation.RoadLines;

namespace Kestrava.Game.Events.Offline;

/// <summary>A course against the clock. Reaching the finish earns one star; the others require time to be left.</summary>
public sealed class TimeTrialDefinition : OfflineRewardDefinition
{
    public Transform? startTransform;
    public EventRaceCheckpoint?[] orderedCheckpoints = []; // of one lap, without the finish
    public EventRaceCheckpoint? finishCheckpoint;
    public SceneObject? runtimeGuidanceRoot;
    public CourseRoadLineRenderer? roadLineRenderer;
    public int lapCount = 1;
    public float timeLimitSeconds = 60, checkpointBonusSeconds = 10;
    public float twoStarMinTimeRemaining = 15, threeStarMinTimeRemaining = 30;
    public bool showOnlyNextCheckpoint = true;

    public int LapCount => Math.Max(lapCount, 1);
    public float TwoStarMinTimeRemaining => MathF.Max(twoStarMinTimeRemaining, 0);
    public float ThreeStarMinTimeRemaining => MathF.Max(threeStarMinTimeRemaining, TwoStarMinTimeRemaining);

    /// <summary>Full length of the result's bar in seconds, more than even a driver with three stars has left.</summary>
    float Whole => MathF.Max(ThreeStarMinTimeRemaining * 1.5f, 1);

    public override float[] Limits => [0, TwoStarMinTimeRemaining / Whole, ThreeStarMinTimeRemaining / Whole];

    public override string Asks(int tier) => tier == 1 ? "Reach the finish"
        : $"with {(tier == 2 ? TwoStarMinTimeRemaining : ThreeStarMinTimeRemaining):0} s left";

    /// <summary>Never rounded up: 11.96 s are not the 12 that a star asks for.</summary>
    public override string ValueOf(EventManagerBase manager) => FormattableString.Invariant($"Time left: {MathF.Floor(TimeOf(manager) * 10) / 10:0.0}s");
    public override float PartOf(EventManagerBase manager) => Maths.Clamp01(TimeOf(manager) / Whole);

    static float TimeOf(EventManagerBase manager) => manager is IEventTimerProvider clock ? clock.TimeRemaining : 0;
}
