/*
 * Tests that volume settings are clamped, reported through SettingsChanged and carried on to the
 * listener, the mixer and the playing sources. The constructor starts the game loop, points
 * storage at a temporary folder and then collects the reported changes in a list. Dispose quits
 * the loop before it removes the folder. Some tests read volumes and mixer parameters directly.
 * Others record the output and take the root mean square of the left channel, then compare two
 * recordings, so no absolute loudness is assumed.
 */
using Kestrava.Engine.Sound;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Settings;
using Kestrava.Game.Sounds;
using Kestrava.Game.Spare;
using Kestrava.Tests;
using Kestrava.Tests.Driving;
using Kestrava.Tests.Sound;

namespace Kestrava.Game.Tests.Settings;

public sealed class AudioSettingsTests : IDisposable
{
    readonly List<AudioSettingsRuntime.SettingsChange> heard = [];
    readonly string folder = Directory.CreateTempSubdirectory("kestrava-volumes").FullName;

    public AudioSettingsTests()
    {
        GameLoop.Begin();
        Engine.Content.Storage.DataFolder = folder;
        AudioSettingsRuntime.SettingsChanged += heard.Add;
    }

    public void Dispose()
    {
        GameLoop.Quit(); // waits for the save
        Folders.Remove(folder);
    }

    /// <summary>
    /// A name the mixer does not know gives NaN, so a misspelt parameter fails its check instead of
    /// passing as 0 dB.
    /// </summary>
    static float Parameter(string name) => References.CarAudioMixer.TryGetParameter(name, out float decibels) ? decibels : float.NaN;

    [Fact]
    public void Volume_changes_are_clamped_and_reported_once()
    {
        AudioSettingsRuntime.SetMusicVolume(1.7f); // is 1 already
        // NaN is unequal even to itself, so a plain "has it changed?" comparison would report it.
        AudioSettingsRuntime.SetMusicVolume(float.NaN);
        Assert.Empty(heard);
        AudioSettingsRuntime.SetMusicVolume(-0.3f);
        // The -0.3 before was clamped to 0 and reported, so this 0 changes nothing. With the
        // switch below, exactly two changes are left in the list.
        AudioSettingsRuntime.SetMusicVolume(0);
        AudioSettingsRuntime.SetBackgroundMusicEnabled(false);
        Assert.Equal([(0, true, false), (0, false, true)],
            heard.Select(change => (change.MusicVolume, change.MusicVolumeChanged, change.BackgroundMusicChanged)));
        Assert.DoesNotContain(heard, change => change.EngineVolumeChanged || change.MasterVolumeChanged);
    }

    [Fact]
    public void Volume_settings_reach_the_listener_mixer_and_sources()
    {
        AudioSettingsRuntime.SetAmbienceVolume(0.5f);
        new SceneObject("volumes").Add<AudioSettingsApplier>();
        var birds = new SceneObject("birds").Add<AudioSource>();
        birds.Volume = 0.6f;
        // The source already has its own volume of 0.6 when the category is added. Half ambience
        // makes that 0.6 × 0.5 = 0.3, and full ambience below must bring back 0.6 rather than
        // scale the 0.3.
        birds.Object.Add<AudioCategorySource>();
        // Half the amplitude is 20 × log10(0.5) = -6.02 dB.
        Assert.Equal((0.3f, -6.02f), (birds.Volume, MathF.Round(Parameter("AmbienceVolumeDb"), 2)));

        AudioSettingsRuntime.SetMasterVolume(0.25f);
        AudioSettingsRuntime.SetAmbienceVolume(1);
        // 0.00005 would be about -86 dB, but the mixer value must stop at -80. The one tire
        // setting drives both the exterior and the interior parameter.
        AudioSettingsRuntime.SetTireVolume(0.00005f);
        Assert.Equal((0.25f, 0.6f, 0), (AudioListener.Volume, birds.Volume, Parameter("AmbienceVolumeDb")));
        Assert.Equal((-80, -80), (Parameter("TireVolumeExteriorDb"), Parameter("TireVolumeInteriorDb")));
    }

    [Fact]
    public void The_engine_volume_setting_scales_the_engine_sound()
    {
        var drive = new TestDrive("saloon");
        // Set again after the drive is created, so that saves go to the folder that Dispose
        // removes, whatever the drive's own set-up chose.
        Engine.Content.Storage.DataFolder = folder;
        References.SetCurrentVehicle(drive.Car.vehicleManager);
        new SceneObject("volumes").Add<AudioSettingsApplier>();
        // The three calls run from left to right, and each sets the volume before it measures.
        float none = Idle(0), all = Idle(1), half = Idle(0.5f);
        // Amplitude should follow the setting, so full volume is about twice half volume, with 15%
        // of leeway to either side.
        Assert.InRange(all, 1.7f * half, 2.3f * half);
        Assert.InRange(none, 0, 0.03f * half);

        Clock.TimeScale = 0; // a pause is silent, except where the volumes are set
        Assert.InRange(Idle(0.5f), 0, 0.03f * half);
        Audio.HoldsTones = true;
        Assert.InRange(Idle(0.5f), 0.3f * half, 3 * half);
        Assert.InRange(Idle(0), 0, 0.03f * half);

        // Runs the car for a while after the change, so that the recordings hold only the new
        // volume, then keeps the quietest of three.
        float Idle(float volume)
        {
            AudioSettingsRuntime.SetEngineVolume(volume);
            drive.Run(0.5f);
            return Enumerable.Range(0, 3).Min(_ => Listen()); // the minimum, because a clatter in between is not the engine
        }

        float Listen()
        {
            // A new recording for each measurement keeps earlier sound out of the mean.
            var tape = Audio.Recording = new();
            drive.Run(0.5f);
            return (float)Math.Sqrt(Loudness.MeanSquare(tape.Left));
        }
    }

    [Fact]
    public void Music_and_button_volume_settings_scale_their_sounds()
    {
        // The peak of 8000 stays well inside the 16-bit range of 32,767, so the tone itself is not
        // clipped.
        var tone = new AudioClip("tone", [.. Enumerable.Range(0, 48_000).Select(at => (short)(8000 * MathF.Sin(0.1f * at)))]);
        GameState.IsInMenu = true;
        LastingSounds.Build().Get<SimpleMusicController>()!.menuTracks = [tone];
        var tap = new SceneObject("button").Add<ButtonTapSound>(sound => sound.tapClip = tone);
        Listen(); // it begins

        float all = Listen();
        AudioSettingsRuntime.SetMusicVolume(0.5f);
        Assert.InRange(Listen(), 0.45f * all, 0.55f * all);

        // Music is silenced first, so that the recordings below hold only the tap. From here on,
        // "all" is the tap at full button volume.
        AudioSettingsRuntime.SetMusicVolume(0);
        tap.PlayTapSound();
        all = Listen();
        AudioSettingsRuntime.SetUiVolume(0.5f);
        tap.PlayTapSound();
        Assert.InRange(Listen(), 0.45f * all, 0.55f * all);

        static float Listen()
        {
            var tape = Audio.Recording = new();
            for (int i = 0; i < 12; i++) GameLoop.Step(0.1f);
            return (float)Math.Sqrt(Loudness.MeanSquare(tape.Left));
        }
    }

    [Fact]
    public void A_missing_mixer_parameter_is_logged_once()
    {
        int warnings = 0;
        // Counts only the warning for the one parameter and mixer under test, because other lines
        // may be logged meanwhile.
        void Listen(LogLevel level, string line) => warnings += line.Contains("'UiVolumeDb' was not found on 'poor'") ? 1 : 0;
        Log.Written += Listen;
        bool before = BuildLoggingRuntime.LogsEnabled;
        BuildLoggingRuntime.LogsEnabled = true;
        var mixer = new Mixer("poor");
        // The mixer gets the music parameter but no UiVolumeDb, so one volume can be applied and
        // the other cannot.
        mixer.AddGroup("MusicVolumeDb");
        new SceneObject("volumes").Add<AudioSettingsApplier>(applier => applier.carAudioMixer = mixer);
        AudioSettingsRuntime.SetMusicVolume(0.1f);
        // The handler and the logging switch are put back before the assertion, because a failed
        // one would skip them and leave static state changed for other tests. The music volume of
        // 0.1 is 20 × log10(0.1) = -20 dB.
        Log.Written -= Listen;
        BuildLoggingRuntime.LogsEnabled = before;
        mixer.TryGetParameter("MusicVolumeDb", out float music);
        Assert.Equal((1, -20), (warnings, music));
    }
}
