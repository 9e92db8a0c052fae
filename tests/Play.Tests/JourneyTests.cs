/*
 * Plays the real program from outside, as a process on a virtual screen, from the first question
 * to a saved game. The constructor starts it and collects the screen names it logs; the test
 * presses keys, waits for the next name, compares pictures to see the road move, and finally reads
 * the encrypted save. Output arrives on another thread, so the list of screens is touched only
 * under its lock. The process must have ended before the save is read or the data folder is
 * removed.
 */
using System.Diagnostics;
using Kestrava.Game.Saves;
using Kestrava.Tests;
using SkiaSharp;

namespace Kestrava.Play.Tests;

[Collection(VirtualScreen.Name)]
public sealed class JourneyTests : IDisposable
{
    const string Mark = "[Screen] ";

    readonly string data = Directory.CreateTempSubdirectory("kestrava").FullName;
    readonly Process game;
    readonly List<string> screens = []; // as the game logs them

    public JourneyTests()
    {
        game = GameProgram.Start(data, ["--log", "--size", "640x360"]);
        game.OutputDataReceived += (_, line) =>
        {
            // Data is null when the output ends. Only the name is kept, so "[Screen] Menu" is
            // stored as "Menu".
            if (line.Data?.StartsWith(Mark, StringComparison.Ordinal) == true) lock (screens) screens.Add(line.Data[Mark.Length..]);
        };
    }

    public void Dispose()
    {
        game.Kill(entireProcessTree: true);
        // Kill does not wait for the end, and a process still running could hold or write files in
        // the folder removed below.
        game.WaitForExit();
        game.Dispose();
        Folders.Remove(data);
    }

    [Fact]
    public void A_new_player_can_start_and_drive_and_logging_out_saves_the_game()
    {
        WaitFor("the question for a name", () => HasSeen("Nickname") && HasSeen("Menu")); // the loading screen is gone
        VirtualScreen.GiveKeyboard();
        foreach (string next in (string[])["Looks", "Garage"]) Press("Return", next);
        Press("f", "Progress"); // Enter does not buy the first car
        foreach (string next in (string[])["Won", "Menu", "Road"]) Press("Return", next);

        VirtualScreen.Press("w");
        for (int views = 0; views < 12; views++)
        {
            // Each round takes a new picture to compare with, so the car has to keep moving
            // through all twelve rounds; a single jolt is not enough.
            var before = VirtualScreen.Look();
            WaitFor("a road that moves", () => Difference(before, VirtualScreen.Look()) > 0.25);
        }
        VirtualScreen.Release("w");

        // Plain kill asks the process to end, so the game can still save. Exit code 0 shows that
        // it left in an orderly way.
        using (Process.Start("/bin/sh", ["-c", $"kill {game.Id}"])) Assert.True(game.WaitForExit(TimeSpan.FromMinutes(1)), "The game goes on");
        Assert.Equal(0, game.ExitCode);
        var (fuel, tank) = ReadTank();
        Assert.True(fuel < tank, $"{fuel} of {tank} litres");
    }

    (float Fuel, float Tank) ReadTank()
    {
        string car = Directory.GetFiles(Path.Combine(data, "CarConfigs"), "*.json").Single();
        byte[] key = Convert.FromBase64String(File.ReadAllText(Path.Combine(data, "saves.key")));
        // The additional data comes from the file's own name and has to match for decryption to
        // succeed.
        string aad = CarJsonHandler.GetAad(Path.GetFileNameWithoutExtension(car));
        Assert.True(LocalSaveCrypto.TryDecryptToUtf8Json(File.ReadAllBytes(car), aad, key, out string? json));
        var values = LocalSaveJsonSerializer.Deserialize<CarSaveFileData>(json!)!.carValues;
        return (values.currentFuelLiters, values.iceSystem!.fuelTankCapacity);
    }

    /// <summary>
    /// Looks for the exact name from index since onwards. An index equal to the count is allowed
    /// and finds nothing.
    /// </summary>
    bool HasSeen(string screen, int since = 0)
    {
        lock (screens) return screens.IndexOf(screen, since) >= 0;
    }

    /// <summary>Presses a key, and again after a while: a screen that opens in the same frame ignores it, and on a busy machine frames are long.</summary>
    void Press(string key, string next)
    {
        int before;
        // Counted before the tap, so that an earlier visit does not pass for the new one: "Menu"
        // is awaited at the start and again after "Won".
        lock (screens) before = screens.Count;
        Tap(key);
        WaitFor(next, () => HasSeen(next, before), () =>
        {
            lock (screens)
                if (screens.Count > before) return; // the key has worked, and the next screen is on its way
            Tap(key);
        });
    }

    /// <summary>
    /// Looks every 100 ms and calls tryAgain after each 20 seconds or so without success. It fails
    /// after three minutes, or at once when the game has ended.
    /// </summary>
    void WaitFor(string what, Func<bool> isThere, Action? tryAgain = null)
    {
        var lastTry = Stopwatch.StartNew();
        for (var clock = Stopwatch.StartNew(); !isThere(); Thread.Sleep(100))
        {
            if (lastTry.Elapsed > TimeSpan.FromSeconds(20))
            {
                tryAgain?.Invoke();
                lastTry.Restart();
            }
            Assert.False(game.HasExited, $"The game ended before {what} appeared");
            lock (screens) Assert.True(clock.Elapsed < TimeSpan.FromMinutes(3), $"{what} did not appear after {string.Join(", ", screens)}");
        }
    }

    static void Tap(string key)
    {
        VirtualScreen.Press(key);
        // A key released at once could go down and up between two frames.
        Thread.Sleep(100);
        VirtualScreen.Release(key);
    }

    /// <summary>The share of pixels that changed visibly.</summary>
    static double Difference(SKColor[,] before, SKColor[,] after)
    {
        int changed = 0;
        for (int x = 0; x < before.GetLength(0); x++)
            for (int y = 0; y < before.GetLength(1); y++)
            {
                var (a, b) = (before[x, y], after[x, y]);
                // The three channel differences are added up: grey 100 to grey 110 gives 30 and
                // does not count, while one more step in any channel does.
                if (Math.Abs(a.Red - b.Red) + Math.Abs(a.Green - b.Green) + Math.Abs(a.Blue - b.Blue) > 30) changed++;
            }
        return changed / (double)before.Length;
    }
}
