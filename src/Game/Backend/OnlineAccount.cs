namespace Kestrava.Game.Backend;

/// <summary>What the session code needs from the player's account. Tests replace it by an account of their own.</summary>
public abstract class OnlineAccount
{
    public abstract bool IsLoggedIn { get; }

    /// <summary>The player was logged in, but the token has expired, e.g. after hours without a connection.</summary>
    public abstract bool HasTokenRunOut { get; }

    /// <summary>The notification channel is open.</summary>
    public abstract bool IsRealtimeReady { get; }

    /// <summary>The login has failed for now, and the player continues offline.</summary>
    public abstract bool IsOfflineFallback { get; }

    /// <summary>Why the server refused the login, as a text for the player. Null when it did not, or did not respond.</summary>
    public abstract string? Refusal { get; }

    /// <summary>Whether the notification channel may come back by itself.</summary>
    public abstract bool IsReconnectAllowed { set; }

    /// <summary>Logs in anew, which signs the account out on any other device.</summary>
    /// <param name="patience">ends the retries: a late login would sign the player out of the device they use by then</param>
    public abstract Task<bool> LogInAgainAsync(CancellationToken patience = default);

    /// <summary>
    /// Renews the login without the player asking for it. Does not take the account from another device that has replaced this one meanwhile.
    /// </summary>
    public virtual Task<bool> RenewLoginAsync() => LogInAgainAsync();
    public abstract Task<APIManager.RealtimeConnectAttemptResult> EnsureRealtimeConnectedForMenuRetryAsync(string reason);
    public abstract Task SuspendRealtimeReconnectsAsync();
    public abstract Task EnsureProfileReadyAfterRealtimeReconnectAsync();
}

/// <summary>The account on the game's server.</summary>
public sealed class ServerAccount(APIManager api) : OnlineAccount
{
    public override bool IsLoggedIn => APIManager.IsLoggedIn;
    public override bool HasTokenRunOut => api.HasSession && !IsLoggedIn;
    public override bool IsRealtimeReady => APIManager.IsRealtimeReady;
    public override bool IsOfflineFallback => APIManager.CurrentAuthState == APIManager.AuthLifecycleState.OfflineFallback;
    public override string? Refusal => api.LoginRefusal;

    public override bool IsReconnectAllowed
    {
        set => api.SetRealtimeReconnectAllowed(value);
    }

    public override async Task<bool> LogInAgainAsync(CancellationToken patience = default) =>
        (await api.AttemptAutomaticLoginAsync(patience: patience)).IsSuccess;
    public override Task<bool> RenewLoginAsync() => api.HasSession ? api.RefreshTokenAsync(tokenOnly: true) : LogInAgainAsync();

    public override Task<APIManager.RealtimeConnectAttemptResult> EnsureRealtimeConnectedForMenuRetryAsync(string reason) =>
        api.EnsureRealtimeConnectedForMenuRetryAsync(reason);
    public override Task SuspendRealtimeReconnectsAsync() => api.SuspendRealtimeReconnectsAsync();
    public override Task EnsureProfileReadyAfterRealtimeReconnectAsync() => api.EnsureProfileReadyAfterRealtimeReconnectAsync();
}
