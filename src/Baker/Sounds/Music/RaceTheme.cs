/*
 * Composes the race loop as two rounds over the same 40 bars and joins them into one reel of 80.
 * Compose lets Players write each part onto its own reel, then the local Round mixes one set of
 * parts with ducking, hall and echo; pad and stab serve both rounds. Sections begin at bars 0, 8,
 * 16, 24 and 32, counted from zero, and these numbers recur in the chart, the tunes, the drums and
 * the kick lists, so a section has to move in all of them together.
 */
namespace Kestrava.Baker.Sounds.Music;

/// <summary>The race theme: E minor, 136 beats a minute. Groove, chorus, groove, a short pause, and the chorus again.</summary>
static class RaceTheme
{
    /// <summary>
    /// 40 bars are 160 beats, which must match the five 8-bar sections of Chart. Reels that are
    /// mixed share this tempo, because Mix reads the other reel by its own length.
    /// </summary>
    static readonly Tempo Tempo = new(136, 40);
    static readonly int[] EMinor = [4, 6, 7, 9, 11, 0, 2];

    const string Groove = "Em | Em | C | D | Em | Em | C | B7sus B7 |";
    const string Chorus = "C | D | Em | G/B | C | D | B7sus | B7";
    const string Breath = "| Am9 | Am9 | Cmaj9 | Cmaj9 | Am9 | G/B | C | B7 |";

    /// <summary>
    /// Groove ends with a bar line and Breath begins with one, so the second Groove drops its last
    /// character to avoid a doubled line.
    /// </summary>
    public static readonly Chart Chart = new($"{Groove} {Chorus} | {Groove[..^1]} {Breath} {Chorus}", 59);

    /// <summary>
    /// Call and Rise last 16 beats each, so Rise follows four bars after Call and the pair fills an
    /// 8-bar chorus.
    /// </summary>
    const string Call = "E5 1, G5 1, E5 .5, D5 .5, E5 1, F#5 1.5, E5 .5, D5 1, A4 1, G5 1.5, F#5 .5, E5 1, B4 1, D5 1, B4 1, D5 1, G5 1";
    const string Rise = "E5 1, G5 1, C6 1, B5 1, A5 1.5, G5 .5, F#5 1, D5 1, E5 2, F#5 1, A5 1, F#5 1, D#5 1, F#5 1, B5 1";

    const string Answer = """
        G5 1.5, E5 .5, C5 1, E5 1, F#5 1.5, D5 .5, A5 2, B5 1, G5 1, E5 1, G5 1, D5 1.5, G5 .5, B5 2,
        C6 1.5, B5 .5, G5 1, E5 1, A5 1, F#5 1, D5 1, F#5 1, E5 2, F#5 1, A5 1, D#5 1, F#5 1, A5 1, B5 1
        """;

    /// <summary>
    /// 32 beats, 8 per line, so one Hook fills a groove section exactly.
    /// </summary>
    const string Hook = """
        E4 .75, E4 .25, G4 .5, E4 .5, B4 .75, A4 .25, G4 .5, D4 .5, E4 .75, E4 .25, G4 .5, A4 .5, B4 1, A4 .5, G4 .5,
        E4 .75, E4 .25, G4 .5, C5 .5, B4 .75, G4 .25, E4 .5, G4 .5, F#4 .75, F#4 .25, A4 .5, D5 .5, A4 .75, F#4 .25, E4 .5, D4 .5,
        E4 .75, E4 .25, G4 .5, E4 .5, B4 .75, A4 .25, G4 .5, D4 .5, E4 .75, E4 .25, G4 .5, A4 .5, B4 1, D5 .5, B4 .5,
        C5 .75, C5 .25, B4 .5, G4 .5, E4 .75, E4 .25, G4 .5, C5 .5, B4 .5, A4 .5, F#4 1, D#4 .5, F#4 .5, A4 .5, B4 .5
        """;

    public static Reel Compose()
    {
        var band = new Players(Tempo, 51);
        Reel pad = new(Tempo), riff = new(Tempo), stab = new(Tempo), lead = new(Tempo), reply = new(Tempo), bass = new(Tempo), drums = new(Tempo);
        // The beats on which the first round ducks: each beat except 96 to 127, bars 24 to 31,
        // where the steady kick rests. The soft last kick of each bar and the sparse kicks of the
        // pause are left out.
        double[] kicks = Enumerable.Range(0, 40 * 4).Where(beat => beat is < 96 or >= 128).Select(beat => (double)beat).ToArray();

        foreach (var (from, to) in new[] { (0, 8), (16, 24) })
        {
            band.Sing(riff, from, Hook, Instruments.Pluck(), 0.5f);
            band.Sing(riff, from, Hook, Instruments.DrivenBass(), 0.25f, 0, -12);
            if (from > 0) band.Sing(lead, from, Hook, Instruments.Lead, 0.22f, 0.2f, 12); // the second time a lead joins in
            band.Bass(bass, Chart, from, to, "rr.rr.rrr.rrr.oa", EMinor, Instruments.DrivenBass(), 0.5f, 33);
        }
        foreach (int from in new[] { 8, 32 })
        {
            band.Bass(bass, Chart, from, from + 8, "r.rrr.rrr.rrr.rr", EMinor, Instruments.DrivenBass(), 0.5f, 33);
            band.Comp(stab, Chart.Between(from, from + 8), Instruments.Pad(2.6f, 0.004f), 0.3f, 0,
                (0, 0.6, 0.8f), (0.75, 0.6, 0.7f), (1.5, 0.9, 0.75f), (2.75, 0.5, 0.65f), (3.5, 0.45, 0.7f));
            band.Sing(lead, from, Call, Instruments.Lead, 0.5f);
            band.Sing(lead, from + 4, Rise, Instruments.Lead, 0.5f);
            band.Drum(drums, from, from + 1, "X...............", Drums.Crash, 0.6f, 0.3f);
        }
        // Only the second round is given reply, so these plucks carry its last chorus, where the
        // first round has the lead.
        band.Sing(reply, 32, Call, Instruments.Pluck(), 0.45f, 0.15f);
        band.Sing(reply, 36, Rise, Instruments.Pluck(), 0.45f, 0.15f);
        band.Comp(pad, Chart.Changes, Instruments.Pad(1.5f, 0.12f), 0.22f, 0, (0, 4, 0.7f));
        band.Arpeggio(riff, Chart, 24, 32, "1234321+1234+432", 0.25, Instruments.Pluck(0.55f), 0.34f, 12, 0.6f);
        band.Bass(bass, Chart, 24, 30, "r-------------a-", EMinor, Instruments.DrivenBass(), 0.45f, 33);

        foreach (var (from, to) in new[] { (0, 24), (32, 40) })
        {
            band.Drum(drums, from, to, "X...X...X...X..o", Drums.Kick, 0.55f);
            band.Drum(drums, from, to, "....X..o.o..X...", Drums.Snare, 0.5f, 0, 3);
            band.Drum(drums, from, to, "xoxoxoxoxoxoxoxo", Drums.Hat, 0.32f, 0.25f);
        }
        band.Drum(drums, 8, 16, "..x...x...x...x.", Drums.OpenHat, 0.22f, -0.2f);
        band.Drum(drums, 32, 40, "..x...x...x...x.", Drums.OpenHat, 0.22f, -0.2f);
        band.Drum(drums, 24, 30, "x.........x.....", Drums.Kick, 0.5f);
        band.Drum(drums, 30, 31, "x...x...x...x...", Drums.Snare, 0.3f);
        band.Drum(drums, 31, 32, "x.x.x.x.xxxxXXXX", Drums.Snare, 0.4f);
        band.Drum(drums, 7, 8, "..........x.x.xx", force => Drums.Tom(110, force), 0.5f, -0.3f);
        band.Drum(drums, 23, 24, "........x.x.xxxx", force => Drums.Tom(95, force), 0.5f, 0.3f);
        // Add counts in beats, unlike the bars above: bar 28 is beat 112, and 16 beats later, on
        // beat 128, the chorus returns.
        drums.Add(4 * 28, () => Drums.Riser(band.Seconds(16)), 0.5f);

        // The second round starts with half of the beat, and its chorus has another tune.
        Reel run = new(Tempo), push = new(Tempo), broken = new(Tempo);
        var steps = new List<double>();
        band.Arpeggio(run, Chart, 0, 8, "1..3..4.1..3..+.", 0.25, Instruments.Pluck(0.8f), 0.42f, 12, 0.5f);
        band.Arpeggio(run, Chart, 16, 24, "1.31.42.1.31.4+.", 0.25, Instruments.Pluck(), 0.42f, 12, 0.5f);
        band.Arpeggio(run, Chart, 24, 32, "4321+321432+4321", 0.25, Instruments.Pluck(0.55f), 0.34f, 12, 0.6f);
        band.Sing(reply, 8, Answer, Instruments.Lead, 0.45f);
        band.Sing(reply, 16, Hook, Instruments.Lead, 0.34f, 0.1f, 12);
        band.Bass(push, Chart, 0, 8, "r--r--r-r--r--oa", EMinor, Instruments.DrivenBass(), 0.5f, 33);
        band.Bass(push, Chart, 8, 24, "r.rr..r.r.rr.roa", EMinor, Instruments.DrivenBass(), 0.5f, 33);
        band.Bass(push, Chart, 24, 30, "r-----r-----r-a-", EMinor, Instruments.DrivenBass(), 0.45f, 33);
        band.Bass(push, Chart, 32, 40, "r.rrr.rrr.rrr.rr", EMinor, Instruments.DrivenBass(), 0.5f, 33);
        foreach (var (from, to, kick, snare) in new[]
        {
            (0, 8, "X.....x...X.....", "........X......o"), (8, 24, "X.....X.X.....x.", "....X.......X..o"),
            (32, 40, "X...X...X...X..o", "....X..o.o..X..."),
        })
        {
            band.Drum(broken, from, to, kick, Drums.Kick, 0.55f);
            // Collects the beats that duck the second round from the same string that plays the
            // kick, so both stay in step. In bar 8, X.....X.X.....x. gives steps 128, 134, 136 and
            // 142, which are beats 32, 33.5, 34 and 35.5. Soft hits count too.
            steps.AddRange(Enumerable.Range(16 * from, 16 * (to - from)).Where(step => kick[step % 16] != '.').Select(step => step / 4.0));
            band.Drum(broken, from, to, snare, Drums.Snare, 0.5f, 0, 3);
            band.Drum(broken, from, to, "x.xxx.xxx.xxx.xx", Drums.Hat, 0.32f, 0.25f);
            if (from > 0) band.Drum(broken, from, from + 1, "X...............", Drums.Crash, 0.6f, 0.3f);
        }
        band.Drum(broken, 24, 31, "x.....x...x.....", force => Drums.Tom(95, force), 0.45f, -0.2f);
        band.Drum(broken, 31, 32, "x.x.x.x.xxxxXXXX", Drums.Snare, 0.4f);
        broken.Add(4 * 28, () => Drums.Riser(band.Seconds(16)), 0.5f);

        return Round(lead, riff, bass, drums, kicks).Then(Round(reply, run, push, broken, [.. steps]));

        // The parameters hide the first round's reels of the same names, while pad and stab come
        // from Compose and are read by both calls; mixing anything into them here would leak into
        // the second round.
        Reel Round(Reel singer, Reel riff, Reel bass, Reel drums, double[] kicks)
        {
            var moving = pad.Chorus(0.8f).Mix(stab.Chorus(0.7f)).Duck(Tempo, kicks, 0.6f, 0.6f).Mix(riff);
            // room and echo are new reels that copy from the others. They have to be filled before
            // the last line, because Mix there adds into moving itself and the singer would reach
            // the hall twice.
            var room = new Reel(Tempo).Mix(moving, 0.3f).Mix(singer, 0.4f).Mix(drums, 0.1f).Hall(0.8f, 1.5f, 5200);
            var echo = new Reel(Tempo).Mix(riff, 0.3f).Mix(singer, 0.45f).Echo(band.Seconds(0.75), 0.35f).Duck(Tempo, kicks, 0.4f, 0.5f);
            return moving.Mix(singer).Mix(bass.Duck(Tempo, kicks, 0.45f, 0.35f)).Mix(drums).Mix(room, 0.45f).Mix(echo, 1.8f).Master(1, 0.4f);
        }
    }
}
