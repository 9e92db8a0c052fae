using System.Numerics;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Time;
using Kestrava.Game.Economy;
using Kestrava.Game.Events;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Online;
using Kestrava.Game.World;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Pilot;

/// <summary>Events and races, from the ring on the road to the result.</summary>
static class Competitor
{
    const double LongestEvent = 900, LongestWait = 300; // s

    static OfflineEventUIController Solo => OfflineEventUIController.Instance ?? throw new Failure("Events stand on the road; \"begin\" leads there");
    static OnlineEventUIController Races => OnlineEventUIController.Instance ?? throw new Failure("Races stand on the road; \"begin\" leads there");

    static bool IsEntranceOpen => Solo.entranceView.IsVisible || Races.entranceView.IsVisible;
    static bool HasResult => Solo.completionView.IsVisible || Solo.failureView.IsVisible || Races.resultView.IsVisible;

    public static void ListEvents()
    {
        foreach (var plan in EventPlaces.Load().Plans) Console.WriteLine($"  {plan.Name}: {plan.Mode}, {CourseOf(plan).Length:0} m");
    }

    static EventPlan PlanOf(string name) =>
        EventPlaces.Load().Plans.FirstOrDefault(plan => plan.Name.Equals(name, StringComparison.OrdinalIgnoreCase))
        ?? throw new Failure($"There is no event \"{name}\"; \"events\" lists them");

    static CourseData CourseOf(EventPlan plan) => EventPlaces.Load().Courses[plan.Course];

    /// <summary>Drives from the road into the ring of an event, which opens its card.</summary>
    public static void Enter(string name)
    {
        const float Before = 9; // m
        var plan = PlanOf(name);
        _ = Solo;
        var ring = MapRegistry.ActiveLayout!.Holograms.OfType<EventHologram>().Single(ring => ring.EventKey == plan.Name);
        MapLayoutData.GetWorldPose(ring.Transform, out var at, out var turn);
        Traveller.PutAt(at - Vector3.Transform(Vector3.UnitZ, turn) * Before, Maths.ToEuler(turn).Y);
        PlayedGame.Run(0.1); // the card of the last ring closes
        Hands.Press("W", true);
        bool isOpen = PlayedGame.Until(static () => IsEntranceOpen, 5);
        Hands.Press("W", false);
        if (!isOpen) throw new Failure("The ring opens nothing");
        Hands.Hold("Space", 1); // the next ring may be close
    }

    /// <summary>Plays an event without others, from its ring, or from where it has begun, to the result.</summary>
    public static void PlayAlone(string name)
    {
        var plan = PlanOf(name);
        if (!plan.Mode.IsOffline()) throw new Failure($"{plan.Name} is a race; see \"meet\" and \"race\"");
        var manager = ManagerOf<OfflineEventManager>(plan);
        if (!manager.HasActiveSession || manager.ActiveBinding?.EventKey != plan.Name)
        {
            Enter(name);
            Hands.Tap("Enter");
        }
        Compete(plan, () => manager.IsTimerRunning);
    }

    /// <summary>Enters the lobby of a race, which the first player opens for the others.</summary>
    public static void Meet(string name, bool forPot)
    {
        Enter(name);
        if (Races.entranceView.UsePotPrizeMode != forPot) Hands.Tap("J");
        Hands.Tap("Enter");
        if (!PlayedGame.Until(static () => Races.lobbyView.IsVisible, 3)) Hands.Tap("Enter"); // another player has just opened it
        if (!PlayedGame.Until(static () => Races.lobbyView.IsVisible, 15)) throw new Failure("The lobby did not open");
        PlayedGame.Run(1);
        Eyes.ListTexts();
    }

    /// <summary>Drives a race from the lobby over the course, and waits until everybody has finished.</summary>
    public static void Race(string name)
    {
        var plan = PlanOf(name);
        var manager = ManagerOf<OnlineRaceEventManager>(plan);
        Compete(plan, () => manager is { HasCountdown: false, Session: { HasSpawned: true, SessionState: RaceSessionState.Active } });
    }

    /// <summary>Follows the course of an event from here on.</summary>
    public static void Follow(string name) => Drive(PlanOf(name), static () => HasResult);

    static T ManagerOf<T>(EventPlan plan) where T : EventManagerBase =>
        EventManagerBase.TryGet(plan.Mode, out var found) && found is T manager ? manager : throw new Failure($"Nobody runs {plan.Name}; see \"begin\"");

    static void Compete(EventPlan plan, Func<bool> hasBegun)
    {
        if (!PlayedGame.Until(hasBegun, LongestWait)) throw new Failure("It did not begin");
        (double go, int cash, int gems) = (Clock.Time, CurrencyManager.Cash, CurrencyManager.Gem);
        bool mayLeave = false; // the exit is gone as soon as a racer is home
        Drive(plan, () =>
        {
            mayLeave |= OnlineRaceEventManager.IsLocalExitButtonAvailable;
            return HasResult || mayLeave && !OnlineRaceEventManager.IsLocalExitButtonAvailable;
        });
        Console.WriteLine($"  drove for {Clock.Time - go:0.0} s");
        if (!PlayedGame.Until(static () => HasResult, LongestWait)) throw new Failure("No result came");
        PlayedGame.Run(1);
        Eyes.ListTexts();
        Console.WriteLine($"  cash {cash} -> {CurrencyManager.Cash}, gems {gems} -> {CurrencyManager.Gem}");
    }

    static void Drive(EventPlan plan, Func<bool> isOver)
    {
        var course = CourseOf(plan);
        bool slides = plan.Mode is EventMode.DriftChallenge or EventMode.OnlineDriftRace;
        new Driver(course.Line, course.IsRound, slides).Drive(isOver, LongestEvent);
    }
}
