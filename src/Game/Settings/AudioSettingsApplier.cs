/*
 * Brings the player's volume settings to the sound output. While enabled, the component follows
 * the settings' change event and sets the listener's volume as a linear gain and the mixer's
 * parameters in decibels. Sounds that set their own volume ask the static methods, which read the
 * current settings directly and need no instance.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Sound;
using Kestrava.Engine.Sound.Signals;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Settings;

public enum AudioVolumeCategory { Engine, Tire, Ui, Ambience, Music, VehicleSfx }

/// <summary>Applies the player's volumes to the listener and the mixer, and provides them to sounds that set their own volume.</summary>
[OnlyOne(Second.Rests)]
public sealed class AudioSettingsApplier : Component
{
    const float MinDb = -80, Epsilon = 0.0001f;

    const string engineExteriorVolumeParameter = "EngineVolumeExteriorDb", engineInteriorVolumeParameter = "EngineVolumeInteriorDb";
    const string tireExteriorVolumeParameter = "TireVolumeExteriorDb", tireInteriorVolumeParameter = "TireVolumeInteriorDb";
    const string uiVolumeParameter = "UiVolumeDb", ambienceVolumeParameter = "AmbienceVolumeDb", musicVolumeParameter = "MusicVolumeDb";

    public Mixer? carAudioMixer;

    /// <summary>
    /// Apply runs on every settings change, so without this set a missing parameter would be logged
    /// again each time.
    /// </summary>
    readonly HashSet<string> warnedMissingParameters = [];

    public static AudioSettingsApplier? Instance => Only<AudioSettingsApplier>.Living;

    // ---- for sounds that set a volume themselves

    public static float GetCombinedVolume(AudioVolumeCategory category) => GetCategoryVolume(category);

    /// <summary>
    /// Returns the category's volume without the master volume, which Apply gives to the listener.
    /// Apply sends no mixer parameter for VehicleSfx, so this is where that volume is obtained.
    /// </summary>
    public static float GetCategoryVolume(AudioVolumeCategory category) => category switch
    {
        AudioVolumeCategory.Engine => AudioSettingsRuntime.GetEngineVolume(),
        AudioVolumeCategory.Tire => AudioSettingsRuntime.GetTireVolume(),
        AudioVolumeCategory.Ui => AudioSettingsRuntime.GetUiVolume(),
        AudioVolumeCategory.Ambience => AudioSettingsRuntime.GetAmbienceVolume(),
        AudioVolumeCategory.Music => AudioSettingsRuntime.GetMusicVolume(),
        AudioVolumeCategory.VehicleSfx => AudioSettingsRuntime.GetVehicleSfxVolume(),
        _ => 1,
    };

    // ---- lifecycle

    protected override void Created() => carAudioMixer ??= References.CarAudioMixer;

    /// <summary>
    /// The event reports only later changes, so the current settings are applied once right away.
    /// </summary>
    protected override void Enabled()
    {
        AudioSettingsRuntime.SettingsChanged += Apply;
        Apply(AudioSettingsRuntime.GetCurrentSettings());
    }

    protected override void Disabled() => AudioSettingsRuntime.SettingsChanged -= Apply;

    // ---- applying

    public void Apply(AudioSettingsRuntime.SettingsChange settings)
    {
        AudioListener.Volume = Math.Clamp(settings.MasterVolume, 0, 1);
        // The master volume is already set by now, so it works without a mixer too.
        if (carAudioMixer is null) return;
        float engine = ToDb(settings.EngineVolume), tire = ToDb(settings.TireVolume);
        SetMixerParameter(engineExteriorVolumeParameter, engine);
        SetMixerParameter(engineInteriorVolumeParameter, engine);
        SetMixerParameter(tireExteriorVolumeParameter, tire);
        SetMixerParameter(tireInteriorVolumeParameter, tire);
        SetMixerParameter(uiVolumeParameter, ToDb(settings.UiVolume));
        SetMixerParameter(ambienceVolumeParameter, ToDb(settings.AmbienceVolume));
        SetMixerParameter(musicVolumeParameter, ToDb(settings.MusicVolume));
    }

    /// <summary>
    /// A gain of 1 gives 0 dB and 0.5 about -6 dB. Gains up to 0.0001 give -80 directly, since the
    /// logarithm of 0 is minus infinity. Gains above 1 are cut to 0 dB, so nothing is amplified.
    /// </summary>
    public static float ToDb(float linear) => linear <= Epsilon ? MinDb : Math.Clamp(Decibels.FromGain(Math.Min(linear, 1)), MinDb, 0);

    /// <summary>
    /// Needs a mixer unless the name is blank; Apply checks for one before calling. A parameter the
    /// mixer does not accept is skipped with a warning, and the others are still set.
    /// </summary>
    public void SetMixerParameter(string parameterName, float dbValue)
    {
        if (string.IsNullOrWhiteSpace(parameterName) || carAudioMixer!.SetParameter(parameterName, dbValue)) return;
        if (warnedMissingParameters.Add(parameterName))
            GameLog.Warn($"[AudioSettingsApplier] Exposed mixer parameter '{parameterName}' was not found on '{carAudioMixer.Name}'.");
    }
}
