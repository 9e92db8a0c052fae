/*
 * Runs beside a startup that is already underway: it polls the line's state until the startup task
 * completes, notes when each milestone is first seen, and writes one summary line. It only
 * observes and connects nothing itself. Because the task is polled and not awaited, a startup that
 * throws is logged as "failed" here.
 */
using Kestrava.Engine.Time;
using Kestrava.Game.Backend;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>Logs how long Play Now takes to get online, and what it waits for. Active only with network diagnostics enabled.</summary>
static class PlayNowTimer
{
    public static async Task Watch(OnlineLine line, Task<OnlineStartupResult> startup)
    {
        if (!NetworkDiagnostics.Enabled || line.IsReady) return;
        (string Name, Func<bool> IsReached)[] milestones =
        [
            ("auth_ready", () => line.IsLoggedIn), ("realtime_ready", () => line.IsChannelOpen),
            ("lobby_ready", () => line.IsInLobby), ("session_ready", () => line.IsReady),
        ];
        var times = milestones.ToDictionary(static milestone => milestone.Name, static _ => "n/a");
        double start = Clock.SinceStart;
        string Passed() => $"{(int)((Clock.SinceStart - start) * 1000)}ms";

        Diagnose($"play_now_timing_start");
        await Until.So(() =>
        {
            // Milestones are checked before the completion test, so one reached by the last poll
            // still gets its time. Replacing only "n/a" keeps the first time.
            foreach (var (name, isReached) in milestones)
                if (times[name] == "n/a" && isReached()) times[name] = Passed();
            return startup.IsCompleted;
        });
        string story = string.Join(' ', times.Select(static time => $"{time.Key}={time.Value}"));
        string result = startup.IsCompletedSuccessfully ? $"{startup.Result}" : "failed";
        NetworkLine summary = $"play_now_timing_done | result={result} total={Passed()} {story:raw}";
        if (result == nameof(OnlineStartupResult.Ready)) Diagnose(summary);
        else DiagnoseWarning(summary);
    }
}
