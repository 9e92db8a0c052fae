/*
 * Turns game events and camera speed into two picture effects, colour fringes and motion blur.
 * TriggerCrash and SetNitroActive only store what happened; Tick then moves both intensities,
 * which stay between 0 and 1, and writes the results to the shared PictureEffects. The graphics
 * settings supply the permission and the baseline for the fringes, read when the component is
 * enabled and again at every change of settings. Disabling it unsubscribes from the settings and
 * clears the effects.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Game.Settings;
using Kestrava.Game.World;

namespace Kestrava.Game.Cameras;

/// <summary>Colour fringes in crashes and under nitro, and motion blur at speed.</summary>
public sealed class CameraVolumeEffects : Component
{
    public const string ChromaticAberrationEnabledKey = "post_chromatic_aberration_enabled";
    public const string ChromaticAberrationIntensityKey = "post_chromatic_aberration_intensity";

    public bool enableCrashEffect = true;
    public float crashEffectDecay = 3;              // a second
    public float crashChromaticAberrationMax = 0.8f;
    public bool enableNitroEffect = true;
    public float nitroRampIn = 4, nitroRampOut = 6; // a second
    public float nitroChromaticAberrationMax = 0.4f;

    const float BlurFromSpeed = 22, BlurFullSpeed = 60; // m/s
    const float MostBlur = 0.7f, NitroBlur = 0.3f; // shares of a sixtieth of a second
    const float Jump = 200; // m/s; a faster camera was teleported

    bool chromaticAberrationAllowed;
    float chromaticAberrationBaseline; // the amount without any effect

    float crashEffectIntensity, nitroEffectIntensity;
    bool nitroIsActive;
    /// <summary>
    /// Place at the last tick in world coordinates, from which the speed is measured.
    /// </summary>
    Vector3 lastPlace;

    protected override void Enabled()
    {
        RefreshChromaticAberrationSetting();
        GraphicsSettingsRuntime.SettingsChanged += HandleSettings;
    }

    void HandleSettings(GraphicsSettingsRuntime.SettingsChange change) => RefreshChromaticAberrationSetting();

    void RefreshChromaticAberrationSetting()
    {
        chromaticAberrationAllowed = GraphicsSettingsRuntime.GetQualityValue(ChromaticAberrationEnabledKey, 1) > 0.5f;
        chromaticAberrationBaseline = GraphicsSettingsRuntime.GetQualityValue(ChromaticAberrationIntensityKey, 0);
    }

    public void Tick(float deltaTime)
    {
        // The speed is a distance divided by this time, so a step of zero must not get further.
        if (deltaTime <= 0) return;
        if (enableCrashEffect) crashEffectIntensity = Maths.MoveTowards(crashEffectIntensity, 0, crashEffectDecay * deltaTime);
        // With the default rates nitro reaches its full effect in a quarter of a second and is
        // gone in a sixth.
        var (wanted, pace) = nitroIsActive ? (1, nitroRampIn) : (0, nitroRampOut);
        if (enableNitroEffect) nitroEffectIntensity = Maths.MoveTowards(nitroEffectIntensity, wanted, pace * deltaTime);
        ApplyChromaticAberration();
        ApplyMotionBlur(deltaTime);
    }

    void ApplyMotionBlur(float deltaTime)
    {
        // World coordinates, because a shift of the scene's origin would otherwise look like a
        // sudden movement.
        var place = WorldOriginManager.WorldFromLocal(Transform.Position);
        float speed = Vector3.Distance(place, lastPlace) / deltaTime;
        lastPlace = place;
        // The place is already stored, so the next tick measures from the destination. Until then
        // the blur keeps its last value.
        if (speed > Jump) return;
        float share = Maths.InverseLerp(BlurFromSpeed, BlurFullSpeed, speed);
        // At 41 m/s the share is (41 - 22) / (60 - 22) = 0.5, which gives a blur of 0.35, or 0.65
        // under full nitro. At or below 22 m/s nitro adds nothing.
        PictureEffects.MotionBlur = share > 0 ? share * MostBlur + nitroEffectIntensity * NitroBlur : 0;
    }

    public void TriggerCrash(float intensity01)
    {
        // The stronger crash wins instead of adding up: a hit of 0.3 during a fading 0.6 changes
        // nothing.
        if (enableCrashEffect && intensity01 > 0) crashEffectIntensity = Maths.Clamp01(MathF.Max(crashEffectIntensity, intensity01));
    }

    public void SetNitroActive(bool isActive) => nitroIsActive = isActive;

    /// <summary>Ends the blur, so that the menu is sharp after a fast drive.</summary>
    protected override void Disabled()
    {
        GraphicsSettingsRuntime.SettingsChanged -= HandleSettings;
        ResetAll();
    }

    public void ResetAll()
    {
        crashEffectIntensity = nitroEffectIntensity = PictureEffects.MotionBlur = 0;
        ApplyChromaticAberration();
    }

    /// <summary>
    /// With a baseline of 0.1, a crash at 0.5 and full nitro, the defaults give 0.1 + 0.4 + 0.4 =
    /// 0.9. If the settings forbid fringes, the running effects are hidden too.
    /// </summary>
    void ApplyChromaticAberration() => PictureEffects.ColorFringes = chromaticAberrationAllowed
        ? Maths.Clamp01(chromaticAberrationBaseline
            + crashEffectIntensity * crashChromaticAberrationMax + nitroEffectIntensity * nitroChromaticAberrationMax)
        : 0;
}
