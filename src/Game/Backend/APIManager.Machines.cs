using System.Net;
using System.Net.Sockets;

namespace Kestrava.Game.Backend;

/// <summary>
/// Several machines may serve the same accounts. The game stays with the one that it met first; when nobody answers there any more, the next one takes
/// over, and the login goes on being good.
/// </summary>
public sealed partial class APIManager
{
    const int DoorPatience = 1500; // ms; on a bad line the first call is often lost, and the next one goes out a second later

    internal enum Door { Open, Closed, Silent }

    /// <summary>What the last seat told of the machines beside ours.</summary>
    static string[] neighbours = [];

    /// <summary>Whether a server runs there: a closed door is answered by the machine, a cable that is out by nobody.</summary>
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

    /// <summary>False when no machine can be reached.</summary>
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
