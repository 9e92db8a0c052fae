/*
 * Measures time, allocation and traffic of one simulated room with eight cars, stepped in a plain
 * loop on the calling thread. Run warms up with three throwaway instances, then settles a fresh
 * one on a slow road and again on the everyday road before it reads the counters. In each tick a
 * player receives, writes its car and steps, and the room steps after all players.
 */
using System.Diagnostics;
using Kestrava.Realtime;

namespace Kestrava.Benchmarks.Rooms;

/// <summary>Eight players drive together over an average connection: what does a tick cost, including the room, all eight peers and the connections?</summary>
sealed class RoomBenchmark
{
    const int Cars = 8, WordsOfCar = 400, Settle = 5 * 60, Measured = 30 * 60; // ticks

    static readonly byte[] motion = [18, 21, 18, 11, 11, 11, 14, 14, 14, 16]; // bits of what changes with every pose
    static readonly ComponentForm car = new(1, "Car",
        [.. motion.Select(bits => new WordForm(bits)), .. Enumerable.Repeat(new WordForm(32), WordsOfCar - motion.Length)], []);

    readonly LocalRoom room;
    readonly LocalConnection[] players;
    /// <summary>
    /// Same index as players; null until that player's peer has a number and its car is spawned.
    /// </summary>
    readonly Replica?[] cars = new Replica?[Cars];
    uint tick;

    RoomBenchmark()
    {
        var vocabulary = new Vocabulary();
        vocabulary.Add(car);
        room = new(vocabulary, RoadQuality.Everyday);
        players = [.. Enumerable.Range(0, Cars).Select(i => room.Join($"driver{i}"))];
    }

    public static void Run()
    {
        for (int round = 0; round < 3; round++) new RoomBenchmark().Drive(Measured); // warm-up, until the JIT has optimised all code
        var measured = new RoomBenchmark();
        measured.room.Quality = new(Delay: 0.2, Jitter: 0, Loss: 0); // more packets in flight than later, so that all buffers are allocated
        measured.Drive(Settle);
        measured.room.Quality = RoadQuality.Everyday;
        measured.Drive(Settle);
        // The timestamp is taken last, and the elapsed time is read before the allocation counter,
        // so that reading the counters stays out of the time.
        var (up, down, garbage, started) = (measured.Up, measured.Down, GC.GetAllocatedBytesForCurrentThread(), Stopwatch.GetTimestamp());
        measured.Drive(Measured);
        double microseconds = Stopwatch.GetElapsedTime(started).TotalMicroseconds;
        garbage = GC.GetAllocatedBytesForCurrentThread() - garbage;

        Measure.Tell("room tick with eight cars, including all peers", microseconds / Measured, "µs", 50);
        Measure.Tell("allocated per room tick", garbage / (double)Measured, "bytes", 0);
        Measure.Tell("upload per player", KilobitsPerSecond(measured.Up - up), "kbit/s", 20);
        Measure.Tell("download per player", KilobitsPerSecond(measured.Down - down), "kbit/s", 65);
    }

    long Up => players.Sum(player => player.Up.Bytes);
    long Down => players.Sum(player => player.Down.Bytes);

    /// <summary>
    /// Takes the sum over all cars: 600,000 bytes in 1800 ticks, which are 30 seconds, make 20
    /// kbit/s for each of the eight.
    /// </summary>
    static double KilobitsPerSecond(long bytes) => bytes * 8.0 / (Measured / 60.0) / Cars / 1000;

    void Drive(int ticks)
    {
        for (int i = 0; i < ticks; i++)
        {
            tick++;
            for (int seat = 0; seat < Cars; seat++)
            {
                players[seat].Receive();
                if (players[seat].Peer.Number > 0) Drive(players[seat].Peer, ref cars[seat]);
                players[seat].Step();
            }
            room.Step();
        }
    }

    void Drive(RoomPeer peer, ref Replica? replica)
    {
        replica ??= Spawn(peer);
        // Poses change in every second tick, 30 times a second, and tick * 7 gives each word a new
        // value every time.
        if (tick % 2 == 0)
            for (int word = 0; word < motion.Length; word++) peer.Write(replica, word, tick * 7 + (uint)word);
        if (tick % 40 == 0) peer.Write(replica, 100, tick); // occasional changes, such as lights or gears
    }

    static Replica Spawn(RoomPeer peer)
    {
        var group = peer.Prepare(1, [new(car)], peer.Number);
        // Fills the words that motion leaves out before the group is announced. The product wraps
        // around at 32 bits, which spreads the values over the whole range of a word.
        for (int word = motion.Length; word < WordsOfCar; word++) peer.Write(group.Root, word, (uint)word * 2654435761);
        peer.Announce(group);
        return group.Root;
    }
}
