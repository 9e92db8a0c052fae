/*
 * Checks that a failed drift challenge tells the player the reason. The constructor builds a small
 * map with one event and its finish, then the managers that run events and the offline screens.
 * The test starts the event by its key, lets the player do one thing or nothing, steps past the
 * time limit and looks for the sentence among the texts of the failure view. The managers are
 * reached through static instances, so Dispose quits the game after each case.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Events;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Tests.Driving;

namespace Kestrava.Game.Tests.Events;

/// <summary>A drift challenge on a plain, with a finish that can be crossed at any time.</summary>
public sealed class LostRunTests : IDisposable
{
    /// <summary>
    /// Serves as the name of the group and as the key of its binding, by which the test starts the
    /// event.
    /// </summary>
    const string Course = "Round the tree";

    readonly VehicleManager car = new TestDrive("coupe").Car.vehicleManager;
    EventRaceCheckpoint finish = null!;

    public LostRunTests()
    {
        new SceneObject("map").Add<MapRegistry>();
        Templates.Build(() =>
        {
            var layout = new SceneObject("layout").Add<MapLayoutData>();
            SceneObject everyday = new("everyday", layout.Object), events = new("events", layout.Object), group = new(Course, events);
            (layout.NormalObjectsRoot, layout.EventObjectsRoot) = (everyday.Transform, events.Transform);
            finish = new SceneObject("finish", group).Add<EventRaceCheckpoint>();
            // The limit is one second, so the 70 frames of the test, about 1.17 s, are enough to
            // run out of time.
            group.Add<DriftChallengeDefinition>(drift => (drift.finishCheckpoint, drift.timeLimitSeconds) = (finish, 1));
            layout.Bindings.Add(new() { EventKey = Course, Mode = EventMode.DriftChallenge, GroupRoot = group });
        });
        Templates.Build(static () =>
        {
            var events = new SceneObject("who runs them");
            events.Add<EventSceneRegistry>();
            events.Add<EventStateController>();
            // Without a countdown the time limit is not put off, and without the teleport the car
            // stays where it is.
            events.Add<DriftChallengeEventManager>(static drifts => (drifts.teleportPlayerToStart, drifts.preRaceCountdownSeconds) = (false, 0));
            EventServices.AddOfflineScreens(events, time: null, points: null);
        });
    }

    public void Dispose() => GameLoop.Quit();

    [Theory]
    [InlineData("nothing", "Time is up.")]
    [InlineData("finishes", "Too few points.")]
    [InlineData("leaves", "You left the event.")]
    [InlineData("has no car", "The drive could not begin. Please try again.")]
    public void The_player_reads_what_was_missing(string does, string why)
    {
        // Without a car the start itself is refused, yet the failure view must still give a
        // reason.
        Assert.Equal(does != "has no car", EventManagerBase.TryStartEventByKey(Course, new(null, does == "has no car" ? null : car, null, false)));
        // Reports the crossing directly, so the car need not drive there; with no drift before it,
        // the points are too few.
        if (does == "finishes") finish.OnHologramEnter(null, car);
        if (does == "leaves") EventStateController.Instance!.TryRequestExitActiveSession(EventEndReason.Cancelled);
        for (int frame = 0; frame < 70; frame++) GameLoop.Step(1 / 60f);
        var said = new List<Text>();
        OfflineEventUIController.Instance!.failureView.ToggleRoot.FindInChildren(said);
        Assert.Contains(why, said.Select(static text => text.Content));
    }
}
