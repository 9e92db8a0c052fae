/*
 * Holds the player's settings in one mutable record shared through a static property.
 * GameSettingsJsonHandler fills it on first use, from the file or from its defaults, and its save
 * reads whatever the record holds at that time. Changing a property here saves nothing, so whoever
 * changes one must also ask the handler for a save.
 */
using System.Text.Json.Serialization;
using Kestrava.Engine;

namespace Kestrava.Game.Saves;

/// <summary>The player's settings. The settings screens read and change the one in <see cref="Instance"/>.</summary>
public sealed class GameSettingsData
{
    /// <summary>
    /// Null until the handler's GetData or Load has run, so code that reads it directly must expect
    /// null.
    /// </summary>
    public static GameSettingsData? Instance { get; set; }

    static GameSettingsData() => Statics.ResetWith(static () => Instance = null);

    /// <summary>
    /// A file without this key gives 0, the lite preset; the recommended preset is set only by
    /// CreateDefaultData.
    /// </summary>
    [JsonPropertyName("quality")] public int Quality { get; set; } // index of the graphics preset
    [JsonPropertyName("qualityOverrides")] public Dictionary<string, float> QualityOverrides { get; set; } = []; // what differs from the preset
    /// <summary>
    /// Set to true by CreateDefaultData; a file without the key reads as false and so starts no
    /// validation.
    /// </summary>
    [JsonPropertyName("autoQualityValidationPending")] public bool AutoQualityValidationPending { get; set; }
    /// <summary>
    /// Once true, it blocks automatic validation even if that is still pending.
    /// </summary>
    [JsonPropertyName("hasUserGraphicsPreference")] public bool HasUserGraphicsPreference { get; set; }

    // ---- volumes from 0 to 1
    [JsonPropertyName("masterVolume")] public float MasterVolume { get; set; } = 1;
    [JsonPropertyName("engineVolume")] public float EngineVolume { get; set; } = 0.5f;
    [JsonPropertyName("uiVolume")] public float UiVolume { get; set; } = 1;
    [JsonPropertyName("ambienceVolume")] public float AmbienceVolume { get; set; } = 1;
    [JsonPropertyName("tireVolume")] public float TireVolume { get; set; } = 1;
    [JsonPropertyName("vehicleSfxVolume")] public float VehicleSfxVolume { get; set; } = 1;
    [JsonPropertyName("musicVolume")] public float MusicVolume { get; set; } = 1;
    [JsonPropertyName("backgroundMusic")] public bool BackgroundMusic { get; set; } = true;

    // ---- driving
    [JsonPropertyName("impactVibration")] public bool ImpactVibration { get; set; }
    [JsonPropertyName("controlMethod")] public int ControlMethod { get; set; } // buttons 0, wheel 1, joystick 2, tilt 3
    [JsonPropertyName("isProgressiveGas")] public bool IsProgressiveGas { get; set; } = true;
    [JsonPropertyName("sensivity")] public float Sensitivity { get; set; } = 1; // the key is spelled like this in every file

    // ---- display
    [JsonPropertyName("isShowFps")] public bool IsShowFps { get; set; }
    [JsonPropertyName("speedUnit")] public int SpeedUnit { get; set; } // km/h 0, mph 1
    [JsonPropertyName("isShowDriver")] public bool IsShowDriver { get; set; } = true;
    [JsonPropertyName("isShowDisplayTags")] public bool IsShowDisplayTags { get; set; } = true;
    [JsonPropertyName("isAutoBackup")] public bool IsAutoBackup { get; set; }
}
