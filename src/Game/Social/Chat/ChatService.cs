using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Friends;
using Kestrava.Realtime;

namespace Kestrava.Game.Social.Chat;

/// <summary>
/// Carries what the players of a room say to each other. A line reaches every peer, and each decides for itself whether it concerns its player.
/// </summary>
[OnlyOne]
public sealed partial class ChatService : Component
{
    public const int MaxHistory = 300;
    public const int LongestLine = 120; // letters

    readonly List<ChatMessage> _history = []; // of all conversations, the oldest first
    readonly RateLimit lines = new(10, seconds: 5); // nobody types so fast
    readonly RateLimit repeated = new(MaxHistory, seconds: Remembered); // all that somebody has missed comes at once
    readonly HashSet<string> _mutedUserIds = new(StringComparer.Ordinal);
    readonly Dictionary<string, int> unread = new(StringComparer.Ordinal); // lines, by conversation; tabs last only as long as the drive
    readonly Dictionary<string, string> partners = []; // names of those to whom the player wrote alone, by user

    public static ChatService? Instance => Only<ChatService>.Living;

    public event Action<ChatMessage>? OnMessageReceived;

    // ---- what was said

    public IReadOnlyList<ChatMessage> GetHistory() => _history;
    public IEnumerable<ChatMessage> GetMessagesForChannel(ChatChannel channel) => _history.Where(message => message.Channel.Equals(channel));

    public int UnreadIn(ChatChannel channel) => unread.GetValueOrDefault(channel.ConversationKey);
    public void CountUnread(ChatChannel channel) => unread[channel.ConversationKey] = UnreadIn(channel) + 1;
    public void MarkRead(ChatChannel channel) => unread.Remove(channel.ConversationKey);

    /// <summary>How somebody was called when the player wrote to him, also after he has left.</summary>
    public string NameOfPartner(string userId) => partners.GetValueOrDefault(userId, userId);

    void AddToHistory(ChatMessage message)
    {
        _history.Add(message);
        if (_history.Count > MaxHistory) _history.RemoveAt(0);
        OnMessageReceived?.Invoke(message);
    }

    // ---- whom one does not want to hear

    public void Mute(string? userId)
    {
        if (!string.IsNullOrWhiteSpace(userId)) _mutedUserIds.Add(userId);
    }

    public void Unmute(string? userId)
    {
        if (!string.IsNullOrWhiteSpace(userId)) _mutedUserIds.Remove(userId);
    }

    public bool IsMuted(string? userId) => !string.IsNullOrWhiteSpace(userId) && _mutedUserIds.Contains(userId);

    /// <summary>Nor does the player want to be asked anything by him.</summary>
    public static bool IsUnheard(PlayerRef player) => Instance?.IsMuted(RoomRunner.UserIdOf(player)) == true;

    public void ToggleMute(string? userId)
    {
        if (IsMuted(userId)) Unmute(userId);
        else Mute(userId);
    }

    // ---- speaking

    static string LocalUserId => UserDetails.Instance?.Account.UserId ?? "";

    /// <summary>Whoever has left the room hears nothing more, nor does a friend who drives elsewhere.</summary>
    public static bool IsHeard(ChatChannel channel) => channel.Type == ChatChannel.ChannelType.Global
        || RoomRunner.Players.Select(RoomRunner.UserIdOf).Any(user => channel.Type == ChatChannel.ChannelType.Friends
            ? FriendManager.Instance?.GetFriendStatus(user) == FriendStatus.Friend : user == channel.OtherThan(LocalUserId));

    /// <summary>One's own line comes back like everybody else's.</summary>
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

    /// <summary>What is said between two never travels to anybody else.</summary>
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
        if (!call.IsLocal && (senderUserId.Length == 0 || RoomRunner.UserIdOf(call.Sender) != senderUserId)) return; // nobody speaks for somebody else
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
