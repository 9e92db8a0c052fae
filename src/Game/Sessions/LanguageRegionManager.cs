/*
 * Keeps the region the player chose apart from the region that was reached, and derives from both
 * the language for matching players. Created builds the region table, on which every later lookup
 * depends; Started then listens for connections and for changes of the interface language.
 * SwitchToRegion and Follow change the choice, HandleConnectedToRegion records what was reached,
 * and EffectiveRegion combines the two. Language changes from all these paths end in Take, which
 * raises its event only when the code differs.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Sessions;

/// <summary>A language in which rooms are matched.</summary>
public sealed record LanguageDefinition(string Name, string Code);

/// <summary>A region of the room servers, and the languages spoken there, in menu order.</summary>
public sealed record RegionDefinition(string Name, string Code, string DefaultLanguageCode, List<LanguageDefinition> SupportedLanguages);

/// <summary>The region the player has chosen, the region they are connected to, and the language used to match them with others.</summary>
[OnlyOne(Second.TakesOver, "[LanguageRegionManager] Multiple instances found in scene. This should be fixed.")]
public sealed class LanguageRegionManager : Component
{
    /// <summary>
    /// An ordinary entry of the region table, but SwitchToRegion hands it to the connection manager
    /// as null, not as a code.
    /// </summary>
    public const string AutoRegionCode = "auto";
    const string English = "en";

    /// <summary>
    /// Needs an entry for each code used in BuildRegionList; New throws on a code that is missing
    /// here.
    /// </summary>
    static readonly Dictionary<string, string> languageNames = new()
    {
        ["en"] = "English", ["es"] = "Spanish", ["fr"] = "French", ["de"] = "German", ["pt"] = "Portuguese", ["tr"] = "Turkish", ["ar"] = "Arabic",
        ["hi"] = "Hindi", ["zh"] = "Chinese", ["ja"] = "Japanese", ["ko"] = "Korean",
    };

    public List<RegionDefinition> regionData = [];

    Dictionary<string, RegionDefinition> _regionsByCode = [];
    RegionDefinition lastReached = null!; // the last choice that could be connected
    /// <summary>
    /// Decides which event HandleConnectedToRegion raises: OnInitialized the first time the
    /// effective region changes there, OnRegionChanged after that.
    /// </summary>
    bool _initialized;

    public static LanguageRegionManager? Instance => Only<LanguageRegionManager>.Living;

    /// <summary>The player's choice.</summary>
    public RegionDefinition CurrentRegion { get; private set; } = null!;

    /// <summary>The region of the last lobby connection.</summary>
    public RegionDefinition? ConnectedRegion { get; private set; }
    public LanguageDefinition? CurrentMatchmakingLanguage { get; private set; }

    /// <summary>The region in use: with "Auto", the one that was actually reached.</summary>
    public RegionDefinition EffectiveRegion => IsSame(CurrentRegion.Code, AutoRegionCode) && ConnectedRegion is { } reached ? reached : CurrentRegion;

    public event Action<RegionDefinition, LanguageDefinition?>? OnInitialized; // once, when the first connection tells the region
    public event Action<RegionDefinition>? OnRegionChanged;
    public event Action<LanguageDefinition>? OnLanguageChanged;

    /// <summary>
    /// The order matters: the lookup is made from the list, GetRegionOrAuto needs the lookup, and
    /// the language is resolved for the region found.
    /// </summary>
    protected override void Created()
    {
        regionData = BuildRegionList();
        BuildRegionLookup();
        CurrentRegion = lastReached = GetRegionOrAuto(AutoRegionCode);
        ApplyUserLanguageToMatchmaking(CurrentRegion);
    }

    protected override void Started()
    {
        NetworkConnectionManager.Instance?.OnConnectedToRegion += HandleConnectedToRegion;
        LanguageManager.OnLanguageChanged += HandleUiLanguageChanged;
    }

    /// <summary>
    /// LanguageManager's event is static and would otherwise keep this component alive and go on
    /// calling it.
    /// </summary>
    protected override void Destroyed()
    {
        NetworkConnectionManager.Instance?.OnConnectedToRegion -= HandleConnectedToRegion;
        LanguageManager.OnLanguageChanged -= HandleUiLanguageChanged;
    }

    // ---- the regions

    public List<RegionDefinition> GetAvailableRegions() => regionData;

    /// <summary>
    /// "Auto" lists every language in languageNames, so the player's language need not give way
    /// before a real region is known.
    /// </summary>
    static List<RegionDefinition> BuildRegionList() =>
    [
        New("Auto", AutoRegionCode, "en es fr de pt tr ar hi zh ja ko"),
        New("Asia", "asia", "en zh ja ko"),
        New("Australia", "au", "en"),
        New("Canada, East", "cae", "en fr"),
        New("Europe", "eu", "en de fr es tr"),
        New("Hong Kong", "hk", "zh en"),
        New("India", "in", "en hi"),
        New("Japan", "jp", "ja en"),
        New("South Africa", "za", "en"),
        New("South America", "sa", "es pt en"),
        New("South Korea", "kr", "ko en"),
        New("Turkey", "tr", "tr en"),
        New("UAE", "uae", "ar en"),
        New("USA, East", "us", "en es"),
        New("USA, West", "usw", "en es"),
        New("USA, Central", "ussc", "en es"),
    ];

    /// <summary>The first language is the region's default.</summary>
    static RegionDefinition New(string name, string code, string languages)
    {
        // "zh en" gives the default zh and the languages Chinese and English. The codes must be
        // separated by exactly one space, since an empty code has no name and would throw.
        string[] codes = languages.Split(' ');
        return new(name, code, codes[0], [.. codes.Select(language => new LanguageDefinition(languageNames[language], language))]);
    }

    void BuildRegionLookup()
    {
        // Grouped first, because ToDictionary on the plain list would throw on a duplicate code.
        // This way the first region wins and the duplicate is logged.
        var byCode = regionData.Where(region => region.Code != "").ToLookup(region => region.Code, StringComparer.OrdinalIgnoreCase);
        _regionsByCode = byCode.ToDictionary(group => group.Key, group => group.First(), StringComparer.OrdinalIgnoreCase);
        foreach (var group in byCode)
            if (group.Count() > 1) GameLog.Error($"[LanguageRegionManager] Duplicate region code '{group.Key}' in BuildRegionList().");
        if (!_regionsByCode.ContainsKey(AutoRegionCode))
        {
            GameLog.Error("[LanguageRegionManager] FATAL: Auto region missing from BuildRegionList().");
            return;
        }
        foreach (var region in regionData)
            if (FindLanguage(region, DefaultLanguageOf(region)) is null)
                GameLog.Error($"[LanguageRegionManager] Invalid region config for '{region.Code}': "
                    + $"DefaultLanguageCode '{DefaultLanguageOf(region)}' is not present in SupportedLanguages.");
    }

    /// <summary>
    /// Null, empty and unknown codes all give "Auto", and case does not matter: "EU" finds Europe.
    /// </summary>
    public RegionDefinition GetRegionOrAuto(string? code) =>
        _regionsByCode.GetValueOrDefault(string.IsNullOrEmpty(code) ? AutoRegionCode : code) ?? _regionsByCode[AutoRegionCode];

    /// <summary>
    /// Switches to the region the player picked. If it cannot be reached, restores the last working choice, unless the player has picked another one meanwhile.
    /// </summary>
    public async Task SwitchToRegion(string? code)
    {
        string target = string.IsNullOrEmpty(code) ? AutoRegionCode : code;
        if (IsSame(CurrentRegion.Code, target)) return;
        var choice = GetRegionOrAuto(target);
        // Chosen before the wait, so that the menu shows the pick at once; a failure below takes
        // it back.
        Choose(choice);
        if (NetworkConnectionManager.Instance is not { } sessions)
        {
            ApplyUserLanguageToMatchmaking(EffectiveRegion);
            return;
        }
        if (!await sessions.SwitchRegion(IsSame(target, AutoRegionCode) ? null : target))
        {
            GameLog.Warn("[LanguageRegionManager] Region switch failed. State unchanged.");
            // If the choice has changed during the wait, a later pick has taken over and must not
            // be overwritten.
            if (CurrentRegion == choice) Choose(lastReached);
            return;
        }
        // Stores choice and not CurrentRegion, which may already be a newer pick that has not been
        // reached.
        lastReached = choice;
        if (string.IsNullOrEmpty(sessions.ConnectedRegionCode))
            GameLog.Warn("[LanguageRegionManager] SwitchRegion succeeded but ConnectedRegionCode was empty. Leaving state unchanged.");
        else HandleConnectedToRegion(sessions.ConnectedRegionCode);
    }

    /// <summary>The player joined a room in another region and stays there, so the menu must show that region as the choice.</summary>
    internal void Follow(string code)
    {
        // This region is already reached, so a later switch that fails must come back to it and
        // not to the choice before.
        Choose(lastReached = GetRegionOrAuto(code));
        // Records compare by value, so a language counts as supported whichever region it was
        // taken from. Without a language yet, Contains gives false and one is resolved.
        if (!EffectiveRegion.SupportedLanguages.Contains(CurrentMatchmakingLanguage!)) ApplyUserLanguageToMatchmaking(EffectiveRegion);
    }

    /// <summary>
    /// Listeners already see the new CurrentRegion, but the matchmaking language may still be the
    /// old one; OnLanguageChanged follows if it changes.
    /// </summary>
    void Choose(RegionDefinition region)
    {
        CurrentRegion = region;
        OnRegionChanged?.Invoke(region);
    }

    internal void HandleConnectedToRegion(string code)
    {
        // Must be read before ConnectedRegion is set, since EffectiveRegion depends on it. With
        // "Auto" chosen and eu reached first, it goes from auto to eu; with jp chosen it is jp
        // before and after, so no region event follows.
        var before = EffectiveRegion;
        ConnectedRegion = GetRegionOrAuto(code);
        bool isElsewhere = !IsSame(before.Code, EffectiveRegion.Code);
        // In a new region the player's language gets another chance, even if the current one is
        // spoken there. With "Auto" and a Japanese player, eu gives English, its default; when jp
        // is reached later, Japanese is taken although jp has English too. This also replaces a
        // language set by hand.
        if (isElsewhere || !EffectiveRegion.SupportedLanguages.Contains(CurrentMatchmakingLanguage!)) ApplyUserLanguageToMatchmaking(EffectiveRegion);
        if (!isElsewhere) return;
        if (_initialized) OnRegionChanged?.Invoke(CurrentRegion); // "Auto" now stands for another region, with other languages
        else OnInitialized?.Invoke(CurrentRegion, CurrentMatchmakingLanguage);
        _initialized = true;
    }

    // ---- the language

    static string DefaultLanguageOf(RegionDefinition region) => LanguageManager.NormalizeIso6391(region.DefaultLanguageCode, English);
    /// <summary>
    /// Compares case exactly, unlike the region codes, so callers normalize the code first.
    /// </summary>
    static LanguageDefinition? FindLanguage(RegionDefinition region, string code) => region.SupportedLanguages.Find(language => language.Code == code);
    static bool IsSame(string one, string other) => string.Equals(one, other, StringComparison.OrdinalIgnoreCase);

    /// <summary>The player's language if the region supports it, else the region's default.</summary>
    internal static LanguageDefinition? ResolveSupportedLanguage(RegionDefinition? region, string? userLanguage) => region is null ? null
        : FindLanguage(region, LanguageManager.NormalizeIso6391(userLanguage, English)) ?? FindLanguage(region, DefaultLanguageOf(region))
            ?? FindLanguage(region, English) ?? region.SupportedLanguages.FirstOrDefault();

    void ApplyUserLanguageToMatchmaking(RegionDefinition region) =>
        Speak(region, UserDetails.Instance?.LanguageCode is { Length: > 0 } code ? code : English, "user language");

    /// <summary>
    /// A new interface language replaces a matchmaking language that was set by hand.
    /// </summary>
    void HandleUiLanguageChanged(string uiCode) => Speak(EffectiveRegion, uiCode, "UI language");

    void Speak(RegionDefinition region, string language, string source)
    {
        // Tries the wanted language, the region's default, English, then the first in the list.
        // For a player with fr, South Korea ("ko en") gives ko, because the default comes before
        // English. Null remains only for a region without languages.
        var resolved = ResolveSupportedLanguage(region, language);
        if (resolved is null)
            GameLog.Warn($"[LanguageRegionManager] Could not resolve matchmaking language for region {region.Code} using {source} {language}");
        else Take(resolved);
    }

    /// <summary>Sets the matchmaking language to one that the region supports.</summary>
    public void SetMatchmakingLanguage(string? code)
    {
        var region = EffectiveRegion;
        // Unlike Speak, this does not fall back when the region lacks the language: the current
        // one then stays.
        if (FindLanguage(region, LanguageManager.NormalizeIso6391(code, DefaultLanguageOf(region))) is { } language) Take(language);
    }

    void Take(LanguageDefinition language)
    {
        // Resolving runs again on many occasions, so an unchanged code must not raise the event.
        if (CurrentMatchmakingLanguage?.Code == language.Code) return;
        CurrentMatchmakingLanguage = language;
        OnLanguageChanged?.Invoke(language);
    }
}
