using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>
/// The way of a sound from its place to the ears. It takes its time, and that alone bends the pitch of whoever passes by.
/// </summary>
sealed class Air
{
    const float SpeedOfSound = 343; // m/s
    const float Farthest = 343; // metres; nothing is heard from beyond
    const float FollowSeconds = 0.04f; // the game says sixty times a second where things are; in between they glide
    const float ClearHertz = 18_000; // what distance leaves of the treble
    const int Around = Rate.Hertz * 23 / 1000; // samples; sooner would ring like a pipe, later would be an echo

    readonly Delay path = new(Farthest / SpeedOfSound);
    OnePole hazeLeft = new(ClearHertz), hazeRight = new(ClearHertz);
    double following, delay; // samples; the first runs after the place, the second after the first
    float gainLeft, gainRight;

    /// <summary>How long the sound is on its way.</summary>
    public double Samples => delay;

    public void Clear(in Orders place)
    {
        path.Clear();
        hazeLeft.Value = hazeRight.Value = 0; // the sound before may have ended in a fault
        following = delay = DelayOf(place);
        (gainLeft, gainRight) = GainsOf(place);
    }

    /// <summary>Takes one channel from the left and leaves what each ear hears.</summary>
    public void Carry(Span<float> left, Span<float> right, in Orders place)
    {
        int length = left.Length;
        double from = delay, wanted = DelayOf(place);
        double follow = 1 - Math.Exp(-length * Rate.Seconds / FollowSeconds);
        if (place.HasJumped) following = delay = wanted;
        else delay += ((following += (wanted - following) * follow) - delay) * follow;

        var (endLeft, endRight) = GainsOf(place);
        float leftStep = (endLeft - gainLeft) / length, rightStep = (endRight - gainRight) / length;
        float clear = ClearHertz / (1 + place.From.Length() / 45) * (place.From.Z < 0 ? 0.7f : 1); // ears point forwards
        hazeLeft.Tune(clear);
        hazeRight.Tune(clear);
        for (int i = 0; i < length; i++)
        {
            path.Push(left[i]);
            float part = (i + 1f) / length;
            float heard = place.HasJumped
                // both places for a moment, rather than a shriek from one to the other
                ? float.Lerp(path.Read(from), path.Read(delay), part)
                : path.Read(from + (delay - from) * part);
            left[i] = (gainLeft += leftStep) * hazeLeft.Low(heard);
            right[i] = (gainRight += rightStep) * hazeRight.Low(heard);
        }
    }

    /// <summary>Gives one ear what it takes from the other: the sound fills the space between, and their sum stays as it was.</summary>
    public void Spread(Span<float> left, Span<float> right, float width)
    {
        float middle = 1 / MathF.Sqrt(1 + width * width); // no louder than before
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
        float fading = Math.Clamp(4 * (1 - metres / place.SilentBeyond), 0, 1); // over the last quarter of the way
        float level = float.Lerp(1, fading * place.FullWithin / Math.Max(metres, place.FullWithin), place.SpatialBlend);
        float side = 0.84f * place.SpatialBlend * place.From.X / Math.Max(metres, 1);
        return (level * MathF.Sqrt(1 - side), level * MathF.Sqrt(1 + side));
    }
}
