namespace Kestrava.Game.Sessions;

public enum GameMode { Single, Shared }

/// <summary>Why a session ended or did not begin.</summary>
public enum ShutdownReason { Ok, Error, GameNotFound, GameIsFull, ServerGone, ConnectionLost, NotAuthenticated, OtherVersion, TooManyTries }

/// <summary>How a start, or the way into the lobby, ended.</summary>
public sealed record StartGameResult(ShutdownReason ShutdownReason = ShutdownReason.Ok, string? ErrorMessage = null)
{
    public static StartGameResult Success { get; } = new();
    public bool Ok => ShutdownReason == ShutdownReason.Ok;
}

/// <summary>A room as the lobby lists it.</summary>
public sealed record SessionInfo(string Name, int PlayerCount, int MaxPlayers, SessionProperties? Properties = null);

/// <summary>What a room tells of itself to those who look for one. It may lack any of it.</summary>
/// <param name="Language">"l": the two letters of the language that is spoken there</param>
/// <param name="Private">"p": 1 for a room that only a code opens</param>
/// <param name="PassCode">"a": that code</param>
public sealed record SessionProperties(string? Language = null, int? Private = null, string? PassCode = null);

/// <summary>Which version players must share to meet, and where.</summary>
public sealed record AppSettings(string AppVersion, string FixedRegion);

public sealed record StartGameArgs(GameMode Mode, string SessionName)
{
    public AppSettings? Settings { get; init; }
    public int? PlayerCount { get; init; }
    public SessionProperties? Properties { get; init; }
    public bool IsVisible { get; init; } = true;
    public bool MayCreate { get; init; } = true;

    /// <summary>Whoever finds no room may still not be alone: somebody else can have opened one in the same instant.</summary>
    public bool SeeksCompany { get; init; }
}
