/*
 * Sends pairs of requests at the same moment, mostly to two servers on one database, and checks
 * that the outcome is as if they had come one after the other. EnterBoth starts the neighbour and
 * logs in Ann and Bob, and a test then releases its requests together through Task.WhenAll and
 * compares balances or lists. The races are left to chance, so the tests repeat them. Each test
 * disposes of the neighbour itself, before Town removes the database that both servers use.
 */
using System.Text.Json.Nodes;

namespace Kestrava.Server.Tests;

/// <summary>Two servers get requests at the same moment that must be handled one after the other. A database file has one writer, a PostgreSQL many.</summary>
public sealed class SameMomentTests : Town
{
    /// <summary>
    /// Rounds per test, as one round may miss the critical moment. Expected sums are computed from
    /// it, such as 40,000 + 10 * 25 = 40,250.
    /// </summary>
    const int Times = 25;

    GameServer neighbour = null!;

    string Next => $"127.0.0.1:{neighbour.Port}";

    async Task<(Caller Ann, Caller Bob)> EnterBoth()
    {
        // The tests send far more requests than players do, so the neighbour's limit is raised.
        // The first server keeps its own limit.
        neighbour = await StartNeighbour("--requests-per-second", "100000");
        // With a shared database Ann talks to the first server and Bob to the neighbour. Otherwise
        // both go to the neighbour, and the test still checks simultaneous requests within one
        // server.
        return (await Enter("Ann", Book.IsShared ? Address : Next), await Enter("Bob", Next)); // a file belongs to one server
    }

    [Fact]
    public async Task Simultaneous_race_results_pay_out_the_pot_once()
    {
        var (ann, bob) = await EnterBoth();
        await using var _ = neighbour;
        await bob.Earn(10_000);
        await ann.Earn(10_000);
        for (int race = 1; race <= Times; race++)
        {
            foreach (var one in new[] { ann, bob }) await one.Post($"/pots/race{race}/stake", new { cash = 100, is_racing = true });
            // Both name Ann, so either request may be the one that completes the result, and both
            // must be answered with 200.
            await Task.WhenAll(new[] { ann, bob }.Select(one => one.Post($"/pots/race{race}/end", new { user_id = ann.Id })));
            // Each race moves 100 from Bob to Ann: after the first she has 50,000 - 100 + 200 =
            // 50,100, and he has 49,900. A pot paid twice would leave her with 50,300.
            Assert.Equal((50_000 + 100 * race, 50_000 - 100 * race), (await ann.Cash(), await bob.Cash()));
            await Task.Delay(100); // stays below the limit of requests
        }
    }

    /// <summary>A lobby that stood open for an hour is closed while its only driver leaves it.</summary>
    [Fact]
    public async Task A_stake_is_refunded_once_if_the_lobby_closes_as_its_driver_leaves()
    {
        if (!Book.IsShared) return; // a file has one writer
        var (ann, _) = await EnterBoth();
        await using var next = neighbour;
        await ann.Earn(10_000);
        await ann.Post("/pots/lobby/stake", new { cash = 1000 });
        // Two hours is past the age at which an open lobby is closed, so the servers now want to
        // close it by themselves.
        Write($"UPDATE pots SET opened_at = '{DateTime.UtcNow.AddHours(-2):yyyy-MM-ddTHH:mm:ss.fffZ}'");
        // Locks the pots for six seconds, so that the closing and Ann's leaving both queue up
        // behind the lock and run right after each other once it is released.
        var busy = Task.Run(() => Write("SELECT 1 FROM pots FOR UPDATE; SELECT pg_sleep(6)"));
        // Gives the lock time to be taken before Ann's request arrives.
        await Task.Delay(100);
        // A stake of zero takes the money back. Call is used instead of Post because the lobby may
        // already be closed, and then a refusal is fine too.
        await ann.Call("POST", "/pots/lobby/stake", new { cash = 0 });
        await busy;
        // The closing may still be at work when Ann has her answer, and a second refund would only
        // show afterwards.
        await Task.Delay(1000);
        // 40,000 at the start and 10,000 earned. A second refund would make it 51,000, a lost one
        // 49,000.
        Assert.Equal(50_000, await ann.Cash());
    }

    /// <summary>The server did not answer, and the game has asked again.</summary>
    [Fact]
    public async Task Simultaneous_logins_of_a_device_create_one_account()
    {
        // The players are not needed here, but this call also starts the neighbour, without which
        // Next has no port.
        await EnterBoth();
        await using var _ = neighbour;
        for (int i = 0; i < Times; i++)
        {
            // Both logins go to the same server, with a device it has not seen before in each
            // round.
            var logins = await Task.WhenAll(Enumerable.Range(0, 2).Select(_ =>
                new Caller(Next).Post("/login", new { device_id = $"the secret device {i}", username = "Ann" })));
            Assert.Single(logins.Select(static login => login["user_id"]!.GetValue<string>()).Distinct());
        }
    }

    /// <summary>The first server was slow to answer, and the game asked the next one.</summary>
    [Fact]
    public async Task A_request_sent_to_two_servers_is_booked_once()
    {
        var (ann, _) = await EnterBoth();
        await using var next = neighbour;
        var elsewhere = new Caller(Next);
        // The second caller acts as Ann with her token, without another login.
        elsewhere.UseToken(ann.Token);
        // Both requests of a round carry the same key, such as desk.0, so only one of them may add
        // its 10. If both counted, Ann would end with 40,500 instead of 40,250.
        for (int i = 0; i < Times; i++) await Task.WhenAll(earn(ann, i), earn(elsewhere, i));
        Assert.Equal(40_000 + 10 * Times, await ann.Cash());

        static Task earn(Caller one, int wish) => one.Call("POST", "/users/me/currency/change", new { cash_delta = 10 }, key: $"desk.{wish}");
    }

    /// <summary>The seller saves the game and offers the car again while somebody buys it.</summary>
    [Fact]
    public async Task A_car_saved_during_its_sale_does_not_stay_with_the_seller()
    {
        var (ann, bob) = await EnterBoth();
        await using var _ = neighbour;
        await ann.Earn(10_000);
        for (int i = 1; i <= Times; i++)
        {
            var garage = new { cars = new[] { new { car_name = $"car{i}", car_data = new { colour = $"{i}" } } } };
            await bob.Post("/users/me/cars", garage);
            // Single holds in later rounds only because Bob's earlier cars were all sold and did
            // not come back.
            string car = (await bob.Get("/users/me/cars")).AsArray().Single()!["id"]!.GetValue<string>();
            string listing = (await bob.Post("/marketplace/listings", new { user_car_id = car, price = 10 }))["listing_id"]!.GetValue<string>();
            bool isSold = false;
            // Both loops start as soon as the array is built, and go on until the buyer has an
            // answer. They use Call, since the server may refuse them once the car is gone.
            var seller = new[]
            {
                persist(() => bob.Call("POST", "/marketplace/listings", new { user_car_id = car, price = 10 })),
                persist(() => bob.Call("POST", "/users/me/cars", garage)),
            };
            // A random pause lets the purchase hit the seller's requests at a different point in
            // each round.
            await Task.Delay(Random.Shared.Next(20));
            // Post demands 200, so the first listing must remain valid although Bob keeps offering
            // the same car.
            await ann.Post($"/marketplace/listings/{listing}/buy", new { car_name = $"car{i}", price = 10 });
            isSold = true;
            // Requests that were under way during the sale must finish first, because these are
            // the ones that could bring the car back.
            await Task.WhenAll(seller);
            Assert.Empty((await bob.Get("/users/me/cars")).AsArray());
            Assert.Empty((await bob.Get($"/marketplace/listings?seller_id={bob.Id}"))["listings"]!.AsArray());

            async Task persist(Func<Task<(int, JsonNode?)>> deed)
            {
                while (!isSold) await deed();
            }
        }
    }

    [Fact]
    public async Task Two_simultaneous_friend_requests_create_one_friendship()
    {
        var (ann, bob) = await EnterBoth();
        await using var _ = neighbour;
        for (int i = 0; i < 6; i++) // as many notifications as a player may get in a minute
        {
            // Both requests must be answered with 200, also the one that finds the other already
            // there: it has to complete the friendship, not leave a second request open.
            await Task.WhenAll(ask(ann, bob), ask(bob, ann));
            Assert.Single((await ann.Get("/friends")).AsArray());
            foreach (string side in new[] { "sent", "received" }) Assert.Empty((await ann.Get($"/friends/requests/{side}")).AsArray());
            // Ends the friendship, so that the next round starts with strangers again.
            Assert.Equal(200, (await ann.Call("DELETE", $"/friends/{bob.Id}")).Status);
        }

        static Task ask(Caller one, Caller other) => one.Post("/friends/requests", new { receiver_id = other.Id });
    }

    /// <summary>The player connects from a phone and a computer at the same time.</summary>
    [Fact]
    public async Task Of_two_simultaneous_connections_of_an_account_only_one_stays()
    {
        var (ann, bob) = await EnterBoth();
        await using var _ = neighbour;
        await bob.Earn(10_000);
        for (int i = 0; i < 10; i++)
        {
            // The same name means the same device and account, so this is a second login of Ann,
            // at the neighbour.
            var desk = await Enter("Ann", Next);
            var both = await Task.WhenAll(ann.Listen(), desk.Listen());
            // Leaves the servers time to find out about each other's connection and close one of
            // the two.
            await Task.Delay(1000);
            await bob.Post("/users/me/send-money", new { receiver_id = ann.Id, amount = 1, currency_type = "cash" });
            // Hear returns null for the closed channel and the message for the other. Two messages
            // would mean that both stayed open, none that both were closed.
            Assert.Single(await Task.WhenAll(both.Select(static one => one.Hear("notification"))), static heard => heard is not null);
            foreach (var one in both) one.Dispose();
        }
    }

    [Fact]
    public async Task New_players_with_the_same_name_all_get_different_names()
    {
        await EnterBoth();
        await using var _ = neighbour;
        async Task<string> come(int number)
        {
            // Even numbers go to the first server and odd ones to the neighbour, so names must be
            // unique across both. The devices differ, so 30 accounts are created.
            var newcomer = new Caller(number % 2 == 0 ? Address : Next);
            var login = await newcomer.Post("/login", new { device_id = $"the secret device {number}", username = "Driver" });
            return login["username"]!.GetValue<string>();
        }
        Assert.Equal(30, (await Task.WhenAll(Enumerable.Range(0, 30).Select(come))).Distinct().Count());
    }
}
