using System.Security.Cryptography;
using System.Text;
using Kestrava.Realtime.Udp;
using Kestrava.Server.Data;

namespace Kestrava.Server.Rooms;

/// <summary>Proves to a room, without a question to the database, that a player may enter it now. Signed with a key that only servers know.</summary>
sealed class Ticket(byte[] key)
{
    static readonly TimeSpan life = TimeSpan.FromHours(2); // as long as a token: it also opens the door again after a lost connection

    public static Task<Ticket> LoadKey(Database database) => database.Write(async change =>
    {
        await change.Run($"INSERT INTO secrets (name, value) VALUES ('tickets', {RandomNumberGenerator.GetHexString(64)}) ON CONFLICT DO NOTHING");
        string? key = await change.Text($"SELECT value FROM secrets WHERE name = 'tickets'");
        return new Ticket(Convert.FromHexString(key!));
    });

    public string Write(string room, string user)
    {
        string text = $"{room} {user} {DateTimeOffset.UtcNow.Add(life).ToUnixTimeSeconds()}";
        return $"{text} {Sign(text)}";
    }

    public RoomHost.Admission? Read(string ticket) =>
        ticket.Split(' ') is [var room, var user, var until, var signature]
        && CryptographicOperations.FixedTimeEquals(Encoding.UTF8.GetBytes(Sign($"{room} {user} {until}")), Encoding.UTF8.GetBytes(signature))
        && long.Parse(until) >= DateTimeOffset.UtcNow.ToUnixTimeSeconds() ? new(room, user) : null;

    string Sign(string text) => Convert.ToHexString(HMACSHA256.HashData(key, Encoding.UTF8.GetBytes(text)));
}
