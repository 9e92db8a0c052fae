using Kestrava.Game.Roadside;

namespace Kestrava.Game.Events;

/// <summary>Where an event begins.</summary>
public sealed class EventHologram : HologramObject
{
    public string EventKey = "";
}
