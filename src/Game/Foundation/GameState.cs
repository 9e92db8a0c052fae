using Kestrava.Engine;

namespace Kestrava.Game.Foundation;

/// <summary>Whether the player is in the main menu or in the world.</summary>
public static class GameState
{
    static GameState() => Statics.ResetWith(() => IsInMenu = false);

    public static bool IsInMenu { get; set; }

    public static void SetMenuState(bool state) => IsInMenu = state;
    public static bool GetMenuState() => IsInMenu;
}
