/*
 * Connects the URLs of the game to the services that do the work. Map runs while the app is being
 * set up; it gives the login routes a group with its own rate limit and hands a second group to
 * the other mapping methods. When a request comes, ASP.NET Core fills the handler's parameters
 * from path, query, body and registered services, and the handler passes them on, with defaults
 * for some missing values. Handlers that also tell Presence of a change await the change first. No
 * state is kept here between requests.
 */
using System.Globalization;
using Kestrava.Server.Accounts;
using Kestrava.Server.Cars;
using Kestrava.Server.Money;
using Kestrava.Server.Notifications;
using Kestrava.Server.Social;
using Microsoft.AspNetCore.Mvc;

namespace Kestrava.Server;

/// <summary>The HTTP endpoints that the game calls. Names in JSON are in snake_case. Handlers with a <see cref="Player"/> parameter require a login.</summary>
static class Endpoints
{
    /// <summary>
    /// The 64 KB on top of the file leave room for the boundaries and the other fields of the form,
    /// so a picture of exactly the largest size still passes.
    /// </summary>
    const int Garage = 8 << 20, Picture = Vinyls.LargestFile + (64 << 10); // bytes, for requests that may be larger than others
    const string ForEver = "public, max-age=31536000, immutable";

    /// <summary>
    /// These records are the JSON bodies of requests. A field that is missing arrives as null, or
    /// as 0 or false where the type has no null, and the handlers decide what that means.
    /// </summary>
    record Credentials(string? DeviceId, string? Username, string? Email, string? Password);
    record Renewal(string? DeviceId, DateTime? LoginAt);
    record Edit(string? NewUsername, int? SelectedProfilePictureId);
    /// <summary>
    /// Unlike in Deltas, a missing amount stays null on its way to Purse.Fund, which can thus tell
    /// it from zero.
    /// </summary>
    record Amounts(long? Cash, long? Gold, long? Gem, long? Xp, List<string?>? Claims);
    record Deltas(long? CashDelta, long? GoldDelta, long? GemDelta, long? XpDelta);
    record Gift(string? ReceiverId, long Amount, string? CurrencyType);
    record Ids(string[]? NotificationIds);
    record SavedCars(SavedCar?[]? Cars);
    record Offer(string? UserCarId, long Price);
    record Bid(string? CarName, long Price);
    record Outcome(bool CameAbout);
    record Stake(long Cash, bool IsRacing, string[]? Rivals);
    record Winner(string? UserId);
    record Questions(VinylQuestion?[]? Checks);
    record Receiver(string? ReceiverId, string? ClanId);
    /// <summary>
    /// Serves for founding and for editing. A missing privacy level becomes 0 for a new clan but is
    /// passed as null in an edit.
    /// </summary>
    record ClanEdit(string? Name, string? Description, int? PrivacyLevel);
    record Reply(bool Accept);
    record Promotion(int NewRole);

    public static void Map(WebApplication app)
    {
        MapLogin(app.MapGroup("").RequireRateLimiting(Floodgates.Login));
        var game = app.MapGroup("");
        MapAccount(game);
        MapCars(game);
        MapVinyls(game);
        MapFriends(game);
        MapClans(game);
        Rooms.RoomEndpoints.Map(game);
        // With the header X-Country: DE the text is loc=DE. A missing header, or one that is not
        // two characters long, gives the region that the server itself is set to.
        game.MapGet("/where", Where);
        // Accepts every HTTP method, because a WebSocket starts with GET in HTTP/1.1 but with
        // CONNECT in HTTP/2.
        game.Map("/ws/notifications", (HttpContext http, Channels channels, Presence presence) => channels.Serve(http, presence));
    }

    static object Done(string message = "") => new { Success = true, Message = message };

    /// <summary>
    /// Answers with success only after the task has ended well; its exception passes through, so a
    /// refusal is never reported as done. A Task with a result fits this overload too, and the
    /// result is dropped.
    /// </summary>
    static async Task<object> Done(Task deed)
    {
        await deed;
        return Done();
    }

    /// <summary>The response header gives the time, the body the country: the server's own, unless the load balancer knows the player's.</summary>
    static IResult Where([FromHeader(Name = "X-Country")] string? country) =>
        Results.Text($"loc={(country is { Length: 2 } ? country : RegionInfo.CurrentRegion.TwoLetterISORegionName)}\n");

    static void MapLogin(RouteGroupBuilder anybody)
    {
        // One of email and password is enough to choose the login by password: a body with an
        // email alone goes there with a null password, and not to the login by device.
        anybody.MapPost("/login", (Credentials who, HttpContext http, AccountBook accounts) => who.Email is null && who.Password is null
            ? accounts.LogIn(Floodgates.Address(http), who.DeviceId, who.Username)
            : accounts.LogIn(Floodgates.Address(http), who.DeviceId, who.Email, who.Password, who.Username));
        // Has no Player parameter, so it works without a valid login; the device and the time of
        // the login are all that Renew is given.
        anybody.MapPost("/auth/refresh", async (Renewal game, AccountBook accounts) => new { Token = await accounts.Renew(game.DeviceId, game.LoginAt) });
        anybody.MapPost("/users/me/upgrade/password", (Player me, Credentials who, AccountBook accounts) => accounts.Upgrade(me, who.Email, who.Password));
    }

    static void MapAccount(RouteGroupBuilder game)
    {
        game.MapGet("/users/me", (Player me, AccountBook accounts) => accounts.Show(me.Id));
        game.MapGet("/users/me/startup", (Player me, AccountBook accounts) => accounts.Start(me.Id));
        game.MapPost("/users/me/username", async (Player me, Edit edit, AccountBook accounts, Presence presence) =>
        {
            // A missing name goes on as empty text here, while the profile route below passes
            // null, so Edit can tell the two apart.
            await accounts.Edit(me.Id, edit.NewUsername ?? "", null);
            return await Done(presence.TellOfMove(me.Id));
        });
        game.MapPut("/users/me/profile", async (Player me, Edit edit, AccountBook accounts, Presence presence) =>
        {
            var profile = await accounts.Edit(me.Id, edit.NewUsername, edit.SelectedProfilePictureId);
            await presence.TellOfMove(me.Id); // friends see name and picture
            // Name and picture come from the profile that Edit returns and not from the request,
            // which may lack either.
            return new { Success = true, Message = "", profile.Username, profile.SelectedProfilePictureId };
        });

        game.MapGet("/users/me/currency", async Task<object> (Player me, bool? things, Purse purse, Backpacks backpacks, Pots pots) =>
        {
            if (things != true) return await purse.Show(me.Id);
            string[] stakes = await pots.ShowStakes(me.Id); // before the balance: a pot that is paid out in between still counts as open
            var all = await purse.Show(me.Id);
            return new
            {
                all.Cash, all.Gold, all.Gem, all.Xp, FreeCash = await purse.ShowFreeCash(me.Id), Things = await backpacks.Show(me.Id), Pots = stakes,
            };
        });
        game.MapPost("/users/me/currency/set", (Player me, Amounts to, Purse purse) => purse.Fund(me, to.Cash, to.Gold, to.Gem, to.Xp, to.Claims ?? []));
        game.MapPost("/users/me/currency/change", async (Player me, Deltas by, string? claim, string? note, Purse purse, Presence presence) =>
        {
            Balance change = new(by.CashDelta ?? 0, by.GoldDelta ?? 0, by.GemDelta ?? 0, by.XpDelta ?? 0);
            // A note counts only along with a claim; without one it is dropped and null is passed.
            var booked = await purse.Change(me, change, claim is null ? null : new(claim, note ?? ""));
            // Comes after the booking, so that the other device finds the new balance when it
            // asks. If the booking throws, nobody is told.
            await presence.TellOtherDevice(me, "purse_changed");
            return booked;
        });
        game.MapPost("/users/me/claims", (Player me, List<string?> paid, Purse purse) => Done(purse.KeepClaims(me, paid)))
            .RequireRateLimiting(Floodgates.Large);
        game.MapPost("/users/me/things", async (Player me, Dictionary<string, int>? by, Backpacks backpacks, Presence presence) =>
        {
            await backpacks.Change(me, by);
            return await Done(presence.TellOtherDevice(me, "purse_changed"));
        }).RequireRateLimiting(Floodgates.Large);
        game.MapPost("/users/me/send-money", (Player me, Gift gift, Purse purse) =>
            Done(purse.Send(me, gift.ReceiverId ?? "", gift.Amount, gift.CurrencyType ?? "")));

        game.MapPost("/pots/{id}/stake", (Player me, string id, Stake stake, Pots pots) => Done(pots.Stake(me, id, stake.Cash, stake.IsRacing, stake.Rivals)));
        // End gets three different things from the routes here: a player's id, empty text when the
        // body names no winner, and null from the leave route.
        game.MapPost("/pots/{id}/end", (Player me, string id, Winner winner, Pots pots) => Done(pots.End(me, id, winner.UserId ?? "")));
        game.MapGet("/pots/{id}", async (Player me, string id, Pots pots) => new { HasWon = await pots.HasWon(me.Id, id) });
        game.MapPost("/pots/{id}/leave", (Player me, string id, Pots pots) => Done(pots.End(me, id, null)));

        game.MapGet("/users/me/notifications", (Player me, Inbox inbox) => inbox.Read(me.Id));
        game.MapPost("/users/me/notifications/booked", (Player me, Ids booked, Inbox inbox) => Done(inbox.Forget(me.Id, booked.NotificationIds)));
    }

    static void MapCars(RouteGroupBuilder game)
    {
        game.MapGet("/users/me/cars", (Player me, Garages garages) => garages.Show(me.Id)).RequireRateLimiting(Floodgates.Large);
        game.MapPost("/users/me/cars", async (Player me, SavedCars saved, long? sales, Garages garages, Presence presence) =>
        {
            await garages.Save(me.Id, saved.Cars, sales);
            return await Done(presence.TellOtherDevice(me, "cars_changed"));
        }).WithMetadata(new RequestSizeLimitAttribute(Garage)).RequireRateLimiting(Floodgates.Large);
        game.MapDelete("/users/me/cars/{name}", (Player me, string name, Garages garages) => Done(garages.Scrap(me.Id, name)));

        // No Player here, so the market can be browsed without a login. The query names are
        // written out because the snake_case rule is one for JSON; a parameter would otherwise be
        // looked up under its C# name. Missing filters stay null, while size, page and total fall
        // back to 20, 1 and false.
        game.MapGet("/marketplace/listings", (Market market, [FromQuery(Name = "seller_id")] string? seller, [FromQuery(Name = "min_price")] long? least,
            [FromQuery(Name = "max_price")] long? most, [FromQuery(Name = "car_name")] string? car, [FromQuery(Name = "page_size")] int? size,
            [FromQuery(Name = "page_number")] int? page, [FromQuery(Name = "sort_by")] string? sort, [FromQuery(Name = "sort_order")] string? order,
            [FromQuery(Name = "include_total")] bool? total) =>
            market.Browse(new(seller, least, most, car, size ?? 20, page ?? 1, sort, order, total ?? false))).RequireRateLimiting(Floodgates.Large);
        game.MapPost("/marketplace/listings", async (Player me, Offer offer, Market market) =>
            new { Success = true, Message = "", ListingId = await market.Offer(me, offer.UserCarId ?? "", offer.Price) });
        game.MapDelete("/marketplace/listings/{id}", (Player me, string id, Market market) => Done(market.Withdraw(me.Id, id)));
        // The body may be missing altogether; Buy then gets null and 0 instead of a name and a
        // price.
        game.MapPost("/marketplace/listings/{id}/buy", (Player me, string id, Bid? bid, Market market) => market.Buy(me, id, bid?.CarName, bid?.Price ?? 0));
        // The reply holds what Decide returned, which need not be what this player wished.
        game.MapPost("/deals/{id}", async (Player me, string id, Outcome wish, Notary notary) => new Outcome(await notary.Decide(me, id, wish.CameAbout)));
    }

    static void MapVinyls(RouteGroupBuilder game)
    {
        // The unused Player is what demands a login. A single question goes through the same Look
        // as a list of them, and the first answer is taken. The fixed path wins over /vinyls/{id}
        // in routing, whatever the order of registration.
        game.MapGet("/vinyls/check-hash", async (Player _, [FromQuery(Name = "car_name")] string? car, [FromQuery(Name = "vinyl_type")] int? type,
            [FromQuery(Name = "file_hash")] string? hash, Vinyls vinyls) => (await vinyls.Look([new(car, type ?? 0, hash)]))[0]);
        game.MapPost("/vinyls/check-hashes", async (Player _, Questions questions, Vinyls vinyls) => new { Checks = await vinyls.Look(questions.Checks) });
        game.MapPost("/vinyls/upload", async (Player me, HttpRequest request, Vinyls vinyls) =>
        {
            var form = await ReadForm(request);
            if (form.Files["file"] is not { Length: <= Vinyls.LargestFile } file) throw new Refused(413, "This picture is too large.");
            byte[] png = new byte[file.Length];
            await using (var stream = file.OpenReadStream()) await stream.ReadExactlyAsync(png);
            string id = await vinyls.Keep(me.Id, png, form["file_hash"]);
            // A missing or unreadable type becomes 0, as in check-hash. It is merely sent back and
            // not given to Keep.
            _ = int.TryParse(form["vinyl_type"], CultureInfo.InvariantCulture, out int type);
            return new { Success = true, Message = "", VinylTextureId = id, VinylTextureUrl = Vinyls.Url(id), VinylType = type };
        }).WithMetadata(new RequestSizeLimitAttribute(Picture)).RequireRateLimiting(Floodgates.Large);
        game.MapGet("/vinyls/{id}", async (string id, HttpResponse response, Vinyls vinyls) =>
        {
            // Comes before the header is set, so that a failure is not sent with permission to
            // cache it for a year. Since clients may keep the picture that long, the bytes behind
            // an id must not change.
            byte[] png = await vinyls.Show(id);
            response.Headers.CacheControl = ForEver;
            return Results.Bytes(png, "image/png");
        }).RequireRateLimiting(Floodgates.Large);
    }

    static async Task<IFormCollection> ReadForm(HttpRequest request)
    {
        // BadHttpRequestException derives from IOException but is let through, because it carries
        // its own status, such as 413 for a body above the limit. The content type is checked
        // beforehand, since ReadFormAsync throws InvalidOperationException for other types, which
        // the filter below does not name.
        try
        {
            return request.HasFormContentType ? await request.ReadFormAsync() : throw new Refused(400, "This is no form.");
        }
        catch (Exception broken) when (broken is InvalidDataException or IOException and not BadHttpRequestException)
        {
            throw new Refused(400, "This form is broken.");
        }
    }

    static void MapFriends(RouteGroupBuilder game)
    {
        game.MapGet("/friends", (Player me, FriendBook friends) => friends.All(me.Id));
        game.MapGet("/friends/bootstrap", (Player me, FriendBook friends) => friends.Everything(me.Id));
        game.MapGet("/friends/presence", (Player me, Presence presence) => presence.OfFriends(me.Id));
        game.MapGet("/friends/requests/received", (Player me, FriendBook friends) => friends.Received(me.Id));
        game.MapGet("/friends/requests/sent", (Player me, FriendBook friends) => friends.Sent(me.Id));
        game.MapPost("/friends/requests", async (Player me, Receiver to, FriendBook friends) =>
        {
            var (requestId, areFriends) = await friends.Ask(me.Id, to.ReceiverId ?? "");
            return new { RequestId = requestId, Success = true, Message = areFriends ? "You are friends now." : "" };
        });
        game.MapPost("/friends/requests/{id}/accept", (Player me, string id, FriendBook friends) => Done(friends.Accept(me.Id, id)));
        game.MapDelete("/friends/requests/{id}", (Player me, string id, FriendBook friends) => Done(friends.Drop(me.Id, id)));
        game.MapDelete("/friends/{id}", (Player me, string id, FriendBook friends) => Done(friends.End(me.Id, id)));

        game.MapGet("/users/search", (Player me, string? query, [FromQuery(Name = "page_size")] int? size, [FromQuery(Name = "page_number")] int? page,
            [FromQuery(Name = "include_total")] bool? total, [FromQuery(Name = "friendship_status")] Friendship? only, FriendBook friends) =>
            friends.Search(me.Id, query, only, size ?? 20, page ?? 1, total ?? false));
        game.MapGet("/rooms/{name}", (Player me, string name, Presence presence) => presence.Room(me.Id, name));
        game.MapGet("/users/{id}/status", async (Player me, string id, Presence presence) =>
        {
            // The player in question comes first and the one who asks second, the other way round
            // than in SetOut below.
            var now = await presence.Of(id, me.Id);
            // A room outranks the app: somebody in a room counts as in_room even if AppOnline is
            // false.
            string status = now.InRoom ? "in_room" : now.AppOnline ? "online" : "offline";
            return new { now.GameId, now.Region, IsPrivate = now.IsPrivate ?? false, Status = status };
        });
        game.MapPost("/users/{id}/follow", (Player me, string id, Presence presence) => Done(presence.SetOut(me.Id, id)));
    }

    static void MapClans(RouteGroupBuilder game)
    {
        game.MapGet("/users/me/clan", (Player me, ClanBook clans) => clans.Of(me.Id));
        game.MapDelete("/users/me/clan", (Player me, ClanBook clans) => Done(clans.Leave(me.Id)));
        game.MapPost("/clans", async (Player me, ClanEdit clan, ClanBook clans) =>
            new { Success = true, Message = "", ClanId = await clans.Found(me.Id, clan.Name, clan.Description, clan.PrivacyLevel ?? 0) });
        game.MapGet("/clans/invites", (Player me, ClanBook clans) => clans.Invites(me.Id));
        game.MapPost("/clans/invites", async (Player me, Receiver to, ClanBook clans) =>
            new { Success = true, Message = "", InviteId = await clans.Invite(me.Id, to.ReceiverId ?? "", to.ClanId ?? "") });
        game.MapPost("/clans/invites/{id}/respond", (Player me, string id, Reply reply, ClanBook clans) => Done(clans.Answer(me.Id, id, reply.Accept)));
        // Members and strangers get the same answer, as the caller's id is not passed on. A GET of
        // /clans/invites still reaches its own route, because fixed segments go before parameters.
        game.MapGet("/clans/{id}", (Player _, string id, ClanBook clans) => clans.Show(id));
        game.MapPut("/clans/{id}", (Player me, string id, ClanEdit edit, ClanBook clans) =>
            Done(clans.Edit(me.Id, id, edit.Name, edit.Description, edit.PrivacyLevel)));
        game.MapGet("/clans/{id}/invites", (Player me, string id, ClanBook clans) => clans.Invited(me.Id, id));
        game.MapGet("/clans/{id}/members", (Player _, string id, ClanBook clans) => clans.Members(id));
        // Here id is the clan and user the member whose role changes; a missing new_role arrives
        // as 0.
        game.MapPut("/clans/{id}/members/{user}/role", (Player me, string id, string user, Promotion to, ClanBook clans) =>
            Done(clans.Promote(me.Id, id, user, to.NewRole)));
    }
}
