using Kestrava.Engine.Objects;

namespace Kestrava.Game.Events;

/// <summary>Knows which races and challenges are running.</summary>
public sealed class EventStateController : Component
{
    public static EventStateController? Instance { get; private set; }

    public bool HasActiveSession { get; internal set; }

    protected override void Created() => Instance = this;
}
