namespace Kestrava.Realtime;

/// <summary>
/// A room in this process and the simulated network to its players: a perfect one for single-player, or one with delay, jitter, loss and reordering, all in
/// simulated time.
/// </summary>
public sealed class LocalRoom(Vocabulary vocabulary, RoadQuality quality = default, int seed = 1)
{
    readonly Random random = new(seed);
    readonly PriorityQueue<Parcel, (double When, long Number)> underway = new();
    readonly Stack<byte[]> spareBuffers = [];
    long sent;

    public Room Room { get; } = new(vocabulary);
    public RoadQuality Quality { get; set; } = quality;

    /// <summary>Simulated seconds since the start.</summary>
    public double Now { get; private set; }

    /// <param name="from">the player's side of a room that is gone, to continue from</param>
    public LocalConnection Join(string userId, RoomPeer? from = null, string name = "")
    {
        var connection = new LocalConnection(this, vocabulary, from);
        Room.Join(connection.Down, userId, vocabulary.Edition, out int number, from?.Seat ?? default, name);
        connection.Number = number;
        return connection;
    }

    /// <summary>One tick of the room and of time.</summary>
    public void Step()
    {
        Deliver(Now + 1.0 / Room.TicksPerSecond);
        Room.Step();
    }

    /// <summary>Delivers everything that is due to the room, or to the queue of the player's connection.</summary>
    internal void Deliver() => Deliver(Now);

    void Deliver(double until)
    {
        while (underway.TryPeek(out var parcel, out var due) && due.When <= until)
        {
            underway.Dequeue();
            Now = Math.Max(Now, due.When);
            parcel.Road.Arrive(parcel);
        }
        Now = until;
    }

    internal void Dispatch(LocalRoad road, ReadOnlySpan<byte> bytes, bool ordered, double when)
    {
        byte[]? buffer;
        if (bytes.Length > Link.SafePacket) buffer = new byte[bytes.Length];
        else if (!spareBuffers.TryPop(out buffer)) buffer = new byte[Link.SafePacket];
        bytes.CopyTo(buffer);
        underway.Enqueue(new(road, buffer, bytes.Length, ordered), (when, sent++));
    }

    internal void Discard(Parcel parcel)
    {
        if (parcel.Buffer.Length == Link.SafePacket) spareBuffers.Push(parcel.Buffer);
    }

    internal double Journey() => Quality.Delay + (random.NextDouble() * 2 - 1) * Quality.Jitter;
    internal bool IsLost() => random.NextDouble() < Quality.Loss;
}

/// <summary>Quality of a simulated network: delay each way in seconds, jitter in seconds, share of lost packets.</summary>
public readonly record struct RoadQuality(double Delay, double Jitter, double Loss)
{
    public static RoadQuality Everyday => new(0.080, 0.020, 0.03);
}

readonly record struct Parcel(LocalRoad Road, byte[] Buffer, int Length, bool Ordered)
{
    public ReadOnlySpan<byte> Bytes => Buffer.AsSpan(0, Length);
}
