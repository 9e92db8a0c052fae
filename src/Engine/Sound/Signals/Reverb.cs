namespace Kestrava.Engine.Sound.Signals;

/// <summary>The reverberation of a room: eight delays that feed each other through a lossless matrix, so that only the walls determine the decay.</summary>
public sealed class Reverb
{
    const float DriftHertz = 1.6f;
    static readonly float[] metres = [9.7f, 11.3f, 13.1f, 14.9f, 17.3f, 19.1f, 21.7f, 24.1f]; // without common factors, or the room would ring

    readonly Delay[] paths = new Delay[8];
    readonly int[] lengths = new int[8]; // samples
    readonly float[] kept = new float[8], echoes = new float[8];
    readonly OnePole[] walls = new OnePole[8];
    readonly Delay before = new(0.12);
    readonly int wait;
    readonly float drift; // samples
    float phase;
    OnePole floor = new(140), floorRight = new(140);

    /// <param name="size">1 is a hall of 20 m; a tunnel 1.6, a room 0.4</param>
    /// <param name="seconds">until the sound has fallen by 60 dB</param>
    /// <param name="drift">samples by which the delays vary slowly; without it, an engine would make them ring like a bell</param>
    public Reverb(float size, float seconds, float brightHertz, float waitSeconds = 0.012f, float drift = 0)
    {
        (wait, this.drift) = (Rate.Samples(waitSeconds), drift);
        for (int i = 0; i < 8; i++)
        {
            lengths[i] = Rate.Samples(metres[i] * size / 343);
            paths[i] = new(lengths[i] * Rate.Seconds + 0.001);
            walls[i] = new(brightHertz);
        }
        Decay(seconds);
    }

    public void Decay(float seconds)
    {
        for (int i = 0; i < 8; i++) kept[i] = MathF.Pow(0.001f, lengths[i] * Rate.Seconds / seconds);
    }

    /// <summary>Returns only the reverberation, without the sound itself.</summary>
    public (float Left, float Right) Next(float left, float right)
    {
        before.Push(left + right);
        // early reflections from four nearby walls
        float late = 0.55f * (before.Read(wait) - before.Read(wait + 337) + before.Read(wait + 613) + before.Read(wait + 1031));
        float side = 0.5f * (left - right);
        float sum = 0;
        Wave.Turn(ref phase, DriftHertz * Rate.Seconds);
        for (int i = 0; i < 8; i++)
        {
            double away = lengths[i] + drift * Wave.Sine(phase + 0.37f * i);
            sum += echoes[i] = kept[i] * walls[i].Low(drift == 0 ? paths[i].Read(lengths[i]) : paths[i].Read(away));
        }
        sum *= 0.25f; // a lossless reflection in eight dimensions, which mixes every path with every other
        for (int i = 0; i < 8; i++) paths[i].Push(echoes[i] - sum + 0.35f * (late + (i % 2 == 0 ? side : -side)));
        float l = echoes[0] + echoes[2] - echoes[4] - echoes[6];
        float r = echoes[1] + echoes[3] - echoes[5] - echoes[7];
        return (floor.High(l), floorRight.High(r));
    }
}
