/*
 * Chooses a tier of music at regular intervals and blends to one of its tracks, using two sources
 * that take turns. Frame calls EvaluateTarget, which compares the result of FindTarget with the
 * current tier and calls Play; Play records the new tier and clip and starts CrossfadeTo. While
 * fadeRoutine runs it owns the volumes, so each new fade first stops the old one, and
 * ApplyCurrentVolume leaves them alone. Switching the music off runs FadeOut, which resets the
 * tier to None so that a later evaluation starts afresh.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Time;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Sounds;

/// <summary>
/// The music: one track in the menu, and in the world a calm, medium or fast one, depending on the player's speed. All times are unscaled.
/// </summary>
public sealed class SimpleMusicController : Component
{
    /// <summary>
    /// The order counts: IsStable compares the values, so a livelier tier must come after a calmer
    /// one.
    /// </summary>
    public enum MusicTier { None, Menu, Low, Medium, High }

    const int MostDraws = 4; // attempts to draw another track than the current one
    const float TriesAgainAfter = 60; // seconds until the next attempt if no track can be read

    // ---- Tracks
    public List<AudioClip> menuTracks = [], lowTracks = [], mediumTracks = [], highTracks = [];

    // ---- Sources
    public AudioSource? sourceA, sourceB;
    public float baseVolume = 1;
    public float menuFactor = 1; // on the base volume; no engine plays beside the music of the menu

    // ---- Timing, in seconds
    public float evaluationInterval = 1;
    public float stableUpgradeDelay = 7, stableDowngradeDelay = 25;
    public float minimumGameplaySwitchInterval = 35;
    public float menuCrossfadeSeconds = 2, gameplayCrossfadeSeconds = 5, disableFadeSeconds = 1.5f;

    // ---- Speed Thresholds (km/h)
    public float normalLowToMediumKmh = 50, normalMediumToHighKmh = 120;
    public float raceLowToMediumKmh = 35, raceMediumToHighKmh = 95;
    public float hysteresisKmh = 8;

    /// <summary>The game is just starting: the player is neither in the menu nor in the world yet.</summary>
    public bool leadsToMenu;

    readonly AudioSource[] sources = new AudioSource[2];
    int activeSourceIndex;
    MusicTier candidateTier; // plays only after it has been wanted for long enough
    Routine? fadeRoutine;
    double nextEvaluationTime, candidateSince, triesAgainAt, lastGameplayTrackStartTime = -999;
    bool musicEnabled = true, isFadingOut;

    public MusicTier currentTier { get; private set; }
    public AudioClip? currentClip { get; private set; }

    // ---- life

    protected override void Created()
    {
        sources[0] = Prepare(sourceA != null ? sourceA : Object.Add<AudioSource>());
        sources[1] = Prepare(sourceB != null ? sourceB : Object.Add<AudioSource>());
    }

    static AudioSource Prepare(AudioSource source)
    {
        (source.PlaysWhenEnabled, source.Loops, source.SpatialBlend, source.Volume) = (false, true, 0, 0);
        return source;
    }

    protected override void Enabled()
    {
        AudioSettingsRuntime.SettingsChanged += OnSettingsChanged;
        // The setting may have changed while this component was not subscribed, so it is read
        // again; the zero below makes the next frame evaluate at once.
        musicEnabled = AudioSettingsRuntime.GetBackgroundMusicEnabled();
        nextEvaluationTime = 0;
    }

    protected override void Disabled() => AudioSettingsRuntime.SettingsChanged -= OnSettingsChanged;

    void OnSettingsChanged(AudioSettingsRuntime.SettingsChange change)
    {
        if (change.BackgroundMusicChanged)
        {
            musicEnabled = change.BackgroundMusic;
            if (!musicEnabled)
            {
                FadeOutAndStop();
                return;
            }
            nextEvaluationTime = 0;
        }
        if (change.MusicVolumeChanged || change.MasterVolumeChanged) ApplyCurrentVolume();
    }

    protected override void Frame()
    {
        leadsToMenu &= !GameState.IsInMenu; // in every frame, because the player may leave the menu again at once
        if (Clock.UnscaledTime < nextEvaluationTime) return;
        nextEvaluationTime = Clock.UnscaledTime + Math.Max(evaluationInterval, 0.1f);
        if (!musicEnabled)
        {
            FadeOutAndStop();
            return;
        }
        EvaluateTarget();
        ApplyCurrentVolume();
    }

    // ---- what should play

    void EvaluateTarget()
    {
        var target = FindTarget();
        // Tracks loop, so a silent source after a finished fade means a failure. Resetting the
        // tier makes Play start again below; the first retry comes at once, later ones more than
        // 60 s apart.
        bool hasBroken = fadeRoutine is { IsDone: true } && !sources[activeSourceIndex].IsPlaying; // its file could not be read any further
        if (hasBroken && Clock.UnscaledTime > triesAgainAt)
            (currentTier, currentClip, triesAgainAt) = (MusicTier.None, null, Clock.UnscaledTime + TriesAgainAfter);
        // From silence a track starts without a fade, and to or from the menu without a delay.
        // Between tiers of the world, a target must remain the candidate until IsStable agrees; a
        // different target restarts the wait.
        if (currentTier == MusicTier.None) Play(target, 0);
        else if (target == currentTier) candidateTier = MusicTier.None;
        else if (target == MusicTier.Menu || currentTier == MusicTier.Menu) Play(target, menuCrossfadeSeconds);
        else if (target != candidateTier) (candidateTier, candidateSince) = (target, Clock.UnscaledTime);
        else if (IsStable(target)) Play(target, gameplayCrossfadeSeconds);
    }

    bool IsStable(MusicTier target)
    {
        float delay = target > currentTier ? stableUpgradeDelay : stableDowngradeDelay;
        double now = Clock.UnscaledTime;
        // Both waits must be over: with a track started at 100 s and Medium wanted since 110 s,
        // the 7 s end at 117 s, but the switch waits until 135 s.
        return now - candidateSince >= delay && now - lastGameplayTrackStartTime >= minimumGameplaySwitchInterval;
    }

    MusicTier FindTarget()
    {
        if (GameState.IsInMenu || leadsToMenu) return MusicTier.Menu;
        var events = EventStateController.Instance;
        bool isRacing = events != null && events.HasActiveSession;
        float toMedium = isRacing ? raceLowToMediumKmh : normalLowToMediumKmh;
        float toHigh = isRacing ? raceMediumToHighKmh : normalMediumToHighKmh;
        float speed = FindSpeed(), band = hysteresisKmh;
        // The band is measured from the candidate if there is one, so that small dips do not
        // restart its wait. From Low, 59 km/h asks for Medium (above 50 + 8); 45 keeps that wish,
        // and only below 42 is Low wanted again. From None or Menu the plain thresholds decide.
        return (candidateTier == MusicTier.None ? currentTier : candidateTier) switch
        {
            MusicTier.Low => speed > toHigh + band ? MusicTier.High : speed > toMedium + band ? MusicTier.Medium : MusicTier.Low,
            MusicTier.Medium => speed > toHigh + band ? MusicTier.High : speed < toMedium - band ? MusicTier.Low : MusicTier.Medium,
            MusicTier.High => speed < toMedium - band ? MusicTier.Low : speed < toHigh - band ? MusicTier.Medium : MusicTier.High,
            _ => speed > toHigh ? MusicTier.High : speed > toMedium ? MusicTier.Medium : MusicTier.Low,
        };
    }

    /// <summary>Of the player's car, in km/h; on foot 0.</summary>
    static float FindSpeed()
    {
        var car = References.CurrentVehicle.CarManager;
        if (car == null) return 0;
        var telemetry = car.carInternalState;
        // Negative telemetry speed counts as 0. Before the telemetry has spawned, the length of
        // the body's velocity is used, which is positive in reverse too.
        if (telemetry != null && telemetry.HasSpawned) return Math.Max(telemetry.Speed, 0) * UnitSettingsUtility.MsToKph;
        return car.carRigidbody == null ? 0 : car.carRigidbody.Velocity.Length() * UnitSettingsUtility.MsToKph;
    }

    // ---- playing

    void Play(MusicTier tier, float fadeSeconds)
    {
        var clip = PickClip(TracksOf(tier));
        // Without a clip the old track plays on. The same clip in another tier goes through,
        // because tiers can share a list and currentTier would otherwise stay behind.
        if (clip is null || clip == currentClip && tier == currentTier) return;
        (currentTier, candidateTier, currentClip) = (tier, MusicTier.None, clip);
        if (tier != MusicTier.Menu) lastGameplayTrackStartTime = Clock.UnscaledTime;
        StopFade();
        fadeRoutine = StartRoutine(CrossfadeTo(clip, Math.Max(fadeSeconds, 0)));
    }

    /// <summary>
    /// An empty list falls back to the next calmer one: High to medium, then to low. If lowTracks
    /// is empty too, PickClip returns null.
    /// </summary>
    List<AudioClip> TracksOf(MusicTier tier) => tier switch
    {
        MusicTier.Menu => menuTracks,
        MusicTier.High when highTracks.Count > 0 => highTracks,
        MusicTier.High or MusicTier.Medium when mediumTracks.Count > 0 => mediumTracks,
        _ => lowTracks,
    };

    AudioClip? PickClip(List<AudioClip> tracks)
    {
        if (tracks.Count <= 1) return tracks.Count == 0 ? null : tracks[0];
        var drawn = tracks[0];
        for (int i = 0; i < MostDraws; i++)
        {
            drawn = tracks[Random.Shared.Next(tracks.Count)];
            if (drawn != currentClip) break;
        }
        return drawn;
    }

    /// <summary>
    /// Read anew in each frame of a crossfade, so that a changed volume setting reaches the
    /// incoming track during the fade.
    /// </summary>
    float TargetVolume => baseVolume * (currentTier == MusicTier.Menu ? menuFactor : 1) * AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Music);

    IEnumerator<Wait> CrossfadeTo(AudioClip clip, float seconds)
    {
        // The index flips only when a fade completes. One cut off at 70 % can leave the incoming
        // source louder, so that source now fades out and the quieter one is reused.
        if (sources[1 - activeSourceIndex].Volume > sources[activeSourceIndex].Volume) activeSourceIndex = 1 - activeSourceIndex; // the last fade was cut off
        var outgoing = sources[activeSourceIndex];
        var incoming = Prepare(sources[1 - activeSourceIndex]);
        incoming.Clip = clip;
        incoming.Play();

        // Starts from the real volume, which may be below the target after a cut-off fade. With 0
        // seconds the loop is skipped and the switch is immediate.
        float from = outgoing.Volume, elapsed = 0;
        while (elapsed < seconds)
        {
            elapsed += Clock.UnscaledFrameTime;
            float part = Math.Min(elapsed / seconds, 1);
            (outgoing.Volume, incoming.Volume) = (from * (1 - part), part * TargetVolume);
            yield return Wait.NextFrame;
        }
        outgoing.Stop();
        (outgoing.Volume, incoming.Volume) = (0, TargetVolume);
        activeSourceIndex = 1 - activeSourceIndex;
    }

    void FadeOutAndStop()
    {
        if (isFadingOut || currentTier == MusicTier.None) return;
        StopFade();
        // Must come after StopFade, which clears this flag.
        isFadingOut = true;
        fadeRoutine = StartRoutine(FadeOut());
    }

    IEnumerator<Wait> FadeOut()
    {
        // Both sources may be sounding if a crossfade was cut off, so each fades from its own
        // level.
        float fromA = sources[0].Volume, fromB = sources[1].Volume;
        for (float elapsed = 0; elapsed < disableFadeSeconds;)
        {
            elapsed += Clock.UnscaledFrameTime;
            float left = Math.Max(1 - elapsed / disableFadeSeconds, 0);
            (sources[0].Volume, sources[1].Volume) = (fromA * left, fromB * left);
            yield return Wait.NextFrame;
        }
        foreach (var source in sources)
        {
            source.Stop();
            source.Volume = 0;
        }
        (currentTier, candidateTier, currentClip, isFadingOut) = (MusicTier.None, MusicTier.None, null, false);
    }

    void StopFade()
    {
        StopRoutine(fadeRoutine);
        // A stopped FadeOut does not reach its own reset, and a flag left set would block later
        // fade-outs.
        isFadingOut = false;
    }

    void ApplyCurrentVolume()
    {
        if (fadeRoutine is { IsDone: false }) return;
        for (int i = 0; i < sources.Length; i++)
            if (sources[i].IsPlaying) sources[i].Volume = i == activeSourceIndex ? TargetVolume : 0;
    }
}
