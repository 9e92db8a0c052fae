using Kestrava.Game.Analytics;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>Out of the world: the own cars go with the player, other people's stay with them, and the menu works again.</summary>
public sealed partial class NetworkConnectionManager
{
    readonly DepartingVehicles _pendingOwnedVehicleDespawn = new(), _pendingNonOwnedAuthorityRelease = new();

    /// <summary>Ignored when the account plays elsewhere and this player is on his way to the menu already; alone in the world he may still leave it.</summary>
    public void LeaveGameAndReturnToMenu()
    {
        bool isTakenThere = IsSessionReplacementKickActive && IsRecoveringToMenuOperation;
        if (IsApplicationRunning && !isTakenThere && !IsLeavingSessionOperation)
            RunBackgroundTask(LeaveGameAndReturnToMenuAsync(), "LeaveGameAndReturnToMenu");
    }

    public async Task LeaveGameAndReturnToMenuAsync()
    {
        int generation = BeginMenuRetryGeneration(isIntentional: true);
        _activeOperation = ActiveOperation.LeavingSession;
        ShowLoadingScreen();
        try
        {
            if (HasRunner) await LetCarsGo(generation);
            if (IsMenuRetryGenerationCurrent(generation)) await ShutdownAndDestroyRunnerAsync("LeaveGameAndReturnToMenu");
            if (!IsMenuRetryGenerationCurrent(generation))
            {
                if (IsLeavingSessionOperation) HideLoadingScreen();
                return;
            }
            if (Account is { } account) account.IsReconnectAllowed = true;
            State = ConnectionState.Disconnected;
            SetSessionMode(SessionMode.None);
            _isConnected = _hasConsumedCurrentRunnerStart = false;
            OnConnectionStateChanged?.Invoke(State);
            AnalyticsContext.QueueMenuEnterSource("return_from_game");
            if (!await TryLoadMenuAfterRecoveryAsync(generation, "LeaveGameAndReturnToMenu"))
            {
                AnalyticsContext.QueueMenuEnterSource("");
                return;
            }
            EnsureRunnerCreated();
            if (!IsSessionReplacementKickActive) BeginMenuReconnectLoop("LeaveGameAndReturnToMenu", generation, isImmediate: true);
        }
        finally
        {
            ExitActiveOperationIfCurrent(ActiveOperation.LeavingSession);
        }
    }

    async Task LetCarsGo(int generation)
    {
        string userId = UserDetails.Instance?.Account.UserId ?? "";
        await _pendingOwnedVehicleDespawn.WaitFor(VehicleManager.PrepareForLocalLeave_DespawnOwnedVehicles(userId),
            "Timed out waiting for owned vehicle despawn before leaving.");
        if (!IsMenuRetryGenerationCurrent(generation)) return;
        await _pendingNonOwnedAuthorityRelease.WaitFor(VehicleManager.PrepareForLocalLeave_ReleaseForeignVehicles(userId),
            "Timed out waiting for released non-owned vehicle authority before leaving.");
    }

    public void NotifyOwnedVehicleDespawned(uint id) => _pendingOwnedVehicleDespawn.Settle(id);
    public void NotifyNonOwnedVehicleAuthorityReleased(uint id) => _pendingNonOwnedAuthorityRelease.Settle(id);
}
