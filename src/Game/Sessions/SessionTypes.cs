namespace Kestrava.Game.Sessions;

public enum GameMode { Single, Shared }

/// <summary>Why a session ended or did not begin.</summary>
public enum ShutdownReason { Ok, Error, GameNotFound, GameIsFull, ServerGone, ConnectionLost, NotAuthenticated, OtherVersion, TooManyTries }

/// <summary>The result of starting a session or entering the lobby.</summary>
public sealed record StartGameResult(ShutdownReason ShutdownReason = ShutdownReason.Ok, string? ErrorMessage = null)
{
    public static StartGameResult Success { get; } = new();
    public bool Ok => ShutdownReason == ShutdownReason.Ok;
}

/// <summary>A room as the lobby lists it.</summary>
public sealed record SessionInfo(string Name, int PlayerCount, int MaxPlayers, SessionProperties? Properties = null);

/// <summary>What a room publishes about itself in the lobby. Any of it may be missing.</summary>
/// <param name="Language">"l": two-letter code of the language spoken there</param>
/// <param name="Private">"p": 1 for a private room</param>
/// <param name="PassCode">"a": the code that opens a private room</param>
public sealed record SessionProperties(string? Language = null, int? Private = null, string? PassCode = null);

/// <summary>The version and region that players must have in common to meet.</summary>
public sealed record AppSettings(string AppVersion, string FixedRegion);

public sealed record StartGameArgs(GameMode Mode, string SessionName)
{
    public AppSettings? Settings { get; init; }
    public int? PlayerCount { get; init; }
    public SessionProperties? Properties { get; init; }
    public bool IsVisible { get; init; } = true;
    public bool MayCreate { get; init; } = true;

    /// <summary>Any public room will do; the named one is created only if there is none. Another player may have opened one at the same moment.</summary>
    public bool SeeksCompany { get; init; }
}
