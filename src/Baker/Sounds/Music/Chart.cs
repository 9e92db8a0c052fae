namespace Kestrava.Baker.Sounds.Music;

/// <summary>One chord of a piece: where it begins, how long it lasts in beats, and the keys that are played for it.</summary>
sealed record Change(double Beat, double Length, Chord Chord, int[] Keys);

/// <summary>A chord chart as it lies on a music stand: "Em9 A13 | Dmaj9 | ...". Two chords share a bar evenly.</summary>
sealed class Chart
{
    public Change[] Changes { get; }

    /// <param name="centre">the key around which the chords are laid</param>
    public Chart(string text, int centre = 62)
    {
        var places = new List<(double Beat, double Length, Chord Chord)>();
        string[] bars = text.Split('|', StringSplitOptions.TrimEntries);
        for (int bar = 0; bar < bars.Length; bar++)
        {
            string[] names = bars[bar].Split(' ', StringSplitOptions.RemoveEmptyEntries);
            for (int i = 0; i < names.Length; i++) places.Add((4 * bar + 4.0 * i / names.Length, 4.0 / names.Length, Chord.Read(names[i])));
        }
        int[][] voicings = VoiceLeading.Lead(places.Select(place => place.Chord), centre);
        Changes = [.. places.Select((place, i) => new Change(place.Beat, place.Length, place.Chord, voicings[i]))];
    }

    public IEnumerable<Change> Between(int fromBar, int toBar) =>
        Changes.Where(change => change.Beat >= 4 * fromBar && change.Beat < 4 * toBar);
    public Change At(double beat) => Changes.Last(change => change.Beat <= beat + 1e-6);
    public Change After(Change change) => Changes[(Array.IndexOf(Changes, change) + 1) % Changes.Length];
}
