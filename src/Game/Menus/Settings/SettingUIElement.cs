/*
 * Connects one row of the settings to one stored value, named by a domain and a key. An Add method
 * makes the row, gives it a slider, a choice or a toggle, and routes the player's changes to
 * SetValue, which writes to the runtime class of the domain and then calls Refresh. Refresh goes
 * the other way: it reads the value and puts it into the widget silently. All values travel as
 * float, so switches become 0 or 1 and choices become an index or a listed number.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Settings;

namespace Kestrava.Game.Menus.Settings;

/// <summary>
/// One line of the settings: it reads its value by domain and key, and writes back what the player changes. Volumes change while the slider moves;
/// graphics sliders take effect only when released, because every step would cause a hitch.
/// </summary>
public sealed class SettingUIElement : Component
{
    /// <summary>
    /// A new domain needs a case in both GetValue and SetValue: without one it would read as
    /// Control and its changes would be dropped.
    /// </summary>
    public enum SettingDomain { GraphicsQuality, Audio, General, Control }

    const float ControlWidth = 380;

    public SettingDomain domain;
    public string key = "";
    public float[] optionValues = []; // empty: the index of the option is its value

    /// <summary>
    /// Each Add method sets one of these and leaves the others null, which is how Refresh knows
    /// what the row shows.
    /// </summary>
    Slider? slider;
    Choice? options;
    Toggle? toggle;

    /// <summary>
    /// The row gets its domain and key here, before a widget exists that could call SetValue.
    /// </summary>
    static SettingUIElement New(Area list, string name, SettingDomain domain, string key) =>
        list.Setting(name).Object.Add<SettingUIElement>(setting => (setting.domain, setting.key) = (domain, key));

    /// <summary>
    /// The slider runs from 0 to 1 and shows a rounded percentage, so 0.72 reads %72. It starts at
    /// 0 until the first Refresh brings the stored value.
    /// </summary>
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
        // The widget reports an index, which is translated into the value to store.
        options.Changed += index => setting.SetValue(setting.GetOptionValue(index));
        // The preset is also written on confirming, not only on a change, so it can be applied
        // again after single settings have moved away from it. Chosen can be passed as it is
        // because this row has no optionValues.
        if (key == GraphicsSettingsRuntime.QualityPresetKey) options.Confirmed += () => setting.SetValue(options.Chosen);
    }

    public static void AddToggle(Area list, string name, SettingDomain domain, string key)
    {
        var setting = New(list, name, domain, key);
        setting.toggle = Area.Of(setting).Toggle(false);
        setting.toggle.Changed += isOn => setting.SetValue(Switch(isOn));
    }

    /// <summary>Shows the current value without raising an event.</summary>
    public void Refresh()
    {
        float value = GetValue();
        // The silent setters matter: a notifying one would call SetValue, which calls Refresh
        // again.
        if (slider != null) slider.SetWithoutNotifying(value);
        if (options != null) options.SetWithoutNotifying(GetClosestOptionIndex(value));
        // Relies on the preset key being used with AddOptions only, since options is null in other
        // rows.
        if (key == GraphicsSettingsRuntime.QualityPresetKey) options!.Get<SegmentsLook>()!.IsFaint = GraphicsSettingsRuntime.DiffersFromPreset;
        if (toggle != null) toggle.SetWithoutNotifying(IsOn(value));
    }

    /// <summary>
    /// With 30, 60 and 120 listed, index 2 gives 120; with an empty list it gives 2.
    /// </summary>
    float GetOptionValue(int index) => index < optionValues.Length ? optionValues[index] : index;
    /// <summary>
    /// The closest option is shown when the stored value is not listed. On a tie the first wins: 90
    /// lies 30 away from both 60 and 120 and selects 60. At least one option is needed, because
    /// MinBy throws on an empty sequence of numbers.
    /// </summary>
    int GetClosestOptionIndex(float value) => Enumerable.Range(0, options!.Options.Count).MinBy(index => MathF.Abs(GetOptionValue(index) - value));

    public float GetValue() => domain switch
    {
        SettingDomain.GraphicsQuality => GraphicsSettingsRuntime.GetQualityValue(key, 0),
        SettingDomain.Audio => GetAudioValue(),
        SettingDomain.General => GetGeneralValue(),
        _ => GetControlValue(),
    };

    /// <summary>
    /// Refreshes after writing, so the widget shows what the runtime class returns and not merely
    /// what was asked for.
    /// </summary>
    public void SetValue(float value)
    {
        switch (domain)
        {
            case SettingDomain.GraphicsQuality: GraphicsSettingsRuntime.SetQualityValue(key, value); break;
            case SettingDomain.Audio: SetAudioValue(value); break;
            case SettingDomain.General: SetGeneralValue(value); break;
            case SettingDomain.Control: SetControlValue(value); break;
        }
        Refresh();
    }

    // ---- the values by key

    float GetAudioValue() => key switch
    {
        "master_volume" => AudioSettingsRuntime.GetMasterVolume(),
        "engine_volume" => AudioSettingsRuntime.GetEngineVolume(),
        "ui_volume" => AudioSettingsRuntime.GetUiVolume(),
        "ambience_volume" => AudioSettingsRuntime.GetAmbienceVolume(),
        "tire_volume" => AudioSettingsRuntime.GetTireVolume(),
        "vehicle_sfx_volume" => AudioSettingsRuntime.GetVehicleSfxVolume(),
        "music_volume" => AudioSettingsRuntime.GetMusicVolume(),
        _ => 0,
    };

    /// <summary>
    /// A new volume needs its key here and in GetAudioValue. With only one of the two, it would
    /// either show 0 or never be saved.
    /// </summary>
    void SetAudioValue(float value)
    {
        switch (key)
        {
            case "master_volume": AudioSettingsRuntime.SetMasterVolume(value); break;
            case "engine_volume": AudioSettingsRuntime.SetEngineVolume(value); break;
            case "ui_volume": AudioSettingsRuntime.SetUiVolume(value); break;
            case "ambience_volume": AudioSettingsRuntime.SetAmbienceVolume(value); break;
            case "tire_volume": AudioSettingsRuntime.SetTireVolume(value); break;
            case "vehicle_sfx_volume": AudioSettingsRuntime.SetVehicleSfxVolume(value); break;
            case "music_volume": AudioSettingsRuntime.SetMusicVolume(value); break;
        }
    }

    float GetGeneralValue() => key switch
    {
        "speed_unit" => GeneralSettingsRuntime.GetSpeedUnit(),
        "show_player_tags" => Switch(GeneralSettingsRuntime.GetIsShowPlayerTags()),
        _ => 0,
    };

    void SetGeneralValue(float value)
    {
        switch (key)
        {
            // The unit is stored as a whole number, so the float that carried the index is rounded
            // back.
            case "speed_unit": GeneralSettingsRuntime.SetSpeedUnit(Maths.RoundToInt(value)); break;
            case "show_player_tags": GeneralSettingsRuntime.SetIsShowPlayerTags(IsOn(value)); break;
        }
    }

    float GetControlValue() => key switch
    {
        "control_method" => ControlSettingsRuntime.GetControlMethod(),
        "sensitivity" => ControlSettingsRuntime.GetSensitivity(),
        "progressive_gas" => Switch(ControlSettingsRuntime.GetIsProgressiveGas()),
        "haptic_feedback" => Switch(ControlSettingsRuntime.GetIsHapticFeedbackEnabled()),
        "show_fps" => Switch(ControlSettingsRuntime.GetIsShowFps()),
        _ => 0,
    };

    /// <summary>
    /// Choices are rounded to an index, switches go through IsOn, and the sensitivity is passed on
    /// as the slider's fraction.
    /// </summary>
    void SetControlValue(float value)
    {
        switch (key)
        {
            case "control_method": ControlSettingsRuntime.SetControlMethod(Maths.RoundToInt(value)); break;
            case "sensitivity": ControlSettingsRuntime.SetSensitivity(value); break;
            case "progressive_gas": ControlSettingsRuntime.SetIsProgressiveGas(IsOn(value)); break;
            case "haptic_feedback": ControlSettingsRuntime.SetIsHapticFeedbackEnabled(IsOn(value)); break;
            case "show_fps": ControlSettingsRuntime.SetIsShowFps(IsOn(value)); break;
        }
    }

    /// <summary>
    /// The reverse of Switch: 1 is on and 0 is off. The limit lies halfway, and 0.5 itself counts
    /// as on.
    /// </summary>
    static bool IsOn(float value) => value >= 0.5f;
    static float Switch(bool isOn) => isOn ? 1 : 0;
}
