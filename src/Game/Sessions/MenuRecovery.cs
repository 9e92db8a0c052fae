using Kestrava.Engine.Scenes;
using Kestrava.Engine.Time;
using Kestrava.Game.Analytics;
using Kestrava.Game.Foundation;
using Kestrava.Game.Foundation.Startup;
using Kestrava.Game.Menus.Loading;
using static Kestrava.Game.Sessions.SessionLog;

namespace Kestrava.Game.Sessions;

/// <summary>
/// Returns to a working menu whatever happened during the drive, and then retries to get online, with growing pauses. The return is never cancelled: callers
/// who ask for it again share the same task. The retries can be stopped at any time.
/// </summary>
/// <param name="endSession">leaves the room and the lobby</param>
public sealed class MenuRecovery(OnlineLine line, Action endSession, Action<string> say)
{
    public const string Pauses = "Offline. Retrying again in a few minutes.";

    const string MenuScene = "MainMenu";
    const int SceneLoadPatience = 30; // s
    const int PassiveMenuRetryBurstAttempts = 5;
    const int PassiveMenuRetryInitialDelay = 2, PassiveMenuRetryMaxDelay = 30, PassiveMenuRetryCooldown = 300; // s

    Task returning = Task.CompletedTask;
    CancellationTokenSource? trying;
    bool isWoken;

    public bool IsReturning => !returning.IsCompleted;
    public bool IsTrying => trying is not null;
    static bool IsMenuLoaded => SceneLoader.Active.Name == MenuScene;

    // ---- back to the menu

    /// <summary>Returns to the menu behind the loading screen. The task ends when the menu is shown.</summary>
    /// <param name="source">for analytics</param>
    /// <param name="farewell">what to finish in the room before leaving; null if the room is lost</param>
    public Task ReturnToMenuAsync(string source, Func<Task>? farewell = null)
    {
        if (IsReturning) return returning;
        StopTrying();
        if (!IsMenuLoaded) LoadingScreenSingleton.Instance?.Show();
        return returning = ReturnAsync(source, farewell ?? line.CloseChannelAsync);
    }

    async Task ReturnAsync(string source, Func<Task> farewell)
    {
        await Task.Yield(); // lets the caller store the task first, so that IsReturning is already true
        try
        {
            await farewell();
        }
        catch (Exception fault)
        {
            GameLog.Fault(fault, $"The farewell failed: {fault}");
        }
        endSession();
        AnalyticsContext.QueueMenuEnterSource(source);
        if (!await ShowMenuAsync()) say("Timed out returning to the menu.");
        if (line.IsTakenOver) line.EnterOfflineMode();
        else GetBackOnline();
    }

    /// <summary>False when the menu fails to load.</summary>
    static async Task<bool> ShowMenuAsync()
    {
        GameState.IsInMenu = true;
        if (IsMenuLoaded)
        {
            LoadingScreenSingleton.Instance?.Hide();
            return true;
        }
        MainMenuStartupGate.BeginWait();
        var load = SceneLoader.Load(MenuScene);
        bool isThere = await Until.So(() => load.IsDone, SceneLoadPatience) && !load.HasFailed;
        if (isThere && !await Until.So(static () => MainMenuStartupGate.IsReady, SceneLoadPatience))
            Warn("Timed out waiting for MainMenu presentation readiness.");
        if (!isThere) LoadingScreenSingleton.Instance?.Hide();
        else if (NetworkConnectionManager.Instance?.IsChangingRooms != true) // when changing rooms, the loading screen stays until the next room is ready
            LoadingScreenSingleton.Instance?.Complete();
        return isThere;
    }

    // ---- back online

    /// <summary>Retries until it succeeds or is stopped.</summary>
    /// <param name="isDown">the connection has just failed, so the first attempt waits</param>
    public void GetBackOnline(bool isDown = false)
    {
        StopTrying();
        if (line.HasServer && !line.IsTakenOver && !line.IsReady) _ = TryOnAsync(isDown, trying = new());
    }

    public void StopTrying()
    {
        trying?.Cancel();
        trying = null;
    }

    /// <summary>Starts the next attempt immediately.</summary>
    public void Wake() => isWoken = true;

    async Task TryOnAsync(bool isDown, CancellationTokenSource own)
    {
        try
        {
            if (!isDown && await TryAsync(own.Token)) return;
            line.EnterOfflineMode();
            for (int attempt = isDown ? 0 : 1; ; attempt++)
            {
                if (attempt == PassiveMenuRetryBurstAttempts)
                {
                    say(Pauses);
                    await PauseAsync(PassiveMenuRetryCooldown, own.Token);
                    attempt = 0;
                }
                await PauseAsync(Math.Min(PassiveMenuRetryInitialDelay << attempt, PassiveMenuRetryMaxDelay), own.Token);
                if (await TryAsync(own.Token)) return;
            }
        }
        finally
        {
            if (trying == own) trying = null;
        }
    }

    /// <summary>Closes the notification channel after a failed attempt, which would otherwise reconnect in parallel.</summary>
    async Task<bool> TryAsync(CancellationToken stop)
    {
        bool isBack = await line.RestoreAsync(stop);
        stop.ThrowIfCancellationRequested();
        Diagnose($"menu_retry_attempt_done | result={isBack}");
        if (isBack) return true;
        await line.CloseChannelAsync();
        stop.ThrowIfCancellationRequested();
        return false;
    }

    async Task PauseAsync(int seconds, CancellationToken stop)
    {
        isWoken = false;
        await Until.So(() => isWoken, seconds, stop);
    }
}
