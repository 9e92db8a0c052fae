/*
 * Turns signals from the coordination bus, and the wake-up of the machine, into flows of the
 * connection manager. Each signal is first checked against what the manager is doing, so that a
 * running menu transition, a displaced session or a solo drive is not disturbed. Whether
 * reconnecting is suppressed is kept on the static bus as well, and has to be synchronized after
 * each change here. After a wake-up, a polling task watches the multiplayer session for a few
 * seconds and leads back to the menu if it is gone.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>
/// What the notification channel has to say: it is open or lost, the account plays on another machine now, the game came back to the front.
/// </summary>
public sealed partial class NetworkConnectionManager
{
    /// <summary>
    /// With a window of 6 seconds this makes about 24 looks at most.
    /// </summary>
    const int MultiplayerResumeValidationPollMs = 250;
    const float MultiplayerResumeValidationWindowSeconds = 6;

    /// <summary>
    /// Raised at each wake-up; a check that finds a newer number here ends itself, so only the
    /// latest one goes on.
    /// </summary>
    int _multiplayerResumeValidationId;

    /// <summary>The account's session was taken over elsewhere. Only a start that the player wants ends it.</summary>
    public bool IsSessionReplacementKickActive { get; private set; }

    void SubscribeNetworkCoordinationSignals()
    {
        NetworkCoordinationBus.SignalRaised += HandleNetworkCoordinationSignal;
        // Brings the bus in line with this manager at once, without waiting for the next change.
        SyncSessionReplacementReconnectSuppression();
    }

    void UnsubscribeNetworkCoordinationSignals()
    {
        NetworkCoordinationBus.SignalRaised -= HandleNetworkCoordinationSignal;
        // The bus outlives this manager, so a suppression left set would go on blocking
        // reconnects.
        NetworkCoordinationBus.SetSessionReplacementReconnectSuppressed(false);
    }

    void SyncSessionReplacementReconnectSuppression() =>
        NetworkCoordinationBus.SetSessionReplacementReconnectSuppressed(ShouldSuppressSessionReplacementReconnect);

    void HandleNetworkCoordinationSignal(NetworkCoordinationBus.SignalType type, string reason)
    {
        // The bus is static and can still call a manager that has been replaced, or one in a game
        // that is closing.
        if (!IsApplicationRunning || Instance != this) return;
        switch (type)
        {
            case NetworkCoordinationBus.SignalType.RealtimeReady or NetworkCoordinationBus.SignalType.RealtimeUnavailable:
                ReevaluateSessionReady(reason);
                break;
            case NetworkCoordinationBus.SignalType.RealtimeRecoveryRequired:
                RequestMenuOfflineAndRetryFromApi(reason);
                break;
            case NetworkCoordinationBus.SignalType.SessionReplacementDetected:
                StartMenuRecoveryFlow(MenuRecoveryFlowKind.SessionReplacement, "HandleKickedBySessionReplacement", "");
                break;
            case NetworkCoordinationBus.SignalType.WakeMenuRetryRequested:
                // Only an offline wait in the menu may be cut short; in any other situation the
                // signal is dropped.
                if (State == ConnectionState.Offline && SceneLoader.Active.Name == menuSceneName) _menuRetryDelayCts?.Cancel();
                break;
        }
    }

    /// <summary>The notification channel will not come back by itself.</summary>
    void RequestMenuOfflineAndRetryFromApi(string reason)
    {
        // The first match wins, so the order counts. A displaced client and a running transition
        // come before all else; a networked session goes back to the menu, while a solo drive, or
        // an offline start on its way to one, is left alone. Only then does a retry loop start,
        // and only if none is active.
        if (IsSessionReplacementKickActive) Info("Ignoring API offline/retry request because this client was displaced by a newer session.");
        else if (IsMenuTransitionInProgress) Info("Ignoring API offline/retry request because a menu transition is already in progress.");
        else if (IsMultiplayer || IsRunnerRunning && !IsSingleplayer) RecoverToMenuFromRealtimeFailure(reason, null);
        else if (IsSingleplayer || IsStartingOperation && State == ConnectionState.Offline)
            Info("Ignoring API offline/retry request because offline singleplayer is already starting or active.");
        else if (!IsMenuRetryLoopActive)
            StartMenuRecoveryFlow(MenuRecoveryFlowKind.OfflineMenuRetry, "RequestMenuOfflineAndRetryFromApi", reason, isImmediate: true);
    }

    void ClearSessionReplacementKick()
    {
        // The flag has to change first, as the value sent to the bus is worked out from the
        // manager's present state.
        IsSessionReplacementKickActive = false;
        SyncSessionReplacementReconnectSuppression();
    }

    // ---- the machine slept

    protected override void Paused(bool paused)
    {
        // Only once the local player was ready: before that, a missing player object is normal and
        // would look like a lost session.
        if (!paused && Instance == this && IsMultiplayer && _localPlayerReadyNotified)
            RunBackgroundTask(ValidateMultiplayerAfterResumeAsync(++_multiplayerResumeValidationId), "ValidateMultiplayerAfterResumeAsync");
    }

    /// <summary>For a while after waking, looks whether the session survived.</summary>
    async Task ValidateMultiplayerAfterResumeAsync(int id)
    {
        double deadline = Clock.SinceStart + MultiplayerResumeValidationWindowSeconds;
        while (Clock.SinceStart < deadline)
        {
            await DelayAsync(MultiplayerResumeValidationPollMs);
            // Everything is checked again after each delay, because meanwhile the component may be
            // destroyed, the session ended or another flow begun.
            if (this == null || Instance != this || id != _multiplayerResumeValidationId || !IsMultiplayer || IsMenuTransitionInProgress) return;
            // One good look is not enough, since the loss may show only later in the window; a
            // single bad look ends the session.
            if (IsRunnerRunning && !RoomRunner.LocalPlayer.IsNone && RoomRunner.GetPlayerObject(RoomRunner.LocalPlayer) != null) continue;
            Warn("Multiplayer session did not survive mobile backgrounding. Returning to menu.");
            RecoverToMenuFromRealtimeFailure(
                "Multiplayer session lost while the app was in the background.", "Connection lost while the game was in the background.");
            return;
        }
    }
}
