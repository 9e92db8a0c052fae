using System.Numerics;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Engine.Time;

namespace Kestrava.Engine.Sound;

/// <summary>Plays all sounds of the game. Without <see cref="OpenDevice"/>, sounds only advance in time; a recording still receives them.</summary>
public static class Audio
{
    const float FastestThing = 170; // m/s, of two cars towards each other; anything faster has jumped to another place
    const float AlwaysAllowed = 1.5f; // metres

    const int HeardAtOnce = 96; // enough for a mass crash; created in advance, because each sound's delay line is large and would cause a hitch

    static readonly Stack<PlayingSound> spare = new(Enumerable.Range(0, HeardAtOnce).Select(static _ => new PlayingSound { Air = new() }));
    static MixingDesk desk = new();
    static Speaker? speaker;
    static double samplesDue;

    /// <summary>The groups and volumes that all sounds go through.</summary>
    public static Mixer Mixer { get; set; } = new("Plain");

    /// <summary>Keeps the sounds of the world audible while the game is paused, so that the player hears the effect of the volume settings.</summary>
    public static bool HoldsTones { get; set; }

    /// <summary>
    /// Keeps about a second of sound in the queue, so that music continues while a loading screen keeps the machine busy. The delay does not matter then.
    /// </summary>
    public static bool MixesFarAhead { get; set; }

    /// <summary>Seconds in which the speakers had nothing to play, since the game started.</summary>
    public static double SecondsMissed { get; internal set; }

    /// <summary>Receives everything that is mixed from now on.</summary>
    public static Recording? Recording { get; set; }

    /// <summary>Starts playing through the speakers. Without a sound card everything runs the same, but silently.</summary>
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

    /// <summary>Called once per frame: passes changes to the mix, and tells the sources which sounds have ended.</summary>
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

    /// <summary>Without speakers, advances the mix by the length of the frame.</summary>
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
