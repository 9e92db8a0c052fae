using System.Net.WebSockets;
using System.Text;

namespace Kestrava.Server.Notifications;

/// <summary>One player's websocket. The server sends messages, the game only heartbeats.</summary>
/// <param name="login">when the player's game logged in</param>
sealed class Channel(WebSocket socket, string login)
{
    const int Replaced = 4002;
    const int LongestHeartbeat = 256; // bytes
    static readonly TimeSpan sendPatience = TimeSpan.FromSeconds(5), breath = TimeSpan.FromSeconds(0.1); // pause after each received message, against floods

    /// <summary>A game that has been silent for this long counts as gone.</summary>
    public static TimeSpan Silence { get; set; } = TimeSpan.FromSeconds(75);

    /// <summary>The websocket itself pings the game, which sends no heartbeats while it receives enough messages.</summary>
    public static WebSocketAcceptContext Terms => new() { KeepAliveInterval = Silence / 2, KeepAliveTimeout = Silence / 2 };

    readonly SemaphoreSlim turn = new(1); // a websocket sends one message at a time
    readonly CancellationTokenSource farewell = new(); // delayed, so that the game still receives the reason

    public string Id { get; } = Secrets.NewLongId();
    public string Login => login;

    /// <summary>Whether the table of online players lists this channel.</summary>
    public bool HasCome { get; set; }

    /// <summary>Runs until the player disconnects or the server stops.</summary>
    public async Task Listen(CancellationToken stopping)
    {
        byte[] heartbeat = new byte[LongestHeartbeat];
        using var end = CancellationTokenSource.CreateLinkedTokenSource(stopping, farewell.Token);
        try
        {
            do
            {
                await socket.ReceiveAsync(heartbeat, end.Token); // also when this channel was already replaced
                await Task.Delay(breath, end.Token);
            }
            while (socket.State == WebSocketState.Open);
        }
        catch (Exception fault) when (fault is WebSocketException or OperationCanceledException) { }
    }

    public async Task Send(string message)
    {
        await turn.WaitAsync();
        try
        {
            if (socket.State != WebSocketState.Open) return; // already closed
            using var patience = new CancellationTokenSource(sendPatience);
            await socket.SendAsync(Encoding.UTF8.GetBytes(message), WebSocketMessageType.Text, endOfMessage: true, patience.Token);
        }
        catch (Exception end) when (end is WebSocketException or OperationCanceledException or ObjectDisposedException or InvalidOperationException)
        {
            socket.Abort(); // the player is gone; notifications stay in the inbox
        }
        finally
        {
            turn.Release();
        }
    }

    /// <summary>
    /// Closes this channel in favour of a newer one. With the same login, both belong to one game that gave up waiting and connected again. A busy server may
    /// handle its first attempt last, so the channel is closed normally, and the game just reconnects.
    /// </summary>
    public Task GiveWay(string? newLogin) => newLogin == login ? Close((int)WebSocketCloseStatus.NormalClosure) : Replace();

    /// <summary>Tells the game that its account logged in elsewhere.</summary>
    public async Task Replace()
    {
        await Send("""{"type":"session_replaced","data":null}""");
        await Close(Replaced);
    }

    public async Task Close(int code)
    {
        await turn.WaitAsync();
        try
        {
            using var patience = new CancellationTokenSource(sendPatience);
            await socket.CloseOutputAsync((WebSocketCloseStatus)code, null, patience.Token);
            farewell.CancelAfter(sendPatience);
        }
        catch (Exception end) when (end is WebSocketException or OperationCanceledException or ObjectDisposedException or InvalidOperationException) { }
        finally
        {
            turn.Release();
        }
    }
}
