using Kestrava.Game.Characters;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Online;

/// <summary>Gates in order, lap by lap; the fastest wins. Each peer times its own player, by the clock of the room.</summary>
public class OnlineSpeedRaceEventManager : OnlineRaceEventManager, IEventTimerProvider
{
    const float FinishComparisonEpsilon = 0.01f; // s
    const float EasyPace = 20; // m/s

    public float longestRaceSeconds = 600, leastSecondsForTheLast = 60; // a driver who stands still must not occupy the course for ever

    EventRaceCheckpoint[] checkpoints = [];
    int checkpointProgress, totalCheckpointCount;
    bool isRunning;

    int NextOrder => checkpointProgress % checkpoints.Length + 1;

    public override EventMode Mode => EventMode.OnlineSpeedRace;

    // ---- the time that is left, for the screens

    event Action<float>? TimerUpdated;

    /// <summary>The time limit is shown only once someone has finished.</summary>
    public virtual bool HasCountdownTimer => Context is { HasBegun: true, IsRacing: true } context && context.NetworkSession.FinalResultCount > 0;
    public float TimeRemaining => HasCountdownTimer ? RaceSessionInstance.SecondsUntil(Session!.RaceEndTick) : 0;
    public string DisplayFormat => "";

    public void RegisterTimerListener(Action<float>? listener) => TimerUpdated += listener;
    public void UnregisterTimerListener(Action<float>? listener) => TimerUpdated -= listener;
    public void RegisterTimerExpiredListener(Action? listener) { } // the result screen tells it
    public void UnregisterTimerExpiredListener(Action? listener) { }

    protected override void Frame()
    {
        base.Frame();
        if (HasCountdownTimer) TimerUpdated?.Invoke(TimeRemaining);
    }

    // ---- the course

    protected override void OnSessionAttached(SessionContext context, EventCourseManifest course)
    {
        (checkpoints, checkpointProgress, totalCheckpointCount) = (course.Checkpoints, 0, course.Checkpoints.Length * course.Laps);
        foreach (var gate in checkpoints)
        {
            gate.ResetForSession();
            gate.Populate(0);
            gate.Register(HandleCheckpoint);
        }
        ShowOnlyNextCheckpoint();
    }

    protected override void OnRaceBegan(SessionContext context) => isRunning = true;

    void HandleCheckpoint(EventRaceCheckpoint gate, CharacterManager? character, VehicleManager car)
    {
        if (!isRunning || Context is not { IsRacing: true } context) return;
        if (!gate.MatchesOrder(NextOrder))
        {
            gate.TellOfMissed(NextOrder, checkpoints.Length, car);
            return;
        }
        checkpointProgress++;
        ButtonTapSound.Play(ButtonTapSound.Gate);
        ShowOnlyNextCheckpoint();
        if (checkpointProgress < totalCheckpointCount) return;
        isRunning = false;
        CrossFinishLine(context);
        RecordFinishTime(context.NetworkSession, RaceTime(context.NetworkSession));
    }

    protected virtual void RecordFinishTime(RaceSessionInstance session, float finishTime) => session.RequestSetFinishTime(finishTime);

    void ShowOnlyNextCheckpoint()
    {
        foreach (var gate in checkpoints)
            gate.SetVisualsActive(checkpointProgress < totalCheckpointCount && gate.MatchesOrder(NextOrder));
    }

    protected override void OnSessionDetached(SessionContext context)
    {
        isRunning = false;
        foreach (var gate in checkpoints)
            if (gate != null) gate.Unregister(HandleCheckpoint);
        checkpoints = [];
    }

    // ---- the result

    /// <summary>
    /// After the first finish the others have the same time again, and always as much as a slow car needs: the winner may have the fastest car, or may have
    /// reported a false time.
    /// </summary>
    protected internal override float GetRaceDuration(RaceSessionInstance session, float? firstFinish) =>
        firstFinish is { } time ? MathF.Max(time + MathF.Max(time, leastSecondsForTheLast), FindLeastDistance(session) / EasyPace) : longestRaceSeconds;

    /// <summary>The fastest; within a hundredth of a second the one who came into the room first.</summary>
    protected override RaceResultEntry FindBest(List<RaceResultEntry> results)
    {
        float fastest = results.Min(static result => result.FinishTime);
        return results.Where(result => result.FinishTime <= fastest + FinishComparisonEpsilon).MinBy(static result => result.PlayerRef.Number);
    }
}
