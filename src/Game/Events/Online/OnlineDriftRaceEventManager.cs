/*
 * Runs a race that is decided by points for drifting through bends and not by who crosses the line
 * first. Attaching a session resets the score, registers HandleBonus with each bend and turns
 * drift mode on. Accepted bends raise the score and tell the listeners, and at the finish the
 * score goes to the session together with the time. InOrder ranks the results, both for the winner
 * and for the points on show. Detaching undoes the registrations and puts the earlier drift mode
 * back.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Online;

/// <summary>Drifting through marked bends earns points. The most points win, among the drivers who finish in time.</summary>
public sealed class OnlineDriftRaceEventManager : OnlineSpeedRaceEventManager, IEventScoreProvider
{
    EventTriggerObject[] bonuses = [];
    int score, scorePerTrigger;
    bool wasInDriftMode; // before the race

    public override EventMode Mode => EventMode.OnlineDriftRace;

    // ---- for the screens

    event Action<int>? ScoreUpdated, BonusScoreAwarded;

    /// <summary>
    /// False without a session too, since the pattern does not match null. The countdown timer
    /// follows the same condition.
    /// </summary>
    public bool HasScore => Context is { HasBegun: true, IsRacing: true } && !HasCountdown;
    public int CurrentScore => score;
    public int OneStarTarget => 0; // no stars: drivers compete with each other
    public int TwoStarTarget => 0;
    public int ThreeStarTarget => 0;
    public override bool HasCountdownTimer => HasScore;

    public void RegisterScoreListener(Action<int>? listener) => ScoreUpdated += listener;
    public void UnregisterScoreListener(Action<int>? listener) => ScoreUpdated -= listener;
    public void RegisterBonusScoreListener(Action<int>? listener) => BonusScoreAwarded += listener;
    public void UnregisterBonusScoreListener(Action<int>? listener) => BonusScoreAwarded -= listener;

    // ---- the course

    protected override void OnSessionAttached(SessionContext context, EventCourseManifest course)
    {
        base.OnSessionAttached(context, course);
        (bonuses, score, scorePerTrigger) = (course.BonusObjects, 0, context.Definition is OnlineDriftRaceDefinition drift ? drift.ScorePerTrigger : 0);
        foreach (var bend in bonuses)
        {
            // Reset before it is registered, so that the bend starts this session afresh.
            bend.ResetForSession();
            bend.Register(HandleBonus);
        }
        // Must be read before the next line changes it, because OnSessionDetached restores this
        // value.
        wasInDriftMode = InputManager.IsDriftMode;
        InputManager.SetDriftMode(true);
    }

    protected override void OnRaceBegan(SessionContext context)
    {
        base.OnRaceBegan(context);
        // Sends the score once at the start, so that listeners have a value to show before the
        // first bend.
        ScoreUpdated?.Invoke(score);
    }

    bool HandleBonus(EventTriggerObject bend, VehicleManager car)
    {
        // False means that the bend paid nothing: no race is on, the driver has already finished,
        // or the car crossed it without drifting.
        if (Context is not { IsRacing: true, HasFinished: false } || !car.carManager.driftDetector.IsDrifting) return false;
        score += scorePerTrigger;
        // This event carries the gain and the next one the total: at 50 a bend, the third sends 50
        // and then 150.
        BonusScoreAwarded?.Invoke(scorePerTrigger);
        ScoreUpdated?.Invoke(score);
        return true;
    }

    protected override void OnSessionDetached(SessionContext context)
    {
        foreach (var bend in bonuses)
            if (bend != null) bend.Unregister(HandleBonus);
        bonuses = [];
        InputManager.SetDriftMode(wasInDriftMode);
        base.OnSessionDetached(context);
    }

    /// <summary>
    /// The points go along with the time, since the ranking needs both.
    /// </summary>
    protected override void RecordFinishTime(RaceSessionInstance session, float finishTime) => session.RequestSetFinishScore(finishTime, score);

    // ---- the result

    protected override bool IsWonAtTheLine => false;

    /// <summary>
    /// Found through the session's own mode and track, not through Context. With a drift definition
    /// the length is fixed and the first finish plays no part; otherwise the base decides.
    /// </summary>
    protected internal override float GetRaceDuration(RaceSessionInstance session, float? firstFinish) =>
        RaceSessionTracker.FindBinding(session.Mode, session.TrackKey) is { } binding && ResolveDefinition(binding) is OnlineDriftRaceDefinition drift
            ? drift.RaceDurationSeconds : base.GetRaceDuration(session, firstFinish);

    /// <summary>Waits until everyone has finished or the time is up, since those still driving may earn more points.</summary>
    protected internal override void PublishFinalOutcomesIfAuthority(RaceSessionInstance session)
    {
        if (!session.HasPendingRacers || session.IsTimeUp) base.PublishFinalOutcomesIfAuthority(session);
    }

    /// <summary>The most points; equal points by time, and then by who came into the room first.</summary>
    protected override RaceResultEntry FindBest(List<RaceResultEntry> results) => InOrder(results).First();

    /// <summary>
    /// Points of 300, 300 and 200 with times of 62, 60 and 50 s rank the 60 s driver first and the
    /// 50 s driver last. The player number settles full ties, so the order of the incoming list
    /// does not matter. FindBest takes the first, so it needs at least one result.
    /// </summary>
    static IEnumerable<RaceResultEntry> InOrder(IEnumerable<RaceResultEntry> results) => results
        .OrderByDescending(static result => result.Score).ThenBy(static result => result.FinishTime).ThenBy(static result => result.PlayerRef.Number);

    protected override (string Name, int Points)[] FindPoints(SessionContext context)
    {
        var session = context.NetworkSession;
        // drivers who did not finish in time have not reported their points
        var results = InOrder(session.FinalResults.ToArray().Take(session.FinalResultCount).Where(static result => result.HasFinished)).ToList();
        // The list is already ranked, so the first other driver found is the best placed one.
        var rival = results.Find(static result => result.PlayerRef != RoomRunner.LocalPlayer);
        // Keeps the ranking: a local driver in third place is listed below the winner, and one in
        // first place above the second.
        return [.. results.Where(result => result.PlayerRef == RoomRunner.LocalPlayer || result.PlayerRef == rival.PlayerRef)
            .Select(result => (context.Racers.GetValueOrDefault(result.PlayerRef).Name ?? "Somebody", result.Score))];
    }
}
