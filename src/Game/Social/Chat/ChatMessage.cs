using Kestrava.Engine.Time;

namespace Kestrava.Game.Social.Chat;

/// <summary>A line as somebody wrote it.</summary>
/// <param name="Timestamp">UTC, when it arrived here</param>
public sealed record ChatMessage(ChatChannel Channel, string SenderUserId, string SenderDisplayName, string Text, bool IsSelf, DateTime Timestamp)
{
    /// <summary>Seconds since the start: the device's clock may be set in the meantime.</summary>
    public double Arrival { get; } = Clock.SinceStart;

    /// <summary>Of one's own line to friends: who they were when it was said.</summary>
    public string[] Friends { get; init; } = [];

    public override string ToString() => $"[{Channel}] {SenderDisplayName}: {Text}";
}
