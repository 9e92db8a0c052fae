/*
 * Checks the realtime rooms from end to end: a RoomHost and several UdpConnection players talk
 * through loopback sockets, and the tests look at what each player's RoomPeer comes to know. Knock
 * creates a connection and puts it in the shared player list; RunUntil receives and steps the
 * listed connections until a condition holds, so a player makes progress only there. The host is
 * not stepped here and advances by itself. ForgedRoad relays one player's datagrams on its own
 * thread, for the tests that forge, repeat or swallow them.
 */
using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;
using System.Runtime.CompilerServices;
using Kestrava.Realtime;
using Kestrava.Realtime.Udp;

namespace Kestrava.Engine.Tests.Rooms;

/// <summary>Two players and a room that speak over real sockets on this machine.</summary>
public sealed class UdpTests : IDisposable
{
    static readonly ComponentForm car = new(1, "Car", [new(32), new(12)], []);
    static readonly ComponentForm crate = new(2, "Crate", [.. Enumerable.Repeat(new WordForm(32), 64)], []);
    static readonly byte[] key = new byte[32];

    readonly Vocabulary vocabulary = new();
    readonly RoomHost host;
    /// <summary>
    /// RunUntil steps these and Dispose makes them leave, so a test that drops a connection itself
    /// also removes it here.
    /// </summary>
    readonly List<UdpConnection> players = [];
    int tickets; // each is valid once

    public UdpTests()
    {
        vocabulary.Add(car);
        vocabulary.Add(crate);
        // A ticket has three parts, as in "quay ann 1": room, user, and a number that only makes
        // the text unique. With more or fewer parts the check returns null.
        host = new(0, vocabulary, ticket => ticket.Split(' ') is [var room, var user, _] ? new(room, user, key) : null, key);
    }

    public void Dispose()
    {
        foreach (var player in players) player.Leave();
        host.Dispose();
    }

    /// <summary>
    /// Only creates the connection; RunUntil has to follow before anything is received. Passing the
    /// peer of an earlier connection as from lets that same peer, with its objects, carry on in the
    /// new one. A port other than the host's leads through a ForgedRoad.
    /// </summary>
    UdpConnection Knock(string ticket, Vocabulary? own = null, RoomPeer? from = null, int? port = null)
    {
        var player = new UdpConnection(own ?? vocabulary, new(IPAddress.Loopback, port ?? host.Port), $"{ticket} {++tickets}", key, from);
        players.Add(player);
        return player;
    }

    /// <summary>
    /// Gives up after about a minute: 60 * TicksPerSecond rounds with a pause of one tick each, so
    /// 50 ticks a second would mean 3000 rounds of 20 ms. The condition is checked on the same
    /// thread, after the players' steps, so no step runs while it reads their peers.
    /// </summary>
    bool RunUntil(Func<bool> isSo)
    {
        for (int tick = 0; tick < 60 * Room.TicksPerSecond; tick++)
        {
            foreach (var player in players)
            {
                player.Receive();
                player.Step();
            }
            if (isSo()) return true;
            Thread.Sleep(1000 / Room.TicksPerSecond);
        }
        return false;
    }

    [Fact]
    public void Players_in_the_same_room_see_each_others_changes()
    {
        var (ann, bob, far) = (Knock("quay ann").Peer, Knock("quay bob").Peer, Knock("cape eve").Peer);
        Assert.True(RunUntil(() => ann.Players.Count == 2 && bob.Players.Count == 2 && far.Players.Count == 1));
        Assert.Equal((2, 1), (host.Players["quay"], host.Players["cape"]));

        var group = ann.Prepare(template: 7, [new(car)]);
        ann.Announce(group);
        Assert.True(RunUntil(() => bob.Objects.Count == 1));
        ann.Write(group.Root, 1, 99);
        Assert.True(RunUntil(() => bob.Objects[0].Words[1] == 99));
        Assert.Empty(far.Objects);

        players[0].Leave();
        players.RemoveAt(0);
        Assert.True(RunUntil(() => bob.Players.Count == 1));
    }

    /// <summary>So much changes at once that packets are filled to the brim.</summary>
    [Fact]
    public void Eight_players_with_thirty_cars_each_see_every_change()
    {
        const int eight = 8, carsOfEach = 30;
        string? broken = null;
        host.RoomBroke += (_, fault) => broken = fault.Message;
        var peers = Enumerable.Range(0, eight).Select(i => Knock($"quay driver{i}").Peer).ToList();
        Assert.True(RunUntil(() => peers.TrueForAll(static peer => peer.Players.Count == eight)));
        var cars = peers.ConvertAll(peer => Enumerable.Range(0, carsOfEach).Select(_ => Spawn(peer)).ToList());
        Assert.True(RunUntil(() => peers.TrueForAll(static peer => peer.Objects.Count == eight * carsOfEach)));

        for (int i = 0; i < eight; i++) cars[i].ForEach(own => peers[i].Write(own, 0, uint.MaxValue));
        bool isSeen = RunUntil(() => peers.TrueForAll(static peer => peer.Objects.All(static seen => seen.Words[0] == uint.MaxValue)));
        // Checked before isSeen, so that a fault in the room is reported by its message and not
        // merely as a wait that ran out.
        Assert.Null(broken);
        Assert.True(isSeen);
    }

    /// <summary>A newcomer receives each spawned object in one message, with everything that was written to it since.</summary>
    [Theory, InlineData(33, 8), InlineData(64, 0)]
    public void A_player_with_huge_objects_does_not_keep_newcomers_out(int cratesOnEach, int seen)
    {
        var ann = Knock("quay ann").Peer;
        Assert.True(RunUntil(() => ann.Number > 0));
        // Eight objects of 33 * 64 = 2112 or 64 * 64 = 4096 words. Bob is expected to get all
        // eight of the smaller kind and none of the larger, but to join in both cases.
        var trucks = ann.Prepare(template: 7, [.. Enumerable.Repeat(new Layout([.. Enumerable.Repeat(crate, cratesOnEach)]), 8)]);
        ann.Announce(trucks);
        foreach (var truck in trucks.Parts)
            for (int word = 0; word < truck.Words.Length; word++) ann.Write(truck, word, 1);
        Assert.True(RunUntil(() => ann.Objects.All(ann.HasTold)));
        var bob = Knock("quay bob").Peer;
        // With 0 expected objects that part holds from the start, and the two player counts carry
        // the test.
        Assert.True(RunUntil(() => bob.Players.Count == 2 && bob.Objects.Count == seen && ann.Players.Count == 2));
    }

    [Fact]
    public void A_refused_player_receives_the_reason()
    {
        var other = new Vocabulary();
        other.Add(car with { Words = [new(8)] });
        var (first, oldProgram) = (Knock("quay ann"), Knock("quay bob", other));
        Assert.True(RunUntil(() => first.Peer.Number > 0 && oldProgram.IsLost));
        Assert.Equal(Refusal.OtherEdition, oldProgram.Refusal);

        // Knock counts up first, so it sends "quay ann 1" again, the very text of the first
        // ticket. It must be refused and must not push out the first connection, although the user
        // is the same.
        tickets = 0; // the next one has been used
        var second = Knock("quay ann");
        Assert.True(RunUntil(() => second.IsLost));
        Assert.Equal((Refusal.NotAllowed, false), (second.Refusal, first.IsLost));
    }

    [Fact]
    public void A_second_connection_of_a_player_replaces_the_first()
    {
        var first = Knock("quay ann");
        Assert.True(RunUntil(() => first.Peer.Number > 0));
        var second = Knock("quay ann");
        Assert.True(RunUntil(() => first.IsLost && second.Peer.Number > 0));
        Assert.Equal(1, host.Players["quay"]);
    }

    /// <summary>
    /// Reaches a private field by its name and exact type. The lookup happens at run time, so
    /// renaming the field still compiles but makes the tests that call this fail.
    /// </summary>
    [UnsafeAccessor(UnsafeAccessorKind.Field, Name = "rooms")]
    static extern ref Dictionary<string, Room> RoomsOf(RoomHost host);

    [UnsafeAccessor(UnsafeAccessorKind.Field, Name = "age")]
    static extern ref int AgeOf(Room room);

    /// <summary>One room ends, and the other is not affected. Its players meet in the next one as if nothing had happened.</summary>
    [Fact]
    public void After_a_fault_in_a_room_its_players_continue_together_in_a_new_one()
    {
        var (first, gone, bob, ann, far) = (Knock("quay first"), Knock("quay gone"), Knock("quay bob"), Knock("quay ann"), Knock("cape eve"));
        Assert.True(RunUntil(() => players.TrueForAll(player => player.Peer.Number > 0) && ann.Peer.Players.Count == 4));
        first.Leave(); // so the numbers of the others are not those that a new room would give
        players.Remove(first);
        Assert.True(RunUntil(() => ann.Peer.Players.Count == 3));
        var seats = (bob.Peer.Number, ann.Peer.Number);
        var (annsCar, bobsCar, lamp, lostCar) = (Spawn(ann.Peer), Spawn(bob.Peer), Spawn(gone.Peer, ObjectId.InSceneCalled("lamp")), Spawn(gone.Peer));
        foreach (var one in new[] { gone, bob, ann }) Assert.True(RunUntil(() => one.Peer.Objects.Count == 4));
        bob.Peer.RequestAuthority(annsCar.Id);
        ann.Peer.ReleaseAuthority(ann.Peer.Find(annsCar.Id)!, bob.Peer.Number); // bob drives ann's car, too
        Assert.True(RunUntil(() => bob.Peer.Find(annsCar.Id)!.Holder == bob.Peer.Number));
        uint tick = bob.Peer.Tick;

        string? broken = null;
        host.RoomBroke += (room, _) => broken = room;
        // The host fails as soon as it uses the null entry, which gives a fault in this room
        // alone.
        RoomsOf(host)["quay"] = null!;
        Assert.True(RunUntil(() => ann.IsLost && bob.IsLost && gone.IsLost));
        Assert.Equal("quay", broken);
        Assert.False(far.IsLost);

        bob.Peer.Write(bobsCar, 1, 77); // Bob drives on meanwhile
        foreach (var (old, name) in new[] { (ann, "ann"), (bob, "bob") })
        {
            old.Abandon();
            players.Remove(old);
            Knock($"quay {name}", from: old.Peer);
        }
        // Three of the four objects return: both cars, and the lamp, which survives although the
        // player who spawned it stays away.
        Assert.True(RunUntil(() => ann.Peer.Players.Count == 2 && bob.Peer.Players.Count == 2 && ann.Peer.Objects.Count == 3 && bob.Peer.Objects.Count == 3));
        Assert.Equal(seats, (bob.Peer.Number, ann.Peer.Number));
        // 77 was written while Bob was disconnected, so it must come from his peer; the two fives
        // date from Spawn.
        Assert.Equal((77u, 5u, 5u), (ann.Peer.Find(bobsCar.Id)!.Words[1], ann.Peer.Find(annsCar.Id)!.Words[1], bob.Peer.Find(lamp.Id)!.Words[1]));
        Assert.Null(ann.Peer.Find(lostCar.Id)); // its driver did not come back
        // Unsigned subtraction: had the count started over, from 5000 to 100 say, the difference
        // would wrap to 4294962396 and fall outside the range.
        Assert.InRange(bob.Peer.Tick - tick, 1u, 1800u); // the count of ticks continues

        bob.Peer.Write(bob.Peer.Find(annsCar.Id)!, 1, 99);
        Assert.True(RunUntil(() => ann.Peer.Find(annsCar.Id)!.Words[1] == 99));
        var next = Spawn(ann.Peer);
        Assert.True(RunUntil(() => bob.Peer.Find(next.Id) is not null));
        Assert.Equal(1, host.Players["cape"]);
    }

    /// <summary>
    /// The connection is lost for longer than the room waits. The player continues in the same place, and a friend has seen them vanish and come back.
    /// </summary>
    [Fact]
    public void A_player_returns_to_the_same_seat_after_a_long_connection_loss()
    {
        var (ann, bob) = (Knock("quay ann"), Knock("quay bob"));
        Assert.True(RunUntil(() => ann.Peer.Players.Count == 2 && bob.Peer.Players.Count == 2));
        var (annsCar, bobsCar, lentCar) = (Spawn(ann.Peer), Spawn(bob.Peer), Spawn(bob.Peer));
        Assert.True(RunUntil(() => ann.Peer.Objects.Count == 3 && bob.Peer.Objects.Count == 3));
        AgeOf(RoomsOf(host)["quay"]) = 60 * Room.TicksPerSecond; // the room has existed for a while

        players.Remove(bob);
        bob.Abandon();
        int number = bob.Peer.Number;
        var eve = Knock("quay eve"); // the room notices that Bob was gone only when he reconnects
        Assert.True(RunUntil(() => eve.Peer.Number > 0));
        bob.Peer.Write(bobsCar, 1, 77);
        var back = Knock("quay bob", from: bob.Peer);
        Assert.True(RunUntil(() => !back.Peer.IsBetweenRooms && ann.Peer.Objects.Any(seen => seen.Words[1] == 77)));
        // Ann, Bob and Eve make three: Eve came in between and must not have been given Bob's
        // number.
        Assert.Equal((number, 3, false), (back.Peer.Number, back.Peer.Players.Count, back.IsLost));
        Assert.Equal((number, number), (ann.Peer.Find(bobsCar.Id)!.Holder, ann.Peer.Find(lentCar.Id)!.Holder));
        Assert.Same(bobsCar, back.Peer.Find(bobsCar.Id)); // Bob's own objects were not created anew
        ann.Peer.Write(annsCar, 1, 99);
        Assert.True(RunUntil(() => back.Peer.Find(annsCar.Id)!.Words[1] == 99));
    }

    /// <summary>An attacker sends datagrams to the server in a player's name, and to the player in the server's name.</summary>
    [Fact]
    public void Forged_datagrams_disconnect_nobody()
    {
        using var road = new ForgedRoad(host.Port);
        var (ann, bob) = (Knock("quay ann", port: road.Port), Knock("quay bob"));
        Assert.True(RunUntil(() => ann.Peer.Players.Count == 2 && bob.Peer.Players.Count == 2));
        // Each of the 256 first bytes comes in four shapes of 1, 2, 31 and 31 bytes, and Say sends
        // each to both ends: 1024 forgeries for either side.
        for (int first = 0; first < 256; first++)
        {
            byte kind = (byte)first;
            foreach (byte[] forged in (byte[][])[[kind], [kind, 1], [kind, .. new byte[30]], [kind, .. Enumerable.Repeat((byte)1, 30)]])
                road.Say(forged);
        }
        // Heard has datagrams of both directions, and each goes to both ends. Enumerating the
        // queue takes a snapshot, so what the pump adds meanwhile does not prolong the loop.
        foreach (byte[] heard in road.Heard) road.Say(heard); // genuine, but sent a second time

        var own = Spawn(ann.Peer);
        Assert.True(RunUntil(() => bob.Peer.Find(own.Id) is not null));
        ann.Peer.Write(own, 1, 99);
        Assert.True(RunUntil(() => bob.Peer.Find(own.Id)!.Words[1] == 99));
        Assert.Equal((false, 2), (ann.IsLost, host.Players["quay"]));
    }

    /// <summary>A valid ticket that is sent with somebody else's address must not flood that address with data.</summary>
    [Fact]
    public void The_server_sends_almost_nothing_to_an_address_that_never_answers()
    {
        using var road = new ForgedRoad(host.Port) { IsDeaf = true };
        _ = Knock("quay ann", port: road.Port);
        var bob = Knock("quay bob");
        Assert.True(RunUntil(() => road.ToHost > 2000 && bob.Peer.Number > 0));
        // For 2001 bytes sent, at most 1000 may have come back. The lower bound of 1 shows that
        // the host did answer.
        Assert.InRange(road.ToPlayer, 1, road.ToHost / 2);
        Assert.Equal(1, host.Players["quay"]);
    }

    /// <summary>A room has ended. A player who claims another one's seat in it is refused, and the real owner is let in.</summary>
    [Fact]
    public void A_seat_of_an_ended_room_can_only_be_reclaimed_by_its_player()
    {
        var ann = Knock("quay ann");
        Assert.True(RunUntil(() => ann.Peer.Number > 0));
        RoomsOf(host)["quay"] = null!;
        Assert.True(RunUntil(() => ann.IsLost));
        players.Clear();
        ann.Abandon();

        // Eve's own ticket is valid, but the peer she brings holds Ann's seat.
        var thief = Knock("quay eve", from: ann.Peer);
        Assert.True(RunUntil(() => thief.IsLost));
        Assert.Equal(Refusal.NotAllowed, thief.Refusal);
        var back = Knock("quay ann", from: ann.Peer);
        Assert.True(RunUntil(() => host.Players.GetValueOrDefault("quay") == 1));
        Assert.False(back.IsLost);
    }

    /// <summary>
    /// Needs a peer that has been admitted, since it passes on the peer's number. Word 1 is set
    /// before the announcement, so the object starts out with 5. The returned replica is the
    /// spawner's own; its id finds the copies on other peers.
    /// </summary>
    Replica Spawn(RoomPeer peer, ObjectId inScene = default)
    {
        var group = peer.Prepare(template: 7, [new(car)], peer.Number, inScene);
        peer.Write(group.Root, 1, 5);
        peer.Announce(group);
        return group.Root;
    }
}

/// <summary>Carries datagrams between one player and the host, and sends forged ones to either.</summary>
sealed class ForgedRoad : IDisposable
{
    /// <summary>
    /// The player takes near for the host, and the host takes far for the player. Whatever is sent
    /// from these two sockets therefore has the expected sender address, forged or not.
    /// </summary>
    readonly Socket near = NewSocket(), far = NewSocket();
    readonly IPEndPoint host;
    /// <summary>
    /// Learned from the datagrams that arrive at near. Until the first one it has port 0, so Say
    /// may be used only after the player has been heard.
    /// </summary>
    EndPoint player = new IPEndPoint(IPAddress.Loopback, 0);
    volatile bool isOver;
    readonly Thread pump;

    public ForgedRoad(int port)
    {
        host = new(IPAddress.Loopback, port);
        pump = new(Carry);
        pump.Start();
    }

    public ConcurrentQueue<byte[]> Heard { get; } = [];
    public int Port => ((IPEndPoint)near.LocalEndPoint!).Port;
    public bool IsDeaf { get; init; } // nothing comes back to the player
    public int ToHost { get; private set; } // bytes
    public int ToPlayer { get; private set; }

    static Socket NewSocket()
    {
        var socket = new Socket(AddressFamily.InterNetwork, SocketType.Dgram, ProtocolType.Udp);
        socket.Bind(new IPEndPoint(IPAddress.Loopback, 0));
        return socket;
    }

    public void Say(byte[] datagram)
    {
        far.SendTo(datagram, host);
        near.SendTo(datagram, player);
    }

    void Carry()
    {
        byte[] buffer = new byte[2000];
        while (!isOver)
        {
            // Select strips the list down to the sockets with data, so it is built anew each time.
            // The limit is 10,000 microseconds, so isOver is looked at again after about 10 ms
            // even when nothing arrives.
            var ready = new List<Socket> { near, far };
            Socket.Select(ready, null, null, 10_000);
            foreach (var socket in ready)
            {
                EndPoint from = new IPEndPoint(IPAddress.Any, 0);
                int length = socket.ReceiveFrom(buffer, ref from);
                // The range makes a copy, so the next datagram in the buffer does not overwrite
                // it.
                Heard.Enqueue(buffer[..length]);
                if (socket == near)
                {
                    player = from;
                    ToHost += length;
                    far.SendTo(buffer.AsSpan(0, length), host);
                }
                else
                {
                    // Counted even when deaf, since the test measures what the host sends and not
                    // what arrives.
                    ToPlayer += length;
                    if (!IsDeaf) near.SendTo(buffer.AsSpan(0, length), player);
                }
            }
        }
    }

    public void Dispose()
    {
        // The pump must have finished before the sockets go, or it would use disposed ones.
        isOver = true;
        pump.Join();
        near.Dispose();
        far.Dispose();
    }
}
