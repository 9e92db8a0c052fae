using System.Buffers.Binary;
using System.Security.Cryptography;
using System.Text;

namespace Kestrava.Realtime.Udp;

/// <summary>
/// Datagrams of the handshake. The player sends the ticket with each of them; the room answers with a secret number for the sender's address, the "word", and
/// accepts whoever sends it back. Only the real owner of an address receives it, so nobody can join with a forged address, or make the room flood somebody
/// else's.
/// </summary>
static class Introduction
{
    const int WordBytes = sizeof(ulong), LengthBytes = sizeof(ushort), MarkBytes = 16;
    const int NumberBytes = sizeof(uint); // stays 0: not encrypted yet
    const int Tail = MarkBytes + NumberBytes;
    const int MostTicket = 512; // bytes

    /// <summary>The size of the room's answer.</summary>
    public const int AnswerBytes = WordBytes + Tail;

    // ---- the player's side: datagram, ticket, its length, word

    public static byte[] Write(ReadOnlySpan<byte> datagram, string ticket, ulong word, byte[] key)
    {
        int ticketLength = Encoding.UTF8.GetByteCount(ticket);
        byte[] all = new byte[datagram.Length + ticketLength + LengthBytes + WordBytes + Tail];
        datagram.CopyTo(all);
        var rest = all.AsSpan(datagram.Length);
        Encoding.UTF8.GetBytes(ticket, rest);
        BinaryPrimitives.WriteUInt16LittleEndian(rest[ticketLength..], (ushort)ticketLength);
        BinaryPrimitives.WriteUInt64LittleEndian(rest[(ticketLength + LengthBytes)..], word);
        Mark(all, key);
        return all;
    }

    /// <summary>Does not verify the datagram, because the key depends on the ticket: call <see cref="IsFrom"/> afterwards.</summary>
    public static bool TryRead(ReadOnlySpan<byte> all, out int length, out string ticket, out ulong word)
    {
        (length, ticket, word) = (0, "", 0);
        if (all.Length < Tail + WordBytes + LengthBytes) return false;
        var rest = all[..^Tail];
        word = BinaryPrimitives.ReadUInt64LittleEndian(rest[^WordBytes..]);
        rest = rest[..^WordBytes];
        int ticketLength = BinaryPrimitives.ReadUInt16LittleEndian(rest[^LengthBytes..]);
        length = rest.Length - LengthBytes - ticketLength;
        if (ticketLength > MostTicket || length <= 0) return false;
        ticket = Encoding.UTF8.GetString(rest.Slice(length, ticketLength));
        return true;
    }

    // ---- the room's side

    public static void WriteAnswer(Span<byte> answer, ulong word, byte[] key)
    {
        answer.Clear();
        BinaryPrimitives.WriteUInt64LittleEndian(answer, word);
        Mark(answer, key);
    }

    public static bool TryReadAnswer(ReadOnlySpan<byte> answer, byte[] key, out ulong word)
    {
        word = answer.Length == AnswerBytes ? BinaryPrimitives.ReadUInt64LittleEndian(answer) : 0;
        return answer.Length == AnswerBytes && IsFrom(answer, key);
    }

    // ---- proof that the sender has the ticket's key

    public static bool IsFrom(ReadOnlySpan<byte> all, byte[] key)
    {
        Span<byte> mark = stackalloc byte[HMACSHA256.HashSizeInBytes];
        HMACSHA256.HashData(key, all[..^Tail], mark);
        return CryptographicOperations.FixedTimeEquals(mark[..MarkBytes], all[^Tail..^NumberBytes]);
    }

    static void Mark(Span<byte> all, byte[] key)
    {
        Span<byte> mark = stackalloc byte[HMACSHA256.HashSizeInBytes];
        HMACSHA256.HashData(key, all[..^Tail], mark);
        mark[..MarkBytes].CopyTo(all[^Tail..]);
    }
}
