using Kestrava.Engine.Objects;
using Kestrava.Engine.Rooms;
using Kestrava.Game.Events.Frame;
using Kestrava.Realtime;

namespace Kestrava.Game.Events.Online;

/// <summary>Knows every race of the room. There is one at a time for each kind and course, and nobody drives in two.</summary>
[OnlyOne]
public sealed partial class RaceSessionTracker : NetworkedComponent
{
    public const string SceneKey = "race sessions";
    public const int MaxDrivers = 8, TrackSlugCapacity = 32;
    const float KeeperAnswersWithin = 1; // s; the peer with authority may have crashed, which the room notices much later

    readonly List<(string Key, RaceSessionInstance Race)> races = []; // oldest first, so that a duplicate does not replace the existing race
    (string Key, int Since, int Last) asked; // ticks

    public static RaceSessionTracker? Instance => Only<RaceSessionTracker>.Living;

    public event Action<RaceSessionInstance>? SessionCreated, SessionRemoved;

    public static string NormalizeTrackKey(string? trackKey)
    {
        string key = (trackKey ?? "").Trim();
        return key.Length > TrackSlugCapacity ? key[..TrackSlugCapacity] : key;
    }

    public static string BuildSessionKey(EventMode mode, string? trackKey) =>
        mode.IsOnline() ? $"{mode.ToString().ToLowerInvariant()}_{NormalizeTrackKey(trackKey)}" : "";

    /// <summary>The event of the map that a race belongs to.</summary>
    public static EventSceneRegistry.Binding? FindBinding(EventMode mode, string trackKey)
    {
        var registry = EventSceneRegistry.Instance;
        return registry == null ? null
            : registry.EnumerateByMode(mode)
                .FirstOrDefault(binding => NormalizeTrackKey(binding.TrackKey).Equals(trackKey, StringComparison.OrdinalIgnoreCase));
    }

    /// <summary>
    /// Ignores races that are over or deserted, and prefers one whose lobby is open: the peer that creates races may have added another too late, for a
    /// player who has a lobby by now.
    /// </summary>
    public bool TryGetSession(EventMode mode, string? trackKey, out RaceSessionInstance session)
    {
        string key = BuildSessionKey(mode, trackKey);
        session = races.Where(one => one.Key.Equals(key, StringComparison.OrdinalIgnoreCase)
            && one.Race.HasSpawned && !one.Race.IsOver && !one.Race.IsDeserted).Select(static one => one.Race).MinBy(static race => !race.BettingConfigured)!;
        return session != null;
    }

    // ---- new races; the player who asked for one gets the authority over it

    /// <summary>
    /// Null while the peer with authority is still creating the race. That peer adds none beside an existing one, so this player's game creates its own if
    /// the player has given up on the existing one.
    /// </summary>
    public RaceSessionInstance? GetOrCreateSession(EventMode mode, string trackKey)
    {
        if (TryGetSession(mode, trackKey, out var session)) return session;
        if (!HasSpawned || !mode.IsOnline()) return null;
        string key = BuildSessionKey(mode, trackKey);
        if (HasStateAuthority || races.Exists(one => one.Key == key && one.Race.IsGivenUp) || IsKeeperSilent(key)) return Spawn(mode, trackKey);
        RPC_RequestSession(mode, NormalizeTrackKey(trackKey));
        return null;
    }

    /// <summary>Repeated requests for this race have not been answered.</summary>
    bool IsKeeperSilent(string key)
    {
        int now = RoomRunner.CurrentTick, patience = RaceSessionInstance.SecondsToTicks(KeeperAnswersWithin);
        bool isNew = asked.Key != key || now > asked.Last + patience || RoomRunner.IsCutOff;
        asked = (key, isNew ? now : asked.Since, now);
        return now >= asked.Since + patience;
    }

    /// <summary>
    /// Players whose connection was down may each have opened a lobby on the same course. A host who waits alone then moves to the other lobby; if both
    /// wait alone, the one who entered the room later moves. A host who has invited someone waits for the answer first.
    /// </summary>
    public bool ShouldGoOver(RaceSessionInstance own) => own.HasStateAuthority && IsOpen(own) && own.ParticipantCount == 1 && own.PendingInvites.Count == 0
        && races.Exists(one => one.Race != own && one.Key == BuildSessionKey(own.Mode, own.TrackKey)
            && IsOpen(one.Race) && one.Race.BettingEnabled == own.BettingEnabled
            && (one.Race.ParticipantCount > 1 || one.Race.NetworkedObject.StateAuthority.Number < RoomRunner.LocalPlayer.Number));

    static bool IsOpen(RaceSessionInstance race) => race.HasSpawned && !race.IsOver && race.SessionState == RaceSessionState.Waiting
        && race.ParticipantCount > 0 && RoomRunner.IsHere(race.NetworkedObject.StateAuthority);

    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void RequestSession(EventMode mode, string trackKey, CallInfo call)
    {
        if (mode.IsOnline() && FindBinding(mode, trackKey) is not null && !TryGetSession(mode, trackKey, out _))
            Spawn(mode, trackKey).NetworkedObject.HandAuthorityTo(call.Sender);
    }

    static RaceSessionInstance Spawn(EventMode mode, string trackKey) =>
        RoomRunner.Spawn(RaceSessionInstance.Template, spawned => spawned.Get<RaceSessionInstance>()!.Configure(mode, trackKey))
            .Get<RaceSessionInstance>()!;

    // ---- every peer's list

    internal void RegisterSessionInstance(RaceSessionInstance session)
    {
        races.Add((BuildSessionKey(session.Mode, session.TrackKey), session));
        SessionCreated?.Invoke(session);
    }

    internal void UnregisterSessionInstance(RaceSessionInstance session)
    {
        races.RemoveAll(one => one.Race == session);
        SessionRemoved?.Invoke(session);
    }

    /// <summary>The player is in a race that has started, and has not finished yet.</summary>
    public bool IsRacing(PlayerRef player) => RaceOf(player) != null;

    /// <summary>One of them is racing, and the other is not or in another race: their cars must not obstruct each other.</summary>
    public bool AreApart(PlayerRef one, PlayerRef other) => RaceOf(one) != RaceOf(other);

    RaceSessionInstance? RaceOf(PlayerRef player)
    {
        foreach (var (_, race) in races)
            if (race.HasSpawned && !race.IsOver && race.SessionState == RaceSessionState.Active
                && race.TryGetParticipant(player, out var driver) && !driver.HasFinished) return race;
        return null;
    }

    /// <summary>False while the player is in another race or its lobby.</summary>
    public bool CanReceiveInvite(PlayerRef player, RaceSessionInstance session)
    {
        foreach (var (_, other) in races)
            if (other != session && other.HasSpawned && !other.IsOver && other.FindSlot(player) >= 0) return false;
        return true;
    }
}
