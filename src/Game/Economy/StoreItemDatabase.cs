using System.Diagnostics.CodeAnalysis;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>Every store item of the game: by id, by kind, and by the level that unlocks it.</summary>
public sealed class StoreItemDatabase
{
    public List<StoreItem?> items = [];
    Dictionary<string, StoreItem>? idToItemIndex;
    List<StoreItem>? levelUnlockItems;

    public IReadOnlyList<StoreItem?> Items => items;
    public IEnumerable<StoreItem> GetCrateEligible => GetByAcquisition(StoreAcquisition.Crate);
    public IEnumerable<StoreItem> GetEventItems => GetByAcquisition(StoreAcquisition.Event);

    public StoreItem? GetById(string? id) => TryGetById(id, out var item) ? item : null;

    public bool TryGetById(string? id, [NotNullWhen(true)] out StoreItem? item)
    {
        if (idToItemIndex is not { Count: > 0 }) RebuildIndex();
        return idToItemIndex!.TryGetValue(id ?? "", out item);
    }

    public IEnumerable<StoreItem> GetByCategory(StoreCategory category) => items.OfType<StoreItem>().Where(item => item.category == category);
    public IEnumerable<StoreItem> GetByScope(StoreScope scope) => items.OfType<StoreItem>().Where(item => item.scope == scope);
    public IEnumerable<StoreItem> GetByAcquisition(StoreAcquisition way) => items.OfType<StoreItem>().Where(item => item.acquisition == way);

    public static bool IsPurchasableWithMoney([NotNullWhen(true)] StoreItem? item) => item is { price: > 0 };

    /// <summary>What a player gains who rises from one level to another, in the order of the levels.</summary>
    public void GetUnlocksBetweenLevels(int oldLevel, int newLevel, List<StoreItem> results)
    {
        results.Clear();
        if (oldLevel >= newLevel) return;
        for (int i = FindFirstUnlockAboveLevel(oldLevel); i < levelUnlockItems!.Count && levelUnlockItems[i].requiredLevel <= newLevel; i++)
            results.Add(levelUnlockItems[i]);
    }

    /// <summary>
    /// What a player reads of it: only what he can have from now on, the most valuable first, then the newest. Some lie in crates alone, some fit none of
    /// his cars.
    /// </summary>
    /// <param name="looksAtCars">leaves out what all his cars wear; their saves take longer to read than a frame on the road lasts</param>
    public List<StoreItem> FindNews(int oldLevel, int newLevel, bool looksAtCars = true)
    {
        var news = new List<StoreItem>();
        GetUnlocksBetweenLevels(oldLevel, newLevel, news);
        CarScriptableData[] cars = [.. (UserDetails.Instance?.OwnedCarKeys ?? []).Select(CarJsonHandler.FindModel).OfType<CarScriptableData>()];
        var player = CrateUserState.Read(null);
        return [.. news.Where(item => InventoryService.GetCount(item) == 0 && ItemLocks.ResolveStoreLockBadge(item, newLevel) == ItemLockBadge.None
                && Array.Exists(cars, car => CarSpecificCosmeticIndex.Fits(item, car)) && IsNew(item, player, looksAtCars))
            .OrderByDescending(static item => item.GetItemValue()).ThenByDescending(static item => item.requiredLevel)];
    }

    /// <summary>Not what his cars have worn since they came from the factory, nor a car that he has bought from a friend.</summary>
    static bool IsNew(StoreItem item, CrateUserState player, bool looksAtCars) => item.category switch
    {
        StoreCategory.Car => !player.ownedModelIds.Contains(item.id["Car/".Length..]),
        StoreCategory.PaintFinish or StoreCategory.PaintTexture => true, // one of them serves all that he paints
        _ => !looksAtCars || player.CanWearAnother(item),
    };

    public int FindFirstUnlockAboveLevel(int level)
    {
        if (levelUnlockItems is null) RebuildIndex();
        int low = 0, high = levelUnlockItems!.Count;
        while (low < high)
        {
            int middle = (low + high) / 2;
            if (levelUnlockItems[middle].requiredLevel > level) high = middle;
            else low = middle + 1;
        }
        return low;
    }

    /// <summary>Of two items with one id the later counts.</summary>
    public void RebuildIndex()
    {
        idToItemIndex = new(StringComparer.Ordinal);
        levelUnlockItems = [];
        foreach (var item in items ??= [])
        {
            if (item is { id.Length: > 0 }) idToItemIndex[item.id] = item;
            if (item is { requiredLevel: > 0 }) levelUnlockItems.Add(item);
        }
        levelUnlockItems.Sort(static (a, b) =>
            a.requiredLevel != b.requiredLevel ? a.requiredLevel.CompareTo(b.requiredLevel)
            : a.category != b.category ? a.category.CompareTo(b.category)
            : string.CompareOrdinal(a.displayName, b.displayName));
    }
}
