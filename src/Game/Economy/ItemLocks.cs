using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>Why a player cannot have an item yet.</summary>
public enum ItemLockBadge { None, LevelLocked, CrateLocked, SequentialLocked }

public static class ItemLocks
{
    public static int GetPlayerLevel() => UserDetails.Instance is { } details ? ProgressionManager.GetLevelForXp(details.Progress.Xp) : 0;

    /// <summary>Owned items are never locked.</summary>
    public static ItemLockBadge ResolveLockBadge(StoreItem? item) =>
        item is null or { ownership: OwnershipModel.StockDefault } || InventoryService.GetCount(item) > 0
            ? ItemLockBadge.None : ResolveStoreLockBadge(item, GetPlayerLevel());

    /// <summary>For buying another one: items that the player owns can be locked too.</summary>
    public static ItemLockBadge ResolveStoreLockBadge(StoreItem item, int playerLevel)
    {
        bool isToBeFound = item is { scope: StoreScope.Global, requiresPreOwnership: true } or { acquisition: StoreAcquisition.Crate, price: 0 };
        if (isToBeFound && !InventoryService.IsPreOwned(item)) return ItemLockBadge.CrateLocked;
        return !EconomyDebugOptions.DisableLevelLocks && playerLevel < item.requiredLevel ? ItemLockBadge.LevelLocked : ItemLockBadge.None;
    }
}
