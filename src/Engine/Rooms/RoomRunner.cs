using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Realtime;

namespace Kestrava.Engine.Rooms;

/// <summary>
/// The game's side of a room: who is in it, its objects, and the room's part of each frame. A single player has a room in the same process, so code that works
/// for one player works for eight.
/// </summary>
public static partial class RoomRunner
{
    const double LongestPause = 0.7; // s; a room sends several packets a second, even when nothing happens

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

    /// <summary>The player with authority over the objects of scenes, and over everything that only one peer must do.</summary>
    public static PlayerRef Master => new(Peer?.Master ?? 0);
    public static bool IsMaster => Peer is { IsMaster: true };

    /// <summary>Everybody in the room, in the order in which they joined.</summary>
    public static IReadOnlyList<PlayerRef> Players => players;

    public static event Action<PlayerRef>? PlayerJoined; // also for the local player
    public static event Action<PlayerRef>? PlayerLeft; // the user id can still be read

    /// <summary>The connection broke. The room's objects do not change until a handler calls <see cref="Leave"/> or <see cref="GoOn"/>.</summary>
    public static event Action? ConnectionLost;

    /// <summary>The last room is gone, and the next one has not accepted this player yet.</summary>
    public static bool IsBetweenRooms => Peer is { IsBetweenRooms: true };

    /// <summary>
    /// Nothing has been received for a moment, and the others probably receive nothing either: a peer that decides for everybody must wait until it knows what
    /// they did.
    /// </summary>
    public static bool IsCutOff => IsBetweenRooms || connection is { Silence: > LongestPause };

    /// <summary>Whether a player is still in the room.</summary>
    public static bool IsHere(PlayerRef player) => players.Contains(player);

    /// <summary>The user id from the player's login; empty for somebody who is not here.</summary>
    public static string UserIdOf(PlayerRef player) => Peer?.FindPlayer(player.Number)?.UserId ?? "";

    /// <summary>The name under which the server knows the player; without a server, the name that the player's game reports.</summary>
    public static string NameOf(PlayerRef player, string ownWord) => Peer?.FindPlayer(player.Number)?.Name is { Length: > 0 } known ? known : ownWord;

    /// <summary>The object that represents the player in the room, or null.</summary>
    public static NetworkedObject? GetPlayerObject(PlayerRef player) => Find(Peer?.FindPlayer(player.Number)?.Body.Value ?? 0);

    /// <summary>Tells everybody which object represents the local player. It must belong to that player.</summary>
    public static void SetPlayerObject(NetworkedObject body) => Peer?.SetBody(new(body.NetworkId));

    // ---- time

    /// <summary>The room's tick, nearly the same on every peer. Inside a physics step it is the number of that step.</summary>
    public static int CurrentTick => (int)(Peer?.Tick ?? 0);
    public static float TickLength => Clock.FixedStep;

    /// <summary>Seconds of the room's time.</summary>
    public static double SimulationTime => CurrentTick * (double)TickLength;

    // ---- joining and leaving

    /// <summary>Opens a room for one player in this process.</summary>
    public static void StartAlone(string userId)
    {
        var room = new LocalRoom(NetworkedKind.Vocabulary);
        Join(room.Join(userId));
        ownRoom = room;
    }

    /// <summary>
    /// Joins a room through a connection; <see cref="IsRunning"/> tells when the room has accepted the player. With <paramref name="isHeld"/>, its objects wait
    /// until <see cref="IsHeld"/> is set to false.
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

    /// <summary>Continues a room that has failed, through another connection: each player brings the objects that they hold.</summary>
    public static void GoOn(Connection next)
    {
        connection!.Abandon();
        (connection, isLossTold) = (next, false);
    }

    /// <summary>
    /// Leaves the room. Objects over which the player had authority stay there for others; on this peer, everything that came from the room is destroyed.
    /// </summary>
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

    /// <summary>Called when the game ends, so that the others see it at once, and not only after a timeout.</summary>
    internal static void HangUp()
    {
        connection?.Leave();
        Wishes.GiveUp();
    }

    /// <summary>While true, nothing from the room reaches the game. Set it while the scenes for the room's objects are loading.</summary>
    public static bool IsHeld
    {
        get => Peer?.IsHeld ?? false;
        set { if (Peer is { } peer) peer.IsHeld = value; }
    }

    /// <summary>Whether some of the room's objects are not in the game yet: large ones are built one by one.</summary>
    public static bool IsFilling => Peer is { IsBehind: true };

    // ---- the room's part of a frame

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
