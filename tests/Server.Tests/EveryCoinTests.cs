/*
 * Plays a seeded random row of deals between two games and one server, and then compares the
 * totals of cash and cars with a tally that the test keeps. One moment is a deed, some frames,
 * perhaps a trouble, more frames and the repair of both wires. The deeds are static methods with
 * string arguments, run through Do and Ask in the game of one seat. Run steps the games that are
 * in seats, and Until and Wait call it, so the games go on while the test waits. The end is judged
 * after both games and the server have been restarted.
 */
using System.Text.Json.Nodes;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Saves;
using Kestrava.Game.Social;
using Kestrava.Tests;
using Xunit.Abstractions;

namespace Kestrava.Server.Tests;

/// <summary>
/// Two whole games, a dealer and a server. They give, sell, race and earn, while games are killed, connections cut and the server restarted at random
/// moments. Afterwards they have together what they had and earned, on their screens as on the server, and no car is lost or doubled.
/// </summary>
public sealed class EveryCoinTests(ITestOutputHelper output) : Town, IDisposable
{
    /// <summary>
    /// Two seats and the dealer begin with OpeningCash each, so the final sum counts it three
    /// times. The value of AnotherEachTime asks for a drawn seed, so 0 itself cannot be replayed as
    /// a seed.
    /// </summary>
    const int AnotherEachTime = 0, Moments = 50, OpeningCash = 40_000, CarsAtFirst = 3;

    static readonly JsonNode anyCar = JsonNode.Parse(LocalSaveJsonSerializer.Serialize(new CarValuesData { iceSystem = new() { gearRatios = [3, 2, 1] } }))!;

    readonly List<Seat> seats = [];

    /// <summary>A player: the data folder and the connection stay, the game may be killed.</summary>
    sealed class Seat(Wire wire)
    {
        /// <summary>
        /// Outlives a killed game: Start hands the same folder to the next one, which finds its
        /// saves there.
        /// </summary>
        public readonly string Folder = Directory.CreateTempSubdirectory("kestrava-coin").FullName;
        public readonly Wire Wire = wire;
        public readonly PeerWorld Game = new();
        /// <summary>
        /// Empty until the first login. Until checks its length before it asks the database for a
        /// balance.
        /// </summary>
        public string Id = "";
    }

    /// <summary>The arguments of something that one player does with another. Both games get the same.</summary>
    static string[] Words(Seat me, Seat other, string id, int cash, string more = "") => [me.Id, other.Id, id, $"{cash}", more];

    [Theory]
    [InlineData(AnotherEachTime)] // a failure prints the seed that repeats it
    public void No_money_or_car_is_lost_or_doubled_by_crashes_and_connection_losses(int seed)
    {
        // Counts cars that came into the world through the dealer, whether or not a player got
        // them. The dealer's unsold ones are subtracted at the end.
        int dealt = 0;
        if (seed == AnotherEachTime) seed = Random.Shared.Next();
        output.WriteLine($"seed {seed}");
        var random = new Random(seed);
        var dealer = Wait(() => Enter("Dealer"));
        long earned = 0;
        while (seats.Count < 2)
        {
            var seat = new Seat(new(int.Parse(Address.Split(':')[1])));
            seats.Add(seat);
            Start(seat);
            Until(() => seat.Game.Ask(IsOnline), "online");
            seat.Id = seat.Game.Ask(static () => UserDetails.Instance!.Account.UserId!);
            seat.Game.Do(MintCars);
            // The first income is tallied like later income: if both are booked in full, the three
            // accounts hold 3 * 40_000 + 2 * 30_000 = 180_000 before the first moment.
            earned += Earn(seat, 30_000);
        }

        for (int moment = 0; moment < Moments; moment++)
        {
            // The one who acts is seat 0 or 1, and 1 - first is the other. The amount lies between
            // 1 and 3999.
            int first = random.Next(2), cash = random.Next(1, 4000);
            var (ann, bob) = (seats[first], seats[1 - first]);
            // New in each moment, so pots and dealt cars do not collide. It does not come from
            // random, so a repeated seed plays the same deeds with other ids.
            string id = $"{Guid.NewGuid():N}", deed;
            switch (random.Next(6))
            {
                case 0:
                    deed = $"{ann.Id} gives {cash}";
                    ann.Game.Do(Give, Words(ann, bob, id, cash));
                    break;
                case 1:
                    deed = $"{ann.Id} sells a car for {cash}";
                    string sold = ann.Game.Ask(AnyCar);
                    // The deal's number is made in the seller's game from seller, price and car,
                    // and takes the place of id as the third word. The car is an empty string if
                    // the seller has none outside open deals.
                    var sale = Words(ann, bob, ann.Game.Ask(NewDeal, Words(ann, bob, id, cash, sold)), cash, sold);
                    ann.Game.Do(Sell, sale);
                    Run(random.Next(10));
                    // The buyer starts only once the seller's agreement shows in OpenDeals, and
                    // gets the car's papers as a sixth word. If 0 to 9 frames were too few for
                    // that, the seller is left alone with the deal.
                    if (ann.Game.Ask(HasAgreed)) bob.Game.Do<string[]>(Buy, [.. sale, ann.Game.Ask(Papers, sale[4])]);
                    break;
                case 2:
                    string winner = random.Next(3) switch { 0 => ann.Id, 1 => bob.Id, _ => "" };
                    deed = $"both race for {cash} each, and the winner is '{winner}'";
                    ann.Game.Do(Race, Words(ann, bob, id, cash, winner));
                    bob.Game.Do(Race, Words(bob, ann, id, cash, winner));
                    break;
                case 3:
                    string car = $"hatch~{id[..12]}";
                    deed = $"{ann.Id} buys {car} from the dealer for {cash}";
                    ann.Game.Do(BuyFromMarket, Words(ann, bob, Wait(() => Offer(dealer, car, cash)), cash, car));
                    dealt++;
                    break;
                default:
                    // From -3000 to 4999. The tally gets the change that really happened, so
                    // spending that the game refuses adds 0.
                    int sum = Earn(ann, random.Next(-3000, 5000));
                    earned += sum;
                    deed = $"{ann.Id} earns {sum}";
                    break;
            }
            Run(random.Next(15));
            // Two of the eight values bring no trouble. The random number of frames before it lets
            // it hit the deed at different stages.
            string trouble = random.Next(8) switch
            {
                0 => Kill(ann),
                1 => Kill(bob),
                2 => Cut(ann),
                3 => Deafen(ann),
                4 => Deafen(bob),
                5 => StartServerAnew(),
                _ => "nothing",
            };
            output.WriteLine($"{moment}: {deed}; {trouble}; {string.Join(" and ", seats.Select(seat => seat.Game.Ask(Purse)))}");
            Run(random.Next(15));
            // The wires are repaired before the next moment, so a cut or deaf connection lasts 0
            // to 14 frames.
            foreach (var seat in seats) (seat.Wire.IsCut, seat.Wire.IsDeaf) = (false, false);
        }

        // After this restart the games have only their saves to finish open deals and stakes from.
        foreach (var seat in seats) Kill(seat);
        Until(() => seats.TrueForAll(seat => seat.Game.Ask(IsAtRest)), "nothing is open");
        Write("UPDATE pots SET opened_at = '2000-01-01T00:00:00.000Z'"); // an hour after a race that nobody finished
        StartServerAnew();
        foreach (var seat in seats) Kill(seat);
        Until(() => seats.TrueForAll(seat => seat.Game.Ask(IsAtRest) && seat.Game.Ask(static () => CurrencyManager.Cash) == CashOf(seat.Id)),
            "screens show what the server has");

        // Deals move money between these three accounts, so only earnings may change the sum: with
        // earned at 61_500 it has to be 181_500.
        Assert.Equal(3 * OpeningCash + earned, seats.Sum(seat => CashOf(seat.Id)) + CashOf(dealer.Id));
        // With 7 cars dealt and 2 still at the dealer, the players must have 2 * 3 + 7 - 2 = 11.
        int all = 2 * CarsAtFirst + dealt - Wait(() => dealer.Get("/users/me/cars")).AsArray().Count;
        Until(() => seats.Sum(seat => seat.Game.Ask(Cars).Length) == all, $"{all} cars are there");
        // The count alone would miss one car lost and another doubled, so the keys must also
        // differ from each other.
        Assert.Equal(all, seats.SelectMany(seat => seat.Game.Ask(Cars)).Distinct().Count());
    }

    /// <summary>A player copies the saves to another machine, while the game is still open here.</summary>
    [Fact]
    public void Playing_with_a_copy_of_the_saves_loses_no_money_on_either_device()
    {
        Seat sit()
        {
            seats.Add(new(new(int.Parse(Address.Split(':')[1]))));
            return seats[^1];
        }
        var here = sit();
        Start(here);
        Until(() => here.Game.Ask(IsAtRest), "online");
        here.Id = here.Game.Ask(static () => UserDetails.Instance!.Account.UserId!);
        Earn(here, 8000); // too little to be sent at once

        var there = sit();
        // The account is in the copied files, so both seats log in as the same user. That is why
        // here.Id serves for both balances below.
        foreach (string file in Directory.GetFiles(here.Folder)) File.Copy(file, Path.Combine(there.Folder, Path.GetFileName(file)));
        Start(there);
        Until(() => there.Game.Ask(IsAtRest), "the copy has told what it knows");
        Earn(there, 300);
        Earn(here, 5000);
        Earn(here, -1000);
        foreach (var seat in (Seat[])[here, there, here]) // the first one also hears of the other
        {
            seat.Game.Do(static () => _ = Ledger.Settle());
            Until(() => seat.Game.Ask(HasToldAll) && seat.Game.Ask(static () => CurrencyManager.Cash) == CashOf(here.Id), "all is told");
        }
        // 8000 + 300 + 5000 - 1000 = 12_300. The 8000 are in both folders as untold money, and
        // count once.
        Assert.Equal(OpeningCash + 12_300, CashOf(here.Id));
    }

    // ---- what a player does

    static void MintCars()
    {
        for (int i = 0; i < CarsAtFirst; i++)
        {
            string key = CarJsonHandler.BuildOwnedCarKey("hatch", CarJsonHandler.CreateInstanceId());
            CarJsonHandler.TryPatchDocument(key, static car => car.carValues = new() { iceSystem = new() { gearRatios = [3, 2, 1] } }, createIfMissing: true);
            CarJsonHandler.RegisterOwnedCarKey(key, setSelected: true);
        }
    }

    /// <summary>
    /// Returns the change of the balance and not the wish: -3000 gives 0 if the game refuses to
    /// spend that much.
    /// </summary>
    static int EarnNow(int cash)
    {
        int before = CurrencyManager.Cash;
        if (cash > 0) CurrencyManager.AddCurrency(CurrencyType.Cash, cash);
        else CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, -cash, queueServerDelta: true);
        return CurrencyManager.Cash - before;
    }

    static void Give(string[] words)
    {
        int cash = int.Parse(words[3]);
        // The task is not awaited, so that frames, and perhaps a kill, can come between the
        // request and its answer.
        if (CurrencyManager.HasEnough(CurrencyType.Cash, cash)) _ = APIManager.Instance!.SendMoneyAsync(words[1], cash, "cash");
    }

    static void BuyFromMarket(string[] words)
    {
        int cash = int.Parse(words[3]);
        if (CurrencyManager.HasEnough(CurrencyType.Cash, cash)) _ = APIManager.Instance!.BuyCarAsync(words[2], words[4], cash);
    }

    static string NewDeal(string[] words) => CarDeal.NewId(words[0], int.Parse(words[3]), words[4]);

    static void Sell(string[] words)
    {
        _ = SellAsync(new(words[2], words[4], int.Parse(words[3]), IsSale: true));

        static async Task SellAsync(CarDeal deal)
        {
            if (!await CarDeals.TryAgree(deal)) return;
            // The buyer has this long to confirm. Afterwards the seller settles without wanting
            // the deal, which calls it off unless the buyer was first.
            await Frames(30);
            await CarDeals.Settle(deal, isWanted: false);
        }
    }

    static void Buy(string[] words)
    {
        _ = BuyAsync(new(words[2], words[4], int.Parse(words[3]), IsSale: false), words[5]);

        static async Task BuyAsync(CarDeal deal, string papers)
        {
            if (await CarDeals.TryAgree(deal, papers)) await CarDeals.Settle(deal, isWanted: true);
        }
    }

    static void Race(string[] words)
    {
        // Both games run the same steps with their own id as me, so at most one of them takes the
        // pot. With stakes of 500 the winner takes 1000; without a winner both stakes go back.
        _ = RaceAsync(words[0], words[2], int.Parse(words[3]), words[4]);

        static async Task RaceAsync(string me, string pot, int cash, string winner)
        {
            var stake = new RaceStake { Pot = pot };
            if (!await stake.TryPay(cash)) return;
            await Frames(5);
            stake.Follow(cash, isClosed: true);
            await Frames(10);
            if (winner == me) stake.TakePot(me, 2 * cash);
            else if (winner.Length == 0) stake.GiveBackAll();
            else
            {
                stake.NameWinner(winner);
                stake.LeaveInPot();
            }
        }
    }

    static async Task Frames(int count)
    {
        for (int i = 0; i < count; i++) await Task.Yield();
    }

    static string AnyCar() => UserDetails.Instance!.OwnedCarKeys.FirstOrDefault(static key => !CarDeals.IsOpen(key)) ?? "";
    static string[] Cars() => [.. UserDetails.Instance!.OwnedCarKeys];
    static string Papers(string car) => CarJsonHandler.TryReadRawCarSaveJson(car, out string? json) ? json! : "";
    static bool HasAgreed() => UserDetails.Instance!.OpenDeals.Exists(static deal => deal.IsSale);
    static string Purse() => $"{CurrencyManager.Cash}";
    static bool IsOnline() => APIManager.IsProfileReady && APIManager.IsRealtimeReady;

    static bool IsAtRest() => IsOnline() && UserDetails.Instance is { OpenDeals.Count: 0, OpenStakes.Count: 0 } && HasToldAll();

    /// <summary>
    /// The book is looked up by the user id, so the account must be known. IsAtRest therefore asks
    /// IsOnline first.
    /// </summary>
    static bool HasToldAll() => UserDetails.Instance is { } player && player.Books[player.Account.UserId!].Wishes.Count == 0 && Ledger.Unheard == default;

    /// <summary>Returns when it is saved. What is lost with a game that dies a moment earlier does not count as earned.</summary>
    int Earn(Seat seat, int cash)
    {
        int sum = seat.Game.Ask(EarnNow, cash);
        Run(5);
        return sum;
    }

    /// <summary>
    /// The listing needs the server's id of the car, which is found by name among the dealer's cars
    /// after the upload.
    /// </summary>
    static async Task<string> Offer(Caller dealer, string car, int price)
    {
        await dealer.Post("/users/me/cars", new { cars = new[] { new { car_name = car, car_data = anyCar } } });
        string id = (await dealer.Get("/users/me/cars")).AsArray().First(one => one!["car_name"]!.GetValue<string>() == car)!["id"]!.GetValue<string>();
        return (await dealer.Post("/marketplace/listings", new { user_car_id = id, price }))["listing_id"]!.GetValue<string>();
    }

    // ---- what happens to a player

    static void Start(Seat seat)
    {
        seat.Game.Do(static (string[] words) =>
        {
            (Storage.DataFolder, APIManager.ServerAddress) = (words[0], words[1]);
            new SceneObject("Account").Add<APIManager>();
            new SceneObject("News").Add<NotificationManager>();
        }, [seat.Folder, seat.Wire.Address]);
    }

    static string Kill(Seat seat)
    {
        // Begins a new game without quitting the old one, so what was not yet saved is lost.
        seat.Game.Begin();
        Start(seat);
        return $"the game of {seat.Id} is killed";
    }

    static string Cut(Seat seat)
    {
        seat.Wire.IsCut = true;
        return $"{seat.Id} is cut off";
    }

    static string Deafen(Seat seat)
    {
        seat.Wire.IsDeaf = true;
        return $"{seat.Id} hears no answers";
    }

    string StartServerAnew()
    {
        Wait(async () => { await Restart(); return true; });
        return "the server starts anew";
    }

    // ---- time, and the server's database

    void Run(int frames)
    {
        // A frame counts as 1/60 s for the game but takes little more than the sleep, which leaves
        // time to the server and the network.
        for (int i = 0; i < frames; i++)
        {
            foreach (var seat in seats) seat.Game.Do(static () => GameLoop.Step(1 / 60f));
            Thread.Sleep(1);
        }
    }

    void Until(Func<bool> isSo, string what)
    {
        // The condition is checked before each frame and the deadline after it, so something
        // already true costs no frame.
        for (var end = DateTime.UtcNow.AddSeconds(60); !isSo(); Run(1))
            Assert.True(DateTime.UtcNow < end, $"not so: {what}; " + string.Join(" and ", seats.Select(seat =>
                $"{seat.Game.Ask(Purse)} and {seat.Game.Ask(Cars).Length} cars for {(seat.Id.Length > 0 ? CashOf(seat.Id) : 0)}")));
    }

    T Wait<T>(Func<Task<T>> deed)
    {
        var done = Task.Run(deed);
        while (!done.IsCompleted) Run(1);
        // GetResult throws the deed's own exception instead of an AggregateException around it.
        return done.GetAwaiter().GetResult();
    }

    /// <summary>
    /// Read straight from the database, so a cut wire does not disturb it. The user must exist,
    /// otherwise the cast fails.
    /// </summary>
    long CashOf(string user) => (long)Write($"SELECT cash FROM users WHERE id = '{user}'")!;

    public void Dispose()
    {
        foreach (var seat in seats)
        {
            seat.Game.Dispose();
            seat.Wire.Dispose();
            Folders.Remove(seat.Folder);
        }
    }
}
