/*
 * Keeps the player's crate counters, focus cars and next claim times in dictionaries keyed by
 * crate id, and works out from them what a crate costs and whether it can be bought, claimed or
 * opened for an advert. GetOrCreateCrateInventory hangs that inventory on the user's details, and
 * the counts are read through Read. A purchase runs CanPurchase, then the spending, then AddOwned,
 * which saves. A cooldown is stored as the UTC time at which it ends, and TimeUntilNext turns that
 * into a wait. Change and StartCooldown only alter the inventory, so their callers have to save.
 */
using System.Globalization;
using Kestrava.Game.Backend;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy.Crates;

/// <summary>The player's crates: how many there are, what the next one costs, and every way to get one. CrateService.Opening.cs opens them.</summary>
public static partial class CrateService
{
    // ---- what is saved of each crate

    public static CrateInventoryData GetOrCreateCrateInventory() => GetOrCreateCrateInventory(UserDetails.Instance);

    public static CrateInventoryData GetOrCreateCrateInventory(UserDetails? user)
    {
        // Without a user the caller gets an inventory that belongs to nobody: counts read as 0 and
        // writes are lost, so AddOwned, ConsumeOwned and SetFocusCar check for a user first.
        if (user is null) return new();
        user.CrateInventory ??= new();
        LocalSaveDtoDefaults.Apply(user.CrateInventory);
        return user.CrateInventory;
    }

    /// <summary>
    /// Stored counts may be negative (see Change), but callers see 0: a stored -1 reads as 0, as
    /// does a missing entry, a null crate or an empty id.
    /// </summary>
    static int Read(Dictionary<string, int> counts, CrateDefinition? crate) =>
        crate is { id.Length: > 0 } ? Math.Max(counts.GetValueOrDefault(crate.id), 0) : 0;

    public static int GetOwnedCount(CrateDefinition? crate) => Read(GetOrCreateCrateInventory().OwnedCrates, crate);
    public static int GetPityCount(CrateDefinition? crate) => Read(GetOrCreateCrateInventory().PityCountByCrateId, crate);
    public static int GetCashBuysInCycle(CrateDefinition? crate) => Read(GetOrCreateCrateInventory().CashBuysInCycle, crate);
    public static int GetAdOpensUsed(CrateDefinition? crate) => Read(GetOrCreateCrateInventory().AdOpensUsed, crate);

    static void Save() => UserDetailsJsonHandler.SaveUserDetails(UserDetails.Instance);

    // ---- the car that a crate is for

    public static string? GetFocusCarModelId(CrateDefinition? crate)
    {
        if (crate is not { focusSelectedCar: true, id.Length: > 0 }) return null;
        // A stored choice wins over the car selected now; a missing or empty one falls through to
        // it.
        if (GetOrCreateCrateInventory().FocusCarModelIdByCrateId.GetValueOrDefault(crate.id) is { Length: > 0 } chosen) return chosen;
        return EconomyRewardResolver.TryResolveSelectedCarContext(out string selected, out _) ? selected : null;
    }

    public static void SetFocusCar(CrateDefinition? crate, string? carModelId)
    {
        if (crate is not { focusSelectedCar: true, id.Length: > 0 } || string.IsNullOrEmpty(carModelId) || UserDetails.Instance is null) return;
        GetOrCreateCrateInventory().FocusCarModelIdByCrateId[crate.id] = carModelId;
        Save();
    }

    static void StoreFocusSnapshotIfNeeded(CrateDefinition crate, CrateInventoryData inventory)
    {
        if (crate is { focusSelectedCar: true, id.Length: > 0 } && EconomyRewardResolver.TryResolveSelectedCarContext(out string selected, out _))
            inventory.FocusCarModelIdByCrateId[crate.id] = selected;
    }

    /// <summary>The player's car models for which there are body kits to win.</summary>
    public static List<CarScriptableData> GetFocusableCars() =>
    [
        .. (UserDetails.Instance?.OwnedCarKeys ?? []).Select(key => CarJsonHandler.TryParseOwnedCarKey(key, out string model, out _) ? model : "").Distinct()
            .Select(model => CarRegistryHolder.TryGetCarById(model, out var car) ? car : null).OfType<CarScriptableData>()
            .Where(car => car.bodyKitDatabase?.HasNonStockBodyKit() == true),
    ];

    /// <summary>
    /// An unknown model, or a car without store data, is priced as tier F.
    /// </summary>
    public static StoreTier ResolveCarTier(string? carModelId) =>
        CarRegistryHolder.TryGetCarById(carModelId, out var car) ? car.store?.tier ?? StoreTier.F : StoreTier.F;

    // ---- prices

    public static CurrencyAmount GetFocusPrice(CrateDefinition? crate, string? carModelId) => crate?.GetFocusPrice(ResolveCarTier(carModelId)) ?? default;

    /// <summary>
    /// A focus crate is priced by the tier of its car, the others by how many cash buys the current
    /// cycle has seen.
    /// </summary>
    public static CurrencyAmount GetCurrentPrice(CrateDefinition? crate) =>
        crate is null ? default : crate.focusSelectedCar ? GetFocusPrice(crate, GetFocusCarModelId(crate)) : crate.GetPrice(GetCashBuysInCycle(crate));

    /// <summary>A crate for one car cannot be bought when that car is fully upgraded.</summary>
    public static bool CanPurchase(CrateDefinition? crate, out string reason)
    {
        reason = "";
        if (crate is null) reason = "Crate is null.";
        else if (crate.focusSelectedCar)
        {
            // Read falls back to the selected car when the id is null, so the id stays empty only
            // if neither yields a car.
            var state = CrateUserState.Read(GetFocusCarModelId(crate));
            if (state.focusCarModelId.Length == 0) reason = "No focused car selected.";
            else if (!state.HasFocusedCarHeadroom) reason = "Selected car is fully upgraded.";
        }
        // The empty text doubles as the success flag, so a new refusal must set a reason.
        return reason.Length == 0;
    }

    // ---- crates to open later

    public static void AddOwned(CrateDefinition? crate, int amount)
    {
        if (amount < 1 || crate is not { id.Length: > 0 } || UserDetails.Instance is null) return;
        var inventory = GetOrCreateCrateInventory();
        // With -1 stored, adding 1 gives 1 and not 0.
        inventory.OwnedCrates[crate.id] = GetOwnedCount(crate) + amount; // counts from 0 even if crates are owed, so that nobody pays for one and gets none
        StoreFocusSnapshotIfNeeded(crate, inventory);
        Save();
    }

    public static bool ConsumeOwned(CrateDefinition? crate, int amount)
    {
        // A null crate or empty id counts as 0 owned, which is less than the least amount of 1, so
        // crate is not null below.
        if (amount < 1 || UserDetails.Instance is null || GetOwnedCount(crate) < amount) return false;
        Change(GetOrCreateCrateInventory().OwnedCrates, crate!.id, -amount);
        Save();
        return true;
    }

    /// <summary>The count falls below 0 when the player has opened the same crate on two devices, until they get the next one.</summary>
    internal static void Change(Dictionary<string, int> counts, string crateId, int by)
    {
        counts[crateId] = counts.GetValueOrDefault(crateId) + by;
        // Only exact zeros are dropped, as a missing entry reads the same: 1 changed by -1
        // disappears, while 0 changed by -1 stays as -1.
        if (counts[crateId] == 0) counts.Remove(crateId);
    }

    public static bool TryPurchase(CrateDefinition? crate, out string reason)
    {
        // The refusals come before the spending, so a crate for a fully upgraded car takes no
        // money.
        if (!CanPurchase(crate, out reason)) return false;
        if (!GetCurrentPrice(crate).TrySpend())
        {
            reason = "Not enough currency.";
            return false;
        }
        AddOwned(crate, 1);
        return true;
    }

    // ---- free crates, and crates for watching an advert

    internal const string FreeClaim = "crate";

    public static bool TryGetNextOpenUtc(CrateDefinition? crate, out DateTime nextUtc)
    {
        nextUtc = default;
        // A missing or unreadable time returns false, which TimeUntilNext treats as no cooldown. A
        // time without a zone is read as UTC.
        return crate is { id.Length: > 0 }
            && DateTime.TryParse(GetOrCreateCrateInventory().NextFreeClaimUtc.GetValueOrDefault(crate.id), CultureInfo.InvariantCulture,
                DateTimeStyles.AdjustToUniversal | DateTimeStyles.AssumeUniversal, out nextUtc);
    }

    static TimeSpan TimeUntilNext(CrateDefinition? crate)
    {
        var left = TryGetNextOpenUtc(crate, out var next) ? next - APIManager.NetworkUtcNow : default;
        if (left <= TimeSpan.Zero) return TimeSpan.Zero;
        var longest = CooldownOf(crate!);
        // A wait longer than the full cooldown is only corrected once network time is known. With
        // a cooldown of 60 minutes and 3 days left, the cooldown restarts and 60 minutes are
        // returned, so even a question such as CanClaimFree can write the save.
        if (!APIManager.HasNetworkTime || left <= longest) return left;
        StartCooldown(crate!); // the device's clock was ahead when the cooldown began, maybe by years
        Save();
        return longest;
    }

    /// <summary>Takes over the cooldown after the account has claimed a free crate on another device.</summary>
    internal static void GoOnFrom(string crateId, string nextUtc)
    {
        // The time is ignored for an unknown crate, when it is no later than the one stored here,
        // or when it is over two cooldowns away: at 60 minutes, 100 ahead is taken and 130 is not.
        // The ordinal comparison needs nextUtc in the format of ToTimestamp, with text order
        // matching time order.
        if (References.CrateDatabase?.crates.Find(crate => crate.id == crateId) is not { } crate
            || TryGetNextOpenUtc(crate, out var mine) && string.CompareOrdinal(nextUtc, ProgressionTimeUtil.ToTimestamp(mine)) <= 0
            || ProgressionTimeUtil.TimeUntil(nextUtc) > 2 * CooldownOf(crate)) return; // set by a wrong clock
        GetOrCreateCrateInventory().NextFreeClaimUtc[crateId] = nextUtc;
        Save();
    }

    /// <summary>
    /// Settings of 0 or less count as 1 minute, so a started cooldown has a length.
    /// </summary>
    static TimeSpan CooldownOf(CrateDefinition crate) => TimeSpan.FromMinutes(Math.Max(crate.cooldownMinutes, 1));

    static void StartCooldown(CrateDefinition crate)
    {
        OfflineClock.Keep();
        GetOrCreateCrateInventory().NextFreeClaimUtc[crate.id] = ProgressionTimeUtil.ToTimestamp(APIManager.NetworkUtcNow + CooldownOf(crate));
    }

    public static bool CanClaimFree(CrateDefinition? crate, out TimeSpan remaining)
    {
        remaining = TimeSpan.Zero;
        if (crate is not { freeClaim: true, id.Length: > 0 }) return false;
        remaining = TimeUntilNext(crate);
        // False with nothing remaining means that the crate is not a free one; false with time
        // remaining means that the player has to wait.
        return remaining == TimeSpan.Zero;
    }

    public static bool TryGetCooldownRemaining(CrateDefinition? crate, out TimeSpan remaining)
    {
        // A crate with neither flag reports no wait, even if a time is stored for it.
        remaining = crate is { freeClaim: true } or { adOnlyCooldown: true } ? TimeUntilNext(crate) : TimeSpan.Zero;
        return remaining > TimeSpan.Zero;
    }

    public static bool IsAdOnlyCooldownActive(CrateDefinition? crate) => TimeUntilNext(crate) > TimeSpan.Zero;

    public static bool CanAdOpen(CrateDefinition? crate)
    {
        if (crate is not { adOpenEnabled: true }) return false;
        // The cooldown alone decides for these crates; the advert limit is not looked at.
        if (crate.adOnlyCooldown) return !IsAdOnlyCooldownActive(crate);
        // A limit below 1 means no limit. With a limit of 3, a player who has used 2 may open
        // another, and one who has used 3 may not.
        return crate.adOpenLimitPerCooldown < 1 || GetAdOpensUsed(crate) < crate.adOpenLimitPerCooldown;
    }
}
