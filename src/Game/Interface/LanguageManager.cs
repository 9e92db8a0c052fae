using System.Globalization;
using Kestrava.Engine;
using Kestrava.Engine.Content;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Foundation.LiveConfig;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Interface;

/// <summary>
/// The language of the game's texts. Whether players can choose one is set in the live configuration; their choice is saved with their profile.
/// </summary>
[OnlyOne(Second.Rests)]
public sealed class LanguageManager : Component
{
    const string English = "en", LastSpoken = "language";

    /// <summary>Two-letter codes, in the order in which they are offered.</summary>
    public static readonly List<string> AvailableLocales = [English, "de", "es", "fr", "pt", "tr", "ar", "hi", "zh", "ja", "ko"];

    public string defaultLocaleCode = English;

    static string selectedLocale = English, spoken = English;

    /// <summary>Raised after a new language was saved, with its two-letter code.</summary>
    public static event Action<string>? OnLanguageChanged;
    public static event Action<bool>? OnLocalizationAvailabilityChanged;

    public static LanguageManager? Instance => Only<LanguageManager>.Living;
    public bool IsLocalizationEnabled { get; private set; }

    protected override void Created() => defaultLocaleCode = NormalizeIso6391(defaultLocaleCode, English);
    protected override void Started() => StartRoutine(Begin());

    IEnumerator<Wait> Begin()
    {
        yield return Wait.Until(static () => LiveConfigService.HasCompletedStartupLoad);
        bool wasEnabled = IsLocalizationEnabled;
        IsLocalizationEnabled = LiveConfigService.GetBool(GameConfigs.EnableLocalization.Key);
        string? saved = UserDetails.Instance?.LanguageCode;
        Apply(IsLocalizationEnabled && !string.IsNullOrEmpty(saved) ? saved : defaultLocaleCode);
        if (wasEnabled != IsLocalizationEnabled) OnLocalizationAvailabilityChanged?.Invoke(IsLocalizationEnabled);
        if (!IsLocalizationEnabled) OnLanguageChanged?.Invoke(defaultLocaleCode);
        foreach (string code in AvailableLocales) // find one font per frame, because the settings need all of them at once
        {
            yield return Wait.NextFrame;
            Wording.CanWrite(CultureOf(code).NativeName);
        }
    }

    public string GetCurrentLocaleCode() => IsLocalizationEnabled ? selectedLocale : defaultLocaleCode;
    public string GetEffectiveLocaleCode(string? localeCode) => IsLocalizationEnabled ? NormalizeIso6391(localeCode, defaultLocaleCode) : defaultLocaleCode;

    public void SetLocale(string? localeCode)
    {
        if (IsLocalizationEnabled) Apply(localeCode);
    }

    public void SetLocaleByIndex(int index)
    {
        if ((uint)index < (uint)AvailableLocales.Count) SetLocale(AvailableLocales[index]);
    }

    void Apply(string? localeCode)
    {
        string code = GetEffectiveLocaleCode(localeCode);
        Speak(code);
        if (code == selectedLocale || code != spoken) return;
        selectedLocale = code;
        if (!IsLocalizationEnabled) return;
        Save(code);
        OnLanguageChanged?.Invoke(code);
    }

    /// <summary>Uses the language of the last run or of the device, because the first screen appears before profile and configuration are loaded.</summary>
    public static void GoOnSpeaking() => Speak(Preferences.GetText(LastSpoken, GetPhoneLanguageCode()));

    static void Speak(string code)
    {
        if (code == spoken || !AvailableLocales.Contains(code)) return;
        spoken = code;
        Preferences.SetText(LastSpoken, code);
        Wording.Speak(code == English ? null : Words.In(code), CultureOf(code));
    }

    static void Save(string code)
    {
        if (UserDetails.Instance is not { } details)
        {
            Log.Warn("[LanguageManager] UserDetails.Instance is null, cannot persist language choice.");
            return;
        }
        bool isOwnChoice = code != GetPhoneLanguageCode();
        if (details.LanguageCode == code && details.IsLanguageDifferentFromPhone == isOwnChoice) return;
        (details.LanguageCode, details.IsLanguageDifferentFromPhone) = (code, isOwnChoice);
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    /// <summary>Portuguese means the European variant.</summary>
    public static CultureInfo CultureOf(string code) => CultureInfo.GetCultureInfo(code == "pt" ? "pt-PT" : code);

    /// <summary>Turns "pt-BR" into "pt", and anything that is not a language code into the fallback.</summary>
    public static string NormalizeIso6391(string? code, string fallback)
    {
        string language = (code ?? "").Trim().Split('-', '_')[0].ToLowerInvariant();
        return language.Length == 2 && language.All(char.IsLetter) ? language : fallback;
    }

    /// <summary>The device's language if the game supports it, otherwise English.</summary>
    public static string GetPhoneLanguageCode()
    {
        string code = CultureInfo.CurrentUICulture.TwoLetterISOLanguageName;
        return AvailableLocales.Contains(code) ? code : English;
    }

    static LanguageManager() => Statics.ResetWith(ResetStatics);

    static void ResetStatics()
    {
        selectedLocale = spoken = English;
        Wording.Speak(null);
        OnLanguageChanged = null;
        OnLocalizationAvailabilityChanged = null;
    }
}
