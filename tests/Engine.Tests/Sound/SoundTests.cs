/*
 * Checks the audio engine by its output: clips and voices are played through one AudioSource, the
 * game loop is stepped in frames of 1/60 second, and most checks measure the samples that
 * Audio.Recording has collected. Loudest and Pitch do the measuring, while Tone, Rush and Broken
 * are voices with known output. The constructor installs a fresh recording, so a test that sets
 * another must read from its own. Fixed offsets count on 48,000 samples a second, so 4800 is a
 * tenth of a second.
 */
using System.Collections.Concurrent;
using Kestrava.Engine.Content;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;
using static SDL.SDL3;

namespace Kestrava.Engine.Tests.Sound;

public class SoundTests
{
    const float FrameTime = 1f / 60;

    readonly AudioSource source;
    readonly Recording tape;

    public SoundTests()
    {
        GameLoop.Begin();
        source = new SceneObject("horn").Add<AudioSource>();
        Audio.Recording = tape = new();
    }

    sealed class Tone(float hertz, float gain = 0.25f) : Voice
    {
        /// <summary>
        /// Position in the wave, in turns. It is kept between calls, so consecutive blocks join
        /// without a jump.
        /// </summary>
        float phase;

        public override void Render(Span<float> output)
        {
            for (int i = 0; i < output.Length; i++)
            {
                output[i] = gain * MathF.Sin(MathF.Tau * phase);
                Wave.Turn(ref phase, hertz * Rate.Seconds);
            }
        }
    }

    static AudioClip MakeClip(float seconds, float hertz = 440, float gain = 0.25f)
    {
        float[] samples = new float[Rate.Samples(seconds)];
        new Tone(hertz, gain).Render(samples);
        return new("test", [.. samples.Select(sample => (short)(sample * short.MaxValue))]);
    }

    static void Run(float seconds, Action? eachFrame = null)
    {
        // Part of a frame counts as a whole one: 0.31 s is 18.6 frames, so 19 steps. The callback
        // runs before the step and so affects that same frame.
        for (int i = 0; i < seconds / FrameTime; i++)
        {
            eachFrame?.Invoke();
            GameLoop.Step(FrameTime);
        }
    }

    static float Loudest(ReadOnlySpan<float> samples)
    {
        float loudest = 0;
        foreach (float sample in samples) loudest = MathF.Max(loudest, MathF.Abs(sample));
        // Tests can therefore compare silence with exactly 0. A NaN among the samples passes
        // through MathF.Max and this comparison, so it comes back as NaN and fails the check.
        return loudest < 1e-9f ? 0 : loudest; // far below what a sound card can tell
    }

    /// <summary>
    /// Counts upward zero crossings: n of them span n - 1 periods. For 44 crossings whose first and
    /// last lie 4691 samples apart that is 43 * 48000 / 4691, about 440 Hz. At least two crossings
    /// are needed, or there is no distance to divide by.
    /// </summary>
    static float Pitch(ReadOnlySpan<float> samples)
    {
        int crossings = 0, first = 0, last = 0;
        for (int i = 1; i < samples.Length; i++)
        {
            if (samples[i - 1] >= 0 || samples[i] < 0) continue;
            if (crossings++ == 0) first = i;
            last = i;
        }
        return (crossings - 1f) * Rate.Hertz / (last - first);
    }

    [Theory]
    [InlineData(false, 1, 0.5f)]
    [InlineData(false, 2, 0.25f)]
    [InlineData(true, 1, 2)]
    public void A_clip_ends_after_its_length_unless_it_loops(bool loops, float pitch, float seconds)
    {
        (source.Clip, source.Loops, source.Pitch) = (MakeClip(0.5f), loops, pitch);
        source.Play();
        Run(seconds - 0.05f);
        Assert.True(source.IsPlaying);
        Run(0.1f);
        Assert.Equal(loops, source.IsPlaying);
        Assert.Equal(440 * pitch, Pitch(tape.Left.AsSpan(4800, 4800)), 3f);
    }

    sealed class Rush : Voice
    {
        Noise noise = new(5);

        public override void Render(Span<float> output)
        {
            foreach (ref float sample in output) sample = 0.25f * noise.Next();
        }
    }

    /// <summary>The two sides differ, and a single speaker plays the original sound.</summary>
    [Fact]
    public void A_wide_sound_differs_between_the_ears_and_is_no_louder()
    {
        double[] Play(float width)
        {
            (source.Voice, source.Width) = (new Rush(), width);
            var heard = Audio.Recording = new();
            source.Play();
            Run(1);
            var both = heard.Left.Zip(heard.Right).Skip(9600).ToArray();
            // Total energy of both sides, then the sum of their products, which tells how alike
            // they are.
            return [both.Sum(ears => ears.First * ears.First + ears.Second * ears.Second), both.Sum(ears => ears.First * ears.Second)];
        }

        double[] point = Play(0), wide = Play(0.9f);
        Assert.Equal(point[0], wide[0], 0.03 * point[0]);
        // Equal sides give the sum of s * s against twice that sum, hence 0.5.
        Assert.Equal(0.5, point[1] / point[0], 0.001);
        Assert.InRange(wide[1] / wide[0], 0.02, 0.1);
    }

    [Fact]
    public void Sounds_end_on_time_even_without_an_output()
    {
        Audio.Recording = null;
        // This shot outlasts the test, so IsPlaying below must follow the clip alone.
        source.PlayOneShot(MakeClip(5));
        source.Clip = MakeClip(0.3f);
        source.Play();
        Run(0.2f);
        Assert.True(source.IsPlaying);
        Run(0.2f);
        Assert.False(source.IsPlaying);
    }

    [Fact]
    public void Mixer_volumes_are_set_by_name_in_decibels_and_unknown_names_fail()
    {
        var mixer = Audio.Mixer = new("test");
        source.Output = mixer.AddGroup("HornsDb");
        Assert.False(mixer.SetParameter("TrumpetsDb", 0));
        Assert.True(mixer.SetParameter("HornsDb", -20));
        source.Voice = new Tone(300);
        source.Play();
        Run(0.2f);
        // -20 dB is a factor of 0.1, so 0.25 becomes 0.025.
        Assert.Equal(0.025f, Loudest(tape.Left.AsSpan(^4800..)), 0.001f);
        mixer.SetParameter("HornsDb", -80);
        Run(0.2f);
        // By the formula -80 dB would leave 0.000025, far above the 1e-9 that Loudest takes for
        // silence, so this level has to mute entirely.
        Assert.Equal(0, Loudest(tape.Left.AsSpan(^4800..)));
    }

    /// <summary>A click is a corner in the wave; a low sine has none of its own.</summary>
    [Fact]
    public void Sudden_changes_of_volume_position_or_mixer_group_cause_no_clicks()
    {
        var mixer = Audio.Mixer = new("test");
        MixerGroup[] groups = [mixer.AddGroup("ADb"), mixer.AddGroup()];
        source.Voice = new Tone(100);
        int frame = 0;
        Run(2, () =>
        {
            frame++;
            // The changes follow counts of 3, 5, 7, 11, 13, 17 and 19 frames, numbers without a
            // common factor, so they keep meeting in new combinations.
            source.Volume = frame / 7 % 2;
            source.Output = groups[frame / 5 % 2];
            mixer.SetParameter("ADb", frame / 3 % 2 * -80);
            AudioListener.Volume = frame / 11 % 2 == 0 ? 1 : 0.2f;
            if (frame % 13 == 0) source.Play();
            if (frame % 13 == 9) source.Stop();
            source.SpatialBlend = frame / 19 % 3 == 1 ? 0 : 1;
            source.Transform.Position = new(frame / 17 % 2 * 40 - 20, 0, 3); // moved there at once, not driven
        });
        float[] heard = tape.Left;
        float sharpest = 0;
        // The second difference measures the bend at each sample. For a 100 Hz sine of 0.25 it
        // stays near 0.25 * (2π * 100 / 48000)², about 0.00004, while a sudden step of 0.1 would
        // give about 0.1.
        for (int i = 2; i < heard.Length; i++) sharpest = MathF.Max(sharpest, MathF.Abs(heard[i] - 2 * heard[i - 1] + heard[i - 2]));
        Assert.True(Loudest(heard) > 0.1f);
        Assert.InRange(sharpest, 0, 0.003f);
    }

    [Fact]
    public void A_passing_sound_has_a_Doppler_effect_and_moves_between_the_ears()
    {
        new SceneObject("ears").Add<AudioListener>();
        (source.SpatialBlend, source.Voice) = (1, new Tone(500));
        float x = -80;
        source.Play();
        // At 40 units a second from -80 the source passes x = 0 after 2 s, at sample 96,000.
        Run(4, () => source.Transform.Position = new(x += 40 * FrameTime, 0, 5));
        float[] left = tape.Left, right = tape.Right;
        // About 558 Hz while approaching, and about 442 Hz below while receding. The source comes
        // from the left and leaves to the right, so each pitch is measured on the louder side.
        Assert.Equal(500 * (1 + 40 / 343f), Pitch(left.AsSpan(24_000, 24_000)), 2f);
        Assert.Equal(500 * (1 - 40 / 343f), Pitch(right.AsSpan(^24_000..)), 2f);
        Assert.True(Loudest(left.AsSpan(0, 48_000)) > 2 * Loudest(right.AsSpan(0, 48_000)));
        Assert.True(Loudest(right.AsSpan(^48_000..)) > 2 * Loudest(left.AsSpan(^48_000..)));
        Assert.True(Loudest(left.AsSpan(86_400, 19_200)) > 4 * Loudest(left.AsSpan(24_000, 9600)));
    }

    /// <summary>Like the player's own engine when the camera leaves the car and returns.</summary>
    [Fact]
    public void A_sound_keeps_playing_when_switched_between_2D_and_3D()
    {
        source.Voice = new Tone(300);
        source.Play();
        foreach (float blend in (float[])[0, 1, 0])
        {
            source.SpatialBlend = blend;
            Run(0.3f);
            Assert.InRange(Loudest(tape.Left.AsSpan(^4800..)), 0.2f, 0.3f);
        }
    }

    [Fact]
    public void A_mixer_snapshot_turns_reverb_on_and_off()
    {
        var mixer = Audio.Mixer = new("test");
        var cars = source.Output = mixer.AddGroup();
        mixer.BlendTo(new("Tunnel", 2.6f, new GroupLevel(cars, -6, 0)), 0.1f);
        source.Voice = new Tone(400);
        source.Play();
        Run(0.5f);
        source.Stop();
        Run(1);
        Assert.True(Loudest(tape.Left.AsSpan(^24_000..)) > 0.01f); // it still rings
        mixer.BlendTo(new("Outside", 0.3f), 0.1f);
        Run(1);
        Assert.InRange(Loudest(tape.Left.AsSpan(^4800..)), 0, 1e-4f);
    }

    [Fact]
    public void Many_loud_sounds_at_once_do_not_clip()
    {
        for (int i = 0; i < 12; i++) source.PlayOneShot(MakeClip(0.5f, 200 + 40 * i, 0.9f));
        Run(0.4f);
        // Twelve clips of 0.9 could add up to 10.8. The lower bound shows that the mix is held
        // just under full level and not simply turned far down.
        Assert.InRange(Loudest(tape.Interleaved), 0.8f, 0.951f);
    }

    sealed class Broken(bool throws) : Voice
    {
        public override void Render(Span<float> output)
        {
            output.Fill(float.NaN);
            if (throws) throw new InvalidOperationException("The string has snapped.");
        }
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_failing_voice_stops_only_itself(bool throws)
    {
        int faults = 0;
        void Listen(Exception fault) => faults++;
        Log.Faulted += Listen;
        source.Voice = new Broken(throws);
        source.Play();
        source.PlayOneShot(MakeClip(1));
        Run(0.5f);
        Log.Faulted -= Listen;
        // The throwing voice could be rendered in many blocks, but it is dropped after one report;
        // the NaN voice is dropped without any.
        Assert.Equal(throws ? 1 : 0, faults);
        Assert.False(source.IsPlaying);
        Assert.Equal(0.25f, Loudest(tape.Left.AsSpan(^4800..)), 0.01f);
    }

    [Fact]
    public void Deactivating_an_audio_source_stops_its_sounds()
    {
        source.PlayOneShot(MakeClip(2));
        (source.Clip, source.PlaysWhenEnabled) = (MakeClip(2), true);
        source.Play();
        Run(0.1f);
        source.Object.SetActive(false);
        // Play on an inactive object has no effect; the sound starts at SetActive(true) through
        // PlaysWhenEnabled, with no step between.
        source.Play();
        Run(0.2f);
        Assert.False(source.IsPlaying);
        Assert.Equal(0, Loudest(tape.Left.AsSpan(^4800..)));
        source.Object.SetActive(true);
        Assert.True(source.IsPlaying);
    }

    [Fact]
    public void Mixing_sounds_allocates_no_memory()
    {
        source.Voice = new Tone(300);
        source.SpatialBlend = 1;
        source.Play();
        var clip = MakeClip(0.05f);
        // The first twenty shots warm up code and buffers, so that one-time allocations fall
        // before the measurement. The counter covers this thread only, the one that steps the
        // loop.
        for (int i = 0; i < 20; i++) Shoot();
        long before = GC.GetAllocatedBytesForCurrentThread();
        for (int i = 0; i < 20; i++) Shoot();
        Assert.Equal(0, GC.GetAllocatedBytesForCurrentThread() - before);

        void Shoot()
        {
            source.PlayOneShot(clip);
            GameLoop.Step(FrameTime);
        }
    }

    [Theory]
    [InlineData(null)] // there is no file
    [InlineData(new byte[0])]
    [InlineData(new byte[] { 1, 75, 83, 80, 255, 255, 255, 127, 2, 0, 0, 0, 9 })] // promises more than it has
    [InlineData(new byte[] { 1, 75, 83, 80, 60, 0, 0, 0, 1, 0, 0, 0, 9, 9, 9, 9, 9, 9, 9, 9 })] // ends too early
    public void A_damaged_sound_file_is_silent_and_logged_once(byte[]? content)
    {
        Write("car/horn", content ?? []);
        if (content is null) File.Delete(AudioClip.PathOf("car/horn"));
        int lines = 0;
        void Listen(LogLevel level, string line) => lines += line.Contains("car/horn") ? 1 : 0;
        Log.Written += Listen;
        // A damaged clip must also become loaded in the end, or the loop below would not finish.
        AudioClip.Baked("car/horn").Load();
        while (!AudioClip.Baked("car/horn").IsLoaded) GameLoop.Step(0);
        (source.Clip, source.Loops) = (AudioClip.Baked("car/horn"), true);
        source.Play();
        source.PlayOneShot(AudioClip.Baked("car/horn"));
        Run(0.1f);
        Log.Written -= Listen;
        Directory.Delete(Storage.BakedFolder, recursive: true);
        Assert.False(source.IsPlaying);
        Assert.Equal((1, 0), (lines, Loudest(tape.Interleaved)));
    }

    [Theory]
    [InlineData(true)]
    [InlineData(false)]
    public void Streamed_music_sounds_the_same_as_a_fully_loaded_clip(bool loops)
    {
        // 14 s of stereo whose pitch rises steadily, so a piece read from the wrong place shows as
        // a difference. 1e-9f * i * i multiplies from the left in floats; i * i on its own would
        // overflow an int, as i reaches 1.3 million.
        short[] song = [.. Enumerable.Range(0, 2 * 14 * Rate.Hertz).Select(static i => (short)(9000 * MathF.Cos(0.01f * i + 1e-9f * i * i)))];
        Write("music/song", ClipFile.Pack(song, channels: 2));
        float[] unpacked = Play(AudioClip.Music("music/song")), whole = Play(new("song", song, channels: 2));
        Directory.Delete(Storage.BakedFolder, recursive: true);
        Assert.InRange(whole.Zip(unpacked, static (one, other) => MathF.Abs(one - other)).Max(), 0, 1e-6f);

        float[] Play(AudioClip clip)
        {
            Audio.Recording = new();
            (source.Clip, source.Loops, source.Pitch) = (clip, loops, 1.1f);
            source.Play();
            // At pitch 1.1 the song lasts 14 / 1.1 = 12.7 s, so 40 s hold three full rounds when
            // it loops and a long silence when it does not.
            Run(40);
            Assert.Equal(loops, source.IsPlaying);
            source.Stop();
            Run(0.1f);
            float[] heard = Audio.Recording.Left;
            int begin = Array.FindIndex(heard, static sample => MathF.Abs(sample) > 1e-6f); // when it is read; then it rises over a block, be it short or long
            return heard.AsSpan(begin + Rate.Hertz / 100, 38 * Rate.Hertz).ToArray();
        }
    }

    /// <summary>
    /// Points BakedFolder at a new temporary folder on each call, so the caller reads the file
    /// first and then deletes the folder.
    /// </summary>
    static void Write(string name, byte[] packed)
    {
        Storage.BakedFolder = Directory.CreateTempSubdirectory("kestrava-sound").FullName;
        Directory.CreateDirectory(Path.GetDirectoryName(AudioClip.PathOf(name))!);
        File.WriteAllBytes(AudioClip.PathOf(name), packed);
    }

    [Theory]
    [InlineData(1, 0)]
    [InlineData(2, 0)]
    [InlineData(2, 3)]
    public void Packed_audio_is_smaller_and_loses_only_the_chosen_low_bits(int channels, int leftOut)
    {
        var noise = new Noise(5);
        short[] samples = new short[channels * 20_000];
        for (int i = 0; i < samples.Length; i++) samples[i] = (short)(9000 * MathF.Sin(i / channels * 0.02f) + 300 * noise.Next());
        samples.AsSpan(3000, 40).Fill(short.MinValue); // and leaps from one end to the other
        // The leap between the two ends is 65535, more than a signed 16-bit difference can hold.
        samples.AsSpan(3040, 40).Fill(short.MaxValue);
        byte[] packed = ClipFile.Pack(samples, channels, leftOut);
        Write("noise", packed);
        short[] back = new ClipReader(AudioClip.PathOf("noise")).ReadAll();
        Directory.Delete(Storage.BakedFolder, recursive: true);
        // Leaving out 3 bits allows an error of up to 7; leaving out none allows no error.
        Assert.InRange(samples.Zip(back, (was, now) => Math.Abs(was - now)).Max(), 0, (1 << leftOut) - 1);
        // Raw samples take 2 bytes each; the limit is 1.5, or 1.125 with 3 bits left out.
        Assert.InRange(packed.Length, 0, (1.5f - leftOut / 8f) * samples.Length);
    }

    [Fact]
    public void Sound_starts_when_an_audio_device_appears_after_the_game_started()
    {
        var heard = new ConcurrentQueue<string>();
        void Listen(LogLevel level, string line) => heard.Enqueue(line);
        Log.Written += Listen;
        SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "none yet");
        Audio.OpenDevice();
        Assert.True(SpinWait.SpinUntil(() => heard.Any(static line => line.Contains("silent")), TimeSpan.FromSeconds(20)));
        // OpenDevice is not called again: the engine has to keep trying by itself. The dummy
        // driver of SDL needs no hardware.
        SDL_SetHint(SDL_HINT_AUDIO_DRIVER, "dummy");
        Assert.True(SpinWait.SpinUntil(() => heard.Contains("A sound device was found"), TimeSpan.FromSeconds(20)));
        Log.Written -= Listen;
        GameLoop.Begin(); // closes the device
    }
}
