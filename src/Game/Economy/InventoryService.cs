using Kestrava.Engine;
using Kestrava.Game.Foundation;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>How ownership of an item works. No item means the stock part.</summary>
public static class InventoryRules
{
    public static OwnershipModel GetBehavior(StoreItem? item) => item?.ownership ?? OwnershipModel.StockDefault;
}

/// <summary>Counts what the player owns. Fitting and removing parts is up to the callers.</summary>
public static class InventoryService
{
    static int batchDepth;
    static bool isDirty;

    public static InventoryData? GetOrCreateInventory(UserDetails? user)
    {
        if (user is null)
        {
            GameLog.Warn("InventoryService: UserDetails is null.");
            return null;
        }
        user.Inventory ??= new();
        LocalSaveDtoDefaults.Apply(user.Inventory);
        return user.Inventory;
    }

    // ---- several changes, one save

    public static void BeginBatch() => batchDepth++;

    public static void EndBatch()
    {
        if (batchDepth < 1 || --batchDepth > 0 || !isDirty) return;
        isDirty = false;
        UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);
    }

    public static void SaveOrMarkDirty(UserDetails user)
    {
        if (batchDepth > 0) isDirty = true;
        else UserDetailsJsonHandler.SaveUserDetails(user);
    }

    // ---- counting

    /// <summary>Also 0 when the count is below 0, because the player used the same item on two devices.</summary>
    public static int GetCount(StoreItem? item) =>
        item is { id.Length: > 0 } && UserDetails.Instance?.Inventory?.ItemCounts is { } counts ? Math.Max(counts.GetValueOrDefault(item.id), 0) : 0;

    public static bool Has(StoreItem? item, int amount) => amount < 1 || GetCount(item) >= amount;

    public static void Add(StoreItem? item, int amount)
    {
        if (item is { id.Length: > 0 } && amount > 0) Change(item.id, amount);
    }

    public static bool TryConsume(StoreItem? item, int amount)
    {
        if (amount < 1 || !Has(item, amount)) return false;
        Change(item!.id, -amount);
        return true;
    }

    internal static void Change(string itemId, int by)
    {
        if (GetOrCreateInventory(UserDetailsJsonHandler.GetUserDetails()) is not { ItemCounts: var counts } inventory) return;
        counts[itemId] = (int)Math.Min((long)counts.GetValueOrDefault(itemId) + by, int.MaxValue);
        if (itemId.StartsWith(InventoryData.Found, StringComparison.Ordinal)) inventory.AllowFound(itemId);
        if (counts[itemId] == 0) counts.Remove(itemId);
        SaveOrMarkDirty(UserDetails.Instance!);
    }

    // ---- items that the player must first be allowed to buy

    public static bool IsPreOwned(StoreItem? item) =>
        item is { scope: StoreScope.Global } && UserDetails.Instance?.Inventory?.PreOwnedGlobalItemIds?.Contains(item.id) == true;

    public static void GrantPreOwned(StoreItem? item)
    {
        if (item is not { scope: StoreScope.Global }) return;
        Change(InventoryData.Found + item.id, 1);
        if (batchDepth > 0) UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance); // saved at once, without waiting for the end of the batch
    }

    /// <summary>Whether the item may be fitted to a car now, including after buying it.</summary>
    public static bool CanEquip(StoreItem? item, int playerLevel, string? carId = null)
    {
        if (item is null || item.ownership == OwnershipModel.StockDefault || GetCount(item) > 0) return true;
        return playerLevel >= item.requiredLevel && IsFreeToBuy(item);
    }

    public static bool IsPurchasableWithMoney(StoreItem? item, int playerLevel) =>
        StoreItemDatabase.IsPurchasableWithMoney(item) && playerLevel >= item.requiredLevel && IsFreeToBuy(item);

    static bool IsFreeToBuy(StoreItem item) => !item.requiresPreOwnership || item.scope != StoreScope.Global || IsPreOwned(item);

    static InventoryService() => Statics.ResetWith(ResetStatics);

    static void ResetStatics() => (batchDepth, isDirty) = (0, false);
}
