namespace Kestrava.Baker.Sounds.Music;

/// <summary>A chord as a musician writes it: "Bm9", "A9sus", "D/F#". Tones are semitones above C.</summary>
sealed record Chord(string Name, int Bass, int[] Tones)
{
    // Four tones each. The fifth is left out first, and the root is played by the bass.
    static readonly Dictionary<string, int[]> Kinds = new()
    {
        [""] = [0, 4, 7, 12], ["m"] = [0, 3, 7, 12], ["add9"] = [0, 2, 4, 7], ["madd9"] = [0, 2, 3, 7],
        ["6"] = [0, 4, 7, 9], ["m6"] = [0, 3, 7, 9],
        ["7"] = [0, 4, 7, 10], ["m7"] = [0, 3, 7, 10], ["maj7"] = [0, 4, 7, 11], ["maj9"] = [4, 7, 11, 14], ["m9"] = [3, 7, 10, 14],
        ["9sus"] = [0, 5, 10, 14], ["7sus"] = [0, 5, 7, 10], ["13"] = [4, 9, 10, 14], ["5"] = [0, 7, 12, 19],
        ["7b9"] = [1, 4, 7, 10], ["m7b5"] = [0, 3, 6, 10],
    };

    public static Chord Read(string name)
    {
        string[] parts = name.Split('/');
        int rootLength = parts[0].Length > 1 && parts[0][1] is '#' or 'b' ? 2 : 1;
        int root = Pitch.Class(parts[0][..rootLength]);
        int[] tones = Kinds[parts[0][rootLength..]].Select(step => (root + step) % 12).Distinct().ToArray();
        return new(name, parts.Length > 1 ? Pitch.Class(parts[1]) : root, tones);
    }
}

/// <summary>Notes as keys of a piano: 60 is middle C.</summary>
static class Pitch
{
    public static float Hertz(float key) => 440 * MathF.Pow(2, (key - 69) / 12);
    public static int Class(string name) => ("C D EF G A B".IndexOf(name[0]) + (name.EndsWith('#') ? 1 : name.EndsWith('b') ? 11 : 0)) % 12;

    /// <summary>"F#5" is 78.</summary>
    public static int Key(string name) => Class(name[..^1]) + 12 * (name[^1] - '0' + 1);

    /// <summary>The key of this pitch class nearest to another key.</summary>
    public static int Near(int pitchClass, int key) => key + ((pitchClass - key) % 12 + 18) % 12 - 6;
}

/// <summary>Moves from chord to chord as singers would: common tones stay, the others take the shortest way.</summary>
static class VoiceLeading
{
    const int TightestLow = 3; // semitones; closer tones sound muddy below middle C
    const int LowestKey = 52; // lower keys are left to the bass

    public static int[][] Lead(IEnumerable<Chord> chords, int centre)
    {
        var voicings = new List<int[]>();
        foreach (var chord in chords)
        {
            int[]? before = voicings.Count > 0 ? voicings[^1] : null;
            voicings.Add(Spread(chord.Tones, centre).MinBy(candidate => Cost(candidate, before, centre))!);
        }
        return [.. voicings];
    }

    static IEnumerable<int[]> Spread(int[] tones, int centre)
    {
        int choices = (int)Math.Pow(3, tones.Length);
        for (int choice = 0; choice < choices; choice++)
        {
            int rest = choice;
            int[] keys = new int[tones.Length];
            for (int i = 0; i < tones.Length; i++, rest /= 3) keys[i] = Pitch.Near(tones[i], centre) + 12 * (rest % 3 - 1);
            Array.Sort(keys);
            if (keys[^1] - keys[0] <= 19) yield return keys;
        }
    }

    static float Cost(int[] keys, int[]? before, int centre)
    {
        float cost = 0.35f * Math.Abs((float)keys.Average() - centre);
        for (int i = 1; i < keys.Length; i++)
        {
            int gap = keys[i] - keys[i - 1];
            if (gap < TightestLow && keys[i - 1] < 60) cost += 6 * (TightestLow - gap);
            if (gap == 1 && i == keys.Length - 1) cost += 3; // a semitone at the top sounds harsh
        }
        cost += 2 * keys.Count(key => key < LowestKey);
        if (before == null) return cost;
        foreach (int key in keys) cost += before.Min(old => Math.Abs(key - old));
        foreach (int old in before) cost += keys.Min(key => Math.Abs(key - old));
        return keys.Length == before.Length ? cost + 3 * Parallels(keys, before) : cost;
    }

    /// <summary>Counts neighbouring voices that move in parallel fifths or octaves, which sound hollow.</summary>
    static int Parallels(int[] keys, int[] before) => Enumerable.Range(1, keys.Length - 1)
        .Count(i => keys[i] != before[i] && keys[i] - keys[i - 1] == before[i] - before[i - 1] && (keys[i] - keys[i - 1]) % 12 is 0 or 7);
}
