using System.IO.MemoryMappedFiles;
using Kestrava.Engine.Content;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Sound;

/// <summary>A recorded sound: 16 bits, 48 kHz, one channel or two.</summary>
public sealed class AudioClip
{
    const float Long = 20; // seconds

    static readonly Dictionary<string, AudioClip> baked = [];

    readonly bool hasFile;
    volatile short[]? samples; // of two channels in turns
    bool isLoading, isLeft; // the latter: nobody plays it any more, and it was not even read yet

    public string Name { get; }
    public int Channels { get; private set; }
    public bool IsLoaded => samples is not null;
    public int Length => samples is { } all ? all.Length / Channels : 0;
    public float Seconds => Length * Rate.Seconds;

    internal short[] Samples => samples!;

    /// <summary>Such as music, which would take a megabyte for every five seconds.</summary>
    bool IsLong => hasFile && Seconds > Long;

    AudioClip(string name) => (Name, Channels, hasFile) = (name, 1, true);

    public AudioClip(string name, short[] samples, int channels = 1) => (Name, this.samples, Channels) = (name, samples, channels);

    /// <summary>
    /// One of the game's own sounds, "sounds/car/horn" for example. A file that is missing or broken gives silence and one line in the
    /// log.
    /// </summary>
    public static AudioClip Baked(string name)
    {
        if (!baked.TryGetValue(name, out var clip)) baked[name] = clip = new(name);
        return clip;
    }

    /// <summary>Playing a clip loads it too; it then begins a moment later.</summary>
    public void Load()
    {
        isLeft = false;
        if (isLoading || IsLoaded) return;
        isLoading = true;
        BeginToRead(PathOf(Name));
    }

    /// <summary>Nobody plays it any more. Music leaves the memory, and is read again when its turn comes.</summary>
    internal void Rest()
    {
        isLeft = !IsLoaded;
        if (IsLong) (samples, isLoading) = (null, false);
    }

    void BeginToRead(string path) => Worker.Run(() => Read(path));

    public static string PathOf(string name) => Path.Combine(Storage.BakedFolder, name + ClipFile.Extension);

    void Read(string path)
    {
        try
        {
            (short[] read, Channels) = Unpack(path);
            samples = read;
            MainThread.Run(() =>
            {
                if (isLeft) Rest();
            });
        }
        catch (Exception fault) when (fault is IOException or UnauthorizedAccessException or InvalidDataException)
        {
            MainThread.Run(() => Log.Error($"The sound \"{Name}\" cannot be played: {fault.Message}"));
            samples = [];
        }
    }

    /// <summary>Straight from the file: a copy of it would be 18 MB of rubbish for each piece of music.</summary>
    static unsafe (short[] Samples, int Channels) Unpack(string path)
    {
        using var file = File.OpenRead(path);
        if (file.Length == 0) return ClipFile.Unpack([]);
        using var map = MemoryMappedFile.CreateFromFile(file, null, 0, MemoryMappedFileAccess.Read, HandleInheritability.None, leaveOpen: true);
        using var view = map.CreateViewAccessor(0, 0, MemoryMappedFileAccess.Read);
        byte* start = null;
        view.SafeMemoryMappedViewHandle.AcquirePointer(ref start);
        try
        {
            return ClipFile.Unpack(new(start, (int)file.Length));
        }
        finally
        {
            view.SafeMemoryMappedViewHandle.ReleasePointer();
        }
    }

    internal static void Reset() => baked.Clear();
}
