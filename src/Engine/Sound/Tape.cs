using Kestrava.Engine.Time;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Streams music, which is decoded while it plays: as a whole it would take a megabyte for every five seconds. A worker thread keeps a ring buffer filled
/// ahead of the playback position.
/// </summary>
sealed class Tape(AudioClip clip, bool loops)
{
    const int Room = 1 << 19, Piece = Room / 16; // samples per channel, 11 s in all
    const long Never = long.MaxValue;

    ClipReader? reader;
    int left; // samples that the reader has not read yet
    long heard, written, end = Never; // samples per channel
    volatile bool isFilling;

    /// <summary>The ring buffer: sample n is at n modulo its length.</summary>
    public short[] Ring { get; private set; } = [];
    public int Channels { get; private set; } = 1;

    public bool IsWaiting => Math.Min(heard + Piece / 2, Volatile.Read(ref end)) > Volatile.Read(ref written);
    public bool IsAtEnd => heard >= Volatile.Read(ref end);

    public void MoveTo(double place) => Volatile.Write(ref heard, (long)place);

    /// <summary>Called once per frame; refills the buffer when there is room.</summary>
    public void Follow()
    {
        if (isFilling || end != Never || Ahead > Room - 4 * Piece) return;
        isFilling = true;
        Worker.Run(Fill);
    }

    long Ahead => written - Volatile.Read(ref heard);

    void Fill()
    {
        try
        {
            while (end == Never && Ahead < Room - 2 * Piece) ReadOn();
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or InvalidDataException)
        {
            MainThread.Run(() => Log.Error($"The sound \"{clip.Name}\" cannot be played: {fault.Message}"));
            End();
        }
        isFilling = false;
    }

    void ReadOn()
    {
        if (left == 0) Rewind();
        int at = (int)(written % Room), count = Math.Min(Math.Min(left, Piece), Room - at);
        reader!.Read(Ring.AsSpan(at * Channels, count * Channels));
        left -= count;
        Volatile.Write(ref written, written + count);
        if (left == 0 && !loops || reader.Length == 0) End();
    }

    void Rewind()
    {
        reader = new(AudioClip.PathOf(clip.Name));
        (left, Channels) = (reader.Length, reader.Channels);
        if (Ring.Length == 0) Ring = new short[Room * Channels];
    }

    /// <summary>Marks the end, and puts silence behind it so that older samples in the ring are not heard.</summary>
    void End()
    {
        for (int i = 0; i < Math.Min(Piece, Ring.Length); i++) Ring[(written * Channels + i) % Ring.Length] = 0;
        Volatile.Write(ref end, written);
    }
}
