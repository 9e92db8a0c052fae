using System.Buffers.Binary;
using System.Security.Cryptography;

namespace Kestrava.Realtime.Udp;

/// <summary>
/// Hides what goes one way between a player and his room, and refuses what somebody else wrote. Both sides count, so of the number that makes
/// every datagram unique only state packets carry a part: they may get lost.
/// </summary>
sealed class Seal(byte[] key, bool isFromPlayer) : IDisposable
{
    public const int MostExtra = CounterBytes + TagBytes;
    const int TagBytes = 12, CounterBytes = 2, NonceBytes = 12;

    readonly AesGcm cipher = new(key, TagBytes);
    readonly byte[] nonce = new byte[NonceBytes];
    byte[] buffer = new byte[2048];
    ulong ordered, loose; // numbers of the last ones, on either side

    public ReadOnlySpan<byte> Close(ReadOnlySpan<byte> plain, bool isOrdered)
    {
        int head = isOrdered ? 0 : CounterBytes;
        var closed = Room(head + plain.Length + TagBytes);
        ulong number = isOrdered ? ++ordered : ++loose;
        if (!isOrdered) BinaryPrimitives.WriteUInt16LittleEndian(closed, (ushort)number);
        cipher.Encrypt(Nonce(number, isOrdered), plain, closed.Slice(head, plain.Length), closed[^TagBytes..]);
        return closed;
    }

    /// <summary>False for what was not written by the other side.</summary>
    public bool TryOpen(ReadOnlySpan<byte> closed, bool isOrdered, out ReadOnlySpan<byte> plain)
    {
        plain = default;
        int head = isOrdered ? 0 : CounterBytes, length = closed.Length - head - TagBytes;
        if (length < 0) return false;
        ulong number = isOrdered ? ordered + 1 : loose + (ulong)(short)(BinaryPrimitives.ReadUInt16LittleEndian(closed) - (ushort)loose);
        var opened = Room(length);
        try
        {
            cipher.Decrypt(Nonce(number, isOrdered), closed.Slice(head, length), closed[^TagBytes..], opened);
        }
        catch (AuthenticationTagMismatchException)
        {
            return false;
        }
        if (isOrdered) ordered = number;
        else if (number > loose) loose = number;
        plain = opened;
        return true;
    }

    Span<byte> Room(int length)
    {
        if (buffer.Length < length) buffer = new byte[length * 2];
        return buffer.AsSpan(0, length);
    }

    ReadOnlySpan<byte> Nonce(ulong number, bool isOrdered)
    {
        BinaryPrimitives.WriteUInt64LittleEndian(nonce, number);
        nonce[8] = (byte)((isFromPlayer ? 1 : 0) | (isOrdered ? 2 : 0));
        return nonce;
    }

    public void Dispose() => cipher.Dispose();
}
