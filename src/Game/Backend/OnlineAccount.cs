namespace Kestrava.Game.Backend;

/// <summary>What the way into a room asks of the player's account: the real one, or one whose story a test writes.</summary>
public abstract class OnlineAccount
{
    public abstract bool IsLoggedIn { get; }

    /// <summary>He was logged in, too long ago, as after hours without a line.</summary>
    public abstract bool HasTokenRunOut { get; }

    /// <summary>The notification channel is open.</summary>
    public abstract bool IsRealtimeReady { get; }

    /// <summary>The login has failed for now; the player goes on as a guest.</summary>
    public abstract bool IsOfflineFallback { get; }

    /// <summary>Why the server does not let him in, for the player; null when he is in, or nothing answers.</summary>
    public abstract string? Refusal { get; }

    /// <summary>Whether the notification channel may come back by itself.</summary>
    public abstract bool IsReconnectAllowed { set; }

    /// <summary>Takes the account from whichever device has it.</summary>
    /// <param name="patience">once it has ended, a failed attempt is the last: a late one would take the account from where he plays by then</param>
    public abstract Task<bool> LogInAgainAsync(CancellationToken patience = default);

    /// <summary>For a game that goes on by itself after a long silence: it may have been replaced meanwhile.</summary>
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
