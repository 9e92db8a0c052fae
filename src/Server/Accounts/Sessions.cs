using Kestrava.Server.Data;

namespace Kestrava.Server.Accounts;

/// <param name="LoginAt">stays the same when the game renews its token by itself</param>
sealed record Token(string AccessToken, DateTime ExpiresAt, DateTime LoginAt);

/// <summary>Tokens: who holds one is that player, for two hours.</summary>
sealed class Sessions(Database database, Settings settings)
{
    static readonly TimeSpan life = TimeSpan.FromHours(2); // a game renews it when less than two minutes are left
    static readonly TimeSpan youth = TimeSpan.FromMinutes(1);

    readonly Throttle questions = new(settings.RequestsPerSecond, TimeSpan.FromSeconds(1));

    /// <summary>The player behind a token, or null. However many tokens he has, he asks no more often than a game does.</summary>
    public async Task<string?> Recognise(string token)
    {
        string? user = await database.Read(change =>
            change.Text($"SELECT user_id FROM sessions WHERE token_hash = {Secrets.Hash(token)} AND expires_at > {Moment.Now}"));
        return user is null || questions.Allows(user) ? user : throw new Refused(503, "Too much at once. Please wait a moment.");
    }

    /// <summary>When the game with this token logged in: the newest login has the account.</summary>
    public Task<string?> LoginOf(string token) => database.Read(change =>
        change.Text($"SELECT logged_in_at FROM sessions WHERE token_hash = {Secrets.Hash(token)}"));

    /// <summary>
    /// What lasts longer than a token takes one that was opened just now. A game that hears so renews its own with the secret of the device, and asks
    /// again; whoever has only found a token cannot.
    /// </summary>
    public static async Task AskForYoung(Change change, string token)
    {
        if (await change.Number($"SELECT count(*) FROM sessions WHERE token_hash = {Secrets.Hash(token)} AND expires_at > {Moment.After(life - youth)}") == 0)
            throw Over();
    }

    /// <summary>Whether a player wrote this himself, though somebody else brings it.</summary>
    public static async Task<bool> HasSigned(Change change, string user, string text, string signature) =>
        (await change.All($"SELECT token_hash FROM sessions WHERE user_id = {user}", static row => row.GetString(0)))
            .Exists(known => Secrets.Sign(known, text) == signature);

    public static Refused Over() => new(401, "Please log in again.");

    /// <param name="loginAt">of a game that goes on; null for one that logs in</param>
    public static async Task<Token> Open(Change change, string user, DateTime? loginAt = null)
    {
        string token = Secrets.NewToken(), end = Moment.After(life), login = Moment.Now;
        if (loginAt is { } before && string.CompareOrdinal(Moment.Write(before), login) < 0) login = Moment.Write(before);
        await change.Run($"DELETE FROM sessions WHERE user_id = {user} AND expires_at < {Moment.Now}");
        await change.Run($"INSERT INTO sessions (token_hash, user_id, expires_at, logged_in_at) VALUES ({Secrets.Hash(token)}, {user}, {end}, {login})");
        return new(token, Moment.Read(end), Moment.Read(login));
    }
}
