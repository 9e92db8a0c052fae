using System.Net.Http.Headers;
using System.Net.Http.Json;
using System.Text.Json;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Backend;

/// <summary>The session with the server: this device logs in by its id alone.</summary>
public sealed partial class APIManager
{
    static readonly TimeSpan patience = TimeSpan.FromSeconds(10), leastTokenLife = TimeSpan.FromMinutes(2);
    static readonly JsonSerializerOptions snakeCase =
        new(JsonSerializerDefaults.Web) { PropertyNamingPolicy = JsonNamingPolicy.SnakeCaseLower };

    HttpClient? http;
    TokenInfo? token;

    /// <summary>"host:port". Without one the player drives alone.</summary>
    public static string? ServerAddress { get; set; }

    public bool IsLoggedIn => token is { } live && live.ExpiresAt > NetworkUtcNow;

    async Task LogInAsync()
    {
        if (token is { } live && live.ExpiresAt - NetworkUtcNow > leastTokenLife) return;
        var details = UserDetails.Instance!;
        var answer = await Post<UnifiedLoginResponse>("/login", new { DeviceId, details.Account.Username });
        token = answer.Token;
        http!.DefaultRequestHeaders.Authorization = new AuthenticationHeaderValue("Bearer", token!.AccessToken);
        if (details.Account.UserId != answer.UserId)
        {
            details.Account.UserId = answer.UserId;
            UserDetailsJsonHandler.SaveUserDetails(details);
        }
        GameLog.Info($"[APIManager] Logged in as {answer.Username} ({answer.UserId})");
        AcceptProfile(new() { UserId = answer.UserId, Username = answer.Username });
    }

    async Task<T> Post<T>(string path, object? body = null)
    {
        http ??= new() { BaseAddress = new($"http://{ServerAddress}"), Timeout = patience };
        using var answer = await http.PostAsJsonAsync(path, body, snakeCase);
        if (!answer.IsSuccessStatusCode)
            throw new HttpRequestException(await answer.Content.ReadAsStringAsync(), inner: null, answer.StatusCode);
        return (await answer.Content.ReadFromJsonAsync<T>(snakeCase))!;
    }
}
