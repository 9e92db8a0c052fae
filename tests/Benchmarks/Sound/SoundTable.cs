/*
 * Plays electric drives, tyres, wind, a scrape and then the baked clips through Stage, and writes
 * loudness, crest and peak of each as a row. The voices are driven through ramps over time, apart
 * from the scrape, which is held at one amount.
 */
using Kestrava.Engine.Content;
using Kestrava.Engine.Sound;
using Kestrava.Game.Sounds.Engines;
using Kestrava.Game.Sounds.Road;
using Kestrava.Tests.Sound;

namespace Kestrava.Benchmarks.Sound;

/// <summary>The loudness of everything but engines: the baked clips, and the voices of the road.</summary>
static class SoundTable
{
    public static void Write(TextWriter report)
    {
        report.WriteLine("\nsound                              loudness   crest   peak");
        foreach (var drive in ElectricCharacter.All)
            Tell($"drive {drive.Name}, full torque",
                Stage.Play(new ElectricVoice(drive), 9, (voice, time) => voice.Controls = new(drive.MostRpm * time / 9, 1)));
        Tell("tyres, squealing more and more", Stage.Play(new TyreVoice(), 6, (tyres, time) => tyres.Slip = time / 6));
        Tell("tyres, sliding on gravel", Stage.Play(new TyreVoice { Ground = Ground.Gravel }, 6, (tyres, time) => tyres.Slip = time / 6));
        // 69 metres a second are 248 km/h, reached at the end of the eight seconds.
        Tell("wind up to 250 km/h", Stage.Play(new WindVoice(), 8, (wind, time) => wind.MetresPerSecond = 69 * time / 8));
        Tell("scrape", Stage.Play(new ScrapeVoice(), 3, (scrape, _) => scrape.Amount = 0.8f));

        string[] files = Directory.GetFiles(Storage.BakedFolder, "*" + ClipFile.Extension, SearchOption.AllDirectories);
        // Ordinal order does not depend on the machine's language, so tables can be compared line
        // by line.
        foreach (string file in files.Order(StringComparer.Ordinal))
        {
            var sound = new ClipReader(file);
            string name = Path.GetRelativePath(Storage.BakedFolder, file);
            Tell(name[..^ClipFile.Extension.Length], Stage.Play(new AudioClip(name, sound.ReadAll(), sound.Channels)));
        }

        // Needs at least one sample, because Max throws on an empty array.
        void Tell(string name, float[] heard) =>
            report.WriteLine($"{name,-34} {Loudness.Of(heard),8:0.0} {Loudness.Crest(heard),7:0.0} {heard.Max(MathF.Abs),6:0.00}");
    }
}
