/*
 * Sends requests to the server and turns each outcome into one result. The short SendRequestAsync
 * wraps the payload in a body builder and hands over to the long one, which checks the address and
 * the session, sends through the shared client and, on a 401, may call itself a second and last
 * time. Each pass has its own Attempt, which measures and logs it. ServerAddress must be set
 * first; it is read anew for each pass, so a switch to another machine takes effect with the next
 * one.
 */
using System.Net;
using System.Net.Http.Headers;
using System.Text;
using System.Text.Json;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Backend;

/// <summary>
/// All requests to the server go through here. Network errors do not throw: every outcome is an <see cref="ApiResponse{T}"/>. An expired token is renewed once
/// and the request repeated.
/// </summary>
public sealed partial class APIManager
{
    internal const string HttpNetworkArea = "HTTP";
    const string ScriptName = "APIManager";
    const int DefaultRequestTimeoutSeconds = 10;
    const int UsualPort = 7400;
    /// <summary>
    /// 32 MiB, or 33,554,432 bytes. A longer answer makes SendAsync throw, which ends as a failed
    /// response in the general catch.
    /// </summary>
    const int MostAnswerBytes = 32 << 20;
    const string TimedOut = "Request timed out.";

    internal static readonly JsonSerializerOptions json =
        new() { PropertyNamingPolicy = JsonNamingPolicy.SnakeCaseLower, PropertyNameCaseInsensitive = true };

    /// <summary>
    /// Shared, so connections are reused. What differs between requests, such as the token, belongs
    /// on the request and not on the client's default headers.
    /// </summary>
    static readonly HttpClient s_httpClient = CreateSharedHttpClient();

    /// <summary>Where the server is, without a slash at the end: "host", "host:port" or a whole address. Without one the player is offline.</summary>
    public static string? ServerAddress { get; set; }

    /// <summary>False when the text cannot be the address of a server.</summary>
    public static bool TryUseServer(string address)
    {
        ServerAddress = address.Trim().TrimEnd('/'); // as copied from a message or a browser
        return Uri.TryCreate(BaseAddress, UriKind.Absolute, out _);
    }

    internal static Uri? ServerUri => ServerAddress is null ? null : new(BaseAddress);
    static string BaseAddress => ServerAddress!.Contains("://") ? ServerAddress
        : ServerAddress.Contains(':') ? $"https://{ServerAddress}" : $"https://{ServerAddress}:{UsualPort}";

    /// <summary>An idempotency key: a request with the same key takes effect once, however often it is sent.</summary>
    static string NewKey() => Guid.NewGuid().ToString("N");

    static HttpClient CreateSharedHttpClient()
    {
        // The callback has the last word on the server's certificate: the platform's own findings
        // only reach it as faults, and the connection fails if Accept returns false.
        var handler = new HttpClientHandler
        {
            ServerCertificateCustomValidationCallback = static (request, certificate, chain, faults) =>
                ServerIdentity.Accept(request.RequestUri!, certificate, chain, faults),
        };
        // The client's own timeout could not differ between requests, as it is fixed once the
        // first one has been sent. The limit comes from the token in SendRequestAsync instead.
        var client = new HttpClient(handler) { Timeout = Timeout.InfiniteTimeSpan, MaxResponseContentBufferSize = MostAnswerBytes }; // set per request
        client.DefaultRequestHeaders.Accept.Add(new("application/json"));
        return client;
    }

    /// <summary>
    /// A null payload means no body. The payload is serialized at each attempt, so it must not
    /// change while the request is running, or a repeat would send something else.
    /// </summary>
    Task<ApiResponse<T>> SendRequestAsync<T>(
        HttpMethod method, string endpoint, object? payload = null, bool requiresAuth = true, int timeoutSeconds = 0, string? key = null) =>
        SendRequestAsync<T>(method, endpoint, payload is null ? null : () => NewJsonContent(payload), requiresAuth, isRetry: false, timeoutSeconds, key);

    static StringContent NewJsonContent(object payload) =>
        new(JsonSerializer.Serialize(payload, payload.GetType(), json), Encoding.UTF8, "application/json");

    /// <param name="newContent">builds the body anew for each attempt, since a sent one is used up</param>
    /// <param name="key">idempotency key, by which the server recognises a request that it has already carried out</param>
    async Task<ApiResponse<T>> SendRequestAsync<T>(
        HttpMethod method, string endpoint, Func<HttpContent>? newContent, bool requiresAuth, bool isRetry, int timeoutSeconds, string? key = null)
    {
        if (ServerAddress is null) return new() { Error = "There is no server." };
        if (requiresAuth && !await EnsureAuthenticatedSessionAsync(isRetry))
        {
            LogMissingAuthSession(isRetry);
            return AnswerLocally<T>(HttpStatusCode.Unauthorized, NoSession);
        }
        // The repeat after a 401 gets this time anew: with the default, a call can take 10 seconds
        // twice, plus the renewal of the token.
        if (timeoutSeconds < 1) timeoutSeconds = DefaultRequestTimeoutSeconds;
        var attempt = new Attempt($"{method} {endpoint}", isRetry, timeoutSeconds);
        using var request = new HttpRequestMessage(method, BaseAddress + endpoint) { Content = newContent?.Invoke() };
        request.Headers.ExpectContinue = false;
        if (requiresAuth) request.Headers.Authorization = new AuthenticationHeaderValue("Bearer", _authToken);
        if (key is not null) request.Headers.Add("Idempotency-Key", key);
        attempt.LogStart(requiresAuth);

        // Covers the sending and the reading of the body, but not the session check above.
        using var patience = new CancellationTokenSource(TimeSpan.FromSeconds(timeoutSeconds), Clock.Source);
        try
        {
            // Task.Run keeps the part of SendAsync that runs before its first wait off the calling
            // thread.
            using var answer = await Task.Run(() => s_httpClient.SendAsync(request, patience.Token), patience.Token);
            byte[] body = await answer.Content.ReadAsByteArrayAsync(patience.Token);
            attempt.RequestId = FindHeader(answer, "X-Request-ID");
            // Without the X-Server-Life header, an answer counts as foreign if it names a content
            // type other than JSON, such as a proxy's HTML page with status 502. One that names no
            // content type passes. This comes before the test for 401, so that a foreign 401 does
            // not renew the token.
            if (FindHeader(answer, "X-Server-Life") is null && answer.Content.Headers.ContentType is { MediaType: not "application/json" })
            {
                attempt.LogStranger(answer.StatusCode);
                return new() { Error = "The server cannot be reached." };
            }
            // isRetry prevents an endless loop: a second 401 becomes an ordinary error response.
            // So does the first if the token cannot be renewed.
            if (answer.StatusCode == HttpStatusCode.Unauthorized && requiresAuth && !isRetry)
            {
                attempt.LogExpired();
                if (await RefreshTokenAsync(tokenOnly: true))
                    return await SendRequestAsync<T>(method, endpoint, newContent, requiresAuth, isRetry: true, timeoutSeconds, key);
            }
            var response = answer.IsSuccessStatusCode
                ? BuildJsonSuccessResponse<T>(answer.StatusCode, body)
                : BuildErrorResponse<T>(answer.StatusCode, Encoding.UTF8.GetString(body), answer.ReasonPhrase);
            attempt.LogEnd(response, answer.IsSuccessStatusCode);
            return response;
        }
        catch (OperationCanceledException) when (patience.IsCancellationRequested)
        {
            // Only the time limit above ends here. A cancellation from elsewhere goes to the
            // general catch below.
            attempt.LogTimeout();
            return new() { Error = TimedOut };
        }
        catch (Exception fault)
        {
            attempt.LogFault(fault);
            return new() { Error = $"Request failed: {fault.Message}" };
        }
    }

    static string? FindHeader(HttpResponseMessage answer, string name) =>
        answer.Headers.TryGetValues(name, out var values) ? values.FirstOrDefault(value => !string.IsNullOrWhiteSpace(value)) : null;

    /// <summary>
    /// Logs one attempt at a request. Repeated successes are logged once: the menu refreshes the lobby every two seconds, which would fill the log.
    /// </summary>
    sealed class Attempt(string label, bool isRetry, int timeoutSeconds)
    {
        /// <summary>
        /// Shared by all attempts. If the lobby request succeeds twice in a row, the second finds
        /// its own label here and logs nothing. Another request in between clears it, and the next
        /// lobby request is logged again.
        /// </summary>
        static string? lastSuccess;

        /// <summary>
        /// Must be settled at construction, since LogStart clears lastSuccess.
        /// </summary>
        readonly bool isAgain = label == lastSuccess;
        readonly double start = Clock.SinceStart;
        readonly int number = isRetry ? 2 : 1;
        readonly string reason = isRetry ? "refresh_triggered" : "initial";

        public string? RequestId { get; set; }

        int Elapsed => (int)((Clock.SinceStart - start) * 1000);
        string IdField => RequestId is null ? "" : $" request_id={NetworkDiagnostics.SanitizeValue(RequestId)}";
        string IdForPlayer => RequestId is null ? "" : $" | requestId={RequestId}";

        public void LogStart(bool requiresAuth)
        {
            // Cleared even for a silent repeat. If that one fails, the field stays null and the
            // next attempt is logged in full.
            lastSuccess = null;
            if (isAgain) return;
            NetworkDiagnostics.LogInfo(HttpNetworkArea, ScriptName,
                $"{label:raw} | event=start timeout_ms={timeoutSeconds * 1000} attempt={number} requires_auth={requiresAuth} reason={reason}");
        }

        public void LogExpired()
        {
            NetworkDiagnostics.LogWarning(HttpNetworkArea, ScriptName,
                $"{label:raw} | status=401 elapsed={Elapsed}ms attempt={number} reason=token_expired{IdField:raw}");
            GameLog.Info("[APIManager] Token expired. Attempting to refresh...");
        }

        public void LogEnd<T>(ApiResponse<T> response, bool hadSuccessStatus)
        {
            if (response.IsSuccess)
            {
                // Set again for a silent repeat too, as LogStart has cleared it; otherwise every
                // second success in a row would be logged.
                lastSuccess = label;
                if (isAgain) return;
                NetworkDiagnostics.LogInfo(HttpNetworkArea, ScriptName,
                    $"{label:raw} | status={response.StatusCode} elapsed={Elapsed}ms attempt={number} reason={reason}");
                return;
            }
            string failure = $"{label} | HTTP {response.StatusCode} | Error: {response.Error}";
            // The status was a success, but no usable result could be built from the body. That is
            // logged as an error, while a failure status is only a warning.
            if (hadSuccessStatus)
            {
                NetworkDiagnostics.LogError(HttpNetworkArea, ScriptName,
                    $"{label:raw} | status=parse_error elapsed={Elapsed}ms attempt={number} http_status={response.StatusCode} "
                    + $"reason={response.Error}{IdField:raw}");
                GameLog.Error($"[APIManager] API parse failure: {failure} | bodyChars={response.ResponseText?.Length ?? 0}{IdForPlayer}");
                return;
            }
            NetworkDiagnostics.LogWarning(HttpNetworkArea, ScriptName,
                $"{label:raw} | status={response.StatusCode} elapsed={Elapsed}ms attempt={number} reason={reason} error={response.Error}{IdField:raw}");
            GameLog.Warn($"[APIManager] API request failed: {failure}{IdForPlayer}");
        }

        /// <summary>
        /// The response came from something in front of the server, e.g. a proxy. Whatever its status says, the server has not received the request.
        /// </summary>
        public void LogStranger(HttpStatusCode status) => HttpLogWarning(
            $"{label:raw} | status=no_server elapsed={Elapsed}ms attempt={number} reason={reason} http_status={(int)status}");

        /// <summary>
        /// A timeout is logged even for a repeat of the last success, as isAgain is not asked here.
        /// </summary>
        public void LogTimeout()
        {
            NetworkDiagnostics.LogWarning(HttpNetworkArea, ScriptName,
                $"{label:raw} | status=timeout elapsed={Elapsed}ms attempt={number} reason={reason} error={TimedOut}");
            GameLog.Warn($"[APIManager] API transport failure: {label} | Error=\"{TimedOut}\" | timeout={timeoutSeconds}s");
        }

        public void LogFault(Exception fault)
        {
            NetworkDiagnostics.LogError(HttpNetworkArea, ScriptName,
                $"{label:raw} | status=exception elapsed={Elapsed}ms attempt={number} reason={reason} exception={fault.GetType().Name} error={fault.Message}");
            GameLog.Warn($"[APIManager] API request exception: {label} | {fault.GetType().Name}: {fault.Message} | timeout={timeoutSeconds}s");
        }
    }
}
