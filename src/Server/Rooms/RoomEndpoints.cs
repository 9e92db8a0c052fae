using System.Text.Json.Serialization;
using Kestrava.Realtime;
using Kestrava.Server.Accounts;

namespace Kestrava.Server.Rooms;

/// <summary>The lobby, and the way into a room. Whoever asks proves with every call who he is, by the token of his login.</summary>
static class RoomEndpoints
{
    record Look([property: JsonPropertyName("AuthCookie")] string? AuthCookie, string? AppVersion, string? Region);

    record Knock([property: JsonPropertyName("AuthCookie")] string? AuthCookie, string? AppVersion, string? Region, string? Name,
        bool MayCreate, bool IsVisible, int? Seats, RoomProperties? Properties, bool SeeksCompany,
        string? Lost, // the address of the room that has ended under the player
        uint? Edition); // of what rooms and games say to each other

    public static void Map(RouteGroupBuilder rooms)
    {
        rooms.MapGet("/regions", (Settings settings) => settings.Regions);
        rooms.MapPost("/lobby", async (Look look, Sessions sessions, RoomBoard board, Settings settings) =>
        {
            await Recognise(sessions, look.AuthCookie);
            if (look.Region is { Length: > 0 } region && !settings.Regions.Contains(region)) throw new Refused(404, "This region does not exist.");
            return await board.All(look.AppVersion, look.Region);
        });
        rooms.MapPost("/lobby/seat", async (Knock knock, HttpContext http, Sessions sessions, RoomDirectory directory, RoomBoard board, Ticket ticket,
            Settings settings, Knocks knocks, AccountBook accounts, Vocabulary vocabulary) =>
        {
            string user = await Recognise(sessions, knock.AuthCookie);
            knocks.Count(user);
            if (knock.Edition is { } edition && edition != vocabulary.Edition)
                throw new Refused(426, "Please update the game."); // a room might not understand him
            var wish = new RoomDirectory.Wish(knock.AppVersion, knock.Region, knock.Name, knock.MayCreate, knock.IsVisible, knock.Seats, knock.Properties,
                knock.SeeksCompany);
            string own = settings.Address ?? $"{http.Connection.LocalIpAddress!.MapToIPv4()}:{settings.Port}";
            var seat = new RoomDirectory.Seat(RoomDirectory.KeyOf(wish), knock.Name!);
            if (!directory.IsListed(seat.Key)) knocks.CountGuess(user, Floodgates.Address(http), isRight: directory.Has(seat.Key));
            string? elsewhere = await board.FindElsewhere(seat.Key, own, knock.MayCreate, knock.Lost);
            if (elsewhere is null) seat = directory.Promise(user, knock.Lost is null ? wish : await board.Remember(seat.Key, wish));
            string opens = ticket.Write(seat.Key, user, (await accounts.Show(user)).Username);
            return new { seat.Room, Address = elsewhere ?? own, Ticket = opens, Key = ticket.KeyFor(opens), Neighbours = await board.Neighbours(own) };
        });
    }

    static async Task<string> Recognise(Sessions sessions, string? token) =>
        token is { Length: > 0 } && await sessions.Recognise(token) is { } user ? user : throw new Refused(401, "Please log in again.");
}
