/*
 * Hands trigger events to a handler that belongs to another collider, so that several colliders
 * can feed one handler.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Physics;
using Kestrava.Game.Roadside.Zones;

namespace Kestrava.Game.Spare;

/// <summary>Forwards the trigger events of an additional collider of the same car or character.</summary>
public sealed class HologramTriggerProxy : Component, ITriggerListener
{
    public HologramEntryHandler? handler;

    void ITriggerListener.TriggerEntered(Collider own, Collider other)
    {
        if (IsListening) handler!.HandleTriggerEnter(other);
    }

    void ITriggerListener.TriggerStayed(Collider own, Collider other)
    {
        if (IsListening) handler!.HandleTriggerStay(other);
    }

    void ITriggerListener.TriggerExited(Collider own, Collider other)
    {
        if (IsListening) handler!.HandleTriggerExit(other);
    }

    /// <summary>
    /// The null test comes first and covers the callers' use of the handler. Events arriving while
    /// it is inactive are dropped, not replayed later.
    /// </summary>
    bool IsListening => handler != null && handler.IsActiveAndEnabled;
}
