using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>The path of a sound from its place to the listener. It takes time, and this delay produces the Doppler effect of passing cars.</summary>
sealed class Air
{
    const float SpeedOfSound = 343; // m/s
    const float Farthest = 343; // metres; nothing is heard from beyond
    const float FollowSeconds = 0.04f; // smooths the positions, which the game updates only sixty times a second
    const float ClearHertz = 18_000; // treble that is heard close by; distance reduces it
    const int Around = Rate.Hertz * 23 / 1000; // samples; less would ring like a pipe, more would be heard as an echo

    readonly Delay path = new(Farthest / SpeedOfSound);
    OnePole hazeLeft = new(ClearHertz), hazeRight = new(ClearHertz);
    double following, delay; // samples; the first smooths the distance, the second smooths the first
    float gainLeft, gainRight;

    /// <summary>How long the sound takes to reach the listener, in samples.</summary>
    public double Samples => delay;

    public void Clear(in Orders place)
    {
        path.Clear();
        hazeLeft.Value = hazeRight.Value = 0; // the previous sound may have ended with invalid numbers
        following = delay = DelayOf(place);
        (gainLeft, gainRight) = GainsOf(place);
    }

    /// <summary>Takes a single channel from <paramref name="left"/> and writes what each ear hears.</summary>
    public void Carry(Span<float> left, Span<float> right, in Orders place)
    {
        int length = left.Length;
        double from = delay, wanted = DelayOf(place);
        double follow = 1 - Math.Exp(-length * Rate.Seconds / FollowSeconds);
        if (place.HasJumped) following = delay = wanted;
        else delay += ((following += (wanted - following) * follow) - delay) * follow;

        var (endLeft, endRight) = GainsOf(place);
        float leftStep = (endLeft - gainLeft) / length, rightStep = (endRight - gainRight) / length;
        float clear = ClearHertz / (1 + place.From.Length() / 45) * (place.From.Z < 0 ? 0.7f : 1); // duller from behind
        hazeLeft.Tune(clear);
        hazeRight.Tune(clear);
        for (int i = 0; i < length; i++)
        {
            path.Push(left[i]);
            float part = (i + 1f) / length;
            float heard = place.HasJumped
                // crossfade between both places, as gliding from one to the other would shriek
                ? float.Lerp(path.Read(from), path.Read(delay), part)
                : path.Read(from + (delay - from) * part);
            left[i] = (gainLeft += leftStep) * hazeLeft.Low(heard);
            right[i] = (gainRight += rightStep) * hazeRight.Low(heard);
        }
    }

    /// <summary>Adds a delayed copy to one ear and subtracts it from the other: the sound becomes wide, and the sum of both ears stays the same.</summary>
    public void Spread(Span<float> left, Span<float> right, float width)
    {
        float middle = 1 / MathF.Sqrt(1 + width * width); // keeps the loudness
        for (int i = 0; i < left.Length; i++)
        {
            path.Push(left[i]);
            float here = middle * left[i], around = middle * width * path.Read(Around);
            (left[i], right[i]) = (here + around, here - around);
        }
    }

    static double DelayOf(in Orders place) => Math.Min(place.From.Length(), Farthest) * place.SpatialBlend / SpeedOfSound * Rate.Hertz;

    static (float Left, float Right) GainsOf(in Orders place)
    {
        float metres = place.From.Length();
        float fading = Math.Clamp(4 * (1 - metres / place.SilentBeyond), 0, 1); // fades over the last quarter of the distance
        float level = float.Lerp(1, fading * place.FullWithin / Math.Max(metres, place.FullWithin), place.SpatialBlend);
        float side = 0.84f * place.SpatialBlend * place.From.X / Math.Max(metres, 1);
        return (level * MathF.Sqrt(1 - side), level * MathF.Sqrt(1 + side));
    }
}
