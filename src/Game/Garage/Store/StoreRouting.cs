using Kestrava.Game.Economy;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus;

namespace Kestrava.Game.Garage;

/// <summary>Leads from a price that is too high to where the money is.</summary>
public static class StoreRouting
{
    /// <summary>Says what is missing and opens the store there.</summary>
    public static void NotEnough(CurrencyType currency)
    {
        InfoToast.Show((InfoToast.ToastId)(int)currency); // the first four are in the order of the currencies
        if (currency == CurrencyType.Token) OpenCrates();
        else Open(currency);
    }

    public static void NotEnough(CurrencyCostBundle cost) => NotEnough(CurrencyManager.GetFirstMissingCurrency(cost));

    public static void OpenCrates() => Open(CurrencyType.Token);

    public static void Open(CurrencyType currency)
    {
        StoreManager.OpenAt(currency);
        if (MenuTransitionManager.Instance != null) MenuTransitionManager.Instance.GoStore();
    }
}
