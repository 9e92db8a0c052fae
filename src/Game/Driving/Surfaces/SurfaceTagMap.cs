using Kestrava.Engine.Drawing;

namespace Kestrava.Game.Driving.Surfaces;

/// <summary>
/// Maps each material of the baked world to a type of ground. Triangles keep their material, so a wheel detects the exact edge of a road. Some materials
/// are listed here, others are recognised by their name, and the rest has no tag.
/// </summary>
public static class SurfaceTagMap
{
    static readonly Dictionary<Surface, string> terrainLayerTags = new()
    {
        [Surface.Line] = GroundTags.Asphalt, [Surface.Manhole] = GroundTags.Asphalt, [Surface.Pavement] = GroundTags.Asphalt,
        [Surface.Kerb] = GroundTags.Asphalt, [Surface.RaceKerb] = GroundTags.Asphalt,
        [Surface.Field] = GroundTags.Grass, [Surface.Gravel] = GroundTags.Ground, [Surface.Verge] = GroundTags.Ground, [Surface.Stone] = GroundTags.Rock,
    };

    static readonly (string Part, string Tag)[] knownNames = // the first that fits counts
    [
        ("asphalt", GroundTags.Asphalt), ("concrete", GroundTags.Asphalt), ("road", GroundTags.Asphalt),
        ("rock", GroundTags.Rock), ("cliff", GroundTags.Rock), ("sand", GroundTags.Sand), ("grass", GroundTags.Grass),
        ("dirt", GroundTags.Ground), ("soil", GroundTags.Ground), ("mud", GroundTags.Ground),
    ];

    static readonly string?[] byLayer = [.. Enum.GetValues<Surface>().Select(
        layer => terrainLayerTags.GetValueOrDefault(layer) ?? (TryGetKnownLayerTag(layer.ToString(), out string tag) ? tag : null))];

    public static bool HasTagForTerrainLayer(Surface layer) => byLayer[(int)layer] is not null;

    /// <summary>Materials without a tag count as open terrain.</summary>
    public static string GetTagForTerrainLayer(Surface layer) => byLayer[(int)layer] ?? GroundTags.Terrain;

    public static bool TryGetKnownLayerTag(string layerName, out string tag)
    {
        tag = Array.Find(knownNames, known => layerName.Contains(known.Part, StringComparison.OrdinalIgnoreCase)).Tag ?? "";
        return tag.Length > 0;
    }
}
