using Kestrava.Game.Analytics;

namespace Kestrava.Game.Sessions.Manager;

/// <summary>
/// One button into the shared world: the fullest room that speaks the player's language, any other, or a new one. The whole way, file by file:
/// <para>1. StartGate lets one start in at a time.</para>
/// <para>2. Readiness waits for the login, the notification channel and the lobby; Restore tries again what is missing.</para>
/// <para>3. This file chooses a room. Without a server, Singleplayer opens the same world for one.</para>
/// <para>4. Rooms enters it or makes it, by SessionRunner, which takes the seat and loads the scenes.</para>
/// <para>5. SpawnFlow waits for the roads, lets GameSpawner put the player into his car, and lifts the loading screen.</para>
/// </summary>
public sealed partial class NetworkConnectionManager
{
    readonly record struct Fallback(string Reason, string WhenDisabled, string Warning);

    readonly PlayNowTimer _playNowTimer = new();

    public void StartPlayNow() => RunBackgroundTask(StartPlayNowAsync(), "StartPlayNow");

    public async Task StartPlayNowAsync()
    {
        GameAnalytics.LogPlayPressed("quick_play");
        if (!TryBeginStartFlow(ActiveOperation.StartingSession, "StartPlayNow", out string blocked))
        {
            Say(blocked);
            return;
        }
        _playNowTimer.StartPlayNowTiming(GetStartupSnapshot());
        try
        {
            SetStartupPhase(StartupPhase.WaitingForAuth);
            var result = await EnsureOnlineStartupReadyAsync(OnlineStartupPlan.ForPlayNow("StartPlayNow"));
            Diagnose($"play_now_startup_result | result={result} lobby_ready={IsLobbyReady} "
                + $"realtime_ready={IsRealtimeReady} session_ready={IsSessionReady} state={State}");
            _playNowTimer.LogPlayNowTimingSummary(result, GetStartupSnapshot());
            if (result == OnlineStartupResult.Ready)
            {
                SetStartupPhase(StartupPhase.StartingGameplay);
                Diagnose($"play_now_matchmake_begin | cached_sessions={_listedRooms.All.Count} "
                    + $"joinable_sessions={_listedRooms.Joinable.Count} region={ConnectedRegionCode}");
                await MatchmakeOrCreateRoomAsync(null);
            }
            else await FallbackToSingleplayerOrWarnAsync(FallbackFor(result));
        }
        finally
        {
            if (!IsOutrun) _playNowTimer.StopPlayNowTiming();
            if (!IsOutrun) SetStartupPhase(StartupPhase.None);
            EndStartFlow(ActiveOperation.StartingSession, "StartPlayNow");
        }
    }

    static Fallback FallbackFor(OnlineStartupResult result) => result switch
    {
        OnlineStartupResult.SessionUnavailable => new(
            "Play Now could not use multiplayer because online startup did not complete in time.",
            "Online services are unavailable and singleplayer is disabled.",
            "Play Now could not start because online startup did not complete and singleplayer fallback is disabled."),
        OnlineStartupResult.SessionReclaimFailed => new(
            "Play Now could not reclaim the active session.",
            "Unable to reclaim the active session and singleplayer is disabled.",
            "Play Now could not reclaim the active session and singleplayer fallback is disabled."),
        OnlineStartupResult.RealtimeUnavailable => new(
            "Play Now fell back to singleplayer because realtime services did not stay connected long enough to finish multiplayer startup.",
            "Realtime services are unavailable and singleplayer is disabled.",
            "Play Now could not keep realtime services connected long enough to finish multiplayer startup."),
        _ => new(
            "Play Now fell back to singleplayer because Netcode matchmaking was unavailable.",
            "Unable to connect to multiplayer and singleplayer is disabled.",
            "Play Now could not connect to Netcode and singleplayer fallback is disabled."),
    };

    async Task FallbackToSingleplayerOrWarnAsync(Fallback fallback)
    {
        if (!await TryStartSingleplayerFallbackAsync(fallback.Reason, fallback.WhenDisabled)) Warn(fallback.Warning);
    }

    // ---- finding company

    static string? MatchmakingLanguageCode =>
        LanguageRegionManager.Instance?.CurrentMatchmakingLanguage?.Code;

    /// <param name="attempted">rooms that were tried in this search: each is tried once</param>
    async Task MatchmakeOrCreateRoomAsync(HashSet<string>? attempted)
    {
        attempted ??= new(StringComparer.OrdinalIgnoreCase);
        Diagnose($"matchmake_begin | attempted_rooms={attempted.Count} cached_sessions={_listedRooms.All.Count} "
            + $"joinable_sessions={_listedRooms.Joinable.Count} region={ConnectedRegionCode}");
        if (_listedRooms.Joinable.Count == 0 && Runner != null) await Runner.LookAgainAsync(); // friends press Play together
        string? language = MatchmakingLanguageCode;
        Info($"Attempting to find a room. Primary Language: {language ?? "N/A"}");
        var room = _listedRooms.FindAvailableRoom(language, requireLanguageMatch: true, attempted);
        bool isForeign = room is null;
        room ??= _listedRooms.FindAvailableRoom(language, requireLanguageMatch: false, attempted);
        isForeign &= room is not null && !string.IsNullOrEmpty(language);
        if (isForeign) Say("No room in your language. Joining a room with a different language.");
        if (room is null)
        {
            Diagnose($"matchmake_choice | action=create_public_room attempted_rooms={attempted.Count} reason=no_untried_joinable_sessions");
            await ExecuteCreateCustomRoomAsync("", isPrivate: false, "", seeksCompany: true);
            return;
        }
        Diagnose($"matchmake_choice | action=join attempted_rooms={attempted.Count} session={room.Name} used_language_fallback={isForeign}");
        attempted.Add(room.Name);
        _listedRooms.RemoveJoinableSessionCandidate(room.Name);
        await ExecuteJoinSpecificRoomAsync(room.Name, region: null, ifGone: null, attempted);
    }
}
