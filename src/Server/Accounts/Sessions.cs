using Kestrava.Server.Data;

namespace Kestrava.Server.Accounts;

sealed record Token(string AccessToken, DateTime ExpiresAt);

/// <summary>Tokens: who holds one is that player, for two hours.</summary>
sealed class Sessions(Database database)
{
    static readonly TimeSpan life = TimeSpan.FromHours(2); // a game renews it when less than two minutes are left

    /// <summary>The player behind a token, or null.</summary>
    public Task<string?> Recognise(string token) => database.Read(change =>
        change.Text($"SELECT user_id FROM sessions WHERE token_hash = {Secrets.Hash(token)} AND expires_at > {Moment.Now}"));

    public static async Task<Token> Open(Change change, string user)
    {
        string token = Secrets.NewToken(), end = Moment.After(life);
        await change.Run($"DELETE FROM sessions WHERE user_id = {user} AND expires_at < {Moment.Now}");
        await change.Run($"INSERT INTO sessions (token_hash, user_id, expires_at) VALUES ({Secrets.Hash(token)}, {user}, {end})");
        return new(token, Moment.Read(end));
    }
}
