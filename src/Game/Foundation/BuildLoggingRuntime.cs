namespace Kestrava.Game.Foundation;

/// <summary>The switch for the game's own log lines. Faults that the engine finds are always written.</summary>
public static class BuildLoggingRuntime
{
    public static bool LogsEnabled { get; set; }
}
