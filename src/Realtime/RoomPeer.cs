namespace Kestrava.Realtime;

/// <summary>
/// One player's side of a room, with his own copy of every object. Input arrives through <see cref="Receive"/>, output leaves in <see
/// cref="Step"/>.
/// </summary>
public sealed class RoomPeer(Vocabulary vocabulary, Link firstLink)
{
    const int MostObjects = 2048; // a hostile host could fill the memory
    const int MostHeldMessages = 500_000; // all the others may say so much while a world loads
    const uint Grace = 4 * Room.TicksPerSecond; // for the others to bring what a running room does not know
    const uint GraceInNewRoom = 8 * Room.TicksPerSecond; // for them to come as well; after ten a room takes nothing more from the last one
    const uint HeirBringsWithin = Room.TicksPerSecond;

    readonly Dictionary<ObjectId, Replica> objects = [];
    readonly List<Replica> objectList = [];
    readonly List<Player> players = [];
    readonly Queue<byte[]> held = [];
    readonly List<Player> awaitedPlayers = [];
    readonly HashSet<SpawnedGroup> awaited = [];
    uint awaitedUntil; // on the own steps
    readonly Changes changes = new();
    readonly BitWriter writer = new(16 * 1024);
    readonly RoomClock clock = new();
    Link link = firstLink;
    StateStream stream = new(firstLink, slot: 0);
    uint revision = 1;
    bool isClosed, isResting;
    int slot;
    byte[]? proof; // that this place is ours
    uint spawned; // number of the last object spawned from this slot
    Message begun;

    /// <summary>Somebody in the room: the id that he proved at login, the name that the server knows; empty without a server.</summary>
    public sealed record Player(int Number, string UserId, string Name)
    {
        /// <summary>The object that is his body in the room.</summary>
        public ObjectId Body { get; internal set; }
    }

    /// <summary>The own number; 0 until the room's welcome.</summary>
    public int Number { get; private set; }
    public int Master { get; private set; }
    public bool IsMaster => Number != 0 && Master == Number;
    public IReadOnlyList<Player> Players => players;
    public IReadOnlyList<Replica> Objects => objectList;

    /// <summary>The room's tick at this moment, as well as it can be known from here.</summary>
    public uint Tick => clock.Tick;

    /// <summary>The last room has ended, and the next one has not let us in yet.</summary>
    public bool IsBetweenRooms { get; private set; }

    /// <summary>How many arrivals were dropped, by <see cref="Refusal"/>.</summary>
    public long[] Refused { get; } = new long[Enum.GetValues<Refusal>().Length];

    /// <summary>While true, messages wait, in their order: the game is loading the scenes that they are about.</summary>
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
    /// Makes an object, or several that share a template. Its state can be written at once; the room hears of it by <see cref="Announce"/>.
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

    /// <summary>Writes one word. Without authority, and for floats that are no number, it does not stick.</summary>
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
        Despawned?.Invoke(group); // first: what is sent while saying goodbye must still find the object
        Begin(Message.Despawn, group.Root.Id);
        Tell();
        Remove(group);
    }

    /// <summary>The room has confirmed all that this player wrote there, and, after a broken line, that it is still his.</summary>
    public bool HasTold(Replica replica) =>
        replica.Holder != Number || !IsBetweenRooms && stream.Journey >= 0 && replica.LastChange <= replica.Confirmed[0];

    public void RequestAuthority(ObjectId id)
    {
        Begin(Message.Request, id);
        Tell();
    }

    /// <summary>Lets go. The last words travel with the message: as plain state they could be lost, and nobody would repeat them.</summary>
    public void ReleaseAuthority(Replica replica, int next = 0)
    {
        if (replica.Holder != Number) return;
        Begin(Message.Release, replica.Id);
        writer.WriteNumber((uint)next);
        TellWithWords(replica);
        replica.Holder = 0;
        AuthorityChanged?.Invoke(replica);
    }

    /// <summary>Whether a player hears every change of a detailed object at once. The holder decides it.</summary>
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

    /// <summary>Sends a call to its other receivers; running it here, when this player is one too, is the caller's business.</summary>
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

    /// <summary>One tick: what changed since the last one leaves.</summary>
    public void Step()
    {
        if (Number == 0) return;
        clock.Step();
        if (IsBetweenRooms) return;
        if (clock.Steps == awaitedUntil) StopWaiting();
        if (clock.Steps % Room.StepsPerPacket != 0) return;
        stream.Send(Tick, clock.Steps, revision, objectList, Number, his: true);
        foreach (var replica in stream.TooLarge)
        {
            Begin(Message.Words, replica.Id);
            TellWithWords(replica);
        }
        revision++;
    }

    // ---- from a room that has ended into the next

    /// <summary>Where the player sits, for the room that comes after this one.</summary>
    public FormerSeat Seat => new(Number, slot, players.Max(player => player.Number), Tick, proof);

    /// <summary>
    /// The room is gone, and another one shall take its place behind this link. Everything stands still where it is until that one's welcome; what
    /// is said meanwhile nobody hears.
    /// </summary>
    public void MoveTo(Link next)
    {
        (link, IsBetweenRooms) = (next, true);
        held.Clear();
    }

    /// <summary>
    /// Each player brings what he holds. The first one also brings what stands in scenes and what nobody held, for he knows it as well as anybody. The
    /// rest stands still until its holders come, and nobody has left until it is clear that he won't.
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
            bool isHis = group.InputAuthority == Number; // the others cleared it away when they thought that he had gone for good
            if (isHis || IsHeirOf(group)) Bring(group);
            else Lose(group);
        }
        awaited.Clear();
        foreach (var player in awaitedPlayers.ToArray()) Remove(player);
        awaitedPlayers.Clear();
    }

    /// <summary>
    /// Its holder has not come, and it is nobody's, such as a race: the others go on driving in it. Whoever is alone cannot know whether it has ended
    /// without him.
    /// </summary>
    bool IsHeirOf(SpawnedGroup group) => IsMaster && group.InputAuthority == 0 && players.Count > awaitedPlayers.Count + 1
        && awaitedPlayers.Exists(player => player.Number == group.Root.Holder);

    /// <summary>The room has this object from its holder now, who went on with it meanwhile.</summary>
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

    // ---- what the room says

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

    /// <summary>Something that the room has said is not taken in yet.</summary>
    public bool IsBehind => held.Count > 0 || isResting;

    /// <summary>Whoever has taken in something large hears the rest when he resumes.</summary>
    public void Rest() => isResting = true;

    /// <summary>Takes in what waited, as soon as nothing holds it any more.</summary>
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
                if (replica.Holder == holder) return refusal; // who released it knows already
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
        uint known = reader.ReadNumber(); // of the objects from this slot: as a rule none in a room that has just begun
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
        if (FindPlayer(number) is { } known) return known.UserId == userId && (number == Number || awaitedPlayers.Remove(known)); // never gone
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
            if (objects.TryGetValue(part.Id, out var known)) Lose(known.Group); // the room has it from somebody else, and his counts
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

    /// <summary>The room knows these words already, so they count as confirmed should this player write the object next.</summary>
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

    /// <summary>The player left: whatever still arrives is nobody's business any more.</summary>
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
        if (Find(group.Root.Id)?.Group != group) return; // a listener was faster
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
        if (IsBetweenRooms) return; // the next room counts from its welcome on, and would wait for ever for what it has already
        stream.CountSent(begun);
        link.SendOrdered(writer.Finish());
    }
}

/// <summary>A remote call as it arrived. Without an object, the component is the number of the type that declares the call.</summary>
public readonly record struct CallArrival(Replica? Replica, uint Component, uint Key, int Sender, byte[] Arguments);
