using System.Net;
using System.Net.Http.Headers;
using System.Net.Http.Json;
using System.Net.NetworkInformation;
using System.Net.Sockets;
using System.Net.WebSockets;
using System.Text;
using System.Text.Json.Nodes;
using Kestrava.Engine.Content;

namespace Kestrava.Server.Tests;

/// <summary>A whole server on a database of its own, which can be stopped and started again.</summary>
public abstract class Town : IAsyncLifetime
{
    GameServer server = null!;

    private protected Book Book { get; } = new();
    protected virtual string[] Settings => [];
    protected static string VocabularyFile => Path.Combine(Storage.BakedFolder, "rooms", "words.json");
    protected string Address => $"127.0.0.1:{server.Port}";

    public async Task InitializeAsync() => server = await Start(FreePort());

    protected async Task Restart()
    {
        await Stop();
        await StartAgain();
    }

    protected Task Stop() => server.DisposeAsync().AsTask();
    protected async Task StartAgain() => server = await Start(server.Port);

    /// <summary>Another server on the same database.</summary>
    private protected Task<GameServer> StartNeighbour(params string[] settings) => Start(FreePort(), settings);

    static int lastPort = Random.Shared.Next(20_000, 30_000);

    /// <summary>Below those that the system gives to outgoing connections, and none twice, because games remember the identity of each server.</summary>
    static int FreePort()
    {
        var taken = IPGlobalProperties.GetIPGlobalProperties().GetActiveTcpListeners().Select(listener => listener.Port).ToHashSet();
        int port;
        do port = Interlocked.Increment(ref lastPort);
        while (taken.Contains(port));
        return port;
    }

    Task<GameServer> Start(int port, params string[] settings) => GameServer.Start(["--port", $"{port}", "--database", Book.Place,
        "--words", VocabularyFile, .. Settings, .. settings]);

    public async Task DisposeAsync()
    {
        await server.DisposeAsync();
        Book.Dispose();
    }

    /// <summary>Writes into the server's database, or reads from it.</summary>
    protected object? Write(string sql) => Book.Write(sql);

    /// <summary>Logs in a player; the same name is the same device.</summary>
    /// <param name="from">the player's address, such as 127.0.0.2: the server limits requests by address</param>
    protected async Task<Caller> Enter(string name, string? address = null, string from = Caller.Home)
    {
        var caller = new Caller(address ?? Address, from);
        var login = await caller.Post("/login", new { device_id = $"the secret device of {name}", username = name });
        caller.UseToken(login);
        caller.Id = login["user_id"]!.GetValue<string>();
        return caller;
    }
}

/// <summary>Calls the server as a game does, or as no game would.</summary>
public sealed class Caller(string address, string from = Caller.Home)
{
    public const string Home = "127.0.0.1";
    const int LongLetter = 100_000; // bytes; the server may refuse it unread, and close while it is still being sent

    readonly HttpClient http = new(NewHandler(from)) { BaseAddress = new($"https://{address}") };

    static SocketsHttpHandler NewHandler(string from) => new()
    {
        SslOptions = { RemoteCertificateValidationCallback = (_, _, _, _) => true },
        ConnectCallback = async (wish, cancellation) =>
        {
            var socket = new Socket(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
            if (from != Home) socket.Bind(new IPEndPoint(IPAddress.Parse(from), 0));
            await socket.ConnectAsync(wish.DnsEndPoint, cancellation);
            return new NetworkStream(socket, ownsSocket: true);
        },
    };

    public string Id { get; set; } = "";
    public string Token { get; private set; } = "";
    public string? LoginAt { get; private set; }

    /// <summary>From the answer to a login.</summary>
    public void UseToken(JsonNode login)
    {
        UseToken(login["token"]!["access_token"]!.GetValue<string>());
        LoginAt = login["token"]!["login_at"]?.GetValue<string>();
    }

    public void UseToken(string token)
    {
        Token = token;
        http.DefaultRequestHeaders.Authorization = new AuthenticationHeaderValue("Bearer", token);
    }

    public async Task<(int Status, JsonNode? Body)> Call(string method, string path, HttpContent? body = null, string? key = null)
    {
        using var request = new HttpRequestMessage(new(method), path) { Content = body };
        if (key is not null) request.Headers.Add("Idempotency-Key", key);
        if (body is not null) await body.LoadIntoBufferAsync(); // its length goes ahead
        request.Headers.ExpectContinue = body?.Headers.ContentLength > LongLetter;
        using var answer = await http.SendAsync(request);
        string text = await answer.Content.ReadAsStringAsync();
        return ((int)answer.StatusCode, text.StartsWith('{') || text.StartsWith('[') ? JsonNode.Parse(text) : null);
    }

    public Task<(int Status, JsonNode? Body)> Call(string method, string path, object body, string? key = null) =>
        Call(method, path, JsonContent.Create(body), key);

    /// <summary>Claims an address in the header that a load balancer sets.</summary>
    public void ComeFrom(string place) => http.DefaultRequestHeaders.Add("X-Forwarded-For", place);

    public Task<byte[]> Download(string path) => http.GetByteArrayAsync(path);

    public async Task<JsonNode> Get(string path) => Good(path, await Call("GET", path));
    public async Task<JsonNode> Post(string path, object? body = null) => Good(path, await Call("POST", path, body is null ? null : JsonContent.Create(body)));

    /// <summary>Earns money on the road. Only such money may be given to others.</summary>
    public Task<JsonNode> Earn(long cash) => Post("/users/me/currency/change", new { cash_delta = cash });

    public async Task<long> Cash() => (await Get("/users/me/currency"))["cash"]!.GetValue<long>();

    static JsonNode Good(string path, (int Status, JsonNode? Body) answer)
    {
        Assert.True(answer.Status == 200, $"{path} answered {answer.Status}: {answer.Body}");
        return answer.Body!;
    }

    public async Task<Listener> Listen()
    {
        var socket = new ClientWebSocket { Options = { RemoteCertificateValidationCallback = (_, _, _, _) => true } };
        await socket.ConnectAsync(new($"wss://{address}/ws/notifications?token={Uri.EscapeDataString(Token)}"), default);
        return new(socket);
    }
}

/// <summary>Receives the messages that the server sends by itself.</summary>
public sealed class Listener(ClientWebSocket socket) : IDisposable
{
    public int? CloseCode => (int?)socket.CloseStatus;

    /// <summary>The next message of a type, or null when the channel was closed.</summary>
    public async Task<JsonNode?> Hear(string type)
    {
        using var patience = new CancellationTokenSource(15_000);
        byte[] buffer = new byte[10_000];
        while (true)
        {
            var part = await socket.ReceiveAsync(buffer, patience.Token);
            if (part.MessageType == WebSocketMessageType.Close) return null;
            var message = JsonNode.Parse(Encoding.UTF8.GetString(buffer, 0, part.Count))!;
            if (message["type"]!.GetValue<string>() == type) return message;
        }
    }

    public void Dispose() => socket.Dispose();
}
