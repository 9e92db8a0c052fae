using Kestrava.Engine;

namespace Kestrava.Game.Foundation.Startup;

/// <summary>Tells the loading screen when the main menu is ready to be shown.</summary>
public static class MainMenuStartupGate
{
    static MainMenuStartupGate() => Statics.ResetWith(() => IsReady = false);

    public static bool IsReady { get; private set; }

    /// <summary>Call it before the menu scene is loaded.</summary>
    public static void BeginWait() => IsReady = false;
    public static void NotifyReady() => IsReady = true;
}
