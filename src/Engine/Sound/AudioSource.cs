using Kestrava.Engine.Objects;

namespace Kestrava.Engine.Sound;

/// <summary>Plays a clip or a live voice at its object's place, and short sounds on top. All sounds stop when the source is disabled.</summary>
public sealed class AudioSource : Component
{
    const int MostAtOnce = 24; // however many other players send; more would only be noise and cost memory

    AudioClip? clip;
    Voice? voice;
    PlayingSound? playing;

    public AudioClip? Clip
    {
        get => clip;
        set
        {
            if (clip == value) return;
            Stop();
            clip = value;
        }
    }

    /// <summary>Plays in place of the clip, and never ends by itself.</summary>
    public Voice? Voice
    {
        get => voice;
        set
        {
            if (voice == value) return;
            Stop();
            voice = value;
        }
    }

    public bool Loops;
    public bool PlaysWhenEnabled;
    public bool IsMuted;
    public float Volume = 1;
    public float Pitch = 1; // speed of clips; voices know their own pitch

    /// <summary>0 sounds the same everywhere, like music; 1 comes from the object's place.</summary>
    public float SpatialBlend;
    public float FullWithin = 4, SilentBeyond = 250; // metres

    /// <summary>For mono sounds without a place: 0 is a point in front of the listener, 1 fills the whole space.</summary>
    public float Width;

    /// <summary>The group to play in; null for the mixer's master.</summary>
    public MixerGroup? Output;

    public bool IsPlaying => playing is not null;

    /// <summary>Starts from the beginning.</summary>
    public void Play()
    {
        Stop();
        if (IsActiveAndEnabled && (voice is not null || clip is not null)) playing = Audio.Start(this, clip, voice, Loops, 1, 1);
    }

    public void Stop()
    {
        if (playing is not null) Audio.Stop(playing);
        playing = null;
    }

    /// <summary>Plays a sound once, on top of others. Out of earshot it is skipped, because it would end before the listener came near.</summary>
    public void PlayOneShot(AudioClip? clip, float volume = 1, float pitch = 1)
    {
        if (clip is null || !IsActiveAndEnabled || Audio.CountOf(this) >= MostAtOnce) return;
        if (SpatialBlend < 1 || AudioListener.Locate(Transform.Position).Length() < SilentBeyond) Audio.Start(this, clip, null, false, volume, pitch);
    }

    protected internal override void Enabled()
    {
        if (PlaysWhenEnabled) Play();
    }

    protected internal override void Disabled()
    {
        playing = null;
        Audio.StopAll(this);
    }

    internal void Ended(PlayingSound sound)
    {
        if (playing == sound) playing = null;
    }
}
