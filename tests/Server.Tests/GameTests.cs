/*
 * Runs one game in the test's own process against a real server, and compares balance, cars,
 * parts, names and friends on both sides after restarts, lost connections and play on other
 * devices. StartGame builds a new game on the saves folder, StartOnline also waits for profile,
 * channel and time, and EndGame closes it. The game's state is static, so one game runs at a time:
 * a second device is a snapshot of the folder, taken by ReadSaves and restored by PutSavesBack, or
 * a Caller with the same account. The game's tasks go on in its frames, so tests wait through
 * Until, Ask, Do or Wait, which step it, and do not block on a task that is still running.
 */
using System.Net;
using System.Numerics;
using System.Text.Json;
using System.Text.Json.Nodes;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Backend;
using Kestrava.Game.CarLooks;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Menus.Profile;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Social;
using Kestrava.Game.Social.Clans;
using Kestrava.Game.Social.Friends;
using Kestrava.Game.Social.Room;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Workshop;
using Kestrava.Server.Data;
using Kestrava.Tests;
using Microsoft.AspNetCore.Builder;
using Microsoft.AspNetCore.Hosting;
using Microsoft.AspNetCore.Http;
using Signal = Kestrava.Game.Backend.NetworkCoordinationBus.SignalType;

namespace Kestrava.Server.Tests;

/// <summary>A real game and a real server: what the player keeps, whatever happens between them.</summary>
public sealed class GameTests : Town, IDisposable
{
    /// <summary>
    /// xUnit creates an instance of the class for each test case, so each case has a folder of its
    /// own. The restarts within a test share it.
    /// </summary>
    readonly string saves = Directory.CreateTempSubdirectory("kestrava-game").FullName;
    /// <summary>
    /// Filled by the handler that StartGame attaches, and emptied at each start, so a test sees the
    /// signals of the running game.
    /// </summary>
    readonly List<Signal> signals = [];
    /// <summary>
    /// Shared by the tests of this class. AddProgress puts a new GameContent in its place, and the
    /// next StartGame sets this one again.
    /// </summary>
    static readonly GameContent content = new();

    protected override string[] Settings => ["--requests-per-second", "1000"]; // the tests start the game several times a second

    [Fact]
    public void An_offline_game_starts_without_waiting_for_a_server()
    {
        StartGame(server: null);
        // Without an address the game must not go through login attempts first, so one second has
        // to be enough.
        Until(() => APIManager.CurrentAuthState == APIManager.AuthLifecycleState.OfflineFallback, seconds: 1);
        Assert.Equal(40_000, CurrencyManager.Cash);
        // A request without a server has to fail by itself, otherwise Ask would give up after 60
        // seconds.
        Assert.False(Ask(APIManager.Instance!.GetFriendsBootstrapAsync).IsSuccess);
    }

    [Fact]
    public void Clicking_back_into_the_game_wakes_the_menus_attempts_to_reconnect()
    {
        StartGame(server: null);
        Until(() => APIManager.CurrentAuthState == APIManager.AuthLifecycleState.OfflineFallback, seconds: 1);
        APIManager.Instance!.SetRealtimeReconnectAllowed(false); // as the menu does while it tries
        Devices.ReportFocus(true);
        // The report of the focus takes effect in the frames that follow it.
        Steps(2);
        Assert.Contains(Signal.WakeMenuRetryRequested, signals);
    }

    [Fact]
    public void Gifts_are_counted_once_across_restarts_of_game_and_server()
    {
        var friend = Wait(() => Enter("Friend"));
        StartOnline();
        string me = UserDetails.Instance!.Account.UserId!;
        var found = Wait(() => friend.Get("/users/search?query=" + UserDetails.Instance.Account.Username))["players"]!;
        Assert.NotEqual("", found[0]!["user_id"]!.GetValue<string>());

        // Give lets the friend earn the amount before sending it, so the friend's opening money
        // plays no part.
        Give(friend, me, 1_000);
        Until(() => CurrencyManager.Cash == 41_000, seconds: 5); // received while playing
        EndGame();
        Give(friend, me, 200);
        StartOnline();
        Until(() => CurrencyManager.Cash == 41_200, seconds: 5); // received while away

        Wait(Stop);
        // The game has to notice the loss first, so that the next amount is really earned without
        // a connection.
        Until(() => !APIManager.IsRealtimeReady, seconds: 5);
        CurrencyManager.AddCurrency(CurrencyType.Cash, 50_000); // earned on the road, while the server is down
        Wait(StartAgain);
        Give(friend, me, 30);
        // 40_000 + 1_000 + 200 + 50_000 + 30 = 91_230: two gifts before the break, the money from
        // the road, and the gift after it.
        Until(() => CurrencyManager.Cash == 91_230 && APIManager.IsRealtimeReady, seconds: 20);
        // The screen already counts money that the server has not heard of, so the server's
        // balance is awaited separately and for longer.
        Until(() => ServerCash() == 91_230, seconds: 60);
        EndGame();

        StartOnline();
        // Sixty frames after one more login give a repeated booking the time to show.
        Steps(60);
        Assert.Equal((91_230, 91_230), (CurrencyManager.Cash, ServerCash()));
    }

    /// <summary>During maintenance the load balancer in front of the server answers with a web page, and with any status.</summary>
    [Theory]
    [InlineData(200)]
    [InlineData(404)]
    public void No_money_is_lost_or_sent_while_a_maintenance_page_answers(int status)
    {
        var friend = Wait(() => Enter("Friend"));
        StartOnline();
        // Nothing is left to tell after this, so the 700 below are the only earnings that the page
        // can swallow.
        Do(Ledger.Settle);
        // The page has to answer at the server's own port, which is read before the server stops.
        string address = Address;
        Wait(Stop);
        int shown = 0;
        var page = Wait(() => ShowPage(int.Parse(address.Split(':')[1]), status, () => shown++));
        CurrencyManager.AddCurrency(CurrencyType.Cash, 700);
        // Status 0 means that the game takes the page for no answer at all, although it came with
        // 200 or 404. The gifts therefore stay open, and neither counts as refused.
        foreach (string receiver in (string[])[friend.Id, "nobody"])
            Assert.Equal(0, Ask(() => APIManager.Instance!.SendMoneyAsync(receiver, 100, "cash")).StatusCode);
        // At least one request has really met the page, and the game has not flooded it with
        // attempts.
        Assert.InRange(shown, 1, 1000);
        // The page must give the port free before the server can start there again.
        Wait(() => page.DisposeAsync().AsTask());
        Wait(StartAgain);
        // 40_000 + 700 - 100 = 40_600. The gift to the friend is carried out once the server is
        // back, and the one to nobody returns to the purse.
        Until(() => ServerCash() == 40_600 && CurrencyManager.Cash == 40_600, seconds: 60);
        Assert.Equal(40_100, Wait(friend.Cash));
        Assert.Contains("This player cannot accept it.", Assert.Single(NotificationManager.Instance!.Recent).Text);
    }

    [Fact]
    public void A_gift_arrives_even_if_the_first_request_for_the_balance_was_lost()
    {
        using var wire = new Wire(int.Parse(Address.Split(':')[1]));
        StartOnline(wire.Address);
        Do(Ledger.Settle);
        // Counts reconnects, because a new channel could bring the balance as well. It must stay
        // 0, so that the money can only have come over the old one.
        int channels = 0;
        APIManager.OnRealtimeReconnected += () => channels++;
        // From the notice of the gift on, answers are lost, which hits the request for the new
        // balance that the notice sets off.
        APIManager.OnNotificationReceived += _ => wire.IsDeaf = true;
        var friend = Wait(() => Enter("Friend"));
        Give(friend, UserDetails.Instance!.Account.UserId!, 1_000);
        Until(() => wire.IsDeaf, seconds: 5);
        // Long enough without answers for the first request to be lost.
        Steps(100);
        wire.IsDeaf = false;
        Until(() => CurrencyManager.Cash == 41_000, seconds: 20);
        Assert.Equal(0, channels);
    }

    [Fact]
    public void Money_earned_before_the_first_login_survives_a_server_fault()
    {
        StartOnline();
        Do(Ledger.Settle);
        string address = Address;
        Wait(Stop);
        int faults = 0;
        var broken = Wait(() => ShowPage(int.Parse(address.Split(':')[1]), 500, () => faults++, "application/json"));
        CurrencyManager.AddCurrency(CurrencyType.Cash, 300_000);
        // Without books, and with nothing told, the ledger is as at a first login, when the money
        // earned so far still has to be reported.
        UserDetails.Instance!.Books.Clear();
        Ledger.Open(UserDetails.Instance.Account.UserId!, told: null); // the player has just logged in
        // Faults from before the simulated login do not count. The next five must come from the
        // attempts to settle.
        faults = 0;
        Ledger.Settle();
        Until(() => faults >= 5, seconds: 60);
        Wait(() => broken.DisposeAsync().AsTask());
        // Changed between the faulty page and the real server, so that the game meets an account
        // that is not yet funded.
        Write("UPDATE users SET is_funded = 0");
        Wait(StartAgain);
        // 40_000 + 300_000. The five failed attempts have neither lost the earnings nor booked
        // them several times.
        Until(() => ServerCash() == 340_000, seconds: 60);
        Do(Ledger.Settle);
        Assert.Equal(340_000, CurrencyManager.Cash);
    }

    [Fact]
    public void A_refused_login_reports_the_reason()
    {
        Wait(() => Task.WhenAll(Enumerable.Range(0, 100).Select(number => Enter($"Guest{number}")))); // the most logins that one address may have in an hour
        StartGame(Address);
        // Made after StartGame, because it works on the APIManager of the running game.
        var account = new ServerAccount(APIManager.Instance!);
        Until(() => account.Refusal == "Too many new players from your network. Please try again later.", seconds: 20);
    }

    /// <summary>
    /// Answers any request at the port with the same status and text, and reports each visit. The
    /// server must have stopped before, and the caller disposes of the page before the server
    /// starts again.
    /// </summary>
    async Task<WebApplication> ShowPage(int port, int status, Action noteVisit, string type = "text/html")
    {
        await using var database = new Database(Book.Place);
        // The certificate comes from the server's own database. A game refuses a server whose
        // certificate has changed, so with another one it would not read the page at all.
        var certificate = await Certificate.Load(database);
        var builder = WebApplication.CreateSlimBuilder();
        builder.WebHost.UseKestrelHttpsConfiguration();
        builder.WebHost.ConfigureKestrel(web => web.Listen(IPAddress.Loopback, port, door => door.UseHttps(certificate)));
        var page = builder.Build();
        page.Run(http =>
        {
            noteVisit();
            (http.Response.StatusCode, http.Response.ContentType) = (status, type);
            return http.Response.WriteAsync("<html>We are back soon.</html>");
        });
        await page.StartAsync();
        return page;
    }

    [Fact]
    public void A_new_player_can_only_stake_money_that_they_earned()
    {
        StartOnline();
        // The opening money cannot go to others. The ledger may need the server's answer to know
        // that, so this is awaited.
        Until(() => !Ledger.CanGoToOthers(1), seconds: 5);
        CurrencyManager.AddCurrency(CurrencyType.Cash, 700);
        Assert.Equal((true, false), (Ledger.CanGoToOthers(700), Ledger.CanGoToOthers(701)));
        Do(Ledger.Settle);
        // The limit must be the same before and after the server has booked the earnings.
        Assert.Equal((true, false), (Ledger.CanGoToOthers(700), Ledger.CanGoToOthers(701)));
        Do(() => new RaceStake { Pot = "pot" }.TryPay(400));
        Do(Ledger.Settle);
        // Of the 700 earned, 400 are in the pot, so 300 are left to give away.
        Assert.Equal((true, false), (Ledger.CanGoToOthers(300), Ledger.CanGoToOthers(301)));
        CurrencyManager.AddCurrency(CurrencyType.Cash, 500);
        CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, 9000, queueServerDelta: true); // for a part of the car
        CurrencyManager.AddCurrency(CurrencyType.Cash, 100);
        Do(Ledger.Settle);
        // 300 + 500 + 100 = 900. The 9000 for the part come out of the opening money first, so
        // they do not lower what may go to others.
        Assert.Equal((true, false), (Ledger.CanGoToOthers(900), Ledger.CanGoToOthers(901)));
    }

    /// <summary>The most points win, and the other driver has not finished when this one leaves.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void A_winner_who_left_after_the_finish_is_told_once_about_the_pot(bool wins)
    {
        var friend = Wait(() => Enter("Friend"));
        StartOnline();
        string me = UserDetails.Instance!.Account.UserId!;
        CurrencyManager.AddCurrency(CurrencyType.Cash, 400);
        var stake = new RaceStake { Pot = "pot" };
        Do(() => stake.TryPay(400));
        // The steps follow a race: pay, follow the pot, wait for the end, leave. The friend stakes
        // the same sum over the network, after earning it, and so the pot holds 800.
        stake.Follow(400, isClosed: true);
        Wait(() => friend.Earn(400));
        Wait(() => friend.Post("/pots/pot/stake", new { cash = 400, is_racing = true }));
        stake.AwaitEnd(SkillStatType.DriftRaceWins);
        stake.LeaveInPot();
        Do(Ledger.Settle);
        // The game is closed before the friend reports the end, so the result can only be learned
        // at the next start.
        EndGame();

        Wait(() => friend.Post("/pots/pot/end", new { user_id = wins ? me : friend.Id }));
        // The first start tells a winner about the pot. The second must be silent, since the end
        // has been seen.
        for (int start = 0; start < 2; start++)
        {
            StartOnline();
            Until(static () => UserDetails.Instance!.UnseenEnds.Count == 0, seconds: 5);
            Assert.Equal(wins && start == 0 ? 1 : 0, NotificationManager.Instance!.Recent.Count);
            // 40_000 + 400 earned - 400 staked is 40_000, and a winner gets the pot of 800 on top.
            Assert.Equal(wins ? 40_800 : 40_000, CurrencyManager.Cash);
            EndGame();
        }
    }

    [Fact]
    public void A_player_is_told_why_a_friends_room_cannot_be_joined()
    {
        StartOnline();
        string me = UserDetails.Instance!.Account.UserId!, friend = "";
        for (int guests = 1; guests <= 8; guests++)
        {
            var guest = Wait(() => Enter($"Guest{guests}"));
            // The first guest becomes the friend, and the assignment inside the text keeps the id
            // for the later questions.
            if (guests == 1) Write($"INSERT INTO friends (user_id, friend_id) VALUES ('{me}', '{friend = guest.Id}')");
            Write($"INSERT INTO presence VALUES ('{guest.Id}', '', 'another', 'track', 'eu', 0, '2020-01-01T00:00:00.000Z', '9999', NULL)");
            // A room holds eight. With seven guests there is still a place and the answer is null;
            // the eighth guest fills it.
            Assert.Equal(guests == 8 ? "Your friend's room is full." : null, Ask(() => FriendRooms.WhyStay(friend, "track")));
        }
        // The friend is on the track, so asking about another room means that the friend is no
        // longer there.
        Assert.Equal("Your friend has left this room.", Ask(() => FriendRooms.WhyStay(friend, "a private one")));
        Write($"UPDATE presence SET room = 'a private one', is_private = 1 WHERE user_id = '{friend}'");
        Assert.Null(Ask(() => FriendRooms.WhyStay(friend, "a private one")));
        // Moves the other seven after the friend, so the private room now holds eight as well.
        Write($"UPDATE presence SET room = 'a private one', is_private = 1 WHERE user_id <> '{me}'");
        Assert.Equal("Your friend's room is full.", Ask(() => FriendRooms.WhyStay(friend, "a private one")));
        Wait(Stop);
        Assert.Equal("Unable to connect to multiplayer to join the room. Please try again.", Ask(() => FriendRooms.WhyStay(friend, "a private one")));
        Wait(StartAgain);
    }

    /// <summary>After a power cut, or from a backup: the saves do not know yet that the server has already booked their money.</summary>
    [Theory]
    [InlineData(10_000, 0)]
    [InlineData(10_000, 500)]
    [InlineData(0, 500)]
    [InlineData(10_000, 500, 50)]
    public void An_old_save_does_not_add_the_same_money_twice(int untold, int earnedSince, int finds = 0)
    {
        StartOnline();
        EndGame();
        StartGame(server: null);
        // The finds pay nothing here. They give the ledger more to report together with the money.
        for (int i = 0; i < finds; i++) FirstTimes.TryPay(FirstTimes.Find, $"{i}", static () => { });
        CurrencyManager.AddCurrency(CurrencyType.Cash, untold);
        EndGame();
        // Taken before the server hears of the untold money, so these saves still list it as
        // unsent.
        var yesterday = ReadSaves();
        StartOnline();
        CurrencyManager.AddCurrency(CurrencyType.Cash, 3_000);
        Do(CurrencyManager.PushCurrencyChangesToServerAsync);
        // The opening 40_000 and the 3_000, plus what was untold: 53_000 for 10_000.
        int all = 43_000 + untold;
        Assert.Equal((all, all), (CurrencyManager.Cash, ServerCash()));
        EndGame();

        // The server has booked the untold money by now, but the restored saves will report it
        // once more.
        PutSavesBack(yesterday);
        StartGame(server: null);
        CurrencyManager.AddCurrency(CurrencyType.Cash, earnedSince);
        EndGame();
        StartOnline();
        Do(CurrencyManager.PushCurrencyChangesToServerAsync);
        // With 10_000 and 500 the result is 53_500. A second booking of the old money would make
        // it 63_500.
        Assert.Equal((all + earnedSince, all + earnedSince), (CurrencyManager.Cash, ServerCash()));
    }

    /// <summary>The player has copied the data folder to a laptop, and plays on both in turn.</summary>
    [Fact]
    public void Two_devices_share_one_balance()
    {
        StartOnline();
        EndGame();
        // Both devices begin with saves that have been online once, and so belong to the same
        // account.
        var desktop = ReadSaves();
        var laptop = desktop;
        (desktop, int sum) = (Play(desktop, isOnline: true, earned: 1000), 1000);
        // Each turn restores and updates the snapshot of one device, so an offline turn stays
        // unknown to the other until both have been online. The earnings sum up to 4382 with the
        // first 1000, and the balance has to be 44_382.
        foreach (var (isOnLaptop, isOnline, earned) in (ValueTuple<bool, bool, int>[])
        [
            (true, false, 200), (false, false, -30), (true, false, 5), (true, true, 4000), (false, true, 100),
            (true, true, -900), (false, false, 7), (true, true, 0), (false, true, 0),
        ])
        {
            if (isOnLaptop) laptop = Play(laptop, isOnline, earned);
            else desktop = Play(desktop, isOnline, earned);
            sum += earned;
        }
        foreach (var device in (Dictionary<string, byte[]>[])[laptop, desktop])
        {
            // A last visit without earnings brings the news of the other device. The game has
            // ended when the balance is read, and Cash still gives its last value.
            Play(device, isOnline: true, earned: 0);
            Assert.Equal(40_000 + sum, CurrencyManager.Cash);
        }

        Dictionary<string, byte[]> Play(Dictionary<string, byte[]> device, bool isOnline, int earned) => PlayOn(device, isOnline, () =>
        {
            if (earned > 0) CurrencyManager.AddCurrency(CurrencyType.Cash, earned);
            else CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, -earned, queueServerDelta: true);
        });
    }

    [Fact]
    public void A_player_who_spent_money_twice_on_two_devices_is_told_about_the_debt()
    {
        StartOnline();
        Do(Ledger.Settle);
        EndGame();
        var desktop = ReadSaves();
        // Both devices start from 40_000, so either can spend 30_000 without knowing of the other.
        var laptop = PlayOn(desktop, isOnline: false, Spend);
        // Its saves are not needed again: what matters is that the server has heard of this
        // spending before the laptop comes.
        PlayOn(desktop, isOnline: true, Spend);

        PutSavesBack(laptop);
        StartOnline();
        // 40_000 - 2 * 30_000. The server books both purchases, so the balance goes below zero and
        // the player gets one message.
        Until(() => CurrencyManager.Cash == -20_000, seconds: 20);
        Assert.StartsWith("You have spent more than you had.", Assert.Single(NotificationManager.Instance!.Recent).Text);

        static void Spend() => Assert.True(CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, 30_000, queueServerDelta: true));
    }

    /// <summary>Returns the saves as that device then has them.</summary>
    Dictionary<string, byte[]> PlayOn(Dictionary<string, byte[]> device, bool isOnline, Action play)
    {
        PutSavesBack(device);
        if (isOnline) StartOnline();
        else StartGame(server: null);
        play();
        // Settled before the game ends, so the server knows the turn when the next device plays.
        if (isOnline) Do(Ledger.Settle);
        EndGame();
        return ReadSaves();
    }

    [Fact]
    public void Rewards_are_paid_once_across_devices_and_the_daily_streak_continues()
    {
        StartOnline();
        AddProgress();
        // The tasks are done but not claimed when the saves are copied, so each device finds the
        // same rewards waiting.
        for (int slot = 0; slot < 3; slot++) DailyTasksManager.Instance!.GetSlot(slot)!.IsCompleted = true;
        EndGame();
        var travelled = ReadSaves();

        StartOnline();
        AddProgress();
        Assert.Equal(9, ClaimAll());
        Do(CurrencyManager.PushCurrencyChangesToServerAsync);
        // The state after the rewards were paid once, against which the other devices are
        // measured.
        var (all, things) = (CurrencyManager.Wallet, Belongings.Now.Things);
        EndGame();

        PutSavesBack(travelled); // this device was offline meanwhile
        StartGame(server: null);
        AddProgress();
        // Offline, the device cannot know of the other claims and pays the nine again. The server
        // sorts that out at the next login.
        Assert.Equal(9, ClaimAll());
        EndGame();
        StartOnline();
        AddProgress();
        // The doubled rewards must disappear from screen and server, and the wait ends only once
        // the message about it is there.
        Until(() => CurrencyManager.Wallet == all && ServerCash() == all.Cash && NotificationManager.Instance!.Recent.Count > 0, seconds: 20);
        Assert.StartsWith("Already paid. Taken back:", Assert.Single(NotificationManager.Instance!.Recent).Text);
        Do(Ledger.Settle);
        Assert.Equal(things, Belongings.Now.Things);
        EndGame();

        PutSavesBack(travelled); // and this one was only closed
        // Does not wait for the login, unlike StartOnline, so that the managers for tasks and days
        // exist when the server's answer arrives.
        StartGame(Address);
        AddProgress();
        Until(() => CurrencyManager.Wallet == all && !DailyRewardsManager.Instance!.HasAnyClaimableReward, seconds: 20);
        Assert.Equal(0, ClaimAll());
        APIManager.ApplyNetworkTime(DateTime.UtcNow.AddHours(24.5), "test");
        // Day 1 was claimed on another device. Half an hour after a full day has passed, the
        // streak has to go on with day 2 here.
        Assert.True(DailyRewardsManager.Instance!.IsDayClaimable(2));

        static int ClaimAll()
        {
            // Counts what is really paid: three tasks, their bonus, a gift, a star and the first
            // day are seven, so the expected nine leave two for free crates. TryPay and the
            // TryClaim methods return false for what is already claimed.
            int paid = Enumerable.Range(0, 3).Count(DailyTasksManager.Instance!.TryClaimTask);
            if (DailyTasksManager.Instance.TryClaimBonus(out _)) paid++;
            if (FirstTimes.TryPay(FirstTimes.Gift, "gift 1", static () => CurrencyManager.AddCurrency(CurrencyType.Cash, 10))) paid++;
            if (FirstTimes.TryPay(FirstTimes.EventStar, "hill/1", new Reward(800, 0, 0, 80).Apply)) paid++;
            paid += References.CrateDatabase!.crates.Count(static crate => CrateService.TryClaimFree(crate, out _, out _));
            return DailyRewardsManager.Instance!.TryClaim(1, out _) ? paid + 1 : paid;
        }
    }

    /// <summary>The game gets no message, because the account is used elsewhere.</summary>
    [Fact]
    public void An_open_game_learns_of_a_daily_reward_claimed_on_another_device()
    {
        StartOnline();
        AddProgress();
        string end = ProgressionSaveData.Instance!.DailyRewards.ClaimWindowEndsUtc!;
        // Writes the claim straight into the database, so the running game gets no message. Its
        // name holds the date on which the claim window ends.
        Write($"INSERT INTO claims VALUES ('{UserDetails.Instance!.Account.UserId}', 'day/{end.Split('T')[0]}', '0/1/{end}', '2020-01-01T00:00:00.000Z')");
        APIManager.ApplyNetworkTime(DateTime.UtcNow.AddHours(24.5), "test");
        // Day 1 was not claimed in this game, so day 2 can open only after the game has asked the
        // server again.
        Until(() => DailyRewardsManager.Instance!.IsDayClaimable(2), seconds: 20);
    }

    static void AddProgress()
    {
        // StartGame does not create these managers, so this is called again after each start. The
        // tasks and daily rewards come from the tables of a new GameContent.
        var tables = (References.Content = new()).Progress;
        new SceneObject("Progress").Add<ProgressionManager>(manager => manager.database = tables.Tasks);
        new SceneObject("Tasks").Add<DailyTasksManager>();
        new SceneObject("Days").Add<DailyRewardsManager>(manager => manager.database = tables.Daily);
    }

    [Fact]
    public void A_second_device_gets_daily_tasks_that_were_not_done_on_the_first()
    {
        StartOnline();
        AddProgress();
        // With the renewal a day overdue, tasks are replaced at the next start, both in the
        // running saves and in the copy for the laptop.
        ProgressionSaveData.Instance!.RefreshAtUtc = ProgressionTimeUtil.ToTimestamp(DateTime.UtcNow.AddDays(-1));
        ProgressionJsonHandler.Save();
        EndGame();
        var laptop = ReadSaves();
        StartOnline();
        AddProgress();
        for (int slot = 0; slot < 3; slot++)
        {
            DailyTasksManager.Instance!.GetSlot(slot)!.IsCompleted = true;
            // A task is claimed on this device right after it is done, and the server hears of the
            // three claims before the laptop starts.
            Assert.True(DailyTasksManager.Instance.TryClaimTask(slot));
        }
        Do(Ledger.Settle);
        EndGame();

        PutSavesBack(laptop);
        // Does not wait for the login, so that the progress managers are there before the server's
        // answer.
        StartGame(Address);
        AddProgress();
        Until(() => ProgressionSaveData.Instance!.SkillLevels.Count == 3, seconds: 20);
        Assert.All(Enumerable.Range(0, 3), static slot => Assert.False(DailyTasksManager.Instance!.GetSlot(slot)!.IsCompleted));
    }

    /// <summary>The player copied the data folder before the first contact with a server.</summary>
    [Fact]
    public void Rewards_earned_offline_are_not_paid_again_on_another_device()
    {
        StartGame(server: null);
        EndGame();
        var laptop = ReadSaves();
        StartGame(server: null);
        // Five rewards of 10 each, paid before the game has met a server. The laptop's copy from
        // before knows nothing of them.
        Assert.Equal(5, Achieve());
        EndGame();
        StartOnline();
        Do(Ledger.Settle);
        int all = CurrencyManager.Cash;
        EndGame();

        PutSavesBack(laptop);
        StartOnline();
        // The balance and the two stars have to reach the laptop from the server, and after that
        // the same five are refused.
        Until(() => CurrencyManager.Cash == all && UserDetailsJsonHandler.GetOfflineEventBestStars("hill") == 2, seconds: 20);
        Assert.Equal(0, Achieve());

        static int Achieve()
        {
            (string Kind, string Id)[] all =
            [
                (FirstTimes.Gift, "gift 1"), (FirstTimes.Find, "cup/1"), (FirstTimes.TrapStar, "jump 1/1"),
                (FirstTimes.EventStar, "hill/1"), (FirstTimes.EventStar, "hill/2"),
            ];
            return all.Count(static one => FirstTimes.TryPay(one.Kind, one.Id, static () => CurrencyManager.AddCurrency(CurrencyType.Cash, 10)));
        }
    }

    /// <summary>The saves are from a time when games did not report stars.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)] // nor kept a ledger
    public void Event_stars_of_an_old_save_reach_the_server(bool hasBook)
    {
        StartOnline();
        Do(Ledger.Settle);
        EndGame();
        StartGame(server: null);
        var player = UserDetails.Instance!;
        // Set past FirstTimes, so that no claim is noted, as in saves that know the stars but have
        // not reported them.
        player.Data.OfflineEventBestStars["hill"] = 2;
        // A book whose Things are null has not counted belongings yet. Without a book, the ledger
        // has to begin from the saves alone.
        if (hasBook) player.Books[player.Account.UserId!].Things = null;
        else player.Books.Clear();
        // Saved at once, because the changes were made directly in the data.
        UserDetailsJsonHandler.SaveUserDetailsSync(player);
        EndGame();
        StartOnline();
        Do(Ledger.Settle);
        // The server lists a star by event and number, so the second one for hill is event/hill/2.
        Assert.Contains("event/hill/2", Ask(() => APIManager.Instance!.GetStartupAsync()).Data!.Claims!.Select(static claim => claim.Name));
    }

    /// <summary>
    /// Keeps the bytes of the files in memory under their full paths, so a snapshot is not touched
    /// by what the game writes later.
    /// </summary>
    Dictionary<string, byte[]> ReadSaves() => Directory.GetFiles(saves, "*", SearchOption.AllDirectories).ToDictionary(static path => path, File.ReadAllBytes);

    static void PutSavesBack(Dictionary<string, byte[]> files)
    {
        // Overwrites the files of the snapshot, while files that came later stay in the folder.
        // The game must have ended, or it could write its own state over them.
        foreach (var (path, bytes) in files) File.WriteAllBytes(path, bytes);
    }

    [Fact]
    public void An_expired_token_is_renewed_automatically()
    {
        StartOnline();
        EndTokens();
        // Both requests start before a frame has passed, so they meet the expired token together,
        // and one renewal must not spoil the other.
        var answers = new[] { APIManager.Instance!.GetUserProfileAsync(), APIManager.Instance!.GetUserProfileAsync() };
        Until(() => answers.All(answer => answer.IsCompleted), seconds: 5);
        Assert.All(answers, answer => Assert.True(answer.Result.IsSuccess));
        EndTokens();
        // The renewal must also work for another kind of request, after the token has expired a
        // second time.
        Assert.True(Ask(() => APIManager.Instance!.LookIntoLobbyAsync(new("1", "eu"))).IsSuccess);
    }

    /// <summary>
    /// Ends the sessions in the database. The game is not told, and its token still looks valid to
    /// it until a request fails.
    /// </summary>
    void EndTokens() => Write("UPDATE sessions SET expires_at = '2000-01-01T00:00:00.000Z'");

    [Fact]
    public void The_token_is_renewed_before_it_expires_in_a_long_session()
    {
        StartOnline();
        string? first = APIManager.Instance!.GetAuthToken();
        // Moves the game's clock and not the server's, so the token seems close to its end while
        // it still works. A changed token shows that the game renewed it in time.
        Until(() =>
        {
            APIManager.ApplyNetworkTime(DateTime.UtcNow.AddHours(1.6), "test"); // again and again: the true time may still be on its way
            return APIManager.Instance.GetAuthToken() != first;
        }, seconds: 60);
        Assert.True(APIManager.IsLoggedIn && APIManager.IsRealtimeReady);
    }

    [Fact]
    public void Players_can_log_in_again_after_the_server_clock_was_set_back()
    {
        StartOnline();
        Until(() =>
        {
            APIManager.ApplyNetworkTime(DateTime.UtcNow.AddHours(5), "test"); // again and again: somebody else may be asking for the true time
            // With the clock this far off, the game ends up without a token for the channel.
            return Ask(() => APIManager.Instance!.GetAuthTokenForRealtimeAsync()) is null;
        }, seconds: 20);
        Until(() => APIManager.IsLoggedIn, seconds: 20); // for the next try
    }

    [Theory]
    [InlineData(3)]
    [InlineData(-1)] // its clock stood still, too, so the token still looks valid to the game
    public void A_computer_reconnects_after_sleeping_until_its_token_expired(int hoursAhead)
    {
        StartOnline();
        int returns = 0;
        APIManager.OnRealtimeReconnected += () => returns++;
        EndTokens();
        // With 3 the game itself sees that the token is too old. With -1 it has to learn that from
        // the server's refusal.
        APIManager.ApplyNetworkTime(DateTime.UtcNow.AddHours(hoursAhead), "test");
        Wait(Stop);
        Until(() => !APIManager.IsRealtimeReady, seconds: 5);
        Steps(60);
        APIManager.ApplyNetworkTime(DateTime.UtcNow.AddHours(-1), "test");
        Wait(StartAgain);
        // The channel, the event about it and the right time are all awaited, because the clock
        // was also turned while the server was away.
        Until(() => APIManager.IsRealtimeReady && returns > 0 && (DateTime.UtcNow - APIManager.NetworkUtcNow).Duration().TotalMinutes < 1, seconds: 20);
    }

    /// <summary>The player opens the laptop and clicks into the game, but the network needs longer than the attempts to renew the token.</summary>
    [Fact]
    public void A_woken_computer_reconnects_even_if_the_player_was_faster_than_the_network()
    {
        StartOnline();
        EndTokens();
        APIManager.ApplyNetworkTime(DateTime.UtcNow.AddHours(3), "test");
        Wait(Stop);
        Until(() => !APIManager.IsRealtimeReady, seconds: 5);
        Devices.ReportFocus(true);
        // Twelve real seconds of frames without a server, in which the attempts started by the
        // click run out. The reconnect must then come by itself.
        for (var end = DateTime.UtcNow.AddSeconds(12); DateTime.UtcNow < end;) Steps(1);
        Wait(StartAgain);
        Until(() => APIManager.IsRealtimeReady, seconds: 30);
    }

    [Fact]
    public void A_game_started_before_the_server_gets_the_network_time_later()
    {
        Wait(Stop);
        StartGame(Address);
        Until(() => APIManager.CurrentAuthState == APIManager.AuthLifecycleState.OfflineFallback, seconds: 60);
        // No server has answered yet, so no time is known. The login by hand then has to bring it,
        // without a restart of the game.
        Assert.False(APIManager.HasNetworkTime);
        Wait(StartAgain);
        Assert.True(Ask(() => APIManager.Instance!.AttemptAutomaticLoginAsync()).IsSuccess);
        Until(() => APIManager.HasNetworkTime, seconds: 20);
    }

    [Fact]
    public void A_login_on_another_device_takes_over_the_session_and_all_money()
    {
        StartOnline();
        Do(Ledger.Settle); // as after every login; what is earned now is sent when the session ends
        CurrencyManager.AddCurrency(CurrencyType.Cash, 700);
        var elsewhere = new Caller(Address);
        // The secret that this game uses with this server, so the Caller logs in to the same
        // account as a second device.
        var login = new { device_id = ServerIdentity.SecretFor(APIManager.Instance!.DeviceId) };
        elsewhere.UseToken(Wait(() => elsewhere.Post("/login", login)));
        using var channel = Wait(elsewhere.Listen);
        Until(() => signals.Contains(Signal.SessionReplacementDetected), seconds: 5);
        // The 700 were still unsent. They have to reach the server although the session has gone
        // to the other device.
        Until(() => ServerCash() == 40_700, seconds: 5);
        // The device that took over is told that the balance has changed.
        Assert.NotNull(Wait(() => channel.Hear("purse_changed")));
        Steps(60);
        Assert.False(APIManager.IsRealtimeReady); // and the game does not take the session back by itself
        Assert.DoesNotContain(Signal.RealtimeUnavailable, signals);
    }

    /// <summary>The player's laptop wakes up in the evening. Its token has expired, and a new one must not count as the latest login.</summary>
    [Fact]
    public void A_waking_computer_does_not_take_the_session_from_the_active_one()
    {
        StartOnline();
        // This computer sleeps: it opens no channel while the other one logs in.
        Do(APIManager.Instance!.SuspendRealtimeReconnectsAsync);
        var elsewhere = new Caller(Address);
        elsewhere.UseToken(Wait(() => elsewhere.Post("/login", new { device_id = ServerIdentity.SecretFor(APIManager.Instance.DeviceId) })));
        using var channel = Wait(elsewhere.Listen);
        Assert.NotNull(Wait(() => channel.Hear("auth_ok")));
        // Renews the token only. If that counted as a login, the session would move back to this
        // computer.
        Assert.True(Ask(() => APIManager.Instance.RefreshTokenAsync(tokenOnly: true)));
        // The attempt to connect has to find that the session belongs to the other device, which
        // raises the signal awaited next.
        Ask(() => APIManager.Instance.EnsureRealtimeConnectedForMenuRetryAsync("wake"));
        Until(() => signals.Contains(Signal.SessionReplacementDetected), seconds: 5);
    }

    /// <summary>The game wakes up and renews its token, while the player presses Drive.</summary>
    [Fact]
    public void A_renewed_token_does_not_undo_a_new_login()
    {
        StartOnline();
        // Not awaited: its answer has to lie unread while the token is renewed.
        var login = APIManager.Instance!.AttemptAutomaticLoginAsync();
        Thread.Sleep(1000); // the answer is there, and no frame has passed
        Assert.True(Ask(() => APIManager.Instance.RefreshTokenAsync(tokenOnly: true)) && Ask(() => login).IsSuccess);
        Until(() => APIManager.IsRealtimeReady, seconds: 20);
        var after = new Caller(Address); // the game itself, after a moment without connection
        after.UseToken(APIManager.Instance.GetAuthToken()!);
        using var channel = Wait(after.Listen);
        // The server accepts the token that the game keeps at the end, so the renewal has not
        // brought back an older one.
        Assert.NotNull(Wait(() => channel.Hear("auth_ok")));
    }

    /// <summary>Each server gets a secret of its own, and a game keeps to the server that it met.</summary>
    [Fact]
    public void The_device_id_is_never_sent_and_a_changed_certificate_is_refused()
    {
        StartOnline();
        // The server stores the hash of the secret that it receives. If the device id itself were
        // sent, this hash would be in the table and the count would be 0.
        string kept = Convert.ToHexString(System.Security.Cryptography.SHA256.HashData(System.Text.Encoding.UTF8.GetBytes(APIManager.Instance!.DeviceId)));
        Assert.Equal(1L, Write($"SELECT count(*) FROM devices WHERE hash <> '{kept}'"));

        Write("DELETE FROM secrets WHERE name = 'certificate'"); // from now on the server has another identity
        Wait(Restart);
        // Status 0: the request has not been answered, because the game does not accept the new
        // certificate.
        Assert.Equal(0, Ask(APIManager.Instance!.GetUserProfileAsync).StatusCode);
    }

    [Fact]
    public void Friends_and_clans_stay_in_sync_with_the_server()
    {
        var (friend, stranger) = (Wait(() => Enter("Friend")), Wait(() => Enter("Stranger")));
        StartOnline();
        string me = UserDetails.Instance!.Account.UserId!;
        var friends = FriendManager.Instance!;
        Wait(() => friend.Post("/friends/requests", new { receiver_id = me }));
        Until(() => friends.GetFriendStatus(friend.Id) == FriendStatus.Incoming, seconds: 5);
        using (Wait(friend.Listen)) // online before they became friends
        {
            // Toggling an incoming request accepts it, while toggling a stranger, as below, sends
            // a request.
            Do(() => friends.ToggleFriendRequest(friend.Id));
            Until(() => friends.GetAllFriends()[0].AppOnline, seconds: 5);
        }
        Do(() => friends.ToggleFriendRequest(stranger.Id));
        Assert.Equal((FriendStatus.Friend, FriendStatus.Pending), (friends.GetFriendStatus(friend.Id), friends.GetFriendStatus(stranger.Id)));
        // The friend's channel was closed at the end of the using block, and the game has to learn
        // of that.
        Until(() => !friends.GetAllFriends()[0].AppOnline, seconds: 60);

        string clan = Wait(() => friend.Post("/clans", new { name = "Wolves" }))["clan_id"]!.GetValue<string>();
        Wait(() => friend.Post("/clans/invites", new { receiver_id = me, clan_id = clan }));
        Until(() => ClanManager.Instance!.GetInvites().Count == 1, seconds: 5);
        EndGame();

        // The friend ends the friendship while no game is there to hear of it, so the next login
        // has to bring the new state.
        Wait(() => friend.Call("DELETE", $"/friends/{me}")); // while the player was away
        StartOnline();
        // The invitation and the request to the stranger must survive the restart, and only the
        // friendship is gone.
        Until(() => ClanManager.Instance!.GetInvites().Count == 1 && FriendManager.Instance!.GetFriendStatus(stranger.Id) == FriendStatus.Pending, seconds: 5);
        Assert.Empty(FriendManager.Instance!.GetAllFriends());
        string another = Wait(() => stranger.Post("/clans", new { name = "Foxes" }))["clan_id"]!.GetValue<string>();
        Wait(() => stranger.Post("/clans/invites", new { receiver_id = me, clan_id = another }));
        Until(() => ClanManager.Instance!.GetInvites().Count == 2, seconds: 5);
        Do(() => ClanManager.Instance!.AcceptInvite(ClanManager.Instance.GetInvites().Single(invite => invite.ClanId == clan).InviteId!));
        Do(ClanManager.Instance!.RefreshClanInfo);
        Assert.Equal(clan, ClanManager.Instance.GetCurrentClanInfo()!.ClanId);
        Assert.Empty(ClanManager.Instance.OpenInvites); // accepting the other one would fail, because the player is in a clan
        Wait(Stop);
        Do(ClanManager.Instance.RefreshClanInfo);
        Assert.Equal(clan, ClanManager.Instance.GetCurrentClanInfo()?.ClanId); // an unreachable server ends no membership
        Wait(StartAgain);
        EndTokens();
        // No device secret fits its stored hash now, and the tokens have ended too, so the game
        // can neither go on nor log in again.
        Write("UPDATE devices SET hash = 'not ' || hash");
        Do(ClanManager.Instance.RefreshClanInfo);
        Assert.Equal(clan, ClanManager.Instance.GetCurrentClanInfo()?.ClanId); // nor does one that does not know the player for a while
    }

    [Fact]
    public void A_player_who_declined_a_clan_can_be_invited_again()
    {
        var friend = Wait(() => Enter("Friend"));
        StartOnline();
        Do(() => APIManager.Instance!.CreateClanAsync("Owls", null, 0));
        Do(ClanManager.Instance!.RefreshClanInfo);
        string clan = ClanManager.Instance.GetCurrentClanInfo()!.ClanId!;
        Do(() => APIManager.Instance!.InviteToClanAsync(friend.Id, clan));
        string[] Invited() => [.. Ask(() => APIManager.Instance!.GetInvitedToClanAsync(clan)).Data!];
        Assert.Equal([friend.Id], Invited());
        bool isNews = false;
        // Attached after the clan was loaded and the invitation sent, so the friend's refusal is
        // what it hears of.
        ClanManager.OnClanInfoChanged += () => isNews = true;
        string invitation = Wait(() => friend.Get("/clans/invites"))[0]!["invite_id"]!.GetValue<string>();
        Wait(() => friend.Post($"/clans/invites/{invitation}/respond", new { accept = false }));
        Until(() => isNews, seconds: 5);
        // As long as the server lists a player as invited, the menu has that invitation to show.
        // It must be gone after the refusal.
        Assert.Empty(Invited());
    }

    [Fact]
    public void Invitations_from_before_joining_a_clan_are_gone_after_leaving_it()
    {
        var friend = Wait(() => Enter("Friend"));
        StartOnline();
        string me = UserDetails.Instance!.Account.UserId!, clan = Wait(() => friend.Post("/clans", new { name = "Wolves" }))["clan_id"]!.GetValue<string>();
        Wait(() => friend.Post("/clans/invites", new { receiver_id = me, clan_id = clan }));
        var clans = ClanManager.Instance!;
        Until(() => clans.OpenInvites.Any(), seconds: 5);
        Do(() => APIManager.Instance!.CreateClanAsync("Owls", null, 0));
        // The clan info must be loaded before Leave, so that the game knows which clan it is in.
        Do(clans.RefreshClanInfo);
        APIManager.Instance!.SetRealtimeReconnectAllowed(false); // the player drives alone
        Do(clans.Leave);
        // The old invitation must be gone too, although the game has no channel that could tell it
        // so.
        Assert.Equal((null, 0), (clans.GetCurrentClanInfo(), clans.OpenInvites.Count()));
    }

    [Fact]
    public void Accepting_an_invitation_to_a_deleted_clan_shows_a_message()
    {
        var friend = Wait(() => Enter("Friend"));
        StartOnline();
        // The message is shown in the toast, which StartGame does not build.
        InfoToast.Build(Canvas.New("toast").Area);
        string me = UserDetails.Instance!.Account.UserId!, clan = Wait(() => friend.Post("/clans", new { name = "Wolves" }))["clan_id"]!.GetValue<string>();
        Wait(() => friend.Post("/clans/invites", new { receiver_id = me, clan_id = clan }));
        var clans = ClanManager.Instance!;
        Until(() => clans.OpenInvites.Any(), seconds: 5);
        // The friend is the clan's one member and leaves it, which ends the clan while the game
        // still shows the invitation.
        Wait(() => friend.Call("DELETE", "/users/me/clan"));
        Do(() => clans.AcceptInvite(clans.OpenInvites.Single().InviteId!));
        Assert.Equal("This invitation no longer exists.", InfoToast.Instance!.infoToastText.Content);
    }

    [Fact]
    public void The_friend_list_is_redrawn_once_when_several_friends_come_or_go()
    {
        foreach (string name in (string[])["One", "Two", "Three"]) Wait(() => Enter(name));
        StartOnline();
        var menu = Canvas.New("menu").Area;
        FriendListManager.Build(menu);
        var list = menu.Object.FindInChildren<FriendListManager>()!;
        int told = 0, last = 0;
        FriendManager.OnFriendDataChanged += _ =>
        {
            told++;
            // MoreFollow tells listeners that further changes come at once. The list can wait for
            // the last one, so this counts the redraws it needs.
            if (!FriendManager.MoreFollow) last++;
        };
        string me = UserDetails.Instance!.Account.UserId!;
        Write($"INSERT INTO friends (user_id, friend_id) SELECT '{me}', id FROM users WHERE id <> '{me}'");
        AfterLoading(friends: 3);
        // Three friends make three events, of which one is the last.
        Assert.Equal((3, 1, true), (told, last, list.panel.Object.IsActive));
        Write("DELETE FROM friends");
        AfterLoading(friends: 0);
        // Three removals add three events and one last, so the totals are 6 and 2, and the empty
        // list is hidden.
        Assert.Equal((6, 2, false), (told, last, list.panel.Object.IsActive));

        void AfterLoading(int friends) => Until(() =>
        {
            // Asked for again in each frame until the list has the expected length, since the
            // database was changed without a message to the game.
            FriendManager.Instance!.RefreshFriends();
            return FriendManager.Instance.GetAllFriends().Count == friends;
        }, seconds: 10);
    }

    [Fact]
    public void Friends_are_shown_correctly_after_lost_messages()
    {
        using var wire = new Wire(int.Parse(Address.Split(':')[1]));
        StartOnline(wire.Address);
        string me = UserDetails.Instance!.Account.UserId!;
        var friends = FriendManager.Instance!;
        var friend = Wait(() => Enter("Friend"));
        Wait(() => friend.Post("/friends/requests", new { receiver_id = me }));
        Until(() => friends.GetFriendStatus(friend.Id) == FriendStatus.Incoming, seconds: 5);
        string request = friends.GetReceivedRequests()[0].RequestId!;
        wire.IsDeaf = true;
        Do(() => friends.AcceptFriendRequest(request)); // the server hears it, and its answer is lost
        wire.IsDeaf = false;
        // The second press meets a request that the server has already accepted. The game must
        // take that as done and not as an error.
        for (int presses = 0; friends.GetFriendStatus(friend.Id) != FriendStatus.Friend; presses++) // pressed again until it looks done
        {
            Assert.True(presses < 20);
            Steps(200);
            Do(() => friends.AcceptFriendRequest(request));
        }

        using (Wait(friend.Listen))
        {
            Until(() => APIManager.IsRealtimeReady && friends.GetAllFriends()[0].AppOnline, seconds: 20);
            // Cut before the using block ends, so the message that the friend went offline is
            // lost.
            wire.IsCut = true;
            Until(() => !APIManager.IsRealtimeReady, seconds: 5);
        }
        Steps(200);
        wire.IsCut = false;
        // The state has to be corrected by the reconnect, since no further message about the
        // friend will come.
        Until(() => APIManager.IsRealtimeReady && !friends.GetAllFriends()[0].AppOnline, seconds: 20);
    }

    [Fact]
    public void A_name_chosen_offline_reaches_the_server_and_all_devices()
    {
        StartOnline();
        UserDetails.Instance!.IntroFlowStep = IntroFlowStep.Complete;
        Rename("Ann");
        Assert.Equal(("Ann", "Ann"), (APIManager.CurrentUserProfile!.Username, ServerName()));
        EndGame();
        // This copy still has the name Ann, with nothing unsent.
        var laptop = ReadSaves();
        StartGame(server: null);
        Rename("Bea");
        EndGame();
        StartOnline();
        Assert.Equal("Bea", ServerName());
        EndGame();

        // The newest saves and the old copy must both end with Bea. The copy must take the
        // server's name and not send its own.
        foreach (var device in new[] { ReadSaves(), laptop })
        {
            PutSavesBack(device);
            StartOnline();
            Assert.Equal(("Bea", false), (UserDetails.Instance!.Account.Username, UserDetails.Instance.Account.HasUnsentProfile));
            EndGame();
        }

        Wait(() => Enter("Cid"));
        StartGame(server: null);
        Rename("Cid");
        UserDetails.Instance.SelectedProfilePictureId = 7;
        EndGame();
        StartOnline(); // the name is taken, so both sides go on with the old one
        // The refused name is dropped for good: nothing may stay unsent, or each login would try
        // it again.
        Assert.Equal(("Bea", false), (UserDetails.Instance!.Account.Username, UserDetails.Instance.Account.HasUnsentProfile));
        // The picture was chosen together with the name that was taken, and has to get through
        // without it.
        Assert.Equal(7, APIManager.CurrentUserProfile!.SelectedProfilePictureId);
        Assert.Contains("Bea", NotificationManager.Instance!.Recent[0].Text);

        static string? ServerName() => Ask(APIManager.Instance!.GetUserProfileAsync).Data?.Username;
    }

    static void Rename(string name)
    {
        var screen = Canvas.New("menu").Area;
        PlayerProfilePanelManager.Build(screen);
        var panel = screen.Object.Get<PlayerProfilePanelManager>()!;
        panel.ShowChangeNamePanel();
        panel.newUsernameInput.Text = name;
        panel.approveUsernameChangeButton.Press();
        // The request is still running when the screen is hidden, so its result must not depend on
        // an active panel.
        screen.Object.SetActive(false); // the player leaves the screen meanwhile
        // The button works again once the attempt is over, so this waits for more than the new
        // name, which may show earlier.
        Until(() => UserDetails.Instance!.Account.Username == name && panel.approveUsernameChangeButton.IsInteractable, seconds: 5);
    }

    [Theory]
    [InlineData(true, true)] // the server has heard it
    [InlineData(false, true)]
    [InlineData(true, false)] // only the answer was lost
    public void A_name_chosen_during_a_connection_loss_is_synced_afterwards(bool isHeard, bool breaksChannel)
    {
        using var wire = new Wire(int.Parse(Address.Split(':')[1]));
        StartOnline(wire.Address);
        UserDetails.Instance!.IntroFlowStep = IntroFlowStep.Complete;
        (wire.IsDeaf, wire.IsCut) = (isHeard, !isHeard);
        // Returns although no answer arrives, because the name is changed on this device in any
        // case.
        Rename("Ann");
        // Either the loss lasts until the channel breaks, and the reconnect can send the name, or
        // it ends before, and the game has to try again without that event.
        if (breaksChannel) Until(() => !APIManager.IsRealtimeReady, seconds: 20);
        else Assert.True(APIManager.IsRealtimeReady && UserDetails.Instance.Account.HasUnsentProfile);
        (wire.IsDeaf, wire.IsCut) = (false, false);
        Until(() => APIManager.IsRealtimeReady && !UserDetails.Instance.Account.HasUnsentProfile, seconds: 20);
        Assert.Equal(("Ann", "Ann"), (UserDetails.Instance.Account.Username, Ask(APIManager.Instance!.GetUserProfileAsync).Data!.Username));
    }

    [Fact]
    public void A_rename_keeps_a_profile_picture_not_yet_sent_to_the_server()
    {
        StartOnline();
        (UserDetails.Instance!.IntroFlowStep, UserDetails.Instance.SelectedProfilePictureId) = (IntroFlowStep.Complete, 7);
        // Stands for a picture that failed to reach the server. The rename must send both, or the
        // old picture would come back at the next login.
        UserDetails.Instance.Account.HasUnsentProfile = true; // the connection was lost for a moment
        Rename("Ann");
        EndGame();
        StartOnline();
        Assert.Equal(("Ann", 7), (UserDetails.Instance!.Account.Username, UserDetails.Instance.SelectedProfilePictureId));
    }

    [Fact]
    public void A_nickname_is_kept_if_the_game_closes_before_the_intro_is_finished()
    {
        StartOnline();
        var screen = Canvas.New("menu").Area;
        IntroPanelManager.Build(screen);
        var intro = screen.Object.Get<IntroPanelManager>()!;
        intro.BeginFlow(null, IntroFlowStep.Nickname, null);
        intro.nicknamePanelController.nicknameInput.Text = "Ann";
        intro.nicknamePanelController.nextButton.Press();
        // No frame passes between the press and the end, so the nickname has to be saved at once
        // and sent by the next game at the latest.
        EndGame();
        StartOnline();
        Assert.Equal(("Ann", "Ann"), (UserDetails.Instance!.Account.Username, Ask(APIManager.Instance!.GetUserProfileAsync).Data!.Username));
    }

    [Fact]
    public void A_new_profile_picture_is_saved_even_if_the_new_name_is_taken()
    {
        Wait(() => Enter("Cid"));
        StartOnline();
        string? before = APIManager.CurrentUserProfile!.Username;
        var screen = Canvas.New("menu").Area;
        IntroPanelManager.Build(screen);
        var intro = screen.Object.Get<IntroPanelManager>()!;
        bool isDone = false;
        // Edits the profile as from the menu, and the callback reports the end of the flow, by
        // which the picture must be saved.
        intro.BeginEditProfileFlow(() => isDone = true, null);
        intro.nicknamePanelController.nicknameInput.Text = "Cid";
        intro.nicknamePanelController.SelectPictureId(7);
        intro.nicknamePanelController.nextButton.Press();
        intro.customizationPanelController.finishButton.Press();
        Until(() => isDone, seconds: 5);
        // The name stays as it was, because Cid belongs to another player, but the picture goes
        // through.
        Assert.Equal((before, 7), (UserDetails.Instance!.Account.Username, UserDetails.Instance.SelectedProfilePictureId));
        Assert.Equal(7, Ask(APIManager.Instance!.GetUserProfileAsync).Data!.SelectedProfilePictureId);
    }

    [Fact]
    public void Changing_only_the_picture_keeps_a_name_chosen_on_another_device()
    {
        StartOnline();
        // Changed in the database, as if by another device. This game still shows the old name and
        // must not send it along with the picture.
        Write($"UPDATE users SET name = 'Ann', name_key = 'ann' WHERE id = '{UserDetails.Instance!.Account.UserId}'");
        var screen = Canvas.New("menu").Area;
        IntroPanelManager.Build(screen);
        var intro = screen.Object.Get<IntroPanelManager>()!;
        bool isDone = false;
        intro.BeginEditProfileFlow(() => isDone = true, null);
        intro.nicknamePanelController.SelectPictureId(7);
        intro.nicknamePanelController.nextButton.Press();
        intro.customizationPanelController.finishButton.Press();
        Until(() => isDone, seconds: 5);
        var profile = Ask(APIManager.Instance!.GetUserProfileAsync).Data!;
        Assert.Equal(("Ann", "Ann", 7), (UserDetails.Instance.Account.Username, profile.Username, profile.SelectedProfilePictureId));
    }

    [Fact]
    public void A_car_sold_while_its_owner_is_offline_is_paid_once()
    {
        var buyer = Wait(() => Enter("Buyer"));
        StartGame(server: null);
        string sold = Mint();
        EndGame();
        StartOnline();
        Until(() => ServerCars() == 1, seconds: 5);
        // The server knows the car under an id of its own, which the listing needs instead of the
        // local key.
        string car = Ask(APIManager.Instance!.GetUserCarsAsync).Data![0].Id!;
        string listing = Ask(() => APIManager.Instance!.ListCarForSaleAsync(car, 1_500)).Data!.ListingId!;
        EndGame();
        // These saves know the car but not its sale, and come back at the end of the test.
        var desktop = ReadSaves();
        // The buyer earns the price first, as the opening money may not go to other players.
        Wait(() => buyer.Earn(1_500));
        Assert.Equal(200, Wait(() => buyer.Call("POST", $"/marketplace/listings/{listing}/buy", new { price = 1_500 })).Status);

        // The first visit brings 1_500 and removes the car. The second must change nothing more.
        for (int visit = 0; visit < 2; visit++)
        {
            StartOnline();
            Until(() => CurrencyManager.Cash == 41_500, seconds: 5);
            Steps(60);
            Assert.Equal((41_500, false, 0), (CurrencyManager.Cash, CarJsonHandler.CarSaveFileExists(sold), UserDetails.Instance!.OwnedCarKeys.Count));
            EndGame();
        }
        PutSavesBack(desktop); // the news are told already
        StartOnline();
        // The car has to go because the server no longer has it, as no news will come to say so a
        // second time.
        Until(() => UserDetails.Instance!.OwnedCarKeys.Count == 0, seconds: 20);
    }

    [Theory]
    [InlineData("1.700")]
    [InlineData("+1700")]
    [InlineData("1.700,00")] // not a hundred times as much
    [InlineData("۱۷۰۰")] // from a Persian keyboard
    public void A_double_click_sends_money_once(string written)
    {
        var friend = Wait(() => Enter("Friend"));
        StartOnline();
        // Earned, so that it can be sent, and just enough for one payment.
        CurrencyManager.AddCurrency(CurrencyType.Cash, 1700);
        long before = Wait(friend.Cash);
        var panel = SendMoneyPanel.Build(Canvas.New("road").Area);
        foreach (string amount in (string[])["x", "-5", "17,5", "900000", written]) // only the last one can be paid
        {
            panel.Open(friend.Id, "Friend");
            panel.amountInput.Text = amount;
            // Enter and the two clicks could each send the money, but for the valid amount a
            // single payment may go out.
            panel.amountInput.EndWriting(); // by Enter
            panel.OnSendClicked();
            panel.OnSendClicked();
            // The field stays open for a letter, a negative or broken amount and one that is too
            // large. It closes once the payment is on its way.
            Assert.Equal(amount != written, panel.amountInput.IsWriting); // a wrong amount can be corrected at once
        }
        Until(() => !panel.Object.IsActive, seconds: 5);
        // The 1700 earned are gone exactly once, which leaves the opening 40_000, and the friend
        // has them exactly once.
        Assert.Equal((40_000, before + 1700), (CurrencyManager.Cash, Wait(friend.Cash)));
    }

    /// <summary>The remove button is next to the one that joins the friend, so it is easily hit by mistake.</summary>
    [Fact]
    public void Removing_a_friend_asks_for_confirmation()
    {
        StartOnline();
        var friends = FriendManager.Instance!;
        foreach (string name in (string[])["Ann", "Bob"])
        {
            var friend = Wait(() => Enter(name));
            Wait(() => friend.Post("/friends/requests", new { receiver_id = UserDetails.Instance!.Account.UserId }));
            Until(() => friends.GetFriendStatus(friend.Id) == FriendStatus.Incoming, seconds: 5);
            Do(() => friends.ToggleFriendRequest(friend.Id));
        }
        // The position of a button on the screen depends on its size, so this is set before the
        // menu is built and clicked.
        Display.Size = new(1280, 720);
        FriendPanelManager.Build(Canvas.New("menu").Area);
        ConfirmationDialog.Build(Canvas.New("question").Area);
        Steps(40); // a new button ignores the first clicks
        // Points at the middle of the first remove button: 0.5 is halfway across its area in both
        // directions.
        Devices.ReportMouse(SceneLoader.FindFirst<FriendPanelItem>()!.removeButton.Area.ScreenPoint(new(0.5f)), Vector2.One);
        Click();
        Click();
        Steps(40);
        // A double click on the button may open the question, but must not also answer it.
        Assert.Equal(2, friends.GetAllFriends().Count);
        ConfirmationDialog.Instance!.OnYesClicked();
        Until(() => friends.GetAllFriends().Count == 1, seconds: 5);

        static void Click()
        {
            Devices.ReportMouse(MouseButton.Left, true);
            // The frames between pressing and releasing let the interface see both, which makes it
            // a click.
            Steps(2);
            Devices.ReportMouse(MouseButton.Left, false);
            Steps(2);
        }
    }

    [Fact]
    public void A_sent_friend_request_shows_the_players_name()
    {
        StartOnline();
        var friends = FriendManager.Instance!;
        var stranger = Wait(() => Enter("Stranger"));
        Do(() => friends.ToggleFriendRequest(stranger.Id));
        FriendPanelManager.Build(Canvas.New("menu").Area);
        Steps(10);
        FriendPanelManager.Instance!.SwitchToRequestsTab();
        // The request was made with an id alone, so the name has to come from the server.
        Until(() => friends.GetSentRequests()[0].OtherUsername == "Stranger", seconds: 5);
    }

    [Fact]
    public void Lost_car_files_are_restored_from_the_server()
    {
        StartGame(server: null);
        // One car for each case: listed without a file, neither listed nor on disk, and on disk
        // but not listed.
        string kept = Mint(), sold = Mint(), unlisted = Mint();
        EndGame();
        StartOnline();
        Until(() => ServerCars() == 3, seconds: 5);
        UserDetails.Instance!.OwnedCarKeys.Remove(unlisted); // the game died when its file was there and the list was not
        CarJsonHandler.DeleteCarFile(kept);
        CarJsonHandler.UnregisterOwnedCarKey(sold);
        CarJsonHandler.DeleteCarFile(sold);
        EndGame();
        StartOnline();
        // The first is downloaded again. The second counts as sold, so the server drops it and two
        // are left.
        Until(() => CarJsonHandler.CarSaveFileExists(kept) && ServerCars() == 2, seconds: 5);
        // The third returns to the list because its file is still there.
        Until(() => UserDetails.Instance!.OwnedCarKeys.Count == 2, seconds: 5);
        Assert.All([kept, unlisted], static key => Assert.NotNull(CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key))));
    }

    [Fact]
    public void The_server_keeps_as_many_cars_as_fit_and_tells_the_owner_about_the_rest()
    {
        const int room = 100;
        StartGame(server: null);
        string first = Mint();
        // 101 more cars after the first make 102, two more than the server keeps.
        for (int i = 0; i < room + 1; i++) Mint();
        EndGame();
        StartOnline();
        Until(() => NotificationManager.Instance!.Recent.Count > 0, seconds: 60);
        Assert.StartsWith("The server has no room for all your cars.", Assert.Single(NotificationManager.Instance!.Recent).Text);
        Assert.Equal((room, room + 2), (ServerCars(), UserDetails.Instance!.OwnedCarKeys.Count));

        Assert.True(CarJsonHandler.TryPatchDocument(first, static car => car.carValues.brakes = 2, createIfMissing: false));
        Assert.True(Ask(() => APIManager.Instance!.SendCarAsync(first)).IsSuccess); // what is kept can change
    }

    /// <summary>Friends who take turns in running the server.</summary>
    [Fact]
    public void Sold_cars_liveries_and_names_stay_correct_when_switching_servers()
    {
        // The second server gets a database of its own, and so knows nothing of what happens at
        // the first.
        using var book = new Book();
        var others = Wait(() => StartNeighbour("--database", book.Place));
        string elsewhere = $"127.0.0.1:{others.Port}";
        StartGame(server: null);
        UserDetails.Instance!.IntroFlowStep = IntroFlowStep.Complete;
        string kept = Mint(), sold = Mint(), soldOnOtherDevice = Mint();
        EndGame();
        // The first visits upload the three cars to both servers. The third changes them at the
        // first server, and the last two check what each server makes of that.
        Visit(Address, cars: 3);
        Visit(elsewhere, cars: 3, static () => Rename("Bea"));
        Visit(Address, cars: 3, () =>
        {
            // One car is sold by another device at the server, the other here on the disk. Neither
            // may come back from the second server, which still has both.
            SellElsewhere(soldOnOtherDevice);
            CarJsonHandler.UnregisterOwnedCarKey(sold);
            CarJsonHandler.DeleteCarFile(sold);
            Assert.True(CarJsonHandler.TryPatchDocument(
                kept, static car => car.carValues.visual = new() { vinyls = [new()], vinylTextureId = "picture" }, createIfMissing: false));
        });
        Visit(Address, cars: 1, () => Assert.Equal("picture", Looks().vinylTextureId));
        // An uploaded picture is known only to the server that received it, so its id must not go
        // along to the other one.
        Visit(elsewhere, cars: 1, () => Assert.Equal("", Looks().vinylTextureId));
        Wait(() => others.DisposeAsync().AsTask());

        VisualData Looks() => CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(kept))!.visual!;

        void Visit(string server, int cars, Action? play = null)
        {
            StartOnline(server);
            Until(() => ServerCars() == cars && UserDetails.Instance!.OwnedCarKeys.Count == cars, seconds: 20);
            // Must hold at each visit, also for the name Bea, which was chosen at the other
            // server.
            Assert.Equal(Ask(APIManager.Instance!.GetUserProfileAsync).Data!.Username, UserDetails.Instance!.Account.Username);
            play?.Invoke();
            EndGame();
        }
    }

    /// <summary>A part was bought on a laptop and taken off again. It must be on the other device, too, and on one that lost the car.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_car_upgrade_is_available_on_every_device(bool isCarLost)
    {
        StartOnline();
        string key = Mint();
        EndGame();
        var desktop = ReadSaves();
        // The same folder now plays the laptop, without a server, so the purchase reaches it only
        // at the next start.
        StartGame(server: null);
        Assert.True(CarJsonHandler.TryPatchDocument(key, static car => car.upgrades.AddPurchasedTier(UpgradePartType.Turbo, 4), createIfMissing: false));
        EndGame();
        StartOnline();
        // The pattern demands exactly one car with upgrades, and the desktop's old saves return
        // only after the server has the part.
        Until(() => Ask(APIManager.Instance!.GetUserCarsAsync).Data is [{ CarData.upgrades: { } kept }]
            && kept.HasPurchasedTier(UpgradePartType.Turbo, 4), seconds: 20);
        EndGame();

        PutSavesBack(desktop);
        StartGame(server: null);
        // Without the file, the car and its upgrade must be downloaded. With it, the upgrade has
        // to be merged into the older local car.
        if (isCarLost) CarJsonHandler.DeleteCarFile(key);
        EndGame();
        StartOnline();
        Until(() => CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(key))?.HasPurchasedTier(UpgradePartType.Turbo, 4) == true, seconds: 20);
    }

    [Fact]
    public void The_parts_inventory_is_the_same_on_all_devices()
    {
        StartOnline();
        Do(Ledger.Settle);
        EndGame();
        var desktop = ReadSaves();
        var laptop = desktop;
        // Both devices collect parts offline and are then online in turn. The repeated visits give
        // each one the changes that the other told later.
        desktop = Play(desktop, false, ("rim", 2), ("wing", 1));
        laptop = Play(laptop, false, ("rim", 4), ("lamp", 1));
        desktop = Play(desktop, true);
        laptop = Play(laptop, true);
        laptop = Play(laptop, false, ("wing", -1), ("found/flag", 1));
        desktop = Play(desktop, false, ("rim", -1), ("found/flag", 1));
        laptop = Play(laptop, true);
        desktop = Play(desktop, true);
        laptop = Play(laptop, true);
        // Rims are 2 + 4 - 1 = 5, and the two flags add up. The wing was gained and given away,
        // and a part with none left is not listed.
        AssertAlike("found/flag 2, lamp 1, rim 5");

        desktop = Play(desktop, false, ("horn", 1)); // from a time when the server counted no parts
        StartGame(server: null);
        // Things of null and no open wishes are the state of a book that has not counted parts.
        // The horn is then known to the inventory alone, and must still reach the server.
        foreach (var book in UserDetails.Instance!.Books.Values) (book.Things, book.Wishes) = (null, []);
        Do(() => UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance));
        EndGame();
        desktop = Play(ReadSaves(), true);
        laptop = Play(laptop, true);
        AssertAlike("found/flag 2, horn 1, lamp 1, rim 5");

        laptop = Play(laptop, false, ("luck/exotic", 2)); // as older games kept what they did not know
        laptop = Play(laptop, true);
        desktop = Play(desktop, true);
        // The two for luck/exotic must arrive as the luck of that crate, and not show up as a
        // part.
        AssertAlike("found/flag 2, horn 1, lamp 1, rim 5", luck: 2);

        // Both devices now hold the same two unsent gains, which the server may count once
        // although both report them.
        desktop = laptop = Play(Play(desktop, false, ("rim", 1)), false, ("lamp", 1)); // copied before the server has heard of them
        laptop = Play(laptop, false, ("horn", 1));
        desktop = Play(desktop, true);
        laptop = Play(laptop, true);
        desktop = Play(desktop, true);
        // The copied rim and lamp add one each. The second horn was gained on the laptop alone,
        // and adds one as well.
        AssertAlike("found/flag 2, horn 2, lamp 2, rim 6", luck: 2);

        void AssertAlike(string all, int luck = 0)
        {
            foreach (var device in (Dictionary<string, byte[]>[])[desktop, laptop])
            {
                PutSavesBack(device);
                // Started without a server, so that the saves are judged as they are and nothing
                // is corrected on the way.
                StartGame(server: null);
                var parts = UserDetails.Instance!.Inventory;
                Assert.Equal(all, string.Join(", ", parts.ItemCounts.OrderBy(static part => part.Key).Select(static part => $"{part.Key} {part.Value}")));
                // The part named found/flag also has to mark the item flag as owned.
                Assert.Equal(["flag"], parts.PreOwnedGlobalItemIds);
                Assert.Equal(luck, CrateService.GetOrCreateCrateInventory().PityCountByCrateId.GetValueOrDefault("exotic"));
                EndGame();
            }
        }

        Dictionary<string, byte[]> Play(Dictionary<string, byte[]> device, bool isOnline, params (string Part, int Gain)[] gains) =>
            PlayOn(device, isOnline, () => Array.ForEach(gains, static gain => InventoryService.Change(gain.Part, gain.Gain)));
    }

    /// <summary>Each device has been without the server while the other one played.</summary>
    [Fact]
    public void The_latest_looks_and_setup_of_a_car_apply_on_all_devices()
    {
        StartOnline();
        string key = Mint();
        EndGame();
        var laptop = ReadSaves();
        // The desktop changes the looks and the laptop the setup. They are noted separately, so
        // neither choice has to give way to the other.
        var desktop = Change(laptop, static car => Paint(car, spoiler: 3));
        laptop = Change(laptop, static car =>
        {
            car.carValues.brakes = 2;
            car.NoteChosenBuild();
        });
        // Changes the file later than the desktop's choice, but is not noted as one, and so must
        // not make the laptop's old looks win.
        laptop = Change(laptop, static car => car.carValues.currentFuelLiters = 7); // not a choice of the player
        desktop = Sync(desktop);
        laptop = Sync(laptop);
        // Seen reads the folder, so it shows the device that was synced last: here the laptop,
        // with spoiler 3 from the desktop and its own brakes 2.
        Assert.Equal((3, 2), Seen());
        desktop = Sync(desktop);
        Assert.Equal((3, 2), Seen());
        desktop = Sync(Change(desktop, static car => Paint(car, spoiler: 4)));
        Sync(laptop);
        // The later spoiler has reached the laptop, and the brakes are untouched.
        Assert.Equal((4, 2), Seen());

        static void Paint(CarSaveFileData car, int spoiler)
        {
            car.carValues.visual!.spoilerId = spoiler;
            car.NoteChosenLooks();
        }

        (int Spoiler, float Brakes) Seen() =>
            CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key)) is { } values ? (values.visual!.spoilerId, values.brakes) : default;

        Dictionary<string, byte[]> Change(Dictionary<string, byte[]> device, Action<CarSaveFileData> change)
        {
            PutSavesBack(device);
            StartGame(server: null);
            Assert.True(CarJsonHandler.TryPatchDocument(key, change, createIfMissing: false));
            EndGame();
            return ReadSaves();
        }

        Dictionary<string, byte[]> Sync(Dictionary<string, byte[]> device)
        {
            PutSavesBack(device);
            StartOnline();
            // Fetches before it sends, so the car that goes out already includes what the other
            // device chose.
            Do(APIManager.Instance!.SyncCarsFromServerToLocalAsync);
            Do(() => APIManager.Instance!.SendCarAsync(key));
            EndGame();
            return ReadSaves();
        }
    }

    /// <summary>Neither device heard of the other's choice when it made its own.</summary>
    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Parts_are_neither_lost_nor_doubled_when_two_devices_change_a_car(bool isLastChoiceToldFirst)
    {
        // Three of each kind: number 0 is fitted first, number 1 on the laptop and number 2 on the
        // desktop.
        var spoilers = content.Spoilers.customSpoilers.FindAll(static spoiler => spoiler?.store is { ownership: OwnershipModel.ReusablePart })[..3];
        var finishes = content.PaintFinishes.finishes.FindAll(static finish => finish.ownership == OwnershipModel.ReusablePart)[..3];
        var decals = content.Vinyls.vinyls.FindAll(static decal => decal.store is { ownership: OwnershipModel.Consumable })[..3];
        StartOnline();
        string key = Mint();
        StoreItem[] parts = [.. spoilers.Select(static spoiler => spoiler!.store!), .. finishes, .. decals.Select(static decal => decal.store!)];
        foreach (var part in parts) InventoryService.Add(part, 1);
        Fit(0);
        Do(Ledger.Settle);
        Do(() => APIManager.Instance!.SendCarAsync(key));
        EndGame();
        var desktop = ReadSaves();
        var laptop = PlayOn(desktop, isOnline: false, () => Fit(1));
        // Fitted after the laptop's choice, so number 2 is what the car must wear in the end.
        desktop = PlayOn(desktop, isOnline: false, () => Fit(2));
        // Swaps the order of telling, so the server hears the later choice first and must not let
        // the earlier one replace it.
        if (isLastChoiceToldFirst) (desktop, laptop) = (laptop, desktop);
        laptop = Sync(laptop);
        desktop = Sync(desktop);
        foreach (var device in new[] { desktop, Sync(laptop) })
        {
            PutSavesBack(device);
            StartGame(server: null);
            Assert.Equal(spoilers[2], content.Spoilers.customSpoilers[Looks().spoilerId]);
            Assert.Equal(finishes[2], InstalledFinish());
            // Spoilers and finishes 0 and 1 are back, and number 2 is on the car. Decal 0 was used
            // up when it was covered, decal 1 returns because the laptop's choice did not last,
            // and decal 2 is in use.
            Assert.Equal([1, 1, 0, 1, 1, 0, 0, 1, 0], parts.Select(static part => UserDetails.Instance!.Inventory.ItemCounts.GetValueOrDefault(part.id)));
            EndGame();
        }

        VisualData Looks() => CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key))!.visual!;

        void Fit(int next)
        {
            // Read before the car is patched, because the old part is what goes back to the
            // inventory.
            var old = InstalledSpoiler();
            var exchange = new PartExchange().Take(spoilers[next]!.store).Return(old).Take(finishes[next]).Return(InstalledFinish())
                .Take(decals[next].store);
            Assert.True(exchange.TryComplete(key, () => CarJsonHandler.TryPatchDocument(key, car =>
            {
                car.carValues.visual!.spoilerId = content.Spoilers.customSpoilers.IndexOf(spoilers[next]);
                car.carValues.visual.paints = [new() { material = finishes[next].materialType }];
                car.carValues.visual.vinyls = [new() { netId = decals[next].netId }]; // what it covers is used up
                car.NoteChosenLooks();
            }, createIfMissing: false)));
        }

        // An index below 0 means that no spoiler is fitted, so nothing is returned.
        StoreItem? InstalledSpoiler() => Looks().spoilerId is >= 0 and var id ? content.Spoilers.customSpoilers[id]?.store : null;
        StoreItem? InstalledFinish() => Looks().paints is [{ } paint] ? content.PaintFinishes.GetFinish(paint.material) : null;

        Dictionary<string, byte[]> Sync(Dictionary<string, byte[]> device) => PlayOn(device, isOnline: true, () =>
        {
            Do(APIManager.Instance!.SyncCarsFromServerToLocalAsync);
            Do(() => APIManager.Instance!.SendCarAsync(key));
        });
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)] // saves from before the game counted decals
    public void Decals_of_a_car_sold_on_another_device_do_not_return_to_the_inventory(bool hasOldSaves)
    {
        var decal = content.Vinyls.vinyls.Find(static decal => decal.store is { ownership: OwnershipModel.Consumable })!;
        StartOnline();
        string sold = Mint();
        Mint();
        Assert.True(CarJsonHandler.TryPatchDocument(sold, car =>
        {
            car.carValues.visual!.vinyls = [new() { netId = decal.netId }];
            car.NoteChosenLooks();
        }, createIfMissing: false));
        Do(Ledger.Settle);
        Do(() => APIManager.Instance!.SendCarAsync(sold));
        // Keeps the time of the choice but empties the list of parts that goes with it, as in
        // saves that do not know which decals the car wore.
        if (hasOldSaves) Ledger.AgreedLooks![sold] = new(Ledger.AgreedLooks[sold].Chosen, []) { Upgrades = new() };
        Do(() => UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance));
        EndGame();
        var laptop = ReadSaves();
        // Another device sells the car. The laptop's saves are restored for the next turn, and
        // still have the car and its decal.
        PlayOn(laptop, isOnline: true, () => SellElsewhere(sold));
        PlayOn(laptop, isOnline: true, () =>
        {
            Do(APIManager.Instance!.SyncCarsFromServerToLocalAsync);
            Assert.DoesNotContain(sold, UserDetails.Instance!.OwnedCarKeys);
            // The decal went away with the car, so the laptop must not treat it as taken off.
            Assert.Equal(0, InventoryService.GetCount(decal.store));
        });
    }

    /// <summary>The game on the other device is still open, and what was chosen there arrives while the player is playing here.</summary>
    [Fact]
    public void A_part_fitted_on_another_device_returns_to_the_inventory_if_replaced_here()
    {
        var spoilers = content.Spoilers.customSpoilers.FindAll(static spoiler => spoiler?.store is { ownership: OwnershipModel.ReusablePart })[..2];
        StartOnline();
        string key = Mint();
        Do(Ledger.Settle);
        Do(() => APIManager.Instance!.SendCarAsync(key));
        var elsewhere = new Caller(Address);
        elsewhere.UseToken(APIManager.Instance!.GetAuthToken()!);
        var cars = CarJsonHandler.LoadAllLocalCarsForSync();
        // Works on a loaded copy: the saves here do not change, and the copy is later sent as the
        // other device's choice.
        Wear(cars[0].CarData!, 0);
        // Serialized before the game ends, so it holds the car as it was before the choice made
        // here.
        string told = JsonSerializer.Serialize(new { cars }, APIManager.json);
        EndGame();

        StartOnline();
        Do(Ledger.Settle);
        Do(APIManager.Instance!.SyncCarsFromServerToLocalAsync); // waits for everything that the login started
        // Chosen at 2 here against 1 there, so this choice is the later one and stays on the car.
        Assert.True(CarJsonHandler.TryPatchDocument(key, car => Wear(car.carValues, 1), createIfMissing: false));
        Wait(() => elsewhere.Post("/users/me/cars", JsonNode.Parse(told)!));
        // The other device had spent its spoiler on the car. As the car wears the one from here,
        // that spoiler has to come back.
        Until(() => InventoryService.GetCount(spoilers[0]!.store) == 1, seconds: 10);
        // 2 - 1 = 1: the car still carries the later choice, so the message has not overwritten
        // it.
        Assert.Equal(1, CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(key))!.looksChosen - cars[0].CarData!.looksChosen);

        void Wear(CarValuesData car, int spoiler)
        {
            (car.visual ??= new()).spoilerId = content.Spoilers.customSpoilers.IndexOf(spoilers[spoiler]);
            car.looksChosen = 1 + spoiler;
        }
    }

    [Fact]
    public void A_failed_download_of_cars_does_not_overwrite_newer_server_data()
    {
        StartOnline();
        string car = Mint();
        Do(() => APIManager.Instance!.SendCarAsync(car));
        ChooseLooksElsewhere(car);
        Write("UPDATE cars SET updated_at = ''"); // the server cannot show them
        StartOnline();
        Do(() => APIManager.Instance!.SendCarAsync(car));
        // This device has not heard of the newer looks and could not download them. The upload
        // must leave them in place.
        Assert.Equal(1L, Write("SELECT count(*) FROM cars WHERE data LIKE '%looksChosen%'"));

        // Now there is a real choice to send, made later than the looks. It concerns the setup, so
        // the looks at the server must still survive.
        Assert.True(CarJsonHandler.TryPatchDocument(car, static document => document.NoteChosenBuild(), createIfMissing: false)); // later than there
        Do(() => APIManager.Instance!.SendCarAsync(car));
        Assert.Equal(1L, Write("SELECT count(*) FROM cars WHERE data LIKE '%looksChosen%'"));
    }

    /// <summary>This game ends, and on another computer the car gets new looks, of which the server hears.</summary>
    void ChooseLooksElsewhere(string car)
    {
        EndGame();
        var here = ReadSaves();
        // The copy continues from the same saves, and only its choice reaches the server.
        PlayOn(here, isOnline: true, () =>
        {
            Assert.True(CarJsonHandler.TryPatchDocument(car, static document => document.NoteChosenLooks(), createIfMissing: false));
            Do(() => APIManager.Instance!.SendCarAsync(car));
        });
        // Restored, so that the next start here does not know of the new looks.
        PutSavesBack(here);
    }

    /// <summary>The car looks as from the factory until the server has answered, which must not count as taking its parts off.</summary>
    [Theory]
    [InlineData(false, true)]
    [InlineData(true, true)]
    [InlineData(true, false)] // the server is faster than the menu
    public void A_lost_car_file_is_restored_with_its_parts_and_the_inventory_unchanged(bool isOnline, bool isShown)
    {
        Assert.True(content.Cars.TryGetCarById("hatch", out var model));
        var spoiler = content.Spoilers.customSpoilers.Find(static spoiler => spoiler?.store is { ownership: OwnershipModel.ReusablePart })!;
        int worn = content.Spoilers.customSpoilers.IndexOf(spoiler);
        StartOnline();
        string car = Mint();
        // Two are owned and one goes on the car, so the inventory has to show 1 from here on.
        InventoryService.Add(spoiler.store, 2);
        Assert.True(new PartExchange().Take(spoiler.store).TryComplete(car, () => CarJsonHandler.TryPatchDocument(car, document =>
        {
            document.carValues.visual!.spoilerId = worn;
            document.NoteChosenLooks();
        }, createIfMissing: false)));
        Do(Ledger.Settle);
        Do(() => APIManager.Instance!.SendCarAsync(car));
        ChooseLooksElsewhere(car);
        if (isOnline)
        {
            StartOnline();
            Do(APIManager.Instance!.SyncCarsFromServerToLocalAsync); // waits for everything that the login started
        }
        else StartGame(server: null);
        CarJsonHandler.DeleteCarFile(car);
        if (isShown)
        {
            GameState.IsInMenu = true;
            var stage = Templates.Build(() => CarTemplate.Build(model, CarChassis.Of(model), isSeen: false)).Get<CarValuesManager>()!;
            stage.ownedCarKey = car;
            // Showing a car whose file is missing fills it with factory values, and the assertion
            // below makes sure that this really happened.
            stage.InitializeCar();
            Assert.NotEqual(worn, Spoiler());
            EndGame();
            // Begins again, so that the login finds the factory car that the menu has made.
            StartOnline();
        }
        else File.WriteAllText(CarJsonHandler.GetFilePath(car), "It does not open.");
        Do(APIManager.Instance!.SyncCarsFromServerToLocalAsync);
        // The spoiler is back on the car. A count of 2 would mean that the factory looks were
        // taken for a removal.
        Assert.Equal((worn, 1), (Spoiler(), InventoryService.GetCount(spoiler.store)));

        int Spoiler() => CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(car))!.visual!.spoilerId;
    }

    /// <summary>The laptop is offline while the desktop buys the same upgrade, or sells the car. A copy of the laptop's saves has bought nothing.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    [InlineData(false, true)]
    [InlineData(false, true, true)]
    public void An_upgrade_bought_twice_or_for_a_sold_car_is_refunded(bool isSold, bool isCopy = false, bool hasGoneOn = false)
    {
        Assert.True(content.Cars.TryGetCarById("hatch", out var model));
        var turbo = content.Upgrades.GetUpgrade(UpgradePartType.Turbo)!;
        Assert.True(turbo.tiers[1]!.TryGetEconomy(model.store!.tier, out var price));
        var spoiler = content.Spoilers.customSpoilers.Find(static spoiler => spoiler?.store is { ownership: OwnershipModel.ReusablePart })!;
        StartOnline();
        string car = Mint();
        Mint();
        InventoryService.Add(spoiler.store, 1);
        Do(Ledger.Settle);
        Do(() => APIManager.Instance!.SendCarAsync(car));
        EndGame();
        var desktop = ReadSaves();
        // The laptop's purchases are made offline, so the server first hears of them after the
        // other device has played.
        var laptop = PlayOn(desktop, isOnline: false, () =>
        {
            BuyTurbo();
            Assert.True(new PartExchange().Take(spoiler.store).TryComplete(car, () => CarJsonHandler.TryPatchDocument(car, document =>
            {
                document.carValues.visual!.spoilerId = content.Spoilers.customSpoilers.IndexOf(spoiler);
                document.NoteChosenLooks();
            }, createIfMissing: false)));
        });
        // The other device sells the car or buys the same turbo. Or it is a copy of the laptop's
        // saves, which only reports what it contains.
        PlayOn(isCopy ? laptop : desktop, isOnline: true, () =>
        {
            if (isSold) SellElsewhere(car);
            else if (!isCopy) BuyTurbo();
            Do(() => APIManager.Instance!.SendCarAsync(car));
        });
        PutSavesBack(laptop);
        // The laptop plays on after it was copied, so it has a newer choice than the copy told the
        // server.
        if (hasGoneOn) PlayOn(laptop, isOnline: false, TakeSpoilerOff);
        // The second start shows that the refund is not repeated.
        for (int start = 0; start < 2; start++)
        {
            StartOnline();
            Do(APIManager.Instance!.SyncCarsFromServerToLocalAsync);
            Do(() => APIManager.Instance!.SendCarAsync(car));
            Do(Ledger.Settle);
            // For a sold car the whole price comes back. Otherwise the turbo is paid once, no
            // matter whether it was bought twice or reported twice.
            int cash = 40_000 - (isSold ? 0 : price.price);
            // The spoiler is back in the inventory if the car is gone or the player took it off.
            // Otherwise it is on the car and the count is 0.
            Assert.Equal((cash, cash, isSold || hasGoneOn ? 1 : 0), (CurrencyManager.Cash, ServerCash(), InventoryService.GetCount(spoiler.store)));
            EndGame();
        }

        void TakeSpoilerOff() =>
            Assert.True(new PartExchange().Return(spoiler.store).TryComplete(car, () => CarJsonHandler.TryPatchDocument(car, static document =>
            {
                document.carValues.visual!.spoilerId = -1;
                document.NoteChosenLooks();
                document.NoteChosenBuild();
            }, createIfMissing: false)));

        void BuyTurbo()
        {
            Assert.True(CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, price.price, queueServerDelta: true));
            Assert.True(CarJsonHandler.TryPatchDocument(car, static document =>
            {
                // Two devices that buy the same tier draw different numbers, while a copy of the
                // saves carries the same one.
                document.upgrades.AddPurchasedTier(UpgradePartType.Turbo, 1, Random.Shared.NextInt64());
                document.NoteChosenBuild();
            }, createIfMissing: false));
        }
    }

    /// <summary>The player left this game open in its menu, and may come back after hours and buy something.</summary>
    [Fact]
    public void An_open_game_shows_changes_made_on_another_device()
    {
        StartOnline();
        Do(Ledger.Settle);
        var laptop = new Caller(Address);
        laptop.UseToken(Wait(() => laptop.Post("/login", new { device_id = ServerIdentity.SecretFor(APIManager.Instance!.DeviceId) })));
        using var channel = Wait(laptop.Listen);
        Until(() => signals.Contains(Signal.SessionReplacementDetected), seconds: 20);
        // The second round turns the game's clock three hours on, as after a long pause, and the
        // balance still has to follow.
        foreach (var (cash, hours) in ((int, int)[])[(1000, 0), (-300, 3)])
        {
            int before = CurrencyManager.Cash;
            Wait(() => laptop.Earn(cash));
            Until(() =>
            {
                APIManager.ApplyNetworkTime(DateTime.UtcNow.AddHours(hours), "test");
                return CurrencyManager.Cash == before + cash;
            }, seconds: 30);
        }
        // %2F is an escaped slash, so the claim is named gift/pier. It changes no cash, so the
        // balance cannot give it away.
        Wait(() => laptop.Post("/users/me/currency/change?claim=gift%2Fpier&note=", new { cash_delta = 0 })); // for a car, or a part
        Until(() => UserDetails.Instance!.Data.CollectedGiftIds.Contains("pier"), seconds: 30); // otherwise the gift could be found here again
        Steps(60);
        var car = new { car_name = $"hatch~{CarJsonHandler.CreateInstanceId()}", car_data = JsonSerializer.SerializeToNode(new CarValuesData
        {
            iceSystem = new() { gearRatios = [3, 2, 1] },
        }, LocalSaveJsonSerializer.Options) };
        Wait(() => laptop.Post("/users/me/cars", new { cars = new[] { car } }));
        NetworkCoordinationBus.SetSessionReplacementReconnectSuppressed(true);
        // Opening the tuning menu has to make the game look for new cars, although reconnecting is
        // suppressed.
        new SceneObject("Menu").Add<MenuTransitionManager>(static menu => menu.tuningPanel = new("Tuning")).GoTuning();
        Until(() => UserDetails.Instance!.OwnedCarKeys.Contains(car.car_name), seconds: 5);
    }

    /// <summary>Both devices report at the same moment, before they have heard of each other.</summary>
    [Fact]
    public void Upgrades_bought_on_two_devices_at_once_are_merged_and_paid_once()
    {
        Assert.True(content.Cars.TryGetCarById("hatch", out var model));
        Assert.True(content.Upgrades.GetUpgrade(UpgradePartType.Turbo)!.tiers[1]!.TryGetEconomy(model.store!.tier, out var price));
        StartOnline();
        string car = Mint();
        Do(Ledger.Settle);
        Do(() => APIManager.Instance!.SendCarAsync(car));
        var elsewhere = new Caller(Address);
        elsewhere.UseToken(APIManager.Instance!.GetAuthToken()!);
        var cars = CarJsonHandler.LoadAllLocalCarsForSync();
        // The copy gets its parts without a payment from the purse. It stands for the other device
        // and is sent first.
        Buy(cars[0].CarData!.upgrades!, UpgradePartType.Turbo, UpgradePartType.Brakes);
        cars[0].CarData!.buildChosen = 1;
        Wait(() => elsewhere.Post("/users/me/cars", JsonNode.Parse(JsonSerializer.Serialize(new { cars }, APIManager.json))!));

        // One price is paid here, for the turbo that the server already has. The exhaust is added
        // without payment.
        Assert.True(CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, price.price, queueServerDelta: true));
        Assert.True(CarJsonHandler.TryPatchDocument(car, static document =>
        {
            Buy(document.upgrades, UpgradePartType.Turbo, UpgradePartType.Exhaust);
            document.NoteChosenBuild();
        }, createIfMissing: false));
        Assert.True(Ask(() => APIManager.Instance!.SendCarAsync(car)).IsSuccess);
        Do(Ledger.Settle);
        // The turbo had been bought already, so its price comes back and both balances are at the
        // opening 40_000.
        Assert.Equal((40_000, 40_000), (CurrencyManager.Cash, ServerCash()));
        var kept = Ask(APIManager.Instance!.GetUserCarsAsync).Data![0]!.CarData!.upgrades!;
        // The parts of both devices are kept, and the later upload does not replace the earlier
        // one.
        Assert.All([UpgradePartType.Turbo, UpgradePartType.Brakes, UpgradePartType.Exhaust], part => Assert.True(kept.HasPurchasedTier(part, 1)));

        static void Buy(UpgradesData upgrades, params UpgradePartType[] parts) => Array.ForEach(parts, part => upgrades.AddPurchasedTier(part, 1));
    }

    [Fact]
    public void A_sold_car_disappears_on_all_devices_until_it_is_bought_back()
    {
        StartOnline();
        string sold = Mint(), kept = Mint();
        // The papers are kept from before the sale, as the car is bought back with them.
        Assert.True(CarJsonHandler.TryReadRawCarSaveJson(sold, out string? papers));
        EndGame();
        var desktop = ReadSaves();

        StartOnline();
        Until(() => ServerCars() == 2, seconds: 20);
        var buyer = Wait(() => Enter("Buyer"));
        var deal = new CarDeal(CarDeal.NewId(UserDetails.Instance!.Account.UserId!, 0, sold), sold, PriceCash: 0, IsSale: true);
        Do(() => CarDeals.TryAgree(deal));
        EndGame(); // and the player never starts it again
        // The seller has agreed and then left, so the buyer's word is enough for the server to
        // complete the deal.
        Assert.True((bool)Wait(() => buyer.Post($"/deals/{deal.Id}", new { came_about = true }))["came_about"]!);

        // These saves still own the sold car and know nothing of a deal.
        PutSavesBack(desktop);
        StartOnline();
        Until(() => !UserDetails.Instance!.OwnedCarKeys.Contains(sold), seconds: 20);
        Do(() => APIManager.Instance!.SendCarAsync(kept)); // waits for everything that the login started
        Assert.Equal((1, false), (ServerCars(), CarJsonHandler.CarSaveFileExists(sold)));
        string terms = CarDeal.Terms(buyer.Id, 0, sold) + "1";
        // The buyer has no game, so the number is put together here: the terms and a signature
        // with the hash of the buyer's token, which shows the agreement of the one who now sells.
        var purchase = new CarDeal($"{terms}-{Secrets.Sign(Secrets.Hash(buyer.Token), terms)}", sold, PriceCash: 0, IsSale: false);
        Do(() => CarDeals.TryAgree(purchase, papers!));
        Assert.True(Ask(() => CarDeals.Settle(purchase, isWanted: true)));
        Do(() => APIManager.Instance!.SendCarAsync(sold));
        EndGame();

        StartOnline();
        Do(() => APIManager.Instance!.SendCarAsync(kept));
        // The car has to stay after the restart although it was once sold, and it is the selected
        // one because it came last.
        Assert.Equal((2, sold), (ServerCars(), UserDetails.Instance!.SelectedOwnedCarKey));
    }

    /// <summary>The laptop was asleep meanwhile, and opening it again involves no new login.</summary>
    [Fact]
    public void A_car_sold_elsewhere_does_not_return_after_a_reconnect()
    {
        StartOnline();
        string sold = Mint(), kept = Mint();
        Do(() => APIManager.Instance!.SendCarAsync(sold));
        Do(() => APIManager.Instance!.SendCarAsync(kept));
        SellElsewhere(sold);
        Assert.Equal(1, ServerCars());

        Wait(Stop);
        Until(() => !APIManager.IsRealtimeReady, seconds: 5);
        Wait(StartAgain);
        // The reconnect has to bring the news of the sale, and must not upload the car that this
        // device still has.
        Until(() => !UserDetails.Instance!.OwnedCarKeys.Contains(sold), seconds: 20);
        Do(() => APIManager.Instance!.SendCarAsync(kept)); // waits for everything that the return started
        Assert.Equal(1, ServerCars());
    }

    /// <summary>The connection still seems to work, and the device is already sending its cars.</summary>
    [Fact]
    public void A_car_sold_elsewhere_is_not_uploaded_again()
    {
        var spoiler = content.Spoilers.customSpoilers.Find(static spoiler => spoiler?.store is { ownership: OwnershipModel.ReusablePart })!;
        StartOnline();
        string sold = Mint(), kept = Mint();
        Until(() => ServerCars() == 2, seconds: 30); // with everything that the login started
        Do(() => APIManager.Instance!.SendCarAsync(sold));
        SellElsewhere(sold);
        // The game does not know of the sale yet and fits a part, which makes the car look newer
        // than what the server last saw.
        Assert.True(CarJsonHandler.TryPatchDocument(sold, document =>
        {
            document.carValues.visual!.spoilerId = content.Spoilers.customSpoilers.IndexOf(spoiler);
            document.NoteChosenLooks();
        }, createIfMissing: false));
        Do(() => APIManager.Instance!.SendCarAsync(sold));
        Do(() => APIManager.Instance!.SendCarAsync(kept));
        // The upload is refused and the car removed here, while the car that was kept can still be
        // sent.
        Assert.Equal((1, false), (ServerCars(), UserDetails.Instance!.OwnedCarKeys.Contains(sold)));
        Assert.Equal(1, InventoryService.GetCount(spoiler.store)); // the player has paid for it
    }

    void SellElsewhere(string car)
    {
        // Uses the token of the running game, so no new login takes its session away. It must
        // therefore be called while the game is online.
        var elsewhere = new Caller(Address);
        elsewhere.UseToken(APIManager.Instance!.GetAuthToken()!);
        // The claim marks the car as sold, and the second request removes it. With the claim in
        // place, a device that still has the car can learn that it was sold.
        Wait(() => elsewhere.Post($"/users/me/currency/change?claim=sold%2F{car}%2F1&note=", new { cash_delta = 0 }));
        Wait(() => elsewhere.Call("DELETE", $"/users/me/cars/{car}"));
    }

    /// <summary>The buyer's confirmation arrives first, and moves the money at the server.</summary>
    [Fact]
    public void A_car_sale_is_paid_once_if_the_buyer_confirms_first()
    {
        StartOnline();
        string sold = Mint();
        Do(Ledger.Settle);
        int before = CurrencyManager.Cash;
        var buyer = Wait(() => Enter("Buyer"));
        // Earned first, so that the buyer has money that may go to the seller.
        Wait(() => buyer.Post("/users/me/currency/change", new { cash_delta = 500 }));
        var deal = new CarDeal(CarDeal.NewId(UserDetails.Instance!.Account.UserId!, 300, sold), sold, PriceCash: 300, IsSale: true);
        Do(() => CarDeals.TryAgree(deal));
        Wait(() => buyer.Post($"/deals/{deal.Id}", new { came_about = true }));
        Do(Ledger.Settle);
        Assert.True(CurrencyManager.Cash == before || CurrencyManager.Cash == before + 300); // the game may have heard of it by now
        // Although the seller no longer wants the deal, the answer is true, because the buyer's
        // confirmation came first.
        Assert.True(Ask(() => CarDeals.Settle(deal, isWanted: false)));
        Do(Ledger.Settle);
        // The server has moved the money already, so settling here must not add the 300 again.
        Assert.Equal(before + 300, CurrencyManager.Cash);
    }

    [Fact]
    public void A_car_cannot_be_bought_without_its_owners_agreement()
    {
        StartOnline();
        string wanted = Mint();
        Do(() => APIManager.Instance!.SendCarAsync(wanted));
        var thief = Wait(() => Enter("Thief"));
        string terms = CarDeal.Terms(UserDetails.Instance!.Account.UserId!, 0, wanted) + "1";
        // The terms name the owner, but the signature is made with the other player's token, so it
        // does not show the owner's agreement.
        string deal = $"{terms}-{Secrets.Sign(Secrets.Hash(thief.Token), terms)}";
        Assert.False((bool)Wait(() => thief.Post($"/deals/{deal}", new { came_about = true }))["came_about"]!);
        Assert.Equal(1, ServerCars());
    }

    [Fact]
    public void An_invalid_deal_number_does_not_block_the_buyers_money()
    {
        StartOnline();
        foreach (string number in (string[])[new('x', 40), new('x', 10_000), "\0"]) // the last two no server takes as an address
        {
            var deal = new CarDeal(CarDeal.Terms("seller", 0, "hatch~1") + number, "hatch~1", PriceCash: 0, IsSale: false);
            // Settle has to come back with false instead of trying for ever, otherwise Ask fails
            // after 60 seconds.
            Assert.False(Ask(() => CarDeals.Settle(deal, isWanted: true)));
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_car_bought_just_before_quitting_is_available_on_the_next_device(bool isPlayedElsewhere)
    {
        StartOnline();
        Steps(60);
        // Taken while the game is open, and before it has the car.
        var desktop = ReadSaves();
        NetworkCoordinationBus.SetSessionReplacementReconnectSuppressed(isPlayedElsewhere);
        // The game ends in the next line without a frame in between, so the car has to be sent
        // while the game is closing.
        string car = Mint();
        EndGame();
        // Reset here, so that the next start can connect.
        NetworkCoordinationBus.SetSessionReplacementReconnectSuppressed(false);
        PutSavesBack(desktop);
        StartOnline();
        Until(() => UserDetails.Instance!.OwnedCarKeys.Count == 1, seconds: 20);
        Assert.NotNull(CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(car)));
    }

    [Fact]
    public void Other_players_see_liveries_as_uploaded_pictures()
    {
        StartOnline();
        new SceneObject("Catalogues").Add<GlobalReferencesInstaller>(installer => installer.content = content);
        GameState.IsInMenu = true;
        Assert.True(content.Cars.TryGetCarById("hatch", out var model));
        // Builds a car as the scene would. One gets a key from Mint and is the player's own, and
        // the other stands for the view of another player.
        CarManager Show() => Templates.Build(() => CarTemplate.Build(model, CarChassis.Of(model))).Get<CarManager>()!;
        var (mine, seen) = (Show(), Show());
        mine.carValuesManager.ownedCarKey = Mint();
        foreach (var car in (CarManager[])[mine, seen]) car.carValuesManager.InitializeCar();
        mine.carValuesManager.Vinyls = [.. content.Designs[0].vinyls, .. Confetti(2000)]; // which make a file that the server would refuse
        mine.carValuesManager.LicensePlateVinyls = CarValuesManager.NewPlateText(0);
        // Draws the decals into pictures and uploads them. The ids that come back are what the
        // other players receive.
        mine.carVinylManager.RequestOwnedVinylSetSync();
        Until(() => mine.carValuesManager.VinylTextureId.Length > 0, seconds: 60);

        mine.carVinylManager.OnNetworkedLicensePlateVinylIdChanged(mine.carValuesManager.LicensePlateVinylTextureId);
        seen.carValuesManager.VinylTextureId = mine.carValuesManager.VinylTextureId;
        seen.carVinylManager.OnNetworkedVinylIdChanged(seen.carValuesManager.VinylTextureId);
        Until(() => seen.carPaintManager.OverlayTexture != null, seconds: 60);
        var picture = seen.carPaintManager.OverlayTexture!;
        Assert.Equal((896, 896), (picture.Width, picture.Height));
        // At least one colour value above 200 shows that the picture is not empty.
        Assert.Contains(picture.Pixels, static part => part > 200);
        Assert.False(mine.carLicensePlateManager.TryGetLoadedPlateVinylTexture(out _)); // it would cover what its owner writes next

        string id = mine.carValuesManager.VinylTextureId;
        Wait(Stop);
        bool isRefused = false;
        // The game reports a failed upload in its log alone, so the test listens there.
        void Listen(LogLevel level, string line) => isRefused |= line.Contains("bulk sync failed", StringComparison.Ordinal);
        Log.Written += Listen;
        mine.carValuesManager.Vinyls = [.. content.Designs[0].vinyls];
        mine.carVinylManager.RequestOwnedVinylSetSync();
        Until(() => isRefused, seconds: 60);
        Log.Written -= Listen;
        // Upload first and then change the id, otherwise the others would be pointed to a picture
        // that the server does not have.
        Assert.Equal(id, mine.carValuesManager.VinylTextureId); // the others keep what they see
        Wait(StartAgain);
        Until(() => mine.carValuesManager.VinylTextureId != id, seconds: 60); // and then the new one, without another login

        seen.carValuesManager.VinylTextureId = "../../"; // from a player with bad intentions
        seen.carVinylManager.OnNetworkedVinylIdChanged("../../");
        Steps(10);
        // An id that names no picture is ignored, and the car keeps the last one that was loaded.
        Assert.Same(picture, seen.carPaintManager.OverlayTexture);

        string line = "";
        void Follow(LogLevel level, string told) => line += told.Contains("Downloading texture", StringComparison.Ordinal) ? "begins "
            : told.Contains("Texture not found", StringComparison.Ordinal) ? "ends " : "";
        Log.Written += Follow;
        // The lines about downloads are needed here, and the switch is turned off again once they
        // were heard.
        BuildLoggingRuntime.LogsEnabled = true;
        (seen.carValuesManager.VinylTextureId, seen.carValuesManager.WindowVinylTextureId) = ("none", "gone");
        seen.carVinylManager.OnNetworkedVinylIdChanged("none");
        seen.carVinylManager.OnNetworkedWindowVinylIdChanged("gone");
        // Three entries such as "begins ends begins " have 19 characters and all four have 24, so
        // more than 20 means that both downloads are over.
        Until(() => line.Length > 20, seconds: 60);
        BuildLoggingRuntime.LogsEnabled = false;
        Log.Written -= Follow;
        Assert.Equal("begins ends begins ends ", line); // one after the other, otherwise neither would arrive in time on a slow connection
    }

    static IEnumerable<VinylDecalData> Confetti(int count)
    {
        // A fixed seed, so each run draws the same picture.
        var random = new Random(1);
        float Any() => random.NextSingle();
        // Decals that are texts are left out, since they would need something to write.
        int[] shapes = [.. References.VinylDatabase!.vinyls.Where(static vinyl => !vinyl.isText).Select(static vinyl => vinyl.netId)];
        for (int i = 0; i < count; i++)
            yield return new()
            {
                netId = shapes[random.Next(shapes.Length)], position = new Vector3(Any() - 0.5f, Any() - 0.5f, 0) * PaintSheets.Side,
                rotation = Any() * 360, scale = new(0.15f), color = new(Any(), Any(), Any(), 0.5f + Any() / 2),
            };
    }

    // ---- the game

    void StartGame(string? server)
    {
        // The folder and the address are set before the objects are added, because these start to
        // load and to log in on their own.
        Storage.DataFolder = saves;
        GameLoop.Begin();
        signals.Clear();
        NetworkCoordinationBus.SignalRaised += (signal, _) => signals.Add(signal);
        // Null stands for a game without a server.
        APIManager.ServerAddress = server;
        References.Content = content;
        new SceneObject("Models").Add<CarRegistryHolder>(static holder => holder.carRegistry = content.Cars);
        new SceneObject("Account").Add<APIManager>();
        new SceneObject("Friends").Add<FriendManager>();
        new SceneObject("Clans").Add<ClanManager>();
        new SceneObject("News").Add<NotificationManager>();
    }

    void StartOnline(string? address = null)
    {
        // Without an address it is the server of this test. Others pass a Wire or a second server.
        StartGame(address ?? Address);
        // on a busy machine the true time comes last: what a test turns would be turned back, and yesterday's tasks replaced while the game ends
        Until(() => APIManager.IsProfileReady && APIManager.IsRealtimeReady && !APIManager.IsTimeAwaited, seconds: 60);
    }

    /// <summary>
    /// Closes the game in the ordinary way, so it can still save and send. Dispose calls it again
    /// after tests that have already ended their game.
    /// </summary>
    static void EndGame() => GameLoop.Quit();

    public void Dispose()
    {
        EndGame();
        // The address is static and would otherwise still be there for the next test.
        APIManager.ServerAddress = null;
        Folders.Remove(saves);
    }

    static void Steps(int count)
    {
        for (int i = 0; i < count; i++)
        {
            // The game counts 1/60 s per frame, while the sleep is about a millisecond. Sixty
            // steps are a second for the game, but can pass much faster.
            GameLoop.Step(1 / 60f);
            Thread.Sleep(1);
        }
    }

    static void Until(Func<bool> isTrue, double seconds)
    {
        // Checks before it steps, so what is already true costs no frame. The limit is in real
        // time, not in the game's.
        for (var end = DateTime.UtcNow.AddSeconds(seconds); !isTrue(); Steps(1))
            Assert.True(DateTime.UtcNow < end, $"not within {seconds} s; cash {CurrencyManager.Cash}, {APIManager.CurrentAuthState}");
    }

    static T Ask<T>(Func<Task<T>> question)
    {
        // The question starts on this thread, and its continuations need the frames that Until
        // steps. Waiting for the result at once would stop both.
        var answer = question();
        Until(() => answer.IsCompleted, seconds: 60);
        return answer.Result;
    }

    static void Do(Func<Task> deed)
    {
        var done = deed();
        Until(() => done.IsCompleted, seconds: 60);
        // A failed task shows its exception in the message, and a cancelled one fails as well.
        Assert.True(done.IsCompletedSuccessfully, $"{done.Exception}");
    }

    /// <summary>Something that happens outside the game, while its frames go on.</summary>
    static T Wait<T>(Func<Task<T>> deed) => Ask(() => Task.Run(deed));
    /// <summary>
    /// Task.Run takes the deed away from the game's thread, so a request of a Caller does not
    /// depend on the frames.
    /// </summary>
    static void Wait(Func<Task> deed) => Do(() => Task.Run(deed));

    static void Give(Caller from, string to, int amount) =>
        Wait(async () =>
        {
            // Only earned money can go to others, so the sender earns the amount first.
            await from.Earn(amount);
            return await from.Post("/users/me/send-money", new { receiver_id = to, amount, currency_type = "cash" });
        });

    /// <summary>Retries when the server limits requests, because these games are faster than any player.</summary>
    static int ServerCash()
    {
        var answer = Ask(APIManager.Instance!.GetUserCurrencyAsync);
        // At most 30 more tries with 100 ms between them, so about three seconds. Other failures
        // are not repeated.
        for (int tries = 0; answer.StatusCode == 503 && tries < 30; tries++)
        {
            Thread.Sleep(100);
            answer = Ask(APIManager.Instance!.GetUserCurrencyAsync);
        }
        // Without data the result is -1, so a comparison fails, or goes on waiting, instead of
        // throwing.
        return answer.Data?.Cash ?? -1;
    }

    static int ServerCars() => Ask(APIManager.Instance!.GetUserCarsAsync).Data?.Count ?? -1;

    static string Mint()
    {
        // Writes the file and then puts the key on the list, so the listed car can be loaded. It
        // needs a started game, and the new car becomes the selected one.
        string key = CarJsonHandler.BuildOwnedCarKey("hatch", CarJsonHandler.CreateInstanceId());
        Assert.True(CarJsonHandler.TryPatchDocument(key, car => car.carValues = new() { iceSystem = new() { gearRatios = [3, 2, 1] } }, createIfMissing: true));
        CarJsonHandler.RegisterOwnedCarKey(key, setSelected: true);
        return key;
    }
}
