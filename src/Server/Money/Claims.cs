using Kestrava.Server.Data;

namespace Kestrava.Server.Money;

/// <param name="Note">what the other devices need to go on from there</param>
sealed record Claim(string Name, string Note);

/// <summary>What pays an account once, on whichever of its devices: a finished task, an achievement, a gift beside the road, the reward of a day.</summary>
static class Claims
{
    const int Most = 10_000, LongestText = 80; // of one player, who gains a dozen on a busy day
    const int MostBefore = 1000; // three times what there is on the road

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
    /// What nobody asks for: a car that was sold, and what was paid before there was an account. A name that is none costs nobody his money: it is left out.
    /// </summary>
    public static async Task Keep(Change change, string user, List<string?> names)
    {
        foreach (string? name in names.Where(static name => name is { Length: > 0 and <= LongestText }).Take(MostBefore))
            await change.Run($"INSERT INTO claims (player, name, note, paid_at) VALUES ({user}, {name}, '', {Moment.Now}) ON CONFLICT DO NOTHING");
        await Count(change, user);
    }

    /// <summary>The oldest crates, rewards of days and tasks make room: hardly one of them can come again.</summary>
    static async Task Count(Change change, string user)
    {
        long tooMany = await change.Number($"SELECT count(*) FROM claims WHERE player = {user}") - Most;
        if (tooMany > 0 && await change.Run($"""
            DELETE FROM claims WHERE player = {user} AND name IN
                (SELECT name FROM claims WHERE player = {user} AND (note <> '' OR name LIKE 'task/%' OR name LIKE 'bonus/%')
                ORDER BY paid_at LIMIT {tooMany})
            """) < tooMany) throw new Refused(400, "These are too many claims.");
    }

    /// <summary>A note stands for those before it whose names differ only in the date or number at their end.</summary>
    public static Task<List<Claim>> Read(Change change, string user) => change.All($"""
        SELECT name, note FROM claims WHERE player = {user}
        AND (note = '' OR (rtrim(name, '0123456789-'), paid_at) IN
            (SELECT rtrim(name, '0123456789-'), max(paid_at) FROM claims WHERE player = {user} AND note <> '' GROUP BY rtrim(name, '0123456789-')))
        """, row => new Claim(row.GetString(0), row.GetString(1)));
}
