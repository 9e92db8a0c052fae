using Kestrava.Server.Data;

namespace Kestrava.Server.Cars;

/// <summary>
/// Two players who sell a car from hand to hand may lose each other in the middle. What the first of them says here about their deal holds for both.
/// </summary>
sealed class Notary(Database database)
{
    public Task<bool> Decide(string deal, bool cameAbout) => database.Write(async change =>
    {
        await change.Run($"INSERT INTO deals (id, came_about) VALUES ({Limits.Id(deal)}, {(cameAbout ? 1 : 0)}) ON CONFLICT DO NOTHING");
        return await change.Number($"SELECT came_about FROM deals WHERE id = {deal}") == 1;
    });
}
