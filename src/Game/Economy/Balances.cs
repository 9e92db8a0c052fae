/*
 * Reckons with four amounts field by field. Sums, differences and limited losses share one helper,
 * which works in long and clamps to the int range, so that a huge sum stops at the limit instead
 * of changing sign.
 */
namespace Kestrava.Game.Economy;

/// <summary>A player's money and experience, or a change of them.</summary>
public readonly record struct Balances(int Cash, int Gold, int Gem, int Xp)
{
    public bool HasDebt() => Cash < 0 || Gold < 0 || Gem < 0;

    public static Balances Of(CurrencyType type, int amount) => type switch
    {
        CurrencyType.Cash => new(amount, 0, 0, 0),
        CurrencyType.Gold => new(0, amount, 0, 0),
        CurrencyType.Gem => new(0, 0, amount, 0),
        _ => default,
    };

    public static Balances operator +(Balances a, Balances b) => a.With(b, static (one, other) => one + other);
    public static Balances operator -(Balances a, Balances b) => a.With(b, static (one, other) => one - other);

    /// <summary>Limits each loss to what <paramref name="there"/> holds.</summary>
    public Balances AtMost(Balances there) => With(there, static (change, has) => Math.Max(change, -Math.Max(has, 0)));

    /// <summary>
    /// For a change of −150 where 100 is there, AtMost gets −100 from this; where the holding is
    /// below 0, a loss becomes 0.
    /// </summary>
    Balances With(Balances other, Func<long, long, long> reckon)
    {
        return new(One(Cash, other.Cash), One(Gold, other.Gold), One(Gem, other.Gem), One(Xp, other.Xp));
        int One(int mine, int others) => (int)Math.Clamp(reckon(mine, others), int.MinValue, int.MaxValue);
    }
}
