using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

public enum NavRoadEnd { Begin, End }

/// <summary>Whether traffic ends there, starts there, or both.</summary>
public enum NavTerminalRole { Sink, Source, Both }

/// <summary>Marks the end of a road that leads nowhere on purpose.</summary>
public sealed class NavTerminal : Component
{
    public NavRoadEnd roadEnd;
    public NavTerminalRole role = NavTerminalRole.Both;
}
