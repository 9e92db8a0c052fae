/*
 * Packs five little-endian 32-bit numbers, then the seat's proof as raw bytes; UdpConnection
 * writes this into its request to connect, and RoomHost.Admit reads it first.
 */
using System.Buffers.Binary;

namespace Kestrava.Realtime.Udp;

/// <summary>What a player sends to join a room: the version of the protocol, and their former seat.</summary>
static class Knock
{
    const int Head = 5 * sizeof(uint);

    public static byte[] Write(uint edition, FormerSeat seat)
    {
        byte[] bytes = new byte[Head + (seat.Proof?.Length ?? 0)];
        // The order must match the indexes that TryRead passes to Number, where 0 would be the
        // edition.
        uint[] head = [edition, (uint)seat.Number, (uint)seat.Slot, (uint)seat.LastNumber, seat.Tick];
        for (int i = 0; i < head.Length; i++) BinaryPrimitives.WriteUInt32LittleEndian(bytes.AsSpan(i * sizeof(uint)), head[i]);
        seat.Proof?.CopyTo(bytes, Head);
        return bytes;
    }

    public static bool TryRead(ReadOnlySpan<byte> bytes, out uint edition, out FormerSeat seat)
    {
        (edition, seat) = (0, default);
        // The proof has no length field, it is whatever follows the head: exactly 20 bytes give an
        // empty array, even if the writer's proof was null.
        if (bytes.Length is < Head or > Head + Room.MostProof) return false;
        edition = BinaryPrimitives.ReadUInt32LittleEndian(bytes);
        seat = new(Number(bytes, 1), Number(bytes, 2), Number(bytes, 3), (uint)Number(bytes, 4), bytes[Head..].ToArray());
        return true;
    }

    static int Number(ReadOnlySpan<byte> bytes, int index) => BinaryPrimitives.ReadInt32LittleEndian(bytes[(index * sizeof(uint))..]);
}
