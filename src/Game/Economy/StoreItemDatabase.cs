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

    /// <summary>Items that a player unlocks by rising from one level to another, sorted by level.</summary>
    public void GetUnlocksBetweenLevels(int oldLevel, int newLevel, List<StoreItem> results)
    {
        results.Clear();
        if (oldLevel >= newLevel) return;
        for (int i = FindFirstUnlockAboveLevel(oldLevel); i < levelUnlockItems!.Count && levelUnlockItems[i].requiredLevel <= newLevel; i++)
            results.Add(levelUnlockItems[i]);
    }

    /// <summary>
    /// The newly unlocked items to tell the player about: only those that they can buy from now on and that fit one of their cars. The most valuable come
    /// first, then those of the highest level.
    /// </summary>
    /// <param name="looksAtCars">leaves out what all the player's cars wear already; reading their saves takes longer than a frame</param>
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

    /// <summary>False for what all the player's cars wear already, and for car models that they own.</summary>
    static bool IsNew(StoreItem item, CrateUserState player, bool looksAtCars) => item.category switch
    {
        StoreCategory.Car => !player.ownedModelIds.Contains(item.id["Car/".Length..]),
        StoreCategory.PaintFinish or StoreCategory.PaintTexture => true, // there is always something else to paint with it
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

    /// <summary>If two items have the same id, the later one counts.</summary>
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
