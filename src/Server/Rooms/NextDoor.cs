using System.Security.Cryptography;
using System.Security.Cryptography.X509Certificates;
using System.Text;
using System.Text.Json.Nodes;
using Kestrava.Server.Data;

namespace Kestrava.Server.Rooms;

/// <summary>
/// The other servers. Only the server that runs a room gives out its seats, whichever server was asked: no other one knows how many players are about to join.
/// </summary>
sealed class NextDoor(RoomBoard board, RoomDirectory rooms, Ticket ticket, X509Certificate2 certificate)
{
    static readonly TimeSpan patience = TimeSpan.FromSeconds(5); // the game waits for eight

    readonly HttpClient http = Certificate.NewClient(certificate);

    /// <summary>Whether another server forwarded this request.</summary>
    public bool HasSent(RoomEndpoints.Knock knock) => knock.Sender is { } sender
        && CryptographicOperations.FixedTimeEquals(Encoding.UTF8.GetBytes(sender), Encoding.UTF8.GetBytes(ticket.SenderOf(knock.AuthCookie!)));

    /// <summary>Finds a seat on another server. Null when the room runs here, or should be created here.</summary>
    public async Task<RoomEndpoints.Seated?> FindSeat(string user, RoomEndpoints.Knock knock, RoomDirectory.Wish wish, string ownAddress)
    {
        if (wish.SeeksCompany && rooms.HasCompany(user, wish)) return null;
        bool isSent = HasSent(knock);
        if (isSent) wish = wish with { SeeksCompany = false }; // the other players have just left
        string? silent = null;
        while (await board.FindElsewhere(wish, ownAddress, silent ?? knock.Lost) is { } place)
        {
            if (isSent || place == silent) throw new Refused(404, RoomDirectory.Gone);
            if (await Ask(place, knock with { Sender = ticket.SenderOf(knock.AuthCookie!) }) is { } seat) return seat with { Address = place };
            (silent, wish) = (place, wish with { SeeksCompany = false });
        }
        return null;
    }

    /// <summary>Null when that server does not answer.</summary>
    async Task<RoomEndpoints.Seated?> Ask(string place, RoomEndpoints.Knock knock)
    {
        using var end = new CancellationTokenSource(patience);
        try
        {
            using var answer = await http.PostAsJsonAsync($"https://{place}/lobby/seat", knock, Json.Options, end.Token);
            if (answer.IsSuccessStatusCode) return await answer.Content.ReadFromJsonAsync<RoomEndpoints.Seated>(Json.Options, end.Token);
            var refusal = await answer.Content.ReadFromJsonAsync<JsonObject>(end.Token);
            throw new Refused((int)answer.StatusCode, $"{refusal?["error"]}");
        }
        catch (Exception silence) when (silence is HttpRequestException or OperationCanceledException)
        {
            return null;
        }
    }
}
