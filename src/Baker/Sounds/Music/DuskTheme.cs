/*
 * Builds the dusk loop as two rounds over one 24-bar chart. Compose prepares pad, stab and the
 * kick times once for both rounds, then fills a separate tune, pluck, bass and drum reel for each.
 * The local Round ducks chords and bass at those kicks, adds room and echo and masters the result;
 * Then puts the rounds in sequence. Both rounds must therefore keep their main kicks on the same
 * steps.
 */
namespace Kestrava.Baker.Sounds.Music;

/// <summary>The dusk theme: F sharp minor, half as many drums as the cruise theme, and a bass that is always a little behind them.</summary>
static class DuskTheme
{
    static readonly Tempo Tempo = new(110, 24, 0.08f);
    /// <summary>
    /// Pitch classes with C as 0, rising from F sharp (6). The third of C#7, pitch class 5, is not
    /// in the list.
    /// </summary>
    static readonly int[] FSharpMinor = [6, 8, 9, 11, 1, 2, 4];

    /// <summary>
    /// The last bar holds two chords: C#7sus from beat 92 and C#7 from beat 94, two beats each.
    /// </summary>
    public static readonly Chart Chart = new("""
        F#m7  | F#m7 | Dmaj7 | Dmaj7 | Aadd9    | E6       | Bm7   | C#m7 |
        F#m7  | F#m7 | Dmaj7 | E6    | Aadd9/C# | Dmaj7    | Bm9   | C#7sus |
        Dmaj9 | E6   | C#m7  | F#m7  | Bm9      | Aadd9/C# | Dmaj7 | C#7sus C#7
        """.ReplaceLineEndings(" "), 59);

    /// <summary>
    /// Fits the middle row of the chart, bars 8 to 16, and is played there in both rounds, by the
    /// guitar first and by Lead later.
    /// </summary>
    const string Road = """
        A4 1.5, C#5 .5, E5 2, F#5 1, E5 1, C#5 2, D5 1, F#5 1, A5 2, G#5 1.5, F#5 .5, E5 1, B4 1,
        C#5 1, E5 1, A5 1, B5 1, A5 2, F#5 1, D5 1, C#5 1.5, D5 .5, F#5 2, G#5 1, F#5 1, C#5 2
        """;

    /// <summary>
    /// The ending follows the split bar: F#5 is the fourth of C#7sus, and F5 sounds for the two
    /// beats of C#7 as its third. Moving either chord would make them clash.
    /// </summary>
    const string Sky = """
        F#5 1.5, E5 .5, C#5 2, E5 1, G#5 1, B5 2, G#5 1.5, F#5 .5, E5 2, C#5 1, E5 1, A5 2,
        F#5 1, D5 1, C#5 1, A4 1, B4 1, C#5 1, E5 2, F#5 1.5, A5 .5, F#5 2, G#5 1, F#5 1, F5 2
        """;

    const string Windows = """
        C#5 1, A4 1, E5 2, F#5 1.5, E5 .5, C#5 2, A4 1, D5 1, F#5 2, C#5 1, A4 1, F#4 2,
        E5 1, C#5 1, B4 2, G#4 1, B4 1, E5 2, D5 1.5, F#5 .5, A5 2, G#5 1, E5 1, C#5 2
        """;

    const string Lamps = """
        A5 1, F#5 1, E5 2, B4 1, E5 1, G#5 2, E5 1.5, C#5 .5, B4 2, A4 1, C#5 1, F#5 2,
        A5 1.5, F#5 .5, D5 2, E5 1, B4 1, C#5 2, D5 1, F#5 1, C#5 2, B4 1, C#5 1, G#5 2
        """;

    public static Reel Compose()
    {
        var band = new Players(Tempo, 81);
        Reel pad = new(Tempo), pluck = new(Tempo), stab = new(Tempo), lead = new(Tempo), bass = new(Tempo), drums = new(Tempo);
        // Two kicks a bar, on beats 0 and 2.5, which are steps 0 and 10 of the Kick patterns in
        // both rounds. Bar 1, for example, gives 4 and 6.5.
        double[] kicks = [.. Enumerable.Range(0, 24).SelectMany(bar => new[] { 4.0 * bar, 4 * bar + 2.5 })];

        band.Comp(pad, Chart.Changes, Instruments.Pad(1.8f, 0.3f), 0.28f, 0, (0, 4, 0.7f));
        band.Comp(stab, Chart.Changes, Instruments.ElectricPiano, 0.26f, 5, (0, 0.7, 0.5f), (1.75, 0.6, 0.42f), (3.25, 0.5, 0.4f));
        band.Arpeggio(pluck, Chart, 0, 24, "1.3.+.4.3.2.+.3.", 0.25, Instruments.Pluck(0.9f), 0.34f, 12, 0.5f);
        band.Sing(lead, 8, Road, Instruments.Guitar, 0.6f, -0.1f);
        band.Sing(lead, 16, Sky, Instruments.Lead, 0.42f);
        // The first note stands on step 2, half a beat after the kick. The basses of the second
        // round start on the beat instead.
        band.Bass(bass, Chart, 0, 24, "..r-..r-o-..r-a-", FSharpMinor, Instruments.DrivenBass(0.6f), 0.44f);

        band.Drum(drums, 0, 24, "X.........x.....", Drums.Kick, 0.55f);
        // A single stroke on step 8, the third beat, in place of the usual two makes the drums
        // feel half as fast.
        band.Drum(drums, 2, 24, "........X.......", Drums.Snare, 0.46f, 0, 4);
        band.Drum(drums, 0, 24, "x.o.x.oox.o.x.ox", Drums.Hat, 0.36f, 0.25f, -2);
        band.Drum(drums, 8, 24, "......x.......x.", Drums.OpenHat, 0.2f, -0.2f);
        // The toms fill the last bar of Road, and the crash on bar 16 opens Sky.
        band.Drum(drums, 15, 16, "............x.xx", force => Drums.Tom(105, force), 0.42f, -0.3f);
        band.Drum(drums, 16, 17, "x...............", Drums.Crash, 0.45f, 0.3f);

        // The second round begins with a melody of the piano and ends with the bells.
        Reel run = new(Tempo), tale = new(Tempo), steps = new(Tempo), brushes = new(Tempo);
        band.Arpeggio(run, Chart, 0, 24, "1..2..3..4..+.3.", 0.25, Instruments.Pluck(1.2f), 0.36f, 12, 0.5f);
        band.Sing(tale, 0, Windows, Instruments.ElectricPiano, 0.42f, 0.1f);
        band.Sing(tale, 8, Road, Instruments.Lead, 0.3f, 0.1f);
        band.Sing(tale, 16, Lamps, Instruments.Vibraphone, 0.34f, 0.2f);
        band.Bass(steps, Chart, 0, 8, "r-------r-----a-", FSharpMinor, Instruments.DrivenBass(0.5f), 0.44f);
        band.Bass(steps, Chart, 8, 24, "r-.r..r-..r-f-a-", FSharpMinor, Instruments.DrivenBass(0.7f), 0.43f);
        band.Drum(brushes, 0, 24, "x.........x.....", Drums.Kick, 0.5f);
        band.Drum(brushes, 4, 24, "........x......o", Drums.Clap, 0.7f, 0.05f, -20);
        band.Drum(brushes, 0, 24, "xoxoxoxoxoxoxoxo", Drums.Shaker, 0.32f, -0.4f);
        band.Drum(brushes, 8, 24, "..x...x...x...x.", Drums.Hat, 0.36f, 0.25f, -2);

        return Round(lead, pluck, bass, drums).Then(Round(tale, run, steps, brushes));

        // The pluck, bass and drums named here are the arguments and hide the outer reels; pad,
        // stab and kicks are the shared ones from outside.
        Reel Round(Reel singer, Reel pluck, Reel bass, Reel drums)
        {
            var moving = pad.Chorus().Mix(pluck).Mix(stab).Duck(Tempo, kicks, 0.45f);
            var room = new Reel(Tempo).Mix(moving, 0.4f).Mix(singer, 0.5f).Mix(drums, 0.14f).Hall(1.1f, 2.4f, 4600);
            // Unlike the chords, the echo is not ducked, so its repeats, 0.75 beat or about 0.41 s
            // apart, ring on through the kicks.
            var echo = new Reel(Tempo).Mix(pluck, 0.5f).Mix(singer, 0.4f).Echo(band.Seconds(0.75), 0.45f);
            // The bass dips less than the chords, 0.35 against 0.45, and recovers sooner, in 0.4
            // beat. The drums are added after the ducking and keep their full level.
            return moving.Mix(singer).Mix(bass.Duck(Tempo, kicks, 0.35f, 0.4f)).Mix(drums).Mix(room, 0.5f).Mix(echo, 1.9f).Master(1, 1);
        }
    }
}
