using System.Runtime.CompilerServices;
using Kestrava.Realtime;

namespace Kestrava.Engine.Tests.Rooms;

/// <summary>One player of three sends cut, doubled, mutated and random packets, with correct headers. The other two must not notice.</summary>
public class HostileTests
{
    const int Packets = 1_000_000;

    static readonly ComponentForm car = new(1, "Car",
        [.. Enumerable.Repeat(new WordForm(32, IsFloat: true), 40), .. Enumerable.Repeat(new WordForm(9), 360)],
        [
            new(11, "Horn", Senders.StateAuthority, Receivers.All), new(12, "Ask", Senders.Anyone, Receivers.StateAuthority),
            new(13, "Tell", Senders.Anyone, Receivers.OnePlayer),
        ]);

    static readonly ComponentForm gauges = new(2, "Gauges", [new(32)], []) { GivesWay = true };
    static readonly ComponentForm body = new(3, "Body", [], []) { IsCostly = true };

    readonly Vocabulary vocabulary = new();
    readonly LocalRoom room;
    readonly LocalConnection honest, witness;
    readonly List<(byte[] Bytes, bool Ordered)> up = [], down = []; // what a real player sent and heard
    readonly RoomPeer attacker;
    readonly int attackerNumber;

    public HostileTests()
    {
        vocabulary.Add(car);
        vocabulary.Add(gauges);
        vocabulary.Add(body);
        room = new(vocabulary);
        honest = room.Join("honest");
        witness = room.Join("witness");
        var road = new Recorder();
        attacker = new(vocabulary, road);
        room.Room.Join(new Recorder { Onward = Hear }, "attacker", vocabulary.Edition, out attackerNumber);
        road.Onward = (bytes, ordered) =>
        {
            up.Add((bytes, ordered));
            room.Room.Receive(attackerNumber, bytes, ordered);
        };

        void Hear(byte[] bytes, bool ordered)
        {
            down.Add((bytes, ordered));
            attacker.Receive(bytes, ordered);
        }
    }

    sealed class Recorder : Link
    {
        public Action<byte[], bool> Onward = (_, _) => { };
        public override void SendOrdered(ReadOnlySpan<byte> message) => Onward(message.ToArray(), true);
        public override void SendState(ReadOnlySpan<byte> packet) => Onward(packet.ToArray(), false);
    }

    [Fact]
    public void Corrupt_packets_do_not_affect_other_players()
    {
        honest.Receive();
        witness.Receive();
        var cars = new[] { honest.Peer, witness.Peer, attacker }.Select(peer => (Peer: peer, Car: Spawn(peer))).ToArray();
        for (int step = 0; step < 90; step++) Drive(step, cars);
        attacker.Call(cars[0].Car.Id, 0, 12, [1, 2, 3]);
        attacker.RequestAuthority(cars[0].Car.Id);

        // one more peer gets the same packets, as a player would from a hostile host
        var victim = new RoomPeer(vocabulary, new Recorder());
        foreach (var (bytes, ordered) in down) victim.Receive(bytes, ordered);

        var random = new Random(4);
        var real = up.Concat(down).ToArray();
        var (toRoom, toVictim) = (new Aim(up), new Aim(down));
        long before = GC.GetTotalMemory(forceFullCollection: true);
        for (int n = 0; n < Packets; n++)
        {
            var (bytes, ordered) = Spoil(real[random.Next(real.Length)], random);
            if (random.Next(20) > 0) toRoom.Correct(bytes, ordered);
            room.Room.Receive(attackerNumber, bytes, ordered);
            toVictim.Correct(bytes, ordered);
            victim.Receive(bytes, ordered);
            if (n % 150 == 0)
                for (int step = 0; step < 60; step++) room.Step(); // a second passes, so that the attacker may send again
            if (n % 10_000 == 0) honest.Receive();
            if (n % 10_000 == 0) witness.Receive();
        }
        for (int n = 0; n < 15_000; n++) room.Room.Receive(attackerNumber, [], ordered: false);
        long kept = GC.GetTotalMemory(forceFullCollection: true) - before;
        for (int step = 1000; step < 1100; step++) Drive(step, cars[..2]);

        Assert.InRange(kept, long.MinValue, 20_000_000);
        var unused = Enum.GetValues<Refusal>().Where(reason => room.Room.Refused[(int)reason] == 0);
        Assert.Equal([Refusal.OtherEdition], unused); // so every check was reached
        var seen = witness.Peer.Find(cars[0].Car.Id)!;
        Assert.Equal(honest.Number, seen.Holder);
        Assert.Equal(cars[0].Car.Words, seen.Words);
    }

    [UnsafeAccessor(UnsafeAccessorKind.Field, Name = "spawned")]
    static extern ref uint LastNumber(RoomPeer peer);

    /// <summary>Each of these once left something in the room that kept others from playing there for as long as it existed.</summary>
    [Theory, InlineData(true, false, false), InlineData(false, true, false), InlineData(false, true, true)]
    public void A_newcomer_is_visible_after_a_saboteur_has_left(bool wastesNumbers, bool leavesThings, bool hasAccomplice)
    {
        honest.Receive();
        witness.Receive();
        for (int visit = 0; visit < (leavesThings ? 20 : 1); visit++)
        {
            var visitor = room.Join(hasAccomplice ? $"saboteur {visit}" : "saboteur");
            visitor.Receive();
            if (wastesNumbers) LastNumber(visitor.Peer) = (1 << 27) - 2;
            for (int i = 0; i < (leavesThings ? 128 : 1); i++) Spawn(visitor.Peer);
            for (int second = 0; second < 3 * 60; second++) room.Step();
            visitor.Leave();
            witness.Receive();
            if (!hasAccomplice) continue;
            foreach (var thing in attacker.Objects.ToArray())
                if (thing.Holder == 0) attacker.RequestAuthority(thing.Id);
        }
        var newcomer = room.Join("newcomer");
        newcomer.Receive();
        var car = Spawn(newcomer.Peer);
        Drive(1, [(newcomer.Peer, car)]);
        Drive(2, [(newcomer.Peer, car)]);
        Assert.Equal(car.Words, witness.Peer.Find(car.Id)?.Words);
    }

    /// <summary>A player who comes and goes makes the server send everything again, and keep it until it is confirmed.</summary>
    [Fact]
    public void The_amount_of_state_sent_to_a_newcomer_is_limited()
    {
        var fat = new Layout([.. Enumerable.Repeat(car, 10)]);
        for (int i = 0; i < 16; i++)
        {
            var group = attacker.Prepare(1, [.. Enumerable.Repeat(fat, 8)]);
            foreach (var part in group.Parts)
                for (int word = 0; word < part.Words.Length; word++) attacker.Write(part, word, 1);
            attacker.Announce(group);
        }
        var newcomer = room.Join("newcomer");
        Assert.InRange(newcomer.Down.Bytes, 50_000, 300_000);
    }

    /// <summary>Scene objects have no owner who could be refused. After the attacker has left, the next master must still be able to add its own.</summary>
    [Fact]
    public void A_new_master_can_add_scene_objects_after_an_attacker_added_junk()
    {
        honest.Leave();
        witness.Leave();
        for (int i = 0; i < 128; i++) attacker.Announce(attacker.Prepare(0, [new(gauges)], inScene: ObjectId.InSceneCalled($"junk {i}")));
        var (next, other) = (room.Join("next"), room.Join("other"));
        room.Room.Leave(attackerNumber);
        next.Receive();
        var clock = next.Peer.Prepare(0, [new(gauges)], inScene: ObjectId.InSceneCalled("clock"));
        next.Peer.Announce(clock);
        room.Step();
        other.Receive();
        Assert.NotNull(other.Peer.Find(clock.Root.Id));
        Assert.False(next.IsLost);
    }

    /// <summary>Sixty cars around a player make each of their frames take half as long again.</summary>
    [Fact]
    public void The_number_of_costly_objects_per_player_is_limited()
    {
        for (int i = 0; i < 60; i++) attacker.Announce(attacker.Prepare(1, [new(body)]));
        honest.Receive();
        honest.Peer.Announce(honest.Peer.Prepare(1, [new(body)]));
        witness.Receive();
        Assert.InRange(witness.Peer.Objects.Count(thing => thing.Id.Slot == attacker.Seat.Slot), 17, 30);
        Assert.Contains(witness.Peer.Objects, thing => thing.Holder == honest.Number);
        Assert.Equal(0, room.Room.Refused[(int)Refusal.TooMany]); // which would throw out an innocent player
    }

    /// <summary>Games count a room's ticks in 31 bits. Beyond that, nothing that is timed by them would ever end.</summary>
    [Fact]
    public void A_player_cannot_open_a_room_at_an_extreme_tick()
    {
        var next = new Room(vocabulary);
        Assert.Equal(Refusal.NotAllowed,
            next.Join(new Recorder(), "liar", vocabulary.Edition, out _, new(Number: 1, Slot: 0, LastNumber: 1, Tick: 4_294_967_000)));
        Assert.Equal(Refusal.None,
            next.Join(new Recorder(), "honest", vocabulary.Edition, out _, new(Number: 1, Slot: 0, LastNumber: 1, Tick: 5000)));
        Assert.Equal(5000u, next.Tick);
    }

    /// <summary>A player has opened the room at the highest tick that it accepts.</summary>
    [Fact]
    public void A_lost_player_can_rejoin_a_room_with_the_highest_tick()
    {
        var next = new LocalRoom(vocabulary);
        next.Room.Join(new Recorder(), "liar", vocabulary.Edition, out _, new(Number: 1, Slot: 0, LastNumber: 1, Tick: 1 << 30));
        var guest = next.Join("guest");
        for (int step = 0; step < 60; step++)
        {
            next.Step();
            guest.Receive();
            guest.Step();
        }
        guest.Cut();
        Assert.False(next.Join("guest", guest.Peer).IsLost);
        Assert.False(new LocalRoom(vocabulary).Join("guest", guest.Peer).IsLost); // also when the server starts again
    }

    /// <summary>Calls without an object have the number 0, and so does the end of every packet.</summary>
    [Fact]
    public void An_object_with_id_0_does_not_block_calls_without_an_object()
    {
        honest.Receive();
        var next = new LocalRoom(vocabulary);
        var (liar, caller, called) = (next.Join("liar", honest.Peer), next.Join("caller"), next.Join("called"));
        next.Step();
        liar.Receive();
        LastNumber(liar.Peer) = uint.MaxValue;
        Assert.True(Spawn(liar.Peer).Id.IsNone);
        next.Step();
        caller.Receive();
        called.Receive();
        int heard = 0;
        called.Peer.Called += _ => heard++;
        caller.Peer.Call(default, car.Number, 13, [], called.Number);
        next.Step();
        called.Receive();
        Assert.Equal(1, heard);
    }

    /// <summary>If one message were lost, the player would see the others stand still for as long as they stay.</summary>
    [Fact]
    public void A_player_flooded_with_calls_while_loading_still_gets_all_updates()
    {
        honest.Receive();
        witness.Receive();
        witness.Peer.IsHeld = true;
        for (int n = 0; n < 11_900; n++) attacker.Call(default, car.Number, 13, [], witness.Number);
        var driven = Spawn(honest.Peer);
        Drive(1, [(honest.Peer, driven)]);
        witness.Peer.IsHeld = false;
        witness.Peer.Resume();
        for (int step = 0; step < 6; step++) Drive(1, [(honest.Peer, driven)]);
        Assert.Equal(driven.Words, witness.Peer.Find(driven.Id)?.Words);
    }

    /// <summary>One player's messages delay everything else for their receivers, so they are limited; but a car with thousands of decals may be sold.</summary>
    [Theory, InlineData(11, 4096, 0, 700_000), InlineData(13, 268, 4096, 4096)]
    public void Large_calls_to_everyone_are_limited_but_small_ones_to_one_player_arrive(uint call, int length, int least, int most)
    {
        int calls = 0, bytes = 0;
        room.Room.Join(new Recorder { Onward = (message, _) => (calls, bytes) = (calls + (message[0] == (byte)Message.Call ? 1 : 0), bytes + message.Length) },
            "listener", vocabulary.Edition, out int listener);
        var horn = Spawn(attacker);
        for (int n = 0; n < 4096; n++) attacker.Call(horn.Id, 0, call, new byte[length], listener);
        Assert.InRange(least > 0 ? calls : bytes, least, most);
    }

    /// <summary>Two players keep asking for something that this one refuses each time.</summary>
    [Fact]
    public void A_player_is_not_disconnected_for_answering_many_calls()
    {
        honest.Receive();
        var car = Spawn(honest.Peer);
        int answers = 0;
        honest.Peer.Called += question =>
        {
            honest.Peer.Call(car.Id, 0, 13, [], question.Sender);
            answers++;
        };
        for (int step = 0; step < 300; step++)
        {
            foreach (var asker in (RoomPeer[])[attacker, witness.Peer])
                for (int n = 0; n < 40; n++) asker.Call(car.Id, 0, 12, []);
            Drive(step, []);
        }
        Assert.Equal(0, room.Room.Refused[(int)Refusal.TooMany]);
        Assert.InRange(answers, 23_000, 24_000);
    }

    /// <summary>Objects in a room act in the name of their owner.</summary>
    [Fact]
    public void A_player_cannot_spawn_an_object_in_someone_elses_name()
    {
        var puppet = attacker.Prepare(1, [new(car)], honest.Number);
        attacker.Announce(puppet);
        witness.Receive();
        Assert.Null(witness.Peer.Find(puppet.Root.Id));
    }

    /// <summary>Authority over the gauges passes only to the next driver.</summary>
    [Fact]
    public void Only_the_driver_of_a_car_can_get_authority_over_its_gauges()
    {
        honest.Receive();
        witness.Receive();
        var whole = honest.Peer.Prepare(1, [new(car), new(gauges)], honest.Number);
        honest.Peer.Announce(whole);
        Drive(1, []);
        attacker.RequestAuthority(whole.Parts[1].Id);
        for (int step = 0; step < 3; step++) Drive(step, []);
        Assert.Equal(honest.Number, whole.Parts[1].Holder);

        honest.Peer.ReleaseAuthority(whole.Root, witness.Number);
        Drive(4, []);
        witness.Peer.RequestAuthority(whole.Parts[1].Id);
        for (int step = 5; step < 9; step++) Drive(step, []);
        Assert.Equal(witness.Number, witness.Peer.Find(whole.Parts[1].Id)!.Holder);
    }

    static Replica Spawn(RoomPeer peer)
    {
        var group = peer.Prepare(1, [new(car)], peer.Number);
        peer.Write(group.Root, 50, 1);
        peer.Announce(group);
        return group.Root;
    }

    void Drive(int step, (RoomPeer Peer, Replica Car)[] cars)
    {
        foreach (var (peer, replica) in cars)
        {
            for (int word = 0; word < 10; word++) peer.Write(replica, word, BitConverter.SingleToUInt32Bits(step + word));
            peer.Step();
        }
        room.Step();
        honest.Receive();
        witness.Receive();
    }

    /// <summary>Keeps the numbers in the packet headers right, as a hostile client would. Otherwise nothing would get past the first check.</summary>
    sealed class Aim(List<(byte[] Bytes, bool Ordered)> before)
    {
        ushort number = 1000;
        ushort moves = (ushort)before.Count(packet => packet.Ordered && Moves(packet.Bytes));

        public void Correct(byte[] bytes, bool ordered)
        {
            if (ordered && Moves(bytes)) moves++;
            if (!ordered && bytes.Length >= 11)
            {
                BitConverter.TryWriteBytes(bytes, ++number);
                BitConverter.TryWriteBytes(bytes.AsSpan(7), moves);
            }
        }

        static bool Moves(byte[] bytes) => bytes.Length > 0 && StateStream.Moves((Message)bytes[0]) > 0;
    }

    static (byte[], bool) Spoil((byte[] Bytes, bool Ordered) real, Random random)
    {
        byte[] bytes = [.. real.Bytes];
        for (int i = random.Next(8); i > 0; i--) bytes[random.Next(bytes.Length)] = (byte)random.Next(256);
        bytes = random.Next(8) switch
        {
            0 => bytes[..random.Next(bytes.Length)],
            1 => [.. bytes, .. bytes],
            2 => random.GetItems(bytes, bytes.Length),
            _ => bytes,
        };
        return (bytes, random.Next(10) == 0 ? !real.Ordered : real.Ordered);
    }
}
