using System.Net;
using System.Threading.RateLimiting;
using Kestrava.Server.Accounts;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.RateLimiting;

namespace Kestrava.Server;

/// <summary>Rate limits per IP address; those per player are in <see cref="Sessions"/>. Rejected requests get status 503, so games retry them.</summary>
static class Floodgates
{
    /// <summary>
    /// For responses of megabytes, which stay in memory until the client has read them, and for requests that write thousands of rows while all other writers
    /// wait.
    /// </summary>
    public const string Large = "large";
    public const string Login = "login";
    const int PlayersBehindOneAddress = 20;
    const int LargeAtOnce = 8, LargeWaiting = 500; // per address
    const int LinesOfOneAddress = 1000; // open connections; a game has up to ten

    public static void Set(RateLimiterOptions limits, Settings settings)
    {
        limits.RejectionStatusCode = StatusCodes.Status503ServiceUnavailable;
        limits.GlobalLimiter = PartitionedRateLimiter.Create<HttpContext, string>(http =>
            Window(Address(http), settings.RequestsPerSecond * PlayersBehindOneAddress, TimeSpan.FromSeconds(1)));
        limits.AddPolicy(Login, http => Window(Address(http), settings.LoginsPerMinute, TimeSpan.FromMinutes(1)));
        limits.AddPolicy(Large, http => RateLimitPartition.GetConcurrencyLimiter(Address(http),
            _ => new() { PermitLimit = LargeAtOnce, QueueLimit = LargeWaiting }));
    }

    /// <summary>Limits the open connections per address. A process can have only a few thousand, and a single client could use them up.</summary>
    public static void LimitLines(IConnectionBuilder door, IPAddress? balancer)
    {
        var open = new Dictionary<IPAddress, int>();
        door.Use(next => async line =>
        {
            if (line.RemoteEndPoint is not IPEndPoint { Address: var place }) return; // disconnected already
            lock (open)
            {
                int count = open.GetValueOrDefault(place);
                if (count >= LinesOfOneAddress && !place.Equals(balancer)) return;
                open[place] = count + 1;
            }
            try
            {
                await next(line);
            }
            finally
            {
                lock (open)
                    if (--open[place] == 0) open.Remove(place);
            }
        });
    }

    public static string Address(HttpContext http) => http.Connection.RemoteIpAddress?.ToString() ?? "";

    static RateLimitPartition<string> Window(string who, int most, TimeSpan stretch) =>
        RateLimitPartition.GetFixedWindowLimiter(who, _ => new() { PermitLimit = most, Window = stretch });
}
