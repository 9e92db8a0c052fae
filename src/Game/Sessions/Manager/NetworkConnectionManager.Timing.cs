/*
 * Stamps how long after the start of Play Now the login, the realtime channel, the lobby and the
 * session were ready, and logs the times in one line. StartPlayNowTiming starts the clock, the
 * Mark methods and the startup snapshots fill in the milestones, LogPlayNowTimingSummary writes
 * them and StopPlayNowTiming drops them. While _playNowStartupStopwatch is null nothing is
 * measured and marks are ignored.
 */
using System.Diagnostics;
using Kestrava.Game.Backend;

namespace Kestrava.Game.Sessions;

/// <summary>How long Play Now needs, and for what. Measured only while somebody reads the network's diagnostics.</summary>
public sealed partial class NetworkConnectionManager
{
    /// <summary>
    /// Negative, because 0 ms is a real reading.
    /// </summary>
    const long NotYet = -1;

    Stopwatch? _playNowStartupStopwatch;
    long _playNowAuthElapsedMs = NotYet, _playNowRealtimeElapsedMs = NotYet, _playNowLobbyElapsedMs = NotYet, _playNowSessionReadyElapsedMs = NotYet;

    void StartPlayNowTiming()
    {
        if (!NetworkDiagnostics.Enabled) return;
        var snapshot = GetStartupSnapshot();
        if (snapshot.IsSessionReady) return;
        ForgetMilestones();
        _playNowStartupStopwatch = Stopwatch.StartNew();
        // Whatever was ready beforehand is stamped at about 0 ms, so it does not appear as time
        // that Play Now spent waiting.
        CapturePlayNowTimingMilestones(snapshot, withSessionReady: false);
        Diagnose($"play_now_timing_start");
    }

    void StopPlayNowTiming()
    {
        if (_playNowStartupStopwatch is null) return;
        _playNowStartupStopwatch = null;
        ForgetMilestones();
    }

    void ForgetMilestones() => _playNowAuthElapsedMs = _playNowRealtimeElapsedMs = _playNowLobbyElapsedMs = _playNowSessionReadyElapsedMs = NotYet;

    void RecordPlayNowTimingMark(ref long milestone)
    {
        // The first mark wins: a milestone stamped at 1200 ms keeps that value when it is marked
        // again at 3000 ms.
        if (NetworkDiagnostics.Enabled && _playNowStartupStopwatch is { } clock && milestone == NotYet) milestone = clock.ElapsedMilliseconds;
    }

    void MarkPlayNowRealtimeReady() => RecordPlayNowTimingMark(ref _playNowRealtimeElapsedMs);
    void MarkPlayNowLobbyReady() => RecordPlayNowTimingMark(ref _playNowLobbyElapsedMs);

    void MarkPlayNowSessionReady()
    {
        // A ready session includes both, so one that was not marked earlier gets the session's
        // time instead of staying "n/a".
        MarkPlayNowRealtimeReady();
        MarkPlayNowLobbyReady();
        RecordPlayNowTimingMark(ref _playNowSessionReadyElapsedMs);
    }

    void CapturePlayNowTimingMilestones()
    {
        if (NetworkDiagnostics.Enabled && _playNowStartupStopwatch is not null) CapturePlayNowTimingMilestones(GetStartupSnapshot(), withSessionReady: true);
    }

    void CapturePlayNowTimingMilestones(StartupSnapshot snapshot, bool withSessionReady)
    {
        if (snapshot.HasAuthenticatedSession) RecordPlayNowTimingMark(ref _playNowAuthElapsedMs);
        if (snapshot.IsRealtimeReady) MarkPlayNowRealtimeReady();
        if (snapshot.IsLobbyReady) MarkPlayNowLobbyReady();
        if (snapshot.IsSessionReady && withSessionReady) MarkPlayNowSessionReady();
    }

    void LogPlayNowTimingSummary(string result)
    {
        if (!NetworkDiagnostics.Enabled || _playNowStartupStopwatch is not { } clock) return;
        // Catches what is ready by now but was not marked. The clock runs on afterwards, so a
        // second summary would show a larger total.
        CapturePlayNowTimingMilestones();
        string times = $"total={FormatPlayNowTimingMs(clock.ElapsedMilliseconds)} auth_ready={FormatPlayNowTimingMs(_playNowAuthElapsedMs)} "
            + $"realtime_ready={FormatPlayNowTimingMs(_playNowRealtimeElapsedMs)} lobby_ready={FormatPlayNowTimingMs(_playNowLobbyElapsedMs)} "
            + $"session_ready={FormatPlayNowTimingMs(_playNowSessionReadyElapsedMs)}";
        if (IsSame(result, nameof(OnlineStartupResult.Ready))) Diagnose($"play_now_timing_done | result={result} {times:raw}");
        else DiagnoseWarning($"play_now_timing_done | result={result} {times:raw}");
    }

    internal static string FormatPlayNowTimingMs(long ms) => ms < 0 ? "n/a" : $"{ms}ms";
}
