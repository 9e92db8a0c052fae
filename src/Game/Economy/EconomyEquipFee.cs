using Kestrava.Game.Foundation;

namespace Kestrava.Game.Economy;

/// <summary>Licensed looks cost a little cash each time they are put on.</summary>
public static class EconomyEquipFee
{
    public static int GetFee(StoreItem? item) =>
        item is { ownership: OwnershipModel.Licensed } ? References.RewardConfig?.EquipFee(item.tier) ?? 0 : 0;

    public static bool TryCharge(StoreItem? item) =>
        GetFee(item) is var fee && (fee < 1 || CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, fee, queueServerDelta: true));
}
