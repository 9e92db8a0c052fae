using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sessions;

/// <summary>Out of the world: the own cars go with the player, other people's stay with them, and the menu works again.</summary>
public sealed partial class NetworkConnectionManager
{
    const int NonOwnedAuthorityReleaseTimeoutMs = 1500;

    readonly HashSet<uint> _pendingOwnedVehicleDespawn = [], _pendingNonOwnedAuthorityRelease = [];
    Signal<bool>? _pendingOwnedVehicleDespawnTcs, _pendingNonOwnedAuthorityReleaseTcs;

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
        await WaitForVehicles(VehicleManager.PrepareForLocalLeave_DespawnOwnedVehicles(userId), _pendingOwnedVehicleDespawn,
            _pendingOwnedVehicleDespawnTcs = new(), "Timed out waiting for owned vehicle despawn before leaving.");
        _pendingOwnedVehicleDespawnTcs = null;
        if (!IsMenuRetryGenerationCurrent(generation)) return;
        await WaitForVehicles(VehicleManager.PrepareForLocalLeave_ReleaseForeignVehicles(userId), _pendingNonOwnedAuthorityRelease,
            _pendingNonOwnedAuthorityReleaseTcs = new(), "Timed out waiting for released non-owned vehicle authority before leaving.");
        _pendingNonOwnedAuthorityReleaseTcs = null;
    }

    static async Task WaitForVehicles(List<uint> ids, HashSet<uint> pending, Signal<bool> done, string timeoutMessage)
    {
        pending.Clear();
        pending.UnionWith(ids);
        if (pending.Count > 0 && !await WaitForTaskWithTimeoutAsync(done.Task, NonOwnedAuthorityReleaseTimeoutMs, timeoutMessage)) pending.Clear();
    }

    void ForgetPendingVehicles()
    {
        _pendingOwnedVehicleDespawn.Clear();
        _pendingNonOwnedAuthorityRelease.Clear();
        _pendingOwnedVehicleDespawnTcs = _pendingNonOwnedAuthorityReleaseTcs = null;
    }

    public void NotifyOwnedVehicleDespawned(uint id) => Settle(id, _pendingOwnedVehicleDespawn, _pendingOwnedVehicleDespawnTcs);
    public void NotifyNonOwnedVehicleAuthorityReleased(uint id) => Settle(id, _pendingNonOwnedAuthorityRelease, _pendingNonOwnedAuthorityReleaseTcs);

    static void Settle(uint id, HashSet<uint> pending, Signal<bool>? done)
    {
        if (pending.Remove(id) && pending.Count == 0) done?.TrySetResult(true);
    }
}
