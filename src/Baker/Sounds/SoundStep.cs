/*
 * Bakes the game's sound files from two tables that pair a file name with a function, so no sound
 * is computed until a bake asks for it. MakeMusic composes each piece as a stereo reel and
 * MakeClips makes mono arrays, both in parallel, and both end in Write, which interleaves the
 * channels, turns them into 16-bit samples and hands the packed clip to BakeOutput. Since writes
 * can overlap, BakeOutput has to accept calls from several threads, and names must be unique.
 */
using Kestrava.Baker.Sounds.Music;
using Kestrava.Engine.Sound;
using Kestrava.Game.Sounds.Engines;
using Kestrava.Game.Sounds.Road;

namespace Kestrava.Baker.Sounds;

/// <summary>All sounds that the game plays from files. The others are computed while they play.</summary>
static class SoundStep
{
    static readonly (string Name, Func<Reel> Compose)[] pieces =
    [
        ("menu", MenuTheme.Compose), ("coast", CoastTheme.Compose), ("harbour", HarbourTheme.Compose), ("cruise", CruiseTheme.Compose),
        ("dusk", DuskTheme.Compose), ("race", RaceTheme.Compose), ("chase", ChaseTheme.Compose),
    ];

    /// <summary>
    /// Only MakeMusic passes this on; clips pass 0.
    /// </summary>
    const int BitsOfHiss = 3; // lowest bits that are left out of music; they lie 83 dB below the loudest note

    static readonly (string Name, Func<float[]> Make)[] clips =
    [
        ("car/impact-0", () => CarClips.Impact(0)), ("car/impact-1", () => CarClips.Impact(1)), ("car/impact-2", () => CarClips.Impact(2)),
        ("car/impact-3", () => CarClips.Impact(3)), ("car/impact-4", () => CarClips.Impact(4)), ("car/bump", CarClips.Bump),
        ("car/signal-on", CarClips.SignalOn), ("car/signal-stop", CarClips.SignalStop), ("car/horn", CarClips.Horn),
        ("car/asphalt", () => CarClips.Rolling(Ground.Asphalt, 2.4f)), ("car/gravel", () => CarClips.Rolling(Ground.Gravel, 6)),
        ("car/grass", () => CarClips.Rolling(Ground.Grass, 5)), ("car/nitro", CarClips.Nitro), ("car/brake", CarClips.Brake),
        ("props/wood", PropClips.Wood), ("props/metal", PropClips.Metal), ("props/plastic", PropClips.Plastic),
        ("interface/tap", InterfaceClips.Tap), ("interface/back", InterfaceClips.Back),
        ("interface/confirm", InterfaceClips.Confirm), ("interface/refuse", InterfaceClips.Refuse),
        ("interface/count", InterfaceClips.Count), ("interface/go", InterfaceClips.Go), ("interface/gate", InterfaceClips.Gate),
        ("interface/earned", InterfaceClips.Earned), ("interface/triumph", InterfaceClips.Triumph),
        ("car/door-open", CarClips.DoorOpens), ("car/door-shut", CarClips.DoorShuts),
        .. Several("people/asphalt", 4, NatureClips.StepOnStone), .. Several("people/gravel", 4, NatureClips.StepOnGravel),
        .. Several("people/grass", 4, NatureClips.StepOnGrass),
        .. Several("nature/bird", 8, NatureClips.Bird), .. Several("nature/cricket", 3, NatureClips.Cricket),
        .. EngineRange.All.SelectMany(EngineClips),
    ];

    /// <summary>Several variants of one sound.</summary>
    static IEnumerable<(string, Func<float[]>)> Several(string name, int count, Func<uint, float[]> make) =>
        Enumerable.Range(0, count).Select(i => ($"{name}-{i}", (Func<float[]>)(() => make((uint)i + 1))));

    /// <summary>
    /// Outside and inside are baked as separate clips. The name of the engine becomes part of the
    /// path, so two engines in EngineRange.All must not share one.
    /// </summary>
    static (string, Func<float[]>)[] EngineClips(EngineCharacter engine) =>
    [
        ($"engines/{engine.Name}/start", () => StartAndStop.Start(engine, inside: 0)),
        ($"engines/{engine.Name}/start-inside", () => StartAndStop.Start(engine, inside: 1)),
        ($"engines/{engine.Name}/stop", () => StartAndStop.Stop(engine, inside: 0)),
        ($"engines/{engine.Name}/stop-inside", () => StartAndStop.Stop(engine, inside: 1)),
    ];

    public static void MakeMusic(BakeOutput output) => Parallel.ForEach(pieces, piece =>
    {
        var reel = piece.Compose();
        // Reading Left waits for notes still being computed and mixes them in, so the piece is
        // complete before it is written.
        Write(output, piece.Name, BitsOfHiss, reel.Left, reel.Right);
    });

    public static void MakeClips(BakeOutput output) => Parallel.ForEach(clips, clip => Write(output, clip.Name, 0, clip.Make()));

    static void Write(BakeOutput output, string name, int leftOut, params float[][] channels)
    {
        // Channels alternate: in stereo, i = 5 is channel 1, frame 2. The length comes from the
        // first channel, so the others must be at least as long. Clamping comes before the cast,
        // so a peak of 1.2 becomes 32767 instead of overflowing.
        short[] samples = new short[channels[0].Length * channels.Length];
        for (int i = 0; i < samples.Length; i++)
            samples[i] = (short)MathF.Round(short.MaxValue * Math.Clamp(channels[i % channels.Length][i / channels.Length], -1, 1));
        output.Write(name + ClipFile.Extension, file => file.Write(ClipFile.Pack(samples, channels.Length, leftOut)));
    }
}
