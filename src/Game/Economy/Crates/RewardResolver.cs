using Kestrava.Engine.Numbers;
using Kestrava.Game.Foundation;

namespace Kestrava.Game.Economy.Crates;

/// <summary>How a crate is rolled.</summary>
public record struct RewardRequest
{
    public int value, generosity; // 0 to 100
    public List<BucketBias>? allowedBuckets;
    public bool focusSelectedCar;
    public StoreTier maxTier, minTier;
    public CrateBucket? purchaseCurrencyBucket; // a crate never gives the currency that it was bought with
}

/// <summary>
/// Turns a crate's settings into rewards for this player: how many, of which kind, how rare, and which one. The chances shown to the player are computed with
/// the same steps, so they are accurate. Handles one opening at a time.
/// </summary>
public static partial class RewardResolver
{
    const int Tiers = (int)StoreTier.S + 1;
    const float UsualSigma = 1.6f, LeastSigma = 0.25f; // tiers

    public readonly record struct RewardChance(RewardGrant grant, float chancePercent);

    static readonly float[] tierWeights = new float[Tiers];
    static readonly List<BucketBias> viable = [];

    /// <summary>Tests and simulations set their own.</summary>
    public static Random Luck { get; set; } = Random.Shared;

    public static void Resolve(RewardRequest request, CrateUserState state, List<RewardGrant> output)
    {
        if (request.allowedBuckets is null) return;
        BeginOpening();
        int count = References.RewardConfig?.RollCount(request.generosity) ?? 1;
        for (int i = 0; i < count; i++)
            if (TryResolveOne(request, state, out var grant))
            {
                Merge(output, grant);
                Exclude(grant);
            }
    }

    /// <summary>
    /// The tier of the car that a crate with cars guarantees: the first one with a car left to win, from the tier that the value stands for upwards, or else
    /// the best one below. Null when the player has them all.
    /// </summary>
    public static StoreTier? FindCertainCar(RewardRequest request, int forcedValue, CrateUserState state)
    {
        BeginOpening();
        return FindNextCar(request, forcedValue, state);
    }

    static StoreTier? FindNextCar(RewardRequest request, int forcedValue, CrateUserState state)
    {
        if (request.allowedBuckets?.Exists(static entry => entry.bucket == CrateBucket.Car) != true) return null;
        ForgetCandidates();
        var cars = CandidatesOf(CrateBucket.Car, request, state);
        for (var tier = TierFromValue(forcedValue); tier <= request.maxTier; tier++)
            if (tier >= request.minTier && cars.Exists(car => car.rarity == tier)) return tier;
        for (var tier = request.maxTier; tier >= request.minTier; tier--)
            if (cars.Exists(car => car.rarity == tier)) return tier;
        return null;
    }

    /// <summary>
    /// Rolls one more, guaranteed reward: a car if the crate has any, otherwise something of at least the tier that the value stands for, if there is any. It
    /// never repeats what this opening has already given.
    /// </summary>
    public static bool ResolveForced(RewardRequest request, int forcedValue, CrateUserState state, out RewardGrant grant)
    {
        request.value = Math.Clamp(forcedValue, 0, 100);
        if (FindNextCar(request, forcedValue, state) is { } car)
            return TryResolveOne(
                request with { allowedBuckets = [new(CrateBucket.Car, 1)], minTier = car, maxTier = car }, state, out grant, mayDegrade: false);
        var usualLeast = request.minTier;
        request.minTier = (StoreTier)Math.Max((int)usualLeast, (int)TierFromValue(request.value));
        if (request.minTier <= request.maxTier && TryResolveOne(request, state, out grant, mayDegrade: false)) return true;
        request.minTier = usualLeast;
        return TryResolveOne(request, state, out grant);
    }

    public static StoreTier TierFromValue(int value) => (StoreTier)Math.Clamp(Maths.RoundToInt(Maths.Clamp01(value / 100f) * (Tiers - 1)), 0, Tiers - 1);

    static bool TryResolveOne(RewardRequest request, CrateUserState state, out RewardGrant grant, bool mayDegrade = true)
    {
        grant = default;
        ForgetCandidates();
        if (PickBucket(request, state, mayDegrade) is not { } bucket) return false;
        var candidates = CandidatesOf(bucket, request, state);
        if (PickTier(request, candidates) is not { } tier) return false;
        int chosen = Luck.Next(candidates.Count(candidate => candidate.rarity == tier));
        grant = candidates.Where(candidate => candidate.rarity == tier).ElementAt(chosen);
        return true;
    }

    // ---- which kind

    static int CollectViable(RewardRequest request, CrateUserState state)
    {
        viable.Clear();
        int total = 0;
        foreach (var entry in request.allowedBuckets!)
        {
            if (!IsViable(entry.bucket, request, state)) continue;
            viable.Add(entry with { bias = Math.Max(entry.bias, 0) });
            total += Math.Max(entry.bias, 0);
        }
        return total;
    }

    static bool IsViable(CrateBucket bucket, RewardRequest request, CrateUserState state) => bucket != request.purchaseCurrencyBucket
        && CandidatesOf(bucket, request, state).Exists(candidate => candidate.rarity >= request.minTier && candidate.rarity <= request.maxTier);

    static CrateBucket? PickBucket(RewardRequest request, CrateUserState state, bool mayDegrade)
    {
        int total = CollectViable(request, state);
        if (total > 0)
        {
            int luck = Luck.Next(total);
            foreach (var entry in viable)
                if ((luck -= entry.bias) < 0) return entry.bucket;
        }
        if (viable.Count > 0) return viable[Luck.Next(viable.Count)].bucket;
        if (!mayDegrade || References.RewardConfig?.degradeOrder is not { } order) return null;
        foreach (var bucket in order)
            if (IsViable(bucket, request, state)) return bucket;
        return null;
    }

    // ---- how rare: a bell curve around the crate's value, over the tiers that have candidates

    static float ComputeTierWeights(RewardRequest request, List<RewardGrant> candidates)
    {
        float sigma = MathF.Max(References.RewardConfig?.tierSpreadSigma ?? UsualSigma, LeastSigma);
        float centre = Maths.Clamp01(request.value / 100f) * (Tiers - 1), total = 0;
        for (int tier = 0; tier < Tiers; tier++)
        {
            bool isThere = tier >= (int)request.minTier && tier <= (int)request.maxTier && candidates.Exists(candidate => (int)candidate.rarity == tier);
            total += tierWeights[tier] = isThere ? MathF.Exp(-(tier - centre) * (tier - centre) / (2 * sigma * sigma)) : 0;
        }
        return total;
    }

    static StoreTier? PickTier(RewardRequest request, List<RewardGrant> candidates)
    {
        float total = ComputeTierWeights(request, candidates);
        if (total <= 0) return null;
        float target = total * Luck.NextSingle(), sum = 0;
        int last = 0;
        for (int tier = 0; tier < Tiers; tier++)
        {
            if (tierWeights[tier] <= 0) continue;
            sum += tierWeights[tier];
            last = tier;
            if (sum > target) break;
        }
        return (StoreTier)last;
    }

    // ---- money and tokens of one opening come together

    static void Merge(List<RewardGrant> output, RewardGrant grant)
    {
        bool merges = grant.kind is RewardKind.Cash or RewardKind.Gold or RewardKind.Gem or RewardKind.Token;
        int same = merges ? output.FindIndex(given => given.kind == grant.kind && given.storeItem == grant.storeItem) : -1;
        if (same < 0)
        {
            output.Add(grant);
            return;
        }
        var given = output[same];
        given.amount += grant.amount;
        if (grant.rarity > given.rarity) given.rarity = grant.rarity;
        output[same] = given;
    }

    // ---- the chances, shown before the player pays

    /// <summary>The average number of each reward per opening, in per cent.</summary>
    public static void GetChances(RewardRequest request, CrateUserState state, List<RewardChance> output)
    {
        if (request.allowedBuckets is null) return;
        BeginOpening();
        ForgetCandidates();
        float expected = References.RewardConfig?.ExpectedCount(request.generosity) ?? 1;
        int total = CollectViable(request, state);
        if (viable.Count == 0 || expected <= 0) return;
        foreach (var entry in viable.ToArray())
        {
            float share = total < 1 ? 1f / viable.Count : entry.bias / (float)total;
            var candidates = CandidatesOf(entry.bucket, request, state);
            float weight = ComputeTierWeights(request, candidates);
            if (share <= 0 || weight <= 0) continue;
            foreach (var candidate in candidates)
            {
                int ofTier = candidates.Count(other => other.rarity == candidate.rarity);
                float chance = expected * share * (tierWeights[(int)candidate.rarity] / weight) / ofTier * 100;
                if (chance > 0) output.Add(new(candidate, chance));
            }
        }
    }
}
