namespace Kestrava.Realtime;

/// <summary>A player's connection to a room in this process.</summary>
public sealed class LocalConnection : Connection
{
    readonly LocalRoom home;
    readonly Queue<Parcel> arrived = [];
    double heardAt;

    internal LocalConnection(LocalRoom home, Vocabulary vocabulary, RoomPeer? from) : this(home, vocabulary, new(home), from) { }

    LocalConnection(LocalRoom home, Vocabulary vocabulary, LocalRoad up, RoomPeer? from) : base(from ?? new(vocabulary, up))
    {
        from?.MoveTo(up);
        this.home = home;
        Up = up;
        Down = new(home);
        Up.Arrived = parcel =>
        {
            if (home.Room.Receive(Number, parcel.Bytes, parcel.Ordered) == Refusal.TooMany) Disconnect();
            home.Discard(parcel);
        };
        heardAt = home.Now;
        Down.Arrived = parcel =>
        {
            heardAt = home.Now;
            arrived.Enqueue(parcel);
        };
    }

    /// <summary>The player's number; 0 when the room refused them.</summary>
    public int Number { get; internal set; }
    public LocalRoad Up { get; }
    public LocalRoad Down { get; }
    public override bool IsLost => Up.IsCut || Number == 0;
    public override double Silence => home.Now - heardAt;
    public override Refusal Refusal => Number == 0 ? Refusal.TooMany : Refusal.None;

    public override void Receive()
    {
        home.Deliver();
        while (arrived.TryDequeue(out var parcel))
        {
            Peer.Receive(parcel.Bytes, parcel.Ordered);
            home.Discard(parcel);
        }
    }

    public override void Step() => Peer.Step();

    protected override void Disconnect() => Cut();

    /// <summary>Blocks all traffic for a while, like a tunnel. Ordered messages arrive afterwards.</summary>
    public void Interrupt(double seconds) => Up.SilentUntil = Down.SilentUntil = home.Now + seconds;

    /// <summary>Simulates a crash of the game that the room has not noticed yet. Returns the player's number, for removing them from the room later.</summary>
    public int Die()
    {
        int number = Number;
        (Number, Up.IsCut, Down.IsCut) = (0, true, true);
        return number;
    }

    /// <summary>Disconnects without a message. Everything in transit is lost.</summary>
    public void Cut()
    {
        if (Up.IsCut) return; // the player may be back on another connection already
        Up.IsCut = Down.IsCut = true;
        home.Room.Leave(Number);
    }
}

/// <summary>One direction between a player and a room in this process.</summary>
public sealed class LocalRoad : Link
{
    const int Headers = 29; // bytes of all protocols around each datagram

    readonly LocalRoom home;
    double lastOrdered;

    internal LocalRoad(LocalRoom home) => this.home = home;

    internal Action<Parcel> Arrived = null!;
    internal bool IsCut;
    internal double SilentUntil;

    /// <summary>All that was sent, headers included.</summary>
    public long Bytes { get; private set; }

    public override void SendState(ReadOnlySpan<byte> packet)
    {
        Bytes += packet.Length + Headers;
        if (home.Now >= SilentUntil && !home.IsLost()) home.Dispatch(this, packet, ordered: false, home.Now + home.Journey());
    }

    /// <summary>Ordered messages wait for earlier ones; a lost piece costs another round trip.</summary>
    public override void SendOrdered(ReadOnlySpan<byte> message)
    {
        Bytes += message.Length;
        double when = Math.Max(home.Now, SilentUntil) + home.Journey();
        for (int piece = 0; piece <= message.Length / SafePacket; piece++)
        {
            Bytes += Headers;
            while (home.IsLost()) when += 2.5 * home.Quality.Delay;
        }
        home.Dispatch(this, message, ordered: true, lastOrdered = Math.Max(lastOrdered, when));
    }

    internal void Arrive(Parcel parcel)
    {
        if (IsCut) home.Discard(parcel);
        else Arrived(parcel);
    }
}
