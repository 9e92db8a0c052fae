/*
 * Builds the cruise loop as two rounds over the same 32-bar chart. Compose writes pad and stab
 * once for both rounds, and for each round a separate set of tune, pluck, bass and drums. The
 * local Round ducks the chords, the bass and the echo at the kicks it is handed, then adds tune,
 * drums and room and masters the sum. The list of kicks is kept apart from the drum patterns, so a
 * change to one has to be made in the other.
 */
namespace Kestrava.Baker.Sounds.Music;

/// <summary>
/// The cruise theme, for roads at night: B minor, the menu's relative key, with a steady soft kick. The second half has a melody and ends on the dominant.
/// </summary>
static class CruiseTheme
{
    static readonly Tempo Tempo = new(102, 32, 0.14f);
    /// <summary>
    /// Pitch classes with C as 0, rising from B (11). The A sharp (10) of F#7 is missing here,
    /// though the melodies use it over that chord.
    /// </summary>
    static readonly int[] BMinor = [11, 1, 2, 4, 6, 7, 9];

    /// <summary>
    /// Four rows of eight bars. The last two rows open with the same four chords, which is why
    /// Verse can be sung at bar 16 and again at bar 24.
    /// </summary>
    public static readonly Chart Chart = new("""
        Bmadd9 | Bmadd9 | Gmaj7 | Gmaj7     | Dadd9/F# | Aadd9 | Em9    | F#m7 |
        Bmadd9 | Bmadd9 | Gmaj7 | Gmaj7     | Dadd9/F# | Aadd9 | Em9    | F#7sus |
        Gmaj7  | A6     | Bm7   | Dadd9/F#  | Gmaj7    | A6    | F#7sus | F#7 |
        Gmaj7  | A6     | Bm7   | Dadd9/F#  | Em7      | Gmaj7 | F#7sus | F#7
        """.ReplaceLineEndings(" "), 58);

    /// <summary>
    /// Verse, Half and Close last 16 beats each, four bars, and are chained from bar 16 as Verse,
    /// Half, Verse, Close. Half and Close are not interchangeable: Half has A#4 where F#7 follows
    /// F#7sus, and Close starts over Em7.
    /// </summary>
    const string Verse = "B4 1.5, D5 .5, F#5 2, E5 1, C#5 1, E5 2, D5 1.5, F#5 .5, A5 2, F#5 1, E5 .5, D5 .5, A4 2";
    const string Half = "B4 1.5, D5 .5, F#5 1.5, G5 .5, A5 1, E5 1, C#5 1, E5 1, F#5 2, E5 1, B4 1, C#5 2, A#4 1, C#5 1";
    /// <summary>
    /// The closing dash takes up the last 1.5 beats, so the line still counts 16 and the tune is
    /// silent before the next round.
    /// </summary>
    const string Close = "G5 1.5, F#5 .5, E5 1, B4 1, B4 1, D5 1, F#5 1, A5 1, B5 2, F#5 1, E5 1, F#5 2.5, - 1.5";

    const string Night = """
        F#4 1.5, B4 .5, C#5 2, D5 1, C#5 .5, B4 .5, F#4 2, G4 1.5, B4 .5, D5 2, F#5 1.5, E5 .5, D5 1, B4 1,
        A4 1.5, D5 .5, E5 1, F#5 1, E5 1.5, C#5 .5, B4 1, A4 1, B4 1, D5 1, G5 1, F#5 1, E5 2, C#5 1, B4 1
        """;
    /// <summary>
    /// Lasts 32 beats, as Verse and Half do together, and takes their place at bars 16 to 24 in the
    /// second round. Its last bar begins on A#4, the third of F#7.
    /// </summary>
    const string Lights = """
        D5 1, B4 1, G4 1, B4 1, C#5 1.5, E5 .5, F#5 2, D5 1, F#5 1, A5 1, F#5 1, E5 1.5, D5 .5, A4 2,
        B4 1, D5 1, F#5 2, E5 1.5, F#5 .5, C#5 2, B4 1, C#5 1, E5 1, F#5 1, A#4 1, C#5 1, E5 1, F#5 1
        """;

    public static Reel Compose()
    {
        var band = new Players(Tempo, 41);
        Reel pad = new(Tempo), pluck = new(Tempo), stab = new(Tempo), lead = new(Tempo), bell = new(Tempo), bass = new(Tempo), drums = new(Tempo);
        // One kick on every beat, 0 to 127, matching the first round's Kick pattern of four
        // strokes a bar for 32 bars.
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

        band.Bass(bass, Chart, 0, 16, "r--.r-.r--.r..a-", BMinor, Instruments.DrivenBass(0.6f), 0.42f);
        band.Bass(bass, Chart, 16, 32, "r-.r--o.r-.r--a-", BMinor, Instruments.DrivenBass(0.75f), 0.42f);

        band.Drum(drums, 0, 32, "x...x...x...x...", Drums.Kick, 0.55f);
        band.Drum(drums, 4, 32, "....x.......x..o", Drums.Clap, 0.75f, 0.05f, -20); // early, because the last of its four strokes is the loudest
        band.Drum(drums, 0, 32, "o.xoo.xoo.xoo.xx", Drums.Hat, 0.38f, 0.25f, -2);
        band.Drum(drums, 8, 32, "..x...x...x...x.", Drums.OpenHat, 0.22f, -0.2f);
        band.Drum(drums, 16, 32, "xoxoxoxoxoxoxoxo", Drums.Shaker, 0.28f, -0.4f);
        // A fill in the last bar before the tune enters; the crash on bar 16 completes it.
        band.Drum(drums, 15, 16, "............x.xx", Drums.Snare, 0.35f);
        band.Drum(drums, 16, 17, "x...............", Drums.Crash, 0.5f, 0.3f);

        // In the second round the beat enters after sixteen bars, and other instruments have the tune.
        Reel keys = new(Tempo), steps = new(Tempo), brushes = new(Tempo);
        band.Arpeggio(keys, Chart, 0, 16, "1..2..3...4...3.", 0.25, Instruments.ElectricPiano, 0.34f, 12);
        band.Arpeggio(keys, Chart, 16, 32, "+.4.3.+.2.4.3.2.", 0.25, Instruments.Pluck(), 0.32f, 12);
        // From here bell carries the tune of the second round without a gap: Night from bar 8,
        // Lights from 16, Verse from 24 and Close from 28.
        band.Sing(bell, 8, Night, Instruments.Guitar, 0.5f, -0.1f);
        band.Sing(bell, 16, Lights, Instruments.ElectricPiano, 0.36f, 0.1f);
        band.Sing(bell, 24, Verse, Instruments.Vibraphone, 0.34f, 0.2f);
        band.Sing(bell, 28, Close, Instruments.Vibraphone, 0.34f, 0.2f);
        band.Bass(steps, Chart, 0, 16, "r-----..f-----a-", BMinor, Instruments.DrivenBass(0.5f), 0.44f);
        band.Bass(steps, Chart, 16, 32, "r-..r-o-..r-f-a-", BMinor, Instruments.DrivenBass(0.75f), 0.42f);
        // These soft kicks are not in the list for Duck, so the chords stay level until the full
        // kick enters at bar 16.
        band.Drum(brushes, 4, 16, "x.........x.....", Drums.SoftKick, 0.55f);
        band.Drum(brushes, 8, 16, "........x.....o.", Drums.Rim, 0.42f, -0.2f, 6);
        band.Drum(brushes, 0, 16, "o.x.o.xoo.x.o.xo", Drums.Shaker, 0.5f, 0.35f);
        band.Drum(brushes, 15, 16, "........x.x.xxxx", Drums.Snare, 0.3f);
        band.Drum(brushes, 16, 32, "x...x...x...x...", Drums.Kick, 0.55f);
        band.Drum(brushes, 16, 32, "....x..o....x...", Drums.Clap, 0.7f, 0.05f, -20);
        band.Drum(brushes, 16, 32, "..xo..xo..xo..xo", Drums.Hat, 0.4f, 0.25f, -2);
        band.Drum(brushes, 16, 17, "x...............", Drums.Crash, 0.5f, 0.3f);

        // Beat 64 is the start of bar 16, where the second round's Kick begins, so the slice drops
        // the 64 earlier beats.
        return Round(lead, pluck, bass, drums, kicks).Then(Round(bell, keys, steps, brushes, kicks[64..]));

        Reel Round(Reel singer, Reel pluck, Reel bass, Reel drums, double[] kicks)
        {
            // The pluck and stab are mixed in before Duck and so pulse with the pad. The dip
            // recovers in 0.75 beat, about 0.44 s, and is over before the next kick one beat
            // later.
            var moving = pad.Chorus().Mix(pluck).Mix(stab, 1).Duck(Tempo, kicks, 0.55f);
            var room = new Reel(Tempo).Mix(moving, 0.4f).Mix(singer, 0.5f).Mix(drums, 0.12f).Hall(1, 2, 4800);
            // Ducked as well, because the repeats would otherwise fill the dips made in the
            // chords.
            var echo = new Reel(Tempo).Mix(pluck, 0.55f).Mix(singer, 0.4f).Echo(band.Seconds(0.75), 0.45f).Duck(Tempo, kicks, 0.4f);
            return moving.Mix(singer).Mix(bass.Duck(Tempo, kicks, 0.5f, 0.4f)).Mix(drums).Mix(room, 0.5f).Mix(echo, 2).Master(1, 1);
        }
    }
}
