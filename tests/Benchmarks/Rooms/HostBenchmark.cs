/*
 * Compares the share of late ticks of a host with 640 simulated players with that of an idle host
 * on the same machine and over the same 20 seconds. Run starts both hosts and four driver threads,
 * waits for the players and lets them settle. It then takes the difference of the tick counters
 * before it sets isOver, so that the players' leaving does not count. Each driver owns every
 * fourth connection and runs them at 60 steps a second until it sees isOver.
 */
using System.Diagnostics;
using System.Net;
using Kestrava.Realtime;
using Kestrava.Realtime.Udp;

namespace Kestrava.Benchmarks.Rooms;

/// <summary>Many full rooms behind one socket and one thread, with real players' connections on this machine: do their ticks stay regular?</summary>
static class HostBenchmark
{
    const int Rooms = 80, Players = 8, Threads = 4;
    const double Settle = 5, Measured = 20; // seconds

    static readonly byte[] motion = [18, 21, 18, 11, 11, 11, 15, 15, 15, 16]; // bits of what changes with every pose
    static readonly ComponentForm car = new(1, "Car", [.. motion.Select(bits => new WordForm(bits)), .. Enumerable.Repeat(new WordForm(32), 200)], []);

    /// <summary>
    /// Written by Run and read by the driver threads in their loop condition; volatile keeps the
    /// JIT from reading it once and looping for ever.
    /// </summary>
    static volatile bool isOver;

    public static void Run()
    {
        var vocabulary = new Vocabulary();
        vocabulary.Add(car);
        // A ticket must have exactly two parts: "room3 driver25" puts driver25 into room3,
        // anything else gives null.
        using var host = new RoomHost(0, vocabulary, ticket => ticket.Split(' ') is [var room, var user] ? new(room, user, new byte[32]) : null, []);
        var drivers = Enumerable.Range(0, Threads).Select(own => new Thread(() => Drive(host.Port, vocabulary, own))).ToList();
        using var idle = new RoomHost(0, vocabulary, static _ => null, []); // shows how other work on this machine disturbs the ticks
        drivers.ForEach(thread => thread.Start());
        // After 60 seconds the measurement goes on with fewer players, and the first reported line
        // shows how many.
        var patience = Stopwatch.StartNew();
        while (host.Players.Values.Sum() < Rooms * Players && patience.Elapsed.TotalSeconds < 60) Thread.Sleep(100);
        Thread.Sleep(TimeSpan.FromSeconds(Settle));
        var (before, idleBefore, present) = (host.Ticks, idle.Ticks, host.Players.Values.Sum());
        Thread.Sleep(TimeSpan.FromSeconds(Measured));
        var (late, idleLate) = (LateShare(host, before), LateShare(idle, idleBefore));
        isOver = true;
        drivers.ForEach(thread => thread.Join());

        Measure.Tell("connected players", present, "", Rooms * Players);
        Measure.Tell("ticks more than 5 ms late, without any room", idleLate, "%", 100);
        Measure.Tell($"ticks more than 5 ms late, {Rooms} rooms of {Players} players", late, "%", idleLate + 1);
    }

    static double LateShare(RoomHost host, (long All, long Late) before) => 100.0 * (host.Ticks.Late - before.Late) / (host.Ticks.All - before.All);

    static void Drive(int port, Vocabulary vocabulary, int own)
    {
        // Thread 1 owns players 1, 5, 9 and so on, so each room's eight players are spread over
        // all four threads.
        var players = Enumerable.Range(0, Rooms * Players).Where(i => i % Threads == own)
            .Select(i => new UdpConnection(vocabulary, new(IPAddress.Loopback, port), $"room{i / Players} driver{i}", new byte[32])).ToArray();
        var cars = new Replica?[players.Length];
        uint tick = 0;
        for (var clock = Stopwatch.StartNew(); !isOver; tick++)
        {
            for (int i = 0; i < players.Length; i++)
            {
                players[i].Receive();
                if (players[i].Peer.Number > 0) Move(players[i].Peer, ref cars[i], tick);
                players[i].Step();
            }
            // After step 120, finished at 1.99 s, the thread sleeps 10 ms. A late thread skips the
            // sleep until it has caught up.
            double ahead = tick / 60.0 - clock.Elapsed.TotalSeconds;
            if (ahead > 0) Thread.Sleep(TimeSpan.FromSeconds(ahead));
        }
        foreach (var player in players) player.Leave();
    }

    static void Move(RoomPeer peer, ref Replica? replica, uint tick)
    {
        if (replica is null)
        {
            var group = peer.Prepare(1, [new(car)], peer.Number);
            peer.Announce(group);
            replica = group.Root;
        }
        for (int word = 0; word < motion.Length; word++) peer.Write(replica, word, tick * 7 + (uint)word);
    }
}
