using System.Net;
using System.Net.Sockets;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Backend;
using Kestrava.Realtime.Udp;

namespace Kestrava.Game.Sessions;

/// <summary>Rooms on the game's own server.</summary>
sealed class ServerRooms : RoomService
{
    public override async Task<IReadOnlyList<string>> GetRegionsAsync()
    {
        if (APIManager.Instance is var api && api == null) return [];
        return (await api.GetRegionsAsync()).Data ?? [];
    }

    public override async Task<LobbyView> LookAroundAsync(AuthValues auth, AppSettings settings)
    {
        if (APIManager.Instance is var api && api == null) return new(new(ShutdownReason.ServerGone), []);
        var answer = await api.LookIntoLobbyAsync(new(auth.AuthCookie, settings.AppVersion, settings.FixedRegion));
        return new(ResultOf(answer), [.. (answer.Data ?? []).Select(room =>
            new SessionInfo(room.Name, room.PlayerCount, room.MaxPlayers, room.Properties is { } told ? new(told.L, told.P) : null))]);
    }

    public override async Task<Seat> TakeSeatAsync(StartGameArgs args)
    {
        if (APIManager.Instance is var api && api == null) return new(new(ShutdownReason.ServerGone));
        var properties = args.Properties is { } told ? new APIManager.RoomProperties(told.Language, told.Private, told.PassCode) : null;
        var answer = await api.TakeSeatAsync(new(args.Auth!.AuthCookie, args.Settings!.AppVersion, args.Settings.FixedRegion, args.SessionName, args.MayCreate,
            args.IsVisible, args.PlayerCount, properties));
        if (answer is not { IsSuccess: true, Data: { } seat }) return new(ResultOf(answer));
        if (!IPEndPoint.TryParse(seat.Address, out var place)) return new(new(ShutdownReason.Error, $"The room's address is damaged: {seat.Address}"));
        return new(StartGameResult.Success, new UdpConnection(NetworkedKind.Vocabulary, place, seat.Ticket, seat.Key), args.Settings.FixedRegion);
    }

    public override async Task<bool> HasServerEndedAsync()
    {
        using var patience = new CancellationTokenSource(TimeSpan.FromSeconds(2));
        using var door = new TcpClient();
        try
        {
            var server = APIManager.ServerUri!;
            await door.ConnectAsync(server.Host, server.Port, patience.Token);
            return false;
        }
        catch (SocketException trouble)
        {
            return trouble.SocketErrorCode == SocketError.ConnectionRefused;
        }
        catch (OperationCanceledException)
        {
            return false;
        }
    }

    static StartGameResult ResultOf(APIManager.IApiResponse answer) => answer.IsSuccess ? StartGameResult.Success : new(answer.StatusCode switch
    {
        0 => ShutdownReason.ServerGone,
        401 or 403 => ShutdownReason.NotAuthenticated,
        404 => ShutdownReason.GameNotFound,
        409 => ShutdownReason.GameIsFull,
        _ => ShutdownReason.Error,
    }, answer.Error);
}
