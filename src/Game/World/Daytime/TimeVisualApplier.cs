/*
 * Turns an hour of the day into sky settings and emission colours. Frame moves ReflectionBlend on
 * every call, but runs ApplyVisualTime only once per visualUpdateInterval; that method writes the
 * hour and the dusk to the sky, then the colours to the materials. The materials come from
 * AssetAddressRuntimeRegistry, whose events are followed while the component is enabled. The
 * arrays of materials, colours, thresholds and applied intensities share one index, so
 * SetEmissionMaterials replaces them together.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;

namespace Kestrava.Game.World.Daytime;

/// <summary>
/// Shows the time of day: moves the sun, and at dusk switches on lamps, windows and signs one after another. Without a running room
/// clock it shows a fixed hour.
/// </summary>
public sealed class TimeVisualApplier : Component
{
    const float SmallestChange = 0.001f; // of a lamp's strength
    /// <summary>
    /// The curves run over a fraction of the day, so 18.5 hours is stored as about 0.771. Every
    /// Evaluate call must scale its hour in the same way.
    /// </summary>
    const float Hour = 1 / 24f;

    public NetworkTimeController? networkTimeController;
    public bool useNetworkTime = true;
    public float timeOfDay = 12; // hours
    public float visualUpdateInterval = 0.1f; // s
    public Curve reflectionBlendByTime = Ease((0, 1), (5, 1), (7, 0), (18.5f, 0), (20.5f, 1), (24, 1));
    public float reflectionBlendSpeed = 0.15f; // a second
    public float minEmissionToggleThreshold, maxEmissionToggleThreshold = 1;
    public Curve emissionWeightByTime = Ease((0, 1), (5.5f, 1), (7, 0), (18.5f, 0), (20, 1), (24, 1));

    Sky sky = null!;
    Material[]? emissionMaterials;
    Vector4[]? emissionAuthoredColors;
    float[] emissionToggleThresholds = [], appliedEmissionIntensities = [];
    object? activeAssetAddressReference;
    float visualUpdateTimer;

    public float CurrentTimeOfDay => timeOfDay;
    public float ReflectionBlend { get; private set; } // 0 by day, 1 at night
    public float DayReflectionWeight => 1 - ReflectionBlend;
    public float NightReflectionWeight => ReflectionBlend;
    public float EmissionWeight { get; private set; }

    /// <summary>Builds a curve that eases smoothly between the given hours.</summary>
    static Curve Ease(params ReadOnlySpan<(float Hour, float Value)> keys)
    {
        var points = new CurveKey[keys.Length];
        for (int i = 0; i < keys.Length; i++) points[i] = new(keys[i].Hour * Hour, keys[i].Value);
        return new(points);
    }

    protected override void Created()
    {
        sky = Get<Sky>()!;
        // This component sets the sky's hour itself, so the sky must not advance on its own.
        sky.HoursPerSecond = 0;
        ApplyVisualTime(GetTimeOfDay());
        // Starts at the target instead of fading towards it. It has to follow ApplyVisualTime,
        // which sets the timeOfDay read here.
        ReflectionBlend = Maths.Clamp01(reflectionBlendByTime.Evaluate(timeOfDay * Hour));
    }

    protected override void Enabled()
    {
        AssetAddressRuntimeRegistry.Loaded += ApplyAssetAddressReference;
        AssetAddressRuntimeRegistry.Unloaded += ClearAssetAddressReference;
        // A piece of the world that registered before this subscription raised Loaded too early to
        // be heard, so its entry is fetched here.
        if (AssetAddressRuntimeRegistry.ActiveOwner is { } owner)
            ApplyAssetAddressReference(owner, AssetAddressRuntimeRegistry.EmissionMaterials, AssetAddressRuntimeRegistry.EmissionAuthoredColors);
    }

    protected override void Disabled()
    {
        AssetAddressRuntimeRegistry.Loaded -= ApplyAssetAddressReference;
        AssetAddressRuntimeRegistry.Unloaded -= ClearAssetAddressReference;
    }

    protected override void Frame()
    {
        // At 0.15 a second a full change takes about 6.7 seconds, so the reflections fade even
        // when the hour jumps.
        ReflectionBlend = Maths.MoveTowards(ReflectionBlend,
            Maths.Clamp01(reflectionBlendByTime.Evaluate(timeOfDay * Hour)), reflectionBlendSpeed * Clock.FrameTime);
        visualUpdateTimer += Clock.FrameTime;
        if (visualUpdateTimer < visualUpdateInterval) return;
        visualUpdateTimer = 0;
        ApplyVisualTime(GetTimeOfDay());
    }

    float GetTimeOfDay()
    {
        if (!useNetworkTime) return timeOfDay;
        if (networkTimeController == null) networkTimeController = NetworkTimeController.Instance;
        // Without a running clock this returns the hour applied last, so the display stands still
        // instead of jumping back to a default.
        return networkTimeController != null && networkTimeController.IsReady ? networkTimeController.CurrentTimeOfDay : timeOfDay;
    }

    public void ApplyVisualTime(float time)
    {
        // Wraps the hour into one day: 25 becomes 1, and −1 becomes 23.
        timeOfDay = NetworkTimeController.NormalizeTime(time);
        sky.TimeOfDay = timeOfDay;
        EmissionWeight = Maths.Clamp01(emissionWeightByTime.Evaluate(timeOfDay * Hour));
        sky.Dusk = EmissionWeight;
        ApplyEmissionMaterials();
    }

    // ---- emissive materials: each switches on at a different time

    public void ApplyAssetAddressReference(object source, Material[]? materials, Vector4[]? authoredColors)
    {
        activeAssetAddressReference = source;
        SetEmissionMaterials(materials, authoredColors);
    }

    public void ClearAssetAddressReference(object source)
    {
        // An unload of a source that has since been replaced must not darken the newer materials.
        if (!ReferenceEquals(source, activeAssetAddressReference)) return;
        activeAssetAddressReference = null;
        SetEmissionMaterials(null, null);
    }

    public void SetEmissionMaterials(Material[]? materials, Vector4[]? authoredColors)
    {
        (emissionMaterials, emissionAuthoredColors) = (materials, authoredColors);
        // Spreads the thresholds between the two limits, in whichever order they are set. With
        // limits of 0.2 and 0.8, a hash value of 0.5 gives 0.5.
        emissionToggleThresholds = [.. (materials ?? []).Select((material, i) => Maths.Lerp(MathF.Min(minEmissionToggleThreshold, maxEmissionToggleThreshold),
            MathF.Max(minEmissionToggleThreshold, maxEmissionToggleThreshold), GetDeterministic01(material, i)))];
        appliedEmissionIntensities = new float[emissionToggleThresholds.Length];
        // No intensity is below 0, so −1 differs enough from any result to make the first pass
        // write the colour, even when it is black.
        Array.Fill(appliedEmissionIntensities, -1);
        ApplyEmissionMaterials();
    }

    void ApplyEmissionMaterials()
    {
        for (int i = 0; i < appliedEmissionIntensities.Length; i++)
        {
            var material = emissionMaterials![i];
            // Materials beyond the end of a shorter colour array keep the colour they have.
            if (material == null || !material.HasProperty(AssetAddressReference.EmissionColorId) || i >= emissionAuthoredColors?.Length) continue;
            float threshold = emissionToggleThresholds[i];
            // Dark up to the threshold, then rising evenly to full strength at weight 1: threshold
            // 0.4 and weight 0.7 give 0.3 / 0.6 = 0.5. A threshold of 1 would divide by zero, so
            // such a material stays dark.
            float intensity = threshold >= 1 || EmissionWeight <= threshold ? 0 : Maths.Clamp01((EmissionWeight - threshold) / (1 - threshold));
            // Compares with the value last written, not last computed, so slow changes add up
            // until they are large enough to write.
            if (MathF.Abs(intensity - appliedEmissionIntensities[i]) < SmallestChange) continue;
            appliedEmissionIntensities[i] = intensity;
            material.SetColor(AssetAddressReference.EmissionColorId, emissionAuthoredColors![i] * intensity);
        }
    }

    /// <summary>A fixed pseudo-random threshold from 0 to 1, so that a material always lights up at the same degree of darkness.</summary>
    internal static float GetDeterministic01(Material? material, int index)
    {
        // An FNV-1a hash over the name's characters. Unlike string.GetHashCode, it gives the same
        // result in every run.
        uint hash = 2166136261;
        foreach (char letter in material != null ? material.Name : "") hash = (hash ^ letter) * 16777619;
        // Mixing in the index separates materials of the same name. The low 24 bits are divided by
        // their largest value, so both 0 and 1 can occur.
        return (((hash ^ (uint)index) * 403) & 0xFFFFFF) / 16777215f;
    }
}
