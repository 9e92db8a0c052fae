/*
 * Runs one time trial from its entrance to its result, with wins that pay and several ways of
 * failing. StartFromTheEntrance puts the car on the first grid place and returns when the timer
 * runs; DriveTheCourse then carries the car along the line until the timer stops or the line ends.
 * Prizes stay in the player's open prizes while the result is shown, and are paid when it is
 * closed or at the next start of the game. The tests therefore compare money and stars before and
 * after that moment.
 */
using System.Numerics;
using Kestrava.Engine;
using Kestrava.Engine.Input;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Events;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Saves;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Sync;

namespace Kestrava.Play.Tests;

/// <summary>Time trials as a player meets them: into the light, through the gates, away with the money.</summary>
[Collection(BlindGame.Alone)]
public sealed class TimeTrialTests : WholeGame
{
    /// <summary>
    /// The first time trial among the plans serves all tests here. Its name is the key for stars
    /// and prizes, and its Cash holds the prize for one star at index 0, up to three stars at index
    /// 2.
    /// </summary>
    static readonly EventPlan level = EventPlaces.Load().Plans.First(plan => plan.Mode == EventMode.TimeTrial);
    static readonly Vector3 sea = new(-6000, -3, -6000);
    static CourseData Course => EventPlaces.Load().Courses[level.Course];

    /// <summary>
    /// Gives null while no manager for time trials is registered, so it is of use only after the
    /// game has started.
    /// </summary>
    static TimeTrialEventManager Trials => EventManagerBase.TryGet(EventMode.TimeTrial, out var manager) ? (TimeTrialEventManager)manager : null!;
    static OfflineEventUIController Screens => OfflineEventUIController.Instance!;
    static CharacterManager Me => CharacterManager.LocalInstance!;
    static EventStateController Events => EventStateController.Instance!;

    /// <summary>
    /// Twenty frames of 1/60 s let a third of a second of game time pass before the next key.
    /// </summary>
    static void Read()
    {
        for (int frame = 0; frame < 20; frame++) GameLoop.Step(1 / 60f); // no player is faster
    }

    /// <summary>
    /// Needs the player at the wheel, since Put moves the used car. On return the entrance is
    /// closed, the normal objects of the world are hidden and the timer runs.
    /// </summary>
    static void StartFromTheEntrance()
    {
        Put(Course.Grid[0].Position, Course.Grid[0].Yaw);
        Until(() => Screens.entranceView.IsVisible, "the entrance");
        Read();
        Tap(Key.Enter);
        Tap(Key.Enter); // many press twice
        Until(() => Trials.HasCountdown && Trials.CountdownRemaining < 1.5f, "the countdown", 20);
        Tap(Key.Enter); // or once more, out of impatience
        Assert.False(ChatUIController.IsOpen); // it would take the keys from the car
        Assert.False(Screens.entranceView.IsVisible);
        Assert.False(EventSceneRegistry.NormalObjectsRoot!.IsActive);
        Until(() => Trials.IsTimerRunning, "the start");
    }

    /// <summary>Moves the car along the line, faster than anybody can drive.</summary>
    static void DriveTheCourse(float speed)
    {
        var line = Course.Line;
        var body = Car.vehicleRigidbody;
        // Physics must not move the body while its pose is set by hand. It is handed back after
        // the loop, or the car would no longer react to driving.
        body.IsKinematic = true;
        // Aims two points beyond the nearest one, so the car does not turn back: if point 5 is
        // nearest, it heads for point 7.
        int next = Enumerable.Range(0, line.Length).MinBy(i => Vector3.Distance(line[i], Place)) + 2;
        while (Trials.IsTimerRunning && next < line.Length)
        {
            // The way is measured in world coordinates, but only its direction is added to the
            // local position. At speed 60 a frame moves the car by 1 unit, well within the 3 units
            // at which the next point is taken, so it cannot jump past a point.
            var way = line[next] - Place;
            if (way.Length() < 3) next++;
            else body.Transform.SetPose(Car.Transform.Position + Vector3.Normalize(way) * speed / 60, Maths.LookRotation(Vector3.Normalize(way)));
            GameLoop.Step(1 / 60f);
            Thread.Sleep(1); // the land ahead is read on other threads
        }
        body.IsKinematic = false;
    }

    [Fact]
    public void A_time_trial_pays_its_reward_once_even_if_the_game_restarts()
    {
        StartGame();
        DriveOut();

        StartFromTheEntrance();
        DriveTheCourse(speed: 60);
        Until(() => Screens.completionView.IsVisible, "the result");
        Tap(Key.Space);
        // Presses the pad button in one frame and releases it in the next. Like Space before it,
        // it must not close the result.
        foreach (bool isDown in (bool[])[true, false])
        {
            Devices.ReportPad(PadButton.East, isDown);
            GameLoop.Step(1 / 60f);
        }
        Assert.True(Screens.completionView.IsVisible, "The result is closed while the driver still brakes and drifts");
        // Nothing has been paid yet at this point: the stars are still 0 and the three prizes are
        // only noted.
        int cash = CurrencyManager.Cash;
        Assert.Equal(0, UserDetailsJsonHandler.GetOfflineEventBestStars(level.Name));
        // Expects one open prize per star, in order: star 1 with Cash[0], star 2 with Cash[1] and
        // star 3 with Cash[2].
        Assert.Equal(level.Cash.Select((prize, star) => (level.Name, star + 1, prize)), // kept for the next start, in case the game ends now
            UserDetails.Instance!.OpenPrizes.Select(static prize => (prize.EventKey, prize.Stars, prize.Cash)));
        // The car stands on the entrance again for half a second. Closing the result then has to
        // show the entrance at once.
        Put(Course.Grid[0].Position, Course.Grid[0].Yaw);
        for (int frame = 0; frame < 30; frame++) GameLoop.Step(1 / 60f);
        Assert.False(Screens.entranceView.IsVisible); // the light around the car waits until the result is read
        Tap(Key.Escape);
        Assert.True(Screens.entranceView.IsVisible);
        Assert.InRange(CurrencyManager.Cash, cash + level.Cash.Sum(), int.MaxValue); // a new level of the player pays too
        Assert.Equal(3, UserDetailsJsonHandler.GetOfflineEventBestStars(level.Name));
        Assert.True(EventSceneRegistry.NormalObjectsRoot!.IsActive);
        Assert.False(Events.HasActiveSession || UserDetails.Instance!.OpenPrizes.Count > 0);

        // With two stars already held, a perfect run leaves only the third prize open, which is
        // why Cash[2] is expected after the restart.
        UserDetails.Instance!.Data.OfflineEventBestStars[level.Name] = 2; // as if one had been missing
        StartFromTheEntrance();
        DriveTheCourse(speed: 60);
        Until(() => Screens.completionView.IsVisible, "the second result");
        // Read while the result is still open, so the difference below covers only what the next
        // start pays.
        cash = CurrencyManager.Cash;
        GameLoop.Quit(); // the window is closed over it

        StartGame();
        Assert.InRange(CurrencyManager.Cash - cash, level.Cash[2], int.MaxValue);
        Assert.Equal(3, UserDetailsJsonHandler.GetOfflineEventBestStars(level.Name));
    }

    [Fact]
    public void Leaving_a_time_trial_restores_the_normal_world()
    {
        StartGame();
        DriveOut();
        // Each way out is played from the entrance in the same session, so anything one of them
        // leaves behind would disturb the next. The last one just lets the time run out and
        // therefore waits up to 200 seconds.
        foreach (var leave in (Action[])
            [
                () =>
                {
                    CanvasElementsManager.Instance!.LeaveGameFromSettings();
                    Assert.True(ConfirmationDialog.IsOpen && Events.HasActiveSession);
                    // Answering no must keep the trial going, so it still has to be ended by the
                    // request that follows.
                    ConfirmationDialog.Instance!.OnNoClicked();
                    Events.TryRequestExitActiveSession(EventEndReason.Cancelled);
                },
                () =>
                {
                    Events.TryRequestExitActiveSession(EventEndReason.Cancelled);
                    Me.ExitVehicle(); // and looks at the result from the street
                    Until(() => !Me.IsInVehicle, "the street");
                },
                () =>
                {
                    CanvasElementsManager.Instance!.OpenStorePanel(); // the result takes its place
                    Events.TryRequestExitActiveSession(EventEndReason.Cancelled);
                },
                () =>
                {
                    // Moved directly instead of with Put, which insists on finding ground.
                    Car.carManager.motionSync.Teleport(sea, Quaternion.Identity, MotionSync.TeleportMotionPolicy.Zero);
                    Until(() => Screens.failureView.IsVisible, "the shore");
                    var said = new List<Text>();
                    Screens.failureView.ToggleRoot.FindInChildren(said);
                    Assert.Contains("The car sank.", said.Select(static text => text.Content));
                },
                () => Until(() => !Trials.IsTimerRunning, "the end of the time", 200),
            ])
        {
            StartFromTheEntrance();
            leave();
            Until(() => Screens.failureView.IsVisible, "the end");
            // Whatever lay over the road, such as the store, must have given way to the result.
            Assert.False(CanvasElementsManager.CoversRoad);
            Read();
            Tap(Key.Escape);
            Assert.False(Events.HasActiveSession || Screens.failureView.IsVisible);
            Assert.True(EventSceneRegistry.NormalObjectsRoot!.IsActive);
            Assert.Equal(0, UserDetailsJsonHandler.GetOfflineEventBestStars(level.Name));
            // Needed after the way that ends on foot; driving is tested next, and the following
            // round starts from the car.
            if (!Me.IsInVehicle) Me.EnterVehicle(VehicleManager.All[0], VehicleManager.DriverSeatIndex);
            Until(() => Me.isDriver, "the wheel");
            var from = Place;
            // Holds W for 240 frames, four seconds of game time. The key is released before the
            // check so that it does not carry over into the next round.
            for (int frame = 0; frame < 240; frame++) // and the car obeys again
            {
                Devices.ReportKey(Key.W, true);
                GameLoop.Step(1 / 60f);
            }
            Devices.ReportKey(Key.W, false);
            Assert.True(Vector3.Distance(from, Place) > 3, $"The car stands still at {from}");
        }
    }
}
