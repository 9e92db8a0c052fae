/*
 * Turns the result of an opened crate into reward entries, picks the light colour from the best
 * tier among them, and hands both to the crate animation, or the entries alone to the reward
 * panel.
 */
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Garage.Store;

/// <summary>Shows the contents of a crate, in light of the best reward's colour.</summary>
public static class CrateReveal
{
    public static void Show(CrateDefinition crate, CrateService.CrateOpenResult opened)
    {
        UnlockItemPanelHandler.RewardEntry[] won = [.. opened.rewards.Select(ToEntry)];
        // Max throws on an empty array, so a crate without rewards takes tier F.
        var best = ColorSheet.Instance.GetTierColor(won.Length == 0 ? StoreTier.F : won.Max(static entry => entry.tier));
        // When TryPlay returns true, the animation opens the reward panel itself, so showing it
        // here too would present the rewards twice.
        if (!CrateOpening.TryPlay(CrateSlotView.PaintOf(crate), best, won)) UnlockItemPanelHandler.Show(won);
    }

    static UnlockItemPanelHandler.RewardEntry ToEntry(CrateRollEngine.CrateRewardView view)
    {
        var item = view.reward.kind == RewardKind.Token ? null : view.reward.ResolveStoreItem();
        return new(item, view.reward.amount, PictureOf(view.reward), view.title, view.amount, view.rarity);
    }

    /// <summary>
    /// Money is drawn by its currency, and the cast needs RewardKind and CurrencyType to number
    /// Cash, Gold and Gem alike.
    /// </summary>
    static Picture PictureOf(RewardGrant reward) => reward.kind is RewardKind.Cash or RewardKind.Gold or RewardKind.Gem
        ? Pictures.Sign(ItemIcons.Of((CurrencyType)(int)reward.kind), ItemIcons.ColorOf((CurrencyType)(int)reward.kind))
        : Pictures.Sign(ItemIcons.Of(reward.storeItem), ColorSheet.Instance.GetTierColor(reward.rarity));
}
