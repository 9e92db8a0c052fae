using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Settings;

/// <summary>
/// Graphics quality as named numbers: what the player has set for one of them counts before the chosen preset. Each change is seen in the next frame.
/// </summary>
public static class GraphicsSettingsRuntime
{
    public const string QualityPresetKey = "quality_preset", ShadowQualityKey = "shadow_quality", SsrReflectionsKey = "ssr_reflections";
    public const string ShaderQualityKey = "shader_quality"; // low 0, medium 1, high 2
    public const string FpsLimitKey = "fps_limit", ResolutionKey = "resolution", RenderDistanceKey = "render_distance", FxaaKey = "fxaa_enabled";
    const string ShadowDistanceKey = "shadow_distance", CascadesKey = "shadow_cascades", ShadowSamplesKey = "softshade_sample_count";
    const string SsrEnabledKey = "gleam_ssr_enabled", SsrSampleCountKey = "gleam_ssr_sample_count";

    const int MostShading = 2;
    const float LeastScale = 0.5f;                    // pixels drawn for each of the window's side
    const float LeastReach = 0.5f, MostReach = 1.5f; // of the usual distance of sight

    // by the level that the player chooses
    static readonly int[] ShadowCascades = [1, 2, 3, 4], ShadowSamples = [8, 12, 16, 24], SsrSamples = [8, 12, 16, 32];
    static readonly int[] shadowMapSizes = [1024, 2048, 2048, 4096], softness = [1, 4, 9, 9], shadowReaches = [90, 140, 190, 260];

    static readonly Dictionary<string, float>[] presets =
    [
        Preset(fps: 60, resolution: 0.4f, sight: 0.1f, shadows: 0, reflections: 0), Preset(120, 0.8f, 0.3f, 1, 1), Preset(120, 1, 0.5f, 2, 3),
        Preset(120, 1, 0.9f, 3, 4),
    ];

    /// <summary>The values that everybody asks for, and which of them have just changed.</summary>
    public readonly record struct SettingsChange(int Quality, bool QualityChanged, string? ChangedKey);

    public static event Action<SettingsChange>? SettingsChanged;

    static GameSettingsData Saved => GameSettingsJsonHandler.GetData();
    static int Quality => Math.Clamp(Saved.Quality, 0, presets.Length - 1);

    static Dictionary<string, float> Preset(int fps, float resolution, float sight, int shadows, int reflections) => new(StringComparer.Ordinal)
    {
        [FpsLimitKey] = fps, [ResolutionKey] = resolution, [RenderDistanceKey] = sight, [FxaaKey] = 1,
        [ShadowDistanceKey] = shadowReaches[shadows], [CascadesKey] = ShadowCascades[shadows], [ShadowSamplesKey] = ShadowSamples[shadows],
        [ShaderQualityKey] = Math.Min(shadows, MostShading),
        [SsrEnabledKey] = reflections > 0 ? 1 : 0, [SsrSampleCountKey] = SsrSamples[Math.Max(0, reflections - 1)],
    };

    // ---- what is set

    public static float GetQualityValue(string key, float fallback) => key switch
    {
        QualityPresetKey => Quality,
        ShadowQualityKey => LevelOf(ShadowSamples, ShadowSamplesKey),
        SsrReflectionsKey => Resolve(SsrEnabledKey, 0) < 0.5f ? 0 : LevelOf(SsrSamples, SsrSampleCountKey) + 1,
        _ => Resolve(key, fallback),
    };

    static float Resolve(string key, float fallback) =>
        Saved.QualityOverrides.TryGetValue(key, out float own) ? own : presets[Quality].GetValueOrDefault(key, fallback);

    static int LevelOf(int[] levels, string key) => Math.Max(0, Array.FindLastIndex(levels, level => level <= Resolve(key, levels[0])));

    // ---- changes

    public static void SetQuality(int qualityIndex) => SetQuality(qualityIndex, isUserInitiated: true);

    /// <summary>The game found its pictures too slow. The player may still choose.</summary>
    public static void SetAutomaticQuality(int qualityIndex) => SetQuality(qualityIndex, isUserInitiated: false);

    static void SetQuality(int qualityIndex, bool isUserInitiated)
    {
        if (isUserInitiated) GameSettingsJsonHandler.MarkUserGraphicsPreference();
        int before = Quality;
        qualityIndex = Math.Clamp(qualityIndex, 0, presets.Length - 1);
        if (!GameSettingsJsonHandler.ClearQualityOverrides(presets[qualityIndex].Keys, save: false) && qualityIndex == before) return;
        Saved.Quality = qualityIndex;
        Tell(QualityPresetKey, qualityChanged: true);
    }

    public static void SetQualityValue(string key, float value)
    {
        if (string.IsNullOrWhiteSpace(key)) return;
        int level = Maths.RoundToInt(value);
        if (key == QualityPresetKey)
        {
            SetQuality(level);
            return;
        }
        GameSettingsJsonHandler.MarkUserGraphicsPreference();
        var own = Saved.QualityOverrides;
        if (key == ShadowQualityKey)
        {
            level = Math.Clamp(level, 0, ShadowSamples.Length - 1);
            (own[ShadowSamplesKey], own[CascadesKey], own[ShadowDistanceKey]) = (ShadowSamples[level], ShadowCascades[level], shadowReaches[level]);
        }
        else if (key == SsrReflectionsKey)
        {
            own[SsrEnabledKey] = level > 0 ? 1 : 0;
            if (level > 0) own[SsrSampleCountKey] = SsrSamples[Math.Min(level, SsrSamples.Length) - 1];
        }
        else own[key] = value;
        Tell(key, qualityChanged: false);
    }

    static void Tell(string key, bool qualityChanged)
    {
        GameSettingsJsonHandler.RequestSave();
        ApplySavedSettings();
        SettingsChanged?.Invoke(new(Quality, qualityChanged, key));
    }

    // ---- what they do to the picture

    public static void ApplySavedSettings()
    {
        int shadows = (int)GetQualityValue(ShadowQualityKey, 0);
        DrawingSettings.FrameCap = Maths.RoundToInt(Resolve(FpsLimitKey, 0));
        DrawingSettings.RenderScale = Maths.Lerp(LeastScale, 1, Maths.Clamp01(Resolve(ResolutionKey, 1)));
        DrawingSettings.DrawDistance = Maths.Lerp(LeastReach, MostReach, Maths.Clamp01(Resolve(RenderDistanceKey, 0.5f)));
        int shading = Maths.RoundToInt(Resolve(ShaderQualityKey, MostShading));
        DrawingSettings.AmbientOcclusion = shading > 0;
        DrawingSettings.Multisampling = shading < MostShading ? 1 : 0; // 0 takes what suits the machine
        DrawingSettings.EdgeSmoothing = Resolve(FxaaKey, 1) > 0.5f;
        DrawingSettings.ShadowDistance = Resolve(ShadowDistanceKey, 190);
        DrawingSettings.ShadowCascades = Maths.RoundToInt(Resolve(CascadesKey, 3));
        (DrawingSettings.ShadowMapSize, DrawingSettings.ShadowSamples) = (shadowMapSizes[shadows], softness[shadows]);
        DrawingSettings.ScreenReflections = Resolve(SsrEnabledKey, 1) > 0.5f;
        DrawingSettings.ReflectionSteps = Maths.RoundToInt(Resolve(SsrSampleCountKey, 16));
    }

    static GraphicsSettingsRuntime() => Statics.ResetWith(ResetStatics);

    static void ResetStatics() => SettingsChanged = null;
}
