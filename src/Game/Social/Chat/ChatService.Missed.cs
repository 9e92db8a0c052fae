using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Friends;
using Kestrava.Realtime;

namespace Kestrava.Game.Social.Chat;

// Lines sent while the connection is broken are lost. After reconnecting, a player sends their own recent lines again and asks the others to repeat theirs.
public sealed partial class ChatService
{
    const int Remembered = 120; // seconds for which lines can be repeated; enough to be returned to the menu and to rejoin the others
    const int Asking = 10; // seconds after rejoining in which a player asks for missed lines

    readonly Dictionary<string, (double Before, double Last)> came = []; // each player's last two entries into the room, in seconds since the start

    readonly HashSet<(string Sender, string Text)> unheard = []; // lines of muted players, not to be shown when they are repeated

    string room = ""; // the current or last one
    double entered; // when the player entered that room, in seconds since the start
    double lastTogether = double.NegativeInfinity; // when anybody else was last in it, in seconds since the start
    bool wasCutOff; // whether the connection was down when the player was last in that room
    bool isOut;

    protected override void Enabled() => RoomRunner.PlayerJoined += NoteEntrance;
    protected override void Disabled() => RoomRunner.PlayerJoined -= NoteEntrance;

    void NoteEntrance(PlayerRef player)
    {
        string user = RoomRunner.UserIdOf(player);
        came[user] = (came.GetValueOrDefault(user).Last, Clock.SinceStart);
        if (player != RoomRunner.LocalPlayer) return;
        string next = NetworkConnectionManager.Instance is { Runner: var runner } && runner != null ? runner.SessionName : "";
        isOut = wasCutOff && next == room;
        room = next;
        if (!isOut) (entered, lastTogether) = (Clock.SinceStart, double.NegativeInfinity);
    }

    protected override void Frame()
    {
        if (!RoomRunner.IsRunning) return;
        if (RoomRunner.Players.Count > 1) lastTogether = Clock.SinceStart;
        if (isOut && !RoomRunner.IsBetweenRooms && !RoomRunner.IsHeld)
        {
            Rpc_AskAgain();
            foreach (var player in RoomRunner.Players) SayAgain(player);
            isOut = false;
        }
        isOut |= RoomRunner.IsBetweenRooms;
        wasCutOff = RoomRunner.IsCutOff;
    }

    /// <summary>Nobody else is in the room, and nobody left so recently that they could come back and still receive the line.</summary>
    public bool IsAlone => RoomRunner.Players.Count < 2 && Clock.SinceStart - lastTogether > Remembered;

    [RemoteCall(Senders.Anyone, Receivers.All)]
    static void AskAgain(CallInfo call)
    {
        if (Instance is { } service && service.lines.Allows(call.Sender)) service.SayAgain(call.Sender);
    }

    bool IsRecent(ChatMessage line) => line.Arrival >= entered && Clock.SinceStart - line.Arrival < Remembered;

    void SayAgain(PlayerRef player)
    {
        if (player == RoomRunner.LocalPlayer) return;
        string user = RoomRunner.UserIdOf(player);
        var (before, last) = came.GetValueOrDefault(user);
        double since = Clock.SinceStart - last < Asking ? before : last; // not the lines from before the player first joined
        foreach (var line in _history)
        {
            bool isForPlayer = line.Channel.Type switch
            {
                ChatChannel.ChannelType.Direct => line.Channel.OtherThan(LocalUserId) == user,
                ChatChannel.ChannelType.Friends => line.Friends.Contains(user) && FriendManager.Instance?.GetFriendStatus(user) == FriendStatus.Friend,
                _ => true,
            };
            if (line.IsSelf && isForPlayer && IsRecent(line) && line.Arrival >= since)
                Rpc_SendAgain(player, line.SenderUserId, line.SenderDisplayName, line.Channel.ConversationKey, line.Text);
        }
    }

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    static void SendAgain(string senderUserId, string senderDisplayName, string conversationKey, string text, CallInfo call)
    {
        var channel = conversationKey == ChatChannel.Global().ConversationKey ? ChatChannel.Global()
            : conversationKey == ChatChannel.Friends().ConversationKey ? ChatChannel.Friends()
            : ChatChannel.Direct(senderUserId, LocalUserId);
        bool isKnown = Instance is { } service && service._history.Exists(line =>
            line.SenderUserId == senderUserId && line.Text == text && line.Channel.Equals(channel) && service.IsRecent(line));
        bool isForMe = channel.Type != ChatChannel.ChannelType.Friends || FriendManager.Instance?.GetFriendStatus(senderUserId) == FriendStatus.Friend;
        if (!isKnown && Instance?.unheard.Contains((senderUserId, text)) != true)
            Hear(call, channel, senderUserId, senderDisplayName, text, isForMe, Instance?.repeated);
    }
}
