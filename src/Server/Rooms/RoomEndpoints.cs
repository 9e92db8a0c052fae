/*
 * Maps three routes: the regions, the list of rooms, and the request for a seat in one. A seat
 * request first turns the token into a user, because the counting, the promise and the ticket all
 * need one. It then asks for a seat on another server, and promises one from its own directory
 * when none comes back. The answer pairs a signed ticket with the key derived from it, so that a
 * room can derive the same key from the ticket it is shown.
 */
using System.Text.Json.Serialization;
using Kestrava.Realtime;
using Kestrava.Server.Accounts;
using Kestrava.Server.Social;

namespace Kestrava.Server.Rooms;

/// <summary>The lobby, and how players get into a room. Every request carries the player's access token.</summary>
static class RoomEndpoints
{
    record Look([property: JsonPropertyName("AuthCookie")] string? AuthCookie, string? AppVersion, string? Region);

    public sealed record Knock([property: JsonPropertyName("AuthCookie")] string? AuthCookie, string? AppVersion, string? Region, string? Name,
        bool MayCreate, bool IsVisible, int? Seats, RoomProperties? Properties, bool SeeksCompany,
        string? Lost, // the address of the server on which the player just lost the room
        uint? Edition, // the version of the protocol between rooms and games
        string? Sender = null); // proves that another server forwarded the request

    public sealed record Seated(string Room, string Address, string Ticket, byte[] Key, List<string> Neighbours);

    public static void Map(RouteGroupBuilder rooms)
    {
        rooms.MapGet("/regions", (Settings settings) => settings.Regions);
        rooms.MapPost("/lobby", async (Look look, Sessions sessions, RoomBoard board, Settings settings) =>
        {
            // The user is not needed here; the call only turns away requests without a valid
            // session.
            await Recognise(sessions, look.AuthCookie);
            if (look.Region is { Length: > 0 } region && !settings.Regions.Contains(region)) throw new Refused(404, "This region does not exist.");
            return await board.All(look.AppVersion, look.Region);
        });
        rooms.MapPost("/lobby/seat", async (Knock knock, HttpContext http, Sessions sessions, RoomDirectory directory, RoomBoard board, Ticket ticket,
            NextDoor nextDoor, Settings settings, Knocks knocks, AccountBook accounts, Vocabulary vocabulary, Presence presence) =>
        {
            string user = await Recognise(sessions, knock.AuthCookie);
            knocks.Count(user);
            if (knock.Lost is not null && await presence.IsElsewhere(knock.AuthCookie!)) throw new Refused(403, "You drive on another device now.");
            if (knock.Edition is { } edition && edition != vocabulary.Edition)
                throw new Refused(426, "Game and server have different versions. Please update both."); // the room might not understand this game
            var wish = new RoomDirectory.Wish(knock.AppVersion, knock.Region, knock.Name, knock.MayCreate, knock.IsVisible, knock.Seats, knock.Properties,
                knock.SeeksCompany);
            string own = settings.Address ?? $"{http.Connection.LocalIpAddress!.MapToIPv4()}:{settings.Port}";
            string key = RoomDirectory.KeyOf(wish);
            // Counts a guess unless the request came through another server or this directory
            // already lists the key; the board decides whether the guess was right.
            if (!nextDoor.HasSent(knock) && !directory.IsListed(key)) knocks.CountGuess(user, Floodgates.Address(http), isRight: await board.Has(key));
            // A seat elsewhere keeps its own ticket and key; just the neighbours are replaced, by
            // those the board names for this server.
            if (await nextDoor.FindSeat(user, knock, wish, own) is { } elsewhere) return elsewhere with { Neighbours = await board.Neighbours(own) };
            var seat = knock.Lost is null ? directory.Promise(user, wish) : directory.Promise(user, await board.Remember(key, wish), isBack: true);
            // The ticket lives for 30 seconds, and its key is computed over the whole text with
            // the signature, so the answer must carry exactly this string.
            string opens = ticket.Write(seat.Key, user, (await accounts.Show(user)).Username);
            string door = settings.Address ?? (http.Request.Host.Port is null ? own : $"{http.Request.Host}"); // as the game reached it, maybe through a router
            return new Seated(seat.Room, door, opens, ticket.KeyFor(opens), await board.Neighbours(own));
        });
    }

    /// <summary>
    /// A missing, empty or unknown token ends in the same exception, so code after this call can
    /// rely on a token that is not null.
    /// </summary>
    static async Task<string> Recognise(Sessions sessions, string? token) =>
        token is { Length: > 0 } && await sessions.Recognise(token) is { } user ? user : throw Sessions.Over();
}
