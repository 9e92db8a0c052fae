namespace Kestrava.Engine.Drawing;

/// <summary>The game's shaders.</summary>
public sealed partial class Shader
{
    const int Opaque = 2000, Transparent = 3000;
    static readonly string[] qualityKeywords = ["_SHADER_QUALITY_LOW", "_SHADER_QUALITY_MEDIUM"];

    static readonly ShaderProperty[] litProperties =
    [
        Color("_BaseColor"), Map("_BaseMap"), Map("_BumpMap"), Number("_BumpScale", 1), Color("_EmissionColor", 0), Map("_EmissionMap"),
        Number("_Smoothness", 0.5f), Number("_Metallic", 0), Number("_Cutoff", 0.5f), Number("_AlphaClip", 0), Number("_Surface", 0),
        Number("_Blend", 0), Number("_SrcBlend", 1), Number("_DstBlend", 0), Number("_ZWrite", 1), Number("_Cull", 0),
    ];

    static readonly string[] litKeywords = [.. qualityKeywords, "_NORMALMAP", "_EMISSION", "_ALPHATEST_ON", "_ALPHAPREMULTIPLY_ON",
        "_SURFACE_TYPE_TRANSPARENT"];

    /// <summary>For nearly all man-made things. Each vertex stores its surface; the material adds colour, maps and glow.</summary>
    public static readonly Shader Lit = new("Lit", "scene", ["THINGS"], Opaque, litKeywords, litProperties);

    /// <summary>For houses and things, without reflections and highlights. Replaces their shaders at the lowest quality.</summary>
    public static readonly Shader SimpleLit = new("Simple Lit", "scene", ["SIMPLE", "THINGS", "WALLS"], Opaque, litKeywords,
        [.. litProperties, Color("_SpecColor", 0), Number("_SmoothnessSource", 0)]);

    /// <summary>Houses: plaster, windows with their lights, shops.</summary>
    public static readonly Shader Walls = new("Walls", "scene", ["WALLS"], Opaque, qualityKeywords);

    public static readonly Shader Road = new("Road", "scene", ["ROAD"], Opaque, qualityKeywords);
    public static readonly Shader Leaves = new("Leaves", "scene", ["LEAVES"], 2450, qualityKeywords);
    /// <summary>
    /// The ground, blended from up to sixteen layers. Each has colours, a relief and a mask, which says how it blends with its neighbours and how dark its
    /// hollows are. All maps are in the texture array of <see cref="Grain"/>; a layer's keywords say which of them are read.
    /// </summary>
    public static readonly Shader Land = new("Land", "scene", ["LAND"], Opaque,
        [.. qualityKeywords, .. LayerNames("_LYRX_LAYER_{0}_NORMAL"), .. LayerNames("_LYRX_LAYER_{0}_MASK")],
        [Number("_LYRX_Layer_Count", GroundLayers), .. LayerMaps("_LYRX_Layer_{0}_NormalMap"), .. LayerMaps("_LYRX_Layer_{0}_Mask")]);

    internal const int MostLayers = 16, GroundLayers = 8, FirstNormalKeyword = 2, FirstMaskKeyword = FirstNormalKeyword + MostLayers;

    static IEnumerable<string> LayerNames(string format) =>
        Enumerable.Range(0, MostLayers).Select(i => string.Format(System.Globalization.CultureInfo.InvariantCulture, format, i));

    static IEnumerable<ShaderProperty> LayerMaps(string format) =>
        LayerNames(format).Select(static (name, i) => new ShaderProperty(name, PropertyKind.Layer, Picture: i < GroundLayers ? new(1, 1, null, name) : null));
    /// <summary>The same ground with its colours only.</summary>
    public static readonly Shader SimpleLand = new("Simple Land", "scene", ["LAND", "SIMPLE"], Opaque, qualityKeywords);

    public static readonly Shader Water = new("Water", "scene", ["WATER"], Opaque, qualityKeywords);

    /// <summary>Window panes and lamp covers, drawn last, over what is behind them.</summary>
    public static readonly Shader Glass = new("Glass", "scene", ["THINGS", "GLASS", "CLEAR"], Transparent, qualityKeywords,
        Color("_BaseColor"));

    static readonly ShaderProperty[] paintProperties =
    [
        Color("_BaseColor"), Map("_BaseMap"), Map("_OverlayMap"), Number("_OverlayStrength", 0),
        Number("_Metallic", 0.08f), Number("_Smoothness", 0.99f), Number("_ClearCoatStrength", 1), Number("_ClearCoatSmoothness", 0.99f),
        Number("_MicroflakeStrength", 0.14f), Number("_AngleShiftStrength", 0), Number("_AngleShiftPower", 4),
        Number("_AngleShiftSheenStrength", 0),
        Color("_AngleShiftColorMid"), Color("_AngleShiftColorEdge"), Number("_GrimeStrength", 0), Number("_ScratchStrength", 0),
    ];

    /// <summary>All painted surfaces of a car. Its UVs are positions in the car's livery.</summary>
    public static readonly Shader CarPaint = new("Car Paint", "scene", ["PAINT"], Opaque, qualityKeywords, paintProperties);

    /// <summary>The windows of a car: tinted, frosted or mirrors, with stickers.</summary>
    public static readonly Shader CarGlass = new("Car Glass", "scene", ["PAINT", "GLASS", "CLEAR"], Transparent, qualityKeywords,
        paintProperties);

    /// <summary>A car's seats and panels: two groups with a colour and a finish (smoothness, metal) each, and a pattern on the panels.</summary>
    public static readonly Shader CarInterior = new("Car Interior", "scene", ["THINGS", "INTERIOR"], Opaque, qualityKeywords,
        [.. litProperties, Color("_InteriorColor"), Color("_LeatherColor"),
            Vector("_InteriorFinish", new(0.25f, 0, 0, 0)), Vector("_LeatherFinish", new(0.35f, 0, 0, 0))]);

    /// <summary>People in their clothes; see <see cref="PersonSurface"/>.</summary>
    public static readonly Shader Person = new("Person", "scene", ["PERSON"], Opaque, qualityKeywords,
        [.. Enumerable.Range(0, PersonSurface.Regions).Select(region => Color($"_Color{region}"))]);

    /// <summary>Distant people, drawn without faces. Each vertex has its own colour.</summary>
    public static readonly Shader Crowd = new("Crowd", "scene", ["PERSON", "DISTANT"], Opaque, qualityKeywords);

    /// <summary>Colour as it is, without light: lines, markers, flames.</summary>
    public static readonly Shader Unlit = new("Unlit", "unlit", [], Transparent, [], Color("_BaseColor"), Map("_BaseMap"),
        Number("_Additive", 0));

    /// <summary>Smoke, dust and spray: lit by sun and sky, and faded where it touches something.</summary>
    public static readonly Shader Smoke = new("Smoke", "unlit", ["LIT"], Transparent, [], Color("_BaseColor"), Map("_BaseMap"),
        Number("_Additive", 0));

    /// <summary>
    /// Glowing shapes in the air or on the road. <see cref="Drawable.Numbers"/> chooses the pattern, how much of it is visible, and its bursting.
    /// </summary>
    public static readonly Shader Hologram = new("Hologram", "hologram", [], Transparent - 10, []);

    /// <summary>The navigation's strip of arrows on the road, which moves along with the car.</summary>
    public static readonly Shader RoadLine = new("Road Line", "roadline", [], Transparent + 10, [], Color("_BaseColor"), Vector("_Focus"),
        Vector("_Fade"), Vector("_Window", new(-0.5f, 0.6666667f, 70, 0.0833333f)), Number("_TilesPerMetre", 1));

    static ShaderProperty Vector(string name, System.Numerics.Vector4 value = default) => new(name, PropertyKind.Vector, value);
    static ShaderProperty Number(string name, float value) => new(name, PropertyKind.Float, new(value));
    static ShaderProperty Color(string name, float value = 1) => new(name, PropertyKind.Color, new(value, value, value, 1));
    static ShaderProperty Map(string name) => new(name, PropertyKind.Texture);
}
