using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation.LiveConfig;
using static Kestrava.Game.Sessions.NetworkConnectionManager;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>How an attempt to get online ended.</summary>
public enum OnlineStartupResult { Ready, SessionUnavailable, SessionReclaimFailed, RealtimeUnavailable, LobbyUnavailable }

/// <summary>
/// Everything multiplayer needs: login, notification channel and lobby. Connects what is missing on request, and every wait has a timeout. Without a server
/// there is no account and nothing to connect.
/// </summary>
public sealed class OnlineLine(OnlineAccount? account, Lobby lobby, Action<string> say)
{
    public const string Reconnects = "Reconnecting to server...";
    const int PlayNowAuthSessionWait = 15, PlayNowRealtimeCatchup = 3; // s
    const int RestoreAttempts = 2;

    public bool HasServer => account is not null;
    public bool IsLoggedIn => account is { IsLoggedIn: true };
    public bool IsChannelOpen => account is { IsRealtimeReady: true };
    public bool IsInLobby => lobby.State == ConnectionState.Connected;
    public bool IsReady => IsInLobby && IsChannelOpen && !IsTakenOver;

    /// <summary>
    /// The account is in use on another device. Only a start requested by the player takes it back; automatic retries would make the two devices sign each
    /// other out for ever.
    /// </summary>
    public bool IsTakenOver
    {
        get => NetworkCoordinationBus.ShouldSuppressSessionReplacementReconnect;
        set => NetworkCoordinationBus.SetSessionReplacementReconnectSuppressed(value);
    }

    // ---- online

    /// <summary>Gets everything online while the player waits.</summary>
    /// <param name="isPatient">also waits for the login, and retries the notification channel</param>
    public async Task<OnlineStartupResult> EnsureOnlineStartupReadyAsync(bool isPatient)
    {
        if (IsTakenOver) return await TakeBackAsync() ? OnlineStartupResult.Ready : OnlineStartupResult.SessionReclaimFailed;
        if (account is { IsLoggedIn: false, IsOfflineFallback: false } && (isPatient || account.HasTokenRunOut))
        {
            say("Connecting to online services...");
            if (account.HasTokenRunOut) _ = LogInAsync(account); // otherwise a login is already underway
            await Until.So(() => account.IsLoggedIn || account.IsOfflineFallback, PlayNowAuthSessionWait);
        }
        if (!IsLoggedIn) return OnlineStartupResult.SessionUnavailable;
        if (IsReady) return OnlineStartupResult.Ready;

        if (!IsInLobby)
            say(lobby.State == ConnectionState.Connecting ? "Connecting to server, please wait..." : Reconnects);
        await Task.WhenAll(OpenChannelAsync(), lobby.EnterAsync());
        for (int attempt = 0; isPatient && !IsReady && IsInLobby && attempt < RestoreAttempts; attempt++)
            if (!await RestoreAsync() && attempt == 0) await Until.So(() => IsReady, PlayNowRealtimeCatchup); // the channel may reconnect by itself
        return IsReady ? OnlineStartupResult.Ready : IsInLobby ? OnlineStartupResult.RealtimeUnavailable : OnlineStartupResult.LobbyUnavailable;
    }

    /// <summary>Retries for a while: the network may need a moment, e.g. after a laptop wakes up.</summary>
    static async Task<bool> LogInAsync(OnlineAccount account)
    {
        var patience = new CancellationTokenSource();
        _ = LosePatienceAsync();
        while (!patience.IsCancellationRequested)
        {
            if (await account.LogInAgainAsync(patience.Token)) return true;
            await Until.So(() => patience.IsCancellationRequested, 1);
        }
        return false;

        async Task LosePatienceAsync()
        {
            await Until.Passed(PlayNowAuthSessionWait);
            patience.Cancel();
        }
    }

    async Task<bool> TakeBackAsync()
    {
        IsTakenOver = false;
        if (await LogInAsync(account!) && await RestoreAsync()) return true; // the latest login owns the account
        IsTakenOver = true;
        return false;
    }

    /// <summary>Makes one attempt without showing messages. Each step is only taken when the one before has succeeded.</summary>
    public async Task<bool> RestoreAsync(CancellationToken stop = default)
    {
        if (account is null || !account.IsLoggedIn && !await account.RenewLoginAsync()) return false;
        stop.ThrowIfCancellationRequested();
        if (!await OpenChannelAsync()) return false;
        stop.ThrowIfCancellationRequested();
        return await lobby.EnterAsync() && IsReady;
    }

    async Task<bool> OpenChannelAsync()
    {
        account!.IsReconnectAllowed = true;
        if (await account.EnsureRealtimeConnectedForMenuRetryAsync("session") != APIManager.RealtimeConnectAttemptResult.Connected) return false;
        _ = account.EnsureProfileReadyAfterRealtimeReconnectAsync();
        return true;
    }

    // ---- offline

    /// <summary>Closes the notification channel and stops it from reconnecting by itself.</summary>
    public async Task CloseChannelAsync()
    {
        if (account is null) return;
        account.IsReconnectAllowed = false;
        await account.SuspendRealtimeReconnectsAsync();
    }

    /// <summary>False when the game may not be played offline; the player is told.</summary>
    public bool EnterOfflineMode(string blockedMessage = "Internet connection is required.")
    {
        if (LiveConfigService.GetOrDefault(GameConfigs.ForceInternet))
        {
            Warn("Offline mode blocked by force_internet.");
            say(blockedMessage);
            return false;
        }
        if (lobby.State == ConnectionState.Offline) return true;
        lobby.Leave(ConnectionState.Offline);
        if (!IsTakenOver) say(account?.Refusal ?? PlaysOffline); // tells the player if the login was refused, and why
        return true;
    }
}
