/*
 * Turns an event key into a running session. The static entry looks the key up in
 * EventSceneRegistry, picks the manager registered for the binding's mode and hands over to
 * TryStartInternal, which opens a session at EventStateController and then lets the subclass
 * accept or refuse it in OnSessionStarted. Managers enter the shared table in Created and leave it
 * in Destroyed, so a start needs the manager, the registry and the controller to exist already.
 * Ending goes back through the controller, which holds the sessions.
 */
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Events.Frame;

/// <summary>Runs all events of one kind. An entrance knows only a key: the registry maps it to a kind of event, and each kind has one manager.</summary>
public abstract class EventManagerBase : Component
{
    static readonly Dictionary<EventMode, EventManagerBase> s_instances = [];

    static EventManagerBase() => Statics.ResetWith(s_instances.Clear);

    public abstract EventMode Mode { get; }

    string Type => GetType().Name;

    protected override void Created()
    {
        if (Mode == EventMode.Unknown) GameLog.Warn($"[{Type}] Mode is Unknown. The manager will not be registered.");
        else if (TryGet(Mode, out var first) && first != this)
        {
            GameLog.Warn($"[{Type}] Duplicate manager for mode '{Mode}'. Destroying duplicate on '{Name}'.");
            Destroy();
        }
        else s_instances[Mode] = this;
    }

    protected override void Destroyed()
    {
        // A duplicate or unregistered manager stops here, as otherwise it would remove the entry
        // of the manager in charge and abort that one's run.
        if (Mode == EventMode.Unknown || !s_instances.TryGetValue(Mode, out var registered) || !ReferenceEquals(registered, this)) return;
        s_instances.Remove(Mode);
        AbortActiveMode(EventEndReason.Aborted);
    }

    /// <summary>Starts a new run; false if the manager refuses it.</summary>
    protected internal abstract bool OnSessionStarted(EventSession session, EventRequestContext context);

    // ---- starting

    public static bool TryGet(EventMode mode, out EventManagerBase manager) => s_instances.TryGetValue(mode, out manager!) && manager != null;

    public static bool TryStartEvent(EventHologram? hologram, EventRequestContext context) =>
        hologram != null && TryStartEventByKey(hologram.EventKey, context);

    public static bool TryStartEventByKey(string? eventKey, EventRequestContext context)
    {
        if (string.IsNullOrWhiteSpace(eventKey)) return false;
        var registry = EventSceneRegistry.Instance;
        if (registry == null) return Refuse("[EventManagerBase] No EventSceneRegistry instance present in the scene.");
        if (!registry.TryGetBinding(eventKey, out var binding))
            return Refuse($"[EventManagerBase] No binding found for event '{eventKey}'. Check the active MapLayoutData bindings.");
        return TryGet(binding.Mode, out var manager)
            ? manager.TryStartInternal(binding, context)
            : Refuse($"[EventManagerBase] No manager registered for mode '{binding.Mode}'.");
    }

    /// <summary>Starts an event, but only one of this manager's own kind.</summary>
    public bool TryStartEvent(string? eventKey, EventRequestContext context)
    {
        // A missing registry or an unknown key is let through here, because TryStartEventByKey
        // checks both again and logs the reason.
        var registry = EventSceneRegistry.Instance;
        if (registry != null && registry.TryGetBinding(eventKey, out var binding) && binding.Mode != Mode)
            return Refuse($"[{Type}] Event '{eventKey}' belongs to mode '{binding.Mode}', expected '{Mode}'.");
        return TryStartEventByKey(eventKey, context);
    }

    public bool TryStartInternal(EventSceneRegistry.Binding binding, EventRequestContext context)
    {
        var controller = EventStateController.Instance;
        if (controller == null) return Refuse($"[{Type}] No EventStateController present in the scene.");
        // For offline modes this already shows the event's objects, so a refusal further down has
        // to end the session to bring the normal world back.
        if (!controller.TryBeginSession(this, binding, out var session)) return false;
        if (OnSessionStarted(session, context))
        {
            controller.NotifySessionActivated(session);
            return true;
        }
        // Raises EventDeactivated although EventActivated may not have been raised for this
        // session, so listeners can't count on pairs.
        controller.TryEndSession(session, this, EventEndReason.Aborted);
        return false;
    }

    static bool Refuse(string why)
    {
        GameLog.Warn(why);
        return false;
    }

    // ---- ending

    public bool CompleteSession(EventSession? session, EventEndReason reason)
    {
        if (session is null) return false;
        var controller = EventStateController.Instance;
        return controller != null
            ? controller.TryEndSession(session, this, reason)
            : Refuse($"[{Type}] Missing EventStateController when trying to end session '{session.EventKey}'.");
    }

    /// <summary>
    /// Needs no session, unlike CompleteSession: ForceEnd ends whatever runs in this mode without
    /// asking who owns it, and does nothing if there is none.
    /// </summary>
    public void AbortActiveMode(EventEndReason reason)
    {
        var controller = EventStateController.Instance;
        if (controller != null) controller.ForceEnd(Mode, reason);
    }
}
