using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>Sounds with a common volume and common effects. Each source names the group that it belongs to.</summary>
public sealed class MixerGroup
{
    const float ThroughWalls = 0.8f;

    readonly float[] left = new float[Mixer.Block], right = new float[Mixer.Block];
    readonly MixerParameter? volume;
    readonly bool isMuffled;
    OnePole wallLeft, wallRight;
    bool isSilent = true;
    float direct = 1, echo; // gains at the end of the last block
    (float Direct, float Echo) from = (0, Decibels.Silence), to = (0, Decibels.Silence); // decibels

    /// <summary>Stays audible while the game is paused, unlike the sounds of the world.</summary>
    public bool OutlivesTime;

    internal MixerGroup(MixerParameter? volume, float muffledAbove)
    {
        (this.volume, isMuffled) = (volume, muffledAbove > 0);
        (wallLeft, wallRight) = (new(muffledAbove), new(muffledAbove));
    }

    /// <summary>Adds a sound whose volume changes gradually from one value to another, to avoid clicks.</summary>
    internal void Add(ReadOnlySpan<float> fromLeft, ReadOnlySpan<float> fromRight, float start, float end)
    {
        isSilent = false;
        float step = (end - start) / fromLeft.Length;
        for (int i = 0; i < fromLeft.Length; i++)
        {
            start += step;
            left[i] += start * fromLeft[i];
            right[i] += start * fromRight[i];
        }
    }

    internal void BlendTo(Snapshot snapshot, float blended)
    {
        from = At(blended);
        to = snapshot.LevelsOf(this);
    }

    /// <summary>Adds the collected sounds to the mix, both directly and as input for the reverb, and empties the group.</summary>
    internal void Empty(Sum sum, int length, float blended)
    {
        var level = At(blended);
        float loudness = volume is null ? 1 : Decibels.ToGain(volume.Decibels);
        float directEnd = loudness * Decibels.ToGain(level.Direct), echoEnd = loudness * Decibels.ToGain(level.Echo);
        if (isSilent)
        {
            (direct, echo) = (directEnd, echoEnd);
            return;
        }
        float directStep = (directEnd - direct) / length, echoStep = (echoEnd - echo) / length;
        if (isMuffled) Muffle(length);
        for (int i = 0; i < length; i++)
        {
            direct += directStep;
            echo += echoStep;
            sum.Left[i] += direct * left[i];
            sum.Right[i] += direct * right[i];
            sum.EchoLeft[i] += echo * left[i];
            sum.EchoRight[i] += echo * right[i];
        }
        (direct, echo) = (directEnd, echoEnd);
        Array.Clear(left);
        Array.Clear(right);
        isSilent = true;
    }

    void Muffle(int length)
    {
        for (int i = 0; i < length; i++)
        {
            left[i] = ThroughWalls * wallLeft.Low(left[i]);
            right[i] = ThroughWalls * wallRight.Low(right[i]);
        }
    }

    (float Direct, float Echo) At(float blended) => (float.Lerp(from.Direct, to.Direct, blended), float.Lerp(from.Echo, to.Echo, blended));
}
