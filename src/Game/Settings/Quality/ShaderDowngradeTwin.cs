/*
 * Build makes a new material with the cheap shader and fills it from the source through
 * CopyMappedProperties. The result is a snapshot: later changes to the source do not reach it.
 * Nothing is cached here, so each successful call returns another material, which the caller has
 * to keep and destroy, as ShaderDowngradeRuntime does.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;

namespace Kestrava.Game.Settings.Quality;

/// <summary>Builds the cheap twin of a material: the same colours, maps and grain, but simpler light and hardly any reflections.</summary>
public static class ShaderDowngradeTwin
{
    public const string SimpleLitShaderName = "Simple Lit";
    static readonly string[] SourceShaderNames = ["Lit", "Walls"];

    static readonly PropertyId BaseColor = "_BaseColor", BaseMap = "_BaseMap", BumpMap = "_BumpMap", BumpScale = "_BumpScale", EmissionMap = "_EmissionMap",
        EmissionColor = "_EmissionColor", Cutoff = "_Cutoff", AlphaClip = "_AlphaClip", Surface = "_Surface", Smoothness = "_Smoothness",
        SpecColor = "_SpecColor", SmoothnessSource = "_SmoothnessSource";
    static readonly PropertyId[] blending = [Surface, "_Blend", "_SrcBlend", "_DstBlend", "_ZWrite", "_Cull"];

    /// <summary>
    /// Compares whole names, so "Lit" passes but "Simple Lit" does not, and a twin is not
    /// downgraded again. Build does not make this test itself.
    /// </summary>
    public static bool IsDowngradable(Material? material) => material != null && material.Shader is { } shader && SourceShaderNames.Contains(shader.Name);

    /// <summary>Returns null without a material, or without the cheap shader.</summary>
    public static Material? Build(Material? source)
    {
        if (source == null || Shader.Find(SimpleLitShaderName) is not { } simpleLit) return null;
        var twin = new Material(simpleLit, source.Name + "_SL");
        CopyMappedProperties(source, twin);
        return twin;
    }

    static void CopyMappedProperties(Material source, Material twin)
    {
        if (source.HasProperty(BaseColor)) twin.SetColor(BaseColor, source.GetColor(BaseColor));
        if (source.HasProperty(BaseMap))
        {
            twin.SetTexture(BaseMap, source.GetTexture(BaseMap));
            twin.SetScaleOffset(BaseMap, source.GetScaleOffset(BaseMap));
        }
        // Map and keyword are set together, so that the shader works with relief only if there is
        // a map for it.
        var relief = source.HasProperty(BumpMap) ? source.GetTexture(BumpMap) : null;
        twin.SetTexture(BumpMap, relief);
        twin.SetKeyword("_NORMALMAP", relief != null);
        if (relief != null) CopyFloat(source, twin, BumpScale);

        // The keyword decides: a source that has an emission map or colour but the keyword off
        // gets a twin that does not glow.
        bool shines = source.IsKeywordEnabled("_EMISSION");
        twin.SetKeyword("_EMISSION", shines);
        if (shines && source.HasProperty(EmissionMap)) twin.SetTexture(EmissionMap, source.GetTexture(EmissionMap));
        if (shines && source.HasProperty(EmissionColor)) twin.SetColor(EmissionColor, source.GetColor(EmissionColor));

        CopyFloat(source, twin, Smoothness);
        // A fixed dark grey instead of a value from the source, which keeps highlights weak on
        // every twin.
        if (twin.HasProperty(SpecColor)) twin.SetColor(SpecColor, new Vector4(0.2f, 0.2f, 0.2f, 1));
        if (twin.HasProperty(SmoothnessSource)) twin.SetFloat(SmoothnessSource, 0);

        bool isClipped = IsOn(source, AlphaClip);
        twin.SetFloat(AlphaClip, isClipped ? 1 : 0);
        CopyFloat(source, twin, Cutoff);
        twin.SetKeyword("_ALPHATEST_ON", isClipped);
        // These are only the numbers; the matching keywords are set separately below, from the
        // same source, so that the two agree.
        foreach (var property in blending) CopyFloat(source, twin, property);
        twin.SetKeyword("_SURFACE_TYPE_TRANSPARENT", IsOn(source, Surface));
        twin.SetKeyword("_ALPHAPREMULTIPLY_ON", source.IsKeywordEnabled("_ALPHAPREMULTIPLY_ON"));
        twin.RenderQueue = source.RenderQueue;
    }

    /// <summary>
    /// Switches are stored as floats, so 1 is on, while 0 or a missing property is off.
    /// </summary>
    static bool IsOn(Material source, PropertyId property) => source.HasProperty(property) && source.GetFloat(property) > 0.5f;

    static void CopyFloat(Material source, Material twin, PropertyId property)
    {
        // Both shaders must have the property; otherwise the twin keeps its own default.
        if (source.HasProperty(property) && twin.HasProperty(property)) twin.SetFloat(property, source.GetFloat(property));
    }
}
