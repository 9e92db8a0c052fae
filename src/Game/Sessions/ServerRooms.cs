/*
 * Turns room requests into calls to the game's API and translates the answers into shutdown
 * reasons. Taking a seat needs an API instance and a realtime token, then resolves the room's
 * address and builds the UDP connection from it. The address is remembered, because a later return
 * to the room sends it along and the check for an ended server probes it. That check therefore
 * needs a seat taken before.
 */
using System.Net;
using System.Net.Sockets;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Backend;
using Kestrava.Realtime;
using Kestrava.Realtime.Udp;

namespace Kestrava.Game.Sessions;

/// <summary>Rooms on the game's own server.</summary>
sealed class ServerRooms : RoomService
{
    IPEndPoint? place; // address of the last room

    public override async Task<IReadOnlyList<string>> GetRegionsAsync()
    {
        if (APIManager.Instance is not { } api) return [];
        return (await api.GetRegionsAsync()).Data ?? [];
    }

    public override async Task<LobbyView> LookAroundAsync(AppSettings settings)
    {
        if (APIManager.Instance is not { } api) return new(new(ShutdownReason.ServerGone), []);
        if (await api.GetAuthTokenForRealtimeAsync() is null) return new(new(ShutdownReason.NotAuthenticated), []);
        if (string.IsNullOrEmpty(settings.FixedRegion)) return new(new(ShutdownReason.ServerGone), []); // the server has not sent its regions
        var answer = await api.LookIntoLobbyAsync(new(settings.AppVersion, settings.FixedRegion));
        return new(ResultOf(answer), [.. (answer.Data ?? []).Select(room =>
            new SessionInfo(room.Name, room.PlayerCount, room.MaxPlayers, room.Properties is { } told ? new(told.L, told.P) : null))]);
    }

    public override async Task<Seat> TakeSeatAsync(StartGameArgs args, Connection? lost = null)
    {
        if (APIManager.Instance is not { } api) return new(new(ShutdownReason.ServerGone));
        // A returning player first looks for a server. ServerGone makes the search loop in
        // SessionRunner try again, so an unreachable server costs a retry and does not end the
        // session.
        if (lost is not null && !await APIManager.FindServerAsync()) return new(new(ShutdownReason.ServerGone));
        if (await api.GetAuthTokenForRealtimeAsync() is null) return new(new(ShutdownReason.NotAuthenticated));
        var properties = args.Properties is { } told ? new APIManager.RoomProperties(told.Language, told.Private, told.PassCode) : null;
        // On a return, place still holds the old room's address and is replaced only after the
        // answer. Company is not sought then, because the player belongs in the room of the same
        // name and not in just any public one.
        var answer = await api.TakeSeatAsync(new(args.Settings!.AppVersion, args.Settings.FixedRegion, args.SessionName, args.MayCreate,
            args.IsVisible, args.PlayerCount, properties, args.SeeksCompany && lost is null,
            lost is null ? null : $"{place}", NetworkedKind.Vocabulary.Edition));
        if (answer is not { IsSuccess: true, Data: { } seat }) return new(ResultOf(answer));
        place = await FindAsync(seat.Address);
        if (place is null) return new(new(ShutdownReason.Error, $"The room's address is damaged: {seat.Address}"));
        var connection = new UdpConnection(NetworkedKind.Vocabulary, place, seat.Ticket, seat.Key, lost?.Peer);
        return new(StartGameResult.Success, connection, args.Settings.FixedRegion, seat.Room);
    }

    /// <summary>Resolves the room's address. A server without its own public address uses the one the player logged in to, which may be a host name.</summary>
    static async Task<IPEndPoint?> FindAsync(string address)
    {
        if (IPEndPoint.TryParse(address, out var place)) return place;
        // The scheme is added only so that Uri can split host and port. "host:7000" gives port
        // 7000; a bare "host" gives -1, as udp has no default port, and is refused.
        if (!Uri.TryCreate($"udp://{address}", UriKind.Absolute, out var named) || named.Port <= 0) return null;
        try
        {
            return new((await Dns.GetHostAddressesAsync(named.Host, AddressFamily.InterNetwork))[0], named.Port);
        }
        catch (SocketException)
        {
            return null;
        }
    }

    public override Task<bool> IsServerThereAsync() => APIManager.FindServerAsync();

    /// <summary>
    /// An unclear first answer counts as ended only if a server can be found and a second try at
    /// the room's address is still not open.
    /// </summary>
    public override async Task<bool> HasServerEndedAsync() => await APIManager.TryDoorAsync($"{place!.Address}", place.Port) switch
    {
        APIManager.Door.Open => false,
        APIManager.Door.Closed => true,
        _ => await APIManager.FindServerAsync() && await APIManager.TryDoorAsync($"{place.Address}", place.Port) != APIManager.Door.Open,
    };

    /// <summary>
    /// For example, 503 becomes ServerGone, which FindSeatAsync retries until its deadline, while
    /// 404 becomes GameNotFound and ends the search at once.
    /// </summary>
    static StartGameResult ResultOf(APIManager.IApiResponse answer) => answer.IsSuccess ? StartGameResult.Success : new(answer.StatusCode switch
    {
        0 or >= 500 => ShutdownReason.ServerGone, // a server error is temporary, like a lost connection
        401 or 403 => ShutdownReason.NotAuthenticated,
        404 => ShutdownReason.GameNotFound,
        409 => ShutdownReason.GameIsFull,
        426 => ShutdownReason.OtherVersion,
        429 => ShutdownReason.TooManyTries,
        _ => ShutdownReason.Error,
    }, answer.Error);
}
