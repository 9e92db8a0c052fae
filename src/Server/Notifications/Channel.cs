using System.Net.WebSockets;
using System.Text;

namespace Kestrava.Server.Notifications;

/// <summary>One player's websocket: the server talks, the game only shows that it is alive.</summary>
/// <param name="login">when his game logged in</param>
sealed class Channel(WebSocket socket, string login)
{
    const int Replaced = 4002;
    const int LongestHeartbeat = 256; // bytes
    static readonly TimeSpan sendPatience = TimeSpan.FromSeconds(5), breath = TimeSpan.FromSeconds(0.1); // between two messages; whoever says more waits

    /// <summary>After which a game that answers nothing is gone.</summary>
    public static TimeSpan Silence { get; set; } = TimeSpan.FromSeconds(75);

    /// <summary>The line itself asks whether it still leads to a game: one that hears enough says nothing by itself.</summary>
    public static WebSocketAcceptContext Terms => new() { KeepAliveInterval = Silence / 2, KeepAliveTimeout = Silence / 2 };

    readonly SemaphoreSlim turn = new(1); // a websocket sends one message at a time
    readonly CancellationTokenSource farewell = new(); // hung up at once, he might not hear why

    public string Id { get; } = Secrets.NewLongId();
    public string Login => login;

    /// <summary>The table of who is online knows it.</summary>
    public bool HasCome { get; set; }

    /// <summary>Until the player goes, vanishes, or the server stops.</summary>
    public async Task Listen(CancellationToken stopping)
    {
        byte[] heartbeat = new byte[LongestHeartbeat];
        using var end = CancellationTokenSource.CreateLinkedTokenSource(stopping, farewell.Token);
        try
        {
            do
            {
                await socket.ReceiveAsync(heartbeat, end.Token); // also when he was replaced already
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
            if (socket.State != WebSocketState.Open) return; // after the farewell there is nothing to say
            using var patience = new CancellationTokenSource(sendPatience);
            await socket.SendAsync(Encoding.UTF8.GetBytes(message), WebSocketMessageType.Text, endOfMessage: true, patience.Token);
        }
        catch (Exception end) when (end is WebSocketException or OperationCanceledException or ObjectDisposedException or InvalidOperationException)
        {
            socket.Abort(); // he is gone; his inbox keeps the news
        }
        finally
        {
            turn.Release();
        }
    }

    /// <summary>
    /// To a newer one. Two of the same login are of one game that lost patience and called again: a busy server may hear its first call last, and the game
    /// then simply comes back.
    /// </summary>
    public Task GiveWay(string? newLogin) => newLogin == login ? Close((int)WebSocketCloseStatus.NormalClosure) : Replace();

    /// <summary>The account logged in elsewhere.</summary>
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
