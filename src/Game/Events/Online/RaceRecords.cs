using Kestrava.Engine.Rooms;
using static Kestrava.Game.Events.Online.RaceSessionInstance;
using static Kestrava.Game.Events.Online.RaceSessionTracker;

namespace Kestrava.Game.Events.Online;

public sealed partial class RaceSessionTracker
{
    public enum RaceSessionState : byte { Waiting, Active, Completed, Aborted }

    /// <summary>In the lobby; driving, as reported by the player's own game; finished; placed in the result; gone.</summary>
    public enum RaceParticipantState : byte { Waiting, Active, Results, Completed, LeftRace }
}

public sealed partial class RaceSessionInstance
{
    public enum RaceOutcomeResult : byte { Unknown, Win, Loss }

    public enum PendingRpcType : byte
    {
        JoinLobby = 1, SetParticipantState, SetFinishScore = 4, InvitePlayer = 7, DeclineInvite = 9, SetParticipantReady = 11,
    }
}

/// <summary>A driver's slot in a race; free if it has no player.</summary>
public record struct RaceParticipantSlot
{
    public PlayerRef PlayerRef;
    public RaceParticipantState State;
    public bool IsReady, HasFinished;
    public float FinishTime; // s since the start

    public readonly bool Occupied => !PlayerRef.IsNone;
}

/// <summary>A driver's result.</summary>
public record struct RaceResultEntry
{
    public PlayerRef PlayerRef;
    public float FinishTime; // s since the start
    public int Score;
    public bool HasFinished;
}

/// <summary>A place in the result, as the whole room sees it.</summary>
public record struct RaceOutcomeEntry
{
    public PlayerRef PlayerRef;
    public RaceOutcomeResult Result;
    public int Placement, TotalParticipants;
}

public record struct InviteRecord
{
    public int Expiry; // tick of the room
}

/// <summary>A request to the peer with authority over a race.</summary>
public record struct PendingRpcRequest
{
    public PendingRpcType Type;
    public PlayerRef PlayerRef;
    public RaceParticipantState ParticipantState;
    public float FinishTime;
    public int Score;
    public bool ParticipantReady;
}
