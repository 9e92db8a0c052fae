/*
 * Turns an item or a currency amount into short display text, in which item amounts below 2 show
 * no count.
 */
using System.Globalization;

namespace Kestrava.Game.Economy;

/// <summary>The lines that tell what was won.</summary>
public static class RewardTextFormatter
{
    public static string ItemLine(StoreItem? item, int amount) => item is null ? "" : amount < 2 ? item.displayName : $"+{amount} {item.displayName}";
    public static string ItemQuantity(int amount) => amount < 2 ? "" : $"x{amount}";

    /// <summary>
    /// The invariant culture fixes the separators, so 12500 gives "+12,500" and the icon under any
    /// system language.
    /// </summary>
    public static string CurrencyGain(CurrencyType currency, int amount) =>
        string.Format(CultureInfo.InvariantCulture, "+{0:N0} {1}", amount, CurrencyManager.GetCurrencyIcon(currency));
}
