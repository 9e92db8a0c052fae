using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;
using SDL;
using static SDL.SDL3;

namespace Kestrava.Engine.Sound;

/// <summary>
/// The sound device, fed by a thread of its own so that a slow frame is not heard. It follows the player from one headset to the next.
/// </summary>
sealed unsafe class Speaker : IDisposable
{
    const int BlockBytes = 2 * Mixer.Block * sizeof(float);
    const int FewestAhead = 4, MostAhead = 12; // blocks of 10 ms; a shorter wait for the garbage collector or other programs goes unnoticed
    const int FarAhead = 120; // blocks
    const int LooksAfter = 500; // blocks; a headset may be switched on later, and the system's sound service may have ended

    readonly Action<float[]> mix;
    readonly float[] block = new float[2 * Mixer.Block];
    SDL_AudioStream* stream; // null while there is no sound card
    readonly Thread thread;
    volatile bool isClosing;

    /// <param name="mix">fills a block, left and right in turns</param>
    public Speaker(Action<float[]> mix)
    {
        this.mix = mix;
        if (!TryOpen()) Log.Warn($"No sound device was found, the game is silent: {SDL_GetError()}");
        thread = new(Feed) { Name = "Sound", IsBackground = true, Priority = ThreadPriority.Highest };
        thread.Start();
    }

    /// <summary>Each try looks for a sound service anew: the system's own may start later than the game.</summary>
    bool TryOpen()
    {
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO)) return false;
        var format = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = 2, freq = Rate.Hertz };
        stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, null, 0);
        if (stream == null) SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
        return stream != null && SDL_ResumeAudioStreamDevice(stream);
    }

    /// <summary>A stream whose sound service has ended never finds the next one.</summary>
    void CloseIfLost()
    {
        int devices;
        SDL_free(SDL_GetAudioPlaybackDevices(&devices));
        if (devices == 0) Close();
    }

    void Close()
    {
        if (stream != null) SDL_DestroyAudioStream(stream);
        stream = null;
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
    }

    /// <summary>Whoever came too late once keeps more in store from then on: a gap is worse than a hundredth of a second.</summary>
    void Feed()
    {
        int ahead = FewestAhead - 1; // nothing is in store before the first block either
        double lasts = double.MaxValue; // until then the store has something to play
        for (int blocks = 1; !isClosing;)
        {
            if (stream == null)
            {
                Thread.Sleep(1000 * Mixer.Block / Rate.Hertz);
                mix(block);
                if (++blocks % LooksAfter == 0 && TryOpen()) Log.Info("A sound device was found");
                continue;
            }
            int inStore = SDL_GetAudioStreamQueued(stream);
            if (inStore >= (Audio.MixesFarAhead ? FarAhead : ahead) * BlockBytes)
            {
                Thread.Sleep(3);
                continue;
            }
            if (inStore == 0)
            {
                if (ahead < MostAhead) ahead++;
                Audio.SecondsMissed += Math.Max(0, Clock.SinceStart - lasts);
            }
            mix(block);
            fixed (float* samples = block) SDL_PutAudioStreamData(stream, (nint)samples, BlockBytes);
            lasts = Clock.SinceStart + (inStore / BlockBytes + 1) * Mixer.Block * (double)Rate.Seconds;
            if (++blocks % LooksAfter == 0) CloseIfLost();
        }
    }

    public void Dispose()
    {
        isClosing = true;
        thread.Join();
        if (stream != null) Close();
    }
}
