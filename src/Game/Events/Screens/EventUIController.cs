/*
 * Wires the manager of a running event to the timer, score and countdown displays, and coordinates
 * entrance cards and the hold on the car during a result. AttachEventHud finds the manager by the
 * session's mode and registers handlers for those provider interfaces it implements; from then on
 * the manager drives the On… methods. DetachEventHud takes the same handlers off again and clears
 * the displays, and attaching runs it first. Derived controllers supply the entrance panel and
 * override the hologram handlers, which do nothing here. ShowsResult is static, so controllers of
 * both kinds share one value, while the held car and the attached manager belong to each
 * controller.
 */
using Kestrava.Engine;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Objects;
using Kestrava.Game.Characters;
using Kestrava.Game.Driving.Input;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface.Style;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Social.Emoji;
using Kestrava.Game.Vehicles;

namespace Kestrava.Game.Events.Screens;

/// <summary>Shows on the HUD what the running event's manager reports: time, countdown, points and checkpoints.</summary>
public abstract class EventUIController : Component
{
    const float CheckpointFlashSeconds = 1;

    public enum ControllerKind { Offline, Online }

    /// <summary>
    /// Each handler is made once and kept, so that unregistering passes the very delegate that was
    /// registered.
    /// </summary>
    readonly Action<float> timerTickHandler, countdownTickHandler;
    readonly Action timerExpiredHandler, countdownFinishedHandler;
    readonly Action<int> scoreChangedHandler, bonusScoreAwardedHandler;
    readonly Action<int, int> checkpointAdvancedHandler;

    /// <summary>
    /// Set only between attach and detach. The handlers also read it for star targets and the
    /// checkpoint bonus, and cope with null.
    /// </summary>
    EventManagerBase? attached;

    public EventInfoHud? infoHud;
    public EventScoreHud? scoreHud;

    /// <summary>
    /// The car that this controller put on hold, remembered because the driver's current vehicle
    /// may be another one, or none, at release.
    /// </summary>
    VehicleManager? heldCar;
    protected EventHologram? _activeHologram; // whose card is open

    protected EventUIController()
    {
        (timerTickHandler, timerExpiredHandler) = (OnTimerTick, OnTimerExpired);
        (countdownTickHandler, countdownFinishedHandler) = (OnCountdownTick, OnCountdownFinished);
        (scoreChangedHandler, bonusScoreAwardedHandler) = (OnScoreChanged, OnBonusScoreAwarded);
        checkpointAdvancedHandler = OnCheckpointAdvanced;
    }

    public abstract ControllerKind Kind { get; }
    protected abstract EventUIPanel Entrance { get; }

    /// <summary>A result is shown, on a sheet on the left.</summary>
    public static bool ShowsResult { get; private set; }

    static EventUIController() => Statics.ResetWith(static () => ShowsResult = false);

    // ---- the entrance

    public virtual void HandleHologramEnter(EventHologram hologram) { }

    /// <summary>Replaces whatever the driver was reading: the card of another entrance close by, or the chat.</summary>
    public void TakeOver(EventHologram hologram, EventUIController? other)
    {
        // Must be worked out first: the calls below can close the other card and change
        // _activeHologram, after which nothing would tell that the driver was reading something
        // else.
        bool wasReading = ChatUIController.IsOpen || ShowsAnother(hologram) || other != null && other.ShowsAnother(hologram);
        if (other != null) other.HandleHologramExit(null);
        EmojiPickerUI.Instance?.HidePanel(); // it would cover the card and take its Enter key
        HandleHologramEnter(hologram);
        // The enter handler may decide to show no card; the chat then stays as it is.
        if (Entrance.IsVisible) ChatUIController.Instance?.MakeWay();
        if (wasReading) Entrance.LeaveTimeToRead();
    }

    /// <summary>
    /// With the card of A open, A gives false and B gives true. A visible card with no active
    /// hologram counts as another one for any entrance.
    /// </summary>
    bool ShowsAnother(EventHologram than) => Entrance.IsVisible && _activeHologram != than; // or the card offers a rematch

    public virtual void HandleHologramExit(EventHologram? hologram) { }
    public virtual void HandleStartConfirmed(EventHologram? hologram) { }

    /// <summary>The car may stand at an entrance when a run ends. The card of that entrance is shown once the result has been closed.</summary>
    public virtual void PresentEntranceAround() { }

    /// <summary>For offline and online events, as they share their courses.</summary>
    protected static void PresentEntrancesAround()
    {
        // Either mode may have no controller; it is then passed over and the other still gets its
        // turn.
        foreach (var mode in (EventMode[])[EventMode.TimeTrial, EventMode.OnlineSpeedRace])
            if (EventHologram.ResolveControllerForMode(mode) is var screens && screens != null) screens.PresentEntranceAround();
    }

    /// <summary>Holds the car while a result is shown. It is released afterwards even if the player has got out meanwhile.</summary>
    protected void HoldCar(bool isHeld)
    {
        if (isHeld)
        {
            CanvasElementsManager.Instance?.ClearRoad();
            Focus.Rest(); // keys held for handbrake or drift mode must not press a button
        }
        ShowsResult = isHeld;
        // Releasing comes before the new hold, so a second call with true cannot leave an earlier
        // car held when the driver has changed vehicles.
        if (heldCar != null) Hold(heldCar, false);
        // Without a local driver or a vehicle this is null: no car is held, but the input is still
        // locked and the result still counts as shown.
        heldCar = isHeld && CharacterManager.LocalInstance is var driver && driver != null ? driver.currentVehicle : null;
        if (heldCar != null) Hold(heldCar, true);
        InputManager.Instance?.LockInput(this, isHeld);
    }

    protected virtual void Hold(VehicleManager car, bool isHeld) => car.SetRaceStagingHold(isHeld);

    // ---- wiring

    public void AttachEventHud(EventSession? session, Action<string>? logger = null)
    {
        if (session is null) return;
        if (!EventManagerBase.TryGet(session.Mode, out var manager))
        {
            logger?.Invoke($"Timer HUD skipped: no manager found for mode '{session.Mode}'.");
            return;
        }
        // Comes after the lookup, so a null session or a mode without a manager leaves the present
        // attachment untouched.
        DetachEventHud(logger);
        attached = manager;
        // A manager may implement several of these interfaces, so each is tested on its own,
        // without else.
        if (manager is IEventTimerProvider timer) Attach(timer);
        if (manager is IEventCountdownProvider countdown) Attach(countdown);
        if (manager is IEventScoreProvider score) Attach(score);
        if (manager is ICheckpointProgressProvider checkpoints) checkpoints.RegisterCheckpointListener(checkpointAdvancedHandler);
        logger?.Invoke($"Event HUDs subscribed to '{manager.GetType().Name}' (mode={session.Mode}).");
    }

    void Attach(IEventTimerProvider timer)
    {
        timer.RegisterTimerListener(timerTickHandler);
        timer.RegisterTimerExpiredListener(timerExpiredHandler);
        // The listeners stay registered without a HUD, since derived classes can override the tick
        // handlers.
        if (infoHud == null) return;
        infoHud.Configure(timer.DisplayFormat, "");
        // Shows the remaining time at once instead of leaving the display empty until the
        // manager's next tick.
        if (timer.HasCountdownTimer && timer.TimeRemaining > 0) OnTimerTick(timer.TimeRemaining);
    }

    void Attach(IEventCountdownProvider countdown)
    {
        countdown.RegisterCountdownListener(countdownTickHandler);
        countdown.RegisterCountdownFinishedListener(countdownFinishedHandler);
        if (countdown.HasCountdown && countdown.CountdownRemaining > 0) OnCountdownTick(countdown.CountdownRemaining);
    }

    void Attach(IEventScoreProvider score)
    {
        score.RegisterScoreListener(scoreChangedHandler);
        score.RegisterBonusScoreListener(bonusScoreAwardedHandler);
        if (scoreHud == null) return;
        // The targets go in before the score, and a score that already exists is shown without
        // waiting for a change.
        scoreHud.Configure(score.OneStarTarget, score.TwoStarTarget, score.ThreeStarTarget);
        scoreHud.SetScore(score.CurrentScore);
        if (score.HasScore) scoreHud.RequestShow();
    }

    public void DetachEventHud(Action<string>? logger = null)
    {
        EventRaceCheckpoint.TakeBackWarnings();
        // With nothing attached these tests all fail, so a repeated detach only clears the
        // displays.
        if (attached is IEventTimerProvider timer)
        {
            timer.UnregisterTimerListener(timerTickHandler);
            timer.UnregisterTimerExpiredListener(timerExpiredHandler);
        }
        if (attached is IEventCountdownProvider countdown)
        {
            countdown.UnregisterCountdownListener(countdownTickHandler);
            countdown.UnregisterCountdownFinishedListener(countdownFinishedHandler);
        }
        if (attached is IEventScoreProvider score)
        {
            score.UnregisterScoreListener(scoreChangedHandler);
            score.UnregisterBonusScoreListener(bonusScoreAwardedHandler);
        }
        if (attached is ICheckpointProgressProvider checkpoints) checkpoints.UnregisterCheckpointListener(checkpointAdvancedHandler);
        if (infoHud != null) infoHud.Clear();
        if (scoreHud != null) scoreHud.Clear();
        CountdownHud.Instance?.CancelCountdown();
        if (attached != null) logger?.Invoke($"Timer HUD detached from mode '{attached.Mode}'.");
        // Cleared last, because the unregistering and the log message above still read it.
        attached = null;
    }

    // ---- what the instruments show

    public virtual void OnTimerTick(float seconds)
    {
        if (infoHud == null) return;
        // A last tick can overshoot: -0.02 is shown as 0, not as a negative time.
        if (seconds > 0) infoHud.ShowValue(seconds);
        else infoHud.SetValue(0);
    }

    public virtual void OnTimerExpired()
    {
        if (infoHud != null) infoHud.SetValue(0);
    }

    public virtual void OnScoreChanged(int score)
    {
        if (scoreHud == null) return;
        // Targets are read again with each score, so a change in the manager's targets reaches the
        // HUD with the next points.
        if (attached is IEventScoreProvider from) scoreHud.Configure(from.OneStarTarget, from.TwoStarTarget, from.ThreeStarTarget);
        if (!scoreHud.IsVisible) scoreHud.RequestShow();
        scoreHud.SetScore(score);
    }

    public virtual void OnBonusScoreAwarded(int bonus)
    {
        if (scoreHud != null) scoreHud.ShowBonus(bonus);
    }

    public virtual void OnCountdownTick(float seconds)
    {
        var hud = CountdownHud.Instance;
        if (hud == null) return;
        // Set on each tick because the HUD is looked up anew each time; one that appears in
        // mid-countdown is switched over before it gets its time.
        hud.ConfigureExternalUpdates(true);
        hud.ApplyExternalTime(seconds);
    }

    public virtual void OnCountdownFinished()
    {
        var hud = CountdownHud.Instance;
        if (hud == null) return;
        // Repeated here, as the finish can arrive without a tick before it.
        hud.ConfigureExternalUpdates(true);
        hud.NotifyExternalFinished();
    }

    public virtual void OnCheckpointAdvanced(int currentIndex, int totalCount)
    {
        // Index 0 gives neither sound nor flash; from 1 on, the sound plays even where no time is
        // awarded.
        if (currentIndex > 0) ButtonTapSound.Play(ButtonTapSound.Gate);
        float bonus = attached is ICheckpointProgressProvider course ? course.CheckpointBonusSeconds : 0;
        // A bonus of 2.5 reads "+2.5s" and 3 reads "+3s"; the invariant format keeps the decimal
        // point in every language.
        if (infoHud != null && currentIndex > 0 && bonus > 0)
            infoHud.Flash(FormattableString.Invariant($"+{bonus:0.#}s"), CheckpointFlashSeconds, Ink.Rising);
    }
}
