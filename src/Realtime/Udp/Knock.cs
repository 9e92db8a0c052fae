using System.Buffers.Binary;
using System.Text;

namespace Kestrava.Realtime.Udp;

/// <summary>The first datagram that a player sends: the edition of his program, where he sat until now, and the ticket that opens the room.</summary>
static class Knock
{
    const int MostTicket = 512; // bytes
    const int Head = 5 * sizeof(uint);

    public static byte[] Write(uint edition, FormerSeat seat, string ticket)
    {
        byte[] bytes = new byte[Head + Encoding.UTF8.GetByteCount(ticket)];
        uint[] head = [edition, (uint)seat.Number, (uint)seat.Slot, (uint)seat.LastNumber, seat.Tick];
        for (int i = 0; i < head.Length; i++) BinaryPrimitives.WriteUInt32LittleEndian(bytes.AsSpan(i * sizeof(uint)), head[i]);
        Encoding.UTF8.GetBytes(ticket, bytes.AsSpan(Head));
        return bytes;
    }

    public static bool TryRead(ReadOnlySpan<byte> bytes, out uint edition, out FormerSeat seat, out string ticket)
    {
        (edition, seat, ticket) = (0, default, "");
        if (bytes.Length is < Head or > Head + MostTicket) return false;
        edition = BinaryPrimitives.ReadUInt32LittleEndian(bytes);
        seat = new(Number(bytes, 1), Number(bytes, 2), Number(bytes, 3), (uint)Number(bytes, 4));
        ticket = Encoding.UTF8.GetString(bytes[Head..]);
        return true;
    }

    static int Number(ReadOnlySpan<byte> bytes, int index) => BinaryPrimitives.ReadInt32LittleEndian(bytes[(index * sizeof(uint))..]);
}
