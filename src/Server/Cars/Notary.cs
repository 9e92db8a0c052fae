using Kestrava.Server.Accounts;
using Kestrava.Server.Data;

namespace Kestrava.Server.Cars;

/// <summary>
/// Two players who sell a car from hand to hand may lose each other in the middle. What the first of them says here about their deal holds for both.
/// </summary>
sealed class Notary(Database database)
{
    const int DealsPerMinute = 30; // of one player; nobody shakes hands so often

    readonly Throttle deals = new(DealsPerMinute, TimeSpan.FromMinutes(1));

    public Task<bool> Decide(Player player, string deal, bool cameAbout) => database.Write(async change =>
    {
        if (!deals.Allows(player.Id)) throw new Refused(503, "Too many deals. Please wait a minute.");
        await change.Run($"INSERT INTO deals (id, came_about) VALUES ({Limits.Id(deal)}, {(cameAbout ? 1 : 0)}) ON CONFLICT DO NOTHING");
        return await change.Number($"SELECT came_about FROM deals WHERE id = {deal}") == 1;
    });
}
