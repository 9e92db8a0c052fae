/*
 * Fills the player's status area from the saved user details. Enabling subscribes to the change
 * event and also draws once, because changes made while the component was disabled were not heard;
 * disabling unsubscribes. UpdateStatusBar rewrites the name, picture, rank, level and XP from
 * UserDetails.Instance and keeps no state of its own, so repeated calls do no harm.
 */
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Main;

/// <summary>Shows the player's name, picture and level, and the progress to the next one.</summary>
public sealed class MainMenuUI : Component
{
    [Needed] public Avatar profilePictureImage = null!;
    [Needed] public Text nicknameText = null!, levelText = null!, xpText = null!;
    [Needed] public LaneLine xpBarImage = null!;
    [Needed] public RankBadge rankImage = null!;

    protected override void Enabled()
    {
        UserDetailsJsonHandler.OnUserDetailsChanged += UpdateStatusBar;
        UpdateStatusBar();
    }

    protected override void Disabled() => UserDetailsJsonHandler.OnUserDetailsChanged -= UpdateStatusBar;

    public void UpdateStatusBar()
    {
        var details = UserDetails.Instance;
        // Without loaded details the XP counts as 0, and the lines below fall back to the name
        // "Player", picture 0 and rank 1.
        int xp = details?.Progress.Xp ?? 0, level = ProgressionManager.GetLevelForXp(xp);
        nicknameText.Content = string.IsNullOrEmpty(details?.Account.Username) ? "Player" : details.Account.Username;
        profilePictureImage.Picture = References.ProfilePictureDatabase?.GetSpriteOrDefault(details?.SelectedProfilePictureId ?? 0);
        rankImage.Rank = details?.Progress.Rank ?? 1;
        levelText.Content = $"Level {level}";
        xpText.Content = level >= ProgressionManager.MaxLevel ? "MAX"
            : $"{ProgressionManager.GetXpProgressInLevel(xp):N0} / {ProgressionManager.GetLevelCost(level):N0} <color=white>XP";
        xpBarImage.Part = ProgressionManager.GetLevelProgress(xp);
    }
}
