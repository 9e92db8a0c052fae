/*
 * Builds the chase loop from text: chords, melodies and step patterns pass through a Players band
 * into reels. Compose lays the pad and stab chords, which both rounds share, then calls the local
 * Round twice and joins the results with Then. Round writes its own riff, lead, bass and drums and
 * mixes them into a mastered reel. Places are counted in bars of four beats, so a melody has to
 * fill exactly the stretch of chart it is laid over.
 */
namespace Kestrava.Baker.Sounds.Music;

/// <summary>The chase theme: A minor, 144 beats a minute, with galloping drums. Hook, chorus, a quiet bridge, and the chorus again.</summary>
static class ChaseTheme
{
    static readonly Tempo Tempo = new(144, 32);
    /// <summary>
    /// Pitch classes with C as 0, rising from A: 9 is A, 11 is B, 0 is C. The G sharp (8) of E7 is
    /// not among them.
    /// </summary>
    static readonly int[] AMinor = [9, 11, 0, 2, 4, 5, 7];

    const string Chorus = "F | G | Am | C/E | F | G | E7sus | E7";

    /// <summary>
    /// Must come to the 32 bars given to Tempo. The two chords in bar 7 share it, E7sus from beat
    /// 28 and E7 from beat 30, and the hook's closing G#4 waits for the second.
    /// </summary>
    public static readonly Chart Chart = new($"""
        Am | Am | F | G | Am | Am | Dm | E7sus E7 | {Chorus} |
        Dm9 | Em7 | Fmaj9 | Fmaj9 | Dm9 | F | E7sus | E7 | {Chorus}
        """.ReplaceLineEndings(" "), 60);

    const string Hook = """
        A4 .5, A4 .5, C5 .5, A4 .5, E5 .75, D5 .25, C5 .5, B4 .5, A4 .5, A4 .5, C5 .5, D5 .5, E5 1, G5 .5, E5 .5,
        F4 .5, A4 .5, C5 .5, A4 .5, F5 .75, E5 .25, C5 .5, A4 .5, G4 .5, B4 .5, D5 .5, B4 .5, G5 1, D5 .5, B4 .5,
        A4 .5, A4 .5, C5 .5, A4 .5, E5 .75, D5 .25, C5 .5, B4 .5, A4 .5, C5 .5, E5 .5, A5 .5, E5 1, C5 .5, A4 .5,
        D5 .5, F5 .5, A5 .5, F5 .5, D5 .75, E5 .25, F5 .5, A5 .5, E5 .5, A4 .5, B4 .5, D5 .5, E5 .5, D5 .5, B4 .5, G#4 .5
        """;

    /// <summary>
    /// Ahead and Behind each last 32 beats over the same Chorus chords and save G#5 for the final
    /// E7 bar, so Round can take them in either order.
    /// </summary>
    const string Ahead = """
        C5 1, F5 1, A5 2, G5 1.5, F5 .5, D5 1, B4 1, E5 1, A5 1, C6 2, G5 1.5, E5 .5, C5 2,
        A5 1, C6 1, A5 1, F5 1, G5 1, B5 1, D6 2, B5 2, A5 1, E5 1, G#5 1, B5 1, E5 2
        """;

    const string Behind = """
        A5 1.5, G5 .5, F5 1, C5 1, D5 1, G5 1, B5 2, C6 1.5, B5 .5, A5 1, E5 1, G5 1, C5 1, E5 2,
        F5 1, A5 1, C6 2, D6 1, B5 1, G5 1, D5 1, E5 1, A5 1, B5 2, D6 1, B5 1, G#5 2
        """;

    const string Bridge = "A5 3, F5 1, G5 3, E5 1, E5 2, C5 2, G5 4, F5 2, A5 2, C6 3, A5 1, B5 2, A5 2, G#5 3, - 1";

    public static Reel Compose()
    {
        var band = new Players(Tempo, 91);
        Reel pad = new(Tempo), stab = new(Tempo);
        band.Comp(pad, Chart.Changes, Instruments.Pad(1.4f, 0.12f), 0.22f, 0, (0, 4, 0.7f));
        foreach (int from in (ReadOnlySpan<int>)[8, 24])
            band.Comp(stab, Chart.Between(from, from + 8), Instruments.Pad(2.4f, 0.004f), 0.28f, 0, (0, 0.5, 0.8f), (1.5, 0.5, 0.7f), (2.5, 0.9, 0.72f));

        var first = Round(Ahead, Behind, Instruments.Lead, "1.3.2.4.1.3.2.+.", "rr.rrr.rr.rrr.oa", "X..x..X...X..x..", "....X.......X..o");
        // In the second round the halves of the chorus swap places, and the drums fall into the middle of the bar.
        return first.Then(Round(Behind, Ahead, Instruments.Lead, "+432+432+4321234", "r--r--r-r-r-r-oa", "X.....x.X.X.....", "....X..o.o..X..."));

        Reel Round(string chorus, string lastChorus, Singer singer, string running, string walking, string kick, string snare)
        {
            Reel riff = new(Tempo), lead = new(Tempo), bass = new(Tempo), drums = new(Tempo);
            band.Sing(riff, 0, Hook, Instruments.Pluck(), 0.48f);
            band.Sing(riff, 0, Hook, Instruments.DrivenBass(0.8f), 0.2f, 0, -12);
            band.Arpeggio(riff, Chart, 8, 16, running, 0.25, Instruments.Pluck(0.7f), 0.3f, 12, 0.6f);
            band.Arpeggio(riff, Chart, 16, 32, running, 0.25, Instruments.Pluck(0.5f), 0.32f, 12, 0.6f);
            band.Sing(lead, 8, chorus, singer, 0.48f);
            band.Sing(lead, 16, Bridge, Instruments.Vibraphone, 0.4f, 0.15f);
            band.Sing(lead, 24, lastChorus, singer, 0.48f);
            band.Sing(lead, 24, lastChorus, Instruments.Pluck(), 0.3f, 0.2f);

            band.Bass(bass, Chart, 0, 16, walking, AMinor, Instruments.DrivenBass(), 0.5f, 33);
            // Stops at bar 22, so the bass rests for two bars while the snare and the riser lead
            // back to the chorus.
            band.Bass(bass, Chart, 16, 22, "r-------r-----a-", AMinor, Instruments.DrivenBass(0.7f), 0.45f, 33);
            band.Bass(bass, Chart, 24, 32, walking, AMinor, Instruments.DrivenBass(), 0.5f, 33);

            var kicks = new List<double>();
            foreach (var (from, to) in new[] { (0, 16), (24, 32) })
            {
                band.Drum(drums, from, to, kick, Drums.Kick, 0.55f);
                band.Drum(drums, from, to, snare, Drums.Snare, 0.5f, 0, 3);
                band.Drum(drums, from, to, "xoxxxoxxxoxxxoxx", Drums.Hat, 0.3f, 0.25f);
                band.Drum(drums, to - 8, to - 7, "X...............", Drums.Crash, 0.5f, 0.3f);
                // Has to follow the same pattern and bars as the Kick line, because Duck takes its
                // pulse from this list. A step is a quarter of a beat: step 6 gives beat 1.5, step
                // 384 gives beat 96. The bridge adds no kicks and so does not pulse.
                kicks.AddRange(Enumerable.Range(16 * from, 16 * (to - from)).Where(step => kick[step % 16] != '.').Select(step => step / 4.0));
            }
            band.Drum(drums, 16, 22, "x.....x...x.....", force => Drums.Tom(92, force), 0.42f, -0.2f);
            band.Drum(drums, 22, 24, "x...x...x.x.xxxx", Drums.Snare, 0.34f);
            // Starts at beat 80 and lasts 16 beats, so the swelling noise ends at beat 96, where
            // the last chorus enters.
            drums.Add(4 * 20, () => Drums.Riser(band.Seconds(16)), 0.5f);

            // The riff is mixed in after Duck and keeps its level while the chords dip. Recovery
            // takes half a beat, the smallest gap between kicks in either round.
            var moving = pad.Chorus(0.8f).Mix(stab.Chorus(0.7f)).Duck(Tempo, kicks, 0.55f, 0.5f).Mix(riff);
            var room = new Reel(Tempo).Mix(moving, 0.3f).Mix(lead, 0.4f).Mix(drums, 0.1f).Hall(0.8f, 1.5f, 5200);
            var echo = new Reel(Tempo).Mix(riff, 0.3f).Mix(lead, 0.45f).Echo(band.Seconds(0.75), 0.35f).Duck(Tempo, kicks, 0.4f, 0.5f);
            return moving.Mix(lead).Mix(bass.Duck(Tempo, kicks, 0.4f, 0.35f)).Mix(drums).Mix(room, 0.45f).Mix(echo, 1.8f).Master(0.85f, 0.4f);
        }
    }
}
