/*
 * Connects a drop-down with the game's language. Populate fills it when it is enabled and whenever
 * localization is switched on or off, a choice by the player goes to LanguageManager, and a change
 * made elsewhere comes back through SelectCurrent. The array of codes and the options must keep
 * the same order, since only an index passes between them.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Settings;

/// <summary>Lists every language for which this machine has a font, in that language. If there is no choice, only the current one.</summary>
public sealed class LanguageDropdown : Component
{
    [Needed] public Choice Choice = null!;

    string[] shown = []; // two letters each

    public static void Add(Area row)
    {
        var choice = row.DropDown(0, "English");
        choice.Area.SizeDelta = new(380, 40);
        choice.Object.Add<LanguageDropdown>(languages => languages.Choice = choice);
    }

    /// <summary>
    /// Reads the field at the time of the choice, so the index fits the latest list.
    /// </summary>
    protected override void Created() => Choice.Changed += index =>
    {
        LanguageManager.Instance?.SetLocale(shown[index]);
    };

    protected override void Enabled()
    {
        LanguageManager.OnLanguageChanged += SelectCurrent;
        LanguageManager.OnLocalizationAvailabilityChanged += Populate;
        // Changes are not heard while disabled, so the list is rebuilt here. Without a manager,
        // localization counts as enabled.
        Populate(LanguageManager.Instance == null || LanguageManager.Instance.IsLocalizationEnabled);
    }

    protected override void Disabled()
    {
        LanguageManager.OnLanguageChanged -= SelectCurrent;
        LanguageManager.OnLocalizationAvailabilityChanged -= Populate;
    }

    void Populate(bool isLocalizationEnabled)
    {
        string current = LanguageManager.Instance == null ? LanguageManager.AvailableLocales[0] : LanguageManager.Instance.GetCurrentLocaleCode();
        // The current language stays in even if its name cannot be written, so that it can still
        // be selected.
        shown = isLocalizationEnabled ? [.. LanguageManager.AvailableLocales.Where(code => code == current || Wording.CanWrite(NameOf(code)))] : [current];
        Choice.SetOptions([.. shown.Select(static code => Wording.Quote + NameOf(code))]);
        Choice.IsInteractable = shown.Length > 1;
        SelectCurrent(current);
    }

    void SelectCurrent(string code)
    {
        // Set without notifying, or Changed would set the language again. A code that is not
        // listed leaves the selection alone.
        if (Array.IndexOf(shown, code) is >= 0 and var place) Choice.SetWithoutNotifying(place);
    }

    static string NameOf(string code)
    {
        string name = LanguageManager.CultureOf(code).NativeName;
        // Many languages write their own name in lower case: "français" becomes "Français".
        return char.ToUpperInvariant(name[0]) + name[1..];
    }
}
