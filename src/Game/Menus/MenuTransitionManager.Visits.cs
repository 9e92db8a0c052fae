/*
 * Reports taps, visited screens and tuning visits as the player moves, and decides whether leaving
 * a screen triggers an advert. Forward moves go through TrackNavigation, while steps back and the
 * special routes call FlushExitAnalytics directly and so log no tap. Both return a trigger or
 * null, which the caller holds until the new screen is drawn and then passes to
 * RequestExitInterstitial.
 */
using Kestrava.Game.Adverts;
using Kestrava.Game.Analytics;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Interface.Screens;

namespace Kestrava.Game.Menus;

/// <summary>Records the player's way through the menu for analytics.</summary>
public sealed partial class MenuTransitionManager
{
    const string GarageChanged = "garage_exit_changed", TuningChanged = "tuning_exit_changed"; // triggers for an advert

    string? TrackNavigation(MenuState previous, MenuState next)
    {
        string? trigger = FlushExitAnalytics(previous, next);
        // Only taps made on the main menu count. Play is logged here, but is left out of the
        // visited screens below.
        if (previous == MenuState.Main && ButtonNameOf(next) is { } button) GameAnalytics.LogFirstMenuButtonTap(button);
        if (next != MenuState.Play && ButtonNameOf(next) is { } screen) GameAnalytics.NoteVisitedMenuScreen(screen);
        if (IsTuningState(next) && TuningDetailsManager.Instance is { } tuning)
        {
            // Moving between tuning screens continues the same visit. It has to begin before a
            // section is noted in it.
            if (!IsTuningState(previous)) tuning.BeginMenuVisitIfNeeded();
            if (SectionNameOf(next) is { } section) tuning.NoteMenuSectionVisited(section);
        }
        return trigger;
    }

    /// <summary>Ends the visit to the screen that is left. If the player has changed something there, the result triggers an advert.</summary>
    string? FlushExitAnalytics(MenuState previous, MenuState next)
    {
        // Read before the visit is ended below. Only the way from the garage to the main menu
        // counts, so going from the garage to the store gives no trigger.
        bool hasChangedGarage = previous == MenuState.Garage && next == MenuState.Main
            && CarGarageManager is CarGarageManager garage && garage.HasMeaningfulChangesDuringVisit;
        if (Find(previous, out IMenuVisit? visit)) visit.EndVisitIfActive();
        if (hasChangedGarage) return GarageChanged;
        // From Tuning to Maintenance, for example, the visit stays open and there is no trigger.
        if (!IsTuningState(previous) || IsTuningState(next) || TuningDetailsManager.Instance is not TuningDetailsManager tuning || tuning == null) return null;
        // Saved changes are read first, while the visit is still active.
        string? trigger = tuning.HasSavedChangesDuringMenuVisit ? TuningChanged : null;
        tuning.EndMenuVisitIfActive();
        return trigger;
    }

    static void RequestExitInterstitial(string? trigger)
    {
        if (trigger is not null && AdsManager.Instance != null) AdsManager.Instance.RequestExitInterstitialAfterMenuUpdate(trigger);
    }

    /// <summary>
    /// A range test that depends on the order of MenuState: a value placed between Tuning and
    /// Maintenance counts as a tuning screen, for these visits and for AskForCars.
    /// </summary>
    public static bool IsTuningState(MenuState state) => state is >= MenuState.Tuning and <= MenuState.Maintenance;

    /// <summary>
    /// Null means that the screen is not logged, as with Inventory and EditProfile.
    /// </summary>
    static string? ButtonNameOf(MenuState state) => state switch
    {
        MenuState.Garage => GameAnalytics.MenuButtons.Garage,
        MenuState.Tuning => GameAnalytics.MenuButtons.Tuning,
        MenuState.Settings => GameAnalytics.MenuButtons.Settings,
        MenuState.Play => GameAnalytics.MenuButtons.Play,
        MenuState.Store => GameAnalytics.MenuButtons.Shop,
        MenuState.Profile => GameAnalytics.MenuButtons.CharacterStatus,
        MenuState.Progress => GameAnalytics.MenuButtons.DailyTask,
        MenuState.Friends => GameAnalytics.MenuButtons.Friends,
        _ => null,
    };

    /// <summary>
    /// Tuning itself gives null, so opening it begins a visit without noting a section.
    /// </summary>
    static string? SectionNameOf(MenuState state) => state switch
    {
        MenuState.Upgrade => GameAnalytics.TuningSections.Upgrade,
        MenuState.Customize => GameAnalytics.TuningSections.Customize,
        MenuState.Suspension => GameAnalytics.TuningSections.Suspension,
        MenuState.Maintenance => GameAnalytics.TuningSections.Maintenance,
        _ => null,
    };
}
