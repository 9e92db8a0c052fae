/*
 * Reads the audio settings from the saved game data, with volumes limited to 0 to 1, and passes
 * changes on. The values live in the saved data; the only state here is the list of subscribers.
 * Volume setters go through Set, which drops changes that make no difference, writes the value and
 * calls Tell to request a save and raise SettingsChanged. The music switch does the same without
 * Set.
 */
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Settings;

/// <summary>
/// The player's volumes, from 0 to 1, and the switch for music. Read the current settings first, then subscribe to changes.
/// </summary>
public static class AudioSettingsRuntime
{
    /// <summary>All audio settings, with flags for those that have just changed.</summary>
    public readonly record struct SettingsChange(
        float MasterVolume, float EngineVolume, float UiVolume, float AmbienceVolume,
        float TireVolume, float VehicleSfxVolume, float MusicVolume, bool BackgroundMusic,
        bool MasterVolumeChanged = false, bool EngineVolumeChanged = false, bool UiVolumeChanged = false,
        bool AmbienceVolumeChanged = false, bool TireVolumeChanged = false, bool VehicleSfxVolumeChanged = false,
        bool MusicVolumeChanged = false, bool BackgroundMusicChanged = false);

    /// <summary>
    /// Raised after the new value is in the saved data, so a handler that calls the getters sees
    /// what the change carries. Subscribing does not raise it.
    /// </summary>
    public static event Action<SettingsChange>? SettingsChanged;

    static GameSettingsData Saved => GameSettingsJsonHandler.GetData();

    /// <summary>
    /// Limited on reading too: a stored 1.4 is returned as 1, while the saved data keeps 1.4.
    /// </summary>
    public static float GetMasterVolume() => Maths.Clamp01(Saved.MasterVolume);
    public static float GetEngineVolume() => Maths.Clamp01(Saved.EngineVolume);
    public static float GetUiVolume() => Maths.Clamp01(Saved.UiVolume);
    public static float GetAmbienceVolume() => Maths.Clamp01(Saved.AmbienceVolume);
    public static float GetTireVolume() => Maths.Clamp01(Saved.TireVolume);
    public static float GetVehicleSfxVolume() => Maths.Clamp01(Saved.VehicleSfxVolume);
    public static float GetMusicVolume() => Maths.Clamp01(Saved.MusicVolume);
    public static bool GetBackgroundMusicEnabled() => Saved.BackgroundMusic;

    public static SettingsChange GetCurrentSettings() => new(
        GetMasterVolume(), GetEngineVolume(), GetUiVolume(), GetAmbienceVolume(), GetTireVolume(), GetVehicleSfxVolume(), GetMusicVolume(),
        GetBackgroundMusicEnabled());

    /// <summary>
    /// The stored value, the write and the flag must all concern the same volume, since Set cannot
    /// check that they belong together.
    /// </summary>
    public static void SetMasterVolume(float value) => Set(value, Saved.MasterVolume,
        static (saved, value) => saved.MasterVolume = value, static change => change with { MasterVolumeChanged = true });

    public static void SetEngineVolume(float value) => Set(value, Saved.EngineVolume,
        static (saved, value) => saved.EngineVolume = value, static change => change with { EngineVolumeChanged = true });

    public static void SetUiVolume(float value) => Set(value, Saved.UiVolume,
        static (saved, value) => saved.UiVolume = value, static change => change with { UiVolumeChanged = true });

    public static void SetAmbienceVolume(float value) => Set(value, Saved.AmbienceVolume,
        static (saved, value) => saved.AmbienceVolume = value, static change => change with { AmbienceVolumeChanged = true });

    public static void SetTireVolume(float value) => Set(value, Saved.TireVolume,
        static (saved, value) => saved.TireVolume = value, static change => change with { TireVolumeChanged = true });

    public static void SetVehicleSfxVolume(float value) => Set(value, Saved.VehicleSfxVolume,
        static (saved, value) => saved.VehicleSfxVolume = value, static change => change with { VehicleSfxVolumeChanged = true });

    public static void SetMusicVolume(float value) => Set(value, Saved.MusicVolume,
        static (saved, value) => saved.MusicVolume = value, static change => change with { MusicVolumeChanged = true });

    public static void SetBackgroundMusicEnabled(bool enabled)
    {
        if (enabled == Saved.BackgroundMusic) return;
        Saved.BackgroundMusic = enabled;
        Tell(GetCurrentSettings() with { BackgroundMusicChanged = true });
    }

    /// <summary>
    /// Compares with the stored value as it is, not limited: if 1.4 is stored, setting 1 still
    /// writes and notifies, although the getter already returned 1.
    /// </summary>
    static void Set(float value, float known, Action<GameSettingsData, float> write, Func<SettingsChange, SettingsChange> mark)
    {
        value = Maths.Clamp01(value);
        if (!float.IsFinite(value) || Maths.Approximately(value, known)) return;
        write(Saved, value);
        // The snapshot is taken after the write, so it holds the new value; mark only adds the
        // flag.
        Tell(mark(GetCurrentSettings()));
    }

    /// <summary>
    /// The save is requested first, so an exception in a handler cannot prevent the request.
    /// </summary>
    static void Tell(SettingsChange change)
    {
        GameSettingsJsonHandler.RequestSave();
        SettingsChanged?.Invoke(change);
    }

    static AudioSettingsRuntime() => Statics.ResetWith(ResetStatics);

    /// <summary>
    /// Drops the subscribers but leaves the saved volumes alone; listeners must subscribe again
    /// afterwards.
    /// </summary>
    static void ResetStatics() => SettingsChanged = null;
}
