/*
 * Runs the profile sheet: a header with the player, and below it one of three pages for figures, a
 * new name or achievements. Build lays out the widgets and fills the fields, Created connects the
 * buttons, and Enabled opens the main page and refreshes the figures. Page changes go through
 * Show, which also refreshes the menu's back button. A new name is checked, sent to the server
 * when logged in, then stored in UserDetails and shown; if no answer comes, it is stored all the
 * same and marked as unsent.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Backend;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Screens;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Menus.Profile;

/// <summary>The player's profile, with the statistics of their driving.</summary>
public sealed class PlayerProfilePanelManager : Component, IMenuInternalBackHandler
{
    /// <summary>
    /// The roots of the three pages. Show leaves just one of them active, and the back handling
    /// reads its state from them.
    /// </summary>
    [Needed] public SceneObject mainProfilePanel = null!, changeNamePanel = null!, AchievementsPanel = null!;
    [Needed] public Text AchievementCount = null!;
    [Needed] public Text playerNameText = null!, playerLevelText = null!;
    [Needed] public Avatar playerAvatarImage = null!;
    [Needed] public LaneLine LevelProgress = null!;
    [Needed] public Text playerDistanceText = null!, playerDriveTimeText = null!, playerRaceWinsText = null!;
    [Needed] public Text bestTopSpeedText = null!, bestDriftScoreText = null!, totalDriftDistanceText = null!, carsOwnedText = null!;
    [Needed] public Button editProfileButton = null!, openChangeNamePanelButton = null!;
    [Needed] public Button approveUsernameChangeButton = null!, cancelUsernameChangeButton = null!;
    [Needed] public InputField newUsernameInput = null!;

    public static void Build(Area screen)
    {
        screen.Child<Shade>().Area.Band(1, 130);
        var sheet = screen.SideSheet(top: 104);
        screen.Object.Add<PlayerProfilePanelManager>(profile =>
        {
            // The header goes straight into the sheet and not into a page, so it stays visible
            // whichever page is open. The calls also set the order from top to bottom.
            profile.AddPlayer(sheet);
            profile.AddFigures(sheet.Column(16, "Main"));
            profile.AddNewName(sheet.Column(16, "New name"));
            profile.AddAchievements(sheet.Column(16, "Achievements"));
        });
    }

    void AddPlayer(Area sheet)
    {
        var player = sheet.Row(18);
        playerAvatarImage = player.Avatar("", isYou: true, 76);
        var words = player.Column(6);
        words.Grow = 1;
        var title = words.Row(10);
        playerNameText = title.Text("", Letters.Headline);
        (playerNameText.IsLiteral, playerNameText.SmallestSize, playerNameText.Area.Grow) = (true, 18, 1);
        openChangeNamePanelButton = title.IconButton(Icons.Edit, 34);
        var progress = words.Row(10);
        playerLevelText = progress.Text("", Letters.LabelBold);
        LevelProgress = progress.Lane(0, Ink.Ember);
        LevelProgress.Area.Grow = 1;
    }

    void AddFigures(Area sheet)
    {
        (mainProfilePanel, sheet.Grow) = (sheet.Object, 1);
        var figures = sheet.Row();
        playerDistanceText = AddFigure(figures, "Driven");
        playerDriveTimeText = AddFigure(figures, "At the wheel");
        playerRaceWinsText = AddFigure(figures, "Races won");
        sheet.Line();
        bestTopSpeedText = AddBest(sheet, Icons.Cruise, "Best Top Speed");
        bestDriftScoreText = AddBest(sheet, Icons.Drift, "Best Drift Score");
        totalDriftDistanceText = AddBest(sheet, Icons.Steering, "Total Drift Distance");
        carsOwnedText = AddBest(sheet, Icons.Garage, "Cars Owned");
        sheet.Spring();
        var achievements = sheet.Pressable("Achievements", PressGround.Card, 14).AsRow();
        // The field is read at the click, so it does no harm that AddAchievements fills it only
        // after this method has run.
        achievements.Clicked += () => Show(AchievementsPanel);
        achievements.Area.Icon(Icons.Trophy, 20, Ink.Gold);
        achievements.Area.Text("Achievements", Letters.BodyBold).Area.Grow = 1;
        AchievementCount = achievements.Area.Text("", Letters.LabelBold, Ink.Soft);
        editProfileButton = sheet.Button("Edit profile", Icons.Edit);
        editProfileButton.Area.SizeDelta = new(0, 52);
    }

    static Text AddFigure(Area row, string name)
    {
        // Equal growth from the same small width gives the three figures equal columns, however
        // long their texts are.
        var column = row.Column(5);
        (column.Grow, column.SizeDelta) = (1, new(1, 0));
        var figure = column.Text("", Letters.Title);
        figure.SmallestSize = 15;
        column.Text(name, Letters.Label, Ink.Soft);
        return figure;
    }

    static Text AddBest(Area sheet, Icon icon, string name)
    {
        var row = sheet.Row(14);
        row.SizeDelta = new(0, 34);
        row.Icon(icon, 20, Ink.Soft);
        row.Text(name, Letters.Body).Area.Grow = 1;
        return row.Text("", Letters.Lead);
    }

    void AddNewName(Area sheet)
    {
        (changeNamePanel, sheet.Grow) = (sheet.Object, 1);
        var name = sheet.Column(6);
        // The name is entered with the same field as in the intro, and OnApproveUsernameChange
        // checks it against that panel's shortest length and shows its rule.
        newUsernameInput = IntroNicknameSelectionPanel.AddName(name, name);
        sheet.Spring();
        var answers = sheet.Row();
        cancelUsernameChangeButton = answers.Button("Cancel");
        cancelUsernameChangeButton.Area.SizeDelta = new(140, 52);
        approveUsernameChangeButton = answers.MainButton("Save", Icons.Check);
        (approveUsernameChangeButton.Area.SizeDelta, approveUsernameChangeButton.Area.Grow) = (new(0, 52), 1);
    }

    void AddAchievements(Area sheet)
    {
        (AchievementsPanel, sheet.Grow) = (sheet.Object, 1);
        AchievementsPanelManager.Build(sheet);
    }

    protected override void Created()
    {
        editProfileButton.Clicked += RequestEditProfile;
        openChangeNamePanelButton.Clicked += ShowChangeNamePanel;
        // The task is not awaited, so the click returns as soon as the request is waiting for its
        // answer.
        approveUsernameChangeButton.Clicked += () => _ = OnApproveUsernameChange();
        // Submitting the field presses the Save button, so both ways lead through the same
        // handler.
        newUsernameInput.Submitted += _ => approveUsernameChangeButton.Press();
        cancelUsernameChangeButton.Clicked += ShowMainProfilePanel;
    }

    protected override void Enabled()
    {
        // The event is static and outlives the panel, so Disabled has to detach what is attached
        // here.
        ProgressionManager.OnProgressionChanged += UpdateProfileUI;
        // Opening the profile starts on the main page, even if it was left on another one.
        ShowMainProfilePanel();
        UpdateProfileUI();
    }

    protected override void Disabled() => ProgressionManager.OnProgressionChanged -= UpdateProfileUI;

    public void ShowMainProfilePanel() => Show(mainProfilePanel);

    public void ShowChangeNamePanel()
    {
        Show(changeNamePanel);
        // Text left from an earlier attempt is replaced by the current name, without raising the
        // field's change event.
        newUsernameInput.SetWithoutNotifying(UserDetails.Instance?.Account.Username);
        newUsernameInput.BeginWriting();
    }

    void Show(SceneObject page)
    {
        foreach (var each in (SceneObject[])[mainProfilePanel, changeNamePanel, AchievementsPanel]) each.SetActive(each == page);
        openChangeNamePanelButton.Object.SetActive(page == mainProfilePanel);
        // This comes last because HasInternalBack and PageTitle depend on which page is active,
        // and must already describe the new one.
        MenuTransitionManager.Instance?.RefreshBackButton();
    }

    public bool HasInternalBack => !mainProfilePanel.IsActive;
    public string InternalBackLabel => "Profile";
    /// <summary>
    /// Only tells the two inner pages apart, so it has meaning only while HasInternalBack is true.
    /// </summary>
    public string PageTitle => AchievementsPanel.IsActive ? "Achievements" : "New name";

    /// <summary>
    /// True means the step back was used up here by returning to the main page. On the main page it
    /// gives false and changes nothing, which leaves the step to the caller.
    /// </summary>
    public bool HandleBackButton()
    {
        if (!HasInternalBack) return false;
        ShowMainProfilePanel();
        return true;
    }

    public void RequestEditProfile()
    {
        // Without a menu manager there is no edit screen to go to, so the name page of this panel
        // serves instead.
        if (MenuTransitionManager.Instance != null) MenuTransitionManager.Instance.GoToEditProfile();
        else ShowChangeNamePanel();
    }

    // ---- what is shown

    public void UpdateProfileUI()
    {
        // Without user details the method returns early, and whatever was shown before stays.
        if (UserDetails.Instance is not { } details)
        {
            Log.Warn("UserDetails.Instance is null, cannot update profile UI.");
            return;
        }
        SetPlayerNameText(details.Account.Username);
        // When no picture is found the avatar keeps the one it has.
        if (References.ProfilePictureDatabase?.GetSpriteOrDefault(details.SelectedProfilePictureId) is { } picture) playerAvatarImage.Picture = picture;
        playerLevelText.Content = $"Lvl {ProgressionManager.GetLevelForXp(details.Progress.Xp)}";
        LevelProgress.Part = ProgressionManager.GetLevelProgress(details.Progress.Xp);
        var (done, all) = AchievementsPanelManager.CountDone();
        AchievementCount.Content = $"{done} of {all}";
        // Name, level and achievements are already set by now, as they do not need the statistics.
        // Only the driving figures fall back to zeros.
        if (ProgressionManager.Instance == null || ProgressionManager.Instance.Statistics is not { } seen)
        {
            (playerDistanceText.Content, playerDriveTimeText.Content, playerRaceWinsText.Content) = ("0 KM", "0:00", "0");
            SetAdditionalStats("0 KM/H", "0", "0 M", "0");
            return;
        }
        // The statistics hold kilometres and minutes, while the two formatters take metres and
        // seconds: 12.5 km is passed as 12500 and shown as 12.5 KM.
        playerDistanceText.Content = FormatDistance(seen.DriveDistanceKm * 1000.0);
        playerDriveTimeText.Content = FormatPlayTime(seen.PlayTimeMinutes * 60.0);
        playerRaceWinsText.Content = $"{seen.OnlineRaceWins}";
        SetAdditionalStats($"{seen.BestTopSpeedKph:F0} KM/H", $"{seen.BestDriftPoints:N0}", FormatDistance(seen.DriftTotalMeters),
            $"{Math.Max(seen.CarsOwned, details.OwnedCarKeys.Count)}"); // includes cars from before the statistics began
    }

    public void SetPlayerNameText(string? username) => playerNameText.Content = username ?? "";

    void SetAdditionalStats(string bestTopSpeed, string bestDriftScore, string totalDriftDistance, string carsOwned)
    {
        (bestTopSpeedText.Content, bestDriftScoreText.Content) = (bestTopSpeed, bestDriftScore);
        (totalDriftDistanceText.Content, carsOwnedText.Content) = (totalDriftDistance, carsOwned);
    }

    /// <summary>
    /// The larger limit must come first, since the first match wins. 850 m gives 850.0 M, 12500 m
    /// gives 12.5 KM, and 1234567 m is 1234.567 km and gives 1.2K KM.
    /// </summary>
    public static string FormatDistance(double meters) => (meters / 1000) switch
    {
        >= 1000 and var far => $"{far / 1000:F1}K KM",
        >= 1 and var km => $"{km:F1} KM",
        _ => $"{meters:F1} M",
    };

    /// <summary>Minutes and seconds or, from one hour on, hours and minutes.</summary>
    public static string FormatPlayTime(double totalSeconds)
    {
        // The casts cut off fractions. For 3725 seconds there is 1 hour, and the remaining 125
        // seconds hold 2 full minutes, which gives 1:02.
        int hours = (int)(totalSeconds / 3600), minutes = (int)(totalSeconds % 3600 / 60);
        // The second part always has two digits: 125 seconds give 2:05 and not 2:5.
        return hours > 0 ? $"{hours}:{minutes:D2}" : $"{minutes}:{(int)(totalSeconds % 60):D2}";
    }

    // ---- changing the name

    /// <summary>The player may leave the page before the server answers.</summary>
    async Task OnApproveUsernameChange()
    {
        // Kept from before the request, to notice an unchanged name and to put the old one back if
        // the server refuses.
        string? previous = UserDetails.Instance?.Account.Username;
        string wanted = newUsernameInput.Text.Trim();
        // The length is measured after trimming, so spaces around a name do not help it to reach
        // the minimum.
        if (wanted.Length < IntroNicknameSelectionPanel.ShortestName)
        {
            if (wanted.Length == 0) Log.Warn("Username cannot be empty.");
            InfoToast.Show(IntroNicknameSelectionPanel.Rule);
            newUsernameInput.BeginWriting();
            return;
        }
        // The comparison is exact, so a change of only upper or lower case still counts as a new
        // name and is sent.
        if (wanted == previous)
        {
            Log.Info("Username is the same, no change needed.");
            ShowMainProfilePanel();
            return;
        }
        // A player who is not logged in skips the request: the name is stored on the device and
        // marked to be sent later.
        bool isUnsent = !APIManager.IsLoggedIn;
        if (!isUnsent)
        {
            // Both buttons stay off until the answer comes, so that the change is neither sent
            // twice nor cancelled halfway.
            SetAnswersUsable(false);
            var change = await APIManager.Instance!.ChangeUsernameAsync(wanted);
            // The panel may have been destroyed during the wait, so its widgets are touched only
            // after this check.
            if (this != null) SetAnswersUsable(true);
            isUnsent = change.StatusCode == 0; // no answer: the server may have received it, but it must be sent again
            // There are three outcomes. Status 0 goes on with the name marked as unsent, another
            // failure ends here with the reason, and success goes on with the server's name.
            if (!isUnsent && !change.IsSuccess)
            {
                Log.Error($"Failed to change username: {change.Error}");
                // The reason is shown even when the panel is gone; only putting the old name back
                // into the field needs the panel.
                InfoToast.Show(change.Reason);
                if (this != null) newUsernameInput.SetWithoutNotifying(previous);
                return;
            }
            wanted = change.Data?.Username ?? wanted; // as the server has stored it
        }
        // Storing comes before the check for a destroyed panel, so an accepted name is kept even
        // when the player has left.
        if (UserDetails.Instance is { } details)
        {
            details.Account.Username = wanted;
            // The flag is only ever raised here: if it was already true, a name that was sent
            // leaves it true.
            details.Account.HasUnsentProfile |= isUnsent; // a picture may still be unsent
            _ = UserDetailsJsonHandler.SaveUserDetails(details);
        }
        if (this == null) return;
        SetPlayerNameText(wanted);
        // The player may have moved to another page during the wait and should not be pulled away
        // from it.
        if (changeNamePanel.IsActive) ShowMainProfilePanel();
    }

    void SetAnswersUsable(bool areUsable) => approveUsernameChangeButton.IsInteractable = cancelUsernameChangeButton.IsInteractable = areUsable;
}
