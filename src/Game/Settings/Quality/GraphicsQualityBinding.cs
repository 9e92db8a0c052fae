/*
 * Carries quality values to the renderer. A binding pairs a key with one target; Apply converts
 * the value to the type that target needs and writes it to DrawingSettings or PictureEffects. The
 * database groups bindings by key, so one value can reach several targets, and it can read some of
 * them back. Converting between number and switch is left to GraphicsQualityValue, and mapping
 * onto a range to ResolveFloat.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Target = Kestrava.Game.Settings.Quality.GraphicsQualityTarget;

namespace Kestrava.Game.Settings.Quality;

/// <summary>What a key can control. The numbers are fixed, because existing settings data uses them.</summary>
public enum GraphicsQualityTarget
{
    /// <summary>
    /// Since settings data relies on these numbers, a new target needs an unused one, and existing
    /// entries can be moved but not renumbered.
    /// </summary>
    App_TargetFrameRate = 0,
    Kiln_RenderScale = 2, Kiln_ShadowDistance = 3, Kiln_MsaaSampleCount = 4, Kiln_ShadowCascadeCount = 10,
    Ssr_Active = 13, Ssr_SampleCount = 14, Softshade_ContactHardening = 27,
    Vol_BloomIntensity = 39, Vol_VignetteIntensity = 43, Vol_PostExposure = 46, Vol_Contrast = 47, Vol_Saturation = 48,
    Vol_MotionBlurActive = 51, Vol_MotionBlurQuality = 52, Vol_MotionBlurIntensity = 53,
    Softshade_SampleCount = 55, Enginewide_RealtimeShadows = 57, Ssao_Active = 58,
    Sky_UseBakedSun = 60, Sky_EnableHorizonCloud = 63, Sky_EnableStars = 64, Sky_EnableOverheadCloud = 65,
    Camera_Fxaa = 66, Kiln_MainLightShadowmapResolution = 68,
    World_DrawDistance = 100, Sky_SunShafts = 101,
}

/// <summary>Connects a key to one setting of the renderer. With a range, values from 0 to 1 are mapped onto it.</summary>
public sealed record GraphicsQualityBinding(string Key, Target Target, (float Min, float Max)? Range = null)
{
    /// <summary>
    /// Writes straight to the global renderer settings. A new target needs a case here, because a
    /// target without one is passed over silently.
    /// </summary>
    public void Apply(GraphicsQualityValue value)
    {
        switch (Target)
        {
            case Target.App_TargetFrameRate: DrawingSettings.FrameCap = value.AsInt; break;
            // Usually bound with a range: from 0.5 to 1.5, a stored 0.2 becomes a scale of 0.7.
            case Target.Kiln_RenderScale: DrawingSettings.RenderScale = ResolveFloat(value); break;
            case Target.World_DrawDistance: DrawingSettings.DrawDistance = ResolveFloat(value); break;
            // Bound without a range in the presets, so the number goes through as metres: 130
            // stays 130.
            case Target.Kiln_ShadowDistance: DrawingSettings.ShadowDistance = ResolveFloat(value); break;
            case Target.Enginewide_RealtimeShadows: DrawingSettings.Shadows = value.AsBool; break;
            case Target.Kiln_ShadowCascadeCount: DrawingSettings.ShadowCascades = value.AsInt; break;
            case Target.Kiln_MainLightShadowmapResolution: DrawingSettings.ShadowMapSize = value.AsInt; break;
            case Target.Softshade_SampleCount: DrawingSettings.ShadowSamples = value.AsInt; break;
            case Target.Softshade_ContactHardening: DrawingSettings.ContactHardening = value.AsBool; break;
            case Target.Kiln_MsaaSampleCount: DrawingSettings.Multisampling = value.AsInt; break;
            case Target.Camera_Fxaa: DrawingSettings.EdgeSmoothing = value.AsBool; break;
            case Target.Ssao_Active: DrawingSettings.AmbientOcclusion = value.AsBool; break;
            case Target.Ssr_Active: DrawingSettings.ScreenReflections = value.AsBool; break;
            case Target.Ssr_SampleCount: DrawingSettings.ReflectionSteps = value.AsInt; break;
            // Inverted on the way: the highest sky level stores false for the baked sun, which
            // turns cloud shadows on.
            case Target.Sky_UseBakedSun: DrawingSettings.CloudShadows = !value.AsBool; break; // with a baked sun, clouds cast no shadows
            case Target.Sky_EnableStars: DrawingSettings.Stars = value.AsBool; break;
            case Target.Sky_EnableHorizonCloud: DrawingSettings.HorizonClouds = value.AsBool; break;
            case Target.Sky_EnableOverheadCloud: DrawingSettings.OverheadClouds = value.AsBool; break;
            case Target.Sky_SunShafts: DrawingSettings.SunShafts = value.AsInt; break;
            case Target.Vol_BloomIntensity: PictureEffects.Bloom = ResolveFloat(value); break;
            case Target.Vol_VignetteIntensity: PictureEffects.Vignette = ResolveFloat(value); break;
            case Target.Vol_PostExposure: PictureEffects.Exposure = ResolveFloat(value); break;
            case Target.Vol_Contrast: PictureEffects.Contrast = ResolveFloat(value); break;
            case Target.Vol_Saturation: PictureEffects.Saturation = ResolveFloat(value); break;
            case Target.Vol_MotionBlurActive: DrawingSettings.MotionBlur = value.AsBool; break;
            case Target.Vol_MotionBlurQuality: DrawingSettings.MotionBlurQuality = value.AsInt; break;
            case Target.Vol_MotionBlurIntensity: DrawingSettings.MotionBlurIntensity = ResolveFloat(value); break;
        }
    }

    /// <summary>Only effects on the finished picture can be read back.</summary>
    public bool TryReadCurrentValue(out float value)
    {
        // Gives the renderer's own numbers without undoing a range, which fits the readable
        // targets as they are bound without one. A new readable target needs a line here as well
        // as in Apply.
        float? current = Target switch
        {
            Target.Vol_BloomIntensity => PictureEffects.Bloom,
            Target.Vol_VignetteIntensity => PictureEffects.Vignette,
            Target.Vol_PostExposure => PictureEffects.Exposure,
            Target.Vol_Contrast => PictureEffects.Contrast,
            Target.Vol_Saturation => PictureEffects.Saturation,
            Target.Vol_MotionBlurActive => DrawingSettings.MotionBlur ? 1 : 0,
            Target.Vol_MotionBlurQuality => DrawingSettings.MotionBlurQuality,
            Target.Vol_MotionBlurIntensity => DrawingSettings.MotionBlurIntensity,
            _ => null,
        };
        // On false the 0 is only a filler and does not mean that the setting is 0.
        value = current ?? 0;
        return current is not null;
    }

    /// <summary>
    /// The pattern matches only when a range is given. The value is limited to 0 to 1 before
    /// mapping, so with 0.5 to 1.6 a value of 0.5 gives 1.05 and a value of 3 gives 1.6. Without a
    /// range it passes unlimited.
    /// </summary>
    float ResolveFloat(GraphicsQualityValue value) => Range is var (min, max) ? Maths.Lerp(min, max, Maths.Clamp01(value.AsFloat)) : value.AsFloat;
}

/// <summary>All bindings by key. One key may control several settings.</summary>
public sealed class GraphicsQualityBindingDatabase(params GraphicsQualityBinding[] bindings)
{
    /// <summary>
    /// Keys are compared exactly, including case. A lookup returns an empty group for an unknown
    /// key instead of throwing, and both methods below rely on that.
    /// </summary>
    readonly ILookup<string, GraphicsQualityBinding> bindingsByKey = bindings.ToLookup(static binding => binding.Key, StringComparer.Ordinal);

    /// <summary>
    /// Each key comes once, in the order of its first binding, which is also the order in which
    /// saved settings are applied.
    /// </summary>
    public IEnumerable<string> Keys => bindingsByKey.Select(static group => group.Key);

    public void ApplyKey(GraphicsQualityValue value)
    {
        // A key without bindings does nothing, so preset values that no binding uses can pass
        // through here.
        foreach (var binding in bindingsByKey[value.Key]) binding.Apply(value);
    }

    public bool TryResolveCurrentValue(string key, out float value)
    {
        // The first binding that can be read decides, so the order of bindings matters when a key
        // has several.
        foreach (var binding in bindingsByKey[key])
            if (binding.TryReadCurrentValue(out value)) return true;
        value = 0;
        return false;
    }
}
