namespace Kestrava.Server;

/// <summary>What the game's client calls. Names in JSON are written like_this.</summary>
static class Endpoints
{
    record Login(string? DeviceId, string? Username);
    record Refresh(string? DeviceId);

    public static void Map(WebApplication app)
    {
        app.MapPost("/login", async (Login login, Accounts accounts) =>
        {
            var (profile, token, isNew) = await accounts.LogIn(login.DeviceId, login.Username);
            return new { LoginType = "device", profile.UserId, profile.Username, Token = token, IsNewUser = isNew };
        }).RequireRateLimiting("login");
        app.MapPost("/auth/refresh", async (Refresh refresh, Accounts accounts) => new { Token = await accounts.Renew(refresh.DeviceId) })
            .RequireRateLimiting("login");

        var mine = app.MapGroup("").AddEndpointFilter(RequireToken).RequireRateLimiting("player");
        mine.MapGet("/rooms", (RoomDirectory rooms) => rooms.All());
        mine.MapPost("/rooms/find", (string? name, HttpContext http, RoomDirectory rooms, Ticket ticket, Settings settings) =>
        {
            string room = rooms.Find(name);
            string address = settings.Address ?? http.Connection.LocalIpAddress!.MapToIPv4().ToString();
            return new { Room = room, Addresses = new[] { $"{address}:{settings.Port}" }, Ticket = ticket.Write(room, User(http)) };
        });
    }

    static string User(HttpContext http) => (string)http.Items["user"]!;

    static async ValueTask<object?> RequireToken(EndpointFilterInvocationContext call, EndpointFilterDelegate next)
    {
        const string Scheme = "Bearer ";
        string header = call.HttpContext.Request.Headers.Authorization.ToString();
        var accounts = call.HttpContext.RequestServices.GetRequiredService<Accounts>();
        if (!header.StartsWith(Scheme) || await accounts.Recognise(header[Scheme.Length..]) is not { } user) throw new Refused(401, "Please log in again.");
        call.HttpContext.Items["user"] = user;
        return await next(call);
    }
}
