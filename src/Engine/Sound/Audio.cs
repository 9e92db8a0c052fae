using System.Numerics;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Everything that is heard. Without <see cref="OpenDevice"/> sounds merely take their time; a recording hears them all the same.
/// </summary>
public static class Audio
{
    const float FastestThing = 170; // m/s, towards each other; whatever moves further in a frame has been put somewhere else
    const float AlwaysAllowed = 1.5f; // metres

    const int HeardAtOnce = 96; // when a whole crowd crashes; the memory of each sound's way is large, and making it then would be felt

    static readonly Stack<PlayingSound> spare = new(Enumerable.Range(0, HeardAtOnce).Select(static _ => new PlayingSound { Air = new() }));
    static MixingDesk desk = new();
    static Speaker? speaker;
    static double samplesDue;

    /// <summary>The groups and volumes that all sounds pass.</summary>
    public static Mixer Mixer { get; set; } = new("Plain");

    /// <summary>While time stands still the world holds its tones instead of its breath: for whoever sets how loud it is.</summary>
    public static bool HoldsTones { get; set; }

    /// <summary>
    /// Behind a loading screen nobody waits for the sound of what he does, and the machine has other work for longer than usual: a second is then in
    /// store, so that the music goes on.
    /// </summary>
    public static bool MixesFarAhead { get; set; }

    /// <summary>In which the speakers had nothing to play, since the game began.</summary>
    public static double SecondsMissed { get; internal set; }

    /// <summary>Hears all that is mixed from now on.</summary>
    public static Recording? Recording { get; set; }

    /// <summary>From now on the speakers play. Without a sound card everything runs just the same, into nothing.</summary>
    public static void OpenDevice()
    {
        speaker ??= new(static block =>
        {
            desk.Render(block);
            Recording?.Add(block);
        });
    }

    internal static PlayingSound Start(AudioSource source, AudioClip? clip, Voice? voice, bool loops, float volume, float pitch)
    {
        clip?.Load();
        if (!spare.TryPop(out var sound)) sound = new();
        sound.Begin(clip, voice, loops);
        (sound.Source, sound.OwnVolume, sound.OwnPitch) = (source, volume, pitch);
        GiveOrders(sound, source, isNew: true);
        lock (desk.Gate) desk.Sounds.Add(sound);
        return sound;
    }

    /// <summary>Fades within a hundredth of a second.</summary>
    internal static void Stop(PlayingSound sound)
    {
        lock (desk.Gate) sound.Wanted.IsStopping = true;
        sound.Source = null;
    }

    internal static int CountOf(AudioSource source)
    {
        int count = 0;
        foreach (var sound in desk.Sounds)
            if (sound.Source == source) count++;
        return count;
    }

    internal static void StopAll(AudioSource source)
    {
        foreach (var sound in desk.Sounds)
            if (sound.Source == source) Stop(sound);
    }

    /// <summary>Once a frame: tells the mix what has changed, and the sources what has ended.</summary>
    internal static void Update()
    {
        lock (desk.Gate)
        {
            for (int i = desk.Sounds.Count - 1; i >= 0; i--)
            {
                var sound = desk.Sounds[i];
                if (sound.IsOver) End(i);
                else if (sound.Source != null) GiveOrders(sound, sound.Source, isNew: false);
                sound.Tape?.Follow();
            }
        }
        if (speaker is null) PlayIntoNothing();
        if (Interlocked.Exchange(ref desk.Fault, null) is { } fault) Log.Fault(null, fault);
    }

    static void End(int index)
    {
        var sound = desk.Sounds[index];
        desk.Sounds.RemoveAt(index);
        if (sound.Source != null) sound.Source.Ended(sound);
        sound.Source = null;
        sound.Tape = null;
        spare.Push(sound);
    }

    static void GiveOrders(PlayingSound sound, AudioSource source, bool isNew)
    {
        ref var orders = ref sound.Wanted;
        orders.Pitch = Math.Clamp(source.Pitch * sound.OwnPitch, 0.01f, 8);
        orders.Output = source.Output ?? Mixer.Master;
        bool isHeard = !source.IsMuted && (Clock.TimeScale > 0 || HoldsTones || orders.Output.OutlivesTime);
        orders.Volume = isHeard ? Math.Max(source.Volume * sound.OwnVolume, 0) : 0;
        (orders.SpatialBlend, orders.Width) = (Math.Clamp(source.SpatialBlend, 0, 1), Math.Clamp(source.Width, 0, 1));
        if (orders.SpatialBlend == 0 && orders.Width == 0) return;

        sound.Air ??= new();
        (orders.FullWithin, orders.SilentBeyond) = (source.FullWithin, source.SilentBeyond);
        var from = AudioListener.Locate(source.Transform.Position);
        float moved = Vector3.Distance(from, orders.From);
        orders.HasJumped |= !isNew && moved > AlwaysAllowed + FastestThing * Clock.UnscaledFrameTime;
        orders.From = from;
    }

    /// <summary>Nobody else asks for samples: as many as the frame was long.</summary>
    static void PlayIntoNothing()
    {
        samplesDue += Clock.UnscaledFrameTime * (double)Rate.Hertz;
        int due = (int)samplesDue;
        samplesDue -= due;
        if (Recording is { } recording) desk.Render(recording.Grow(due));
        else desk.Skip(due);
    }

    internal static void Reset()
    {
        speaker?.Dispose();
        speaker = null;
        while (desk.Sounds.Count > 0) End(desk.Sounds.Count - 1);
        desk = new();
        samplesDue = 0;
        Mixer = new("Plain");
        (Recording, HoldsTones, MixesFarAhead, SecondsMissed) = (null, false, false, 0);
        AudioListener.Reset();
        AudioClip.Reset();
    }
}
