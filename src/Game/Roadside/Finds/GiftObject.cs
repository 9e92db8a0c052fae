/*
 * Lets the player collect gifts beside the road for a fixed sum of cash. A GiftObject that is
 * entered asks GiftManager, which checks the id against its database, pays through FirstTimes and
 * then tells the gift to disappear. The saved ids decide what is already collected, and
 * LoadCollectedGifts hides those gifts at the start, after a change of map layout and whenever
 * FirstTimes.Heard is raised.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside.Zones;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Roadside.Finds;

/// <summary>A gift beside the road, which each player can collect once.</summary>
public sealed class GiftObject : HologramObject
{
    public string giftId = "";

    public bool IsCollected { get; private set; }

    public GiftObject() => responder = Responder.Both;

    public override void OnHologramEnter(CharacterManager? character, VehicleManager? vehicle)
    {
        if (!IsCollected && GiftManager.Instance?.TryCollectGift(this) == true) GameLog.Info($"Gift collected: {Name}");
    }

    /// <summary>A gift that is being taken flies up; one that was taken earlier is simply hidden.</summary>
    public void SetCollected(bool animate)
    {
        // Set before the animation, so that touching the gift again while it flies up does
        // nothing.
        IsCollected = true;
        if (animate && Get<FindLook>() is var look && look != null) look.Take();
        else Object.SetActive(false);
    }
}

/// <summary>Pays gifts, and remembers which ones the player has.</summary>
[OnlyOne]
public sealed class GiftManager : Component
{
    public int coinReward = 10;
    public GiftDatabase giftDatabase = new();

    public static GiftManager? Instance => Only<GiftManager>.Living;

    /// <summary>
    /// Empty while there is no HologramManager, so loading and counting then simply find no gifts.
    /// </summary>
    static IReadOnlyList<GiftObject> Gifts => HologramManager.Instance?.Gifts ?? [];

    protected override void Enabled()
    {
        MapRegistry.ActiveLayoutChanged += HandleActiveLayoutChanged;
        FirstTimes.Heard += LoadCollectedGifts;
    }

    protected override void Disabled()
    {
        MapRegistry.ActiveLayoutChanged -= HandleActiveLayoutChanged;
        FirstTimes.Heard -= LoadCollectedGifts;
    }

    protected override void Started() => LoadCollectedGifts();

    void HandleActiveLayoutChanged(MapLayoutData? layout) => LoadCollectedGifts();

    void LoadCollectedGifts()
    {
        // Without player data nothing is hidden yet; the events subscribed in Enabled bring
        // another try.
        if (UserDetails.Instance is not { } player) return;
        foreach (var gift in Gifts)
        {
            // An unregistered gift is only reported. It stays visible, but TryCollectGift refuses
            // it.
            if (!giftDatabase.IsRegisteredGiftId(gift.giftId)) GameLog.Warn($"[GiftManager] Gift '{gift.giftId}' on '{gift.Name}' is not in GiftDatabase.");
            else if (!gift.IsCollected && player.Data.CollectedGiftIds.Contains(gift.giftId)) gift.SetCollected(animate: false);
        }
    }

    public bool TryCollectGift(GiftObject gift)
    {
        if (gift.IsCollected) return false;
        if (!giftDatabase.IsRegisteredGiftId(gift.giftId))
        {
            GameLog.Warn($"[GiftManager] Cannot collect '{gift.giftId}' because it is not in GiftDatabase.");
            return false;
        }
        // The cash is added in the callback handed to TryPay, under the gift's id. If that returns
        // false the gift stays uncollected and visible, so it must not be hidden before this line.
        if (!FirstTimes.TryPay(FirstTimes.Gift, gift.giftId, () => CurrencyManager.AddCurrency(CurrencyType.Cash, coinReward))) return false;
        gift.SetCollected(animate: true);
        return true;
    }

    public int GetTotalCount() => Gifts.Count(gift => giftDatabase.IsRegisteredGiftId(gift.giftId));
    /// <summary>
    /// Counts by the saved ids and not by IsCollected, so it does not depend on the gifts having
    /// been hidden yet. Without player data it is 0.
    /// </summary>
    public int GetCollectedCount() => Gifts.Count(static gift => UserDetails.Instance?.Data.CollectedGiftIds.Contains(gift.giftId) == true);
    public int GetRemainingCount() => GetTotalCount() - GetCollectedCount();
}
