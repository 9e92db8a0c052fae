namespace Kestrava.Baker.Sounds.Music;

/// <summary>
/// Night road: B minor, the menu's relative key, with a steady soft kick. The second half sings and ends on the dominant.
/// </summary>
static class CruiseTheme
{
    static readonly Tempo Tempo = new(102, 32, 0.14f);
    static readonly int[] BMinor = [11, 1, 2, 4, 6, 7, 9];

    public static readonly Chart Chart = new("""
        Bmadd9 | Bmadd9 | Gmaj7 | Gmaj7     | Dadd9/F# | Aadd9 | Em9    | F#m7 |
        Bmadd9 | Bmadd9 | Gmaj7 | Gmaj7     | Dadd9/F# | Aadd9 | Em9    | F#7sus |
        Gmaj7  | A6     | Bm7   | Dadd9/F#  | Gmaj7    | A6    | F#7sus | F#7 |
        Gmaj7  | A6     | Bm7   | Dadd9/F#  | Em7      | Gmaj7 | F#7sus | F#7
        """.ReplaceLineEndings(" "), 58);

    const string Verse = "B4 1.5, D5 .5, F#5 2, E5 1, C#5 1, E5 2, D5 1.5, F#5 .5, A5 2, F#5 1, E5 .5, D5 .5, A4 2";
    const string Half = "B4 1.5, D5 .5, F#5 1.5, G5 .5, A5 1, E5 1, C#5 1, E5 1, F#5 2, E5 1, B4 1, C#5 2, A#4 1, C#5 1";
    const string Close = "G5 1.5, F#5 .5, E5 1, B4 1, B4 1, D5 1, F#5 1, A5 1, B5 2, F#5 1, E5 1, F#5 2.5, - 1.5";

    public static Reel Compose()
    {
        var band = new Players(Tempo, 41);
        Reel pad = new(Tempo), pluck = new(Tempo), stab = new(Tempo), lead = new(Tempo), bell = new(Tempo), bass = new(Tempo), drums = new(Tempo);
        double[] kicks = Enumerable.Range(0, 32 * 4).Select(beat => (double)beat).ToArray();

        band.Comp(pad, Chart.Changes, Instruments.Pad(2.2f, 0.25f), 0.28f, 0, (0, 4, 0.7f));
        band.Arpeggio(pluck, Chart, 0, 8, "1..3..2..4..3.+.", 0.25, Instruments.Pluck(1.1f), 0.42f, 12);
        band.Arpeggio(pluck, Chart, 8, 16, "1.32.4.3+.24.31.", 0.25, Instruments.Pluck(1.3f), 0.38f, 12);
        band.Arpeggio(pluck, Chart, 16, 32, "1..3..2..4..3.+.", 0.25, Instruments.Pluck(0.9f), 0.28f, 12);
        band.Comp(stab, Chart.Between(8, 32), Instruments.ElectricPiano, 0.24f, 5, (0.75, 0.5, 0.5f), (2.5, 1, 0.42f));
        band.Sing(lead, 16, Verse, Instruments.Lead, 0.42f);
        band.Sing(lead, 20, Half, Instruments.Lead, 0.42f);
        band.Sing(lead, 24, Verse, Instruments.Lead, 0.42f);
        band.Sing(lead, 24, Verse, Instruments.Vibraphone, 0.12f, 0.3f, 12);
        band.Sing(lead, 28, Close, Instruments.Lead, 0.42f);
        band.Sing(bell, 24, Verse, Instruments.Vibraphone, 0.24f, 0.2f);
        band.Sing(bell, 28, Close, Instruments.Vibraphone, 0.24f, 0.2f);

        band.Bass(bass, Chart, 0, 16, "r--.r-.r--.r..a-", BMinor, Instruments.DrivenBass(0.6f), 0.42f);
        band.Bass(bass, Chart, 16, 32, "r-.r--o.r-.r--a-", BMinor, Instruments.DrivenBass(0.75f), 0.42f);

        band.Drum(drums, 0, 32, "x...x...x...x...", Drums.Kick, 0.55f);
        band.Drum(drums, 4, 32, "....x.......x..o", Drums.Clap, 0.75f, 0.05f, -20); // its loudest hand is the last
        band.Drum(drums, 0, 32, "o.xoo.xoo.xoo.xx", Drums.Hat, 0.38f, 0.25f, -2);
        band.Drum(drums, 8, 32, "..x...x...x...x.", Drums.OpenHat, 0.22f, -0.2f);
        band.Drum(drums, 16, 32, "xoxoxoxoxoxoxoxo", Drums.Shaker, 0.28f, -0.4f);
        band.Drum(drums, 15, 16, "............x.xx", Drums.Snare, 0.35f);
        band.Drum(drums, 16, 17, "x...............", Drums.Crash, 0.5f, 0.3f);

        return Round(lead).Then(Round(bell));

        Reel Round(Reel singer)
        {
            var moving = pad.Chorus().Mix(pluck).Mix(stab, 1).Duck(Tempo, kicks, 0.55f);
            var room = new Reel(Tempo).Mix(moving, 0.4f).Mix(singer, 0.5f).Mix(drums, 0.12f).Hall(1, 2, 4800);
            var echo = new Reel(Tempo).Mix(pluck, 0.55f).Mix(singer, 0.4f).Echo(band.Seconds(0.75), 0.45f).Duck(Tempo, kicks, 0.4f);
            return moving.Mix(singer).Mix(bass.Duck(Tempo, kicks, 0.5f, 0.4f)).Mix(drums).Mix(room, 0.5f).Mix(echo, 2).Master(1, 1);
        }
    }
}
