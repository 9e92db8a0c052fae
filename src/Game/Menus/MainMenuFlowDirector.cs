using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus.Intro;
using Kestrava.Game.Menus.Loading;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Menus.Stage;
using Kestrava.Game.Progression;
using Kestrava.Game.Saves;
using Kestrava.Game.Sessions;

namespace Kestrava.Game.Menus;

/// <summary>
/// Decides what the player sees first. New players choose a name, their looks and a first car; everybody else sees the selected car. The loading
/// screen closes as soon as there is something to see.
/// </summary>
public sealed partial class MainMenuFlowDirector : Component
{
    [Needed] public MenuTransitionManager menuTransitionManager = null!;
    [Needed] public IntroPanelManager introPanelManager = null!;
    [Needed] public MenuVehicleManager menuVehicleManager = null!;
    public float initialVehicleReadyTimeoutSeconds = 30;

    const double Away = 60; // seconds without input, after which the daily reward does not open by itself: its day would pass unseen

    protected override void Started() => StartRoutine(Begin());

    IEnumerator<Wait> Begin()
    {
        yield return Wait.NextFrame;
        if (menuTransitionManager.CurrentState != MenuState.Main)
        {
            MainMenuStartupGate.NotifyReady();
            yield break;
        }
        LevelUpScreen.StartCounting();
        OfflineEventUIController.PayOpenPrizes();
        string source = AnalyticsContext.ConsumePendingMenuEnterSource();
        var step = UserDetails.Instance?.IntroFlowStep ?? IntroFlowStep.Nickname;
        if (step < IntroFlowStep.FirstCar)
        {
            var intro = StartRoutine(RunIntro(step));
            yield return Wait.ForEnd(intro);
        }
        menuTransitionManager.StartUI();
        if (step < IntroFlowStep.Complete)
        {
            while (menuTransitionManager.CarGarageManager != null && NeedsFirstCarSelection())
            {
                var choice = StartRoutine(RunFirstCarSelection());
                yield return Wait.ForEnd(choice);
                source = GameAnalytics.EnterSources.FirstRun;
                if (!NeedsFirstCarSelection()) break;
                var looks = StartRoutine(RunIntro(IntroFlowStep.Character)); // the player went back
                yield return Wait.ForEnd(looks);
            }
            MarkIntroComplete();
        }
        GameAnalytics.LogMenuEnter(string.IsNullOrWhiteSpace(source) ? GameAnalytics.EnterSources.NewSession : source);

        var presentation = StartRoutine(PresentInitialCar());
        yield return Wait.ForEnd(presentation);
        var levels = LoadingScreenSingleton.Instance is { isVisible: true } && IsHereToStay ? Welcome() : null; // otherwise the menu would flash up first
        MainMenuStartupGate.NotifyReady();
        StartRoutine(ValidateQuality());
        while (true) // rewards claimed here can raise the level, and the next day's reward may become available
        {
            yield return Wait.NextFrame;
            yield return Wait.Until(() => levels == null && IsHereToStay
                && Focus.Screen == menuTransitionManager.mainPanel); // an open page would take the keys from a screen above it
            levels = Welcome();
        }
    }

    /// <summary>False while the player is joining a room, because a screen opened now would disappear with the menu.</summary>
    bool IsHereToStay => menuTransitionManager.CurrentState == MenuState.Main && NetworkConnectionManager.Instance?.IsGameStartupReservationActive != true;

    /// <summary>Shows returning players what is waiting for them: new levels, or the daily reward.</summary>
    LevelUpScreen? Welcome()
    {
        var levels = LevelUpScreen.OpenIfRisen();
        bool isHere = Clock.UnscaledTime - Devices.LastUsedAt < Away;
        if (levels == null && isHere && DailyRewardsManager.Instance is { HasAnyClaimableReward: true, IsStuck: false })
            menuTransitionManager.GoToDailyReward(clearHistory: true, showCategory: false);
        return levels;
    }

    IEnumerator<Wait> RunIntro(IntroFlowStep step)
    {
        bool isDone = false;
        menuTransitionManager.SetMenuPersistentPanelVisible(false);
        if (menuTransitionManager.mainPanel != null) menuTransitionManager.mainPanel.SetActive(false);
        introPanelManager.Object.SetActive(true);
        introPanelManager.BeginFlow(() => isDone = true, step, null);
        MainMenuStartupGate.NotifyReady();
        yield return Wait.Until(() => isDone);
        introPanelManager.Object.SetActive(false);
    }

    IEnumerator<Wait> RunFirstCarSelection()
    {
        bool isDone = false;
        void Finish()
        {
            isDone = true;
            // the player went back, so the main menu must stay hidden
            if (NeedsFirstCarSelection() && menuTransitionManager.mainPanel != null) menuTransitionManager.mainPanel.SetActive(false);
        }
        var garage = menuTransitionManager.CarGarageManager!;
        garage.InitialSelectionCompleted += Finish;
        menuTransitionManager.GoGarageWithClearHistoryForInitialSelection(showNewCarsPanel: UserDetails.Instance is not { OwnedCarKeys.Count: > 0 });
        MainMenuStartupGate.NotifyReady();
        yield return Wait.Until(() => isDone);
        garage.InitialSelectionCompleted -= Finish;
    }

    /// <summary>Waits for the car, but not longer than the timeout.</summary>
    IEnumerator<Wait> PresentInitialCar()
    {
        bool isReady = false;
        void Finish() => isReady = true;
        menuVehicleManager.InitialPresentationReady += Finish;
        menuVehicleManager.ArmInitialPresentationReady();
        menuVehicleManager.SpawnSelectedOrFirstOwnedCar();
        for (float waited = 0; !isReady && waited < initialVehicleReadyTimeoutSeconds; waited += Clock.UnscaledFrameTime) yield return Wait.NextFrame;
        menuVehicleManager.InitialPresentationReady -= Finish;
    }

    public static void MarkIntroComplete()
    {
        if (UserDetails.Instance is not { } details) return;
        details.IntroFlowStep = IntroFlowStep.Complete;
        UserDetailsJsonHandler.SaveUserDetails(details);
    }

    public static bool NeedsFirstCarSelection() =>
        UserDetails.Instance is not { OwnedCarKeys.Count: > 0 } details || string.IsNullOrEmpty(details.SelectedOwnedCarKey);
}
