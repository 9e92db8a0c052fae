/*
 * Times two starts of the game up to the menu, then the saving of a profile and of a car. The
 * order matters: the first start needs an empty data folder, the saves need the player that a
 * start has loaded, and the loop is quit before the folder is deleted.
 */
using System.Diagnostics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Game;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Saves;

namespace Kestrava.Benchmarks.Foundation;

/// <summary>From nothing to the menu, and what saving costs the frame in which it happens.</summary>
static class StartBenchmark
{
    public static void Run()
    {
        // A new temporary folder, set before the first start, keeps earlier saves out of the
        // measurement.
        Storage.DataFolder = Directory.CreateTempSubdirectory("kestrava").FullName;
        Measure.Tell("first start of the game, until the menu is shown", StartToMenu(), "ms", 3000);
        Measure.Tell("second start in the same process", StartToMenu(), "ms", 1000);

        var player = UserDetails.Instance!;
        // Fills the profile with 300 gifts and 40 cars, so that the save has a long document to
        // handle.
        for (int i = 0; i < 300; i++) player.Data.CollectedGiftIds.Add($"gift {i}");
        for (int i = 0; i < 40; i++) player.OwnedCarKeys.Add(CarJsonHandler.BuildOwnedCarKey("hatch", CarJsonHandler.CreateInstanceId()));
        Measure.Tell("starting a background save of a full profile", MedianOfBackgroundSaves(), "µs", 500);
        Measure.Tell("saving one car", Measure.Median(SaveCar, rounds: 60), "µs", 3000);
        GameLoop.Quit();
        Directory.Delete(Storage.DataFolder, recursive: true);
    }

    static double StartToMenu()
    {
        long start = Stopwatch.GetTimestamp();
        GameLoop.Begin();
        // The steps follow each other without waiting for real time, so the result is pure working
        // time and not a number of frames.
        GameStart.Begin();
        while (!MainMenuStartupGate.IsReady) GameLoop.Step(1f / 60);
        return Stopwatch.GetElapsedTime(start).TotalMilliseconds;
    }

    /// <summary>The cost of the call itself. The disk is written in the background, and waited for before the next call.</summary>
    static double MedianOfBackgroundSaves()
    {
        var times = new List<double>();
        int saved = 0;
        // Counts finished saves. Call i goes on only once i + 1 are reported, so two saves never
        // overlap, and the wait lies outside the timed span.
        UserDetailsJsonHandler.OnUserDetailsChanged += () => saved++;
        for (int i = 0; i < 60; i++)
        {
            long start = Stopwatch.GetTimestamp();
            UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
            times.Add(Stopwatch.GetElapsedTime(start).TotalMicroseconds);
            while (saved <= i) GameLoop.Step(1f / 60);
        }
        return times.Order().ElementAt(times.Count / 2);
    }

    static void SaveCar()
    {
        string key = UserDetails.Instance!.SelectedOwnedCarKey!;
        // Raising the value at each call gives every save a real change to write.
        CarJsonHandler.TryPatchDocument(key, document => document.carValues.grimeAmount++, createIfMissing: false);
    }
}
