using Kestrava.Game.Characters;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Online;

/// <summary>Gates in order, lap by lap; the fastest wins. Each peer times its own player, by the clock of the room.</summary>
public class OnlineSpeedRaceEventManager : OnlineRaceEventManager
{
    const float FinishComparisonEpsilon = 0.01f; // s

    EventRaceCheckpoint[] checkpoints = [];
    int checkpointProgress, totalCheckpointCount;
    bool isRunning;

    public override EventMode Mode => EventMode.OnlineSpeedRace;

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
        if (!isRunning || Context is not { IsRacing: true } context || !gate.MatchesOrder(checkpointProgress % checkpoints.Length + 1)) return;
        checkpointProgress++;
        ButtonTapSound.Play(ButtonTapSound.Gate);
        ShowOnlyNextCheckpoint();
        if (checkpointProgress < totalCheckpointCount) return;
        isRunning = false;
        RecordFinishTime(context.NetworkSession, RaceTime(context.NetworkSession));
    }

    protected virtual void RecordFinishTime(RaceSessionInstance session, float finishTime) => session.RequestSetFinishTime(finishTime);

    void ShowOnlyNextCheckpoint()
    {
        foreach (var gate in checkpoints)
            gate.SetVisualsActive(checkpointProgress < totalCheckpointCount && gate.MatchesOrder(checkpointProgress % checkpoints.Length + 1));
    }

    protected override void OnSessionDetached(SessionContext context)
    {
        isRunning = false;
        foreach (var gate in checkpoints)
            if (gate != null) gate.Unregister(HandleCheckpoint);
        checkpoints = [];
    }

    /// <summary>The fastest; within a hundredth of a second the one who came into the room first.</summary>
    protected override RaceResultEntry FindBest(List<RaceResultEntry> results)
    {
        float fastest = results.Min(static result => result.FinishTime);
        return results.Where(result => result.FinishTime <= fastest + FinishComparisonEpsilon).MinBy(static result => result.PlayerRef.Number);
    }
}
