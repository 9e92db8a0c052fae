/*
 * Starts the game for one player in offline mode, either at the player's wish or as the fallback
 * of Play Now. StartSingleplayerGameAsync takes the start gate itself, while
 * TryStartSingleplayerFallbackAsync runs under the gate its caller holds. Both ask
 * CanStartOfflineSingleplayer first and then share ExecuteSingleplayerStartAsync.
 */
using Kestrava.Game.Foundation.LiveConfig;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>The same world for one player, without a server.</summary>
public sealed partial class NetworkConnectionManager
{
    const string OfflineRoom = "OfflineRoom";
    const string NeedsInternet = "Internet connection is required. Offline singleplayer is unavailable.";

    public void StartSingleplayerGame() =>
        RunBackgroundTask(StartSingleplayerGameAsync(true, "Player explicitly started a singleplayer game."), "StartSingleplayerGame");

    public async Task StartSingleplayerGameAsync(bool requireSingleplayerEnabled, string reason)
    {
        // The permission check reads live settings, so it has to wait until their startup load is
        // over.
        await LiveConfigService.WaitForStartupLoadAsync();
        if (!CanStartOfflineSingleplayer("Singleplayer is disabled.", requireSingleplayerEnabled)) return;
        // Stays outside the try: a refused start holds no gate and must not release the one that
        // another start holds.
        if (!TryBeginStartFlow(ActiveOperation.StartingSingleplayer, "StartSingleplayerGame", out string blocked))
        {
            Say(blocked);
            return;
        }
        try
        {
            await ExecuteSingleplayerStartAsync(reason);
        }
        finally
        {
            EndStartFlow(ActiveOperation.StartingSingleplayer, "StartSingleplayerGame");
        }
    }

    /// <summary>Inside Play Now, which holds the gate. False when playing alone is forbidden.</summary>
    async Task<bool> TryStartSingleplayerFallbackAsync(string reason, string whenDisabled)
    {
        if (!CanStartOfflineSingleplayer(whenDisabled, requireAllowed: true)) return false;
        // The retry loop and realtime are stopped before going offline, so that they do not work
        // against the offline session.
        CancelMenuRetryLoop();
        await SuspendApiRealtimeAsync();
        await ExecuteSingleplayerStartAsync(reason);
        // True says that playing alone was allowed and tried; a failed start has been reported by
        // then.
        return true;
    }

    bool CanStartOfflineSingleplayer(string whenDisabled, bool requireAllowed)
    {
        // The forced internet setting outranks all else. Without it, requireAllowed false lets the
        // start through even if allowSingleplayer is off.
        bool isForbidden = LiveConfigService.GetOrDefault(GameConfigs.ForceInternet);
        if (!isForbidden && (!requireAllowed || allowSingleplayer)) return true;
        Say(isForbidden ? NeedsInternet : whenDisabled);
        Warn(isForbidden ? "Offline singleplayer blocked while force_internet is enabled." : "Offline singleplayer blocked because singleplayer is disabled.");
        return false;
    }

    async Task ExecuteSingleplayerStartAsync(string reason)
    {
        StopIfOutrun();
        if (!EnterOfflineMode(reason, NeedsInternet)) return;
        EnsureRunnerCreated();
        // A runner that is already in a session or lobby is replaced by a fresh one before the
        // start.
        if (Runner!.IsRunning || Runner.IsInLobby)
        {
            await ShutdownAndDestroyRunnerAsync("singleplayer_start");
            CreateRunner();
        }
        if (!TryPrepareOnlineScene(out var scenes, "Scene is not configured for networking. Please try again later.")) return;
        HandoffPlayPanelToLoadingScreen("singleplayer_start");
        var result = await ExecuteStartGameAsync(new(GameMode.Single, OfflineRoom, scenes));
        if (result.Ok)
        {
            Info("Successfully started singleplayer game.");
            CompleteSuccessfulSessionStart(SessionMode.Singleplayer);
            return;
        }
        Fail($"Failed to start singleplayer game. {BuildStartGameFailureDetails(result)}");
        await ResetToCleanSlate($"Singleplayer start failed: {result.ShutdownReason}",
            "Failed to start singleplayer game. Please try again.", ActiveOperation.None);
    }
}
