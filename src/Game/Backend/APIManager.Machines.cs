using System.Net;
using System.Net.Sockets;

namespace Kestrava.Game.Backend;

/// <summary>
/// Several machines may serve the same accounts. The game stays with the first one it has used; when that one no longer responds, it switches to another, and
/// the login stays valid.
/// </summary>
public sealed partial class APIManager
{
    const int DoorPatience = 1500; // ms; on a bad connection the first packet is often lost, and the next one is sent a second later

    internal enum Door { Open, Closed, Silent }

    /// <summary>The addresses of the other machines, as sent with the last seat.</summary>
    static string[] neighbours = [];

    /// <summary>
    /// Whether a server is running there. Closed: the machine responds but refuses the connection. Silent: nothing responds, perhaps because the network is
    /// down.
    /// </summary>
    internal static async Task<Door> TryDoorAsync(string host, int port)
    {
        using var patience = new CancellationTokenSource(DoorPatience);
        using var door = new TcpClient();
        try
        {
            await door.ConnectAsync(host, port, patience.Token);
            return Door.Open;
        }
        catch (SocketException trouble)
        {
            return trouble.SocketErrorCode == SocketError.ConnectionRefused ? Door.Closed : Door.Silent;
        }
        catch (OperationCanceledException)
        {
            return Door.Silent;
        }
    }

    /// <summary>Switches to another machine if the current one does not respond. False when none can be reached.</summary>
    internal static async Task<bool> FindServerAsync()
    {
        if (ServerUri is not { } own) return false;
        if (await TryDoorAsync(own.Host, own.Port) == Door.Open) return true;
        foreach (string other in neighbours)
        {
            if (!IPEndPoint.TryParse(other, out var place) || await TryDoorAsync($"{place.Address}", place.Port) != Door.Open) continue;
            ServerIdentity.MoveTo(new($"https://{other}"));
            neighbours = [.. neighbours.Where(one => one != other), own.Authority];
            ServerAddress = other;
            return true;
        }
        return false;
    }
}
