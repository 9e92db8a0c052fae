using System.Security.Cryptography;
using System.Text;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Backend;

/// <summary>The token that is sent with every request. When it has expired, it is renewed once for all callers that need it.</summary>
public sealed partial class APIManager
{
    const int RefreshAuthRequestTimeoutSeconds = 10, RefreshAuthMaxAttempts = 4;
    const int RealtimeTokenMinimumValiditySeconds = 120; // a room or channel opened with less would soon be closed
    const int SignatureLetters = 16;
    const float RetryJitterFraction = 0.1f;
    const int RetryJitterMinMs = 50, RetryJitterMaxMs = 250;

    string? _authToken;
    DateTime _tokenExpiresAt;
    DateTime? _loggedInAt; // tells the server that a renewal is no new login, which would take the account from the device now in use
    Task<bool>? _refreshTokenTask;

    public sealed class TokenInfo
    {
        public string? AccessToken { get; set; }
        public DateTime ExpiresAt { get; set; } // UTC
        public DateTime? LoginAt { get; set; }
    }

    public sealed class RefreshTokenResponse
    {
        public TokenInfo? Token { get; set; }
    }

    public static bool IsLoggedIn => Instance?.HasAuthTokenLifetime(0) == true;

    /// <summary>Also true with an expired token, e.g. after the machine has slept. It is renewed when it is needed.</summary>
    internal bool HasSession => !string.IsNullOrEmpty(_authToken);

    /// <summary>Null when the token has expired.</summary>
    public string? GetAuthToken() => IsLoggedIn ? _authToken : null;

    /// <summary>
    /// Signs a text that another player hands to the server, to prove who wrote it. The key is the token's hash, which is what the server stores.
    /// </summary>
    internal string Sign(string text)
    {
        string known = Convert.ToHexString(SHA256.HashData(Encoding.UTF8.GetBytes(_authToken ?? "")));
        return Convert.ToHexString(HMACSHA256.HashData(Encoding.UTF8.GetBytes(known), Encoding.UTF8.GetBytes(text)))[..SignatureLetters];
    }

    /// <summary>A token that is valid long enough to open a room or the notification channel, or a shorter one if it cannot be renewed.</summary>
    public async Task<string?> GetAuthTokenForRealtimeAsync()
    {
        if (!HasAuthTokenLifetime(RealtimeTokenMinimumValiditySeconds))
        {
            RealtimeLogInfo($"realtime_token_refresh_needed | minimum_validity_ms={RealtimeTokenMinimumValiditySeconds * 1000}");
            bool isNew = await RefreshTokenAsync(tokenOnly: true);
            if (isNew && !IsLoggedIn) TryStartNetworkTimeSync(isDoubtful: true); // a new token cannot have expired: the server's clock was set back
        }
        return GetAuthToken();
    }

    internal bool HasAuthTokenLifetime(int minimumValiditySeconds) =>
        HasSession && NetworkUtcNow.AddSeconds(Math.Max(minimumValiditySeconds, 0)) < _tokenExpiresAt;

    void ApplySessionToken(TokenInfo? token) =>
        (_authToken, _tokenExpiresAt, _loggedInAt) = (token?.AccessToken, token?.ExpiresAt ?? default, token?.LoginAt);

    // ---- renewing

    /// <summary>
    /// Renews the token and, unless only that is wanted, opens the notification channel with it. True when all of that worked. Callers share the renewal but
    /// not the opening of the channel, which may need a token itself and would wait for itself.
    /// </summary>
    public async Task<bool> RefreshTokenAsync(bool tokenOnly)
    {
        if (!tokenOnly && !IsRealtimeReconnectAllowed)
        {
            GameLog.Info("[APIManager] Token refresh skipped: realtime reconnect is gated (recovery in progress).");
            return false;
        }
        var refresh = _refreshTokenTask ??= RefreshTokenInternalAsync();
        bool isRenewed;
        try
        {
            isRenewed = await refresh;
        }
        finally
        {
            if (_refreshTokenTask == refresh) _refreshTokenTask = null;
        }
        if (!isRenewed || tokenOnly) return isRenewed;
        var result = await EnsureWebSocketConnectedAsync("token refresh", forceReconnect: true);
        if (result == RealtimeConnectAttemptResult.ConnectFailed) ScheduleWebSocketReconnectIfNeeded("token refresh ensure failed");
        return result == RealtimeConnectAttemptResult.Connected;
    }

    async Task<bool> RefreshTokenInternalAsync()
    {
        HttpLogInfo("token_refresh_start");
        for (int attempt = 1, pause = FirstPause; IsRunning; attempt++, pause = Math.Min(2 * pause, LongestRetryPause))
        {
            var login = _loggedInAt;
            var response = await SendWithSecretAsync<RefreshTokenResponse>(
                "/auth/refresh", secret => new { DeviceId = secret, LoginAt = login }, RefreshAuthRequestTimeoutSeconds);
            if (login != _loggedInAt) return IsLoggedIn; // there was a new login meanwhile, which replaces this renewal
            if (response is { IsSuccess: true, Data.Token: { } token })
            {
                ApplySessionToken(token);
                HttpLogInfo($"token_refresh_done | status=ok attempt={attempt}");
                return true;
            }
            if (ShouldClearSessionAfterRefreshFailure(response))
            {
                GameLog.Warn($"[APIManager] Token refresh rejected. Clearing session. {DescribeApiFailure(response)}");
                await ClearSessionAsync();
                return false;
            }
            if (!IsRetryableAuthFailure(response) || attempt == RefreshAuthMaxAttempts)
            {
                GameLog.Warn($"[APIManager] Token refresh failed temporarily. Keeping current session. {DescribeApiFailure(response)}");
                return false;
            }
            await WaitAsync(ApplySmallRetryJitterMs(pause));
        }
        return false;
    }

    /// <summary>No response, or a server error.</summary>
    internal static bool IsRetryableAuthFailure(IApiResponse? response) => response is null or { StatusCode: 0 or (>= 500 and <= 599) };
    internal static bool ShouldClearSessionAfterRefreshFailure(IApiResponse? response) => response is { StatusCode: 400 or 401 or 403 };

    async Task<bool> EnsureAuthenticatedSessionAsync(bool isRetry) => IsLoggedIn || !isRetry && await RefreshTokenAsync(tokenOnly: true);

    static void LogMissingAuthSession(bool isRetry) =>
        HttpLogWarning($"auth_session | status=missing_session attempt={(isRetry ? 2 : 1)} "
            + $"reason={(isRetry ? "refresh_triggered" : "initial")} requires_auth=true");

    /// <summary>Logs out. Local saves stay.</summary>
    async Task ClearSessionAsync()
    {
        ApplySessionToken(null);
        CurrentUserProfile = null;
        _startupNotificationHandoff = null;
        SetOnlinePlayerCount(0);
        authState = AuthLifecycleState.Unauthenticated;
        await DisconnectWebSocket();
    }

    /// <summary>Spreads the retries of many players who lost the server in the same moment.</summary>
    internal static int ApplySmallRetryJitterMs(int pause)
    {
        if (pause < 1) return 0;
        int spread = Math.Clamp((int)MathF.Round(pause * RetryJitterFraction), RetryJitterMinMs, RetryJitterMaxMs);
        return Math.Max(0, pause + Random.Shared.Next(-spread, spread + 1));
    }
}
