using System.Diagnostics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Engine.Window;
using Kestrava.Game;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Tests;
using static SDL.SDL3;

namespace Kestrava.Pilot;

/// <summary>The real game in its window, frame by frame: alone as fast as the machine allows, with a server at true speed.</summary>
static class PlayedGame
{
    const float Frame = 1 / 60f;      // s
    const double LongestHitch = 0.25; // s; after a shorter one the missing frames follow at once

    static readonly Stopwatch clock = Stopwatch.StartNew();
    static GameWindow window = null!;
    public static readonly MovedClock Time = new();
    static double next; // frame, on the clock

    public static bool IsLive { get; private set; }

    public static void Start(Options options)
    {
        Console.SetError(TextWriter.Null); // faults of the game are printed once, and marked
        Log.Written += static (level, line) =>
        {
            if (level != LogLevel.Info) Console.WriteLine($"{(level == LogLevel.Error ? "FAULT" : "WARNING")} {line}");
        };
        MainThread.HearLostFaults();
        StandApart();

        GameLoop.Begin();
        Clock.Source = Time;
        Storage.DataFolder = options.DataFolder;
        APIManager.ServerAddress = options.Server;
        BuildLoggingRuntime.LogsEnabled = options.Logs;
        IsLive = options.Server is not null;
        Worker.IsAwaited = !IsLive;
        GameStart.RegisterScenes();
        window = new("Kestrava", (options.Width, options.Height));
        Renderer.Open(window);
        Renderer.DrawsFrames = false;
        Audio.OpenDevice();
        GameStart.Begin();
    }

    /// <summary>Runs without sound, and where possible on a hidden screen, so that the user's mouse and keyboard do not interfere.</summary>
    static void StandApart()
    {
        const string Size = "3840x2160", EndsWithWindow = "-terminate"; // room for every window
        SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "dummy");
        if (OperatingSystem.IsLinux()) SDL_setenv_unsafe("DISPLAY", HiddenScreen.Start(Size, EndsWithWindow).Name, 1);
    }

    public static void Step()
    {
        window.ReadEvents();
        if (window.WantsToClose) throw new GameClosed();
        if (IsLive) KeepBeat();
        else Thread.Sleep(0); // others have time to answer
        double start = clock.Elapsed.TotalSeconds;
        GameLoop.Step(Frame);
        Owner.Note(clock.Elapsed.TotalSeconds - start);
        if (Renderer.DrawsFrames) window.Show();
        Eyes.Watch();
    }

    static void KeepBeat()
    {
        double now = clock.Elapsed.TotalSeconds;
        if (now < next) Thread.Sleep((int)((next - now) * 1000) + 1);
        next = Math.Max(next, now - LongestHitch) + Frame;
    }

    public static void Run(double seconds)
    {
        for (int left = (int)Math.Round(seconds / Frame); left > 0; left--) Step();
    }

    /// <summary>Runs until the condition holds; false when it takes longer than the given time.</summary>
    public static bool Until(Func<bool> isSo, double seconds)
    {
        for (double end = Clock.UnscaledTime + seconds; !isSo() && Clock.UnscaledTime < end;) Step();
        return isSo();
    }

    public static void Await(Task work)
    {
        while (!work.IsCompleted) Step();
    }

    public static void SavePicture(string file)
    {
        bool drew = Renderer.DrawsFrames;
        Renderer.DrawsFrames = true;
        Step(); // reflections come a frame later
        GameLoop.Step(Frame);
        Renderer.SavePicture(file);
        window.Show();
        Renderer.DrawsFrames = drew;
    }

    public static unsafe void Resize(int width, int height)
    {
        SDL_SetWindowSize(SDL_GL_GetCurrentWindow(), width, height);
        if (!Until(() => (window.Width, window.Height) == (width, height), 2))
            throw new Failure($"The window has {window.Width}x{window.Height}");
    }

    /// <summary>Ends the game with everything saved, as when a player has closed the window.</summary>
    public static void End()
    {
        GameLoop.Quit();
        window.Dispose();
    }
}

/// <summary>The player has left: by the window's cross, or by a button of the game.</summary>
sealed class GameClosed : Exception;
