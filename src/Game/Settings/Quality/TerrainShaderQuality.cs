/*
 * Puts shared copies of the land materials on the renderers of each chunk and adjusts those copies
 * to the current level. RegisterChunk makes or reuses one copy for each original and counts the
 * chunks that use it; SetLevel then only visits the copies. UnregisterChunk lowers the counts and
 * destroys a copy with its last chunk. It does not put the originals back, so it belongs at the
 * end of a chunk's use.
 */
using System.Globalization;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;

namespace Kestrava.Game.Settings.Quality;

/// <summary>
/// Sets how much of its layers the land nearby shows: only their colours at the lowest level, then also their relief, then also their masks. All chunks
/// share one copy of each material, so that a change of level touches it only once.
/// </summary>
public static class TerrainShaderQuality
{
    public const string SplatmapShaderName = "Land", SimpleSplatmapShaderName = "Simple Land";
    public const int MaxLayers = 16;

    static readonly PropertyId LayerCountProp = "_LYRX_Layer_Count";
    static readonly string[] NormalKeywords = BuildKeywords("_LYRX_LAYER_{0}_NORMAL"), MaskKeywords = BuildKeywords("_LYRX_LAYER_{0}_MASK");
    static readonly PropertyId[] NormalMapProps = BuildPropertyIds("_LYRX_Layer_{0}_NormalMap"), MaskMapProps = BuildPropertyIds("_LYRX_Layer_{0}_Mask");

    /// <summary>
    /// What a copy had before its first change; the way back from the lowest level depends on it.
    /// </summary>
    sealed record LayerState(int LayerCount, bool[] HasNormal, bool[] HasMask, Shader? FullShader, bool SupportsSimple);

    sealed class RuntimeMaterialRef(Material instance)
    {
        public readonly Material Instance = instance;
        public int RefCount; // chunks that use it
    }

    /// <summary>
    /// The keys are the shared copies, not the materials they were made from.
    /// </summary>
    static readonly Dictionary<Material, LayerState> Originals = [];
    static readonly Dictionary<SceneObject, List<Material>> ChunkMaterials = []; // the original materials of each chunk
    static readonly Dictionary<Material, RuntimeMaterialRef> RuntimeMaterials = [];
    /// <summary>
    /// Looked up once. If it is null, the lowest level only turns keywords off and leaves the
    /// shader as it is.
    /// </summary>
    static readonly Shader? simpleShader = Shader.Find(SimpleSplatmapShaderName);
    static int currentLevel = ShaderQualityRuntime.High;

    /// <summary>
    /// Fills in the numbers 0 to 15, as in "_LYRX_LAYER_0_NORMAL" to "_LYRX_LAYER_15_NORMAL".
    /// </summary>
    static string[] BuildKeywords(string format) => [.. Enumerable.Range(0, MaxLayers).Select(i => string.Format(CultureInfo.InvariantCulture, format, i))];
    static PropertyId[] BuildPropertyIds(string format) => [.. BuildKeywords(format).Select(static name => (PropertyId)name)];

    public static void SetLevel(int level)
    {
        currentLevel = Math.Clamp(level, ShaderQualityRuntime.Low, ShaderQualityRuntime.High);
        foreach (var copy in RuntimeMaterials.Values) ApplyToMaterial(copy.Instance);
    }

    /// <summary>
    /// Looks for a part of the name, so "Simple Land" counts as well as "Land".
    /// </summary>
    public static bool IsSplatmapMaterial(Material? material) => material != null
        && material.Shader is { } shader && shader.Name.Contains(SplatmapShaderName, StringComparison.Ordinal);

    /// <param name="splatmapRenderers">the renderers that show land; without them, all below the chunk are checked</param>
    public static void RegisterChunk(SceneObject? chunkInstance, Drawable?[]? splatmapRenderers = null)
    {
        // A second registration is ignored, which keeps the chunk from being counted twice.
        if (chunkInstance == null || ChunkMaterials.ContainsKey(chunkInstance)) return;
        if (splatmapRenderers is null)
        {
            List<Drawable> all = [];
            chunkInstance.FindInChildren(all);
            splatmapRenderers = [.. all];
        }
        List<Material> sources = [];
        foreach (var renderer in splatmapRenderers)
            if (renderer != null) AssignRuntimeMaterials(renderer, sources);
        if (sources.Count == 0) return;
        ChunkMaterials[chunkInstance] = sources;
        // A new copy does not know the level yet. For one that is already shared, this repeats the
        // same settings.
        foreach (var source in sources) ApplyToMaterial(RuntimeMaterials[source].Instance);
    }

    static void AssignRuntimeMaterials(Drawable renderer, List<Material> sources)
    {
        Material?[] materials = [.. renderer.Materials];
        bool hasChanged = false;
        for (int i = 0; i < materials.Length; i++)
        {
            if (!IsSplatmapMaterial(materials[i])) continue;
            materials[i] = GetRuntimeMaterial(materials[i]!, sources);
            hasChanged = true;
        }
        if (hasChanged) renderer.Materials = materials;
    }

    static Material GetRuntimeMaterial(Material source, List<Material> sources)
    {
        if (!RuntimeMaterials.TryGetValue(source, out var copy)) RuntimeMaterials[source] = copy = new(source.Copy(source.Name + " (Terrain Quality Runtime)"));
        // Counts each material once for a chunk, however many of its renderers show it, because
        // UnregisterChunk also releases it once.
        if (!sources.Contains(source))
        {
            sources.Add(source);
            copy.RefCount++;
        }
        return copy.Instance;
    }

    public static void UnregisterChunk(SceneObject? chunkInstance)
    {
        if (chunkInstance == null || !ChunkMaterials.Remove(chunkInstance, out var sources)) return;
        foreach (var source in sources) ReleaseRuntimeMaterial(source);
    }

    static void ReleaseRuntimeMaterial(Material source)
    {
        // Lowers the count within the test. With two chunks on one material, the first release
        // takes it from 2 to 1 and the copy stays; the second reaches 0 and destroys it.
        if (!RuntimeMaterials.TryGetValue(source, out var copy) || --copy.RefCount > 0) return;
        Originals.Remove(copy.Instance);
        RuntimeMaterials.Remove(source);
        copy.Instance.Destroy();
    }

    static void ApplyToMaterial(Material? material)
    {
        if (material == null) return;
        // Must happen before the keywords and the shader are changed below, or the simple shader
        // could be recorded as the full one.
        if (!Originals.TryGetValue(material, out var state)) Originals[material] = state = CaptureState(material);
        // Runs over all 16 layers, not just those in use, so that keywords of unused layers are
        // switched off too.
        for (int i = 0; i < MaxLayers; i++)
        {
            material.SetKeyword(NormalKeywords[i], currentLevel >= ShaderQualityRuntime.Medium && state.HasNormal[i]);
            material.SetKeyword(MaskKeywords[i], currentLevel == ShaderQualityRuntime.High && state.HasMask[i]);
        }
        if (state.SupportsSimple) material.Shader = currentLevel == ShaderQualityRuntime.Low ? simpleShader : state.FullShader;
    }

    static LayerState CaptureState(Material material)
    {
        int count = GetLayerCount(material);
        // Shaders with "(Holes)" in their name are never exchanged for the simple one.
        return new(count, Have(NormalMapProps), Have(MaskMapProps), material.Shader,
            simpleShader is not null && material.Shader is { } shader && !shader.Name.Contains("(Holes)", StringComparison.Ordinal));

        // With a count of 3, only layers 0 to 2 can be true, even if a later layer still has a
        // map.
        bool[] Have(PropertyId[] maps) => [.. maps.Select((map, i) => i < count && material.HasProperty(map) && material.GetTexture(map) != null)];
    }

    /// <summary>
    /// Rounded and kept within 2 to 16, so 1 becomes 2 and 20 becomes 16. Without the property, all
    /// 16 layers are considered.
    /// </summary>
    static int GetLayerCount(Material material) =>
        material.HasProperty(LayerCountProp) ? Math.Clamp(Maths.RoundToInt(material.GetFloat(LayerCountProp)), 2, MaxLayers) : MaxLayers;
}
