using Kestrava.Server.Data;

namespace Kestrava.Server.Money;

/// <param name="Note">what the player's other devices need to continue from there</param>
sealed record Claim(string Name, string Note);

/// <summary>
/// Rewards that an account gets only once, whichever device claims them: a finished task, an achievement, a gift beside the road, a daily reward.
/// </summary>
static class Claims
{
    const int Most = 10_000, LongestText = 80; // per player, who gets a dozen on a busy day
    const int MostBefore = 1000; // three times as many as there are on the road

    public static async Task Take(Change change, string user, Claim claim)
    {
        if (claim.Note.Length > LongestText) throw new Refused(400, "This note is too long.");
        if (await change.Run($"""
            INSERT INTO claims (player, name, note, paid_at)
            VALUES ({user}, {Limits.Text(claim.Name, LongestText, "The claim")}, {claim.Note}, {Moment.Now}) ON CONFLICT DO NOTHING
            """) == 0) throw new Refused(409, "This was paid on another device.");
        await Count(change, user);
    }

    /// <summary>
    /// Records claims that need no payment now: cars that were sold, and rewards from before the account existed. Invalid names are skipped instead of refused,
    /// so that they cost nobody their money.
    /// </summary>
    public static async Task Keep(Change change, string user, List<string?> names)
    {
        foreach (string? name in names.Where(static name => name is { Length: > 0 and <= LongestText }).Take(MostBefore))
            await change.Run($"INSERT INTO claims (player, name, note, paid_at) VALUES ({user}, {name}, '', {Moment.Now}) ON CONFLICT DO NOTHING");
        await Count(change, user);
    }

    /// <summary>Above the limit, the oldest crates, daily rewards and tasks are deleted: hardly any of them can be claimed again.</summary>
    static async Task Count(Change change, string user)
    {
        long tooMany = await change.Number($"SELECT count(*) FROM claims WHERE player = {user}") - Most;
        if (tooMany > 0 && await change.Run($"""
            DELETE FROM claims WHERE player = {user} AND name IN
                (SELECT name FROM claims WHERE player = {user} AND (note <> '' OR name LIKE 'task/%' OR name LIKE 'bonus/%')
                ORDER BY paid_at LIMIT {tooMany})
            """) < tooMany) throw new Refused(400, "These are too many claims.");
    }

    /// <summary>Where names differ only in the date or number at their end, only the newest claim with a note is returned.</summary>
    public static Task<List<Claim>> Read(Change change, string user) => change.All($"""
        SELECT name, note FROM claims WHERE player = {user}
        AND (note = '' OR (rtrim(name, '0123456789-'), paid_at) IN
            (SELECT rtrim(name, '0123456789-'), max(paid_at) FROM claims WHERE player = {user} AND note <> '' GROUP BY rtrim(name, '0123456789-')))
        """, row => new Claim(row.GetString(0), row.GetString(1)));
}
