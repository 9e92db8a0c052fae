using System.Diagnostics;
using Kestrava.Tests;

namespace Kestrava.Play.Tests;

/// <summary>The real program, started as a player starts it.</summary>
static class GameProgram
{
    public sealed record Result(int ExitCode, string Errors);

    /// <summary>What ./play starts: compiled for this machine, unlike the copy beside the tests.</summary>
    static readonly string program =
        Path.Combine(AppContext.BaseDirectory.Replace(Path.Combine("tests", "Play.Tests"), Path.Combine("src", "Desktop")), "Kestrava.dll");

    /// <summary>Starts the game; the caller must end it.</summary>
    public static Process Start(string data, string[] arguments, params ReadOnlySpan<(string Name, string Value)> environment)
    {
        var start = new ProcessStartInfo("dotnet",
            [program, "--data-folder", data, .. arguments])
        {
            RedirectStandardError = true, RedirectStandardOutput = true,
        };
        start.Environment["SDL_AUDIODRIVER"] = "dummy";
        // otherwise some systems complain on the error stream
        if (Environment.GetEnvironmentVariable("XDG_RUNTIME_DIR") is null) start.Environment["XDG_RUNTIME_DIR"] = data;
        if (VirtualScreen.Display is { } display) start.Environment["DISPLAY"] = display;
        foreach (var (name, value) in environment) start.Environment[name] = value;

        var game = Process.Start(start)!;
        game.OutputDataReceived += (_, _) => { };
        game.BeginOutputReadLine();
        return game;
    }

    /// <summary>Runs it to its end.</summary>
    public static Result Run(string[] arguments, params (string Name, string Value)[] environment)
    {
        string data = Directory.CreateTempSubdirectory("kestrava").FullName;
        using var game = Start(data, arguments, environment);
        var errors = game.StandardError.ReadToEndAsync();
        bool hasEnded = game.WaitForExit(TimeSpan.FromMinutes(10));
        if (!hasEnded) game.Kill(entireProcessTree: true);
        Folders.Remove(data);
        return hasEnded ? new(game.ExitCode, errors.Result)
            : throw new TimeoutException($"The game did not end: {string.Join(' ', arguments)}");
    }
}
