/*
 * Carries one WebSocket connection through a single life: OpenAsync connects, outside code calls
 * Authenticate once the server accepts the token, and messages pass through ReceiveAsync and
 * SendAsync until CloseAsync or Dispose. The token of life runs through these waits, so disposing
 * ends them together. An ended connection cannot be opened again, so reconnecting takes a new
 * instance.
 */
using System.Net.WebSockets;
using System.Text;
using Kestrava.Engine.Time;

namespace Kestrava.Game.Backend;

/// <summary>One connection to the notification channel, from its opening to its end.</summary>
sealed class NotificationSocket(int number) : IDisposable
{
    /// <summary>
    /// A message of exactly 1,048,576 bytes still passes; one byte more makes ReceiveAsync return
    /// null, as if the connection had ended.
    /// </summary>
    const int MostMessageBytes = 1 << 20;
    const int WebSocketOpenTimeoutSeconds = 5, WebSocketAuthConfirmationTimeoutSeconds = 3, WebSocketCloseTimeoutSeconds = 2;
    /// <summary>
    /// A ping goes out after 15 s, and without an answer within 10 s more the socket aborts, so a
    /// dead line shows after about 25 s.
    /// </summary>
    static readonly TimeSpan pingInterval = TimeSpan.FromSeconds(15), pingPatience = TimeSpan.FromSeconds(10); // detects a broken connection

    readonly ClientWebSocket socket = new() { Options = { KeepAliveInterval = pingInterval, KeepAliveTimeout = pingPatience } };
    readonly CancellationTokenSource life = new();
    readonly Signal authentication = new();
    /// <summary>
    /// Shared by the reads, so only one ReceiveAsync may run at a time.
    /// </summary>
    readonly byte[] buffer = new byte[8192];

    /// <summary>Counts the connections of a run from 1 on.</summary>
    public int Number => number;
    public WebSocketState State => socket.State;
    public bool HasBeenReady => authentication.Task.IsCompleted;
    public bool IsReady => HasBeenReady && socket.State == WebSocketState.Open;
    public bool WasReplaced { get; set; } // the server said that the account logged in elsewhere
    public bool IsSending { get; private set; }
    /// <summary>
    /// In seconds. Whole messages received and finished sends move it, but pings do not.
    /// </summary>
    public double LastActivity { get; private set; } = Clock.SinceStart;
    public int CloseCode => (int?)socket.CloseStatus ?? (int)WebSocketCloseStatus.Empty;
    public CancellationToken Life => life.Token;

    public async Task OpenAsync(Uri address)
    {
        using var patience = Patience(WebSocketOpenTimeoutSeconds);
        socket.Options.RemoteCertificateValidationCallback = (_, certificate, chain, faults) =>
            ServerIdentity.Accept(address, certificate, chain, faults);
        await socket.ConnectAsync(address, patience.Token);
        LastActivity = Clock.SinceStart;
    }

    /// <summary>The server has accepted the token.</summary>
    public void Authenticate() => authentication.TrySetResult();

    public async Task<bool> WaitForAuthenticationAsync()
    {
        using var patience = Patience(WebSocketAuthConfirmationTimeoutSeconds);
        // A timeout only ends the delay, and WhenAny does not throw for it, so IsReady decides the
        // result. Nothing is read here: a ReceiveAsync must run meanwhile for the confirmation to
        // arrive.
        await Task.WhenAny(authentication.Task, Task.Delay(Timeout.Infinite, patience.Token));
        return IsReady;
    }

    /// <summary>The next message, or null when the connection has ended.</summary>
    public async Task<string?> ReceiveAsync()
    {
        using var message = new MemoryStream();
        try
        {
            while (true)
            {
                var part = await socket.ReceiveAsync(buffer, Life);
                if (part.MessageType == WebSocketMessageType.Close || message.Length + part.Count > MostMessageBytes) return null;
                message.Write(buffer, 0, part.Count);
                if (!part.EndOfMessage) continue;
                LastActivity = Clock.SinceStart;
                // Decoded only once whole, since a character of several bytes may be split between
                // two parts.
                return Encoding.UTF8.GetString(message.GetBuffer(), 0, (int)message.Length);
            }
        }
        catch (Exception end) when (end is WebSocketException or OperationCanceledException or ObjectDisposedException)
        {
            return null;
        }
    }

    public async Task SendAsync(string text)
    {
        IsSending = true;
        try
        {
            await socket.SendAsync(Encoding.UTF8.GetBytes(text), WebSocketMessageType.Text, endOfMessage: true, Life);
            LastActivity = Clock.SinceStart;
        }
        finally
        {
            IsSending = false;
        }
    }

    /// <summary>Closes the connection cleanly if the server responds, and ends it in any case.</summary>
    public async Task CloseAsync()
    {
        try
        {
            using var patience = Patience(WebSocketCloseTimeoutSeconds);
            // CloseOutputAsync would throw in other states. It sends the close frame without
            // waiting for the server's own.
            if (socket.State is WebSocketState.Open or WebSocketState.CloseReceived)
                await socket.CloseOutputAsync(WebSocketCloseStatus.NormalClosure, null, patience.Token);
        }
        catch (Exception trouble) when (trouble is WebSocketException or OperationCanceledException or ObjectDisposedException) { }
        // Comes last, because cancelling life would also cut off the close frame.
        Dispose();
    }

    public void Dispose()
    {
        life.Cancel();
        socket.Dispose();
    }

    /// <summary>
    /// Cancels after the given seconds or with life, whichever comes first. The caller disposes it,
    /// which detaches it from life.
    /// </summary>
    CancellationTokenSource Patience(int seconds)
    {
        var patience = CancellationTokenSource.CreateLinkedTokenSource(Life);
        patience.CancelAfter(TimeSpan.FromSeconds(seconds));
        return patience;
    }
}
