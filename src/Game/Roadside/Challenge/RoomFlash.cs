using Kestrava.Engine.Rooms;
using Kestrava.Game.Economy;
using Kestrava.Realtime;

namespace Kestrava.Game.Roadside.Challenge;

/// <summary>
/// Every few minutes the room gets a challenge: all players try to be the best at one thing until the time is up. The peer with authority starts the rounds
/// and keeps the scores; when it leaves, the next one continues the same round.
/// </summary>
public sealed partial class RoomFlash : NetworkedComponent
{
    public enum FlashState : byte { Inactive, Active, Completed }

    public enum FlashObjective : byte
    {
        TopSpeed, CarDamage, BreakProps, Drift, Jump, Airtime, SpeedTrap, NoDamageDistance, NoBrakeDistance, ReverseDistance, DriftCombo, Flips,
        ConstantSpeed, Spins,
    }

    public struct FlashScoreEntry
    {
        public int score;
        [Characters(8)] public string userId;
        [Characters(32)] public string displayName;
    }

    public struct FlashWinnerEntry
    {
        public PlayerRef playerRef;
        public int score;
        [Characters(8)] public string userId;
        [Characters(32)] public string displayName;

        public readonly bool IsValid => score >= 1 && playerRef != PlayerRef.None;
    }

    /// <summary>Times are those of the room's clock, in seconds.</summary>
    public readonly record struct RoomFlashSnapshot(FlashState State, FlashObjective Objective, float EndTime, float Duration, int RoundId);

    public const string SceneKey = "room challenge";
    const int MAX_PLAYERS = 32, Places = 3;

    public bool autoStart = true;
    public int minPlayersToStart = 6;
    public float roundDurationSeconds = 300, cooldownSeconds = 60;

    const float ListensFor = 1.5f;     // s; by then the others have repeated what the previous authority, or this peer while cut off, did not receive
    const float HeirComesWithin = 20;  // s; a crashed game keeps its seat, and with it the authority, for a while
    const float PrizesTake = 3;        // s; no prizes are paid while the room waits for players, so they need this time before the next round

    (int RoundId, int Score, string Name) own; // of the local player
    double listensUntil, paysUntil;

    public static RoomFlash? Instance { get; private set; }

    /// <summary>Something about the round has changed.</summary>
    public static event Action? SnapshotChanged;

    [Replicated] public partial FlashState State { get; private set; }
    [Replicated] public partial FlashObjective Objective { get; private set; }

    /// <summary>Of the current round, or of the last one. The next round is timed from it, whichever peer has authority by then.</summary>
    [Replicated] public partial float EndTime { get; private set; }
    [Replicated] public partial float RoundDuration { get; private set; }
    [Replicated] public partial int RoundId { get; private set; }
    [Replicated] public partial bool WaitingForPlayers { get; private set; }
    [Replicated, Capacity(MAX_PLAYERS)] public partial ReplicatedDictionary<PlayerRef, FlashScoreEntry> Scores { get; }
    [Replicated, Capacity(Places)] public partial ReplicatedArray<FlashWinnerEntry> Winners { get; }

    // ---- queries for the screen

    static RoomFlash? Live => Instance != null && Instance.HasSpawned ? Instance : null;

    public static bool TryGetSnapshot(out RoomFlashSnapshot snapshot)
    {
        var now = Live;
        snapshot = now != null ? new(now.State, now.Objective, now.EndTime, now.RoundDuration, now.RoundId) : default;
        return now != null;
    }

    /// <summary>0 is the first.</summary>
    public static bool TryGetWinner(int index, out FlashWinnerEntry winner)
    {
        winner = Live != null && (uint)index < Places ? Live.Winners[index] : default;
        return winner.IsValid;
    }

    public static string GetObjectiveDescription(FlashObjective objective) => RoomFlashObjectives.Get(objective).Description ?? "";

    public static bool TryGetReward(FlashObjective objective, int placement, out Reward reward) =>
        RoomFlashObjectives.TryGetReward(objective, placement, out reward);

    /// <summary>1 is the best.</summary>
    public bool TryGetPlayerScoreAndRank(PlayerRef player, out int score, out int rank)
    {
        (score, rank) = (0, 0);
        if (!Scores.TryGetValue(player, out var own)) return false;
        (score, rank) = (own.score, 1);
        foreach (var (_, other) in Scores)
            if (IsBetter(other.score, other.userId, own.score, own.userId)) rank++;
        return true;
    }

    /// <summary>With equal scores the user id decides, so that the order does not change.</summary>
    static bool IsBetter(int score, string? userId, int than, string? thanUserId) =>
        score != than ? score > than : string.CompareOrdinal(userId, thanUserId) > 0;

    // ---- rounds

    protected override void Spawned()
    {
        Instance = this;
        RoomRunner.PlayerLeft += ForgetPlayer;
        if (HasStateAuthority && State == FlashState.Inactive) EndTime = (float)RoomRunner.SimulationTime;
        SnapshotChanged?.Invoke(); // players who have just joined see the current round
    }

    protected override void Despawned()
    {
        RoomRunner.PlayerLeft -= ForgetPlayer;
        if (Instance == this) Instance = null;
    }

    protected override void AuthorityChanged()
    {
        if (!HasStateAuthority) return;
        ListenFirst();
        EndTime = MathF.Min(EndTime, (float)RoomRunner.SimulationTime + roundDurationSeconds); // the previous authority could have written anything
        ForgetWhoIsGone();
    }

    protected override void StateChanged(ReadOnlySpan<string> properties)
    {
        if (properties is not [nameof(Scores)]) SnapshotChanged?.Invoke();
        TellScore(); // the room removes the scores of players whose connection is down for a while
    }

    protected override void NetworkTick()
    {
        if (!HasStateAuthority) return;
        if (RoomRunner.IsCutOff)
        {
            ListenFirst();
            return; // the others may start another round meanwhile
        }
        bool isWaiting = RoomRunner.Players.Count < minPlayersToStart;
        if (isWaiting != WaitingForPlayers)
        {
            WaitingForPlayers = isWaiting;
            if (State == FlashState.Completed) paysUntil = RoomRunner.SimulationTime + PrizesTake;
        }
        if (State == FlashState.Active)
        {
            if (RoomRunner.SimulationTime >= Math.Max(EndTime, listensUntil)) (State, EndTime) = (FlashState.Completed, (float)RoomRunner.SimulationTime);
        }
        else if (autoStart && !isWaiting && RoomRunner.SimulationTime >= Math.Max(EndTime + MathF.Max(cooldownSeconds, 0), paysUntil))
            StartRound(RoomFlashObjectives.Pool[Random.Shared.Next(RoomFlashObjectives.Pool.Length)]);
    }

    void ListenFirst() => listensUntil = RoomRunner.SimulationTime + ListensFor;

    public void StartRound(FlashObjective objective)
    {
        if (!HasStateAuthority) return;
        Scores.Clear();
        Winners.Clear();
        (Objective, State, RoundId) = (objective, FlashState.Active, RoundId + 1);
        RoundDuration = MathF.Max(roundDurationSeconds, 1);
        EndTime = (float)RoomRunner.SimulationTime + RoundDuration;
    }

    // ---- scores

    float SecondsLeft => MathF.Max(0, EndTime - (float)RoomRunner.SimulationTime);

    /// <summary>Some scores grow with every metre, so they are sent no more than twice a second.</summary>
    public void TrySubmitLocalScore(int score, string userId, string displayName)
    {
        if (score <= 0 || userId.Length == 0 || !HasSpawned || State != FlashState.Active || SecondsLeft <= 0) return;
        own = (RoundId, score, displayName);
        TellScore();
    }

    void TellScore()
    {
        if (own.Score <= 0 || Insists("score")) return;
        Insist("score", IsScoreKnown, () => RPC_SubmitScore(own.RoundId, own.Score, own.Name), patience: SecondsLeft + HeirComesWithin);
    }

    bool IsScoreKnown() => State != FlashState.Active || RoundId != own.RoundId
        || Scores.TryGetValue(RoomRunner.LocalPlayer, out var known) && known.score >= own.Score;

    /// <summary>Players can report only their own score, and only a better one.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void SubmitScore(int roundId, int score, string displayName, CallInfo call)
    {
        string user = RoomRunner.UserIdOf(call.Sender);
        if (State != FlashState.Active || roundId != RoundId || user.Length == 0 || score <= 0) return;
        if (Scores.TryGetValue(call.Sender, out var best) && best.score >= score) return;
        Scores.Set(call.Sender, new() { score = score, userId = user, displayName = RoomRunner.NameOf(call.Sender, displayName) });
        RecomputeWinners();
    }

    void ForgetPlayer(PlayerRef player)
    {
        if (HasStateAuthority && Scores.Remove(player)) RecomputeWinners();
    }

    /// <summary>Removes those who have left, including the previous authority, which could not remove itself.</summary>
    void ForgetWhoIsGone()
    {
        var gone = new List<PlayerRef>();
        foreach (var (player, _) in Scores)
            if (!RoomRunner.Players.Contains(player)) gone.Add(player);
        gone.ForEach(ForgetPlayer);
    }

    void RecomputeWinners()
    {
        Span<FlashWinnerEntry> best = new FlashWinnerEntry[Places + 1];
        foreach (var (player, entry) in Scores)
        {
            best[Places] = new() { playerRef = player, score = entry.score, userId = entry.userId, displayName = entry.displayName };
            for (int place = Places; place > 0 && IsAhead(best[place], best[place - 1]); place--)
                (best[place - 1], best[place]) = (best[place], best[place - 1]);
        }
        for (int place = 0; place < Places; place++) Winners[place] = best[place];

        static bool IsAhead(in FlashWinnerEntry later, in FlashWinnerEntry earlier) =>
            later.IsValid && (!earlier.IsValid || IsBetter(later.score, later.userId, earlier.score, earlier.userId));
    }
}
