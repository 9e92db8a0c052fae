/*
 * Lets several players act on a running server and checks what the others get to know, through
 * HTTP answers and through the channel that Listen opens. A typical test calls Enter for each
 * player, lets one of them act, and then looks from another's side with Hear or Get; null from
 * Hear means that the channel ended without such a message. Write changes the database directly,
 * to create states that would take too long to wait for, such as old entries. Tests with
 * StartNeighbour run a second server on the same database. For play in a room, Sit gets a seat and
 * Drive keeps its connection going.
 */
using System.Diagnostics;
using System.Net;
using System.Text.Json.Nodes;
using Kestrava.Game.Interface;
using Kestrava.Realtime;
using Kestrava.Realtime.Udp;
using Kestrava.Server.Notifications;

namespace Kestrava.Server.Tests;

/// <summary>What players learn about each other: friends, clans, whereabouts, and notifications that arrive exactly once.</summary>
public sealed class CompanyTests : Town
{
    [Fact]
    public async Task Players_can_become_friends_see_each_other_online_and_unfriend()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        using var bobHears = await bob.Listen();
        // Bob's channel must be accepted before Ann sends her request, so that the notification
        // can reach him live.
        await bobHears.Hear("auth_ok");
        string request = (await ann.Post("/friends/requests", new { receiver_id = bob.Id }))["request_id"]!.GetValue<string>();
        var news = (await bobHears.Hear("notification"))!["data"]!;
        Assert.Equal(("friend_update", "received", "Ann"), (news["type"]!.GetValue<string>(), news["payload"]!["op"]!.GetValue<string>(),
            news["payload"]!["other_username"]!.GetValue<string>()));

        Assert.Equal(409, (await ann.Call("POST", $"/friends/requests/{request}/accept")).Status); // only the one who was asked may
        // Ann's open request to Bob gives him the status 2 in her search, and the filter has to
        // find him by it, together with the id of the request.
        var found = (await ann.Get("/users/search?query=bob&friendship_status=2"))["players"]![0]!;
        Assert.Equal(bob.Id, (await ann.Get($"/users/search?query={bob.Id}"))["players"]![0]!["user_id"]!.GetValue<string>()); // by the user id
        // A text that fits nobody's name or id gives an empty list, not an error.
        Assert.Empty((await ann.Get($"/users/search?query={new string('b', 32)}"))["players"]!.AsArray());
        // The emoji stays out of the way: the letters alone are enough to find her.
        var zoe = await Enter("Zoe🏁");
        Assert.Equal(zoe.Id, (await ann.Get("/users/search?query=zoe"))["players"]![0]!["user_id"]!.GetValue<string>());
        Assert.Equal((2, request), (found["friendship_status"]!.GetValue<int>(), found["request_id"]!.GetValue<string>()));

        await bob.Post($"/friends/requests/{request}/accept");
        var annsFriends = await ann.Get("/friends/bootstrap");
        Assert.Equal("Bob", annsFriends["friends"]![0]!["username"]!.GetValue<string>());
        // Bob's channel is still open, so he counts as online although Ann herself has not
        // connected yet.
        Assert.True(annsFriends["presence"]![0]!["app_online"]!.GetValue<bool>());

        // The block ends Ann's channel before the rest of the test, and that is what Bob hears of
        // afterwards.
        using (var annHears = await ann.Listen())
        {
            Assert.True((await bobHears.Hear("friend_presence"))!["data"]!["app_online"]!.GetValue<bool>());
            Assert.Equal(bob.Id, (await annHears.Hear("friend_presence"))!["data"]!["friend_id"]!.GetValue<string>()); // Bob was online before Ann
            // Changes of picture and name travel as friend_presence too, so friends see them
            // without asking again.
            await bob.Call("PUT", "/users/me/profile", new { selected_profile_picture_id = 77 });
            Assert.Equal(77, (await annHears.Hear("friend_presence"))!["data"]!["selected_profile_picture_id"]!.GetValue<int>());
            await bob.Post("/users/me/username", new { new_username = "Bobby" });
            Assert.Equal("Bobby", (await annHears.Hear("friend_presence"))!["data"]!["username"]!.GetValue<string>());
        }
        Assert.False((await bobHears.Hear("friend_presence"))!["data"]!["app_online"]!.GetValue<bool>()); // Ann is gone

        // One side is enough to end a friendship: Bob deletes it, and Ann's list is empty as well.
        Assert.Equal(200, (await bob.Call("DELETE", $"/friends/{ann.Id}")).Status);
        Assert.Empty((await ann.Get("/friends")).AsArray());
        Assert.Equal(403, (await ann.Call("GET", $"/users/{bob.Id}/status")).Status); // only friends may know where Bob is
    }

    /// <summary>Bob's server died, or the disk was full when he left, so his entry is still in the database.</summary>
    [Theory]
    [InlineData("'another'", "'2000'")]
    [InlineData("machine", "'9999'")]
    public async Task A_stale_presence_entry_is_shown_as_offline(string machine, string seenAt)
    {
        // Both parameters are pieces of SQL. "'another'" is a text, but machine without quotes is
        // the column of the selected row, so it means Ann's own server. The first case is an entry
        // of another server last seen in 2000. The second has a time far ahead, but names this
        // server, which has no such channel.
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        await ann.Post("/friends/requests", new { receiver_id = bob.Id });
        // A request in the opposite direction counts as acceptance, so these two lines make them
        // friends. Several tests below use the same short way.
        await bob.Post("/friends/requests", new { receiver_id = ann.Id });
        using var annHears = await ann.Listen();
        // Ann's entry must be in the table before the INSERT, which selects from it: from an empty
        // table it would insert nothing.
        await annHears.Hear("auth_ok");
        Write($"INSERT INTO presence SELECT '{bob.Id}', 'the last channel', {machine}, NULL, NULL, 0, NULL, {seenAt}, NULL FROM presence");
        Assert.False((await annHears.Hear("friend_presence"))!["data"]!["app_online"]!.GetValue<bool>());
    }

    /// <summary>For a server whose clock was an hour ahead when it started, everybody seems to have been there before.</summary>
    [Fact]
    public async Task Players_stay_online_when_the_server_clock_is_set_back()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        foreach (var (one, other) in new[] { (ann, bob), (bob, ann) }) await one.Post("/friends/requests", new { receiver_id = other.Id });
        using var channel = await ann.Listen();
        await channel.Hear("auth_ok");
        await Task.Delay(6000);
        // An entry from 2000 looks long dead. Since Ann's channel is still open, her server has to
        // renew the time within the next six seconds, before Bob asks.
        Write("UPDATE presence SET seen_at = '2000-01-01T00:00:00.000Z'");
        await Task.Delay(6000);
        Assert.True((await bob.Get("/friends/presence"))[0]!["app_online"]!.GetValue<bool>());
    }

    /// <summary>Bob was still there when Ann logged in, so the count was two.</summary>
    [Fact]
    public async Task A_new_player_receives_the_correct_number_of_players_online()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        // The using covers this statement alone, so Bob's channel is closed before Ann's opens.
        // Her count must be one again, even if the server has hardly noticed that he left.
        using (var bobHears = await bob.Listen()) Assert.Equal(1, (await bobHears.Hear("online_player_count"))!["data"]!.GetValue<int>());
        using var annHears = await ann.Listen();
        Assert.Equal(1, (await annHears.Hear("online_player_count"))!["data"]!.GetValue<int>());
    }

    /// <summary>A game sends nothing as long as it receives enough.</summary>
    [Fact]
    public async Task A_silent_but_responsive_player_stays_online_and_a_frozen_one_does_not()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        await ann.Post("/friends/requests", new { receiver_id = bob.Id });
        await bob.Post("/friends/requests", new { receiver_id = ann.Id });
        var usual = Channel.Silence;
        // Silence is static and holds for the whole server, so the test shortens it to see a
        // frozen player dropped within seconds. The finally block puts it back, or later tests
        // would lose their slow players.
        Channel.Silence = TimeSpan.FromSeconds(2);
        try
        {
            using var annHears = await ann.Listen();
            // The second round keeps Ann connected for longer than one period of silence, and
            // shows that Bob can come back after he was dropped.
            for (int time = 0; time < 2; time++)
            {
                // Nobody reads from this channel, so Bob's side gives no sign of life. Ann sends
                // nothing either, but the loop below keeps reading from hers.
                using var frozen = await bob.Listen();
                bool isOnline;
                // Reads on until Bob is reported offline. If the server dropped Ann instead, Hear
                // would return null and the test would fail with an exception.
                do isOnline = (await annHears.Hear("friend_presence"))!["data"]!["app_online"]!.GetValue<bool>();
                while (isOnline);
            }
        }
        finally
        {
            Channel.Silence = usual;
        }
    }

    [Fact]
    public async Task The_guests_of_a_private_room_are_hidden_from_outsiders()
    {
        var (ann, bob, eve) = (await Enter("Ann"), await Enter("Bob"), await Enter("Eve"));
        // Eve sits in a public room in "us", Ann and Bob in a private one in "eu", both called
        // 7391. The time in the seventh column puts Ann before Bob, and '9999' as the last sign of
        // life keeps the entries from looking stale.
        foreach (var (who, region, isPrivate, since) in new[] { (eve, "us", 0, 1), (ann, "eu", 1, 2), (bob, "eu", 1, 3) }) // Eve's room has the same name
            Write($"INSERT INTO presence VALUES ('{who.Id}', '', 'another', '7391', '{region}', {isPrivate}, '2020-01-01T00:00:0{since}.000Z', '9999', NULL)");
        // Eve may see neither Ann nor Bob, though her room has the same name. Bob is a guest of
        // the private room, so he sees everybody in it, but not Eve.
        Assert.Equal(["Eve"], await guests(eve));
        Assert.Equal(["Ann", "Bob"], await guests(bob));

        static async Task<IEnumerable<string>> guests(Caller asker) =>
            (await asker.Get("/rooms/7391"))["players"]!.AsArray().Select(static guest => guest!["username"]!.GetValue<string>());
    }

    /// <summary>At the same moment, and into each other's room: they would only swap places.</summary>
    [Fact]
    public async Task If_two_friends_follow_each_other_only_one_changes_rooms()
    {
        var (ann, bob, eve) = (await Enter("Ann"), await Enter("Bob"), await Enter("Eve"));
        await ann.Post("/friends/requests", new { receiver_id = bob.Id });
        await bob.Post("/friends/requests", new { receiver_id = ann.Id });
        // Order sorts the two status codes, because it does not matter which of the friends wins.
        Assert.Equal([200, 409], (await Task.WhenAll(follow(ann, bob), follow(bob, ann))).Order());
        // Makes the journey old, so that it no longer holds anybody back. Then Bob sets off to
        // Ann, and Ann is refused because he is already on his way to her. Eve is refused for
        // another reason: she is no friend.
        Write("UPDATE journeys SET begun_at = '2000-01-01T00:00:00.000Z'");
        Assert.Equal((200, 409, 403), (await follow(bob, ann), await follow(ann, bob), await follow(eve, ann)));

        static async Task<int> follow(Caller who, Caller whom) => (await who.Call("POST", $"/users/{whom.Id}/follow")).Status;
    }

    [Fact]
    public async Task If_three_friends_follow_each_other_in_a_ring_only_one_changes_rooms()
    {
        var ring = new[] { await Enter("Ann"), await Enter("Bob"), await Enter("Eve") };
        for (int i = 0; i < 3; i++)
        {
            // Player i and player (i + 1) % 3 become friends: 0 with 1, 1 with 2, and 2 with 0.
            // Later each follows the next one in the ring.
            await ring[i].Post("/friends/requests", new { receiver_id = ring[(i + 1) % 3].Id });
            await ring[(i + 1) % 3].Post("/friends/requests", new { receiver_id = ring[i].Id });
        }
        // One journey stops both others. If 0 is on the way to 1, then 1 must stay where he is
        // expected, and 2 cannot follow 0, who is leaving.
        Assert.Equal([200, 409, 409], (await Task.WhenAll(Enumerable.Range(0, 3).Select(follow))).Order());

        Write("UPDATE journeys SET begun_at = '2000-01-01T00:00:00.000Z'");
        // After the old journey has lost its force, 0 sets off to 1, so that the next steps start
        // from a known state instead of a race.
        Assert.Equal(200, await follow(0));
        Write($"INSERT INTO presence VALUES ('{ring[0].Id}', '', 'another', 'quay', 'eu', 0, '9999', '9999', NULL)"); // the first one has arrived
        // The arrival ends the journey of 0, so 1 is free to go to 2. Now 1 is under way himself,
        // and 0 cannot follow him. The tuple runs from left to right, and this order is needed.
        Assert.Equal((200, 409), (await follow(1), await follow(0)));

        async Task<int> follow(int who) => (await ring[who].Call("POST", $"/users/{ring[(who + 1) % 3].Id}/follow")).Status;
    }

    [Fact]
    public async Task Two_players_who_send_each_other_requests_become_friends()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        await ann.Post("/friends/requests", new { receiver_id = bob.Id });
        // The second request meets the first one and accepts it, so no open request may be left on
        // Ann's side.
        await bob.Post("/friends/requests", new { receiver_id = ann.Id });
        foreach (var asker in new[] { ann, bob }) // neither knew of the other's wish
            Assert.Equal("accepted", (await asker.Get("/users/me/notifications")).AsArray()[^1]!["payload"]!["op"]!.GetValue<string>());
        Assert.Single((await ann.Get("/friends")).AsArray());
        Assert.Empty((await ann.Get("/friends/requests/sent")).AsArray());
    }

    /// <summary>Otherwise a player could fill the inbox of somebody who is away, and no gift would arrive there.</summary>
    [Fact]
    public async Task Repeated_friend_requests_leave_only_one_notification()
    {
        var (ann, bob, eve) = (await Enter("Ann"), await Enter("Bob"), await Enter("Eve"));
        await ann.Post("/friends/requests", new { receiver_id = bob.Id });
        // Eve asks and cancels three times. Her latest news takes the place of the one before, so
        // Bob keeps two notifications instead of seven. Ann's stays untouched, which shows that
        // senders are kept apart.
        for (int time = 0; time < 3; time++)
        {
            string request = (await eve.Post("/friends/requests", new { receiver_id = bob.Id }))["request_id"]!.GetValue<string>();
            Assert.Equal(["Ann received", "Eve received"], await news());
            Assert.Equal(200, (await eve.Call("DELETE", $"/friends/requests/{request}")).Status);
            Assert.Equal(["Ann received", "Eve cancelled"], await news());
        }

        // Gives texts like "Eve cancelled" in the order in which the inbox lists them.
        async Task<IEnumerable<string>> news() => (await bob.Get("/users/me/notifications")).AsArray()
            .Select(static one => $"{one!["payload"]!["other_username"]} {one["payload"]!["op"]}");
    }

    [Fact]
    public async Task Notifications_stay_until_the_receiver_confirms_them()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        // Ann earns exactly the amount that she sends next.
        await ann.Earn(5);
        await ann.Post("/users/me/send-money", new { receiver_id = bob.Id, amount = 5, currency_type = "cash" });
        // After a restart the notification can come only from the database. Reading it does not
        // confirm it: the list and the startup answer both carry the same id.
        await Restart();
        string id = (await bob.Get("/users/me/notifications"))[0]!["id"]!.GetValue<string>();
        Assert.Equal(id, (await bob.Get("/users/me/startup"))["notifications"]![0]!["id"]!.GetValue<string>());
        // The server accepts the call but confirms nothing, since the notification belongs to Bob.
        // His own call with the same id then removes it.
        await ann.Post("/users/me/notifications/booked", new { notification_ids = new[] { id } }); // not hers
        Assert.Single((await bob.Get("/users/me/notifications")).AsArray());
        await bob.Post("/users/me/notifications/booked", new { notification_ids = new[] { id } });
        Assert.Empty((await bob.Get("/users/me/notifications")).AsArray());
    }

    [Fact]
    public async Task A_later_login_takes_over_the_session()
    {
        var ann = await Enter("Ann");
        using var first = await ann.Listen();
        Assert.NotNull(await first.Hear("auth_ok"));
        // Entering again is a newer login of the same account, and that is what gives it the
        // session.
        using var second = await (await Enter("Ann")).Listen();
        Assert.NotNull(await second.Hear("auth_ok"));
        Assert.NotNull(await first.Hear("session_replaced"));
        // After session_replaced the first channel is closed, so Hear returns null. The code 4002
        // tells this end from 4001, which an unknown token gets below.
        Assert.Null(await first.Hear("anything"));
        Assert.Equal(4002, first.CloseCode);

        ann.UseToken("a token that never was");
        using var stranger = await ann.Listen();
        Assert.Null(await stranger.Hear("auth_ok"));
        Assert.Equal(4001, stranger.CloseCode);
    }

    /// <summary>The server was busy and handles the first connection after the second one; with several servers, each gets one of them.</summary>
    [Fact]
    public async Task A_second_connection_of_the_same_game_does_not_replace_the_session()
    {
        var ann = await Enter("Ann");
        using var living = await ann.Listen();
        Assert.NotNull(await living.Hear("auth_ok"));
        // A second server can join only where the database is shared, that is with PostgreSQL.
        // Otherwise the second connection goes to the same server, and await using does nothing
        // for null.
        await using var neighbour = Book.IsShared ? await StartNeighbour() : null;
        var again = new Caller(neighbour is null ? Address : $"127.0.0.1:{neighbour.Port}", Caller.Home);
        // The same token means the same login, so neither connection is newer as a session. The
        // older one is closed with 1000 and without session_replaced, unlike after a later login.
        again.UseToken(ann.Token);
        using var late = await again.Listen();
        Assert.Null(await living.Hear("session_replaced"));
        Assert.Equal(1000, living.CloseCode); // after which games come back
    }

    /// <param name="hasSlept">so long that its token has run out, and it has a new one</param>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public async Task A_reconnecting_game_does_not_replace_a_newer_login(bool hasSlept)
    {
        var left = await Enter("Ann");
        await Task.Delay(5); // ms; logins are told apart by their time
        var here = await Enter("Ann");
        for (int breaks = 0; breaks < 2; breaks++) // the connection may also break on the device in use
        {
            using var channel = await here.Listen();
            Assert.NotNull(await channel.Hear("auth_ok"));
            // login_at carries the time of the old login into the new token. Without it a device
            // that merely woke up could pass for the latest login and push out the one in use.
            if (hasSlept) left.UseToken(await left.Post("/auth/refresh", new { device_id = "the secret device of Ann", login_at = left.LoginAt }));
            using var late = await left.Listen();
            // Here the one that comes late is turned away, while the channel of the newer login
            // stays.
            Assert.NotNull(await late.Hear("session_replaced"));
            // The same rule holds for seats: the older login gets 403, the newer one 200, even
            // with a fresh token on the older device.
            Assert.Equal((403, 200), (await returnToRoom(left), await returnToRoom(here)));
        }
        bool isBack = false; // as soon as Ann has left the other device
        // The server may need a moment to notice that the newer device has gone, so a refused
        // channel is simply opened again, up to a hundred times.
        for (int tries = 0; !isBack && tries < 100; tries++)
        {
            using var channel = await left.Listen();
            isBack = await channel.Hear("auth_ok") is not null;
        }
        Assert.True(isBack);

        // The body is written out because it has lost in it, which Wish does not send.
        async Task<int> returnToRoom(Caller who) => (await who.Call("POST", "/lobby/seat",
            new { AuthCookie = who.Token, app_version = "1", region = "eu", name = "Quay", may_create = true, lost = Address })).Status;
    }

    [Theory]
    [InlineData("İZMİR")]
    [InlineData("ızmır")]
    public async Task Friends_and_their_rooms_are_found_from_a_Turkish_keyboard(string written)
    {
        // The friend is written with a plain I. The two test words have the dotted capital and the
        // dotless small letter, which ordinary lower case does not turn into a plain i, so the
        // server must bring them to the same form.
        var (ann, friend) = (await Enter("Ann"), await Enter("Izmir"));
        Assert.Equal(friend.Id, (await ann.Get($"/users/search?query={Uri.EscapeDataString(written)}"))["players"]![0]!["user_id"]!.GetValue<string>());
        await friend.Post("/lobby/seat", Wish(friend, "Izmir"));
        // Without the right to create, 200 can only mean that the friend's room was found.
        // Otherwise a new room would hide a failed search.
        Assert.Equal(200, (await ann.Call("POST", "/lobby/seat", Wish(ann, written, mayCreate: false))).Status);
    }

    /// <summary>A server behind a home router has another address than the one that its players use.</summary>
    [Fact]
    public async Task A_room_has_the_server_address_that_its_player_used()
    {
        // localhost leads to the same server under another name, and the seat must repeat this
        // name, not the one that the server would give itself.
        string known = Address.Replace("127.0.0.1", "localhost");
        var ann = await Enter("Ann", known);
        Assert.Equal(known, (await ann.Post("/lobby/seat", Wish(ann, "Quay")))["address"]!.GetValue<string>());
    }

    [Fact]
    public async Task Friends_on_two_servers_get_into_the_same_room()
    {
        await using var neighbour = await StartNeighbour();
        // Bob sends his requests to the neighbour, so whatever he learns about Ann's room has
        // passed through the database.
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob", $"127.0.0.1:{neighbour.Port}"));
        object wish(Caller who, bool mayCreate) =>
            new { AuthCookie = who.Token, app_version = "1", region = "eu", name = "Quay", may_create = mayCreate, is_visible = true };
        string place = (await ann.Post("/lobby/seat", wish(ann, mayCreate: true)))["address"]!.GetValue<string>();
        Assert.Equal(Address, place);
        // Bob may create a room too, but one of that name exists already, so he gets Ann's server
        // instead of a second Quay on his own.
        Assert.Equal(place, (await bob.Post("/lobby/seat", wish(bob, mayCreate: true)))["address"]!.GetValue<string>());
        await isListed(players: 2);
        Write("DELETE FROM rooms"); // as other servers do when this one is silent for a minute
        // Ann's server still has the room in memory, so she gets a seat without creating it. The
        // server must then write its entry again, or the neighbour would not list the room any
        // longer.
        await ann.Post("/lobby/seat", wish(ann, mayCreate: false));
        await isListed();

        await Restart();
        Write("UPDATE rooms SET seen_at = '2000'"); // it was away for longer than others wait
        // After the restart Ann returns as a game that has lost its server. The room must open
        // there again and show up at the neighbour, despite the old time in the entry.
        await ann.Post("/lobby/seat", new { AuthCookie = ann.Token, app_version = "1", region = "eu", name = "Quay", may_create = true, lost = Address });
        await isListed();

        async Task isListed(int players = 1)
        {
            // Asks the neighbour every 100 ms and gives up after 60 seconds. More players than
            // wanted are fine, so the default of one just means that the room is listed.
            for (var patience = Stopwatch.StartNew(); ; await Task.Delay(100)) // servers update each other once a second
            {
                var listed = (await bob.Post("/lobby", wish(bob, mayCreate: false))).AsArray().FirstOrDefault();
                if (listed is not null && listed["name"]!.GetValue<string>() == "Quay" && listed["player_count"]!.GetValue<int>() >= players) return;
                Assert.True(patience.Elapsed.TotalSeconds < 60, $"The other machine lists {listed}");
            }
        }
    }

    [Fact]
    public async Task A_ticket_from_one_server_is_valid_on_another()
    {
        await using var neighbour = await StartNeighbour();
        // Ann sits down first, so the room exists when Bob's request reaches the neighbour. His
        // ticket comes from there but is shown at Ann's server, which can check it only with a key
        // that both share.
        UdpConnection[] players = [await Sit(await Enter("Ann"), "Quay"), await Sit(await Enter("Bob", $"127.0.0.1:{neighbour.Port}"), "Quay")];
        // Both must see two players, themselves included; then each of the tickets was accepted in
        // the same room.
        await Drive(players, until: () => Task.FromResult(players.All(static player => player.Peer.Players.Count == 2)));
        foreach (var player in players) player.Leave();
    }

    /// <summary>The player's connection broke, and the game reached another server. Only afterwards the first one notices that the player has gone.</summary>
    [Fact]
    public async Task Presence_shows_a_players_new_room_after_a_change_of_servers()
    {
        await using var neighbour = await StartNeighbour();
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        await ann.Post("/friends/requests", new { receiver_id = bob.Id });
        // Bob has to be a friend, because roomOf asks for Ann's status in his name, and strangers
        // get 403.
        await bob.Post("/friends/requests", new { receiver_id = ann.Id });
        using var channel = await ann.Listen();
        await channel.Hear("auth_ok");
        var first = await Sit(ann, "Quay");
        await Drive([first], until: async () => await roomOf(ann) == "Quay");
        var next = await Sit(await Enter("Ann", $"127.0.0.1:{neighbour.Port}"), "Track");
        // The first connection is still kept alive here, so for a while Ann sits on two servers.
        // The later room must win.
        await Drive([first, next], until: async () => await roomOf(ann) == "Track");
        first.Leave();
        // A late and wrong deletion would show only after a moment, so the test looks ten times,
        // 50 ms apart. The old server may remove its own entry, but not the one that the neighbour
        // has written since.
        for (int look = 0; look < 10; look++)
        {
            // The condition is true at once, so this is a single round that keeps the new
            // connection going between two looks.
            await Drive([next], until: () => Task.FromResult(true));
            Assert.Equal("Track", await roomOf(ann));
            await Task.Delay(50);
        }
        Write("DELETE FROM presence"); // as other servers do with one that could not reach the database for a minute
        // The neighbour must write the lost entry again by itself. Write returns the first value
        // of the result, or null while the table is empty, so the comparison just fails until
        // then.
        await Drive([next], until: () => Task.FromResult(Write("SELECT room FROM presence") is "Track"));
        next.Leave();
        // With no players to move, Drive only waits until the status no longer names a room.
        await Drive([], until: async () => await roomOf(ann) is null);

        async Task<string?> roomOf(Caller who) => (await bob.Get($"/users/{who.Id}/status"))["game_id"]?.GetValue<string>();
    }

    /// <summary>
    /// Builds the body of a seat request. The token travels in the body as AuthCookie. By default a
    /// missing room may be created; with mayCreate false the request succeeds only if the room is
    /// there.
    /// </summary>
    static object Wish(Caller who, string room, bool mayCreate = true, bool seeksCompany = false) => new
    {
        AuthCookie = who.Token, app_version = "1", region = "eu", name = room, may_create = mayCreate, is_visible = true, seeks_company = seeksCompany,
    };

    /// <summary>
    /// Turns a seat into a UDP connection: the answer says where the room is, and brings the ticket
    /// and the key, which is Base64 text. Afterwards Drive has to be called, since nothing here
    /// receives or steps the connection.
    /// </summary>
    static async Task<UdpConnection> Sit(Caller who, string room)
    {
        using var form = File.OpenRead(VocabularyFile);
        var seat = await who.Post("/lobby/seat", Wish(who, room));
        return new(Vocabulary.Read(form), IPEndPoint.Parse(seat["address"]!.GetValue<string>()), seat["ticket"]!.GetValue<string>(),
            Convert.FromBase64String(seat["key"]!.GetValue<string>()));
    }

    /// <summary>
    /// Moves the players about every 15 ms until the condition holds, and fails after 60 seconds.
    /// The condition is checked after a round, so there is at least one. Players left out of the
    /// array stand still meanwhile.
    /// </summary>
    static async Task Drive(UdpConnection[] players, Func<Task<bool>> until)
    {
        for (var patience = Stopwatch.StartNew(); ; await Task.Delay(15))
        {
            foreach (var player in players)
            {
                player.Receive();
                player.Step();
            }
            if (await until()) return;
            Assert.True(patience.Elapsed.TotalSeconds < 60, "It never came to that.");
        }
    }

    /// <summary>Whichever server they ask, and however many they are: no player is sent away, and no room gets more players than seats.</summary>
    [Theory]
    [InlineData(5, 1)]
    [InlineData(20, 5)]
    public async Task Players_who_look_for_company_at_the_same_time_share_rooms(int count, int mostRooms)
    {
        await using var neighbour = await StartNeighbour();
        string[] places = [Address, $"127.0.0.1:{neighbour.Port}"];
        var players = await Task.WhenAll(Enumerable.Range(0, count).Select(i => Enter($"Player {i}", places[i % 2])));
        // Everybody names a room of his own, so without seeksCompany there would be as many rooms
        // as players. The name serves as the room to open when no other has a seat.
        var seats = await Task.WhenAll(players.Select(player => player.Post("/lobby/seat", Wish(player, $"of {player.Id}", seeksCompany: true))));
        // Counts the players of each room. The address belongs to the key, because two servers
        // could have rooms of the same name.
        int[] company = [.. seats.GroupBy(static seat => $"{seat["address"]} {seat["room"]}").Select(static room => room.Count())];
        // Five players must end up in one room. Twenty need at least three rooms of eight seats,
        // and up to five are allowed, as simultaneous requests on two servers may not fill each
        // room.
        Assert.InRange(company.Length, 1, mostRooms);
        Assert.InRange(company.Max(), 1, 8);
    }

    [Fact]
    public async Task Two_servers_never_give_out_more_seats_than_a_room_has()
    {
        await using var neighbour = await StartNeighbour();
        string[] places = [Address, $"127.0.0.1:{neighbour.Port}"];
        var players = await Task.WhenAll(Enumerable.Range(0, 16).Select(i => Enter($"Player {i}", places[i % 2])));
        await players[0].Post("/lobby/seat", Wish(players[0], "Quay"));
        var answers = await Task.WhenAll(players.Skip(1).Select(player => player.Call("POST", "/lobby/seat", Wish(player, "Quay", mayCreate: false))));
        // The first player holds one of the eight seats. Of the other fifteen, seven get the rest
        // and eight are refused with 409, whichever server they ask.
        Assert.Equal((7, 8), (answers.Count(static answer => answer.Status == 200), answers.Count(static answer => answer.Status == 409)));
    }

    /// <summary>A server that was switched off stays in the database for a while. Its rooms open elsewhere as soon as somebody wants one.</summary>
    [Fact]
    public async Task A_room_of_a_dead_server_opens_on_another()
    {
        // There is no await using here, because the neighbour has to go in the middle of the test.
        var neighbour = await StartNeighbour();
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob", $"127.0.0.1:{neighbour.Port}"));
        await bob.Post("/lobby/seat", Wish(bob, "Quay"));
        await neighbour.DisposeAsync();
        // The entry of the dead server must not count as a room, so a player who may not create
        // one gets 404 instead of an address where nobody answers.
        Assert.Equal(404, (await ann.Call("POST", "/lobby/seat", Wish(ann, "Quay", mayCreate: false))).Status);
        // A player who seeks company must not be sent to the dead Quay either, and gets the room
        // that she named. Asking for Quay by name then opens it on the living server.
        Assert.Equal((Address, "of Ann"), place(await ann.Post("/lobby/seat", Wish(ann, "of Ann", seeksCompany: true))));
        Assert.Equal((Address, "Quay"), place(await ann.Post("/lobby/seat", Wish(ann, "Quay"))));

        static (string, string) place(JsonNode seat) => (seat["address"]!.GetValue<string>(), seat["room"]!.GetValue<string>());
    }

    /// <summary>Players can meet all of these refusals on the game's screens.</summary>
    [Fact]
    public async Task Refusal_messages_have_translations()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        // The keys of the dictionary are the messages as the server sends them, so a changed
        // wording on the server fails here until the dictionary follows.
        var words = Words.In("de");
        await refuses(bob, "/users/me/username", new { new_username = "Ann" });
        await refuses(bob, "/users/me/username", new { new_username = " " });
        await refuses(bob, "/clans", new { name = " " });
        string clan = (await ann.Post("/clans", new { name = "Night Drivers" }))["clan_id"]!.GetValue<string>();
        await refuses(ann, "/clans", new { name = "Day Drivers" });
        await refuses(bob, "/clans", new { name = "Night Drivers" });
        // Bob is not in the clan and may not invite for it. In the next line Ann may, but she
        // invites herself, who is a member already.
        await refuses(bob, "/clans/invites", new { receiver_id = ann.Id, clan_id = clan });
        await refuses(ann, "/clans/invites", new { receiver_id = ann.Id, clan_id = clan });
        await ann.Post("/clans/invites", new { receiver_id = bob.Id, clan_id = clan });
        // The line before has invited Bob, so this second invitation is refused while the first is
        // open.
        await refuses(ann, "/clans/invites", new { receiver_id = bob.Id, clan_id = clan });
        // By founding his own clan Bob settles Ann's invitation: it disappears from her list, and
        // she is told that it was rejected. From then on he cannot be invited, as he has a clan.
        await bob.Post("/clans", new { name = "Day Drivers" });
        Assert.Empty((await ann.Get($"/clans/{clan}/invites")).AsArray()); // no answer can come any more
        Assert.Equal("rejected", (await ann.Get("/users/me/notifications")).AsArray()[^1]!["payload"]!["op"]!.GetValue<string>());
        await refuses(ann, "/clans/invites", new { receiver_id = bob.Id, clan_id = clan });
        await refuses(ann, "/users/me/send-money", new { receiver_id = bob.Id, amount = 1000, currency_type = "cash" });

        async Task refuses(Caller player, string path, object wish)
        {
            var (status, body) = await player.Call("POST", path, wish);
            // A status from 500 on would be a failure of the server and not a refusal, so it does
            // not pass.
            Assert.InRange(status, 400, 499);
            Assert.Contains(body!["error"]!.GetValue<string>(), words.Keys);
        }
    }

    [Fact]
    public async Task Only_clan_members_with_the_right_role_can_manage_a_clan()
    {
        var (ann, bob, eve) = (await Enter("Ann"), await Enter("Bob"), await Enter("Eve"));
        string clan = (await ann.Post("/clans", new { name = "Night Drivers", description = "", privacy_level = 1 }))["clan_id"]!.GetValue<string>();
        Assert.Equal(403, (await eve.Call("POST", "/clans/invites", new { receiver_id = eve.Id, clan_id = clan })).Status);
        string invite = (await ann.Post("/clans/invites", new { receiver_id = bob.Id, clan_id = clan }))["invite_id"]!.GetValue<string>();
        // For Eve, Bob's invitation does not exist: she gets 404, and it stays open for him.
        Assert.Equal(404, (await eve.Call("POST", $"/clans/invites/{invite}/respond", new { accept = true })).Status);
        await bob.Post($"/clans/invites/{invite}/respond", new { accept = true });
        // Whoever accepts an invitation starts with role 0; the leader has role 2.
        Assert.Equal(0, (await bob.Get("/users/me/clan"))["role"]!.GetValue<int>());

        Assert.Equal(["Ann", "Bob"], (await eve.Get($"/clans/{clan}/members")).AsArray().Select(static member => member!["username"]!.GetValue<string>()));

        string roleOf(Caller who) => $"/clans/{clan}/members/{who.Id}/role";
        // The order of these steps counts. Bob cannot raise himself, and Ann cannot step down
        // while she is the sole leader. Once she has made Bob a leader, she can, and loses the
        // right to change the clan.
        Assert.Equal(403, (await bob.Call("PUT", roleOf(bob), new { new_role = 2 })).Status);
        Assert.Equal(409, (await ann.Call("PUT", roleOf(ann), new { new_role = 0 })).Status); // a clan needs a leader
        Assert.Equal(200, (await ann.Call("PUT", roleOf(bob), new { new_role = 2 })).Status);
        Assert.Equal(200, (await ann.Call("PUT", roleOf(ann), new { new_role = 0 })).Status);
        Assert.Equal(403, (await ann.Call("PUT", $"/clans/{clan}", new { name = "Mine" })).Status);
        // Only the description is sent, so the name and the privacy level must keep their values.
        await bob.Call("PUT", $"/clans/{clan}", new { description = "Lights on" });
        var shown = await eve.Get($"/clans/{clan}");
        Assert.Equal(("Night Drivers", "Lights on", 1, 2), (shown["name"]!.GetValue<string>(), shown["description"]!.GetValue<string>(),
            shown["privacy_level"]!.GetValue<int>(), shown["member_count"]!.GetValue<int>()));

        // Ann has role 0 by now, and that is enough to invite. The open invitation is needed for
        // the check after the clan's end.
        await ann.Post("/clans/invites", new { receiver_id = eve.Id, clan_id = clan });
        // The leader leaves, so Ann, the last member, gets role 2 without asking for it.
        Assert.Equal(200, (await bob.Call("DELETE", "/users/me/clan")).Status);
        Assert.Equal(404, (await bob.Call("GET", "/users/me/clan")).Status);
        Assert.Equal(2, (await ann.Get("/users/me/clan"))["role"]!.GetValue<int>()); // a clan needs a leader
        // With its last member the clan itself goes, together with Eve's invitation. Its name is
        // free again, as the last line shows by using it.
        Assert.Equal(200, (await ann.Call("DELETE", "/users/me/clan")).Status);
        Assert.Equal(404, (await eve.Call("GET", $"/clans/{clan}")).Status);
        Assert.Empty((await eve.Get("/clans/invites")).AsArray());
        await ann.Post("/clans", new { name = "Night Drivers" });
    }

    /// <summary>A new member has invited as many players as possible, and none of them ever answers.</summary>
    [Fact]
    public async Task A_member_with_too_many_open_invitations_does_not_block_the_others()
    {
        var (ann, bob, cid) = (await Enter("Ann"), await Enter("Bob"), await Enter("Cid"));
        string clan = (await ann.Post("/clans", new { name = "Night Drivers" }))["clan_id"]!.GetValue<string>();
        // Makes Bob a plain member and creates a hundred users, user1 to user100, each with an
        // open invitation from him. The recursive query counts from 1 to 100. The users must come
        // before the invitations, which are selected from them and take over their ids.
        Write($"""
            INSERT INTO clan_members (id, clan_id, user_id, role, joined_at) VALUES ('bob', '{clan}', '{bob.Id}', 0, '');
            WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < 100)
            INSERT INTO users (id, name, name_key, picture, is_funded, cash, gold, gem, xp, created_at, last_login_at)
            SELECT 'user' || n, CAST(n AS text), CAST(n AS text), 0, 0, 0, 0, 0, 0, '', '' FROM number;
            INSERT INTO clan_invites (id, clan_id, receiver, inviter) SELECT id, '{clan}', id, '{bob.Id}' FROM users WHERE id LIKE 'user%';
            """);
        var invitation = new { receiver_id = cid.Id, clan_id = clan };
        // The limit holds for the one who invites, not for the clan: Bob gets 409, and Ann can
        // still invite the same player. Bob's refused attempt must leave nothing behind, or hers
        // would count as a second invitation.
        Assert.Equal(409, (await bob.Call("POST", "/clans/invites", invitation)).Status);
        Assert.Equal(200, (await ann.Call("POST", "/clans/invites", invitation)).Status);
    }
}
