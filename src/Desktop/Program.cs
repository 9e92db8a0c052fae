/*
 * Runs the game from its options to an exit code: 2 for unreadable options or an unknown scene, 1
 * for an exception, otherwise 0. Set-up comes first, then a loop that reads events, steps and
 * shows each frame until the window, the system or the game ends it. GameLoop.Quit runs however
 * that loop ends.
 */
using Kestrava.Desktop;
using Kestrava.Engine;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Engine.Window;
using Kestrava.Game;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Scenes.Workbench;
using Kestrava.Game.World.Viewing;

if (!Options.TryRead(args, out var options)) return 2;

try
{
    CompileAhead.Begin();
    MainThread.HearLostFaults();
    GameLoop.Begin();
    GameStart.RegisterScenes();
    if (options.Scene is { } scene && !SceneLoader.Names.Contains(scene))
    {
        Console.Error.WriteLine($"There is no scene \"{scene}\", only {string.Join(", ", SceneLoader.Names.Order())}.");
        return 2;
    }
    // Declared before the window, so it is disposed after it, and after Quit has saved. On Windows
    // that disposal releases the signal handler, which holds up the system until then.
    using var systemEnd = new SystemEnd();
    using var window = new GameWindow("Kestrava", options.Size, options.Fullscreen);
    Renderer.Open(window);
    Audio.OpenDevice();
    FlightCamera.StartsAt = options.At;
    if (options.Tour is { } tour) FlightCamera.Tour = (tour.Split(','), options.Picture ?? "artifacts/tour.png");
    FleetScene.SheetFile = options.Fleet;
    GameStart.Begin(options.Scene ?? (options.At is null && options.Tour is null ? null : IslandScene.Name));

    double last = Clock.SinceStart;
    // Shares last with the loop through Step, so time stepped here is not counted again
    // afterwards.
    window.GoesOnWhileHeld(() =>
    {
        if (GameLoop.IsQuitting) return;
        Step();
        window.Show();
    });
    try
    {
        for (int frame = 1; !window.WantsToClose && !systemEnd.IsWanted && !GameLoop.IsQuitting; frame++)
        {
            window.ReadEvents();
            Step();
            // The increment makes this 1 again, so options.Frames counts from the first frame with
            // a loaded scene.
            if (SceneLoader.Loaded.Count == 0) frame = 0; // the first scene is still loading
            if (options is { Picture: { } file, Tour: null } && frame == options.Frames)
            {
                Renderer.SavePicture(file);
                Console.WriteLine($"{file}: {Renderer.DrawCalls} draw calls, {Renderer.Triangles:N0} triangles");
                break;
            }
            window.Show();
            window.KeepBeat(DrawingSettings.FrameCap);
        }
    }
    catch (Exception crash)
    {
        Log.Report(crash); // before Quit ends the crash reporter
        throw;
    }
    finally
    {
        GameLoop.Quit(); // saves, whatever has ended the game
    }
    return 0;

    void Step()
    {
        double now = Clock.SinceStart;
        // After 3 seconds away, the game advances by 0.25 and drops the other 2.75.
        GameLoop.Step((float)Math.Min(now - last, 0.25)); // after a long hitch the game goes on where it was
        last = now;
    }
}
catch (Exception problem)
{
    Console.Error.WriteLine(problem is WindowException or ShaderException ? problem.Message : problem);
    if (OperatingSystem.IsWindows()) GameWindow.Tell(problem.Message); // where most players see no console
    return 1;
}
