using System.Threading.RateLimiting;
using Microsoft.AspNetCore.RateLimiting;

namespace Kestrava.Server;

/// <summary>How often anybody may ask: each player, each address, and logins from one address.</summary>
static class Floodgates
{
    public const string Login = "login", Player = "player";
    const int PlayersBehindOneAddress = 20;

    public static void Set(RateLimiterOptions limits, Settings settings)
    {
        limits.RejectionStatusCode = StatusCodes.Status429TooManyRequests;
        limits.GlobalLimiter = PartitionedRateLimiter.Create<HttpContext, string>(http =>
            Window(Address(http), settings.RequestsPerSecond * PlayersBehindOneAddress, TimeSpan.FromSeconds(1)));
        limits.AddPolicy(Login, http => Window(Address(http), settings.LoginsPerMinute, TimeSpan.FromMinutes(1)));
        limits.AddPolicy(Player, http => Window(http.Request.Headers.Authorization.ToString(), settings.RequestsPerSecond, TimeSpan.FromSeconds(1)));
    }

    static string Address(HttpContext http) => http.Connection.RemoteIpAddress?.ToString() ?? "";

    static RateLimitPartition<string> Window(string who, int most, TimeSpan stretch) =>
        RateLimitPartition.GetFixedWindowLimiter(who, _ => new() { PermitLimit = most, Window = stretch });
}
