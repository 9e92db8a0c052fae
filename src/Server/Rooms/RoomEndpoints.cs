namespace Kestrava.Server.Rooms;

/// <summary>The way to a seat.</summary>
static class RoomEndpoints
{
    public static void Map(RouteGroupBuilder game)
    {
        game.MapGet("/rooms", (Player _, RoomDirectory rooms) => rooms.All());
        game.MapPost("/rooms/find", (Player me, string? name, HttpContext http, RoomDirectory rooms, Ticket ticket, Settings settings) =>
        {
            string room = rooms.Find(name);
            string address = settings.Address ?? http.Connection.LocalIpAddress!.MapToIPv4().ToString();
            return new { Room = room, Addresses = new[] { $"{address}:{settings.Port}" }, Ticket = ticket.Write(room, me.Id) };
        });
    }
}
