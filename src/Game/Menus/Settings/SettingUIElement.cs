using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Menus.Settings;

/// <summary>
/// One line of the settings: it reads its value by domain and key, and writes back what the player does. Volumes are heard while the slider moves;
/// a graphics slider acts when it is let go, for each step would cost a hitch.
/// </summary>
public sealed class SettingUIElement : Component
{
    public enum SettingDomain { GraphicsQuality, Audio, General, Control }

    const float ControlWidth = 380;

    public SettingDomain domain;
    public string key = "";
    public float[] optionValues = []; // none: the place of the option is its value

    Slider? slider;
    Choice? options;
    Toggle? toggle;

    static SettingUIElement New(Area list, string name, SettingDomain domain, string key) =>
        list.Setting(name).Object.Add<SettingUIElement>(setting => (setting.domain, setting.key) = (domain, key));

    public static void AddSlider(Area list, string name, SettingDomain domain, string key)
    {
        var setting = New(list, name, domain, key);
        var slider = setting.slider = Area.Of(setting).Slider(0, 1, 0, static part => $"%{Maths.RoundToInt(part * 100)}");
        slider.Area.SizeDelta = new(ControlWidth, 34);
        if (domain == SettingDomain.GraphicsQuality) slider.Settled += setting.SetValue;
        else slider.Changed += setting.SetValue;
    }

    public static void AddOptions(Area list, string name, SettingDomain domain, string key, string[] names, params float[] values)
    {
        var setting = New(list, name, domain, key);
        setting.optionValues = values;
        var options = setting.options = Area.Of(setting).Segments(0, names);
        options.Area.SizeDelta = new(ControlWidth, 34);
        options.Changed += index => setting.SetValue(setting.GetOptionValue(index));
    }

    public static void AddToggle(Area list, string name, SettingDomain domain, string key)
    {
        var setting = New(list, name, domain, key);
        setting.toggle = Area.Of(setting).Toggle(false);
        setting.toggle.Changed += isOn => setting.SetValue(isOn ? 1 : 0);
    }

    /// <summary>Shows the value of now; nobody is told.</summary>
    public void Refresh()
    {
        float value = GetValue();
        if (slider != null) slider.SetWithoutNotifying(value);
        if (options != null) options.SetWithoutNotifying(GetClosestOptionIndex(value));
        if (toggle != null) toggle.SetWithoutNotifying(value >= 0.5f);
    }

    float GetOptionValue(int index) => index < optionValues.Length ? optionValues[index] : index;
    int GetClosestOptionIndex(float value) => Enumerable.Range(0, options!.Options.Count).MinBy(index => MathF.Abs(GetOptionValue(index) - value));

    public float GetValue() => (domain, key) switch
    {
        (SettingDomain.GraphicsQuality, _) => GraphicsSettingsRuntime.GetQualityValue(key, 0),
        (SettingDomain.Audio, "master_volume") => AudioSettingsRuntime.GetMasterVolume(),
        (SettingDomain.Audio, "engine_volume") => AudioSettingsRuntime.GetEngineVolume(),
        (SettingDomain.Audio, "ui_volume") => AudioSettingsRuntime.GetUiVolume(),
        (SettingDomain.Audio, "ambience_volume") => AudioSettingsRuntime.GetAmbienceVolume(),
        (SettingDomain.Audio, "tire_volume") => AudioSettingsRuntime.GetTireVolume(),
        (SettingDomain.Audio, "vehicle_sfx_volume") => AudioSettingsRuntime.GetVehicleSfxVolume(),
        (SettingDomain.Audio, "music_volume") => AudioSettingsRuntime.GetMusicVolume(),
        (SettingDomain.General, "speed_unit") => GeneralSettingsRuntime.GetSpeedUnit(),
        (SettingDomain.General, "show_player_tags") => GeneralSettingsRuntime.GetIsShowPlayerTags() ? 1 : 0,
        (SettingDomain.Control, "control_method") => ControlSettingsRuntime.GetControlMethod(),
        (SettingDomain.Control, "sensitivity") => ControlSettingsRuntime.GetSensitivity(),
        (SettingDomain.Control, "progressive_gas") => ControlSettingsRuntime.GetIsProgressiveGas() ? 1 : 0,
        (SettingDomain.Control, "haptic_feedback") => ControlSettingsRuntime.GetIsHapticFeedbackEnabled() ? 1 : 0,
        (SettingDomain.Control, "show_fps") => ControlSettingsRuntime.GetIsShowFps() ? 1 : 0,
        _ => 0,
    };

    public void SetValue(float value)
    {
        bool isOn = value >= 0.5f;
        switch (domain, key)
        {
            case (SettingDomain.GraphicsQuality, _): GraphicsSettingsRuntime.SetQualityValue(key, value); break;
            case (SettingDomain.Audio, "master_volume"): AudioSettingsRuntime.SetMasterVolume(value); break;
            case (SettingDomain.Audio, "engine_volume"): AudioSettingsRuntime.SetEngineVolume(value); break;
            case (SettingDomain.Audio, "ui_volume"): AudioSettingsRuntime.SetUiVolume(value); break;
            case (SettingDomain.Audio, "ambience_volume"): AudioSettingsRuntime.SetAmbienceVolume(value); break;
            case (SettingDomain.Audio, "tire_volume"): AudioSettingsRuntime.SetTireVolume(value); break;
            case (SettingDomain.Audio, "vehicle_sfx_volume"): AudioSettingsRuntime.SetVehicleSfxVolume(value); break;
            case (SettingDomain.Audio, "music_volume"): AudioSettingsRuntime.SetMusicVolume(value); break;
            case (SettingDomain.General, "speed_unit"): GeneralSettingsRuntime.SetSpeedUnit(Maths.RoundToInt(value)); break;
            case (SettingDomain.General, "show_player_tags"): GeneralSettingsRuntime.SetIsShowPlayerTags(isOn); break;
            case (SettingDomain.Control, "control_method"): ControlSettingsRuntime.SetControlMethod(Maths.RoundToInt(value)); break;
            case (SettingDomain.Control, "sensitivity"): ControlSettingsRuntime.SetSensitivity(value); break;
            case (SettingDomain.Control, "progressive_gas"): ControlSettingsRuntime.SetIsProgressiveGas(isOn); break;
            case (SettingDomain.Control, "haptic_feedback"): ControlSettingsRuntime.SetIsHapticFeedbackEnabled(isOn); break;
            case (SettingDomain.Control, "show_fps"): ControlSettingsRuntime.SetIsShowFps(isOn); break;
        }
        Refresh();
    }
}
