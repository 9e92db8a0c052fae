/*
 * Sends a server what a normal game would not send and checks both the status it answers and what
 * is left behind afterwards. Most tests talk HTTP to a running server: Enter gives a logged-in
 * Caller, Call returns the status with the answer, and Write puts rows straight into the database
 * where building them by requests would take too long. The tests of seats build a RoomHost and a
 * RoomDirectory in memory instead, and move a Watch by hand so that reservations run out without
 * waiting. Expected numbers such as 40,000 cash are what a new player owns, so they change with
 * the starting values.
 */
using System.Diagnostics;
using System.Net;
using System.Net.Sockets;
using System.Text;
using Kestrava.Realtime;
using Kestrava.Realtime.Udp;
using Kestrava.Server.Rooms;
using Microsoft.Extensions.Logging.Abstractions;

namespace Kestrava.Server.Tests;

/// <summary>Requests that no game would send. Each is refused with the right status, and afterwards everybody owns the same as before.</summary>
public sealed class HostileTests : Town
{
    /// <summary>
    /// The quote ends a text literal and the dashes turn the rest into a comment, so if this were
    /// pasted into a statement, cash would jump from 40,000 to 2,000,000,000 and the last check of
    /// the test would see it.
    /// </summary>
    const string Sql = "x'; UPDATE users SET cash = 2000000000; --";

    /// <summary>
    /// Eve sends these rows from top to bottom, and a null body means a request without content.
    /// BOB, ME, BOBSCAR and BOBSOFFER are replaced before sending, with case respected, so a new
    /// row must not contain these capitals for another reason. Malformed input gets 400, while
    /// well-formed input that the present state forbids gets 409: an amount of 9223372036854775807
    /// is the former, 2000000 from a player with 40,000 the latter.
    /// </summary>
    static readonly (int Status, string Method, string Path, string? Body)[] requests =
    [
        (400, "POST", "/login", """{"device_id":"short"}"""),
        (400, "POST", "/login", """{"device_id":{"$gt":""}}"""),
        (400, "POST", "/login", """{"device_id":"a device without password","email":"ann@example.org"}"""),
        (400, "POST", "/login", "not json at all"),
        (401, "POST", "/auth/refresh", """{"device_id":"a device that nobody has"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":-500,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":0,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":9223372036854775807,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":1e99,"currency_type":"cash"}"""),
        (409, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":2000000,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"BOB","amount":5,"currency_type":"xp = 9, cash"}"""),
        (400, "POST", "/users/me/send-money", """{"receiver_id":"ME","amount":5,"currency_type":"cash"}"""),
        (409, "POST", "/users/me/send-money", """{"receiver_id":"nobody","amount":5,"currency_type":"cash"}"""),
        (400, "POST", "/users/me/username", """{"new_username":" \u0000\u200b\r\n "}"""),
        (400, "POST", "/users/me/username", """{"new_username":"\u3164\u2800\u2028"}"""),
        (409, "POST", "/users/me/username", """{"new_username":"bob"}"""),
        (400, "PUT", "/users/me/profile", """{"selected_profile_picture_id":-1}"""),
        (400, "POST", "/users/me/cars", """{"cars":[{"car_name":"x","car_data":"a text"}]}"""),
        (400, "POST", "/users/me/cars", """{"cars":[{"car_name":"","car_data":{}}]}"""),
        (400, "POST", "/users/me/cars", """{"cars":null}"""),
        (400, "POST", "/users/me/cars", """{"cars":[null]}"""),
        (400, "POST", "/users/me/cars", """{"cars":[{"car_name":"half a letter","car_data":{"note":"\ud800"}}]}"""),
        (400, "POST", "/users/me/cars", """{"cars":[{"car_name":"\u0000","car_data":{}}]}"""),
        (400, "POST", "/vinyls/check-hashes", """{"checks":[null]}"""),
        (409, "POST", "/marketplace/listings", """{"user_car_id":"BOBSCAR","price":1}"""),
        (400, "POST", "/marketplace/listings", """{"user_car_id":"BOBSCAR","price":0}"""),
        (409, "POST", "/marketplace/listings/nothing/buy", null),
        (409, "DELETE", "/marketplace/listings/BOBSOFFER", null),
        (404, "DELETE", "/users/me/cars/bobs~car", null),
        (400, "POST", "/friends/requests", """{"receiver_id":"ME"}"""),
        (404, "POST", "/friends/requests", """{"receiver_id":"nobody"}"""),
        (404, "DELETE", "/friends/" + "..%2F..%2Fusers", null),
        (403, "GET", "/users/BOB/status", null),
        (400, "GET", "/users/search?query=a", null),
        (400, "GET", "/users/search?query=abc&page_size=many", null),
        (400, "GET", "/users/search?query=abc%00", null),
        (404, "GET", "/vinyls/..%2F..%2Fetc%2Fpasswd", null),
        (400, "GET", "/ws/notifications?token=x", null),
        (404, "GET", "/clans/nothing", null),
    ];

    [Fact]
    public async Task Invalid_requests_are_refused_with_the_right_status()
    {
        var (eve, bob) = (await Enter("Eve"), await Enter("Bob"));
        // Bob needs a real car and a real offer, so that the rows naming them point to things that
        // exist but belong to somebody else.
        await bob.Post("/users/me/cars", new { cars = new[] { new { car_name = "bobs~car", car_data = new { } } } });
        string car = (await bob.Get("/users/me/cars"))[0]!["id"]!.GetValue<string>();
        string offer = (await bob.Post("/marketplace/listings", new { user_car_id = car, price = 100 }))["listing_id"]!.GetValue<string>();
        // The longer names have to be replaced first. If BOB came first, BOBSCAR would turn into
        // Bob's id followed by SCAR, and the row would test an unknown car instead of his.
        string fill(string text) => text.Replace("BOBSCAR", car).Replace("BOBSOFFER", offer).Replace("BOB", bob.Id).Replace("ME", eve.Id);

        // Wrong answers are collected and compared with an empty text at the end, so one run shows
        // all rows that differ and not just the first.
        var surprises = new StringBuilder();
        foreach (var (expected, method, path, body) in requests)
        {
            var (status, answer) = await eve.Call(method, fill(path), body is null ? null : new StringContent(fill(body), Encoding.UTF8, "application/json"));
            if (status != expected) surprises.AppendLine($"{method} {path} {body}: {status} instead of {expected}, {answer}");
        }
        Assert.Equal("", surprises.ToString());
        // Both balances are compared, because a payment that slipped through would lower one and
        // raise the other.
        Assert.Equal((40_000, 40_000), (await eve.Cash(), await bob.Cash()));
        // Eve asked to delete a car by this name, which she does not own but Bob does. His must
        // still be there.
        Assert.Equal("bobs~car", (await bob.Get("/users/me/cars"))[0]!["car_name"]!.GetValue<string>());
    }

    /// <summary>Everything that belongs to a player requires a token.</summary>
    [Fact]
    public async Task Only_the_marketplace_is_visible_without_a_login()
    {
        // Created without Enter, so this caller has no token.
        var stranger = new Caller(Address);
        // The path is part of both tuples below only to make a failed comparison name the path
        // that answered wrongly.
        foreach (string path in new[] { "/users/me", "/users/me/startup", "/users/me/currency", "/users/me/cars", "/users/me/notifications", "/users/me/clan",
            "/friends", "/friends/bootstrap", "/friends/presence", "/clans/invites", "/users/search?query=bob", "/vinyls/check-hash" })
            Assert.Equal((path, 401), (path, (await stranger.Call("GET", path)).Status));
        Assert.Equal(200, (await stranger.Call("GET", "/marketplace/listings")).Status);
    }

    /// <summary>Texts of players go into tables and come out again as they were.</summary>
    [Fact]
    public async Task SQL_in_player_texts_is_not_executed()
    {
        var eve = await Enter("Eve");
        // The text is stored twice, as a plain name and inside the JSON data of the car.
        await eve.Post("/users/me/cars", new { cars = new[] { new { car_name = Sql, car_data = new { note = Sql } } } });
        Assert.Equal(Sql, (await eve.Get("/users/me/cars"))[0]!["car_name"]!.GetValue<string>());
        string text = Uri.EscapeDataString(Sql);
        await eve.Get($"/marketplace/listings?seller_id={text}&car_name={text}&sort_by={text}&sort_order={text}");
        // The cut after 20 escaped characters falls between two escapes and leaves "x'; UPDATE u".
        // A cut after 18 would split a %20 and test broken escaping instead.
        await eve.Get($"/users/search?query={text[..20]}");
        Assert.Equal(40_000, await eve.Cash());
    }

    [Fact]
    public async Task Requests_that_are_too_large_are_refused()
    {
        var eve = await Enter("Eve");
        Assert.Equal(413, (await eve.Call("POST", "/clans", new { name = new string('x', 300_000) })).Status);
        // Letters is the length of the data alone; names and JSON syntax come on top.
        static object car(string name, int letters) => new { car_name = name, car_data = new { x = new string('x', letters) } };
        Assert.Equal(413, (await eve.Call("POST", "/users/me/cars", new { cars = new[] { car("too large", 1 << 20) } })).Status);
        // 101 tiny cars are refused for their number, hence 400 and not 413.
        var many = Enumerable.Range(0, 101).Select(i => new { car_name = $"{i}", car_data = new { } }).ToArray();
        Assert.Equal(400, (await eve.Call("POST", "/users/me/cars", new { cars = many })).Status);
        // Neither refused list may leave some of its cars behind.
        Assert.Empty((await eve.Get("/users/me/cars")).AsArray());

        // Together these cars have about 1.45 million letters, more than the single one refused
        // above, yet the smaller is stored. The size limit therefore applies to each car, and one
        // that is too large does not cost the player the others.
        await eve.Call("POST", "/users/me/cars", new { cars = new[] { car("too large", 1 << 20), car("with a thousand decals", 400_000) } });
        Assert.Equal("with a thousand decals", Assert.Single((await eve.Get("/users/me/cars")).AsArray())!["car_name"]!.GetValue<string>());
    }

    /// <summary>The server must not keep anything in memory for the searches of strangers.</summary>
    [Fact]
    public async Task Many_marketplace_searches_do_not_fill_the_memory()
    {
        var (eve, stranger) = (await Enter("Eve"), new Caller(Address));
        // Ten listings with 30,000 letters each make every page of results large enough to show up
        // in the memory measured below.
        foreach (int i in Enumerable.Range(0, 10))
            await eve.Post("/users/me/cars", new { cars = new[] { new { car_name = $"{i}", car_data = new { x = new string('x', 30_000) } } } });
        foreach (var car in (await eve.Get("/users/me/cars")).AsArray())
            await eve.Post("/marketplace/listings", new { user_car_id = car!["id"], price = 1000 });
        // Each price makes a different search, so no answer could be reused from an earlier one.
        // All prices stay below the 1000 that the cars cost, which is why each search finds all
        // ten.
        async Task look(int from, int to)
        {
            for (int price = from; price < to; price++)
                Assert.Equal(10, (await stranger.Get($"/marketplace/listings?min_price={price}"))["listings"]!.AsArray().Count);
        }

        await look(0, 20); // buffers that are used again and again
        // The full collection removes garbage first, so that the difference counts only what is
        // still referenced. It covers the managed memory of this process.
        long before = GC.GetTotalMemory(forceFullCollection: true);
        await look(20, 320);
        // 300 searches times 10 cars times 30,000 letters give the 90 MB. The lower bound is open
        // because memory may also shrink in the meantime.
        Assert.InRange(GC.GetTotalMemory(forceFullCollection: true) - before, long.MinValue, 40_000_000); // the pages together: at least 90 MB
    }

    [Fact]
    public async Task A_flood_of_requests_from_one_address_does_not_block_other_players()
    {
        var players = await Task.WhenAll(Enumerable.Range(0, 80).Select(i => Enter($"Player {i}")));
        // The flood comes from an address of its own, so limits per address can tell it from the
        // players.
        var stranger = new Caller(Address, "127.0.0.2");
        // Shared with the flood, which looks at it after each batch of 20 requests and so ends
        // once the current batch is answered.
        bool isOver = false;
        var flood = Task.Run(async () =>
        {
            while (!isOver) await Task.WhenAll(Enumerable.Range(0, 20).Select(_ => stranger.Call("GET", "/regions")));
        });
        var channels = await Task.WhenAll(players.Select(player => player.Listen())); // all reconnect in the same second
        foreach (var channel in channels)
        {
            // An open connection alone is not enough: the server must also have got round to
            // checking the token while the flood goes on.
            Assert.NotNull(await channel.Hear("auth_ok"));
            channel.Dispose();
        }
        // Has to be set before the flood is awaited, or the wait would never end.
        isOver = true;
        await flood;
    }

    [Fact]
    public async Task Large_uploads_do_not_delay_the_requests_of_other_players()
    {
        const int Lists = 30;
        var ann = await Enter("Ann");
        // Three senders with separate addresses share the uploads, ten each, so the load is not
        // held back by a limit on one of them alone.
        Caller[] eves = [await Enter("Eve", from: "127.0.0.2"), await Enter("Eva", from: "127.0.0.3"), await Enter("Evi", from: "127.0.0.4")];
        var things = Enumerable.Range(0, 5000).ToDictionary(static i => $"{i:x}", static _ => 1);
        // ToArray starts all uploads at once; without it they would be sent lazily, when something
        // reads the sequence.
        var flood = Enumerable.Range(0, Lists).Select(i => eves[i % eves.Length].Call("POST", "/users/me/things", things)).ToArray();
        // Once the first upload is answered, the server is surely busy with them, and only then
        // does Ann ask.
        await Task.WhenAny(flood);
        await ann.Post("/users/me/currency/change", new { cash_delta = 5 });
        // With 30 lists, at most 15 may be done when Ann has her answer. If she had to queue
        // behind them all, the count would be close to 30.
        Assert.InRange(flood.Count(static list => list.IsCompleted), 1, Lists / 2);
        await Task.WhenAll(flood);
    }

    /// <summary>Once a connection is open, a refusal is an error that fills the log.</summary>
    [Fact]
    public async Task Too_many_WebSocket_connections_are_refused_before_they_open()
    {
        var eve = await Enter("Eve");
        // All 150 attempts start together. A refusal before opening appears as a
        // WebSocketException while connecting and becomes false; any other exception fails the
        // test.
        bool[] opened = await Task.WhenAll(Enumerable.Range(0, 150).Select(async _ =>
        {
            try
            {
                using var channel = await eve.Listen();
                return true;
            }
            catch (System.Net.WebSockets.WebSocketException)
            {
                return false;
            }
        }));
        // One refusal is enough, since the number that get through depends on how fast the
        // connections close again.
        Assert.Contains(false, opened);
    }

    /// <summary>Behind a load balancer all players seem to have one address. Addresses that players claim themselves are not trusted.</summary>
    [Theory]
    [InlineData("127.0.0.1", 200)]
    [InlineData("192.0.2.7", 503)]
    public async Task Login_limits_use_the_client_address_only_from_a_trusted_load_balancer(string balancer, int expected)
    {
        await using var server = await StartNeighbour("--balancer", balancer, "--logins-per-minute", "3");
        int last = 0;
        foreach (string place in (string[])["198.51.100.1", "198.51.100.1", "198.51.100.1", "198.51.100.2"])
        {
            var player = new Caller($"127.0.0.1:{server.Port}");
            player.ComeFrom(place);
            // A new device each time, so that each login is one of a new player and only the
            // address links them.
            last = (await player.Call("POST", "/login", new { device_id = $"the device of {Guid.NewGuid()}" })).Status;
        }
        Assert.Equal(expected, last);
    }

    /// <summary>The name of a private room is its key.</summary>
    [Fact]
    public async Task Guessing_the_code_of_a_private_room_is_rate_limited()
    {
        var (ann, eve) = (await Enter("Ann"), await Enter("Eve"));
        Assert.Equal(200, await Knock(ann, "7391", mayCreate: true));
        // The guesses run from 7370 to 7389 and miss 7391. Some must be answered with 404 and the
        // rest with 429, in whatever order they arrive.
        int[] answers = await Task.WhenAll(Enumerable.Range(7370, 20).Select(code => Knock(eve, $"{code}")));
        Assert.Equal([404, 429], answers.Distinct().Order());
        // Even the right code gets 429 now, so the answer does not reveal that the room exists.
        Assert.Equal(429, await Knock(eve, "7391"));
        Assert.Equal(200, await Knock(await Enter("Bob"), "7391")); // players who know it get in at once
    }

    /// <summary>Players in a private room rely on no stranger joining them.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public async Task A_public_and_a_private_room_cannot_share_a_name(bool isFirstForAll)
    {
        var (ann, eve) = (await Enter("Ann"), await Enter("Eve"));
        Assert.Equal(200, await Knock(ann, "Drift", mayCreate: true, isVisible: isFirstForAll));
        // The names differ only in case and still count as the same. The request is refused for
        // its visibility alone, as the next one with the matching visibility succeeds.
        Assert.Equal(409, await Knock(eve, "drift", mayCreate: true, isVisible: !isFirstForAll));
        Assert.Equal(200, await Knock(eve, "drift", mayCreate: true, isVisible: isFirstForAll));
    }

    /// <summary>
    /// Asks for a seat and returns only the status. The token travels in the body here, and without
    /// mayCreate a room that does not exist gives 404.
    /// </summary>
    static async Task<int> Knock(Caller who, string room, bool mayCreate = false, uint? edition = null, bool isVisible = false) =>
        (await who.Call("POST", "/lobby/seat", new
        {
            AuthCookie = who.Token, app_version = "1", region = "eu", name = room, may_create = mayCreate, edition, is_visible = isVisible,
        })).Status;

    /// <summary>
    /// Ann may create the room, so the edition is what gets her refused; the other tests leave it
    /// out.
    /// </summary>
    [Fact]
    public async Task A_game_with_an_incompatible_version_gets_no_seat() =>
        Assert.Equal(426, await Knock(await Enter("Ann"), "Quay", mayCreate: true, edition: 1));

    /// <summary>Eight free accounts ask for seats in a room again and again, and never join.</summary>
    [Fact]
    public void Unused_seat_reservations_do_not_block_other_players()
    {
        using var host = new RoomHost(0, new(), static _ => null, []);
        var clock = new Watch();
        var rooms = new RoomDirectory(host, clock);
        var wish = new RoomDirectory.Wish("1", "eu", "quay", MayCreate: true, IsVisible: true, Seats: 8, Properties: null);
        var answers = new List<int>();
        // One pass is one second of the Watch. The strangers ask at 0, 10, 20 and so on, Bob
        // halfway between at 5, 15, 25.
        for (int second = 0; second < 60; second++, clock.Seconds++)
        {
            if (second % 10 == 0)
                for (int i = 0; i < 8; i++) rooms.Promise($"stranger {i}", wish);
            if (second % 10 != 5) continue;
            try
            {
                rooms.Promise("bob", wish);
                answers.Add(200);
            }
            catch (Refused refused)
            {
                answers.Add(refused.Status);
            }
        }
        // Bob is refused at seconds 5 and 15 and gets a seat from second 25 on. Asking again may
        // prolong a reservation for a while, but not without end.
        Assert.Equal([409, 409, 200, 200, 200, 200], answers);
    }

    /// <summary>The player had a seat, but came so late that somebody else got it.</summary>
    [Fact]
    public void A_seat_reservation_expires_if_the_player_comes_too_late()
    {
        // Made of the same version, region and name as the wish below, so the host and the
        // directory mean the same room.
        const string key = "1/eu/quay";
        // The host knows whichever user connects, so a refusal can only be about the seat.
        using var host = new RoomHost(0, new(), static user => new(key, user, new byte[32]), []);
        var clock = new Watch();
        var rooms = new RoomDirectory(host, clock);
        var wish = new RoomDirectory.Wish("1", "eu", "quay", MayCreate: true, IsVisible: true, Seats: 1, Properties: null);
        rooms.Promise("ann", wish);
        // After 15 seconds Ann's reservation has lapsed, otherwise Bob's request for the only seat
        // would throw.
        clock.Seconds += 15;
        rooms.Promise("bob", wish);
        // A tuple is evaluated from left to right, so Ann knocks first. She is refused although
        // nobody is in the room yet, because the seat is reserved for Bob.
        Assert.Equal((Refusal.TooMany, Refusal.None), (enter("ann"), enter("bob")));
        Assert.Equal(1, host.Players[key]);

        // Connects over real UDP and keeps the connection going until it is lost, a player appears
        // or 30 seconds have passed. Running out of time is not reported, so the count of players
        // in the host is what proves that Bob got in.
        Refusal enter(string user)
        {
            var player = new UdpConnection(new(), new(IPAddress.Loopback, host.Port), user, new byte[32]);
            for (var patience = Stopwatch.StartNew(); !player.IsLost && player.Peer.Players.Count == 0 && patience.Elapsed.TotalSeconds < 30; Thread.Sleep(5))
            {
                player.Receive();
                player.Step();
            }
            return player.Refusal;
        }
    }

    /// <summary>After a restart. The thread that runs all rooms waits for the same lock.</summary>
    [Fact]
    public void Ten_thousand_players_get_seats_quickly_after_a_restart()
    {
        using var host = new RoomHost(0, new(), static _ => null, []);
        // This Watch stands still, so no reservation expires while the loop runs; the time taken
        // is measured by a Stopwatch.
        var rooms = new RoomDirectory(host, new Watch());
        var clock = Stopwatch.StartNew();
        // Dividing by 8 fills one room after the other: players 0 to 7 go to "quay 0", player 9999
        // to "quay 1249", which makes 1250 full rooms.
        for (int i = 0; i < 10_000; i++) rooms.Promise($"{i}", new("1", "eu", $"quay {i / 8}", MayCreate: true, IsVisible: true, Seats: 8, Properties: null));
        Assert.Equal(1250, rooms.All("1", "eu").Count);
        Assert.InRange(clock.Elapsed.TotalSeconds, 0, 10); // it would take a hundred if each were compared with all others
    }

    /// <summary>After a restart, players who were waiting for a full room can be faster than those who drove in it.</summary>
    [Fact]
    public void After_a_restart_seats_are_held_for_returning_players()
    {
        using var host = new RoomHost(0, new(), static _ => null, []);
        var clock = new Watch();
        var rooms = new RoomDirectory(host, clock);
        var wish = new RoomDirectory.Wish("1", "eu", "quay", MayCreate: true, IsVisible: true, Seats: 3, Properties: null);
        rooms.Promise("ann", wish, isBack: true);
        // Two of three seats are free, but a returning player has shown that the room existed
        // before, so they are held for others who may come back.
        Assert.Equal(409, Assert.Throws<Refused>(() => rooms.Promise("eve", wish)).Status);
        // Eve gets the room she named, even though she seeks company and there is some in the
        // other one.
        Assert.Equal("hill", rooms.Promise("eve", wish with { Name = "hill", SeeksCompany = true }).Room);
        rooms.Promise("bob", wish, isBack: true);
        clock.Seconds += 12;
        Assert.Equal("quay", rooms.Promise("eve", wish).Room); // players who have not come back by now lose their seats

        clock.Seconds += 13;
        rooms.Told();
        // 25 seconds after the start, a return no longer makes the directory hold seats; if it
        // did, Eve would be refused again as at the beginning.
        rooms.Promise("ann", wish, isBack: true); // the room was only empty while Ann's connection was lost
        Assert.Equal("quay", rooms.Promise("eve", wish).Room);
    }

    /// <summary>
    /// A clock that moves only when a test changes Seconds. With a frequency of 1 a timestamp is a
    /// whole second, so going from 1000 to 1015 is 15 seconds to whoever measures with it.
    /// </summary>
    sealed class Watch : TimeProvider
    {
        public long Seconds = 1000;
        public override long TimestampFrequency => 1;
        public override long GetTimestamp() => Seconds;
    }

    [Fact]
    public async Task Guessing_a_password_does_not_lock_out_the_account_owner()
    {
        var (ann, eve) = (await Enter("Ann"), await Enter("Eve", from: "127.0.0.2"));
        static object credentials(string name, string password) => new { device_id = $"another device of {name}", email = "ann@example.org", password };
        await ann.Post("/users/me/upgrade/password", new { email = "ann@example.org", password = "correct horse" });
        // Five wrong guesses get 403, the sixth gets 429.
        for (int i = 0; i < 6; i++) Assert.Equal(i < 5 ? 403 : 429, (await eve.Call("POST", "/login", credentials("Eve", $"wrong guess {i}"))).Status);
        // Comes after Eve has reached the limit and also uses a new device, so a limit counted for
        // the account would hit Ann here.
        await ann.Post("/login", credentials("Ann", "correct horse"));
    }

    [Fact]
    public async Task A_player_cannot_flood_another_one_with_notifications()
    {
        var (eve, bob) = (await Enter("Eve"), await Enter("Bob"));
        await eve.Earn(20);
        for (int i = 0; i < 20; i++) await eve.Call("POST", "/users/me/send-money", new { receiver_id = bob.Id, amount = 1, currency_type = "cash" });
        // Of 20 payments at least one is announced, but not each of them.
        Assert.InRange((await bob.Get("/users/me/notifications")).AsArray().Count, 1, 12);
    }

    /// <summary>Bob is away, and his inbox must keep room for friends and honest strangers.</summary>
    [Theory]
    [InlineData(24, 0, false, 200)]
    [InlineData(25, 0, true, 409)]
    [InlineData(0, 500, false, 409)]
    [InlineData(0, 500, true, 200)]
    public async Task One_sender_cannot_fill_another_players_inbox(int fromEve, int fromOthers, bool areFriends, int expected)
    {
        var (eve, bob) = (await Enter("Eve"), await Enter("Bob"));
        await eve.Earn(1);
        if (areFriends) Write($"INSERT INTO friends (user_id, friend_id) VALUES ('{eve.Id}', '{bob.Id}')");
        // The first rows have Eve as sender and the others none, as the CASE has no ELSE. 24 from
        // Eve leave room for one more and 25 do not, even between friends; 500 from others shut
        // out strangers but not friends. The recursion yields a row even for a sum of 0, so one of
        // the two numbers must be positive.
        Write($$"""
            WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < {{fromEve + fromOthers}})
            INSERT INTO notifications (id, user_id, type, payload, created_at, sender)
            SELECT CAST(i AS text), '{{bob.Id}}', 'money_received', '{}', '', CASE WHEN i <= {{fromEve}} THEN '{{eve.Id}}' END FROM n
            """);
        Assert.Equal(expected, (await eve.Call("POST", "/users/me/send-money", new { receiver_id = bob.Id, amount = 1, currency_type = "cash" })).Status);
    }

    /// <summary>The server has to keep and decide each pot, and a room sends everything to each newcomer.</summary>
    [Fact]
    public async Task The_numbers_of_seat_requests_and_open_stakes_are_limited()
    {
        var eve = await Enter("Eve");
        for (int i = 0; i < 30; i++) Assert.Equal(200, await Knock(eve, "Quay", mayCreate: true));
        Assert.Equal(429, await Knock(eve, "Quay"));
        const string hundred = "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100)";
        Write($"{hundred} INSERT INTO pots (id, opened_at) SELECT CAST(i AS text), '9999' FROM n");
        // Eve has a stake of nothing in each of the 100 pots. It is the number of open stakes that
        // counts, not their cash.
        Write($"{hundred} INSERT INTO stakes (pot, player, cash, is_racing) SELECT CAST(i AS text), '{eve.Id}', 0, 0 FROM n");
        Assert.Equal(409, (await eve.Call("POST", "/pots/another/stake", new { cash = 0, is_racing = false })).Status);
        // She already has a stake in pot 7, so changing it adds none and is allowed at the limit.
        Assert.Equal(200, (await eve.Call("POST", "/pots/7/stake", new { cash = 0, is_racing = false })).Status);
    }

    /// <summary>All claims are kept for ever, and read at each login.</summary>
    [Fact]
    public async Task The_number_of_claims_per_player_is_limited()
    {
        var eve = await Enter("Eve");
        // Sends a thousand names at once: claim(2) covers gift/2000 to gift/2999, so calls with
        // different numbers never overlap.
        async Task<int> claim(int thousand) =>
            (await eve.Call("POST", "/users/me/claims", Enumerable.Range(1000 * thousand, 1000).Select(static number => $"gift/{number}"))).Status;
        for (int i = 0; i < 10; i++) Assert.Equal(200, await claim(i));
        Assert.Equal(400, await claim(10));
        // Names that are already claimed add nothing to the 10,000, so a repeated request succeeds
        // even when the limit is reached.
        Assert.Equal(200, await claim(0)); // sent again
    }

    [Fact]
    public async Task A_player_with_thousands_of_claims_can_still_claim_new_rewards_once()
    {
        var ann = await Enter("Ann");
        Write($"""
            WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 10000)
            INSERT INTO claims (player, name, note, paid_at) SELECT '{ann.Id}', 'free/junkyard/' || i, 'then', '2020' FROM n
            """);
        // The same request twice: the first is paid, the second finds the claim taken, and the
        // balance rises by 10 only once.
        foreach (int expected in (int[])[200, 409])
            Assert.Equal(expected, (await ann.Call("POST", "/users/me/currency/change?claim=gift%2F1&note=", new { cash_delta = 10 })).Status);
        Assert.Equal(40_010, await ann.Cash());
    }

    /// <summary>A program can have only a limited number of connections, and without a free one no player could log in.</summary>
    [Fact]
    public async Task One_address_cannot_use_up_all_connections()
    {
        var lines = new List<Socket>();
        for (int i = 0; i < 1100; i++)
        {
            lines.Add(new(SocketType.Stream, ProtocolType.Tcp));
            // Port 0 lets the system choose a free one; only the address matters.
            lines[^1].Bind(new IPEndPoint(IPAddress.Parse("127.0.0.2"), 0));
            await lines[^1].ConnectAsync(IPEndPoint.Parse(Address));
        }
        // Connecting succeeds before the server can decide, so the refusal shows only here:
        // reading 0 bytes means that the other side has closed the line. A line left open would
        // run into the timeout.
        Assert.Equal(0, await lines[^1].ReceiveAsync(new byte[1]).WaitAsync(TimeSpan.FromSeconds(5))); // hung up
        // Ann logs in while the other lines are still held, so they must not be disposed of
        // earlier.
        await Enter("Ann");
        lines.ForEach(static line => line.Dispose());
    }

    /// <summary>Games retry requests that fail with 500 or above.</summary>
    [Fact]
    public async Task Requests_that_can_never_succeed_get_a_status_that_stops_retries()
    {
        var eve = await Enter("Eve");
        Assert.Equal(200, (await eve.Call("POST", "/users/me/currency/change", new { cash_delta = 5 }, key: "one key")).Status);
        // The key was used for a different request. Neither the stored 200 nor a status that
        // invites another try may come back.
        Assert.Equal(409, (await eve.Call("POST", "/marketplace/listings/nothing/buy", null, key: "one key")).Status);
        // The closing boundary is missing, so the server reaches the end of the body in the middle
        // of the file.
        var broken = new StringContent("--x\r\nContent-Disposition: form-data; name=\"file\"; filename=\"a\"\r\n\r\nno end");
        broken.Headers.ContentType = new("multipart/form-data") { Parameters = { new("boundary", "x") } };
        Assert.Equal(400, (await eve.Call("POST", "/vinyls/upload", broken)).Status);
    }

    /// <summary>A full disk, or a database that restarts.</summary>
    [Fact]
    public async Task Background_work_continues_after_an_exception()
    {
        using var work = new Stumbler();
        await work.StartAsync(default);
        await work.Later.Task.WaitAsync(TimeSpan.FromSeconds(30));
        await work.StopAsync(default);
    }

    /// <summary>
    /// Fails in its first two rounds and reports success in the third, which is reached only if the
    /// base class carries on after an exception.
    /// </summary>
    sealed class Stumbler() : Rounds(TimeSpan.FromMilliseconds(1), NullLogger.Instance)
    {
        public readonly TaskCompletionSource Later = new();
        int rounds;

        /// <summary>
        /// The exception leaves the method directly instead of through a failed task. TrySetResult
        /// is needed because more rounds can follow before the work is stopped, and SetResult would
        /// throw in the fourth.
        /// </summary>
        protected override Task Round() => ++rounds < 3 ? throw new IOException("No space left on device") : Task.FromResult(Later.TrySetResult());
    }
}
