using System.Globalization;

namespace Kestrava.Server;

sealed record Profile(string UserId, string Username);
sealed record Token(string AccessToken, DateTime ExpiresAt);

/// <summary>Who is who: login by device, and tokens.</summary>
sealed class Accounts(Database database)
{
    const int ShortestDeviceId = 16, LongestDeviceId = 128, LongestName = 24;
    static readonly TimeSpan tokenLife = TimeSpan.FromHours(2); // a game renews it when less than two minutes are left

    /// <summary>The device's secret names the account; a new one opens an account.</summary>
    public Task<(Profile Profile, Token Token, bool IsNew)> LogIn(string? deviceId, string? name) => database.Write(async change =>
    {
        if (deviceId is not { Length: >= ShortestDeviceId and <= LongestDeviceId }) throw new Refused(400, "This device has no valid identity.");
        string device = Secrets.Hash(deviceId);
        bool isNew = await change.Run($"""
            INSERT INTO users (id, name, device_hash, created_at)
            VALUES ({Secrets.NewId()}, {Tidy(name)}, {device}, {Write(DateTime.UtcNow)}) ON CONFLICT (device_hash) DO NOTHING
            """) == 1;
        var profile = await Find(change, device);
        return (profile!, await Issue(change, profile!.UserId), isNew);
    });

    /// <summary>A refusal here logs the player out for good: trouble of ours must answer 500 and above.</summary>
    public Task<Token> Renew(string? deviceId) => database.Write(async change =>
    {
        var profile = await Find(change, Secrets.Hash(deviceId ?? "")) ?? throw new Refused(401, "This device has no account.");
        return await Issue(change, profile.UserId);
    });

    /// <summary>The player behind a token, or null.</summary>
    public Task<string?> Recognise(string token) => database.Read(change => change.First(
        $"SELECT user_id FROM sessions WHERE token_hash = {Secrets.Hash(token)} AND expires_at > {Write(DateTime.UtcNow)}", row => row.GetString(0)));

    static Task<Profile?> Find(Change change, string device) => change.First(
        $"SELECT id, name FROM users WHERE device_hash = {device}", row => new Profile(row.GetString(0), row.GetString(1)));

    static async Task<Token> Issue(Change change, string user)
    {
        var token = new Token(Secrets.NewToken(), DateTime.UtcNow + tokenLife);
        await change.Run($"DELETE FROM sessions WHERE user_id = {user} AND expires_at < {Write(DateTime.UtcNow)}");
        await change.Run($"INSERT INTO sessions (token_hash, user_id, expires_at) VALUES ({Secrets.Hash(token.AccessToken)}, {user}, {Write(token.ExpiresAt)})");
        return token;
    }

    static string Tidy(string? name)
    {
        string tidy = string.Concat((name ?? "").Where(letter => !char.IsControl(letter))).Trim();
        return tidy.Length switch { 0 => "Driver", > LongestName => tidy[..LongestName], _ => tidy };
    }

    static string Write(DateTime time) => time.ToString("yyyy-MM-ddTHH:mm:ss.fffZ", CultureInfo.InvariantCulture); // sorts as time does
}
