/*
 * Builds the coast loop as two rounds over one 24-bar chart. Compose fills all the reels first:
 * piano and pad serve both rounds, while tune, guitar, bass and drums belong to the first and
 * bells, keys, steps and brushes to the second. The local Round then mixes one such set with the
 * shared chords, adds room and echo, and Then joins the two results. Nothing is ducked here, so
 * the kick leaves the other instruments at their level.
 */
namespace Kestrava.Baker.Sounds.Music;

/// <summary>The coast theme: G major, closely related to the menu's key. A guitar plays alone, then under a tune, then with it.</summary>
static class CoastTheme
{
    static readonly Tempo Tempo = new(92, 24, 0.16f);
    static readonly int[] GMajor = [7, 9, 11, 0, 2, 4, 6];

    const string Shore = "Gadd9 | Gadd9 | Cmaj7 | Cmaj7 | Em7 | D6 | Cmaj7 | Dadd9";
    const string Bend = "Em7 | Bm7 | Cmaj7 | Gadd9/B | Am7 | D9sus | Gadd9 | D9sus";

    /// <summary>
    /// Shore twice and Bend once give 8 + 8 + 8 bars, the 24 that Tempo is told. Every melody below
    /// lasts 32 beats and so covers one of these sections.
    /// </summary>
    static readonly Chart Chart = new($"{Shore} | {Shore} | {Bend}", 57);

    const string Tune = """
        B4 1.5, D5 .5, G5 2, A5 1, G5 1, D5 2, E5 1.5, G5 .5, B5 2, G5 1, E5 1, D5 2,
        B4 1.5, E5 .5, G5 2, F#5 1, A5 1, B5 2, G5 1.5, D5 .5, E5 2, F#5 1, E5 1, A4 2
        """;

    /// <summary>
    /// Written over Bend, so it fits from bar 16 and not over Shore; the same holds for Homeward.
    /// </summary>
    const string Reply = """
        G5 2, B5 1, D6 1, F#5 2, A5 1, D5 1, E5 2, G5 1, B5 1, D5 2, G5 1, A5 1,
        C6 2, A5 1, E5 1, D5 1, E5 1, G5 2, B5 1.5, A5 .5, G5 2, A5 1, G5 1, D5 2
        """;

    const string Stroll = """
        D5 1.5, B4 .5, G4 1, A4 1, B4 2, D5 1, A4 1, G5 1.5, E5 .5, C5 1, E5 1, B4 2, G4 1, B4 1,
        E5 1.5, D5 .5, B4 1, G4 1, A4 1, B4 1, D5 1, F#5 1, E5 1.5, G5 .5, E5 1, C5 1, D5 2, A4 2
        """;

    const string Homeward = """
        B5 1.5, G5 .5, E5 1, G5 1, F#5 1.5, A5 .5, D5 2, E5 1, G5 1, B5 1, G5 1, D5 1.5, G5 .5, A5 2,
        C6 1, A5 1, G5 1, E5 1, D5 1, E5 1, G5 1, C6 1, B5 2, A5 1, G5 1, E5 1, D5 3
        """;

    public static Reel Compose()
    {
        var band = new Players(Tempo, 61);
        Reel guitar = new(Tempo), piano = new(Tempo), pad = new(Tempo), tune = new(Tempo), bells = new(Tempo), bass = new(Tempo), drums = new(Tempo);

        band.Arpeggio(guitar, Chart, 0, 8, "1.2.3.4.3.2.4.3.", 0.25, Instruments.Guitar, 0.5f, 0, 0.25f);
        band.Arpeggio(guitar, Chart, 8, 24, "1.23.4.31.2.4.3+", 0.25, Instruments.Guitar, 0.42f, 0, 0.25f);
        // Entries are staggered: the guitar starts alone, the piano joins at bar 4 and the pad at
        // bar 8. As both reels are shared, the second round has the same gaps, and there the keys
        // play from bar 0.
        band.Comp(piano, Chart.Between(4, 24), Instruments.ElectricPiano, 0.22f, 8, (0, 2, 0.45f), (2.5, 1.2, 0.32f));
        band.Comp(pad, Chart.Between(8, 24), Instruments.Pad(0.7f), 0.2f, 0, (0, 4, 0.6f));
        band.Sing(tune, 8, Tune, Instruments.Vibraphone, 0.32f, 0.15f);
        band.Sing(tune, 16, Reply, Instruments.Guitar, 0.7f, -0.1f);
        band.Sing(tune, 16, Reply, Instruments.Vibraphone, 0.1f, 0.2f, 12);
        // Goes into the second round, although it stands among the parts of the first: it fills
        // bars 8 to 16 between Stroll and Homeward. With steps of half a beat the 16 characters
        // span two bars, so the notes fall on beats 3 and 5.5 of each pair.
        band.Arpeggio(bells, Chart, 8, 16, "......4....3....", 0.5, Instruments.Vibraphone, 0.16f, 12);
        band.Bass(bass, Chart, 0, 8, "r--.o-r---f-.oa-", GMajor, Instruments.Bass, 0.36f);
        band.Bass(bass, Chart, 8, 24, "r--.o-.f--.o-ra-", GMajor, Instruments.Bass, 0.38f);

        band.Drum(drums, 0, 24, "o.xoo.xoo.xoo.xo", Drums.Shaker, 0.55f, 0.35f);
        band.Drum(drums, 4, 24, "x......ox.......", Drums.SoftKick, 0.52f);
        band.Drum(drums, 8, 24, "....x.......x...", Drums.Rim, 0.42f, -0.2f, 6);

        // In the second round the piano accompanies, and the guitar has another melody.
        Reel keys = new(Tempo), steps = new(Tempo), brushes = new(Tempo);
        band.Arpeggio(keys, Chart, 0, 24, "1...3.2...4.3.2.", 0.25, Instruments.ElectricPiano, 0.36f, 12, 0.25f);
        band.Arpeggio(keys, Chart, 8, 16, "..3...+...4...+.", 0.25, Instruments.Guitar, 0.4f, 0, 0.4f);
        band.Sing(bells, 0, Stroll, Instruments.Guitar, 0.55f, -0.1f);
        band.Sing(bells, 16, Homeward, Instruments.Vibraphone, 0.3f, 0.15f);
        band.Bass(steps, Chart, 0, 8, "r-------f-----a-", GMajor, Instruments.Bass, 0.38f);
        band.Bass(steps, Chart, 8, 24, "r-----r-f---o-a-", GMajor, Instruments.Bass, 0.38f);
        band.Drum(brushes, 0, 24, "x.o.x.oox.o.x.oo", Drums.Shaker, 0.5f, 0.35f);
        band.Drum(brushes, 2, 24, "x.........xo....", Drums.SoftKick, 0.52f);
        band.Drum(brushes, 4, 24, "........x.......", Drums.Rim, 0.42f, -0.2f, 6);

        return Round(tune, guitar, bass, drums).Then(Round(bells, keys, steps, brushes));

        // The parameters guitar, bass and drums hide the reels of the same names outside, so in
        // the second round guitar means keys. Piano and pad are still taken from outside.
        Reel Round(Reel singer, Reel guitar, Reel bass, Reel drums)
        {
            var room = new Reel(Tempo)
                .Mix(guitar, 0.4f).Mix(piano, 0.3f).Mix(pad, 0.4f).Mix(singer, 0.6f).Mix(drums, 0.15f).Hall(1.1f, 2.4f, 4600);
            // Only the singer is echoed, three quarters of a beat later, about 0.49 s at this
            // tempo. Sent at 0.4 and returned at 1.8, the first repeat has about 0.72 of its level
            // before filtering.
            var echo = new Reel(Tempo).Mix(singer, 0.4f).Echo(band.Seconds(0.75));
            return piano.Chorus(0.25f).Mix(pad.Chorus()).Mix(guitar).Mix(singer).Mix(bass).Mix(drums)
                .Mix(room, 0.5f).Mix(echo, 1.8f).Master(1, 0.7f);
        }
    }
}
