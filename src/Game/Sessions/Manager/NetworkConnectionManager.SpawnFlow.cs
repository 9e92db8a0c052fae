/*
 * Takes the local player from loaded scenes to a spawned player, and keeps the loading screen in
 * step. HandleSceneLoadDone starts one background flow, which waits for the map layout, then for
 * the spawner, then spawns the player. Success ends in NotifyLocalPlayerReady, which completes the
 * loading screen; a timeout or an error leads back to the menu. Two flags stop repeated scene
 * events from starting a second flow, and comparisons with Runner keep an old session from
 * touching the present one.
 */
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.World;
using Kestrava.Game.World.Spawning;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>From the loaded scenes to the player in his car, behind the loading screen.</summary>
public sealed partial class NetworkConnectionManager
{
    const float LoadingProgressLayoutReady = 0.75f, LoadingProgressSpawnerReady = 0.9f;
    const string IslandFilesMessage = "The island's files are damaged or out of date.";
    /// <summary>
    /// Each wait has its own limit, so the two together can take up to 30 seconds before the flow
    /// gives up.
    /// </summary>
    const int LocalSpawnLayoutTimeoutMs = 15000, LocalSpawnSpawnerTimeoutMs = 15000;

    /// <summary>
    /// The first flag holds while a flow is running, the second once the player is ready. Both
    /// block a new flow.
    /// </summary>
    bool _localSpawnFlowStarted, _localPlayerReadyNotified;
    string? _lastLoadingHandoffLogReason;

    void HandleSceneLoadStarted(SessionRunner runner)
    {
        // Events of a runner that has since been replaced are ignored.
        if (runner == Runner) HandoffPlayPanelToLoadingScreen("scene_load_start");
    }

    void HandleSceneLoadDone(SessionRunner runner)
    {
        if (runner != Runner) return;
        TryStartLocalSpawnFlow(runner, "scene_load_done");
    }

    void TryStartLocalSpawnFlow(SessionRunner runner, string source)
    {
        string? session = GetNetcodeRunnerSessionName(runner), region = GetNetcodeRunnerRegion(runner);
        if (_localPlayerReadyNotified)
        {
            Diagnose($"local_spawn_skip | reason=local_player_already_ready source={source} session={session} region={region}");
            return;
        }
        if (_localSpawnFlowStarted)
        {
            Diagnose($"local_spawn_skip | reason=duplicate_scene_load_done spawn_flow=already_running source={source} session={session} region={region}");
            return;
        }
        // Set before the background task begins, so that a second scene event meanwhile finds it
        // and is skipped.
        _localSpawnFlowStarted = true;
        Diagnose($"local_spawn_start | session={session} region={region}");
        RunBackgroundTask(BeginLocalSpawnFlowAsync(runner), "BeginLocalSpawnFlowAsync");
    }

    async Task BeginLocalSpawnFlowAsync(SessionRunner runner)
    {
        bool isPlayerReady = false, wasSentBack = false;
        var layoutReady = new Signal<bool>();
        try
        {
            if (runner == null || !runner.IsRunning)
            {
                Warn("Local spawn flow skipped because the runner is not running.");
                return;
            }
            // Each wait deals with its own failure, so a false just leaves through the finally
            // block.
            if (!await WaitForLayout(runner, layoutReady, HearOfLayout) || !await WaitForSpawner(runner)) return;
            // The spawner can also abort without throwing. This event is then the only sign of it,
            // and wasSentBack keeps the flow from reporting a ready player.
            GameSpawner.AbortedToMenu += GoBack;
            await GameSpawner.Instance!.SpawnLocalPlayerIfNeeded();
            Diagnose($"local_spawn_done");
            // The session may have been replaced during the spawn, and the loading screen then
            // belongs to the new one.
            isPlayerReady = !wasSentBack && runner == Runner;
        }
        catch (Exception fault) when (fault is not OperationCanceledException)
        {
            GoBack(fault.Message); // there is no player for whom the loading screen could open
            throw;
        }
        finally
        {
            // Removing a handler that was not added does nothing, so this is right for each way
            // out of the try.
            MapRegistry.ActiveLayoutChanged -= HearOfLayout;
            GameSpawner.AbortedToMenu -= GoBack;
            // With another runner in place the flag may belong to its flow, and clearing it would
            // let a duplicate start.
            if (runner == Runner) _localSpawnFlowStarted = false;
            if (isPlayerReady) NotifyLocalPlayerReady();
        }

        void GoBack(string reason)
        {
            // Noted even for an old runner, but the message and the way to the menu are left to
            // the current one.
            wasSentBack = true;
            if (runner != Runner) return;
            var ground = References.WorldChunkStreamingManager;
            Say(ground != null && ground.HasUnreadableChunks ? IslandFilesMessage : "The drive could not begin. Please try again.");
            LeaveGameAndReturnToMenu();
        }

        void HearOfLayout(MapLayoutData? layout)
        {
            // The event also fires with null when no layout is active; the handler then stays on
            // and waits for a real one.
            if (layout == null) return;
            MapRegistry.ActiveLayoutChanged -= HearOfLayout;
            layoutReady.TrySetResult(true);
        }
    }

    async Task<bool> WaitForLayout(SessionRunner runner, Signal<bool> layoutReady, Action<MapLayoutData?> hear)
    {
        bool wasActive = MapRegistry.ActiveLayout != null;
        if (wasActive)
        {
            Diagnose($"local_spawn_layout_ready | source=already_active layout={MapRegistry.ActiveLayout!.Name}");
            layoutReady.TrySetResult(true);
        }
        else
        {
            Diagnose($"local_spawn_layout_wait | timeout_ms={LocalSpawnLayoutTimeoutMs}");
            MapRegistry.ActiveLayoutChanged += hear;
        }
        // Looks at the property as well as the signal, so a layout that became active just before
        // the handler was added still ends the wait.
        bool isInTime = await WaitUntilAsync(() => layoutReady.Task.IsCompleted || MapRegistry.ActiveLayout != null,
            () => IsStillRunning(runner), LocalSpawnLayoutTimeoutMs);
        // Comes before the timeout check, because a session that ended would otherwise be reported
        // to the player as a loading error.
        if (!IsStillRunning(runner)) return GiveUpSpawning("layout_wait");
        if (!isInTime)
            return FailSpawning("Timed out waiting for MapRegistry.ActiveLayout during local spawn.", "Timed out waiting for map layout data.");
        // The signal may have come for a layout that is gone again by now, so being in time does
        // not prove that there is one.
        if (MapRegistry.ActiveLayout == null)
            return FailSpawning(
                "No MapRegistry.ActiveLayout after scenes loaded (missing MapLayoutData in layout scene, or layout did not load).",
                "Gameplay layout data did not initialize.");
        SetLoadingProgress(LoadingProgressLayoutReady);
        if (!wasActive) Diagnose($"local_spawn_layout_ready | source=wait layout={MapRegistry.ActiveLayout!.Name}");
        return true;
    }

    async Task<bool> WaitForSpawner(SessionRunner runner)
    {
        // Polls for the instance, for at most 15 seconds or until the session ends.
        bool isThere = await WaitUntilAsync(static () => GameSpawner.Instance != null, () => IsStillRunning(runner), LocalSpawnSpawnerTimeoutMs);
        if (!IsStillRunning(runner)) return GiveUpSpawning("spawner_wait");
        if (!isThere) return FailSpawning("Could not find a GameSpawner after gameplay scenes loaded.", "Timed out waiting for gameplay spawner setup.");
        SetLoadingProgress(LoadingProgressSpawnerReady);
        Diagnose($"local_spawn_spawner_ready");
        return true;
    }

    static bool IsStillRunning(SessionRunner runner) => runner != null && runner.IsRunning;

    /// <summary>The session ended meanwhile. Whoever takes the player to the menu has the loading screen now.</summary>
    bool GiveUpSpawning(string phase)
    {
        Diagnose($"local_spawn_cancelled | phase={phase} reason=runner_shutdown");
        if (!IsMenuTransitionInProgress) HideLoadingScreen();
        return false;
    }

    /// <summary>Without a player there is nothing to see behind the loading screen.</summary>
    bool FailSpawning(string log, string message)
    {
        Fail(log);
        ReportConnectionError(message);
        LeaveGameAndReturnToMenu();
        return false;
    }

    void NotifyLocalPlayerReady()
    {
        // The loading screen is completed once per ready player, and not while the application is
        // closing.
        if (!IsApplicationRunning || _localPlayerReadyNotified) return;
        _localPlayerReadyNotified = true;
        CompleteLoadingScreen();
    }

    // ---- the loading screen

    void HandoffPlayPanelToLoadingScreen(string reason)
    {
        // Read before the screen is shown, since afterwards it would no longer tell whether this
        // is a repeat.
        bool wasVisible = IsLoadingScreenVisible;
        ShowLoadingScreen();
        SetPlayPanelStartupActive(false, $"{reason}_loading_handoff", notifyListeners: true);
        // Skips just the log line when the same reason comes again with the screen still up.
        // Showing the screen and telling the listeners has already happened.
        if (wasVisible && reason == _lastLoadingHandoffLogReason) return;
        Diagnose($"play_panel_loading_handoff | reason={reason} loading_visible={IsLoadingScreenVisible}");
        _lastLoadingHandoffLogReason = reason;
    }

    /// <summary>
    /// Without a loading screen the answer is false, because null is not equal to true.
    /// </summary>
    static bool IsLoadingScreenVisible => LoadingScreenSingleton.Instance?.isVisible == true;

    static void ShowLoadingScreen()
    {
        LoadingScreenSingleton.Instance?.Show();
    }

    static void SetLoadingProgress(float progress)
    {
        LoadingScreenSingleton.Instance?.SetProgress(progress);
    }

    void CompleteLoadingScreen()
    {
        LoadingScreenSingleton.Instance?.Complete();
        // Forgets the last reason, so that the next handoff is logged even if it gives the same
        // one.
        _lastLoadingHandoffLogReason = null;
    }

    void HideLoadingScreen()
    {
        LoadingScreenSingleton.Instance?.Hide();
        _lastLoadingHandoffLogReason = null;
    }
}
