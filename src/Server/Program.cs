using System.Net;
using System.Text.Json;
using System.Threading.RateLimiting;
using Kestrava.Realtime;
using Kestrava.Realtime.Udp;
using Kestrava.Server;
using Microsoft.AspNetCore.Diagnostics;

const int MostBody = 256 * 1024; // bytes of a request

if (args.Contains("--help"))
{
    Console.WriteLine(Settings.Help);
    return;
}

var builder = WebApplication.CreateSlimBuilder(args);
var settings = new Settings(builder.Configuration);
var database = new Database(settings.Data);
await database.CreateTables();
var ticket = await Ticket.LoadKey(database);
using var words = File.OpenRead(settings.Words);
using var host = new RoomHost(settings.Port, Vocabulary.Read(words), ticket.Read);

builder.Logging.SetMinimumLevel(LogLevel.Warning);
builder.WebHost.ConfigureKestrel(web =>
{
    web.Limits.MaxRequestBodySize = MostBody;
    web.Listen(IPAddress.Any, settings.Port);
});
builder.Services.ConfigureHttpJsonOptions(json => json.SerializerOptions.PropertyNamingPolicy = JsonNamingPolicy.SnakeCaseLower);
builder.Services.AddSingleton(settings).AddSingleton(database).AddSingleton(ticket).AddSingleton(host);
builder.Services.AddSingleton<Accounts>().AddSingleton<RoomDirectory>();
builder.Services.AddRateLimiter(limits =>
{
    limits.RejectionStatusCode = 429;
    limits.AddPolicy("login", http => Window(http.Connection.RemoteIpAddress?.ToString(), settings.LoginsPerMinute, seconds: 60));
    limits.AddPolicy("player", http => Window(http.Request.Headers.Authorization, settings.RequestsPerSecond, seconds: 1));
});

var app = builder.Build();
app.UseExceptionHandler(new ExceptionHandlerOptions
{
    SuppressDiagnosticsCallback = trouble => trouble.Exception is Refused or BadHttpRequestException, // or strangers could fill the log
    ExceptionHandler = http =>
    {
        var trouble = http.Features.Get<IExceptionHandlerFeature>()?.Error;
        http.Response.StatusCode = trouble switch { Refused refused => refused.Status, BadHttpRequestException bad => bad.StatusCode, _ => 503 };
        return http.Response.WriteAsJsonAsync(new { error = trouble is Refused ? trouble.Message : "The server is busy. Please try again." });
    },
});
app.UseRateLimiter();
Endpoints.Map(app);
app.Lifetime.ApplicationStarted.Register(() => Console.WriteLine($"Ready on port {settings.Port}"));
app.Run();

static RateLimitPartition<string> Window(string? who, int most, int seconds) =>
    RateLimitPartition.GetFixedWindowLimiter(who ?? "", _ => new() { PermitLimit = most, Window = TimeSpan.FromSeconds(seconds) });
