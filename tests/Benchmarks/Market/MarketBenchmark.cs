/*
 * Puts one or more server processes under load and checks their books afterwards. Each public
 * entry chooses database, process count and kills, then blocks on Day. Day starts the servers,
 * logs all customers in, and runs KillAtRandom beside one Trade loop per customer; Trade paces the
 * calls to DoOne, which records each accepted gift or sale through Book. The final balances are
 * compared with those records, so they are read only after trading and killing have both ended.
 */
using System.Diagnostics;

namespace Kestrava.Benchmarks.Market;

/// <summary>
/// Players give each other money and trade cars, all at once, while servers are killed. Afterwards every balance must match the server's answers to the
/// coin, no car may be lost or doubled, and every gift and sale must have been reported to its receiver.
/// </summary>
static class MarketBenchmark
{
    const int Customers = 200;
    const int Rate = 2000; // requests a second
    const double MostWait = 50; // milliseconds for 99 of 100
    const int Kills = 20;

    public static void OnOneMachine() => OnFile(file => Day(new(file, 1), seconds: 20, kills: 0).Wait());
    public static void WithKills() => OnFile(file => Day(new(file, 1), seconds: 60, Kills).Wait());

    public static void OnManyMachines()
    {
        if (Environment.GetEnvironmentVariable("KESTRAVA_POSTGRES") is { } database) Day(new(database, 3), seconds: 60, Kills).Wait();
        else Console.WriteLine("  needs a PostgreSQL: tests/Benchmarks/market starts one");
    }

    static void OnFile(Action<string> day)
    {
        // The day blocks until Day has disposed of its machines, so no server still holds the
        // database file when the folder is deleted.
        var folder = Directory.CreateTempSubdirectory("kestrava-market");
        day(Path.Combine(folder.FullName, "market.db"));
        folder.Delete(recursive: true);
    }

    static async Task Day(Machines machines, int seconds, int kills)
    {
        using var _ = machines;
        machines.StartAll();
        var all = Enumerable.Range(0, Customers).Select(number => new Customer(machines.Ports, number)).ToArray();
        // Everyone must be logged in before trading starts: a gift names its receiver by Id, which
        // is empty until then.
        await Task.WhenAll(all.Select(customer => customer.LogIn()));
        long before = all.Sum(customer => customer.Expected);

        var clock = Stopwatch.StartNew();
        var end = TimeSpan.FromSeconds(seconds);
        var killing = Task.Run(() => KillAtRandom(machines, kills, end));
        int[] deeds = await Task.WhenAll(all.Select((customer, number) => Task.Run(() => Trade(customer, all, new(number), clock, end))));
        // The last step of a kill is a restart that waits for readiness, so afterwards the servers
        // are up again for the checks.
        await killing;

        // Copied before the checks below, whose own requests would otherwise count as load.
        double[] waits = [.. all.SelectMany(customer => customer.Waits).Order()];
        int wrong = 0, cars = 0;
        long after = 0;
        foreach (var customer in all)
        {
            long cash = await customer.Cash();
            after += cash;
            if (cash != customer.Expected) wrong++;
            cars += (await customer.Cars()).Count;
            // Reads until a pass brings no new id: from 5 to 8 known it goes on, from 8 to 8 it
            // stops.
            while (customer.News is var known)
            {
                await customer.ReadNews();
                if (customer.News == known) break;
            }
        }
        Console.WriteLine($"  {machines.Ports.Length} processes, {kills} killed, "
            + $"{all.Sum(customer => customer.Repeats)} requests repeated; half answered within {waits[waits.Length / 2]:0.0} ms");
        // Without kills 2% may be missing: 39,400 answers in 20 s are 1,970 a second, 30 below the
        // plan and within 40. With kills the limit is the whole rate, so the figure is only
        // informative.
        Measure.Tell("requests per second below the planned rate", Math.Max(0, Rate - waits.Length / (double)seconds), "", kills == 0 ? Rate * 0.02 : Rate);
        Measure.Tell("response time, 99th percentile", waits[waits.Length * 99 / 100], "ms", kills == 0 ? MostWait : double.PositiveInfinity);
        Measure.Tell("coins lost or created", Math.Abs(after - before), "", 0);
        Measure.Tell("balances that differ from the server's answers", wrong, "", 0);
        // Each customer registered one car at login, and a sale only moves it to another owner.
        Measure.Tell("cars lost or duplicated", Math.Abs(cars - Customers), "", 0);
        Measure.Tell("gifts and sales without a notification", Math.Abs(deeds.Sum() - all.Sum(customer => customer.News)), "", 0);
    }

    static void KillAtRandom(Machines machines, int kills, TimeSpan end)
    {
        var random = new Random(1);
        for (int i = 0; i < kills; i++)
        {
            // With 20 kills in 60 s each pause is below 3 s. With no kills the loop body, and so
            // this division, is not reached.
            Thread.Sleep(random.Next((int)(end.TotalMilliseconds / kills)));
            int victim = random.Next(machines.Ports.Length);
            machines.Kill(victim);
            machines.Start(victim);
        }
    }

    /// <summary>Trades at this customer's share of the rate. Returns how many of the actions another customer must have been notified of.</summary>
    static async Task<int> Trade(Customer customer, Customer[] all, Random random, Stopwatch clock, TimeSpan end)
    {
        int deeds = 0;
        var pace = TimeSpan.FromSeconds((double)Customers / Rate);
        // Each customer acts every 200 / 2000 = 0.1 s, from a random offset that spreads the load.
        // The schedule advances by the pace and not from the last answer, so a customer held up by
        // a kill catches up without pausing.
        for (var next = pace * random.NextDouble(); next < end; next += pace)
        {
            if (next > clock.Elapsed) await Task.Delay(next - clock.Elapsed);
            if (clock.Elapsed > end) break;
            if (await DoOne(customer, all, random)) deeds++;
        }
        return deeds;
    }

    static async Task<bool> DoOne(Customer customer, Customer[] all, Random random)
    {
        // Of 20 equal chances, one lists a car, one buys, one reads news, five read the balance
        // and twelve send money.
        switch (random.Next(20))
        {
            case 0:
                var own = await customer.Cars();
                if (own.Count > 0)
                    await customer.Call(HttpMethod.Post, "/marketplace/listings",
                        new { user_car_id = own[0]!["id"]!.GetValue<string>(), price = random.Next(1, 9000) });
                return false;
            case 1:
                // all customers want the same three
                var offers = (await customer.Call(HttpMethod.Get, "/marketplace/listings?page_size=3")).Body!["listings"]!.AsArray();
                if (offers.Count == 0) return false;
                var offer = offers[random.Next(offers.Count)]!;
                var bid = new { price = offer["price"]!.GetValue<int>() };
                string counter = $"/marketplace/listings/{offer["listing_id"]!.GetValue<string>()}/buy";
                if ((await customer.Call(HttpMethod.Post, counter, bid)).Status != 200) return false;
                string seller = offer["seller_id"]!.GetValue<string>();
                return Book(customer, all.First(one => one.Id == seller), offer["price"]!.GetValue<int>());
            case 2:
                await customer.ReadNews();
                return false;
            case < 8:
                await customer.Cash();
                return false;
            default:
                var receiver = all[random.Next(all.Length)];
                int amount = random.Next(1, 3000);
                var gift = new { receiver_id = receiver.Id, amount, currency_type = "cash" };
                return (await customer.Call(HttpMethod.Post, "/users/me/send-money", gift)).Status == 200
                    && Book(customer, receiver, amount);
        }
    }

    /// <summary>
    /// The two amounts cancel out, so the sum over all customers stays constant. The result is true
    /// so that callers can return it as a counted deed.
    /// </summary>
    static bool Book(Customer from, Customer to, long amount)
    {
        from.Book(-amount);
        to.Book(amount);
        return true;
    }
}
