using Kestrava.Engine.Content;
using Kestrava.Engine.Drawing;
using Kestrava.Game.CarValues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.CarLooks.Paint;

public enum PaintTextureType { Exterior, Interior, Both, ExteriorAndRim }

/// <summary>A pattern over the paint, which shows through where the pattern has holes. Saved cars refer to it by its id of at most 8 characters.</summary>
public sealed class PaintTextureItem : StoreItem
{
    public string textureReference = ""; // address of its picture
    public PaintTextureType textureType;
    public float tiling = 1; // how often it repeats over the texture space of a car
    public NetworkColor defaultColor; // suggested with the pattern; if there is none, the player's colour stays
}

/// <summary>Decides on which surfaces of a car a pattern can be used.</summary>
public static class PaintTextureCompatibility
{
    public static bool IsCompatible(PaintTextureType textureType, RendererGroupType groupType) => textureType switch
    {
        PaintTextureType.Exterior => groupType is RendererGroupType.Paint or RendererGroupType.Exterior,
        PaintTextureType.Interior => groupType == RendererGroupType.Interior,
        PaintTextureType.Both => groupType is RendererGroupType.Paint or RendererGroupType.Exterior or RendererGroupType.Interior,
        PaintTextureType.ExteriorAndRim => groupType is RendererGroupType.Paint or RendererGroupType.Exterior or RendererGroupType.Rim,
        _ => false,
    };
}

public sealed class PaintTextureDatabase
{
    public List<PaintTextureItem> textures = [];

    public PaintTextureItem? GetTextureItem(string? id) => textures.Find(texture => texture.id == id);
    public List<PaintTextureItem> GetTexturesByCategory(PaintTextureType type) => textures.FindAll(texture => texture.textureType == type);

    public List<PaintTextureItem> GetTexturesForGroup(RendererGroupType group) =>
        textures.FindAll(texture => PaintTextureCompatibility.IsCompatible(texture.textureType, group));
}

/// <summary>A finish on sale.</summary>
public sealed class PaintFinishItem : StoreItem
{
    public MaterialType materialType;
}

public sealed class PaintFinishDatabase
{
    public List<PaintFinishItem> finishes = [];

    public IReadOnlyList<PaintFinishItem> Finishes => finishes;
    public PaintFinishItem? GetFinish(MaterialType materialType) => finishes.FindLast(finish => finish.materialType == materialType);
}

/// <summary>Every pattern is loaded once, for all cars, and stays.</summary>
public static class PaintTextureCache
{
    static readonly Dictionary<string, AssetHandle<Texture>> loads = [];

    public static PaintTextureItem? Find(string? textureId) =>
        string.IsNullOrEmpty(textureId) ? null : References.PaintTextureDatabase?.GetTextureItem(textureId);

    /// <summary>Never starts loading, so it can be called at any time.</summary>
    public static bool TryGetTexture(string? textureId, out Texture? texture)
    {
        texture = Find(textureId) is { } item && loads.TryGetValue(item.id, out var load) ? load.Result : null;
        return texture != null;
    }

    /// <summary>Calls back with null if the texture does not exist.</summary>
    public static void GetTexture(string? textureId, Action<Texture?>? onLoaded = null)
    {
        if (Find(textureId) is not { } item)
        {
            onLoaded?.Invoke(null);
            return;
        }
        if (!loads.TryGetValue(item.id, out var load)) loads[item.id] = load = Assets.Load<Texture>(item.textureReference);
        if (load.IsDone) onLoaded?.Invoke(load.Result);
        else if (onLoaded is not null) load.Completed += done => onLoaded(done.Result);
    }

    public static void Preload(IEnumerable<PaintTextureItem> items)
    {
        foreach (var item in items) GetTexture(item.id);
    }

    public static void Clear() => loads.Clear();
}
