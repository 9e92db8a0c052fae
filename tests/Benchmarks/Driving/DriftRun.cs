/*
 * Drives one lap of a course and adds up its drift points: finished combos, the combo still open
 * at the end, and a fixed bonus for each bend passed while drifting. It all happens in the
 * constructor, where Lap calls Watch as the car drives.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Tests.Driving;

namespace Kestrava.Benchmarks.Driving;

/// <summary>A drift challenge with its real points: combos as the driver's screen counts them, and bends that are passed sideways.</summary>
sealed class DriftRun
{
    readonly CourseData course;
    readonly int gatePoints;
    readonly HashSet<int> taken = [];
    DriftHud? combo;
    Vector3 before;
    int open; // points of the combo that still runs

    public readonly Lap Lap;
    public int Points { get; private set; }
    public int Gates => taken.Count;

    public DriftRun(string car, CourseData course, float courage, float slides, float dares, int gatePoints)
    {
        (this.course, this.gatePoints) = (course, gatePoints);
        Lap = new(car, EventReport.RoadOf(course), courage, slides, dares, Watch);
        Points += open;
    }

    void Watch(Lap lap)
    {
        // The HUD needs the car, which first becomes available here. The Lap field is still unset
        // during these calls, so the parameter must be used.
        if (combo is null) combo = Listen(lap);
        var place = lap.Drive.Body.Position + course.Grid[0].Position;
        for (int i = 0; i < course.Bends.Length; i++)
            if (lap.Drive.Car.driftDetector.IsDrifting && IsPassing(course.Bends[i], place) && taken.Add(i)) Points += gatePoints;
        before = place;
    }

    DriftHud Listen(Lap lap)
    {
        var hud = DriftHud.New(Canvas.New("points").Area);
        hud.useTopHudController = false;
        lap.Drive.Car.driftDetector.OnDriftStateChanged += hud.HandleDriftStateChanged;
        hud.OnDriftPointsChanged += points => open = points;
        // Clearing open keeps the constructor from adding a finished combo twice.
        hud.OnDriftComboEnded += (points, _) => (Points, open) = (Points + points, 0);
        return hud;
    }

    bool IsPassing(CourseGate gate, Vector3 place)
    {
        var way = Vector3.Transform(Vector3.UnitZ, gate.Pose.Rotation);
        // Passing means crossing the gate's plane forwards between two calls, say from -0.4 to 0.2
        // m, within Half of its centre.
        return Vector3.Distance(place, gate.Pose.Position) < gate.Half
            && Vector3.Dot(before - gate.Pose.Position, way) < 0 && Vector3.Dot(place - gate.Pose.Position, way) >= 0;
    }
}
