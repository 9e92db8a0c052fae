/*
 * Compose plays the same 24 bars of harmony twice with different parts. Players write the notes
 * onto reels, and the local Round function turns five of them, plus the pad shared by both rounds,
 * into a finished mix with hall and echo. In the first round the guitar leads for 16 bars and then
 * accompanies the vibraphone; in the second it picks throughout, the piano takes a tune from bar
 * 8, and the vibraphone returns with the bridge.
 */
namespace Kestrava.Baker.Sounds.Music;

/// <summary>The menu theme: D major, unhurried, 24 bars. Each chord leads to the next, with a cadence every eight bars.</summary>
static class MenuTheme
{
    static readonly Tempo Tempo = new(76, 24, 0.12f);
    /// <summary>
    /// Only membership counts when the bass looks for a step, so the order is free, but the numbers
    /// must be pitch classes from 0 to 11.
    /// </summary>
    static readonly int[] DMajor = [2, 4, 6, 7, 9, 11, 1];

    const string Walk = "Dadd9 | C#m7b5 F#7 | Bm7 | Am7 D13 | Gmaj9 | F#m7 B7b9 | Em9 | A13";

    public static readonly Chart Chart = new($"{Walk} | {Walk} | Gmaj9 | Gm6 | F#m7 | B7b9 | Em9 | A13 | Dadd9 | A9sus", 60);

    /// <summary>
    /// This and the next three phrases each fill 16 beats, rests included, so they can start four
    /// bars apart; a wrong length would shift the notes after it against the chords.
    /// </summary>
    const string Question = "- 1, D5 .5, F#5 .5, A5 1, F#5 1, - .5, E5 .5, G5 1, E5 1, C#5 1, D5 2.5, C#5 .5, B4 1, C5 1.5, B4 .5, F#5 2";
    const string Answer = "- 1, D5 1, F#5 .5, A5 1.5, A5 1, E5 1, F#5 1, D#5 1, B4 1, D5 1, F#5 2, E5 3, - 1";
    const string Higher = """
        - 1, D5 .5, F#5 .5, A5 1, F#5 1, - .5, E5 .5, G5 1, A#5 1, C#6 1,
        D6 2, C#6 .5, B5 .5, A5 1, G5 1, E5 1, F#5 1, B5 1
        """;
    const string Home = "A5 2.5, F#5 .5, D5 1, E5 1, A5 1, F#5 1, D#5 1, D5 1, F#5 1, B5 2, A5 1, F#5 1, E5 2";
    /// <summary>
    /// Eight bars; the closing rest leaves the last one, A9sus, free of melody.
    /// </summary>
    const string Bridge = "D6 3, B5 1, A#5 3, D6 1, C#6 3, A5 1, C6 2, A5 1, F#5 1, B5 3, F#5 1, A5 1, F#5 1, E5 1, C#5 1, E5 1, D5 3, - 4";

    const string Tale = """
        F#5 1.5, E5 .5, D5 1, A4 1, G4 1, B4 1, A#4 1, C#5 1, D5 1.5, F#5 .5, B4 2, C5 1, E5 1, F#5 1, B4 1,
        A4 1, B4 1, D5 1, F#5 1, E5 1, C#5 1, D#5 1, C5 1, B4 1.5, D5 .5, G5 2, F#5 2, C#5 1, E5 1
        """;

    public static Reel Compose()
    {
        var band = new Players(Tempo, 31);
        Reel piano = new(Tempo), pad = new(Tempo), guitar = new(Tempo), picking = new(Tempo), vibes = new(Tempo), bass = new(Tempo), drums = new(Tempo);

        // In a chord of two beats the stroke at 1.75 is cut to a quarter of a beat and the one at
        // 2.5 is dropped. The roll delays each higher voice by 9 ms, so the fourth comes 27 ms
        // after the lowest.
        band.Comp(piano, Chart.Changes, Instruments.ElectricPiano, 0.3f, 9, (0, 1.4, 0.55f), (1.75, 0.7, 0.32f), (2.5, 1.4, 0.45f));
        band.Comp(pad, Chart.Between(4, 24), Instruments.Pad(0.8f), 0.22f, 0, (0, 4, 0.6f));
        // The f follows the chord: under C#m7b5 it lies six semitones above the root (37 to 43),
        // because G is a chord tone, otherwise seven.
        band.Bass(bass, Chart, 0, 8, "r---.f--r-----a-", DMajor, Instruments.Bass, 0.34f);
        band.Bass(bass, Chart, 8, 24, "r----.r-f---r-a-", DMajor, Instruments.Bass, 0.34f);

        band.Sing(guitar, 0, Question, Instruments.Guitar, 0.66f, -0.15f);
        band.Sing(guitar, 4, Answer, Instruments.Guitar, 0.66f, -0.15f);
        band.Sing(vibes, 8, Higher, Instruments.Vibraphone, 0.13f, 0.1f); // doubled, so that the return is not a repeat
        band.Sing(guitar, 8, Higher, Instruments.Guitar, 0.66f, -0.15f);
        band.Sing(guitar, 12, Home, Instruments.Guitar, 0.66f, -0.15f);
        band.Arpeggio(guitar, Chart, 16, 24, "13243+42", 0.5, Instruments.Guitar, 0.36f);
        band.Arpeggio(picking, Chart, 0, 24, "13243+42", 0.5, Instruments.Guitar, 0.36f);
        band.Sing(vibes, 16, Bridge, Instruments.Vibraphone, 0.3f, 0.2f);
        // Two notes in two bars, at beats 3 and 5.5. One falls on an even step and one on an odd
        // step, so they sound on opposite sides.
        band.Arpeggio(vibes, Chart, 8, 16, "......4....3....", 0.5, Instruments.Vibraphone, 0.12f, 12);

        band.Drum(drums, 0, 24, "o.x.o.x.o.x.o.xo", Drums.Shaker, 0.6f, 0.35f);
        band.Drum(drums, 4, 24, "x.....o.x.......", Drums.SoftKick, 0.5f);
        band.Drum(drums, 8, 24, "........x.....o.", Drums.Rim, 0.4f, -0.2f, 8);

        // In the second round the piano plays fewer chords and a melody of its own.
        Reel keys = new(Tempo), bells = new(Tempo), steps = new(Tempo), brushes = new(Tempo);
        band.Comp(keys, Chart.Changes, Instruments.ElectricPiano, 0.28f, 14, (0, 3.6, 0.5f));
        // The tune shares the reel with the chords, so it gets the piano's chorus and hall but no
        // echo.
        band.Sing(keys, 8, Tale, Instruments.ElectricPiano, 0.5f, 0.1f);
        band.Sing(bells, 16, Bridge, Instruments.Vibraphone, 0.3f, 0.2f);
        band.Bass(steps, Chart, 0, 24, "r-------f-----a-", DMajor, Instruments.Bass, 0.34f);
        band.Drum(brushes, 0, 24, "x.o.x.oox.o.x.o.", Drums.Shaker, 0.5f, 0.35f);
        band.Drum(brushes, 8, 24, "x.........x.....", Drums.SoftKick, 0.5f);

        return Round(guitar, piano, vibes, bass, drums).Then(Round(picking, keys, bells, steps, brushes));

        Reel Round(Reel strings, Reel piano, Reel vibes, Reel bass, Reel drums)
        {
            var room = new Reel(Tempo)
                .Mix(piano, 0.35f).Mix(pad, 0.4f).Mix(strings, 0.5f).Mix(vibes, 0.7f).Mix(drums, 0.2f).Hall(1.1f, 2.6f, 4200);
            // Three quarters of a beat, about 0.59 s at this tempo, so the repeats fall on
            // sixteenths.
            var echo = new Reel(Tempo).Mix(strings, 0.3f).Mix(vibes, 0.4f).Echo(band.Seconds(0.75));
            return piano.Chorus(0.25f).Mix(pad.Chorus()).Mix(strings).Mix(vibes).Mix(bass).Mix(drums)
                .Mix(room, 0.5f).Mix(echo, 2).Master(1, 1.1f);
        }
    }
}
