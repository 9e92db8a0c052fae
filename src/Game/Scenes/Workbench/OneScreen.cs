/*
 * Opens the menu screen named by the static Wanted once the menu has started. Created first
 * completes and saves the profile of a player who has not finished the introduction; Started then
 * runs a routine that waits for the startup gate and navigates.
 */
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Catalogues;
using Kestrava.Game.Economy;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;

namespace Kestrava.Game.Scenes.Workbench;

/// <summary><c>./play --screen Store</c> opens a screen of the menu at once. A new player is first given a name, some money and three cars.</summary>
public sealed class OneScreen : Component
{
    const int Level = 40; // after a week of evenings

    /// <summary>
    /// Null matches no case in Open, so the menu stays where it is.
    /// </summary>
    public static MenuState? Wanted { get; set; }

    [Needed] public MenuTransitionManager Menu = null!;

    protected override void Created()
    {
        // The pattern fails both for a missing player and for one whose introduction is complete,
        // so existing progress is not overwritten.
        if (UserDetails.Instance is { IntroFlowStep: < IntroFlowStep.Complete } newcomer) MakeAtHome(newcomer);
    }

    static void MakeAtHome(UserDetails player)
    {
        (player.IntroFlowStep, player.Progress.Xp, player.Account.Username) = (IntroFlowStep.Complete, ProgressionManager.GetXpForLevel(Level), "Ann");
        (player.Progress.Cash, player.Progress.Gold, player.Progress.Gem) = (86_400, 75, 30);
        CurrencyManager.InitializeBalances(player);
        // Models missing from the registry are skipped. Each car acquired replaces the selected
        // key, so the last one found stays selected.
        foreach (string model in (string[])["hatch", "roadster", "muscle"])
            if (CarRegistryHolder.TryGetCarById(model, out var car)) player.SelectedOwnedCarKey = CarOwnershipManager.AcquireCar(car);
        // Saved last, so that the file holds the balances and cars set above.
        UserDetailsJsonHandler.SaveUserDetails(player);
    }

    protected override void Started() => StartRoutine(Open());

    IEnumerator<Wait> Open()
    {
        yield return Wait.Until(static () => MainMenuStartupGate.IsReady);
        switch (Wanted)
        {
            case MenuState.Garage: Menu.GoGarage(); break;
            case MenuState.Upgrade: Menu.GoUpgrade(); break;
            case MenuState.Profile: Menu.GoToProfile(); break;
            case MenuState.EditProfile: Menu.GoToEditProfile(); break;
            case MenuState.Progress: Menu.GoToTasks(); break;
            // Screens without a method of their own in the cases above go through the general
            // navigation.
            case { } screen: Menu.NavigateTo(screen); break;
        }
    }
}
