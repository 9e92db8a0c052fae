using System.Net;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;
using Kestrava.Realtime.Udp;

namespace Kestrava.Game.Backend;

/// <summary>The way into rooms with other players.</summary>
public sealed partial class APIManager
{
    sealed record RoomPlace(string Room, string[] Addresses, string Ticket);

    /// <summary>
    /// Enters the fullest open room, or the named one. Without a server, or when it lets nobody in, the player is alone in his own.
    /// </summary>
    public async Task EnterRoomAsync(string? name = null)
    {
        if (ServerAddress is not null && await FindRoomAsync(name) is { } connection)
        {
            RoomRunner.Join(connection);
            while (!RoomRunner.IsRunning && !connection.IsLost) await Task.Yield(); // until the next frame
            if (connection.IsLost) GameLog.Warn($"[APIManager] The room did not let us in: {connection.Refusal}");
        }
        if (!RoomRunner.IsRunning) RoomRunner.StartAlone(UserDetails.Instance!.Account.UserId!);
    }

    async Task<UdpConnection?> FindRoomAsync(string? name)
    {
        if (!IsLoggedIn) await AttemptAutomaticLoginAsync();
        var response = await SendRequestAsync<RoomPlace>(HttpMethod.Post, name is null ? "/rooms/find" : $"/rooms/find?name={Escape(name)}");
        if (response is not { IsSuccess: true, Data: { } place })
        {
            GameLog.Warn($"[APIManager] No room: {response.Error}");
            return null;
        }
        GameLog.Info($"[APIManager] Room {place.Room} at {place.Addresses[0]}");
        return new(NetworkedKind.Vocabulary, IPEndPoint.Parse(place.Addresses[0]), place.Ticket);
    }
}
