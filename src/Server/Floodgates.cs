using System.Net;
using System.Threading.RateLimiting;
using Kestrava.Server.Accounts;
using Microsoft.AspNetCore.Connections;
using Microsoft.AspNetCore.RateLimiting;

namespace Kestrava.Server;

/// <summary>
/// How much anybody may ask from one address; how often a player may is counted where he is recognised, by <see cref="Sessions"/>. Waiting helps, so
/// games try again.
/// </summary>
static class Floodgates
{
    /// <summary>
    /// Answers of megabytes, which stay in memory for as long as the other side takes to read them, and lists of thousands, for which everybody else
    /// who wants to write waits.
    /// </summary>
    public const string Large = "large";
    public const string Login = "login";
    const int PlayersBehindOneAddress = 20;
    const int LargeAtOnce = 8, LargeWaiting = 500; // of one address
    const int LinesOfOneAddress = 1000; // open at once; a game has up to ten

    public static void Set(RateLimiterOptions limits, Settings settings)
    {
        limits.RejectionStatusCode = StatusCodes.Status503ServiceUnavailable;
        limits.GlobalLimiter = PartitionedRateLimiter.Create<HttpContext, string>(http =>
            Window(Address(http), settings.RequestsPerSecond * PlayersBehindOneAddress, TimeSpan.FromSeconds(1)));
        limits.AddPolicy(Login, http => Window(Address(http), settings.LoginsPerMinute, TimeSpan.FromMinutes(1)));
        limits.AddPolicy(Large, http => RateLimitPartition.GetConcurrencyLimiter(Address(http),
            _ => new() { PermitLimit = LargeAtOnce, QueueLimit = LargeWaiting }));
    }

    /// <summary>Whoever only holds lines open would leave none for the others: a program may have no more than some thousands.</summary>
    public static void LimitLines(IConnectionBuilder door, IPAddress? balancer)
    {
        var open = new Dictionary<IPAddress, int>();
        door.Use(next => async line =>
        {
            if (line.RemoteEndPoint is not IPEndPoint { Address: var place }) return; // hung up already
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
