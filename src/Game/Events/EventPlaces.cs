using System.Numerics;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Roadside;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Vehicles.Intangibility;
using Kestrava.Game.World;

namespace Kestrava.Game.Events;

/// <summary>Adds every event of the tables to a map: its entrance to the normal objects, its course to those that are shown only during an event.</summary>
public static class EventPlaces
{
    const float EntranceRadius = 3.6f;    // metres; the visible ring
    const float BetweenEntrances = 26;   // metres; events may share a course, and their signs must not overlap on the map
    static readonly Vector3 standingRoom = new(9, 5, 36); // metres, along the road
    static readonly (EventMenuHologram.MenuType Menu, HologramKind Kind, string Place)[] menus =
    [
        (EventMenuHologram.MenuType.TimeTrialMenu, HologramKind.TimeTrial, "Crown Square"),
        (EventMenuHologram.MenuType.DriftTrialMenu, HologramKind.DriftChallenge, "Container Yard"),
    ];

    static (EventPlan[] Plans, Dictionary<string, CourseData> Courses)? known;

    /// <summary>Reads the tables; a worker thread may do so before the map is built.</summary>
    public static (EventPlan[] Plans, Dictionary<string, CourseData> Courses) Load() =>
        known ??= (EventPlan.ReadAll(), CourseData.ReadAll().ToDictionary(static course => course.Name));

    public static void Add(MapLayoutData layout, WorldPlacements placements)
    {
        var (plans, courses) = Load();
        SceneObject everyday = layout.NormalObjectsRoot!.Object, events = layout.EventObjectsRoot!.Object;
        foreach (var plan in plans)
        {
            var course = courses[plan.Course];
            layout.Bindings.Add(AddCourse(plan, course, events));
            var place = FreePlace(course, layout.Holograms);
            layout.Holograms.Add(AddEntrance(plan, course, place, everyday));
            AddStandingRoom(place, layout.Object);
        }
        foreach (var (menu, kind, place) in menus) layout.Holograms.Add(AddMenu(menu, kind, MiddleOf(place, placements), everyday));
        events.SetActive(false);
    }

    // ---- the course

    static EventSceneRegistry.Binding AddCourse(EventPlan plan, CourseData course, SceneObject events)
    {
        var group = new SceneObject(plan.Name, events);
        group.SetActive(false);
        var binding = new EventSceneRegistry.Binding { EventKey = plan.Name, Mode = plan.Mode, TrackKey = plan.Course, GroupRoot = group };
        foreach (var place in course.Grid)
        {
            var start = new SceneObject("start point", group);
            start.Transform.SetLocalPose(place.Position, place.Rotation);
            binding.DefaultStartPoints.Add(start);
        }
        if (plan.Mode == EventMode.TimeTrial)
            group.Add<TimeTrialDefinition>(trial =>
            {
                (trial.lapCount, trial.timeLimitSeconds, trial.checkpointBonusSeconds) = (plan.Laps, plan.Seconds, plan.GateSeconds);
                (trial.twoStarMinTimeRemaining, trial.threeStarMinTimeRemaining) = (plan.Stars[0], plan.Stars[1]);
                Pay(trial, plan);
            });
        else if (plan.Mode == EventMode.DriftChallenge)
            group.Add<DriftChallengeDefinition>(drift =>
            {
                (drift.timeLimitSeconds, drift.scorePerTrigger) = (plan.Seconds, plan.GatePoints);
                (drift.oneStarScore, drift.twoStarScore, drift.threeStarScore) = (plan.Stars[0], plan.Stars[1], plan.Stars[2]);
                Pay(drift, plan);
            });
        else
        {
            group.Add<EventCourseManifest>(manifest => manifest.laps = plan.Laps);
            if (plan.Mode == EventMode.OnlineDriftRace)
                group.Add<OnlineDriftRaceDefinition>(drift =>
                {
                    drift.scorePerTrigger = plan.GatePoints;
                    if (plan.Seconds > 0) drift.raceDurationSeconds = plan.Seconds;
                    Pay(drift, plan);
                });
            else if (plan.Mode == EventMode.OnlineDragRace) group.Add<OnlineDragRaceDefinition>(race => Pay(race, plan));
            else group.Add<OnlineSpeedRaceDefinition>(race => Pay(race, plan));
        }
        group.Add<CourseSite>(site => (site.Course, site.Plan) = (course, plan));
        return binding;
    }

    static void Pay(OfflineRewardDefinition definition, EventPlan plan) =>
        (definition.oneStarReward, definition.twoStarReward, definition.threeStarReward) = (plan.RewardOf(1), plan.RewardOf(2), plan.RewardOf(3));

    static void Pay(OnlineRaceDefinition definition, EventPlan plan) => (definition.baseEntryFee, definition.betIncrement, definition.placementRewards) =
        (plan.Fee, plan.Raise, [.. Enumerable.Range(1, plan.Cash.Length).Select(plan.RewardOf)]);

    // ---- entrances

    /// <summary>The first place on the grid that is clear of other entrances.</summary>
    static PlacedPose FreePlace(CourseData course, List<HologramObject> others) => course.Grid.FirstOrDefault(
        place => others.All(other => Vector3.Distance(other.Transform.LocalPosition, place.Position) > BetweenEntrances), course.Grid[^1]);

    static EventHologram AddEntrance(EventPlan plan, CourseData course, PlacedPose place, SceneObject everyday)
    {
        var zone = AddZone($"{plan.Name} Hologram", place, everyday);
        var sign = HologramLook.Build(CourseSite.KindOf(plan.Mode), zone, plan.Name, "{a}", "{c}");
        var text = AddText(zone, sign);
        zone.Add<EntranceSign>(entrance => (entrance.Words, entrance.Plan, entrance.Length) = (text, plan, course.Length));
        return zone.Add<EventHologram>(hologram => (hologram.eventKey, hologram.eventMode) = (plan.Name, plan.Mode));
    }

    /// <summary>
    /// Cars are intangible here: a driver who stops to read stands on a road where others may be racing. The zone stays active during events, since a
    /// racer's game may have authority over a car that was left here.
    /// </summary>
    static void AddStandingRoom(PlacedPose pose, SceneObject parent)
    {
        var room = new SceneObject("standing room", parent);
        room.Transform.SetLocalPose(pose.Position, pose.Rotation);
        IntangibilityAreaTrigger.AddTo(room, standingRoom);
    }

    static EventMenuHologram AddMenu(EventMenuHologram.MenuType menu, HologramKind kind, PlacedPose pose, SceneObject everyday)
    {
        var zone = AddZone($"{menu}", pose, everyday);
        var text = AddText(zone, HologramLook.Build(kind, zone, "ALL LEVELS", "{a}", "{c}"));
        return zone.Add<EventMenuHologram>(hologram => (hologram.menuType, hologram.hologramText) = (menu, text));
    }

    static SceneObject AddZone(string name, PlacedPose pose, SceneObject parent)
    {
        var zone = new SceneObject(name, parent);
        zone.Transform.SetLocalPose(pose.Position, pose.Rotation);
        zone.Add<SphereCollider>(ball => (ball.IsTrigger, ball.Radius, ball.Centre) = (true, EntranceRadius, new(0, 0.8f, 0)));
        return zone;
    }

    /// <summary>The sign's own text is the template; placeholders in braces are filled in later.</summary>
    static HologramMergedText AddText(SceneObject zone, HologramSign sign) => zone.Add<HologramMergedText>(text =>
        (text.Template, text.targetText, text.canvas) = (sign.Text.Content, sign.Text, sign.Canvas));

    /// <summary>The middle of a car park, between the places where players spawn and where they arrive when travelling.</summary>
    static PlacedPose MiddleOf(string place, WorldPlacements placements)
    {
        PlacedPose one = placements.Spawns.Last(spawn => spawn.Name == place).Pose, other = placements.Destinations.First(spot => spot.Name == place).Pose;
        return one with { Position = Vector3.Lerp(one.Position, other.Position, 0.5f) };
    }
}
