using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;
using SDL;
using static SDL.SDL3;

namespace Kestrava.Engine.Sound;

/// <summary>The system's default sound device, or the next one if that disappears.</summary>
sealed unsafe class DeviceLine : SoundLine
{
    const int BlockBytes = 2 * Mixer.Block * sizeof(float);
    const double AsksAfter = 5; // seconds

    readonly SDL_AudioStream* stream;
    double asksAt = Clock.SinceStart + AsksAfter;
    bool isLost;

    DeviceLine(SDL_AudioStream* stream) => this.stream = stream;

    public static DeviceLine? TryOpen()
    {
        if (ServiceLine.IsWanted) SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "pipewire,alsa,sndio,dsp"); // ServiceLine has already tried the service itself
        if (!SDL_InitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO)) return null;
        var format = new SDL_AudioSpec { format = SDL_AUDIO_F32, channels = 2, freq = Rate.Hertz };
        var stream = SDL_OpenAudioDeviceStream(SDL_AUDIO_DEVICE_DEFAULT_PLAYBACK, &format, null, 0);
        if (stream != null && SDL_ResumeAudioStreamDevice(stream)) return new(stream);
        if (stream != null) SDL_DestroyAudioStream(stream);
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
        return null;
    }

    /// <summary>Checks now and then whether any device is left: if the sound service has ended, the stream never finds a new one.</summary>
    public override bool IsLost
    {
        get
        {
            if (isLost || Clock.SinceStart < asksAt) return isLost;
            asksAt = Clock.SinceStart + AsksAfter;
            int devices;
            SDL_free(SDL_GetAudioPlaybackDevices(&devices));
            return isLost = devices == 0;
        }
    }

    public override int InStore => SDL_GetAudioStreamQueued(stream) / BlockBytes;

    public override void Put(float[] block)
    {
        fixed (float* samples = block) SDL_PutAudioStreamData(stream, (nint)samples, BlockBytes);
    }

    public override void Dispose()
    {
        SDL_DestroyAudioStream(stream);
        SDL_QuitSubSystem(SDL_InitFlags.SDL_INIT_AUDIO);
    }
}
