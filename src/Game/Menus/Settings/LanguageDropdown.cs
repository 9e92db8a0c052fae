using System.Globalization;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Widgets;

namespace Kestrava.Game.Menus.Settings;

/// <summary>Every language under its own name. Where there is no choice, the one in use.</summary>
public sealed class LanguageDropdown : Component
{
    [Needed] public Choice Choice = null!;

    public static void Add(Area row)
    {
        var choice = row.DropDown(0, "English");
        choice.Area.SizeDelta = new(380, 40);
        choice.Object.Add<LanguageDropdown>(languages => languages.Choice = choice);
    }

    protected override void Created() => Choice.Changed += static index =>
    {
        if (LanguageManager.Instance != null) LanguageManager.Instance.SetLocaleByIndex(index);
    };

    protected override void Enabled()
    {
        LanguageManager.OnLanguageChanged += SelectCurrent;
        LanguageManager.OnLocalizationAvailabilityChanged += Populate;
        Populate(LanguageManager.Instance == null || LanguageManager.Instance.IsLocalizationEnabled);
    }

    protected override void Disabled()
    {
        LanguageManager.OnLanguageChanged -= SelectCurrent;
        LanguageManager.OnLocalizationAvailabilityChanged -= Populate;
    }

    void Populate(bool isLocalizationEnabled)
    {
        string[] shown = isLocalizationEnabled ? [.. LanguageManager.AvailableLocales] : [LanguageManager.Instance!.defaultLocaleCode];
        Choice.SetOptions([.. shown.Select(NameOf)]);
        Choice.IsInteractable = shown.Length > 1;
        SelectCurrent(LanguageManager.Instance == null ? shown[0] : LanguageManager.Instance.GetCurrentLocaleCode());
    }

    void SelectCurrent(string code)
    {
        for (int i = 0; i < Choice.Options.Count; i++)
            if (Choice.Options[i] == NameOf(code)) Choice.SetWithoutNotifying(i);
    }

    static string NameOf(string code)
    {
        string name = CultureInfo.GetCultureInfo(code).NativeName;
        return char.ToUpperInvariant(name[0]) + name[1..];
    }
}
