/*
 * Runs the entrance card, lobby and result of online races, and leaves the rules to the
 * OnlineRaceEventManager of the race's mode. Entering a hologram opens the card, whose button
 * joins a lobby or keeps trying to open one. ApplyTrackedSession replaces the card with the lobby,
 * SetFinalResult replaces the lobby with the result, and a rematch leads back to the card. These
 * steps share the nearby race, the committed race and the tracked session; the committed race
 * takes precedence, so it must be cleared before the card can show the nearby one. Invitations run
 * beside this, through handlers attached when a session is created.
 */
using System.Numerics;
using Kestrava.Engine.Interface;
using Kestrava.Engine.Numbers;
using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.CarValues;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Courses;
using Kestrava.Game.Events.Entrances;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Events.Offline;
using Kestrava.Game.Events.Screens;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Utilities;
using Kestrava.Game.Hud;
using Kestrava.Game.Hud.PopUps;
using Kestrava.Game.Interface;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Interface.Widgets;
using Kestrava.Game.Menus;
using Kestrava.Game.Roadside;
using Kestrava.Game.Sessions;
using Kestrava.Game.Social.Chat;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World;

namespace Kestrava.Game.Events.Online;

/// <summary>The panels of online races: entrance, lobby, result, and the prompt for an invitation.</summary>
[OnlyOne]
public sealed class OnlineEventUIController : EventUIController
{
    /// <summary>
    /// The first is the pause between two looks at the entrance while the card is shown, the second
    /// how long CreateLobby keeps trying.
    /// </summary>
    const float LooksAgainAfter = 0.5f, WishLasts = 5; // s
    internal const float ReadFor = 3; // s
    const float RematchWithin = 100; // m

    [Needed] public OnlineEventEntranceView entranceView = null!;
    [Needed] public OnlineEventLobbyView lobbyView = null!;

    /// <summary>The lobby hides the whole road.</summary>
    public static bool ShowsLobby => Instance?.lobbyView.IsVisible == true;
    [Needed] public OnlineEventResultView resultView = null!;

    readonly RateLimit invitations = new(5, seconds: 600); // from one host; further ones are ignored

    /// <summary>
    /// The nearby race follows the hologram. The committed one is set when the player asks for a
    /// race, and outlasts driving away from the hologram.
    /// </summary>
    EventSceneRegistry.Binding? _nearbyHologramBinding, _committedRaceBinding;
    /// <summary>
    /// What the card currently shows. The button acts on this and not on a fresh look, so that the
    /// player gets what was on offer when they pressed.
    /// </summary>
    OnlineRaceEventManager.EntranceState _cachedEntranceState;
    RaceSessionInstance? _trackedSession;
    Routine? creation, cardWatch, goesOver;
    /// <summary>
    /// Set by the session's events and used up in Frame, so that several changes within one frame
    /// cost a single redraw.
    /// </summary>
    bool isLobbyOld;
    double nextLook;

    public static OnlineEventUIController? Instance => Only<OnlineEventUIController>.Living;

    public override ControllerKind Kind => ControllerKind.Online;
    protected override EventUIPanel Entrance => entranceView;
    /// <summary>
    /// If the player asks for a lobby at one entrance and drives to another, this stays with the
    /// first while the lobby is being created.
    /// </summary>
    public EventSceneRegistry.Binding? ActiveBinding => _committedRaceBinding ?? _nearbyHologramBinding;
    bool IsCreating => creation is { IsDone: false };

    // ---- life

    protected override void Created()
    {
        entranceView.CreateClicked += HandleEntranceAction;
        entranceView.PrizeModeChanged += RefreshEntranceIfShown;
        entranceView.ExitClicked += () =>
        {
            // Must come before the hologram is cleared, because it finds the manager to notify
            // through ActiveBinding.
            ForgetEntrance();
            (_activeHologram, _nearbyHologramBinding) = (null, null); // otherwise the card would reappear
        };
        lobbyView.Pressed += HandleLobby;
        resultView.RematchClicked += HandleRematch;
        resultView.ExitClicked += CloseResult;
    }

    protected override void Enabled()
    {
        var events = EventStateController.Instance;
        if (events == null) return;
        events.EventActivated += HandleEventActivated;
        events.EventDeactivated += HandleEventDeactivated;
    }

    protected override void Started()
    {
        RaceSessionTracker.Instance?.SessionCreated += WatchInvites;
    }

    protected override void Disabled()
    {
        DetachEventHud();
        HoldCar(false); // the game may be closed while a result is shown
        // Takes the handlers off the session, which would otherwise go on calling this controller.
        Track(null);
        RaceSessionTracker.Instance?.SessionCreated -= WatchInvites;
        var events = EventStateController.Instance;
        if (events == null) return;
        events.EventActivated -= HandleEventActivated;
        events.EventDeactivated -= HandleEventDeactivated;
    }

    void HandleEventActivated(EventSession session)
    {
        if (!session.Mode.IsOnline())
        {
            // Stops the routine that is still trying to open a lobby; otherwise it could ask again
            // after ForgetWishes has withdrawn the requests.
            ForgetEntrance();
            OnlineRaceEventManager.ForgetWishes(); // drops a request for a lobby that has not opened yet
            entranceView.Hide();
            return;
        }
        AttachEventHud(session);
        if (infoHud != null) infoHud.ConfigureRewards(default, default, default, 0, 0, 0); // online races have no stars
        if (scoreHud != null) scoreHud.ConfigureRewards(default, default, default, 0);
    }

    void HandleEventDeactivated(EventSession session, EventEndReason reason)
    {
        if (session.Mode.IsOnline()) DetachEventHud();
    }

    static OnlineRaceEventManager? ManagerOf(EventSceneRegistry.Binding binding) =>
        OnlineRaceEventManager.TryResolveManager(binding.Mode, out var manager) ? manager : null;

    /// <summary>
    /// OnlineSpeedRace has no arm of its own and reads as "Sprint", as would any new mode until it
    /// is added here.
    /// </summary>
    static string KindOf(EventMode mode) => mode switch { EventMode.OnlineDragRace => "Drag", EventMode.OnlineDriftRace => "Drift", _ => "Sprint" };

    // ---- the entrance

    public override void HandleHologramEnter(EventHologram hologram)
    {
        var registry = EventSceneRegistry.Instance;
        if (registry == null || !registry.TryGetBinding(hologram.EventKey, out var binding) || !binding.Mode.IsOnline()) return;
        (_activeHologram, _nearbyHologramBinding) = (hologram, binding);
        // The hologram is remembered above even if no card may open now, so that HideLobby or
        // PresentEntranceAround can show its card later.
        if (_trackedSession != null || ShowsResult || IsCreating) return;
        _committedRaceBinding = null; // left over from the last race
        if (ManagerOf(binding) is var manager && manager != null) entranceView.ResetPrizeModeToInitial(manager.EvaluateEntranceState(binding));
        RefreshEntranceState();
    }

    public override void HandleHologramExit(EventHologram? hologram)
    {
        // If two entrances overlap, the player may enter B before leaving A. The late exit from A
        // must not close the card of B. A null hologram always clears.
        if (hologram != null && hologram != _activeHologram) return;
        (_activeHologram, _nearbyHologramBinding) = (null, null);
        if (IsCreating) FollowCard(); // creating the lobby may still fail
        else entranceView.Hide();
    }

    void ForgetEntrance()
    {
        // The routine stops first so that it cannot make a new request after the old one is
        // withdrawn. The manager gives up only a request for this very race in which the player is
        // not yet a participant. The committed race is cleared last, since ActiveBinding reads it.
        StopRoutine(creation);
        if (ActiveBinding is { } asked && ManagerOf(asked) is var manager && manager != null) manager.Forget(asked);
        _committedRaceBinding = null;
    }

    void RefreshEntranceState()
    {
        if (ActiveBinding is not { } binding) return;
        var manager = ManagerOf(binding);
        if (manager == null) return;
        // Cached and drawn in one go, so that the button and the card never disagree. This method
        // also serves to open the card, which is why RefreshEntranceIfShown checks for visibility
        // first.
        _cachedEntranceState = manager.EvaluateEntranceState(binding);
        entranceView.Configure(HologramLook.Of(CourseSite.KindOf(binding.Mode)).Icon, binding.EventKey,
            $"{KindOf(binding.Mode)} race, {binding.TrackKey}", _cachedEntranceState);
    }

    void RefreshEntranceIfShown()
    {
        if (entranceView.IsVisible) RefreshEntranceState();
    }

    void HandleEntranceAction()
    {
        if (ActiveBinding is not { } binding) return;
        var manager = ManagerOf(binding);
        if (manager == null) return;
        // Passes on the prize mode that was shown, so that TryJoinLobby refuses if a lobby with
        // the other mode has taken its place. If neither joining nor creating is possible, the
        // press does nothing.
        if (_cachedEntranceState.CanJoinLobby) manager.TryJoinLobby(binding, _cachedEntranceState.UsesPotPrizeMode);
        else if (_cachedEntranceState.CanCreateLobby && !IsCreating) creation = StartRoutine(CreateLobby(binding, manager));
    }

    /// <summary>
    /// Another peer may create the race a moment after the request, so this tries for a while. If another player was faster, it joins their lobby.
    /// </summary>
    IEnumerator<Wait> CreateLobby(EventSceneRegistry.Binding binding, OnlineRaceEventManager manager)
    {
        if (entranceView.UsePotPrizeMode && !manager.IsBusy && !Ledger.CanPayOthers(_cachedEntranceState.EntryFee)) yield break; // if busy, it is already paid
        // Committed before the first attempt, so that the race is still known, and can be
        // withdrawn by ForgetEntrance, after the player has left the hologram.
        _committedRaceBinding = binding;
        // Has to precede TryStartEvent, because the manager reads it in OnSessionStarted to decide
        // whether the new lobby gets a pot.
        manager.SetPendingPrizeMode(entranceView.UsePotPrizeMode);
        var player = CharacterManager.LocalInstance;
        // The end is fixed once. Five seconds with pauses of 0.25 s allow about 20 attempts.
        for (double end = Clock.UnscaledTime + WishLasts; Clock.UnscaledTime < end;)
        {
            var entrance = manager.EvaluateEntranceState(binding);
            // Looks for a lobby in every round before opening one, as another player's may have
            // appeared during the pause. One with the other prize mode is not joined, and the loop
            // goes on.
            if (entrance.CanJoinLobby && manager.TryJoinLobby(binding, entranceView.UsePotPrizeMode)) yield break;
            if (manager.TryStartEvent(binding.EventKey, new(player, player != null ? player.currentVehicle : null, Object, UseUnlimitedNos: false)))
                yield break; // the lobby is open
            yield return Wait.RealSeconds(0.25f);
        }
        // CanCreateLobby is false once somebody else's lobby exists. The message would then be
        // wrong, so it is left out.
        if (manager.EvaluateEntranceState(binding).CanCreateLobby && NetworkConnectionManager.IsHeard())
            InfoToast.Show(OnlineRaceEventManager.NotOpened, ReadFor);
        if (!entranceView.IsVisible) _committedRaceBinding = null; // a card that is still shown must keep its race, so that its button works
    }

    // ---- the lobby

    public void ApplyTrackedSession(EventSceneRegistry.Binding binding, RaceSessionInstance session)
    {
        entranceView.Hide();
        LeaveResults(); // an invitation may be accepted while a result is shown
        Focus.Rest(); // a key pressed for braking or typing must not trigger "Invite all"
        CanvasElementsManager.Instance?.ClearRoad();
        _committedRaceBinding = binding;
        invitations.Forget(session.NetworkedObject.StateAuthority); // friends who race often must not reach the limit
        // Needs to come before DrawLobby, which reads the tracked session as well as the committed
        // race set above.
        Track(session);
        DrawLobby();
    }

    /// <summary>
    /// The only place that changes _trackedSession, so that handlers and field stay in step. The
    /// old session is released first; tracking the same one twice therefore does not attach the
    /// handlers twice. Null only releases.
    /// </summary>
    void Track(RaceSessionInstance? session)
    {
        if (_trackedSession != null)
        {
            _trackedSession.Changed -= MarkLobby;
            _trackedSession.bettingState.PotUpdated -= MarkLobby;
        }
        _trackedSession = session;
        if (session == null) return;
        session.Changed += MarkLobby;
        session.bettingState.PotUpdated += MarkLobby;
    }

    void MarkLobby() => isLobbyOld = true;

    protected override void Frame()
    {
        if (CharacterManager.LocalInstance is var player && player != null)
            player.IsInOwnEvent = EventStateController.Instance?.HasActiveOfflineSession == true;
        if (lobbyView.IsVisible && _trackedSession != null && _trackedSession.HasSpawned)
        {
            if (isLobbyOld) DrawLobby();
            bool isCounting = _trackedSession.LobbyCountdownEndTick > 0 && !_trackedSession.IsStartOverdue && !RoomRunner.IsCutOff;
            // Rounds up, so 2.3 s left shows 3. A remainder of zero or less shows 1, because 0
            // tells the view that no countdown is running.
            int seconds = isCounting ? Math.Max(Maths.CeilToInt(_trackedSession.SecondsInLobby), 1) : 0; // stays at 1 until the host's start arrives
            // The most pressing reason wins: a lost connection, then an overdue start, and only
            // then the missing drivers.
            lobbyView.ShowSeconds(seconds, RoomRunner.IsCutOff ? "No connection"
                : _trackedSession.IsStartOverdue ? OnlineRaceEventManager.Waits : WhatLobbyWaitsFor(_trackedSession.ParticipantCount));
            // Null and a finished routine both let a new one start, so at most one move runs at a
            // time. Follow leaves this lobby and joins again on the same course with the same
            // prize mode.
            if (goesOver is not { IsDone: false } && RaceSessionTracker.Instance?.ShouldGoOver(_trackedSession) == true
                && _committedRaceBinding is { } course && ManagerOf(course) is var host && host != null)
                goesOver = StartRoutine(Follow(course, host, _trackedSession.BettingEnabled));
        }
        else if (entranceView.IsVisible && Clock.UnscaledTime >= nextLook
            && ActiveBinding is { } binding && ManagerOf(binding) is var manager && manager != null && !manager.IsBusy)
        {
            nextLook = Clock.UnscaledTime + LooksAgainAfter;
            // EntranceState is a record struct and compares by value, including whether the player
            // can pay the fee. Earning enough cash while the card is open therefore redraws it
            // too.
            if (manager.EvaluateEntranceState(binding) != _cachedEntranceState) RefreshEntranceState();
        }
    }

    static string WhatLobbyWaitsFor(int drivers) => drivers > 1 ? "Waiting for everyone to reach the grid"
        : NetworkConnectionManager.Instance?.IsSingleplayer == true ? RaceScreens.Alone : "Waiting for a second driver";

    void DrawLobby()
    {
        // Cleared before the session is read, so that a change arriving during the drawing marks
        // the lobby again and is not lost.
        isLobbyOld = false;
        var race = _trackedSession;
        if (_committedRaceBinding is not { } binding || race == null || !race.HasSpawned) return;
        var (pot, definition) = (race.bettingState, OnlineRaceEventManager.ResolveDefinition(binding));
        var racers = race.GetParticipantSnapshot().Select(slot => RacerOf(slot, race));
        // The last flag but one tells whether the player may raise: nobody may raise twice in a
        // row. OnlineRaceEventManager.Raise applies the same rule again before it takes any money.
        lobbyView.Show(new(HologramLook.Of(CourseSite.KindOf(binding.Mode)).Icon, binding.EventKey, race.BettingEnabled, binding.TrackKey, [.. racers],
            OnlineRaceEventManager.GetMaxParticipants(binding), pot.TotalPot, pot.BetIncrement,
            pot.LastRaiser != RoomRunner.LocalPlayer, definition.PlacementRewards));
    }

    /// <summary>
    /// A slot may belong to a player whose character is not found here. They appear as "Player"
    /// with their number and without a picture; without a car, the score is 0 and the tier is the
    /// default. The last flag marks the host, who has authority over the session.
    /// </summary>
    static Racer RacerOf(RaceParticipantSlot slot, RaceSessionInstance race)
    {
        var player = slot.PlayerRef;
        var person = CharacterManager.FindByPlayerRef(player);
        bool isKnown = person != null;
        var car = isKnown && person!.currentVehicle is var driven && driven != null ? driven.carManager.carValuesManager : null;
        int score = car != null ? car.CalculateLiveScore() : 0;
        return new(isKnown && person!.Nickname.Length > 0 ? person.Nickname : $"Player {player.Number}",
            isKnown ? References.ProfilePictureDatabase?.GetSpriteOrDefault(person!.ProfilePictureId) : null,
            score, car != null ? (StoreTier)GarageCarDataUtility.CalculateUpgradedTier(car.carScriptableData, score) : default,
            race.bettingState.GetPlayerBet(player), slot.IsReady, player == RoomRunner.LocalPlayer, player == race.NetworkedObject.StateAuthority);
    }

    void HandleLobby(RacePress press)
    {
        if (_committedRaceBinding is not { } binding) return;
        var manager = ManagerOf(binding);
        if (manager == null) return;
        // These only pass the wish on. After Exit the lobby stays visible until HideLobby or
        // SetFinalResult closes it.
        if (press == RacePress.InviteAll) manager.TryInviteEveryone();
        else if (press == RacePress.Raise) manager.RaiseBet();
        else if (press == RacePress.Exit) manager.RequestExit();
    }

    public void HideLobby(EventSceneRegistry.Binding binding)
    {
        if (ShowsResult) return; // an invitation accepted over the result did not lead into the race
        // A late call for another race must not close the current lobby. With no committed race,
        // the call goes through.
        if (_committedRaceBinding != binding && _committedRaceBinding is not null) return;
        HideAll();
        // Cleared before the refresh below, so that the card shows the race at the hologram and
        // not the one just left.
        _committedRaceBinding = null;
        Track(null);
        if (_activeHologram != null) RefreshEntranceState();
    }

    /// <summary>
    /// Changes visibility only. The committed race, the tracked session and the hold on the car are
    /// left to the caller.
    /// </summary>
    public void HideAll()
    {
        entranceView.Hide();
        lobbyView.Hide();
        resultView.Hide();
    }

    // ---- the result

    public void SetFinalResult(EventSceneRegistry.Binding binding, OnlineRaceEventManager.OnlineRaceOutcome outcome, bool usesPot)
    {
        HideAll();
        Track(null);
        if (!RoomRunner.IsRunning && outcome.HasBrokenOff) // the player is on the way to the menu, by choice or not
        {
            // For a pot race, the text depends only on whether the pot is lost. Otherwise a prize
            // that was won is mentioned first, then a lost room; leaving by choice without a prize
            // gives an empty text.
            string fate = usesPot ? outcome.HasLostPot ? "" : RaceScreens.FateOfPot : !outcome.Reward.IsEmpty ? RaceScreens.LastPrize
                : NetworkConnectionManager.Instance is { HasLostRoom: true } ? "Your run was interrupted and does not count." : "";
            NetworkConnectionManager.Instance?.ReportConnectionError(fate);
            return;
        }
        // Kept so that a rematch finds the course through ActiveBinding even with no hologram
        // nearby.
        _committedRaceBinding = binding;
        // Every way out of the result has to release this hold: rematch, exit, an accepted
        // invitation, and disabling the controller.
        HoldCar(true);
        entranceView.OfferAgain(usesPot);
        if (outcome.Result == RaceSessionInstance.RaceOutcomeResult.Win) ButtonTapSound.Play(ButtonTapSound.Triumph);
        resultView.Configure(binding.EventKey, usesPot, outcome);
    }

    void HandleRematch()
    {
        resultView.Hide();
        if (VehicleManager.UsedInstance == null) // a borrowed car may have left with its owner
        {
            InfoToast.Show("Take the wheel first.");
            CloseResult();
            return;
        }
        // From here on the player can drive away without answering the card, so FollowCard below
        // has to watch it.
        HoldCar(false);
        RefreshEntranceState();
        if (entranceView.UsePotPrizeMode) entranceView.LeaveTimeToRead(); // one Enter too many would pay into the next pot
        FollowCard();
    }

    void FollowCard()
    {
        // Leaves a single watcher, which measures from where the car is now.
        StopRoutine(cardWatch);
        cardWatch = StartRoutine(CloseCardWhenDrivingOn());
    }

    /// <summary>Closes a card that is shown away from an entrance when the player drives on. No hologram does it here.</summary>
    IEnumerator<Wait> CloseCardWhenDrivingOn()
    {
        // Taken once, before the wait, as the point from which the distance is measured.
        var place = CarPlace;
        // Distance does not count while a lobby is being created. If that fails when the car is
        // already 120 m away, the card closes at once.
        yield return Wait.Until(() => !entranceView.IsVisible || _activeHologram != null
            || !IsCreating && Vector3.Distance(place, CarPlace) > RematchWithin);
        // If a hologram has taken over, the card belongs to it and must stay, as must the
        // committed race.
        if (_activeHologram != null || !entranceView.IsVisible) yield break;
        entranceView.Hide();
        _committedRaceBinding = null;
    }

    /// <summary>
    /// In world coordinates, so that two places stay comparable if the local origin moves in
    /// between. Without a car it is the zero vector, which usually lies beyond the limit and so
    /// closes the card.
    /// </summary>
    static Vector3 CarPlace => VehicleManager.UsedInstance is var car && car != null ? WorldOriginManager.WorldFromLocal(car.Transform.Position) : default;

    void LeaveResults()
    {
        OfflineEventUIController.Instance?.LeaveResult();
        // Only a visible result holds the car here, so there is nothing to release otherwise.
        if (!resultView.IsVisible) return;
        HoldCar(false);
        resultView.Hide();
    }

    void CloseResult()
    {
        HoldCar(false);
        // Must be cleared first, or the entrances presented next would show the finished race
        // again.
        _committedRaceBinding = null;
        PresentEntrancesAround();
    }

    public override void PresentEntranceAround()
    {
        if (_activeHologram != null) RefreshEntranceState();
    }

    // ---- invitations

    void WatchInvites(RaceSessionInstance session)
    {
        // Captured separately for each session, so that a withdrawn invitation takes back the
        // prompt of its own race.
        Notification? asked = null;
        session.InviteUpdated += (player, invite) =>
        {
            // The session reports the invitations of all players; only the local player's lead to
            // a prompt.
            if (player == RoomRunner.LocalPlayer) Ask(invite);
        };
        session.InviteRemoved += player =>
        {
            if (player == RoomRunner.LocalPlayer) NotificationPanel.Instance?.TakeBack(asked);
        };

        // Hands itself on as the way to ask again, so that a repeated prompt replaces the stored
        // one and can still be taken back.
        void Ask(InviteRecord invite) => asked = ShowInvitePrompt(session, invite, () => Ask(invite));
    }

    /// <summary>Shown over every screen, since an invitation expires within seconds.</summary>
    /// <param name="askAgain">a player who accepts on foot still has time to get into a car</param>
    Notification? ShowInvitePrompt(RaceSessionInstance session, InviteRecord invite, Action askAgain)
    {
        var binding = RaceSessionTracker.FindBinding(session.Mode, session.TrackKey);
        bool isForPot = session.BettingEnabled;
        string stake = isForPot ? $" for {session.bettingState.BaseEntryFee:N0}" : "";
        // A missing EventStateController gives null, which counts as not free.
        bool isFree = EventStateController.Instance?.HasActiveSession == false;
        var host = session.NetworkedObject.StateAuthority;
        // The limit is checked last, so that it is only consulted for invitations that would
        // otherwise be shown.
        if (!isFree || binding is null || NotificationPanel.Instance == null || ChatService.IsUnheard(host) || !invitations.Allows(host)) return null;
        string inviter = RoomRunner.NameOf(host, "") is { Length: > 0 } name ? Wording.Quote + PlayerText.HarmlessName(name) : "Somebody";
        return NotificationPanel.Instance.Show(NotificationType.NotificationYesNoTime1,
            $"{inviter}: {binding.EventKey}, {KindOf(binding.Mode).ToLowerInvariant()} race{stake}", "", NotificationIcon.Info,
            RaceSessionInstance.SecondsUntil(invite.Expiry), showDeclineButton: true, Accept, session.RequestDeclineInvite,
            isOpen: () => session != null && session.ParticipantCount > 0 // nobody is invited into an empty lobby
                && session.SessionState == RaceSessionTracker.RaceSessionState.Waiting);

        void Accept()
        {
            // Comes first because askAgain passes the same limit again; accepting repeatedly on
            // foot must not exhaust it.
            invitations.Forget(host);
            if (ManagerOf(binding) is not OnlineRaceEventManager manager || manager == null) return;
            if (VehicleManager.UsedInstance == null)
            {
                InfoToast.Show("Take the wheel first.");
                // The new prompt runs to the same expiry, so the player gains no extra time.
                askAgain();
            }
            else if (!manager.EvaluateEntranceState(binding).CanJoinLobby) InfoToast.Show(OnlineRaceEventManager.NoLongerOpen, ReadFor);
            else if (Ledger.CanPayOthers(session.bettingState.BaseEntryFee))
                PersistentMenuBackButton.AskBeforeLosingChanges(() => StartRoutine(Follow(binding, manager, isForPot)));
        }
    }

    /// <summary>Leaves any event that the player has started since the invitation, as nobody can take part in two.</summary>
    static IEnumerator<Wait> Follow(EventSceneRegistry.Binding binding, OnlineRaceEventManager manager, bool isForPot)
    {
        // This covers only the manager of the target's mode. A race or event of another kind is
        // left through the EventStateController below.
        manager.RequestExit(); // also if that lobby is still opening
        EventStateController.Instance?.TryRequestExitActiveSession(EventEndReason.Cancelled);
        // TryJoinLobby refuses while the manager still has a race, so both exits must be complete.
        // A missing EventStateController counts as having no session.
        yield return Wait.Until(() => !manager.IsBusy && EventStateController.Instance?.HasActiveSession != true);
        if (!manager.TryJoinLobby(binding, isForPot)) InfoToast.Show(OnlineRaceEventManager.NoLongerOpen, ReadFor);
    }
}
