using static Kestrava.Game.Settings.GraphicsSettingsRuntime;
using static Kestrava.Game.Settings.Quality.GraphicsQualityTarget;

namespace Kestrava.Game.Settings.Quality;

/// <summary>
/// The four presets. Each adds something visible: Medium lets cars reflect their surroundings, softens shadows and fills the sky; High
/// adds ambient occlusion, motion blur, sun shafts, and reflections in windows and the sea, at the full resolution of the screen; Ultra
/// has dense grass and very smooth edges, and shows the island in detail up to the horizon.
/// </summary>
static class QualityPresets
{
    public static GraphicsQualityPresetDatabase Create() => new(Bindings(),
        new("Low", [(FpsLimitKey, 60), (ResolutionKey, 0.2f), (RenderDistanceKey, 0f), (ShaderQualityKey, 0), (OcclusionKey, false), (SamplesKey, 1),
            (MotionBlurKey, false), (MotionBlurQualityKey, 0), (SunShaftsKey, 0), .. Shadows(0, 60, 1792), .. ReflectionValues(0), .. SkyValues(0)]),
        new("Medium", [(FpsLimitKey, 120), (ResolutionKey, 0.35f), (RenderDistanceKey, 0.2f), (ShaderQualityKey, 1), (OcclusionKey, false), (SamplesKey, 1),
            (MotionBlurKey, false), (MotionBlurQualityKey, 0), (SunShaftsKey, 0), .. Shadows(1, 130, 2048), .. ReflectionValues(0), .. SkyValues(1)]),
        new("High", [(FpsLimitKey, 120), (ResolutionKey, 0.5f), (RenderDistanceKey, 0.5f), (ShaderQualityKey, 2), (OcclusionKey, true), (SamplesKey, 0),
            (MotionBlurKey, true), (MotionBlurQualityKey, 1), (SunShaftsKey, 10), .. Shadows(2, 190, 3072), .. ReflectionValues(3), .. SkyValues(2)]),
        new("Ultra", [(FpsLimitKey, 120), (ResolutionKey, 0.75f), (RenderDistanceKey, 1f), (ShaderQualityKey, 2), (OcclusionKey, true), (SamplesKey, 0),
            (MotionBlurKey, true), (MotionBlurQualityKey, 2), (SunShaftsKey, 24), .. Shadows(3, 280, 4096), .. ReflectionValues(4), .. SkyValues(2)]));

    static IEnumerable<GraphicsQualityValue> Shadows(int level, float metres, int mapSize) =>
        [(RealtimeShadowsKey, true), (ShadowDistanceKey, metres), (ShadowMapKey, mapSize), (FxaaKey, true), .. ShadowValues(level)];

    static GraphicsQualityBindingDatabase Bindings() => new(
        new(FpsLimitKey, App_TargetFrameRate),
        new(ResolutionKey, Kiln_RenderScale, (0.5f, 1.5f)), // the middle gives one pixel for each pixel of the screen
        new(RenderDistanceKey, World_DrawDistance, (0.5f, 1.6f)),
        new(FxaaKey, Camera_Fxaa), new(SamplesKey, Kiln_MsaaSampleCount), new(OcclusionKey, Ssao_Active),
        new(RealtimeShadowsKey, Enginewide_RealtimeShadows), new(ShadowDistanceKey, Kiln_ShadowDistance), new(ShadowMapKey, Kiln_MainLightShadowmapResolution),
        new(ShadowCascadesKey, Kiln_ShadowCascadeCount), new(ShadowSamplesKey, Softshade_SampleCount),
        new(ContactHardeningKey, Softshade_ContactHardening), new(SunShaftsKey, Sky_SunShafts),
        new(SsrEnabledKey, Ssr_Active), new(SsrSampleCountKey, Ssr_SampleCount),
        new(SkyBakedSunKey, Sky_UseBakedSun), new(SkyEnableStarsKey, Sky_EnableStars),
        new(SkyEnableHorizonCloudKey, Sky_EnableHorizonCloud), new(SkyEnableOverheadCloudKey, Sky_EnableOverheadCloud),
        new("post_bloom_intensity", Vol_BloomIntensity), new("post_vignette_intensity", Vol_VignetteIntensity), new("post_exposure", Vol_PostExposure),
        new("post_contrast", Vol_Contrast), new("post_saturation", Vol_Saturation),
        new(MotionBlurKey, Vol_MotionBlurActive), new(MotionBlurQualityKey, Vol_MotionBlurQuality), new("post_motion_blur_intensity", Vol_MotionBlurIntensity));
}
