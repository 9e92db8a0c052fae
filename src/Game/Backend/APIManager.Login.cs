using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>
/// The ways of logging in: by device, with email and password, and by giving a guest account a password. Each ends in <see
/// cref="FinalizeSuccessfulLoginAsync"/>.
/// </summary>
public sealed partial class APIManager
{
    const int AuthRequestTimeoutSeconds = 15;
    const int AutomaticLoginMaxAttempts = 5, InteractiveLoginMaxAttempts = 2;
    const int LongestRetryPause = 8000; // milliseconds; the first is FirstPause, and each lasts twice as long as the one before

    public sealed class UnifiedLoginResponse
    {
        public string? LoginType { get; set; } // "guest" for an account without cars and money on the server
        public string? UserId { get; set; }
        public string? Username { get; set; }
        public int SelectedProfilePictureId { get; set; }
        public TokenInfo? Token { get; set; }
        public bool IsNewUser { get; set; }
        public StartupResponse? Startup { get; set; }
    }

    /// <summary>Why the server refused the login, as a text for the player. Null when it did not, or did not respond.</summary>
    internal string? LoginRefusal { get; private set; }

    // ---- logging in

    /// <summary>The login at the start of the game.</summary>
    Task<ApiResponse<UnifiedLoginResponse>> AttemptAutomaticLoginWithRetryAsync(CancellationToken cancellation) =>
        SendLoginRequestWithRetryAsync(AutomaticLogin(null), AutomaticLoginMaxAttempts, "Automatic login", cancellation);

    /// <summary>The same login at any later time, to get back online.</summary>
    public Task<ApiResponse<UnifiedLoginResponse>> AttemptAutomaticLoginAsync(string? username = null, CancellationToken patience = default) =>
        LogInAsync(AutomaticLogin(username), "automatic login", "manual automatic login", patience);

    /// <summary>Registers a new account when the email address is unknown.</summary>
    public Task<ApiResponse<UnifiedLoginResponse>> LoginOrRegisterWithPasswordAsync(string email, string password, string? username = null) =>
        LogInAsync(secret => new { DeviceId = secret, email, password, Username = GetLoginUsername(username) }, "credential login", "credential login");

    public async Task<ApiResponse<UnifiedLoginResponse>> UpgradeGuestToPasswordAsync(string email, string password)
    {
        var response = await SendRequestAsync<UnifiedLoginResponse>(HttpMethod.Post, "/users/me/upgrade/password", new { email, password });
        if (response is { IsSuccess: true, Data: { } answer }) await FinalizeSuccessfulLoginAsync(answer, invokeLifecycleEvents: true, "guest upgrade");
        return response;
    }

    async Task<ApiResponse<UnifiedLoginResponse>> LogInAsync(
        Func<string, object> payload, string context, string reason, CancellationToken patience = default)
    {
        using var end = CancellationTokenSource.CreateLinkedTokenSource(patience, Lifetime);
        var response = await SendLoginRequestWithRetryAsync(payload, InteractiveLoginMaxAttempts, context, end.Token);
        if (response is { IsSuccess: true, Data: { } answer }) await FinalizeSuccessfulLoginAsync(answer, invokeLifecycleEvents: true, reason);
        return response;
    }

    Func<string, object> AutomaticLogin(string? username) => secret => new { DeviceId = secret, Username = GetLoginUsername(username) };

    internal string GetLoginUsername(string? explicitOverride) =>
        NullIfBlank(explicitOverride)?.Trim() ?? NullIfBlank(UserDetails.Instance?.Account?.Username)?.Trim()
        ?? RandomNameGenerator.GenerateFromSeed(NullIfBlank(DeviceId) ?? BuildDeviceId());

    /// <summary>Only retries where waiting can help: without a response, or after a server error.</summary>
    async Task<ApiResponse<UnifiedLoginResponse>> SendLoginRequestWithRetryAsync(
        Func<string, object> payload, int maxAttempts, string context, CancellationToken cancellation)
    {
        for (int attempt = 1, pause = FirstPause; ; attempt++, pause = Math.Min(2 * pause, LongestRetryPause))
        {
            GameLog.Info($"[APIManager] POST /login | timeout={AuthRequestTimeoutSeconds}s");
            var response = await SendWithSecretAsync<UnifiedLoginResponse>("/login", payload, AuthRequestTimeoutSeconds);
            LoginRefusal = response is { IsSuccess: false, StatusCode: > 0 } ? response.Reason : null;
            if (!IsRetryableAuthFailure(response) || attempt == maxAttempts || !IsRunning || cancellation.IsCancellationRequested) return response;
            int wait = ApplySmallRetryJitterMs(pause);
            GameLog.Warn($"[APIManager] {context} attempt {attempt}/{maxAttempts} failed (HTTP {response.StatusCode}, Error: {response.Error}). "
                + $"Retrying in {wait}ms...");
            try
            {
                await WaitAsync(wait, cancellation);
            }
            catch (OperationCanceledException)
            {
                return response;
            }
        }
    }

    /// <summary>Sends a request with the device's secret. Each server gets a different one, so its identity must be known first.</summary>
    async Task<ApiResponse<T>> SendWithSecretAsync<T>(string endpoint, Func<string, object> payload, int timeoutSeconds)
    {
        if (ServerUri is { Scheme: "https" } && !ServerIdentity.IsKnown)
        {
            var greeting = await SendRequestAsync<ServerIdentity.Introduction>(
                HttpMethod.Get, "/identity", requiresAuth: false, timeoutSeconds: timeoutSeconds);
            if (!IsRetryableAuthFailure(greeting)) ServerIdentity.Learn(greeting.Data, ServerUri.Host);
            if (!ServerIdentity.IsKnown) return new() { StatusCode = greeting.StatusCode, Error = greeting.Error };
        }
        return await SendRequestAsync<T>(HttpMethod.Post, endpoint, payload(ServerIdentity.SecretFor(DeviceId)), requiresAuth: false, timeoutSeconds);
    }

    // ---- after a login

    /// <summary>
    /// Starts a session after a login: the token is valid at once, then the notification channel opens while the profile is prepared. A channel that fails does
    /// not undo the login.
    /// </summary>
    async Task FinalizeSuccessfulLoginAsync(UnifiedLoginResponse answer, bool invokeLifecycleEvents, string connectRealtimeReason)
    {
        HttpLogInfo($"login_finalize_start | reason={connectRealtimeReason} invoke_events={invokeLifecycleEvents}");
        ApplySessionToken(answer.Token);
        _startupNotificationHandoff = null;
        UpdateAndSaveUserDetails(answer);
        QueueStartupServerProfileCandidate(answer.Username, answer.SelectedProfilePictureId);
        CurrentUserProfile = null;
        authState = AuthLifecycleState.AuthReady;
        startupTimes.Mark("auth_ready");
        GameLog.Info($"[APIManager] Logged in as {answer.Username} ({answer.UserId})");
        if (invokeLifecycleEvents) OnAuthReady?.Invoke();

        var connecting = EnsureWebSocketConnectedAsync(connectRealtimeReason, forceReconnect: true);
        var profile = InitializeProfileStateAsync(answer.Startup);
        var result = await connecting;
        if (result == RealtimeConnectAttemptResult.Connected)
        {
            await profile;
            startupTimes.End("ready", connectRealtimeReason);
            return;
        }
        try
        {
            await profile;
        }
        catch (Exception fault)
        {
            GameLog.Warn($"[APIManager] Profile init discarded after WS failure: {fault.Message}");
        }
        HttpLogWarning($"login_finalize_done | status=realtime_failed realtime_result={result} profile_ready={IsProfileReady}");
        startupTimes.End(result == RealtimeConnectAttemptResult.ReconnectSuppressed ? "realtime_suppressed" : "realtime_failed");
        if (result == RealtimeConnectAttemptResult.ConnectFailed)
            RaiseCoordinationSignal(NetworkCoordinationBus.SignalType.RealtimeRecoveryRequired, "WebSocket connection failed after login.");
    }

    void UpdateAndSaveUserDetails(UnifiedLoginResponse answer)
    {
        var details = UserDetails.Instance!;
        bool isOldFriend = details.Account.UserId == answer.UserId;
        if (HadSavedUserDetailsFileAtBoot && answer.IsNewUser) details.Account.HasUnsentProfile = true;
        bool hasPlayedThere = isOldFriend || details.Books.ContainsKey(answer.UserId ?? ""); // perhaps under another name, or from another device
        if (hasPlayedThere && details is { IntroFlowStep: > 0, Account.HasUnsentProfile: false } && !string.IsNullOrWhiteSpace(answer.Username))
            (details.Account.Username, details.SelectedProfilePictureId) = (answer.Username, answer.SelectedProfilePictureId);
        if (!isOldFriend) CarJsonHandler.ChangeServer(details, details.Account.UserId, answer.UserId);
        details.Account.UserId = answer.UserId;
        details.Account.IsGuest = answer.LoginType == "guest";
        if (!details.Account.IsGuest && answer.UserId is { } user)
            Ledger.Open(user, told: !isOldFriend ? null : answer.Startup is { } startup ? WithoutUnbookedMoney(startup) : CurrencyManager.Wallet);
        UserDetailsJsonHandler.SaveUserDetails(details);
    }
}
