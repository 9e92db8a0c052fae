using Kestrava.Engine.Objects;

namespace Kestrava.Game.Menus;

/// <summary>Who the player is, and what they have done.</summary>
public sealed class PlayerProfilePanelManager : Component
{
    public void UpdateProfileUI() { }
}
