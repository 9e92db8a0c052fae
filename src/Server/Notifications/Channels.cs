using System.Collections.Concurrent;
using System.Text.Json;
using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Social;
using Npgsql;

namespace Kestrava.Server.Notifications;

/// <summary>Something for one player, on whichever machine his channel hangs.</summary>
sealed record Message(string User, string Type, object? Data);

/// <summary>
/// The open channels of this machine, one for each player. Machines that share a database pass messages on through it, so a player hears news from
/// everywhere.
/// </summary>
sealed class Channels(Database database, Sessions sessions, ILogger<Channels> log) : BackgroundService
{
    const string Town = "kestrava_news"; // where machines listen to each other
    const int InvalidToken = 4001;
    static readonly TimeSpan pause = TimeSpan.FromSeconds(1); // before listening again

    readonly ConcurrentDictionary<string, Channel> open = [];

    /// <summary>Whether this is the channel on which a player hears now.</summary>
    public bool IsOpen(string user, string channel) => open.GetValueOrDefault(user)?.Id == channel;

    /// <summary>All who should stand in the table of who is online.</summary>
    public IEnumerable<(string User, Channel Channel)> Here => open.Where(static one => one.Value.HasCome).Select(static one => (one.Key, one.Value));

    /// <summary>
    /// Somebody came, went or entered a room, and this machine has some of his friends. It looks itself how things stand: news may overtake each other.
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

    /// <summary>Stays with a player until his channel ends. An older one of the same account, here or elsewhere, gives way.</summary>
    public async Task Serve(HttpContext http, Presence presence)
    {
        if (!http.WebSockets.IsWebSocketRequest) throw new Refused(400, "This is a websocket.");
        string token = http.Request.Query["token"].ToString();
        string? known = await sessions.Recognise(token); // before the socket is his: a refusal still has an answer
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

    /// <summary>What every machine hears of a player: a text for him, that he has a new channel, or who should know that he has moved.</summary>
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

    // ---- many machines

    /// <summary>Two may come at the same moment and hear of each other in any order: who came last stands in the table, and stays.</summary>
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
            log.LogWarning("News did not reach a player: {Trouble}", trouble.Message); // he finds it in his inbox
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
