/*
 * Declares the remotely changeable settings as typed entries, each pairing a key with its default.
 * Creating an entry through Entry also registers its default by key, so the typed fields and the
 * lookup table cannot drift apart. AppPlatform uses the lookup to warn about keys in its
 * configuration files that are not declared here. The entries hold defaults only; remote values
 * never change them.
 */
namespace Kestrava.Game.Foundation.LiveConfig;

/// <summary>A value that can be changed without a new version of the game, and its default.</summary>
public readonly record struct GameConfigEntry<T>(string Key, T DefaultValue) where T : notnull;

/// <summary>All values that can be changed remotely. A key that is not listed here cannot be read.</summary>
public static class GameConfigs
{
    /// <summary>
    /// Must stay above the entries: static fields are initialized in the order they are written,
    /// and each Entry call adds to this dictionary. Further down, it would still be null at the
    /// first call. Ordinal comparison makes keys case-sensitive.
    /// </summary>
    static readonly Dictionary<string, object> defaultValues = new(StringComparer.Ordinal);

    public static IReadOnlyDictionary<string, object> DefaultValues => defaultValues;

    public static readonly GameConfigEntry<string> DebugUserAllowlist = Entry("debug_user_allowlist", ""); // devices, separated by commas or blanks
    public static readonly GameConfigEntry<bool> EnableLocalization = Entry("enable_localization", false);
    public static readonly GameConfigEntry<bool> EnableSteeringAssist = Entry("enable_steering_assist", true);
    public static readonly GameConfigEntry<bool> EnableAutoIntersectionTurns = Entry("enable_auto_intersection_turns", false);
    public static readonly GameConfigEntry<bool> ForceInternet = Entry("force_internet", false); // no single player without a connection
    public static readonly GameConfigEntry<float> FuelConsumptionMultiplier = Entry("fuel_consumption_multiplier", 3f);
    public static readonly GameConfigEntry<float> OutOfFuelPerformance = Entry("out_of_fuel_performance", 0.2f);
    public static readonly GameConfigEntry<float> GrimeBuildRatePerSecond = Entry("grime_build_rate_per_second", 0.01f);
    public static readonly GameConfigEntry<float> NitroConsumptionPerSecond = Entry("nitro_consumption_per_second", 20f);
    public static readonly GameConfigEntry<int> PropImpactBaseCashReward = Entry("prop_base_cash_reward", 50);
    public static readonly GameConfigEntry<bool> AdsEnabled = Entry("ads_enabled", true);
    public static readonly GameConfigEntry<bool> AdInterstitialEnabled = Entry("ad_interstitial_enabled", false);
    public static readonly GameConfigEntry<float> AdInterstitialMinIntervalSec = Entry("ad_interstitial_min_interval_sec", 45f);
    public static readonly GameConfigEntry<float> AdInterstitialProbability = Entry("ad_interstitial_probability", 1f);
    public static readonly GameConfigEntry<string> AdInterstitialBlockedTriggers = Entry("ad_interstitial_blocked_triggers", "");
    public static readonly GameConfigEntry<float> AdNoAdsFirstLaunchMin = Entry("ad_no_ads_first_launch_min", 0f); // minutes

    /// <summary>
    /// For an unknown key it returns false and sets the value to null. A known value comes boxed
    /// and must be unboxed as its exact type, so a float default cannot be cast straight to int.
    /// </summary>
    public static bool TryGetDefaultValue(string key, out object? value) => defaultValues.TryGetValue(key, out value);

    static GameConfigEntry<T> Entry<T>(string key, T value) where T : notnull
    {
        // Add throws on a duplicate key, so two entries with the same key make the class fail on
        // first use instead of one silently replacing the other.
        defaultValues.Add(key, value);
        return new(key, value);
    }
}
