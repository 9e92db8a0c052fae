using Kestrava.Game.Characters;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Online;

/// <summary>Gates in order, lap by lap; the fastest wins. Each peer times its own player, by the clock of the room.</summary>
public class OnlineSpeedRaceEventManager : OnlineRaceEventManager
{
    EventRaceCheckpoint[] gates = [];
    int passed, total;
    bool isRunning;

    public override EventMode Mode => EventMode.OnlineSpeedRace;

    /// <summary>What the finish is worth, beyond its time.</summary>
    protected virtual int Score => 0;

    protected override void TakeCourse(Part part, EventCourseManifest course)
    {
        (gates, passed, total) = (course.Checkpoints, 0, course.Checkpoints.Length * course.Laps);
        foreach (var gate in gates)
        {
            gate.ResetForSession();
            gate.Populate(0);
            gate.Register(HandleCheckpoint);
        }
        ShowNext();
    }

    protected override void OnRaceBegan(Part part) => isRunning = true;

    void HandleCheckpoint(EventRaceCheckpoint gate, CharacterManager? character, VehicleManager car)
    {
        if (!isRunning || Mine is not { IsRacing: true } part || !gate.MatchesOrder(passed % gates.Length + 1)) return;
        passed++;
        ShowNext();
        if (passed < total) return;
        isRunning = false;
        part.Session.RequestSetFinish(RaceTime(part.Session), Score);
    }

    void ShowNext()
    {
        foreach (var gate in gates) gate.SetVisualsActive(passed < total && gate.MatchesOrder(passed % gates.Length + 1));
    }

    protected override void LeaveCourse(Part part)
    {
        isRunning = false;
        foreach (var gate in gates)
            if (gate != null) gate.Unregister(HandleCheckpoint);
        gates = [];
    }
}
