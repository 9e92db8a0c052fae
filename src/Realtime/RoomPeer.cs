namespace Kestrava.Realtime;

/// <summary>
/// A player's side of a room, with a copy of every object. Input arrives through <see cref="Receive"/>, output is sent in <see cref="Step"/>.
/// </summary>
public sealed class RoomPeer(Vocabulary vocabulary, Link firstLink)
{
    const int MostObjects = 2048; // otherwise a hostile server could fill the memory
    const int MostHeldMessages = 500_000; // as many as all others may send while a world loads
    const uint Grace = 4 * Room.TicksPerSecond; // for others to bring objects that a running room does not have
    const uint GraceInNewRoom = 8 * Room.TicksPerSecond; // includes the time to join; after ten seconds, a room accepts nothing more from the last one
    const uint HeirBringsWithin = Room.TicksPerSecond;

    readonly Dictionary<ObjectId, Replica> objects = [];
    readonly List<Replica> objectList = [];
    readonly List<Player> players = [];
    readonly Queue<byte[]> held = [];
    readonly List<Player> awaitedPlayers = [];
    readonly HashSet<SpawnedGroup> awaited = [];
    uint awaitedUntil; // in our own steps
    readonly Changes changes = new();
    readonly BitWriter writer = new(16 * 1024);
    readonly RoomClock clock = new();
    Link link = firstLink;
    StateStream stream = new(firstLink, slot: 0);
    uint revision = 1;
    bool isClosed, isResting;
    int slot;
    byte[]? proof; // the room's signature for our seat
    uint spawned; // number of the last object spawned from this slot
    Message begun;

    /// <summary>A player in the room, with the user id from the login and the name that the server knows. Both are empty without a server.</summary>
    public sealed record Player(int Number, string UserId, string Name)
    {
        /// <summary>The object that represents the player in the room.</summary>
        public ObjectId Body { get; internal set; }
    }

    /// <summary>This player's own number; 0 until the room's welcome.</summary>
    public int Number { get; private set; }
    public int Master { get; private set; }
    public bool IsMaster => Number != 0 && Master == Number;
    public IReadOnlyList<Player> Players => players;
    public IReadOnlyList<Replica> Objects => objectList;

    /// <summary>The room's current tick, as estimated here.</summary>
    public uint Tick => clock.Tick;

    /// <summary>The last room is gone, and the next one has not accepted this player yet.</summary>
    public bool IsBetweenRooms { get; private set; }

    /// <summary>Counts received messages and packets by <see cref="Refusal"/>; None stands for those that were accepted.</summary>
    public long[] Refused { get; } = new long[Enum.GetValues<Refusal>().Length];

    /// <summary>While true, messages are queued, because the game is still loading the scenes that they are about.</summary>
    public bool IsHeld { get; set; }

    public event Action<Player>? Joined;
    public event Action<Player>? Left; // still in Players
    public event Action<SpawnedGroup>? Spawned;
    public event Action<SpawnedGroup>? Despawned; // still readable
    public event Action<Replica>? AuthorityChanged;
    public event Action<CallArrival>? Called;

    public Replica? Find(ObjectId id) => objects.GetValueOrDefault(id);
    public Player? FindPlayer(int number) => players.Find(player => player.Number == number);

    // ---- what the player does

    /// <summary>
    /// Creates an object, or several that share a template. Its state can be written at once; the room learns of it through <see cref="Announce"/>.
    /// </summary>
    public SpawnedGroup Prepare(uint template, Layout[] layouts, int inputAuthority = 0, ObjectId inScene = default)
    {
        var first = inScene.IsNone ? new ObjectId(slot, spawned + 1) : inScene;
        if (inScene.IsNone) spawned += (uint)layouts.Length;
        var parts = layouts.Select((layout, i) => new Replica(first.Part(i), layout, Number)).ToArray();
        var group = new SpawnedGroup { Template = template, InputAuthority = inputAuthority, Parts = parts };
        foreach (var part in parts) part.Group = group;
        return group;
    }

    public void Announce(SpawnedGroup group)
    {
        Add(group);
        Tell(group);
    }

    void Tell(SpawnedGroup group)
    {
        Begin(Message.Spawn, group.Root.Id);
        SpawnMessage.Write(writer, group);
        Tell();
        foreach (var part in group.Parts) part.Confirmed[0] = revision;
        revision++;
    }

    /// <summary>Writes one word. Ignored without authority, and for floats that are not finite.</summary>
    public void Write(Replica replica, int index, uint value)
    {
        if (replica.Holder != Number) return;
        var form = replica.Layout.Words[index];
        if (form.IsFloat && !float.IsFinite(BitConverter.UInt32BitsToSingle(value))) return;
        replica.Set(index, form.Bits < 32 ? value & (1u << form.Bits) - 1 : value, revision);
    }

    public void Despawn(SpawnedGroup group)
    {
        if (group.Root.Holder != Number || !objects.ContainsKey(group.Root.Id)) return;
        Despawned?.Invoke(group); // first, because calls that listeners send now must still find the object
        Begin(Message.Despawn, group.Root.Id);
        Tell();
        Remove(group);
    }

    /// <summary>
    /// Whether the room has confirmed everything that this player wrote to the object and, after a broken connection, that they still have authority.
    /// </summary>
    public bool HasTold(Replica replica) =>
        replica.Holder != Number || !IsBetweenRooms && stream.Journey >= 0 && replica.LastChange <= replica.Confirmed[0];

    public void RequestAuthority(ObjectId id)
    {
        Begin(Message.Request, id);
        Tell();
    }

    /// <summary>
    /// Gives up authority. The last words are part of the message: in an ordinary state packet they could be lost, and nobody would resend them.
    /// </summary>
    public void ReleaseAuthority(Replica replica, int next = 0)
    {
        if (replica.Holder != Number) return;
        Begin(Message.Release, replica.Id);
        writer.WriteNumber((uint)next);
        TellWithWords(replica);
        replica.Holder = 0;
        AuthorityChanged?.Invoke(replica);
    }

    /// <summary>Sets whether a player gets every change of a detailed object at once. Only the holder can do this.</summary>
    public void SetInterest(Replica replica, int player, bool isOn)
    {
        if (replica.Holder != Number) return;
        Begin(Message.Interest, replica.Id);
        writer.WriteNumber((uint)player);
        writer.Write(isOn);
        Tell();
    }

    public void SetBody(ObjectId id)
    {
        if (FindPlayer(Number) is not { } own) return;
        own.Body = id;
        Begin(Message.PlayerObject, id);
        Tell();
    }

    /// <summary>Sends a call to its other receivers. If this player is a receiver too, the caller must run it here.</summary>
    public void Call(ObjectId id, uint component, uint key, ReadOnlySpan<byte> arguments, int receiver = 0)
    {
        if (arguments.Length > Room.MostArguments) throw new ArgumentException($"A call carries at most {Room.MostArguments} bytes");
        Begin(Message.Call, id);
        writer.WriteNumber(component);
        writer.Write(key, 32);
        writer.WriteNumber((uint)receiver);
        writer.WriteBytes(arguments);
        Tell();
    }

    /// <summary>One tick: sends what changed since the last one.</summary>
    public void Step()
    {
        if (Number == 0) return;
        clock.Step();
        if (IsBetweenRooms) return;
        if (clock.Steps == awaitedUntil) StopWaiting();
        if (clock.Steps % Room.StepsPerPacket != 0) return;
        stream.Send(Tick, clock.Steps, revision, objectList, Number, isOwn: true);
        foreach (var replica in stream.TooLarge)
        {
            Begin(Message.Words, replica.Id);
            TellWithWords(replica);
        }
        revision++;
    }

    // ---- from a failed room to the next

    /// <summary>This player's place, to be claimed in the next room.</summary>
    public FormerSeat Seat => new(Number, slot, players.Max(player => player.Number), Tick, proof);

    /// <summary>The room is gone, and the one behind this link will replace it. Until its welcome, all objects stay as they are and nothing is sent.</summary>
    public void MoveTo(Link next)
    {
        (link, IsBetweenRooms) = (next, true);
        held.Clear();
    }

    /// <summary>
    /// Each player brings the objects that they hold. The first to join also brings those of scenes and those without a holder, which all players know equally
    /// well. The other objects wait for their holders, and players count as present until it is clear that they will not come.
    /// </summary>
    void MoveIn(bool isNew)
    {
        stream = new(link, slot: 0) { NewestTick = stream.NewestTick };
        IsBetweenRooms = false;
        var known = objectList.Select(replica => replica.Group).Distinct().ToLookup(IsMineToBring);
        foreach (var group in known[true]) Bring(group);
        awaited.Clear();
        awaited.UnionWith(known[false]);
        awaitedPlayers.Clear();
        awaitedPlayers.AddRange(players.Where(player => player.Number != Number));
        awaitedUntil = clock.Steps + (!isNew ? Grace : IsMaster ? GraceInNewRoom : GraceInNewRoom + HeirBringsWithin);
        if (FindPlayer(Number) is { Body.IsNone: false } own) SetBody(own.Body);
    }

    void StopWaiting()
    {
        foreach (var group in awaited.ToArray())
        {
            bool isHis = group.InputAuthority == Number; // ours: the others removed it because they thought that we had left for good
            if (isHis || IsHeirOf(group)) Bring(group);
            else Lose(group);
        }
        awaited.Clear();
        foreach (var player in awaitedPlayers.ToArray()) Remove(player);
        awaitedPlayers.Clear();
    }

    /// <summary>
    /// Whether this player continues an object whose holder has not come and which belongs to nobody, such as a race in which others are still driving. A
    /// player who is alone does not: it may have ended in the meantime.
    /// </summary>
    bool IsHeirOf(SpawnedGroup group) => IsMaster && group.InputAuthority == 0 && players.Count > awaitedPlayers.Count + 1
        && awaitedPlayers.Exists(player => player.Number == group.Root.Holder);

    /// <summary>The holder of this object is back and has kept simulating it: takes over the current state.</summary>
    void TakeAwaited(SpawnedGroup own, SpawnedGroup told)
    {
        awaited.Remove(own);
        for (int i = 0; i < own.Parts.Length; i++)
        {
            var (part, newest) = (own.Parts[i], told.Parts[i]);
            for (int word = 0; word < newest.Words.Length; word++) part.Set(word, newest.Words[word], revision);
            part.Confirmed[0] = revision;
            if (part.Holder == newest.Holder) continue;
            part.Holder = newest.Holder;
            AuthorityChanged?.Invoke(part);
        }
        revision++;
    }

    static bool IsSame(SpawnedGroup one, SpawnedGroup other)
    {
        if (one.Parts.Length != other.Parts.Length) return false;
        for (int i = 0; i < one.Parts.Length; i++)
            if (one.Parts[i].Id != other.Parts[i].Id || !one.Parts[i].Layout.IsSameAs(other.Parts[i].Layout)) return false;
        return true;
    }

    bool IsMineToBring(SpawnedGroup group) => group.Root.Holder == Number && !group.InScene || IsMaster && (group.InScene || group.Root.Holder == 0);

    void Bring(SpawnedGroup group)
    {
        var gained = group.Parts.Where(part => part.Holder != Number).ToArray();
        foreach (var part in gained) part.Holder = Number;
        Tell(group);
        foreach (var part in gained) AuthorityChanged?.Invoke(part);
    }

    // ---- messages from the room

    public void Receive(ReadOnlySpan<byte> bytes, bool ordered)
    {
        if (isClosed) return;
        if (!ordered) Refused[(int)(IsBetweenRooms ? Refusal.Early : TakeState(bytes))]++;
        else if (held.Count > 0 || isResting || IsHeld && Number != 0 && !IsBetweenRooms) Hold(bytes);
        else Refused[(int)TakeMessage(bytes)]++;
    }

    void Hold(ReadOnlySpan<byte> message)
    {
        if (held.Count < MostHeldMessages) held.Enqueue(message.ToArray());
        else Refused[(int)Refusal.TooMany]++;
    }

    /// <summary>Whether messages from the room are still waiting to be processed.</summary>
    public bool IsBehind => held.Count > 0 || isResting;

    /// <summary>Pauses after a message that took much work; the others wait until the game resumes.</summary>
    public void Rest() => isResting = true;

    /// <summary>Processes the messages that were waiting, unless they are still held.</summary>
    public void Resume()
    {
        isResting = false;
        while (!IsHeld && !isResting && !isClosed && held.TryDequeue(out var message)) Refused[(int)TakeMessage(message)]++;
    }

    Refusal TakeState(ReadOnlySpan<byte> packet)
    {
        var refusal = stream.Receive(packet, clock.Steps, revision, objects);
        if (refusal == Refusal.None) clock.Hear(stream.NewestTick, stream.Journey);
        return refusal;
    }

    Refusal TakeMessage(ReadOnlySpan<byte> bytes)
    {
        var reader = new BitReader(bytes);
        var message = (Message)reader.Read(8);
        stream.CountReceived(message);
        uint number = reader.ReadNumber(); // of a player or an object
        switch (message)
        {
            case Message.Welcome:
                return TakeWelcome((int)number, ref reader);
            case Message.PlayerJoined:
                return AddPlayer((int)number, ref reader) ? Refusal.None : Refusal.Damaged;
            case Message.PlayerLeft:
                return RemovePlayer((int)number, (int)reader.ReadNumber());
            case Message.PlayerObject:
                if (FindPlayer((int)reader.ReadNumber()) is { } player) player.Body = new(number);
                return Refusal.None;
            case Message.Spawn:
                return TakeSpawn(new(number), ref reader);
            case Message.Call:
                return TakeCall(new(number), ref reader);
        }
        if (!objects.TryGetValue(new(number), out var replica)) return Refusal.UnknownObject;
        switch (message)
        {
            case Message.Despawn:
                Lose(replica.Group);
                return Refusal.None;
            case Message.Await:
                awaited.Add(replica.Group);
                awaitedUntil = Math.Max(awaitedUntil, clock.Steps + Grace);
                return Refusal.None;
            case Message.Request:
                ReleaseAuthority(replica, (int)reader.ReadNumber());
                return Refusal.None;
            case Message.Words:
                return TakeWords(replica, ref reader);
            case Message.Authority:
                int holder = (int)reader.ReadNumber();
                var refusal = TakeWords(replica, ref reader);
                if (replica.Holder == holder) return refusal; // known already, because this player released it
                replica.Holder = holder;
                AuthorityChanged?.Invoke(replica);
                return refusal;
            default:
                return Refusal.Damaged;
        }
    }

    Refusal TakeWelcome(int number, ref BitReader reader)
    {
        int newSlot = (int)reader.ReadNumber();
        uint known = reader.ReadNumber(); // object count of this slot; usually 0 in a new room
        spawned = Math.Max(spawned, known);
        stream.NewestTick = reader.Read(32);
        Master = (int)reader.ReadNumber();
        byte[] newProof = reader.ReadBytes(Room.MostProof);
        uint present = reader.ReadNumber();
        bool isExpected = IsBetweenRooms ? (number, newSlot) == (Number, slot) : Number == 0;
        if (reader.Failed || present > Room.MostPlayers || !isExpected) return Refusal.Damaged;
        clock.Begin(stream.NewestTick);
        (Number, slot, proof) = (number, newSlot, newProof);
        if (IsBetweenRooms) MoveIn(isNew: known == 0);
        for (uint i = 0; i < present; i++)
            if (!AddPlayer((int)reader.ReadNumber(), ref reader)) return Refusal.Damaged;
        return Refusal.None;
    }

    bool AddPlayer(int number, ref BitReader reader)
    {
        string userId = reader.ReadText(Room.MostUserId);
        var player = new Player(number, userId, reader.ReadText(Room.MostName));
        if (reader.Failed || players.Count >= Room.MostPlayers) return false;
        if (FindPlayer(number) is { } known) return known.UserId == userId && (number == Number || awaitedPlayers.Remove(known)); // is back
        players.Add(player);
        Joined?.Invoke(player);
        return true;
    }

    Refusal RemovePlayer(int number, int master)
    {
        Master = master;
        if (FindPlayer(number) is not { } leaver) return Refusal.Damaged;
        Remove(leaver);
        return Refusal.None;
    }

    void Remove(Player leaver)
    {
        Left?.Invoke(leaver);
        players.Remove(leaver);
    }

    Refusal TakeSpawn(ObjectId first, ref BitReader reader)
    {
        changes.Clear();
        if (SpawnMessage.Read(ref reader, first, vocabulary, changes) is not { } group) return Refusal.Damaged;
        if (objects.Count >= MostObjects) return Refusal.TooMany;
        if (awaited.FirstOrDefault(one => one.Root.Id == first) is { } own && IsSame(own, group))
        {
            changes.Apply(revision);
            TakeAwaited(own, group);
            return Refusal.None;
        }
        foreach (var part in group.Parts)
            if (objects.TryGetValue(part.Id, out var known)) Lose(known.Group); // the room's version, from another player, counts
        if (!first.InScene && first.Slot == slot) spawned = Math.Max(spawned, group.Parts[^1].Id.Count);
        ApplyConfirmed(group.Parts);
        Add(group);
        Spawned?.Invoke(group);
        return Refusal.None;
    }

    Refusal TakeWords(Replica replica, ref BitReader reader)
    {
        changes.Clear();
        if (!changes.Read(ref reader, replica)) return Refusal.Damaged;
        ApplyConfirmed([replica]);
        return Refusal.None;
    }

    /// <summary>The room already has these words, so they count as confirmed if this player gets authority next.</summary>
    void ApplyConfirmed(ReadOnlySpan<Replica> replicas)
    {
        changes.Apply(revision);
        foreach (var replica in replicas) replica.Confirmed[0] = revision;
        revision++;
    }

    Refusal TakeCall(ObjectId id, ref BitReader reader)
    {
        uint component = reader.ReadNumber();
        uint key = reader.Read(32);
        int sender = (int)reader.ReadNumber();
        var arguments = reader.ReadBytes(Room.MostArguments);
        var replica = Find(id);
        if (reader.Failed) return Refusal.Damaged;
        if (!id.IsNone && (replica is null || component >= replica.Layout.Components.Length)) return Refusal.UnknownObject;
        Called?.Invoke(new(replica, component, key, sender, arguments));
        return Refusal.None;
    }

    /// <summary>The player has left: everything that still arrives is ignored.</summary>
    public void Close() => isClosed = true;

    // ---- helpers

    void Add(SpawnedGroup group)
    {
        foreach (var part in group.Parts)
        {
            objects.Add(part.Id, part);
            objectList.Add(part);
        }
    }

    void Lose(SpawnedGroup group)
    {
        if (Find(group.Root.Id)?.Group != group) return; // a listener has removed it already
        Despawned?.Invoke(group);
        Remove(group);
    }

    void Remove(SpawnedGroup group)
    {
        foreach (var part in group.Parts)
        {
            objects.Remove(part.Id);
            objectList.Remove(part);
        }
    }

    void Begin(Message message, ObjectId id)
    {
        begun = message;
        writer.Clear();
        writer.Write((uint)message, 8);
        writer.WriteNumber(id.Value);
    }

    void TellWithWords(Replica replica)
    {
        replica.WriteChanges(writer, replica.Confirmed[0]);
        Tell();
        replica.Confirmed[0] = revision++;
    }

    void Tell()
    {
        if (IsBetweenRooms) return; // both sides count messages from the welcome on; an earlier one would make the counts differ for ever
        stream.CountSent(begun);
        link.SendOrdered(writer.Finish());
    }
}

/// <summary>A remote call as it arrived. Without an object, the component is the number of the type that declares the call.</summary>
public readonly record struct CallArrival(Replica? Replica, uint Component, uint Key, int Sender, byte[] Arguments);
