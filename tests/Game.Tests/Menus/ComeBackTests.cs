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

/// <summary>Screens to which the player returns, after something has changed behind them.</summary>
public sealed class ComeBackTests : WholeGame
{
    static MenuTransitionManager Menu => MenuTransitionManager.Instance!;
    static UpgradePanelManager Upgrades => PersistentReferenceHolder.Instance!.upgradePanel!.Get<UpgradePanelManager>()!;
    static ConfirmationPanelController Question => PersistentReferenceHolder.ConfirmationPanel;
    static MenuVehicleManager Stage => MenuVehicleManager.Instance!;
    static string Chosen => UserDetails.Instance!.SelectedOwnedCarKey!;

    public ComeBackTests() => StartGameAsRichPlayer("hatch");

    static void Press(string label)
    {
        var buttons = new List<ButtonLook>();
        Question.Object.FindInChildren(buttons);
        buttons.Last(button => button.Object.IsActive && button.Label == label).Get<Button>()!.Press();
    }

    static void Tap(PadButton button)
    {
        Devices.ReportPad(button, true);
        Steps(2);
        Devices.ReportPad(button, false);
        Steps(2);
    }

    static void SpendAll() => Assert.True(CurrencyManager.TryRemoveCurrency(CurrencyType.Cash, CurrencyManager.Cash, queueServerDelta: false));

    [Fact]
    public void Whoever_has_changed_his_looks_is_back_at_his_profile()
    {
        Menu.GoToProfile();
        Menu.GoToEditProfile();
        Find<IntroNicknameSelectionPanel>().nextButton.Press();
        Find<IntroCharacterCustomizationPanel>().finishButton.Press();
        Steps(5);
        Assert.Equal(MenuState.Profile, Menu.CurrentState);
    }

    [Fact]
    public void The_second_click_on_Cancel_does_not_lead_from_the_name_to_the_looks()
    {
        Menu.GoToProfile();
        var profile = Find<PlayerProfilePanelManager>();
        profile.ShowChangeNamePanel();
        Steps(30);
        ClickTwice(profile.cancelUsernameChangeButton.Area.ScreenPoint(At.Middle));
        Assert.Equal((MenuState.Profile, true), (Menu.CurrentState, profile.mainProfilePanel.IsActive));
    }

    [Fact]
    public void Whoever_looks_into_the_store_while_he_dresses_finds_himself_on_the_stage_again()
    {
        Menu.GoToProfile();
        Menu.GoToEditProfile();
        Find<IntroNicknameSelectionPanel>().nextButton.Press();
        Menu.GoStore();
        Steps(5);
        Assert.True(Stage.vehicleManager!.Object.IsActive);
        Menu.GoBack();
        Steps(5);
        Assert.False(Stage.vehicleManager!.Object.IsActive);
        Until(static () => Find<PreviewCharacter>().Object.FindInChildren<SkinnedRenderer>() != null, "the person");
        Find<IntroCharacterCustomizationPanel>().finishButton.Press();
        Steps(5);
        Assert.Equal((MenuState.Profile, true), (Menu.CurrentState, Stage.vehicleManager!.Object.IsActive));
    }

    [Fact]
    public void Whoever_looks_into_the_store_finds_his_springs_and_his_room_as_he_left_them()
    {
        Menu.GoSuspension();
        var springs = Menu.suspensionPanel!.Get<SuspensionPanelManager>()!;
        var slider = springs.Object.FindInChildren<Slider>()!;
        slider.Value = slider.Minimum;
        Assert.True(springs.HasPreviewChanges);
        Menu.GoStore();
        Assert.False(springs.HasPreviewChanges);
        Menu.GoBack();
        Assert.Equal((true, slider.Minimum), (springs.HasPreviewChanges, springs.Object.FindInChildren<Slider>()!.Value));

        Menu.GoToMainMenu();
        Menu.GoSuspension();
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
    public void A_room_keeps_its_row_while_others_come_and_go()
    {
        Menu.GoPlay();
        var play = Menu.playPanel!.Get<PlayPanelManager>()!;
        play.ShowJoinRoomView();
        var rooms = Menu.playPanel.FindInChildren<JoinPanelManager>()!;
        rooms.DisplaySessions([new("one", 1, 8), new("two", 2, 8)]);
        var row = rooms.roomListParent.Object.Children[1].Get<RoomItemUI>()!;
        Steps(30);
        Assert.True(row.joinButton.WasSeen);
        rooms.DisplaySessions([new("two", 8, 8), new("three", 1, 8)]);
        Steps(1);
        Assert.Equal(("two", "8/8", "Full"), (row.roomNameText.Content, row.playerCountText.Content, row.joinButton.Get<ButtonLook>()!.Label));
        Assert.Equal(row.Object, rooms.roomListParent.Object.Children[0]);
        Assert.False(row.joinButton.WasSeen); // it has moved up under the finger
    }

    [Fact]
    public void With_a_pad_the_list_opens_on_a_room_and_whoever_chooses_stays_near_his_place_when_it_closes()
    {
        Menu.GoPlay();
        Menu.playPanel!.Get<PlayPanelManager>()!.ShowJoinRoomView();
        var rooms = Menu.playPanel.FindInChildren<JoinPanelManager>()!;
        List<SessionInfo> all = [.. Enumerable.Range(0, 6).Select(static number => new SessionInfo($"{number}", 1, 8))];
        rooms.DisplaySessions(all);
        Steps(10);
        Assert.Equal("0", Here());
        Focus.Set(rooms.roomListParent.Object.Children[^1].Get<RoomItemUI>()!.joinButton);
        Steps(2);
        rooms.DisplaySessions(all[..^1]);
        Steps(10);
        Assert.Equal("4", Here());

        static string Here() => Focus.Current!.Object.FindInParents<RoomItemUI>() is RoomItemUI row ? row.roomNameText.Content : "";
    }

    [Fact]
    public void The_garage_tells_what_the_car_has_become()
    {
        Menu.GoGarage();
        Menu.GoTuning();
        Menu.GoUpgrade();
        Upgrades.OnCategorySelected((int)UpgradePartType.Brakes);
        Upgrades.BuyUpgrade(1);
        for (int i = 0; i < 3; i++) Menu.GoBack(); // over the list of all parts
        Steps(2);
        Assert.Equal(MenuState.Garage, Menu.CurrentState);
        int score = GarageCarDataUtility.CalculateScore(CarJsonHandler.LoadCarValues(CarJsonHandler.GetFilePath(Chosen))!);
        var plates = new List<ScorePlate>();
        Menu.garagePanel!.FindInChildren(plates);
        Assert.Equal([score, score], plates.Where(static plate => plate.Object.IsActive).Select(static plate => plate.Score)); // card and figures
    }

    [Fact]
    public void What_was_too_dear_is_still_asked_about_after_the_store()
    {
        Menu.GoGarage(showNewCarsPanel: true);
        SpendAll();
        var cars = Menu.garagePanel!.Get<CarsPanelManager>()!;
        const int Looked = 3;
        cars.OnNewCarSelected(Looked);
        Press("BUY");
        Assert.Equal((MenuState.Store, false), (Menu.CurrentState, Question.IsShown));
        Menu.GoBack();
        Assert.Equal((MenuState.Garage, true, CarRegistryHolder.GetCarData(Looked)!.carId), (Menu.CurrentState, Question.IsShown, Stage.vehicleAddress));

        Menu.GoBack(); // to the player's cars
        Menu.GoBack();
        Until(static () => References.CurrentVehicle.CarValuesManager is var car && car != null && car.ownedCarKey == Chosen, "the player's own car");
        Menu.GoUpgrade();
        Upgrades.OnCategorySelected((int)UpgradePartType.Turbo);
        Press("Buy");
        Assert.Equal(MenuState.Store, Menu.CurrentState);
        CurrencyManager.AddCurrency(CurrencyType.Cash, 100_000);
        Menu.GoBack();
        Press("Buy");
        Assert.Equal(1, CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(Chosen))!.GetEquippedTier(UpgradePartType.Turbo));
    }

    [Fact]
    public void The_pad_buys_the_car_on_which_it_stands_and_not_the_one_that_was_asked_about()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day"); // the last screen that opens by itself
        Menu.GoGarage(showNewCarsPanel: true);
        Steps(60);
        Tap(PadButton.Right); // shows the focus
        var other = Menu.garagePanel!.FindInChildren<ScrollView>()!.Content.Object.Children[1].Get<Button>()!;
        Focus.Set(other);
        Tap(PadButton.North);
        Assert.Equal((true, true, CarRegistryHolder.GetCarData(1)!.carId), (other.IsChosen, Question.IsShown, Stage.vehicleAddress));
    }

    [Fact]
    public void The_pad_is_led_from_a_part_that_is_too_early_to_the_one_that_comes_first_and_buys_it()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        Menu.GoUpgrade();
        Upgrades.OnCategorySelected((int)UpgradePartType.Turbo);
        Upgrades.OnTierSelected(3);
        for (int i = 0; i < 2; i++)
        {
            Steps(60);
            Tap(PadButton.North);
        }
        Assert.Equal(1, CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(Chosen))!.GetEquippedTier(UpgradePartType.Turbo));
    }

    [Fact]
    public void With_the_pad_one_press_after_the_other_buys_the_steps_of_a_part()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        Menu.GoUpgrade();
        Upgrades.OnCategorySelected((int)UpgradePartType.Turbo);
        Steps(5);
        Tap(PadButton.Right); // shows the focus
        for (int i = 0; i < 2; i++)
        {
            Steps(60);
            Tap(PadButton.North);
        }
        Assert.Equal(2, CarJsonHandler.LoadUpgrades(CarJsonHandler.GetFilePath(Chosen))!.GetEquippedTier(UpgradePartType.Turbo));
    }

    [Theory, InlineData("Roadside crate"), InlineData("Junkyard crate"), InlineData("Focused crate")]
    public void Whoever_presses_once_more_after_a_crate_pays_for_nothing(string name)
    {
        CurrencyManager.AddCurrency(CurrencyType.Gold, 1_000);
        Menu.GoStore();
        Steps(5);
        var crates = new List<CrateSlotView>();
        SceneLoader.FindAll(crates);
        var buttons = new List<Button>();
        crates.Single(crate => crate.Object.Name == name).Object.FindInChildren(buttons);
        var purse = CurrencyManager.Wallet;
        Focus.Set(buttons[^1]);
        buttons[^1].Press();
        Assert.NotEqual(purse, CurrencyManager.Wallet);
        Until(static () => UnlockItemPanelHandler.Instance!.contentPanel.IsActive, "what was won");
        UnlockItemPanelHandler.Hide();
        Until(static () => Focus.Current != null, "the store");
        Assert.True(Focus.Current!.Object.FindInParents<CrateActions>() == null || Focus.Current.Get<ButtonLook>()!.Label == "FREE OPEN");
    }

    [Fact]
    public void Down_to_a_crate_that_is_free_leads_to_what_opens_it_and_not_to_its_price()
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
    public void Enter_takes_the_reward_of_the_day_as_its_button_says_also_after_a_look_into_the_store()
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
    public void A_car_for_which_the_disk_has_no_room_keeps_nobody_from_driving_and_is_not_lost()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        const int DayOfTheCar = 7;
        var days = ProgressionSaveData.Instance!.DailyRewards;
        (days.CurrentStreakDay, days.ClaimedDays) = (DayOfTheCar, [.. Enumerable.Range(1, DayOfTheCar - 1)]);
        Menu.GoStore();
        Menu.GoBack(); // the page shows that day
        Directory.Move(CarJsonHandler.GetSaveFolder(), PathOf("elsewhere"));
        File.WriteAllText(CarJsonHandler.GetSaveFolder(), "");
        Claim();
        Steps(30);
        Assert.Equal((MenuState.Main, LocalSaveFileUtil.NoRoom), (Menu.CurrentState, InfoToast.Instance!.infoToastText.Content));

        File.Delete(CarJsonHandler.GetSaveFolder());
        Directory.Move(PathOf("elsewhere"), CarJsonHandler.GetSaveFolder());
        int cars = UserDetails.Instance!.OwnedCarKeys.Count;
        Menu.GoToDailyReward();
        Claim();
        Assert.Equal(cars + 1, UserDetails.Instance.OwnedCarKeys.Count);

        static void Claim()
        {
            var buttons = new List<Button>();
            Menu.progressPanel!.FindInChildren(buttons);
            buttons.Single(static button => button.IsActiveAndEnabled && button.Confirms).Press();
        }
    }

    [Theory]
    [InlineData("nothing")]
    [InlineData("store")]
    [InlineData("news")]
    public void The_next_days_reward_waits_for_nobody_to_look_for_it(string open)
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        var days = DailyRewardsManager.Instance!;
        Assert.True(days.TryClaim(1, out _));
        Menu.GoToMainMenu();
        Steps(10);
        Assert.Equal(MenuState.Main, Menu.CurrentState);
        if (open == "store") Menu.GoStore();
        if (open == "news") InboxPanel.Open();
        ProgressionSaveData.Instance!.DailyRewards.ClaimWindowEndsUtc = ProgressionTimeUtil.ToTimestamp(DateTime.UtcNow.AddMinutes(-1));
        Steps(10);
        if (open == "store")
        {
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
    public void A_new_level_is_celebrated_back_in_the_main_menu_also_at_the_next_start(bool quitsBefore)
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day"); // the last screen that opens by itself
        UserDetails.Instance!.Progress.Xp = 0;
        Menu.GoToMainMenu();
        Steps(5);
        Menu.GoToTasks();
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(3));
        Steps(5);
        Assert.Equal(0, CountLevelUps());
        if (quitsBefore) Restart();
        else Menu.GoToMainMenu();
        Until(static () => CountLevelUps() > 0, "the new level");
        Steps(5);
        Assert.Equal((1, false), (CountLevelUps(), Menu.mainPanel!.IsActive));
        Assert.True(ConfettiOverlayController.Instance?.confettiParticles!.IsPlaying);
    }

    /// <summary>The player follows a friend into another room, and the menu is only a stop on the way.</summary>
    [Fact]
    public void A_new_level_waits_for_whoever_is_off_to_the_road_again()
    {
        Until(static () => Menu.CurrentState == MenuState.Progress, "the reward of the day");
        UserDetails.Instance!.Progress.Xp = 0;
        Menu.GoToMainMenu();
        Steps(5);
        Menu.GoToTasks();
        ProgressionManager.Instance!.AddXp(ProgressionManager.GetXpForLevel(3));
        NetworkConnectionManager.Instance!.StartPlayNow();
        Menu.GoToMainMenu();
        Until(static () => SceneLoader.Active.Name != "MainMenu", "the road");
        NetworkConnectionManager.Instance.LeaveGameAndReturnToMenu();
        Until(static () => CountLevelUps() > 0, "the new level");
    }

    [Fact]
    public void What_waits_for_the_player_is_there_before_the_menu_flashes_up()
    {
        Menu.GoToMainMenu();
        UserDetails.Instance!.SeenLevel = 1;
        Restart();
        Assert.Equal((1, false), (CountLevelUps(), Menu.mainPanel!.IsActive));
        Restart();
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
        Until(() => boards[0].Store.Figure == "5 ready", "those that were bought");
    }

    [Fact]
    public void The_car_that_was_won_stands_in_the_menu_as_it_will_be_driven()
    {
        Menu.GoToMainMenu();
        Menu.GoStore();
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var coupe));
        Assert.True(RewardService.Grant(new() { kind = RewardKind.Car, car = coupe }).granted);
        Menu.GoBack();
        Until(static () => References.CurrentVehicle.CarValuesManager is var car && car != null && car.ownedCarKey == Chosen, "the car that was won");
        Assert.Equal("coupe", Stage.vehicleAddress);
    }

    /// <summary>News of a sale from last evening arrives a few seconds after the start.</summary>
    [Fact]
    public void Nobody_chooses_a_car_in_the_garage_that_was_sold_meanwhile()
    {
        string sold = Chosen;
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var coupe));
        string kept = CarOwnershipManager.AcquireCar(coupe);
        Menu.GoGarage();
        var garage = Menu.garagePanel!.Get<CarsPanelManager>()!;
        Assert.True(garage.TrySelectOwnedCar(0, allowMainMenuTransition: true));
        Assert.Equal(sold, Chosen);
        NotificationManager.Instance!.ProcessNotification(new() { Payload = new APIManager.CarSoldPayload { CarName = sold, Price = 9_000 } });
        Until(() => Chosen == kept, "the other car");
        Steps(5);
        garage.TrySelectOwnedCar(0, allowMainMenuTransition: true); // where it stood
        Assert.Equal(kept, Chosen);
    }

    /// <summary>At the start the news may arrive before the car is loaded.</summary>
    [Fact]
    public void A_car_that_was_sold_before_it_stood_on_the_stage_makes_way_for_another()
    {
        string kept = Chosen;
        Assert.True(CarRegistryHolder.TryGetCarById("coupe", out var coupe));
        string sold = CarOwnershipManager.AcquireCar(coupe);
        UserDetails.Instance!.SelectedOwnedCarKey = sold;
        Stage.SpawnSelectedOrFirstOwnedCar();
        NotificationManager.Instance!.ProcessNotification(new() { Payload = new APIManager.CarSoldPayload { CarName = sold, Price = 9_000 } });
        bool isKnown = false;
        UserDetailsJsonHandler.OnUserDetailsChanged += () => isKnown = true;
        for (; !isKnown; Steps(1)) Stage.SpawnCarByIndex(Stage.vehicleIndex); // the car takes longer
        Until(static () => References.CurrentVehicle.CarValuesManager is var car && car != null, "a car");
        Steps(30);
        Assert.Equal((kept, kept), (Chosen, References.CurrentVehicle.CarValuesManager!.ownedCarKey));
    }

    /// <summary>A friend calls the player while the menu is hidden for a new car, or for a crate.</summary>
    [Theory]
    [InlineData(false)]
    [InlineData(true)]
    public void Whoever_is_called_away_from_a_present_finds_his_screens_again(bool isCrate)
    {
        Menu.GoStore();
        Steps(2);
        string before = Seen();
        if (isCrate) Assert.True(CrateOpening.TryPlay(default, default, []));
        else NewCarMoment.Show(Chosen, static () => { });
        Steps(2);
        Assert.NotEqual(before, Seen());
        if (isCrate) Assert.EndsWith(" 0", Seen()); // the store would lie over it
        SceneLoader.Register("Elsewhere", static () => { });
        SceneLoader.Load("Elsewhere");
        Until(static () => SceneLoader.Active.Name == "Elsewhere", "another scene");
        Steps(2);
        Assert.Equal(before, Seen());

        static string Seen() => $"{PersistentMenuBackButton.Instance!.Object.IsActive} "
            + $"{PersistentMenuBackButton.Instance.Object.FindInParents<Canvas>()!.IsEnabled} "
            + $"{(PersistentReferenceHolder.Instance!.storePanel!.Get<Group>() is Group store ? store.Alpha : 1)}";
    }
}
