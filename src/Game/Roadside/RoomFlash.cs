/*
 * Runs scoring rounds for a room. The peer with authority opens a round with BeginRound; peers
 * offer results through TrySubmitLocalScore, whose remote call ends in SubmitScore at the
 * authority. State, objective and round id are replicated, but the scores are not, so Scores is of
 * use only on the authority.
 */
using Kestrava.Engine.Rooms;
using Kestrava.Realtime;

namespace Kestrava.Game.Roadside;

/// <summary>A round in which everybody in the room tries to be the best at one thing. Its authority keeps the scores.</summary>
public sealed partial class RoomFlash : NetworkedComponent
{
    public enum FlashState : byte { Inactive, Active, Completed }

    public enum FlashObjective : byte
    {
        TopSpeed, CarDamage, BreakProps, Drift, Jump, Airtime, SpeedTrap, NoDamageDistance, NoBrakeDistance, ReverseDistance, DriftCombo, Flips,
        ConstantSpeed, Spins,
    }

    public readonly record struct Score(int Points, string DisplayName);

    readonly Dictionary<string, Score> scores = []; // by user, where the authority is

    public static RoomFlash? Instance { get; private set; }

    [Replicated] public partial FlashState State { get; set; }
    [Replicated] public partial FlashObjective Objective { get; set; }
    [Replicated] public partial int RoundId { get; set; }

    public IReadOnlyDictionary<string, Score> Scores => scores;

    protected override void Spawned() => Instance = this;

    protected override void Despawned()
    {
        // A newer instance may have taken over already, and must stay registered.
        if (Instance == this) Instance = null;
    }

    public void BeginRound(FlashObjective objective)
    {
        if (!HasStateAuthority) return;
        // The higher round id makes SubmitScore refuse results still on their way from the round
        // before.
        scores.Clear();
        (Objective, State, RoundId) = (objective, FlashState.Active, RoundId + 1);
    }

    public void TrySubmitLocalScore(int score, string userId, string displayName)
    {
        // The user id is only checked here and not sent; the authority takes it from the sender of
        // the call.
        if (score > 0 && userId.Length > 0 && HasSpawned && State == FlashState.Active) RPC_SubmitScore(RoundId, score, displayName);
    }

    /// <summary>A player can only speak for himself, and only get better.</summary>
    [RemoteCall(Senders.Anyone, Receivers.StateAuthority)]
    void SubmitScore(int roundId, int score, string displayName, CallInfo call)
    {
        string user = RoomRunner.UserIdOf(call.Sender);
        if (State != FlashState.Active || roundId != RoundId || user.Length == 0 || score <= 0) return;
        // An equal score changes nothing, so the display name stays the one sent with the best
        // result.
        if (!scores.TryGetValue(user, out var best) || score > best.Points) scores[user] = new(score, displayName);
    }
}
