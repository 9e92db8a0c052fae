/*
 * Holds the money and experience earned by one action, and pays them out through CurrencyManager
 * and ProgressionManager. Experience is either a figure of its own or worked out from the money
 * whenever Xp is read, and useCustomXp says which. The arithmetic returns new values and has to
 * carry that choice along, since it decides whether money added later brings experience too.
 * Figures are never negative, and sums and products stop at the largest int instead of
 * overflowing.
 */
using Kestrava.Engine.Numbers;
using Kestrava.Game.Progression;

namespace Kestrava.Game.Economy;

/// <summary>What the player did for a reward, so that the screen can say so.</summary>
public enum RewardHudEventType { Default, PropImpact, Drift, Jump }

/// <summary>Money and experience for something the player did. Without an explicit figure, experience follows from the money.</summary>
public readonly partial record struct Reward
{
    const float XpPerCash = 0.1f, XpPerGold = 50, XpPerGem = 200;

    public readonly int cash, gold, gem, xp;
    public readonly bool useCustomXp; // "xp" counts, instead of what follows from the money

    /// <summary>
    /// Fixes the experience even when it is 0: 100 cash made here brings none, while WithDerivedXp
    /// gives 10 for it.
    /// </summary>
    public Reward(int cash, int gold, int gem, int xp) : this(cash, gold, gem, xp, useCustomXp: true) { }

    /// <summary>
    /// The serializer matches parameters to members by name, so renaming one breaks the reading of
    /// saved rewards. Negative figures become 0 here.
    /// </summary>
    [System.Text.Json.Serialization.JsonConstructor]
    public Reward(int cash, int gold, int gem, int xp, bool useCustomXp)
    {
        (this.cash, this.gold, this.gem, this.xp) = (Math.Max(cash, 0), Math.Max(gold, 0), Math.Max(gem, 0), Math.Max(xp, 0));
        this.useCustomXp = useCustomXp;
    }

    public static Reward WithDerivedXp(int cash, int gold, int gem) => new(cash, gold, gem, 0, useCustomXp: false);

    public int Cash => cash;
    public int Gold => gold;
    public int Gem => gem;
    public int CustomXp => xp;
    public bool UseCustomXp => useCustomXp;
    public bool DerivesXpFromCurrencies => !useCustomXp;
    /// <summary>
    /// Derived example: 1000 cash, 2 gold and 1 gem give 100 + 100 + 200 = 400.
    /// </summary>
    public int Xp => useCustomXp ? xp : DeriveXpFromCurrencies(cash, gold, gem);
    public bool IsEmpty => cash <= 0 && gold <= 0 && gem <= 0 && Xp < 1;

    // ---- paying out

    public void Apply() => Apply(RewardHudEventType.Default);

    public void Apply(RewardHudEventType eventType)
    {
        CurrencyManager.AddCurrency(CurrencyType.Cash, cash, eventType);
        CurrencyManager.AddCurrency(CurrencyType.Gold, gold, eventType);
        CurrencyManager.AddCurrency(CurrencyType.Gem, gem, eventType);
        // Without a ProgressionManager the money is still paid, but the experience is dropped.
        if (Xp >= 1 && ProgressionManager.Instance != null) ProgressionManager.Instance.AddXp(Xp);
    }

    public void Apply(float multiplier) => Scaled(multiplier).Apply();
    public void Apply(float multiplier, bool scaleNonCashRewards) => Scaled(multiplier, scaleNonCashRewards).Apply();

    // ---- arithmetic

    public static bool IsValidMultiplier(float multiplier) => multiplier > 0;

    /// <summary>An empty reward unless the factor is above 0.</summary>
    public Reward Scaled(float multiplier) => IsValidMultiplier(multiplier)
        ? new(Scale(cash, multiplier), Scale(gold, multiplier), Scale(gem, multiplier), useCustomXp ? Scale(xp, multiplier) : 0, useCustomXp)
        : default;

    /// <summary>With <paramref name="scaleNonCashRewards"/> off, more cash brings no more experience.</summary>
    public Reward Scaled(float multiplier, bool scaleNonCashRewards)
    {
        if (scaleNonCashRewards || !IsValidMultiplier(multiplier)) return Scaled(multiplier);
        // Passing Xp as an explicit figure freezes it: 1000 cash with derived experience, doubled,
        // becomes 2000 cash that still brings 100.
        return new(Scale(cash, multiplier), gold, gem, Xp);
    }

    public Reward WithAdditional(int addCash, int addGold, int addGem, int addXp)
    {
        // Negative additions count as 0, so this method can't take anything away.
        if (addCash <= 0 && addGold <= 0 && addGem <= 0 && addXp <= 0) return this;
        var (newCash, newGold, newGem) = (Sum(cash, addCash), Sum(gold, addGold), Sum(gem, addGem));
        if (useCustomXp) return new(newCash, newGold, newGem, Sum(xp, addXp));
        // Extra experience turns a derived reward into a fixed one: 1000 cash plus 500 cash and 20
        // experience gives 150 + 20 = 170, and cash added after that brings no more.
        return addXp < 1 ? WithDerivedXp(newCash, newGold, newGem)
            : new(newCash, newGold, newGem, Sum(DeriveXpFromCurrencies(newCash, newGold, newGem), addXp));
    }

    public Reward WithAdditional(Reward other)
    {
        var (newCash, newGold, newGem) = (Sum(cash, other.cash), Sum(gold, other.gold), Sum(gem, other.gem));
        // Two derived rewards are worked out anew from the joint money, so rounding happens once:
        // 4 cash and 4 cash bring round(0.8) = 1, not 0 + 0.
        return useCustomXp || other.useCustomXp ? new(newCash, newGold, newGem, Sum(Xp, other.Xp)) : WithDerivedXp(newCash, newGold, newGem);
    }

    public Reward WithAdditionalCash(int more) => WithAdditional(more, 0, 0, 0);
    public Reward WithAdditionalGold(int more) => WithAdditional(0, more, 0, 0);
    public Reward WithAdditionalGem(int more) => WithAdditional(0, 0, more, 0);
    public Reward WithAdditionalXp(int more) => WithAdditional(0, 0, 0, more);
    public Reward WithAdditionalCurrencies(int moreCash, int moreGold, int moreGem) => WithAdditional(moreCash, moreGold, moreGem, 0);

    public static Reward operator +(Reward a, Reward b) => a.WithAdditional(b);

    /// <summary>
    /// Adds as long, because the sum of two ints could overflow before the cap is applied.
    /// </summary>
    static int Sum(int had, int more) => (int)Math.Min((long)had + Math.Max(more, 0), int.MaxValue);

    static int Scale(int amount, float multiplier) => amount <= 0 ? 0 : ToAmount(multiplier * amount);

    static int DeriveXpFromCurrencies(int cash, int gold, int gem) => ToAmount(cash * XpPerCash + gold * XpPerGold + gem * XpPerGem);

    /// <summary>
    /// NaN fails the first comparison and gives 0. The cap comes before rounding, as a larger float
    /// doesn't fit into an int.
    /// </summary>
    static int ToAmount(float value) => value > 0 ? value >= int.MaxValue ? int.MaxValue : Maths.RoundToInt(value) : 0;
}
