using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Friends;
using Kestrava.Realtime;

namespace Kestrava.Game.Social.Chat;

/// <summary>Carries the chat between the players of a room. Each peer decides for itself which of the received lines concern its player.</summary>
[OnlyOne]
public sealed partial class ChatService : Component
{
    public const int MaxHistory = 300;
    public const int LongestLine = 120; // letters

    readonly List<ChatMessage> _history = []; // of all conversations, the oldest first
    readonly RateLimit lines = new(10, seconds: 5); // faster than anybody can type
    readonly RateLimit repeated = new(MaxHistory, seconds: Remembered); // missed lines arrive all at once
    readonly HashSet<string> _mutedUserIds = new(StringComparer.Ordinal);
    readonly Dictionary<string, int> unread = new(StringComparer.Ordinal); // by conversation; kept here because the tabs are rebuilt for every drive
    readonly Dictionary<string, string> partners = []; // names of the player's private conversation partners, by user id

    public static ChatService? Instance => Only<ChatService>.Living;

    public event Action<ChatMessage>? OnMessageReceived;

    // ---- what was said

    public IReadOnlyList<ChatMessage> GetHistory() => _history;
    public IEnumerable<ChatMessage> GetMessagesForChannel(ChatChannel channel) => _history.Where(message => message.Channel.Equals(channel));

    public int UnreadIn(ChatChannel channel) => unread.GetValueOrDefault(channel.ConversationKey);
    public void CountUnread(ChatChannel channel) => unread[channel.ConversationKey] = UnreadIn(channel) + 1;
    public void MarkRead(ChatChannel channel) => unread.Remove(channel.ConversationKey);

    /// <summary>The partner's name when the player last wrote to them, even if they have left since.</summary>
    public string NameOfPartner(string userId) => partners.GetValueOrDefault(userId, userId);

    void AddToHistory(ChatMessage message)
    {
        _history.Add(message);
        if (_history.Count > MaxHistory) _history.RemoveAt(0);
        OnMessageReceived?.Invoke(message);
    }

    // ---- muting

    public void Mute(string? userId)
    {
        if (!string.IsNullOrWhiteSpace(userId)) _mutedUserIds.Add(userId);
    }

    public void Unmute(string? userId)
    {
        if (!string.IsNullOrWhiteSpace(userId)) _mutedUserIds.Remove(userId);
    }

    public bool IsMuted(string? userId) => !string.IsNullOrWhiteSpace(userId) && _mutedUserIds.Contains(userId);

    /// <summary>Whether this player is muted. Their requests are not shown either.</summary>
    public static bool IsUnheard(PlayerRef player) => Instance?.IsMuted(RoomRunner.UserIdOf(player)) == true;

    public void ToggleMute(string? userId)
    {
        if (IsMuted(userId)) Unmute(userId);
        else Mute(userId);
    }

    // ---- speaking

    static string LocalUserId => UserDetails.Instance?.Account.UserId ?? "";

    /// <summary>Whether anybody in the room can read this channel. Players in other rooms receive nothing, not even friends.</summary>
    public static bool IsHeard(ChatChannel channel) => channel.Type == ChatChannel.ChannelType.Global
        || RoomRunner.Players.Select(RoomRunner.UserIdOf).Any(user => channel.Type == ChatChannel.ChannelType.Friends
            ? FriendManager.Instance?.GetFriendStatus(user) == FriendStatus.Friend : user == channel.OtherThan(LocalUserId));

    /// <summary>Sends a line. The sender's own copy is shown when it comes back, like everybody else's.</summary>
    public void SendMessage(ChatChannel channel, string? text)
    {
        if (string.IsNullOrWhiteSpace(text)) return;
        if (!RoomRunner.IsRunning)
        {
            GameLog.Error("[ChatService] No room is running: nobody would hear this.");
            return;
        }
        string sender = LocalUserId, name = UserDetails.Instance?.Account.Username ?? "Player";
        switch (channel.Type)
        {
            case ChatChannel.ChannelType.Global: Rpc_SendGlobal(sender, name, text); break;
            case ChatChannel.ChannelType.Friends: Rpc_SendFriends(sender, name, text); break;
            default:
                if (channel.OtherThan(sender) is { } recipient) SendToBoth(sender, name, recipient, text);
                else GameLog.Error($"[ChatService] Invalid DM conversation key: {channel.ConversationKey}");
                break;
        }
    }

    /// <summary>Sends a private line to the two players involved and to nobody else.</summary>
    void SendToBoth(string sender, string name, string recipient, string text)
    {
        foreach (var player in RoomRunner.Players)
        {
            bool isPartner = RoomRunner.UserIdOf(player) == recipient;
            if (isPartner) partners[recipient] = RoomRunner.NameOf(player, recipient);
            if (isPartner || player == RoomRunner.LocalPlayer) Rpc_SendDirect(player, sender, name, recipient, text);
        }
    }

    // ---- listening

    [RemoteCall(Senders.Anyone, Receivers.All)]
    static void SendGlobal(string senderUserId, string senderDisplayName, string text, CallInfo call) =>
        Hear(call, ChatChannel.Global(), senderUserId, senderDisplayName, text, isForMe: true);

    [RemoteCall(Senders.Anyone, Receivers.All)]
    static void SendFriends(string senderUserId, string senderDisplayName, string text, CallInfo call) =>
        Hear(call, ChatChannel.Friends(), senderUserId, senderDisplayName, text,
            isForMe: FriendManager.Instance != null && FriendManager.Instance.GetFriendStatus(senderUserId) == FriendStatus.Friend);

    [RemoteCall(Senders.Anyone, Receivers.OnePlayer)]
    static void SendDirect(string senderUserId, string senderDisplayName, string recipientUserId, string text, CallInfo call) =>
        Hear(call, ChatChannel.Direct(senderUserId, recipientUserId), senderUserId, senderDisplayName, text,
            isForMe: LocalUserId.Length > 0 && LocalUserId == recipientUserId);

    static void Hear(CallInfo call, ChatChannel channel, string senderUserId, string senderDisplayName, string text, bool isForMe,
        RateLimit? limit = null)
    {
        if (!call.IsLocal && (senderUserId.Length == 0 || RoomRunner.UserIdOf(call.Sender) != senderUserId)) return; // a forged sender
        var service = Instance;
        if (service == null) return;
        bool isSelf = LocalUserId.Length > 0 && LocalUserId == senderUserId;
        if (!isSelf && (!isForMe || text.Length > LongestLine || !(limit ?? service.lines).Allows(call.Sender))) return;
        if (!isSelf && service.IsMuted(senderUserId)) service.unheard.Add((senderUserId, text));
        else service.AddToHistory(new(channel, senderUserId, RoomRunner.NameOf(call.Sender, senderDisplayName), text, isSelf, Clock.UtcNow)
        {
            Friends = isSelf && channel.Type == ChatChannel.ChannelType.Friends && FriendManager.Instance is { } friends
                ? [.. friends.GetAllFriends().Select(static friend => friend.UserId)] : [],
        });
    }
}
