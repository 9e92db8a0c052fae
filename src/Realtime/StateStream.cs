namespace Kestrava.Realtime;

/// <summary>
/// State packets between a room and one player, in both directions. Each one contains all words that changed since the last revision that the other side
/// confirmed, so lost packets are never resent, and the words of an object always belong to the same moment.
/// </summary>
sealed class StateStream(Link link, int slot)
{
    const int Remembered = 64; // packets sent, about two seconds
    const int QuietSends = 10; // without changes, a packet is still sent this often, to keep confirmations coming
    const int DetailEvery = 2; // packets; for players who are not interested

    readonly BitWriter writer = new(4096);
    readonly Sent[] sent = [.. Enumerable.Range(0, Remembered).Select(_ => new Sent())];
    readonly Changes changes = new();
    Sent current = new();
    ushort number; // of the last packet sent
    ushort newest; // packet received
    ushort earlier; // bit n: packet newest - 1 - n arrived too
    uint newestArrived; // own step
    uint sends, sendsSincePacket;
    bool owesConfirmation;

    sealed class Sent
    {
        public ushort Number;
        public uint Revision, Step;
        public readonly List<Replica> Content = [];
    }

    // How many ordered messages that change words or authority were sent and received. Each packet contains the number of those sent before it, and is valid
    // only when exactly these have arrived: earlier, its sender may not have authority yet; later, it would restore old words.
    ushort movesSent, movesReceived;

    /// <summary>The other side's tick when it sent the newest packet.</summary>
    public uint NewestTick { get; set; }

    /// <summary>The latest round trip in steps; -1 before the first answer.</summary>
    public int Journey { get; private set; } = -1;

    /// <summary>Objects whose changes do not fit into one packet. They must arrive together, so the caller sends them in an ordered message.</summary>
    public List<Replica> TooLarge { get; } = [];

    public void CountSent(Message message) => movesSent += Moves(message);
    public void CountReceived(Message message) => movesReceived += Moves(message);

    internal static ushort Moves(Message message) =>
        message is Message.Spawn or Message.Despawn or Message.Await or Message.Authority or Message.Words or Message.Release ? (ushort)1 : (ushort)0;

    /// <summary>Sends the changes of all objects that the player holds, or of all others.</summary>
    public void Send(uint tick, uint step, uint revision, List<Replica> replicas, int player, bool isOwn)
    {
        TooLarge.Clear();
        sends++;
        Begin(tick, step);
        foreach (var replica in replicas)
        {
            if (replica.LastChange <= replica.Confirmed[slot] || replica.Holder == player != isOwn || !isOwn && MustWait(replica)) continue;
            var mark = writer.Remember();
            Add(replica);
            if (IsFull && current.Content.Count > 0)
            {
                writer.Rewind(mark);
                Finish(revision, step);
                Begin(tick, step);
                Add(replica);
            }
            if (IsFull)
            {
                TooLarge.Add(replica);
                Begin(tick, step);
                continue;
            }
            current.Content.Add(replica);
        }
        if (current.Content.Count > 0 || owesConfirmation || ++sendsSincePacket >= QuietSends) Finish(revision, step);
    }

    bool MustWait(Replica replica) => replica.Layout.IsDetail && (replica.Interested >> slot & 1) == 0 && sends % DetailEvery != 0;

    bool IsFull => writer.Length >= Link.SafePacket; // one byte stays free for the end mark

    void Begin(uint tick, uint step)
    {
        current = sent[(ushort)(number + 1) % Remembered];
        current.Content.Clear();
        writer.Clear();
        writer.Write((ushort)(number + 1), 16);
        writer.Write(newest, 16);
        writer.Write(earlier, 16);
        writer.Write(Math.Min(step - newestArrived, byte.MaxValue), 8);
        writer.Write(movesSent, 16);
        writer.Write(tick, 16);
    }

    void Add(Replica replica)
    {
        writer.WriteNumber(replica.Id.Value);
        replica.WriteChanges(writer, replica.Confirmed[slot]);
    }

    void Finish(uint revision, uint step)
    {
        writer.WriteNumber(0); // no object has this number
        current.Number = ++number;
        current.Revision = revision;
        current.Step = step;
        sendsSincePacket = 0;
        owesConfirmation = false;
        link.SendState(writer.Finish());
    }

    /// <summary>Processes a packet, or returns why not. A refused packet is not confirmed, so its content is sent again.</summary>
    public Refusal Receive(ReadOnlySpan<byte> packet, uint step, uint revision, Dictionary<ObjectId, Replica> replicas, int onlyFrom = 0)
    {
        var reader = new BitReader(packet);
        var theirs = (ushort)reader.Read(16);
        var confirmed = (ushort)reader.Read(16);
        var before = (ushort)reader.Read(16);
        int waited = (int)reader.Read(8);
        var restsOn = (ushort)reader.Read(16);
        var tick = (ushort)reader.Read(16);
        if (reader.Failed || packet.Length > Link.SafePacket) return Refusal.Damaged;
        int ahead = (short)(theirs - newest);
        if (ahead <= 0 || (short)(restsOn - movesReceived) < 0) return Refusal.Late;
        if (restsOn != movesReceived) return Refusal.Early;

        changes.Clear();
        for (uint id = reader.ReadNumber(); id != 0; id = reader.ReadNumber())
        {
            if (!replicas.TryGetValue(new(id), out var replica)) return Refusal.UnknownObject; // without its layout the rest cannot be read
            if (!changes.Read(ref reader, replica)) return Refusal.Damaged;
        }
        if (reader.Failed) return Refusal.Damaged;

        changes.Apply(revision, onlyFrom);
        earlier = ahead > 16 ? (ushort)0 : (ushort)(earlier << ahead | 1 << (ahead - 1));
        (newest, newestArrived) = (theirs, step);
        owesConfirmation |= changes.Any;
        NewestTick += (ushort)(tick - (ushort)NewestTick);
        var answered = sent[confirmed % Remembered];
        // never negative: a slow game counts fewer steps than have really passed
        if (answered.Number == confirmed && confirmed != 0) Journey = Math.Max(0, (int)(step - answered.Step) - waited);
        Confirm(confirmed);
        for (int i = 0; i < 16; i++)
            if ((before >> i & 1) == 1) Confirm((ushort)(confirmed - 1 - i));
        return Refusal.None;
    }

    void Confirm(ushort which)
    {
        var packet = sent[which % Remembered];
        if (packet.Number != which) return;
        foreach (var replica in packet.Content) replica.Confirmed[slot] = Math.Max(replica.Confirmed[slot], packet.Revision);
        packet.Content.Clear();
    }
}
