using System.Globalization;
using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Money;
using Kestrava.Server.Notifications;

namespace Kestrava.Server.Cars;

/// <summary>
/// Two players who sell a car from hand to hand may lose each other in the middle. What the first of them says here about their deal holds for both, and
/// when it comes about, the price moves with the same word.
/// </summary>
sealed class Notary(Database database, Channels channels)
{
    const int LongestDeal = 100; // letters
    const int DealsPerMinute = 30; // of one player; nobody shakes hands so often

    readonly Throttle deals = new(DealsPerMinute, TimeSpan.FromMinutes(1));

    public async Task<bool> Decide(Player player, string deal, bool cameAbout)
    {
        if (!deals.Allows(player.Id)) throw new Refused(503, "Too many deals. Please wait a minute.");
        var terms = Read(deal);
        var (isNews, isDone) = await database.Write(async change =>
        {
            bool isNew = terms is not null && (!cameAbout || await Sessions.HasSigned(change, terms.Seller, terms.Text, terms.Signature))
                && await change.Run($"INSERT INTO deals (id, came_about) VALUES ({deal}, {(cameAbout ? 1 : 0)}) ON CONFLICT DO NOTHING") == 1;
            if (isNew && cameAbout)
            {
                await Purse.PayForCar(change, player.Id, terms!.Seller, terms.Price);
                await Garages.HandOver(change, terms.Car, terms.Seller, player.Id, terms.Signature);
            }
            return (isNew && cameAbout, await change.Number($"SELECT came_about FROM deals WHERE id = {deal}") == 1);
        });
        if (isNews) channels.Tell(new(terms!.Seller, "car_sold", null));
        return isDone;
    }

    sealed record Terms(string Seller, long Price, string Car, string Text, string Signature);

    /// <summary>
    /// The seller wrote into its name what both agreed on, and signed it: "seller-price-car-number-signature". So neither can tell another price here, and
    /// nobody can sell another's car. What is no such name never came about.
    /// </summary>
    static Terms? Read(string deal) => deal.Length <= LongestDeal && deal.Split('-') is [var seller, var price, .. { Length: > 0 } car, _, var signature]
        && long.TryParse(price, NumberStyles.None, CultureInfo.InvariantCulture, out long cash)
        ? new(seller, cash, string.Join('-', car), deal[..deal.LastIndexOf('-')], signature) : null;
}
