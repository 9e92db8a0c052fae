using System.Collections.Concurrent;
using System.Text.Json;
using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Social;
using Npgsql;

namespace Kestrava.Server.Notifications;

/// <summary>A message for one player, whichever server they are connected to.</summary>
sealed record Message(string User, string Type, object? Data);

/// <summary>
/// The open channels of this server, one per player. Servers that share a database pass messages on through it, so players receive them everywhere.
/// </summary>
sealed class Channels(Database database, Sessions sessions, ILogger<Channels> log) : BackgroundService
{
    const string Town = "kestrava_news"; // the PostgreSQL channel on which servers notify each other
    const int InvalidToken = 4001;
    static readonly TimeSpan pause = TimeSpan.FromSeconds(1); // before listening again

    readonly ConcurrentDictionary<string, Channel> open = [];

    /// <summary>Whether this is the player's current channel.</summary>
    public bool IsOpen(string user, string channel) => open.GetValueOrDefault(user)?.Id == channel;

    /// <summary>All players who should be in the table of online players.</summary>
    public IEnumerable<(string User, Channel Channel)> Here => open.Where(static one => one.Value.HasCome).Select(static one => (one.Key, one.Value));

    /// <summary>
    /// A player came online, went offline or changed rooms, and has friends on this server. Handlers read the current state themselves, because these events
    /// may arrive out of order.
    /// </summary>
    public event Action<string, IReadOnlyCollection<string>>? Moved;

    public void Tell(Message message) => Send(new(message.User, Text: Write(message.Type, message.Data)));
    public void TellOfMove(string user, string[] friends) => Send(new(user, Friends: friends));

    public void TellHere(IEnumerable<string> users, string type, object? data)
    {
        string text = Write(type, data);
        foreach (string user in users)
            if (open.TryGetValue(user, out var channel)) _ = channel.Send(text);
    }

    public void TellEverybodyHere(string type, object data) => TellHere(open.Keys, type, data);

    /// <summary>Serves a player until their channel closes. An older channel of the same account, here or on another server, is closed.</summary>
    public async Task Serve(HttpContext http, Presence presence)
    {
        if (!http.WebSockets.IsWebSocketRequest) throw new Refused(400, "This is a websocket.");
        string token = http.Request.Query["token"].ToString();
        string? known = await sessions.Recognise(token); // before the socket is accepted, so that a refusal can still be answered
        string login = await sessions.LoginOf(token) ?? "";
        using var socket = await http.WebSockets.AcceptWebSocketAsync(Channel.Terms);
        var channel = new Channel(socket, login);
        if (known is not { } user)
        {
            await channel.Close(InvalidToken);
            return;
        }
        if (await presence.IsElsewhere(token))
        {
            await channel.Replace();
            return;
        }
        open.AddOrUpdate(user, channel, (player, older) =>
        {
            _ = older.GiveWay(login);
            return channel;
        });
        try
        {
            await presence.Come(user, channel.Id, token);
            channel.HasCome = true;
            Send(new(user, NewChannel: channel.Id));
            await channel.Send("""{"type":"auth_ok","data":null}""");
            await presence.Introduce(user);
            await channel.Listen(http.RequestServices.GetRequiredService<IHostApplicationLifetime>().ApplicationStopping);
        }
        finally
        {
            if (open.TryRemove(new(user, channel))) await presence.Go(user, channel.Id);
        }
    }

    static string Write(string type, object? data) => JsonSerializer.Serialize(new { type, data }, Json.Options);

    /// <summary>What all servers hear about a player: a message for them, that they have a new channel, or which friends should know that they moved.</summary>
    sealed record News(string User, string? Text = null, string? NewChannel = null, string[]? Friends = null);

    void Send(News news)
    {
        if (database.IsEmbedded) Deliver(news);
        else _ = Announce(news);
    }

    void Deliver(News news)
    {
        var channel = open.GetValueOrDefault(news.User);
        if (news.Text is { } text) _ = channel?.Send(text);
        else if (news.Friends is { } friends)
        {
            string[] here = [.. friends.Where(open.ContainsKey)];
            if (here.Length > 0) Moved?.Invoke(news.User, here);
        }
        else if (channel is { HasCome: true } && !database.IsEmbedded) _ = GiveWay(news.User, channel);
    }

    // ---- several servers

    /// <summary>Two channels of a player may open at the same moment, and hear of each other in any order: the later one is in the table, and stays.</summary>
    async Task GiveWay(string user, Channel channel)
    {
        try
        {
            var last = (await database.Read(change => change.All($"SELECT channel, login FROM presence WHERE user_id = {user}",
                static row => (Channel: row.GetText(0), Login: row.GetText(1))))).FirstOrDefault();
            if (last.Channel is not null && last.Channel != channel.Id) await channel.GiveWay(last.Login);
        }
        catch (Exception trouble)
        {
            log.LogWarning("A player may hear on two devices: {Trouble}", trouble.Message);
        }
    }

    async Task Announce(News news)
    {
        try
        {
            string text = JsonSerializer.Serialize(news);
            await database.Read(change => change.Run($"SELECT pg_notify({Town}, {text})"));
        }
        catch (Exception trouble)
        {
            log.LogWarning("News did not reach a player: {Trouble}", trouble.Message); // the player finds it in the inbox
        }
    }

    protected override async Task ExecuteAsync(CancellationToken stopping)
    {
        while (!database.IsEmbedded && !stopping.IsCancellationRequested)
        {
            try
            {
                await using var connection = (NpgsqlConnection)await database.Open();
                connection.Notification += (_, heard) => Deliver(JsonSerializer.Deserialize<News>(heard.Payload)!);
                await new Change(connection, null).Run($"LISTEN {new Change.Sql(Town)}");
                while (true) await connection.WaitAsync(stopping);
            }
            catch (Exception trouble)
            {
                if (stopping.IsCancellationRequested) return;
                log.LogWarning("News of other machines are late: {Trouble}", trouble.Message);
                await Task.Delay(pause, CancellationToken.None);
            }
        }
    }
}
