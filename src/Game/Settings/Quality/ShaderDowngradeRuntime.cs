/*
 * Keeps a table of swaps: for each registered object, the renderer slots whose material has a
 * listed signature, with the source and its twin. Register fills the table through SwapFor, and
 * Apply then exchanges the two in either direction, which SetLevel repeats for the whole table.
 * ResetCache brings in the list of signatures, so it has to run before Register can find a match.
 * Twins come from ShaderDowngradeTwin, are shared through a cache keyed by signature, and live
 * until ResetCache destroys them.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Settings.Quality;

/// <summary>
/// At the lowest shader level, replaces the materials on the world's list with cheap twins. Materials that look the same share one twin. At higher
/// levels the original materials are restored.
/// </summary>
public static class ShaderDowngradeRuntime
{
    const uint FnvStart = 2166136261, FnvPrime = 16777619;
    const string CopyMark = " (Instance)"; // ends the name of a material that was copied for a single object

    /// <summary>
    /// The arrays run in parallel: Sources[i] and Twins[i] belong to the slot Slots[i] of the
    /// renderer.
    /// </summary>
    sealed record RendererSwap(Drawable Renderer, int[] Slots, Material[] Sources, Material[] Twins);

    static readonly PropertyId BaseColor = "_BaseColor", BaseMap = "_BaseMap", BumpMap = "_BumpMap", BumpScale = "_BumpScale", EmissionMap = "_EmissionMap",
        EmissionColor = "_EmissionColor";
    /// <summary>
    /// The order counts, as the values are mixed into the hash one after the other. Adding,
    /// removing or moving an entry changes the signatures, and lists that are already baked no
    /// longer match.
    /// </summary>
    static readonly PropertyId[] numbers = ["_Smoothness", "_AlphaClip", "_Cutoff", "_Surface", "_Blend", "_SrcBlend", "_DstBlend", "_ZWrite", "_Cull"];

    static readonly Dictionary<SceneObject, List<RendererSwap>> Targets = [];
    static readonly Dictionary<uint, Material> twinBySignature = [];
    static HashSet<uint> enabled = [];

    public static int CurrentLevel { get; private set; } = ShaderQualityRuntime.High;
    public static bool Downgrade => CurrentLevel == ShaderQualityRuntime.Low;

    /// <summary>Raised by every <see cref="SetLevel"/>, even if the level stays the same.</summary>
    public static event Action<int>? OnLevelChanged;

    public static void SetLevel(int level)
    {
        CurrentLevel = Math.Clamp(level, ShaderQualityRuntime.Low, ShaderQualityRuntime.High);
        PruneDestroyed();
        foreach (var swaps in Targets.Values) Apply(swaps, Downgrade);
        // Comes last, so that listeners find the renderers already swapped.
        OnLevelChanged?.Invoke(CurrentLevel);
    }

    /// <summary>Takes over the list of another world, and checks everything registered against it.</summary>
    public static void ResetCache(ShaderDowngradeConfig? config)
    {
        PruneDestroyed();
        // A copy, because Unregister removes entries from the table and the same objects are
        // registered again below.
        SceneObject[] known = [.. Targets.Keys];
        // Must come before the twins are destroyed: Apply recognises a twin by reference and puts
        // its source back in the slot.
        foreach (var target in known) Unregister(target);
        foreach (var twin in twinBySignature.Values) twin.Destroy();
        twinBySignature.Clear();
        // Without a config the set is empty, so Register returns early and the objects keep their
        // original materials.
        enabled = [.. config?.signatures ?? []];
        foreach (var target in known) Register(target);
        OnLevelChanged?.Invoke(CurrentLevel);
    }

    // ---- things in the scene

    /// <param name="candidateRenderers">the renderers to check; without them, all below the object</param>
    public static void Register(SceneObject? target, Drawable?[]? candidateRenderers = null)
    {
        if (target == null || Targets.ContainsKey(target)) return;
        PruneDestroyed();
        if (enabled.Count == 0) return;
        if (candidateRenderers is null)
        {
            List<Drawable> all = [];
            target.FindInChildren(all);
            candidateRenderers = [.. all];
        }
        List<RendererSwap> swaps = [];
        foreach (var renderer in candidateRenderers)
            if (renderer != null && SwapFor(renderer) is { } swap) swaps.Add(swap);
        // An object without a match is not remembered, so a later call checks it afresh.
        if (swaps.Count == 0) return;
        Targets[target] = swaps;
        Apply(swaps, Downgrade);
    }

    public static void Unregister(SceneObject? target)
    {
        if (target != null && Targets.Remove(target, out var swaps)) Apply(swaps, false);
    }

    static RendererSwap? SwapFor(Drawable renderer)
    {
        var materials = renderer.Materials;
        // With materials [A, null, B], of which A and B are listed, this gives the slots [0, 2]. A
        // slot is also left out if no twin can be built. The twins made here are cached, so the
        // calls below get the same ones.
        int[] slots = [.. Enumerable.Range(0, materials.Length).Where(slot => HasTwinFor(materials[slot]) && GetOrCreateTwin(materials[slot]!) != null)];
        return slots.Length == 0 ? null
            : new(renderer, slots, [.. slots.Select(slot => materials[slot]!)], [.. slots.Select(slot => GetOrCreateTwin(materials[slot]!)!)]);
    }

    /// <summary>If other code has set a third material in the meantime, that one stays.</summary>
    static void Apply(List<RendererSwap> swaps, bool downgrade)
    {
        foreach (var (renderer, slots, sources, twins) in swaps)
        {
            if (renderer == null) continue;
            // Copied at the first change and assigned once at the end; a renderer without a change
            // is not touched.
            Material?[]? changed = null;
            for (int i = 0; i < slots.Length; i++)
            {
                var (from, to) = downgrade ? (sources[i], twins[i]) : (twins[i], sources[i]);
                // The slot must still exist and hold exactly the expected material. This also
                // makes it harmless to apply the same direction twice.
                if (slots[i] < renderer.Materials.Length && ReferenceEquals(renderer.Materials[slots[i]], from))
                    (changed ??= [.. renderer.Materials])[slots[i]] = to;
            }
            if (changed is not null) renderer.Materials = changed;
        }
    }

    static void PruneDestroyed()
    {
        // A dictionary has no null keys, so the test relies on destroyed objects comparing equal
        // to null. Removing entries inside the loop is allowed, since Dictionary.Remove does not
        // invalidate its enumerators.
        foreach (var target in Targets.Keys)
            if (target == null) Targets.Remove(target!);
    }

    // ---- materials

    public static Material? ResolveForCurrentLevel(Material? source)
    {
        var twin = Downgrade && HasTwinFor(source) ? GetOrCreateTwin(source!) : null;
        return twin != null ? twin : source;
    }

    /// <summary>
    /// The null test is needed because ComputeSignature returns 0 for null, and a list might
    /// contain 0.
    /// </summary>
    public static bool HasTwinFor(Material? source) => source != null && enabled.Contains(ComputeSignature(source));

    static Material? GetOrCreateTwin(Material source)
    {
        uint key = ComputeSignature(source);
        // A cached twin that has been destroyed elsewhere counts as null here and is replaced by a
        // new one.
        if (twinBySignature.TryGetValue(key, out var known) && known != null) return known;
        var twin = ShaderDowngradeTwin.Build(source);
        return twin == null ? null : twinBySignature[key] = twin;
    }

    /// <summary>A hash of everything that determines a material's look. The bake computes it too, so it must never change.</summary>
    public static uint ComputeSignature(Material? material)
    {
        if (material == null) return 0;
        uint hash = FnvStart;
        MixText(material.Shader?.Name);
        // "Rock (Instance)" is hashed as "Rock", so a copy made for one object still matches the
        // baked signature of its source.
        MixText(material.Name.EndsWith(CopyMark, StringComparison.Ordinal) ? material.Name[..^CopyMark.Length] : material.Name);
        MixColor(BaseColor);
        MixTexture(BaseMap);
        if (!material.HasProperty(BaseMap)) Mix(0x165667B1);
        else
        {
            var transform = material.GetScaleOffset(BaseMap);
            MixFloats(transform.X, transform.Y, transform.Z, transform.W);
        }
        MixTexture(BumpMap);
        MixNumber(BumpScale);
        Mix(material.IsKeywordEnabled("_EMISSION") ? 1u : 0);
        MixTexture(EmissionMap);
        MixColor(EmissionColor);
        foreach (var property in numbers) MixNumber(property);
        Mix(material.IsKeywordEnabled("_ALPHAPREMULTIPLY_ON") ? 1u : 0);
        Mix((uint)material.RenderQueue);
        // Even a zero multiplies the hash by the prime, so leaving out these two calls would
        // change every signature.
        Mix(0); // indirect emission and two-sided lighting, which no material uses
        Mix(0);
        return hash;

        // An FNV-1a step on a whole 32-bit value instead of a byte. It relies on the product
        // wrapping around: from the start value, Mix(0) gives 0x050C5D1F.
        void Mix(uint value) => hash = (hash ^ value) * FnvPrime;

        void MixText(string? text)
        {
            if (string.IsNullOrEmpty(text)) Mix(0x27D4EB2D);
            else foreach (char letter in text) Mix(letter);
        }

        void MixFloats(params ReadOnlySpan<float> values)
        {
            // Hashes the exact bits, so 0.5 enters as 0x3F000000 and the slightest difference
            // gives another signature.
            foreach (float value in values) Mix(BitConverter.SingleToUInt32Bits(value));
        }

        void MixColor(PropertyId property)
        {
            if (!material.HasProperty(property)) Mix(0x85EBCA77);
            else
            {
                Vector4 color = material.GetColor(property);
                MixFloats(color.X, color.Y, color.Z, color.W);
            }
        }

        void MixTexture(PropertyId property)
        {
            // Textures count by name, not by content. A missing property and an empty one are
            // treated alike.
            var texture = material.HasProperty(property) ? material.GetTexture(property) : null;
            if (texture != null) MixText(texture.Name);
            else Mix(0xC2B2AE35);
        }

        void MixNumber(PropertyId property)
        {
            if (material.HasProperty(property)) MixFloats(material.GetFloat(property));
            else Mix(0x9E3779B1);
        }
    }
}
