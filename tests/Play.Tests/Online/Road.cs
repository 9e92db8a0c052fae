/*
 * Relays UDP datagrams and TCP connections between clients on the loopback address and a server's
 * port, and treats the datagrams like a bad network. Clients use one address for both, because the
 * TCP listener binds to the endpoint the UDP socket was given. The constructor starts two endless
 * loops, one for datagrams and one for calls. Only datagrams are delayed, lost or cut; the bytes
 * of calls are copied as they come. Dispose closes the sockets, which ends the loops that wait on
 * them.
 */
using System.Collections.Concurrent;
using System.Net;
using System.Net.Sockets;

namespace Kestrava.Play.Tests.Online;

/// <summary>The connection between players and a server. Datagrams come late and irregularly, and some never; calls get through.</summary>
sealed class Road : IDisposable
{
    /// <summary>
    /// The upper bound of Next is exclusive, so a journey takes 60 to 99 ms. Each datagram draws
    /// its own delay, and a later one can overtake an earlier one.
    /// </summary>
    const int ShortestJourney = 60, LongestJourney = 100; // ms each way
    const double Lost = 0.03;

    readonly IPEndPoint server;
    readonly UdpClient door = new(new IPEndPoint(IPAddress.Loopback, 0));
    readonly TcpListener calls;
    /// <summary>
    /// Each player has a socket of its own towards the server, so the server sees separate senders
    /// and an answer finds its player.
    /// </summary>
    readonly ConcurrentDictionary<IPEndPoint, UdpClient> travellers = [];

    public Road(int serverPort)
    {
        server = new(IPAddress.Loopback, serverPort);
        calls = new((IPEndPoint)door.Client.LocalEndPoint!);
        calls.Start();
        _ = Carry(CarryToServer);
        _ = Carry(CarryCalls);
    }

    public string Address => $"{calls.LocalEndpoint}";

    /// <summary>Like an unplugged cable: nothing gets through, and neither side is told.</summary>
    public bool IsCut { get; set; }

    public void Dispose()
    {
        calls.Dispose();
        door.Dispose();
        foreach (var socket in travellers.Values) socket.Dispose();
    }

    static async Task Carry(Func<Task> carry)
    {
        try
        {
            while (true) await carry();
        }
        catch (Exception end) when (end is ObjectDisposedException or SocketException or IOException or OperationCanceledException) { }
    }

    async Task CarryToServer()
    {
        var letter = await door.ReceiveAsync();
        var own = travellers.GetOrAdd(letter.RemoteEndPoint, player =>
        {
            var socket = new UdpClient();
            socket.Connect(server);
            _ = Carry(async () =>
            {
                var answer = await socket.ReceiveAsync();
                _ = Deliver(() => door.SendAsync(answer.Buffer, player));
            });
            return socket;
        });
        _ = Deliver(() => own.SendAsync(letter.Buffer));
    }

    /// <summary>
    /// Carry would repeat this forever, so the exception at the end stops it after one datagram.
    /// </summary>
    Task Deliver(Func<ValueTask<int>> send) => Carry(async () =>
    {
        // The cut counts at departure: what is already under way still arrives.
        if (IsCut || Random.Shared.NextDouble() < Lost) throw new OperationCanceledException();
        await Task.Delay(Random.Shared.Next(ShortestJourney, LongestJourney));
        await send();
        throw new OperationCanceledException();
    });

    async Task CarryCalls()
    {
        var caller = await calls.AcceptTcpClientAsync();
        var called = new TcpClient();
        await called.ConnectAsync(server);
        _ = Carry(() => Join(caller, called));
        _ = Carry(() => Join(called, caller));

        static async Task Join(TcpClient from, TcpClient to)
        {
            await from.GetStream().CopyToAsync(to.GetStream());
            // Passes the end of one side on to the other. Carry's next round then fails on the
            // closed client and stops.
            to.Close();
        }
    }
}
