using System.Buffers.Binary;
using System.Security.Cryptography;

namespace Kestrava.Realtime.Udp;

/// <summary>Encrypts and authenticates datagrams in one direction between a player and a room. Each has a number, so that none is accepted twice.</summary>
sealed class Seal : IDisposable
{
    /// <summary>Bytes by which a datagram grows: the authentication tag, then the number.</summary>
    public const int Extra = TagBytes + NumberBytes;
    const int TagBytes = 16, NumberBytes = 4, NonceBytes = 12; // macOS supports no shorter tag
    const int Remembered = 64; // numbers; older datagrams come too late to be of use
    const uint FarthestAhead = 100_000; // so many are never lost in a row: a higher number is forged, and not worth decrypting

    readonly AesGcm cipher;
    readonly byte[] nonce = new byte[NonceBytes];
    uint newest;
    ulong arrived; // bit n: newest - n

    public Seal(byte[] key, bool isFromPlayer)
    {
        cipher = new(key, TagBytes);
        nonce[NumberBytes] = isFromPlayer ? (byte)1 : (byte)0;
    }

    /// <summary>0 for a datagram that is not encrypted yet.</summary>
    public static uint NumberOf(ReadOnlySpan<byte> datagram) =>
        datagram.Length < NumberBytes ? 0 : BinaryPrimitives.ReadUInt32LittleEndian(datagram[^NumberBytes..]);

    /// <summary>Encrypts in place; the buffer must have room for <see cref="Extra"/> more bytes.</summary>
    public void Close(Span<byte> place, ref int length)
    {
        var plain = place[..length];
        var tail = place.Slice(length, Extra);
        BinaryPrimitives.WriteUInt32LittleEndian(tail[TagBytes..], ++newest);
        cipher.Encrypt(Nonce(newest), plain, plain, tail[..TagBytes]);
        length += Extra;
    }

    /// <summary>Decrypts in place. False, with a length of 0, for datagrams that the other side did not write, or that come twice or too late.</summary>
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
