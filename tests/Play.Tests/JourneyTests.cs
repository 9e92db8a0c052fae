using System.Diagnostics;
using Kestrava.Game.Saves;
using Kestrava.Tests;
using SkiaSharp;

namespace Kestrava.Play.Tests;

[Collection(VirtualScreen.Name)]
public sealed class JourneyTests : IDisposable
{
    readonly string data = Directory.CreateTempSubdirectory("kestrava").FullName;
    readonly Process game;

    public JourneyTests() => game = GameProgram.Start(data, []);

    public void Dispose()
    {
        game.Kill(entireProcessTree: true);
        game.WaitForExit();
        game.Dispose();
        Folders.Remove(data);
    }

    [Fact]
    public void A_new_player_says_who_he_is_drives_off_and_logs_out_of_his_machine_with_the_drive_saved()
    {
        WaitFor("the question for a name", picture => IsWarm(picture, 50, 642));
        VirtualScreen.GiveKeyboard();
        Press("Return", "the question for the looks", picture => !IsWarm(picture, 50, 642) && IsWarm(picture, 130, 642));
        Press("Return", "the price of the first car", picture => IsWarm(picture, 1170, 450));
        Press("Return", "the first car", picture => !IsWarm(picture, 1170, 450));
        WaitFor("the reward of the first day", picture => IsWarm(picture, 1170, 450));
        Press("Return", "what was won", picture => IsWarm(picture, 1130, 642));
        Press("Return", "the way from what was won", picture => !IsWarm(picture, 1130, 642)); // the menu's main button stands at the same place
        WaitFor("the menu's main button", picture => IsWarm(picture, 1130, 642));
        Tap("Return");
        WaitFor("the ignition lamp", picture => HasColour(picture, 462, 646, colour => colour is { Green: > 180, Red: < 170, Blue: < 120 }), () =>
        {
            if (IsWarm(VirtualScreen.Look(), 1130, 642)) Tap("Return"); // a slow frame swallowed it
        });

        var before = VirtualScreen.Look();
        VirtualScreen.Press("w");
        WaitFor("a road that moves", picture => Difference(before, picture) > 0.25);
        VirtualScreen.Release("w");

        using (Process.Start("kill", $"{game.Id}")) Assert.True(game.WaitForExit(TimeSpan.FromMinutes(1)), "The game goes on");
        Assert.Equal(0, game.ExitCode);
        var (fuel, tank) = ReadTank();
        Assert.True(fuel < tank, $"{fuel} of {tank} litres");
    }

    (float Fuel, float Tank) ReadTank()
    {
        string car = Directory.GetFiles(Path.Combine(data, "CarConfigs"), "*.json").Single();
        byte[] key = Convert.FromBase64String(File.ReadAllText(Path.Combine(data, "saves.key")));
        Assert.True(LocalSaveCrypto.TryDecryptToUtf8Json(File.ReadAllBytes(car), CarJsonHandler.GetAad(Path.GetFileNameWithoutExtension(car)), key, out string? json));
        var values = LocalSaveJsonSerializer.Deserialize<CarSaveFileData>(json!)!.carValues;
        return (values.currentFuelLiters, values.iceSystem!.fuelTankCapacity);
    }

    /// <summary>Once more after a while: a screen that opens in the same frame takes no notice of a key, and on a busy machine frames are long.</summary>
    void Press(string key, string wanted, Func<SKColor[,], bool> isThere)
    {
        Tap(key);
        WaitFor(wanted, isThere, () => Tap(key));
    }

    void WaitFor(string what, Func<SKColor[,], bool> isThere, Action? tryAgain = null)
    {
        var lastTry = Stopwatch.StartNew();
        for (var clock = Stopwatch.StartNew(); !isThere(VirtualScreen.Look()); Thread.Sleep(250))
        {
            if (lastTry.Elapsed > TimeSpan.FromSeconds(20))
            {
                tryAgain?.Invoke();
                lastTry.Restart();
            }
            Assert.False(game.HasExited, $"The game ended before {what} appeared");
            Assert.True(clock.Elapsed < TimeSpan.FromMinutes(3), $"{what} did not appear");
        }
    }

    static void Tap(string key)
    {
        VirtualScreen.Press(key);
        Thread.Sleep(100);
        VirtualScreen.Release(key);
    }

    /// <summary>The colour of what to press next.</summary>
    static bool IsWarm(SKColor[,] picture, int left, int top) =>
        HasColour(picture, left, top, colour => colour is { Red: > 220, Green: > 90 and < 190, Blue: < 120 });

    /// <summary>Somewhere in a square of 30 pixels.</summary>
    static bool HasColour(SKColor[,] picture, int left, int top, Func<SKColor, bool> isIt)
    {
        for (int x = left; x < left + 30; x++)
            for (int y = top; y < top + 30; y++)
                if (isIt(picture[x, y])) return true;
        return false;
    }

    /// <summary>The share of pixels that changed visibly.</summary>
    static double Difference(SKColor[,] before, SKColor[,] after)
    {
        int changed = 0;
        for (int x = 0; x < before.GetLength(0); x++)
            for (int y = 0; y < before.GetLength(1); y++)
            {
                var (a, b) = (before[x, y], after[x, y]);
                if (Math.Abs(a.Red - b.Red) + Math.Abs(a.Green - b.Green) + Math.Abs(a.Blue - b.Blue) > 30) changed++;
            }
        return changed / (double)before.Length;
    }
}
