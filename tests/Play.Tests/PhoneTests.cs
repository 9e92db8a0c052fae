/*
 * Opens the phone's apps one after another, first at the wheel and then on foot, and checks that
 * each shows something and leads back to the phone. TryApps does this for both situations; between
 * them an event is started from the phone and cancelled, and the driver gets out. The steps share
 * one running game, so each helper has to leave the phone closed for the next, whose first key
 * press opens it. Pauses are measured in unscaled time.
 */
using Kestrava.Engine.Input;
using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Menus.Phone;
using Kestrava.Game.Menus.Progress;
using Kestrava.Game.Vehicles;

namespace Kestrava.Play.Tests;

/// <summary>Every app opens and returns to the phone, at the wheel and on foot.</summary>
[Collection(BlindGame.Alone)]
public sealed class PhoneTests : WholeGame
{
    static CanvasElementsManager Canvas => CanvasElementsManager.Instance!;

    /// <summary>Time that also passes while the drone has frozen the world.</summary>
    static void Wait(float seconds)
    {
        // The end is fixed before the first frame, so the wait lasts at least this long and at
        // most about one frame more.
        double end = Clock.UnscaledTime + seconds;
        Until(() => Clock.UnscaledTime >= end, "time to pass");
    }

    [Fact]
    public void Every_phone_app_opens_and_returns_to_the_phone_in_the_car_and_on_foot()
    {
        StartGame();
        DriveOut();
        Until(static () => CanvasElementsManager.Instance != null, "the road");
        Wait(4);
        Canvas.OpenProgressPanel(); // the first look at it since the game began
        Assert.True(SceneLoader.FindFirst<DailyTasksPanelManager>() != null);
        Tap(Key.Escape);
        Wait(0.6f);
        TryApps("at the wheel");
        StartAnEvent();
        CharacterManager.LocalInstance!.ExitVehicle();
        Until(static () => VehicleManager.UsedInstance == null, "the driver to get out");
        Wait(2);
        Canvas.OpenSpeedCheckHud(); // runs on beside the phone
        TryApps("on foot");
    }

    /// <summary>Starts an event, which puts the phone away.</summary>
    static void StartAnEvent()
    {
        Tap(Key.P);
        Wait(0.5f);
        Assert.False(Canvas.nitroFillImage!.Object.IsActive || Canvas.gearPlate!.Object.IsActive); // they would stick out from under the phone
        SceneLoader.FindFirst<PhoneManager>()!.OpenApp(PhoneManager.PhoneAppId.Events);
        Wait(0.6f);
        Tap(Key.Enter);
        Wait(0.6f);
        Assert.True(EventStateController.Instance!.HasActiveSession && !Canvas.phoneUIVisible);
        // The event must be over before the apps are tried again, since both rounds are to differ
        // only in where the player is.
        EventStateController.Instance.TryRequestExitActiveSession(EventEndReason.Cancelled);
        Wait(0.6f);
        Tap(Key.Escape);
        Wait(0.6f);
    }

    /// <summary>
    /// P toggles the phone, so it must be closed on entry; it is closed again on return.
    /// </summary>
    static void TryApps(string where)
    {
        Tap(Key.P);
        Wait(0.5f);
        Assert.True(Canvas.phoneUIVisible, $"No phone {where}");
        var phone = SceneLoader.FindFirst<PhoneManager>()!;
        // Runs through the enum by value: an app counts only if it is declared between Taxi and
        // Suspension.
        for (var app = PhoneManager.PhoneAppId.Taxi; app <= PhoneManager.PhoneAppId.Suspension; app++)
        {
            phone.OpenApp(app);
            Wait(0.6f);
            // An answer is the garage app, a dialog, a toast, or an overlay that has taken the
            // phone's place. An overlay with the phone still visible is not enough.
            bool answers = phone.GarageApp.IsActive || phone.informationDialog.IsActive || phone.confirmationDialog.IsActive || InfoToast.IsSeen
                || Canvas.ActiveOverlay != CanvasElementsManager.GameplayOverlay.None && !Canvas.phoneUIVisible;
            Assert.True(answers, $"{app} does nothing {where}");
            // An app inside the phone goes back through its menu; one that replaced the phone is
            // left with Escape, which must bring the phone back.
            if (Canvas.phoneUIVisible) phone.BackToMenu();
            else Tap(Key.Escape);
            Wait(0.6f);
            Assert.True(Canvas.phoneUIVisible, $"{app} keeps the phone {where}");
            // A dialog or toast left over from this app would pass for the answer of the next one.
            phone.HideInformationDialog();
            phone.HideConfirmationDialog();
            Until(static () => !InfoToast.IsSeen, "the toast to go");
        }
        Tap(Key.P);
        Wait(0.5f);
        Assert.False(Canvas.phoneUIVisible);
    }
}
