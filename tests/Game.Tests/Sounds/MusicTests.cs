/*
 * Checks how SimpleMusicController chooses and crossfades its tracks for the menu and for three
 * tiers of speed. The constructor builds a bare car, makes it the current vehicle and starts the
 * player in the menu with one recognisable clip per tier. Drive then holds a speed while it steps
 * the game loop, and Enter goes from the menu to the road. Time passes only in these steps, so the
 * seconds in a test are game time, and the state carries over from one Drive call to the next.
 */
using Kestrava.Engine.Physics;
using Kestrava.Engine.Sound;
using Kestrava.Game.Driving;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;
using Kestrava.Game.Sounds;
using Kestrava.Game.Vehicles;
using Kestrava.Tests;
using static Kestrava.Game.Sounds.SimpleMusicController.MusicTier;

namespace Kestrava.Game.Tests.Sounds;

public sealed class MusicTests : IDisposable
{
    const float FrameTime = 0.1f;

    readonly string folder = Directory.CreateTempSubdirectory("kestrava-music").FullName;
    /// <summary>
    /// One clip per tier, so the identity of the current clip tells which tier is playing.
    /// </summary>
    readonly AudioClip menu = Track("menu"), calm = Track("calm"), brisk = Track("brisk"), driven = Track("driven");
    readonly SimpleMusicController music;
    readonly Rigidbody body;

    public MusicTests()
    {
        GameLoop.Begin();
        Engine.Content.Storage.DataFolder = folder;
        var car = new SceneObject("car");
        body = car.Add<Rigidbody>();
        // Without gravity or ground the body keeps the speed that Drive gives it.
        body.UsesGravity = false;
        var hub = car.Add<CarManager>();
        hub.carRigidbody = body;
        References.SetCurrentVehicle(car.Add<VehicleManager>());
        // Set before the player is created, so that it starts with the menu track, as Enter
        // expects.
        GameState.IsInMenu = true;
        music = new SceneObject("music").Add<SimpleMusicController>(player =>
            (player.menuTracks, player.lowTracks, player.mediumTracks, player.highTracks) = ([menu], [calm], [brisk], [driven]));
    }

    public void Dispose()
    {
        GameLoop.Quit();
        Folders.Remove(folder);
    }

    static AudioClip Track(string name) => new(name, new short[48_000]);

    void Drive(float kmh, float seconds)
    {
        // Steps of a tenth of a second: 1.5 seconds are about 15 frames.
        for (float time = 0; time < seconds; time += FrameTime)
        {
            body.Wake();
            // Set anew before each frame so that the speed stays constant. The body needs m/s, so
            // 72 km/h becomes 20.
            body.Velocity = new(0, 0, kmh / 3.6f);
            GameLoop.Step(FrameTime);
        }
    }

    /// <summary>
    /// Lets the menu track start first, so that the tests see a real change from menu to road.
    /// </summary>
    void Enter(float kmh)
    {
        Drive(0, 1.5f);
        Assert.Same(menu, music.currentClip);
        GameState.IsInMenu = false;
        Drive(kmh, 1.5f);
    }

    [Fact]
    public void Music_changes_only_after_a_lasting_change_of_speed()
    {
        Enter(0);
        Assert.Equal(Low, music.currentTier); // at once when coming from the menu
        Drive(57, 60);
        Assert.Equal(Low, music.currentTier); // within the band
        // 70 km/h is fast enough for the next tier, but five seconds are too short for a change.
        Drive(70, 5);
        Assert.Equal(Low, music.currentTier);
        Drive(45, 4); // slower, but not slow enough for another change
        Assert.Equal(Medium, music.currentTier);
        // Fast enough for the highest tier, which still has to wait: it is refused after 20
        // seconds and reached within 40.
        Drive(130, 20);
        Assert.Equal(Medium, music.currentTier); // the last change is too recent
        Drive(130, 20);
        Assert.Same(driven, music.currentClip);
        // The same wait holds on the way down: still High after 24 seconds, Low after 40.
        Drive(20, 24);
        Assert.Equal(High, music.currentTier);
        Drive(20, 16);
        Assert.Equal(Low, music.currentTier);
    }

    [Fact]
    public void Road_music_plays_even_after_a_very_short_stay_in_the_menu()
    {
        (GameState.IsInMenu, music.leadsToMenu) = (false, true);
        Drive(0, 1.5f);
        // With leadsToMenu set, the menu track plays although the game is not in the menu.
        Assert.Same(menu, music.currentClip);
        GameState.IsInMenu = true;
        // About three frames, much shorter than a crossfade, so the player is sent back to the
        // road while the change is still fresh.
        Drive(0, 0.3f);
        GameState.IsInMenu = false;
        Drive(0, 1.5f);
        Assert.Same(calm, music.currentClip);
    }

    [Fact]
    public void Faster_music_needs_less_speed_during_an_event()
    {
        var events = new SceneObject("events");
        events.Add<EventStateController>().TryBeginSession(events.Add<TimeTrialEventManager>(),
            new() { Mode = EventMode.TimeTrial, GroupRoot = events }, out _);
        Enter(0);
        // 45 seconds outlast the waiting time, so only the speed decides. During the event 44 km/h
        // is enough, while 57 is not enough outside it.
        Drive(40, 45);
        Assert.Equal(Low, music.currentTier);
        Drive(44, 45);
        Assert.Equal(Medium, music.currentTier);
    }

    [Fact]
    public void Reversing_a_crossfade_does_not_cut_off_the_louder_track()
    {
        var sources = music.Object.AllComponents.OfType<AudioSource>().ToArray();
        (music.menuCrossfadeSeconds, music.evaluationInterval) = (4, FrameTime);
        Enter(0);
        Drive(0, 1.5f);
        float before = sources.Max(source => source.Volume);
        GameState.IsInMenu = true;
        // Two frames are 0.2 of the four seconds, a twentieth of the fade, so the louder track may
        // lose little. Restarting the fade would make it drop further.
        Drive(0, 2 * FrameTime);
        Assert.Equal(Menu, music.currentTier);
        Assert.InRange(sources.Max(source => source.Volume), before - 0.1f, before);
    }

    [Fact]
    public void Tracks_crossfade_and_follow_the_settings()
    {
        var sources = music.Object.AllComponents.OfType<AudioSource>().ToArray();
        Enter(0);
        // With the 1.5 seconds from Enter this is about two seconds after leaving the menu, and
        // both tracks must still be audible.
        Drive(0, 0.5f); // the crossfade takes two seconds
        Assert.All(sources, source => Assert.True(source.IsPlaying && source.Volume is > 0.1f and < 0.9f));
        Assert.Equal(1, sources.Sum(source => source.Volume), 0.05f);
        Drive(0, 2);
        // Sorted, because it does not matter which of the two sources ended up with the new track.
        Assert.Equal([0, 1], sources.Select(source => source.Volume).Order());

        AudioSettingsRuntime.SetMusicVolume(0.4f);
        // No frame is stepped in between, so the setting has to reach the playing source at once.
        Assert.Equal(0.4f, sources.Max(source => source.Volume));
        AudioSettingsRuntime.SetBackgroundMusicEnabled(false);
        Drive(0, 2);
        Assert.DoesNotContain(sources, source => source.IsPlaying);
        AudioSettingsRuntime.SetBackgroundMusicEnabled(true);
        Drive(0, 0.2f);
        // Switched on again, the music is back in its tier at full volume after 0.2 seconds,
        // without a long fade.
        Assert.Equal((Low, 0.4f), (music.currentTier, sources.Max(source => source.Volume)));
    }
}
