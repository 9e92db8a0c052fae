using Kestrava.Engine;

namespace Kestrava.Game.Foundation.Startup;

/// <summary>Tells whoever waits behind the loading screen that the main menu can be shown.</summary>
public static class MainMenuStartupGate
{
    static MainMenuStartupGate() => Statics.ResetWith(() => IsReady = false);

    public static bool IsReady { get; private set; }

    /// <summary>Before the menu scene is loaded.</summary>
    public static void BeginWait() => IsReady = false;
    public static void NotifyReady() => IsReady = true;
}
