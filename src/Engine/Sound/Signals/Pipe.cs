namespace Kestrava.Engine.Sound.Signals;

/// <summary>A length of pipe with a sound wave in each direction. Read both ends first, then push what enters at each end.</summary>
public struct Pipe
{
    const float SpeedOfSound = 560; // m/s in gas of some 500 °C

    readonly float[] away, back;
    int now;

    public Pipe(float metres)
    {
        int length = Math.Max(1, (int)MathF.Round(metres / SpeedOfSound * Rate.Hertz));
        (away, back) = (new float[length], new float[length]);
    }

    public readonly float AtFarEnd => away[now];
    public readonly float AtNearEnd => back[now];

    public void Push(float intoNearEnd, float intoFarEnd)
    {
        away[now] = intoNearEnd;
        back[now] = intoFarEnd;
        if (++now == away.Length) now = 0;
    }
}
