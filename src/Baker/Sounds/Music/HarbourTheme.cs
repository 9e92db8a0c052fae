/*
 * Compose writes two rounds over one 24-bar chord chart: the players fill reels with notes, then
 * the local Round function mixes each set of reels, and the second set follows the first. Both
 * rounds share the piano chords and the pad; tune, picking, bass and drums are written anew. A
 * reel's variable tells its place in the mix, not its instrument: vibes carries the tune even
 * where a guitar plays it.
 */
namespace Kestrava.Baker.Sounds.Music;

/// <summary>The harbour theme: C major, closely related to the coast's key. Vibraphone and guitar take turns over a relaxed bass.</summary>
static class HarbourTheme
{
    static readonly Tempo Tempo = new(84, 24, 0.14f);
    static readonly int[] CMajor = [0, 2, 4, 5, 7, 9, 11];

    const string Quay = "Cmaj9 | Am9 | Dm9 | G13 | Em7 | Am9 | Dm9 | G9sus";

    public static readonly Chart Chart = new($"{Quay} | {Quay} | Fmaj7 | Em7 | Dm9 | Cmaj9 | Fmaj7 | Em7 Am7 | Dm9 | G13", 59);

    /// <summary>
    /// Each tune here must add up to 32 beats, the eight bars it is given, because Sing only adds
    /// lengths and checks no bar lines. A line may break only after a comma, where the split trims
    /// it; a comma at the very end would leave an empty note and throw.
    /// </summary>
    const string Boats = """
        G4 1.5, B4 .5, D5 2, E5 1.5, D5 .5, B4 2, A4 1, C5 1, E5 2, E5 1, D5 .5, B4 .5, A4 2,
        B4 1.5, D5 .5, G5 2, E5 1, C5 1, B4 2, F5 1.5, E5 .5, C5 1, A4 1, C5 1, A4 1, G4 2
        """;

    const string Outside = """
        A5 2, E5 1, C5 1, G5 1.5, E5 .5, D5 2, F5 1, E5 1, C5 1, A4 1, B4 1, D5 1, E5 2,
        A5 1.5, C6 .5, A5 1, E5 1, G5 1, B4 1, C5 1, E5 1, F5 2, E5 1, A4 1, B4 1, E5 1, A4 2
        """;

    const string Nets = """
        E5 1, G5 1, B5 2, G5 1.5, E5 .5, C5 1, B4 1, C5 1, E5 1, F5 2, E5 1.5, F5 .5, B4 2,
        D5 1, B4 1, G4 2, C5 1.5, E5 .5, G5 2, E5 1, C5 1, A4 1, F4 1, G4 1, A4 1, C5 2
        """;

    const string Gulls = """
        C5 1.5, E5 .5, A5 2, B5 1, G5 1, D5 2, A4 1, C5 1, E5 1, F5 1, G5 2, E5 1, D5 1,
        C6 1, A5 1, E5 2, D5 1, G5 1, E5 2, C5 1.5, A4 .5, F5 2, E5 1, B4 1, A4 2
        """;

    public static Reel Compose()
    {
        // The players draw timing and force from one noise generator, so adding a note or
        // reordering these calls changes the human touch of everything written afterwards.
        var band = new Players(Tempo, 71);
        Reel piano = new(Tempo), pad = new(Tempo), guitar = new(Tempo), vibes = new(Tempo), bass = new(Tempo), drums = new(Tempo);

        // Strokes that start after a chord has ended are dropped: a chord of two beats gets those
        // at 0 and 1.5, but not 2.25.
        band.Comp(piano, Chart.Changes, Instruments.ElectricPiano, 0.27f, 7, (0, 0.7, 0.5f), (1.5, 0.5, 0.36f), (2.25, 1.2, 0.44f));
        band.Comp(pad, Chart.Between(8, 24), Instruments.Pad(0.7f), 0.2f, 0, (0, 4, 0.6f));
        band.Sing(vibes, 0, Boats, Instruments.Vibraphone, 0.32f, 0.15f);
        band.Sing(vibes, 8, Boats, Instruments.Guitar, 0.6f, -0.1f);
        // Sixteen signs of half a beat span two bars, so single notes ring at beats 2, 4 and 6, an
        // octave above the chord. They go on the accompaniment reel and thus stay out of the echo.
        band.Arpeggio(guitar, Chart, 8, 16, "....3...+...2...", 0.5, Instruments.Vibraphone, 0.14f, 12);
        band.Sing(vibes, 16, Outside, Instruments.Guitar, 0.64f, -0.1f);
        band.Arpeggio(guitar, Chart, 16, 24, "1.3.2.4.", 0.5, Instruments.Guitar, 0.34f, 0, 0.3f);
        // The a steps towards the next root: from C (36) to A (33) it tries 34, which is not in
        // the scale, and takes B (35).
        band.Bass(bass, Chart, 0, 24, "r-----f-o--.f-a-", CMajor, Instruments.Bass, 0.37f);

        band.Drum(drums, 0, 24, "x.oxo.xox.oxo.xo", Drums.Shaker, 0.5f, 0.35f);
        band.Drum(drums, 2, 24, "x.....o.x.....o.", Drums.SoftKick, 0.46f);
        band.Drum(drums, 4, 24, "x..x..x...x..x..", Drums.Rim, 0.34f, -0.25f, 5);

        // In the second round the guitar accompanies, and the piano has the tune.
        Reel picking = new(Tempo), tale = new(Tempo), steps = new(Tempo), brushes = new(Tempo);
        band.Arpeggio(picking, Chart, 0, 24, "1.324.3+1.324.32", 0.25, Instruments.Guitar, 0.36f, 0, 0.3f);
        band.Sing(tale, 8, Nets, Instruments.ElectricPiano, 0.46f, 0.1f);
        band.Sing(tale, 16, Gulls, Instruments.Vibraphone, 0.32f, 0.2f);
        band.Bass(steps, Chart, 0, 24, "r-------f---..a-", CMajor, Instruments.Bass, 0.38f);
        band.Drum(brushes, 0, 24, "o.x.o.xoo.x.o.xx", Drums.Shaker, 0.5f, 0.35f);
        band.Drum(brushes, 8, 24, "x.........x.....", Drums.SoftKick, 0.5f);
        band.Drum(brushes, 8, 24, "........x.....o.", Drums.Rim, 0.38f, -0.2f, 6);

        return Round(vibes, guitar, bass, drums).Then(Round(tale, picking, steps, brushes));

        Reel Round(Reel singer, Reel strings, Reel bass, Reel drums)
        {
            // The bass is left out of the hall and joins only the dry mix below.
            var room = new Reel(Tempo)
                .Mix(piano, 0.3f).Mix(pad, 0.4f).Mix(strings, 0.4f).Mix(singer, 0.6f).Mix(drums, 0.18f).Hall(1.1f, 2.2f, 4600);
            var echo = new Reel(Tempo).Mix(singer, 0.35f).Echo(band.Seconds(0.75));
            return piano.Chorus(0.25f).Mix(pad.Chorus()).Mix(strings).Mix(singer).Mix(bass).Mix(drums)
                .Mix(room, 0.5f).Mix(echo, 1.8f).Master(1, 0.8f);
        }
    }
}
