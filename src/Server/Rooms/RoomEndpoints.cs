using System.Text.Json.Serialization;
using Kestrava.Server.Accounts;

namespace Kestrava.Server.Rooms;

/// <summary>The lobby, and the way into a room. Whoever asks proves with every call who he is, by the token of his login.</summary>
static class RoomEndpoints
{
    record Look([property: JsonPropertyName("AuthCookie")] string? AuthCookie, string? AppVersion, string? Region);

    record Knock([property: JsonPropertyName("AuthCookie")] string? AuthCookie, string? AppVersion, string? Region, string? Name, bool MayCreate, bool IsVisible,
        int? Seats, RoomProperties? Properties);

    public static void Map(RouteGroupBuilder rooms)
    {
        rooms.MapGet("/regions", (Settings settings) => settings.Regions);
        rooms.MapPost("/lobby", async (Look look, Sessions sessions, RoomDirectory directory) =>
        {
            await Recognise(sessions, look.AuthCookie);
            return directory.All(look.AppVersion, look.Region);
        });
        rooms.MapPost("/lobby/seat", async (Knock knock, HttpContext http, Sessions sessions, RoomDirectory directory, Ticket ticket, Settings settings) =>
        {
            string user = await Recognise(sessions, knock.AuthCookie);
            string room = directory.Promise(user, new(knock.AppVersion, knock.Region, knock.Name, knock.MayCreate, knock.IsVisible, knock.Seats, knock.Properties));
            string address = settings.Address ?? http.Connection.LocalIpAddress!.MapToIPv4().ToString(), opens = ticket.Write(room, user);
            return new { Address = $"{address}:{settings.Port}", Ticket = opens, Key = ticket.KeyFor(opens) };
        });
    }

    static async Task<string> Recognise(Sessions sessions, string? token) =>
        token is { Length: > 0 } && await sessions.Recognise(token) is { } user ? user : throw new Refused(401, "Please log in again.");
}
