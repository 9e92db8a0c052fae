using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Settings;

/// <summary>
/// The player's volumes, 0 to 1, and the switch for music. Whoever goes by them takes the current settings first, then listens.
/// </summary>
public static class AudioSettingsRuntime
{
    /// <summary>All audio settings, and which of them have just changed.</summary>
    public readonly record struct SettingsChange(
        float MasterVolume, float EngineVolume, float UiVolume, float AmbienceVolume,
        float TireVolume, float VehicleSfxVolume, float MusicVolume, bool BackgroundMusic,
        bool MasterVolumeChanged = false, bool EngineVolumeChanged = false, bool UiVolumeChanged = false,
        bool AmbienceVolumeChanged = false, bool TireVolumeChanged = false, bool VehicleSfxVolumeChanged = false,
        bool MusicVolumeChanged = false, bool BackgroundMusicChanged = false);

    public static event Action<SettingsChange>? SettingsChanged;

    static GameSettingsData Saved => GameSettingsJsonHandler.GetData();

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

    public static void SetMasterVolume(float value)
    {
        if (IsSaved(Saved.MasterVolume, ref value)) return;
        Saved.MasterVolume = value;
        Tell(GetCurrentSettings() with { MasterVolumeChanged = true });
    }

    public static void SetEngineVolume(float value)
    {
        if (IsSaved(Saved.EngineVolume, ref value)) return;
        Saved.EngineVolume = value;
        Tell(GetCurrentSettings() with { EngineVolumeChanged = true });
    }

    public static void SetUiVolume(float value)
    {
        if (IsSaved(Saved.UiVolume, ref value)) return;
        Saved.UiVolume = value;
        Tell(GetCurrentSettings() with { UiVolumeChanged = true });
    }

    public static void SetAmbienceVolume(float value)
    {
        if (IsSaved(Saved.AmbienceVolume, ref value)) return;
        Saved.AmbienceVolume = value;
        Tell(GetCurrentSettings() with { AmbienceVolumeChanged = true });
    }

    public static void SetTireVolume(float value)
    {
        if (IsSaved(Saved.TireVolume, ref value)) return;
        Saved.TireVolume = value;
        Tell(GetCurrentSettings() with { TireVolumeChanged = true });
    }

    public static void SetVehicleSfxVolume(float value)
    {
        if (IsSaved(Saved.VehicleSfxVolume, ref value)) return;
        Saved.VehicleSfxVolume = value;
        Tell(GetCurrentSettings() with { VehicleSfxVolumeChanged = true });
    }

    public static void SetMusicVolume(float value)
    {
        if (IsSaved(Saved.MusicVolume, ref value)) return;
        Saved.MusicVolume = value;
        Tell(GetCurrentSettings() with { MusicVolumeChanged = true });
    }

    public static void SetBackgroundMusicEnabled(bool enabled)
    {
        if (enabled == Saved.BackgroundMusic) return;
        Saved.BackgroundMusic = enabled;
        Tell(GetCurrentSettings() with { BackgroundMusicChanged = true });
    }

    static bool IsSaved(float saved, ref float value)
    {
        value = Maths.Clamp01(value);
        return !float.IsFinite(value) || Maths.Approximately(value, saved);
    }

    static void Tell(SettingsChange change)
    {
        GameSettingsJsonHandler.RequestSave();
        SettingsChanged?.Invoke(change);
    }

    static AudioSettingsRuntime() => Statics.ResetWith(ResetStatics);

    static void ResetStatics() => SettingsChanged = null;
}
