/*
 * Puts the room protocol under random load and checks that all peers agree afterwards. For each
 * seed a WildRoom lets guests enter, vanish and act on shared objects for twelve simulated
 * seconds, then steps on for four more without new actions, so that lost and late packets can be
 * made up for. Compare then holds each remaining guest against the first. All choices come from
 * the seed, which failure messages name so that a run can be repeated.
 */
using Kestrava.Realtime;

namespace Kestrava.Engine.Tests.Rooms;

/// <summary>
/// Players come, go, vanish, spawn, write, hand over and call at random over a bad connection. Once they stop, every copy must equal every other, word for
/// word, and all must have received the calls in the same order.
/// </summary>
public class ChaosTests
{
    const int WildSeconds = 12, QuietSeconds = 4, MostPlayers = 8;

    static readonly ComponentForm box = new(1, "Box", [.. Enumerable.Repeat(new WordForm(32), 40)],
        [new(11, "Ring", Senders.Anyone, Receivers.All)]) { GivesWay = true };
    /// <summary>
    /// 1500 words of 13 bits are about 2.4 kilobytes. The random values written in Act stay below
    /// 8000 and so fit into 13 bits, which reach 8191.
    /// </summary>
    static readonly ComponentForm paint = new(2, "Paint", [.. Enumerable.Repeat(new WordForm(13), 1500)], []); // whole, it fits no packet
    static readonly ComponentForm gauge = new(3, "Gauge", [new(32), new(8)], []) { IsDetail = true };

    /// <summary>
    /// The rows cover seeds 1 to 40 and 41 to 80. To repeat a failure, pass its seed with a count
    /// of 1.
    /// </summary>
    [Theory]
    [InlineData(1, 40)]
    [InlineData(41, 40)]
    public void All_peers_end_with_the_same_state_after_random_actions(int firstSeed, int count)
    {
        for (int seed = firstSeed; seed < firstSeed + count; seed++) new WildRoom(seed).Live();
    }

    sealed class WildRoom
    {
        /// <summary>
        /// Heard holds the numbers of the calls this guest received, in the order of their arrival.
        /// </summary>
        sealed record Guest(LocalConnection Road, List<uint> Heard);

        readonly Random random;
        readonly LocalRoom room;
        readonly List<Guest> guests = [];
        readonly int seed;
        /// <summary>
        /// Counted for the whole room and not per guest, so each call carries a number of its own
        /// by which Compare can recognise it.
        /// </summary>
        uint calls;

        public WildRoom(int seed)
        {
            this.seed = seed;
            random = new(seed);
            var vocabulary = new Vocabulary();
            foreach (var form in new[] { box, paint, gauge }) vocabulary.Add(form);
            room = new(vocabulary, new(Delay: 0.08, Jitter: 0.06, Loss: 0.15), seed); // jitter enough to reorder packets
        }

        public void Live()
        {
            for (int step = 0; step < WildSeconds * 60; step++)
            {
                if (guests.Count < MostPlayers && random.Next(40) == 0) Enter();
                // At least two guests remain, or there would be nobody left to compare.
                if (guests.Count > 2 && random.Next(200) == 0) Vanish(guests[random.Next(guests.Count)]);
                foreach (var guest in guests)
                    if (guest.Road.Peer.Number > 0) Act(guest.Road.Peer);
                Step();
            }
            // Nobody acts any more, but the connection stays as bad as before, so the peers have
            // to catch up despite losses.
            for (int step = 0; step < QuietSeconds * 60; step++) Step();
            foreach (var guest in guests) Compare(guests[0], guest);
        }

        void Step()
        {
            foreach (var guest in guests)
            {
                // Each guest takes in what has arrived before it does its own step. The room
                // follows last, once all guests have had their turn.
                guest.Road.Receive();
                guest.Road.Step();
            }
            room.Step();
        }

        void Enter()
        {
            var guest = new Guest(room.Join("player"), []);
            // Attached before the new guest first receives anything, so that no call goes
            // unrecorded.
            guest.Road.Peer.Called += call => guest.Heard.Add(BitConverter.ToUInt32(call.Arguments));
            guests.Add(guest);
        }

        void Vanish(Guest guest)
        {
            guests.Remove(guest);
            guest.Road.Leave();
        }

        void Act(RoomPeer peer)
        {
            if (random.Next(300) == 0) Spawn(peer);
            // Only the master creates the clock, and only while it knows of none. The id is
            // derived from the name, so a later master finds the existing one instead of adding a
            // second.
            if (peer.IsMaster && peer.Find(ObjectId.InSceneCalled("clock")) is null)
                peer.Announce(peer.Prepare(0, [new(box)], inScene: ObjectId.InSceneCalled("clock")));
            // Without objects, the random pick below would index an empty list.
            if (peer.Objects.Count == 0) return;
            // The pick includes objects held by others, so writes and releases are also tried
            // without authority.
            var one = peer.Objects[random.Next(peer.Objects.Count)];
            // Half of the draws write a single word and 38 to 59 do nothing. A draw whose
            // condition fails does nothing either: 34, for example, despawns only one time in
            // eight, or once in 480 draws. Objects of the scene are neither released nor
            // despawned.
            switch (random.Next(60))
            {
                case < 30: peer.Write(one, random.Next(one.Words.Length), (uint)random.Next(8000)); break;
                case 30 when !one.Group.InScene: peer.ReleaseAuthority(one); break;
                case < 34: peer.RequestAuthority(one.Id); break;
                case 34 when random.Next(8) == 0 && !one.Group.InScene: peer.Despawn(one.Group); break;
                case 35 when one.Layout.Components[0] == box: peer.Call(one.Id, 0, 11, BitConverter.GetBytes(++calls)); break;
                case 36 when random.Next(4) == 0:
                    for (int i = 0; i < one.Words.Length; i++) peer.Write(one, i, (uint)random.Next(8000)); // a new paint job
                    break;
                case 37: peer.SetInterest(one, guests[random.Next(guests.Count)].Road.Number, random.Next(2) == 0); break;
            }
        }

        void Spawn(RoomPeer peer)
        {
            // Yields one object with a box, one object with box and paint, or a group of two
            // objects, box and gauge. The root starts with a box each time, so word 3 written
            // below exists.
            Layout[] layouts = random.Next(3) switch { 0 => [new(box)], 1 => [new(box, paint)], _ => [new(box), new(gauge)] };
            var group = peer.Prepare(7, layouts, peer.Number);
            // Written before the announcement, so the group already has a value that differs from
            // its initial state when others first hear of it.
            peer.Write(group.Root, 3, 7);
            peer.Announce(group);
        }

        void Compare(Guest first, Guest other)
        {
            var (a, b) = (first.Road.Peer, other.Road.Peer);
            string who = $"seed {seed}, players {a.Number} and {b.Number}";
            // Compared as sets, since peers may list the same objects in a different order. It
            // comes first because the loop below relies on finding each twin.
            Assert.True(a.Objects.Select(one => one.Id).ToHashSet().SetEquals(b.Objects.Select(one => one.Id)), $"{who} know other objects");
            foreach (var one in a.Objects)
            {
                var twin = b.Find(one.Id)!;
                Assert.True(one.Holder == twin.Holder, $"{who}: {one.Id} is held by {one.Holder} or {twin.Holder}");
                Assert.True(one.Words.AsSpan().SequenceEqual(twin.Words), $"{who}: {one.Id} differs");
            }
            Assert.True(a.Players.Select(player => player.Number).SequenceEqual(b.Players.Select(player => player.Number)), $"{who} see others");
            Assert.True(a.Master == b.Master, $"{who} have another master");
            // A guest who came later has missed the earlier calls, so only those heard by both are
            // compared. Intersect keeps the order of its first list: 1 2 3 4 and 3 4 5 give 3 4
            // both ways, while 4 3 5 would give 4 3 and fail.
            var common = first.Heard.Intersect(other.Heard);
            Assert.True(common.SequenceEqual(other.Heard.Intersect(first.Heard)), $"{who} heard calls in another order");
        }
    }
}
