using Kestrava.Server.Data;

namespace Kestrava.Server.Accounts;

/// <param name="LoginAt">stays the same when the game renews its token by itself</param>
sealed record Token(string AccessToken, DateTime ExpiresAt, DateTime LoginAt);

/// <summary>Access tokens. Whoever holds one acts as that player, for two hours.</summary>
sealed class Sessions(Database database, Settings settings)
{
    static readonly TimeSpan life = TimeSpan.FromHours(2); // a game renews it when less than two minutes are left
    static readonly TimeSpan youth = TimeSpan.FromMinutes(1);

    readonly Throttle questions = new(settings.RequestsPerSecond, TimeSpan.FromSeconds(1));

    /// <summary>The player who owns a token, or null. Requests are limited per player, however many tokens they have.</summary>
    public async Task<string?> Recognise(string token)
    {
        string? user = await database.Read(change =>
            change.Text($"SELECT user_id FROM sessions WHERE token_hash = {Secrets.Hash(token)} AND expires_at > {Moment.Now}"));
        return user is null || questions.Allows(user) ? user : throw new Refused(503, "Too many requests. Please wait a moment.");
    }

    /// <summary>When the game with this token logged in. The newest login takes the account over.</summary>
    public Task<string?> LoginOf(string token) => database.Read(change =>
        change.Text($"SELECT logged_in_at FROM sessions WHERE token_hash = {Secrets.Hash(token)}"));

    /// <summary>
    /// Requires a token issued within the last minute, for changes that outlast a token. A game that is refused renews its token with the device's secret and
    /// retries; somebody who only found a token cannot.
    /// </summary>
    public static async Task AskForYoung(Change change, string token)
    {
        if (await change.Number($"SELECT count(*) FROM sessions WHERE token_hash = {Secrets.Hash(token)} AND expires_at > {Moment.After(life - youth)}") == 0)
            throw Over();
    }

    /// <summary>Whether this player signed the text, even if another player sends it.</summary>
    public static async Task<bool> HasSigned(Change change, string user, string text, string signature) =>
        (await change.All($"SELECT token_hash FROM sessions WHERE user_id = {user}", static row => row.GetString(0)))
            .Exists(known => Secrets.Sign(known, text) == signature);

    public static Refused Over() => new(401, "Please log in again.");

    /// <param name="loginAt">the earlier login when a game renews its token; null for a new login</param>
    public static async Task<Token> Open(Change change, string user, DateTime? loginAt = null)
    {
        string token = Secrets.NewToken(), end = Moment.After(life), login = Moment.Now;
        if (loginAt is { } before && string.CompareOrdinal(Moment.Write(before), login) < 0) login = Moment.Write(before);
        await change.Run($"DELETE FROM sessions WHERE user_id = {user} AND expires_at < {Moment.Now}");
        await change.Run($"INSERT INTO sessions (token_hash, user_id, expires_at, logged_in_at) VALUES ({Secrets.Hash(token)}, {user}, {end}, {login})");
        return new(token, Moment.Read(end), Moment.Read(login));
    }
}
