/*
 * Prices in one currency or several, which leave checking and spending the balance to
 * CurrencyManager. CurrencyAmount is immutable and passes its own values on, while
 * CurrencyCostBundle is a mutable struct that is filled through Add or its fields and then handed
 * over whole. Assigning a bundle copies it, so Add changes only the copy it is called on.
 */
using System.Globalization;

namespace Kestrava.Game.Economy;

/// <summary>A price in one currency. 0 is free; <see cref="None"/> is no price at all.</summary>
public readonly record struct CurrencyAmount(int amount, CurrencyType type)
{
    /// <summary>
    /// CurrencyManager refuses negative amounts, so CanAfford and TrySpend return false for this,
    /// whereas 0 succeeds without touching the balance.
    /// </summary>
    public static CurrencyAmount None => new(-1, CurrencyType.Cash);

    public bool IsValid => amount >= 0;
    public bool CanAfford() => CurrencyManager.HasEnough(type, amount);
    public bool TrySpend() => CurrencyManager.TryRemoveCurrency(type, amount, queueServerDelta: true);

    public string ToFormattedString() => string.Format(CultureInfo.CurrentCulture, "{0} {1:N0}", CurrencyManager.GetCurrencyIcon(type), amount);
    public string ToInlineText() => string.Format(CultureInfo.CurrentCulture, "{0:N0} {1}", amount, CurrencyManager.GetCurrencyIcon(type));
}

/// <summary>A price in several currencies at once.</summary>
public record struct CurrencyCostBundle
{
    public int cash, gold, gem;

    /// <summary>
    /// The public fields may be negative, so these getters floor them: cash -50 and gold 10 give a
    /// TotalAmount of 10.
    /// </summary>
    public readonly int Cash => Math.Max(cash, 0);
    public readonly int Gold => Math.Max(gold, 0);
    public readonly int Gem => Math.Max(gem, 0);
    public readonly bool IsEmpty => cash <= 0 && gold <= 0 && gem <= 0;

    /// <summary>The plain sum, without conversion between currencies.</summary>
    public readonly int TotalAmount => Cash + Gold + Gem;

    public void Add(CurrencyType type, int amount)
    {
        if (amount < 1) return;
        if (type == CurrencyType.Cash) cash += amount;
        if (type == CurrencyType.Gold) gold += amount;
        if (type == CurrencyType.Gem) gem += amount;
    }

    public readonly int GetAmount(CurrencyType type) => type switch
    {
        CurrencyType.Cash => Cash,
        CurrencyType.Gold => Gold,
        CurrencyType.Gem => Gem,
        _ => 0,
    };

    public readonly string ToFormattedString()
    {
        var parts = new List<string>(3);
        // Amounts of 0 are skipped, so an empty bundle gives an empty string.
        for (var type = CurrencyType.Cash; type <= CurrencyType.Gem; type++)
            if (GetAmount(type) is > 0 and var amount) parts.Add(new CurrencyAmount(amount, type).ToFormattedString());
        return string.Join(' ', parts);
    }
}
