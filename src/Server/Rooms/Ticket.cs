using System.Security.Cryptography;
using System.Text;
using Kestrava.Realtime.Udp;
using Kestrava.Server.Data;

namespace Kestrava.Server.Rooms;

/// <summary>
/// Proves to a room that a player may enter it now, without a database query. It is signed with a key that only servers know, from which the key that encrypts
/// the traffic between this player and the room is derived too.
/// </summary>
sealed class Ticket(byte[] key)
{
    const int Life = 30; // s

    public static Task<Ticket> LoadKey(Database database) => database.Write(async change =>
    {
        await change.Run($"INSERT INTO secrets (name, value) VALUES ('tickets', {RandomNumberGenerator.GetHexString(64)}) ON CONFLICT DO NOTHING");
        string? key = await change.Text($"SELECT value FROM secrets WHERE name = 'tickets'");
        return new Ticket(Convert.FromHexString(key!));
    });

    /// <summary>Room and user must not contain spaces.</summary>
    public string Write(string room, string user, string name)
    {
        string text = $"{room} {user} {Uri.EscapeDataString(name)} {Moment.Seconds + Life} {RandomNumberGenerator.GetHexString(16)}";
        return $"{text} {Convert.ToHexString(Digest("ticket", text))}";
    }

    public RoomHost.Admission? Read(string ticket)
    {
        if (ticket.Split(' ') is not [var room, var user, var name, var until, var once, var signature]) return null;
        string expected = Convert.ToHexString(Digest("ticket", $"{room} {user} {name} {until} {once}"));
        if (!CryptographicOperations.FixedTimeEquals(Encoding.UTF8.GetBytes(expected), Encoding.UTF8.GetBytes(signature))) return null;
        return long.Parse(until) >= Moment.Seconds ? new(room, user, KeyFor(ticket), Uri.UnescapeDataString(name)) : null;
    }

    /// <summary>The key that encrypts the traffic of the player with this ticket.</summary>
    public byte[] KeyFor(string ticket) => Digest("datagrams", ticket);

    /// <summary>Signs seats, so that players whose room failed keep their place in the next one, on any server.</summary>
    public byte[] SeatSignature => Digest("seats", "");

    /// <summary>Proves that a request was forwarded by another server with the same database.</summary>
    public string SenderOf(string token) => Convert.ToHexString(Digest("sender", token));

    byte[] Digest(string purpose, string text) => HMACSHA256.HashData(key, Encoding.UTF8.GetBytes($"{purpose} {text}"));
}
