using Kestrava.Engine;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Settings;

/// <summary>The speed unit, and names over other drivers. Read the current settings first, then subscribe to changes.</summary>
public static class GeneralSettingsRuntime
{
    /// <summary>All general settings, with flags for those that have just changed. The speed unit is 0 for km/h, 1 for mph.</summary>
    public readonly record struct SettingsChange(int SpeedUnit, bool IsShowPlayerTags, bool SpeedUnitChanged = false, bool PlayerTagsChanged = false);

    public static event Action<SettingsChange>? SettingsChanged;

    /// <summary>Raised when the player asks to restore earlier purchases.</summary>
    public static event Action? RestorePurchasesRequested;

    static GameSettingsData Saved => GameSettingsJsonHandler.GetData();

    public static int GetSpeedUnit() => Saved.SpeedUnit > 0 ? 1 : 0;
    public static bool GetIsShowPlayerTags() => Saved.IsShowDisplayTags;
    public static SettingsChange GetCurrentSettings() => new(GetSpeedUnit(), GetIsShowPlayerTags());

    public static void SetSpeedUnit(int value)
    {
        value = value > 0 ? 1 : 0;
        if (value == Saved.SpeedUnit) return;
        Saved.SpeedUnit = value;
        Tell(GetCurrentSettings() with { SpeedUnitChanged = true });
    }

    public static void SetIsShowPlayerTags(bool value)
    {
        if (value == Saved.IsShowDisplayTags) return;
        Saved.IsShowDisplayTags = value;
        Tell(GetCurrentSettings() with { PlayerTagsChanged = true });
    }

    public static void RequestRestorePurchases() => RestorePurchasesRequested?.Invoke();

    static void Tell(SettingsChange change)
    {
        GameSettingsJsonHandler.RequestSave();
        SettingsChanged?.Invoke(change);
    }

    static GeneralSettingsRuntime() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        SettingsChanged = null;
        RestorePurchasesRequested = null;
    }
}
