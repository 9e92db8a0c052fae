using System.Globalization;
using Kestrava.Server.Accounts;
using Kestrava.Server.Data;
using Kestrava.Server.Money;
using Kestrava.Server.Notifications;

namespace Kestrava.Server.Cars;

/// <summary>
/// Settles sales that two players make directly with each other, as their connection may break in the middle. The first of them to report the outcome decides
/// it for both, and a completed sale moves the money in the same transaction.
/// </summary>
sealed class Notary(Database database, Channels channels)
{
    const int LongestDeal = 100; // characters
    const int DealsPerMinute = 30; // per player; nobody trades so often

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
    /// The id of a deal holds the agreed terms, signed by the seller: "seller-price-car-number-signature". So neither side can report another price, and nobody
    /// can sell another player's car. An id of any other form counts as a deal that was not made.
    /// </summary>
    static Terms? Read(string deal) => deal.Length <= LongestDeal && deal.Split('-') is [var seller, var price, .. { Length: > 0 } car, _, var signature]
        && long.TryParse(price, NumberStyles.None, CultureInfo.InvariantCulture, out long cash)
        ? new(seller, cash, string.Join('-', car), deal[..deal.LastIndexOf('-')], signature) : null;
}
