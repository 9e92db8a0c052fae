using System.Globalization;
using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Money;

namespace Kestrava.Server.Cars;

/// <summary>
/// Two players who sell a car from hand to hand may lose each other in the middle. What the first of them says here about their deal holds for both, and
/// when it comes about, the price moves with the same word.
/// </summary>
sealed class Notary(Database database)
{
    const int DealsPerMinute = 30; // of one player; nobody shakes hands so often

    readonly Throttle deals = new(DealsPerMinute, TimeSpan.FromMinutes(1));

    public Task<bool> Decide(Player player, string deal, bool cameAbout) => database.Write(async change =>
    {
        if (!deals.Allows(player.Id)) throw new Refused(503, "Too many deals. Please wait a minute.");
        bool isNew = await change.Run($"INSERT INTO deals (id, came_about) VALUES ({Limits.Id(deal)}, {(cameAbout ? 1 : 0)}) ON CONFLICT DO NOTHING") == 1;
        if (isNew && cameAbout && Read(deal) is var (seller, price)) await Purse.Move(change, player.Id, seller, price, new("cash"));
        return await change.Number($"SELECT came_about FROM deals WHERE id = {deal}") == 1;
    });

    /// <summary>The seller wrote into its name what both agreed on: "seller-price-anything". So neither can tell another price here.</summary>
    static (string Seller, long Price)? Read(string deal) =>
        deal.Split('-') is [{ Length: > 0 } seller, var price, _] && long.TryParse(price, NumberStyles.None, CultureInfo.InvariantCulture, out long cash)
            ? (seller, cash) : null;
}
