/*
 * Ties the names of driving screens to a moment on the road and to the method that builds the
 * interface over it. Register passes each such trio to Ride.On; the builders are handed over
 * there, not called. Moments are shared between screens, and a variation is a copy made with
 * "with", which leaves the shared one as it was.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.CarLooks.Pictures;
using Kestrava.Game.Hud;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>Everything that lies over the road, and the moments in which it is looked at.</summary>
public static class DrivingScreens
{
    /// <summary>
    /// Static fields are set from top to bottom, so a moment must stand above those copied from it.
    /// With finish above stairs, the copy would be made from null and the class would fail to load.
    /// </summary>
    static readonly RoadMoment coast = new("Round the Lantern", 0.4f, 17.2f);
    static readonly RoadMoment emptyCoast = coast with { Car = null };
    static readonly RoadMoment drift = new("Round the Lantern", 0.6f, 17.2f, Slide: -32);
    static readonly RoadMoment bay = drift with { Slide = 0 };
    static readonly RoadMoment jump = new("Grand Tour", 0.42f, 17.6f, "muscle", Lift: 1.5f);
    static readonly RoadMoment strip = new("Runway Quarter", 0.05f, 18, "bigmuscle");
    static readonly RoadMoment avenue = new("Silver Strand", 0.6f, 17, "supercar");
    static readonly RoadMoment walk = new("Silver Strand", 0.62f, 17, "muscle", IsOnFoot: true, Distance: 4.6f);
    static readonly RoadMoment stairs = new("Up the Eagle Stairs", 0.4f, 17.3f, "muscle");
    static readonly RoadMoment finish = stairs with { Around = 152, CarAt = 0.69f, Distance = 6.8f };
    static readonly RoadMoment photo = new("Silver Strand", 0.3f, 18.1f, "supercar", Around: 218, CarAt: 0.46f, Distance: 6.2f);

    public static void Register()
    {
        Ride.On("event-countdown", stairs, EventHuds.BuildCountdown);
        Ride.On("event-time", stairs, EventHuds.BuildTime);
        Ride.On("event-score", drift, EventHuds.BuildScore);
        Ride.On("event-entrance", stairs, ExampleEvents.BuildEntrance);
        Ride.On("event-entrance-collected", drift, ExampleEvents.BuildEntranceCollected);
        Ride.On("event-complete", finish, ExampleEvents.BuildCompletion);
        Ride.On("event-complete-again", finish, ExampleEvents.BuildCompletionAgain);
        Ride.On("event-failed", finish, ExampleEvents.BuildFailure);
        // Keeps Around 152 and Distance 6.8 from finish, moves the car from 0.69 to 0.56 and sets
        // Down.
        Ride.On("event-levels", finish with { CarAt = 0.56f, Down = 9 }, ExampleEvents.BuildLevels);
        Ride.On("race-entrance", avenue, ExampleRaces.BuildEntrance);
        Ride.On("race-entrance-join", avenue, ExampleRaces.BuildEntranceJoin);
        Ride.On("race-lobby-pot", drift, ExampleRaces.BuildPotLobby);
        Ride.On("race-lobby-raised", drift, ExampleRaces.BuildPotLobbyRaised);
        Ride.On("race-lobby-normal", drift, ExampleRaces.BuildNormalLobby);
        Ride.On("race-won", photo with { CarAt = 0.69f }, ExampleRaces.BuildWin);
        Ride.On("race-lost", photo with { CarAt = 0.69f }, ExampleRaces.BuildLoss);
        Ride.On("drone", photo, DroneScreen.Build);
        Ride.On("drone-touch", photo, WithFingers(DroneScreen.Build));
        // Hiding needs the object that New returns, so this screen cannot be given as
        // DroneScreen.Build like the two above.
        Ride.On("drone-hidden", photo, screen => DroneScreen.New(screen, null).HideUI());
    }

    /// <summary>
    /// Returns a new builder and runs nothing yet. The switch is static and shared by all widgets,
    /// so it is on just while this screen is built and the screens built later get their usual
    /// form.
    /// </summary>
    static Action<Area> WithFingers(Action<Area> build) => screen =>
    {
        DrivingWidgets.ForFingers = true;
        build(screen);
        DrivingWidgets.ForFingers = false;
    };
}
