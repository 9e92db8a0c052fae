/*
 * Runs the whole game and checks what its menus show, focus, save or charge after the player has
 * left a screen, won or sold something, or pressed too often. The constructor starts the game as a
 * rich player with one car, then a test moves through the menus with MenuTransitionManager and
 * lets time pass with Steps or Until. Cars, scenes and news load over several frames, so tests
 * wait for a state before they rely on it. The daily reward opens by itself in the main menu, so
 * many tests claim it or wait for it first.
 */
using Kestrava.Engine.Drawing;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Scenes;
using Kestrava.Game.Backend;
using Kestrava.Game.CarValues;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Economy.Crates;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Garage.Store;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Interface.Widgets.Looks;
using Kestrava.Game.Interface.Widgets.Signs;
using Kestrava.Game.Menus;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Menus.Main;
using Kestrava.Game.Menus.Play;
using Kestrava.Game.Menus.Profile;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social;
using Kestrava.Game.Workshop;

namespace Kestrava.Game.Tests.Menus;

/// <summary>What menu screens show when the player returns to them after something has changed.</summary>
public sealed class ComeBackTests : WholeGame
{
    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;
    static UpgradePanelManager Upgrades => PersistentReferenceHolder.Instance!.upgradePanel!.Get<UpgradePanelManager>()!;
    static ConfirmationPanelController Question => PersistentReferenceHolder.ConfirmationPanel;
    static MenuVehicleManager Stage => MenuVehicleManager.Instance!;
    /// <summary>
    /// Read anew on each use, as several tests change the selected car and compare it with a key
    /// they stored before.
    /// </summary>
    static string Chosen => UserDetails.Instance!.SelectedOwnedCarKey!;

    public ComeBackTests() => StartGameAsRichPlayer("hatch");

    /// <summary>
    /// Presses a button of the confirmation panel by its exact label; "BUY" and "Buy" belong to
    /// different questions. Last throws if no active button has the label, so a question that
    /// failed to open ends the test.
    /// </summary>
    static void Press(string label)
    {
        var buttons = new List<ButtonLook>();
        Question.Object.FindInChildren(buttons);
        buttons.Last(button => button.Object.IsActive && button.Label == label).Get<Button>()!.Press();
    }

    /// <summary>
    /// Goes through the device, as a real press does, and gives the game two frames to see each
    /// state. The first tap may only make the focus visible instead of acting.
    /// </summary>
    static void Tap(PadButton button)
    {
        Devices.ReportPad(button, true);
        Steps(2);
        Devices.ReportPad(button, false);
        Steps(2);
    }

    /// <summary>
    /// Empties the purse of cash, so that the next purchase must fail and lead to the store.
    /// </summary>
    static void SpendAll() => Assert.True(CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, CurrencyManager.Cash, queueServerDelta: false));

    [Fact]
    public void A_click_on_the_edge_of_the_settings_button_does_not_ask_to_quit()
    {
        Assert.True(DailyRewardsManager.Instance!.TryClaim(1, out _)); // otherwise it would open in between
        Menu.GoToMainMenu();
        var wallet = Find<MenuWallet>();
        Until(() => wallet.Quit.Object.IsActive, "the main menu");
        Steps(3);
        // Tests points at 2% and 98% of each button's width. A neighbour that overlaps an edge,
        // such as Quit beside Settings, would be found on top there.
        foreach (var button in (Button[])[wallet.Bell, wallet.Settings, wallet.Quit])
            foreach (float side in (float[])[0.02f, 0.98f])
                Assert.Same(button.Object, Canvases.Under(button.Area.ScreenPoint(new(side, 0.5f)))!.FindInParents<Button>()!.Object);
    }

    [Fact]
    public void Editing_the_character_ends_on_the_profile_screen()
    {
        Menu.GoToProfile();
        Menu.GoToEditProfile();
        Find<IntroNicknameSelectionPanel>().nextButton.Press();
        // The same panels serve the introduction at the first start. Opened from the profile, they
        // must lead back to it.
        Find<IntroCharacterCustomizationPanel>().finishButton.Press();
        Steps(5);
        Assert.Equal(MenuState.Profile, Menu.CurrentState);
    }

    [Fact]
    public void A_double_click_on_Cancel_in_the_name_panel_stays_on_the_profile()
    {
        Menu.GoToProfile();
        var profile = Find<PlayerProfilePanelManager>();
        profile.ShowChangeNamePanel();
        // The panel stays open for a while first, so that the clicks are not ignored as too early.
        Steps(30);
        // The first click closes the panel; the second lands on whatever lies at that point of the
        // profile and must not leave the screen.
        ClickTwice(profile.cancelUsernameChangeButton.Area.ScreenPoint(At.Middle));
        Assert.Equal((MenuState.Profile, true), (Menu.CurrentState, profile.mainProfilePanel.IsActive));
    }

    [Fact]
    public void After_a_visit_to_the_store_the_character_editor_shows_the_character_again()
    {
        Menu.GoToProfile();
        Menu.GoToEditProfile();
        Find<IntroNicknameSelectionPanel>().nextButton.Press();
        Menu.GoStore();
        Steps(5);
        // The store presents the car and the editor the character in the same place, so each
        // change of screen has to swap them.
        Assert.True(Stage.vehicleManager!.Object.IsActive);
        Menu.GoBack();
        Steps(5);
        Assert.False(Stage.vehicleManager!.Object.IsActive);
        Until(static () => Find<PreviewCharacter>().Object.FindInChildren<SkinnedRenderer>() != null, "the person");
        Find<IntroCharacterCustomizationPanel>().finishButton.Press();
        Steps(5);
        // Leaving the editor must show the car again, or the other menus would have an empty
        // stage.
        Assert.Equal((MenuState.Profile, true), (Menu.CurrentState, Stage.vehicleManager!.Object.IsActive));
    }

    /// <summary>On the way from the new cars to the editor, the menu loads the player's own car again.</summary>
    [Fact]
    public void A_car_that_is_still_loading_does_not_appear_in_the_character_editor()
    {
        Menu.GoGarage(showNewCarsPanel: true);
        // Looking at a car from the catalogue replaces the player's own car on the stage, so the
        // main menu has to load that one again.
        Menu.garagePanel!.Get<CarsPanelManager>()!.OnNewCarSelected(3);
        Menu.GoToMainMenu();
        Menu.GoToProfile();
        Menu.GoToEditProfile();
        // Makes sure that the car is still loading when the editor opens; otherwise the test would
        // not reach the case it is about.
        Assert.Null(Stage.vehicleManager);
        Until(static () => Stage.vehicleManager != null, "the car");
        // The car arrives while the editor is open and must stay hidden, and so must the
        // placeholder that stood for it.
        Assert.Equal((false, false), (Stage.vehicleManager!.Object.IsActive, Stage.menuLoadingPlaceholder!.IsActive));
        Menu.GoBack();
        Assert.True(Stage.vehicleManager.Object.IsActive);
        var looks = Stage.carManager!.carContentLoader!;
        // The car object exists before its looks are complete, so this waits until the parts are
        // loaded and no longer held back.
        Until(() => looks.IsContentLoaded && !looks.IsVisualSuppressed, "the complete car");
    }

    [Fact]
    public void A_visit_to_the_store_keeps_suspension_changes_and_the_create_room_page()
    {
        Menu.GoSuspension();
        var springs = Menu.suspensionPanel!.Get<SuspensionPanelManager>()!;
        var slider = springs.Object.FindInChildren<Slider>()!;
        // The lowest setting serves as a change. The next line confirms that it differs from the
        // saved value, or there would be nothing to keep.
        slider.Value = slider.Minimum;
        Assert.True(springs.HasPreviewChanges);
        Menu.GoStore();
        // During the visit the preview is taken back, and it is restored on the way back from the
        // store.
        Assert.False(springs.HasPreviewChanges);
        Menu.GoBack();
        Assert.Equal((true, slider.Minimum), (springs.HasPreviewChanges, springs.Object.FindInChildren<Slider>()!.Value));

        Menu.GoToMainMenu();
        Menu.GoSuspension();
        // Only the detour to the store keeps unsaved changes. Leaving for the main menu drops
        // them.
        Assert.False(springs.HasPreviewChanges);
        Menu.GoToMainMenu();
        Menu.GoPlay();
        var play = Menu.playPanel!.Get<PlayPanelManager>()!;
        play.ShowCreateRoomView();
        Menu.GoStore();
        Menu.GoBack();
        Assert.Equal(PlayPanelManager.PlayView.CreateRoom, play.currentView);
    }

    [Fact]
    public void A_room_keeps_its_row_when_the_room_list_changes()
    {
        Menu.GoPlay();
        var play = Menu.playPanel!.Get<PlayPanelManager>()!;
        play.ShowJoinRoomView();
        var rooms = Menu.playPanel.FindInChildren<JoinPanelManager>()!;
        rooms.DisplaySessions([new("one", 1, 8), new("two", 2, 8)]);
        // Holds the row itself, not its place, to see below whether the same object is used again
        // for the same room.
        var row = rooms.roomListParent.Object.Children[1].Get<RoomItemUI>()!;
        Steps(30);
        // The button must count as seen before the change, or the check after it would prove
        // nothing.
        Assert.True(row.joinButton.WasSeen);
        rooms.DisplaySessions([new("two", 8, 8), new("three", 1, 8)]);
        Steps(1);
        Assert.Equal(("two", "8/8", "Full"), (row.roomNameText.Content, row.playerCountText.Content, row.joinButton.Get<ButtonLook>()!.Label));
        // Room "one" is gone, so the row of "two" moves from place 1 to 0 and takes the new number
        // of players instead of being built anew.
        Assert.Equal(row.Object, rooms.roomListParent.Object.Children[0]);
        Assert.False(row.joinButton.WasSeen); // the row has moved, so a press may have been meant for another one
    }

    [Fact]
    public void The_focus_starts_on_a_room_and_moves_to_its_neighbour_if_the_room_closes()
    {
        Menu.GoPlay();
        Menu.playPanel!.Get<PlayPanelManager>()!.ShowJoinRoomView();
        var rooms = Menu.playPanel.FindInChildren<JoinPanelManager>()!;
        List<SessionInfo> all = [.. Enumerable.Range(0, 6).Select(static number => new SessionInfo($"{number}", 1, 8))];
        rooms.DisplaySessions(all);
        Steps(10);
        Assert.Equal("0", Here());
        // The last of six rooms is "5". When it closes there is no next room, so the focus must go
        // to the one before it, "4".
        Focus.Set(rooms.roomListParent.Object.Children[^1].Get<RoomItemUI>()!.joinButton);
        Steps(2);
        rooms.DisplaySessions(all[..^1]);
        Steps(10);
        Assert.Equal("4", Here());

        // Finds the row around the focused button. An empty name means that the focus is somewhere
        // else.
        static string Here() => Focus.Current!.Object.FindInParents<RoomItemUI>() is RoomItemUI row ? row.roomNameText.Content : "";
    }

    [Fact]
    public void The_garage_shows_the_new_score_after_an_upgrade()
    {
        Menu.GoGarage();
        Menu.GoTuning();
        Menu.GoUpgrade();
        Upgrades.OnCategorySelected((int)UpgradePartType.Brakes);
        Upgrades.BuyUpgrade(1);
        for (int i = 0; i < 3; i++) Menu.GoBack(); // by way of the list of all parts
        Steps(2);
        Assert.Equal(MenuState.Garage, Menu.CurrentState);
        // Calculated from the saved file, so the test also notices if the upgrade was shown but
        // not saved.
        int score = GarageCarDataUtility.CalculateScore(CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(Chosen))!);
        var plates = new List<ScorePlate>();
        Menu.garagePanel!.FindInChildren(plates);
        // Plates that are hidden may keep an old score and are left out. Both visible ones must
        // agree.
        Assert.Equal([score, score], plates.Where(static plate => plate.Object.IsActive).Select(static plate => plate.Score)); // card and figures
    }

    [Fact]
    public void A_purchase_the_player_could_not_afford_is_offered_again_after_the_store()
    {
        Menu.GoGarage(showNewCarsPanel: true);
        SpendAll();
        var cars = Menu.garagePanel!.Get<CarsPanelManager>()!;
        const int Looked = 3;
        cars.OnNewCarSelected(Looked);
        // Without money, the answer to the question opens the store and closes the question.
        Press("BUY");
        Assert.Equal((MenuState.Store, false), (Menu.CurrentState, Question.IsShown));
        Menu.GoBack();
        // Coming back restores the screen, the question and the car that was looked at, so the
        // player can go on where the purchase stopped.
        Assert.Equal((MenuState.Garage, true, CarRegistryHolder.GetCarData(Looked)!.carId), (Menu.CurrentState, Question.IsShown, Stage.vehicleAddress));

        Menu.GoBack(); // to the player's cars
        Menu.GoBack();
        // The player's own car loads over several frames. Until it is there, the upgrade screen
        // would have the catalogue car or none to work on.
        Until(static () => References.CurrentVehicle.CarValuesManager is var car && car != null && car.ownedCarKey == Chosen, "the player's own car");
        Menu.GoUpgrade();
        Upgrades.OnCategorySelected((int)UpgradePartType.Turbo);
        Press("Buy");
        Assert.Equal(MenuState.Store, Menu.CurrentState);
        CurrencyManager.AddCurrency(CurrencyType.Cash, 100_000);
        // Now there is enough cash, so the question that is offered again can be answered and the
        // upgrade is saved as tier 1.
        Menu.GoBack();
        Press("Buy");
        Assert.Equal(1, CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(Chosen))!.GetEquippedTier(UpgradePartType.Turbo));
    }

    [Fact]
    public void The_gamepads_buy_button_offers_the_focused_car_not_the_previous_one()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day"); // the last screen that opens by itself
        Menu.GoGarage(showNewCarsPanel: true);
        Steps(60);
        Tap(PadButton.Right); // shows the focus
        var other = Menu.garagePanel!.FindInChildren<ScrollView>()!.Content.Object.Children[1].Get<Button>()!;
        // The focus moves without a press, so the first car is still the chosen one. The buy
        // button must choose the focused car before it asks.
        Focus.Set(other);
        Tap(PadButton.North);
        Assert.Equal((true, true, CarRegistryHolder.GetCarData(1)!.carId), (other.IsChosen, Question.IsShown, Stage.vehicleAddress));
    }

    [Fact]
    public void The_gamepads_buy_button_on_a_locked_tier_selects_and_buys_the_first_tier()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        Menu.GoUpgrade();
        Upgrades.OnCategorySelected((int)UpgradePartType.Turbo);
        // Tier 3 is locked while the first tier is missing, so it cannot be bought directly.
        Upgrades.OnTierSelected(3);
        // Two presses must end with tier 1 bought, neither a locked tier nor a second one. The
        // pauses keep them from being ignored as too quick.
        for (int i = 0; i < 2; i++)
        {
            Steps(60);
            Tap(PadButton.North);
        }
        Assert.Equal(1, CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(Chosen))!.GetEquippedTier(UpgradePartType.Turbo));
    }

    [Fact]
    public void Repeated_presses_of_the_gamepads_buy_button_buy_one_tier_after_another()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        Menu.GoUpgrade();
        Upgrades.OnCategorySelected((int)UpgradePartType.Turbo);
        Steps(5);
        Tap(PadButton.Right); // shows the focus
        for (int i = 0; i < 2; i++)
        {
            // After a purchase the next tier has to become the selected one by itself, as nothing
            // but the buy button is pressed between the two.
            Steps(60);
            Tap(PadButton.North);
        }
        Assert.Equal(2, CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(Chosen))!.GetEquippedTier(UpgradePartType.Turbo));
    }

    [Theory, InlineData("Roadside crate"), InlineData("Junkyard crate"), InlineData("Focused crate")]
    public void After_opening_a_crate_the_focus_is_not_on_a_button_that_costs_money(string name)
    {
        CurrencyManager.AddCurrency(CurrencyType.Gold, 1_000);
        Menu.GoStore();
        Steps(5);
        var crates = new List<CrateSlotView>();
        SceneLoader.FindAll(crates);
        var buttons = new List<Button>();
        // The crates are told apart by the names of their objects, and Single throws if a name is
        // missing or used twice.
        crates.Single(crate => crate.Object.Name == name).Object.FindInChildren(buttons);
        var purse = CurrencyManager.Wallet;
        Focus.Set(buttons[^1]);
        buttons[^1].Press();
        // Confirms that this opening had a price. Only then could a further press on the same
        // button cost the player again.
        Assert.NotEqual(purse, CurrencyManager.Wallet);
        Until(static () => UnlockItemPanelHandler.Instance!.contentPanel.IsActive, "what was won");
        UnlockItemPanelHandler.Hide();
        Until(static () => Focus.Current != null, "the store");
        // The focus may return to a crate only if its button opens it for free; otherwise it must
        // rest outside the crates' buttons.
        Assert.True(Focus.Current!.Object.FindInParents<CrateActions>() == null || Focus.Current.Get<ButtonLook>()!.Label == "FREE OPEN");
    }

    /// <summary>Impatient players press again and again. What they began with is free, but later there is a price in its place, or under its key.</summary>
    [Theory]
    [InlineData("FREE OPEN", null)]
    [InlineData("FREE OPEN", null, 27)] // calmly, once a second
    [InlineData("Junkyard crate", null, 27)] // in the inventory; it opens the store
    [InlineData("Show", null)] // the upgrade that must be bought first
    [InlineData("Show", Key.F)]
    [InlineData("CANCEL", Key.Enter)] // the focus returns to the price of the car
    public void Presses_that_began_on_something_free_cost_nothing(string label, Key? key, int pause = 9)
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        if (label == "FREE OPEN") Menu.GoStore();
        else if (label == "Junkyard crate") Menu.GoInventoryTab();
        else if (label == "Show")
        {
            Menu.GoUpgrade();
            Upgrades.OnCategorySelected((int)UpgradePartType.Turbo);
            // Selecting a locked tier makes the screen offer "Show", which leads to the tier that
            // must be bought first.
            Upgrades.OnTierSelected(3);
        }
        else
        {
            Menu.GoGarage(showNewCarsPanel: true);
            Steps(30);
            // Opens the question whose "CANCEL" is then pressed, with the price of the car waiting
            // behind it.
            Press("BUY");
        }
        Steps(60);
        var buttons = new List<Button>();
        SceneLoader.FindAll(buttons);
        // Buttons without a ButtonLook, such as the crate in the inventory, have no label and are
        // found by their object's name.
        var free = buttons.Last(button => button.Object.IsActive && (button.Get<ButtonLook>() is ButtonLook look ? look.Label : button.Object.Name) == label);
        // The pointer and the focus both rest on the free button and are not moved again, so later
        // presses reach whatever takes its place.
        Devices.ReportMouse(Area.Of(free).ScreenPoint(At.Middle), Vector2.One);
        Focus.Set(free);
        Steps(10);
        int cash = CurrencyManager.Cash;
        // A press takes 3 steps down and the pause up, so 24 of them last 9.6 s with a pause of 9
        // and 24 s with 27. That is time enough for another screen or price to appear in between.
        for (int i = 0; i < 24; i++)
        {
            Report(true);
            Steps(3);
            Report(false);
            Steps(pause); // 9: 0.4 s in all
        }
        Assert.Equal(cash, CurrencyManager.Cash);

        // Reports to the device instead of calling Press, because the protection against hasty
        // presses lies on the way from the device to the button.
        void Report(bool isDown)
        {
            if (key is { } pressed) Devices.ReportKey(pressed, isDown);
            else Devices.ReportMouse(MouseButton.Left, isDown);
        }
    }

    [Fact]
    public void Moving_down_to_a_free_crate_focuses_its_free_open_button()
    {
        Menu.GoStore();
        Steps(5);
        var crates = new List<CrateSlotView>();
        SceneLoader.FindAll(crates);
        var buttons = new List<Button>();
        crates.Single(static crate => crate.Object.Name == "Junkyard crate").Object.FindInChildren(buttons);
        Focus.Set(buttons[0]);
        Tap(PadButton.Down); // shows the focus
        Tap(PadButton.Down);
        Assert.Equal("FREE OPEN", Focus.Current!.Get<ButtonLook>()!.Label);
    }

    [Fact]
    public void The_daily_rewards_claim_button_has_the_focus_after_a_visit_to_the_store()
    {
        Menu.GoToDailyReward();
        Steps(30);
        Focus.Set(Menu.menuPersistentPanel!.FindInChildren<Button>()); // the balance that was clicked
        Menu.GoStore();
        Menu.GoBack();
        Steps(30);
        Assert.Equal((MenuState.Progress, true), (Menu.CurrentState, Focus.Current is Button { Confirms: true }));
    }

    [Fact]
    public void A_reward_car_that_cannot_be_saved_can_be_claimed_again_later()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        const int DayOfTheCar = 7;
        // Six days count as claimed and the streak stands at 7, so the car is the next reward.
        var days = ProgressionSaveData.Instance!.DailyRewards;
        (days.CurrentStreakDay, days.ClaimedDays) = (DayOfTheCar, [.. Enumerable.Range(1, DayOfTheCar - 1)]);
        Menu.GoStore();
        Menu.GoBack(); // the page shows that day
        // A file takes the name of the save folder, so nothing can be written into it. The real
        // saves wait elsewhere and are moved back later.
        Directory.Move(CarJsonHandler.GetSaveFolder(), PathOf("elsewhere"));
        File.WriteAllText(CarJsonHandler.GetSaveFolder(), "");
        Claim();
        Steps(30);
        // The failed save closes the page and tells the player the reason. The reward must not be
        // marked as claimed.
        Assert.Equal((MenuState.Main, LocalSaveFileUtil.NoRoom), (Menu.CurrentState, InfoToast.Instance!.infoToastText.Content));

        File.Delete(CarJsonHandler.GetSaveFolder());
        Directory.Move(PathOf("elsewhere"), CarJsonHandler.GetSaveFolder());
        // Counted after the failed attempt, so the second claim must add exactly one car.
        int cars = UserDetails.Instance!.OwnedCarKeys.Count;
        Menu.GoToDailyReward();
        Claim();
        Assert.Equal(cars + 1, UserDetails.Instance.OwnedCarKeys.Count);

        static void Claim()
        {
            var buttons = new List<Button>();
            Menu.progressPanel!.FindInChildren(buttons);
            // Single demands exactly one visible button that confirms; two open rewards or none
            // would throw.
            buttons.Single(static button => button.IsActiveAndEnabled && button.Confirms).Press();
        }
    }

    [Theory]
    [InlineData("nothing")]
    [InlineData("store")]
    [InlineData("news")]
    public void The_next_daily_reward_opens_by_itself_in_the_main_menu(string open)
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        var days = DailyRewardsManager.Instance!;
        Assert.True(days.TryClaim(1, out _));
        Menu.GoToMainMenu();
        Steps(10);
        Assert.Equal(MenuState.Main, Menu.CurrentState);
        if (open == "store") Menu.GoStore();
        if (open == "news") InboxPanel.Open();
        // The window of the first day ends a minute ago, which makes the second day claimable
        // without waiting for it.
        ProgressionSaveData.Instance!.DailyRewards.ClaimWindowEndsUtc = ProgressionTimeUtil.ToTimestamp(DateTime.UtcNow.AddMinutes(-1));
        Steps(10);
        if (open == "store")
        {
            // The reward is due but must not interrupt the store. It opens after the return to the
            // main menu.
            Assert.Equal(MenuState.Store, Menu.CurrentState);
            Menu.GoBack();
        }
        if (open == "news") Find<InboxPanel>().Object.SetActive(false); // fails if the panel was closed while the player read it
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the next day");
        Assert.True(days.IsDayClaimable(2));
    }

    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void A_level_up_is_celebrated_in_the_main_menu_or_at_the_next_start(bool quitsBefore)
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day"); // the last screen that opens by itself
        // Starting from zero makes the amount added below lead exactly to level 3, whatever the
        // rich player had before.
        UserDetails.Instance!.Progress.Xp = 0;
        Menu.GoToMainMenu();
        Steps(5);
        Menu.GoToTasks();
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(3));
        Steps(5);
        // The new level is reached on the tasks screen, where no celebration may open.
        Assert.Equal(0, CountLevelUps());
        if (quitsBefore) Restart();
        else Menu.GoToMainMenu();
        Until(static () => CountLevelUps() > 0, "the new level");
        Steps(5);
        // Several levels gained at once share one screen, and the main menu stays hidden behind
        // it.
        Assert.Equal((1, false), (CountLevelUps(), Menu.mainPanel!.IsActive));
        Assert.True(ConfettiOverlayController.Instance?.confettiParticles!.IsPlaying);
    }

    /// <summary>The player follows a friend into another room, and the menu is only a stop on the way.</summary>
    [Fact]
    public void The_level_up_screen_waits_if_the_player_returns_to_the_road_at_once()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        UserDetails.Instance!.Progress.Xp = 0;
        Menu.GoToMainMenu();
        Steps(5);
        Menu.GoToTasks();
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(3));
        // The connection starts first, so the main menu opens when the game is already about to
        // leave it.
        NetworkConnectionManager.Instance!.StartPlayNow();
        Menu.GoToMainMenu();
        Until(static () => SceneLoader.Active.Name != "MainMenu", "the road");
        NetworkConnectionManager.Instance.LeaveGameAndReturnToMenu();
        // The celebration must still be due after the drive. Had it been used up during the short
        // stop, this wait would fail.
        Until(static () => CountLevelUps() > 0, "the new level");
    }

    [Fact]
    public void Pending_level_ups_and_rewards_open_before_the_main_menu_is_visible()
    {
        Menu.GoToMainMenu();
        // The rich player's level is higher than 1, so the levels above it count as not yet
        // celebrated.
        UserDetails.Instance!.SeenLevel = 1;
        Restart();
        // No steps run between the restart and this check, because the main menu must not be
        // visible even for a moment.
        Assert.Equal((1, false), (CountLevelUps(), Menu.mainPanel!.IsActive));
        Restart();
        // The level-up came first and is now marked as seen, so the second start goes on to the
        // reward.
        Assert.Equal((0, MenuState.Progress), (CountLevelUps(), Menu.CurrentState)); // the day's reward
    }

    static int CountLevelUps()
    {
        var screens = new List<LevelUpScreen>();
        SceneLoader.FindAll(screens);
        return screens.Count;
    }

    [Fact]
    public void The_menu_counts_every_crate_that_can_be_opened()
    {
        Assert.True(DailyRewardsManager.Instance!.TryClaim(1, out _)); // otherwise it would open in between
        Menu.GoToMainMenu();
        var boards = new List<PlacesBoard>();
        SceneLoader.FindAll(boards);
        Until(() => boards[0].Store.Figure == "2 ready", "the free ones");
        CrateService.AddOwned(References.CrateDatabase!.Get("exotic"), 3);
        // The three crates that were added join the two free ones: 2 + 3 = 5.
        Until(() => boards[0].Store.Figure == "5 ready", "those that were bought");
    }

    [Fact]
    public void A_won_car_is_selected_and_shown_in_the_menu()
    {
        Menu.GoToMainMenu();
        Menu.GoStore();
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var coupe));
        // The car is won outside the garage, so selecting it is part of the reward and needs no
        // action by the player.
        Assert.True(RewardService.Grant(new() { kind = RewardKind.Car, car = coupe }).granted);
        Menu.GoBack();
        Until(static () => References.CurrentVehicle.CarValuesManager is var car && car != null && car.ownedCarKey == Chosen, "the car that was won");
        Assert.Equal("coupe", Stage.vehicleAddress);
    }

    /// <summary>News of a sale from last evening arrives a few seconds after the start.</summary>
    [Fact]
    public void A_car_that_was_just_sold_cannot_be_selected_in_the_garage()
    {
        string sold = Chosen;
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var coupe));
        string kept = CarOwnershipManager.AcquireCar(coupe);
        Menu.GoGarage();
        var garage = Menu.garagePanel!.Get<CarsPanelManager>()!;
        // Shows that place 0 belongs to the car about to be sold, which gives the second attempt
        // below its meaning.
        Assert.True(garage.TrySelectOwnedCar(0, allowMainMenuTransition: true));
        Assert.Equal(sold, Chosen);
        NotificationManager.Instance!.ProcessNotification(new() { Payload = new APIManager.CarSoldPayload { CarName = sold, Price = 9_000 } });
        // The news is handled over several frames. The selection then passes to the car that is
        // left.
        Until(() => Chosen == kept, "the other car");
        Steps(5);
        // The result is not checked: the call may refuse or select the car that moved up. What
        // counts is that the sold car does not come back.
        garage.TrySelectOwnedCar(0, allowMainMenuTransition: true); // where the sold car was listed
        Assert.Equal(kept, Chosen);
    }

    /// <summary>At the start the news may arrive before the car is loaded.</summary>
    [Fact]
    public void A_car_sold_while_it_was_loading_is_replaced_by_another_owned_car()
    {
        string kept = Chosen;
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var coupe));
        string sold = CarOwnershipManager.AcquireCar(coupe);
        // The car to be sold is made the selected one and starts to load, so the news concerns a
        // car that is not there yet.
        UserDetails.Instance!.SelectedOwnedCarKey = sold;
        Stage.SpawnSelectedOrFirstOwnedCar();
        NotificationManager.Instance!.ProcessNotification(new() { Payload = new APIManager.CarSoldPayload { CarName = sold, Price = 9_000 } });
        bool isKnown = false;
        UserDetailsJsonHandler.OnUserDetailsChanged += () => isKnown = true;
        // Each turn begins the loading anew and runs one frame, until the changed player data show
        // that the sale was handled.
        for (; !isKnown; Steps(1)) Stage.SpawnCarByIndex(Stage.vehicleIndex); // restarts the loading, so that the news arrives first
        Until(static () => References.CurrentVehicle.CarValuesManager is var car && car != null, "a car");
        Steps(30);
        // The saved selection and the car on the stage must both have changed; one without the
        // other would show or use a sold car.
        Assert.Equal((kept, kept), (Chosen, References.CurrentVehicle.CarValuesManager!.ownedCarKey));
    }

    /// <summary>The player joins a friend while the menu is hidden to present a new car or a crate.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void The_menu_screens_are_restored_if_a_scene_change_interrupts_a_reward(bool isCrate)
    {
        Menu.GoStore();
        Steps(2);
        string before = Seen();
        // Either reward hides parts of the menu while it is presented. An empty list of prizes is
        // enough, as only the hiding is tested.
        if (isCrate) Assert.True(CrateOpening.TryPlay(default, default, []));
        else NewCarMoment.Show(Chosen, static () => { });
        Steps(2);
        // Confirms that something was hidden, or the comparison at the end would prove nothing.
        Assert.NotEqual(before, Seen());
        if (isCrate) Assert.EndsWith(" 0", Seen()); // the store is hidden, as it would cover the crate
        SceneLoader.Register("Elsewhere", static () => { });
        SceneLoader.Load("Elsewhere");
        Until(static () => SceneLoader.Active.Name == "Elsewhere", "another scene");
        Steps(2);
        // The menu outlives the change of scene, but the presentation does not finish normally.
        // What it had hidden must be shown again all the same.
        Assert.Equal(before, Seen());

        // Sums up the visibility in one text: the back button, its canvas and the opacity of the
        // store, which counts as 1 without a Group. The opacity stands last, so a hidden store
        // ends the text with " 0".
        static string Seen() => $"{PersistentMenuBackButton.Instance!.Object.IsActive} "
            + $"{PersistentMenuBackButton.Instance.Object.FindInParents<Canvas>()!.IsEnabled} "
            + $"{(PersistentReferenceHolder.Instance!.storePanel!.Get<Group>() is Group store ? store.Alpha : 1)}";
    }
}
