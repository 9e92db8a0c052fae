using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Catalogues;

/// <summary>A photo of each car model, as the address of a picture. If a car has two, the later one counts.</summary>
public sealed class CarPhotoDatabase
{
    public sealed record Entry(string? carId, string? photo);

    public List<Entry?> entries = [];
    Dictionary<string, string>? byCar;

    public string? GetPhoto(string? carId)
    {
        if (byCar is null) RebuildLookup();
        return byCar!.GetValueOrDefault(carId ?? "");
    }

    public string? GetPhoto(CarScriptableData? car) => GetPhoto(car?.carId);

    /// <summary>The photo of the car that an item sells.</summary>
    public string? GetPhotoForStore(StoreItem? store)
    {
        if (store is null) return null;
        foreach (var car in CarRegistryHolder.GetCarList())
            if (car is not null && car.store == store) return GetPhoto(car);
        return null;
    }

    /// <summary>What to show for any item: cars have photos, body kits pictures of their own.</summary>
    public static string? ResolveStoreIcon(StoreItem? item) => item?.category switch
    {
        StoreCategory.Car => References.CarPhotoDatabase?.GetPhotoForStore(item) ?? item.icon,
        StoreCategory.BodyKit => References.BodyKitIconDatabase?.GetIcon(item) ?? item.icon,
        _ => item?.icon,
    };

    internal void RebuildLookup()
    {
        byCar = new(entries.Count, StringComparer.Ordinal);
        foreach (var entry in entries)
            if (entry is { carId.Length: > 0, photo: not null }) byCar[entry.carId] = entry.photo;
    }
}

/// <summary>Pictures of body kits, by the id of their store item.</summary>
public sealed class BodyKitIconDatabase
{
    public sealed record Entry(string? storeId, string? icon);

    public List<Entry?> entries = [];
    Dictionary<string, string>? byItem;

    public string? GetIcon(string? storeId)
    {
        if (byItem is null) RebuildLookup();
        return byItem!.GetValueOrDefault(storeId ?? "");
    }

    public string? GetIcon(StoreItem? store) => GetIcon(store?.id);

    internal void RebuildLookup()
    {
        byItem = new(entries.Count, StringComparer.Ordinal);
        foreach (var entry in entries)
            if (entry is { storeId.Length: > 0, icon: not null }) byItem[entry.storeId] = entry.icon;
    }
}
