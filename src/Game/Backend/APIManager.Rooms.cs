using System.Text.Json.Serialization;

namespace Kestrava.Game.Backend;

/// <summary>The lobby, and seats in rooms.</summary>
public sealed partial class APIManager
{
    const int RoomRequestTimeoutSeconds = 8;
    internal const int Busy = 503; // HTTP status

    /// <summary>What a room publishes about itself. "a", its pass code, is only sent to the server.</summary>
    public sealed record RoomProperties(string? L, int? P, string? A = null);

    public sealed record RoomListing(string Name, int PlayerCount, int MaxPlayers, RoomProperties? Properties);

    public record LobbyRequest(string AppVersion, string Region)
    {
        /// <summary>Read while the request is serialized, so that a repeated request contains the renewed token.</summary>
        [JsonPropertyName("AuthCookie")] public string? AuthCookie => Instance?._authToken;
    }

    public sealed record SeatRequest(string AppVersion, string Region, string Name, bool MayCreate,
        bool IsVisible, int? Seats, RoomProperties? Properties, bool SeeksCompany, string? Lost, // the address of the player's last room, if that has ended
        uint Edition) : LobbyRequest(AppVersion, Region); // version of the protocol between rooms and games

    /// <summary>
    /// The room's address, a ticket that admits the player once, the key that encrypts the connection, and the addresses of the server's other machines.
    /// </summary>
    public sealed record SeatResponse(string Room, string Address, string Ticket, byte[] Key, string[]? Neighbours);

    public Task<ApiResponse<List<string>>> GetRegionsAsync() => AskDoormanAsync<List<string>>(HttpMethod.Get, "/regions");

    public Task<ApiResponse<List<RoomListing>>> LookIntoLobbyAsync(LobbyRequest look) =>
        AskDoormanAsync<List<RoomListing>>(HttpMethod.Post, "/lobby", look);

    public async Task<ApiResponse<SeatResponse>> TakeSeatAsync(SeatRequest wish)
    {
        var answer = await AskDoormanAsync<SeatResponse>(HttpMethod.Post, "/lobby/seat", wish);
        if (answer.Data is { Neighbours: { Length: > 0 } told }) neighbours = told; // otherwise keeps the known ones, which may be back soon
        return answer;
    }

    /// <summary>Sends a lobby request, and repeats it when the server answers that it is busy.</summary>
    async Task<ApiResponse<T>> AskDoormanAsync<T>(HttpMethod method, string endpoint, object? wish = null)
    {
        for (int sending = 1; ; sending++)
        {
            var answer = await SendRequestAsync<T>(method, endpoint, wish, requiresAuth: wish is not null, RoomRequestTimeoutSeconds);
            if (answer.StatusCode != Busy || sending == MostSendings || !IsRunning) return answer;
            await WaitAsync(ApplySmallRetryJitterMs(FirstPause));
        }
    }
}
