using System.Data.Common;
using System.Net;
using System.Net.Sockets;
using System.Runtime.InteropServices;
using System.Security.Cryptography.X509Certificates;
using Kestrava.Realtime;
using Kestrava.Realtime.Udp;
using Kestrava.Server.Accounts;
using Kestrava.Server.Cars;
using Kestrava.Server.Data;
using Kestrava.Server.Money;
using Kestrava.Server.Notifications;
using Kestrava.Server.Rooms;
using Kestrava.Server.Social;
using Microsoft.AspNetCore.Diagnostics;
using Microsoft.AspNetCore.HttpOverrides;

namespace Kestrava.Server;

/// <summary>The whole server in one object: what players own, and the rooms in which they meet.</summary>
sealed class GameServer : IAsyncDisposable
{
    const int MostBody = 256 << 10; // bytes of an ordinary request
    const int SlowestReader = 4096; // bytes per second; what a client has not read yet stays in memory
    const string Busy = "The server is busy. Please try again.";
    static readonly Throttle complaints = new(1, TimeSpan.FromMinutes(1)); // limits how often the log repeats the same error

    readonly WebApplication app;
    readonly Database database;
    readonly RoomHost host;
    PosixSignalRegistration? windowClosed; // never disposed: on Windows that would block until the process is killed, with the database open

    GameServer(WebApplication app, Database database, RoomHost host) => (this.app, this.database, this.host) = (app, database, host);

    public int Port => host.Port;

    public static async Task<GameServer> Start(string[] words)
    {
        var builder = WebApplication.CreateSlimBuilder(words);
        var settings = new Settings(words);
        var database = new Database(settings.Database);
        await Tables.Create(database);
        var ticket = await Ticket.LoadKey(database);
        using var form = File.OpenRead(settings.Words);
        var vocabulary = Vocabulary.Read(form);
        var host = new RoomHost(settings.Port, vocabulary, ticket.Read, ticket.SeatSignature);
        host.RoomBroke += static (room, fault) => Console.Error.WriteLine($"Room {room} ended: {fault}");

        await Moment.Follow(database);
        var certificate = await Certificate.Load(database);
        builder.WebHost.UseKestrelHttpsConfiguration();
        builder.Logging.SetMinimumLevel(LogLevel.Warning);
        builder.WebHost.ConfigureKestrel(web =>
        {
            web.Limits.MaxRequestBodySize = MostBody;
            web.Limits.MinResponseDataRate = new(SlowestReader, TimeSpan.FromSeconds(10));
            web.Listen(IPAddress.Any, host.Port, door =>
            {
                Floodgates.LimitLines(door, settings.Balancer);
                door.UseHttps(certificate);
            });
        });
        builder.Services.ConfigureHttpJsonOptions(json => json.SerializerOptions.PropertyNamingPolicy = Json.Options.PropertyNamingPolicy);
        builder.Services.Configure<HostOptions>(host => host.BackgroundServiceExceptionBehavior = BackgroundServiceExceptionBehavior.Ignore);
        builder.Services.AddRateLimiter(limits => Floodgates.Set(limits, settings));
        builder.Services.AddSingleton(settings).AddSingleton(database).AddSingleton(vocabulary)
            .AddSingleton<Sessions>().AddSingleton<AccountBook>()
            .AddSingleton<Purse>().AddSingleton<Backpacks>().AddSingleton<Deeds>().AddService<Pots>()
            .AddSingleton<Garages>().AddSingleton<Market>().AddSingleton<Notary>().AddSingleton<Vinyls>()
            .AddSingleton<Inbox>().AddService<Channels>().AddService<Presence>()
            .AddSingleton<FriendBook>().AddSingleton<ClanBook>()
            .AddSingleton(certificate).AddSingleton(ticket).AddSingleton(host)
            .AddSingleton<RoomDirectory>().AddSingleton<Knocks>().AddSingleton<NextDoor>().AddService<RoomBoard>();

        var app = builder.Build();
        app.Use((context, next) =>
        {
            context.Response.OnStarting(() => // here, because an error response clears all headers that were set before
            {
                context.Response.Headers["X-Server-Life"] = "1"; // tells the game that this is the server, and not the login page of a hotel's Wi-Fi
                return Task.CompletedTask;
            });
            return next(context);
        });
        if (settings.Balancer is { } balancer) app.UseForwardedHeaders(Believe(balancer));
        app.UseExceptionHandler(Answer);
        app.UseRateLimiter();
        app.UseWebSockets();
        Endpoints.Map(app);
        var introduction = new { Certificate = certificate.RawData, Proof = Certificate.Sign(certificate, settings.KnownAs) };
        app.MapGet("/identity", () => introduction);
        await app.StartAsync();
        _ = WarmUp(host.Port, certificate);
        return new(app, database, host);
    }

    /// <summary>Takes the players' addresses from the header that the load balancer sets, and trusts nobody else's.</summary>
    static ForwardedHeadersOptions Believe(IPAddress balancer)
    {
        var options = new ForwardedHeadersOptions { ForwardedHeaders = ForwardedHeaders.XForwardedFor };
        options.KnownIPNetworks.Clear(); // by default every process on this machine is trusted
        options.KnownProxies.Add(balancer);
        return options;
    }

    /// <summary>The first request is slow. This sends one before a player does, who may have come because another server has just failed.</summary>
    static async Task WarmUp(int port, X509Certificate2 own)
    {
        using var http = Certificate.NewClient(own);
        try
        {
            using var refusal = await http.PostAsJsonAsync($"https://127.0.0.1:{port}/lobby/seat", new { AuthCookie = "nobody" });
        }
        catch (Exception trouble) when (trouble is HttpRequestException or OperationCanceledException) { } // then the first player waits a little longer
    }

    /// <summary>
    /// Closing the console window shuts the server down like Ctrl+C. After a kill, the newest data would be missing from a copy of the database file.
    /// </summary>
    public Task WaitForEnd()
    {
        windowClosed = PosixSignalRegistration.Create(PosixSignal.SIGHUP, signal =>
        {
            signal.Cancel = true;
            app.Lifetime.StopApplication();
            if (OperatingSystem.IsWindows()) Thread.Sleep(Timeout.Infinite); // Windows ends the process as soon as this handler returns
        });
        return app.WaitForShutdownAsync();
    }

    public async ValueTask DisposeAsync()
    {
        await app.StopAsync();
        await app.DisposeAsync();
        host.Dispose();
        await database.DisposeAsync();
        GC.KeepAlive(windowClosed);
    }

    /// <summary>
    /// Players are shown the reason of a refusal. Errors of database or network answer 503, so the game may retry; a bug answers 500, as it would only happen
    /// again.
    /// </summary>
    static readonly ExceptionHandlerOptions Answer = new()
    {
        SuppressDiagnosticsCallback = trouble => trouble.Exception is Refused or BadHttpRequestException // otherwise anybody could fill the log
            || !complaints.Allows(trouble.Exception.Message), // or every request while the database restarts
        ExceptionHandler = http =>
        {
            var trouble = http.Features.Get<IExceptionHandlerFeature>()?.Error;
            var (status, message) = trouble switch
            {
                Refused refused => (refused.Status, refused.Message),
                BadHttpRequestException bad => (bad.StatusCode, Busy),
                DbException or IOException or SocketException or TimeoutException or OperationCanceledException or ObjectDisposedException => (503, Busy),
                _ => (500, "Server error. Please try again later."),
            };
            http.Response.StatusCode = status;
            return http.Response.WriteAsJsonAsync(new { error = message });
        },
    };
}

static class ServiceList
{
    /// <summary>Adds a singleton that is also a background service.</summary>
    public static IServiceCollection AddService<T>(this IServiceCollection services) where T : class, IHostedService =>
        services.AddSingleton<T>().AddHostedService(all => all.GetRequiredService<T>());
}
