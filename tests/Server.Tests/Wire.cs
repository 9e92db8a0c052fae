/*
 * Relays TCP between a client and a server on the loopback interface, so that a test can disturb
 * the traffic. The constructor starts an accept loop; each accepted caller gets its own socket to
 * the server, and two pumps copy bytes, one per direction. The list of open sockets is shared
 * under a lock, which lets a cut close them from outside the pumps.
 */
using System.Net;
using System.Net.Sockets;

namespace Kestrava.Server.Tests;

/// <summary>One player's connection to the server, which a test can break: before a request gets through, or before its answer does.</summary>
public sealed class Wire : IDisposable
{
    /// <summary>
    /// Port 0 lets the system pick a free port, which can be read back only once the listener has
    /// started.
    /// </summary>
    readonly TcpListener door = new(IPAddress.Loopback, 0);
    readonly List<Socket> ends = [];
    readonly int server;

    public Wire(int server)
    {
        this.server = server;
        door.Start();
        _ = Accept();
    }

    public string Address => $"127.0.0.1:{((IPEndPoint)door.LocalEndpoint).Port}";

    /// <summary>Nothing gets through.</summary>
    public bool IsCut { get; set { field = value; if (value) HangUp(); } }

    /// <summary>Requests reach the server, but their answers are lost.</summary>
    public bool IsDeaf { get; set; }

    async Task Accept()
    {
        try
        {
            while (true) _ = Carry(await door.AcceptSocketAsync());
        }
        catch (SocketException) { }
        catch (ObjectDisposedException) { }
    }

    async Task Carry(Socket caller)
    {
        var called = new Socket(SocketType.Stream, ProtocolType.Tcp) { NoDelay = true };
        // Listed before IsCut is checked: a cut that comes after the check still finds both
        // sockets and closes them.
        lock (ends) ends.AddRange([caller, called]);
        try
        {
            if (IsCut) throw new SocketException();
            await called.ConnectAsync(IPAddress.Loopback, server);
            // The first direction to end takes the other with it, so a caller whose answer was
            // dropped sees the connection close instead of waiting.
            await Task.WhenAny(Carry(caller, called, isAnswer: false), Carry(called, caller, isAnswer: true));
        }
        catch (SocketException) { }
        caller.Dispose();
        called.Dispose();
        lock (ends) ends.RemoveAll(end => end == caller || end == called);
    }

    async Task Carry(Socket from, Socket to, bool isAnswer)
    {
        try
        {
            // IsDeaf is checked after the receive, so it also drops an answer to a request that
            // was already forwarded.
            byte[] buffer = new byte[16_384];
            while (await from.ReceiveAsync(buffer) is > 0 and var length && !(isAnswer && IsDeaf)) await to.SendAsync(buffer.AsMemory(0, length));
        }
        catch (SocketException) { }
        catch (ObjectDisposedException) { }
    }

    void HangUp()
    {
        // Disposed sockets stay listed here; the relay that owns them removes them as it ends.
        lock (ends) ends.ForEach(static end => end.Dispose());
    }

    public void Dispose()
    {
        door.Dispose();
        HangUp();
    }
}
