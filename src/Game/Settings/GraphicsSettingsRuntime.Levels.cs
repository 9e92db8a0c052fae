/*
 * Turns one level chosen by the player into several renderer values, and works the level out again
 * from those values. The functions ending in Values build the list for a level; the presets use
 * them as well as the setters here. The getters read one or two telling values and compare them
 * with thresholds, so the tables and the thresholds must be changed together.
 */
using Kestrava.Game.Settings.Quality;

namespace Kestrava.Game.Settings;

// settings where one choice by the player sets several values, and is derived from them again
public static partial class GraphicsSettingsRuntime
{
    /// <summary>
    /// The keys for shadow, sky and reflection quality are never stored by the setters here; they
    /// are translated into the keys of the single values.
    /// </summary>
    public const string QualityPresetKey = "quality_preset", ShadowQualityKey = "shadow_quality";
    public const string SkyQualityKey = "sky_quality", SsrReflectionsKey = "ssr_reflections";
    public const string ShaderQualityKey = "shader_quality"; // low 0, medium 1, high 2
    public const string FpsLimitKey = "fps_limit", ResolutionKey = "resolution", RenderDistanceKey = "render_distance", FxaaKey = "fxaa_enabled";
    internal const string OcclusionKey = "ssao_enabled", SamplesKey = "msaa_samples", ShadowMapKey = "shadow_map_resolution";
    internal const string ShadowDistanceKey = "shadow_distance", RealtimeShadowsKey = "realtime_shadows", ShadowCascadesKey = "shadow_cascades";
    internal const string ShadowSamplesKey = "softshade_sample_count", SsrEnabledKey = "gleam_ssr_enabled", SsrSampleCountKey = "gleam_ssr_sample_count";
    internal const string ContactHardeningKey = "softshade_contact_hardening", SunShaftsKey = "sky_sun_shafts"; // sun shafts in steps, 0 for none
    public const string MotionBlurKey = "post_motion_blur_enabled";
    internal const string MotionBlurQualityKey = "post_motion_blur_quality";
    internal const string SkyBakedSunKey = "sky_baked_sun", SkyEnableStarsKey = "sky_enable_stars";
    internal const string SkyEnableHorizonCloudKey = "sky_enable_horizon_cloud", SkyEnableOverheadCloudKey = "sky_enable_overhead_cloud";

    // by level
    static readonly int[] ShadowCascades = [1, 2, 2, 4], ShadowSamples = [8, 12, 16, 24], ShadowOccluders = [4, 6, 8, 12];
    /// <summary>
    /// These tables start at level 1, because level 0 means no reflections: level 3 uses index 2,
    /// so 16 samples.
    /// </summary>
    static readonly int[] SsrSamples = [8, 12, 16, 32], SsrDownsampling = [4, 3, 2, 1];
    static readonly float[] SsrRayLength = [12, 16, 24, 32]; // metres

    internal static GraphicsQualityValue[] ShadowValues(int level)
    {
        // The length of one table limits the index for all three, so they must be equally long.
        // Level 2 gives 2 cascades, 16 samples and 8 occluders.
        level = Math.Clamp(level, 0, ShadowSamples.Length - 1);
        return
        [
            (ShadowCascadesKey, ShadowCascades[level]), (ShadowSamplesKey, ShadowSamples[level]), ("softshade_occluders_count", ShadowOccluders[level]),
            ("softshade_downsample", level == 0), (ContactHardeningKey, level > 0),
        ];
    }

    static void SetShadowQuality(int quality) => SetQualityValues(ShadowValues(quality));
    /// <summary>
    /// The inverse of the sample table: 8, 12, 16 and 24 give levels 0, 1, 2 and 3. Values between
    /// them go to the lower level, such as 20 to 2.
    /// </summary>
    public static float GetShadowQuality() => ResolveInt(ShadowSamplesKey, 8) switch { > 23 => 3, > 15 => 2, < 12 => 0, _ => 1 };

    /// <summary>Level 0 only switches reflections off, and leaves the other values as they are.</summary>
    internal static GraphicsQualityValue[] ReflectionValues(int level)
    {
        if (level < 1) return [(SsrEnabledKey, false)];
        level = Math.Min(level, SsrSamples.Length) - 1;
        return
        [
            (SsrEnabledKey, true), (SsrSampleCountKey, SsrSamples[level]),
            ("gleam_ssr_downsampling", SsrDownsampling[level]), ("gleam_ssr_max_ray_length", SsrRayLength[level]),
        ];
    }

    /// <summary>
    /// Switching off changes a single key, which the event can name; other levels set four, so the
    /// key is null.
    /// </summary>
    static void SetSsrReflections(int quality) => ApplyChangedKeys(ReflectionValues(quality), quality < 1 ? SsrEnabledKey : null);

    /// <summary>
    /// The switch is checked first, because the sample count of an earlier level can remain after
    /// switching off.
    /// </summary>
    public static float GetSsrReflections() => ResolveFloat(SsrEnabledKey, 0) < GraphicsQualityValue.On ? 0
        : ResolveInt(SsrSampleCountKey, 8) switch { > 31 => 4, > 15 => 3, < 12 => 1, _ => 2 };

    /// <summary>The middle level adds stars and clouds on the horizon. At the highest level, clouds pass in front of the sun and cast moving shadows.</summary>
    internal static GraphicsQualityValue[] SkyValues(int level)
    {
        // Level 0 is baked without the extras, 1 baked with them, 2 not baked with them. Levels
        // beyond the ends act like the nearest one.
        bool isBaked = level < 2, isFull = level > 0;
        return
        [
            ("sky_enable_sun", true), ("sky_enable_moon", true), (SkyEnableOverheadCloudKey, true), (SkyBakedSunKey, isBaked), ("sky_baked_moon", isBaked),
            (SkyEnableHorizonCloudKey, isFull), (SkyEnableStarsKey, isFull),
        ];
    }

    static void SetSkyQuality(int quality) => SetQualityValues(SkyValues(quality));

    public static float GetSkyQuality() => ResolveFloat(SkyBakedSunKey, 0) < GraphicsQualityValue.On ? 2
        : ResolveFloat(SkyEnableHorizonCloudKey, 1) >= GraphicsQualityValue.On ? 1 : 0;

    /// <summary>
    /// Unlike the other levels, this one is stored under its own key.
    /// </summary>
    static void SetShaderQuality(int level) =>
        ApplyChangedKeys([(ShaderQualityKey, Math.Clamp(level, ShaderQualityRuntime.Low, ShaderQualityRuntime.High))], ShaderQualityKey);

    public static float GetShaderQuality() => ResolveFloat(ShaderQualityKey, ShaderQualityRuntime.High);
}
