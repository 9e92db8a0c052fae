using System.Numerics;

namespace Kestrava.Engine.Sound;

/// <summary>What the game wants from a sound. Written once per frame, and read by the mix at the start of each block.</summary>
struct Orders
{
    public float Volume, Pitch;
    public bool IsStopping;
    public MixerGroup Output;
    public float SpatialBlend, FullWithin, SilentBeyond, Width;
    public Vector3 From; // in the listener's axes
    public bool HasJumped; // too far for normal movement
}

/// <summary>A sound that is playing: its position in the clip, and its path from the source into a group.</summary>
sealed class PlayingSound
{
    // ---- used by the game
    public AudioSource? Source;
    public float OwnVolume, OwnPitch;
    public Orders Wanted;
    public Air? Air; // for sounds with a place or a width
    public Tape? Tape; // for music

    // ---- used by the mix; IsOver tells the game that the sound has ended
    public volatile bool IsOver;
    Orders now;
    AudioClip? clip;
    Voice? voice;
    bool loops, hasBegun;
    bool isSpatial; // passes through Air, with delay and distance
    bool isRising; // fades in before Air, because a sudden start would arrive as a click
    double at; // in the clip
    int sinceEnd; // samples since the end; the last ones are still on their way to the listener
    float volume;
    MixerGroup? output;

    bool IsWaiting => voice is null && (Tape?.IsWaiting ?? !clip!.IsLoaded);
    bool IsAtEnd => voice is null && (Tape?.IsAtEnd ?? clip!.IsLoaded && at >= clip.Length);
    int Channels => voice is null ? Tape?.Channels ?? clip!.Channels : 1;

    public void Begin(AudioClip? newClip, Voice? newVoice, bool isLoop)
    {
        (clip, voice, loops) = (newClip, newVoice, isLoop);
        Tape = clip is { IsMusic: true } ? new(clip, loops) : null;
        (at, sinceEnd, output, hasBegun, IsOver) = (0, 0, null, false, false);
        (Wanted, now) = (default, default);
    }

    public void TakeOrders()
    {
        now = Wanted;
        Wanted.HasJumped = false;
    }

    /// <summary>Advances the sound without computing samples.</summary>
    public void Skip(int length)
    {
        if (!IsWaiting) MoveOn(length);
        IsOver = now.IsStopping || IsAtEnd;
    }

    public void AddTo(Span<float> left, Span<float> right)
    {
        if (IsWaiting)
        {
            IsOver = now.IsStopping;
            return;
        }
        bool isClip = voice is null && !loops;
        if (!hasBegun)
        {
            volume = isClip && !now.IsStopping ? now.Volume : 0; // clips start at full volume; voices and loops start in mid-sound, so they fade in
            ChooseWay();
            (isRising, hasBegun) = (!isClip, true);
        }
        bool changesWay = isSpatial != WantsAir; // fades out, switches, and fades in again
        float wanted = now.IsStopping || changesWay ? 0 : now.Volume;
        if (IsAtEnd) sinceEnd += left.Length;
        Read(left, right, isSpatial);
        if (isSpatial)
        {
            if (isRising) for (int i = 0; i < left.Length; i++) left[i] *= (float)i / left.Length;
            Air!.Carry(left, right, now);
        }
        else if (IsWide) Air!.Spread(left, right, now.Width);
        if (isRising = changesWay) ChooseWay();

        if (!float.IsFinite(left[^1] + right[^1])) // an invalid number would stay in the reverb and silence the game for good
        {
            IsOver = true;
            return;
        }
        output ??= now.Output;
        if (output == now.Output) output.Add(left, right, volume, wanted);
        else
        {
            output.Add(left, right, volume, 0);
            now.Output.Add(left, right, 0, wanted);
            output = now.Output;
        }
        volume = wanted;
        IsOver = now.IsStopping || IsAtEnd && (!isSpatial || sinceEnd > Air!.Samples);
    }

    bool WantsAir => now.SpatialBlend > 0 && Air is not null;
    bool IsWide => now.Width > 0 && Air is not null;

    void ChooseWay()
    {
        isSpatial = WantsAir;
        if (isSpatial || IsWide) Air!.Clear(now);
    }

    /// <summary>Reads the next samples of the voice or clip into both channels, or into the left one alone if the sound comes from one place.</summary>
    void Read(Span<float> left, Span<float> right, bool asOne)
    {
        if (voice is not null) voice.Render(left);
        else
        {
            ReadClip(left, 0);
            if (Channels == 2) ReadClip(right, 1);
            MoveOn(left.Length);
        }
        bool isMono = Channels == 1;
        if (isMono && !asOne) left.CopyTo(right);
        if (!isMono && asOne) for (int i = 0; i < left.Length; i++) left[i] = 0.5f * (left[i] + right[i]);
    }

    void ReadClip(Span<float> into, int channel)
    {
        const float scale = 1 / 32768f;
        short[] samples = Tape?.Ring ?? clip!.Samples;
        int channels = Channels, length = samples.Length / channels;
        bool isRing = loops || Tape is not null;
        double place = at, step = now.Pitch;
        for (int i = 0; i < into.Length; i++, place += step)
        {
            if (place >= length)
            {
                if (!isRing || length == 0)
                {
                    into[i..].Clear();
                    return;
                }
                place %= length;
            }
            int whole = (int)place, index = whole * channels + channel;
            float part = (float)(place - whole), here = samples[index];
            if (part > 0)
            {
                bool isInside = whole > 0 && whole < length - 2;
                float before = isInside ? samples[index - channels] : Sample(whole - 1);
                float next = isInside ? samples[index + channels] : Sample(whole + 1);
                float after = isInside ? samples[index + 2 * channels] : Sample(whole + 2);
                // cubic interpolation between the two neighbours, with slopes that match the outer ones
                float slope = 0.5f * (next - before), bend = before - 2.5f * here + 2 * next - 0.5f * after;
                float twist = 0.5f * (after - before) + 1.5f * (here - next);
                here += ((twist * part + bend) * part + slope) * part;
            }
            into[i] = scale * here;
        }

        float Sample(int index)
        {
            if ((uint)index < (uint)length) return samples[index * channels + channel];
            return isRing ? samples[(index + length) % length * channels + channel] : 0;
        }
    }

    void MoveOn(int length)
    {
        if (voice is not null || IsAtEnd) return;
        at += length * (double)now.Pitch;
        if (Tape is not null) Tape.MoveTo(at);
        else if (loops) at %= clip!.Length;
    }
}
