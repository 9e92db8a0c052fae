using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Engine.Sound;

/// <summary>
/// Mixes all sounds in groups. Volumes are named parameters in decibels; snapshots change the whole mix at once. Groups and parameters are set up before
/// the mixer becomes <see cref="Audio.Mixer"/>; everything else may change while it plays.
/// </summary>
public sealed class Mixer
{
    internal const int Block = 480; // samples that are mixed at a time, at most: a hundredth of a second

    readonly Dictionary<string, MixerParameter> parameters = [];
    readonly List<MixerGroup> groups = [];
    readonly Reverb surroundings = new(1.5f, 2.6f, 3600, 0.018f, drift: 40);
    readonly Sum sum = new();
    Blend? requested;
    float blended = 1, blendSeconds, echoFrom = 1, echoTo = 1;

    public string Name { get; }

    /// <summary>The group of sounds that name none.</summary>
    public MixerGroup Master { get; }

    public Mixer(string name)
    {
        Name = name;
        Master = AddGroup();
    }

    /// <param name="volumeParameter">the name under which the group's volume can be set; several groups may share one</param>
    /// <param name="muffledAbove">hertz above which walls absorb the sound; 0 without walls</param>
    public MixerGroup AddGroup(string? volumeParameter = null, float muffledAbove = 0)
    {
        var group = new MixerGroup(volumeParameter is null ? null : AddParameter(volumeParameter), muffledAbove);
        groups.Add(group);
        return group;
    }

    public MixerParameter AddParameter(string name) =>
        parameters.TryGetValue(name, out var known) ? known : parameters[name] = new();

    /// <summary>Returns false if there is no such parameter.</summary>
    public bool SetParameter(string name, float decibels)
    {
        if (!parameters.TryGetValue(name, out var parameter)) return false;
        if (float.IsFinite(decibels)) parameter.Decibels = decibels;
        return true;
    }

    public bool TryGetParameter(string name, out float decibels)
    {
        bool isKnown = parameters.TryGetValue(name, out var parameter);
        decibels = isKnown ? parameter!.Decibels : 0;
        return isKnown;
    }

    public void BlendTo(Snapshot snapshot, float seconds) => Volatile.Write(ref requested, new(snapshot, seconds));

    // ---- on the thread that feeds the speakers

    /// <summary>Adds up what the groups have collected and empties them.</summary>
    internal Sum Finish(int length)
    {
        if (Interlocked.Exchange(ref requested, null) is { } blend) Begin(blend);
        blended = Math.Min(1, blended + length * Rate.Seconds / blendSeconds);
        sum.Clear();
        foreach (var group in groups) group.Empty(sum, length, blended);
        surroundings.Decay(float.Lerp(echoFrom, echoTo, blended));
        for (int i = 0; i < length; i++)
        {
            var (left, right) = surroundings.Next(sum.EchoLeft[i], sum.EchoRight[i]);
            sum.Left[i] += left;
            sum.Right[i] += right;
        }
        return sum;
    }

    void Begin(Blend blend)
    {
        foreach (var group in groups) group.BlendTo(blend.To, blended);
        (echoFrom, echoTo) = (float.Lerp(echoFrom, echoTo, blended), blend.To.EchoSeconds);
        (blended, blendSeconds) = (0, Math.Max(blend.Seconds, 0.001f));
    }

    sealed record Blend(Snapshot To, float Seconds);
}

/// <summary>A named value of the mixer, such as a volume that the player can set.</summary>
public sealed class MixerParameter
{
    public float Decibels;
}

/// <summary>One block of the complete mix, before it goes to the speakers.</summary>
sealed class Sum
{
    public readonly float[] Left = new float[Mixer.Block], Right = new float[Mixer.Block];
    public readonly float[] EchoLeft = new float[Mixer.Block], EchoRight = new float[Mixer.Block];

    public void Clear()
    {
        Array.Clear(Left);
        Array.Clear(Right);
        Array.Clear(EchoLeft);
        Array.Clear(EchoRight);
    }
}
