namespace Kestrava.Baker.Sounds;

/// <summary>Quiet sounds for buttons and for events on the road, like small wooden bars tuned to the key of the menu's music (D major).</summary>
static class InterfaceClips
{
    const float D5 = 587.33f, E5 = 659.26f, FSharp5 = 739.99f, A5 = 880, D6 = 1174.66f, E6 = 1318.51f, A6 = 1760;

    public static float[] Tap() => Bar(new(0.14, 22), 0, A5, 0.022f, 1).Finish(0.17f);
    public static float[] Back() => Bar(Bar(new(0.2, 23), 0, A5, 0.018f, 0.7f), 0.045, D5, 0.03f, 1).Finish(0.15f);
    public static float[] Confirm() => Bar(Bar(new(0.5, 24), 0, A5, 0.05f, 0.8f), 0.07, D6, 0.11f, 1).Finish(0.2f);

    /// <summary>Two low, damped knocks a tone apart: a refusal that does not sound harsh.</summary>
    public static float[] Refuse() => Bar(Bar(new(0.3, 26), 0, E5 / 2, 0.035f, 1), 0.095, D5 / 2, 0.05f, 1).Finish(0.2f);

    /// <summary>A gate was passed.</summary>
    public static float[] Gate() => Bar(Bar(new(0.6, 29), 0, D6, 0.06f, 0.8f), 0.06, A6, 0.14f, 1).Finish(0.2f);

    /// <summary>Coins were earned. It is the quietest of all, because it plays often.</summary>
    public static float[] Earned() => Bar(Bar(new(0.4, 30), 0, E6, 0.03f, 0.8f), 0.05, A6, 0.08f, 0.9f).Finish(0.09f);

    public static float[] Triumph() =>
        Bar(Bar(Bar(Bar(new(1.2, 31), 0, D5, 0.12f, 0.8f), 0.09, FSharp5, 0.12f, 0.8f), 0.18, A5, 0.14f, 0.9f), 0.27, D6, 0.3f, 1).Finish(0.26f);

    /// <summary>The countdown before a start, and the start itself an octave higher.</summary>
    public static float[] Count() => Lamp(new(0.3, 27), A5 / 2, 0.05f).Finish(0.24f);
    public static float[] Go() => Lamp(new(0.9, 28), A5, 0.2f).Finish(0.22f);

    static Foley Lamp(Foley clip, float hertz, float decay) => Bar(Bar(clip, 0, hertz, decay, 1), 0, hertz * 1.5f, decay * 0.8f, 0.45f);

    /// <summary>A struck bar: its tone, the overtone two octaves above, and the felt of the mallet.</summary>
    static Foley Bar(Foley clip, double at, float hertz, float decay, float gain) => clip
        .Ring(at, hertz, decay, gain).Ring(at, hertz * 3.98f, decay * 0.25f, 0.16f * gain).Ring(at, hertz * 9.2f, 0.004f, 0.05f * gain)
        .Burst(at, hertz * 1.6f, 1.2f, 0.004f, 0.16f * gain);
}
