/*
 * Tests play between two games over connections that can be cut and servers that can be killed.
 * This process runs one game and steps it frame by frame with BlindGame.LiveOn, while OtherPlayer
 * runs the second in its own process, obeys short commands and reports back in lines of text. One
 * test follows both players through a cut connection and the loss of each server in turn, the
 * other through a race for stakes. Waiting is always done by stepping frames, since this game
 * stands still otherwise, and failures of Until carry the recent story of both sides.
 */
using System.Diagnostics;
using System.Net.NetworkInformation;
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;
using Kestrava.Tests;

namespace Kestrava.Play.Tests.Online;

/// <summary>Two servers, two games in processes of their own, and a poor connection between them all.</summary>
[Collection(BlindGame.Alone)]
public sealed class OnlineTests : IDisposable
{
    const double FarTooSlow = 0.3; // s in which a moving car was not seen to move
    /// <summary>
    /// Once the cars are farther apart than this, this player may drive off in the race.
    /// </summary>
    const float Lead = 60; // m
    const float LargestLeap = 0.5f; // m

    readonly string folder = Directory.CreateTempSubdirectory("kestrava-online").FullName;
    /// <summary>
    /// The first entry is the server in use. Killing it removes it, so the next one moves up to the
    /// front.
    /// </summary>
    readonly List<(Process Process, Road Road)> servers = [];
    readonly List<string> told = [], log = [];
    OtherPlayer? other;

    public OnlineTests() => Log.Written += Hear;

    public void Dispose()
    {
        // The order matters: the log handler goes first, then this game lets go of its files, then
        // the other game and the servers end, and only then can the folder they used be removed.
        Log.Written -= Hear;
        GameLoop.Begin(); // releases the files
        other?.Dispose();
        while (servers.Count > 0) KillServer();
        Folders.Remove(folder);
    }

    // ---- servers

    string StartServer()
    {
        var taken = IPGlobalProperties.GetIPGlobalProperties().GetActiveTcpListeners().Select(listener => listener.Port).ToHashSet();
        // Draws up to a thousand random ports from 20000 to 31999 and takes the first that no TCP
        // listener holds.
        int port = Enumerable.Range(0, 1000).Select(_ => Random.Shared.Next(20_000, 32_000)).First(port => !taken.Contains(port));
        // The server listens on the port but is told the road's address, which is also what the
        // players get, so that their traffic can be cut on the way.
        var road = new Road(port);
        var server = Process.Start(new ProcessStartInfo("dotnet",
            [Path.Combine(AppContext.BaseDirectory, "Kestrava.Server.dll"), "--port", $"{port}", "--address", road.Address,
                "--database", Path.Combine(folder, "server.db"),
                "--words", Path.Combine(Storage.BakedFolder, "rooms", "words.json")]) { RedirectStandardOutput = true })!;
        // Listed before it is ready, so that Dispose ends it even if the wait below fails. A null
        // line means that the server closed its output without becoming ready.
        servers.Add((server, road));
        while (server.StandardOutput.ReadLine() is var line && line?.StartsWith("Ready") != true) Assert.NotNull(line); // a busy machine makes it warn first
        return road.Address;
    }

    /// <summary>Kills the server that both play on, with everything that ran there.</summary>
    void KillServer()
    {
        var (server, road) = servers[0];
        servers.RemoveAt(0);
        road.Dispose();
        server.Kill();
        server.WaitForExit();
        server.Dispose();
    }

    // ---- what this player sees

    static VehicleManager? Theirs
    {
        // Searched anew on each call, because the car can appear, vanish or be replaced. It is
        // null unless a spawned car belongs to somebody else who is in the room now.
        get
        {
            var cars = new List<VehicleManager>();
            SceneLoader.FindAll(cars);
            return cars.Find(car => car.HasSpawned && !car.HasStateAuthority && RoomRunner.IsHere(car.NetworkedObject.StateAuthority));
        }
    }

    void Hear(LogLevel level, string line)
    {
        // Locked because log lines may be written on other threads while Story reads them.
        lock (log) log.Add($"{DateTime.UtcNow:mm:ss.fff} {line}");
    }

    string Story
    {
        get
        {
            lock (log)
                return $"I read: {string.Join(" | ", told)}\n{string.Join("\n", log.TakeLast(OtherPlayer.LinesOfStory))}\n"
                    + $"The other:\n{other!.Story}";
        }
    }

    /// <summary>Seconds are those of the game, because a busy machine gives it fewer.</summary>
    void Until(Func<bool> isSo, string what, double seconds = 90)
    {
        // Each frame takes its own length off the patience, so a slow machine gets as many frames
        // as a fast one, only over a longer time.
        for (double patience = seconds; !isSo(); patience -= BlindGame.Frame)
        {
            Assert.True(patience > 0, $"Waited in vain for {what}\n{Story}");
            BlindGame.LiveOn();
        }
    }

    /// <summary>
    /// World coordinates, because a shift of the origin changes local positions and would look like
    /// a leap.
    /// </summary>
    static Vector3 Place(VehicleManager car) => WorldOriginManager.WorldFromLocal(car.Transform.Position);

    /// <summary>Waits until the other player's car has driven so far, and checks that it moves evenly. On a busy machine that takes longer.</summary>
    void Watch(VehicleManager car, float metres)
    {
        const double patience = 60; // s
        float way = 0;
        var cores = new Cores();
        var (place, velocity, before, lastMove) = (Place(car), Vector3.Zero, Clock.FixedTime, Clock.FixedTime);
        for (double end = Clock.FixedTime + patience; way < metres;)
        {
            Assert.True(Clock.FixedTime < end, $"The car drove only {way} m\n{Story}");
            BlindGame.LiveOn();
            float passed = (float)(Clock.FixedTime - before);
            // Without a physics step in this frame there is no movement to judge and no time to
            // divide by.
            if (passed <= 0) continue;
            var now = Place(car);
            // The distance between where the car is and where its last speed would have taken it.
            // At 20 m/s and 0.02 s it should advance 0.4 m; if it advances 1 m, the leap is 0.6 m
            // and the test fails. A car that stops dead is only 0.4 m off and passes, which is why
            // standing still is checked separately.
            float leap = Vector3.Distance(now, place + velocity * passed);
            // A frame is judged only if neither game lacked computing time and the car is past its
            // first metre. Otherwise a jerk would say more about the machine than about the game.
            bool wereCoresFree = cores.WereFree(), isFair = wereCoresFree && way >= 1 && !other!.WasStarved;
            Assert.True(!isFair || leap < LargestLeap, $"A leap of {leap} m after {way} m, at {velocity.Length()} m/s");
            // Frames that are not judged also reset this time, so that a pause caused by the
            // machine does not count as standing still afterwards.
            if (!isFair || Vector3.Distance(now, place) > 0.01f) lastMove = Clock.FixedTime;
            Assert.True(!isFair || Clock.FixedTime - lastMove < FarTooSlow, $"The car stood still after {way} m, at {velocity.Length()} m/s");
            if (way >= 1) velocity = (now - place) / passed; // it may begin with a jerk
            way += Vector3.Distance(now, place);
            (place, before) = (now, Clock.FixedTime);
        }
    }

    [Fact]
    public void Two_players_keep_driving_through_connection_loss_and_a_server_crash()
    {
        // Both players are given the address of the first server only; the second one is there for
        // when the first is killed.
        string address = StartServer();
        StartServer();
        other = new(Path.Combine(folder, "other"), address);
        Until(() => other.Said("in the car") is not null, "the other player");

        BlindGame.Start(Path.Combine(folder, "own"), address);
        BlindGame.BuyCar();
        var sessions = NetworkConnectionManager.Instance!;
        sessions.OnConnectionError += told.Add;
        sessions.StartPlayNow();
        Until(() => VehicleManager.UsedInstance != null && Theirs != null && !LoadingScreenSingleton.Instance!.isVisible, "two cars on one road");

        other.Hold(gas: true);
        Watch(Theirs!, metres: 80);
        other.Hold(gas: false);

        var lines = servers.ConvertAll(server => server.Road);
        lines.ForEach(line => line.IsCut = true);
        // Ten seconds of real time, not of game time, with this game running on while both roads
        // are cut.
        for (var pause = Stopwatch.StartNew(); pause.Elapsed.TotalSeconds < 10;) BlindGame.LiveOn();
        lines.ForEach(line => line.IsCut = false);
        var mine = VehicleManager.UsedInstance;
        other.Hold(gas: true);
        var before = Place(Theirs!);
        // Looks the car up in each frame, so it may be another object after the interruption.
        // After the server crash below, theirs is kept fixed instead, because there the same car
        // has to survive.
        Until(() => Vector3.Distance(before, Place(Theirs!)) > 5, "the other to drive on after the cable was in again", seconds: 30);
        other.Hold(gas: false);

        var theirs = Theirs!;
        KillServer();
        Until(() => RoomRunner.IsBetweenRooms, "the way into the next room", seconds: 30);
        before = Place(theirs);
        other.Hold(gas: true);
        Until(() => Vector3.Distance(before, Place(theirs)) > 5, "the other to drive on in the next room", seconds: 30);
        // The move to the next room must be seamless: the same two car objects, this one still
        // under its owner's control, and the other player never out of the car.
        Assert.True(mine == VehicleManager.UsedInstance && mine!.HasStateAuthority && theirs == Theirs && other.Said("out of the car") is null);

        // No server is left now, so both games have to give up and return to the menu.
        KillServer();
        Until(() => BlindGame.IsInMenu && other.Said("out of the car") is not null, "two players in the menu", seconds: 30);
        Assert.Contains("Connection lost. Returning to menu...", told);
        Assert.NotNull(other.Said("Connection lost. Returning to menu..."));
    }

    [Fact]
    public void The_faster_of_two_racers_wins_the_pot()
    {
        const string race = "Full Throttle East"; // straight on, without steering
        string address = StartServer();
        other = new(Path.Combine(folder, "other"), address);
        BlindGame.Start(Path.Combine(folder, "own"), address);
        BlindGame.BuyCar();
        NetworkConnectionManager.Instance!.StartPlayNow();
        Until(() => VehicleManager.UsedInstance != null && Theirs != null && !LoadingScreenSingleton.Instance!.isVisible, "two cars on one road");

        CurrencyManager.AddCurrency(CurrencyType.Cash, OtherPlayer.Earned);
        // Read after earning the same sum as the other player, whose money is expected to be
        // equal. With 6000 each and a fee of 500, this player ends with 5500 and the winner with
        // 5500 + 1000 = 6500, which is cash + fee.
        int cash = CurrencyManager.Cash;
        Assert.True(EventSceneRegistry.Instance!.TryGetBinding(race, out var binding));
        Assert.True(OnlineRaceEventManager.TryResolveManager(binding.Mode, out var races));
        races.SetPendingPrizeMode(true);
        // The start is tried again in each frame until it is accepted.
        Until(() => races.TryStartEvent(race, default), "a lobby", seconds: 30);
        int fee = OnlineRaceEventManager.ResolveDefinition(binding).BaseEntryFee;
        other.Race(race);
        Until(() => races.Session!.bettingState.TotalPot == 2 * fee, "two stakes in the pot");
        Assert.Equal(cash - fee, CurrencyManager.Cash);

        other.Hold(gas: true);
        var (mine, theirs) = (VehicleManager.UsedInstance!, Theirs!);
        // Kept apart from the car, so that the finish can still be looked up after that car has
        // gone.
        var opponent = theirs.NetworkedObject.StateAuthority;
        // The condition also drives: it sets gas and brake in each frame, and is met once the
        // session is gone.
        Until(() =>
        {
            if (races.Session == null) return true;
            // the other player must be the faster one, however little time the machine has for that game
            bool isBeaten = races.Session.HasFinished(opponent) || theirs == null || Vector3.Distance(Place(theirs), Place(mine)) > Lead;
            InputManager.GasInput = isBeaten ? 1 : 0;
            // The brake is let go below 1 m/s, because held longer it would drive the car
            // backwards.
            InputManager.BrakeInput = !isBeaten && mine.vehicleRigidbody.Velocity.Length() > 1 ? 1 : 0;
            return false;
        }, "the end of the race", seconds: 150);
        Until(() => other.Said($"home with {cash + fee}") is not null, "the other with the whole pot", seconds: 30);
        Assert.Equal(cash - fee, CurrencyManager.Cash);
    }
}
