using System.Buffers.Binary;
using System.Security.Cryptography;

namespace Kestrava.Realtime.Udp;

/// <summary>
/// Hides whole datagrams that go one way between a player and his room, and refuses what somebody else wrote. Each is numbered, so none opens twice.
/// </summary>
sealed class Seal : IDisposable
{
    /// <summary>Bytes that a datagram grows by: the seal, then the number.</summary>
    public const int Extra = TagBytes + NumberBytes;
    const int TagBytes = 16, NumberBytes = 4, NonceBytes = 12; // a Mac knows no shorter seal
    const int Remembered = 64; // numbers; an older datagram is too late for anybody
    const uint FarthestAhead = 100_000; // more were never lost in a row; a forged number is recognised without any reckoning

    readonly AesGcm cipher;
    readonly byte[] nonce = new byte[NonceBytes];
    uint newest;
    ulong arrived; // bit n: newest - n

    public Seal(byte[] key, bool isFromPlayer)
    {
        cipher = new(key, TagBytes);
        nonce[NumberBytes] = isFromPlayer ? (byte)1 : (byte)0;
    }

    /// <summary>0 for a datagram that wears no seal yet.</summary>
    public static uint NumberOf(ReadOnlySpan<byte> datagram) =>
        datagram.Length < NumberBytes ? 0 : BinaryPrimitives.ReadUInt32LittleEndian(datagram[^NumberBytes..]);

    /// <summary>In its place, which must have room behind it.</summary>
    public void Close(Span<byte> place, ref int length)
    {
        var plain = place[..length];
        var tail = place.Slice(length, Extra);
        BinaryPrimitives.WriteUInt32LittleEndian(tail[TagBytes..], ++newest);
        cipher.Encrypt(Nonce(newest), plain, plain, tail[..TagBytes]);
        length += Extra;
    }

    /// <summary>In its place. False, with a length of 0, for what the other side did not write, or not for now.</summary>
    public bool TryOpen(Span<byte> datagram, ref int length)
    {
        (int closed, length) = (length, 0);
        uint number = NumberOf(datagram[..closed]);
        int old = (int)(newest - number);
        bool isPossible = closed > Extra && (number > newest ? number - newest < FarthestAhead : old < Remembered && (arrived >> old & 1) == 0);
        if (!isPossible) return false;
        var hidden = datagram[..(closed - Extra)];
        var tail = datagram[(closed - Extra)..closed];
        try
        {
            cipher.Decrypt(Nonce(number), hidden, tail[..TagBytes], hidden);
        }
        catch (AuthenticationTagMismatchException)
        {
            return false;
        }
        if (number > newest) (arrived, newest) = (number - newest < Remembered ? arrived << (int)(number - newest) | 1 : 1, number);
        else arrived |= 1ul << old;
        length = hidden.Length;
        return true;
    }

    ReadOnlySpan<byte> Nonce(uint number)
    {
        BinaryPrimitives.WriteUInt32LittleEndian(nonce, number);
        return nonce;
    }

    public void Dispose() => cipher.Dispose();
}
