/*
 * Builds event panels from made-up results, with callbacks that do nothing, so that no event has
 * to be driven. The entrance builders go through AddEntrance, the completion and failure builders
 * through Result, which adds the shared goals and thresholds, and the level list goes straight to
 * EventScreens. Stars, times and rewards are written by hand and have to be kept in agreement
 * here.
 */
using Kestrava.Engine.Interface;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Style;

namespace Kestrava.Game.Scenes.Workbench.Screens;

/// <summary>The panels of events that one drives alone, to be looked at by themselves.</summary>
static class ExampleEvents
{
    static readonly EventHead pass = new(Icons.SpeedCheck, "Ridge Pass", "Up the Eagle Stairs"), slide = new(Icons.Drift, "Lantern Slide", "Round the Lantern");
    static readonly Reward reward = new(18_500, 0, 5, 740);

    static readonly EventGoal[] goals =
    [
        new("Reach the finish", new(6_000, 0, 0, 0)), new("with 27 s left", new(12_500, 0, 0, 0)), new("with 47 s left", new(24_000, 0, 5, 0)),
    ];

    /// <summary>
    /// The stars fall from 3 to 0; the last four entries pass false and follow the first level that
    /// has no stars.
    /// </summary>
    static readonly EventLevel[] levels =
    [
        new(3, ""), new(3, ""), new(2, "<sprite=0> 12,000"), new(1, "<sprite=0> 14,500"), new(0, "<sprite=0> 18,500"),
        new(0, "<sprite=0> 21,000", false),
        new(0, "<sprite=0> 24,000", false), new(0, "<sprite=0> 28,000", false), new(0, "<sprite=0> 32,000", false),
    ];

    public static void BuildEntrance(Area screen) => AddEntrance(screen, pass, 1, reward);
    public static void BuildEntranceCollected(Area screen) => AddEntrance(screen, slide, 3, default);

    static void AddEntrance(Area screen, EventHead head, int stars, Reward left)
    {
        DrivingHud.AddDriver(screen, 12);
        EventScreens.AddEntrance(screen, head, stars, left, static _ => { });
    }

    public static void BuildCompletion(Area screen) =>
        EventScreens.AddCompletion(screen, pass, Result(2, "Time: 42.3s", 0.52f, reward), canDouble: true, static _ => { });

    /// <summary>
    /// Nothing is won this time, so there is nothing to double either.
    /// </summary>
    public static void BuildCompletionAgain(Area screen) =>
        EventScreens.AddCompletion(screen, pass, Result(3, "Time: 51.8s", 0.66f, default), canDouble: false, static _ => { });

    public static void BuildFailure(Area screen) => EventScreens.AddFailure(screen, pass, Result(0, "Time: 0.0s", 0, default), static _ => { });

    /// <summary>
    /// The stars are not worked out from the part: 0.52 passes 0.02 and 0.34 but not 0.58, which
    /// fits the 2 stars given, and 0.66 passes all three, which fits 3.
    /// </summary>
    static EventResult Result(int stars, string value, float part, Reward won) => new(stars, value, part, [0.02f, 0.34f, 0.58f], Falls: true, goals, won);

    public static void BuildLevels(Area screen) =>
        EventScreens.AddLevels(screen, "Time Trials", "Reach the destination before time runs out.", levels, hasPages: true, static _ => { }, static _ => { });
}
