/*
 * Plays trades, races and uploads against a real server over HTTP, and checks the balances, cars
 * and pictures that are left. Expected sums start from the 40,000 cash of a new account; Earn adds
 * money that may be given away, which starting money may not. Instead of waiting for hours or
 * weeks, tests move timestamps back with Write, and then listen for the server's purse_changed
 * message before they read a balance. That channel must be open before the payout, or the message
 * is missed. Save, PutOnSale and Upload prepare cars and pictures.
 */
using System.Net.Http.Headers;
using System.Security.Cryptography;
using System.Text.Json.Nodes;

namespace Kestrava.Server.Tests;

/// <summary>Money, cars and pictures: each belongs to one player only, and nothing is booked twice.</summary>
public sealed class TradeTests : Town
{
    [Fact]
    public async Task A_money_transfer_is_booked_once_per_request_key()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        var gift = new { receiver_id = bob.Id, amount = 15_000, currency_type = "cash" };
        // Ann has 40,000, enough for the gift, but all of it is starting money, so she is refused.
        Assert.Equal(409, (await ann.Call("POST", "/users/me/send-money", gift, key: "from the opening money")).Status);
        await ann.Earn(30_000);
        // The repeats get 200 like the first request, as a game that missed an answer must learn
        // that its gift went through.
        for (int i = 0; i < 3; i++) Assert.Equal(200, (await ann.Call("POST", "/users/me/send-money", gift, key: "the first gift")).Status);
        // Ann has 40,000 + 30,000 - 15,000 = 55,000 and Bob 40,000 + 15,000 = 55,000, so three
        // requests moved the money once.
        Assert.Equal((55_000, 55_000), (await ann.Cash(), await bob.Cash()));
        await ann.Call("POST", "/users/me/send-money", gift, key: "another gift");
        // The two gifts have used up the 30,000 earned. Ann still holds 40,000, but a third gift
        // would come from her starting money.
        Assert.Equal(409, (await ann.Call("POST", "/users/me/send-money", gift, key: "one too many")).Status);
        Assert.Equal((40_000, 70_000), (await ann.Cash(), await bob.Cash()));

        // One more than she has is refused as a whole. The next request then spends exactly
        // everything, so zero is allowed and less is not.
        Assert.Equal(409, (await ann.Call("POST", "/users/me/currency/change", new { cash_delta = -40_001 })).Status);
        await ann.Post("/users/me/currency/change", new { cash_delta = -40_000, gold_delta = 7, xp_delta = 40 });
        var purse = await ann.Get("/users/me/currency");
        // Compares the text, so the names, their order and the untouched gem count as well.
        Assert.Equal("""{"cash":0,"gold":7,"gem":0,"xp":40}""", purse.ToJsonString());
    }

    /// <summary>A game may repeat a request after weeks, if it never got the answer.</summary>
    [Fact]
    public async Task The_last_request_of_a_device_is_not_booked_again_even_after_weeks()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        await ann.Earn(10_000);
        Task<(int Status, JsonNode? Body)> Give(string key) =>
            ann.Call("POST", "/users/me/send-money", new { receiver_id = bob.Id, amount = 1000, currency_type = "cash" }, key);
        await Give("phone.1");
        await Give("phone.2");
        // Age alone must not make the server forget: phone.2 is still the last request it knows
        // from the phone.
        Write("UPDATE wishes SET done_at = '2000-01-01T00:00:00.000Z'"); // weeks later
        await Give("laptop.1"); // which confirms nothing for the phone
        await Give("phone.2");
        // 40,000 and three gifts, from phone.1, phone.2 and laptop.1. The repeat of phone.2 added
        // nothing.
        Assert.Equal(43_000, await bob.Cash());
        await Give("phone.3"); // which confirms all requests before it
        await Give("phone.2");
        // Since phone.3 arrived, the old phone.2 is no longer remembered, so its repeat counts as
        // a new gift: 43,000 + 1000 + 1000. A real game would not repeat it after that.
        Assert.Equal(45_000, await bob.Cash());
    }

    /// <summary>The server does not forget requests after months on another device either, but nobody can fill the disk with them.</summary>
    [Fact]
    public async Task The_number_of_remembered_requests_is_limited()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        await ann.Earn(10_000);
        await give("phone.1");
        // Sorts before all the rows added below, which makes phone.1 the oldest request and the
        // first to go if too many are kept.
        Write("UPDATE wishes SET done_at = '2000'");
        wish(from: 1, to: 1500);
        await give("laptop.1");
        await give("phone.1");
        // 40,000 and the gifts phone.1 and laptop.1. With some 1500 newer requests stored, phone.1
        // was still recognised.
        Assert.Equal(42_000, await bob.Cash());
        wish(from: 1501, to: 10_000);
        // Some ordinary requests give the server the occasion to remove the surplus of about
        // 10,000 rows.
        for (int i = 0; i < 20; i++) await ann.Call("POST", "/users/me/currency/change", new { cash_delta = 1 }, key: $"tablet.{i}");
        // The range leaves open when exactly the server cleans up. It must keep at least 1500,
        // which the step before relied on.
        Assert.InRange((long)Write("SELECT count(*) FROM wishes")!, 1500, 2500);

        Task give(string key) => ann.Call("POST", "/users/me/send-money", new { receiver_id = bob.Id, amount = 1000, currency_type = "cash" }, key);
        // Writes the rows directly, as thousands of requests would take too long. Keys such as 7.1
        // and 8.1 belong to different devices, so none confirms another. Adding 100000 gives all
        // numbers six digits, so that they sort as text in the order of i. The values go in by
        // position and depend on the column order of the table.
        void wish(int from, int to) => Write($"""
            WITH RECURSIVE numbers(i) AS (SELECT {from} UNION ALL SELECT i + 1 FROM numbers WHERE i < {to})
            INSERT INTO wishes SELECT '{ann.Id}', i || '.1', CAST(i AS text), '', '2001, ' || CAST(100000 + i AS text) FROM numbers
            """);
    }

    /// <summary>
    /// Silent sends nothing at all, Left sends a leave request. An empty word is different from
    /// both: it reports that the race had no winner.
    /// </summary>
    const string Silent = "-", Left = "?";

    /// <summary>Each of the three has put in 1000 and says who has won.</summary>
    [Theory]
    [InlineData("ann", "ann", "ann", true, 42_000, 39_000, 39_000)]
    [InlineData("ann", "bob", "ann", true, 42_000, 39_000, 39_000)] // one of them claims a false victory
    [InlineData("ann", "ann", Silent, true, 42_000, 39_000, 39_000)]
    [InlineData("ann", Left, Left, true, 42_000, 39_000, 39_000)]
    [InlineData("ann", Silent, Silent, true, 39_000, 39_000, 39_000)] // the others drive on
    [InlineData("ann", "bob", Left, true, 40_000, 40_000, 40_000)]
    [InlineData("", "", "", true, 40_000, 40_000, 40_000)] // nobody has won
    [InlineData(Left, Left, Left, true, 40_000, 40_000, 40_000)] // the server was gone, and the race with it
    [InlineData("eve", "eve", "eve", true, 40_000, 40_000, 40_000)] // eve has no stake in it
    [InlineData("ann", "ann", "cid", false, 41_000, 39_000, 40_000)] // the third one was killed in the lobby, and never raced
    public async Task A_pot_goes_to_the_winner_named_by_most_racers_or_is_refunded(string annSays, string bobSays, string cidSays, bool allRace,
        long annsCash, long bobsCash, long cidsCash)
    {
        // With 1000 staked each, a racer stands at 39,000. Winning the whole pot gives 39,000 +
        // 3000 = 42,000, and a refund gives 40,000. If Cid never raced, his stake goes back and
        // Ann gets only 2000, which makes 41,000.
        var racers = await Task.WhenAll(Enter("Ann"), Enter("Bob"), Enter("Cid"));
        var eve = await Enter("Eve");
        var ids = new Dictionary<string, string> { [""] = "", ["ann"] = racers[0].Id, ["bob"] = racers[1].Id, ["cid"] = racers[2].Id, ["eve"] = eve.Id };
        foreach (var racer in racers)
        {
            // Earning and losing the same amount leaves the balance at 40,000, from which the
            // table counts, while each racer has earned something.
            await racer.Earn(1000);
            await racer.Earn(-1000);
            // Stakes in the lobby first and again at the start. The same amount sent twice is one
            // stake, so only 1000 leaves the purse. When allRace is false, Cid sends the lobby
            // stake twice and never starts.
            foreach (bool isRacing in (bool[])[false, allRace || racer != racers[2]])
                await racer.Post("/pots/sprint/stake", new { cash = 1000, is_racing = isRacing });
        }
        // The answer does not matter here. What counts is that Bob's stake is still in the race
        // afterwards, as the next line and the final balances show.
        await racers[1].Call("POST", "/pots/sprint/stake", new { cash = 1000, is_racing = false }); // this player expects to lose
        Assert.Equal(409, (await racers[1].Call("POST", "/pots/sprint/stake", new { cash = 0 })).Status);
        // Her report is answered with 200 but must not count. It names Bob, so as a vote it would
        // tip the cases where the racers disagree.
        await eve.Post("/pots/sprint/end", new { user_id = racers[1].Id }); // Eve is not in this race
        // The reports arrive in the order Ann, Bob, Cid, so the pot has to cope with missing words
        // until the last racer has spoken or left.
        foreach (var (racer, word) in racers.Zip([annSays, bobSays, cidSays]))
        {
            if (word == Left) await racer.Post("/pots/sprint/leave");
            else if (word != Silent) await racer.Post("/pots/sprint/end", new { user_id = ids[word] });
        }
        Assert.Equal([annsCash, bobsCash, cidsCash], await Task.WhenAll(racers.Select(racer => racer.Cash())));
        // In all the cases only a winner ends above 40,000, so this compares has_won with the
        // payout for winners and others alike.
        foreach (var racer in racers)
            Assert.Equal(await racer.Cash() > 40_000, (await racer.Get("/pots/sprint"))["has_won"]!.GetValue<bool>());
    }

    /// <summary>The winner closed the game after the finish, and was away for a month.</summary>
    [Fact]
    public async Task A_winner_can_still_see_the_won_pot_after_a_month()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        // The returned pot is there as a signal: the server deletes it when it tidies up, and so
        // shows that it has also passed by the won one.
        foreach (string pot in (string[])["won", "returned"])
        {
            foreach (var racer in (Caller[])[ann, bob])
            {
                await racer.Earn(1000);
                await racer.Post($"/pots/{pot}/stake", new { cash = 1000, is_racing = true });
            }
            // Both must agree, on Ann for the first pot and on nobody for the second, which is
            // then refunded and stored with an empty winner.
            foreach (var racer in (Caller[])[ann, bob]) await racer.Post($"/pots/{pot}/end", new { user_id = pot == "won" ? ann.Id : "" });
        }
        // Makes both pots 31 days old, so that only their results can explain why one is kept and
        // the other deleted.
        Write($"UPDATE pots SET opened_at = '{DateTime.UtcNow.AddDays(-31):yyyy-MM-ddTHH:mm:ss.fffZ}'");
        while ((long)Write("SELECT count(*) FROM pots WHERE winner = ''")! > 0) await Task.Delay(50); // until the server has tidied up
        Assert.True((await ann.Get("/pots/won"))["has_won"]!.GetValue<bool>());
    }

    /// <summary>Eve has lost, but her friends have put a coin into the pot, and swear that she has won.</summary>
    [Fact]
    public async Task Only_rivals_from_the_same_race_decide_about_a_stake()
    {
        var (ann, eve) = (await Enter("Ann"), await Enter("Eve"));
        var friends = await Task.WhenAll(Enter("Fay"), Enter("Gil"));
        foreach (var one in (Caller[])[ann, eve, .. friends])
        {
            await one.Earn(1000);
            // Ann names the two who really raced. Eve and her friends name each other and leave
            // Ann out.
            string[] rivals = one == ann ? [ann.Id, eve.Id] : [eve.Id, friends[0].Id, friends[1].Id];
            await one.Post("/pots/sprint/stake", new { cash = friends.Contains(one) ? 1 : 1000, is_racing = true, rivals });
        }
        // Three votes for Eve arrive before Ann's only one. Counted by heads, Eve would win.
        foreach (var one in (Caller[])[eve, .. friends]) await one.Post("/pots/sprint/end", new { user_id = eve.Id });
        await ann.Post("/pots/sprint/end", new { user_id = ann.Id });
        // Ann had 41,000 before her stake. Among her own rivals it is one word against another, so
        // she gets her 1000 back and neither wins nor loses.
        Assert.Equal(41_000, await ann.Cash());
    }

    /// <summary>Eve has a modified game, with which she wants to win the money of others and not lose her own.</summary>
    [Theory]
    [InlineData("has friends beside the road", "ann", 43_000, 40_000, 40_000)]
    [InlineData("joins the race when sure to win", "eve", 41_000, 41_000, 41_000)]
    [InlineData("joins the race when sure to win", "ann", 42_000, 40_000, 41_000)]
    [InlineData("pays a coin", "eve", 41_000, 41_000, 41_000)]
    public async Task A_cheater_cannot_win_a_pot_without_risking_a_stake(string eves, string wins, int annsCash, int bobsCash, int evesCash)
    {
        // After earning 1000 everyone has 41,000, and 40,000 with a full stake paid. So 41,000
        // means a refund, 43,000 all three stakes, and 42,000 only those of Ann and Bob.
        var (ann, bob, eve) = (await Enter("Ann"), await Enter("Bob"), await Enter("Eve"));
        var friends = eves == "has friends beside the road" ? await Task.WhenAll(Enter("Gil"), Enter("Hal")) : [];
        string[] grid = [ann.Id, bob.Id, eve.Id];
        foreach (var one in (Caller[])[ann, bob, eve, .. friends])
        {
            await one.Earn(1000);
            // The friends pay one coin in their case, and Eve does in hers. All others risk the
            // full 1000.
            int cash = friends.Contains(one) || one == eve && eves == "pays a coin" ? 1 : 1000;
            await one.Post("/pots/sprint/stake", new { cash, is_racing = false });
            // Ann and Bob come before Eve in the loop and are racing already, so this moves only
            // their start into the past. Eve joins right afterwards, long after them. With another
            // order of players the case would test nothing.
            if (one == eve && eves == "joins the race when sure to win")
                Write("UPDATE stakes SET races_since = '2000-01-01T00:00:00.000Z' WHERE is_racing = 1");
            // Ann and Bob know only the three on the grid, while Eve and her friends claim that
            // the friends raced too.
            string[] rivals = one == ann || one == bob ? grid : [.. grid, .. friends.Select(static friend => friend.Id)];
            await one.Post("/pots/sprint/stake", new { cash, is_racing = true, rivals });
        }
        // The false votes come first and are three with Eve's own, against two from Ann and Bob.
        // Ann must still get 43,000 in that case, without the friends' coins.
        foreach (var friend in friends) await friend.Post("/pots/sprint/end", new { user_id = eve.Id });
        await eve.Post("/pots/sprint/end", new { user_id = eve.Id });
        foreach (var one in (Caller[])[ann, bob]) await one.Post("/pots/sprint/end", new { user_id = wins == "ann" ? ann.Id : eve.Id });
        Assert.Equal((annsCash, bobsCash, evesCash), (await ann.Cash(), await bob.Cash(), await eve.Cash()));
    }

    /// <summary>Eve has put a coin into the pot, is online, and reports no winner.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)] // the loser has gone
    public async Task A_pot_does_not_wait_for_a_player_who_was_not_in_the_race(bool isLoserHere)
    {
        var (ann, bob, eve) = (await Enter("Ann"), await Enter("Bob"), await Enter("Eve"));
        // Eve sends this list too, so not even her own stake names her as a racer.
        string[] rivals = [ann.Id, bob.Id];
        foreach (var one in (Caller[])[eve, ann, bob])
        {
            await one.Earn(1000);
            await one.Post("/pots/sprint/stake", new { cash = one == eve ? 1 : 1000, is_racing = true, rivals });
        }
        using var annsChannel = await ann.Listen();
        using var evesChannel = await eve.Listen();
        // The server has now accepted Eve's channel, so she counts as online when the results
        // arrive. Without this the test could pass just because she seemed to be away.
        await evesChannel.Hear("auth_ok");
        if (isLoserHere) await bob.Post("/pots/sprint/end", new { user_id = ann.Id });
        await ann.Post("/pots/sprint/end", new { user_id = ann.Id });
        // Bob neither reports nor is connected, so Ann's word is enough once it is old enough.
        // This makes it so without the wait.
        if (!isLoserHere) Write("UPDATE verdicts SET said_at = '2000-01-01T00:00:00.000Z'");
        await annsChannel.Hear("purse_changed");
        // 41,000 - 1000 + 2000. Eve's coin is not part of the prize, or it would be 42,001.
        Assert.Equal(42_000, await ann.Cash());
    }

    /// <summary>Players who are online count as still racing, even if their connection breaks for a moment.</summary>
    [Fact]
    public async Task A_pot_does_not_wait_for_players_who_went_offline()
    {
        var (ann, bob, gone) = (await Enter("Ann"), await Enter("Bob"), await Enter("Cid"));
        // With this 1000, and 1000 earned and staked for each of three pots, Ann stands at 41,000
        // before any payout.
        await ann.Earn(1000);
        foreach (var (pot, rival) in (ValueTuple<string, Caller>[])[("sprint", bob), ("drag", gone), ("drift", gone)])
            foreach (var racer in (Caller[])[ann, rival])
            {
                await racer.Earn(1000);
                await racer.Post($"/pots/{pot}/stake", new { cash = 1000, is_racing = true });
            }
        // A refreshed token continues the same login, so Bob must still count as the racer who
        // placed the stake. A new login would not, as the test about switched devices shows.
        bob.UseToken(await bob.Post("/auth/refresh", new { device_id = "the secret device of Bob" })); // as games do by themselves
        using var annsChannel = await ann.Listen();
        using var bobsChannel = await bob.Listen();
        await bobsChannel.Hear("auth_ok");
        foreach (string pot in (string[])["sprint", "drag"]) await ann.Post($"/pots/{pot}/end", new { user_id = ann.Id });
        // Neither pot is paid on Ann's word alone: Bob is online, and the one who is gone still
        // has some time to report.
        Assert.Equal(41_000, await ann.Cash());
        Write("UPDATE verdicts SET said_at = '2000-01-01T00:00:00.000Z'");
        await annsChannel.Hear("purse_changed");
        // Only drag was paid, 2000. The verdict on sprint is just as old, but Bob is connected and
        // may still be racing.
        Assert.Equal(43_000, await ann.Cash());
        // Breaks Bob's connection just before the drift pot is settled. That payout shows that the
        // server has looked at old verdicts again, and sprint must still be waiting then.
        bobsChannel.Dispose();
        await ann.Post("/pots/drift/end", new { user_id = ann.Id });
        Write("UPDATE verdicts SET said_at = '2000-01-01T00:00:00.000Z' WHERE pot = 'drift'");
        await annsChannel.Hear("purse_changed");
        Assert.Equal(45_000, await ann.Cash());
        await bob.Post("/pots/sprint/end", new { user_id = ann.Id });
        // Bob's agreement settles sprint at once, so no message has to be awaited: 45,000 + 2000.
        Assert.Equal(47_000, await ann.Cash());
    }

    /// <summary>The player's computer died in the middle of the race. The device on which they are online now knows nothing of it.</summary>
    [Fact]
    public async Task A_pot_does_not_wait_for_a_player_who_switched_devices()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        foreach (var racer in (Caller[])[ann, bob])
        {
            await racer.Earn(1000);
            await racer.Post("/pots/sprint/stake", new { cash = 1000, is_racing = true });
        }
        using var annsChannel = await ann.Listen();
        await annsChannel.Hear("auth_ok");
        // Enter logs Bob in anew, which is what separates this from a refreshed token. He is
        // online, but not with the login that placed the stake.
        using var bobsNewChannel = await (await Enter("Bob")).Listen();
        await bobsNewChannel.Hear("auth_ok");
        await ann.Post("/pots/sprint/end", new { user_id = ann.Id });
        Write("UPDATE verdicts SET said_at = '2000-01-01T00:00:00.000Z'");
        await annsChannel.Hear("purse_changed");
        // 41,000 - 1000 + 2000: Ann gets both stakes although Bob is connected and has reported
        // nothing.
        Assert.Equal(42_000, await ann.Cash());
    }

    /// <summary>The other player has a bad connection, and reports the start of the race late.</summary>
    [Fact]
    public async Task A_racer_who_leaves_right_after_the_start_loses_the_stake()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        foreach (var racer in (Caller[])[ann, bob])
        {
            await racer.Earn(1000);
            // Only Ann has reported the start. For the server Bob is still in the lobby when she
            // leaves.
            await racer.Post("/pots/sprint/stake", new { cash = 1000, is_racing = racer == ann });
        }
        await ann.Post("/pots/sprint/leave");
        await bob.Post("/pots/sprint/stake", new { cash = 1000, is_racing = true });
        await bob.Post("/pots/sprint/end", new { user_id = bob.Id });
        // Ann had 41,000 and does not get her stake back, since she had started. Bob gets both:
        // 41,000 - 1000 + 2000 = 42,000.
        Assert.Equal((40_000, 42_000), (await ann.Cash(), await bob.Cash()));
    }

    /// <summary>Neither by watching without a stake, nor by sending no result, nor with a wallet that can take no more.</summary>
    [Fact]
    public async Task A_player_cannot_block_the_payout_of_a_pot()
    {
        var (ann, bob, eve) = (await Enter("Ann"), await Enter("Bob"), await Enter("Eve"));
        await eve.Post("/users/me/currency/set", new { cash = 2_000_000_000 });
        foreach (var racer in (Caller[])[ann, bob, eve]) await racer.Earn(10_000);
        using var evesChannel = await eve.Listen();
        await evesChannel.Hear("auth_ok");
        // Returns the answer unchecked, so a refused stake does not end the test by itself. The
        // balances of Ann decide.
        Task<(int Status, JsonNode? Body)> stake(Caller who, string pot, int cash) => who.Call("POST", $"/pots/{pot}/stake", new { cash, is_racing = true });

        await stake(eve, "watched", 0);
        foreach (var racer in (Caller[])[ann, bob]) await stake(racer, "watched", 1000);
        await ann.Post("/pots/watched/end", new { user_id = ann.Id });
        await bob.Post("/pots/watched/leave");
        // 50,000 - 1000 + 2000. Eve is online and silent, but has nothing in this pot, so it does
        // not wait for her.
        Assert.Equal(51_000, await ann.Cash());

        await stake(eve, "full", 10);
        foreach (var racer in (Caller[])[ann, eve]) await stake(racer, "silent", 1000);
        // Earns back exactly what she has put into the two pots, so her purse is as full as before
        // and has no room for a refund.
        await eve.Earn(1010);
        await ann.Post("/pots/silent/end", new { user_id = ann.Id });
        using var annsChannel = await ann.Listen();
        // Makes the pots full and silent overdue together. The refund that Eve cannot take from
        // one must not hold up Ann's money from the other. Pots with a result are left alone.
        Write("UPDATE pots SET opened_at = '2000-01-01T00:00:00.000Z' WHERE winner IS NULL"); // the race has been over for long
        // Staking again must not make the old pot look new and so put off its end.
        await stake(eve, "silent", 1000);
        await annsChannel.Hear("purse_changed");
        // 51,000 - 1000 + 2000, paid although Eve is online and never named a winner.
        Assert.Equal(52_000, await ann.Cash());

        await stake(eve, "loud", 10);
        // The body is a little over 100,000 bytes, so Caller asks before sending it, and the
        // server can refuse without reading it.
        Assert.Equal(404, (await eve.Call("POST", "/pots/loud/end", new { user_id = new string('x', 100_000) })).Status); // it would be stored for a day
    }

    [Fact]
    public async Task Money_earned_offline_is_kept_but_cannot_be_given_away()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        // A game that was played offline hands over its own figures, which replace the starting
        // money. They are stored as they are, but not even 1 of the 50,000,000 may be passed on.
        await ann.Post("/users/me/currency/set", new { cash = 50_000_000, gold = 70_000, gem = 30_000, xp = 40_000_000 });
        Assert.Equal("""{"cash":50000000,"gold":70000,"gem":30000,"xp":40000000}""", (await ann.Get("/users/me/currency")).ToJsonString());
        Assert.Equal(409, (await ann.Call("POST", "/users/me/send-money", new { receiver_id = bob.Id, amount = 1, currency_type = "cash" })).Status);
    }

    /// <summary>With a faulty server it may take days until a player's earlier money is reported, and friends send gifts before that.</summary>
    [Fact]
    public async Task A_gift_received_before_offline_money_is_reported_is_kept()
    {
        var (ann, bob) = (await Enter("Ann"), await Enter("Bob"));
        await bob.Earn(1000);
        await bob.Post("/users/me/send-money", new { receiver_id = ann.Id, amount = 700, currency_type = "cash" });
        await ann.Post("/users/me/currency/set", new { cash = 300_000 });
        // The report replaces the starting 40,000, and the gift of 700 is added on top. Simply
        // storing the reported figure would lose it.
        Assert.Equal(300_700, await ann.Cash());
    }

    /// <summary>A game that was offline reports everything at once.</summary>
    [Theory]
    [InlineData(0, 500_000)]
    [InlineData(5, 3_000_000)]
    [InlineData(10_000, 20_000_000)]
    public async Task Reported_earnings_are_limited_per_hour(int hoursAway, long most)
    {
        var ann = await Enter("Ann");
        // Reports nothing, but comes first because the UPDATE below can only change a row that
        // exists.
        await ann.Earn(0);
        Write($"UPDATE allowances SET told_at = '{DateTime.UtcNow.AddHours(-hoursAway):yyyy-MM-ddTHH:mm:ss.fffZ}'");
        // Each report is far above the limit and is cut, not refused, as Earn demands 200. Three
        // in a row check that the allowance is used up by the first and not granted again.
        for (int i = 0; i < 3; i++) await ann.Earn(2_000_000_000);
        // The cases fit 500,000 at once and as much for each hour away: 5 hours give 3,000,000.
        // Very long absences stop at 20,000,000. At that rate the margin of 10,000 covers about 72
        // seconds.
        Assert.InRange(await ann.Cash(), 40_000 + most, 40_000 + most + 10_000); // the test takes some seconds
        Assert.Equal(409, (await ann.Call("POST", "/users/me/currency/set", new { cash = 1_000_000 })).Status); // this is for new accounts
    }

    [Fact]
    public async Task Only_one_of_many_buyers_gets_the_car()
    {
        var seller = await Enter("Seller");
        var buyers = await Task.WhenAll(Enumerable.Range(0, 8).Select(i => Enter($"Buyer {i}")));
        foreach (var buyer in buyers) await buyer.Earn(30_000);
        string listing = await PutOnSale(seller, "coupe~0123456789ab", price: 30_000);
        // One bid names a price that is 1 too low, the other the right price but a different car.
        // Both must fail and leave the listing open for the real buyers.
        foreach (object bid in (object[])[new { price = 29_999 }, new { price = 30_000, car_name = "hatch~0123456789ab" }])
            Assert.Equal(409, (await buyers[0].Call("POST", $"/marketplace/listings/{listing}/buy", bid)).Status); // the buyer was shown something else
        // Every buyer has 70,000 and could pay, so seven of them can only fail because the car is
        // gone.
        var sales = await Task.WhenAll(buyers.Select(buyer => buyer.Call("POST", $"/marketplace/listings/{listing}/buy", new { price = 30_000 })));

        var sold = Assert.Single(sales, sale => sale.Status == 200).Body!;
        Assert.Equal(40_000, sold["buyer_currency"]!["cash"]!.GetValue<int>());
        Assert.Equal("coupe~0123456789ab", sold["bought_car"]!["car_name"]!.GetValue<string>());
        Assert.Equal(7, sales.Count(sale => sale.Status == 409));
        // 40,000 + 30,000: the seller is paid for one sale.
        Assert.Equal(70_000, await seller.Cash());

        // Save is answered with 200, so the game sees no error, but the sold car must not come
        // back to its seller.
        await Save(seller, "coupe~0123456789ab", colour: "red"); // by a game that has not heard of the sale yet
        Assert.Empty((await seller.Get("/users/me/cars")).AsArray());
        // Counts the cars of all buyers, which also finds a car handed to somebody whose purchase
        // was refused.
        int cars = 0;
        foreach (var buyer in buyers) cars += (await buyer.Get("/users/me/cars")).AsArray().Count;
        Assert.Equal(1, cars);
    }

    /// <summary>Otherwise each new account would be worth a car to a friend, who pays for it and is given the money back.</summary>
    [Theory]
    [InlineData(0, 39_000, 0)]
    [InlineData(0, 39_000, 0, true)]
    [InlineData(0, 0, 30_000)] // the seller won the car
    [InlineData(50_000, 60_000, 50_000)] // earned money can be passed on, whatever the seller has bought
    public async Task Starting_money_cannot_be_passed_on_by_selling_a_car(int earned, int spent, int free, bool isSpentBeforeFirstLogin = false)
    {
        var (seller, buyer) = (await Enter("Seller"), await Enter("Buyer"));
        await buyer.Earn(30_000);
        // A game that was played offline before its first login reports what is left, here 40,000
        // - 39,000 = 1000.
        if (isSpentBeforeFirstLogin) await seller.Post("/users/me/currency/set", new { cash = 40_000 - spent });
        else
        {
            // Earning comes first, as the purse cannot go below zero: 40,000 + 50,000 - 60,000 =
            // 30,000, whereas spending first would be refused.
            await seller.Earn(earned);
            await seller.Earn(-spent);
        }
        string listing = await PutOnSale(seller, "suv~0123456789ab", price: 30_000);
        await buyer.Post($"/marketplace/listings/{listing}/buy", new { price = 30_000 });
        // The sale is paid in full in each case: 31,000, 70,000 or 60,000. Only the right to give
        // the money away is limited, so in the first case nothing of the 31,000 may go.
        Assert.Equal(70_000 + earned - spent, await seller.Cash());
        Task<(int Status, JsonNode? Body)> give(int amount) =>
            seller.Call("POST", "/users/me/send-money", new { receiver_id = buyer.Id, amount, currency_type = "cash" });
        // Tries 1 too much before the exact amount, because the allowed gift would use up what
        // this check is about.
        Assert.Equal(409, (await give(free + 1)).Status);
        if (free > 0) Assert.Equal(200, (await give(free)).Status);
    }

    [Fact]
    public async Task A_car_on_sale_cannot_be_changed_or_deleted()
    {
        var seller = await Enter("Seller");
        string listing = await PutOnSale(seller, "coupe~0123456789ab", price: 500);
        // The server answers 200 but keeps the blue car, so that a buyer gets what the listing
        // shows.
        await Save(seller, "coupe~0123456789ab", colour: "scratched");
        Assert.Equal(409, (await seller.Call("DELETE", "/users/me/cars/coupe~0123456789ab")).Status);
        // A caller without a login may look at the market. The highest price is inclusive: the car
        // costs exactly 500.
        var shown = (await new Caller(Address).Get("/marketplace/listings?include_total=true&sort_by=price&sort_order=ASC&max_price=500"))["listings"]![0]!;
        Assert.Equal(("blue", "Seller"), (shown["car_data"]!["colour"]!.GetValue<string>(), shown["seller_username"]!.GetValue<string>()));
        // Once the offer is withdrawn the car belongs to its seller again, and the deletion
        // refused above succeeds.
        Assert.Equal(200, (await seller.Call("DELETE", $"/marketplace/listings/{listing}")).Status);
        Assert.Equal(200, (await seller.Call("DELETE", "/users/me/cars/coupe~0123456789ab")).Status);
    }

    /// <summary>A page shows a hundred cars, and a car may wear three thousand decals.</summary>
    [Fact]
    public async Task A_large_car_is_listed_without_its_data_and_sold_complete()
    {
        var (seller, buyer) = (await Enter("Seller"), await Enter("Buyer"));
        // 900,000 characters in the colour make the car's data large enough to be left out of the
        // general list.
        string decals = new('x', 900_000), listing = await PutOnSale(seller, "coupe~0123456789ab", price: 1, decals);
        var market = new Caller(Address);
        Assert.Null((await market.Get("/marketplace/listings"))["listings"]![0]!["car_data"]);
        // A search for one car of one seller does return the data, so a buyer can look at it
        // before paying.
        string query = $"seller_id={seller.Id}&car_name=coupe~0123456789ab&page_size=1";
        var offer = (await market.Get($"/marketplace/listings?{query}"))["listings"]![0]!;
        Assert.Equal(decals, offer["car_data"]!["colour"]!.GetValue<string>());
        await buyer.Earn(1);
        var sale = await buyer.Call("POST", $"/marketplace/listings/{listing}/buy", new { price = 1 });
        // The answer to the purchase carries the full data as well, so the new owner's game needs
        // no further request for it.
        Assert.Equal(decals, sale.Body!["bought_car"]!["car_data"]!["colour"]!.GetValue<string>());
    }

    [Fact]
    public async Task An_uploaded_picture_is_validated_and_stored_once()
    {
        var ann = await Enter("Ann");
        byte[] picture = Png(width: 512, height: 256);
        string hash = Convert.ToHexStringLower(SHA256.HashData(picture));
        // Lets a game ask by hash first, and send the picture only if the server does not have it.
        string question = $"/vinyls/check-hash?car_name=coupe&vinyl_type=1&file_hash={hash}";
        Assert.False((await ann.Get(question))["exists"]!.GetValue<bool>());
        var (status, kept) = await Upload(ann, picture, hash);
        Assert.Equal(200, status);
        string id = kept!["vinyl_texture_id"]!.GetValue<string>();
        Assert.True(id.Length <= 8); // the length that cars replicate
        Assert.Equal(id, (await ann.Get(question))["vinyl_texture_id"]!.GetValue<string>());
        // Bob sends the same bytes and gets Ann's id, so a picture is stored by its content and
        // not by its owner.
        Assert.Equal(id, (await Upload(await Enter("Bob"), picture, hash)).Body!["vinyl_texture_id"]!.GetValue<string>());
        // The server comes back on the same port, and the download shows that the picture was not
        // only held in memory.
        await Restart();
        Assert.Equal(picture, await new Caller(Address).Download($"/vinyls/{id}"));

        // This hash does not belong to the file, so the server must compute its own instead of
        // believing the sender.
        Assert.Equal(400, (await Upload(ann, picture, new string('0', 64))).Status);
        // Without a hash Upload computes the right one, so the refusal is due to the width given
        // in the head.
        Assert.Equal(413, (await Upload(ann, Png(width: 50_000, height: 1), null)).Status);
        // Upload declares image/png for this text too, so the server has to look at the bytes.
        Assert.Equal(400, (await Upload(ann, "<svg onload='alert(1)'/> and more of it"u8.ToArray(), null)).Status);
    }

    /// <summary>
    /// Cars are saved by name, without an id. The colour is their only data, and tells the tests
    /// whether a later save has changed the car.
    /// </summary>
    static Task<JsonNode> Save(Caller owner, string name, string colour) =>
        owner.Post("/users/me/cars", new { cars = new[] { new { car_name = name, car_data = new { colour } } } });

    /// <summary>
    /// Takes the first car in the garage, so the seller must own no other. Returns the id of the
    /// listing, not of the car.
    /// </summary>
    static async Task<string> PutOnSale(Caller seller, string car, int price, string colour = "blue")
    {
        await Save(seller, car, colour);
        string id = (await seller.Get("/users/me/cars"))[0]!["id"]!.GetValue<string>();
        return (await seller.Post("/marketplace/listings", new { user_car_id = id, price }))["listing_id"]!.GetValue<string>();
    }

    static Task<(int Status, JsonNode? Body)> Upload(Caller owner, byte[] file, string? hash)
    {
        // Passing null as the hash sends the correct one, and any other value goes out as it is,
        // to test a mismatch.
        var picture = new ByteArrayContent(file) { Headers = { ContentType = new MediaTypeHeaderValue("image/png") } };
        return owner.Call("POST", "/vinyls/upload", new MultipartFormDataContent
        {
            { new StringContent("coupe"), "car_name" },
            { new StringContent(hash ?? Convert.ToHexStringLower(SHA256.HashData(file))), "file_hash" },
            { new StringContent("1"), "vinyl_type" },
            { picture, "file", "vinyl.png" },
        });
    }

    /// <summary>The head of a picture, which is all that the server looks at.</summary>
    static byte[] Png(int width, int height) =>
        [0x89, .. "PNG\r\n\x1A\n"u8, 0, 0, 0, 13, .. "IHDR"u8, .. Big(width), .. Big(height), 8, 6, 0, 0, 0, .. new byte[5000]];

    /// <summary>
    /// PNG stores numbers with the highest byte first: 512 becomes 0, 0, 2, 0 and 50,000 becomes 0,
    /// 0, 195, 80. Two such numbers and five single bytes make up the 13 that Png gives as the
    /// length of the head.
    /// </summary>
    static byte[] Big(int number) => [(byte)(number >> 24), (byte)(number >> 16), (byte)(number >> 8), (byte)number];
}
