/*
 * Plays sixty slices of ten minutes each and fails if the player runs out of fuel money, waits too
 * long for something to buy, or ends with too few cars, too many, or too much idle cash. In each
 * slice Earn pays out rewards, the upkeep is taken, and Spend is called until it finds nothing or
 * the loop ends. The present car and the set of its upgrades are shared state: Spend changes them,
 * and NextCar and the prices of upgrades depend on them. Each slice adds a row to a table, which
 * Draw turns into a picture.
 */
using System.Text;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Driving.Detectors;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Tests.Economy;

/// <summary>
/// Simulates ten hours of a player with the game's real tables, who drifts, drives events, opens free crates and buys what they can afford. The curves are
/// written to <c>artifacts/economy</c>.
/// </summary>
public sealed class TenHoursTests : PlayerWithMoney
{
    // the player's habits; everything that it pays and costs comes from the tables
    const int Slice = 10, Slices = 60;                     // minutes
    /// <summary>
    /// The points grow in a straight line: slice 0 has combos of 900, and slice 59 has combos of
    /// 900 + 60 * 59 = 4440.
    /// </summary>
    const int Combos = 8, FirstCombo = 900, BetterCombo = 60; // in a slice; points; more points with each slice
    const int Upkeep = 260;                                // cash in a slice: half a tank, and a wash now and then
    const int CrateEvery = 24;                             // slices

    readonly EventPlan[] events = [.. EventPlan.ReadAll().Where(plan => plan.Fee == 0)];
    DriftDetector drift = null!;
    readonly StringBuilder curve = new("minutes,cash,gold,gems,level,cars,upgrades,bought\n");
    /// <summary>
    /// Holds the upgrades of the present car, so it is emptied when the car changes and the
    /// upgrades column of the curve counts from 0 again.
    /// </summary>
    readonly HashSet<StoreItem> steps = [];
    CarScriptableData car = null!;
    int starsWon;

    static int Level => ProgressionManager.GetLevelForXp(Player.Progress.Xp);

    void Earn(int slice)
    {
        for (int i = 0; i < Combos; i++) new Reward(drift.GetComboCashPreview(FirstCombo + BetterCombo * slice), 0, 0, 40).Apply();
        // All events give their first star before any gives its second. With 4 events and 5 stars
        // won, this takes event 1 and its star 1 + 5 / 4 = 2; the index is read before the count
        // goes up.
        if (starsWon < events.Length * 3) events[starsWon % events.Length].RewardOf(1 + starsWon++ / events.Length).Apply(); // one star after the other
        if (slice % CrateEvery == 0)
        {
            // No real hours pass in the simulation, so the waiting time for the next free crate
            // has to be removed by hand.
            CrateService.GetOrCreateCrateInventory().NextFreeClaimUtc.Clear();
            CrateService.TryClaimFree(References.CrateDatabase!.Get("junkyard"), out _, out _);
        }
    }

    /// <summary>Buys a better car if possible, else the cheapest upgrade for the present one.</summary>
    string Spend()
    {
        int level = Level;
        var better = NextCar();
        // TrySpend takes the money, so it must stand behind the other conditions.
        if (better is not null && better.store!.requiredLevel <= level && better.store.GetPrice().TrySpend())
        {
            CarOwnershipManager.AcquireCar(better);
            car = better;
            steps.Clear();
            return better.carName;
        }
        var step = References.UpgradeDatabase!.allUpgrades.OfType<UpgradeDefinition>().SelectMany(upgrade => upgrade.tiers)
            .Where(tier => tier?.store is { } item && !steps.Contains(item))
            .Select(tier => (tier!.store, Economy: tier.TryGetEconomy(car.store!.tier, out var cost) ? cost : null))
            .Where(step => step.Economy is { currency: CurrencyType.Cash, price: > 0 } cost && cost.requiredLevel <= level)
            .OrderBy(step => step.Economy!.price).FirstOrDefault();
        // When no tier fits, FirstOrDefault gives a pair of nulls, which the first check catches.
        // If the cheapest tier is too dear, so are the others, and the empty text tells the caller
        // to stop.
        if (step.Economy is null || !new CurrencyAmount(step.Economy.price, CurrencyType.Cash).TrySpend()) return "";
        steps.Add(step.store!);
        return step.store!.displayName;
    }

    /// <summary>
    /// Looks for a higher tier than that of the present car and takes the cheapest there; null
    /// means that no such car is sold for cash.
    /// </summary>
    CarScriptableData? NextCar() => Content.Cars.Cars.OfType<CarScriptableData>()
        .Where(model => model.store is { currency: CurrencyType.Cash, price: > 0 } item && item.tier > car.store!.tier).MinBy(model => model.store!.price);

    [Fact]
    public void Income_and_prices_stay_balanced_over_ten_hours_of_play()
    {
        (car, drift) = (Model("hatch"), new SceneObject("Car").Add<DriftDetector>());
        Assert.True(car.store!.GetPrice().TrySpend());
        CarOwnershipManager.AcquireCar(car);
        int longestWait = 0, wait = 0, cars = 1;
        for (int slice = 0; slice < Slices; slice++)
        {
            Earn(slice);
            // Fuel is paid after earning and before shopping, so purchases cannot use up the
            // upkeep of their own slice.
            Assert.True(CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, Upkeep, queueServerDelta: false), "the driver cannot pay for fuel");
            var bought = new List<string>();
            for (string thing = Spend(); thing.Length > 0 && bought.Count < 3; thing = Spend()) bought.Add(thing);
            wait = bought.Count > 0 ? 0 : wait + Slice;
            // Six slices in a row without a purchase make 60 minutes and still pass; a seventh
            // fails the test.
            longestWait = Math.Max(longestWait, wait);
            cars = Player.OwnedCarKeys.Count;
            curve.AppendLine($"{(slice + 1) * Slice},{CurrencyManager.Cash},{CurrencyManager.Gold},{CurrencyManager.Gem},"
                + $"{Level},{cars},{steps.Count},{string.Join(" + ", bought)}");
        }
        // Both curves are written before the balance is judged, so they can be looked at when one
        // of the checks below fails.
        Write("ten-hours.csv", curve.ToString());
        Write("ten-hours.svg", Draw(curve.ToString()));
        Assert.True(longestWait <= 60, $"{longestWait} minutes without anything to buy\n{curve}");
        Assert.InRange(cars, 4, 12);
        int next = NextCar()?.store!.price ?? int.MaxValue;
        // With no car left to buy, next is int.MaxValue; the long factor keeps the doubling from
        // overflowing, and the check then passes.
        Assert.True(CurrencyManager.Cash < next * 2L, $"{CurrencyManager.Cash} lie about, and the next car costs {next}\n{curve}");
    }

    /// <summary>Cash over the hours, and a line for every new car.</summary>
    static string Draw(string table)
    {
        var rows = table.Split('\n', StringSplitOptions.RemoveEmptyEntries).Skip(1).Select(row => row.Split(','))
            .Select(row => (Minute: int.Parse(row[0]), Cash: int.Parse(row[1]), Cars: row[5])).ToArray();
        float most = rows.Max(row => row.Cash);
        // Ten hours are 1200 units wide. Height is turned round because y grows downwards in SVG:
        // no cash lies at 400, half of the highest amount at 210 and the highest at 20.
        string line = string.Join(' ', rows.Select(row => FormattableString.Invariant($"{row.Minute * 2},{400 - 380 * row.Cash / most:0}")));
        var cars = rows.Where((row, i) => i > 0 && rows[i - 1].Cars != row.Cars)
            .Select(row => $"<path d='M{row.Minute * 2} 0V400' stroke='#ff8a3c'/><text x='{row.Minute * 2 + 4}' y='14'>car {row.Cars}</text>");
        return $"<svg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 1210 410' font-family='sans-serif' font-size='13'>{string.Concat(cars)}"
            + $"<polyline points='{line}' fill='none' stroke='#2fa80f' stroke-width='3'/><text x='4' y='30'>cash, up to {most:N0}, in ten hours</text></svg>";
    }

    /// <summary>
    /// Climbs from the folder of the test binaries to the one that holds the solution; if there is
    /// none, nothing is written and the test goes on.
    /// </summary>
    static void Write(string name, string text)
    {
        var root = new DirectoryInfo(AppContext.BaseDirectory);
        while (root is not null && !File.Exists(Path.Combine(root.FullName, "Kestrava.slnx"))) root = root.Parent;
        if (root is null) return;
        string folder = Directory.CreateDirectory(Path.Combine(root.FullName, "artifacts", "economy")).FullName;
        File.WriteAllText(Path.Combine(folder, name), text);
    }
}
