/*
 * Checks which calls, writes and despawns a room lets through, using bare peers without a game
 * around them. The constructor has one player spawn a car and release it, and a second take it, so
 * that input authority, state authority and neither lie with three different players. Each test
 * then acts through a peer, lets Run carry the messages, and looks at the text in heard or at each
 * player's copy of the car.
 */
using Kestrava.Realtime;

namespace Kestrava.Engine.Tests.Rooms;

/// <summary>The room must enforce all rights in the game, whatever a sender does, so the peers' own checks are left out here.</summary>
public class RightsTests
{
    /// <summary>
    /// These are indexes into players and cars. Player numbers follow the order of joining and are
    /// one higher, so the Guest is number 3.
    /// </summary>
    const int Spawner = 0, Holder = 1, Guest = 2; // of the car: who owns it, who drives it, who looks on

    static readonly ComponentForm car = new(1, "Car", [new(32)],
    [
        new(11, "by the driver", Senders.StateAuthority, Receivers.All),
        new(12, "by the owner", Senders.InputAuthority, Receivers.Others),
        new(13, "by anybody", Senders.Anyone, Receivers.StateAuthority),
        new(14, "to the owner", Senders.Anyone, Receivers.InputAuthority),
        new(15, "to the guest", Senders.StateAuthority | Senders.InputAuthority, Receivers.OnePlayer),
    ]);
    static readonly ComponentForm gauge = new(2, "Gauge", [new(32)], []) { IsDetail = true };

    readonly LocalRoom room;
    readonly LocalConnection[] players;
    readonly Replica[] cars; // each player's copy
    readonly List<string> heard = [];

    public RightsTests()
    {
        var vocabulary = new Vocabulary();
        vocabulary.Add(car);
        vocabulary.Add(gauge);
        room = new(vocabulary);
        players = [room.Join("spawner"), room.Join("holder"), room.Join("guest")];
        Run(2);
        var spawner = players[Spawner].Peer;
        var group = spawner.Prepare(1, [new(car), new(gauge)], inputAuthority: spawner.Number);
        spawner.Announce(group);
        // Only the root is released. The gauge stays with the spawner, which the test of detail
        // components relies on.
        spawner.ReleaseAuthority(group.Root);
        players[Holder].Peer.RequestAuthority(group.Root.Id);
        Run(4);
        cars = [.. players.Select(player => player.Peer.Find(group.Root.Id)!)];
        for (int i = 0; i < players.Length; i++)
        {
            // The loop has a single i for all rounds, so handlers that captured it would all
            // report 3.
            int listener = i;
            players[i].Peer.Called += call => heard.Add($"{listener} hears {call.Sender - 1}");
        }
    }

    /// <summary>
    /// Players read before the room steps, so what the room sends in its step is read in the next
    /// round at the earliest.
    /// </summary>
    void Run(int ticks)
    {
        for (int i = 0; i < ticks; i++)
        {
            foreach (var player in players)
            {
                player.Receive();
                player.Step();
            }
            room.Step();
        }
    }

    /// <summary>
    /// The receiver passed is the Guest in every case, but it matters only for call 15, which goes
    /// to one player. The sender does not hear its own call: 11 from the Holder reaches 0 and 2.
    /// Key 99 is not declared and reaches nobody.
    /// </summary>
    [Theory]
    [InlineData(11, Spawner, "")]
    [InlineData(11, Holder, "0 hears 1, 2 hears 1")]
    [InlineData(12, Holder, "")]
    [InlineData(12, Spawner, "1 hears 0, 2 hears 0")]
    [InlineData(13, Guest, "1 hears 2")]
    [InlineData(14, Guest, "0 hears 2")]
    [InlineData(15, Guest, "")]
    [InlineData(15, Spawner, "2 hears 0")]
    [InlineData(99, Holder, "")]
    public void Calls_are_delivered_only_from_declared_senders_to_declared_receivers(uint key, int sender, string expected)
    {
        players[sender].Peer.Call(cars[sender].Id, 0, key, [], receiver: players[Guest].Number);
        Run(2);
        Assert.Equal(expected, string.Join(", ", heard));
    }

    [Fact]
    public void Only_the_peer_with_authority_can_write_to_or_despawn_an_object()
    {
        players[Guest].Peer.Write(cars[Guest], 0, 5);
        players[Guest].Peer.RequestAuthority(cars[Guest].Id);
        players[Guest].Peer.Despawn(cars[Guest].Group);
        players[Holder].Peer.Write(cars[Holder], 0, 7);
        Run(4);
        // The Guest's copy must also read 7, although the Guest tried to write 5, to take the car
        // and to remove it.
        Assert.All(cars, copy => Assert.Equal((7u, players[Holder].Number), (copy.Words[0], copy.Holder)));
    }

    [Fact]
    public void Detail_components_update_more_often_for_interested_players()
    {
        var gauges = players.Select((player, i) => cars[i].Group.Parts[1]).ToArray();
        players[Spawner].Peer.SetInterest(gauges[Spawner], players[Guest].Number, true);
        for (uint i = 1; i <= 80; i++)
        {
            players[Spawner].Peer.Write(gauges[Spawner], 0, i);
            Run(1);
        }
        // The extra ticks let the last value reach the player who is updated less often.
        Run(10);
        Assert.Equal([80u, 80u], gauges[1..].Select(copy => copy.Words[0]));
        // Of 80 writes, one per tick, the interested Guest gets about every second one (40) and
        // the Holder about every fourth (20).
        Assert.InRange(gauges[Guest].Version, 35, 45);
        Assert.InRange(gauges[Holder].Version, 18, 24);
    }
}
