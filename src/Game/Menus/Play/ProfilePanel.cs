/*
 * Shows the player's name and picture, and ties two dropdowns to LanguageRegionManager. Initialize
 * fills the name and picture, and the two Update methods fill the lists and mark the current
 * entry. A choice by the player goes the other way, from Changed through a handler to the manager.
 * Only an index is passed, so the options must stand in the same order as the manager's lists.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus.Play;

/// <summary>The player's name and picture, and the region and language of the rooms.</summary>
public sealed class ProfilePanel : Component
{
    [Needed] public Avatar profileImage = null!;
    [Needed] public Text nameText = null!;
    [Needed] public Choice regionDropdown = null!, languageDropdown = null!;

    protected override void Created()
    {
        regionDropdown.Changed += OnRegionChanged;
        languageDropdown.Changed += OnLanguageChanged;
    }

    public void Initialize(string playerName)
    {
        profileImage.PlayerName = nameText.Content = playerName;
        // Without user details the id is 0; without a picture database the picture becomes null.
        profileImage.Picture = References.ProfilePictureDatabase?.GetSpriteOrDefault(UserDetails.Instance?.SelectedProfilePictureId ?? 0);
    }

    // Filling a list is not a choice by the player, so it raises no event.

    public void UpdateRegionDropdown(List<RegionDefinition> regions, RegionDefinition current) =>
        regionDropdown.SetOptions([.. regions.Select(region => region.Name)], regions.FindIndex(region => region.Code == current.Code));

    /// <summary>
    /// The current language is found by its code; FindIndex gives -1 when none matches.
    /// </summary>
    public void UpdateLanguageDropdown(List<LanguageDefinition> languages, LanguageDefinition current) =>
        languageDropdown.SetOptions([.. languages.Select(language => language.Name)], languages.FindIndex(language => language.Code == current.Code));

    static void OnRegionChanged(int index)
    {
        if (LanguageRegionManager.Instance is { } choice) _ = choice.SwitchToRegion(choice.regionData[index].Code);
    }

    static void OnLanguageChanged(int index)
    {
        // The index counts within the effective region's languages, so the dropdown must have been
        // filled from that same list.
        if (LanguageRegionManager.Instance is { } choice)
            choice.SetMatchmakingLanguage(choice.EffectiveRegion.SupportedLanguages[index].Code);
    }
}
