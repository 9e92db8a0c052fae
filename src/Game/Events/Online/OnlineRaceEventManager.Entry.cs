using Kestrava.Engine.Rooms;
using Kestrava.Game.Events.Frame;
using Kestrava.Game.Vehicles;
using Kestrava.Game.World.Teleports;

namespace Kestrava.Game.Events.Online;

// The ways into a race, and out of it.
public abstract partial class OnlineRaceEventManager
{
    /// <summary>What the entrance may offer.</summary>
    public readonly record struct EntranceState(
        bool CanCreateLobby, bool CanJoinLobby, int CurrentParticipants, int MaxParticipants, int EntryFee, bool UsesPotPrizeMode, RaceSessionInstance? Session)
    {
        public bool HasLobby => Session != null;
    }

    bool usesPotForNext;

    static RaceSessionTracker? Tracker => RaceSessionTracker.Instance;

    public EntranceState EvaluateEntranceState(EventSceneRegistry.Binding binding)
    {
        int places = Math.Clamp(binding.DefaultStartPoints.Count, 1, RaceSessionInstance.MaxDrivers), fee = DefinitionOf(binding).BaseEntryFee;
        if (Tracker == null || !Tracker.TryGetSession(Mode, binding.TrackKey, out var session)) return new(true, false, 0, places, fee, false, null);
        bool canJoin = session.SessionState == RaceSessionState.Waiting && session.BettingConfigured && session.ParticipantCount < places;
        return new(false, canJoin, session.ParticipantCount, places, fee, session.BettingEnabled, session);
    }

    /// <summary>What the next lobby that this player opens is about.</summary>
    public void SetPendingPrizeMode(bool usePotPrizeMode) => usesPotForNext = usePotPrizeMode;

    /// <summary>A lobby of one's own. Refused while the race is still on its way from another peer; then one asks again.</summary>
    protected internal override bool OnSessionStarted(EventSession session, EventRequestContext context)
    {
        if (Mine is not null && Mine.EventSession == session) return true; // pressed twice
        if (Mine is not null || Tracker == null || session.Binding is not { } binding || VehicleManager.UsedInstance == null) return false;
        var race = Tracker.GetOrCreateSession(Mode, binding.TrackKey);
        if (race == null || !race.HasStateAuthority || race.BettingConfigured) return false;
        var part = new Part(binding, race) { EventSession = session };
        if (usesPotForNext && !part.Stake.TryPay(part.Definition.BaseEntryFee)) return false;
        race.ConfigureBetting(usesPotForNext, part.Definition.BaseEntryFee, part.Definition.BetIncrement,
            Mode == EventMode.OnlineDriftRace ? part.Definition.RaceDurationSeconds : 0);
        Enter(part, accepts: false);
        return true;
    }

    public bool TryJoinLobby(EventSceneRegistry.Binding binding, bool accepts = false)
    {
        if (Mine is not null || Tracker == null || VehicleManager.UsedInstance == null || !Tracker.TryGetSession(Mode, binding.TrackKey, out var race)
            || !race.BettingConfigured || race.SessionState != RaceSessionState.Waiting) return false;
        var part = new Part(binding, race);
        if (race.BettingEnabled && !part.Stake.TryPay(race.bettingState.BaseEntryFee)) return false;
        Enter(part, accepts);
        return true;
    }

    void Enter(Part part, bool accepts)
    {
        Mine = part;
        if (accepts) part.Session.RequestAcceptInvite();
        else part.Session.RequestJoinLobby();
        StartRoutine(TakePart(part));
    }

    public void InviteEveryone()
    {
        if (Mine is not { IsDriver: true } part) return;
        foreach (var player in RoomRunner.Players)
            if (player != RoomRunner.LocalPlayer) part.Session.RequestInvitePlayer(player);
    }

    public void RaiseBet()
    {
        if (Mine is not { IsDriver: true } part || part.Session.SessionState != RaceSessionState.Waiting) return;
        var pot = part.Session.bettingState;
        if (pot.IsPotOpen && pot.LastRaiser != RoomRunner.LocalPlayer && part.Stake.TryPay(pot.BetIncrement)) pot.RequestRaiseBet();
    }

    // ---- out

    public void RequestExit()
    {
        if (Mine is not { } part) return;
        part.IsLeaving = true;
        if (part.IsHere) part.Session.RequestLeave();
    }

    /// <summary>Whoever travels has left; who is put back on his wheels has not.</summary>
    void HandleVehicleTeleported(VehicleManager car, VehicleTeleportContext context)
    {
        if (Mine is { HasBegun: true } part && car == part.Car && context != VehicleTeleportContext.RolloverRecovery) RequestExit();
    }

    protected override void Enabled() => TeleportManager.VehicleTeleported += HandleVehicleTeleported;

    protected override void Disabled()
    {
        TeleportManager.VehicleTeleported -= HandleVehicleTeleported;
        RequestExit();
        StopRoutines(); // which settles what is open
    }

    /// <summary>Whoever closes the game in the lobby has not spent his stake.</summary>
    protected override void Quitting() => StopRoutines();
}
