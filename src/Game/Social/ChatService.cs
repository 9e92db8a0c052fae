namespace Kestrava.Game.Social;

/// <summary>Carries what the players of a room say to each other.</summary>
public static class ChatService
{
    /// <summary>The player is in a room and its scenes are loaded.</summary>
    public static void RegisterWithRunner() { }
}
