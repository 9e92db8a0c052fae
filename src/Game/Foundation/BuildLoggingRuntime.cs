namespace Kestrava.Game.Foundation;

/// <summary>Switches the game's own log lines on and off. Faults found by the engine are always written.</summary>
public static class BuildLoggingRuntime
{
    public static bool LogsEnabled { get; set; }
}
