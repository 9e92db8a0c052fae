using System.Diagnostics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Hud;
using Kestrava.Game.Menus;
using Kestrava.Tests;
using SDL;

namespace Kestrava.Benchmarks.World;

/// <summary>
/// A player's first ten minutes without a window: every screen of the menu, the way out, a fast drive, the phone. No frame may take noticeably long.
/// </summary>
static class EveningBenchmark
{
    const double Felt = 8; // ms of the game's own work; longer frames are noticeable
    const float Speed = 120; // km/h

    public static void Run()
    {
        string folder = Storage.DataFolder = Directory.CreateTempSubdirectory("kestrava").FullName;
        var slow = new List<(double Time, string Where, string Story)>();
        string where = "";
        FrameWatch.Felt += (time, story) => slow.Add((time, where, story));
        FrameWatch.Worked = static () => Measure.Worked;
        CompileAhead.Begin();
        Outing.OpenMenu();

        FrameWatch.Limit = Felt;
        for (var screen = MenuState.Garage; screen <= MenuState.Friends; screen++)
        {
            if (screen == MenuState.EditProfile) continue;
            where = $"menu, {screen}";
            MainThread.Run(() => MenuTransitionManager.Instance!.NavigateTo(screen)); // in a frame, as a press would
            Outing.Live(0.5f);
            MainThread.Run(static () => MenuTransitionManager.Instance!.GoToMainMenu());
            Outing.Live(0.3f);
        }
        FrameWatch.Limit = 0; // long frames do not matter behind the loading screen
        SDL3.SDL_SetHint(SDL3.SDL_HINT_AUDIO_DRIVER, "dummy"u8); // plays into nothing, at the speed of a real device
        Audio.OpenDevice();
        double missedBefore = Audio.SecondsMissed;
        Outing.DriveOut();
        double missed = Audio.SecondsMissed - missedBefore;
        var (halted, longestHalt) = (GC.GetTotalPauseDuration(), TimeSpan.Zero); // garbage collections halt all threads, whoever made the garbage
        Outing.Lived = () =>
        {
            Thread.Sleep(1);
            (halted, var before) = (GC.GetTotalPauseDuration(), halted);
            if (halted - before > longestHalt) longestHalt = halted - before;
        };
        FrameWatch.Limit = Felt;
        where = "the first seconds on the road";
        Outing.Live(5);
        where = "120 km/h";
        Outing.FollowTheRoad(from: 0, seconds: 60, Speed);
        where = "120 km/h through town";
        Outing.FollowTheRoad(from: 7 / 16f, seconds: 60, Speed);
        where = "a long way at 120 km/h";
        Outing.FollowTheRoad(from: 0, seconds: 420, Speed);
        where = "the phone";
        CanvasElementsManager.Instance!.TogglePhoneUI();
        Outing.Live(1);
        FrameWatch.Limit = 0;

        foreach (var (time, at, story) in slow.OrderByDescending(static one => one.Time).Take(25)) Console.WriteLine($"    {time,6:0.0} ms, {at}: {story}");
        Measure.Tell("slowest frame of the first ten minutes", slow.Count == 0 ? 0 : slow.Max(static one => one.Time), "ms", Felt);
        Measure.Tell($"frames longer than {Felt} ms", slow.Count, "", 0);
        Measure.Tell("longest garbage collection pause", longestHalt.TotalMilliseconds, "ms", Felt);
        Measure.Tell("memory of the process afterwards", Process.GetCurrentProcess().WorkingSet64 / 1e6, "MB", 600);
        Measure.Tell("audio dropouts while the world loads", missed * 1000, "ms", 0);
        GameLoop.Quit();
        Folders.Remove(folder);
    }
}
