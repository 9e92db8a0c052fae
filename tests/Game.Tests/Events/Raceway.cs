/*
 * Builds the stage on which online races are tested. Open registers a session template with short
 * waits, adds the scene managers, and has AddCourses lay out the map before the event objects are
 * built. AddCourse makes one course and returns the binding that ties its key and mode to its
 * group of objects. The courses hang under the events root and start switched off.
 */
using Kestrava.Engine.Physics;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Events;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.World;

namespace Kestrava.Game.Tests.Events;

/// <summary>A start, a finish 60 m further on, and the managers for each kind of race against others.</summary>
static class Raceway
{
    public const string SecondSpeedRace = "second";

    /// <param name="fee">cash that a pot takes from each</param>
    public static void Open(int fee)
    {
        // The factory changes the waits on the object that Build returns, so a session made from
        // this template waits 2 and 1 seconds.
        RoomRunner.AddTemplate(RaceSessionInstance.Template, static () =>
        {
            var session = RaceSessionInstance.Build();
            (session.Get<RaceSessionInstance>()!.lobbyCountdownSeconds, session.Get<RaceSessionInstance>()!.unclaimedSeconds) = (2, 1);
            return session;
        });
        new SceneObject("zones").Add<HologramManager>();
        new SceneObject("map").Add<MapRegistry>();
        Templates.Build(() => AddCourses(fee));
        var tracker = new SceneObject("races");
        Templates.Build(() =>
        {
            tracker.Add<NetworkedObject>().SceneKey = RaceSessionTracker.SceneKey;
            tracker.Add<RaceSessionTracker>();
            var events = new SceneObject("events");
            events.Add<EventSceneRegistry>();
            events.Add<EventStateController>();
            events.Add<OnlineSpeedRaceEventManager>();
            events.Add<OnlineDragRaceEventManager>();
            events.Add<OnlineDriftRaceEventManager>();
            EventServices.AddRaceScreens(events, time: null, points: null);
        });
    }

    static void AddCourses(int fee)
    {
        var layout = new SceneObject("layout").Add<MapLayoutData>();
        SceneObject everyday = new("everyday", layout.Object), events = new("events", layout.Object);
        (layout.NormalObjectsRoot, layout.EventObjectsRoot) = (everyday.Transform, events.Transform);
        // The name of the mode serves as the event key, so the second speed course below needs a
        // key of its own.
        foreach (var mode in (EventMode[])[EventMode.OnlineSpeedRace, EventMode.OnlineDragRace, EventMode.OnlineDriftRace])
            layout.Bindings.Add(AddCourse(mode, $"{mode}", events, fee));
        layout.Bindings.Add(AddCourse(EventMode.OnlineSpeedRace, SecondSpeedRace, events, fee));
    }

    static EventSceneRegistry.Binding AddCourse(EventMode mode, string name, SceneObject events, int fee)
    {
        var group = new SceneObject(name, events);
        var binding = new EventSceneRegistry.Binding { EventKey = name, Mode = mode, GroupRoot = group };
        // Eight places, 5 apart, from x = 0 to x = 35, all at z = 0.
        for (int i = 0; i < 8; i++)
        {
            var place = new SceneObject("place", group);
            place.Transform.Position = new(i * 5, 0, 0);
            binding.DefaultStartPoints.Add(place);
        }
        var finish = new SceneObject("finish", group);
        finish.Transform.Position = new(0, 0, 60);
        // At a width of 200 the gate spans all eight lanes, whose outermost place is at x = 35.
        finish.Add<BoxCollider>(box => (box.IsTrigger, box.Size) = (true, new(200, 10, 3)));
        finish.Add<EventRaceCheckpoint>(gate => gate.isFinishLine = true);
        OnlineRaceDefinition definition = mode switch
        {
            EventMode.OnlineDragRace => group.Add<OnlineDragRaceDefinition>(),
            EventMode.OnlineDriftRace => group.Add<OnlineDriftRaceDefinition>(),
            _ => group.Add<OnlineSpeedRaceDefinition>(),
        };
        (definition.baseEntryFee, definition.betIncrement) = (fee, 1000);
        // Switched off last, when its parts are complete. Nothing in this class switches it on
        // again.
        group.SetActive(false);
        return binding;
    }
}
