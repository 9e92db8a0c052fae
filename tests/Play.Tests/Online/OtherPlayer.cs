using System.Diagnostics;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;

namespace Kestrava.Play.Tests.Online;

/// <summary>
/// Another player with a game of their own, which is this program without its tests. It presses Play, does what it is told, and reports what it reads.
/// </summary>
sealed class OtherPlayer : IDisposable
{
    public const int LinesOfStory = 100;
    public const int Earned = 5000; // on the way to the race, because starting money cannot be staked
    const string Starved = "no time";
    const double LongPause = 0.08, StarvingIsSeen = 1; // seconds between two frames; seconds until such a pause is visible here

    readonly Process process;
    readonly List<(DateTime When, string Text)> told = [];

    public OtherPlayer(string folder, string server)
    {
        process = Process.Start(new ProcessStartInfo("dotnet", [typeof(OtherPlayer).Assembly.Location, folder, server])
        {
            RedirectStandardInput = true, RedirectStandardOutput = true,
        })!;
        process.OutputDataReceived += (_, line) =>
        {
            lock (told) told.Add((DateTime.UtcNow, line.Data ?? "gone"));
        };
        process.BeginOutputReadLine();
    }

    public string Story
    {
        get { lock (told) return string.Join("\n", told.TakeLast(LinesOfStory).Select(line => $"{line.When:mm:ss.fff} {line.Text}")); }
    }

    public void Hold(bool gas) => process.StandardInput.WriteLine(gas ? "gas" : "brake");

    /// <summary>The other player joins as soon as there is a lobby, and reports the money after the race.</summary>
    public void Race(string name) => process.StandardInput.WriteLine(name);

    /// <summary>When the other player first reported this text, or null.</summary>
    public DateTime? Said(string text)
    {
        lock (told) return told.Find(line => line.Text == text) is { Text: not null } line ? line.When : null;
    }

    /// <summary>Whether the other game got too little time from the machine lately, so that its car stood still or leapt.</summary>
    public bool WasStarved
    {
        get { lock (told) return told.Exists(static line => line.Text == Starved && (DateTime.UtcNow - line.When).TotalSeconds < StarvingIsSeen); }
    }

    public void Dispose()
    {
        process.Kill();
        process.WaitForExit();
        process.Dispose();
    }

    // ---- in the other player's process

    static void Main(string[] words)
    {
        bool holdsGas = false, hasEarned = false;
        string? race = null;
        int cash = 0;
        new Thread(() =>
        {
            while (Console.ReadLine() is { } wish)
                if (wish is "gas" or "brake") holdsGas = wish == "gas";
                else race = wish;
            Environment.Exit(0); // the tests have ended
        }) { IsBackground = true }.Start();

        BlindGame.Start(words[0], words[1]);
        BlindGame.BuyCar();
        var sessions = NetworkConnectionManager.Instance!;
        sessions.OnConnectionError += Console.WriteLine;
        sessions.StartPlayNow();
        var pause = Stopwatch.StartNew();
        for (bool wasInCar = false; ;)
        {
            BlindGame.LiveOn();
            if (pause.Elapsed.TotalSeconds > LongPause) Console.WriteLine(Starved);
            pause.Restart();
            bool isInCar = VehicleManager.UsedInstance != null;
            if (isInCar != wasInCar) Console.WriteLine(isInCar ? "in the car" : "out of the car");
            if (isInCar && !hasEarned) CurrencyManager.AddCurrency(CurrencyType.Cash, Earned);
            hasEarned |= isInCar;
            wasInCar = isInCar;
            if (!isInCar) continue;
            if (race is not null && IsHomeFrom(race) && CurrencyManager.Cash != cash) // the pot comes a moment later
                Console.WriteLine($"home with {cash = CurrencyManager.Cash}");
            bool isRolling = VehicleManager.UsedInstance!.vehicleRigidbody.Velocity.Length() > 1; // a brake held longer drives backwards
            (InputManager.GasInput, InputManager.BrakeInput) = (holdsGas ? 1 : 0, !holdsGas && isRolling ? 1 : 0);
        }
    }

    static bool hasJoined;

    static bool IsHomeFrom(string race)
    {
        if (!EventSceneRegistry.Instance!.TryGetBinding(race, out var binding)) return false;
        if (!OnlineRaceEventManager.TryResolveManager(binding.Mode, out var manager)) return false;
        if (hasJoined) return manager.Session == null;
        hasJoined = manager.EvaluateEntranceState(binding).CanJoinLobby && manager.TryJoinLobby(binding);
        return false;
    }
}
