/*
 * Reads the control settings from the saved game data and passes changes on. Each setter compares
 * with the stored value, returns if nothing would change, and otherwise writes it and calls Tell
 * with a fresh snapshot that has one flag set. Tell requests a save, then raises SettingsChanged.
 */
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Settings;

/// <summary>The player's control settings. Read the current ones first, then subscribe to changes.</summary>
public static class ControlSettingsRuntime
{
    /// <summary>All control settings, with flags for those that have just changed.</summary>
    public readonly record struct SettingsChange(
        int ControlMethod, bool IsProgressiveGas, bool IsHapticFeedbackEnabled, bool IsShowFps, float Sensitivity,
        bool ControlMethodChanged = false, bool ProgressiveGasChanged = false, bool HapticFeedbackChanged = false, bool ShowFpsChanged = false,
        bool SensitivityChanged = false);

    /// <summary>
    /// Control methods run from 0 to this number, both included; reading and writing limit to the
    /// same range.
    /// </summary>
    const int LastControlMethod = 3;

    public static event Action<SettingsChange>? SettingsChanged;

    static GameSettingsData Saved => GameSettingsJsonHandler.GetData();

    public static int GetControlMethod() => Math.Clamp(Saved.ControlMethod, 0, LastControlMethod);
    public static bool GetIsProgressiveGas() => Saved.IsProgressiveGas;
    /// <summary>
    /// Haptic feedback is stored under the name ImpactVibration, so both names mean the same switch
    /// here.
    /// </summary>
    public static bool GetIsHapticFeedbackEnabled() => Saved.ImpactVibration;
    public static bool GetIsShowFps() => Saved.IsShowFps;
    public static float GetSensitivity() => Maths.Clamp01(Saved.Sensitivity);

    public static SettingsChange GetCurrentSettings() =>
        new(GetControlMethod(), GetIsProgressiveGas(), GetIsHapticFeedbackEnabled(), GetIsShowFps(), GetSensitivity());

    public static void SetControlMethod(int value)
    {
        // Limited before the comparison: 9 becomes 3, and nothing happens if 3 is already stored.
        value = Math.Clamp(value, 0, LastControlMethod);
        if (value == Saved.ControlMethod) return;
        Saved.ControlMethod = value;
        Tell(GetCurrentSettings() with { ControlMethodChanged = true });
    }

    public static void SetIsProgressiveGas(bool value)
    {
        if (value == Saved.IsProgressiveGas) return;
        Saved.IsProgressiveGas = value;
        Tell(GetCurrentSettings() with { ProgressiveGasChanged = true });
    }

    public static void SetIsHapticFeedbackEnabled(bool value)
    {
        if (value == Saved.ImpactVibration) return;
        Saved.ImpactVibration = value;
        Tell(GetCurrentSettings() with { HapticFeedbackChanged = true });
    }

    public static void SetIsShowFps(bool value)
    {
        if (value == Saved.IsShowFps) return;
        Saved.IsShowFps = value;
        Tell(GetCurrentSettings() with { ShowFpsChanged = true });
    }

    public static void SetSensitivity(float value)
    {
        value = Maths.Clamp01(value);
        // An approximate comparison, so a slider that reports nearly the same position causes
        // neither a save nor an event.
        if (Maths.Approximately(value, Saved.Sensitivity)) return;
        Saved.Sensitivity = value;
        Tell(GetCurrentSettings() with { SensitivityChanged = true });
    }

    static void Tell(SettingsChange change)
    {
        GameSettingsJsonHandler.RequestSave();
        SettingsChanged?.Invoke(change);
    }

    static ControlSettingsRuntime() => Statics.ResetWith(ResetStatics);

    /// <summary>
    /// Only the subscribers are dropped; the settings themselves are kept in the saved data.
    /// </summary>
    static void ResetStatics() => SettingsChanged = null;
}
