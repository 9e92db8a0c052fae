/*
 * Plays the looping and short sounds of one car and routes them to the output groups for inside or
 * outside. Every frame the simulating peer first measures skid and scrape, then each peer reads
 * the replicated values, hands them to the synthesised voices and turns them into a ratio per
 * loop, which ApplyLoopRatio maps to volume and pitch. The settings and clips must be assigned
 * before Started, which collects the loops in an array that the routing and StopAllLoops go
 * through. _isCurrentVehicle decides whether wind, road, brakes and indicators are heard, and
 * whether the inside groups may be used.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Game.CarLooks;
using Kestrava.Game.Driving;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Driving.Surfaces;
using Kestrava.Game.Foundation;
using Kestrava.Game.Settings;
using Kestrava.Game.Sounds.Road;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Sounds;

/// <summary>
/// All sounds of a car except its engine. The peer that simulates the car measures skid and scrape and replicates them; every peer
/// plays them. Wind, road and brakes can only be heard in the player's own car.
/// </summary>
public sealed partial class CarSoundManager : Component
{
    /// <summary>
    /// A loop starts above the first ratio and stops at the second. In between it stays as it is,
    /// so a value that trembles around one limit does not restart the sound again and again.
    /// </summary>
    const float StartRatio = 0.02f, StopRatio = 0.005f;
    const float SlowestRub = 0.5f; // m/s; brakes can be heard above this

    /// <summary>A looping sound. A ratio from 0 to 1 sets its volume and pitch between these limits.</summary>
    public class BaseLoopSettings
    {
        public AudioSource? source;
        public float minVolume, maxVolume = 1;
        public float minPitch = 0.5f, maxPitch = 1.5f;
    }

    public sealed class LoopSettings : BaseLoopSettings
    {
        public float minVal = 10, maxVal = 120; // what counts as 0 and as 1

        /// <summary>
        /// With the default limits, 65 gives 0.5.
        /// </summary>
        public float RatioOf(float value) => Maths.InverseLerp(minVal, maxVal, value);
    }

    public sealed class SkidSettings : BaseLoopSettings
    {
        public float latForceMin = 2000, latForceMax = 10_000, fwdForceMin = 4000, fwdForceMax = 14_000; // N at a wheel
    }

    [Needed] public CarManager carManager = null!;
    public EngineSoundManager? engineSoundManager;
    public AudioSource? oneShotSource;

    // ---- Loops
    public LoopSettings wind = new();
    public SkidSettings tireSkid = new();
    public LoopSettings nitro = new(), brake = new(), surface = new(), sideScrape = new(), water = new();

    // ---- Output groups
    public MixerGroup? sfxExteriorMixer, sfxInteriorMixer;
    public MixerGroup? enginePlayerExteriorMixer, enginePlayerInteriorMixer, engineOpponentMixer;

    // ---- Clips
    public AudioClip[] impactClips = []; // the softest first
    public AudioClip? bumpClip, signalOnClip, signalStopClip;
    public AudioClip? asphaltClip, gravelClip, grassClip;

    /// <summary>
    /// Empty until Started, so calls that come earlier touch no loop.
    /// </summary>
    BaseLoopSettings[] loops = [];
    bool _isCurrentVehicle;
    /// <summary>
    /// The lamp and switch states of the last call of UpdateSignals, needed to hear only the
    /// changes.
    /// </summary>
    bool _prevBlink, _prevSignalActive;
    /// <summary>
    /// The last ground that a wheel touched, kept for the time in the air.
    /// </summary>
    Ground _ground;

    VehicleVisualChanger _visualChanger => carManager.vehicleManager.vehicleVisualChanger;

    // ---- life

    protected override void Started()
    {
        // Holds the settings objects themselves. Replacing one of the fields after this point
        // would leave its new source without looping, output group and StopAllLoops.
        loops = [wind, tireSkid, nitro, brake, surface, sideScrape, water];

        ListenToBlows();
        _visualChanger.OnVisualChanged += UpdateAllMixers;
        References.OnCurrentVehicleChanged += OnCurrentVehicleChanged;
        // Must be known before GetUseInterior is asked below, since a car that is not the current
        // one is always heard from outside.
        _isCurrentVehicle = IsCurrentVehicle(carManager);
        foreach (var loop in loops) EnableLoopSource(loop);
        UpdateAllMixers(GetUseInterior());
    }

    protected override void Destroyed()
    {
        StopListeningToBlows();
        _visualChanger.OnVisualChanged -= UpdateAllMixers;
        References.OnCurrentVehicleChanged -= OnCurrentVehicleChanged;
    }

    // ---- output groups

    /// <summary>The player's car; in the menu, any car.</summary>
    internal static bool IsCurrentVehicle(CarManager car) =>
        GameState.IsInMenu || References.CurrentVehicle.VehicleManager == car.vehicleManager;

    public bool GetUseInterior() => _isCurrentVehicle && _visualChanger.IsInteriorView;

    void OnCurrentVehicleChanged(VehicleManager? vehicle)
    {
        _isCurrentVehicle = IsCurrentVehicle(carManager);
        UpdateAllMixers(GetUseInterior());
    }

    /// <summary>
    /// Runs at the start, when the view changes and when the player changes cars. The engine's
    /// manager is told last and chooses its own groups.
    /// </summary>
    public void UpdateAllMixers(bool isInterior)
    {
        var group = isInterior ? sfxInteriorMixer : sfxExteriorMixer;
        foreach (var loop in loops)
            if (loop.source != null) loop.source.Output = group;
        if (oneShotSource != null)
        {
            oneShotSource.Output = group;
            oneShotSource.IsEnabled = true;
        }
        if (engineSoundManager != null) engineSoundManager.UpdateEngineAudioMixer();
    }

    // ---- looping sounds

    protected override void Frame()
    {
        // Without network state there is nothing to read, so running loops are stopped instead of
        // holding their last volume.
        if (!carManager.HasNetworkState)
        {
            StopAllLoops();
            return;
        }
        float metresPerSecond = carManager.carRigidbody.Velocity.Length(), speed = metresPerSecond * UnitSettingsUtility.MsToKph;
        // Measured before the state is read, and the simulating peer then reads it by the same
        // call as the others, so one path serves both.
        if (carManager.HasRuntimeStateAuthority) CalculateAndNetworkAudioState();
        carManager.TryGetAudioState(out float skid, out float scrape);
        TellVoices(metresPerSecond, skid, scrape);

        float tireVolume = AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Tire);
        float ambienceVolume = AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Ambience);
        float engineVolume = AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.Engine);
        var values = carManager.carValuesManager;
        ApplyLoopRatio(tireSkid, skid, tireVolume);
        float effectsVolume = AudioSettingsApplier.GetCombinedVolume(AudioVolumeCategory.VehicleSfx);
        ApplyLoopRatio(sideScrape, scrape, effectsVolume);
        // Away from water the ratio is 0, which stops the loop whatever the speed.
        ApplyLoopRatio(water, WaterSplash.DepthAt(carManager.Transform.Position) > 0 ? water.RatioOf(speed) : 0, effectsVolume);
        ApplyLoopRatio(nitro, values.NitroActive ? 1 : 0, engineVolume);
        // The loops are set to 0 and not merely skipped, because they may still be playing from
        // the time when this was the player's car. Indicators are left out as well.
        if (!_isCurrentVehicle)
        {
            ApplyLoopRatio(wind, 0, ambienceVolume);
            ApplyLoopRatio(surface, 0, tireVolume);
            ApplyLoopRatio(brake, 0, tireVolume);
            return;
        }
        ApplyLoopRatio(wind, wind.RatioOf(speed), ambienceVolume);
        // The clip must be chosen before the ratio is applied, as that may start the source.
        if (surface.source != null) surface.source.Clip = ClipOf(FindGround());
        ApplyLoopRatio(surface, surface.RatioOf(speed), tireVolume);
        bool discsRub = carManager.BrakeLight && metresPerSecond > SlowestRub; // not by the pedal, which also drives backwards
        float pedal = carManager.IsDrivenHere ? MathF.Max(InputManager.BrakeInput, InputManager.GasInput) : 1; // passengers do not know the driver's pedal
        // The brake's limits are per cent, hence the factor: with 10 to 100, a pedal at 0.55 gives
        // a ratio of 0.5. For passengers the pedal counts as fully pressed.
        ApplyLoopRatio(brake, discsRub ? brake.RatioOf(pedal * 100) : 0, tireVolume);
        UpdateSignals();
    }

    /// <summary>Passes the car's state to the sounds that are synthesised while they play.</summary>
    void TellVoices(float metresPerSecond, float skid, float scrape)
    {
        if (tireSkid.source != null && tireSkid.source.Voice is TyreVoice tyres)
        {
            tyres.Slip = skid;
            // The wheels are searched only while the car skids; otherwise the voice keeps the
            // ground it was last told.
            if (skid > 0) tyres.Ground = FindGround();
        }
        if (sideScrape.source != null && sideScrape.source.Voice is ScrapeVoice metal) metal.Amount = scrape;
        if (wind.source != null && wind.source.Voice is WindVoice air) air.MetresPerSecond = metresPerSecond;
        // Returns early without a water voice, so anything for another voice belongs above this
        // line.
        if (water.source == null || water.source.Voice is not WaterVoice sea) return;
        sea.MetresPerSecond = metresPerSecond;
        // Only ever sets the flag. Frame calls this before it starts the water loop, so the voice
        // has been told that it was still by the time it begins to play.
        sea.IsStill |= !water.source.IsPlaying;
    }

    /// <summary>
    /// Ground other than gravel and grass sounds like asphalt.
    /// </summary>
    AudioClip? ClipOf(Ground ground) => ground switch
    {
        Ground.Gravel => gravelClip,
        Ground.Grass => grassClip,
        _ => asphaltClip,
    };

    /// <summary>The ground under the first wheel that touches it. In the air it stays the same.</summary>
    Ground FindGround()
    {
        // Stops at the first grounded wheel in axle order, so a car with two wheels on grass may
        // still sound like asphalt.
        foreach (var axle in carManager.axles)
            foreach (var wheel in axle.Wheels)
                if (wheel.IsGrounded) return _ground = Grounds.Below(wheel);
        return _ground;
    }

    /// <summary>
    /// Drives one loop from a ratio of 0 to 1. A missing source is allowed and ignored. For
    /// example, a volume range of 0 to 0.8 at ratio 0.5 gives 0.4 times the multiplier.
    /// </summary>
    public static void ApplyLoopRatio(BaseLoopSettings settings, float ratio, float volumeMultiplier)
    {
        var source = settings.source;
        if (source == null) return;
        if (ratio <= StopRatio)
        {
            if (source.IsPlaying) source.Stop();
            return;
        }
        // Comes after the stop above, so a loop on an inactive object can still be ended but is
        // not started.
        if (!source.Object.IsActive) return;
        source.Volume = Math.Max(volumeMultiplier, 0) * Maths.Lerp(settings.minVolume, settings.maxVolume, ratio);
        source.Pitch = Maths.Lerp(settings.minPitch, settings.maxPitch, ratio);
        // Volume and pitch are set first, so the loop does not begin with the values of its last
        // run.
        if (ratio > StartRatio && !source.IsPlaying) source.Play();
    }

    public static void EnableLoopSource(BaseLoopSettings settings)
    {
        if (settings.source == null) return;
        settings.source.Loops = true;
        settings.source.IsEnabled = true;
    }

    public void StopAllLoops()
    {
        foreach (var loop in loops)
            if (loop.source != null && loop.source.IsPlaying) loop.source.Stop();
    }

    // ---- short sounds

    public void PlayOneShot(AudioClip? clip, AudioVolumeCategory category, float volumeScale = 1)
    {
        // A missing clip or source means silence, so callers may pass clips that were not
        // assigned. A negative scale counts as 0.
        if (clip is null || oneShotSource == null) return;
        oneShotSource.PlayOneShot(clip, Math.Max(volumeScale, 0) * AudioSettingsApplier.GetCombinedVolume(category));
    }

    /// <summary>The indicator relay clicks when the lamps light up, and once more when they are switched off.</summary>
    void UpdateSignals()
    {
        var lights = carManager.carLightManager;
        if (lights == null || !carManager.HasNetworkState) return;
        carManager.TryGetLightState(out bool left, out bool right, out bool hazard, out _, out _, out _, out _);
        bool isActive = left || right || hazard, isLit = lights.IsBlinkOn;
        // Only the change from dark to lit clicks, once per blink, however many frames the lamp
        // stays lit.
        if (isActive && isLit && !_prevBlink) PlayOneShot(signalOnClip, AudioVolumeCategory.VehicleSfx);
        // Looks at the switches, not the lamps: turning the indicator off during a dark phase
        // clicks too, while the pauses between blinks do not.
        if (!isActive && _prevSignalActive) PlayOneShot(signalStopClip, AudioVolumeCategory.VehicleSfx);
        (_prevBlink, _prevSignalActive) = (isLit, isActive);
    }
}
