using System.Buffers.Binary;
using System.Net;
using System.Security.Cryptography;
using LiteNetLib;
using LiteNetLib.Layers;

namespace Kestrava.Realtime.Udp;

/// <summary>
/// Filters datagrams before they reach the transport, which would accept all of them: only players with a ticket get through, and only from an address at which
/// they have received an answer. Others get no answer at all.
/// </summary>
/// <param name="read">reads a ticket; null when it is invalid or has expired</param>
sealed class HostDoor(Func<string, RoomHost.Admission?> read) : PacketLayerBase(Seal.Extra), IDisposable
{
    const long MostSilence = 30_000; // ms; the transport disconnects a player long before

    readonly Dictionary<(IPAddress, int), Visitor> visitors = [];
    readonly byte[] secret = RandomNumberGenerator.GetBytes(32);
    readonly byte[] answer = new byte[Introduction.AnswerBytes];
    bool isAnswering;

    /// <summary>A player with a valid ticket, at a verified address.</summary>
    public sealed class Visitor(string ticket, RoomHost.Admission admission) : IDisposable
    {
        public readonly string Ticket = ticket;
        public readonly RoomHost.Admission Admission = admission;
        public readonly Seal Own = new(admission.Key, isFromPlayer: false), Theirs = new(admission.Key, isFromPlayer: true);
        public long HeardAt = Environment.TickCount64;

        public void Dispose()
        {
            Own.Dispose();
            Theirs.Dispose();
        }
    }

    /// <summary>Sends the door's own answers.</summary>
    public NetManager? Socket { get; set; }

    public Visitor? Find(IPEndPoint place) => visitors.GetValueOrDefault((place.Address, place.Port));

    public override void ProcessInboundPacket(ref IPEndPoint from, ref byte[] data, ref int length)
    {
        if (Seal.NumberOf(data.AsSpan(0, length)) == 0) length = LetIn(from, data.AsSpan(0, length));
        else if (Find(from) is not { } visitor) length = 0;
        else if (visitor.Theirs.TryOpen(data, ref length)) visitor.HeardAt = Environment.TickCount64;
    }

    /// <summary>Returns how many bytes of the datagram are for the transport; 0 for none.</summary>
    int LetIn(IPEndPoint from, ReadOnlySpan<byte> data)
    {
        if (!Introduction.TryRead(data, out int length, out string ticket, out ulong word)) return 0;
        if (Find(from) is { } known && known.Ticket == ticket) return Introduction.IsFrom(data, known.Admission.Key) ? length : 0;
        if (read(ticket) is not { } admission || !Introduction.IsFrom(data, admission.Key)) return 0;
        ulong expected = WordFor(from);
        if (word != expected)
        {
            Introduction.WriteAnswer(answer, expected, admission.Key);
            isAnswering = true;
            Socket!.SendUnconnectedMessage(answer, from);
            isAnswering = false;
            return 0;
        }
        Find(from)?.Dispose();
        visitors[(from.Address, from.Port)] = new(ticket, admission);
        return length;
    }

    ulong WordFor(IPEndPoint place)
    {
        Span<byte> hash = stackalloc byte[HMACSHA256.HashSizeInBytes];
        HMACSHA256.HashData(secret, System.Text.Encoding.UTF8.GetBytes($"{place.Address} {place.Port}"), hash);
        return BinaryPrimitives.ReadUInt64LittleEndian(hash) | 1; // 0 is no word
    }

    public override void ProcessOutBoundPacket(ref IPEndPoint to, ref byte[] data, ref int start, ref int length)
    {
        if (isAnswering)
        {
            answer.CopyTo(data, 0); // without the transport's own header
            (start, length) = (0, answer.Length);
        }
        else if (Find(to) is { } visitor) visitor.Own.Close(data.AsSpan(start), ref length);
    }

    /// <summary>Removes players who are gone. Called now and then.</summary>
    public void Sweep()
    {
        foreach (var (place, visitor) in visitors)
        {
            if (Environment.TickCount64 - visitor.HeardAt < MostSilence) continue;
            visitors.Remove(place);
            visitor.Dispose();
        }
    }

    public void Dispose()
    {
        foreach (var visitor in visitors.Values) visitor.Dispose();
    }
}
