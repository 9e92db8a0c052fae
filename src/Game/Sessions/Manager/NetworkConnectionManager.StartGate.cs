/*
 * Decides whether a start into a session may begin, marks it as underway and lists the scenes it
 * will load. A start is expected to call TryBeginStartFlow first, StopIfOutrun after its waits,
 * CompleteSuccessfulSessionStart once it has a session, and EndStartFlow at the end. Each admitted
 * start gets a number, which keeps an old flow from undoing what a newer one has set. The scene
 * methods turn the selected map entry into the core scene followed by the map's two, and answer
 * bad configuration with false and a log entry.
 */
using Kestrava.Engine.Scenes;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>Every way into a session passes here, one at a time.</summary>
public sealed partial class NetworkConnectionManager
{
    const string NoScenes = "Scene is not configured for networking. Please retry.";

    /// <summary>
    /// The arms are tried from the top, so an operation underway is named before the state of the
    /// runner: a start whose runner is already running still gives "Starting game, please wait...".
    /// The first text goes back to the caller, the second only into the warning.
    /// </summary>
    bool TryGetStartFlowBlockMessage(string context, out string message)
    {
        (message, string why) = (_activeOperation, IsRunnerRunning, _hasConsumedCurrentRunnerStart) switch
        {
            (ActiveOperation.StartingSession or ActiveOperation.StartingSingleplayer, _, _) =>
                ("Starting game, please wait...", "start already in progress"),
            (ActiveOperation.RecoveringToMenu, _, _) => ("Recovering connection, please wait...", "menu recovery is in progress"),
            (ActiveOperation.LeavingSession, _, _) => ("Returning to menu, please wait...", "leave-to-menu is in progress"),
            (_, true, _) => ("Already in a game session.", $"runner is already running session '{GetNetcodeRunnerSessionName(Runner)}'"),
            (_, _, true) => ("Already starting/started a session.", "a start already succeeded on this runner"),
            _ => ("", ""),
        };
        if (message == "") return false;
        Warn($"{context} blocked: {why}.");
        return true;
    }

    /// <summary>
    /// An async flow keeps this value across its awaits, and a flow that never began a start reads
    /// 0. The number set in TryBeginStartFlow reaches the caller because that method is
    /// synchronous; set inside an awaited async method, it would be lost when that method returned.
    /// </summary>
    readonly AsyncLocal<int> _ownStart = new(); // of the flow that asks
    int _latestStart;

    /// <summary>
    /// The first start holds 1. If a recovery ends it and the player starts again, _latestStart
    /// becomes 2 and the first flow is outrun. Until then it still counts as the latest, even
    /// though its operation was ended.
    /// </summary>
    bool IsOutrun => _ownStart.Value != 0 && _ownStart.Value != _latestStart;

    /// <summary>
    /// A recovery can end a start that still waits for the server, and the player starts anew. When the old one wakes up it must not touch the new session.
    /// </summary>
    void StopIfOutrun()
    {
        if (IsOutrun) throw new OperationCanceledException("A newer start is underway");
    }

    /// <summary>Lets a start in, unless another flow is underway. Who was let in ends the operation himself.</summary>
    bool TryBeginStartFlow(ActiveOperation operation, string context, out string message)
    {
        // A refused caller must not call EndStartFlow, which would switch off the busy panel of
        // the flow that is underway.
        if (TryGetStartFlowBlockMessage(context, out message))
        {
            DiagnoseWarning($"start_flow_blocked | context={context} reason={message} state={State} active_operation={_activeOperation}");
            return false;
        }
        CancelMenuRetryLoop();
        _intentionalMenuReturnInProgress = false;
        _activeOperation = operation;
        _ownStart.Value = ++_latestStart;
        SetPlayPanelStartupActive(true, $"{context}_begin", notifyListeners: true);
        Diagnose($"start_flow_begin | context={context} operation={operation} state={State}");
        return true;
    }

    void EndStartFlow(ActiveOperation operation, string context)
    {
        // The panel and the operation now belong to the newer start. If both starts are of the
        // same kind, the operation alone could not tell them apart.
        if (IsOutrun) return;
        SetPlayPanelStartupActive(false, $"{context}_end", notifyListeners: true);
        ExitActiveOperationIfCurrent(operation);
        bool isCutOff = Account is not null && !IsMenuRetryLoopActive && State is ConnectionState.Offline or ConnectionState.Disconnected;
        if (isCutOff && !ShouldSuppressAutomaticMenuConnection()) // the start has ended the attempts to come back online, and nothing came of it
            StartMenuRecoveryFlow(MenuRecoveryFlowKind.OfflineMenuRetry, context, "No session came of the start.");
    }

    void SetPlayPanelStartupActive(bool isActive, string reason, bool notifyListeners)
    {
        // Listeners hear of changes only; setting the same value again raises nothing.
        if (isActive == _playPanelStartupActive) return;
        _playPanelStartupActive = isActive;
        Diagnose($"play_panel_busy | active={isActive} reason={reason} state={State}");
        if (notifyListeners) OnConnectionVisualStateChanged?.Invoke();
    }

    void CompleteSuccessfulSessionStart(SessionMode mode)
    {
        // Set before the mode, because SetSessionMode completes the wait for a ready session, and
        // code that goes on from there then finds further starts blocked.
        _hasConsumedCurrentRunnerStart = true;
        SetSessionMode(mode);
    }

    // ---- the scenes of a session

    bool TryGetSelectedMapScenes(out string visual, out string layout)
    {
        (visual, layout) = ("", "");
        // The entry is read only after the list and the index have been checked. One entry and
        // index 1 give "selectedMapEntryIndex 1 is out of range (count=1)."
        string? trouble = mapEntries.Count == 0 ? "mapEntries is empty."
            : selectedMapEntryIndex < 0 || selectedMapEntryIndex >= mapEntries.Count
                ? $"selectedMapEntryIndex {selectedMapEntryIndex} is out of range (count={mapEntries.Count})."
            : mapEntries[selectedMapEntryIndex] is null ? $"mapEntries[{selectedMapEntryIndex}] is null." : null;
        if (trouble is not null)
        {
            Fail(trouble);
            return false;
        }
        (visual, layout) = mapEntries[selectedMapEntryIndex]!;
        return true;
    }

    /// <summary>What every world needs, which replaces the menu; then the two scenes of the map.</summary>
    bool TryBuildGameSceneInfo(out List<SessionScene> scenes)
    {
        scenes = [];
        if (!TryGetSelectedMapScenes(out string visual, out string layout)) return false;
        References.ClearWorldBakeRuntimeReferences(); // the next world brings its own
        // Nothing is logged at this point; the general message in TryPrepareOnlineScene names
        // gameplayCoreSceneName for this case.
        if (!SceneLoader.Knows(gameplayCoreSceneName)) return false;
        scenes.Add(new(gameplayCoreSceneName, IsAdded: false));
        // The first failure ends the work, so a bad visual scene is reported alone. A bad layout
        // scene leaves two entries in the list, so callers must go by the result and not by the
        // list.
        return Add("visual", visual, scenes) && Add("layout", layout, scenes);
    }

    static bool Add(string part, string name, List<SessionScene> scenes)
    {
        if (name == "") Fail($"Selected map entry has empty {part}SceneName; cannot start session.");
        else if (!SceneLoader.Knows(name)) Fail($"{char.ToUpperInvariant(part[0])}{part[1..]} scene '{name}' is not in Build Settings; cannot start session.");
        else
        {
            scenes.Add(new(name, IsAdded: true));
            return true;
        }
        return false;
    }

    bool TryPrepareOnlineScene(out List<SessionScene> scenes, string uiMessage)
    {
        if (TryBuildGameSceneInfo(out scenes))
        {
            Diagnose($"scene_prepare_done | status=ok");
            return true;
        }
        Fail("The list of scenes could not be made: look at gameplayCoreSceneName, the registered scenes, mapEntries and selectedMapEntryIndex.");
        DiagnoseError($"scene_prepare_done | status=failed message={uiMessage}");
        Say(uiMessage);
        return false;
    }
}
