using System.Globalization;
using Kestrava.Engine.Sound.Signals;

namespace Kestrava.Baker.Sounds.Music;

delegate float[] Instrument(float key, double seconds, float force);

/// <param name="from">the key that the voice comes from</param>
delegate float[] Singer(float key, double seconds, float force, float from);

/// <summary>
/// The players. Each turns written patterns into a part on a reel of its own, with human timing: a few milliseconds early or
/// late, and no two strokes equally strong.
/// </summary>
sealed class Players(Tempo tempo, uint seed)
{
    const float HandMs = 3; // deviation of one player's timing

    Noise noise = new(seed);

    /// <summary>Sixteenth by sixteenth: X is an accent, x a stroke, o a ghost, . a rest. The pattern repeats.</summary>
    public void Drum(Reel reel, int fromBar, int toBar, string pattern, Func<float, float[]> drum, float gain,
        float pan = 0, float lateMs = 0)
    {
        for (int step = 0; step < 16 * (toBar - fromBar); step++)
        {
            float force = Force(pattern[step % pattern.Length]) * noise.Between(0.9f, 1.05f);
            if (force > 0) reel.Add(Human(4 * fromBar + step / 4.0, lateMs), () => drum(force), gain, pan);
        }
    }

    /// <summary>Chords in a rhythm, rolled from the lowest key upwards like a hand that comes down.</summary>
    public void Comp(Reel reel, IEnumerable<Change> changes, Instrument instrument, float gain, float rollMs,
        params (double Beat, double Length, float Force)[] rhythm)
    {
        foreach (var change in changes)
            foreach (var (beat, length, force) in rhythm.Where(stroke => stroke.Beat < change.Length))
                for (int i = 0; i < change.Keys.Length; i++)
                {
                    int key = change.Keys[i];
                    double at = Human(change.Beat + beat, i * rollMs), seconds = Seconds(Math.Min(length, change.Length - beat));
                    float touch = force * noise.Between(0.88f, 1) * (i == change.Keys.Length - 1 ? 1.1f : 0.95f); // the top voice is the loudest
                    reel.Add(at, () => instrument(key, seconds, touch), gain, 0.5f * (i / 1.5f - 1));
                }
    }

    /// <summary>One chord tone at a time. Digits choose the voice from below, a dot rests, + is an octave above the lowest.</summary>
    public void Arpeggio(Reel reel, Chart chart, int fromBar, int toBar, string pattern, double step, Instrument instrument, float gain,
        int up = 0, float spread = 0.4f)
    {
        int steps = (int)Math.Round(4 * (toBar - fromBar) / step);
        for (int i = 0; i < steps; i++)
        {
            char sign = pattern[i % pattern.Length];
            if (sign == '.') continue;
            double beat = 4 * fromBar + i * step;
            int[] keys = chart.At(beat).Keys;
            int key = up + (sign == '+' ? keys[0] + 12 : keys[Math.Min(sign - '1', keys.Length - 1)]);
            float force = (i % 4 == 0 ? 0.8f : 0.6f) * noise.Between(0.85f, 1.1f);
            reel.Add(Human(beat), () => instrument(key, Seconds(step * 1.6), force), gain, spread * (i % 2 == 0 ? -1 : 1));
        }
    }

    /// <summary>The bass, in sixteenths: r root, f fifth, o octave, a a step into the next root, . rest, - holds on.</summary>
    public void Bass(Reel reel, Chart chart, int fromBar, int toBar, string pattern, int[] scale, Instrument instrument, float gain,
        int around = 36)
    {
        const double step = 0.25;
        for (int i = 0; i < 16 * (toBar - fromBar); i++)
        {
            char sign = pattern[i % pattern.Length];
            if (sign is '.' or '-') continue;
            int held = 1;
            while (i + held < 16 * (toBar - fromBar) && pattern[(i + held) % pattern.Length] == '-') held++;
            double beat = 4 * fromBar + i * step;
            var change = chart.At(beat);
            var (root, next) = (Pitch.Near(change.Chord.Bass, around), Pitch.Near(chart.After(change).Chord.Bass, around));
            int key = sign switch
            {
                'f' => root + (change.Chord.Tones.Contains((root + 6) % 12) ? 6 : 7), // the chord may have narrowed its fifth
                'o' => root + 12,
                'a' => next == root ? root + 7 : StepInto(next, root, scale),
                _ => root,
            };
            float force = (i * step % 2 == 0 ? 0.95f : 0.8f) * noise.Between(0.93f, 1.03f);
            reel.Add(Human(beat, 4), () => instrument(key, Seconds(held * step * 0.92), force), gain);
        }
    }

    /// <inheritdoc cref="Sing(Reel, int, string, Singer, float, float, int)"/>
    public void Sing(Reel reel, int bar, string line, Instrument instrument, float gain, float pan = 0, int up = 0) =>
        Sing(reel, bar, line, (key, seconds, force, _) => instrument(key, seconds, force), gain, pan, up);

    /// <summary>A written line: "F#5 1.5, E5 .5, - 2". A dash rests.</summary>
    public void Sing(Reel reel, int bar, string line, Singer voice, float gain, float pan = 0, int up = 0)
    {
        double beat = 4.0 * bar;
        int before = 0;
        foreach (string note in line.Split(',', StringSplitOptions.TrimEntries))
        {
            string[] parts = note.Split(' ');
            double length = double.Parse(parts[1], CultureInfo.InvariantCulture);
            if (parts[0] != "-")
            {
                int key = Pitch.Key(parts[0]) + up;
                float force = (beat % 2 == 0 ? 0.82f : 0.7f) * noise.Between(0.92f, 1.05f) + (length > 1.2 ? 0.08f : 0);
                int from = before == 0 ? key - 1 : before;
                reel.Add(Human(beat, 6), () => voice(key, Seconds(length * 0.95), force, from), gain, pan);
                before = key;
            }
            beat += length;
        }
    }

    public double Seconds(double beats) => beats * 60 / tempo.BeatsPerMinute;

    /// <summary>The note of the scale next to the coming one: above or below it, whichever is on the way.</summary>
    static int StepInto(int next, int from, int[] scale)
    {
        int way = from > next ? 1 : -1;
        int key = next + way;
        while (!scale.Contains((key % 12 + 12) % 12)) key += way;
        return key;
    }

    static float Force(char sign) => sign switch { 'X' => 1, 'x' => 0.75f, 'o' => 0.4f, _ => 0 };
    double Human(double beat, float lateMs = 0) => beat + (lateMs + HandMs * noise.Bell()) * 0.001 * tempo.BeatsPerMinute / 60;
}
