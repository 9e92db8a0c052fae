/*
 * Resolves graphics values by key and applies them to the renderer. A key is looked up among the
 * player's overrides, then in the chosen preset; ResolveFloat also tries the renderer's current
 * value before the fallback. A single change writes overrides, applies those keys and notifies. A
 * new preset clears overrides, saves, applies all bound keys and notifies. Values are applied from
 * the saved data, so it must be written first.
 */
using Kestrava.Engine;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Saves;
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.Settings;

/// <summary>
/// Graphics quality as named values. A value set by the player takes precedence over the chosen preset. Every change is visible in the next frame.
/// </summary>
public static partial class GraphicsSettingsRuntime
{
    /// <summary>
    /// Must stay in ascending order: GetFpsIndex takes the first of two equally near options, so 90
    /// gives 60, and the last entry is the fallback when no limit is found.
    /// </summary>
    public static readonly int[] FpsOptions = [30, 60, 120];

    static GraphicsQualityPresetDatabase? database;

    /// <summary>
    /// Built on first use, not in an initializer, because the presets call ShadowValues and its
    /// like, which need the static tables of this class to be filled.
    /// </summary>
    static GraphicsQualityPresetDatabase Database => database ??= QualityPresets.Create();

    /// <summary>The most common values, with flags for those that have just changed.</summary>
    /// <param name="ChangedKey">null if several values were set at once</param>
    public readonly record struct SettingsChange(int Quality, int FpsIndex, float ResolutionValue, float RenderDistanceValue,
        bool QualityChanged, bool FpsChanged, bool ResolutionChanged, bool RenderDistanceChanged, string? ChangedKey);

    public static event Action<SettingsChange>? SettingsChanged;

    static GameSettingsData Saved => GameSettingsJsonHandler.GetData();

    // ---- current values

    public static SettingsChange GetCurrentSettings() => new(
        Math.Clamp(Saved.Quality, 0, Database.Count - 1), GetFpsIndex(ResolveInt(FpsLimitKey, FpsOptions[^1])),
        Maths.Clamp01(ResolveFloat(ResolutionKey, 1)), Maths.Clamp01(ResolveFloat(RenderDistanceKey, 1)), false, false, false, false, null);

    /// <summary>The index of the nearest option; between two, the slower one.</summary>
    public static int GetFpsIndex(int fpsLimit) => Enumerable.Range(0, FpsOptions.Length).MinBy(index => Math.Abs(FpsOptions[index] - fpsLimit));

    /// <summary>
    /// Levels are worked out from other values and ignore the fallback; it serves only the keys in
    /// the last case.
    /// </summary>
    public static float GetQualityValue(string key, float fallback) => key switch
    {
        QualityPresetKey => GetCurrentSettings().Quality,
        ShadowQualityKey => GetShadowQuality(),
        ShaderQualityKey => GetShaderQuality(),
        SkyQualityKey => GetSkyQuality(),
        SsrReflectionsKey => GetSsrReflections(),
        _ => ResolveFloat(key, fallback),
    };

    /// <summary>True if the player has changed a value since choosing the preset.</summary>
    public static bool DiffersFromPreset => Saved.QualityOverrides.Any(static own =>
        Database.GetPreset(Saved.Quality).TryGetValue(own.Key, out var value) && !Maths.Approximately(value.StoredValue, own.Value));

    /// <summary>
    /// The renderer is asked only for keys in neither the overrides nor the preset, such as the
    /// bloom intensity, which no preset sets.
    /// </summary>
    static float ResolveFloat(string key, float fallback) =>
        Database.TryResolveValue(key, Saved, out var value) ? value.StoredValue
            : Database.BindingDatabase.TryResolveCurrentValue(key, out float now) ? now : fallback;

    static int ResolveInt(string key, int fallback) => Database.TryResolveValue(key, Saved, out var value) ? Maths.RoundToInt(value.StoredValue) : fallback;

    // ---- changes

    public static void SetQuality(int qualityIndex) => SetQualityInternal(qualityIndex, isUserInitiated: true);

    /// <summary>Sets the quality after the automatic check. This does not count as the player's own choice.</summary>
    public static void SetAutomaticQuality(int qualityIndex) => SetQualityInternal(qualityIndex, isUserInitiated: false);

    static void SetQualityInternal(int qualityIndex, bool isUserInitiated)
    {
        // Comes before the early return, so choosing the current preset again still counts as the
        // player's choice.
        if (isUserInitiated) GameSettingsJsonHandler.MarkUserGraphicsPreference();
        var before = GetCurrentSettings();
        qualityIndex = Math.Clamp(qualityIndex, 0, Database.Count - 1);
        // Only keys of the new preset are passed, so the player's values for other keys are not
        // part of this request. Saving waits until the new index is written too.
        bool isCleared = GameSettingsJsonHandler.ClearQualityOverrides(Database.GetPreset(qualityIndex).Keys, save: false);
        // If overrides were cleared, the same preset must be applied again to bring its own values
        // back.
        if (!isCleared && qualityIndex == before.Quality) return;
        Saved.Quality = qualityIndex;
        GameSettingsJsonHandler.Save();
        ApplySavedSettings();
        Tell(before, QualityPresetKey, qualityChanged: true);
    }

    public static void SetQualityValue(string key, float value)
    {
        if (string.IsNullOrWhiteSpace(key)) return;
        // Only levels are rounded, so 1.6 becomes 2; other keys keep the exact value, such as 0.35
        // for the resolution.
        int level = Maths.RoundToInt(value);
        switch (key)
        {
            case QualityPresetKey: SetQuality(level); break;
            case ShadowQualityKey: SetShadowQuality(level); break;
            case ShaderQualityKey: SetShaderQuality(level); break;
            case SkyQualityKey: SetSkyQuality(level); break;
            case SsrReflectionsKey: SetSsrReflections(level); break;
            default: ApplyChangedKeys([(key, value)], key); break;
        }
    }

    static void SetQualityValues(GraphicsQualityValue[] values) => ApplyChangedKeys(values, null);

    static void ApplyChangedKeys(GraphicsQualityValue[] values, string? changedKey)
    {
        var before = GetCurrentSettings();
        GameSettingsJsonHandler.MarkUserGraphicsPreference();
        // Keys must be unique within one call, since ToDictionary throws on duplicates. The
        // overrides are written before ApplyKey, which looks each value up in the saved data and
        // does not get it from here.
        GameSettingsJsonHandler.SetQualityOverrides(values.ToDictionary(static value => value.Key, static value => value.StoredValue));
        foreach (var value in values) ApplyKey(value.Key);
        Tell(before, changedKey, qualityChanged: false);
    }

    /// <summary>
    /// The flags come from comparing snapshots, so before must be taken ahead of the change. Moving
    /// the limit from 60 to 70 leaves the nearest option, and FpsChanged stays false.
    /// </summary>
    static void Tell(SettingsChange before, string? key, bool qualityChanged)
    {
        var now = GetCurrentSettings();
        SettingsChanged?.Invoke(now with
        {
            QualityChanged = qualityChanged, FpsChanged = now.FpsIndex != before.FpsIndex, ChangedKey = key,
            ResolutionChanged = !Maths.Approximately(now.ResolutionValue, before.ResolutionValue),
            RenderDistanceChanged = !Maths.Approximately(now.RenderDistanceValue, before.RenderDistanceValue),
        });
    }

    // ---- applying values

    public static void ApplySavedSettings()
    {
        foreach (string key in Database.BindingDatabase.Keys) ApplyKey(key);
        // Shader quality has no binding, so the loop does not reach it.
        ApplyKey(ShaderQualityKey);
    }

    static void ApplyKey(string key)
    {
        // A bound key without an override or preset value is skipped, and the renderer keeps what
        // it has.
        if (key == ShaderQualityKey) ShaderQualityRuntime.Apply(Maths.RoundToInt(GetShaderQuality()));
        else if (Database.TryResolveValue(key, Saved, out var value)) Database.BindingDatabase.ApplyKey(value);
    }

    static GraphicsSettingsRuntime() => Statics.ResetWith(ResetStatics);

    static void ResetStatics() => SettingsChanged = null;
}
