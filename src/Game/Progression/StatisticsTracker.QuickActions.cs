/*
 * Gives each small action a method of its own, which passes the matching QuickActionType to the
 * daily tasks. No counter in PlayerStatistics changes here and nothing is marked dirty. The static
 * using lets the enum's members stand by their bare names; the prefix "On" keeps the methods from
 * hiding them.
 */
using static Kestrava.Game.Progression.QuickActionType;

namespace Kestrava.Game.Progression;

// small things that a task of the day may ask for
public static partial class StatisticsTracker
{
    /// <summary>
    /// ProgressionManager.ReportQuickAction leads to the same manager, so calling both would report
    /// one action twice.
    /// </summary>
    public static void ReportQuickAction(QuickActionType action)
    {
        // Without a manager the action is dropped, not kept for later.
        DailyTasksManager.Instance?.ReportQuickAction(action);
    }

    /// <summary>
    /// Has to come after DailyTasksManager exists, or the login is lost for the tasks.
    /// </summary>
    public static void OnLogin() => ReportQuickAction(Login);
    public static void OnCustomizeCar() => ReportQuickAction(CustomizeCar);
    public static void OnUpgradeCar() => ReportQuickAction(UpgradeCar);
    public static void OnUseDroneMode() => ReportQuickAction(UseDroneMode);
    public static void OnTuneSuspension() => ReportQuickAction(TuneSuspension);
    public static void OnWashCar() => ReportQuickAction(WashCar);
    public static void OnRefuel() => ReportQuickAction(Refuel);
    public static void OnAdjustTirePressure() => ReportQuickAction(AdjustTirePressure);
    public static void OnChangeOil() => ReportQuickAction(ChangeOil);
    public static void OnApplyDecal() => ReportQuickAction(ApplyDecal);
    public static void OnJoinOnline() => ReportQuickAction(JoinOnline);
    public static void OnDance() => ReportQuickAction(Dance);
    public static void OnSendEmoji() => ReportQuickAction(SendEmoji);
    public static void OnAddFriend() => ReportQuickAction(AddFriend);
    /// <summary>
    /// Separate from OnCarAcquired, which raises the CarsOwned counter but reports no action.
    /// </summary>
    public static void OnBuyTierCar() => ReportQuickAction(BuyTierCar);
    public static void OnSellCar() => ReportQuickAction(SellCar);
    public static void OnLeaveCar() => ReportQuickAction(LeaveCar);
    public static void OnGetInCar() => ReportQuickAction(GetInCar);
    public static void OnTakePhoto() => ReportQuickAction(TakePhoto);
    public static void OnOpenGift() => ReportQuickAction(OpenGift);
    public static void OnVisitGasStation() => ReportQuickAction(VisitGasStation);
    public static void OnVisitCarWash() => ReportQuickAction(VisitCarWash);
    public static void OnVisitOilChange() => ReportQuickAction(VisitOilChange);
    public static void OnVisitNitroStation() => ReportQuickAction(VisitNitroStation);
    public static void OnVisitTuningZone() => ReportQuickAction(VisitTuningZone);
    public static void OnRepairCar() => ReportQuickAction(RepairCar);
    /// <summary>
    /// Covers placing only; a bet that is won is counted by AddBetWon.
    /// </summary>
    public static void OnPlaceBet() => ReportQuickAction(PlaceBet);
    /// <summary>
    /// Reports the start of a trial; finishing it goes through AddTimeTrialCompleted.
    /// </summary>
    public static void OnEnterTimeTrial() => ReportQuickAction(EnterTimeTrial);
    public static void OnEnterDriftChallenge() => ReportQuickAction(EnterDriftChallenge);
    public static void OnUseManualShift() => ReportQuickAction(UseManualShift);
}
