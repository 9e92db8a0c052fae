/*
 * Repairs loaded records in place, with one overload for each type of record. Only null members
 * are replaced, so existing values stay and a second call changes nothing more. The overload for
 * user details creates its nested records first and then passes three of them on to their own
 * overloads. A null record is accepted and stays null, which leaves it to the caller to create
 * one.
 */
using Kestrava.Game.Economy;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Saves;

/// <summary>Puts new records and lists where a loaded file says "null", because the game relies on them.</summary>
public static class LocalSaveDtoDefaults
{
    public static void Apply(GameSettingsData? settings)
    {
        // A missing key keeps the property's initial list, but an explicit null in the text
        // overwrites it.
        if (settings is not null) settings.QualityOverrides ??= [];
    }

    /// <summary>
    /// The nested records are only created here; members inside existing ones are not examined.
    /// </summary>
    public static void Apply(ProgressionSaveData? data)
    {
        if (data is null) return;
        data.Statistics ??= new();
        data.CompletedQuickTasks ??= [];
        data.SkillLevels ??= [];
        data.UnlockedAchievements ??= [];
        data.DailyRewards ??= new();
        data.WatchRewards ??= new();
    }

    public static void Apply(UserDetails? details)
    {
        if (details is null) return;
        details.Account ??= new();
        details.Progress ??= new();
        details.Data ??= new();
        details.Inventory ??= new();
        details.CrateInventory ??= new();
        // Ordinal comparison keeps keys apart that differ only in case, as the converter for sets
        // of texts does when reading.
        details.OwnedCarKeys ??= new(StringComparer.Ordinal);
        details.ReleasedCarKeys ??= new(StringComparer.Ordinal);
        details.Books ??= new(StringComparer.Ordinal);
        details.OpenDeals ??= [];
        details.KnownSales ??= new(StringComparer.Ordinal);
        details.OpenStakes ??= [];
        details.UnseenEnds ??= [];
        details.OpenPrizes ??= [];
        details.SelectedCharacterRegionColors ??= [];
        details.BookedNotificationIds ??= [];
        details.PaidClaims ??= [];
        // These calls must follow the assignments above, so that records created just now are
        // completed too.
        Apply(details.Data);
        Apply(details.Inventory);
        Apply(details.CrateInventory);
    }

    public static void Apply(PlayerData? data)
    {
        if (data is null) return;
        data.CollectedGiftIds ??= new(StringComparer.Ordinal);
        data.CollectedCollectibleIds ??= new(StringComparer.Ordinal);
        data.CompletedCollectibleSetIds ??= new(StringComparer.Ordinal);
        data.PaidTrapStars ??= new(StringComparer.Ordinal);
        data.OfflineEventsWon ??= new(StringComparer.Ordinal);
        data.ClaimedSocialFollows ??= new(StringComparer.Ordinal);
        data.BestSpeedTrapKph ??= [];
        data.BestJumpTrapDm ??= [];
        data.OfflineEventBestStars ??= [];
        data.SavedColors ??= [];
    }

    public static void Apply(InventoryData? inventory)
    {
        if (inventory is null) return;
        inventory.ItemCounts ??= new(StringComparer.Ordinal);
        inventory.PreOwnedGlobalItemIds ??= new(StringComparer.Ordinal);
        // TryAdd leaves existing counts alone: an item counted 3 times stays at 3, and one without
        // a count gets 1, however often the save is loaded. Both collections must exist by now.
        foreach (string item in inventory.PreOwnedGlobalItemIds) inventory.ItemCounts.TryAdd(InventoryData.Found + item, 1); // older saves did not count them
    }

    public static void Apply(CrateInventoryData? inventory)
    {
        if (inventory is null) return;
        inventory.OwnedCrates ??= [];
        inventory.NextFreeClaimUtc ??= [];
        inventory.AdOpensUsed ??= [];
        inventory.PityCountByCrateId ??= [];
        inventory.CashBuysInCycle ??= [];
        inventory.FocusCarModelIdByCrateId ??= [];
    }
}
