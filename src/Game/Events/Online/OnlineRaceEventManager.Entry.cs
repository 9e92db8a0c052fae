using Kestrava.Engine.Rooms;
using Kestrava.Engine.Time;
using Kestrava.Game.Characters;
using Kestrava.Game.Economy;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Foundation;
using Kestrava.Game.Interface.Dialogs;
using Kestrava.Game.Sessions;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World.Spawning;
using Kestrava.Game.World.Teleports;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

// Joining and leaving a race.
public abstract partial class OnlineRaceEventManager
{
    /// <summary>What the entrance may offer.</summary>
    public readonly record struct EntranceState(
        bool CanCreateLobby, bool CanJoinLobby, int CurrentParticipants, int MaxParticipants, int EntryFee, bool UsesPotPrizeMode,
        RaceSessionState SessionState, RaceSessionInstance? Session)
    {
        public bool HasLobby => Session != null;

        public bool CanPayFee { get; } = CurrencyManager.HasEnough(CurrencyType.Cash, EntryFee);

        /// <summary>The player has enough cash for the fee, but too little of it is earned money, which alone may go to other players.</summary>
        public bool IsFeeUnearned { get; } = CurrencyManager.HasEnough(CurrencyType.Cash, EntryFee) && !Ledger.CanGoToOthers(EntryFee);
    }

    bool usesPotForNext;

    static RaceSessionTracker? Tracker => RaceSessionTracker.Instance;

    public EntranceState EvaluateEntranceState(EventSceneRegistry.Binding binding)
    {
        int places = GetMaxParticipants(binding), fee = ResolveDefinition(binding).BaseEntryFee;
        if (Tracker == null || !Tracker.TryGetSession(Mode, binding.TrackKey, out var session)
            || !session.BettingConfigured) // another player is just opening it; a retry a moment later joins them
            return new(true, false, 0, places, fee, false, RaceSessionState.Waiting, null);
        var pot = session.bettingState; // replicated by the host, who could ask for any fee and put anything into the requests of those who join
        bool isAsShown = session.BettingEnabled ? pot.BaseEntryFee == fee && Guid.TryParseExact(pot.PotId, "N", out _) : pot.PotId.Length == 0;
        bool canJoin = session.SessionState == RaceSessionState.Waiting && isAsShown && session.ParticipantCount < places;
        return new(false, canJoin, session.ParticipantCount, places, fee, session.BettingEnabled, session.SessionState, session);
    }

    /// <summary>Chooses whether the next lobby that this player opens races for a pot.</summary>
    public void SetPendingPrizeMode(bool usePotPrizeMode) => usesPotForNext = usePotPrizeMode;

    /// <summary>Opens the player's own lobby. Returns false while another peer is still creating the race; the caller then tries again.</summary>
    protected internal override bool OnSessionStarted(EventSession session, EventRequestContext request)
    {
        if (Context is not null && Context.EventSession == session) return true; // pressed twice
        if (Context is not null || Tracker == null || session.Binding is not { } binding || VehicleManager.UsedInstance == null) return false;
        var race = Tracker.GetOrCreateSession(Mode, binding.TrackKey);
        if (race == null || !race.HasStateAuthority || race.BettingConfigured) return false;
        return TryEnter(new(binding, race) { EventSession = session }, usesPotForNext ? Guid.NewGuid().ToString("N") : "");
    }

    /// <param name="forPot">the prize mode the player was shown; another lobby with a different one may have replaced it since</param>
    public bool TryJoinLobby(EventSceneRegistry.Binding binding, bool? forPot = null)
    {
        var entrance = EvaluateEntranceState(binding);
        return Context is null && VehicleManager.UsedInstance != null && entrance.CanJoinLobby && (forPot ?? entrance.UsesPotPrizeMode) == entrance.UsesPotPrizeMode
            && TryEnter(new(binding, entrance.Session!), entrance.Session!.bettingState.PotId);
    }

    bool TryEnter(SessionContext context, string pot)
    {
        context.Stake.Pot = pot;
        if (!Ledger.CanPayOthers(context.EntryFee)) return false;
        var events = EventStateController.Instance; // while joining, the player counts as busy and can start no other event
        if (context.EventSession is null && events != null && events.TryBeginSession(this, context.Binding, out var session)) context.EventSession = session;
        Context = context;
        StartRoutine(TakePart(context));
        return true;
    }

    /// <summary>Invites everyone who can race, and names those who cannot, so that the player does not wait for them.</summary>
    public void TryInviteEveryone()
    {
        if (Context is not { IsLocalParticipant: true, NetworkSession: var race } || !NetworkConnectionManager.IsHeard()) return;
        var others = RoomRunner.Players.Where(player => race.FindSlot(player) < 0).ToLookup(race.CanBeAsked);
        foreach (var player in others[true]) race.RequestInvitePlayer(player);
        var busy = others[false].ToArray();
        string who = busy is [var one] ? RoomRunner.NameOf(one, "Somebody") : $"{busy.Length} players";
        string news = $"{who} can't race now.";
        if (busy.Length > 0) InfoToast.Show(others.Contains(true) ? $"Invited\n{news}" : news, OnlineEventUIController.ReadFor);
        else InfoToast.Show(others.Contains(true) ? "Invited" : "There is nobody left to invite.", OnlineEventUIController.ReadFor);
    }

    public void RaiseBet() => _ = Raise();

    async Task Raise()
    {
        if (Context is not { IsLocalParticipant: true } context || context.NetworkSession.SessionState != RaceSessionState.Waiting) return;
        var pot = context.NetworkSession.bettingState;
        bool isAsShown = pot.BetIncrement == context.Definition.BetIncrement, isOwnTurn = pot.LastRaiser != RoomRunner.LocalPlayer;
        if (pot.IsPotOpen && isAsShown && isOwnTurn && await context.Stake.TryPay(pot.BetIncrement) && context.IsLocalParticipant)
            pot.RequestRaiseBet(context.Stake.Total);
    }

    // ---- out

    /// <summary>The player has closed the entrance card before the request was answered.</summary>
    internal void Forget(EventSceneRegistry.Binding asked)
    {
        if (Context is { IsLocalParticipant: false } context && context.Binding == asked) RequestExit();
    }

    /// <summary>Drops pending requests for online races when the player starts an offline event.</summary>
    internal static void ForgetWishes()
    {
        foreach (var mode in (EventMode[])[EventMode.OnlineSpeedRace, EventMode.OnlineDragRace, EventMode.OnlineDriftRace])
            if (TryResolveManager(mode, out var manager)) manager.RequestExit();
    }

    public void RequestExit()
    {
        if (Context is not { } context) return;
        context.LeavesSince ??= Clock.UnscaledTime;
        IsLocalExitButtonAvailable = false;
        if (context.IsHere) context.NetworkSession.RequestSetParticipantState(RaceParticipantState.LeftRace);
    }

    /// <summary>
    /// A teleported car has left the race, even from the grid, or it could start half-way along the course. Being put back on its wheels does not count.
    /// </summary>
    void HandleVehicleTeleported(VehicleManager car, VehicleTeleportContext reason)
    {
        if (Context is not { HasFinished: false } context || car != context.Car
            || reason is not (VehicleTeleportContext.Default or VehicleTeleportContext.HasSunk)) return;
        context.HasSunk = reason == VehicleTeleportContext.HasSunk || GameSpawner.BringsToLand;
        RequestExit();
    }

    /// <summary>The same for a player on foot, unless they were only brought ashore from the water.</summary>
    void HandleCharacterTeleported(CharacterManager person)
    {
        if (Context is { HasFinished: false } && person == CharacterManager.LocalInstance && !GameSpawner.BringsToLand) RequestExit();
    }

    /// <summary>Changing cars ends the race as well: the new car is not held by the countdown.</summary>
    void HandleCurrentVehicle(VehicleManager? current)
    {
        if (Context is { HasBegun: true, HasFinished: false } context && current != null && current != context.Car) RequestExit();
    }

    void HandleVehicleGone(VehicleManager gone)
    {
        if (Context is { HasFinished: false } context && gone == context.Car && !gone.IsOwnedByLocalPlayer) context.WhyCarIsGone = gone.WhyTakenBack;
    }

    protected override void Enabled()
    {
        VehicleManager.OnVehicleDespawned += HandleVehicleGone;
        TeleportManager.VehicleTeleported += HandleVehicleTeleported;
        TeleportManager.CharacterTeleported += HandleCharacterTeleported;
        References.OnCurrentVehicleChanged += HandleCurrentVehicle;
    }

    protected override void Disabled()
    {
        References.OnCurrentVehicleChanged -= HandleCurrentVehicle;
        TeleportManager.CharacterTeleported -= HandleCharacterTeleported;
        TeleportManager.VehicleTeleported -= HandleVehicleTeleported;
        VehicleManager.OnVehicleDespawned -= HandleVehicleGone;
        RequestExit();
        StopRoutines(); // this also settles the stake
    }

    /// <summary>Refunds the stake when the game is closed in the lobby.</summary>
    protected override void Quitting() => StopRoutines();
}
