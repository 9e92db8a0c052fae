using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>
/// The game's place in a room: who is here, what stands there, and the room's share of each frame. A player alone has a room in the same
/// process, so code that works for him works for eight.
/// </summary>
public static partial class RoomRunner
{
    const double LongestPause = 0.7; // s; a room speaks several times a second, also when nothing happens

    static readonly List<PlayerRef> players = [];
    static readonly List<string> changedNames = [];
    static readonly HookList<NetworkTickHook> tickHooks = new();
    static Connection? connection;
    static LocalRoom? ownRoom;
    static bool isLossTold;

    internal static RoomPeer? Peer => connection?.Peer;

    // ---- the room and its players

    public static bool IsRunning => Peer is { Number: not 0 };
    public static PlayerRef LocalPlayer => new(Peer?.Number ?? 0);

    /// <summary>The player to whom objects of scenes belong, and whatever only one peer must do.</summary>
    public static PlayerRef Master => new(Peer?.Master ?? 0);
    public static bool IsMaster => Peer is { IsMaster: true };

    /// <summary>Everybody in the room, in the order of their coming.</summary>
    public static IReadOnlyList<PlayerRef> Players => players;

    public static event Action<PlayerRef>? PlayerJoined; // also for the local player
    public static event Action<PlayerRef>? PlayerLeft; // his user id can still be read

    /// <summary>The connection broke. The room's objects stand still until whoever hears this calls <see cref="Leave"/> or <see cref="GoOn"/>.</summary>
    public static event Action? ConnectionLost;

    /// <summary>The next room has not let us in yet.</summary>
    public static bool IsBetweenRooms => Peer is { IsBetweenRooms: true };

    /// <summary>Nothing is heard of the others for a moment, nor do they hear anything: whoever decides for all waits until he knows what they did.</summary>
    public static bool IsCutOff => IsBetweenRooms || connection is { Silence: > LongestPause };

    /// <summary>Whether a player is still in the room.</summary>
    public static bool IsHere(PlayerRef player) => players.Contains(player);

    /// <summary>The id that the player proved at login; empty for somebody who is not here.</summary>
    public static string UserIdOf(PlayerRef player) => Peer?.FindPlayer(player.Number)?.UserId ?? "";

    /// <summary>The name under which the server knows the player; without a server, whatever he calls himself.</summary>
    public static string NameOf(PlayerRef player, string ownWord) => Peer?.FindPlayer(player.Number)?.Name is { Length: > 0 } known ? known : ownWord;

    /// <summary>The object that is the player's body in the room, or null.</summary>
    public static NetworkedObject? GetPlayerObject(PlayerRef player) => Find(Peer?.FindPlayer(player.Number)?.Body.Value ?? 0);

    /// <summary>Tells everybody which object is the local player's body. It must belong to him.</summary>
    public static void SetPlayerObject(NetworkedObject body) => Peer?.SetBody(new(body.NetworkId));

    // ---- time

    /// <summary>The room's tick, nearly the same on every peer. Inside a physics step it is the number of that step.</summary>
    public static int CurrentTick => (int)(Peer?.Tick ?? 0);
    public static float TickLength => Clock.FixedStep;

    /// <summary>Seconds of the room's time.</summary>
    public static double SimulationTime => CurrentTick * (double)TickLength;

    // ---- coming and going

    /// <summary>Opens a room for one player in this process.</summary>
    public static void StartAlone(string userId)
    {
        var room = new LocalRoom(NetworkedKind.Vocabulary);
        Join(room.Join(userId));
        ownRoom = room;
    }

    /// <summary>
    /// Enters a room through a connection; <see cref="IsRunning"/> tells when it let us in. With <paramref name="isHeld"/>, its objects
    /// wait until
    /// <see cref="IsHeld"/> is set to false.
    /// </summary>
    public static void Join(Connection newConnection, bool isHeld = false)
    {
        Leave();
        (connection, isLossTold) = (newConnection, false);
        var peer = newConnection.Peer;
        peer.IsHeld = isHeld;
        peer.Joined += player =>
        {
            players.Add(new(player.Number));
            Tell(PlayerJoined, new(player.Number));
        };
        peer.Left += player =>
        {
            players.Remove(new(player.Number));
            Tell(PlayerLeft, new(player.Number));
        };
        peer.Spawned += Receive;
        peer.Despawned += group => SayGoodbye(group, destroy: true);
        peer.AuthorityChanged += TellAuthorityChanged;
        peer.Called += RemoteCalls.Run;
        newConnection.Receive();
    }

    static void Tell(Action<PlayerRef>? listeners, PlayerRef player)
    {
        foreach (var listener in Delegate.EnumerateInvocationList(listeners))
        {
            try
            {
                listener(player);
            }
            catch (Exception fault)
            {
                Log.Fault(listener.Target as EngineObject, fault);
            }
        }
    }

    /// <summary>The room has ended, and goes on at the end of another connection: each player brings what he holds.</summary>
    public static void GoOn(Connection next)
    {
        connection!.Abandon();
        (connection, isLossTold) = (next, false);
    }

    /// <summary>Leaves the room. What the player held stays there for others; here everything that came from it is destroyed.</summary>
    public static void Leave()
    {
        if (connection is null) return;
        foreach (var networked in inOrder.ToArray())
            if (networked.Replica is { } replica && replica == replica.Group.Root) SayGoodbye(replica.Group, destroy: true);
        connection.Leave();
        connection = null;
        ownRoom = null;
        arriving = null;
        players.Clear();
        Wishes.GiveUp();
    }

    /// <summary>The game ends: the others see him go at once, and not when the room misses him.</summary>
    internal static void HangUp()
    {
        connection?.Leave();
        Wishes.GiveUp();
    }

    /// <summary>
    /// While true, nothing of the room reaches the game: set it while the scenes load that the room's objects will stand in.
    /// </summary>
    public static bool IsHeld
    {
        get => Peer?.IsHeld ?? false;
        set { if (Peer is { } peer) peer.IsHeld = value; }
    }

    /// <summary>Something that stands in the room is still on its way into the game: large objects come one by one.</summary>
    public static bool IsFilling => Peer is { IsBehind: true };

    // ---- the room's share of a frame

    internal static void ReceiveMessages()
    {
        if (connection is null) return;
        Resume();
        connection?.Receive();
        if (connection is { IsLost: true }) TellLoss();
        else if (!IsBetweenRooms) JoinSceneObjects();
        ForgetUnnoticed();
    }

    static void TellLoss()
    {
        if (isLossTold) return;
        isLossTold = true;
        if (ConnectionLost is { } listeners) listeners();
        else Leave();
    }

    internal static void Tick()
    {
        if (!IsRunning) return;
        tickHooks.Run();
        Wishes.Tick();
        connection?.Step();
        ownRoom?.Step();
    }

    internal static void ReportChanges()
    {
        for (int i = 0; i < inOrder.Count; i++) inOrder[i].ReportChanges(changedNames);
    }

    internal static void Reset()
    {
        connection?.Leave();
        connection = null;
        ownRoom = null;
        arriving = null;
        objects.Clear();
        inOrder.Clear();
        sceneObjects.Clear();
        players.Clear();
        tickHooks.Clear();
        Wishes.Clear();
        PlayerJoined = PlayerLeft = null;
        ConnectionLost = null;
    }
}
