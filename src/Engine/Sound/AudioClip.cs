using Kestrava.Engine.Content;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Sound;

/// <summary>A recorded sound: 16 bits, 48 kHz, one channel or two.</summary>
public sealed class AudioClip
{
    static readonly Dictionary<string, AudioClip> baked = [];

    volatile short[]? samples; // interleaved if there are two channels
    bool isLoading;

    public string Name { get; }
    public int Channels { get; private set; } = 1;
    public bool IsLoaded => samples is not null;
    public int Length => samples is { } all ? all.Length / Channels : 0;
    public float Seconds => Length * Rate.Seconds;

    internal short[] Samples => samples!;

    /// <summary>Never loaded as a whole, but decoded while it plays.</summary>
    internal bool IsMusic { get; }

    AudioClip(string name, bool isMusic) => (Name, IsMusic) = (name, isMusic);

    public AudioClip(string name, short[] samples, int channels = 1) => (Name, this.samples, Channels) = (name, samples, channels);

    /// <summary>One of the game's own sounds, for example "sounds/car/horn". A missing or damaged file gives silence and one line in the log.</summary>
    public static AudioClip Baked(string name) => Find(name, isMusic: false);

    /// <summary>A long sound that is decoded while it plays, for example "music/menu".</summary>
    public static AudioClip Music(string name) => Find(name, isMusic: true);

    static AudioClip Find(string name, bool isMusic)
    {
        if (!baked.TryGetValue(name, out var clip)) baked[name] = clip = new(name, isMusic);
        return clip;
    }

    /// <summary>Loads the clip in advance. Otherwise it is loaded when it is played, and begins a moment later.</summary>
    public void Load()
    {
        if (isLoading || IsLoaded || IsMusic) return;
        isLoading = true;
        Worker.Run(Read);
    }

    public static string PathOf(string name) => Path.Combine(Storage.BakedFolder, name + ClipFile.Extension);

    void Read()
    {
        try
        {
            var file = new ClipReader(PathOf(Name));
            Channels = file.Channels;
            samples = file.ReadAll();
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or InvalidDataException)
        {
            MainThread.Run(() => Log.Error($"The sound \"{Name}\" cannot be played: {fault.Message}"));
            samples = [];
        }
    }

    internal static void Reset() => baked.Clear();
}
