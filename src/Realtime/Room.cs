namespace Kestrava.Realtime;

/// <summary>
/// The server's side of a room: decides who is in it, who has authority over which object, and in which order events happen. It contains neither game code nor
/// sockets, and is not thread-safe.
/// </summary>
/// <param name="beat">shifts the ticks in which this room sends, so that rooms on one thread take turns</param>
/// <param name="sign">signs a user's number and slot as proof for the next room; without it, no proof is asked for</param>
public sealed class Room(Vocabulary vocabulary, uint beat = 0, Func<string, int, int, byte[]>? sign = null)
{
    public const int MostPlayers = Replica.MostStreams;
    public const int TicksPerSecond = 60;
    internal const int StepsPerPacket = 2; // 30 packets a second: half the traffic of 60, and no visible difference
    const int StepsPerPacketOfMany = 3; // 20 a second with more players: a third less traffic, for 50 ms between packets and half a centimetre of error
    const int Few = 4;
    internal const int MostArguments = 4096; // bytes of one call
    internal const int MostUserId = 64, MostName = 96, MostProof = 32; // bytes
    const int MostObjects = 128; // spawned by one user and still there, over all visits
    const int MostWords = 1 << 16; // words in these objects: as many as in a hundred complete cars
    const int MostBytes = 70_000; // in one spawn: newcomers get it in a single message, and the transport carries no more than 74,000
    const int MostCostly = 24; // per user: their car and character, and for a moment those of everybody who has just left
    const int Makers = 9; // the room's limits are those of eight users and the scenes together; games accept twice as many objects
    const string Scenes = ""; // no user has this id
    const uint MostSkipped = 256; // ids that a player may skip, for objects that were never announced
    const int BytesForOne = 150; // bytes that the room sends because of a message cost its sender one more credit
    const int CreditPerSecond = 400;
    const int MostCredit = 12_000; // a complete car document arrives in thousands of calls at once
    const uint MostBrought = 1 << 24; // highest count of an object from another room, so that its slot does not run out of ids
    const int Youth = 10 * TicksPerSecond; // for this long, a new room accepts players whose last one failed
    const int SeatStaysKnown = 60 * TicksPerSecond; // for players who lost the connection

    readonly List<Player> players = [];
    readonly List<Departed> departed = [];
    readonly Dictionary<ObjectId, Replica> objects = [];
    readonly List<Replica> objectList = [];
    readonly uint[] lastCount = new uint[MostPlayers]; // highest object count per slot, so that no id is used twice
    readonly Changes changes = new();
    readonly BitWriter writer = new(16 * 1024);
    readonly byte[] callArguments = new byte[MostArguments];
    uint revision = 1;
    int lastPlayer, age;
    int said; // bytes sent because of the current message
    Message begun;

    sealed class Player(int number, string userId, string name, Link link, int slot)
    {
        public readonly int Number = number, Slot = slot;
        public readonly string UserId = userId, Name = name;
        public readonly Link Link = link;
        public readonly StateStream Stream = new(link, slot);
        public ObjectId Body;
        public int BringsUntil; // until this age of the room, the player may bring objects held before joining
        public readonly HashSet<ObjectId> HasLost = []; // except these, which others have taken meanwhile
        public int Credit = MostCredit;
        public int Answers; // replies that cost no credit, because the player who asked has paid for them
    }

    sealed record Departed(Player Player, SpawnedGroup[] Held, int At);

    public uint Tick { get; private set; }
    public int PlayerCount => players.Count;

    /// <summary>The player who has been here longest. They have authority over the objects of scenes.</summary>
    public int Master => players.Count > 0 ? players[0].Number : 0;

    /// <summary>Counts received messages and packets by <see cref="Refusal"/>; None stands for those that were accepted.</summary>
    public long[] Refused { get; } = new long[Enum.GetValues<Refusal>().Length];

    // ---- players

    /// <summary>
    /// Adds a player whose user id the caller has verified, unless the room is full or their game has another version of the protocol. They get a number that
    /// was never used in this room, or keep theirs when they come from a room that failed or lost the connection to this one.
    /// </summary>
    /// <param name="name">from the caller, so that players cannot choose another one</param>
    public Refusal Join(Link link, string userId, uint edition, out int number, FormerSeat former = default, string name = "")
    {
        number = 0;
        if (WhyNot(userId, edition, former) is not Refusal.None and var refusal) return refusal;
        var newcomer = former.IsNone ? new Player(++lastPlayer, userId, name, link, FreeSlot())
            : new(former.Number, userId, name, link, former.Slot) { BringsUntil = age + Youth };
        if (!former.IsNone) MakeWay(newcomer);
        lastPlayer = Math.Max(lastPlayer, former.LastNumber);
        if (players.Count == 0) Tick = Math.Max(Tick, former.TickToGoOnFrom); // everything timed by it continues

        Begin(Message.PlayerJoined, (uint)newcomer.Number);
        writer.WriteText(userId);
        writer.WriteText(name);
        TellAll();
        players.Add(newcomer);
        Welcome(newcomer);
        foreach (var replica in objectList)
            if (replica == replica.Group.Root) TellSpawn(newcomer, replica.Group);
        foreach (var player in players)
            if (!player.Body.IsNone) TellBody(newcomer, player);
        revision++;
        if (players.Count == 1) HandOver(objectList.Where(replica => replica.Group.InScene), newcomer.Number);
        number = newcomer.Number;
        return Refusal.None;
    }

    /// <summary>
    /// A player who is back has kept simulating the objects that they held, and sends their current state, so the old ones are removed here. Objects that
    /// others have taken over meanwhile stay with them. Objects that others have removed come back only if they belong to this player: the others thought that
    /// the player had left for good.
    /// </summary>
    void MakeWay(Player newcomer)
    {
        if (departed.Find(gone => gone.Player.Number == newcomer.Number) is not { } last) return;
        departed.Remove(last);
        foreach (var group in last.Held)
        {
            bool isThere = objects.GetValueOrDefault(group.Root.Id) == group.Root;
            bool isBody = last.Player.Body.IsNone ? group.InputAuthority == newcomer.Number // left before announcing it
                : group.Root.Id == last.Player.Body;
            bool isFree = group.Root.Holder == 0 && group.TakenAt < last.At || isBody; // even if somebody took the body already, to remove it
            if (isThere && isFree)
            {
                bool isNobodys = group.InputAuthority == 0 && !group.Root.Layout.GivesWay; // such as a race in which others are still driving
                TakeOut(group, isNobodys ? Message.Await : Message.Despawn);
            }
            else if (isThere || group.InputAuthority != newcomer.Number) newcomer.HasLost.Add(group.Root.Id);
        }
    }

    /// <summary>Avoids slots that have hardly any object ids left and, if possible, those of players who may still come back.</summary>
    int FreeSlot()
    {
        departed.RemoveAll(gone => age - gone.At > SeatStaysKnown);
        var free = Enumerable.Range(0, MostPlayers).Where(slot => !players.Exists(player => player.Slot == slot));
        return free.OrderBy(slot => lastCount[slot] > MostBrought).ThenBy(slot => departed.Exists(gone => gone.Player.Slot == slot)).First();
    }

    /// <summary>Why a player cannot join, or None. Players whose last room failed, or who lost the connection, must get their former seat.</summary>
    public Refusal WhyNot(string userId, uint edition, FormerSeat former = default) =>
        edition != vocabulary.Edition ? Refusal.OtherEdition
        : players.Count == MostPlayers ? Refusal.TooMany
        : former.IsNone || former.IsPossible && IsProven(userId, former) && (age < Youth || SatHere(userId, former))
            && !players.Exists(player => player.Number == former.Number || player.Slot == former.Slot) ? Refusal.None : Refusal.NotAllowed;

    bool SatHere(string userId, FormerSeat former) => departed.Exists(gone =>
        age - gone.At <= SeatStaysKnown && (gone.Player.UserId, gone.Player.Number, gone.Player.Slot) == (userId, former.Number, former.Slot));

    bool IsProven(string userId, FormerSeat former) => sign is null || sign(userId, former.Number, former.Slot).AsSpan().SequenceEqual(former.Proof);

    void Welcome(Player newcomer)
    {
        Begin(Message.Welcome, (uint)newcomer.Number);
        writer.WriteNumber((uint)newcomer.Slot);
        writer.WriteNumber(lastCount[newcomer.Slot]);
        writer.Write(Tick, 32);
        writer.WriteNumber((uint)Master);
        writer.WriteBytes(sign?.Invoke(newcomer.UserId, newcomer.Number, newcomer.Slot));
        writer.WriteNumber((uint)players.Count);
        foreach (var present in players)
        {
            writer.WriteNumber((uint)present.Number);
            writer.WriteText(present.UserId);
            writer.WriteText(present.Name);
        }
        Tell(newcomer);
    }

    /// <summary>
    /// Removes a player who left or lost the connection. Their objects stay as they are and can be claimed; objects of scenes go to the next master.
    /// </summary>
    public void Leave(int number)
    {
        if (Find(number) is not { } leaver) return;
        players.Remove(leaver);
        var held = objectList
            .Where(replica => replica == replica.Group.Root && replica.Holder == number && !replica.Group.InScene)
            .Select(replica => replica.Group);
        departed.Add(new(leaver, [.. held], age));
        foreach (var replica in objectList) replica.Interested &= (ushort)~(1 << leaver.Slot);
        Begin(Message.PlayerLeft, (uint)number);
        writer.WriteNumber((uint)Master);
        TellAll();
        var left = objectList.Where(replica => replica.Holder == number).ToLookup(replica => replica.Group.InScene);
        HandOver(left[true], Master);
        HandOver(left[false], 0);
    }

    Player? Find(int number)
    {
        foreach (var player in players)
            if (player.Number == number) return player;
        return null;
    }

    // ---- ticks

    /// <summary>One tick: sends everybody the changes.</summary>
    public void Step()
    {
        Tick++;
        age++;
        if ((Tick + beat) % (players.Count > Few ? StepsPerPacketOfMany : StepsPerPacket) == 0) SendState();
        if (Tick % TicksPerSecond == 0)
            foreach (var player in players) player.Credit = Math.Min(player.Credit + CreditPerSecond, MostCredit);
    }

    void SendState()
    {
        foreach (var player in players)
        {
            player.Stream.Send(Tick, Tick, revision, objectList, player.Number, isOwn: false);
            foreach (var replica in player.Stream.TooLarge)
            {
                Begin(Message.Words, replica.Id.Value);
                TellWithWords(player, replica, since: replica.Confirmed[player.Slot]);
            }
        }
        revision++;
    }

    // ---- messages from players

    /// <summary>
    /// Handles everything that a player sends. Invalid or forbidden input is counted and has no other effect. After <see cref="Refusal.TooMany"/> the player
    /// should be disconnected: messages are missing, so game and room no longer agree.
    /// </summary>
    public Refusal Receive(int number, ReadOnlySpan<byte> bytes, bool ordered)
    {
        var refusal = Take(Find(number), bytes, ordered);
        Refused[(int)refusal]++;
        return refusal;
    }

    Refusal Take(Player? player, ReadOnlySpan<byte> bytes, bool ordered)
    {
        if (player is null) return Refusal.NotAllowed;
        if (player.Credit <= 0) return Refusal.TooMany;
        said = 0;
        var refusal = ordered ? TakeMessage(player, bytes) : player.Stream.Receive(bytes, Tick, revision, objects, onlyFrom: player.Number);
        player.Credit -= 1 + said / BytesForOne;
        return refusal;
    }

    Refusal TakeMessage(Player player, ReadOnlySpan<byte> bytes)
    {
        var reader = new BitReader(bytes);
        var message = (Message)reader.Read(8);
        player.Stream.CountReceived(message);
        var id = new ObjectId(reader.ReadNumber());
        if (message == Message.Spawn)
        {
            var refusal = Spawn(player, id, ref reader);
            if (refusal == Refusal.None || objects.ContainsKey(id)) return refusal; // the player knows about the existing one
            Begin(Message.Despawn, id.Value); // otherwise the player would go on sending its state, in packets that the room cannot read
            Tell(player);
            return refusal;
        }
        if (message == Message.Call) return Call(player, id, ref reader);
        if (!objects.TryGetValue(id, out var replica)) return Refusal.UnknownObject;
        return message switch
        {
            Message.Request => Request(player, replica),
            Message.PlayerObject => TakeBody(player, replica),
            _ when replica.Holder != player.Number => Refusal.NotAllowed,
            Message.Despawn => Despawn(replica),
            Message.Words => TakeWords(player, replica, ref reader),
            Message.Release => Release(player, replica, ref reader),
            Message.Interest => TakeInterest(replica, ref reader),
            _ => Refusal.Damaged,
        };
    }

    Refusal Spawn(Player player, ObjectId first, ref BitReader reader)
    {
        bool isHis = first.InScene ? player.Number == Master
            : first.Slot == player.Slot && first.Count - 1 - lastCount[player.Slot] < MostSkipped || MayBring(player, first);
        if (!isHis) return Refusal.NotAllowed;
        changes.Clear();
        if (SpawnMessage.Read(ref reader, first, vocabulary, changes) is not { } group) return Refusal.Damaged;
        bool isAnothers = !first.InScene && group.InputAuthority != 0 && group.InputAuthority != player.Number && !MayBring(player, first);
        if (isAnothers || group.Parts.Any(part => part.Id.IsNone || objects.ContainsKey(part.Id))) return Refusal.NotAllowed;
        if (group.Parts.Sum(static part => part.Layout.Words.Sum(static word => 1 + word.Bits)) > MostBytes * 8) return Refusal.NotAllowed;
        group.SpawnedBy = first.InScene ? Scenes : player.UserId;
        bool isCostly = group.Parts.Any(part => part.Layout.IsCostly);
        if (isCostly && objectList.Count(other => other.Layout.IsCostly && other.Group.SpawnedBy == group.SpawnedBy) >= MostCostly)
            return Refusal.NotAllowed;
        if (!MakeRoom(group)) return Refusal.TooMany;
        foreach (var part in group.Parts) part.Holder = player.Number;
        changes.Apply(revision);
        if (!first.InScene) lastCount[first.Slot] = Math.Max(lastCount[first.Slot], group.Parts[^1].Id.Count);
        foreach (var part in group.Parts)
        {
            part.Confirmed[player.Slot] = revision; // the player already has this state
            objects.Add(part.Id, part);
            objectList.Add(part);
        }
        foreach (var other in players)
            if (other != player) TellSpawn(other, group);
        revision++;
        return Refusal.None;
    }

    /// <summary>
    /// Limits the number of objects, because every newcomer must receive all of them. In a full room, the oldest objects of players who have left are removed,
    /// those without a holder first. Among the objects of scenes, the oldest always make room: a master is not responsible for what earlier ones have spawned.
    /// </summary>
    bool MakeRoom(SpawnedGroup group)
    {
        int words = group.Parts.Sum(WordsOf);
        var made = objectList.Where(replica => replica.Group.SpawnedBy == group.SpawnedBy);
        while (made.Count() >= MostObjects || made.Sum(WordsOf) + words > MostWords)
        {
            if (!group.InScene) return false;
            TakeOut(made.First().Group);
        }
        while (objectList.Count >= Makers * MostObjects || objectList.Sum(WordsOf) + words > Makers * MostWords)
        {
            var left = objectList.Where(replica => !replica.Group.InScene && !players.Exists(player => player.UserId == replica.Group.SpawnedBy))
                .MinBy(static replica => replica.Holder != 0);
            if (left is null) return false;
            TakeOut(left.Group);
        }
        return true;

        static int WordsOf(Replica replica) => replica.Words.Length;
    }

    /// <summary>Whether the player may bring this object from the last room. They held it there, whoever had spawned it.</summary>
    bool MayBring(Player player, ObjectId first) =>
        age < player.BringsUntil && first.Count < MostBrought && !objects.ContainsKey(first) && !player.HasLost.Contains(first);

    void TakeOut(SpawnedGroup group, Message message = Message.Despawn)
    {
        group.Root.Holder = 0; // so that its last holder is informed too
        Despawn(group.Root, message);
    }

    Refusal Despawn(Replica replica, Message message = Message.Despawn)
    {
        if (replica != replica.Group.Root) return Refusal.NotAllowed; // parts are removed only together with the main object
        foreach (var part in replica.Group.Parts)
        {
            objects.Remove(part.Id);
            objectList.Remove(part);
        }
        Begin(message, replica.Id.Value);
        foreach (var player in players)
            if (player.Number != replica.Holder) Tell(player);
        return Refusal.None;
    }

    Refusal TakeWords(Player player, Replica replica, ref BitReader reader)
    {
        changes.Clear();
        if (!changes.Read(ref reader, replica)) return Refusal.Damaged;
        changes.Apply(revision);
        replica.Confirmed[player.Slot] = revision; // the player already has them
        return Refusal.None;
    }

    Refusal Request(Player player, Replica replica)
    {
        if (replica.Holder == player.Number) return Refusal.None;
        var whole = replica.Group.Root;
        if (replica != whole && whole.Holder != 0 && whole.Holder != player.Number) return Refusal.NotAllowed; // parts stay with the main object's holder
        bool isKept = replica.Holder != 0 && whole.Holder == player.Number; // whoever holds the main object gets its parts at once: their holder may be gone
        if (isKept) replica.Renew(++revision); // the old holder has kept writing, and needs the valid state
        if (replica.Holder == 0 || isKept)
        {
            HandOver([replica], player.Number);
            return Refusal.None;
        }
        if (!replica.Layout.GivesWay || Find(replica.Holder) is not { } holder) return Refusal.NotAllowed;
        Begin(Message.Request, replica.Id.Value); // never just taken away: the holder must know when to stop writing
        writer.WriteNumber((uint)player.Number);
        Tell(holder);
        return Refusal.None;
    }

    Refusal Release(Player player, Replica replica, ref BitReader reader)
    {
        int next = (int)reader.ReadNumber(); // the next holder; 0 = anybody
        var refusal = TakeWords(player, replica, ref reader);
        if (refusal != Refusal.None) return refusal;
        if (Find(next) is null) next = replica.Group.InScene ? Master : 0;
        HandOver([replica], next);
        return Refusal.None;
    }

    Refusal TakeInterest(Replica replica, ref BitReader reader)
    {
        var (who, isOn) = (Find((int)reader.ReadNumber()), reader.ReadBool());
        if (reader.Failed || who is null) return Refusal.Damaged;
        int bit = 1 << who.Slot;
        replica.Interested = (ushort)(isOn ? replica.Interested | bit : replica.Interested & ~bit);
        return Refusal.None;
    }

    Refusal TakeBody(Player player, Replica replica)
    {
        if (replica.Group.InputAuthority != player.Number) return Refusal.NotAllowed;
        player.Body = replica.Id;
        foreach (var other in players)
            if (other != player) TellBody(other, player);
        return Refusal.None;
    }

    /// <summary>The only place where the right to send a call is checked. The sender's number comes from the connection, never from the message.</summary>
    Refusal Call(Player sender, ObjectId id, ref BitReader reader)
    {
        uint component = reader.ReadNumber(); // its index in the object, or its number for calls without an object
        uint key = reader.Read(32);
        int receiver = (int)reader.ReadNumber();
        var arguments = reader.ReadBytes(callArguments.AsSpan());
        if (reader.Failed) return Refusal.Damaged;
        var replica = objects.GetValueOrDefault(id);
        if (!id.IsNone && replica is null) return Refusal.UnknownObject;

        var form = replica is null ? vocabulary.Find(component) : replica.Layout.Components.ElementAtOrDefault((int)component);
        if (form?.FindCall(key) is not { } call) return Refusal.Damaged;
        if (!MaySend(sender, replica, call.From)) return Refusal.NotAllowed;
        bool isForOne = call.To is not (Receivers.All or Receivers.Others), isAnswer = isForOne && sender.Answers > 0;
        if (isAnswer) (sender.Answers, sender.Credit) = (sender.Answers - 1, sender.Credit + 1);

        Begin(Message.Call, id.Value);
        writer.WriteNumber(component);
        writer.Write(key, 32);
        writer.WriteNumber((uint)sender.Number);
        writer.WriteBytes(arguments);
        foreach (var player in players)
        {
            if (player == sender || !IsReceiver(player, replica, call.To, receiver)) continue;
            Tell(player);
            if (isForOne && !isAnswer) player.Answers = Math.Min(player.Answers + 1, MostCredit); // otherwise others could use up this player's credit
        }
        return Refusal.None;
    }

    static bool MaySend(Player sender, Replica? replica, Senders from) =>
        (from & Senders.Anyone) != 0 ||
        (from & Senders.StateAuthority) != 0 && replica?.Holder == sender.Number ||
        (from & Senders.InputAuthority) != 0 && replica?.Group.InputAuthority == sender.Number;

    /// <summary>Authority is checked now, not at the time when the call was sent.</summary>
    static bool IsReceiver(Player player, Replica? replica, Receivers to, int named) => to switch
    {
        Receivers.All or Receivers.Others => true,
        Receivers.StateAuthority => replica?.Holder == player.Number,
        Receivers.InputAuthority => replica?.Group.InputAuthority == player.Number,
        _ => named == player.Number,
    };

    // ---- messages to players

    /// <summary>
    /// Changes who has authority. The message also contains the words that the new holder may have missed, so that they continue from the valid state.
    /// </summary>
    void HandOver(IEnumerable<Replica> which, int holder)
    {
        foreach (var replica in which.ToArray())
        {
            replica.Holder = holder;
            if (holder != 0) replica.Group.TakenAt = age;
            replica.Interested = 0; // set by the previous holder
            foreach (var player in players)
            {
                Begin(Message.Authority, replica.Id.Value);
                writer.WriteNumber((uint)holder);
                TellWithWords(player, replica, since: replica.Confirmed[player.Slot]);
            }
        }
        revision++;
    }

    void TellSpawn(Player player, SpawnedGroup group)
    {
        Begin(Message.Spawn, group.Root.Id.Value);
        SpawnMessage.Write(writer, group);
        Tell(player);
        foreach (var part in group.Parts) part.Confirmed[player.Slot] = revision;
    }

    void TellBody(Player listener, Player player)
    {
        Begin(Message.PlayerObject, player.Body.Value);
        writer.WriteNumber((uint)player.Number);
        Tell(listener);
    }

    void TellWithWords(Player player, Replica replica, uint since)
    {
        replica.WriteChanges(writer, since);
        Tell(player);
        replica.Confirmed[player.Slot] = revision;
    }

    void Begin(Message message, uint playerOrObject)
    {
        begun = message;
        writer.Clear();
        writer.Write((uint)message, 8);
        writer.WriteNumber(playerOrObject);
    }

    void TellAll()
    {
        foreach (var player in players) Tell(player);
    }

    void Tell(Player player)
    {
        player.Stream.CountSent(begun);
        said += writer.Length;
        player.Link.SendOrdered(writer.Finish());
    }
}
