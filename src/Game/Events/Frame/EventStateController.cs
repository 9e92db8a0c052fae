/*
 * Keeps the table of running sessions and decides from it what the world shows. TryBeginSession
 * opens a session; offline ones get their scene at once, online ones when ActivateScene is called,
 * with SetLobbyVisibility for the time before. NotifySessionActivated then raises EventActivated.
 * TryEndSession and ForceEnd both lead to End, which takes the session out again and raises
 * EventDeactivated. Normal objects are hidden while a scene or a lobby is held, and the last one
 * to go brings them back.
 */
using System.Diagnostics.CodeAnalysis;
using Kestrava.Engine;
using Kestrava.Engine.Objects;
using Kestrava.Game.Events.Online;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Events.Frame;

/// <summary>
/// Owns all running events, at most one of each kind, and switches the world between its normal objects and those of the event. Everything that other code
/// needs to know about events is available here.
/// </summary>
[ExecutionOrder(-50)] // before the screens, which subscribe only once, when they are enabled
[OnlyOne(Second.GoesAlone, "[EventStateController] Duplicate instance detected on '{0}'. Destroying.")]
public sealed class EventStateController : Component
{
    /// <summary>
    /// Keyed by mode, so a time trial and a drift challenge can run side by side, but not two time
    /// trials.
    /// </summary>
    readonly Dictionary<EventMode, EventSession> _sessionsByMode = [];
    /// <summary>
    /// A session moves from the lobby set to the scene set when its scene is activated. The sizes
    /// of these two sets decide which world is shown, so End must take a session out of both.
    /// </summary>
    readonly HashSet<EventSession> _sceneActivatedSessions = [], _lobbySessions = [], _notifiedActivatedSessions = [];

    public EventSceneRegistry? sceneRegistry;
    public bool verboseLogging;

    public static EventStateController? Instance => Only<EventStateController>.Living;
    public static event Action<EventStateController>? InstanceReady;

    /// <summary>A manager has accepted an offline run, or an online race has begun.</summary>
    public event Action<EventSession>? EventActivated;
    public event Action<EventSession, EventEndReason>? EventDeactivated;

    static EventStateController() => Statics.ResetWith(static () => InstanceReady = null);

    // ---- queries; some are called in every frame

    public int ActiveSessionCount
    {
        get
        {
            // A plain loop uses the dictionary's struct enumerator and allocates nothing, which
            // matters for queries made in every frame.
            int count = 0;
            foreach (var (_, session) in _sessionsByMode)
                if (!session.IsCompleted) count++;
            return count;
        }
    }

    public bool HasActiveSession => ActiveSessionCount > 0;

    /// <summary>Tells the player why something is not possible during an event; null outside events.</summary>
    public static string? WhyBusy => Instance?.HasActiveSession != true ? null : Instance.IsHome ? OnlineRaceEventManager.Waits : "Leave the event first.";

    /// <summary>Asks first if leaving would end an event, and with it lose a stake.</summary>
    public static void AskBeforeEndingEvent(Action leave)
    {
        // Without an instance the left side is null, which also differs from true, so leave runs
        // at once. Nothing here ends the event; that is up to leave.
        if (Instance?.HasActiveSession != true) leave();
        else ConfirmationDialog.Show("Leave the event?", "Leave", "Stay", isSure =>
        {
            if (isSure) leave();
        }, isLoss: true);
    }

    /// <summary>The player has finished a race that others are still driving, and can no longer leave it.</summary>
    bool IsHome
    {
        get
        {
            foreach (var session in _sceneActivatedSessions)
                if (session.Mode.IsOnline()) return !OnlineRaceEventManager.IsLocalExitButtonAvailable;
            return false;
        }
    }

    public bool HasActiveOnlineSession
    {
        get
        {
            // Includes online sessions whose scene is not shown yet, because they are in the table
            // from TryBeginSession on. Mode Unknown counts neither as online nor as offline.
            foreach (var (_, session) in _sessionsByMode)
                if (!session.IsCompleted && session.Mode.IsOnline()) return true;
            return false;
        }
    }

    public bool HasActiveOfflineSession
    {
        get
        {
            foreach (var (_, session) in _sessionsByMode)
                if (!session.IsCompleted && session.Mode.IsOffline()) return true;
            return false;
        }
    }

    // ---- life

    protected override void Created()
    {
        ResolveRegistry();
        // Raised after the registry lookup, so that a listener can use the controller straight
        // away.
        InstanceReady?.Invoke(this);
    }

    EventSceneRegistry? ResolveRegistry()
    {
        // An assigned registry wins over a found one. The search is repeated on later calls while
        // nothing is found, so a registry that appears later is still picked up, and each failed
        // call logs a warning.
        if (sceneRegistry == null) sceneRegistry = EventSceneRegistry.Instance;
        if (sceneRegistry == null) sceneRegistry = Get<EventSceneRegistry>();
        if (sceneRegistry == null) GameLog.Warn("[EventStateController] Scene registry reference is missing. Assign it in the inspector.");
        return sceneRegistry;
    }

    // ---- begin

    public bool TryBeginSession(EventManagerBase? manager, EventSceneRegistry.Binding? binding, [NotNullWhen(true)] out EventSession? session)
    {
        session = null;
        if (binding is null || manager == null) return false;
        if (_sessionsByMode.TryGetValue(binding.Mode, out var running) && !running.IsCompleted)
        {
            // A repeated start of the same event by the same manager gets the running session
            // back, so no second one is created. Another event of this mode is refused.
            if (running.Manager == manager && running.Binding == binding)
            {
                Tell($"TryBeginSession reused existing session for EventKey={binding.EventKey}, Mode={binding.Mode}");
                session = running;
                return true;
            }
            GameLog.Warn($"[EventStateController] Event '{binding.EventKey}' cannot start because mode '{binding.Mode}' is already running.");
            return false;
        }
        // Checked before the session is stored, so a binding with nothing to show leaves no entry
        // behind.
        if (binding.GroupRoot == null)
        {
            GameLog.Warn($"[EventStateController] Binding '{binding.EventKey}' is missing a scene root. Assign it in the active MapLayoutData.");
            return false;
        }
        ResolveRegistry();
        session = _sessionsByMode[binding.Mode] = new(this, manager, binding);
        Tell($"TryBeginSession created session. EventKey={binding.EventKey}, Mode={binding.Mode}, ActiveSessions={ActiveSessionCount}");
        if (!binding.Mode.IsOnline()) ActivateScene(session);
        return true;
    }

    /// <summary>Shows the event's objects. The normal ones stay hidden as long as any event is running.</summary>
    public bool ActivateScene(EventSession? session)
    {
        if (session is null || session.IsCompleted)
        {
            Tell("ActivateScene ignored: session null or completed.");
            return false;
        }
        var registry = ResolveRegistry();
        if (registry == null || session.Binding is null) return false;
        Tell($"ActivateScene processing EventKey={session.EventKey}");
        bool isNew = _sceneActivatedSessions.Add(session);
        _lobbySessions.Remove(session);
        // Tests the count and not isNew, so a repeated call for the sole scene applies the switch
        // again. When a second scene joins, the world is already switched.
        if (_sceneActivatedSessions.Count == 1)
        {
            registry.SetNormalObjectsActive(false);
            registry.SetEventObjectsRootActive(true);
            Tell("First active scene -> NormalObjects disabled, EventObjects enabled.");
        }
        registry.SetEventGroupActive(session.Binding, true);
        Tell($"Scene group active for EventKey={session.EventKey}. ActiveScenes={_sceneActivatedSessions.Count}");
        return isNew;
    }

    public void SetLobbyVisibility(EventSession? session, bool isVisible)
    {
        if (session is null || session.IsCompleted)
        {
            Tell("SetLobbyVisibility ignored: session null or completed.");
            return;
        }
        var registry = ResolveRegistry();
        if (registry == null) return;
        if (isVisible)
        {
            // Add and Remove tell whether something changed, so a repeated call switches nothing.
            // While a scene is active, the lobby is only recorded and the normal objects stay as
            // they are.
            if (_lobbySessions.Add(session) && _sceneActivatedSessions.Count == 0) registry.SetNormalObjectsActive(false);
        }
        else if (_lobbySessions.Remove(session) && _sceneActivatedSessions.Count == 0 && _lobbySessions.Count == 0) registry.SetNormalObjectsActive(true);
        Tell($"Lobby {(isVisible ? "visible" : "hidden")} for EventKey={session.EventKey}. LobbyCount={_lobbySessions.Count}");
    }

    public void NotifySessionActivated(EventSession? session)
    {
        // The set makes the event fire once per session, even if a reused session is reported
        // again.
        if (session is { IsCompleted: false } && _notifiedActivatedSessions.Add(session)) EventActivated?.Invoke(session);
    }

    // ---- end

    public bool TryEndSession(EventSession? session, EventManagerBase? requester, EventEndReason reason)
    {
        if (session is null || session.IsCompleted) return false;
        if (requester != null && requester == session.Manager)
        {
            End(session, reason);
            return true;
        }
        string who = requester != null ? requester.Name : "Unknown";
        GameLog.Warn($"[EventStateController] '{who}' attempted to end session '{session.EventKey}' but is not the owner.");
        return false;
    }

    public void ForceEnd(EventMode mode, EventEndReason reason)
    {
        // There is no owner check here, unlike in TryEndSession.
        if (_sessionsByMode.TryGetValue(mode, out var session)) End(session, reason);
    }

    /// <summary>Called when the player wants to leave. False if no event is running.</summary>
    public bool TryRequestExitActiveSession(EventEndReason reason)
    {
        foreach (var (mode, session) in _sessionsByMode)
        {
            if (session.IsCompleted) continue;
            if (EventManagerBase.TryGet(mode, out var manager) && manager is IEventExitRequestHandler handler) handler.RequestExit();
            else ForceEnd(mode, reason);
            // One call leaves one event. Ending can change the dictionary, so the loop must not go
            // on after it. A handler decides for itself how its event ends and is not given the
            // reason.
            return true;
        }
        return false;
    }

    void End(EventSession session, EventEndReason reason)
    {
        if (session.IsCompleted) return;
        Tell($"InternalEnd start. EventKey={session.EventKey}, Reason={reason}");
        var registry = ResolveRegistry();
        if (registry != null) registry.SetEventGroupActive(session.Binding, false);
        // The entry goes only if it still holds this session, so a different session under the
        // same mode would be kept.
        if (_sessionsByMode.GetValueOrDefault(session.Mode) == session) _sessionsByMode.Remove(session.Mode);
        Tell($"InternalEnd updated counters. ActiveSessions={ActiveSessionCount}");
        _sceneActivatedSessions.Remove(session);
        _lobbySessions.Remove(session);
        _notifiedActivatedSessions.Remove(session);
        Tell($"InternalEnd removed session. ActiveScenes={_sceneActivatedSessions.Count}, Lobbies={_lobbySessions.Count}");
        // The sets must be updated before this test. A session that ends while still in its lobby
        // also comes through here, which brings the normal objects back.
        if (registry != null && _sceneActivatedSessions.Count == 0) ShowEverydayWorld(registry);
        (session.LastEndReason, session.IsCompleted) = (reason, true);
        // Comes last, so listeners find the session completed with its reason, the world restored
        // and the mode free for a next event.
        EventDeactivated?.Invoke(session, reason);
    }

    void ShowEverydayWorld(EventSceneRegistry registry)
    {
        registry.SetEventObjectsRootActive(false);
        Tell("All scenes deactivated; EventObjectsRoot disabled.");
        // If a time trial ends while a race lobby is open, the event root goes off, but the normal
        // objects stay hidden until that lobby closes.
        if (_lobbySessions.Count > 0) return;
        registry.SetNormalObjectsActive(true);
        Tell("No scenes or lobbies remain; NormalObjectsRoot enabled.");
    }

    void Tell(string line)
    {
        if (verboseLogging) GameLog.Info($"[EventStateController] {line}");
    }
}
