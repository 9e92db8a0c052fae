/*
 * Keeps one material per group of surfaces and brings it in line with the car's paint values.
 * Initialize builds the groups, and the MaterialOf methods then hand their materials to parts, so
 * that a repaint changes the material and not the parts. Started follows the paint values; each
 * change runs RestoreLinks and then ApplyVisualProperties, which calls Apply for the groups whose
 * paint differs from what was last written. Liveries and loaded patterns are not part of that
 * comparison, so they must clear lastAppliedValid first.
 */
using System.Numerics;
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Objects;
using Kestrava.Game.CarLooks.Paint;
using Kestrava.Game.CarValues;
using Kestrava.Game.Driving;

namespace Kestrava.Game.CarLooks;

public enum RendererGroupType { Paint, Rim, Caliper, Window, Exterior, Interior, Leather }

/// <summary>The pages of the paint shop. For a group with <see cref="None"/>, its type decides.</summary>
public enum PaintCategory { None, Body, Wheels, Interior, Custom }

/// <summary>Surfaces of a car that are painted together. Paint slot i of the car's values belongs to group i.</summary>
public sealed class RendererGroup
{
    /// <summary>
    /// The key by which materials and paint slots are looked up, so it must be unique among the
    /// groups.
    /// </summary>
    public string GroupName = "";
    public RendererGroupType groupType;
    public PaintCategory category;
    public byte variant; // 1 for the second group of a type: the rear rims
    public Material? sharedMaterial; // of all surfaces in the group

    /// <summary>
    /// The paint last written to the material; it counts only while lastAppliedValid is true.
    /// Clearing that flag forces the group to be written again.
    /// </summary>
    internal PaintData lastApplied;
    internal bool lastAppliedValid;
}

/// <summary>
/// The paint of a car. Each group of surfaces has one material for the car's whole life; parts that are added to the car get their materials here.
/// </summary>
public sealed partial class CarPaintManager : Component
{
    [Needed] public CarManager carManager = null!;
    public RendererGroup[] rendererGroups = [];

    const float GlowStrength = 4;

    /// <summary>
    /// Taken from the Leather1 group in Initialize; Apply and LookFromAfar recognise the cabin by
    /// comparing with it.
    /// </summary>
    Material? interior; // panels and leather in one
    Texture? overlay, windowOverlay;

    /// <summary>True once the groups have their materials.</summary>
    public bool propertiesInitialized { get; private set; }
    public event Action<CarPaintManager>? OnInitialized;

    // ---- life

    /// <summary>In the order of the stock paints, followed by the parts that a player can add and paint separately.</summary>
    public void Initialize() => Initialize(
    [
        New("Paint", RendererGroupType.Paint, CarMaterial.Paint),
        New("Rim", RendererGroupType.Rim, CarMaterial.Rim),
        New("Caliper", RendererGroupType.Caliper, CarMaterial.Caliper),
        New("Leather1", RendererGroupType.Leather, CarMaterial.Interior),
        New("Window", RendererGroupType.Window, CarMaterial.Window),
        New("Interior1", RendererGroupType.Interior, CarMaterial.Interior),
        New("RimRear", RendererGroupType.Rim, CarMaterial.Rim, variant: 1),
        .. CustomPaintParts.OrderedKeys.Select(static key =>
            New(CustomPaintParts.GroupOf(key), RendererGroupType.Exterior, CarMaterial.Paint, PaintCategory.Custom)),
    ]);

    /// <summary>
    /// The order of the groups is the order of the paint slots, so moving one would give existing
    /// paints to other surfaces.
    /// </summary>
    public void Initialize(params RendererGroup[] groups)
    {
        rendererGroups = groups;
        interior = Find("Leather1")?.sharedMaterial;
        // The panels must share the leather's material, because MaterialOf gives the whole cabin
        // that one. With a material of their own, Apply would treat them as bodywork and their
        // colour would not show.
        if (Find("Interior1") is { } panels) panels.sharedMaterial = interior;
        // Set before the event, so that a handler can already call ApplyVisualProperties with
        // effect.
        propertiesInitialized = true;
        OnInitialized?.Invoke(this);
    }

    static RendererGroup New(string name, RendererGroupType type, string material, PaintCategory category = PaintCategory.None, byte variant = 0)
    {
        var group = new RendererGroup
        {
            GroupName = name, groupType = type, category = category, variant = variant,
            sharedMaterial = new(CarMaterial.ShaderOf(material), name),
        };
        if (category == PaintCategory.None) group.category = GetGroupCategory(group);
        return group;
    }

    protected override void Started()
    {
        carManager.carValuesManager.Follow(this, CarValuesManager.PAINT_FLAG, _ =>
        {
            // Links come first, because LinkToBody may add paint slots for custom parts, which the
            // next call then paints.
            RestoreLinks();
            ApplyVisualProperties();
        });
    }

    protected override void Destroyed()
    {
        // Only the groups' materials are destroyed; those from Unpainted are shared with other
        // cars.
        foreach (var group in rendererGroups)
            if (group.sharedMaterial != null) group.sharedMaterial.Destroy();
    }

    // ---- which material belongs where

    /// <summary>For a part in the car's own colours.</summary>
    public Material MaterialOf(string subMesh) => subMesh switch
    {
        CarMaterial.Paint => Shared("Paint"),
        CarMaterial.Window => Shared("Window"),
        CarMaterial.Interior => Shared("Leather1"),
        CarMaterial.Rim => Shared("Rim"),
        CarMaterial.Caliper => Shared("Caliper"),
        _ => Unpainted(subMesh),
    };

    /// <summary>
    /// Only the rim itself has a second paint; calipers and the rest are the same in front and
    /// behind.
    /// </summary>
    public Material MaterialOfRim(string subMesh, bool isSecond) => isSecond && subMesh == CarMaterial.Rim ? Shared("RimRear") : MaterialOf(subMesh);

    /// <summary>For a part that is painted separately.</summary>
    public Material MaterialOfCustom(string subMesh, string key) => subMesh == CarMaterial.Paint ? Shared(CustomPaintParts.GroupOf(key)) : MaterialOf(subMesh);

    /// <summary>
    /// Without such a group, as before Initialize, the part gets the plain material that all cars
    /// share. It does not take on paint later unless the caller asks again.
    /// </summary>
    Material Shared(string group) => Find(group)?.sharedMaterial is var material && material != null ? material : Unpainted(CarMaterial.Fixed);
    RendererGroup? Find(string name) => Array.Find(rendererGroups, group => group.GroupName == name);

    static readonly Dictionary<string, Material> unpainted = []; // shared by all cars

    /// <summary>
    /// Creates each material once per sub-mesh name and then reuses it, so a change to the result
    /// shows on all cars.
    /// </summary>
    public static Material Unpainted(string subMesh)
    {
        if (unpainted.TryGetValue(subMesh, out var material) && material != null) return material;
        unpainted[subMesh] = material = new(CarMaterial.ShaderOf(subMesh), subMesh);
        if (subMesh != CarMaterial.Glow) return material;
        material.SetKeyword("_EMISSION", true);
        material.SetColor("_EmissionColor", new(GlowStrength, GlowStrength, GlowStrength, 1));
        return material;
    }

    /// <summary>Materials for a distant car: the body keeps its paint, everything else gets a plain material in its own colour.</summary>
    public FarLook LookFromAfar(Material material)
    {
        // The body returns its live material and so follows later repaints; the other parts below
        // copy their colour at the time of the call.
        if (ReferenceEquals(material, Shared("Paint"))) return new(material, Vector3.One);
        var plain = Unpainted(CarMaterial.Fixed);
        if (ReferenceEquals(material.Shader, Shader.CarGlass)) return new(plain, new(0.03f), Surface.Plastic);
        // The cabin's colours are not in _BaseColor, so the leather's colour stands for the panels
        // too.
        var color = ReferenceEquals(material, interior) ? material.GetColor("_LeatherColor") : material.GetColor("_BaseColor");
        return new(plain, color.AsVector3() * color.AsVector3()); // near enough to linear
    }

    // ---- groups

    public int GetGroupIndexForMaterialName(string? materialName)
    {
        // A copy named "Paint (Instance)" still finds the group "Paint". Null, blank and unknown
        // names give -1, which callers must check.
        string name = (materialName ?? "").Replace(" (Instance)", "").Trim();
        return name.Length == 0 ? -1 : Array.FindIndex(rendererGroups, group => group.GroupName == name);
    }

    /// <summary>
    /// Prefers the first variant, so Rim finds the front rims and not RimRear; if there is none,
    /// any group of the type will do, and -1 means that none exists.
    /// </summary>
    public int GetGroupIndexForType(RendererGroupType type) =>
        GetGroupIndexForType(type, 0) is var front and >= 0 ? front : Array.FindIndex(rendererGroups, group => group.groupType == type);

    public int GetGroupIndexForType(RendererGroupType type, byte variant) =>
        Array.FindIndex(rendererGroups, group => group.groupType == type && group.variant == variant);

    /// <summary>
    /// As an unsigned number a negative index becomes huge, so one comparison rejects both ends.
    /// </summary>
    public bool TryGetGroup(int index, [System.Diagnostics.CodeAnalysis.NotNullWhen(true)] out RendererGroup? group) =>
        (group = (uint)index < (uint)rendererGroups.Length ? rendererGroups[index] : null) is not null;

    public PaintCategory GetGroupCategory(int groupIndex) => TryGetGroup(groupIndex, out var group) ? GetGroupCategory(group) : PaintCategory.None;

    /// <summary>
    /// The group's own category wins over its type's: added parts are Exterior, which would mean
    /// Body, but they belong to Custom, and PaintAbsentParts relies on that.
    /// </summary>
    public static PaintCategory GetGroupCategory(RendererGroup group) =>
        group.category != PaintCategory.None ? group.category : GetDefaultCategory(group.groupType);

    public static PaintCategory GetDefaultCategory(RendererGroupType type) => type switch
    {
        RendererGroupType.Paint or RendererGroupType.Window or RendererGroupType.Exterior => PaintCategory.Body,
        RendererGroupType.Rim or RendererGroupType.Caliper => PaintCategory.Wheels,
        RendererGroupType.Interior or RendererGroupType.Leather => PaintCategory.Interior,
        _ => PaintCategory.None,
    };

    public static string GetCategoryDisplayName(PaintCategory category) => category == PaintCategory.None ? "" : category.ToString();

    // ---- painting

    /// <summary>Updates only the groups whose paint has changed.</summary>
    public void ApplyVisualProperties()
    {
        var values = carManager.carValuesManager;
        if (!propertiesInitialized) return;
        // There may be fewer paints than groups; groups beyond the last paint keep their material
        // as it is.
        int count = Math.Min(values.PaintCount, rendererGroups.Length);
        for (int i = 0; i < count; i++)
        {
            var group = rendererGroups[i];
            var paint = values.GetPaint(i);
            if (group.sharedMaterial == null || group.lastAppliedValid && PaintsEqual(group.lastApplied, paint)) continue;
            (group.lastApplied, group.lastAppliedValid) = (paint, true);
            // The paint is marked as applied before this call, because the callback in
            // ApplyTexture clears the mark; marking afterwards could undo that.
            Apply(group, paint);
        }
    }

    /// <summary>
    /// A missing pattern id equals an empty one, so the two do not cause a repaint or break a link
    /// to the body's paint.
    /// </summary>
    public static bool PaintsEqual(PaintData a, PaintData b) =>
        (a.color, a.material, a.baseMaterial, a.customMaterialId ?? "") == (b.color, b.material, b.baseMaterial, b.customMaterialId ?? "");

    void Apply(RendererGroup group, PaintData paint)
    {
        var material = group.sharedMaterial!;
        var color = paint.color.ToColor();
        // Leather and panels write to one material, so each sets only its own colour and finish
        // and leaves the other's alone.
        if (ReferenceEquals(material, interior))
        {
            material.SetColor(group.groupType == RendererGroupType.Leather ? "_LeatherColor" : "_InteriorColor", color);
            ApplySoftSurfaceFinish(material, group.groupType, paint.material);
            // The material has a single pattern slot, which belongs to the panels; if leather
            // wrote it too, the later group would erase the other's pattern.
            if (group.groupType == RendererGroupType.Interior) ApplyTexture(group, material, paint.customMaterialId);
            return;
        }
        material.SetColor("_BaseColor", color);
        ApplyMaterialTypeProperties(material, paint.material, color);
        // Must follow the general finish, whose values it overrides: metallic goes from 0.08 to
        // 0.9 and lacquer from 1 to 0.3.
        if (group.groupType == RendererGroupType.Rim && paint.material == MaterialType.Gloss) Polish(material);
        bool isWindow = group.groupType == RendererGroupType.Window;
        if (!isWindow) ApplyTexture(group, material, paint.customMaterialId);
        var picture = isWindow ? windowOverlay : group.groupType == RendererGroupType.Paint ? overlay : null; // the livery does not cover wheels or added parts
        // Also called with null, so that a removed livery disappears from the material.
        PutOverlay(material, picture);
    }

    /// <summary>Shows decals over the paint or the glass; null removes them.</summary>
    public static void PutOverlay(Material material, Texture? picture)
    {
        material.SetTexture("_OverlayMap", picture);
        material.SetFloat("_OverlayStrength", picture != null ? 1 : 0);
    }

    /// <summary>Glossy rims look like metal, not like painted bodywork.</summary>
    static void Polish(Material rim)
    {
        rim.SetFloat("_Metallic", 0.9f);
        rim.SetFloat("_Smoothness", 0.72f);
        rim.SetFloat("_ClearCoatStrength", 0.3f);
    }

    void ApplyTexture(RendererGroup group, Material material, string? textureId)
    {
        // An empty id still passes through TryApplyTexture, which takes the previous pattern off,
        // and then there is nothing to load.
        if (TryApplyTexture(material, textureId) || string.IsNullOrEmpty(textureId)) return;
        PaintTextureCache.GetTexture(textureId, loaded =>
        {
            // Loading may end after the car is gone, or fail; in the latter case the plain paint
            // stays.
            if (this == null || loaded == null) return;
            // The paint values are unchanged, so without this the group would be skipped. The
            // repaint reads the current values, so a pattern chosen in the meantime wins over the
            // one just loaded.
            group.lastAppliedValid = false;
            ApplyVisualProperties();
        });
    }

    /// <summary>False, with plain paint, while the pattern is not loaded.</summary>
    internal static bool TryApplyTexture(Material material, string? textureId)
    {
        bool isThere = PaintTextureCache.TryGetTexture(textureId, out var texture);
        material.SetTexture("_BaseMap", texture);
        // Back to 1 without a pattern, so that the tiling of the previous one does not linger.
        float tiling = isThere ? PaintTextureCache.Find(textureId)!.tiling : 1;
        material.SetScaleOffset("_BaseMap", new(tiling, tiling, 0, 0));
        return isThere;
    }

    // ---- liveries

    public Texture? OverlayTexture => overlay;
    public Texture? WindowOverlayTexture => windowOverlay;

    public void SetOverlayTexture(Texture? texture)
    {
        if (ReferenceEquals(texture, overlay)) return;
        overlay = texture;
        // The livery is not part of PaintData, so the comparison would miss it. All groups except
        // windows are written again, although only the body shows it.
        InvalidateAppliedCacheForGroupType(invertWindow: true);
        ApplyVisualProperties();
    }

    public void SetWindowOverlayTexture(Texture? texture)
    {
        if (ReferenceEquals(texture, windowOverlay)) return;
        windowOverlay = texture;
        InvalidateAppliedCacheForGroupType(invertWindow: false);
        ApplyVisualProperties();
    }

    /// <summary>
    /// Does not paint by itself: the group is written at the next ApplyVisualProperties. An index
    /// outside the groups is ignored.
    /// </summary>
    public void InvalidateAppliedCache(int groupIndex)
    {
        if (TryGetGroup(groupIndex, out var group)) group.lastAppliedValid = false;
    }

    /// <summary>
    /// False picks the windows, true everything else. For a body group and true, the test reads
    /// false != true, so the group is cleared.
    /// </summary>
    public void InvalidateAppliedCacheForGroupType(bool invertWindow)
    {
        foreach (var group in rendererGroups)
            if (group.groupType == RendererGroupType.Window != invertWindow) group.lastAppliedValid = false;
    }
}
