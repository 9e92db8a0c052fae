using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Packs;
using Kestrava.Game.Interface.Dialogs;

namespace Kestrava.Game.Garage.Store;

/// <summary>Leads players who cannot afford something to the right section of the store.</summary>
public static class StoreRouting
{
    /// <summary>Says what is missing and opens the store there.</summary>
    public static void NotEnough(CurrencyType currency)
    {
        if (!PlatformStore.IsOpen && HowToEarn(currency) is { } how) InfoToast.Because(how);
        InfoToast.Show(ToastFor(currency));
        StoreManager.OpenForCurrency(currency);
    }

    public static void NotEnough(CurrencyCostBundle cost) => NotEnough(CurrencyManager.GetFirstMissingCurrency(cost));

    static string? HowToEarn(CurrencyType currency) => currency switch
    {
        CurrencyType.Cash => "Not enough cash. Driving and tasks earn more.",
        CurrencyType.Gold => "Not enough gold. Daily rewards and tasks bring more.",
        CurrencyType.Gem => "Not enough gems. Daily rewards and tasks bring more.",
        _ => null,
    };

    public static void OpenCrates() => StoreManager.OpenCrates();

    /// <summary>The first toasts are in the order of the currencies.</summary>
    public static InfoToast.ToastId ToastFor(CurrencyType currency) =>
        currency is CurrencyType.Gold or CurrencyType.Gem or CurrencyType.Token ? (InfoToast.ToastId)(int)currency : InfoToast.ToastId.NotEnoughCash;
}
