using System.Globalization;
using System.Security.Cryptography;
using System.Text.Json.Serialization;
using Kestrava.Server.Data;

namespace Kestrava.Server.Accounts;

/// <summary>Player accounts: login by device or by password, and the profile that others see.</summary>
sealed class AccountBook(Database database)
{
    const int ShortestDeviceId = 16, LongestDeviceId = 128;
    const int ShortestPassword = 8, LongestPassword = 200, LongestEmail = 200;
    public const int OpeningCash = 40_000; // the same as an offline game starts with
    const int PasswordsPerMinute = 5; // per email and IP address, so that a stranger's guesses do not lock the owner out
    const int NewAccountsPerHour = 100; // per IP address

    readonly Throttle guesses = new(PasswordsPerMinute, TimeSpan.FromMinutes(1)), openings = new(NewAccountsPerHour, TimeSpan.FromHours(1));

    // ---- login

    /// <summary>Logs in with the device's secret id. An unknown device gets a new account.</summary>
    public Task<Login> LogIn(string place, string? deviceId, string? name) => database.Write(async change =>
    {
        string device = Device(deviceId);
        await change.TakeTurn(Convert.ToInt64(device[..15], 16)); // a game retries when the response is lost, and must not get a second account
        string? user = await Find(change, device);
        bool isNew = user is null;
        user ??= await Register(change, place, device, name);
        return await Welcome(change, user, "device", isNew);
    });

    /// <summary>
    /// Logs in by email and password. An address without an account registers one: this device's account gets the password, or a new account is created.
    /// </summary>
    public async Task<Login> LogIn(string place, string? deviceId, string? email, string? password, string? name)
    {
        string device = Device(deviceId);
        var (address, secret) = Credentials(email, password);
        if (!guesses.Allows($"{place} {address}")) throw new Refused(429, "Too many attempts. Please wait a minute.");
        var known = (await database.Read(change => change.All(
            $"SELECT id, password FROM users WHERE email = {address}", row => (Id: row.GetString(0), Password: row.GetString(1))))).FirstOrDefault();
        if (known.Id is not null)
        {
            if (!await Passwords.Fits(secret, known.Password)) throw new Refused(403, "This address and password do not fit together.");
            return await database.Write(async change =>
            {
                await Hand(change, device, known.Id);
                return await Welcome(change, known.Id, "password", isNew: false);
            });
        }
        string kept = await Passwords.Hash(secret);
        return await database.Write(async change =>
        {
            string? user = await change.Text($"SELECT users.id FROM users JOIN devices ON user_id = users.id WHERE hash = {device} AND email IS NULL");
            bool isNew = user is null;
            user ??= await Register(change, place, device, name);
            await Protect(change, user, address, kept);
            return await Welcome(change, user, "password", isNew);
        });
    }

    /// <summary>Adds email and password to an account that was tied to a device, so that it can be used from any device.</summary>
    public async Task<Login> Upgrade(Player player, string? email, string? password)
    {
        var (address, secret) = Credentials(email, password);
        string kept = await Passwords.Hash(secret);
        return await database.Write(async change =>
        {
            await Sessions.AskForYoung(change, player.Token);
            await Protect(change, player.Id, address, kept);
            return await Welcome(change, player.Id, "password", isNew: false);
        });
    }

    /// <summary>A game that is refused here logs the player out for good, so our own failures must answer 500 or above.</summary>
    public Task<Token> Renew(string? deviceId, DateTime? loginAt) => database.Write(async change =>
        await Sessions.Open(change, await Find(change, Device(deviceId)) ?? throw new Refused(401, "This device has no account."), loginAt));

    static string Device(string? id) => id is { Length: >= ShortestDeviceId and <= LongestDeviceId }
        ? Secrets.Hash(id) : throw new Refused(400, "This device has no valid identity.");

    static (string Email, string Password) Credentials(string? email, string? password)
    {
        email = Limits.Text(email?.Trim().ToLowerInvariant(), LongestEmail, "The address");
        if (email.Split('@') is not [{ Length: > 0 }, { Length: > 2 }]) throw new Refused(400, "This is no address of mail.");
        if (password is not { Length: >= ShortestPassword and <= LongestPassword })
            throw new Refused(400, $"A password needs {ShortestPassword} to {LongestPassword} characters.");
        return (email, password);
    }

    static Task<string?> Find(Change change, string device) => change.Text($"SELECT user_id FROM devices WHERE hash = {device}");

    static async Task Hand(Change change, string device, string user) => await change.Run(
        $"INSERT INTO devices (hash, user_id) VALUES ({device}, {user}) ON CONFLICT (hash) DO UPDATE SET user_id = excluded.user_id");

    /// <summary>Sets email and password and ends all sessions. The player's own games renew theirs unnoticed with the device's secret.</summary>
    static async Task Protect(Change change, string user, string email, string password)
    {
        if (await change.Text($"SELECT id FROM users WHERE email = {email} AND id <> {user}") is not null)
            throw new Refused(409, "This address has an account already.");
        if (await change.Run($"UPDATE users SET email = {email}, password = {password} WHERE id = {user} AND email IS NULL") == 0)
            throw new Refused(409, "This account has a password already.");
        await change.Run($"DELETE FROM sessions WHERE user_id = {user}");
    }

    async Task<string> Register(Change change, string place, string device, string? wish)
    {
        if (!openings.Allows(place)) throw new Refused(503, "Too many new players from your network. Please try again later.");
        database.AskForRoom();
        string user = Secrets.NewId(), name = await FreeName(change, PlayerName(wish) ?? "Driver");
        await change.Run($"""
            INSERT INTO users (id, name, name_key, picture, is_funded, cash, gold, gem, xp, created_at, last_login_at)
            VALUES ({user}, {name}, {Key(name)}, {RandomNumberGenerator.GetInt32(Limits.FirstPictures)}, 0, {OpeningCash}, 0, 0, 0, {Moment.Now}, {Moment.Now})
            """);
        await Hand(change, device, user);
        return user;
    }

    static async Task<Login> Welcome(Change change, string user, string way, bool isNew)
    {
        await change.Run($"UPDATE users SET last_login_at = {Moment.Now} WHERE id = {user}");
        var profile = await Read(change, user);
        return new(way, user, profile.Username, profile.SelectedProfilePictureId, await Sessions.Open(change, user), isNew, await Start(change, profile));
    }

    // ---- profile

    public Task<Profile> Show(string user) => database.Read(change => Read(change, user));
    public Task<Startup> Start(string user) => database.Read(async change => await Start(change, await Read(change, user)));

    /// <summary>Values that are null stay unchanged.</summary>
    public Task<Profile> Edit(string user, string? name, int? picture) => database.Write(async change =>
    {
        if (picture is not null)
            await change.Run($"UPDATE users SET picture = {Limits.Between(picture.Value, 0, Limits.HighestPicture, "The picture")} WHERE id = {user}");
        if (name is not null)
        {
            string tidy = PlayerName(name) ?? throw new Refused(400, "This is not a valid name.");
            if (await change.Text($"SELECT id FROM users WHERE name_key = {Key(tidy)} AND id <> {user}") is not null)
                throw new Refused(409, "This name is taken.");
            await change.Run($"UPDATE users SET name = {tidy}, name_key = {Key(tidy)} WHERE id = {user}");
        }
        return await Read(change, user);
    });

    /// <summary>Keeps only characters that the game lets players type: with a Cyrillic А, two players could have names that look the same.</summary>
    static string? PlayerName(string? wish) =>
        Limits.Name(string.Concat((wish ?? "").Where(static letter => char.IsAsciiLetterOrDigit(letter) || letter is '-' or '.' or '_')));

    /// <summary>Names that differ only in upper and lower case count as the same.</summary>
    public static string Key(string name) => name.ToLowerInvariant();

    static async Task<string> FreeName(Change change, string wish)
    {
        string name = wish;
        for (int digits = 2; await change.Text($"SELECT id FROM users WHERE name_key = {Key(name)}") is not null; digits = Math.Min(digits + 1, 8))
            name = string.Create(CultureInfo.InvariantCulture, $"{Limits.Name(wish, longest: 16 - digits)}{Random.Shared.Next((int)Math.Pow(10, digits))}");
        return name;
    }

    static async Task<Profile> Read(Change change, string user) => (await change.First($"""
        SELECT id, name, picture, email, cash, gold, gem, xp, created_at FROM users WHERE id = {user}
        """, row => new Profile(row.GetString(0), row.GetString(1), row.GetInt32(2), row.GetText(3), false,
            row.GetInt64(4), row.GetInt64(5), row.GetInt64(6), row.GetInt64(7), row.GetTime(8))))!;

    static async Task<Startup> Start(Change change, Profile profile) =>
        new(profile, await Notifications.Inbox.Read(change, profile.UserId), (int)await Social.Presence.CountOnline(change, profile.UserId),
            await Money.Claims.Read(change, profile.UserId));
}

record Profile(string UserId, string Username, int SelectedProfilePictureId, string? Email, bool IsGuest,
    long Cash, long Gold, long Gem, long Xp, DateTime CreatedAt);

/// <summary>The profile, and what else a game needs at startup.</summary>
sealed record Startup([property: JsonIgnore] Profile Profile, List<Notifications.Notification> Notifications, int OnlinePlayerCount,
    List<Money.Claim> Claims) : Profile(Profile);

sealed record Login(string LoginType, string UserId, string Username, int SelectedProfilePictureId, Token Token, bool IsNewUser, Startup Startup);
