using System.Diagnostics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Game.Scenes;

namespace Kestrava.Play.Tests;

/// <summary>The whole game without a screen, frame by frame.</summary>
static class BlindGame
{
    public const string Alone = "the one game of this process"; // for tests that cannot run side by side

    public const float Frame = 1 / 60f; // s
    const float LongestHitch = 0.25f;   // s

    static readonly Stopwatch clock = Stopwatch.StartNew();
    static double next; // frame, on the clock

    public static bool IsInMenu => SceneLoader.Active.Name == MainMenuScene.Name;

    /// <summary>Starts the game and waits for the menu.</summary>
    public static void Start(string folder, string? server = null)
    {
        GameLoop.Begin();
        Storage.DataFolder = folder;
        APIManager.ServerAddress = server;
        BuildLoggingRuntime.LogsEnabled = server is not null; // problems between two games can only be found in the logs of both
        GameStart.Begin();
        Until(() => IsInMenu && UserDetails.Instance != null, "the menu");
    }

    /// <summary>The key of a new car, which the player drives from now on.</summary>
    public static string BuyCar()
    {
        CarRegistryHolder.Registry!.TryGetCarById("hatch", out var hatch);
        return UserDetails.Instance!.SelectedOwnedCarKey = CarOwnershipManager.AcquireCar(hatch);
    }

    /// <summary>Runs as fast as possible until the condition holds.</summary>
    public static void Until(Func<bool> isSo, string what, float seconds = 90)
    {
        Worker.IsAwaited = true;
        for (var patience = Stopwatch.StartNew(); !isSo(); Thread.Sleep(1)) // others have time to answer
        {
            Assert.True(patience.Elapsed.TotalSeconds < seconds, $"Waited in vain for {what}");
            GameLoop.Step(Frame);
        }
    }

    /// <summary>One frame, sixty times a second: for games that play with others. After a hitch the missing ones follow at once.</summary>
    public static void LiveOn()
    {
        Worker.IsAwaited = false;
        double now = clock.Elapsed.TotalSeconds;
        if (now < next) Thread.Sleep((int)((next - now) * 1000) + 1);
        next = Math.Max(next, now - LongestHitch) + Frame;
        GameLoop.Step(Frame);
    }
}
