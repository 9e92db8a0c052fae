using Kestrava.Engine.Numbers;
using Kestrava.Game.Backend;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy.Crates;

// Opening a crate: pay, roll, grant. All of it happens within one frame. If the crate cannot be opened, the price is returned.
public static partial class CrateService
{
    const string NotEnough = "Not enough currency.", NoUser = "User data is unavailable.", NoCrate = "Crate is null.";
    public const string HasAll = "You own everything it can contain. It gives money instead.";

    public sealed record CrateOpenResult(
        CrateDefinition crate, CrateRollEngine.CrateRewardView[] rewards, CrateRollEngine.CrateRewardView headlineReward, bool pityTriggered);

    public static CrateRollEngine.CrateDropChanceView[] GetDropChanceViews(CrateDefinition crate) =>
        CrateRollEngine.GetDropChanceViews(crate, CrateUserState.Read(GetFocusCarModelId(crate)));

    /// <summary>Every way to open a crate ends here.</summary>
    public static bool RollAndGrant(CrateDefinition crate, out CrateOpenResult? result, out string reason)
    {
        (result, reason) = (null, "");
        var state = CrateUserState.Read(GetFocusCarModelId(crate));
        var certainCar = CrateRollEngine.FindCertainCar(crate, state); // as the player was told; after the roll there may be no such car left to win
        var rewards = new List<CrateRollEngine.CrateRewardView>();
        CrateRollEngine.Roll(crate, state, rewards);
        bool hasPity = ApplyPity(crate, state, certainCar, rewards, out bool resetCounter);
        var granted = RewardService.GrantAll([.. rewards.Select(view => view.reward)], showPopup: false);
        resetCounter &= granted.Count == rewards.Count; // a guaranteed car may not have been granted, for example because the disk is full
        rewards.RemoveAll(view => !granted.Remove(view.reward)); // show only what was granted
        if (rewards.Count == 0)
        {
            reason = "No eligible rewards found.";
            return false;
        }
        UpdatePityCounter(crate, resetCounter);
        result = new(crate, [.. rewards], rewards.MaxBy(view => view.rarity)!, hasPity);
        return true;
    }

    // ---- pity: something good after a series of openings without

    /// <summary>Tier of the car that a series of openings guarantees, shown before the player pays. Null: something else of that value is guaranteed.</summary>
    public static StoreTier? FindCertainCar(CrateDefinition crate) => CrateRollEngine.FindCertainCar(crate, CrateUserState.Read(null));

    /// <summary>Describes the crate for this player: cars and upgrade tokens are mentioned only while there are any left to win.</summary>
    public static string Describe(CrateDefinition crate, CrateUserState player) => GivesOnlyMoney(crate, player) ? HasAll
        : crate.descriptionWithoutCars.Length > 0 && CrateRollEngine.FindCertainCar(crate, player) is null ? crate.descriptionWithoutCars
        : crate.descriptionWithoutTokens.Length > 0 && HasEveryStep(player) && !Array.Exists(GetDropChanceViews(crate), IsToken)
            ? crate.descriptionWithoutTokens
        : crate.rewardDescription;

    static bool IsToken(CrateRollEngine.CrateDropChanceView line) => line.reward.kind == RewardKind.Token;

    /// <summary>Only the save of the selected car is read: while that one can be upgraded, there are tokens to win.</summary>
    static bool HasEveryStep(CrateUserState player) => player is { ownedModelIds.Count: > 0, HasFocusedCarHeadroom: false };

    static bool GivesOnlyMoney(CrateDefinition crate, CrateUserState player) => !crate.focusSelectedCar && HasEveryStep(player)
        && Array.TrueForAll(GetDropChanceViews(crate), static line => line.reward.kind <= RewardKind.Gem);

    /// <summary>True when the last reward was replaced by a better one.</summary>
    static bool ApplyPity(
        CrateDefinition crate, CrateUserState state, StoreTier? car, List<CrateRollEngine.CrateRewardView> rewards, out bool resetCounter)
    {
        resetCounter = false;
        if (!crate.pityEnabled || crate.pityThreshold <= 0 || rewards.Count == 0) return false;
        resetCounter = rewards.Exists(view => view.rarity >= (car ?? RewardResolver.TierFromValue(crate.pityValue))
            && (car is null || view.reward.kind == RewardKind.Car));
        int count = GetPityCount(crate);
        float chance = car is null ? PityChance(count, crate.pityThreshold)
            : count + 1 >= crate.pityThreshold ? 1 : 0; // a car is worth the whole series of crates
        if (resetCounter || RewardResolver.Luck.NextSingle() >= chance) return false;
        if (!CrateRollEngine.TryRollForcedValue(crate, crate.pityValue, state, out var better)) return false;
        rewards[^1] = better!;
        return resetCounter = true;
    }

    /// <summary>0 up to 60 % of the threshold, then ever more likely, and certain at the threshold.</summary>
    public static float PityChance(int count, int threshold)
    {
        int from = Math.Max(Maths.CeilToInt(0.6f * threshold), 1);
        return count + 1 >= threshold ? 1 : count + 1 < from ? 0 : (count - from + 2) / (float)(threshold - from + 1);
    }

    static void UpdatePityCounter(CrateDefinition crate, bool resetCounter)
    {
        if (!crate.pityEnabled || crate.id.Length == 0 || UserDetails.Instance is null) return;
        GetOrCreateCrateInventory().PityCountByCrateId[crate.id] = resetCounter ? 0 : GetPityCount(crate) + 1;
        Save();
    }

    // ---- a crate that the player owns

    public static bool TryOpen(CrateDefinition? crate, out CrateOpenResult? result, out string reason)
    {
        (result, reason) = (null, "");
        if (crate is null) reason = NoCrate;
        else if (GetOwnedCount(crate) < 1) reason = "You do not own this crate.";
        else if (!ConsumeOwned(crate, 1)) reason = "Failed to consume crate.";
        else if (RollAndGrant(crate, out result, out reason)) return true;
        else AddOwned(crate, 1);
        return false;
    }

    // ---- a crate that is bought and opened at once

    public static bool TryBuyOpen(CrateDefinition? crate, out CrateOpenResult? result, out string reason)
    {
        result = null;
        if (!CanPurchase(crate, out reason)) return false;
        if (UserDetails.Instance is null)
        {
            reason = NoUser;
            return false;
        }
        int bought = GetCashBuysInCycle(crate);
        if (!PayAndOpen(crate!, crate!.focusSelectedCar ? GetCurrentPrice(crate) : crate.GetPrice(bought), out result, out reason)) return false;
        if (crate is { priceCurrency: CurrencyType.Cash, focusSelectedCar: false }) GetOrCreateCrateInventory().CashBuysInCycle[crate.id] = bought + 1;
        Save();
        return true;
    }

    public static bool TryBuyOpenForCar(CrateDefinition? crate, string? carModelId, out CrateOpenResult? result, out string reason)
    {
        if (crate is { focusSelectedCar: true }) SetFocusCar(crate, carModelId);
        return TryBuyOpen(crate, out result, out reason);
    }

    static bool PayAndOpen(CrateDefinition crate, CurrencyAmount price, out CrateOpenResult? result, out string reason)
    {
        (result, reason) = (null, NotEnough);
        if (!price.TrySpend()) return false;
        if (RollAndGrant(crate, out result, out reason)) return true;
        CurrencyManager.RefundCurrency(price.type, price.amount);
        return false;
    }

    // ---- a free crate

    public static bool TryClaimFree(CrateDefinition? crate, out CrateOpenResult? result, out string reason)
    {
        (result, reason) = (null, "");
        var before = Belongings.Now;
        if (crate is null) reason = NoCrate;
        else if (!crate.freeClaim) reason = "Free claim is disabled.";
        else if (!CanClaimFree(crate, out _)) reason = "Free claim is not ready yet.";
        else if (RollAndGrant(crate, out result, out reason))
        {
            if (UserDetails.Instance is null) return true;
            StartCooldown(crate);
            GetOrCreateCrateInventory().AdOpensUsed[crate.id] = GetOrCreateCrateInventory().CashBuysInCycle[crate.id] = 0;
            long number = APIManager.NetworkUtcNow.Ticks / CooldownOf(crate).Ticks; // one free crate per period, across all devices of the player
            Ledger.NoteClaim($"{FreeClaim}/{crate.id}/{number}", GetOrCreateCrateInventory().NextFreeClaimUtc[crate.id], Belongings.Now - before);
            Save();
            return true;
        }
        return false;
    }

    /// <summary>After the advert was seen.</summary>
    public static bool TryAdOpen(CrateDefinition? crate, out CrateOpenResult? result, out string reason)
    {
        (result, reason) = (null, "");
        int used = GetAdOpensUsed(crate), limit = crate?.adOpenLimitPerCooldown ?? 0;
        if (crate is null) reason = NoCrate;
        else if (!crate.adOpenEnabled) reason = "Ad open is disabled.";
        else if (UserDetails.Instance is null) reason = NoUser;
        else if (crate.adOnlyCooldown && IsAdOnlyCooldownActive(crate)) reason = "Ad crate is on cooldown.";
        if (reason.Length > 0) return false;
        if (crate!.adOnlyCooldown && limit > 0 && used >= limit) used = 0; // a new cycle
        if (limit > 0 && used >= limit)
        {
            reason = "No ad opens left this cycle.";
            return false;
        }
        if (!RollAndGrant(crate, out result, out reason)) return false;
        GetOrCreateCrateInventory().AdOpensUsed[crate.id] = used + 1;
        if (crate.adOnlyCooldown && limit > 0 && used + 1 >= limit) StartCooldown(crate);
        Save();
        return true;
    }
}
