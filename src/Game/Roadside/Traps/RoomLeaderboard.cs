using Kestrava.Engine.Rooms;
using Kestrava.Game.World;
using Kestrava.Realtime;

namespace Kestrava.Game.Roadside.Traps;

/// <summary>A player's best result at one trap, in km/h or decimetres.</summary>
public struct LeaderboardEntry
{
    public int score;
    [Characters(8)] public string playerUserId;
    [Characters(32)] public string playerDisplayName;

    public readonly bool IsValid => score >= 1 && !string.IsNullOrEmpty(playerUserId);

    /// <summary>With equal scores the user id decides, so that the order does not change.</summary>
    public readonly bool IsBetterThan(in LeaderboardEntry other) =>
        score != other.score ? score > other.score : string.CompareOrdinal(playerUserId, other.playerUserId) > 0;
}

/// <summary>The two best at one trap among those who are in the room.</summary>
public struct LeaderboardList
{
    public LeaderboardEntry entry0, entry1;
}

/// <summary>
/// The best results in the room at all traps. Every peer reports those of its own player, and does so again when the authority changes. The peer with
/// authority knows them all and publishes the best two. The results of players who leave are removed.
/// </summary>
public sealed partial class RoomLeaderboard : NetworkedComponent
{
    public const string SceneKey = "trap bests";
    const int MAX_TRAPS = 32;

    static readonly Dictionary<string, ushort> _trapKeyToId = new(StringComparer.Ordinal);
    static readonly Dictionary<ushort, string> _trapIdToKey = [];

    readonly Dictionary<ushort, Dictionary<string, LeaderboardEntry>> _contributions = []; // by user; only on the peer with authority
    readonly Dictionary<ushort, LeaderboardEntry> own = []; // of the local player

    public static RoomLeaderboard? Instance { get; private set; }

    [Replicated, Capacity(MAX_TRAPS)] public partial ReplicatedDictionary<ushort, LeaderboardList> RoomBests { get; }

    protected override void Spawned()
    {
        Instance = this;
        RoomRunner.PlayerLeft += ForgetPlayer;
    }

    protected override void AuthorityChanged()
    {
        _contributions.Clear();
        if (HasStateAuthority) RoomBests.Clear(); // the previous authority could have written anything; every peer reports again
        foreach (ushort trapId in own.Keys) Report(trapId);
    }

    /// <summary>Reports again if a result is missing: the room removes players whose connection is down for a while.</summary>
    protected override void StateChanged(ReadOnlySpan<string> properties)
    {
        foreach (var (trapId, best) in own)
            if (!RoomBests.TryGetValue(trapId, out var list) || best.IsBetterThan(list.entry1) && list.entry0.playerUserId != best.playerUserId) Report(trapId);
    }

    protected override void Despawned()
    {
        RoomRunner.PlayerLeft -= ForgetPlayer;
        if (Instance == this) Instance = null;
        _contributions.Clear();
        own.Clear();
        _trapKeyToId.Clear();
        _trapIdToKey.Clear();
    }

    // ---- traps have names here and numbers in messages

    /// <summary>The same on every peer, unless two names have the same hash. 0 is no trap.</summary>
    public static ushort GetTrapId(string? trapKey)
    {
        if (string.IsNullOrEmpty(trapKey)) return 0;
        if (_trapKeyToId.TryGetValue(trapKey, out ushort known)) return known;
        ushort id = Math.Max((ushort)1, ComputeTrapId(trapKey));
        while (_trapIdToKey.ContainsKey(id)) id = Math.Max((ushort)1, (ushort)(id + 1));
        (_trapKeyToId[trapKey], _trapIdToKey[id]) = (id, trapKey);
        return id;
    }

    static ushort ComputeTrapId(string trapKey)
    {
        uint hash = 2166136261;
        foreach (char letter in trapKey) hash = (hash ^ letter) * 16777619;
        return (ushort)hash != 0 ? (ushort)hash : (ushort)(hash >> 16);
    }

    public static bool TryGetRoomLeaderboard(ushort trapId, out LeaderboardList list)
    {
        list = default;
        return Instance != null && Instance.HasSpawned && Instance.RoomBests.TryGetValue(trapId, out list) && (list.entry0.IsValid || list.entry1.IsValid);
    }

    // ---- reports

    public void ReportPersonalBest(ushort trapId, int score, string userId, string displayName)
    {
        if (trapId == 0 || score < 1 || userId.Length == 0 || !HasSpawned) return;
        own[trapId] = new() { score = score, playerUserId = userId, playerDisplayName = displayName };
        Report(trapId);
    }

    void Report(ushort trapId) => RPC_ReportBest(trapId, own[trapId].score, own[trapId].playerUserId, own[trapId].playerDisplayName);

    /// <summary>Players can report only their own results.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void ReportBest(ushort trapId, int score, string userId, string displayName, CallInfo call)
    {
        if (!Exists(trapId) || score < 1 || userId.Length == 0 || RoomRunner.UserIdOf(call.Sender) != userId) return;
        if (!_contributions.TryGetValue(trapId, out var contributors)) _contributions[trapId] = contributors = [];
        if (contributors.TryGetValue(userId, out var known) && known.score >= score) return;
        contributors[userId] = new() { score = score, playerUserId = userId, playerDisplayName = RoomRunner.NameOf(call.Sender, displayName) };
        UpdateRoomBest(trapId, contributors);
    }

    /// <summary>Invented traps would use up the space for real ones. While the island is still loading, all are accepted.</summary>
    static bool Exists(ushort trapId)
    {
        var island = MapRegistry.ActiveLayout;
        return trapId != 0 && (island == null || island.SpeedTraps.Concat<TrapObject>(island.JumpTraps).Any(trap => GetTrapId(trap.GetTrapKey()) == trapId));
    }

    void UpdateRoomBest(ushort trapId, Dictionary<string, LeaderboardEntry> contributors)
    {
        LeaderboardList best = default;
        foreach (var entry in contributors.Values)
        {
            if (!best.entry0.IsValid || entry.IsBetterThan(best.entry0)) (best.entry0, best.entry1) = (entry, best.entry0);
            else if (!best.entry1.IsValid || entry.IsBetterThan(best.entry1)) best.entry1 = entry;
        }
        if (best.entry0.IsValid) RoomBests.Set(trapId, best);
        else RoomBests.Remove(trapId);
    }

    void ForgetPlayer(PlayerRef player)
    {
        if (!HasStateAuthority) return;
        foreach (var (trapId, contributors) in _contributions)
            if (contributors.Remove(RoomRunner.UserIdOf(player))) UpdateRoomBest(trapId, contributors);
    }
}
