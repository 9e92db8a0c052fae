using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Where the mix is heard, fed by a thread of its own so that a slow frame is not heard. It follows the player from one headset to the next, and
/// while nothing plays, be it that there is no sound card or that the system's sound service hangs, the sounds take their time all the same.
/// </summary>
sealed class Speaker : IDisposable
{
    const int FewestAhead = 4, MostAhead = 12; // blocks of 10 ms; a shorter wait for the garbage collector or other programs goes unnoticed
    const int FarAhead = 120; // blocks
    const double Patience = 2; // seconds without taking a block, more than are ever in store
    const double LooksAfter = 5; // seconds; a headset may be switched on later, and the system's sound service may have ended
    const double BlockSeconds = Mixer.Block / (double)Rate.Hertz;

    readonly Action<float[]> mix;
    readonly float[] block = new float[2 * Mixer.Block];
    readonly Thread thread;
    SoundLine? line; // null while there is no sound card
    volatile bool isClosing;

    /// <param name="mix">fills a block, left and right in turns</param>
    public Speaker(Action<float[]> mix)
    {
        this.mix = mix;
        thread = new(Feed) { Name = "Sound", IsBackground = true, Priority = ThreadPriority.Highest };
        thread.Start();
    }

    /// <summary>Whoever came too late once keeps more in store from then on: a gap is worse than a hundredth of a second.</summary>
    void Feed()
    {
        int ahead = FewestAhead - 1; // nothing is in store before the first block either
        double lasts = double.MaxValue; // until then the store has something to play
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

    /// <summary>Each try looks for a sound service anew: the system's own may start later than the game.</summary>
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
