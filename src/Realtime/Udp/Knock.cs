using System.Buffers.Binary;
using System.Text;

namespace Kestrava.Realtime.Udp;

/// <summary>The first datagram that a player sends: the edition of his program and the ticket that opens the room.</summary>
static class Knock
{
    const int MostTicket = 512; // bytes

    public static byte[] Write(uint edition, string ticket)
    {
        var bytes = new byte[4 + Encoding.UTF8.GetByteCount(ticket)];
        BinaryPrimitives.WriteUInt32LittleEndian(bytes, edition);
        Encoding.UTF8.GetBytes(ticket, bytes.AsSpan(4));
        return bytes;
    }

    public static bool TryRead(ReadOnlySpan<byte> bytes, out uint edition, out string ticket)
    {
        (edition, ticket) = (0, "");
        if (bytes.Length is < 4 or > 4 + MostTicket) return false;
        edition = BinaryPrimitives.ReadUInt32LittleEndian(bytes);
        ticket = Encoding.UTF8.GetString(bytes[4..]);
        return true;
    }
}
