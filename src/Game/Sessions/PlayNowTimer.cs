using System.Diagnostics;
using Kestrava.Game.Backend;
using static Kestrava.Game.Sessions.Manager.NetworkConnectionManager;

namespace Kestrava.Game.Sessions;

/// <summary>How long Play Now needs, and for what. Measured only while somebody reads the network's diagnostics.</summary>
sealed class PlayNowTimer
{
    const long NotYet = -1;

    Stopwatch? _playNowStartupStopwatch;
    long _playNowAuthElapsedMs = NotYet, _playNowRealtimeElapsedMs = NotYet, _playNowLobbyElapsedMs = NotYet, _playNowSessionReadyElapsedMs = NotYet;

    bool IsRunning => NetworkDiagnostics.Enabled && _playNowStartupStopwatch is not null;

    public void StartPlayNowTiming(StartupSnapshot now)
    {
        if (!NetworkDiagnostics.Enabled || now.IsSessionReady) return;
        ForgetMilestones();
        _playNowStartupStopwatch = Stopwatch.StartNew();
        CapturePlayNowTimingMilestones(now);
        Diagnose($"play_now_timing_start");
    }

    public void StopPlayNowTiming()
    {
        _playNowStartupStopwatch = null;
        ForgetMilestones();
    }

    void ForgetMilestones() => _playNowAuthElapsedMs = _playNowRealtimeElapsedMs = _playNowLobbyElapsedMs = _playNowSessionReadyElapsedMs = NotYet;

    public void MarkPlayNowAuthReady() => RecordPlayNowTimingMark(ref _playNowAuthElapsedMs);
    public void MarkPlayNowRealtimeReady() => RecordPlayNowTimingMark(ref _playNowRealtimeElapsedMs);
    public void MarkPlayNowLobbyReady() => RecordPlayNowTimingMark(ref _playNowLobbyElapsedMs);

    public void MarkPlayNowSessionReady()
    {
        MarkPlayNowRealtimeReady();
        MarkPlayNowLobbyReady();
        RecordPlayNowTimingMark(ref _playNowSessionReadyElapsedMs);
    }

    public void CapturePlayNowTimingMilestones(StartupSnapshot now)
    {
        if (now.HasAuthenticatedSession) MarkPlayNowAuthReady();
        if (now.IsRealtimeReady) MarkPlayNowRealtimeReady();
        if (now.IsLobbyReady) MarkPlayNowLobbyReady();
        if (now.IsSessionReady) MarkPlayNowSessionReady();
    }

    void RecordPlayNowTimingMark(ref long milestone)
    {
        if (IsRunning && milestone == NotYet) milestone = _playNowStartupStopwatch!.ElapsedMilliseconds;
    }

    public void LogPlayNowTimingSummary(OnlineStartupResult result, StartupSnapshot now)
    {
        if (!IsRunning) return;
        CapturePlayNowTimingMilestones(now);
        string times = $"total={FormatPlayNowTimingMs(_playNowStartupStopwatch!.ElapsedMilliseconds)} "
            + $"auth_ready={FormatPlayNowTimingMs(_playNowAuthElapsedMs)} "
            + $"realtime_ready={FormatPlayNowTimingMs(_playNowRealtimeElapsedMs)} lobby_ready={FormatPlayNowTimingMs(_playNowLobbyElapsedMs)} "
            + $"session_ready={FormatPlayNowTimingMs(_playNowSessionReadyElapsedMs)}";
        if (result == OnlineStartupResult.Ready) Diagnose($"play_now_timing_done | result={result} {times:raw}");
        else DiagnoseWarning($"play_now_timing_done | result={result} {times:raw}");
    }

    static string FormatPlayNowTimingMs(long ms) => ms < 0 ? "n/a" : $"{ms}ms";
}
