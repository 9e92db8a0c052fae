namespace Kestrava.Game.Social.Chat;

/// <summary>A conversation. Two channels with the same key are the same one.</summary>
public sealed class ChatChannel : IEquatable<ChatChannel>
{
    const string DirectMark = "dm";

    public enum ChannelType { Global, Friends, Direct }

    public readonly ChannelType Type;
    public readonly string ConversationKey;

    public ChatChannel(ChannelType type, string conversationKey) => (Type, ConversationKey) = (type, conversationKey);

    public static ChatChannel Global() => new(ChannelType.Global, "global");
    public static ChatChannel Friends() => new(ChannelType.Friends, "friends");

    /// <summary>The key is the same for both players, whoever starts the conversation.</summary>
    public static ChatChannel Direct(string localUserId, string otherUserId) => new(ChannelType.Direct,
        string.CompareOrdinal(localUserId, otherUserId) < 0 ? $"{DirectMark}:{localUserId}:{otherUserId}" : $"{DirectMark}:{otherUserId}:{localUserId}");

    /// <summary>The other user of a private conversation; null when the key names no pair.</summary>
    public string? OtherThan(string userId) => ConversationKey.Split(':') is [_, var one, var other] ? one == userId ? other : one : null;

    public bool Equals(ChatChannel? other) => other is not null && ConversationKey == other.ConversationKey;
    public override bool Equals(object? other) => Equals(other as ChatChannel);
    public override int GetHashCode() => ConversationKey?.GetHashCode() ?? 0;
    public override string ToString() => $"ChatChannel({Type}, {ConversationKey})";
}
