/*
 * Shows the card of an offline event while the player stands at its hologram, and the success or
 * failure result once the run ends. A start from the card, a retry or the next event leads to the
 * activation handler, which attaches the HUD, and later to the deactivation handler, which fixes
 * stars and reward and holds the car behind the result. Leaving the result releases the car and
 * pays what is still open. The card uses the active binding and hologram; the result uses the last
 * completed binding together with the stars, multiplier and granted flag of the rewards part.
 */
using Kestrava.Engine.Objects;
using Kestrava.Game.Adverts;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;
using Kestrava.Game.Garage;
using Kestrava.Game.Hud;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Progression;
using Kestrava.Game.Roadside;
using Kestrava.Game.Saves;
using Kestrava.Game.Vehicles;
using Kestrava.Game.Vehicles.Intangibility;

namespace Kestrava.Game.Events.Offline;

/// <summary>
/// The panels of offline events, before and after a run. Rewards are paid and the best stars saved when the player leaves the result, once for each star.
/// </summary>
[OnlyOne(warning: "[OfflineEventUIController] Duplicate singleton on '{0}'. Destroying.")]
public sealed partial class OfflineEventUIController : EventUIController
{
    [Needed] public OfflineEventEntranceView entranceView = null!;
    [Needed] public OfflineEventCompletionView completionView = null!;
    [Needed] public OfflineEventFailureView failureView = null!;
    public bool verboseLogging;

    /// <summary>
    /// The second one is also set after a failed or cancelled run, which is how a retry finds its
    /// event. It stays set after the result is closed, so _rewardGranted alone tells whether
    /// anything is still owed.
    /// </summary>
    EventSceneRegistry.Binding? _activeBinding, _lastCompletedBinding;

    public static OfflineEventUIController? Instance => Only<OfflineEventUIController>.Living;

    /// <summary>
    /// The completion events are raised after the reward has been paid, and FailureRetryRequested
    /// before the new run is started. DoubleRewardRequested is raised once the advert has been
    /// granted, before the doubled prizes are worked out.
    /// </summary>
    public event Action<EventSceneRegistry.Binding>? EntranceStartConfirmed, EntranceDismissed, CompletionContinueRequested, CompletionExitRequested,
        DoubleRewardRequested, FailureRetryRequested, FailureExitRequested;

    public override ControllerKind Kind => ControllerKind.Offline;
    protected override EventUIPanel Entrance => entranceView;

    // ---- life

    protected override void Created()
    {
        entranceView.ExitClicked += HandleEntranceExit;
        entranceView.StartClicked += HandleEntranceStart;
        completionView.ExitClicked += HandleCompletionExit;
        completionView.ContinueClicked += HandleCompletionContinue;
        completionView.DoubleRewardClicked += HandleCompletionDoubleReward;
        failureView.ExitClicked += HandleFailureExit;
        failureView.RetryClicked += HandleFailureRetry;
        failureView.TryWithUnlimitedNosClicked += HandleFailureRetryWithUnlimitedNos;
    }

    protected override void Enabled()
    {
        var events = EventStateController.Instance;
        if (events == null) return;
        events.EventActivated += HandleEventActivated;
        events.EventDeactivated += HandleEventDeactivated;
    }

    protected override void Disabled()
    {
        DetachEventHud(LogDebug);
        // Payment and release come before the null check below, so that they also happen when the
        // EventStateController is already gone. Paying again after an earlier payment does
        // nothing, because GrantPendingReward checks _rewardGranted.
        GrantPendingReward(_lastCompletedBinding);
        HoldCar(false);
        var events = EventStateController.Instance;
        if (events == null) return;
        events.EventActivated -= HandleEventActivated;
        events.EventDeactivated -= HandleEventDeactivated;
    }

    /// <summary>Pays the reward if the game is closed while the result is shown.</summary>
    protected override void Quitting() => GrantPendingReward(_lastCompletedBinding);

    // ---- the entrance

    public override void HandleHologramEnter(EventHologram hologram)
    {
        var registry = EventSceneRegistry.Instance;
        if (registry == null) LogDebug("No EventSceneRegistry; entrance ignored.");
        else if (registry.TryGetBinding(hologram.EventKey, out var binding) && binding.Mode.IsOffline()) PresentEntrance(binding, hologram);
        else LogDebug($"No offline binding for '{hologram.EventKey}'.");
    }

    /// <summary>
    /// Remembers the event even when the card can't be shown yet, so that PresentEntranceAround can
    /// present it once the result is closed. The reward on the card covers only unpaid stars: with
    /// a best of 1, it is the sum of tiers 2 and 3.
    /// </summary>
    void PresentEntrance(EventSceneRegistry.Binding binding, EventHologram hologram)
    {
        (_activeBinding, _activeHologram) = (binding, hologram);
        if (ShowsResult) return; // the result would cover the card, and its stars are not saved yet
        entranceView.Present(HeadOf(binding), UserDetailsJsonHandler.GetOfflineEventBestStars(binding.EventKey),
            ResolveDeltaReward(binding, OfflineRewardDefinition.MostStars));
    }

    public override void HandleHologramExit(EventHologram? hologram)
    {
        // Leaving a hologram other than the remembered one is ignored. If the player enters B
        // before the exit from A arrives, B's card stays open. A null hologram closes whichever
        // card is shown.
        if (hologram == null || hologram == _activeHologram) HideEntrance();
    }

    void HideEntrance()
    {
        entranceView.Hide();
        (_activeHologram, _activeBinding) = (null, null);
    }

    void HandleEntranceExit()
    {
        if (_activeBinding is { } binding) EntranceDismissed?.Invoke(binding);
        HideEntrance();
    }

    void HandleEntranceStart()
    {
        // Both are copied first, because HideEntrance clears the fields, and HandleEventActivated
        // may already have called it when TryStartEvent returns.
        var (hologram, binding) = (_activeHologram, _activeBinding);
        // The car check comes before the start, so a refused run is never begun. After any refusal
        // the card stays open for another try.
        if (hologram == null || OwnedCarSwitchCoordinator.RefusesRun() || !hologram.TryStartEvent()) return;
        CanvasElementsManager.Instance?.SetPhoneUI(false); // the phone may still be open beside the card, and would be in the way
        HideEntrance();
        if (binding is not null) EntranceStartConfirmed?.Invoke(binding);
    }

    // ---- a run begins and ends

    void HandleEventActivated(EventSession session)
    {
        if (!session.Mode.IsOffline()) return;
        if (_activeBinding == session.Binding) HideEntrance();
        AttachEventHud(session, LogDebug);
        ConfigureHudRewards(session.Binding);
    }

    void ConfigureHudRewards(EventSceneRegistry.Binding? binding)
    {
        if (binding is null) return;
        int banked = UserDetailsJsonHandler.GetOfflineEventBestStars(binding.EventKey);
        Reward one = ResolveTierReward(binding, 1), two = ResolveTierReward(binding, 2), three = ResolveTierReward(binding, 3);
        if (scoreHud != null) scoreHud.ConfigureRewards(one, two, three, banked);
        if (infoHud == null) return;
        // Only a time trial has thresholds of remaining time for its stars. Other definitions pass
        // empty rewards and zeros, so that the values of an earlier trial are not kept.
        if (binding.OfflineRewardDefinition is TimeTrialDefinition trial)
            infoHud.ConfigureRewards(one, two, three, banked, trial.TwoStarMinTimeRemaining, trial.ThreeStarMinTimeRemaining);
        else infoHud.ConfigureRewards(default, default, default, 0, 0, 0);
    }

    void HandleEventDeactivated(EventSession session, EventEndReason reason)
    {
        if (!session.Mode.IsOffline() || session.Binding is not { } binding) return;
        // This has to run before the fields below are overwritten. Otherwise a failed run would
        // set _rewardGranted and leave the earlier prizes unpaid here, and a new success in the
        // same event would make KeepPrizesOpen replace them.
        GrantPendingReward(_lastCompletedBinding); // of an earlier run whose result is still shown
        DetachEventHud(LogDebug);
        _lastCompletedBinding = binding;
        // A completed run counts for at least one star, so 0 becomes 1. Any other ending gives 0
        // stars and marks the reward as granted, which leaves nothing to pay.
        _lastEarnedStars = reason == EventEndReason.Completed ? Math.Clamp(session.EarnedStars, 1, OfflineRewardDefinition.MostStars) : 0;
        (_rewardGranted, _pendingMultiplier) = (reason != EventEndReason.Completed, 1);
        // Holds only stars above the saved best: with a best of 1, earning 3 gives tiers 2 and 3,
        // and earning 1 gives an empty reward, for which no doubling is offered.
        var reward = ResolveDeltaReward(binding, _lastEarnedStars);
        var result = ResultOf(session, _lastEarnedStars, reward);
        HideEntrance();
        // FinishSession has already dropped the manager's own hold, so this one keeps the car
        // still behind the result. Each path that closes the result must release it again.
        HoldCar(true);
        if (reason == EventEndReason.Completed)
        {
            if (session.Mode == EventMode.TimeTrial) StatisticsTracker.AddTimeTrialCompleted();
            else StatisticsTracker.AddDriftChallengeCompleted();
            // Reads _lastEarnedStars and _pendingMultiplier, so it must follow their assignment
            // above. The multiplier is still 1 here; a granted advert saves the prizes again with
            // the raised one.
            KeepPrizesOpen(binding);
            failureView.Hide();
            ButtonTapSound.Play(ButtonTapSound.Triumph);
            completionView.Present(HeadOf(binding), result with { Next = FindNext()?.EventKey ?? "" }, allowDoubleReward: WouldDoubleChangeReward(reward));
        }
        else
        {
            completionView.Hide();
            if (reason != EventEndReason.Cancelled) ButtonTapSound.Play(ButtonTapSound.Refuse);
            // WhyLost must be read during this call, because the manager resets its phase,
            // remaining time and reason for the lost car once the session is finished. The cast
            // relies on offline sessions being run by an OfflineEventManager.
            failureView.Present(HeadOf(binding), result with
            {
                Why = reason == EventEndReason.Cancelled ? "You left the event." : ((OfflineEventManager)session.Manager).WhyLost,
            });
        }
    }

    /// <summary>Makes the waiting car intangible, since another driver on the same course may cross the finish at full speed.</summary>
    protected override void Hold(VehicleManager car, bool isHeld)
    {
        base.Hold(car, isHeld);
        // The controller itself is the source in both calls, so adding and removing must come from
        // the same instance.
        if (isHeld) IntangibilityUtility.AddIntangibilitySource(car, this);
        else IntangibilityUtility.RemoveIntangibilitySource(car, this);
    }

    static EventHead HeadOf(EventSceneRegistry.Binding binding)
    {
        var look = HologramLook.Of(binding.Mode == EventMode.TimeTrial ? HologramKind.TimeTrial : HologramKind.DriftChallenge);
        return new(look.Icon, binding.EventKey, binding.TrackKey);
    }

    /// <summary>
    /// Reads value and progress from the manager, so it has to be called before the manager lets go
    /// of the run. Without a definition, only stars and reward are filled in.
    /// </summary>
    static EventResult ResultOf(EventSession session, int stars, Reward reward)
    {
        var definition = session.Binding!.OfflineRewardDefinition;
        if (definition == null) return new(stars, "", 0, [], false, [], reward);
        // The stars of this run are not saved yet, so a goal just reached still shows its reward.
        // With 1 collected, tier 1 shows none, while tiers 2 and 3 show theirs.
        int collected = UserDetailsJsonHandler.GetOfflineEventBestStars(session.EventKey);
        var goals = Enumerable.Range(1, OfflineRewardDefinition.MostStars)
            .Select(tier => new EventGoal(definition.Asks(tier), tier > collected ? definition.GetTierReward(tier) : default));
        return new(stars, definition.ValueOf(session.Manager), definition.PartOf(session.Manager), definition.Limits,
            definition is TimeTrialDefinition, [.. goals], reward);
    }

    // ---- the result

    void HandleCompletionContinue()
    {
        // Pays and releases the car before the next run starts, since that run places its own
        // hold. FindNext still works afterwards, because the last binding is kept.
        LeaveCompletion(CompletionContinueRequested);
        if (FindNext() is { } next) Start(next, useUnlimitedNos: false);
    }

    void HandleCompletionExit()
    {
        LeaveCompletion(CompletionExitRequested);
        PresentEntrancesAround();
    }

    public override void PresentEntranceAround()
    {
        if (_activeBinding is { } binding && _activeHologram != null) PresentEntrance(binding, _activeHologram);
    }

    /// <summary>Closes the result when the player goes on to something else.</summary>
    public void LeaveResult()
    {
        if (completionView.IsVisible) LeaveCompletion(CompletionExitRequested);
        // Without an open failure result the hold is left alone; LeaveCompletion has already
        // released it for a success.
        if (!failureView.IsVisible) return;
        HoldCar(false);
        failureView.Hide();
    }

    void LeaveCompletion(Action<EventSceneRegistry.Binding>? tell)
    {
        HoldCar(false);
        completionView.Hide();
        // Ends the wait for an advert before the reward is settled. Should the advert still be
        // granted later, HandleDoubleRewardAdGranted finds the reward paid and pays the extra part
        // directly.
        AdsManager.CancelRewardedWaitIfAny(DoubleRewardPlacement);
        if (_lastCompletedBinding is not { } binding) return;
        GrantPendingReward(binding);
        tell?.Invoke(binding);
    }

    EventSceneRegistry.Binding? FindNext() => EventSceneRegistry.Instance is { } registry
        ? registry.FindNextBinding(_lastCompletedBinding, wrapAround: true) : null;

    void HandleFailureRetry() => RetryLastFailedEvent(useUnlimitedNos: false);
    void HandleFailureRetryWithUnlimitedNos() => RetryLastFailedEvent(useUnlimitedNos: true);

    void RetryLastFailedEvent(bool useUnlimitedNos)
    {
        // Release and closing come before the binding check, so the player is never left held
        // behind a panel. No payment is needed, as a failed run has no open reward.
        HoldCar(false);
        failureView.Hide();
        if (_lastCompletedBinding is not { } binding) return;
        FailureRetryRequested?.Invoke(binding);
        Start(binding, useUnlimitedNos);
    }

    void HandleFailureExit()
    {
        HoldCar(false);
        failureView.Hide();
        if (_lastCompletedBinding is { } binding) FailureExitRequested?.Invoke(binding);
        PresentEntrancesAround();
    }

    /// <summary>A failed start needs no handling here, as it shows its own result.</summary>
    static void Start(EventSceneRegistry.Binding binding, bool useUnlimitedNos)
    {
        // Character and car may both be null, for instance when the player is on foot; WhyLost has
        // a message for a start without a car.
        var player = CharacterManager.LocalInstance;
        EventManagerBase.TryStartEventByKey(binding.EventKey, new(player, player != null ? player.currentVehicle : null, null, useUnlimitedNos));
    }

    void LogDebug(string message)
    {
        if (verboseLogging) GameLog.Info($"[OfflineEventUIController] {message}");
    }
}
