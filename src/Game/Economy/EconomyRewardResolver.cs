/*
 * Turns a reward into a change of the wallet, garage or inventory, and returns the icon and texts
 * to show for it. Each Grant method first checks its input and returns NotGranted, with nothing
 * changed, when there is nothing to give. Otherwise the change is made before the result is built,
 * so a second call grants again.
 */
using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Economy;

/// <summary>Grants rewards, and describes what was granted.</summary>
public static class EconomyRewardResolver
{
    public const int GemsForSecondCar = 10; // instead of a car that the player already has

    public readonly record struct RewardGrantResult(bool granted, Icon? icon, string text, string title, string amount)
    {
        public bool duplicate => false;
    }

    public static RewardGrantResult NotGranted() => new(false, null, "", "", "");

    public static RewardGrantResult GrantCurrency(CurrencyType currencyType, int amount)
    {
        if (amount < 1) return NotGranted();
        CurrencyManager.AddCurrency(currencyType, amount);
        string text = string.Format(CultureInfo.CurrentCulture, "{0:N0} {1}", amount, CurrencyManager.GetCurrencyIcon(currencyType));
        return new(true, ItemIcons.Of(currencyType), text, currencyType.ToString(), RewardTextFormatter.CurrencyGain(currencyType, amount));
    }

    public static RewardGrantResult GrantCar(CarScriptableData? carData)
    {
        if (carData?.store is null) return NotGranted();
        // This must be asked before AcquireCar. The result then describes 10 gems and not the car,
        // so callers should show what is returned.
        if (CarOwnershipManager.IsCarModelOwned(carData.carId)) return GrantCurrency(CurrencyType.Gem, GemsForSecondCar);
        return CarOwnershipManager.AcquireCar(carData).Length == 0 ? NotGranted()
            : new(true, ItemIcons.Of(carData.store), carData.carName, carData.carName, "");
    }

    public static RewardGrantResult GrantStoreItem(StoreItem? item, string? modelCarNameOrId, int amount)
    {
        if (item is null || amount < 1) return NotGranted();
        // Such an item is not itself added: the player gets a permission to buy it, which
        // IsPreOwned later looks up.
        if (item is { scope: StoreScope.Global, requiresPreOwnership: true }) InventoryService.GrantPreOwned(item);
        else InventoryService.Add(item, amount);
        return new(true, ItemIcons.Of(item),
            RewardTextFormatter.ItemLine(item, amount), StoreItemTitleUtility.GetTitle(item), RewardTextFormatter.ItemQuantity(amount));
    }

    /// <summary>The model of the car that the player has chosen.</summary>
    public static bool TryResolveSelectedCarContext(out string modelCarId, out string modelCarName)
    {
        modelCarName = "";
        if (!CarJsonHandler.TryParseOwnedCarKey(UserDetails.Instance?.SelectedOwnedCarKey, out modelCarId, out _)) return false;
        if (CarRegistryHolder.TryGetCarById(modelCarId, out var car)) modelCarName = car.carName;
        // A key that parses but names a car missing from the registry returns false, although
        // modelCarId is already set, so callers must check the return value.
        return modelCarName.Length > 0;
    }
}
