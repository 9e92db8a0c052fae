using System.Security.Cryptography;
using System.Text;
using Kestrava.Realtime.Udp;
using Kestrava.Server.Data;

namespace Kestrava.Server.Rooms;

/// <summary>
/// Proves to a room, without a question to the database, that a player may enter it now. Signed with a key that only servers know; from the same
/// key comes the one that hides what this player and the room say to each other, so each ticket opens only once.
/// </summary>
sealed class Ticket(byte[] key)
{
    static readonly TimeSpan life = TimeSpan.FromSeconds(30);

    readonly Dictionary<string, long> used = []; // and until when they were good

    public static Task<Ticket> LoadKey(Database database) => database.Write(async change =>
    {
        await change.Run($"INSERT INTO secrets (name, value) VALUES ('tickets', {RandomNumberGenerator.GetHexString(64)}) ON CONFLICT DO NOTHING");
        string? key = await change.Text($"SELECT value FROM secrets WHERE name = 'tickets'");
        return new Ticket(Convert.FromHexString(key!));
    });

    /// <summary>Neither text may hold blanks.</summary>
    public string Write(string room, string user)
    {
        string text = $"{room} {user} {DateTimeOffset.UtcNow.Add(life).ToUnixTimeSeconds()} {RandomNumberGenerator.GetHexString(16)}";
        return $"{text} {Convert.ToHexString(Digest("ticket", text))}";
    }

    /// <summary>Called by one thread.</summary>
    public RoomHost.Admission? Read(string ticket)
    {
        if (ticket.Split(' ') is not [var room, var user, var until, var once, var signature]) return null;
        string expected = Convert.ToHexString(Digest("ticket", $"{room} {user} {until} {once}"));
        if (!CryptographicOperations.FixedTimeEquals(Encoding.UTF8.GetBytes(expected), Encoding.UTF8.GetBytes(signature))) return null;
        long now = DateTimeOffset.UtcNow.ToUnixTimeSeconds(), end = long.Parse(until);
        foreach (string old in used.Where(old => old.Value < now).Select(old => old.Key).ToList()) used.Remove(old);
        return end >= now && used.TryAdd(ticket, end) ? new(room, user, KeyFor(ticket)) : null;
    }

    /// <summary>What is said under this ticket can be read only with it.</summary>
    public byte[] KeyFor(string ticket) => Digest("datagrams", ticket);

    byte[] Digest(string purpose, string text) => HMACSHA256.HashData(key, Encoding.UTF8.GetBytes($"{purpose} {text}"));
}
