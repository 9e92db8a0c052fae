using Kestrava.Engine.Rooms;

namespace Kestrava.Game.Events.Online;

public enum RaceSessionState : byte { Waiting, Active, Completed, Aborted }
public enum RaceOutcomeResult : byte { Unknown, Win, Loss }

/// <summary>A driver of a race; without a player the place is free.</summary>
public record struct RaceParticipantSlot
{
    public PlayerRef PlayerRef;
    public bool IsReady, IsRacing, HasFinished;
    public float FinishTime; // s since the start
    public int Score;
    public int FinishTick;   // at which the authority heard of it
}

/// <summary>A place in the result, as the whole room sees it.</summary>
public record struct RaceOutcomeEntry
{
    public PlayerRef PlayerRef;
    public RaceOutcomeResult Result;
    public int Placement, TotalParticipants;
    public float FinishTime;
}

public record struct InviteRecord
{
    public int ExpiryTick;
}

public enum RaceWish : byte { Join, Leave, Ready, NotReady, Finish, Invite, Accept, Decline }

/// <summary>What a peer asks of whoever holds the race.</summary>
public record struct RaceRequest
{
    public RaceWish Wish;
    public PlayerRef Player;
    public float FinishTime;
    public int Score;
}
