using System.Text.Json.Serialization;

namespace Kestrava.Game.Backend;

/// <summary>The lobby, and seats in rooms.</summary>
public sealed partial class APIManager
{
    const int RoomRequestTimeoutSeconds = 8;
    internal const int Busy = 503; // status

    /// <summary>What a room tells of itself. "a" goes to the server alone.</summary>
    public sealed record RoomProperties(string? L, int? P, string? A = null);

    public sealed record RoomListing(string Name, int PlayerCount, int MaxPlayers, RoomProperties? Properties);

    public record LobbyRequest(string AppVersion, string Region)
    {
        /// <summary>Read when it is sent: one that is sent again brings the token that was renewed for it.</summary>
        [JsonPropertyName("AuthCookie")] public string? AuthCookie => Instance?._authToken;
    }

    public sealed record SeatRequest(string AppVersion, string Region, string Name, bool MayCreate,
        bool IsVisible, int? Seats, RoomProperties? Properties, bool SeeksCompany, string? Lost, // the address of the room that has ended under the player
        uint Edition) : LobbyRequest(AppVersion, Region); // of what rooms and games say to each other

    /// <summary>Where the room is, what opens its door once, the key to what is said there, and the machines beside the one that answers.</summary>
    public sealed record SeatResponse(string Room, string Address, string Ticket, byte[] Key, string[]? Neighbours);

    public Task<ApiResponse<List<string>>> GetRegionsAsync() => AskDoormanAsync<List<string>>(HttpMethod.Get, "/regions");

    public Task<ApiResponse<List<RoomListing>>> LookIntoLobbyAsync(LobbyRequest look) =>
        AskDoormanAsync<List<RoomListing>>(HttpMethod.Post, "/lobby", look);

    public async Task<ApiResponse<SeatResponse>> TakeSeatAsync(SeatRequest wish)
    {
        var answer = await AskDoormanAsync<SeatResponse>(HttpMethod.Post, "/lobby/seat", wish);
        if (answer.Data is { Neighbours: { Length: > 0 } told }) neighbours = told; // one that was silent just now may soon be the only one
        return answer;
    }

    /// <summary>A server that has too much to do says so, and is asked again.</summary>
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
