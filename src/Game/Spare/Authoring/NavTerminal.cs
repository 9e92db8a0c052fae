using Kestrava.Engine.Objects;

namespace Kestrava.Game.Spare.Authoring;

public enum NavRoadEnd { Begin, End }

/// <summary>Whether traffic ends there, starts there, or both.</summary>
public enum NavTerminalRole { Sink, Source, Both }

/// <summary>Marks an intentional dead end of a road.</summary>
public sealed class NavTerminal : Component
{
    public NavRoadEnd roadEnd;
    public NavTerminalRole role = NavTerminalRole.Both;
}
