using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Plays the mix from a thread of its own, so that slow frames cause no gaps. It changes to another device when the current one disappears. Without a sound
/// card, or while the system's sound service hangs, the sounds still advance in real time.
/// </summary>
sealed class Speaker : IDisposable
{
    const int FewestAhead = 4, MostAhead = 12; // blocks of 10 ms; shorter interruptions by the garbage collector or other programs are not heard
    const int FarAhead = 120; // blocks
    const double Patience = 2; // seconds without a played block after which the sounds advance without the line; more than are ever queued
    const double LooksAfter = 5; // seconds between attempts to open a line; a headset may be switched on later, and the system's sound service may have ended
    const double BlockSeconds = Mixer.Block / (double)Rate.Hertz;

    readonly Action<float[]> mix;
    readonly float[] block = new float[2 * Mixer.Block];
    readonly Thread thread;
    SoundLine? line; // null while there is no sound card
    volatile bool isClosing;

    /// <param name="mix">fills a block with left and right interleaved</param>
    public Speaker(Action<float[]> mix)
    {
        this.mix = mix;
        thread = new(Feed) { Name = "Sound", IsBackground = true, Priority = ThreadPriority.Highest };
        thread.Start();
    }

    /// <summary>After each gap, one more block is kept in the queue from then on: a gap is worse than 10 ms of delay.</summary>
    void Feed()
    {
        int ahead = FewestAhead - 1; // one less, because the empty queue before the first block counts as a gap
        double lasts = double.MaxValue; // when the queue will be empty
        double looksAt = 0, playedAt = 0;
        for (bool isFirst = true; !isClosing; isFirst = false)
        {
            if (line is null or { IsLost: true } && Clock.SinceStart >= looksAt)
            {
                Look(isFirst);
                looksAt = Clock.SinceStart + LooksAfter;
                (playedAt, lasts) = (Clock.SinceStart, double.MaxValue);
            }
            double now = Clock.SinceStart;
            int inStore = line?.InStore ?? int.MaxValue;
            if (inStore < (Audio.MixesFarAhead ? FarAhead : ahead))
            {
                if (inStore == 0)
                {
                    if (ahead < MostAhead) ahead++;
                    Audio.SecondsMissed += Math.Max(0, now - lasts);
                }
                mix(block);
                line!.Put(block);
                lasts = now + (inStore + 1) * BlockSeconds;
                playedAt = now;
            }
            else if (now - playedAt > (line is null ? BlockSeconds : Patience))
            {
                mix(block);
                playedAt += BlockSeconds;
            }
            else Thread.Sleep(3);
        }
        line?.Dispose();
    }

    /// <summary>Opens a line. Every attempt also tries the sound service again, which may start later than the game.</summary>
    void Look(bool isFirst)
    {
        line?.Dispose();
        line = ServiceLine.TryOpen() ?? (SoundLine?)DeviceLine.TryOpen();
        if (isFirst && line is null) Log.Warn($"No sound device was found, the game is silent: {SDL.SDL3.SDL_GetError()}");
        if (!isFirst && line is not null) Log.Info("A sound device was found");
    }

    public void Dispose()
    {
        isClosing = true;
        thread.Join();
    }
}
