using Kestrava.Engine.Time;

namespace Kestrava.Game.Social.Chat;

/// <summary>One line of chat.</summary>
/// <param name="Timestamp">UTC, when it arrived here</param>
public sealed record ChatMessage(ChatChannel Channel, string SenderUserId, string SenderDisplayName, string Text, bool IsSelf, DateTime Timestamp)
{
    /// <summary>In seconds since the start of the game, unaffected by changes of the device's clock.</summary>
    public double Arrival { get; } = Clock.SinceStart;

    /// <summary>For the player's own lines to friends: who their friends were at that time.</summary>
    public string[] Friends { get; init; } = [];

    public override string ToString() => $"[{Channel}] {SenderDisplayName}: {Text}";
}
