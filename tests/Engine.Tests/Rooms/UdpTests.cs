using System.Net;
using Kestrava.Realtime;
using Kestrava.Realtime.Udp;

namespace Kestrava.Engine.Tests.Rooms;

/// <summary>Two players and a room that speak over real sockets on this machine.</summary>
public sealed class UdpTests : IDisposable
{
    static readonly ComponentForm car = new(1, "Car", [new(32), new(12)], []);

    readonly Vocabulary vocabulary = new();
    readonly RoomHost host;
    readonly List<UdpConnection> players = [];

    public UdpTests()
    {
        vocabulary.Add(car);
        host = new(0, vocabulary, ticket => ticket.Split(' ') is [var room, var user] ? new(room, user) : null);
    }

    public void Dispose()
    {
        foreach (var player in players) player.Leave();
        host.Dispose();
    }

    UdpConnection Knock(string ticket, Vocabulary? own = null)
    {
        var player = new UdpConnection(own ?? vocabulary, new(IPAddress.Loopback, host.Port), ticket);
        players.Add(player);
        return player;
    }

    bool RunUntil(Func<bool> isSo)
    {
        for (int tick = 0; tick < 5 * Room.TicksPerSecond; tick++)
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
    public void PlayersMeetAndSeeWhatTheOtherWrites()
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

    [Fact]
    public void WhoMayNotEnterLearnsWhy()
    {
        var other = new Vocabulary();
        other.Add(car with { Words = [new(8)] });
        var (stranger, oldProgram) = (Knock("nonsense"), Knock("quay bob", other));
        Assert.True(RunUntil(() => stranger.IsLost && oldProgram.IsLost));
        Assert.Equal((Refusal.NotAllowed, Refusal.OtherEdition), (stranger.Refusal, oldProgram.Refusal));
    }

    [Fact]
    public void WhoComesTwiceReplacesHimself()
    {
        var first = Knock("quay ann");
        Assert.True(RunUntil(() => first.Peer.Number > 0));
        var second = Knock("quay ann");
        Assert.True(RunUntil(() => first.IsLost && second.Peer.Number > 0));
        Assert.Equal(1, host.Players["quay"]);
    }
}
