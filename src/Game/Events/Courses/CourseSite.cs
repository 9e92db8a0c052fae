/*
 * Lays out one event on its course: start, grid places, gates, drift bends and the guidance line,
 * all as children of this object. Lay does this once, from Created or an earlier call, and needs
 * Course and Plan set by then. It places the things first and then hands them to the time trial or
 * drift definition on the same object through Join. ShowStart later colours the start lamps that
 * Lay stored.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Navigation.RoadLines;
using Kestrava.Game.Roadside;
using Kestrava.Game.World;
using SkiaSharp;

namespace Kestrava.Game.Events.Courses;

/// <summary>Builds the gates of an event and the line on its road when they are first needed: most events are never driven in a session.</summary>
public sealed class CourseSite : Component
{
    const float GateDeep = 3, GateHigh = 7; // metres; the zone in which a car is detected
    static readonly Vector4 green = new(0.02f, 1, 0.1f, 1), red = new(1, 0.02f, 0.015f, 1);

    bool isLaid;
    /// <summary>
    /// Empty until Lay has run, so ShowStart has nothing to tint before that.
    /// </summary>
    MeshRenderer[] startLamps = [];

    public CourseData Course = null!;
    public EventPlan Plan = null!;

    SKColor Color => HologramLook.Of(KindOf(Plan.Mode)).Color;

    /// <summary>
    /// A mode without a case of its own, Unknown included, gets the look of a drift race.
    /// </summary>
    public static HologramKind KindOf(EventMode mode) => mode switch
    {
        EventMode.TimeTrial => HologramKind.TimeTrial,
        EventMode.DriftChallenge => HologramKind.DriftChallenge,
        EventMode.OnlineDragRace => HologramKind.DragRace,
        EventMode.OnlineSpeedRace => HologramKind.SpeedRace,
        _ => HologramKind.DriftRace,
    };

    protected override void Created() => Lay();

    public void Lay()
    {
        // The flag is set before the building starts, so a repeated call returns at once and
        // nothing is laid twice.
        if (isLaid) return;
        isLaid = true;
        Templates.Build(() =>
        {
            startLamps = CourseLook.AddStart(Place("start", Course.Start.Pose, Object), Course.Start.Half, Color);
            if (Plan.Mode.IsOnline())
                for (int i = 0; i < Course.Grid.Length; i++) CourseLook.AddGridPlace(Place("place", Course.Grid[i], Object), i + 1, Color);
            var gates = Plan.Mode == EventMode.DriftChallenge ? Course.Gates[^1..] : Course.Gates; // all, or a round course would end where it begins
            // Orders count from 1 and the last gate is the finish: five gates get 1 to 5, with 5
            // as the finish. A drift challenge keeps one gate, which is then both order 1 and the
            // finish.
            EventRaceCheckpoint[] laid = [.. gates.Select((gate, index) => AddGate(gate, index + 1, isFinish: index == gates.Length - 1))];
            var bends = Plan.GatePoints > 0 ? Course.Bends.Select(AddBend).ToArray() : [];
            Join(laid, bends, AddLine());
        });
    }

    void Join(EventRaceCheckpoint[] gates, EventTriggerObject[] bends, CourseRoadLineRenderer line)
    {
        // The finish is kept out of the ordered checkpoints: of five gates, four are ordered and
        // the fifth is the finish. If the object has neither definition, nothing is linked here.
        if (Get<TimeTrialDefinition>() is var trial && trial != null)
            (trial.orderedCheckpoints, trial.finishCheckpoint, trial.roadLineRenderer, trial.runtimeGuidanceRoot) = (gates[..^1], gates[^1], line, line.Object);
        if (Get<DriftChallengeDefinition>() is var drift && drift != null)
            (drift.bonuses, drift.finishCheckpoint, drift.roadLineRenderer, drift.runtimeGuidanceRoot) = (bends, gates[^1], line, line.Object);
    }

    // ---- things on the road

    static SceneObject Place(string name, PlacedPose pose, SceneObject parent)
    {
        var placed = new SceneObject(name, parent);
        placed.Transform.SetLocalPose(pose.Position, pose.Rotation);
        return placed;
    }

    /// <summary>
    /// The box is as wide as the road between the posts. Its centre lies at 7 / 2 - 1 = 2.5 m, so
    /// it reaches from 1 m below the pose to 6 m above it.
    /// </summary>
    T AddZone<T>(string name, CourseGate gate) where T : Component, new()
    {
        var zone = Place(name, gate.Pose, Object);
        zone.Add<BoxCollider>(box => (box.IsTrigger, box.Size, box.Centre) = (true, new(gate.Half * 2, GateHigh, GateDeep), new(0, GateHigh / 2 - 1, 0)));
        return zone.Add<T>();
    }

    EventRaceCheckpoint AddGate(CourseGate gate, int order, bool isFinish)
    {
        var zone = AddZone<EventRaceCheckpoint>(isFinish ? "finish" : $"gate {order}", gate);
        // The looks sit on a child object, so hiding them leaves the collider on the zone at work.
        var looks = new SceneObject("looks", zone.Object);
        (zone.order, zone.isFinishLine, zone.visualObjects) = (order, isFinish, [looks]);
        if (isFinish) CourseLook.AddFinish(looks, gate.Half);
        else zone.bonusText = CourseLook.AddCheckpoint(looks, gate.Half, Color).Object.FindInChildren<Text>();
        return zone;
    }

    EventTriggerObject AddBend(CourseGate gate)
    {
        var zone = AddZone<EventTriggerObject>("bend", gate);
        var looks = new SceneObject("looks", zone.Object);
        CourseLook.AddDriftGate(looks, gate.Half, Color, Plan.GatePoints);
        // A reset raises Claimed with false, which brings the looks back for the next run.
        zone.Claimed += isClaimed => looks.SetActive(!isClaimed);
        return zone;
    }

    // ---- the line on the road

    CourseRoadLineRenderer AddLine()
    {
        // The points below are shifted to this origin but not turned, so the yaw must be 0 or the
        // line would swing away from the road.
        var guidance = Place("line", Course.Grid[0] with { Yaw = 0 }, Object);
        // Nothing in this class switches the line on; Join passes this object on as the
        // runtimeGuidanceRoot.
        guidance.SetActive(false);
        guidance.Layer = Layers.Marker;
        var origin = Course.Grid[0].Position;
        var road = Course.Line.Select((_, index) => (Course.Line[index] - origin, UpAt(index))).ToArray();
        var line = guidance.Add<RoadLineRenderer>(line => line._materialTemplate = RoadLineLook.ForCourse());
        return guidance.Add<CourseRoadLineRenderer>(course =>
            (course._lineRenderer, course._courseAsset) = (line, RoadLineCourseAsset.FromRoad(road, Course.IsRound)));
    }

    /// <summary>
    /// The road's upward direction at a point, square to the line between its neighbours. Level
    /// road gives (0, 1, 0); a climb along (0, 1, 1) gives about (0, 0.71, -0.71). The first and
    /// last points use themselves in place of the missing neighbour, even on a round course.
    /// </summary>
    Vector3 UpAt(int index)
    {
        var along = Course.Line[Math.Min(index + 1, Course.Line.Length - 1)] - Course.Line[Math.Max(index - 1, 0)];
        return Maths.SafeNormalize(Vector3.Cross(along, Vector3.Cross(Vector3.UnitY, along)));
    }

    // ---- the start

    /// <summary>Red until the drivers may go.</summary>
    public static void ShowStart(EventSceneRegistry.Binding? binding, bool isOpen)
    {
        var site = binding?.GroupRoot is var group && group != null ? group.Get<CourseSite>() : null;
        if (site == null) return;
        foreach (var lamp in site.startLamps) lamp.Tint = isOpen ? green : red;
    }
}
