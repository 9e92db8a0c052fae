using Kestrava.Game.Saves;

namespace Kestrava.Game.Settings.Quality;

/// <summary>A complete set of quality values. If a key appears twice, the last value counts.</summary>
public sealed class GraphicsQualityPreset(string presetName, params GraphicsQualityValue[] values)
{
    readonly Dictionary<string, GraphicsQualityValue> valueLookup = values.GroupBy(static value => value.Key, StringComparer.Ordinal)
        .ToDictionary(static group => group.Key, static group => group.Last(), StringComparer.Ordinal);

    public string PresetName => presetName;
    public IEnumerable<string> Keys => valueLookup.Keys;

    public bool TryGetValue(string key, out GraphicsQualityValue value) => valueLookup.TryGetValue(key, out value);
}

/// <summary>All presets, from the lowest to the highest, and the bindings for their values.</summary>
public sealed class GraphicsQualityPresetDatabase(GraphicsQualityBindingDatabase bindings, params GraphicsQualityPreset[] presets)
{
    public GraphicsQualityBindingDatabase BindingDatabase => bindings;
    public int Count => presets.Length;

    public GraphicsQualityPreset GetPreset(int index) => presets[Math.Clamp(index, 0, Count - 1)];

    /// <summary>A value set by the player takes precedence over the preset.</summary>
    public bool TryResolveValue(string key, GameSettingsData data, out GraphicsQualityValue value)
    {
        if (!data.QualityOverrides.TryGetValue(key, out float own)) return GetPreset(data.Quality).TryGetValue(key, out value);
        value = (key, own);
        return true;
    }
}
