/*
 * Creates rooms and joins existing ones, both in shared mode, and deals with starts that fail.
 * Each path gets authentication and scenes first, then shows the loading screen, then sends its
 * request through ExecuteStartGameAsync. Success ends in CompleteSuccessfulSessionStart, and a
 * refused request leads to ResetToCleanSlate. A refused join takes one of three ways: a retry
 * while the account's earlier seat is still held, a return to matchmaking when a room it picked is
 * full or gone, or a message to the player. _listedRooms supplies the candidates and the form in
 * which room names are logged.
 */
using System.Diagnostics;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>Into a room that is there, or into a new one; and what becomes of a start that fails.</summary>
public sealed partial class NetworkConnectionManager
{
    const int SameAccountJoinRetryAttempts = 3, SameAccountJoinRetryInitialDelayMs = 300;
    const int GeneratedNameLetters = 6;
    const string NameLetters = "abcdefghijklmnopqrstuvwxyz0123456789";
    const string BadRoomCode = "Private room code is invalid. Use format code or region:code.";
    const string FailedJoin = "Failed to join. Please try again.";

    /// <summary>Started: it came as far as asking for a seat.</summary>
    readonly record struct JoinRoomAttemptResult(bool Started, StartGameResult? Result);

    async Task<StartGameResult> ExecuteStartGameAsync(StartGameArgs args)
    {
        // Asked on both sides of the await, since this start can be overtaken while the request is
        // under way. Runner must exist before the call.
        StopIfOutrun();
        _startGameRequestInProgress = true;
        try
        {
            var result = await Runner!.StartGameAsync(args);
            StopIfOutrun();
            return result;
        }
        finally
        {
            // In finally, so that the mark is also taken back when the request throws.
            _startGameRequestInProgress = false;
        }
    }

    /// <summary>Another try helps nobody whose game is too old.</summary>
    static string Advise(StartGameResult result, string usual) => result.ShutdownReason == ShutdownReason.OtherVersion ? "Please update the game." : usual;

    /// <summary>
    /// A private room without a code counts as open: (true, "") gives lock 0 and no code, while
    /// (true, "ab12") gives lock 1 and "ab12". Pass "" rather than null for a missing code.
    /// </summary>
    SessionProperties GetSessionProperties(bool isPrivate, string passCode)
    {
        bool isLocked = isPrivate && passCode != "";
        return new(MatchmakingLanguageCode, isLocked ? 1 : 0, isLocked ? passCode : null);
    }

    /// <summary>
    /// Draws 6 characters out of 36, repeats allowed, which makes 36^6 = 2,176,782,336 possible
    /// names.
    /// </summary>
    public static string GenerateRandomRoomName() => new(Random.Shared.GetItems<char>(NameLetters, GeneratedNameLetters));

    // ---- a new room

    async Task ExecuteCreateCustomRoomAsync(string? roomName, bool isPrivate, string? passCode, bool seeksCompany = false)
    {
        string name = NormalizeInput(roomName), code = NormalizeInput(passCode);
        bool isLocked = isPrivate && code != "";
        // The typed code may carry a region. The call cuts it off through ref, so from here on
        // code is the bare code.
        if (isLocked && !TryReadOwnRoomCode(ref code)) return;
        if (await TryBuildNetcodeAuthValuesAsync("CreateCustomRoom", "Authentication required to create a room.") is not { } auth) return;
        // For a locked room the code is itself the session name, and a typed room name is ignored.
        // This is how a friend who knows the code finds the room. Otherwise the typed name wins,
        // and a random one fills the gap.
        string session = isLocked ? code : name != "" ? name : GenerateRandomRoomName();
        string said = isLocked ? RoomList.Masked(session) : session; // whoever reads the log must not get in
        // Done before the loading screen appears, so a failure can simply return with nothing to
        // undo.
        if (!TryPrepareOnlineScene(out var scenes, NoScenes))
        {
            DiagnoseWarning($"start_game_skip | operation=create reason=scene_prepare_failed session={said}");
            return;
        }
        HandoffPlayPanelToLoadingScreen("create_room");
        var settings = BuildOnlineStartGameAppSettings(out string region);
        Info(BuildStartGameRequestSummary("Create", said, region, true, true, !isLocked, maxPlayersPerSession, isLocked, isLocked));
        Diagnose($"start_game_start | operation=create session={said} region={region} is_private={isLocked}");
        var clock = Stopwatch.StartNew();
        // MayCreate is not set here, unlike in a join, where it is false.
        var result = await ExecuteStartGameAsync(new(GameMode.Shared, session, scenes)
        {
            Auth = auth, Settings = settings, PlayerCount = maxPlayersPerSession, IsVisible = !isLocked, SeeksCompany = seeksCompany,
            Properties = GetSessionProperties(isLocked, code),
        });
        if (!result.Ok)
        {
            DiagnoseError($"start_game_done | operation=create status=failed elapsed={clock.ElapsedMilliseconds}ms "
                + $"session={said} region={region} shutdown_reason={result.ShutdownReason}");
            Fail($"Failed to create room '{said}'. {BuildStartGameFailureDetails(result)}");
            await ResetToCleanSlate($"Create room failed: {result.ShutdownReason}",
                Advise(result, "Failed to create room. Please try again."), ActiveOperation.None);
            return;
        }
        // The region that the runner reports replaces the one asked for, because the share code
        // below must name the place where the room really is.
        region = GetNetcodeRunnerRegion(Runner) is { Length: > 0 } reached ? reached : region;
        Diagnose($"start_game_done | operation=create status=ok elapsed={clock.ElapsedMilliseconds}ms session={said} region={region}");
        // In a new room the creator is alone, so a count above 1 shows that the code was already
        // in use and that the player has joined that room.
        if (isLocked && CountActivePlayers() > 1)
            Info($"Private room code collision: room '{said}' already existed in region {region}. "
                + $"Joined existing room as player (count={CountActivePlayers()}) instead of creating new one.");
        if (isLocked) Info($"Private room share code: {BuildPrivateRoomShareCode(region, said)}");
        CompleteSuccessfulSessionStart(SessionMode.Multiplayer);
    }

    /// <summary>A code may name the region that we are in, and no other.</summary>
    bool TryReadOwnRoomCode(ref string code)
    {
        // The out argument writes back into the caller's variable: "eu:ab12" leaves "ab12" in code
        // and "eu" in region.
        if (!TryParsePrivateRoomShareCode(code, out string region, out code))
        {
            ReportConnectionError(BadRoomCode);
            return false;
        }
        // Passes when the code names no region, when our own region is not known yet, or when both
        // match regardless of case. With "eu" connected, "EU:ab12" passes and "us:ab12" is refused
        // with a corrected code to share.
        if (region == "" || string.IsNullOrEmpty(ConnectedRegionCode) || IsSame(region, ConnectedRegionCode)) return true;
        ReportConnectionError($"Private room code region '{region}' does not match your current region '{ConnectedRegionCode}'. "
            + $"Share '{BuildPrivateRoomShareCode(ConnectedRegionCode, code)}' instead.");
        return false;
    }

    // ---- a room that is there

    async Task<JoinRoomAttemptResult> TryStartJoinSpecificRoomAttemptAsync(string roomName)
    {
        // A default result has Started false and Result null: no request was sent, and the callers
        // just return.
        if (await TryBuildNetcodeAuthValuesAsync("JoinSpecificRoom", "Authentication required to join a room.") is not { } auth) return default;
        string said = _listedRooms.Said(roomName);
        if (!TryPrepareOnlineScene(out var scenes, NoScenes))
        {
            DiagnoseWarning($"start_game_skip | operation=join reason=scene_prepare_failed session={said}");
            return default;
        }
        HandoffPlayPanelToLoadingScreen("join_room");
        var settings = BuildOnlineStartGameAppSettings(out string region);
        Info(BuildStartGameRequestSummary("Join", said, region, true, true));
        Diagnose($"start_game_start | operation=join session={said} region={region}");
        var clock = Stopwatch.StartNew();
        // With MayCreate false, a room that has closed comes back as a refusal instead of being
        // opened anew under the same name.
        var result = await ExecuteStartGameAsync(new(GameMode.Shared, roomName, scenes) { Auth = auth, Settings = settings, MayCreate = false });
        if (result.Ok)
            Diagnose($"start_game_done | operation=join status=ok elapsed={clock.ElapsedMilliseconds}ms "
                + $"session={said} region={GetNetcodeRunnerRegion(Runner)}");
        else
            DiagnoseError($"start_game_done | operation=join status=failed elapsed={clock.ElapsedMilliseconds}ms "
                + $"session={said} region={region} shutdown_reason={result.ShutdownReason}");
        // Started true goes together with a result, refused or not, which is why the callers may
        // read it without a null check.
        return new(true, result);
    }

    /// <param name="ifGone">what the player reads when the room has closed</param>
    /// <param name="attempted">the rooms that matchmaking has tried; null when the player has chosen this one</param>
    async Task ExecuteJoinSpecificRoomAsync(string? name, string? region, string? ifGone, HashSet<string>? attempted = null)
    {
        string roomName = NormalizeInput(name), wanted = NormalizeInput(region);
        if (roomName == "")
        {
            Say("Room name is required.");
            Warn("JoinSpecificRoom called with an empty room name.");
            return;
        }
        // The connected region comes first, then the runner's own; "" remains when neither is
        // known, and any region that is asked for then counts as a different one.
        string current = string.IsNullOrEmpty(ConnectedRegionCode) ? GetNetcodeRunnerRegion(Runner) ?? "" : ConnectedRegionCode;
        bool isThere = wanted == "" || IsSame(wanted, current);
        // Joining the room we are already in would needlessly tear down a running session. The
        // region is compared too, as the same name can exist in two regions.
        if (IsRunnerRunning && isThere && IsSame(Runner!.SessionName, roomName))
        {
            Info($"Already in room '{_listedRooms.Said(roomName)}' (region: {current}). Ignoring join request.");
            return;
        }
        if (!isThere)
        {
            Info($"Target room is in region '{wanted}', but we were in '{current}'. Switching regions...");
            // On failure the helper has already told the player and reset, so returning is enough.
            if (!await SwitchRegionWithinStart(wanted, "to join room")) return;
        }
        var (started, result) = await TryStartJoinSpecificRoomAttemptAsync(roomName);
        if (!started) return;
        // The conflict is tested before the general refusal, because it arrives under the broad
        // reason Error and is told apart by its message text alone.
        if (result!.Ok) CompleteSuccessfulSessionStart(SessionMode.Multiplayer);
        else if (IsSameAccountJoinConflict(result)) await RetryJoinSpecificRoomAfterTakeoverConflictAsync(roomName, wanted, result);
        else await TakeRefusal(roomName, result, ifGone, attempted);
    }

    async Task TakeRefusal(string roomName, StartGameResult result, string? ifGone, HashSet<string>? attempted)
    {
        // Removed first, so that neither the player nor the matchmaking below is offered the room
        // again from the old list.
        _listedRooms.RemoveJoinableSessionCandidate(roomName);
        var reason = result.ShutdownReason;
        // Full and gone concern this one room, so another may still work. Any other reason ends
        // the start here.
        if (reason is not (ShutdownReason.GameNotFound or ShutdownReason.GameIsFull))
        {
            Say(Advise(result, $"Failed to join room: {reason}"));
            Fail($"Failed to join room '{_listedRooms.Said(roomName)}'. {BuildStartGameFailureDetails(result)}");
            await ResetToCleanSlate($"Join failed: {reason}", Advise(result, FailedJoin), ActiveOperation.None);
            return;
        }
        if (attempted is null)
        {
            Warn($"Room '{_listedRooms.Said(roomName)}' was unavailable at join time. Reason={reason}");
            await ResetToCleanSlate($"Room unavailable: {reason}",
                reason == ShutdownReason.GameIsFull ? "This room is full. Please pick another room." : ifGone, ActiveOperation.None);
            return;
        }
        Warn($"Matchmaking room '{roomName}' was unavailable ({reason}). Trying another available room.");
        // The operation stays StartingSession and no message is given, because the same start goes
        // on with another room.
        await ResetToCleanSlate($"Matchmaking room '{roomName}' unavailable", null, ActiveOperation.StartingSession);
        _listedRooms.RebuildJoinableSessionCache();
        // With 5 rooms listed and 3 attempted, of which 2 are still listed, 3 are untried.
        int untried = _listedRooms.Joinable.Count(room => !attempted.Contains(room.Name));
        Diagnose($"matchmake_retry_rebuilt | joinable_sessions={_listedRooms.Joinable.Count} untried_sessions={untried} attempted_rooms={attempted.Count}");
        // Matchmaking gets the same set back, so it knows which rooms this start has already
        // tried.
        await MatchmakeOrCreateRoomAsync(attempted);
    }

    // ---- the account's last seat is still taken

    internal static bool IsSameAccountJoinConflict(StartGameResult result) => result.ShutdownReason == ShutdownReason.Error
        && result.ErrorMessage?.Contains("already joined the specified game", StringComparison.OrdinalIgnoreCase) == true;

    /// <summary>
    /// Waits for the server to let go of the account's earlier seat. Up to three tries follow
    /// pauses of 300, 600 and 1200 ms, 2.1 seconds in all besides the work itself.
    /// </summary>
    async Task RetryJoinSpecificRoomAfterTakeoverConflictAsync(string roomName, string region, StartGameResult result)
    {
        DiagnoseWarning($"join_takeover_retry_start | session={_listedRooms.Said(roomName)} shutdown_reason={result.ShutdownReason}");
        Say("Taking over previous session...");
        int delay = SameAccountJoinRetryInitialDelayMs;
        for (int attempt = 1; attempt <= SameAccountJoinRetryAttempts && IsSameAccountJoinConflict(result); attempt++, delay *= 2)
        {
            await DelayAsync(delay);
            await ResetToCleanSlate($"Same-account takeover, attempt {attempt}", null, ActiveOperation.StartingSession);
            // Another session has taken over this one, so going on would fight for the seat.
            if (IsSessionReplacementKickActive) return;
            // Checked in each round, since the reset just above may leave us in a region other
            // than the room's.
            if (region != "" && !IsSame(region, ConnectedRegionCode) && !await SwitchRegionWithinStart(region, "during takeover retry")) return;
            if (!await TryPrepareInteractiveOnlineStartupAsync(PlanToJoin, CannotReachRoom)) return;
            var (started, next) = await TryStartJoinSpecificRoomAttemptAsync(roomName);
            if (!started) return;
            result = next!;
            // Goes back to the loop condition: another conflict uses up the next try, while a
            // different reason leaves the loop and is reported below.
            if (!result.Ok) continue;
            CompleteSuccessfulSessionStart(SessionMode.Multiplayer);
            return;
        }
        _listedRooms.RemoveJoinableSessionCandidate(roomName);
        Say($"Failed to join room: {result.ShutdownReason}");
        Fail($"Failed to join room '{_listedRooms.Said(roomName)}' after takeover retry. {BuildStartGameFailureDetails(result)}");
        await ResetToCleanSlate($"Takeover failed: {result.ShutdownReason}", FailedJoin, ActiveOperation.None);
    }

    /// <summary>
    /// False means that the player has been told, the failure logged and the start reset with no
    /// operation left, so callers must stop without a reset of their own.
    /// </summary>
    async Task<bool> SwitchRegionWithinStart(string region, string why)
    {
        StopIfOutrun();
        bool hasSwitched = await SwitchRegion(region);
        if (hasSwitched) return true;
        Say($"Failed to switch to region '{region}'.");
        Fail($"Failed to switch to region '{region}' {why}.");
        await ResetToCleanSlate($"No way to region '{region}'", null, ActiveOperation.None);
        return false;
    }

    // ---- for the log

    internal static bool IsSame(string? one, string? other) => string.Equals(one, other, StringComparison.OrdinalIgnoreCase);

    /// <summary>
    /// An empty region reads "unknown", and values that the caller leaves out read "n/a". A join
    /// passes neither visibility nor player count, so both show as "n/a".
    /// </summary>
    internal static string BuildStartGameRequestSummary(string operation, string session, string region, bool hasSceneInfo, bool hasAuthToken,
        bool? isVisible = null, int? playerCount = null, bool? isPrivate = null, bool? hasPassCode = null) =>
        $"Operation={operation}, SessionName='{session}', Region={(region == "" ? "unknown" : region)}, HasSceneInfo={hasSceneInfo}, "
        + $"HasAuthToken={hasAuthToken}, IsVisible={Or(isVisible)}, PlayerCount={Or(playerCount)}, IsPrivate={Or(isPrivate)}, HasPassCode={Or(hasPassCode)}";

    /// <summary>
    /// Only null becomes "n/a"; false still prints as "False".
    /// </summary>
    static string Or<T>(T? value) where T : struct => value?.ToString() ?? "n/a";

    internal static string BuildStartGameFailureDetails(StartGameResult result) =>
        $"ShutdownReason={result.ShutdownReason}, ErrorMessage={OrNone(result.ErrorMessage)}, StackTrace={OrNone(result.StackTrace)}";

    static string OrNone(string? text) => string.IsNullOrWhiteSpace(text) ? "None" : text;
}
