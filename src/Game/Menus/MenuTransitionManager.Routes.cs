/*
 * Gives each destination a method that goes through NavigateTo, which keeps the way back, or
 * NavigateToTab, which leaves only the main menu behind the new screen. Both return false if the
 * screen did not open or was open already, and some routes prepare the screen only after a true
 * result. GoToMainMenu and the choice of the first car bypass both, because they must work when
 * those would refuse, and carry out the steps of a move themselves.
 */
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Menus.Profile;
using Kestrava.Game.Menus.Progress;

namespace Kestrava.Game.Menus;

/// <summary>The routes between screens, which the buttons of all screens call.</summary>
public sealed partial class MenuTransitionManager
{
    /// <summary>Opens the player's own cars, or the new ones for sale.</summary>
    public void GoGarage(bool showNewCarsPanel = false)
    {
        // NavigateTo would refuse as well, but its result is ignored below, so without this check
        // the page would still change during the first choice.
        if (IsInitialCarSelection) return;
        NavigateTo(MenuState.Garage);
        EnterGarage(showNewCarsPanel ? CarGarageManager.GarageState.New : CarGarageManager.GarageState.Owned);
    }

    public void GoGarageTab()
    {
        // Unlike GoGarage, this leaves the page alone if the garage is already open.
        if (NavigateToTab(MenuState.Garage)) EnterGarage(CarGarageManager.GarageState.New);
    }

    void EnterGarage(CarGarageManager.GarageState page)
    {
        if (CarGarageManager is CarGarageManager garage) garage.EnterGarage(page);
    }

    public void GoTuning() => NavigateTo(MenuState.Tuning);
    /// <summary>
    /// After Main and Play, GoTuning leads back to Play, but GoTuningTab leads back to Main.
    /// </summary>
    public void GoTuningTab() => NavigateToTab(MenuState.Tuning);
    public void GoUpgrade() => ShowUpgradesIf(NavigateTo(MenuState.Upgrade));
    public void GoUpgradeTab() => ShowUpgradesIf(NavigateToTab(MenuState.Upgrade));
    public void GoCustomize() => NavigateTo(MenuState.Customize);
    public void GoCustomizeTab() => NavigateToTab(MenuState.Customize);
    public void GoSuspension() => NavigateTo(MenuState.Suspension);
    public void GoMaintenance() => NavigateTo(MenuState.Maintenance);
    public void GoPlay() => NavigateTo(MenuState.Play);
    public void GoToFriends() => NavigateTo(MenuState.Friends);

    void ShowUpgradesIf(bool hasArrived)
    {
        // Runs only on arrival, so pressing the button again does not throw the player out of an
        // open category.
        if (hasArrived && Find(MenuState.Upgrade, out UpgradePanelManager? upgrades)) upgrades.ShowCategoriesPanel();
    }

    public void GoSettings() => NavigateTo(MenuState.Settings);
    public void GoStore() => NavigateTo(MenuState.Store);

    public void GoStoreTab() => NavigateToTab(MenuState.Store);
    public void GoInventoryTab() => NavigateToTab(MenuState.Inventory);

    public void GoToProfile()
    {
        if (NavigateTo(MenuState.Profile)) UpdateProfile();
    }

    void UpdateProfile()
    {
        if (Find(MenuState.Profile, out PlayerProfilePanelManager? profile)) profile.UpdateProfileUI();
    }

    public void GoToEditProfile()
    {
        if (!NavigateTo(MenuState.EditProfile) || !Find(MenuState.EditProfile, out IntroPanelManager? intro)) return;
        intro.BeginEditProfileFlow(onCompleted: () =>
        {
            // ReturnToPrevious also calls Cancel on the intro panel, after it has changed
            // currentState.
            ReturnToPrevious(); // leaves the screen without going through its first step
            UpdateProfile();
        }, onCancelled: () =>
        {
            // If that Cancel leads here, currentState is already the earlier screen, so the check
            // prevents a second step back.
            if (currentState == MenuState.EditProfile) GoBack();
        });
    }

    public void GoToProgressTab(ProgressPanelManager.Tab tab, bool clearHistory = false, bool showCategory = true)
    {
        // The result is ignored so that the tab also changes when Progress is already open. In
        // that case clearHistory has no effect, because NavigateTo returns before it.
        NavigateTo(MenuState.Progress, clearHistory);
        ProgressPanelManager.Instance?.ShowTab(tab, showCategory);
    }

    public void GoToTasks() => GoToProgressTab(ProgressPanelManager.Tab.Tasks);

    public void GoToDailyReward(bool clearHistory = false, bool showCategory = true) =>
        GoToProgressTab(ProgressPanelManager.Tab.DailyReward, clearHistory, showCategory);

    /// <summary>The one route that is always open. It also ends the choice of the first car.</summary>
    public void GoToMainMenu()
    {
        // Must come before Enter, while currentState is still the screen being left.
        string? trigger = FlushExitAnalytics(currentState, MenuState.Main);
        navigationHistory.Clear();
        Enter(MenuState.Main, trigger);
        // Comes after Enter, whose redraw skips ReturnToOwnCar while the first choice is still
        // running.
        if (IsInitialCarSelection) CarGarageManager!.CompleteInitialSelection();
    }

    /// <summary>Lets a new player choose a first car. No other screen opens until then.</summary>
    public void GoGarageWithClearHistoryForInitialSelection(bool showNewCarsPanel)
    {
        var previous = currentState;
        string? trigger = null;
        if (previous != MenuState.Garage)
        {
            trigger = FlushExitAnalytics(previous, MenuState.Garage);
            navigationHistory.Clear();
            // Set directly instead of through Enter, because the garage has to be prepared before
            // the redraw. If the garage is already open, the history stays as it is and no advert
            // is triggered.
            currentState = MenuState.Garage;
        }
        var page = showNewCarsPanel ? CarGarageManager.GarageState.New : CarGarageManager.GarageState.Owned;
        // Comes before Redraw, which reads IsInitialCarSelection to decide whether the persistent
        // panel is hidden.
        if (CarGarageManager is CarGarageManager garage) garage.EnterGarageForInitialSelection(page);
        Redraw(previous);
        RequestExitInterstitial(trigger);
    }
}
