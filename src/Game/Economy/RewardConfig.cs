using Kestrava.Engine.Numbers;

namespace Kestrava.Game.Economy;

/// <summary>The kinds of things that crates give.</summary>
public enum CrateBucket { Cash, Gold, Gem, Token, Cosmetic, Car, BodyKit }

/// <summary>
/// The round amounts that crates, tasks and gifts pay: a ladder for each currency, and the rung where each tier stands. Read from
/// <c>content/rewards.json</c>.
/// </summary>
public sealed class RewardConfig
{
    public const string File = "rewards.json";

    public float tierSpreadSigma = 1.6f; // tiers; the larger, the further a crate's rewards may be from its own value
    public int minRewardCount = 1, maxRewardCount = 4; // at a generosity of 0 and of 100
    public int[]? cashLadder = [], goldLadder = [], gemLadder = [], tokenLadder = [];
    public int[]? cashTierRung = new int[7], goldTierRung = new int[7], gemTierRung = new int[7], tokenTierRung = new int[7]; // F to S
    public int[]? equipFeeByTier = new int[7]; // cash, each time that a licensed look is put on
    public List<CrateBucket>? degradeOrder = []; // tried in this order when the rolled kind has nothing for the player

    public static int Get(int[]? array, int index) => array is not null && (uint)index < (uint)array.Length ? Math.Max(array[index], 0) : 0;

    public int[]? LadderFor(RewardKind kind) => kind switch
    {
        RewardKind.Cash => cashLadder,
        RewardKind.Gold => goldLadder,
        RewardKind.Gem => gemLadder,
        RewardKind.Token => tokenLadder,
        _ => null,
    };

    public int LadderAmount(RewardKind kind, int rung) =>
        LadderFor(kind) is { Length: > 0 } ladder ? Get(ladder, Math.Clamp(rung, 0, ladder.Length - 1)) : 0;

    public int CurrencyAmount(RewardKind kind, StoreTier tier)
    {
        int[]? rungs = kind switch
        {
            RewardKind.Cash => cashTierRung,
            RewardKind.Gold => goldTierRung,
            RewardKind.Gem => gemTierRung,
            _ => tokenTierRung,
        };
        return LadderAmount(kind, Get(rungs, Math.Clamp((int)tier, 0, (int)StoreTier.S)));
    }

    public float ExpectedCount(int generosity) =>
        minRewardCount + Maths.Clamp01(generosity / 100f) * (maxRewardCount - minRewardCount);

    /// <summary>The fraction of the expected count is the chance of one more.</summary>
    public int RollCount(int generosity)
    {
        float luck = Random.Shared.NextSingle(), expected = ExpectedCount(generosity);
        int whole = Maths.FloorToInt(expected);
        return Math.Max(luck < expected - whole ? whole + 1 : whole, 1);
    }

    public int EquipFee(StoreTier tier) => Get(equipFeeByTier, Math.Clamp((int)tier, 0, (int)StoreTier.S));
}
